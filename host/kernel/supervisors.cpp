// The supervisors that do more than take what they get.
#include <algorithm>
#include <atomic>

#include "kvjwr/digitalSettings.h"
#include "kvpuqdr/tDMATransferSettings.h"
#include "kvpuqrl/tUserKernelProxyPrimitiveSettings.h"
#include "kvqyrl/streams.h"
#include "tAnalogScan.h"
#include "tCounterSupervisor.h"
#include "lineSupervisors.h"
#include "watchdogSupervisors.h"

namespace nHostTest {
namespace {
constexpr i32 kBeyondMemory = -50013, kNotStarted = -209844, kNotAvailable = -200983, kSamplesLost = -200361;
enum tRequest : u32 {
  kTimingEngineInUse = 440,
  kSyncPulseInUse = 450,
  kTimestampInUse = 1000,
  kStartTime = 1001,
  kTimeTriggerInUse = 1100,
  kSetTime = 1300
};

// Bytes of a module's memory; outside: none and an error.
std::span<u8> areaOf(tVector<u8>& memory, u64 address, u64 size, tStatus2& status) {
  // Callers widen 32-bit fields to 64 bits, so the sum does not wrap. A range that ends just at
  // the memory's end fits: 24 bytes at 1000 in 1024 bytes do, 25 do not.
  if (address + size > memory.size()) status.setCode(kBeyondMemory, kComponent);
  // A status that was fatal before also gives an empty span, so after an earlier failure both
  // callers move zero bytes and the module's memory stays as it was.
  return status.isFatal() ? std::span<u8>() : std::span(memory.data() + address, size);
}
void readArea(tVector<u8>& memory, u64 address, u64 size, tBlock& reply, tStatus2& status) {
  const std::span<u8> area = areaOf(memory, address, size, status);
  reply.writeBytes(area.data(), static_cast<u32>(area.size()), status);
}
void writeArea(tVector<u8>& memory, u64 address, u64 size, tBlock& request, tStatus2& status) {
  const std::span<u8> area = areaOf(memory, address, size, status);
  request.readBytes(area.data(), static_cast<u32>(area.size()), status);
}

// Reads and writes the image and the texts that its simulated module keeps.
class tEEPROMSupervisor : public tKernelSupervisor {
 public:
  using tKernelSupervisor::tKernelSupervisor;

 protected:
  enum : u32 {
    kSetCalibrationKind = 255,
    kGetCalibrationKind,
    kLoad = 261,
    kBeginAccess,
    kEndAccess,
    kWriteNow,
    kWriteBatched,
    kRead,
    kReadImage,
    kReadBlock,
    kCommitWrites,
    kCopyExternalToSelf = 271,
    kWriteText = 281,
    kWriteTextBatched,
    kReadText,
    kReadTextAlternate,
    kGetSize = 286
  };
  // A form with 8, 4, 1 means an 8-byte head, a byte count at offset 4 and that many bytes after
  // it: writing 3 bytes takes a request of 11. Codes listed without a case in `answer`, such as
  // kLoad or 270, go on to the base class.
  std::span<const tRequestForm> getOwnRequests() const override {
    static constexpr tRequestForm kRequests[] = {{kSetCalibrationKind, 4},
                                                 {kGetCalibrationKind},
                                                 {kLoad},
                                                 {kBeginAccess},
                                                 {kEndAccess},
                                                 {kWriteNow, 8, 4, 1},
                                                 {kWriteBatched, 8, 4, 1},
                                                 {kRead, 8},
                                                 {kReadImage, 8},
                                                 {kReadBlock, 12},
                                                 {kCommitWrites},
                                                 {270},
                                                 {kCopyExternalToSelf},
                                                 {kWriteText, 8, 4, 1},
                                                 {kWriteTextBatched, 8, 4, 1},
                                                 {kReadText, 8},
                                                 {kReadTextAlternate, 8},
                                                 {kGetSize}};
    return kRequests;
  }
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override {
    tSimulatedModule& module = host->modules[getDevice()];
    switch (code) {
      case kSetCalibrationKind:
        module.calibrationKind = request.readU32(status);
        break;
      case kGetCalibrationKind:
        reply.writeU32(module.calibrationKind, status);
        break;
      case kWriteNow:
      case kWriteBatched: {
        const u32 address = request.readU32(status), size = request.readU32(status);
        writeArea(module.eeprom, address, size, request, status);
        break;
      }
      case kRead:
      case kReadImage:
      case kReadBlock: {
        const u32 address = request.readU32(status);
        // This field stands between the address and the size. It must be read away, or it would be
        // taken for the size.
        if (code == kReadBlock) request.readU32(status);  // always 1
        readArea(module.eeprom, address, request.readU32(status), reply, status);
        break;
      }
      case kWriteText:
      case kWriteTextBatched: {
        tVector<u8>& text = module.texts[request.readU32(status)];
        // The new text replaces the old one at its full length, so a shorter text leaves no tail
        // of a longer one. The copy takes its length from the resized buffer.
        text.resize(request.readU32(status));
        request.readBytes(text.data(), static_cast<u32>(text.size()), status);
        break;
      }
      case kReadText:
      case kReadTextAlternate: {
        const tVector<u8>& text = module.texts[request.readU32(status)];
        // The request gives the most bytes that the reader takes. A text of 10 bytes with a limit
        // of 4 gives 4, with a limit of 64 it gives 10.
        reply.writeBytes(text.data(), std::min(static_cast<u32>(text.size()), request.readU32(status)), status);
        break;
      }
      case kGetSize:
        reply.writeU32(static_cast<u32>(module.eeprom.size()), status);
        break;
      default:
        tKernelSupervisor::answer(code, request, reply, status);
    }
  }
};

// Reads and writes the data sheet of a sensor, by bytes or by pages.
class tTEDSSupervisor : public tKernelSupervisor {
 public:
  using tKernelSupervisor::tKernelSupervisor;

 protected:
  static constexpr u32 kPageSize = 8;
  enum : u32 { kReadBytes = 410, kWriteBytes, kReadPageA, kReadPageB, kWritePage, kQueryValue };
  std::span<const tRequestForm> getOwnRequests() const override {
    static constexpr tRequestForm kRequests[] = {{kReadBytes, 12}, {kWriteBytes, 12, 8, 1},     {kReadPageA, 4},
                                                 {kReadPageB, 4},  {kWritePage, 4 + kPageSize}, {kQueryValue, 4}};
    return kRequests;
  }
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override {
    tVector<u8>& teds = host->modules[getDevice()].teds;
    if (code < kReadBytes || code > kQueryValue) return tKernelSupervisor::answer(code, request, reply, status);
    // A byte address for kReadBytes and kWriteBytes, but a page number for the page codes: page 3
    // stands for bytes 24 to 31.
    const u32 address = request.readU32(status);
    if (code == kReadBytes) readArea(teds, address, request.readU32(status), reply, status);
    if (code == kWriteBytes) {
      // The count stands at offset 8, as the form says, so the word at offset 4 is read only to
      // get past it.
      request.readU32(status);
      const u32 size = request.readU32(status);
      writeArea(teds, address, size, request, status);
    }
    if (code == kReadPageA || code == kReadPageB) readArea(teds, u64{address} * kPageSize, kPageSize, reply, status);
    if (code == kWritePage) writeArea(teds, u64{address} * kPageSize, kPageSize, request, status);
  }
};

// Keeps the mask of a bank's LEDs in its simulated module, where tests see it.
class tLEDSupervisor : public tKernelSupervisor {
 public:
  using tKernelSupervisor::tKernelSupervisor;

 protected:
  enum : u32 { kReadLEDs = 1500, kWriteLEDs, kResetLEDs };
  std::span<const tRequestForm> getOwnRequests() const override {
    static constexpr tRequestForm kRequests[] = {{kReadLEDs}, {kWriteLEDs, 4}, {kResetLEDs}};
    return kRequests;
  }
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override {
    u32& mask = host->modules[getDevice()].ledMask;
    if (code == kReadLEDs)
      reply.writeU32(mask, status);
    else if (code == kWriteLEDs)
      mask = request.readU32(status);
    else if (code == kResetLEDs)
      mask = 0;
    else
      tKernelSupervisor::answer(code, request, reply, status);
  }
};

class tTimeCoordinatorSupervisor : public tKernelSupervisor {  // holds the time of the triggers that name it
 public:
  using tKernelSupervisor::tKernelSupervisor;
  // Stays 0 until the first kSetTime, which getTicks of a trigger passes on as no time. No control
  // code clears it here.
  u64 ticks = 0;

 protected:
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override {
    if (code == kSetTime)
      ticks = request.readU64(status);
    else
      tKernelSupervisor::answer(code, request, reply, status);
  }
};

// One of the engines that a device has of a kind. It takes the lowest free number when it is first asked, and gives it back at the uncommit, or
// at the unreserve of a task that was never committed.
template <u32 kNumberRequest>
class tNumberedSupervisor : public tKernelSupervisor {
 public:
  using tKernelSupervisor::tKernelSupervisor;
  void unreserve(tStatus2& status) override {
    tKernelSupervisor::unreserve(status);
    // Siblings look at the number when they search for a free one, so it changes under the host's
    // lock. The base class is called before the lock is taken.
    const std::lock_guard lock(host->mutex);
    number.reset();
  }

 protected:
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override {
    if (code == nKVWAJ100::kControlUncommit) number.reset();
    if (code != kNumberRequest) return tKernelSupervisor::answer(code, request, reply, status);
    // The loop ends as soon as the number is set, and does not run when one is held, so repeated
    // requests get the same answer. With 0 and 2 held by siblings, the third gets 1.
    for (u16 candidate = 0; !number; ++candidate)
      if (!isTaken(candidate)) number = candidate;
    reply.writeU16(*number, status);
  }

 private:
  bool isTaken(u16 candidate) const {
    // Only supervisors of the same instance of the template count, and only on the same device: a
    // time trigger and a timestamp may both hold 0. Should this object be in the list, its empty
    // number equals no candidate.
    return std::ranges::any_of(host->supervisors, [&](const tKernelSupervisor* other) {
      const auto* sibling = dynamic_cast<const tNumberedSupervisor*>(other);
      return sibling && sibling->getDevice() == getDevice() && sibling->number == candidate;
    });
  }
  std::optional<u16> number;
};

class tTimeTriggerSupervisor : public tNumberedSupervisor<kTimeTriggerInUse> {  // its time counts from code 2 to code 4
 public:
  using tNumberedSupervisor::tNumberedSupervisor;
  // A coordinator found by its ID decides alone: while its ticks are 0 the trigger has no time,
  // even if its own settings carry one. Those count only when no such coordinator is there.
  u64 getTicks() const {  // 0: no time
    if (!isArmed) return 0;
    const u64 coordinator = getMarked("coordinator", kAllOnes);
    for (const tKernelSupervisor* other : host->supervisors)
      if (const auto* found = dynamic_cast<const tTimeCoordinatorSupervisor*>(other); found && found->getID() == coordinator) return found->ticks;
    return getMarked("ticks");
  }

 protected:
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override {
    if (code == nKVWAJ100::kControlStart) isArmed = true;
    if (code == nKVWAJ100::kControlUncommit) isArmed = false;
    tNumberedSupervisor::answer(code, request, reply, status);
  }

 private:
  bool isArmed = false;
};

// Tells when its device started last: by the clock, or at the time of its time trigger. It never waits, but who waits asks again and again:
// after an abort another code ends that.
class tTimestampSupervisor : public tNumberedSupervisor<kTimestampInUse> {
 public:
  using tNumberedSupervisor::tNumberedSupervisor;
  // Takes no lock, so it can get through while a request is being answered; hence the atomic flag.
  void abort(tStatus2&) override { isAborted = true; }

 protected:
  void answer(u32 code, tBlock& request, tBlock& reply, tStatus2& status) override {
    // A new commit or pre-start opens the next wait, in which a missing start time again means not
    // yet started.
    if (code == nKVWAJ100::kControlCommit || code == nKVWAJ100::kControlPreStart) isAborted = false;
    if (code != kStartTime) return tNumberedSupervisor::answer(code, request, reply, status);
    std::optional<i64> time;
    u64 ticks = 0;
    for (const tKernelSupervisor* other : host->supervisors) {
      if (other->getDevice() != getDevice()) continue;
      // An empty optional is less than one with a value, so supervisors that have not started
      // leave the time alone and the latest start wins.
      if (other->getRole().startsDevice) time = std::max(time, other->getStartTime());
      if (const auto* trigger = dynamic_cast<const tTimeTriggerSupervisor*>(other)) ticks = std::max(ticks, trigger->getTicks());
    }
    // The trigger's time replaces the clock's only after something on the device has started. The
    // period turns ticks into nanoseconds: 5000 ticks of 100 give 500000.
    if (time && ticks > 0) time = static_cast<i64>(ticks * getMarked("period"));
    if (!time) status.setCode(isAborted ? kNotAvailable : kNotStarted, kComponent);
    for (int i = 0; i < 2; ++i) reply.writeI64(time.value_or(0), status);
  }

 private:
  std::atomic<bool> isAborted = false;
};

// Samples from `makeSample` or from the signals at analog inputs, from 0 on after each start.
class tInputStreamSupervisor : public tKernelSupervisor, public nKVQYRL100::iInputStreamPrimitiveSupervisor, public nKVQYRL100::iInputStream {
 public:
  using tKernelSupervisor::tKernelSupervisor;
  nKVQYRL100::iInputStream* getInputStream(tStatus2& status) override { return status.isFatal() ? nullptr : this; }
  void reserve(tStatus2& status) override {
    scan.reset();  // settings change only before this
    tKernelSupervisor::reserve(status);
  }
  // Works in two steps. Under the lock it picks the source, claims a range of sample numbers and
  // copies what the samples depend on; then it makes the frames without the lock, so that a slow
  // `makeSample` does not hold up the host.
  u64 read(void* frames, u32 frameSize, u64 frameCount, f64, tStatus2& status) override {
    checkTask(status);
    if (status.isFatal()) return 0;
    std::function<void(u64, u8*, u32)> makeSample;
    bool isScanNew = false;
    u64 first = 0;
    f64 rate = 0, secondsSinceStart = 0;
    {
      const std::lock_guard lock(host->mutex);
      const tKernelSupervisor* source = findSource();
      // Not yet started is no error here: the caller gets 0 frames and may ask again. A DMA stream
      // that no settings name ends here too.
      if (!source || !source->isRunning()) return 0;
      const tSimulatedChassis& chassis = host->chassis[source->getDevice()];
      if (chassis.hasLostSamples) {
        status.setCode(getOverflowStatus(), kComponent);
        return 0;
      }
      // The stored count is that of the start seen by the last read. When the source has moved on,
      // say from 1 to 2, sample numbers begin at 0 again. This has to come before the limit below,
      // which subtracts `next`.
      if (std::exchange(startCount, source->getStartCount()) != source->getStartCount()) next = 0;
      first = next;
      // A finite run gives what is left: with 1000 samples, 900 of them read, a request for 200
      // gets 100 and the one after it 0.
      frameCount = std::min(frameCount, getSampleCount() - next);
      next += frameCount;
      makeSample = chassis.makeSample;
      isScanNew = !scan;
      if (isScanNew) scan.emplace().collect(*host, *source);
      scan->takeInputs(*host);
      rate = getSampleRate();
      secondsSinceStart = static_cast<f64>(readClock() - source->getStartTime().value_or(0)) / 1e9;
    }
    // Only now, as findSteps asks the configuration and must run without the host's lock. It has
    // to come before the first `convert`, since a converter without a step gives the code 0.
    if (isScanNew) scan->findSteps();
    u8* frame = static_cast<u8*>(frames);
    // `makeSample` goes before the signals. With a rate, sample 500 at 1000 Hz takes the signal at
    // 0.5 s; on demand a whole read takes the time since the start. With neither source the frame
    // repeats the sample number in four bytes, lowest first: 258 gives 2, 1, 0, 0, 2, 1.
    for (u64 i = first; i < first + frameCount; ++i, frame += frameSize)
      if (makeSample)
        makeSample(i, frame, frameSize);
      else if (!scan->isEmpty())
        scan->convert(rate > 0 ? static_cast<f64>(i) / rate : secondsSinceStart, {frame, frameSize});
      else
        for (u32 k = 0; k < frameSize; ++k) frame[k] = static_cast<u8>(i >> k % 4 * 8);
    return frameCount;
  }

 protected:  // with the host locked
  virtual const tKernelSupervisor* findSource() const { return this; }
  virtual u64 getSampleCount() const { return UINT64_MAX; }
  virtual i32 getOverflowStatus() const { return kSamplesLost; }
  virtual f64 getSampleRate() const { return 0; }  // Hz; 0: on demand

 private:
  u64 next = 0;
  u32 startCount = 0;
  // Empty from `reserve` to the next read of a running source, which builds it from the settings
  // of that time.
  std::optional<tAnalogScan> scan;
};

// A stream that gives the samples of the supervisor whose settings name it.
class tInputDMASupervisor : public tInputStreamSupervisor {
 public:
  using tInputStreamSupervisor::tInputStreamSupervisor;

 protected:
  const tKernelSupervisor* findSource() const override {  // whose settings name this stream
    const auto source = std::ranges::find_if(host->supervisors, [this](const auto* other) { return other->namesStream(getID()); });
    return source == host->supervisors.end() ? nullptr : *source;
  }
  u64 getSampleCount() const override {
    // Without settings `get` gives 0 for both parameters, so the stream has no samples at all
    // rather than an endless run.
    return get(nKVPUQDR100::kDMAContinuous) != 0 ? UINT64_MAX : static_cast<u64>(get(nKVPUQDR100::kDMASamplesPerChannel));
  }
  i32 getOverflowStatus() const override {
    const i64 code = get(nKVPUQDR100::kDMAOverflowStatus);
    return code != 0 ? static_cast<i32>(code) : kSamplesLost;
  }
  f64 getSampleRate() const override {
    const auto* settings = getSettings<nKVPUQDR100::tDMATransferSettings>();
    return settings ? settings->sampleRate : 0;
  }

 private:
  i64 get(nKVPUQDR100::tDMAParameter parameter) const {
    const auto* settings = getSettings<nKVPUQDR100::tDMATransferSettings>();
    return settings ? settings->get(parameter) : 0;
  }
};

// Keeps the codes that a task writes, for tests to look at.
class tOutputStreamSupervisor : public tKernelSupervisor, public nKVQYRL100::iOutputStreamPrimitiveSupervisor, public nKVQYRL100::iOutputStream {
 public:
  using tKernelSupervisor::tKernelSupervisor;
  nKVQYRL100::iOutputStream* getOutputStream(tStatus2& status) override { return status.isFatal() ? nullptr : this; }
  void write(u32, u32, const tVector<u16>& codes, u32, tStatus2& status) override {
    checkTask(status);
    if (status.isFatal()) return;
    const std::lock_guard lock(host->mutex);
    // A watchdog that keeps this stream takes the codes instead, so they are not added to
    // `writtenCodes` here.
    if (tWatchdogSupervisor* keeper = findKeeper(*host, *this)) return keeper->keepCodes(codes, status);
    host->writtenCodes.insert(host->writtenCodes.end(), codes.begin(), codes.end());
    host->writtenCodes.checkAllocation(status);
    host->writtenCodes.clearAllocationFailed();  // the next write may have memory
  }
};

template <class S>
class tDispatcherSupervisor : public tKernelSupervisor {  // the far end of a proxy; S: the settings of both
 public:
  using tKernelSupervisor::tKernelSupervisor;
  // Looks up the peer by the ID in the settings and offers its output stream under the settings'
  // stream name. The base class connects first, and after a failure there nothing is looked up or
  // offered.
  void connect(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override {
    tKernelSupervisor::connect(lookup, status);
    const S* settings = getSettings<S>();
    if (!settings) status.setCode(kStatusNoInterface, kComponent);
    if (status.isFatal()) return;
    auto* peer =
        nKVVUX100::objectCast<nKVQYRL100::iOutputStreamPrimitiveSupervisor>(lookup.getPrimitiveSupervisor(settings->peerPrimitiveID, status), status);
    if (peer) nKVQYRL100::offerOutputStream(settings->streamName, peer->getOutputStream(status), status);
  }
  void disconnect(tStatus2& status) override {
    if (const S* settings = getSettings<S>()) nKVQYRL100::offerOutputStream(settings->streamName, nullptr, status);
    tKernelSupervisor::disconnect(status);
  }
};

using tMake = nKVWAJ100::iPrimitiveSupervisor* (*)(std::shared_ptr<tSimulatedHost> host, const tNString& className, const tSupervisorRole& role,
                                                   i32& status);
// Gives each class a plain function of the type tMake, so that the table below can be constexpr
// and hold the makers of different classes alike.
template <class T>
nKVWAJ100::iPrimitiveSupervisor* make(std::shared_ptr<tSimulatedHost> host, const tNString& className, const tSupervisorRole& role, i32& status) {
  return newObject<T>(status, std::move(host), className, role);
}
// The defaults are a whole kind in themselves: a plain tKernelSupervisor with an empty role, used
// for class names that have no row.
struct tSupervisorKind {
  std::string_view className = {};
  tMake make = &nHostTest::make<tKernelSupervisor>;
  tSupervisorRole role = {};
};
enum tTimingEngine : u16 { kEngine0, kEngine1, kAnalogInputEngine };
// Both subsystems get the same engines in the same order and differ only in the one passed here;
// takesAnalogEngine follows from it.
constexpr tSupervisorRole makeSubsystemRole(tTimingEngine unlessNamed) {
  return {.isSubsystem = true,
          .takesAnalogEngine = unlessNamed == kAnalogInputEngine,
          .startsDevice = true,
          .engines = {kTimingEngineInUse, {kAnalogInputEngine, kEngine0, kEngine1}, unlessNamed}};
}
// Names are compared in full and the first match counts. Rows with startsDevice are those whose
// start time tTimestampSupervisor looks at, so a new kind that starts its device needs the flag,
// or its start does not count for timestamps.
constexpr tSupervisorKind kKinds[] = {
    {"nKVOVR100::tBRXCartridgeEEPROMSupervisor", &make<tEEPROMSupervisor>},
    {"nKVOVR100::tBRXCartridgeTEDSSupervisor", &make<tTEDSSupervisor>},
    {"nKVOVR100::tOrvelChannelLEDControllerSupervisor", &make<tLEDSupervisor>},
    {"nKVOVR100::tBRXChassisWatchdogSupervisor", &make<tWatchdogSupervisor>},
    {"nKVOVR100::tBrindleMessagePersistenceSupervisor", &make<tMessagePersistenceSupervisor>},
    {"nKVOVR100::tKernelModeTimeTriggerCoordinatorSupervisor", &make<tTimeCoordinatorSupervisor>},
    {"nKVOVR100::tChassisCorratTimeTriggerSupervisor", &make<tTimeTriggerSupervisor>},
    {"nKVOVR100::tChassisCorratTimestampSupervisor", &make<tTimestampSupervisor>},
    {"nKVOVR100::tPardoxAISubsystemSupervisor", &make<tInputStreamSupervisor>, makeSubsystemRole(kAnalogInputEngine)},
    {"nKVOVR100::tPardoxCISubsystemSupervisor", &make<tInputStreamSupervisor>, makeSubsystemRole(kEngine0)},
    {nKVQRT5R100::kCounterSupervisor, &make<tCounterSupervisor>, {.startsDevice = true}},
    {"nKVOVR100::tOutputTimingControllerSupervisor", &make<tKernelSupervisor>, {.startsDevice = true}},
    {"nKVOVR100::tQRT5InputTimingControllerSupervisor", &make<tKernelSupervisor>, {.startsDevice = true}},
    {"nKVOVR100::tBRXChassisSyncPulseGeneratorSupervisor", &make<tKernelSupervisor>, {.engines = {kSyncPulseInUse, {0, 1}}}},
    {"nKVOVR100::tAOImmedTransferSupervisor", &make<tOutputStreamSupervisor>},
    {"nKVPUQDR100::tInputDMATransferSupervisor", &make<tInputDMASupervisor>},
    {"nKVPUQDR100::tOutputDMATransferSupervisor", &make<tOutputStreamSupervisor>},
    {nKVJWR100::kDigInputStreamSupName, &make<tDigitalStreamSupervisor>},
    {"nKVOVR100::tBRXMultiCartridgeChangeDetectionSupervisor", &make<tChangeDetectionSupervisor>},
    {"nKVPUQRL100::tOutputStreamDispatcherPrimitiveSupervisor", &make<tDispatcherSupervisor<nKVPUQRL100::tUserKernelProxyPrimitiveSettings>>},
    {"nKVQYRL100::tOutputStreamNetworkDispatcherPrimitiveSupervisor", &make<tDispatcherSupervisor<nKVQYRL100::tNetworkProxyPrimitiveSettings>>}};
}

// A name without a row is no error; it gets the default kind. The host must be owned by a
// shared_ptr, since shared_from_this gives the maker a share in it.
nKVWAJ100::iPrimitiveSupervisor* tSimulatedHost::createSupervisor(const tNString& className, tStatus2& status) {
  const auto* row = std::ranges::find(kKinds, className.view(), &tSupervisorKind::className);
  const tSupervisorKind kind = row == std::end(kKinds) ? tSupervisorKind() : *row;
  return kind.make(shared_from_this(), className, kind.role, status);
}
}
