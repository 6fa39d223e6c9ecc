#include "taskTransfer.h"
#include "kvjoxt/setNamedCode.h"
#include "kvqyel/tTerminal.h"

#include <algorithm>
#include <cstring>

namespace nKVQYAI100 {
using namespace nKVRVTA100;
using nKVJOXT100::tLocalStatus;
using nKVQYRL100::iScaler;
using nKVQYRL100::iScalingStrategy;
using nKVVUX100::classOf;
using nKVVUX100::objectCast;

namespace {
constexpr u64 kFramesPerChunk = 4096;
constexpr i32 kNotInTask = -200486;

class tOffsetScaler : public iScaler {  // finds a device's frames in those of the task
 public:
  tOffsetScaler(std::unique_ptr<iScaler> inner, u32 offset) : inner(std::move(inner)), offset(offset) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32 zero, u64 sampleCount, tScaledDataFormat format,
             tStatus2& status) override {
    inner->scale(values, valueStride, static_cast<u8*>(frames) + offset, frameSize, zero, sampleCount, format, status);
  }

 private:
  std::unique_ptr<iScaler> inner;
  u32 offset;
};

class tRun {  // a transfer of a task that isn't running starts it, and ends it again
 public:
  tRun(iTransferTask& task, tStatus2& status) : task(task), status(status), isOwn(!task.isRunning()) {
    if (isOwn) task.run(status);
  }
  ~tRun() {
    if (!isOwn) return;
    tLocalStatus own(status);
    task.endRun(own);
  }
  tRun(const tRun&) = delete;
  tRun& operator=(const tRun&) = delete;

 private:
  iTransferTask& task;
  tStatus2& status;
  bool isOwn;
};

template <class T>
void resize(tVector<T>& kept, std::size_t size, tStatus2& status) {  // a failure doesn't stick to the next try
  kept.resize(size);
  kept.checkAllocation(status);
  kept.clearAllocationFailed();
}

// With room for a whole chunk at once, so that a longer read than the first needs no memory either.
void makeRoom(tVector<u8>& frames, u64 frameCount, u32 frameSize, tStatus2& status) {
  if (frames.size() >= frameCount * frameSize) return;
  frames.reserve(kFramesPerChunk * frameSize);
  resize(frames, frameCount * frameSize, status);
}

nKVQYEL200::iInputExpression* chooseInputExpression(nKVQYEL200::iInputProviderExpert& provider, u32& changed, tStatus2& status) {
  nKVQYEL200::iInputExpression* own = provider.getInputExpression(changed, status);
  auto* counter = objectCast<nKVQYEL200::iInputProviderExpert2>(&provider);
  u32 hasOtherChanged = 0;
  nKVQYEL200::iInputExpression* other = own && counter ? counter->getAuxiliaryInputExpression(hasOtherChanged, own, status) : nullptr;
  if (other && hasOtherChanged) changed = 1;
  return other ? other : own;
}

// A strategy passes over the frames once for each channel: a few at a time, they and their values stay in the processor's nearest cache.
void scaleInPieces(iScalingStrategy& strategy, u64 blockLength, u64 firstSample, void* frames, u32 frameSize, u64 frameCount, tStatus2& status) {
  constexpr u64 kBytesPerPiece = 8192, kFewestFrames = 64;
  const u64 piece = std::max(kBytesPerPiece / std::max(frameSize, 1u), kFewestFrames);
  for (u64 done = 0; done < frameCount && !status.isFatal(); done += piece) {
    void* start = static_cast<u8*>(frames) + done * frameSize;
    strategy.scale(blockLength, firstSample + done, &start, &frameSize, std::min(frameCount - done, piece), status);
  }
}

void copyFrames(const u8* from, u32 fromSize, u8* to, u32 toSize, u32 byteCount, u64 frameCount) {
  for (; frameCount > 0; --frameCount, from += fromSize, to += toSize) std::memcpy(to, from, byteCount);
}
}

void tTaskTransfer::open(tStatus2& status) {
  streams.clear();
  scalers.clear();
  for (const tTaskDevice& device : task.getChannels().getDevices())
    if (!device.parent) openDevice(*device.expert, status);
  tPlainDevice& plain = task.getChannels().getPlainDevice();
  if (plain.getFrameSize() > 0) tryAllocating(status, [&] { streams.push_back({.input = &plain, .frameSize = plain.getFrameSize()}); });
  frameSize = 0;
  for (tTaskStream& stream : streams) stream.offset = std::exchange(frameSize, frameSize + stream.frameSize);
}

void tTaskTransfer::openDevice(nKVVIQ200::iDeviceExpert& device, tStatus2& status) {
  auto* provider = queryExpert<nKVQYEL200::iTerminalProviderExpert>(device, status);
  nKVWAJ110::iRuntime* runtime = task.getRuntime(status);
  if (!provider || !runtime) return;
  nKVVIQ200::tItemList<const nKVQYEL200::tTerminal*> terminals;
  u32 changed = 0;
  provider->addTerminals(terminals, changed, status);
  for (const nKVQYEL200::tTerminal* terminal : terminals.items) {
    auto* supervisor = runtime->getPrimitiveSupervisor(terminal->getPrimitiveID(), status);
    tTaskStream stream;
    if (auto* inputs = isOutput ? nullptr : objectCast<nKVQYRL100::iInputStreamPrimitiveSupervisor>(supervisor))
      stream.input = inputs->getInputStream(status);
    if (auto* outputs = isOutput ? objectCast<nKVQYRL100::iOutputStreamPrimitiveSupervisor>(supervisor) : nullptr)
      stream.output = outputs->getOutputStream(status);
    if (!stream.input && !stream.output) continue;  // a digital output has a second terminal, to read back
    stream.device = &device;
    stream.frameSize = terminal->getRawDataWidth();
    tryAllocating(status, [&] { streams.push_back(std::move(stream)); });
    return;
  }
}

void tTaskTransfer::updateScaler(const tTaskChannel& channel, std::unique_ptr<iScaler>& scaler, tStatus2& status) {
  const auto stream = std::find_if(streams.begin(), streams.end(), [&](const tTaskStream& one) { return one.device == channel.outermostDevice; });
  if (stream == streams.end()) status.setCode(kStatusMissing, "kvrvtfu");
  if (status.isFatal()) return;
  if (!channel.outermostDevice) {
    if (!scaler) scaler.reset(createPlainScaler(stream->offset + channel.plainOffset, isOutput, status));
    return;
  }
  if (scaler && !isOutput) return;  // an input's scaling holds until the next start, whatever its expert says of changes
  const auto query = [&]<class T>() { return objectCast<T>(channel.expert->queryChannelExpertInterfaceChainToParent(classOf<T>(), status), status); };
  u32 changed = !scaler;
  nKVQYEL200::iExpression* expression = nullptr;
  if (isOutput) {
    if (auto* provider = query.operator()<nKVQYEL200::iOutputProviderExpert>()) expression = provider->getScaledOutputExpression(changed, status);
  } else if (auto* provider = query.operator()<nKVQYEL200::iInputProviderExpert>()) {
    expression = chooseInputExpression(*provider, changed, status);
  }
  if (!expression) status.setCode(kStatusNullReference, "kvrvtfu");
  if (status.isFatal() || !changed) return;
  std::unique_ptr<iScaler> inner(expression->createScaler(nullptr, status));
  scaler.reset(newObject<tOffsetScaler>(status, std::move(inner), stream->offset));
}

void tTaskTransfer::prepareScaling(iScalingStrategy& strategy, const tVector<tCIWString>& channelNames, tStatus2& status) {
  const auto& channels = task.getChannels().getAll();
  if (scalers.size() != channels.size()) tryAllocating(status, [&] { scalers.resize(channels.size()); });
  resize(scalerList, channels.size(), status);
  if (status.isFatal()) return;
  channelIDs.clear();
  channelIDs.clearAllocationFailed();
  const auto addChannel = [&](std::size_t id) {
    updateScaler(*channels[id], scalers[id], status);
    scalerList[id] = scalers[id].get();
    channelIDs.push_back(static_cast<u32>(id));
  };
  if (channelNames.empty())
    for (std::size_t id = 0; id < channels.size(); ++id)
      if (!channels[id]->isHidden) addChannel(id);
  for (const tCIWString& name : channelNames) {
    const auto place = std::find_if(channels.begin(), channels.end(), [&](const auto& one) { return one->name == name; });
    if (place == channels.end())
      nKVJOXT100::setNamedCode(status, kNotInTask, "kvrvtfu", nKVJOXT100::kUsageChannelName, name);
    else
      addChannel(place - channels.begin());
  }
  channelIDs.checkAllocation(status);
  strategy.setChannelIDVtr(&channelIDs);
  strategy.setScalerVtr(&scalerList);
}

tTaskReader::tTaskReader(iTransferTask& task, u32 taskNumber, tStatus2& status) : tTaskTransfer(task, false), attributes(taskNumber, nullptr) {
  attributes.add(kReadTimeout, kChannelsToRead);
  attributes.checkAllocation(status);
  constexpr f64 kDefaultTimeout = 10.0;  // seconds
  if (!status.isFatal()) attributes.get(kReadTimeout).setAllValues(kDefaultTimeout, status);
}

void tTaskReader::open(tStatus2& status) {
  tTaskTransfer::open(status);
  framesGiven = 0;
}

void tTaskReader::read(i32 mode, u64 samplesPerChannel, iScalingStrategy& strategy, u64* samplesRead, void*, tStatus2& status) {
  if (mode != kScaledSamples && mode != kLineStates && mode != kOneRawSample) status.setCode(kStatusNotSupportedValue, "kvrvtfu");
  if (status.isFatal()) return;
  const tRun run(task, status);
  if (!status.isFatal()) prepareScaling(strategy, attributes.get(kChannelsToRead).getCoercedValue(), status);
  u64 done = 0;
  for (bool isMore = true; isMore && done < samplesPerChannel && !status.isFatal() && !task.isEnded();) {
    const u64 wanted = std::min(samplesPerChannel - done, kFramesPerChunk);
    const u64 count = readAhead(wanted, status);
    void* frames = joinFrames(count, status);
    scaleInPieces(strategy, samplesPerChannel, done, frames, frameSize, count, status);
    dropFrames(count);
    done += count;
    isMore = count == wanted;
  }
  if (!status.isFatal()) strategy.endScaling(samplesPerChannel, done, status);
  if (samplesRead) *samplesRead = done;
}

bool tTaskReader::hasAllSamples(tStatus2& status) {
  if (task.getAttributes().readTiming(kSampleMode, status) != kFinite) return false;
  const u64 total = task.getAttributes().readTiming(kSamplesPerChannel, status);
  for (u64 ahead = 0; framesGiven + ahead < total && !status.isFatal();) {
    const u64 wanted = std::min(total - framesGiven, ahead + kFramesPerChunk);
    ahead = readAhead(wanted, status);
    if (ahead < wanted) break;
  }
  return true;
}

u64 tTaskReader::readAhead(u64 frameCount, tStatus2& status) {
  const f64 timeout = attributes.get(kReadTimeout).getCoercedValue();
  u64 available = streams.empty() ? 0 : frameCount;
  for (tTaskStream& stream : streams) {
    if (stream.frameCount < frameCount) {
      u8* start = stream.buffer.data();
      std::copy_n(start + stream.firstFrame * stream.frameSize, stream.frameCount * stream.frameSize, start);
      stream.firstFrame = 0;
      makeRoom(stream.buffer, frameCount, stream.frameSize, status);
      if (status.isFatal()) return 0;
      stream.frameCount += stream.input->read(stream.buffer.data() + stream.frameCount * stream.frameSize, stream.frameSize,
                                              frameCount - stream.frameCount, timeout, status);
    }
    available = std::min(available, stream.frameCount);
  }
  return available;
}

void* tTaskReader::joinFrames(u64 frameCount, tStatus2& status) {
  if (streams.size() == 1) return streams[0].buffer.data() + streams[0].firstFrame * frameSize;
  makeRoom(joined, frameCount, frameSize, status);
  if (status.isFatal()) return nullptr;
  for (const tTaskStream& stream : streams)
    copyFrames(stream.buffer.data() + stream.firstFrame * stream.frameSize, stream.frameSize, joined.data() + stream.offset, frameSize,
               stream.frameSize, frameCount);
  return joined.data();
}

void tTaskReader::dropFrames(u64 frameCount) {
  framesGiven += frameCount;
  for (tTaskStream& stream : streams) {
    stream.firstFrame += frameCount;
    stream.frameCount -= frameCount;
  }
}

void tTaskWriter::write(i32 mode, u64 samplesPerChannel, iScalingStrategy& strategy, u64* samplesWritten, void*, tStatus2& status) {
  if (mode != kScaledSamples && mode != kLineStates) status.setCode(kStatusNotSupportedValue, "kvrvtfu");
  if (status.isFatal()) return;
  if (!task.isRunning() && fillsBuffer(status)) {
    task.ensureCommitted(status);
    if (!status.isFatal()) open(status);
    send(samplesPerChannel, strategy, samplesWritten, status);
  } else {
    const tRun run(task, status);
    send(samplesPerChannel, strategy, samplesWritten, status);
  }
}

// Samples that a clock puts out wait for the user's start.
bool tTaskWriter::fillsBuffer(tStatus2& status) {
  task.ensureVerified(status);
  const auto hasBuffer = [](const auto& channel) { return channel->type == kAnalogOutput || channel->type == kDigitalOutput; };
  return std::ranges::any_of(task.getChannels().getAll(), hasBuffer) && task.getAttributes().readTiming(kSampleTimingType, status) == kSampleClock;
}

void tTaskWriter::send(u64 samplesPerChannel, iScalingStrategy& strategy, u64* samplesWritten, tStatus2& status) {
  if (!status.isFatal()) prepareScaling(strategy, {}, status);
  u64 done = 0;
  while (done < samplesPerChannel && !status.isFatal()) {
    const u64 count = std::min(samplesPerChannel - done, kFramesPerChunk);
    tVector<u8> frames(count * frameSize);
    frames.checkAllocation(status);
    void* start = frames.data();
    if (!status.isFatal()) strategy.scale(samplesPerChannel, done, &start, &frameSize, count, status);
    for (const tTaskStream& stream : streams) writeFrames(stream, frames, count, status);
    if (!status.isFatal()) done += count;
  }
  if (!status.isFatal()) strategy.endScaling(samplesPerChannel, done, status);
  if (samplesWritten) *samplesWritten = done;
}

void tTaskWriter::writeFrames(const tTaskStream& stream, const tVector<u8>& frames, u64 frameCount, tStatus2& status) {
  tVector<u16> codes((frameCount * stream.frameSize + 1) / sizeof(u16));
  codes.checkAllocation(status);
  if (status.isFatal()) return;
  copyFrames(frames.data() + stream.offset, frameSize, reinterpret_cast<u8*>(codes.data()), stream.frameSize, stream.frameSize, frameCount);
  if (stream.output)
    stream.output->write(static_cast<u32>(frameCount), 0, codes, 0, status);
  else
    task.getChannels().getPlainDevice().write(codes.data(), frameCount, status);
}
}
