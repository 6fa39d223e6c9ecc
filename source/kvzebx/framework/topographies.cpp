/*
 * Lists the terminal names of a chassis and of two kinds of module, packs and unpacks each list,
 * and gives the routing library the result through three registered classes. The classes hold no
 * data: all instances of one share a static `tSharedTopography` with its lock, reference count and
 * unpacked data. The first `acquire` runs the list's builder, then builds, compresses and
 * decompresses the topography; the last `release` frees it. A caller therefore has to read the
 * topography between its own `acquire` and `release`.
 */
#include "kvduz/topography.h"
#include "kvgufu/sync.h"
#include "tTimebaseChooser.h"

// The terminals of the family's devices, for the host's routing library. It reads them in its own packed form.
namespace nKVHARLEK_1_0 {
namespace {
using nKVDUZ210::tTerminalName, nKVDUZ210::tTopographyInformation, nKVDUZ230::tDecompressor;

// Gathers the terminal names of one topography, and numbers them from 1 in that order.
class tTerminalList {
 public:
  // The size is read before the name goes in, so the first name gets 1 and the third gets 3.
  void add(const tNString& name) { names.push_back({name, static_cast<u32>(names.size()) + 1}); }
  // The pair gets consecutive numbers: after "SyncPulse" comes "SyncPulseHF".
  void addWithTwin(const tNString& name) {  // which takes fast signals
    add(name);
    add(name + "HF");
  }
  // A reference to an array also binds to a braced list, so `addAll({te0, te1, ai})` deduces `n`
  // as 3.
  template <std::size_t n>
  void addAll(const std::u16string_view (&terminals)[n]) {
    for (const std::u16string_view terminal : terminals) add(toNarrow(terminal));
  }
  tVector<tTerminalName> names;
};

// clang-format off
constexpr std::u16string_view kChassisSignals[] = {
    nTerminals::kSoftware, nTerminals::kHigh, nTerminals::kLow,
    nTerminals::k100kHzTimebase, nTerminals::k20MHzTimebase, nTerminals::k80MHzTimebase, nTerminals::k100MHzTimebase,
    nTerminals::k10MHzRefClock, nTerminals::k20MHzRefClock, nTerminals::kRefClock, nTerminals::kPXIClk10,
    nTerminals::kMasterTimebase, nTerminals::kMasterTimebaseDiv200, nTerminals::kSharedSampleClockTimebase,
    nTerminals::kAPFI0, nTerminals::kAPFI1, nTerminals::kFrequencyOutput,
    nTerminals::kAIHoldComplete, nTerminals::kAnalogComparisonEvent, nTerminals::kChangeDetectionEvent,
    nTerminals::kAIConvertClock, nTerminals::kAIConvertClockTimebase, nTerminals::kAIReadClock, nTerminals::kAIReadClockTimebase,
    nTerminals::kAIHoldCompleteEvent, nTerminals::kAISafeStartTrigger,
    nTerminals::kAOSampleClock, nTerminals::kAOSampleClockTimebase, nTerminals::kAOSampleClockTimebaseHF,
    nTerminals::kAOStartTrigger, nTerminals::kAOPauseTrigger,
    nTerminals::kCISampleClock, nTerminals::kCIArmStartTrigger,
    nTerminals::kDISampleClock, nTerminals::kDIStartTrigger, nTerminals::kDIReferenceTrigger, nTerminals::kDIPauseTrigger,
    nTerminals::kDOSampleClock, nTerminals::kDOStartTrigger, nTerminals::kDOPauseTrigger};
// clang-format on
void addChassisTerminals(tTerminalList& list) {
  // The order of the calls fixes the numbers. These 40 signals take 1 to 40, and a name inserted
  // here would shift all that follow.
  list.addAll(kChassisSignals);
  // The binding has to name all four columns, but the last one isn't listed.
  for (const auto& [te0, te1, ai, unknown] : kTimingEngineSignalTerminals) list.addAll({te0, te1, ai});
  list.addAll(kSyncPulseTerminals);
  list.addAll(kTimeTriggerTerminals);
  list.addAll(kTimestampTerminals);
  for (const tTimebase& timebase : kTimebases) list.addWithTwin(toNarrow(timebase.terminal));
  for (const std::u16string_view terminal : {nTerminals::kDISampleClockTimebase, nTerminals::kDOSampleClockTimebase, nTerminals::kPort0Line3,
                                             nTerminals::kPort1Line3, nTerminals::kPort2Line3})
    list.addWithTwin(toNarrow(terminal));
  constexpr u32 kLineCount = 8, kCounterCount = 4;
  for (u32 line = 0; line < kLineCount; ++line) {
    list.add(formatText("PFI%u", line));
    for (const u32 slot : {1, 2}) list.addWithTwin(formatText("_slot%u/port0/line%u", slot, line));
  }
  // Two slots with ten signals and their twins make another 40 names, from "Slot1/ActionBitZero"
  // on.
  for (const u32 slot : {1, 2})
    for (const char* signal :
         {"ActionBitZero", "Convert", "ConvertPulse", "ExportOversample", "Interrupt", "Oversample", "PicoBlaze", "Ready", "Timer", "TimerTimebase"})
      list.addWithTwin(formatText("Slot%u/%s", slot, signal));
  // Counter terminals have no twins: seven names for each of four counters, such as "_Ctr0A".
  for (u32 counter = 0; counter < kCounterCount; ++counter)
    for (const char* terminal : {"A", "B", "Z", "Out", "SampleClock", "StartTrigger", "ArmStartTrigger"})
      list.add(formatText("_Ctr%u%s", counter, terminal));
}

// Names are relative to the module and so carry no slot. Nine pairs and three single names take
// the numbers 1 to 21.
void addModuleTerminals(tTerminalList& list) {
  for (const char* name : {"ai/SampleClock", "CartSelect", "Convert", "Func", "MISO", "MOSI", "Oversample", "Ready", "Trigger"})
    list.addWithTwin(name);
  for (const char* name : {"blackHole", "inverseBlackHole", "kDUZPlaceHolder"}) list.add(name);
}
// Starts with the common list, so the shared names have the same numbers in both kinds of module;
// the two extra pairs follow as 22 to 25.
void addDeltaSigmaTerminals(tTerminalList& list) {
  addModuleTerminals(list);
  for (const char* name : {"ai/SampleClockTimebase", "SyncPulse"}) list.addWithTwin(name);
}

constexpr u32 kVersion = 0x1004012;
// Packs the characters into a number, the first one highest: "trig" becomes 0x74726967. Four
// characters fill the 32 bits; a fifth would push out the first. The cast to `u8` keeps a negative
// `char` from setting the higher bits.
constexpr u32 operator""_code(const char* text, std::size_t) {
  u32 code = 0;
  for (; *text; ++text) code = code << 8 | static_cast<u8>(*text);
  return code;
}
constexpr u32 kModuleCodes[] = {0, "ukwn"_code, "ukwn"_code, "trig"_code, "tbrx"_code};
constexpr u32 kChassisCodes[] = {0, "ukwn"_code, "ukwn"_code, "trig"_code, "tbrx"_code, 3,           4,          5,
                                 6, "trig"_code, "pdsa"_code, "pdsb"_code, "trig"_code, "tpxs"_code, "pdsc"_code};

// Fills all 32 places with a marker, so that a place without a set still holds a valid string.
struct tTerminalSets {
  constexpr tTerminalSets() { std::fill(std::begin(names), std::end(names), "DUZThisIsNotATerminalSet"); }
  const char* names[32];
};
constexpr tTerminalSets kModuleSets;
// Replaces six of the 32 markers; the index is what tells the sets apart. Being computed at
// compile time, the table is ready before the static objects below take a reference to it.
constexpr tTerminalSets kChassisSets = [] {
  tTerminalSets sets;
  sets.names[0] = "SLOT_1";
  sets.names[1] = "SLOT_2";
  sets.names[25] = "DUZDSTARTRIGC";
  sets.names[26] = "DUZDSTARTRIGB";
  sets.names[27] = "DUZDSTARTRIGA";
  sets.names[30] = "DUZSTARTRIG";
  return sets;
}();

// One unpacked topography for all instances of a class. The first `acquire` loads it and the last `release` frees it, from any thread.
class tSharedTopography {
 public:
  // Keeps only a view of the codes and a reference to the sets, so both must outlive the object.
  tSharedTopography(void (*addTerminals)(tTerminalList& list), std::span<const u32> codes, const tTerminalSets& sets)
      : addTerminals(addTerminals), codes(codes), sets(sets) {}
  // Also frees what was never released. There is no caller left to take an error, so it is
  // dropped. The lock goes last.
  ~tSharedTopography() {
    i32 dropped = 0;
    tDecompressor::cleanupTopographyDecompression(topography, buffer, dropped);
    syncClose(lock);
  }
  // A lock that couldn't be created is reported at each call. The count rises before loading and
  // stays up if loading fails, so such a caller still counts; while `topography` is null, the next
  // call tries again.
  void acquire(i32& status) {
    mergeStatus(status, lockStatus);
    const tAutoMutex guard(lock, status);
    if (!guard.isLocked()) return;
    ++referenceCount;
    if (!topography) load(status);
  }
  // Must match an `acquire` that got the lock: the count is unsigned and would wrap below 0. The
  // `&&` leaves the count alone when the lock wasn't obtained.
  void release(i32& status) {
    mergeStatus(status, lockStatus);
    const tAutoMutex guard(lock, status);
    if (guard.isLocked() && --referenceCount == 0) tDecompressor::cleanupTopographyDecompression(topography, buffer, status);
  }
  // Takes no lock; the caller's own reference is what keeps the pointer valid.
  const tTopographyInformation* get() const { return topography; }

 private:
  // Runs under the lock that `acquire` holds.
  void load(i32& status) {
    tTerminalList list;
    addTerminals(list);
    // `add` has no status, so a failed allocation is asked for once, after all names.
    list.names.checkAllocation(status);
    const tVector<u8> inflated = nKVDUZ230::buildTopography(list.names, status);
    const tVector<u8> compressed = nKVDUZ230::compressTopography(inflated, status);
    if (status < 0) return;
    // The decompressor needs the size before compression as well as the packed bytes. Both vectors
    // end with this method, while `buffer` stays a member because the cleanup takes it together
    // with `topography`.
    topography =
        tDecompressor::decompressTopography(kVersion, static_cast<u32>(inflated.size()), compressed.data(), static_cast<u32>(compressed.size()),
                                            codes.data(), static_cast<u32>(codes.size()), sets.names, buffer, status);
  }

  void (*addTerminals)(tTerminalList& list);
  std::span<const u32> codes;
  const tTerminalSets& sets;
  // Must be declared before `lock`, whose initializer writes to it; in the other order the 0 here
  // would wipe out an error from `syncOpen`.
  i32 lockStatus = 0;
  iSyncObject* lock = syncOpen({}, lockStatus);
  u64 referenceCount = 0;
  const tTopographyInformation* topography = nullptr;
  void* buffer = nullptr;
};
// The template below takes these by reference as arguments, which requires static storage.
tSharedTopography chassis(addChassisTerminals, kChassisCodes, kChassisSets), deltaSigmaModule(addDeltaSigmaTerminals, kModuleCodes, kModuleSets),
    simultaneousModule(addModuleTerminals, kModuleCodes, kModuleSets);

// The class that the routing library makes by name for one kind of device. It leaves all to that kind's `tSharedTopography`.
template <class tClass, tSharedTopography& shared>
class tTopographyOf : public nKVDUZ230::iReferenceCountingTopography {
 public:
  const tTopographyInformation* getTopographyInformation() override { return shared.get(); }
  void acquireTopography(i32& status) override { shared.acquire(status); }
  void releaseTopography(i32& status) override { shared.release(status); }
  // A new object is a full copy, since the instance has no state; for the same reason there is
  // nothing to write or read below. Cloning doesn't acquire: the clone needs its own reference.
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<tClass>(status); }
  void writeExternal(nKVVUX100::iObjectWriter&, i32&) const override {}
  void readExternal(nKVVUX100::iObjectReader&, i32&) override {}
};
}
}

// The names under which the classes of devices know them.
namespace nOrvel_AI {
class tTopography : public nKVHARLEK_1_0::tTopographyOf<tTopography, nKVHARLEK_1_0::chassis> {};
}
namespace nOvq_DSA_AI {
class tTopography : public nKVHARLEK_1_0::tTopographyOf<tTopography, nKVHARLEK_1_0::deltaSigmaModule> {};
}
namespace nOvq_SZEB_AI {
class tTopography : public nKVHARLEK_1_0::tTopographyOf<tTopography, nKVHARLEK_1_0::simultaneousModule> {};
}
// All three classes have the same short name, so the namespace is what distinguishes them at
// registration.
KV_REGISTER_CLASS(nOrvel_AI::tTopography);
KV_REGISTER_CLASS(nOvq_DSA_AI::tTopography);
KV_REGISTER_CLASS(nOvq_SZEB_AI::tTopography);
