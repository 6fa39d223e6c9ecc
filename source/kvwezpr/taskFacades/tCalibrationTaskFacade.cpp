#include "tCalibrationTaskFacade.h"
#include "kvqyai/utilities.h"

KV_REGISTER_CLASS(nKVWEZPR4TUH100::tCalibrationTaskFacade);

namespace nKVWEZPR4TUH100 {
namespace {
bool isWritable(const tHiddenTask& task, tStatus2& status) {  // reports of the writers spell the folder in small letters
  if (!task) status.setCode(kStatusNullReference, "kvovru", "source/kvwezpr/taskfacades/tCalibrationTaskFacade", __LINE__);
  return !status.isFatal();
}

template <class T, class tInContext = T>
bool copyToTiming(tHiddenTask& task, u32 id, const nKVWEZ110::tCalibrationContext& context, u32 key, tStatus2& status) {
  const tInContext* value = context.peekValue(tAttributeKey<tInContext>{key});
  if (value && isWritable(task, status)) task.setOnTiming(tAttributeKey<T>{id}, *value, status);
  return value;
}
}

template <class T>
bool tCalibrationTaskFacade::copyToChannels(tHiddenTask& task, u32 id, const tCalibrationContext& context, u32 key, tStatus2& status) {
  const T* value = context.peekValue(tAttributeKey<T>{key});
  if (value && isWritable(task, status)) task.setOnChannels(tAttributeKey<T>{id}, *value, status);
  return value;
}
template bool tCalibrationTaskFacade::copyToChannels<f64>(tHiddenTask&, u32, const tCalibrationContext&, u32, tStatus2&);
template bool tCalibrationTaskFacade::copyToChannels<i32>(tHiddenTask&, u32, const tCalibrationContext&, u32, tStatus2&);
template bool tCalibrationTaskFacade::copyToChannels<u32>(tHiddenTask&, u32, const tCalibrationContext&, u32, tStatus2&);
template bool tCalibrationTaskFacade::copyToChannels<tCIWString>(tHiddenTask&, u32, const tCalibrationContext&, u32, tStatus2&);

bool tCalibrationTaskFacade::requireTask(tStatus2& status) const {
  if (!task) status.setCode(kStatusNullReference, "kvovru");
  return !status.isFatal();
}

void tCalibrationTaskFacade::createTask(const tWString& hostName, tStatus2& status) {
  if (status.isFatal()) return;
  task.destroy(status);
  hostName.checkAllocation(status);
  task = tHiddenTask(u"", hostName, status);
}

void tCalibrationTaskFacade::run(void (nKVTOQ100::iTask::*step)(tStatus2&), tStatus2& status) {
  if (requireTask(status)) task.run(step, status);
}

void tCalibrationTaskFacade::addChannels(const tWString&, i32, tStatus2& status) { status.setCode(kStatusUnexpected, "kvovru"); }

void tCalibrationTaskFacade::addChannelsOfType(const tWString& physicalChannels, i32 usage, i32 channelType, tStatus2& status) {
  if (!requireTask(status)) return;
  task.addChannels(physicalChannels, channelType, usage, status);
  channelNames.clearAllocationFailed();
  nKVQYAI100::parseColonSyntaxStringToVectorW(physicalChannels, channelNames, status);
  channelNames.checkAllocation(status);
}

void tCalibrationTaskFacade::copySettings(std::span<const tSetting> settings, const tCalibrationContext& context, tStatus2& status) {
  context.checkAllocation(status);  // a key that it has lost is not one that is missing
  for (const auto& [id, fallbackKey, copy] : settings)
    if (!copy(task, id, context, id, status) && fallbackKey != kAllOnes) copy(task, id, context, fallbackKey, status);
}

void tCalibrationTaskFacade::configure(const tCalibrationContext& context, tStatus2& status) {
  static constexpr tSetting kSettings[] = {onChannels(kNominalConstants),
                                           {kSampleTimingType, kAllOnes, copyToTiming<i32>},
                                           {kSampleMode, kAllOnes, copyToTiming<i32>},
                                           {kSampleRate, kAllOnes, copyToTiming<f64>},
                                           {kSamplesPerChannel, kAllOnes, copyToTiming<u64, u32>},
                                           onChannels(kExcitationSource)};
  copySettings(kSettings, context, status);
  copyAcquisitionKind(context, status);
}

// Few channels have this attribute. It is set only where all of them tell one value for it.
void tCalibrationTaskFacade::copyAcquisitionKind(const tCalibrationContext& context, tStatus2& status) {
  const i32* kind = context.peekValue(kAcquisitionKind);
  if (status.isFatal() || !kind || !task) return;
  tStatus2 probe;
  i32 present = 0;
  nKVQYAI100::getTaskChannelAttribute(task.get(), {}, kAcquisitionKind, present, probe);
  if (probe == kStatusNoMemory) status.merge(probe);  // that is no answer
  if (!probe.isFatal()) task.setOnChannels(kAcquisitionKind, *kind, status);
}
}
