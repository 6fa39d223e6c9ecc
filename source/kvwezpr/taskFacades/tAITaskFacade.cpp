#include "tAITaskFacade.h"
#include <limits>
#include "kvqyai/read.h"
#include "errorCodes.h"

KV_REGISTER_CLASS(nKVWEZPR4TUH100::tAITaskFacade);

namespace nKVWEZPR4TUH100 {
using nKVQYRL100::iScaler;

void tAITaskFacade::configure(const tCalibrationContext& context, tStatus2& status) {
  static constexpr tSetting kSettings[] = {onChannels(kAutoZeroMode),
                                           onChannels(kInputMaximum, kInputRangeHigh),
                                           onChannels(kInputMinimum, kInputRangeLow),
                                           onChannels(kExcitationVoltageOrCurrent),
                                           onChannels(kExcitationValue),
                                           onChannels(kTerminalConfiguration),
                                           onChannels(kResistanceConfiguration),
                                           onChannels(kBridgeConfiguration),
                                           onChannels(kInput10765),
                                           onChannels(kInput10766),
                                           onChannels(kInput12217),
                                           onChannels(kInput6168),
                                           onChannels(kCoupling),
                                           onChannels(kADCTimingMode),
                                           onChannels(kInput4144),
                                           onChannels(kBridgeResistance),
                                           onChannels(kInternalChannel),
                                           onChannels(kInput12221),
                                           onChannels(kFilterEnable)};
  copySettings(kSettings, context, status);
  if (const f64* timeout = context.peekValue(kReadTimeout); timeout && !status.isFatal()) readTimeout = *timeout;
  tCalibrationTaskFacade::configure(context, status);
}

void tAITaskFacade::setChannelsToRead(tStatus2& status) {
  if (!task) status.setCode(kStatusNullReference, "kvovru");
  if (channelNames.empty()) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  iAttribute* channelsToRead = nKVQYAI100::getReadAttributePtr(task.get(), kChannelsToRead, status);
  if (nKVQYAI100::setUserValue(channelsToRead, channelNames, status)) nKVQYAI100::setAttributeStateNotVerified(task.get(), status);
}

template <class T>
void tAITaskFacade::readChannelBlocks(iScaler::tScaledDataFormat format, tVector<tVector<f64>>& samples, u64 samplesPerChannel, tStatus2& status) {
  setChannelsToRead(status);
  if (status.isFatal()) return;
  nKVQYAI100::tReader* reader = task->getReader(status);
  if (!reader) status.setCode(kErrorNoReaderOrWriter, "kvovru", "includes/kvqyai/tTask", __LINE__);
  const std::size_t channelCount = channelNames.size();
  if (samplesPerChannel > std::numeric_limits<std::size_t>::max() / channelCount) status.setCode(kStatusNoMemory, "kvovru");
  tVector<T> blocks(status.isFatal() ? 0 : channelCount * samplesPerChannel);
  blocks.checkAllocation(status);
  if (status.isFatal()) return;

  nKVQYRL100::tNoninterleavedInputScalingStrategy<T> strategy(format, blocks.data());
  nKVQYAI100::setReaderF64Attribute(readTimeout, task.get(), reader, task->getReaderValueCache(), status);
  u64 samplesRead = 0;
  reader->read(nKVQYAI100::kScaledSamples, samplesPerChannel, strategy, &samplesRead, nullptr, status);
  if (samplesRead != samplesPerChannel) status.setCode(kErrorSampleMissing, "kvovru", "source/kvwezpr/taskfacades/tAITaskFacade", __LINE__);

  samples.clearAllocationFailed();
  if (format == iScaler::kScaledF64 || !status.isFatal()) samples.resize(channelCount);  // a scaled read leaves that many lists in any case
  for (std::size_t channel = 0; channel < samples.size() && !status.isFatal(); ++channel)
    samples[channel].assign(blocks.data() + channel * samplesPerChannel, blocks.data() + (channel + 1) * samplesPerChannel);
  samples.checkAllocation(status);
}

void tAITaskFacade::readRawSamples(tVector<tVector<f64>>& samples, u64 samplesPerChannel, tStatus2& status) {
  readChannelBlocks<i32>(iScaler::kRawI32, samples, samplesPerChannel, status);
}

void tAITaskFacade::readScaledSamples(tVector<tVector<f64>>& samples, u64 samplesPerChannel, tStatus2& status) {
  readChannelBlocks<f64>(iScaler::kScaledF64, samples, samplesPerChannel, status);
}
}
