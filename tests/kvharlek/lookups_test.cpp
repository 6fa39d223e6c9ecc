/*
 * Runs the lookups on small inputs and on a device and tasks set up through nHostTest. The first
 * two tests need no device: one answers questions about attribute ids through a callback, the
 * other hands out attributes through a local provider. The tests on tDeviceTest share its status
 * and its device Dev1. The last of them wires two counter tasks together, so that what one puts
 * out is counted and read back from the other.
 */
#include "lookups.h"
#include "kvqyai/attributes.h"
#include "kvqyai/genericAttributes.h"
#include "kvqyai/hostTest.h"
#include "kvzodcf/hostTest.h"
#include <gtest/gtest.h>

using namespace ::nKVHARLEK_1_0;

TEST(lookups, findCodes) {
  tStatus2 status;
  EXPECT_EQ(getCartridgeKindCount(0, status), 2u);
  EXPECT_EQ(getCartridgeKindCount(3, status), 18u);
  // A refused argument gives kAllOnes, which can't be mistaken for one of the counts above, and an
  // error in the status.
  EXPECT_EQ(getCartridgeKindCount(4, status), kAllOnes);
  EXPECT_EQ(status, kStatusNotSupportedValue);
  const struct {
    tVector<u32> ids;
    u32 mode;
  } kCases[] = {{{6244, 10718}, 14689}, {{6247}, 14688}, {{6242, 10718}, 14687}, {{1}, 0}};
  for (const auto& one : kCases) {
    u32 mode = 0;
    // Tells whether an id is among those of the case, so the deduction needs no real task. The ids
    // {6244, 10718} lead to 14689; {1} leads to no mode, so the result is false and mode stays 0.
    const auto has = [&](u32 id) { return std::find(one.ids.begin(), one.ids.end(), id) != one.ids.end(); };
    EXPECT_EQ(deduceCalibrationModeFromAttributes(has, mode), one.mode != 0);
    EXPECT_EQ(mode, one.mode);
  }
}

TEST(lookups, nameAnAttributeFromATable) {
  struct tProvider : iAttributeProvider {
    iAttribute* getAttributePtr(u32 id, const tCIWString&, tStatus2& status) override { return getAttributePtr(id, status); }
    // An unknown id gives nullptr without an error, which lets the call for kSampleTimebaseSource
    // pass without effect.
    iAttribute* getAttributePtr(u32 id, tStatus2&) override { return id == source.getID() ? &source : nullptr; }
    tAttribute<tCIWString> source{kSampleClockSource};
  } provider;
  constexpr const char* kNames[] = {"ctr0", "ctr1"};
  tStatus2 status;
  setStringAttributeFromNameTable(1, kSampleClockSource, kNames, provider, status);
  setStringAttributeFromNameTable(1, kSampleTimebaseSource, kNames, provider, status);  // it has none
  EXPECT_EQ(provider.source.getDefaultValue(), u"ctr1");
  EXPECT_EQ(status, 0);
  // Index 2 lies past the two names, so the call must fail instead of reading beyond the table.
  setStringAttributeFromNameTable(2, kSampleClockSource, kNames, provider, status);
  EXPECT_EQ(status, kStatusUnexpected);
}

class tDeviceTest : public testing::Test {
 protected:
  // Removes Dev1 again, as the next test adds its own.
  ~tDeviceTest() override { nHostTest::clearConfiguration(); }
  tStatus2 status;
  const nHostTest::tConfiguredDevice device = nHostTest::addConfiguredDevice(u"Dev1", 0x7941);
};

TEST_F(tDeviceTest, knowsTerminalsWithALineFilter) {
  auto* terminals = nKVDUZ220::tTerminalUtilitiesFactory::createTerminalUtilities(status);
  EXPECT_TRUE(isFilterableUserTerminal(*terminals, u"/Dev1/PFI0", device.device, status));
  EXPECT_FALSE(isFilterableUserTerminal(*terminals, u"te0/StartTrigger", device.device, status));
  nKVDUZ220::tTerminalUtilitiesFactory::destroyTerminalUtilities(terminals, status);
  EXPECT_EQ(status, 0);
}

TEST_F(tDeviceTest, readsTheCountOfATask) {
  using namespace nKVQYAI100;
  // Makes a task with one channel, then sets its terminal. The attribute for the terminal differs
  // between counting and pulse output, so its key is an argument.
  const auto create = [&](const tWString& channel, i32 usage, i32 kind, auto terminalKey, const char16_t* terminal) {
    tTask* task = nullptr;
    tVector<tCIWString> names;
    MAPICreateTask(task, u"", u"", u"", nullptr, u"", status);
    MAPICreateChannel(task, u"", channel, usage, kind, 0, u"", names, status);
    setTaskChannelAttribute<tCIWString>(task, {}, terminalKey, terminal, status);
    return task;
  };
  nHostTest::addPlainChannels(u"Dev1", u"_ctr0:1");
  nHostTest::connectLines(u"/Mod1/port1line0", u"/Mod2/port0line0");
  tTask* input = create(u"Dev1/_ctr1", kCountEdges, kCounterInput, kCountInput.terminal, u"/Mod2/port0line0");
  tTask* output = create(u"Dev1/_ctr0", kPulseOutputTicks, kCounterOutput, kPulseOutputTerminal, u"/Mod1/port1line0");
  setTaskChannelAttribute<u32>(output, {}, kPulseFirstTicks, 7, status);
  // The input starts first, so that it is already counting when the output begins. The 7 set as
  // kPulseFirstTicks is the count read back.
  input->start(status);
  output->start(status);
  EXPECT_EQ(readOneU32Sample(input, status), 7u);
  EXPECT_EQ(readOneU32Sample(nullptr, status), 0u);
  EXPECT_EQ(status, 0);
  // An output task can't be read: the result is 0 as for a null task, but here the status holds an
  // error.
  EXPECT_EQ(readOneU32Sample(output, status), 0u);
  EXPECT_EQ(status, -200092);
  status.clear();
  for (tTask* task : {input, output}) MAPIDestroyTask(task, nullptr, status);
  nHostTest::disconnectLines();
}
