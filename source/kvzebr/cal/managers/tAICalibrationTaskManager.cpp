#include "tAICalibrationTaskManager.h"
#include "errorCodes.h"
#include "kvqyai/read.h"
#include "numbers.h"

namespace nKVOVR100 {
using nKVTOQ100::iTask;

// The channel behind both codes: an internal one where the module has such, else one of its own; null: none.
const char16_t* tAICalibrationTaskManager::findChannel(const tRawMeasurement& measurement) const {
  const auto findIn = [&](const auto& channels) -> const char16_t* {
    for (const auto& channel : channels)
      if (channel.positiveInput == measurement.positiveInput && channel.negativeInput == measurement.negativeInput) return channel.name;
    return nullptr;
  };
  const tFrontEndRecord* frontEnd = module.product->analogInput->frontEnd;
  if (frontEnd && !frontEnd->internalChannels.empty()) return findIn(frontEnd->internalChannels);
  for (const auto list : {&tChannelTable::moreAnalogInputs, &tChannelTable::coldJunctions, &tChannelTable::analogInputs})
    if (const char16_t* name = findIn(module.product->channels->*list)) return name;
  return nullptr;
}

void tAICalibrationTaskManager::createChannel(const tRawMeasurement& measurement, u32 channel, tStatus2& status) {
  const auto inputs = module.product->channels->analogInputs;
  const char16_t* name = module.product->analogInput->channelCount < 2 ? findChannel(measurement)
                         : channel < inputs.size()                     ? inputs[channel].name
                                                                       : nullptr;
  if (!name) status.setCode(kStatusUnexpected, "kvovru");
  if (!status.isFatal()) task.addChannels(module.name + u"/" + name, kAnalogInput, kVoltage, status);
}

void tAICalibrationTaskManager::setAttributes(const tRawMeasurement& measurement, tStatus2& status) {
  if (measurement.coupling != kDC && measurement.coupling != kAC) status.setCode(kErrorAttributeNotSupported, "kvovru");
  task.setOnChannels(kInputRangeHigh, measurement.range.maximum.toF64(), status);
  task.setOnChannels(kInputRangeLow, measurement.range.minimum.toF64(), status);
  task.setOnChannels(kCoupling, measurement.coupling, status);
  if (module.product->analogInput->channelCount > 1)
    if (const char16_t* internalChannel = findChannel(measurement)) task.setOnChannels(kInternalChannel, internalChannel, status);
  task.setOnTiming(kSampleTimingType, kSampleClock, status);
  task.setOnTiming(kSampleMode, kFinite, status);
  task.setOnTiming(kSampleTimebaseDivisor, measurement.timebaseDivisor, status);
  task.setOnTiming(kSamplesPerChannel, measurement.samplesPerChannel, status);
}

void tAICalibrationTaskManager::configureChannels(const tRawMeasurement& measurement, const tVector<u32>& channels, tStatus2& status) {
  if (!module.product || !module.product->analogInput || !module.product->channels) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  task.destroy(status);
  task = tHiddenTask(u"", hostName, status);
  for (const u32 channel : channels) createChannel(measurement, channel, status);
  channelCount = static_cast<u32>(channels.size());
  samplesPerChannel = measurement.samplesPerChannel;
  setAttributes(measurement, status);
  task.run(&iTask::verify, status);
}

void tAICalibrationTaskManager::readSamples(i32* codes, tStatus2& status) {
  constexpr i32 kNoReader = -200092, kFewerSamples = -200697, kOverrun = -200010, kOtherOverrun = -200361, kCalibrationOverrun = -201188;
  constexpr i32 kReadMode = 1;
  if (channelCount == 0) status.setCode(kStatusUnexpected, "kvovru");
  nKVQYAI100::tReader* reader = status.isFatal() ? nullptr : task->getReader(status);
  if (!reader) status.setCode(kNoReader, "kvovru");
  if (status.isFatal()) return;
  nKVQYAI100::setReaderF64Attribute(10.0, task.get(), reader, task->getReaderValueCache(), status);
  nKVQYRL100::tInterleavedInputScalingStrategy<i32> strategy(nKVQYRL100::iScaler::kRawI32, codes);
  u64 count = 0;
  reader->read(kReadMode, samplesPerChannel, strategy, &count, nullptr, status);
  if (count != samplesPerChannel) status.setCode(kFewerSamples, "kvovru");
  if (status == kOverrun || status == kOtherOverrun) status.clear().setCode(kCalibrationOverrun, "kvovru");
}

tVector<i32> tAICalibrationTaskManager::readRaw(tStatus2& status) {
  tVector<i32> codes(u64{channelCount} * samplesPerChannel);
  codes.checkAllocation(status);
  if (status.isFatal()) return codes;
  task.run(&iTask::commit, status);
  task.run(&iTask::start, status);
  readSamples(codes.data(), status);
  for (const auto step : {&iTask::stop, &iTask::unreserve}) {
    tLocalStatus own(status);
    task.run(step, own);
  }
  return codes;
}

tVector<f64> tAICalibrationTaskManager::readChannelMeans(tStatus2& status) {
  const tVector<i32> codes = readRaw(status);
  tVector<f64> means;
  for (u32 channel = 0; channel < channelCount && !status.isFatal(); ++channel)
    means.push_back(meanOfStrided(codes.data() + channel, samplesPerChannel, channelCount, status));
  return means;
}
}
