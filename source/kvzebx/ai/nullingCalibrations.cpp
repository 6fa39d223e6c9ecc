/*
 * Adjusts or measures a voltage for each chosen channel of a user's task and writes it back as a
 * channel attribute. The quarter-bridge class lets the host's calibration measure first and then
 * converts, in place, the initial voltage which that run left behind. The thermocouple class
 * builds a task of its own, reads it twice and stores the differences under the user's channel
 * names. Both hand one status from step to step, and storing is skipped once it is fatal.
 */
#include "channelOptions.h"
#include "errorCodes.h"
#include "kvgufu/iThread.h"
#include "kvqyai/read.h"
#include "kvqyai/utilities.h"
#include "kvwez/nulling.h"
#include "tHiddenTask.h"
#include "tTimerDeadline.h"

// Calibrations that a user runs on the channels of a task. The host makes them by name; they leave their results in the channels' attributes.
namespace nKVOVX100 {
using nKVQYAI100::tTask, nKVTOQ100::iChannelManager, nKVTOQ100::iTask;
using tNames = tVector<tCIWString>;

namespace {
// A null task and a task that does not offer the interface both end in `errorForNone`. Under a
// fatal status the result is null, so callers test the pointer or the status before they use it.
template <class T>
T* needInterface(iTask* task, i32 errorForNone, tStatus2& status) {
  tObject* offered = task && !status.isFatal() ? task->queryInterface(nKVVUX100::classOf<T>(), status) : nullptr;
  if (!offered) status.setCode(errorForNone, "kvovru");
  return status.isFatal() ? nullptr : objectCast<T>(offered, status);
}

tNames listOf(const tCIWString& channel, tStatus2& status) {
  tNames list{channel};
  list.checkAllocation(status);
  return list;
}

// The attribute setter wants the concrete `tTask`, hence the cast from the interface. After a
// failure nothing is written, and the channel keeps the value it had.
void storeResult(iTask* task, const tCIWString& channel, tAttributeKey<f64> key, f64 value, tStatus2& status) {
  const tNames list = listOf(channel, status);
  tTask* own = objectCast<tTask>(task, status);
  if (!status.isFatal()) nKVQYAI100::setTaskChannelAttribute<f64>(own, list, key, value, status);
}
}

// The host's null calibration measures what the module gives, which for these bridges is the gage's resistance. This one turns that into
// the voltage that the bridge has once software has completed it.
class tSoftwareQuarterBridgeCompletionBridgeNullCalibration : public nKVWEZ100::iBridgeNullCalibration {
 public:
  // The order matters: `completeBridge` reads the initial voltage that the host's run has just
  // stored and overwrites it with the converted one. Converting again without a new measurement
  // would apply the completion to an already completed value.
  void perform(iTask* task, const tNames& channels, tStatus2& status) override {
    const auto measure = [&](iBridgeNullCalibration& ofHost, tStatus2& own) { ofHost.perform(task, channels, own); };
    tNamedInstance<iBridgeNullCalibration>().select("nKVWEZ100::tSoftwareBridgeNullCalibration", measure, status);
    for (const tCIWString& channel : channels) completeBridge(task, channel, status);
  }

 private:
  static void completeBridge(iTask* task, const tCIWString& channel, tStatus2& status) {
    constexpr i32 kErrorNoExcitation = -201182;
    auto* manager = needInterface<iChannelManager>(task, kStatusNoInterface, status);
    const tNames list = listOf(channel, status);
    // The list holds a single channel, so the first attribute found is that channel's.
    const auto find = [&]<class K>(tAttributeKey<K> key) {
      tVector<iAttribute*> found;
      if (!status.isFatal()) manager->getChannelAttributes(list, key, found, status);
      found.checkAllocation(status);
      return nKVVIQ200::castToAttribute<tValueOf<K>>(found.empty() ? nullptr : found.front(), status);
    };
    // A missing attribute reads as zero, so a channel without an excitation value cannot get as
    // far as the division below.
    const auto read = [&]<class K>(tAttributeKey<K> key) {
      auto* attribute = find(key);
      return attribute ? attribute->getValue(status) : tValueOf<K>();
    };
    if (read(kBridgeConfiguration) != kQuarterBridge) return;

    const f64 measured = read(kBridgeInitialVoltage);
    f64 excitation = read(kExcitationValue);
    // With an internal source, an actual value that has been set takes precedence over the nominal
    // one: at 2.5 V nominal and 2.49 V actual, the ratio is formed with 2.49 V. Other sources keep
    // the nominal value.
    if (auto* actual = read(kExcitationSource) == kInternal ? find(kExcitationActualValue) : nullptr; actual && isSet(*actual))
      excitation = actual->getValue(status);
    const f64 nominal = read(kBridgeResistance);
    if (excitation == 0.0) status.setCode(kErrorNoExcitation, "kvovru");
    if (status.isFatal()) return;
    // The completion works on the ratio to the excitation, not on volts. A measured 0.5 V at 2.5 V
    // goes in as 0.2, and the ratio that comes out is multiplied by 2.5 V again.
    storeResult(task, channel, kBridgeInitialVoltage, completeQuarterBridge(measured / excitation, nominal) * excitation, status);
  }
};

// What kFrontEndSetting switches on drives a current through a thermocouple, whose leads turn it into an offset. A hidden task on the same
// terminals reads each channel with the setting and without; the difference is the offset.
class tThermocoupleLeadOffsetNullingCalibration : public nKVWEZ110::iThermocoupleLeadOffsetNullingCalibration {
 public:
  void perform(iTask* task, const tNames& channels, tStatus2& status) override {
    tWString hostName;
    if (auto* target = needInterface<nKVTOQ100::iRemoteTargetAccessor>(task, kStatusUnexpected, status)) target->getTargetName(hostName, status);
    hostName.checkAllocation(status);
    if (status.isFatal()) return;
    tHiddenTask nulling({}, hostName, status);
    const tNames selected = addChannels(nulling, task, channels, status);
    // Both settings are made once, before the first start, and hold for both readings, so that the
    // readings differ only in the front-end setting.
    setWherePresent(nulling, kAutoZeroMode, kNone, status);
    setWherePresent(nulling, kADCTimingMode, kHighResolution, status);

    // This leaves the task running because the flags must be asked for while the current still
    // flows. The stop has to come before the second reading, which changes the setting and starts
    // the task anew.
    const tVector<f64> with = startAndRead(nulling, 1, selected.size(), status);
    checkFlaggedChannels(nulling, status);
    nulling.run(&iTask::stop, status);
    const tVector<f64> without = startAndRead(nulling, 0, selected.size(), status);
    nulling.run(&iTask::stop, status);

    // Index i means the same channel in all three lists, as the mirrored channels were added in
    // the order of `selected`. A reading of 1.25 mV with the setting and 1.00 mV without stores
    // 0.25 mV. A failed reading may return an empty vector, but then the status is fatal and the
    // loop does not index it.
    for (std::size_t i = 0; i < selected.size() && !status.isFatal(); ++i)
      storeResult(task, selected[i], kLeadOffsetVoltage, with[i] - without[i], status);
    nulling.destroy(status);
  }

 private:
  // Gives the names of the user's channels that it has mirrored, in the order of their task.
  static tNames addChannels(tHiddenTask& nulling, iTask* task, const tNames& wanted, tStatus2& status) {
    constexpr i32 kErrorNoChannelsNamed = -200087, kErrorChannelNamedTwice = -200003;
    auto* manager = needInterface<iChannelManager>(task, kStatusUnexpected, status);
    tTask* own = objectCast<tTask>(task, status);
    if (wanted.empty()) status.setCode(kErrorNoChannelsNamed, "kvovru");
    tNames all, selected;
    if (!status.isFatal()) manager->getChannelNames(all, status);
    all.checkAllocation(status);
    for (const tCIWString& channel : all) {
      const auto count = std::count(wanted.begin(), wanted.end(), channel);
      // With A, B, A wanted, A counts 2 and is refused here, before it is mirrored.
      if (count > 1) tError(kErrorChannelNamedTwice).header(kUsageNewChannel).value(channel, kUsageNamedChannel).raise(status);
      if (count == 0 || status.isFatal()) continue;
      tCIWString terminals;
      nKVQYAI100::getTaskChannelAttribute(own, listOf(channel, status), kPhysicalChannel, terminals, status);
      // The mirror measures plain voltage whatever the user's channel measures, so the difference
      // of two readings is an offset in volts.
      nulling.addChannels(terminals, kAnalogInput, kVoltage, status);
      selected.push_back(channel);
      selected.checkAllocation(status);
    }
    return selected;
  }

  // Channels without the attribute are left out, so a module that lacks it does not make the
  // calibration fail. The value's type follows from the key alone, which lets callers pass plain
  // constants.
  template <class K>
  static void setWherePresent(tHiddenTask& nulling, tAttributeKey<K> key, std::type_identity_t<tValueOf<K>> value, tStatus2& status) {
    tNames channels;
    if (auto* manager = needInterface<iChannelManager>(nulling.get(), kStatusUnexpected, status))
      manager->getChannelsWithAttribute(key, channels, status);
    channels.checkAllocation(status);
    if (!status.isFatal() && !channels.empty()) nKVQYAI100::setTaskChannelAttribute<tValueOf<K>>(nulling.get(), channels, key, value, status);
  }

  // One sample of each channel, after the front end has had time to settle. The task is left running.
  static tVector<f64> startAndRead(tHiddenTask& nulling, u32 frontEndSetting, std::size_t channelCount, tStatus2& status) {
    constexpr u32 kSettlingTime = 6000;  // ms
    constexpr f64 kTimeout = 10.0;       // s
    setWherePresent(nulling, kFrontEndSetting, frontEndSetting, status);
    nulling.run(&iTask::start, status);
    if (status.isFatal()) return {};
    // The time counts from the start of the task, so preparing the reader uses up part of it: if
    // that takes 100 ms, about 5900 ms remain to sleep. Sleeping at least 1 ms keeps the loop from
    // spinning.
    const tTimerDeadline settled(kSettlingTime, status);
    tVector<f64> samples(channelCount);
    samples.checkAllocation(status);
    nKVQYAI100::tReader* reader = nulling->getReader(status);
    if (!reader) status.setCode(kErrorNoReaderOrWriter, "kvovru");
    nKVQYAI100::setReaderF64Attribute(kTimeout, nulling.get(), reader, nulling->getReaderValueCache(), status);
    while (!status.isFatal() && !settled.hasPassed(status)) tThreadUtility::sleep(std::max(settled.getRemainingMilliseconds(status), 1u));
    if (status.isFatal()) return {};

    nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, samples.data());
    u64 samplesRead = 0;
    // One sample per channel fills `samples` exactly, with channel i at index i.
    reader->read(nKVQYAI100::kScaledSamples, 1, strategy, &samplesRead, nullptr, status);
    if (samplesRead != 1) status.setCode(kErrorSampleMissing, "kvovru");
    return samples;
  }

  // A channel that its module flags while the current flows has nothing to measure.
  static void checkFlaggedChannels(tHiddenTask& nulling, tStatus2& status) {
    constexpr i32 kErrorChannelsFlagged = -201372;
    iSyncObject* mutex = status.isFatal() ? nullptr : nKVQYAI100::tTaskSyncManager::getInstance().getTaskMutex(nulling.get(), status);
    if (status.isFatal()) return;
    const tAutoMutex betweenTheTwoQuestions(mutex, status);
    u32 isAnyFlagged = 0;
    // The first answer gets a status of its own so that "not supported" can be dropped; the flag
    // then stays 0 and the check passes. Other failures are merged into the caller's status.
    tStatus2 answer;
    nKVQYAI100::get2A96(nulling.get(), isAnyFlagged, answer);
    if (answer != kErrorAttributeNotSupported) status.merge(answer);  // not every model can flag its channels
    if (!isAnyFlagged) return;
    tNames flagged;
    nKVQYAI100::get2A97(nulling.get(), flagged, status);
    const tWString text = nKVQYAI100::cpVectorToStringWc(flagged, status);
    text.checkAllocation(status);
    tError(kErrorChannelsFlagged).value(text, flagged.size() == 1 ? kUsageNamedChannel : kUsageSeveralChannels).raise(status);
  }
};
}
KV_REGISTER_CLASS(nKVOVX100::tSoftwareQuarterBridgeCompletionBridgeNullCalibration);
KV_REGISTER_CLASS(nKVOVX100::tThermocoupleLeadOffsetNullingCalibration);
