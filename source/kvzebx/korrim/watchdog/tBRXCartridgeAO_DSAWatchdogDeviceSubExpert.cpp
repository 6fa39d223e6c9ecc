/*
 * Makes an output module go to chosen values when its watchdog expires. The constructor identifies
 * the module, loads its calibration and prepares the registrations of the watchdog and of the
 * program it depends on. `addChannel` then has to fill the slot of each output, since `compile`
 * refuses a module with gaps. `compile` turns the values into calibrated codes in channel order
 * and commits everything, or withdraws it all if the outputs are to keep their values.
 */
#include "tBRXCartridgeAO_DSAWatchdogDeviceSubExpert.h"
#include "kvzodcf/tObjectTable.h"
#include "nParseUtilities.h"
#include "numbers.h"
#include "tError.h"
#include "tHardwareConfigurationScope.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorValueOutsideOutputRange = -200561, kErrorOutputTypeNotSupported = -200432;
constexpr i32 kErrorChannelsMissing = -209813, kErrorOutputTypesDiffer = -209817, kWarningOutputsKeepTheirValues = 200079;
}

// One channel of the module. To the calibration it is a channel expert, which tells by its attributes whose constants are meant.
class tBRXCartridgeAO_DSAWatchdogChannelSubExpert : public iChannelExpert {
 public:
  tBRXCartridgeAO_DSAWatchdogChannelSubExpert(const tCIWString& name, const tOutputRecord& output, tBRXChannelExpirationState& state,
                                              tStatus2& status)
      : state(state) {
    // The last reference is taken below, so the list must not be empty.
    if (output.references.empty()) status.setCode(kStatusUnexpected, "kvovru");
    if (status.isFatal()) return;
    minimum.setAllValues(output.internal.minimum, status);
    maximum.setAllValues(output.internal.maximum, status);
    reference.setAllValues(output.references.back(), status);
    physicalChannel.setAllValues(name, status);
  }

  i32 getExpirationStateType(tStatus2& status) { return state.state.getValue(status); }

  u32 computeExpirationCode(iCalibrationDataRetriever& retriever, tStatus2& status) {
    const f64 value = state.value.getValue(status), lowest = minimum.getValue(status), highest = maximum.getValue(status);
    // Written as a negation so that a value that is not a number is refused as well.
    if (!(value >= lowest && value <= highest))
      tError(kErrorValueOutsideOutputRange)
          .value(value, kUsageOutputValue)
          .value(lowest, kUsageOutputMinimum)
          .value(highest, kUsageOutputMaximum)
          .raise(status);
    tVector<f64> line;
    // The channel passes itself, so that the retriever can ask for its range, reference and name
    // through `queryChannelAttributePtr`.
    retriever.getScalingCoefficients(line, *this, status);
    // The first coefficient is the offset, the second the gain: with 5 and 1000, a value of 2.0
    // becomes 2.0 * 1000 + 5 = 2005. The status is tested before the coefficients are touched, as
    // a failed retrieval may leave none.
    return status.isFatal() ? 0 : truncateTo<u32>(value * line[1] + line[0]);
  }

  // An unknown attribute gives null without an error.
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override {
    for (iAttribute* attribute : std::initializer_list<iAttribute*>{&physicalChannel, &minimum, &maximum, &reference, &state.state, &state.value})
      if (attribute->getID() == id && !status.isFatal()) return attribute;
    return nullptr;
  }
  iAttribute* queryChannelAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  void setChildChannelExpert(iChannelExpert&, tStatus2&) override {}
  tObject* queryChannelExpertInterfaceChainToParent(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  tObject* queryChannelExpertInterfaceChainToChild(const nKVVUX100::tClass&, tStatus2&) override { return nullptr; }
  void exportChannelAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}

 private:
  // Belongs to the caller of `addChannel` and must outlive this channel. It is read at each
  // compile, so later changes to the state still count.
  tBRXChannelExpirationState& state;
  tAttribute<f64> minimum{kDACRangeLow}, maximum{kDACRangeHigh}, reference{kDACReferenceValue};
  tAttribute<tCIWString> physicalChannel{kPhysicalChannel};
};

tBRXCartridgeAO_DSAWatchdogDeviceSubExpert::tBRXCartridgeAO_DSAWatchdogDeviceSubExpert(iTaskFacade* task, const tCIWString& moduleName,
                                                                                       tStatus2& status)
    : name(moduleName) {
  tWString hostName;
  task->getHostName(hostName);
  checkAllocations(status, name, hostName);
  const tGUID device = tStorageReader(hostName, status)->getObjectGUIDFromName(nKVZODCF100::kStorageClassModule, name, status);
  module = identifyDevice(device, hostName, status);
  // Without an identified module there is no product whose channels could be counted.
  if (status.isFatal()) return;
  // One empty slot for each output; the index is the channel's number.
  channels.resize(module.product->analogOutput->channelCount);
  channels.checkAllocation(status);

  tHardwareConfigurationScope configuration(hostName, status);
  retriever.initialize(configuration.openObject(device, status), module.product, status);
  retriever.loadCalibrationData(status);
  initializeSettings(task, status);
}

// Defined here because destroying the channels needs their complete class, which only this file
// has.
tBRXCartridgeAO_DSAWatchdogDeviceSubExpert::~tBRXCartridgeAO_DSAWatchdogDeviceSubExpert() = default;

// The program is initialized first, because the watchdog's settings refer to its registrations by
// their IDs.
void tBRXCartridgeAO_DSAWatchdogDeviceSubExpert::initializeSettings(iTaskFacade* task, tStatus2& status) {
  program.initialize(task, module, nullptr, status);
  program.addMisc(status);
  program.addBus(u"", status);
  program.processor.getSettings().isWatchdogManaged = 1;
  program.misc.getSettings().mode = nKVOVR100::kClockedOutputMode;

  watchdog.initialize(task, module.device, {module.product->analogOutput->watchdogSupervisor, kOutputWatchdogKind}, status);
  auto& settings = watchdog.getSettings();
  settings.managerPool = {module.parent, nKVYUDK100::kBRXChassisWatchdogManagerPoolIdentifier, 0, status};
  settings.module = {program.misc.getPrimitiveID(), program.processor.getPrimitiveID(), program.bus.getPrimitiveID()};
  settings.batchID = program.batch.getPrimitiveID();
}

// Accepts only the exact name of an output of this module. For "Mod1/ao3" the trailing number is
// 3, and "ao3" is built from it and compared with the second part, so "Mod1/ao03" or "Mod1/line3"
// is refused.
void tBRXCartridgeAO_DSAWatchdogDeviceSubExpert::addChannel(const tCIWString& channelName, tBRXChannelExpirationState& state, tStatus2& status) {
  tVector<tWString> parts;
  nParseUtilities::tokenize(channelName, u"/", parts, status);
  if (parts.empty() || name != parts.front().view()) status.setCode(kStatusUnexpected, "kvovru");
  const u32 number = getTrailingNumber(channelName, status);
  const tCIWString expected = formatWide("ao%u", number);
  expected.checkAllocation(status);
  if (status.isFatal()) return;
  // The number is checked against the slots before it is used as an index below.
  if (number >= channels.size() || parts.size() != 2 || expected != parts.back().view())
    return tError(kErrorChannelOfOtherDevice).value(channelName, kUsageLineName).value(module.device, kUsageDevice).raise(status);
  // A channel may be added only once; the slot keeps the first one.
  if (channels[number]) status.setCode(kStatusUnexpected, "kvovru");

  using tChannel = tBRXCartridgeAO_DSAWatchdogChannelSubExpert;
  std::unique_ptr<tChannel> channel(newObject<tChannel>(status, channelName, *module.product->analogOutput, state, status));
  if (!status.isFatal()) channels[number] = std::move(channel);
}

// Gives one code for each channel, in the order of their numbers. After an error the list may be
// short, so the caller has to test the status before using it.
tVector<u32> tBRXCartridgeAO_DSAWatchdogDeviceSubExpert::computeExpirationCodes(tStatus2& status) {
  tVector<u32> codes;
  for (const auto& channel : channels) {
    // The first channel is tested before any other, so `front()` below is not null once the loop
    // gets that far.
    if (!channel) tError(kErrorChannelsMissing).value(name, kUsageDevice).raise(status);
    if (status.isFatal()) break;
    const i32 type = channel->getExpirationStateType(status);
    // All outputs of the module must share one type, which lets `compile` look at the first
    // channel alone.
    if (type != channels.front()->getExpirationStateType(status)) tError(kErrorOutputTypesDiffer).value(name, kUsageDevice).raise(status);
    if (type == kCurrent)
      tError(kErrorOutputTypeNotSupported)
          .property(kOutputUsage, kUsageListedProperty)
          .enumeration(kOutputUsage, kCurrent, kUsageRequestedValue)
          .enumeration(kOutputUsage, kVoltage, kUsageAllowedValues)
          .raise(status);
    codes.push_back(channel->computeExpirationCode(retriever, status));
  }
  codes.checkAllocation(status);
  return codes;
}

void tBRXCartridgeAO_DSAWatchdogDeviceSubExpert::compile(tStatus2& status) {
  setOutputMiscWords(*module.product, program.misc.getSettings(), status);
  program.setFirmware(module.product->processor->firmware, status);
  tVector<u32> codes = computeExpirationCodes(status);
  if (status.isFatal()) return;

  if (channels.front()->getExpirationStateType(status) == kNoChange) {
    status.setCode(kWarningOutputsKeepTheirValues, "kvovru");
    // An earlier compile may have committed these, so they are withdrawn rather than just left
    // out. The status carries only a warning.
    for (auto* part : std::initializer_list<tPrimitiveRegistration*>{&watchdog, &program.misc, &program.processor, &program.bus, &program.batch})
      part->uncommit(status);
    return;
  }
  // The calibration words and the codes have to be in the settings before the watchdog is
  // committed.
  retriever.readCalibrationCoefficients(watchdog.getSettings().calibrationWords, status);
  watchdog.getSettings().expirationCodes = std::move(codes);
  watchdog.commit(status, kUpdateFlagSet);
  program.commit(status, kUpdateFlagSet);
}
}
