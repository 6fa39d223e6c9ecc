/*
 * Keeps channels and tasks running on in-process state instead of on the library's experts. A
 * channel expert answers attribute queries from its own list first and passes the rest to its
 * parent, if it has one. The device lays out one f64 per channel in each frame, fills input frames
 * from the shared world of cables, samples and signals, and notes output frames as text. The
 * functions for tests change that same world, with one mutex around each access. Pulses are
 * counted from a baseline taken at start, so channels must be added and cables connected before
 * it.
 */
#include "hostChannels.h"
#include "kvqyai/cables.h"
#include "kvqyai/hostTest.h"
#include "kvqyai/tPlainSignals.h"
#include "taskCalls.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>

namespace nKVQYAI100 {
using namespace nKVRVTA100;
using nHostTest::countPulses, nHostTest::sendPulses;

namespace {
tNString toText(f64 value) { return formatText("%g", value); }
tNString toText(i32 value) { return formatText("%d", value); }
tNString toText(u32 value) { return formatText("%u", value); }
// The cast matches %llu exactly, whichever 64-bit type u64 stands for.
tNString toText(u64 value) { return formatText("%llu", static_cast<unsigned long long>(value)); }
tNString toText(const tCIWString& value) { return toNarrow(value); }
template <class T>
tNString toText(const tVector<T>& list) {
  tNString text;
  // A separator goes in once the text has content, so 1.5 and 2 become "1.5, 2" and an empty list
  // gives empty text.
  for (const T& value : list) text += (text.empty() ? tNString() : tNString(", ")) + toText(value);
  return text;
}

template <class T>
class tNotedAttribute : public nKVVIQ200::tAttribute<T> {  // tests see its changes
 public:
  // `state` belongs to a base class that depends on T, so it is only found through `this->`.
  tNotedAttribute(u32 id, u32 taskNumber) : nKVVIQ200::tAttribute<T>(id), taskNumber(taskNumber) { this->state = nKVVIQ200::kStateDefault; }
  bool setAndCommit(u32 newState, const T& value, tStatus2& status) override {
    // The base commits first. The note depends on the status and not on the returned bool, so a
    // value refused with a fatal status leaves no trace. Setting id 12 to 1.5 notes "set 12 1.5".
    const bool result = nKVVIQ200::tAttribute<T>::setAndCommit(newState, value, status);
    if (!status.isFatal()) noteTaskCall(taskNumber, formatText("set %u ", this->id) + toText(value));
    return result;
  }

 private:
  u32 taskNumber;
};

// The pulse total lives on the cable: sendPulses adds at the output end, and countPulses reads at
// the input end.
struct tCable {
  tCIWString output, input;
  u64 pulseCount = 0;
};
struct tPlainWorld {  // what tests have set up
  // Guards the fields below. It is not recursive, so code that holds it must not call sendPulses,
  // countPulses or the other functions that lock it.
  std::mutex lock;
  std::vector<tCable> cables;
  std::map<nKVVUX100::tGUID, tVector<tCIWString>> channels;  // a cleared configuration never gives a GUID again
  struct {
    f64 value = 0.0;
    // The highest u64 means no limit: the std::min in `read` then leaves the requested frame count
    // as it is.
    u64 count = ~u64{};
    i32 result = 0;
  } samples;
  // While set, it overrides `samples.value` for analog inputs, frame by frame.
  nHostTest::tPlainSignals::tSignal signal;
};
tPlainWorld& getWorld() {
  // Created on first use and never destroyed, so it can still be reached while other static
  // objects go away.
  static tPlainWorld& world = *new tPlainWorld;
  return world;
}
class tPlainScaler : public nKVQYRL100::iScaler {  // between an f64 of a frame and the caller's values
 public:
  tPlainScaler(u32 offset, bool isOutput) : offset(offset), isOutput(isOutput) {}
  void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32, u64 sampleCount, tScaledDataFormat format, tStatus2& status) override {
    if (status.isFatal()) return;
    u8* value = static_cast<u8*>(values);
    u8* sample = static_cast<u8*>(frames) + offset;
    // Values and frames advance by their own strides, so the caller's values may lie interleaved
    // with others.
    for (u64 i = 0; i < sampleCount; ++i, value += valueStride, sample += frameSize) {
      if (format == kScaledF64)
        move<f64>(value, sample);
      else if (format == kRawI16)
        move<i16>(value, sample);
      else if (format == kRawI32)
        move<i32>(value, sample);
      else
        move<u32>(value, sample);
    }
  }

 private:
  template <class T>
  void move(u8* value, u8* sample) const {
    // Neither side has to be aligned for its type, so both are reached through memcpy and these
    // two locals.
    T typed;
    f64 number;
    if (isOutput) {
      std::memcpy(&typed, value, sizeof typed);
      number = typed;
      std::memcpy(sample, &number, sizeof number);
    } else {
      std::memcpy(&number, sample, sizeof number);
      // The cast cuts the fraction off: 2.9 arrives as 2 in an integer format.
      typed = static_cast<T>(number);
      std::memcpy(value, &typed, sizeof typed);
    }
  }
  u32 offset;
  bool isOutput;
};
}

template <class T>
void tHostAttributes::addOne(u32 id) {
  // `add` has no status parameter, so a failed allocation is kept in `additions` until
  // checkAllocation passes it on.
  tryAllocating(additions, [&] { attributes.emplace_back(std::make_unique<tNotedAttribute<T>>(id, taskNumber))->setOwner(owner); });
}
nKVVIQ200::tAttributeBase* tHostAttributes::find(u32 id) const {
  // A linear search in order of addition; if an id was added twice, the first one answers.
  for (const auto& one : attributes)
    if (one->getID() == id) return one.get();
  // `get` dereferences this result without a test, which is why it may only be used for keys that
  // were added.
  return nullptr;
}
void tHostAttributes::exportAll(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  for (const auto& one : attributes) one->exportUserDesiredValue(writer, status);
}
// `add` in the header calls addOne, but its body is here. These instantiations let other sources
// add attributes of the two types.
template void tHostAttributes::addOne<f64>(u32);
template void tHostAttributes::addOne<tVector<tCIWString>>(u32);

tHostChannelExpert::tHostChannelExpert(i32 channelType, iChannelExpert* parent, tHostAttributes attributes)
    : own(std::move(attributes)), parent(parent) {
  if (channelType == kAnalogInput)
    own.add(kInputScaleName, kBridgeInitialVoltage, kLeadOffsetVoltage, kScale12166, kScale6463, kInput4144, kInput10765, kInput10766, kInput12217,
            kInput12221);
  if (channelType == kAnalogOutput)
    own.add(kOutputScaleName, kOutput10776, kOutput10786, kOutput10777, kOutput10857, kOutput10858, kOutput10859, kOutput10862);
  // With a parent, the remaining attributes are its business. Adding them here as well would hide
  // the parent's, since the own list is searched first.
  if (parent) return;

  own.add(kChannelType);
  // Digital channels hold a list of lines, the others a single physical channel;
  // setPhysicalChannels relies on this split.
  if (channelType == kDigitalInput || channelType == kDigitalOutput)
    own.add(kPhysicalLines);
  else
    own.add(kPhysicalChannel);
  if (channelType == kCounterOutput)
    own.add(kPulseFirstTicks, kPulseSecondTicks, kPulseIdleLevel, kPulseFrequency, kPulseDutyCycle, kPulseInitialDelay, kPulseOutputFrequencyUnits,
            kPulseOutputTerminal);
  if (channelType == kCounterInput) own.add(kCountInput.terminal, kCountDirection, kCountEdge, kCountInitialValue);
  if (channelType == kAnalogInput)
    own.add(kInputRangeHigh, kInputRangeLow, kCoupling, kInternalChannel, kInputMaximum, kInputMinimum, kTerminalConfiguration, kExcitationSource,
            kExcitationValue, kExcitationVoltageOrCurrent, kBridgeConfiguration, kADCTimingMode, kAcquisitionKind);
  if (channelType == kAnalogOutput) own.add(kOutputMaximum, kOutputMinimum, kOutputTerminalConfiguration);
  if (channelType == kDigitalOutput) own.add(kLineTristate);
}
void tHostChannelExpert::setPhysicalChannels(i32 channelType, const tVector<tCIWString>& names, tStatus2& status) {
  names.checkAllocation(status);
  if (status.isFatal()) return;
  // kChannelType is only added to a channel without parent, so a call on another one would
  // dereference null.
  own.get(kChannelType).setAllValues(channelType, status);
  // The attribute must exist as well as the type fit, because the expert may have been built for
  // another type. The other branch takes the first name alone and needs a list that is not empty.
  if (own.find(kPhysicalLines) && (channelType == kDigitalInput || channelType == kDigitalOutput))
    own.get(kPhysicalLines).setAllValues(names, status);
  else
    own.get(kPhysicalChannel).setAllValues(names[0], status);
}
iAttribute* tHostChannelExpert::queryChannelAttributePtr(u32 id, const tCIWString& name, tStatus2& status) {
  // The own attribute hides one of the same id further up. The name matters only to the parent,
  // and null comes back if nobody has the id.
  iAttribute* found = own.find(id);
  return found || !parent ? found : parent->queryChannelAttributePtr(id, name, status);
}
iAttribute* tHostChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  iAttribute* found = own.find(id);
  return found || !parent ? found : parent->queryChannelAttributePtr(id, status);
}
tObject* tHostChannelExpert::queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status) {
  // The nearest expert answers for iChannelExpert itself; any other class is looked for up the
  // chain, with null at its top.
  if (wanted == nKVVUX100::classOf<iChannelExpert>()) return this;
  return parent ? parent->queryChannelExpertInterfaceChainToParent(wanted, status) : nullptr;
}
tObject* tHostChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2&) {
  return wanted == nKVVUX100::classOf<iChannelExpert>() ? this : nullptr;
}
void tHostChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  own.exportAll(writer, status);
  if (parent && !status.isFatal()) parent->exportChannelAttributes(writer, status);
}

tPlainDevice::tPlainDevice(u32 taskNumber, nKVVIQ200::iAttributeOwner* owner) : taskNumber(taskNumber), timing(taskNumber, owner) {
  timing.add(kSampleTimingType, kSampleMode, kSampleRate, kSampleTimebaseDivisor, kSamplesPerChannel, kHardwareTimedOnDemand, kWatchdogInteraction);
}
u32 tPlainDevice::addChannel(i32 channelType, const tHostChannelExpert& expert, tStatus2& status) {
  // Only the expert's address is kept, so removeChannel has to run before the expert is destroyed.
  tryAllocating(status, [&] { channels.push_back({channelType, &expert}); });
  // The new channel takes the last f64 of the grown frame: with three channels, 24 - 8 gives
  // offset 16.
  return getFrameSize() - u32{sizeof(f64)};
}
void tPlainDevice::start() {
  framesRead = 0;
  for (tChannel& channel : channels) {
    const tHostAttributes& own = channel.expert->getOwnAttributes();
    // Channels are handled in order. An input listed before an output that is cabled to it will
    // count that output's pulses; one listed after it takes them into its baseline.
    if (channel.type == kCounterInput) channel.firstPulse = countPulses(own.get(kCountInput.terminal).getCoercedValue());
    if (channel.type == kCounterOutput) sendPulses(own.get(kPulseOutputTerminal).getCoercedValue(), own.get(kPulseFirstTicks).getCoercedValue());
  }
}
// The timeout is unnamed and has no effect: the samples are made on the spot. The result is the
// number of frames delivered, which may be below frameCount.
u64 tPlainDevice::read(void* frames, u32 frameSize, u64 frameCount, f64, tStatus2& status) {
  if (status.isFatal()) return 0;
  // For channel 1 of frame 2 with 16-byte frames, the value goes to byte 2 * 16 + 8 = 40.
  const auto put = [&](std::size_t channel, u64 frame, f64 value) {
    std::memcpy(static_cast<u8*>(frames) + frame * frameSize + channel * sizeof value, &value, sizeof value);
  };
  // frameCount is captured by reference, so once it has been lowered below, later fills stay
  // within the shorter count.
  const auto fill = [&](std::size_t channel, f64 value) {
    for (u64 i = 0; i < frameCount; ++i) put(channel, i, value);
  };
  for (std::size_t k = 0; k < channels.size(); ++k) {
    if (channels[k].type == kCounterInput) {
      const u64 pulseCount = countPulses(channels[k].expert->getOwnAttributes().get(kCountInput.terminal).getCoercedValue());
      // disconnectLines drops the totals, so the count can fall below the baseline. The std::min
      // then gives 0 instead of a wrapped u64.
      fill(k, static_cast<f64>(pulseCount - std::min(pulseCount, channels[k].firstPulse)));
    }
    if (channels[k].type == kAnalogInput) {
      // Taken only in this branch, since countPulses above locks the same mutex. The signal is
      // called with the lock held and must not call back into functions that take it.
      const std::lock_guard guard(getWorld().lock);
      const auto& samples = getWorld().samples;
      // With 10 samples set up and 100 frames asked for, the status gets the prepared result and
      // 10 frames are delivered.
      if (frameCount > samples.count) status.setCode(samples.result, "kvrvtfu");
      frameCount = std::min(frameCount, samples.count);
      fill(k, samples.value);
      const tCIWString& name = channels[k].expert->getOwnAttributes().get(kPhysicalChannel).getCoercedValue();
      // The index goes on from framesRead, so a signal runs through several reads without a jump.
      for (u64 i = 0; getWorld().signal && i < frameCount; ++i) put(k, i, getWorld().signal(name, framesRead + i));
    }
  }
  framesRead += frameCount;
  return frameCount;
}
void tPlainDevice::write(const void* frames, u64 frameCount, tStatus2& status) {
  // Frames are taken as packed, with one f64 per channel and no gap between them.
  tVector<f64> values(frameCount * channels.size());
  values.checkAllocation(status);
  if (status.isFatal()) return;
  std::memcpy(values.data(), frames, values.size() * sizeof(f64));
  tNString call("write");
  // Frame boundaries do not show in the note: two frames of one channel, 1 and 2.5, give "write 1
  // 2.5".
  for (const f64 value : values) call += tNString(" ") + toText(value);
  noteTaskCall(taskNumber, call);
}

nKVQYRL100::iScaler* createPlainScaler(u32 offset, bool isOutput, tStatus2& status) { return newObject<tPlainScaler>(status, offset, isOutput); }

bool isPlainChannel(const nKVVUX100::tGUID& device, const tCIWString& channel) {
  const std::lock_guard guard(getWorld().lock);
  // `find` leaves the map alone, where operator[] would add an empty list for an unknown device.
  const auto declared = getWorld().channels.find(device);
  return declared != getWorld().channels.end() && std::ranges::count(declared->second, channel) > 0;
}
}

namespace nHostTest {
using namespace nKVQYAI100;

void addPlainChannels(const tCIWString& device, const tWString& channels) {
  tStatus2 own;
  tVector<tCIWString> names;
  nKVZODCF100::expandChannelNames(channels, false, names, own);
  // Names and GUID are worked out before the lock is taken, so it covers only the change to the
  // map.
  const nKVVUX100::tGUID guid = tOpenConfiguration(own).getDeviceConfiguration().getDeviceGuidByDeviceIdentifier(device, own);
  const std::lock_guard guard(getWorld().lock);
  // The first call for a device creates its list; later calls extend it.
  tVector<tCIWString>& declared = getWorld().channels[guid];
  declared.insert(declared.end(), names.begin(), names.end());
}
tPlainSamples::tPlainSamples(f64 value, u64 count, i32 result) {
  const std::lock_guard guard(getWorld().lock);
  getWorld().samples = {value, count, result};
}
tPlainSamples::~tPlainSamples() {
  const std::lock_guard guard(getWorld().lock);
  // Goes back to the defaults, not to the values before: when two such objects overlap, the first
  // to go ends the effect of both.
  getWorld().samples = {};
}
tPlainSignals::tPlainSignals(tSignal signal) {
  const std::lock_guard guard(getWorld().lock);
  getWorld().signal = std::move(signal);
}
tPlainSignals::~tPlainSignals() {
  const std::lock_guard guard(getWorld().lock);
  getWorld().signal = nullptr;
}
void connectLines(const tCIWString& outputTerminal, const tCIWString& inputTerminal) {
  const std::lock_guard guard(getWorld().lock);
  // Connecting the same pair twice makes two cables, and countPulses then adds up both totals.
  getWorld().cables.push_back({outputTerminal, inputTerminal});
}
void sendPulses(const tCIWString& outputTerminal, u64 count) {
  const std::lock_guard guard(getWorld().lock);
  // Pulses reach only cables that are connected at this moment; they are not kept for later ones.
  for (tCable& cable : getWorld().cables)
    if (cable.output == outputTerminal) cable.pulseCount += count;
}
u64 countPulses(const tCIWString& inputTerminal) {
  const std::lock_guard guard(getWorld().lock);
  u64 count = 0;
  for (const tCable& cable : getWorld().cables)
    if (cable.input == inputTerminal) count += cable.pulseCount;
  return count;
}
void disconnectLines() {
  const std::lock_guard guard(getWorld().lock);
  getWorld().cables.clear();
}
}
