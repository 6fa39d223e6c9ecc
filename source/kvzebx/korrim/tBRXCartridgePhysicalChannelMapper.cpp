/*
 * Turns a channel of a module into the records that name the devices taking part: the chassis, the
 * module and, for analog inputs, its accessory. Names are looked up in the product tables by
 * search functions that leave a missing name unreported; the public finders wrap them and raise
 * the error. Lines of parallel modules get their chassis names from the slot's place in the
 * layout, and `getPortLineName` computes slot and module line back from a chassis line. The
 * supplier at the end lists a module's channels and numbers its single lines with a counter that
 * lasts for one listing.
 */
#include "tBRXCartridgePhysicalChannelMapper.h"
#include "accessoryTable.h"
#include "capabilityLookups.h"
#include "errorCodes.h"
#include "tChildAccessoriesPhysicalChannelMapper.h"

namespace nKVOVX100 {
using nKVZODCF100::tZODConfiguration;
using tMapper = tBRXCartridgePhysicalChannelMapper;

namespace {
constexpr u32 kLinesPerGroup = 8;
constexpr u32 kFamilyWithSegmentChannels = 8;  // such modules have them in every slot

// A record with a line count stands for a whole port. The search for names like "line3" and the
// aliases both count with this test, so a change here moves both numberings.
bool isOrdinaryLine(const tChannelRecord& record) { return record.lineCount == 0 && !record.isSpecialLine; }
bool listsOwnSegmentChannels(const tProductDescriptor& module) { return module.digital && module.digital->hasSegmentChannels; }
std::span<const tChannelRecord> getProcessorSegmentChannels(const tProductDescriptor& module) {
  return module.processor ? module.processor->segmentChannels : std::span<const tChannelRecord>();
}
// Null if the slot index lies beyond the chassis's table. The module must have a carrier with a
// chassis record.
const tSlotRecord* findSlot(const tDeviceIdentity& module) {
  const std::span slots = module.carrier->chassis->slots;
  return module.slotIndex < slots.size() ? &slots[module.slotIndex] : nullptr;
}

// Gives null as well if the status was fatal before, so whoever gets a record can use it without
// checking the status.
const tChannelRecord* needRecord(const tChannelRecord* record, tStatus2& status) {
  if (!record) status.setCode(kErrorPhysicalChannelUnknown, "kvovru");
  return status.isFatal() ? nullptr : record;
}

const tChannelRecord* searchSegmentChannels(const tProductDescriptor& module, const tProductDescriptor& chassis, const tCIWString& name,
                                            tStatus2& status) {
  // A module without a list of its own takes the processor's, whatever the chassis. Its own list
  // counts only on a chassis with exactly one segment.
  if (!listsOwnSegmentChannels(module)) return findNamedRecord(getProcessorSegmentChannels(module), name, status);
  const bool hasOneSegment = chassis.chassis && chassis.chassis->segmentCount == 1;
  return hasOneSegment && module.channels ? findNamedRecord(module.channels->segmentChannels, name, status) : nullptr;
}

const tChannelRecord* searchLines(const tProductDescriptor& product, const tCIWString& name, tStatus2& status) {
  if (!product.channels) return nullptr;
  // A name in the table wins; the numbered form is tried only for names that the table lacks.
  if (const tChannelRecord* line = findNamedRecord(product.channels->lines, name, status)) return line;

  constexpr std::u16string_view kPrefix = u"line";
  // Needs at least one digit and nothing but digits behind the prefix: "line" and "line3a" both
  // fail.
  const bool isNumbered = name.size() > kPrefix.size() && name.find_first_not_of(u"0123456789", kPrefix.size()) == name.npos &&
                          findCaseInsensitiveW(name.data(), name.size(), 0, kPrefix.data(), kPrefix.size()) == 0;
  if (!isNumbered) return nullptr;
  u32 linesBefore = wideToU32(name.c_str() + kPrefix.size(), nullptr);
  // Ports and special lines are passed over without counting. For "line2" the counter is 2, 1 and
  // 0 at the first three single lines, and the third is returned.
  for (const tChannelRecord& line : product.channels->lines)
    if (isOrdinaryLine(line) && linesBefore-- == 0) return &line;
  return nullptr;
}

// The lines of a parallel module lie in the port of its slot. All others have ports of their own behind that one.
tCIWString nameChassisLine(const tChannelRecord& line, const tDeviceIdentity& module, tStatus2& status) {
  const tDigitalRecord* digital = module.product->digital;
  // The kind of the first port decides for the whole module.
  if (!digital || digital->ports.empty() || digital->ports[0].kind != tPortKind::kParallel)
    return formatWide("_slot%u/port%u/line%u", module.slotIndex + 1, line.port + 1, line.line);
  const tSlotRecord* slot = findSlot(module);
  if (!slot) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  const tWString number = formatWide("/line%u", line.line + kLinesPerGroup * slot->firstByte);
  number.checkAllocation(status);
  return tWString(slot->port) + number;
}

// Appends the chassis's channel that carries the samples of a module's; a segment that has none adds nothing.
void addChassisChannel(const tChannelRecord& channel, const tDeviceIdentity& module, tVector<tCIWString>& names, tStatus2& status) {
  if (channel.kind == tChannelKind::kLine && !channel.chassisChannel) return names.push_back(nameChassisLine(channel, module, status));
  const char16_t* name = channel.chassisChannel;
  // Such a channel has no fixed counterpart; it depends on the segment in which the slot lies.
  // With 4 slots per segment, slot index 5 gives segment 5 / 4 = 1, the second entry of
  // `segmentChannels`.
  if (channel.kind == tChannelKind::kSegmentChannel && !listsOwnSegmentChannels(*module.product)) {
    const tChannelRecord* bySegment = tMapper::findSegmentDependentRecord(*module.product, *module.carrier, channel.name, status);
    const u32 segment = module.slotIndex / module.carrier->chassis->slotsPerSegment;
    // A failed lookup has set the status already, while a segment beyond the list is no error.
    if (!bySegment || segment >= std::size(bySegment->segmentChannels)) return;
    name = bySegment->segmentChannels[segment];
  }
  if (!name) status.setCode(kStatusUnexpected, "kvovru");
  names.push_back(name);
}

// Only the first accessory of a module counts.
void findAccessoryRecords(const nKVZODCF100::tDeviceConfiguration& devices, const tProductDescriptor& product, const tPhysicalChannelRecord& channel,
                          tPhysicalChannelRecords& records, tStatus2& status) {
  tVector<tGUID> accessories, sides;
  devices.getConnectedAccessoriesForDevice(channel.device, accessories, sides, status);
  if (accessories.empty()) {
    // With no accessory connected, the record carries the module's own GUID instead.
    if (product.channels->findsAccessoryByConnector) addChildRecord(records, channel.device, channel, kConnectionExpert, 0, status);
    return;
  }
  const tAccessoryDescriptor* accessory = findAccessoryDescriptor(devices.getProductNumber(accessories[0], status), &product, status);
  // The two tests are independent, so one accessory can add two records. That of the cold junction
  // goes to the entry in `sides`, not to the accessory itself.
  if (accessory && accessory->isConnection) addChildRecord(records, accessories[0], channel, kConnectionExpert, 0, status);
  if (accessory && accessory->hasColdJunctionSensor()) addChildRecord(records, sides[0], channel, kColdJunctionExpert, 0, status);
}
}

void tMapper::getChildPhysicalChannels(tZODConfiguration& configuration, const tPhysicalChannelRecord& channel, tPhysicalChannelRecords& records,
                                       tStatus2& status) {
  const tDeviceIdentity module = identifyDevice(channel.device, configuration.getSystemHostname(), status);
  // The steps below read the product and the carrier through `module`, so a failed identification
  // has to end the call here.
  if (status.isFatal()) return;
  const auto find = [&](const tCIWString& name) { return findModuleChannelDescriptor(*module.product, *module.carrier, name, status); };

  // A port stands for its lines.
  tPhysicalChannelRecord moduleRecord{channel.device, {}, channel.expertClassName};
  for (const tCIWString& name : channel.channelNames) {
    const tChannelRecord* record = find(name);
    // Only a line record with a line count is a port, and its line names take its place. An
    // unknown name is kept as it is; `find` has set the status for it.
    if (record && record->kind == tChannelKind::kLine && record->lineCount != 0)
      moduleRecord.channelNames.insert(moduleRecord.channelNames.end(), record->lineNames.begin(), record->lineNames.end());
    else
      moduleRecord.channelNames.push_back(name);
  }
  validateChannelRecord(moduleRecord, status);

  // The chassis's record names no expert: the host takes that of its first channel.
  tPhysicalChannelRecord chassisRecord{module.parent, {}, {}};
  // Works on the expanded names, so a port of 8 lines gives the chassis 8 lines in the same order.
  // The expert is overwritten on each pass, and that of the last channel stays.
  for (const tCIWString& name : moduleRecord.channelNames) {
    const tChannelRecord* record = find(name);
    if (!record) return;
    moduleRecord.expertClassName = record->expert;
    addChassisChannel(*record, module, chassisRecord.channelNames, status);
  }

  tPhysicalChannelRecords accessoryRecords;
  // The first name that was passed in decides for the whole record; with no names there are no
  // accessory records.
  const tChannelRecord* first = channel.channelNames.empty() ? nullptr : find(channel.channelNames.front());
  if (first && first->kind == tChannelKind::kAnalogInput)
    findAccessoryRecords(configuration.getDeviceConfiguration(), *module.product, channel, accessoryRecords, status);

  addChannelRecord(records, chassisRecord, 0, status);
  addChannelRecord(records, moduleRecord, 0, status);
  for (const tPhysicalChannelRecord& record : accessoryRecords) addChannelRecord(records, record, 0, status);
}

const tChannelRecord* tMapper::findModuleChannelDescriptor(const tProductDescriptor& module, const tProductDescriptor& chassis,
                                                           const tCIWString& name, tStatus2& status) {
  // The order matters if two lists share a name: analog outputs, counters and segment channels
  // come before lines. A miss in one list is no error until the last has been searched.
  const tChannelRecord* record = findChannelDescriptorByName(module, name, status);
  for (const auto list : {&tChannelTable::analogOutputs, &tChannelTable::counters})
    if (!record && module.channels) record = findNamedRecord(module.channels->*list, name, status);
  if (!record) record = searchSegmentChannels(module, chassis, name, status);
  return needRecord(record ? record : searchLines(module, name, status), status);
}

const tChannelRecord* tMapper::findSegmentDependentRecord(const tProductDescriptor& module, const tProductDescriptor& chassis, const tCIWString& name,
                                                          tStatus2& status) {
  // Leaves out the lines and all other lists, so the name of a line fails here.
  return needRecord(searchSegmentChannels(module, chassis, name, status), status);
}

const tChannelRecord* tMapper::findLineRecord(const tProductDescriptor& product, const tCIWString& name, tStatus2& status) {
  return needRecord(searchLines(product, name, status), status);
}

void tMapper::getPortLineName(const tProductDescriptor& chassis, const tCIWString& name, tCIWString& moduleLine, u32& slotIndex, tStatus2& status) {
  const tChannelRecord* line = findLineRecord(chassis, name, status);
  // Has to come before the divisions below, which need at least one slot.
  if (!chassis.chassis || chassis.chassis->slotCount == 0) status.setCode(kErrorPhysicalChannelUnknown, "kvovru");
  if (status.isFatal()) return;
  const tChassisRecord& layout = *chassis.chassis;

  // Behind the slots' parallel ports come the modules' own: port 0 of each slot, then port 1 of each, and so on.
  if (const u32 firstOwnPort = layout.firstModulePort + layout.slotCount; line->port >= firstOwnPort) {
    // With 8 slots and own ports from 9 on, port 18 is the tenth of them, at offset 9: 9 % 8 = 1
    // is the slot index and 9 / 8 = 1 the port of the module.
    slotIndex = (line->port - firstOwnPort) % layout.slotCount;
    moduleLine = formatWide("port%u/line%u", (line->port - firstOwnPort) / layout.slotCount, line->line);
  } else {
    const auto slot = std::ranges::find_if(
        layout.slots, [&](const tSlotRecord& one) { return one.portNumber == line->port && one.lineGroup == line->line / kLinesPerGroup; });
    if (slot == layout.slots.end()) return void(status.setCode(kErrorPhysicalChannelUnknown, "kvovru"));
    slotIndex = static_cast<u32>(slot - layout.slots.begin());
    moduleLine = formatWide("port0/line%u", line->line % kLinesPerGroup);
  }
  moduleLine.checkAllocation(status);
}

void tBRXCartridgePhysicalChannelSupplier::getPhysicalChannels(const tGUID& device, tInfos& channels, tZODConfiguration& configuration,
                                                               tStatus2& status) {
  // Without this reset the aliases of the next listing would go on from the last number of the one
  // before.
  lineAliasCounter = 0;
  module = identifyDevice(device, configuration.getSystemHostname(), status);
  tPhysicalChannelSupplier::getPhysicalChannels(device, channels, configuration, status);
}

void tBRXCartridgePhysicalChannelSupplier::addCounterChannels(const tGUID& device, tInfos& channels, tStatus2& status) {
  tPhysicalChannelSupplier::addCounterChannels(device, channels, status);
  if (product->channels->segmentChannels.empty()) return;
  const tSlotRecord* slot = findSlot(module);
  if (!(slot && slot->hasCounters) && !(product->processor && product->processor->family == kFamilyWithSegmentChannels)) return;
  // The processor's list is used only if there is a digital record that says it has no segment
  // channels; a module with no digital record lists its own.
  const bool usesProcessorList = product->digital && !product->digital->hasSegmentChannels;
  addPhysicalChannels(usesProcessorList ? getProcessorSegmentChannels(*product) : product->channels->segmentChannels, device, channels, status);
}

void tBRXCartridgePhysicalChannelSupplier::addAliases(const tChannelRecord& line, tVector<tCIWString>& aliases, tStatus2& status) {
  // Ports and special lines get no alias and use up no number.
  if (status.isFatal() || !isOrdinaryLine(line)) return;
  aliases.push_back(formatWide("line%u", lineAliasCounter));
  // The counter moves on only with the second alias, so both share a number: the fourth single
  // line is "line3" and "PFI3".
  aliases.push_back(formatWide("PFI%u", lineAliasCounter++));
}
}
KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgePhysicalChannelMapper);
KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgePhysicalChannelSupplier);
