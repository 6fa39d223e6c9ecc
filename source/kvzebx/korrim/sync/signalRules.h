#pragma once
#include "names.h"

// What the strategies that share signals over wires do differently, by kind of channel and of converter.
namespace nKVOVX100 {
enum class tConverters {
  kClocked,     // slaves take the master's sample clock
  kDeltaSigma,  // its timebase and its sync pulse
  kMixed        // all three
};

using tExportKeys = std::span<const tAttributeKey<tVector<tCIWString>>>;
inline constexpr tAttributeKey<tVector<tCIWString>> kAnalogInputExports[] = {kStartTriggerExports, kReferenceTriggerExports, kSampleClockExports,
                                                                             kTiming5767, kSampleTimebaseExports},
                                                    kDeltaSigmaExports[] = {kStartTriggerExports, kReferenceTriggerExports, kSampleClockExports,
                                                                            kSampleTimebaseExports, kSyncPulseExports},
                                                    kDigitalInputExports[] = {kStartTriggerExports, kReferenceTriggerExports, kSampleClockExports},
                                                    kOutputExports[] = {kStartTriggerExports, kSampleClockExports};

// What one kind of task shares between its devices by signals. `tSignalSyncStrategy` follows it.
struct tSignalRules {
  i32 channelType;
  tConverters converters;
  const char16_t* engine = nullptr;  // in the names of the master's terminals; null: its timing engine, which the runtime may choose
  u32 transferID = 0;                // channel attribute that must be the same on all channels; 0: none
  bool hasReferenceTrigger = false;
  bool relaysTriggers = true;  // the master takes a trigger that enters at a slave, also an analog one
  bool sharesPretriggerSamples = false;
  bool refusesPauseTrigger = true;
  tExportKeys exports;
};

// clang-format off
inline constexpr tSignalRules kSignalRules[] = {
    {.channelType = kAnalogInput, .converters = tConverters::kClocked, .transferID = kInputTransferMechanism,
     .hasReferenceTrigger = true, .sharesPretriggerSamples = true, .exports = kAnalogInputExports},
    {.channelType = kAnalogInput, .converters = tConverters::kDeltaSigma,
     .hasReferenceTrigger = true, .sharesPretriggerSamples = true, .exports = kDeltaSigmaExports},
    {.channelType = kAnalogInput, .converters = tConverters::kMixed,
     .hasReferenceTrigger = true, .sharesPretriggerSamples = true, .exports = kDeltaSigmaExports},
    {.channelType = kAnalogOutput, .converters = tConverters::kClocked, .engine = u"ao", .transferID = kOutputTransferMechanism,
     .relaysTriggers = false, .exports = kOutputExports},
    {.channelType = kAnalogOutput, .converters = tConverters::kDeltaSigma, .engine = u"ao",
     .refusesPauseTrigger = false, .exports = kDeltaSigmaExports},
    {.channelType = kAnalogOutput, .converters = tConverters::kMixed, .engine = u"ao",
     .exports = kDeltaSigmaExports},
    {.channelType = kDigitalInput, .converters = tConverters::kClocked, .engine = u"di", .transferID = kDigitalInputTransferMechanism,
     .hasReferenceTrigger = true, .relaysTriggers = false, .exports = kDigitalInputExports},
    {.channelType = kDigitalOutput, .converters = tConverters::kClocked, .engine = u"do", .transferID = kDigitalOutputTransferMechanism,
     .relaysTriggers = false, .exports = kOutputExports}};
// clang-format on

constexpr const tSignalRules* findSignalRules(i32 channelType, tConverters converters) {  // null: there is no such strategy
  for (const tSignalRules& rules : kSignalRules)
    if (rules.channelType == channelType && rules.converters == converters) return &rules;
  return nullptr;
}
}
