#include "tPardoxDriverClient.h"
#include "cartridgeDetection.h"
#include "chassisReservation.h"
#include "kvgufu/iThread.h"
#include "nString.h"
#include "tHardwareConfigurationScope.h"
#include "tTimerDeadline.h"

KV_REGISTER_CLASS(nKVOVR100::tPardoxDriverClient);

namespace nKVOVR100 {
using namespace nKVHUV100;
using namespace nKVYIF100;
using namespace nKVZODCF100;

constexpr i32 kConnectionLost = -201190, kConnectionLostAgain = -200961, kConnectTolerated = -201389, kResetInterrupted = -201423;

void tPardoxDriverClient::initialize(tDriverProxy& device, tStatus2& status) {
  tBRXChassisDriverClient::initialize(device, status);
  if (!status.isFatal()) firmwareManager = decltype(firmwareManager)(tDeviceFirmwareManagerFactory::create(chassis, status));
}

void tPardoxDriverClient::finalize(tStatus2& status) {
  ensureConnected(status);
  resetIfNeeded(status);
  tBRXChassisDriverClient::finalize(status);
}

tObject* tPardoxDriverClient::queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (isOneOf<iEthernetBRXStateController, iNetworkDeviceController, iNetworkDeviceController2, iDeviceFirmwareVersionProvider, iDeviceAttributes>(
          wanted))
    return this;
  return isOneOf<iDeviceFirmwareManager2>(wanted) ? firmwareManager.get() : tBRXChassisDriverClient::queryInterface(wanted, status);
}

// Connection

u32 tPardoxDriverClient::getAddress(tStatus2& status) const {
  return isSimulated ? 0 : tChassisIPAddressRetriever::getChassisIPAddress(chassis, status, 0);
}

u32 tPardoxDriverClient::isConnected(tStatus2& status) {
  return isSimulated ? !status.isFatal() : getDriver().ask<u32>(kIsConnected, std::tuple(), status);
}

u32 tPardoxDriverClient::askWithReconnect(tDeviceRequest request, u32 address, tStatus2& status) {
  if (status.isFatal()) return 0;
  u32 answer = getDriver().ask<u32>(request, std::tuple(address), status);
  if (status == kConnectionLost) {
    status.clear();
    reserveChassis(chassis, *product, 0, getConnectionTimeout(status), status);
    answer = getDriver().ask<u32>(request, std::tuple(address), status);
  }
  if (status == kConnectionLost) status.clear().setCode(kConnectionLostAgain, "kvovru");
  return answer;
}

void tPardoxDriverClient::ensureConnected(tStatus2& status) {
  constexpr u32 kTimeout = 15000;  // ms
  if (isConnected(status) || status.isFatal()) return;
  if (tChassisReserver::getChassisReservationState(chassis, kTimeout, status) == kReservedByThisHost)
    reconnect(status);
  else
    status.setCode(kErrorChassisNotReserved, "kvovru");
}

void tPardoxDriverClient::reconnect(tStatus2& status) {
  if (status.isFatal()) return;
  const bool needsReset = askWithReconnect(kConnect, getAddress(status), status) != 0;
  if (status == kConnectTolerated) status.clear();
  std::optional<u32> expectedCount;
  if (needsReset)
    resetAndRedetect(false, status);
  else if (!isSimulated) {
    const tVector<tGUID> modules = listModules(false, status);
    clearDetectionMarks(modules, status);
    expectedCount = countExpectedModules(modules, status);
  }
  const bool isDetecting = getDriver().ask<u32>(kLacksDetection, std::tuple(), status) == 0;
  if (isSimulated || !isDetecting) return;
  storeReservedFlag(chassis, wideHostName, true, status);
  resumeDetection(hostName, chassis, status);
  if (expectedCount) waitForModules(*expectedCount, status);
}

void tPardoxDriverClient::prepareForDisconnect(tStatus2& status) {
  if (!isSimulated) suspendDetection(hostName, chassis, status);
  getDriver().send(kBeforeReset, std::tuple(), status);
}

// Reset

void tPardoxDriverClient::isResetNeeded(u32* answer, tStatus2& status, u32 flag) {
  if (isSimulated) return;
  const u32 needed = askWithReconnect(kIsResetNeeded, tChassisIPAddressRetriever::getChassisIPAddress(chassis, status, flag), status);
  if (!status.isFatal()) *answer = needed;
}
void tPardoxDriverClient::resetIfNeeded(tStatus2& status) {
  u32 isNeeded = 0;
  isResetNeeded(&isNeeded, status, 0);
  if (isNeeded) resetAndRedetect(status);
}

void tPardoxDriverClient::sendReset(tStatus2& status) { getDriver().send(kReset, std::tuple(getAddress(status)), status); }

// `reconnect` resets as well: that must not reconnect again.
void tPardoxDriverClient::reset(bool mayReconnect, tStatus2& status) {
  if (status.isFatal()) return;
  if (mayReconnect) ensureConnected(status);
  tBRXChassisDriverClient::reset(status);
  if (isNetworkError(status)) status.clear().setCode(kResetInterrupted, "kvovru");
}
void tPardoxDriverClient::resetAndRedetect(bool mayReconnect, tStatus2& status) {
  if (isSimulated) return;
  const tVector<tGUID> modules = listModules(false, status);
  clearDetectionMarks(modules, status);
  reset(mayReconnect, status);
  waitForModules(countExpectedModules(modules, status), status);
}
void tPardoxDriverClient::reset(tStatus2& status) { reset(true, status); }
void tPardoxDriverClient::resetAndRedetect(tStatus2& status) { resetAndRedetect(true, status); }

// Modules

// Null without an error: the configuration has no such object.
static IkojObjectEZPtr openModule(tHardwareConfigurationScope& configuration, const tGUID& module, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  tLocalStatus own(status);
  const IkojObjectEZPtr object = configuration.openObject(module, own);
  if (own == kResultNoObject) own.clear();
  return object;
}

tVector<tGUID> tPardoxDriverClient::listModules(bool onlyDetected, tStatus2& status) const {
  tVector<tGUID> children, modules;
  tStorageReader(wideHostName, status)->getChildren(chassis, children, status);
  children.checkAllocation(status);
  tHardwareConfigurationScope configuration(wideHostName, status);
  for (const tGUID& child : children)
    if (const IkojObjectEZPtr object = openModule(configuration, child, status))
      if (getStorageObjectU32(object, kPropertyIsModule, status) && (!onlyDetected || getStorageObjectU32(object, kPropertyPresent, status)))
        modules.push_back(child);
  modules.checkAllocation(status);
  return modules;
}

void tPardoxDriverClient::clearDetectionMarks(const tVector<tGUID>& modules, tStatus2& status) const {
  const tStorageWriter lock(wideHostName, status);  // nobody else changes the configuration meanwhile
  tHardwareConfigurationScope configuration(wideHostName, status);
  for (const tGUID& module : modules)
    if (const IkojObjectEZPtr object = openModule(configuration, module, status))
      status.setCode(statusFromResult(object->setU32(kPropertyPresent, 0)), "kvovru");
  configuration->saveConfiguration(status);
}

static tChassisConfiguration readConfiguration(const tGUID& chassis, tStatus2& status) {
  constexpr u32 kTimeout = 10000;  // ms
  tChassisConfiguration configuration(status);
  tChassisReserver::getChassisConfigurationObject(chassis, kTimeout, configuration, status);
  return configuration;
}

u32 tPardoxDriverClient::countExpectedModules(const tVector<tGUID>& modules, tStatus2& status) const {
  const tVector<u32> slots = readConfiguration(chassis, status).slots;
  const std::size_t occupied = slots.size() - std::ranges::count(slots, 0u);
  return static_cast<u32>(std::min(occupied, modules.size()));
}

void tPardoxDriverClient::waitForModules(u32 count, tStatus2& status) const {
  constexpr u32 kPause = 50, kDefaultTimeout = 15000;  // ms
  const tTimerDeadline deadline(readDriverParameter(u"CartridgeDetectionAfterReconnectionTimeout", kDefaultTimeout, status), status);
  while (!status.isFatal() && !deadline.hasPassed(status) && listModules(true, status).size() != count) tThreadUtility::sleep(kPause);
}

// Reservation

void tPardoxDriverClient::getReservationInfo(tReservationInfo& info, tStatus2& status) {
  if (!product) status.setCode(kStatusUnexpected, "kvovru");
  if (!status.isFatal()) describeReservation(*product, info, status);
}

u32 tPardoxDriverClient::isReachable(u32, tStatus2& status) {
  if (status.isFatal()) return 0;
  if (isSimulated) return 1;
  tStatus2 own;  // is the answer
  tChassisIPAddressRetriever::getChassisIPAddress(chassis, own, 1);
  return !own.isFatal();
}

tReservationStatus tPardoxDriverClient::getReservationStatus(u32 timeoutMilliseconds, tStatus2& status) {
  if (status.isFatal()) return kNotReservedByThisHost;
  if (isSimulated) return kReservedByThisHost;
  const tReservationStatus answer = tChassisReserver::getChassisReservationState(chassis, timeoutMilliseconds, status);
  if (!status.isFatal()) return answer;
  tStatus2 own;  // the caller learns what has failed first
  return tStorageReader(wideHostName, own)->getAttributeU32(chassis, kReservedFlag, own) ? kReservedByThisHost : kNotReservedByThisHost;
}

void tPardoxDriverClient::reserve(u32 first, u32 timeoutMilliseconds, tStatus2& status) {
  if (isConnected(status) || status.isFatal()) return;
  reserveChassis(chassis, *product, first, timeoutMilliseconds, status);
  storeReservedFlag(chassis, wideHostName, true, status);
  reconnect(status);
  if (!status.isFatal()) return;
  tStatus2 storing, disconnecting, releasing;  // the error that led here is the one to tell
  storeReservedFlag(chassis, wideHostName, false, storing);
  prepareForDisconnect(disconnecting);
  tChassisReserver::unreserveChassis(chassis, timeoutMilliseconds, 0, releasing);
}

void tPardoxDriverClient::unreserve(u32 timeoutMilliseconds, tStatus2& status) {
  if (isSimulated) return;
  if (product && product->chassis->watchdog) getDriver().send(kAnnounceRelease, std::tuple(), status);
  tChassisReserver::unreserveChassis(chassis, timeoutMilliseconds, 0, status);
  storeReservedFlag(chassis, wideHostName, false, status);
  prepareForDisconnect(status);
}

void tPardoxDriverClient::refreshConnectionInfo(tStatus2& status) {
  if (!isSimulated) tChassisIPAddressRetriever::refreshConnectionInfo(chassis, status);
}
void tPardoxDriverClient::operation2(u32, u32, tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }
void tPardoxDriverClient::operation5(tStatus2& status) {
  if (!isSimulated) status.setCode(kStatusNotSupported, "kvovru");
}

// Attributes

void tPardoxDriverClient::getFirmwareVersion(tWString& version, tStatus2& status) {
  const tNString text = readConfiguration(chassis, status).firmwareVersion.toString();
  convertToWideString(text, version, status);
}

void tPardoxDriverClient::getAttribute(u32 attributeID, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) {
  if (attributeID != kDeviceFirmwareVersion) return attributes.getAttribute(attributeID, channel, receiver, status);
  tWString version;
  getFirmwareVersion(version, status);
  if (!status.isFatal()) receiver.assign(nKVJOK100::tValue<tCIWString>(version), status);
}
}
