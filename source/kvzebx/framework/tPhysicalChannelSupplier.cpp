/*
 * Turns the channel tables of a product into the host's list of channels. The product number is
 * looked up for the device, then the tables are walked one after the other, with the counters
 * last, and each record becomes one entry. Two virtual steps let a derived supplier change how
 * counters are added and which further names lines and ports get. The second supplier uses this to
 * number lines across the ports.
 */
#include "tPhysicalChannelSupplier.h"
#include "codeTable.h"
#include "errorCodes.h"
#include "nString.h"
#include "usageTypes.h"

namespace nKVOVX100 {
using nKVZODCF100::tPhysicalChannelInfo;

namespace {
tVector<i32> listTerminalConfigurations(std::span<const tWiring> wirings, tStatus2& status) {
  tVector<i32> configurations;
  for (const tWiring wiring : wirings)
    if (wiring != tWiring::kInternal) configurations.push_back(getTerminalConfiguration(wiring, status));  // nothing that a user could choose
  return configurations;
}

// In the host's lists a usage type has the kind of its channel in front.
tVector<i32> listUsageTypes(std::span<const tUsage> usages, tStatus2& status) {
  static constexpr tCodeRow<i32> kKinds[] = {{kAnalogInput, 10},   {kAnalogOutput, 11}, {kDigitalInput, 12},
                                             {kDigitalOutput, 13}, {kCounterInput, 14}, {kCounterOutput, 15}};
  // Usage types below this factor leave the kind readable: a digital output with usage type 5
  // gives 13 * 100000000 + 5 = 1300000005. Even kind 15 leaves the sum within a signed 32-bit
  // number.
  constexpr i32 kKindFactor = 100000000;
  tVector<i32> types;
  for (const tUsage usage : usages) {
    const tUsageType type = getUsageType(usage, status);
    types.push_back(codeOf(kKinds, type.channelType, kErrorCodeOutOfRange, status) * kKindFactor + type.usageType);
  }
  return types;
}
}

void tPhysicalChannelSupplier::getPhysicalChannels(const tGUID& device, tInfos& channels, nKVZODCF100::tZODConfiguration& configuration,
                                                   tStatus2& status) {
  if (status.isFatal()) return;
  const u32 productNumber = configuration.getDeviceConfiguration().getProductNumber(device, status);
  // Reset on failure, so that the product of an earlier device is not used for this one.
  product = status.isFatal() ? nullptr : findProductDescriptor(productNumber, status);
  // An unknown product, or one without a channel table, adds no channels.
  if (!product || !product->channels) return;
  for (const auto list : {&tChannelTable::analogInputs, &tChannelTable::moreAnalogInputs, &tChannelTable::coldJunctions,
                          &tChannelTable::analogOutputs, &tChannelTable::lines})
    addPhysicalChannels(product->channels->*list, device, channels, status);
  addCounterChannels(device, channels, status);
}

void tPhysicalChannelSupplier::addCounterChannels(const tGUID& device, tInfos& channels, tStatus2& status) {
  // Relies on the check in `getPhysicalChannels` that the product and its channel table exist.
  addPhysicalChannels(product->channels->counters, device, channels, status);
}

void tPhysicalChannelSupplier::addPhysicalChannels(std::span<const tChannelRecord> records, const tGUID& device, tInfos& channels, tStatus2& status) {
  for (const tChannelRecord& record : records) addPhysicalChannelInfo(record, device, channels, status);
}

void tPhysicalChannelSupplier::addPhysicalChannelInfo(const tChannelRecord& record, const tGUID& device, tInfos& channels, tStatus2& status) {
  if (status.isFatal()) return;
  // The entry is appended first and filled in place; the reference to it holds only until the next
  // one is appended.
  channels.emplace_back(status);
  channels.checkAllocation(status);
  if (status.isFatal()) return;
  tPhysicalChannelInfo& info = channels.back();
  info.setName(record.name, status);
  info.setSupportedTerminalConfigurationTypes(listTerminalConfigurations(record.wirings, status), status);
  info.setExpert(record.expert, status);
  info.device = device;
  info.setUsageTypes(listUsageTypes(record.usages, status), status);
  constexpr u32 kHighestChannelClass = 2;
  // Checked before the class is stored, so that a value above 2 never reaches the entry.
  if (static_cast<u32>(record.channelClass) > kHighestChannelClass)
    status.setCode(kStatusUnexpected, "kvovru", "source/kvzebx/tPhysicalChannelSupplier", 215);
  if (status.isFatal()) return;
  info.channelClass = static_cast<u32>(record.channelClass);
  if (record.kind != tChannelKind::kLine) return;
  // A record with a line count of 0 is a single line; any other count makes it a port.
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
  // The numbering starts again at "line0" for each device, though the same supplier may serve
  // several in turn.
  lineCounter = 0;
  tPhysicalChannelSupplier::getPhysicalChannels(device, channels, configuration, status);
}

void tZEBPhysicalChannelSupplier::addAliases(const tChannelRecord& line, tVector<tCIWString>& aliases, tStatus2& status) {
  if (status.isFatal()) return;
  // Ports take no number: for line, line, port, line the names are "line0", "line1", none,
  // "line2". The order of the records thus decides the names.
  if (line.lineCount == 0) aliases.push_back(formatWide("line%u", lineCounter++));
  if (!line.alias) return;
  tWString alias;
  widenString(line.alias, alias, status);
  aliases.push_back(alias);
}
}
KV_REGISTER_CLASS(nKVOVX100::tPhysicalChannelSupplier);
KV_REGISTER_CLASS(nKVOVX100::tZEBPhysicalChannelSupplier);
