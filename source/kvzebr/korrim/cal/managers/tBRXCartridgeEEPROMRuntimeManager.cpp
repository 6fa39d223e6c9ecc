/*
 * Starts a runtime that can reach a module's EEPROM through the module's processor, and copies a
 * pending EEPROM image into the host's configuration when the manager ends. `startRuntime` first
 * identifies the module, then fills in the settings of the primitives, commits them, starts the
 * runtime and hands it the operations for its begin and end. That order matters, because settings
 * refer to each other by primitive ID and control messages need a started runtime. One status runs
 * through the whole sequence and collects its errors.
 */
#include "tBRXCartridgeEEPROMRuntimeManager.h"
#include <algorithm>
#include "kvyif/tConnectionReestablishingSettings.h"
#include "nString.h"
#include "runtimeNames.h"
#include "tBRXCartridgeCalKOJLoader.h"
#include "tModuleProcessor.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeEEPROMRuntimeManager);

namespace nKVOVR100 {
using namespace nKVWAJ100;

// The runtime in which the manager reaches a module's EEPROM, with the further primitives that the access needs.
struct tModuleEEPROMRuntime : tEEPROMRuntime {
  using tEEPROMRuntime::tEEPROMRuntime;
  tModuleProcessor processor;
  tSettingsManager<tBRXCartridgeActionBitSettings> actionBit;
  tSettingsManager<nKVYIF100::tConnectionReestablishingSettings> connection;
};

tBRXCartridgeEEPROMRuntimeManager::~tBRXCartridgeEEPROMRuntimeManager() {
  if (!isImagePending) return;
  tStatus2 dropped;  // nobody is left to hear of it
  tVector<u8> copy;
  // Virtual calls made from this destructor still reach this class's overrides, such as
  // `startRuntime`. From the destructor of a base class they would not, so this work can't move
  // there.
  openRuntime(dropped);
  if (!dropped.isFatal()) tBRXCartridgeCalKOJLoader::load(device, hostName, *this, *product, copy, dropped);
}

bool tBRXCartridgeEEPROMRuntimeManager::skipsLayout() const {
  constexpr u32 kProductsWithOwnLayout[] = {0x71F2, 0x7946};
  return isSimulated || std::ranges::count(kProductsWithOwnLayout, product->productNumber) != 0;
}

std::unique_ptr<tEEPROMRuntime> tBRXCartridgeEEPROMRuntimeManager::startRuntime(tStatus2& status) {
  tWString wideName;
  convertToWideString(hostName, wideName, status);
  const tDeviceIdentity module = identifyDevice(device, wideName, status);
  std::unique_ptr<tModuleEEPROMRuntime> started(newObject<tModuleEEPROMRuntime>(status, hostName, status));
  // This has to stand before the first use of `started`, which is dereferenced from here on
  // without a further check.
  if (status.isFatal()) return started;

  iSettingsHost* host = started->holder.getHost();
  tModuleProcessor& processor = started->processor;
  constexpr tBusRecord kBus{.clockDivisor = 80, .chipSelect = 1, .mode = 2, .pins = 1008};
  processor.initialize(host, module, "kveepromkorrimfirmware", status);
  processor.addBus(kBus, u"EEPROM runtime", status);
  processor.addMisc(status);

  constexpr u32 kAllActionBits = 0xFFFF, kSetActionBits = 720;
  const u32 batchID = processor.batch.getPrimitiveID();
  started->actionBit.initialize(host, module.parent, {module.product->processor->actionBit, kActionBitKind, static_cast<i32>(module.slotIndex)},
                                status);
  started->actionBit.getSettings().resource.batchID = batchID;
  started->actionBit.getSettings().resource.bitMask = kAllActionBits;
  started->eeprom.initialize(host, device, getPlace(), status);
  started->eeprom.getSettings().busID = processor.bus.getPrimitiveID();

  // `transfer` may be null, so it is tested before its connection is read.
  if (module.carrier->transfer && module.carrier->transfer->connection == tConnection::kNetworkChassis) {
    constexpr tSupervisorPlace kConnectionPlace{.supervisor = "nKVYIF100::tConnectionReestablishingSupervisor", .where = kInProcess};
    // The option only leaves out the initialization of the connection settings; the device entry
    // and the watchdog manager are set up either way.
    const bool isConnectionWatched = !(getRuntimeOptions() & kWithoutConnectionWatch);
    if (isConnectionWatched) started->connection.initialize(host, module.parent, kConnectionPlace, status);
    started->connection.getSettings().runtimeData.device = module.parent;
    processor.addWatchdogManager(status);
  }
  // The list is fixed: the connection and watchdog settings get their `commit` call even when the
  // branch above was not taken.
  for (tPrimitiveRegistration* settings :
       std::initializer_list<tPrimitiveRegistration*>{&started->connection, &processor.watchdogManager, &started->eeprom, &processor.bus,
                                                      &started->actionBit, &processor.processor, &processor.misc, &processor.batch})
    settings->commit(status, kUpdateFlagClear);
  started->holder.start(status);
  // This needs the running runtime, so it follows `start`. The value sent equals the `bitMask` set
  // above, 0xFFFF, so the 16 bits that the mask selects are sent as ones.
  tControlTarget(started->holder.getRuntime(), started->actionBit.getPrimitiveID()).send(kSetActionBits, std::tuple(kAllActionBits), status);

  const u32 id = started->eeprom.getPrimitiveID();
  tVector<tControlOperation> begin = processor.getLoadOperations(), end = processor.getUnloadOperations();
  // The EEPROM is committed last and uncommitted first, so it is in use only while the processor's
  // own operations are in effect. With load operations {a, b} and unload operations {c, d}, the
  // lists become {a, b, commit} and {uncommit, c, d}.
  begin.push_back({id, kControlCommit});
  end.insert(end.begin(), {id, kControlUncommit});
  started->holder.begin(begin, end, status);
  return started;
}
}
