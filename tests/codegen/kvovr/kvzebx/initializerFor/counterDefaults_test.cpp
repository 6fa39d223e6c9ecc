#include "counterDefaults.h"

#include <gtest/gtest.h>

#include "tTestAttributes.h"

namespace {
// Names tell their table and counter.
constexpr const char* kNames[4][8] = {{"2.0", "2.1", "2.2", "2.3", "2.4", "2.5", "2.6", "2.7"},
                                      {"3.0", "3.1", "3.2", "3.3", "3.4", "3.5", "3.6", "3.7"},
                                      {"4.0", "4.1", "4.2", "4.3", "4.4", "4.5", "4.6", "4.7"},
                                      {"5.0", "5.1", "5.2", "5.3", "5.4", "5.5", "5.6", "5.7"}};
constexpr nKVQRT5X100::tCounterNames kEngine{8, 80e6, {nullptr, nullptr, kNames[0], kNames[1], kNames[2], kNames[3]}};

struct tMeasurement {
  const tCounterMeasurement& defaults;
  u32 mode;
  std::vector<std::pair<tAttributeKey<tCIWString>, const char16_t*>> terminals;  // of counter 7
  tAttributeKey<i32> key;
  i32 value;
  bool isTimed;
};
const tMeasurement kMeasurements[] = {
    {kCountEdgesDefaults,
     1,
     {{kCountInput.terminal, u"3.7"}, {kCountDirectionInput.terminal, u"5.7"}, {kCountResetInput.terminal, u"2.7"}},
     {kCountDirection.id},
     10128,
     false},
    {kPeriodDefaults, 1, {{kPeriodInput.terminal, u"2.7"}}, kPeriodUnits, kSeconds, true},
    {kFrequencyDefaults, 1, {{kFrequencyInput.terminal, u"2.7"}}, kFrequencyUnits, kHertz, true},
    {kPulseWidthDefaults, 1, {{kPulseWidthInput.terminal, u"2.7"}}, {kPulseWidthUnits.id}, kSeconds, true},
    {kSemiPeriodDefaults, 1, {{kSemiPeriodTerminal, u"2.7"}}, kSemiPeriodUnits, kSeconds, true},
    {kTwoEdgeSeparationDefaults, 1, {{kTwoEdgeAuxiliaryTerminal, u"5.7"}, {kTwoEdgeGateTerminal, u"2.7"}}, kTwoEdgeUnits, kSeconds, true},
    {kLinearEncoderDefaults,
     1,
     {{kEncoderAInput.terminal, u"3.7"}, {kEncoderBInput.terminal, u"5.7"}, {kEncoderZInput.terminal, u"2.7"}},
     {kLengthUnits.id},
     10219,
     false},
    {kAngularEncoderDefaults, 1, {{kEncoderAInput.terminal, u"3.7"}}, {kAngleUnits.id}, 10146, false},
    {kInputPulseDefaults, 1, {{kPulseTicksTerminal, u"2.7"}}, kPulseTicksEdge, kRising, true},
    {kInputPulseDefaults, 2, {{kPulseTimeTerminal, u"2.7"}}, kPulseTimeUnits, kSeconds, true},
    {kInputPulseDefaults, 3, {{kPulseFrequencyTerminal, u"2.7"}}, kPulseFrequencyUnits, kHertz, true},
    {kOutputPulseDefaults, 1, {{kPulseOutputTerminal, u"4.7"}}, kPulseIdleLevel, kLow, false},
    {kOutputPulseDefaults, 2, {{kPulseOutputTerminal, u"4.7"}}, kPulseOutputTimeUnits, kSeconds, false},
    {kOutputPulseDefaults, 3, {{kPulseOutputTerminal, u"4.7"}}, kPulseOutputFrequencyUnits, kHertz, false}};

TEST(counterDefaults, ofEachMeasurementNameItsTerminals) {
  for (const tMeasurement& measurement : kMeasurements) {
    SCOPED_TRACE(testing::Message() << "attribute " << measurement.key.id);
    const bool isOutput = &measurement.defaults == &kOutputPulseDefaults;
    tTestAttributes expert(measurement.key, kCounterTimebaseSource, kCounterMaximum, kCounterOutputTimebaseRate);
    for (const auto& [key, name] : measurement.terminals) expert.attributes.emplace(key, new tAttribute<tCIWString>(key));
    tStatus2 status;
    applyDefaults(measurement.defaults, {7, measurement.mode}, kEngine, expert, status);
    ASSERT_EQ(status, 0);
    for (const auto& [key, name] : measurement.terminals) EXPECT_EQ(expert[key].getDefaultValue(), name);
    EXPECT_EQ(expert[measurement.key].getCoercedValue(), measurement.value);
    EXPECT_EQ(expert[kCounterTimebaseSource].getCoercedValue(), measurement.isTimed ? u"80MHzTimebase" : u"");
    EXPECT_EQ(expert[kCounterMaximum].getCoercedValue(), isOutput ? 0.0 : 125e6);
    EXPECT_EQ(expert[kCounterOutputTimebaseRate].getCoercedValue(), isOutput ? 80e6 : 0.0);
  }
}

TEST(counterDefaults, ofAnUnknownCounterOrModeAreTheCommonOnes) {
  for (const tCounterChoice choice : {tCounterChoice{8, 1}, tCounterChoice{0, 0}, tCounterChoice{0, 4}}) {
    tTestAttributes expert(kCounterOutputTimebaseRate, kPulseOutputTerminal, kPulseIdleLevel);
    tStatus2 status;
    applyDefaults(kOutputPulseDefaults, choice, kEngine, expert, status);
    EXPECT_EQ(status, kStatusUnexpected);
    EXPECT_EQ(expert[kCounterOutputTimebaseRate].getCoercedValue(), 80e6);
    EXPECT_EQ(expert[kPulseOutputTerminal].getState(), nKVVIQ200::kStateConstructed);
    EXPECT_EQ(expert[kPulseIdleLevel].getState(), nKVVIQ200::kStateConstructed);
  }
}

TEST(counterDefaults, startByTimeOnlyWhereTheChassisKeepsTime) {
  for (const tCounterDefaults* chassis : {&kTessikCounters, &kMerrowCounters}) {
    const bool keepsTime = chassis == &kMerrowCounters;
    tTestAttributes expert(kArmStartType, kStartTriggerTimescale, kSampleMode, kSyncUnlockBehavior, kChannelType, kInputSyncLost.channels,
                           kInputBufferSize);
    tStatus2 status;
    applyDefaults(chassis->device, expert, status);
    applyDefaults(chassis->timing, expert, status);
    applyDefaults(chassis->channel, expert, status);
    ASSERT_EQ(status, 0);
    EXPECT_EQ(expert[kInputBufferSize].getCoercedValue(), 1000u);
    EXPECT_EQ(expert[kSampleMode].getCoercedValue(), kFinite);
    EXPECT_EQ(expert[kChannelType].getCoercedValue(), kCounterInput);
    EXPECT_EQ(expert.accepts(kArmStartType, kTime), keepsTime);
    EXPECT_EQ(expert[kStartTriggerTimescale].getCoercedValue(), keepsTime ? kHostTimescale : 0);
    EXPECT_EQ(expert[kSyncUnlockBehavior].getCoercedValue(), keepsTime ? kMonitorSync : 0);
    EXPECT_EQ(expert[kInputSyncLost.channels].getCoercedValue().size(), keepsTime ? 1u : 0u);
  }
}

TEST(counterDefaults, ofTheFrequencyOutputFollowItsDescription) {
  const nKVQRT5X100::tFrequencyOutputTiming clocked{1}, plain{0};
  nKVQRT5X100::tFrequencyOutput output{"FreqOut", &plain};
  tTestAttributes expert(kPulseOutputTerminal, kPulseFrequency, kSampleTimingType, kReferenceTimebaseSource);
  tStatus2 status;
  applyFrequencyOutputChannelDefaults(&output, expert, status);
  applyFrequencyOutputTimingDefaults(&output, expert, status);
  ASSERT_EQ(status, 0);
  EXPECT_EQ(expert[kPulseOutputTerminal].getCoercedValue(), u"FreqOut");
  EXPECT_EQ(expert[kPulseFrequency].getCoercedValue(), 20e6);
  EXPECT_EQ(expert[kSampleTimingType].getCoercedValue(), kUnclocked);
  EXPECT_EQ(expert[kReferenceTimebaseSource].getCoercedValue(), u"");
  output.timing = &clocked;
  applyFrequencyOutputTimingDefaults(&output, expert, status);
  EXPECT_EQ(expert[kReferenceTimebaseSource].getCoercedValue(), u"None");

  output = {};
  tTestAttributes untouched(kPulseFrequency, kSampleTimingType);
  applyFrequencyOutputChannelDefaults(&output, untouched, status);
  EXPECT_EQ(status, kStatusNullReference);
  applyFrequencyOutputTimingDefaults(nullptr, untouched, status.clear());
  EXPECT_EQ(status, kStatusNullReference);
  EXPECT_EQ(untouched[kPulseFrequency].getState(), nKVVIQ200::kStateConstructed);
}
}
