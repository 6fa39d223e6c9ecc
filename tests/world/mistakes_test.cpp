// What a beginner does wrong, and what the host then says. The words must tell what to change.
#include <gmock/gmock.h>
#include "kvqyai/errorText.h"
#include "tInputTask.h"
#include "tTestWorld.h"

namespace nHostTest {
namespace {
// Four devices and one task, whose status gathers the errors. The order of the members matters:
// the task goes first, then the hardware it uses, and `lent` last, when both are gone.
struct tMistakes : testing::Test {
  tMistakes() {
    network.addDevice(u"Dev1", 0x7945);
    network.addDevice(u"Oven", 0x7941);
    network.addDevice(u"Stove", 0x7941);
    network.addDevice(u"Beam", 0x7943);
    network.open(task.status);
  }
  // Not googletest's SetUp, so nothing calls it by itself: a test calls it where it wants a finite
  // task of 1000 samples at a rate of 10000 on one channel.
  void setUp() {
    task.add(u"Dev1Bank1/ai0");
    task.setClock(10000);
    task.setTiming(kSampleMode, kFinite);
    task.setTiming(kSamplesPerChannel, 1000);
  }
  // Leaves a fresh status behind, since a task whose status holds an error would not get to the
  // next mistake.
  std::string explain() { return nKVQYAI100::explainError(std::exchange(task.status, {})).c_str(); }

  const tLentObjects lent;
  tSimulatedHardware network;
  tInputTask task;
};
}

TEST_F(tMistakes, WithNames) {
  // The range reaches too far, and the text must name the first channel that is missing, ai4, not
  // the range that was typed.
  task.add(u"Dev1Bank1/ai0:7");
  EXPECT_EQ(explain(),
            "Error -200170: No such channel on the device; inputs have names like Dev1Bank1/ai0, counters like Dev1/_ctr0\n"
            "  Channel        \"Dev1Bank1/ai4\"\n");
  task.add(u"Dev1/ai0");
  EXPECT_THAT(explain(), testing::EndsWith("  Channel        \"Dev1/ai0\"\n"));
  // Each is quoted exactly as given, even the empty one and the lone space, so that the user sees
  // what arrived.
  for (const std::string name : {"ai0", "Dev1Bank1", "Dev1Bank1/", "", " ", "Dev1Bank1/ai0 Dev1Bank1/ai1"}) {  // the last lacks only its comma
    task.add(toWide(name.c_str()));
    EXPECT_THAT(explain(), testing::AllOf(testing::StartsWith("Error -200170"), testing::EndsWith("  Channel        \"" + name + "\"\n")));
  }
  // Commas cut the list, and only the faulty piece is quoted, without the space before it. A space
  // after the range ai1:2 counts as a fault of the list, whereas the last name in the loop above,
  // which has no range, counts as an unknown channel.
  task.add(u"Dev1Bank1/ai0, Dev1Bank1/ai1:2 Dev1Bank2/ai0");
  EXPECT_EQ(explain(),
            "Error -200461: Wrong number or list of channels; a list has commas, as Dev1Bank1/ai0:2, Dev1Bank2/ai0\n"
            "  Channel        \"Dev1Bank1/ai1:2 Dev1Bank2/ai0\"\n");
  task.add(u"Dev9Bank1/ai0");
  EXPECT_EQ(explain(),
            "Error -200220: No such device or module\n"
            "  Device         \"Dev9Bank1\"\n");
  setUp();
  task.setTiming(kStartTriggerType, kDigitalEdge);
  task.setTiming(kStartTriggerSource, u"/Dev9/PFI0");
  task.verify();
  EXPECT_EQ(explain(),
            "Error -200220: No such device or module\n"
            "  Device         \"Dev9\"\n");
}

// One code covers a setting made too early and one made through the wrong call, so the words must
// name both causes and tell which call is for what. The buffer size, for example, goes through
// `setOnDevice`, not `set`.
TEST_F(tMistakes, WithCallsForOtherSettings) {
  const auto refuse = [](const std::string& setting) {
    return "Error -200452: The device doesn't support this setting, the task has no channels yet, or another call is for it: rates, clocks and "
           "triggers belong to the timing, buffers and waiting to the device, most others to channels\n  Setting        " +
           setting + "\n";
  };
  task.setTiming(kSampleRate, 1000);  // before the first channel
  EXPECT_EQ(explain(), refuse("sample rate"));
  setUp();
  task.set(kSampleRate, 1000);
  EXPECT_EQ(explain(), refuse("sample rate"));
  task.setTiming(kInputMaximum, 5);
  EXPECT_EQ(explain(), refuse("highest value to measure"));
  task.set(kInputBufferSize, 5000);
  EXPECT_EQ(explain(), refuse("size of the buffer"));
}

// Dev1 alone can't trigger on its analog channel, and as no other source would do, the list of
// choices is a dash. Digital edges across two devices depend on which device comes first.
TEST_F(tMistakes, WithTriggers) {
  setUp();
  task.setTiming(kStartTriggerType, kAnalogEdge);
  task.setTiming(kStartAnalogSource, u"Dev1Bank1/ai0");
  task.verify();
  EXPECT_EQ(explain(),
            "Error -200265: No bank of the task detects an analog trigger on this source\n"
            "  Setting        source of the start trigger\n"
            "  Its value      \"Dev1Bank1/ai0\"\n"
            "  It can be      -\n"
            "  Device         \"Dev1\"\n");

  constexpr char kNoEdges[] = "Error -201483: Without a sync cable these devices can't share an edge; together they start at once or at a time\n";
  // The second channel is always Stove's, so `first` decides. Oven and Stove are the same product
  // and can't share an edge, while Dev1 in the lead can, for start and reference triggers alike.
  // The keys are `auto` because one holds a number and the other a text.
  const auto tryEdge = [&](const tWString& first, auto type, auto source) {
    tInputTask two(first);
    two.add(u"StoveBank1/ai0");
    two.setClock(1000);
    two.setTiming(kSampleMode, kFinite);
    two.setTiming(type, kDigitalEdge);
    two.setTiming(source, u"PFI0");
    two.run(&nKVTOQ100::iTask::start);
    return std::string(nKVQYAI100::explainError(two.status).c_str());
  };
  EXPECT_EQ(tryEdge(u"OvenBank1/ai0", kStartTriggerType, kStartTriggerSource), kNoEdges);
  EXPECT_EQ(tryEdge(u"OvenBank1/ai0", kReferenceTriggerType, kReferenceTriggerSource), kNoEdges);
  // Success reads as code 0 with no words.
  EXPECT_EQ(tryEdge(u"Dev1Bank1/ai0", kStartTriggerType, kStartTriggerSource), "Error 0: \n");
  EXPECT_EQ(tryEdge(u"Dev1Bank1/ai0", kReferenceTriggerType, kReferenceTriggerSource), "Error 0: \n");
}

TEST_F(tMistakes, WithPauseTriggers) {
  setUp();
  task.setTiming(kPauseTriggerType, kDigitalLevel);
  task.verify();
  EXPECT_THAT(explain(), testing::MatchesRegex("Error -200452: The device doesn't support this setting[^\n]*\n"
                                               "  Device         \"Dev1Bank1\"\n"
                                               "  Setting        pause trigger\n"
                                               "  Its value      digital level\n"));
}

// What users are likely to set from a list of values has its names, and so have the values.
TEST_F(tMistakes, WithAWordForAnother) {
  // Chooses the call that makes a row's settings, as the wrong one would be refused with -200452
  // before the value matters.
  enum tHolder { kTiming, kDevice, kChannel };
  // clang-format off
  const struct {
    const char16_t* channel;
    i32 type, usage;
    tHolder holder;
    std::vector<u32> settings;
  } kRows[] = {
      {u"Dev1Bank1/ai0", kAnalogInput, kVoltage, kTiming, {
          kSampleClockEdge, kSampleTimebaseEdge, kExportedSampleClockBehavior, kSyncPulseType, kSyncPulseTimescale, kStartDelayUnits,
          kStartTriggerType, kStartTriggerEdge, kStartTriggerTimescale, kStartTriggerTimestampTimescale, kStartAnalogSlope, kStartAnalogCoupling,
          kStartWindowCondition, kStartWindowCoupling, kReferenceTriggerType, kReferenceTriggerEdge, kReferenceAnalogSlope,
          kReferenceAnalogCoupling, kReferenceWindowCondition, kReferenceWindowCoupling, kPauseTriggerType, kPauseAnalogCondition,
          kPauseAnalogCoupling, kPauseWindowCondition, kPauseWindowCoupling}},
      {u"Dev1Bank1/ai0", kAnalogInput, kVoltage, kDevice, {kOverwriteMode, kInputWaitMode}},
      {u"Dev1Bank1/ai0", kAnalogInput, kVoltage, kChannel, {
          kInputUsage, kTerminalConfiguration, kCoupling, kAutoZeroMode, kInputVoltageUnits, kInputDelayUnits, kInputTransferMechanism,
          kSyncUnlockBehavior}},
      {u"Dev1Bank1/ai0", kAnalogInput, kCurrent, kChannel, {kCurrentShuntLocation}},
      {u"OvenBank1/ai0", kAnalogInput, kThermocouple, kChannel, {kADCTimingMode}},
      {u"BeamBank1/ai0", kAnalogInput, kStrainGage, kChannel, {kBridgeConfiguration, kExcitationSource, kExcitationDCorAC}},
      {u"Dev1/_ctr0", kCounterInput, kCountEdges, kTiming, {kSampleTimingType, kArmStartType, kArmStartTimescale}},
      {u"Dev1/_ctr0", kCounterInput, kCountEdges, kChannel, {
          kChannelType, kCounterUsage, kCountDirection, kCountEdge, kCountResetEdge, kCounterTimebaseEdge, kCounterTransferMechanism}},
      {u"Dev1/_ctr0", kCounterOutput, kPulseOutputTicks, kDevice, {kRegenerationMode, kOutputWaitMode}},
      {u"Dev1/_ctr0", kCounterOutput, kPulseOutputTicks, kChannel, {
          kCounterOutputUsage, kPulseIdleLevel, kPulseOutputTimeUnits, kPulseOutputFrequencyUnits, kCounterOutputTimebaseEdge,
          kCounterOutputTransferMechanism}}};
  // clang-format on
  for (const auto& row : kRows) {
    // A new task for each row, because analog inputs and counters can't share one.
    tInputTask other;
    other.task.addChannels(row.channel, row.type, row.usage, other.status);
    for (const u32 setting : row.settings) {
      // Resistance is a choice of none of these settings, so each call must fail with -200077 and
      // list what would fit.
      const tAttributeKey<i32> key{setting};
      if (row.holder == kTiming) other.setTiming(key, kResistance);
      if (row.holder == kDevice) other.setOnDevice(key, kResistance);
      if (row.holder == kChannel) other.set(key, kResistance);
      // A setting's name may have only letters, blanks and hyphens, so a bare number in place of a
      // name fails the test. Among the choices, 50 Hz and 60 Hz alone may have digits. The line
      // for the channel is optional, since timing and device settings are tried here too.
      EXPECT_THAT(nKVQYAI100::explainError(std::exchange(other.status, {})).c_str(),
                  testing::MatchesRegex("Error -200077[^\n]*\n  Setting        [A-Za-z -]+\n  You asked for  resistance\n"
                                        "  It can be      ([A-Za-z; -]|[56]0 Hz)+\n(  Channel[^\n]*\n)?"));
    }
  }
}

TEST_F(tMistakes, WithTakenHardware) {
  setUp();
  task.setTiming(kStartTriggerType, kDigitalEdge);
  task.setTiming(kStartTriggerSource, u"PFI0");
  // Both signals are led to the same terminal, so the task stands in its own way and no second
  // task is needed. PFI0, the trigger's source, is not part of the conflict.
  for (const auto& exports : {kSampleClockExports, kStartTriggerExports}) task.setTiming(exports, {u"PFI1"});
  task.run(&nKVTOQ100::iTask::start);
  EXPECT_EQ(explain(),
            "Error -299002: Taken by another task, which must unreserve it first, or by another setting of this task\n"
            "  Hardware       \"/Dev1/PFI1\"\n");
}

// There is no setUp here: the clock must be missing at first, and Oven must be the first device.
// Setting the clock cures the first error only, and the next verify gets as far as the order of
// the devices.
TEST_F(tMistakes, WithSeveralDevices) {
  task.add(u"OvenBank1/ai0");
  task.add(u"Dev1Bank1/ai0");
  task.verify();
  EXPECT_EQ(explain(), "Error -200262: Needs a sample clock\n");
  task.setClock(1000);
  task.verify();
  EXPECT_EQ(explain(),
            "Error -201484: The first device makes no sync pulse; name a channel of an OV-P4410 or OV-P4450 first\n"
            "  Device         \"Oven\"\n");

  constexpr char kNotTogether[] =
      "Error -50256: Operation not supported; a task has analog inputs, analog outputs, lines or counters, not a mixture; only analog inputs can be "
      "of several devices, and those of Orvel devices can't pause\n";
  // Dev1 leads in both, so the order of the devices isn't what is refused: `paused` spans two
  // devices and wants to pause, `mixed` adds a counter to an analog input.
  tInputTask paused(u"Dev1Bank1/ai0"), mixed(u"Dev1Bank1/ai0");
  paused.add(u"BeamBank1/ai0", kStrainGage);
  paused.setClock(1000);
  paused.setTiming(kPauseTriggerType, kDigitalLevel);
  mixed.task.addChannels(u"Dev1/_ctr0", kCounterInput, kCountEdges, mixed.status);
  for (tInputTask* one : {&paused, &mixed}) {
    one->verify();
    EXPECT_STREQ(nKVQYAI100::explainError(one->status).c_str(), kNotTogether);
  }
}

TEST_F(tMistakes, WithValues) {
  setUp();
  task.set(kInputMinimum, -50);
  task.verify();
  EXPECT_EQ(explain(),
            "Error -200077: Value not supported or outside its range\n"
            "  Setting        lowest value to measure\n"
            "  You asked for  -50\n"
            "  At least       -10\n"
            "  At most        10\n"
            "  Channel        \"Dev1Bank1/ai0\"\n");
  // Back within -10 to 10, or the wrong minimum would still be there at the next verify.
  task.set(kInputMinimum, -10);
  task.setTiming(kReferenceTriggerType, kDigitalEdge);
  task.setTiming(kReferenceTriggerSource, u"PFI0");
  // setUp asked for 1000 samples in all, so 1000 before the trigger leave 0 after it, where at
  // least 2 are needed.
  task.setTiming(kPretriggerSamples, 1000);
  task.verify();
  EXPECT_EQ(explain(),
            "Error -200213: Too few samples after the reference trigger\n"
            "  Setting        samples before the reference trigger\n"
            "  Its value      1000\n"
            "  Setting        samples per channel\n"
            "  Its value      1000\n"
            "  At least       2\n"
            "  Device         \"Dev1\"\n");
  task.add(u"Dev1Bank1/ai1", kThermocouple);
  EXPECT_EQ(explain(),
            "Error -200077: Value not supported or outside its range\n"
            "  Setting        what the channel measures\n"
            "  You asked for  thermocouple\n"
            "  It can be      voltage; current\n");
  // Goes past `add`, which fills in the channel type itself. The complaint is about the type, not
  // the usage, and the value gets its word although it is no type of channel.
  task.task.addChannels(u"Dev1Bank1/ai1", kVoltage, kAnalogInput, task.status);  // type and usage changed places
  EXPECT_EQ(explain(),
            "Error -200077: Value not supported or outside its range\n"
            "  Setting        type of the channel\n"
            "  You asked for  voltage\n"
            "  It can be      analog input\n");
}

// A conflict between two settings must show both with their values, even the resistance of 350,
// which the test never set.
TEST_F(tMistakes, WithABridge) {
  task.add(u"BeamBank1/ai0", kStrainGage);
  task.set(kBridgeConfiguration, kQuarterBridge);
  task.set(kExcitationValue, 10);
  task.setClock(10000);
  task.verify();
  EXPECT_EQ(explain(),
            "Error -201298: Conflicting attributes\n"
            "  Setting        resistance of the bridge\n"
            "  Its value      350\n"
            "  Setting        excitation\n"
            "  Its value      10\n"
            "  Channel        \"BeamBank1/ai0\"\n");
}
}
