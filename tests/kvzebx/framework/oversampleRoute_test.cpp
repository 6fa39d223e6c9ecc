#include "oversampleRoute.h"
#include <gtest/gtest.h>
#include "tTestBank.h"
#include "tTestWorld.h"

namespace nKVHARLEK_1_0 {
namespace {
TEST(oversampleRoute, renamesTheEndsByTheRulesOfTheTaker) {
  nHostTest::tTestWorld world(0x7945, {0x7944});
  world.hardware.addChassis(u"Dev2", 0x7945, {0x7944});
  const tTerminals terminals = openTerminals(&world.task, world.status);
  const tDeviceIdentity chassis = identifyDevice(world.chassis, u"", world.status), bank = identifyDevice(world.modules[0], u"", world.status);
  constexpr auto kModule = tOversampleTaker::kInputModule, kChassis = tOversampleTaker::kInputChassis;
  const struct {
    tOversampleTaker taker;
    i32 role;
    const char16_t *source, *renamed;
    bool isFast;
    i32 code = 0;
  } rows[] = {{kModule, kNotSynchronized, u"/Dev1/12.8MHzTimebase", u"/Dev1/12.8MHzTimebase", true},
              {kModule, kNotSynchronized, u"/Dev2/10MHzTimebase", u"/Dev2/10MHzTimebase", true},
              {kModule, kNotSynchronized, u"/Dev1Bank1/ai/SampleClockTimebase", u"/Dev1Bank1/ai/SampleClockTimebase", false},
              {kModule, kClockMaster, u"/Dev1Bank1/ai/SampleClockTimebase", u"/Dev1Bank1/OversampleHF", true},
              {kModule, kNotSynchronized, u"/Dev2Bank1/ai/SampleClockTimebase", u"/Dev2Bank1/OversampleHF", true},
              {kModule, kClockSlave, u"/Dev2Bank1/ai/SampleClockTimebaseHF", u"/Dev2Bank1/ai/SampleClockTimebaseHF", true},
              {kModule, kNotSynchronized, u"/Dev1/port0line3", u"/Dev1/port0line3HF", true},
              {kModule, kClockSlave, u"/Dev1/PFI0", u"/Dev1/PFI0HF", true},
              {kModule, kNotSynchronized, u"/Dev2/PFI0", u"/Dev2/PFI0", false, -200077},
              {kChassis, kNotSynchronized, u"/Dev1/80MHzTimebase", u"/Dev1/80MHzTimebase", false},
              {kChassis, kNotSynchronized, u"/Dev2/12.8MHzTimebase", u"/Dev2/12.8MHzTimebase", true},
              {kChassis, kNotSynchronized, u"/Dev1Bank1/ai/SampleClockTimebase", u"/Dev1Bank1/ai/SampleClockTimebase", false},
              {kChassis, kClockMaster, u"/Dev1Bank1/ai/SampleClockTimebase", u"/Dev1Bank1/ai/SampleClockTimebaseHF", true},
              {kChassis, kNotSynchronized, u"/Dev2Bank1/ai/SampleClockTimebaseHF", u"/Dev2Bank1/OversampleHF", true},
              {kChassis, kClockSlave, u"/Dev1/PFI0", u"/Dev1/PFI0", false},
              {kChassis, kNotSynchronized, u"/Dev2/PFI0", u"/Dev2/PFI0", false, -200077}};
  for (const auto& row : rows) {
    SCOPED_TRACE(&row - rows);
    tStatus2 status;
    tCIWString source = row.source, destination = u"/Dev1/Slot1/ExportOversample";
    const tOversampleRoute route{row.taker, row.taker == kModule ? bank : chassis, world.task, *terminals, row.role};
    EXPECT_EQ(useFastTerminals(route, source, destination, status), row.isFast);
    EXPECT_EQ(status, row.code);
    EXPECT_EQ(source, row.renamed);
    EXPECT_EQ(destination, row.isFast ? u"/Dev1/Slot1/ExportOversampleHF" : u"/Dev1/Slot1/ExportOversample");
  }
}

TEST(oversampleRoute, refusesSourcesThatAModuleCannotFollow) {
  const nHostTest::tTestBank variant(nHostTest::tTestBank::kReferenceClock);
  nHostTest::tTestWorld world(variant.getChassis(), {variant.getNumber(), variant.getNumber()});
  world.hardware.addChassis(u"Dev2", 0x7943, {0x7942});
  const tTerminals terminals = openTerminals(&world.task, world.status);
  const tDeviceIdentity bank = identifyDevice(world.modules[0], u"", world.status);
  const auto follow = [&](tCIWString source) {
    tStatus2 status;
    tCIWString destination = u"/Dev1/Slot1/ExportOversample";
    useFastTerminals({tOversampleTaker::kInputModule, bank, world.task, *terminals, kNotSynchronized}, source, destination, status);
    return status.getCode();
  };
  EXPECT_EQ(follow(u"/Dev1Bank2/ai/SampleClockTimebase"), 0);
  EXPECT_EQ(follow(u"/Dev2Bank1/ai/SampleClockTimebase"), -200077);  // that bank has no reference clock
  nHostTest::setStoredValue(nHostTest::getDeviceClass(0x7942), nKVZODCF100::kClassProductNumber, i64{0x1234});
  EXPECT_EQ(follow(u"/Dev2Bank1/ai/SampleClockTimebase"), -201088);
}
}
}
