#include "slotTerminals.h"
#include <gtest/gtest.h>
#include "owned.h"
#include "tTestWorld.h"
#include "tTwoSegmentChassis.h"

namespace nKVHARLEK_1_0 {
namespace {
TEST(slotTerminals, namesTheSignalsOfEachEngine) {
  const std::pair<u32, const char16_t*> engines[] = {{0, u"te0"}, {1, u"te1"}, {2, u"ai"}, {kAllOnes, u"?"}};
  for (const auto& [engine, name] : engines) {
    tStatus2 status;
    EXPECT_EQ(tTimingEngineTerminalNameMap::getTimingEngineName(engine, status), name);
    for (const char* signal : {"SampleClock", "SampleClockTimebaseHF", "ReferenceTrigger", "ScanInProgress"})
      EXPECT_EQ(engineTerminal(engine, signal, status), name + tWString(u"/") + toWide(signal));
    EXPECT_EQ(status, 0);
  }
  for (const auto& [engine, signal] : {std::pair(3u, "StartTrigger"), {4u, "StartTrigger"}, {0u, "Start"}}) {
    tStatus2 status;
    EXPECT_EQ(engineTerminal(engine, signal, status), u"");
    EXPECT_EQ(status, kStatusUnexpected);
  }
}

struct tSegmentTest : testing::Test {
  tCIWString full(const tCIWString& terminal, u32 segment) { return fullTerminal(*terminals, chassis, segment, terminal, world.status); }
  i32 takeCode() {
    const i32 code = world.status;
    world.status.clear();
    return code;
  }
  const nHostTest::tTwoSegmentChassis product;
  nHostTest::tTestWorld world{product.kProduct, {0x7944}};
  const tTerminals terminals = openTerminals(&world.task, world.status);
  const tDeviceIdentity chassis = identifyDevice(world.chassis, u"", world.status);
};

TEST_F(tSegmentTest, addsTheSegmentWhereEachHasTheTerminal) {
  const struct {
    const char16_t *terminal, *expected;
  } rows[] = {{u"te0/SampleClock", u"/Dev1/Segment2/te0/SampleClock"},
              {u"/Dev1/te0/sampleclocktimebaseHF", u"/Dev1/Segment2/te0/sampleclocktimebaseHF"},
              {u"/Dev1/Segment1/te0/SampleClock", u"/Dev1/Segment1/te0/SampleClock"},
              {u"PFI0", u"/Dev1/PFI0"},
              {u"/Dev1Bank1/ai/SampleClock", u"/Dev1Bank1/ai/SampleClock"}};
  for (const auto& row : rows) EXPECT_EQ(full(row.terminal, 1), row.expected);
  EXPECT_EQ(takeCode(), 0);

  EXPECT_EQ(full(u"te0/SampleClock", 2), u"/Dev1/te0/SampleClock");
  EXPECT_EQ(takeCode(), kStatusUnexpected);
  for (const auto& [plain, expected] : {std::pair(u"/Dev1/PFI0", u"/Dev1/Segment2/PFI0"), {u"te0/SampleClock", u"Segment2/te0/SampleClock"}}) {
    tCIWString name = plain;
    tTerminalNameBuilder::insertSegmentPrefix(name, 1, world.status);
    EXPECT_EQ(name, expected);
  }
  tCIWString name = u"/Dev1";
  tTerminalNameBuilder::insertSegmentPrefix(name, 1, world.status);
  EXPECT_EQ(name, u"/Dev1");
  EXPECT_EQ(takeCode(), -200040);
  EXPECT_STREQ(filterableTriggerGroup(*chassis.product, 1, world.status), "Segment2FilterableInternalTrigger");
  EXPECT_EQ(takeCode(), 0);
  filterableTriggerGroup(*chassis.product, 2, world.status);
  EXPECT_EQ(takeCode(), kStatusUnexpected);
}

// What a device is called doesn't tell anything about its terminals.
TEST_F(tSegmentTest, looksForWordsBehindTheNameOfTheDevice) {
  const tDeviceIdentity other = identifyDevice(nHostTest::addConfiguredChassis(u"SlotTester", product.kProduct, {}).device, u"", world.status);
  EXPECT_EQ(fullTerminal(*terminals, other, 1, u"PFI0", world.status), u"/SlotTester/PFI0");
  EXPECT_EQ(takeCode(), 0);
}

TEST_F(tSegmentTest, placesSlotsInTheirSegments) {
  const tChassisRecord& record = *chassis.product->chassis;
  const tSlot slot = slotOf(5, record, world.status);
  EXPECT_EQ(slot.segment, 1u);
  EXPECT_EQ(slot.number, 2u);
  EXPECT_EQ(slotTerminal(*terminals, world.chassis, slot, "Timer", world.status), u"/Dev1/Slot2/Timer");
  EXPECT_EQ(full(u"Slot2/Timer", slot.segment), u"/Dev1/Segment2/Slot2/Timer");
  EXPECT_EQ(takeCode(), 0);
  slotOf(8, record, world.status);
  EXPECT_EQ(takeCode(), kStatusUnexpected);
}
}
}
