#include "tPhysicalChannelSupplier.h"
#include "errorCodes.h"
#include "nString.h"

namespace nKVOVX100 {
using nKVZODCF100::tPhysicalChannelInfo;

namespace {
// What the host calls the codes of channel records, in the order of the codes. A usage type has the channel's direction in front.
constexpr i32 kWirings[] = {kDifferential, kPseudodifferential, kReferenced, kNonreferenced};
constexpr i32 kIn = 10 * 100000000, kOut = 11 * 100000000, kLineIn = 12 * 100000000, kLineOut = 13 * 100000000;
constexpr i32 kCounterIn = 14 * 100000000, kCounterOut = 15 * 100000000;
// clang-format off
constexpr i32 kUsageTypes[] = {
    kIn + kCurrent, kIn + kCurrentACRMS, kIn + kResistance, kIn + kStrainGage, kIn + kBuiltInSensor, kIn + kRTD, kIn + kThermistor,
    kIn + kThermocouple, kIn + kVoltage, kIn + kVoltageACRMS, kIn + kVoltageWithExcitation, kIn + kMicrophone, kIn + kAccelerometer,
    kIn + kEddyCurrentProbe, kIn + kForceBridge, kIn + kForceIEPE, kIn + kPressureBridge, kIn + kTorqueBridge, kIn + kBridge,
    kIn + kVelocityIEPE, kOut + kCurrent, kOut + kVoltage, kCounterIn + kCountEdges, kCounterIn + kDutyCycle, kCounterIn + kFrequency,
    kCounterIn + kPeriod, kCounterIn + kPulseWidth, kCounterIn + kSemiPeriod, kCounterIn + kTwoEdgeSeparation, kCounterIn + kPulseFrequencyInput,
    kCounterIn + kPulseTimeInput, kCounterIn + kPulseTicksInput, kCounterIn + kAngularPosition, kCounterIn + kLinearPosition,
    kCounterIn + kAngularVelocity, kCounterIn + kLinearVelocity, kCounterOut + kKeyingFrequency, kCounterOut + kKeyingTicks,
    kCounterOut + kKeyingTime, kCounterOut + kPulseOutputFrequency, kCounterOut + kPulseOutputTicks, kCounterOut + kPulseOutputTime,
    kLineIn + kLineInput, kLineOut + kLineOutput};
// clang-format on
static_assert(std::size(kUsageTypes) == static_cast<std::size_t>(tUsage::kNone));

template <class tCode, std::size_t n>
tVector<i32> translate(std::span<const tCode> codes, const i32 (&values)[n], tStatus2& status) {
  tVector<i32> result;
  for (const tCode code : codes) {
    if constexpr (std::is_same_v<tCode, tWiring>)
      if (code == tWiring::kInternal) continue;  // nothing that a user could choose
    const auto place = static_cast<std::size_t>(code);
    if (place >= n) status.setCode(kErrorCodeOutOfRange, "kvovru");
    result.push_back(place < n ? values[place] : 0);
  }
  return result;
}
}

void tPhysicalChannelSupplier::getPhysicalChannels(const tGUID& device, tInfos& channels, nKVZODCF100::tZODConfiguration& configuration,
                                                   tStatus2& status) {
  if (status.isFatal()) return;
  const u32 productNumber = configuration.getDeviceConfiguration().getProductNumber(device, status);
  product = status.isFatal() ? nullptr : findProductDescriptor(productNumber, status);
  if (!product || !product->channels) return;
  for (const auto list : {&tChannelTable::analogInputs, &tChannelTable::moreAnalogInputs, &tChannelTable::coldJunctions,
                          &tChannelTable::analogOutputs, &tChannelTable::lines})
    addPhysicalChannels(product->channels->*list, device, channels, status);
  addCounterChannels(device, channels, status);
}

void tPhysicalChannelSupplier::addCounterChannels(const tGUID& device, tInfos& channels, tStatus2& status) {
  addPhysicalChannels(product->channels->counters, device, channels, status);
}

void tPhysicalChannelSupplier::addPhysicalChannels(std::span<const tChannelRecord> records, const tGUID& device, tInfos& channels, tStatus2& status) {
  for (const tChannelRecord& record : records) addPhysicalChannelInfo(record, device, channels, status);
}

void tPhysicalChannelSupplier::addPhysicalChannelInfo(const tChannelRecord& record, const tGUID& device, tInfos& channels, tStatus2& status) {
  if (status.isFatal()) return;
  channels.emplace_back(status);
  channels.checkAllocation(status);
  if (status.isFatal()) return;
  tPhysicalChannelInfo& info = channels.back();
  info.setName(record.name, status);
  info.setSupportedTerminalConfigurationTypes(translate(record.wirings, kWirings, status), status);
  info.setExpert(record.expert, status);
  info.device = device;
  info.setUsageTypes(translate(record.usages, kUsageTypes, status), status);
  constexpr u32 kHighestChannelClass = 2;
  if (static_cast<u32>(record.channelClass) > kHighestChannelClass)
    status.setCode(kStatusUnexpected, "kvovru", "source/kvzebx/tPhysicalChannelSupplier", 215);
  if (status.isFatal()) return;
  info.channelClass = static_cast<u32>(record.channelClass);
  if (record.kind != tChannelKind::kLine) return;
  info.isLine = record.lineCount == 0;
  info.lineCount = record.lineCount;
  info.firstPortValue = record.port;
  info.secondPortValue = record.line;
  info.setExpansionList({record.lineNames.begin(), record.lineNames.end()}, status);
  tVector<tCIWString> aliases;
  addAliases(record, aliases, status);
  info.setAliases(aliases, status);
}

void tZEBPhysicalChannelSupplier::getPhysicalChannels(const tGUID& device, tInfos& channels, nKVZODCF100::tZODConfiguration& configuration,
                                                      tStatus2& status) {
  lineCounter = 0;
  tPhysicalChannelSupplier::getPhysicalChannels(device, channels, configuration, status);
}

void tZEBPhysicalChannelSupplier::addAliases(const tChannelRecord& line, tVector<tCIWString>& aliases, tStatus2& status) {
  if (status.isFatal()) return;
  if (line.lineCount == 0) aliases.push_back(formatWide("line%u", lineCounter++));
  if (!line.alias) return;
  tWString alias;
  widenString(line.alias, alias, status);
  aliases.push_back(alias);
}
}
KV_REGISTER_CLASS(nKVOVX100::tPhysicalChannelSupplier);
KV_REGISTER_CLASS(nKVOVX100::tZEBPhysicalChannelSupplier);
