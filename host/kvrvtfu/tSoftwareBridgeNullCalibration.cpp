/*
 * Measures one voltage for each channel and stores it as that channel's initial bridge voltage.
 * perform checks the task and settles the names, readVolts takes the sample, and the loop at the
 * end writes the results. The order of the names ties the two together: volts[i] belongs to
 * names[i].
 */
#include "kvqyai/genericAttributes.h"
#include "kvwez/nulling.h"

namespace nKVWEZ100 {
using nKVJOXT100::tStatus2;
using nKVVUX100::classOf, nKVVUX100::objectCast;
using tNames = tVector<tCIWString>;

// One sample of each named channel, in volts. The channels that the user reads stay as they were.
static tVector<f64> readVolts(nKVQYAI100::tTask* task, const tNames& channels, tStatus2& status) {
  constexpr i32 kErrorSampleMissing = -200697;
  nKVQYAI100::tReader* reader = task->getReader(status);
  nKVVIQ200::iAttribute* offered = reader ? reader->getAttributePtr(nKVRVTA100::kChannelsToRead, status) : nullptr;
  auto* selection = nKVVIQ200::castToAttribute<tNames>(offered, status);
  tVector<f64> volts(channels.size());
  volts.checkAllocation(status);
  if (status.isFatal()) return volts;
  // Copied before the selection changes, and checked, because it is what gets put back after the
  // read.
  auto ofUser = *selection;
  ofUser.checkAllocation(status);
  if (status.isFatal()) return volts;

  selection->setAndCommit(nKVVIQ200::kStateExpert, channels, status);
  // Writes straight into volts, which must keep its size until the read is over. With one sample
  // per channel, three channels fill volts[0] to volts[2] in the order of the names.
  nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, volts.data());
  u64 samplesRead = 0;
  reader->read(nKVQYAI100::kScaledSamples, 1, strategy, &samplesRead, nullptr, status);
  // The count is per channel, so it is 1 for three channels too. There is no return here, so the
  // selection is put back after a failed read as well.
  if (samplesRead != 1) status.setCode(kErrorSampleMissing, "kvrvtfu");
  *selection = std::move(ofUser);
  return volts;
}

void tSoftwareBridgeNullCalibration::perform(nKVTOQ100::iTask* task, const tNames& channels, tStatus2& status) {
  constexpr i32 kErrorTaskIsReserved = -200557;
  // Gives null for a null task or after an error, without calling the task.
  const auto query = [&]<class T>() {
    return objectCast<T>(task && !status.isFatal() ? task->queryInterface(classOf<T>(), status) : nullptr, status);
  };
  auto* own = objectCast<nKVQYAI100::tTask>(task, status);
  auto* owner = query.operator()<nKVVIQ200::iAttributeOwner>();
  if (owner && owner->areAttributesLocked(status)) status.setCode(kErrorTaskIsReserved, "kvrvtfu");
  tNames names = channels;
  auto* manager = query.operator()<nKVTOQ100::iChannelManager>();
  if (manager && names.empty()) manager->getChannelNames(names, status);
  names.checkAllocation(status);
  if (status.isFatal()) return;

  const tVector<f64> volts = readVolts(own, names, status);
  // Stops at the first failure; channels set before it keep their new value.
  for (std::size_t i = 0; i < names.size() && !status.isFatal(); ++i)
    nKVQYAI100::setTaskChannelAttribute<f64>(own, {names[i]}, nKVRVTA100::kBridgeInitialVoltage, volts[i], status);
}
}
KV_REGISTER_CLASS(nKVWEZ100::tSoftwareBridgeNullCalibration);
