/*
 * Puts a simulated host in the place of the driver, the kernel entry and the detection service,
 * and lets a test steer it. Devices are added first, which enters them in the configuration, the
 * driver list and the host's maps; open and close then go through them in order. The setters
 * change the host's state under its mutex, and later requests meet the planned replies and
 * failures there. The registrations lie outside this object, so the destructor has to take them
 * back.
 */
#include "kernel/tSimulatedHardware.h"

#include <ranges>

#include "kvgufu/iDeviceTree.h"
#include "kvgufu/windows.h"
#include "kvnuhsapi/hostTest.h"
#include "lineSupervisors.h"
#include "watchdogSupervisors.h"

namespace nHostTest {
namespace {
constexpr const char* kKernelPath = "/kvovrk";
const tDriverClasses kChassisClasses{"nKVOVR100::tPardoxDriverInitializer", "nKVOVR100::tMerrowDriverClient",
                                     "nKVOVR100::tBRXChassisDriverFinalizer"};
const tDriverClasses kBankClasses{"nKVOVR100::tBRXCartridgeDriverInitializer", "nKVOVR100::tOrvelBankDriverClient", ""};
}

struct tSimulatedHardware::tState {
  std::shared_ptr<tSimulatedHost> host = std::make_shared<tSimulatedHost>();
  std::vector<tGUID> devices;  // each chassis before its banks
  std::vector<tNString> servedHosts;

  // Expects the devices to be in the object table already, since add reads their names from it.
  // The chassis goes first, which open and close rely on.
  tConfiguredDevice attach(const tConfiguredDevice& configured) {
    const auto add = [this](const tGUID& device, const tDriverClasses& classes) {
      const std::lock_guard lock(nKVZODCF100::tObjectTable::getInstance().getLock());
      addDriver(device, nKVZODCF100::tObjectTable::getInstance().find(device)->name, classes);
      devices.push_back(device);
    };
    add(configured.device, kChassisClasses);
    // The subscript alone makes the entry. Without it controlDevice would report the chassis as
    // not present and getChassis would throw.
    host->chassis[configured.device];
    for (std::size_t i = 0; i < configured.banks.size(); ++i) {
      add(configured.banks[i], kBankClasses);
      // Bank 0 takes its image from slots[0], which is slot number 1 to findPresence.
      host->modules[configured.banks[i]].eeprom = makeEEPROMImage(getNetworkChassis(configured.device).slots[i]);
    }
    return configured;
  }
};

tSimulatedHardware::tSimulatedHardware() : state(std::make_unique<tState>()) {
  // Hands out a plain pointer, which the destructor replaces with null before the state goes.
  setKernelDriver(state->host.get());
  setKernelEntry(kKernelPath, kDetectionDispatcher, state->host.get());
  setRegistryText(u"SOFTWARE\\Wow6432Node\\Corvessa\\KV-Rivolt\\CurrentVersion", u"Path", u"C:\\Rivolt\\");  // where the host is installed
}
tSimulatedHardware::~tSimulatedHardware() {
  tStatus2 own;  // a test that cares closes by itself
  // Closing comes first, while the drivers, the host and the configuration that it may ask are
  // still in place.
  close(own);
  for (const tGUID& device : state->devices) removeDriver(device);
  for (const tNString& hostName : state->servedHosts) setRPCService(hostName, kDetectionDispatcher, nullptr);
  setKernelEntry(kKernelPath, kDetectionDispatcher, nullptr);
  setKernelDriver(nullptr);
  clearNetworkChassis();
  clearConfiguration();
  clearDeviceTree();
  clearRegistry();
  resetSyncService();
}

tConfiguredDevice tSimulatedHardware::addDevice(const tCIWString& name, u32 productNumber, bool isSimulated) {
  return state->attach(addConfiguredDevice(name, productNumber, isSimulated));
}
tConfiguredDevice tSimulatedHardware::addChassis(const tCIWString& name, u32 productNumber, const tVector<u32>& modules) {
  return state->attach(addConfiguredChassis(name, productNumber, modules));
}

// Goes on after a failure, handing the same status to the next device.
void tSimulatedHardware::open(tStatus2& status) {
  for (const tGUID& device : state->devices) openDriver(device, status);
}
void tSimulatedHardware::close(tStatus2& status) {
  // Backwards, so that banks close before their chassis.
  for (const tGUID& device : state->devices | std::views::reverse) closeDriver(device, status);
}

// Throws for a device that was not added here. The reference stays valid when more devices are
// added, but it is used without the lock.
tSimulatedChassis& tSimulatedHardware::getChassis(const tGUID& device) { return state->host->chassis.at(device); }
tSimulatedModule& tSimulatedHardware::getModule(const tGUID& bank) { return state->host->modules.at(bank); }

// The target is a supervisor's class name, "device" or the dispatcher's name. The reply stands in
// for the answer until another is set, cut or filled with zeros to the size of the caller's block.
void tSimulatedHardware::setReply(const tNString& target, u32 code, const tVector<u8>& reply) {
  const std::lock_guard lock(state->host->mutex);
  state->host->replies[{target, code}] = reply;
}
void tSimulatedHardware::setReply(const tNString& target, u32 code, u32 value) {
  // Least significant byte first: 0x12345678 becomes 78 56 34 12.
  const u8 bytes[] = {static_cast<u8>(value), static_cast<u8>(value >> 8), static_cast<u8>(value >> 16), static_cast<u8>(value >> 24)};
  setReply(target, code, tVector<u8>(std::begin(bytes), std::end(bytes)));
}
// Replaces an earlier plan for the same target and code. With kAllOnes for times the failure
// lasts; with 0 there is none.
void tSimulatedHardware::failRequest(const tNString& target, u32 code, i32 result, u32 times) {
  const std::lock_guard lock(state->host->mutex);
  state->host->failures[{target, code}] = {result, times};
}
void tSimulatedHardware::failNthRequest(u32 n, i32 result, bool isLasting) {
  const std::lock_guard lock(state->host->mutex);
  // Leaves requestCount at 0, so n counts from this call and not from the start of the test.
  state->host->countedFailure = {n, result, isLasting};
}
bool tSimulatedHardware::hasNthRequestCome() const {
  const std::lock_guard lock(state->host->mutex);
  const tCountedFailure& plan = state->host->countedFailure;
  // Stays true after the failure has been given, until another one is planned.
  return plan.position > 0 && plan.requestCount >= plan.position;
}

// Supervisors get the old and the new state of the port, so they can tell which lines changed.
// They are called with the host locked and must not lock it again.
void tSimulatedHardware::setLines(const tGUID& chassis, i32 port, u32 lines) {
  const std::lock_guard lock(state->host->mutex);
  const u32 before = std::exchange(state->host->chassis[chassis].lines[port], lines);
  for (tKernelSupervisor* supervisor : state->host->supervisors)
    if (auto* detection = dynamic_cast<tChangeDetectionSupervisor*>(supervisor); detection && detection->getDevice() == chassis)
      detection->noteChange(port, before, lines);
}
// Moves time on for watchdogs alone; start times from readClock are not shifted.
void tSimulatedHardware::passTime(f64 seconds) {
  const std::lock_guard lock(state->host->mutex);
  for (tKernelSupervisor* supervisor : state->host->supervisors)
    if (auto* watchdog = dynamic_cast<tWatchdogSupervisor*>(supervisor)) watchdog->passTime(seconds);
}

tVector<u16> tSimulatedHardware::takeWrittenCodes() {
  const std::lock_guard lock(state->host->mutex);
  return std::exchange(state->host->writtenCodes, {});
}
void tSimulatedHardware::serveHost(const tNString& hostName) {
  setRPCService(hostName, kDetectionDispatcher, state->host.get());
  state->servedHosts.push_back(hostName);
}
// A chassis that is registered but suspended gives 0, as does one that is not registered.
u32 tSimulatedHardware::isDetectionOn(const tGUID& device) const {
  const std::lock_guard lock(state->host->mutex);
  const auto found = state->host->detection.find(device);
  return found != state->host->detection.end() && found->second;
}
}
