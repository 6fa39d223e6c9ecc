#include "kvwaj/drivers.h"
#include <map>
#include <mutex>
#include "kernelSide.h"

using nHostTest::tDriverClasses;
using nKVJOXT100::tLocalStatus;
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;
using nKVVUX100::tObject;
using nKVWAJ100::tFixedSizeControlParameterBlock;

namespace nKVWAJ120 {
namespace {
constexpr const char* kComponent = "kvtolvu";
constexpr i32 kUnknownDevice = -200220;

struct tDriver {
  tWString deviceName;
  tDriverClasses classes;
  tObject* openClient = nullptr;  // of an open device
};
struct tDriverTable {
  std::mutex lock;
  std::map<tGUID, tDriver> drivers;
};
tDriverTable& getDriverTable() {
  static tDriverTable& table = *new tDriverTable;  // used until the process ends
  return table;
}
tDriver findDriver(const tGUID& device, tStatus2& status) {  // a copy: its classes are used without the lock
  tDriver driver;
  if (status.isFatal()) return driver;
  tDriverTable& table = getDriverTable();
  const std::lock_guard guard(table.lock);
  if (const auto place = table.drivers.find(device); place != table.drivers.end())
    driver = place->second;
  else
    status.setCode(kUnknownDevice, kComponent);
  checkAllocations(status, driver.deviceName, driver.classes.initializer, driver.classes.client, driver.classes.finalizer);
  return driver;
}

tVector<u8> copyBytes(const tFixedSizeControlParameterBlock* block) {
  return block ? tVector<u8>(block->getBufferPtr(), block->getBufferPtr() + block->getSize()) : tVector<u8>();
}
}

tDriverProxy::tDriverProxy(const tGUID& device, const tNString& hostName, tStatus2& status) : device(device), hostName(hostName) {
  checkAllocation(status);
}
tDriverProxy* tDriverProxy::clone(tStatus2& status) const { return cloneObject(*this, status); }
tGUID tDriverProxy::getDeviceGUID(tStatus2& status) const { return status.isFatal() ? tGUID() : device; }
tNString tDriverProxy::getHostname(tStatus2& status) const {
  tNString name;
  if (!status.isFatal()) name = hostName;
  name.checkAllocation(status);
  return name;
}
void tDriverProxy::control(u32 code, tFixedSizeControlParameterBlock* request, tFixedSizeControlParameterBlock* reply, tStatus2& status) {
  tDriverBroker::controlDriver(device, code, request, reply, status);
}

tObject* tDriverBroker::createDriverClient(const tGUID& device, const tNString& hostName, tStatus2& status) {
  const tDriver driver = findDriver(device, status);
  tObject* client = nKVVUX100::newInstanceAs<tObject>(driver.classes.client, status);
  if (auto* initialized = nKVVUX100::objectCast<iDriverClient>(client)) {  // clients of the older kind need no proxy
    tDriverProxy proxy(device, hostName, status);
    initialized->initialize(proxy, status);
  }
  if (!status.isFatal()) return client;
  nKVVUX100::deleteObject(client, status);
  return nullptr;
}
void tDriverBroker::destroyDriverClient(tObject* client, tStatus2& status) { nKVVUX100::deleteObject(client, status); }

void tDriverBroker::controlDriver(const tGUID& device, const tNString&, u32 code, tFixedSizeControlParameterBlock* request,
                                  tFixedSizeControlParameterBlock* reply, tStatus2& status) {
  if (status.isFatal()) return;
  if (request) request->rewind();
  if (reply) reply->clear();
  tStatus2 result;
  if (nHostTest::iKernelDriver* driver = nHostTest::getKernelDriver(result)) driver->controlDevice(device, code, request, reply, result);
  nHostTest::recordRequest({device, "", kAllOnes, code, copyBytes(request), copyBytes(reply), result.getCode()});
  status.merge(result);
}

void tDeviceIdentifier::setDeviceGUID(const tGUID& guid, tStatus2& status) { device.assign(guid, status); }
void tDeviceIdentifier::setDeviceName(const tWString& name, tStatus2& status) {
  if (!status.isFatal()) deviceName = name;
  deviceName.checkAllocation(status);
}
tGUID tDeviceIdentifier::getDeviceGUID(tStatus2& status) const { return status.isFatal() ? tGUID() : device; }
tWString tDeviceIdentifier::getDeviceName(tStatus2& status) const {
  tWString name;
  if (!status.isFatal()) name = deviceName;
  name.checkAllocation(status);
  return name;
}
void tDeviceIdentifierManager::queryDeviceIdentifierByDeviceGUID(tDeviceIdentifier& identifier, tStatus2& status) {
  identifier.setDeviceName(findDriver(identifier.getDeviceGUID(status), status).deviceName, status);
}
}

namespace nHostTest {
using namespace nKVWAJ120;

void addDriver(const tGUID& device, const tWString& deviceName, const tDriverClasses& classes) {
  removeDriver(device);
  tDriverTable& table = getDriverTable();
  const std::lock_guard guard(table.lock);
  table.drivers[device] = {deviceName, classes};
}

void removeDriver(const tGUID& device) {
  tStatus2 own;  // the device goes in any case
  closeDriver(device, own);
  tDriverTable& table = getDriverTable();
  const std::lock_guard guard(table.lock);
  table.drivers.erase(device);
}

namespace {
void runFinalizer(const tNString& className, tDriverProxy& proxy, tStatus2& status) {  // whatever the status holds
  tLocalStatus own(status);
  className.checkAllocation(own);
  if (className.empty()) return;
  const std::unique_ptr<iDriverFinalizer> finalizer(nKVVUX100::newInstanceAs<iDriverFinalizer>(className, own));
  if (finalizer) finalizer->finalize(proxy, own);
}
}

tObject* openDriver(const tGUID& device, tStatus2& status) {
  const tDriver driver = findDriver(device, status);
  if (status.isFatal() || driver.openClient) return driver.openClient;
  tDriverProxy proxy(device, status);
  if (!driver.classes.initializer.empty()) {
    const std::unique_ptr<nKVWAJ100::iDriverInitializer> initializer(
        nKVVUX100::newInstanceAs<nKVWAJ100::iDriverInitializer>(driver.classes.initializer, status));
    if (initializer) initializer->initialize(proxy, status);
    if (status.isFatal()) return nullptr;
  }
  tObject* client = tDriverBroker::createDriverClient(device, status);
  if (!client) {
    runFinalizer(driver.classes.finalizer, proxy, status);
    return nullptr;
  }
  tDriverTable& table = getDriverTable();
  const std::lock_guard guard(table.lock);
  return table.drivers[device].openClient = client;
}

void closeDriver(const tGUID& device, tStatus2& status) {
  tDriver driver;
  {
    tDriverTable& table = getDriverTable();
    const std::lock_guard guard(table.lock);
    const auto place = table.drivers.find(device);
    if (place == table.drivers.end() || !place->second.openClient) return;
    driver = place->second;
    place->second.openClient = nullptr;
  }
  tLocalStatus own(status);
  if (auto* client = nKVVUX100::objectCast<iDriverClient>(driver.openClient)) client->finalize(own);
  tDriverBroker::destroyDriverClient(driver.openClient, own);
  tStatus2 proxyStatus;  // a proxy without a host name can't fail
  tDriverProxy proxy(device, proxyStatus);
  runFinalizer(driver.classes.finalizer, proxy, own);
}
}
