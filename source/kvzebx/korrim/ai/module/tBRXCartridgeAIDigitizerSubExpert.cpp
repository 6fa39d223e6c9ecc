/*
 * Turns the channels of one module into the settings with which its front end, converter and
 * sensor supply are committed. createChannel collects the channels, prepareChannels readies and
 * sorts them, and commit writes them out in that order. computeModuleScanTiming leaves its result
 * in timingDivider, where a later commit in per-channel mode picks it up. Status lists go the
 * other way: retrieve asks the front end and matches its answer to the channels by position, so
 * both paths depend on the order of the same list.
 */
#include "tBRXCartridgeAIDigitizerSubExpert.h"
#include "attributeAccess.h"
#include "codeTable.h"
#include "errorCodes.h"
#include "numbers.h"
#include "tControlTarget.h"

namespace nKVOVX100 {
namespace {
// The number of lanes is the code plus one, so codes 0 to 3 stand for one to four lanes; a higher
// code is refused before any rate is computed.
constexpr u32 kMostLaneCode = 3;

// The front end answers each with a word for each channel.
constexpr tCodeRow<u32> kStatusRequests[] = {{kInputStatus12424.channels, 434}, {kInputStatus12568.channels, 435}, {kInputStatus10761.channels, 433},
                                             {kInputStatus10726.channels, 430}, {kInputStatus10902.channels, 431}, {kInputStatus10904.channels, 432},
                                             {kInputStatus12544.channels, 437}};
}

tBRXCartridgeAIDigitizerSubExpert::tBRXCartridgeAIDigitizerSubExpert(iTaskFacade& task, const tDeviceIdentity& module,
                                                                     iCalibrationDataRetriever* calibrationData, tZEBAttributeMap& attributes,
                                                                     tStatus2& status)
    : task(task), module(module), calibrationData(calibrationData) {
  frontEnd.initialize(&task, module.device, {input.frontEndSupervisor, kFrontEndKind}, status);
  converter.initialize(&task, module.device, {input.converterSupervisor, kConverterKind}, status);
  if (const tPoweredSensorRecord* sensors = module.product->poweredSensors)
    sensorSupply.initialize(&task, module.device, {sensors->supervisor, kPoweredSensorKind}, status);
  nKVOVR100::tAIScanningFrontEndSettings& settings = frontEnd.getSettings();
  settings.hasNoOversampling = !module.product->processor->highSpeedBus;
  settings.hasPoweredSensors = module.product->poweredSensors != nullptr;
  settings.poweredSensorID = sensorSupply.getPrimitiveID();

  attributes.add(std::tie(frontEndID, converterID), status);
  // retrieve uses a row's index in the table as the index of the list, so a row added to one
  // without the other must not compile.
  static_assert(std::size(kStatusRequests) == std::extent_v<decltype(statusLists)>);
  for (std::size_t i = 0; i < std::size(statusLists); ++i) {
    statusLists[i].setID(kStatusRequests[i].value);
    // With this object as the strategy, the value of a list comes from retrieve, which recognizes
    // the list by the ID set just above.
    statusLists[i].setRetrievalStrategy(this);
    attributes.addAttribute(statusLists[i], status);
  }
}

void tBRXCartridgeAIDigitizerSubExpert::setModuleSettingIDs(const nKVOVR100::tModulePrimitivesRecord& ids) {
  frontEnd.getSettings().module = ids;
  converter.getSettings().miscID = ids.miscID;
}

iChannelExpert* tBRXCartridgeAIDigitizerSubExpert::createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                                 iChannelExpert* parentChannel, tStatus2& status) {
  // The first name is taken below, and front() of an empty list is undefined, so an empty one has
  // to end the call here.
  if (place.getPhysicalChannelNameVtrRef().empty()) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return nullptr;
  const tCIWString& physicalName = place.getPhysicalChannelNameVtrRef().front();
  for (const auto& other : channels.getAll())
    if (other->getPhysicalName() == physicalName) refuseUsedInput(tError(kErrorPhysicalChannelInUse), other->getName(), name, place, status);

  // The channel is told the ID of this module's front end, so the front end must have been
  // initialized before a channel is made.
  const tAIModule owner{&task, &module, calibrationData, frontEnd.getPrimitiveID()};
  std::unique_ptr<tBRXCartridgeAIChannelExpert> channel(newObject<tBRXCartridgeAIChannelExpert>(status, name, place, parentChannel, owner, status));
  return channels.add(std::move(channel), name, status);
}

void tBRXCartridgeAIDigitizerSubExpert::prepareChannels(tStatus2& status) {
  // All channels are prepared before the first slot number is pushed. Slots are numbered from 1
  // and indexes from 0, so index 0 gives slot 1.
  for (const auto& channel : channels.getAll()) channel->prepareForCompile(status);
  for (const auto& channel : channels.getAll())
    if (tAttribute<u32>* slotNumber = needAttribute(*channel, kSlotNumber, status)) pushValue(*slotNumber, module.slotIndex + 1, status);
  // A module without channels shows all ones instead of an ID, so a reader can tell that no
  // settings of its own stand behind it.
  frontEndID.setCoercedValue(channels.isEmpty() ? kAllOnes : frontEnd.getPrimitiveID(), status);
  converterID.setCoercedValue(channels.isEmpty() ? kAllOnes : converter.getPrimitiveID(), status);

  // The hidden ground channel is scanned before those from which it is subtracted.
  if (!status.isFatal()) channels.sort([&](tBRXCartridgeAIChannelExpert& channel) { return !channel.isUncountedGroundReference(status); });
}

// A module on the high-speed bus waits between its scans by a divider, so that all modules of the task take the same time for theirs.
f64 tBRXCartridgeAIDigitizerSubExpert::computeModuleScanTiming(u32 scansPerTerm, u32 fewestChannels, u32 mostChannels, tStatus2& status) {
  if (status.isFatal()) return 0;
  // Cleared before the checks, so that no early return leaves the divider of a former call for
  // commit to use.
  timingDivider = 0;
  const tHighSpeedBusRecord* bus = module.product->processor->highSpeedBus;
  if (!input.scanDivider || !bus || channels.isEmpty()) return 0;
  const tAttribute<f64>* wanted = needAttribute(*channels.getAll().front(), kPerChannelScanTime, status);
  if (bus->laneCode > kMostLaneCode) status.setCode(kStatusNotSupportedValue, "kvovru");
  if (status.isFatal()) return 0;

  const tScanDividerRecord& record = *input.scanDivider;
  // Each channel costs its conversion and its gap, both multiplied by the lanes. Starting the sum
  // with an f64 keeps the product out of integer arithmetic.
  const f64 lanes = bus->laneCode + 1, count = channels.getCount(), channelClocks = (f64{1} * record.conversionClocks + record.gapClocks) * lanes;
  const auto getRate = [&](f64 channelCount, f64 scanLength, f64 divider) {  // of samples; the last channel of a scan has no gap
    return lanes * record.clockRate * channelCount / (channelClocks * scanLength - record.gapClocks + divider);
  };
  // Turns the requested value into the rate that getRate yields: 4 channels, 2 scans per term and
  // a request of 1000 give a target of 2000.
  const f64 target = count / scansPerTerm * wanted->getRequestedValue();
  // A larger divider lengthens the scan, so the maximum divider gives the lowest rate. The test is
  // negated so that a NaN, which fails every comparison, is refused too.
  if (!(target >= getRate(count, count, record.divider.maximum) && target <= getRate(count, count, record.divider.minimum))) {
    // The limits that it tells suit every module of the task.
    const f64 most = mostChannels, fewest = fewestChannels;
    // The channel count given first cancels out in the division, so only the scan length matters.
    // The shortest scan has the strictest lower limit and the longest the strictest upper one;
    // ceil and floor then round both inwards.
    const f64 lowest = std::ceil(getRate(most, fewest, record.divider.maximum) / (most / scansPerTerm));
    const f64 highest = std::floor(getRate(fewest, most, record.divider.minimum) / (fewest / scansPerTerm));
    tError(kErrorUnsupportedValue).outside<f64>(kPerChannelScanTime, wanted->getRequestedValue(), lowest, highest).raise(status);
    return 0;
  }
  // This is getRate solved for the divider. With one lane, a clock of 1,000,000, 100 clocks per
  // channel, a gap of 10, 2 channels and a target of 5000, it is 400 - 200 + 10 = 210.
  timingDivider = roundToU32(lanes * record.clockRate * count / target - channelClocks * count + record.gapClocks);
  // Computed again from the rounded divider, so the caller gets the rate that the module will
  // really have, not the one asked for.
  return getRate(count, count, timingDivider);
}

void tBRXCartridgeAIDigitizerSubExpert::commit(bool isPerChannelMode, tStatus2& status) {
  if (status.isFatal() || channels.isEmpty()) return;
  // Whether the scan is filtered is known only once every channel has been described, and the
  // converter delay below depends on it.
  const bool isFiltered = describeChannels(status);

  nKVOVR100::tAIFrontEndChannelList& scan = frontEnd.getSettings().scan;
  // Outside per-channel mode the smallest divider replaces any computed one, so the scan runs as
  // fast as the divider allows.
  if (!isPerChannelMode && input.scanDivider) timingDivider = input.scanDivider->divider.minimum;
  scan.timingDivider = timingDivider;
  // The first channel answers for the whole scan; the list is not empty here.
  const i32 acquisition = readValue(*channels.getAll().front(), kAcquisitionKind, status);
  scan.isOrdinary = acquisition != kDSAEntry1 && acquisition != kDSAEntry2 && acquisition != kDSAEntry3;
  scan.converterDelay = getConverterDelay(isFiltered, status);

  const u32 timingCode = channels.getADCTimingCode(input.converter->modes, tAIScanlist::kCoerced, status);
  scan.adcTimingCode = static_cast<i32>(timingCode);
  // The code in use is written back to the channels, so their attributes agree with what the front
  // end is sent.
  if (input.converter->modes) channels.setADCTimingMode(timingCode, channels.getCustomADCTimingIndex(tAIScanlist::kCoerced, status), status);

  frontEnd.commit(status, kUpdateFlagClear);
  converter.commit(status, kUpdateFlagClear);
  sensorSupply.commit(status, kUpdateFlagClear);
}

// Makes the front end's record of each. True: the scan is filtered.
bool tBRXCartridgeAIDigitizerSubExpert::describeChannels(tStatus2& status) {
  tVector<nKVOVR100::tAIFrontEndChannelRecord> records(channels.getCount());
  records.checkAllocation(status);
  // One state is handed from channel to channel in scan order, so a record can depend on those
  // before it.
  tAIScanState state;
  for (std::size_t i = 0; i < records.size() && !status.isFatal(); ++i)
    channels.getAll()[i]->buildFrontEndChannelSettings(state, channels.getAll(), records[i], status);
  if (status.isFatal()) return false;
  // The last record ends the scan. back() needs at least one record, which commit ensures by
  // returning early without channels.
  records.back().isLast = 1;
  frontEnd.getSettings().scan.channels = std::move(records);
  return state.isFiltered;
}

// In ns.
u32 tBRXCartridgeAIDigitizerSubExpert::getConverterDelay(bool isFiltered, tStatus2& status) const {
  // Rounded up so that the delay is never too short: 3 ticks at 80 MHz are 37.5 ns and become 38.
  if (!isFiltered) return ceilToU32(input.converter->delayTicks * f64{kNanosecondsPerSecond} / module.product->timebases->rate);
  // The rate is a divisor in the next line, so zero or less is an error and yields a delay of 0.
  if (input.frontEnd->scanFilterRate <= 0) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? 0 : ceilToU32(f64{kNanosecondsPerSecond} / input.frontEnd->scanFilterRate);
}

void tBRXCartridgeAIDigitizerSubExpert::retrieve(iAttribute& statusList, tStatus2& status) {
  const auto row = std::ranges::find(kStatusRequests, statusList.getID(), &tCodeRow<u32>::value);
  if (row == std::end(kStatusRequests)) return;
  tVector<u32> flags(channels.getCount());
  flags.checkAllocation(status);
  // The reply is written straight into the flags, one 32-bit word for each channel.
  const std::span reply(reinterpret_cast<u8*>(flags.data()), flags.size() * sizeof(u32));
  if (!flags.empty())  // a module whose channel was refused has no front end to ask
    tControlTarget(&task, frontEnd.getPrimitiveID()).ask(static_cast<u32>(row->code), std::tuple(), reply, status);

  tVector<tCIWString> names;
  // Word i belongs to channel i, so this holds only while the list keeps the order in which it was
  // committed.
  for (std::size_t i = 0; i < flags.size(); ++i)
    if (flags[i]) names.push_back(channels.getAll()[i]->getName());
  names.checkAllocation(status);
  statusLists[row - kStatusRequests].setCoercedValue(names, status);
}
}
