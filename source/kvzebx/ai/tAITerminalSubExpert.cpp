/*
 * Turns a channel's name, usage and terminal configuration into what the range search and the
 * routing need: its descriptor, its kind of measurement, its wiring and its multiplexer codes.
 * initialize() looks the descriptor up once and keeps a null without raising an error;
 * findTerminalRecord() raises it when a caller needs the record. buildChannelSettings() may coerce
 * the terminal configuration, from which the wiring and the negative input are derived, so it has
 * to run before those are read.
 */
#include "tAITerminalSubExpert.h"
#include "capabilityLookups.h"
#include "codeTable.h"
#include "usageTypes.h"

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorInternalChannelsDiffer = -200573;

// Models that have no differential inputs, with what serves in their place.
constexpr tCodeRow<std::string_view> kDifferentialSubstitutes[] = {{"KV Q645", kPseudodifferential}, {"KV Q623", kReferenced}};

// Positive inputs come in groups of eight, each followed by its negative inputs; the cold-junction sensors have codes of their own.
u32 getSelect(u32 positiveInput) {
  constexpr u32 kGroupSize = 8, kGroupCount = 4, kSensorCount = 4;
  if (positiveInput >= kFirstSensorCode && positiveInput < kFirstSensorCode + kSensorCount) return positiveInput - kFirstSensorCode;
  // Code 17 is group 1, place 1 and gives 9. Code 9 has place 9, which belongs to a negative
  // input, and gives 0. So 0 stands for input 0 as well as for a code outside the scheme.
  const u32 group = positiveInput / (2 * kGroupSize), place = positiveInput % (2 * kGroupSize);
  return group < kGroupCount && place < kGroupSize ? group * kGroupSize + place : 0;
}
}

void tAITerminalSubExpert::initialize(tZEBAttributeMap& attributes, const tProductDescriptor& newProduct,
                                      const nKVVIQ200::tPhysicalChannelConfiguration& place, tStatus2& status) {
  product = &newProduct;
  attributes.add(std::tie(configuration, internalChannel, endpoint, usageType), status);
  // Has to come before front(), which needs a list that is not empty. Of several names, the first
  // is used.
  if (place.getPhysicalChannelNameVtrRef().empty()) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  physicalName = place.getPhysicalChannelNameVtrRef().front();
  endpointDevice = place.getEndpointDeviceName();
  checkAllocations(status, physicalName, endpointDevice);
  endpoint.setAllValues(place.isEndpoint() ? tCIWString(endpointDevice + u"/" + physicalName) : tCIWString(), status);
  record = findChannelDescriptorByName(newProduct, physicalName, status);
}

const tChannelRecord* tAITerminalSubExpert::findTerminalRecord(tStatus2& status) const {
  if (status.isFatal()) return nullptr;
  if (!record) tError(kErrorPhysicalChannelUnknown).value(endpointDevice, kUsageDevice).value(physicalName, kUsagePhysicalChannel).raise(status);
  return record;
}

tMeasurementClass tAITerminalSubExpert::getMeasurementClass() const {
  // The name decides before the usage does: one that starts with the prefix is a cold junction,
  // whatever usage was requested.
  if (findInName(physicalName, kColdJunctionPrefix) == 0) return tMeasurementClass::kColdJunction;
  switch (usageType.getRequestedValue()) {
    case kResistance:
    case kRTD:
    case kThermistor:
      return tMeasurementClass::kResistive;
    case kStrainGage:
    case kVoltageWithExcitation:
    case kForceBridge:
    case kPressureBridge:
    case kTorqueBridge:
    case kBridge:
      return tMeasurementClass::kBridge;
    case kCurrent:
      return tMeasurementClass::kCurrent;
    default:
      return tMeasurementClass::kOther;
  }
}

tUsage tAITerminalSubExpert::getMeasurementTableIndex(tStatus2& status) const {
  const bool isSensor = getMeasurementClass() == tMeasurementClass::kColdJunction;
  return findUsage({kAnalogInput, isSensor ? kBuiltInSensor : usageType.getRequestedValue()}, status);
}

tMeasurement tAITerminalSubExpert::getMeasurement(tStatus2& status) const {
  // For an unknown channel the first member is null, so callers have to look at the status before
  // they dereference it.
  return {findTerminalRecord(status), getMeasurementClass(), getMeasurementTableIndex(status)};
}

tWiring tAITerminalSubExpert::getWiring(tStatus2& status) { return findWiring(configuration.getValue(status), status); }

u32 tAITerminalSubExpert::getNegativeInput(const tChannelRecord& channel, tStatus2& status) {
  constexpr u32 kUsualDifferentialOffset = 8;
  const tFrontEndRecord& frontEnd = *product->analogInput->frontEnd;
  // A negative input fixed in the descriptor overrides the terminal configuration.
  if (channel.negativeInput != kAllOnes) return channel.negativeInput;
  switch (configuration.getValue(status)) {
    case kNonreferenced:
      // Gives kAnalogGroundCode if the channel has a nonreferenced input and the module a
      // reference input. Otherwise the channel's own code is returned, which may be kAllOnes for
      // none.
      return channel.nonreferencedInput != kAllOnes && product->channels->hasReferenceInput ? kAnalogGroundCode : channel.nonreferencedInput;
    case kReferenced:
      return kAnalogGroundCode;
    case kDifferential:
    case kPseudodifferential:
      // Input 2 is paired with input 10 at the usual offset of 8; a front end with a scan list
      // brings its own offset.
      return channel.positiveInput + (frontEnd.scanListSize != 0 ? frontEnd.differentialInputOffset : kUsualDifferentialOffset);
    default:
      return kAllOnes;
  }
}

tMultiplexerCodes tAITerminalSubExpert::getMultiplexerCodes(tStatus2& status) {
  const tChannelRecord* channel = findTerminalRecord(status);
  if (!channel) return {};
  const tFrontEndRecord& frontEnd = *product->analogInput->frontEnd;
  const tMultiplexerCodes own{channel->positiveInput, getNegativeInput(*channel, status),
                              frontEnd.scanListSize != 0 ? 0 : getSelect(channel->positiveInput)};
  if (frontEnd.internalChannels.empty()) return own;

  const tCIWString& selected = internalChannel.getValue(status);
  const auto internal = std::ranges::find_if(frontEnd.internalChannels, [&](const tInternalChannel& one) { return selected == one.name; });
  if (internal == frontEnd.internalChannels.end()) status.setCode(kStatusUnexpected, "kvovru");
  // The fatal test comes first because `internal` may be the end iterator here. An entry with
  // neither code stands for the channel's own inputs.
  if (status.isFatal() || (internal->positiveInput == kAllOnes && internal->negativeInput == kAllOnes)) return own;
  // The internal channel replaces both inputs, even where one of its codes is kAllOnes, but the
  // select stays that of the physical channel.
  return {internal->positiveInput, internal->negativeInput, own.select};
}

void tAITerminalSubExpert::verify(std::optional<tCIWString>& ofScan, tStatus2& status) {
  const tCIWString& own = internalChannel.getValue(status);
  if (status.isFatal()) return;
  if (!ofScan) return ofScan.emplace(own).checkAllocation(status);
  if (own != *ofScan)
    tError(kErrorInternalChannelsDiffer).property(kInternalChannel).value(*ofScan).property(kInternalChannel).value(own).raise(status);
}

void tAITerminalSubExpert::buildChannelSettings(tStatus2& status) {
  if (status.isFatal()) return;
  // Applies to a differential configuration that the user asked for, on the models in the table.
  // The substitute goes into the coerced value and does not touch the requested one.
  if (isSetByUser(configuration) && configuration.getRequestedValue() == kDifferential)
    for (const auto& substitute : kDifferentialSubstitutes)
      if (substitute.value == product->model) configuration.setCoercedValue(substitute.code, status);
  if (isSetByUser(endpoint) && !product->analogInput->supportsEndpoints) tError(kErrorAttributeNotSupported).property(kPhysicalChannel).raise(status);
}
}
