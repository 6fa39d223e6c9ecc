/*
 * Fills in the settings for immediate transfers on a chassis, port by port: the slots and lines a
 * port covers, the task that uses it, its clocking and, for a serial module, its bus and filters.
 * `initialize` finds the chassis record on which the port arithmetic rests. The overrides read
 * `direction`, `primingValue`, `isOnDemand` and, for serial ports, `slots`, so these have to be
 * set by then. Afterwards the two collect methods gather values by slot from the ports.
 */
#include "tBRXChassisCDIOImmedDigSettingsBuilder.h"

#include "errorCodes.h"
#include "numbers.h"
#include "runtimeNames.h"

namespace nKVOVX100 {
using nKVOVR100::tBRXChassisImmedDigSettings, nKVOVR100::tPortLineMask;

void tBRXChassisCDIOImmedDigSettingsBuilder::initialize(iTaskFacade* newTask, nKVJWX100::iDigControlProviderExpert* newHost,
                                                        nKVJWX100::tDigDeviceCapabilities* newCapabilities, nKVJWX100::tLineTree* newLineTree,
                                                        nKVJWX100::tChannelGroup* newChannelGroup, const tNString& userModeSupervisorName,
                                                        tStatus2& status) {
  hostName = locateDevice(storageObject, status).hostName;
  hostName.checkAllocation(status);
  device = objectCast<tCDIODeviceCapabilities>(newCapabilities, status);
  const tProductDescriptor* product = device ? device->getProductDescriptor(status) : nullptr;
  chassis = product ? product->chassis : nullptr;
  // Both counts serve as divisors later, `slotCount` in `getLaneOfSlotPort` and `slotsPerSegment`
  // in `listLanes`, so a record with a zero in either is refused along with a product that has no
  // chassis record.
  if (!chassis || chassis->slotCount == 0 || chassis->slotsPerSegment == 0) status.setCode(kErrorProductNotInTable, "kvovru");
  tImmedDigSettingsBuilder::initialize(newTask, newHost, newCapabilities, newLineTree, newChannelGroup, userModeSupervisorName, status);
}

nKVJWR110::tImmedDigSettings* tBRXChassisCDIOImmedDigSettingsBuilder::_createNewSettings(tStatus2& status) {
  return nKVVUX100::newInstanceAs<nKVJWR110::tImmedDigSettings>("nKVOVR100::tBRXChassisImmedDigSettings", status);
}

// Where a port's values stand in the tables. The lines of a clocked output have left the ports of their slots by now.
u32 tBRXChassisCDIOImmedDigSettingsBuilder::needLane(u32 port, tStatus2& status) const {
  // A module's port is counted from `firstModulePort`, one round of slots after another. With
  // `firstModulePort` 2 and 8 slots, parallel ports are 2 to 9 and serial ones start at 10, so
  // port 12 gives (12 - 2) % 8 = lane 2. One of the chassis's own ports that does not keep its
  // number gives all ones, which fails the check below. The lane is returned even then, so callers
  // look at the status before they index with it.
  const bool keepsItsNumber = direction == kClockedOutput && (primingValue != 0 || port < getFirstSerialPort());
  const u32 lane = keepsItsNumber ? port : port >= chassis->firstModulePort ? getLaneOfSlotPort(port) : kAllOnes;
  if (lane >= chassis->slotCount) status.setCode(kStatusUnexpected, "kvovru");
  return lane;
}

tNString tBRXChassisCDIOImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(nKVJWR110::tImmedDigSettings* settings, tSubdeviceNode* subdevice,
                                                                                  tGUID guid, tNString& name, u32& flag, tStatus2& status) {
  auto* own = objectCast<tBRXChassisImmedDigSettings>(settings, status);
  if (!own) return {};
  listLanes(*subdevice, own->ports);
  own->user = task->getDescription();
  own->userCode = static_cast<i32>(task->getDescriptionCode());
  checkAllocations(status, own->ports, own->user);
  own->chassis = {chassis->slotCount, chassis->segmentCount, chassis->slotsPerSegment};
  if (subdevice->getSubdeviceNumber() >= getFirstSerialPort()) describeSerialModule(subdevice->getSubdeviceNumber(), *own, status);
  own->primingValue = primingValue;
  own->isOnDemand = isOnDemand;
  own->direction = direction;
  flag = 1;
  return tCDIOImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(settings, subdevice, guid, name, flag, status);
}

// A port of the chassis's own has a byte for each slot. The segment's first slots lie in its odd port, any others in its even one.
void tBRXChassisCDIOImmedDigSettingsBuilder::listLanes(const tSubdeviceNode& port, tVector<tPortLineMask>& entries) const {
  constexpr u32 kByteMask = 0xFF;
  const u32 number = port.getSubdeviceNumber(), mask = port.getLineMask();
  entries = tVector<tPortLineMask>();
  if (number >= chassis->firstModulePort) {
    if (mask != 0) entries.push_back({getLaneOfSlotPort(number), mask});
    return;
  }
  // The bytes in one port, at most the four that the mask can hold. A width under 8 gives 0; the
  // loop then does not run, which also keeps `% byteCount` from dividing by zero.
  const u32 byteCount = std::min<u32>(device->getLane(0).width / kBitsPerByte, sizeof mask), perSegment = chassis->slotsPerSegment;
  for (u32 lane = 0; byteCount != 0 && lane < chassis->slotCount; ++lane) {
    const u32 lines = mask >> kBitsPerByte * (lane % byteCount) & kByteMask;
    // With 8 slots in a segment and 4 bytes in a port, lane 9 is the second slot of the second
    // segment: 9 / 8 * 2 + 1 = port 3, byte 9 % 4 = 1. Lane 5 is past the first four of its
    // segment, so it is in port 0, byte 1.
    if (lines != 0 && number == lane / perSegment * 2 + (lane % perSegment < byteCount)) entries.push_back({lane, lines});
  }
}

void tBRXChassisCDIOImmedDigSettingsBuilder::describeSerialModule(u32 port, tBRXChassisImmedDigSettings& settings, tStatus2& status) const {
  const u32 lane = needLane(port, status);
  if (lane >= slots.size()) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  const tStorageReader storage(hostName, status);
  const tGUID bank = nKVQY100::nStorageSessionOrvel::getBank(*storage, device->getDeviceGUID(), lane + 1, status);
  // Serial ports run through all slots once for each port of a module. With the first serial port
  // at 10 and 8 slots, port 19 gives 9 / 8 = 1, the second port of its module.
  const u32 portOfModule = (port - getFirstSerialPort()) / chassis->slotCount;
  settings.serialPrimitive = nKVWAJ100::tGeneralIdentifier(bank, kSerialLinesKind, static_cast<i32>(portOfModule), status);
  settings.busID = slots[lane].busID;
  settings.filterInterval = slots[lane].filterInterval;
  settings.filterCounts = slots[lane].filterCounts;
  settings.filterCounts.checkAllocation(status);
}

void tBRXChassisCDIOImmedDigSettingsBuilder::_setupControlProviderExpert(nKVJWX100::iDigControlProviderExpert* host,
                                                                         const tVector<u32>& subdeviceNumbers, const tVector<u32>& primitiveIDs,
                                                                         const tVector<u32>& userModePrimitiveIDs, tStatus2& status) {
  tImmedDigSettingsBuilder::_setupControlProviderExpert(host, subdeviceNumbers, primitiveIDs, userModePrimitiveIDs, status);
  // Each primitive also gets a step at uncommit; the user-mode IDs get none here.
  for (const u32 id : primitiveIDs) host->addUncommitControlOperation({id, nKVWAJ100::kControlUncommit}, nKVJWX100::kBehind, status);
}

tVector<u32> tBRXChassisCDIOImmedDigSettingsBuilder::collectSerialPrimitiveIDs(tStatus2& status) const {
  tVector<u32> primitiveIDs(chassis->slotCount, kAllOnes);
  primitiveIDs.checkAllocation(status);
  for (const auto& [number, port] : lineTree->getSubdevices()) {
    if (device->getLane(number).kind != tPortKind::kSerial) continue;
    // The status is tested before the vector is indexed, as the lane may be out of range. Of
    // several serial ports in one slot, the last one visited leaves its ID.
    if (const u32 lane = needLane(number, status); !status.isFatal()) primitiveIDs[lane] = port->immediatePrimitiveID;
  }
  return primitiveIDs;
}

tVector<tPortLineMask> tBRXChassisCDIOImmedDigSettingsBuilder::collectLaneEntries(tStatus2& status) const {
  tVector<tPortLineMask> entries;
  for (const auto& [number, port] : lineTree->getSubdevices())
    if (const auto* own = objectCast<tBRXChassisImmedDigSettings>(getSettings(number), status))
      entries.insert(entries.end(), own->ports.begin(), own->ports.end());
  entries.checkAllocation(status);
  return entries;
}
}
