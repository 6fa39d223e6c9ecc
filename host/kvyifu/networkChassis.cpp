/*
 * Simulates chassis on a network: reserving them, finding their addresses and handing out firmware
 * managers. Requests about a device pass through findChassis, which asks the object table whether
 * the device is configured and then takes its state from a map that fills on first use. Tests
 * change the same states through the functions of nHostTest at the end. The network's mutex guards
 * the map and the list of added chassis, the table's lock guards stored values, and the code here
 * takes them one after the other, not nested.
 */
#include "kvyif/networkChassis.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <mutex>

#include "kvgufu/iThread.h"
#include "kvgufu/text.h"
#include "kvyif/hostTest.h"
#include "kvzodcf/tObjectTable.h"

using nHostTest::tNetworkChassis;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using namespace nKVZODCF100;

namespace nKVYIF100 {
namespace {
constexpr const char* kComponent = "kvyifu";
constexpr i32 kNotPresent = -200324, kNotOnline = -201250, kReservationFailed = -201401;
constexpr u16 kChassisPort = 31415;
constexpr i64 kNetworkInterface = 15947;
constexpr u32 kFailureTime = 500;  // ms that a failing reservation takes

struct tNetwork {
  std::mutex mutex;
  std::map<tGUID, tNetworkChassis> chassis;
  tVector<nHostTest::tListedChassis> listed;
};
tNetwork& getNetwork() {
  // Created on first use and not deleted, so it can still be used while other static objects are
  // being destroyed.
  static tNetwork& network = *new tNetwork;
  return network;
}

template <class T>
const T& storedValue(const tGUID& object, u32 id) {  // good while the table is locked
  // Static, because the function returns a reference: a missing value, or one of another type,
  // yields this lasting empty one.
  static const T kNothing{};
  const tStoredValue* value = tObjectTable::getInstance().findValue(object, id);
  const T* found = value ? std::get_if<T>(value) : nullptr;
  return found ? *found : kNothing;
}

// The entry for slot n has index n - 1, so modules in slots 1 and 3 give a list of three entries.
tVector<u32> listModules(const tGUID& device) {
  const std::lock_guard lock(tObjectTable::getInstance().getLock());
  tVector<tGUID> children;
  tObjectTable::getInstance().getChildren(device, children);
  tVector<u32> slots;
  for (const tGUID& module : children) {
    const auto slot = static_cast<std::size_t>(storedValue<i64>(module, kSlotNumber));
    // A child without a slot number reads as 0 and isn't a module in a slot; it would also make
    // the index below wrap around.
    if (slot == 0) continue;
    // Children may come in any order, so the maximum keeps a low slot from cutting off higher ones
    // that are already listed.
    slots.resize(std::max(slots.size(), slot));
    // Writes only if the list really has this entry, should the resize have fallen short.
    if (slots.size() >= slot) slots[slot - 1] = static_cast<u32>(storedValue<i64>(module, kClassProductNumber));
  }
  return slots;
}

// Null and an error unless the chassis is configured and answers.
tNetworkChassis* findChassis(const tGUID& device, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  bool isConfigured = false;
  {
    // The lock ends with this block, because getNetworkChassis takes the network's mutex and, for
    // a new device, this lock again.
    const std::lock_guard lock(tObjectTable::getInstance().getLock());
    isConfigured = tObjectTable::getInstance().find(device) != nullptr;
  }
  // The first request for a configured device creates its state; a device that isn't in the table
  // gets none.
  tNetworkChassis* chassis = isConfigured ? &nHostTest::getNetworkChassis(device) : nullptr;
  if (chassis && chassis->isOnline) return chassis;
  // A null chassis means that the table lacks the device (-200324); otherwise the chassis exists
  // but is offline (-201250).
  status.setCode(chassis ? kNotOnline : kNotPresent, kComponent);
  return nullptr;
}

// Returns the IPv4 address of the first network child that is a network interface. An offline
// chassis gives an error and an empty text.
tNString findAddress(const tGUID& device, tStatus2& status) {
  if (!findChassis(device, status)) return tNString();
  // Held for the whole loop, since storedValue returns references into the table.
  const std::lock_guard lock(tObjectTable::getInstance().getLock());
  for (const tGUID& child : storedValue<tVector<tGUID>>(device, kPropertyNetworkChildren))
    if (storedValue<i64>(child, kPropertyChildKind) == kNetworkInterface) return toNarrow(storedValue<tWString>(child, kPropertyIPv4Address));
  // The chassis answers, but none of its network children is an interface.
  status.setCode(kStatusUnexpected, kComponent);
  return tNString();
}

// Does nothing: the library only hands it out.
class tFirmwareManager : public nKVHUV100::iDeviceFirmwareManager2 {};
}

void tChassisReserver::reserveChassis(const tGUID& device, u32, u32 timeoutMilliseconds, const tReservationInfo&, u32, tStatus2& status) {
  if (status.isFatal()) return;
  if (tNetworkChassis* chassis = findChassis(device, status)) {
    // busyCount is the number of attempts still to be refused: with 2, the next two calls fail and
    // the third depends on the holder alone. An attempt uses up one count even if another host
    // holds the chassis.
    const bool isBusy = chassis->busyCount > 0;
    if (isBusy) --chassis->busyCount;
    // A chassis that this host already holds can be reserved again without an error.
    if (isBusy || chassis->holder == nHostTest::kHeldByAnotherHost)
      status.setCode(kReservationFailed, kComponent);
    else
      chassis->holder = nHostTest::kHeldByThisHost;
  }
  // A failure takes time, up to the caller's timeout: 200 ms for a timeout of 200, but 500 ms for
  // one of 10000. A status that was fatal on entry has returned before this.
  if (status.isFatal()) tThreadUtility::sleep(std::min(timeoutMilliseconds, kFailureTime));
}

void tChassisReserver::unreserveChassis(const tGUID& device, u32, u32, tStatus2& status) {
  tNetworkChassis* chassis = findChassis(device, status);
  // Only this host's own hold is released; calling this for a free chassis, or one that another
  // host holds, changes nothing and adds no error.
  if (chassis && chassis->holder == nHostTest::kHeldByThisHost) chassis->holder = nHostTest::kHeldByNobody;
}

nKVHUV100::tReservationStatus tChassisReserver::getChassisReservationState(const tGUID& device, u32, tStatus2& status) {
  const tNetworkChassis* chassis = findChassis(device, status);
  // A chassis that can't be found counts as not reserved; the status tells the difference.
  return chassis && chassis->holder == nHostTest::kHeldByThisHost ? nKVHUV100::kReservedByThisHost : nKVHUV100::kNotReservedByThisHost;
}

void tChassisReserver::getChassisConfigurationObject(const tGUID& device, u32, tChassisConfiguration& configuration, tStatus2& status) {
  const tNetworkChassis* chassis = findChassis(device, status);
  if (!chassis) return;
  configuration.firmwareVersion = tJZVersion(chassis->firmwareVersion);
  configuration.slots = chassis->slots;
  // The copy of the slots may have run out of memory, which the list reports only when asked.
  configuration.slots.checkAllocation(status);
}

void tChassisReserver::addChassis(u32 productNumber, const tWString& chassisName, u32 address, const tWString& text, u32 value, tStatus2& status) {
  // Drops an entry with the same product number and name, so adding twice replaces the first. This
  // must come before the lock below, because removeChassis locks the same mutex, which a thread
  // can't take twice.
  removeChassis(productNumber, chassisName, status);
  if (status.isFatal()) return;
  const std::lock_guard lock(getNetwork().mutex);
  getNetwork().listed.push_back({productNumber, chassisName, address, text, value});
  getNetwork().listed.checkAllocation(status);
}

void tChassisReserver::removeChassis(u32 productNumber, const tWString& chassisName, tStatus2& status) {
  if (status.isFatal()) return;
  const std::lock_guard lock(getNetwork().mutex);
  auto& listed = getNetwork().listed;
  const auto isMeant = [&](const auto& chassis) { return chassis.productNumber == productNumber && chassis.chassisName == chassisName; };
  // Without a match the range to erase is empty and the call still succeeds.
  listed.erase(std::remove_if(listed.begin(), listed.end(), isMeant), listed.end());
}

u32 tChassisIPAddressRetriever::getChassisIPAddress(const tGUID& device, tStatus2& status, u32) {
  const tNString text = findAddress(device, status);
  text.checkAllocation(status);
  u8 bytes[4] = {};
  // The text is parsed only if it was found, and all four numbers must be read; "10.0.1" gives
  // three and so an error.
  if (!status.isFatal() && std::sscanf(text.c_str(), "%hhu.%hhu.%hhu.%hhu", &bytes[0], &bytes[1], &bytes[2], &bytes[3]) != 4)
    status.setCode(kStatusUnexpected, kComponent);
  return status.isFatal() ? 0 : u32{bytes[3]} << 24 | u32{bytes[2]} << 16 | u32{bytes[1]} << 8 | bytes[0];
}
u32 tChassisIPAddressRetriever::getChassisIPAddress(const tWString&, const tGUID& device, tStatus2& status, u32 flag) {
  return getChassisIPAddress(device, status, flag);
}
void tChassisIPAddressRetriever::getChassisIPAddressString(const tGUID& device, tNString& address, tStatus2& status, u32) {
  const tNString found = findAddress(device, status);
  if (status.isFatal()) return;
  // Assigned only after the search succeeded, so a failure leaves the caller's text as it was.
  address = found;
  address.checkAllocation(status);
}
void tChassisIPAddressRetriever::getChassisIPAddressString(const tWString&, const tGUID& device, tNString& address, tStatus2& status, u32 flags) {
  getChassisIPAddressString(device, address, status, flags);
}
u16 tChassisIPAddressRetriever::getChassisTCPPort(tStatus2& status) { return status.isFatal() ? 0 : kChassisPort; }
// There is nothing to refresh; the call just reports whether the chassis is configured and online.
void tChassisIPAddressRetriever::refreshConnectionInfo(const tGUID& device, tStatus2& status) { findChassis(device, status); }

// The manager belongs to the caller until it is handed to destroy, which deletes it.
nKVHUV100::iDeviceFirmwareManager2* tDeviceFirmwareManagerFactory::create(const tGUID& device, tStatus2& status) {
  findChassis(device, status);
  return newObject<tFirmwareManager>(status);
}
void tDeviceFirmwareManagerFactory::destroy(nKVHUV100::iDeviceFirmwareManager2* manager, tStatus2&) { delete manager; }
}

namespace nHostTest {
using nKVYIF100::getNetwork;

// Finds or creates the state of a device. The reference stays good while other devices are added,
// as map entries don't move, but clearNetworkChassis ends it.
tNetworkChassis& getNetworkChassis(const tGUID& device) {
  {
    const std::lock_guard lock(getNetwork().mutex);
    if (const auto found = getNetwork().chassis.find(device); found != getNetwork().chassis.end()) return found->second;
  }
  tNetworkChassis chassis;
  // Read without the mutex, because listModules takes the table's lock. The slots are taken once;
  // modules that are added to the table later don't appear in an existing state.
  chassis.slots = nKVYIF100::listModules(device);
  const std::lock_guard lock(getNetwork().mutex);
  // Another thread may have added the device since the first search; try_emplace then keeps that
  // entry and this new one is dropped.
  return getNetwork().chassis.try_emplace(device, std::move(chassis)).first->second;
}
tVector<tListedChassis> getListedChassis() {
  const std::lock_guard lock(getNetwork().mutex);
  // Returns a copy, made under the lock, so the caller can walk through it while chassis are added
  // or removed.
  return getNetwork().listed;
}
void clearNetworkChassis() {
  const std::lock_guard lock(getNetwork().mutex);
  getNetwork().chassis.clear();
  getNetwork().listed.clear();
}
}
