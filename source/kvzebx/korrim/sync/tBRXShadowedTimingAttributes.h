#pragma once
#include "kvqrt5x/tShadowedTimingAttributes.h"
#include "names.h"

namespace nKVOVX100 {
// A task as a whole has one value for each of these. Where the host keeps no attribute of its own for it, the master's answers.
// clang-format off
inline constexpr u32 kSingleDeviceTimingAttributes[] = {
    kStartTriggerType, kStartTriggerTimescale, kStartTriggerTime,
    kSyncPulseType, kSyncPulseTimescale, kSyncPulseTime, kSyncPulseSource, kSyncPulseTerminal,
    kSyncPulseMinimumDelay, kSyncPulseDelay, kFilterDelay, kExtraSyncDelay,
    kSampleClockTimestampEnable, kSampleClockTimestamp, kSampleClockTimestampTimescale,
    kStartTriggerTimestampEnable, kStartTriggerTimestamp, kStartTriggerTimestampTimescale,
    kReferenceTriggerTimestampEnable, kReferenceTriggerTimestamp, kReferenceTriggerTimestampTimescale};
// clang-format on

// The attributes of a task over several devices, as its strategy shows them to the host. Lists are appended to, and emptied on an error.
class tBRXShadowedTimingAttributes : public nKVQRT5X100::tShadowedTimingAttributes {
 public:
  // Of every device. One that lacks it gives -200452, unless the attribute tells of lost synchronization.
  void queryDeviceAttributePtr(u32 id, const tCIWString& channel, tVector<iAttribute*>& attributes, tStatus2& status) override;
  void queryDeviceAttributePtr(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) override;
  // The task's own; else the master's, if the task has one value for it; else of every device that has it.
  void queryTimingAttributePtr(u32 id, const tCIWString& channel, tVector<iAttribute*>& attributes, tStatus2& status) override;
  void queryTimingAttributePtr(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) override;

 private:
  void queryDevices(u32 id, const tCIWString* channel, tVector<iAttribute*>& attributes, tStatus2& status);
};
}
