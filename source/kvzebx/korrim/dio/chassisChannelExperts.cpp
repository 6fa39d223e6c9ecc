/*
 * Adds bus, slot and sync-unlock attributes to a chassis's channel of digital lines, and moves
 * lines between ports. Attribute lookups try these three first and then fall back to the base
 * class. A remapped line must change its node and its tristate entry together, so remapLine
 * updates the line and then has the line's own committal move the entry.
 */
#include "chassisChannelExperts.h"
#include "numbers.h"

namespace nKVOVX100 {
using nKVJWX100::tLineNode;

void tBRXChassisDIOChannelExpert::initialize(iTaskFacade* newTask, nKVJWX100::tDigDeviceCapabilities* newCapabilities, iChannelExpert* parent,
                                             nKVJWX100::tLineTree* newLineTree, const tCIWString& name,
                                             const nKVVIQ200::tPhysicalChannelConfigurationItr& place, nKVVIQ200::iDeviceExpert* deviceExpert,
                                             nKVJWX100::iTristateHelper* tristateHelper, tStatus2& status) {
  tCDIOChannelExpert::initialize(newTask, newCapabilities, parent, newLineTree, name, place, deviceExpert, tristateHelper, status);
  if (status.isFatal()) return;
  busID.setOwner(task);
  slotNumber.setOwner(task);
  syncUnlockBehavior.setOwner(task);
  // Bus and slot hold these starting values until the module's expert sets them.
  busID.setAllValues(kAllOnes, status);
  slotNumber.setAllValues(0, status);
  syncUnlockBehavior.setAllValues(task->isRemote(status) ? kIgnoreSync : kMonitorSync, status);  // only this host can watch its domains
}

void tBRXChassisDIOChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  tCDIOChannelExpert::exportChannelAttributes(writer, status);
  // Of the three attributes added here, only this one is written.
  if (!status.isFatal()) syncUnlockBehavior.exportUserDesiredValue(writer, status);
}

iAttribute* tBRXChassisDIOChannelExpert::findOwnAttribute(u32 id, tStatus2& status) {
  for (iAttribute* own : std::initializer_list<iAttribute*>{&busID, &slotNumber, &syncUnlockBehavior})
    if (own->getID() == id && !status.isFatal()) return own;
  // Null also stands for a fatal status; the callers then go on to the base class with that
  // status.
  return nullptr;
}

iAttribute* tBRXChassisDIOChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  iAttribute* own = findOwnAttribute(id, status);
  return own ? own : tCDIOChannelExpert::queryChannelAttributePtr(id, status);
}

iAttribute* tBRXChassisDIOChannelExpert::getAttributePtr(u32 id, tStatus2& status) {
  iAttribute* own = findOwnAttribute(id, status);
  return own ? own : tCDIOChannelExpert::getAttributePtr(id, status);
}

void tBRXChassisDIOChannelExpert::beginAttributeTransaction(u32 id, tStatus2& status) {
  // Begin and end must skip the same ID, or one would reach the base class without the other.
  if (id != kModuleLineFilterWidth) tCDIOChannelExpert::beginAttributeTransaction(id, status);
}

void tBRXChassisDIOChannelExpert::endAttributeTransaction(u32 id, tStatus2& status) {
  if (id != kModuleLineFilterWidth) tCDIOChannelExpert::endAttributeTransaction(id, status);
}

void tTessikChassisTristateCommittal::moveLineEntry(const tLineNode& from, tLineNode& to, u32 tristate) {
  const auto entry = std::ranges::find(entries, &from, &tEntry::line);
  if (entry == entries.end()) return;
  // The place is found before the entry changes. With entries on ports 0, 2 and 5, moving the last
  // to port 1 finds the entry of port 2 and puts the moved one before it, so the order is 0, 1, 2.
  tSubdeviceNode* port = to.getSubdeviceNode();
  const auto place =
      std::ranges::find_if(entries, [&](const tEntry& one) { return one.subdevice->getSubdeviceNumber() >= port->getSubdeviceNumber(); });
  *entry = {&to, port, bitOf(to.getLineNumber()), tristate, entry->attribute};
  // Splicing relinks the entry without copying it; if place is the entry itself, nothing moves.
  entries.splice(place, entries, entry);
}

void tTessikChassisDIOChannelExpert::remapLine(tLineNode& from, tLineNode& to, tStatus2& status) {
  if (&from == &to) return;
  for (tDigLineInfo* line : getLineInfos()) {
    if (line->getLineNode() != &from) continue;
    tAttribute<u32>& tristate = *line->getTristateAttribute();
    auto* committal = objectCast<tTessikChassisTristateCommittal>(tristate.getCommittalStrategy(), status);
    const u32 value = tristate.getValue(status);
    to.setName(from.getName(), status);
    // The cast, the value and the name report through status, so this check must come before the
    // line and its entry are changed.
    if (status.isFatal()) return;
    line->setLineNode(&to);
    committal->moveLineEntry(from, to, value);
  }
}
}

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisDIOChannelExpert);
KV_REGISTER_CLASS(nKVOVX100::tTessikChassisDIOChannelExpert);
