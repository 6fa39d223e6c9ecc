#include "tTestWorld.h"
#include <gtest/gtest.h>
#include "tDeviceIdentity.h"

namespace nHostTest {
namespace {
TEST(testWorld, holdsAnyChassisWithItsModules) {
  tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule, 0x7944});
  const auto& table = nKVZODCF100::tObjectTable::getInstance();
  EXPECT_EQ(std::get<i64>(*table.findValue(world.modules[1], nKVZODCF100::kClassProductNumber)), 0x7944);
  EXPECT_EQ(std::get<tVector<u8>>(*table.findValue(world.modules[1], nKVZODCF100::kPropertyEEPROMImage)), makeEEPROMImage(0x7944));
  EXPECT_EQ(identifyDevice(world.modules[0], u"", world.status).product, &tTestProducts::getModule());
  EXPECT_EQ(world.status, 0);
}

TEST(testWorld, tellsWhatIsNotGivenBack) {
  EXPECT_DEATH(
      {
        nKVJOXT100::tStatus2 status;
        const tTestWorld world(0x7941, {0x7940});
        nKVWAJ110::tRuntimeFactory::createRuntime("", status);
      },
      "Not given back: 1 runtimes");
}
}
}
