#include "tAICalibrationTaskManager.h"
#include "errorCodes.h"
#include "kvqyai/attributes.h"
#include "kvqyai/read.h"
#include "numbers.h"

namespace nKVOVR100 {
using nKVQYRL100::iScaler, nKVQYRL100::tInterleavedInputScalingStrategy;
using nKVTOQ100::iTask;

void tBufferManagedAIRuntimeManager::setSampleWidth(u32 byteCount, tStatus2& status) {
  if (byteCount != sizeof(i16) && byteCount != sizeof(i32)) status.setCode(kStatusNotSupportedValue, "kvovru");
  if (!status.isFatal()) sampleWidth = byteCount;
}

void tBufferManagedAIRuntimeManager::resizeBuffer(const tRawMeasurement& measurement, const tVector<u32>& channels, tStatus2& status) {
  channels.checkAllocation(status);
  channelCount = static_cast<u32>(channels.size());
  samplesPerChannel = measurement.samplesPerChannel;
  isSigned = measurement.isSigned;
  buffer = tVector<u8>(sizeof(i32) * channelCount * samplesPerChannel);
  buffer.checkAllocation(status);
}

tVector<f64> tBufferManagedAIRuntimeManager::readChannelMeans(tStatus2& status) {
  readRaw(buffer.data(), status);
  const auto getMeans = [&]<class T>(T) {
    tVector<f64> means;
    for (u32 channel = 0; channel < channelCount && !status.isFatal(); ++channel)
      means.push_back(meanOfStrided(reinterpret_cast<const T*>(buffer.data()) + channel, samplesPerChannel, channelCount, status));
    means.checkAllocation(status);
    return means;
  };
  if (sampleWidth == sizeof(i16)) return isSigned ? getMeans(i16()) : getMeans(u16());
  return isSigned ? getMeans(i32()) : getMeans(u32());
}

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
  task.setOnChannels(kInputRangeHigh, measurement.range.maximum.toF64(), status);
  task.setOnChannels(kInputRangeLow, measurement.range.minimum.toF64(), status);
  if (measurement.coupling != kDC && measurement.coupling != kAC) status.setCode(kErrorAttributeNotSupported, "kvovru");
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
  resizeBuffer(measurement, channels, status);
  task = tHiddenTask(u"", hostName, status);
  for (const u32 channel : channels) createChannel(measurement, channel, status);
  setAttributes(measurement, status);
  task.run(&iTask::verify, status);
  if (status.isFatal()) channelCount = 0;  // so that nobody reads a task that is half configured
}

u32 tAICalibrationTaskManager::readSamples(void* codes, tStatus2& status) {
  constexpr i32 kOverrun = -200010, kCalibrationOverrun = -201188;
  constexpr f64 kTimeout = 10;  // s
  if (channelCount == 0) status.setCode(kStatusUnexpected, "kvovru");
  nKVQYAI100::tReader* reader = status.isFatal() ? nullptr : task->getReader(status);
  if (!reader) status.setCode(kErrorNoReaderOrWriter, "kvovru");
  if (status.isFatal()) return 0;
  nKVQYAI100::setReaderF64Attribute(kTimeout, task.get(), reader, task->getReaderValueCache(), status);
  u64 count = 0;
  const auto read = [&](auto strategy) { reader->read(nKVQYAI100::kScaledSamples, samplesPerChannel, strategy, &count, nullptr, status); };
  if (sampleWidth == sizeof(i16))
    read(tInterleavedInputScalingStrategy(iScaler::kRawI16, static_cast<i16*>(codes)));
  else
    read(tInterleavedInputScalingStrategy(iScaler::kRawI32, static_cast<i32*>(codes)));
  if (count != samplesPerChannel) status.setCode(kErrorSampleMissing, "kvovru");
  if (status == kOverrun || status == kErrorSamplesLost) status.clear().setCode(kCalibrationOverrun, "kvovru");
  return static_cast<u32>(count);
}

u32 tAICalibrationTaskManager::readRaw(void* codes, tStatus2& status) {
  if (status.isFatal()) return 0;
  task.run(&iTask::commit, status);
  task.run(&iTask::start, status);
  const u32 count = readSamples(codes, status);
  for (const auto step : {&iTask::stop, &iTask::unreserve}) {
    tLocalStatus own(status);
    task.run(step, own);
  }
  return count;
}

f64 tAICalibrationTaskManager::queryDevice223B(tStatus2& status) const {
  f64 value = 0.0;
  nKVQYAI100::get223B(module.name, value, status);
  return value;
}
}
