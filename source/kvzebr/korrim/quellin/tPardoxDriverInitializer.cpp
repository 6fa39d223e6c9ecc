#include "cartridgeDetection.h"
#include "chassisReservation.h"
#include "deviceClients.h"
#include "nGufTree.h"
#include "nRegistryUtils.h"
#include "tBRXChassisDriverInitializer.h"
#include "tDeviceIdentity.h"
#include "tTimerDeadline.h"
#include <atomic>

namespace nKVOVR100 {
// Brings a chassis on the network up, reserved as it was before. The host makes it by the name in the product table.
class tPardoxDriverInitializer : public tBRXChassisDriverInitializer {
 public:
  void initialize(tDriverProxy& device, tStatus2& status) override;
};
}
KV_REGISTER_CLASS(nKVOVR100::tPardoxDriverInitializer);

namespace nKVOVR100 {
using namespace nKVZODCF100;

static void publishDeviceTreeValue(const tGUID& chassis, tStatus2& status) {
  iDeviceNode* node = nullptr;
  nGufTree::findDeviceNodeByGUID(chassis.getValue(), node, status);
  if (!node) status.setCode(kStatusNotFound, "kvovru");
  const u32 value = tStorageReader(u"", status)->getAttributeU32(chassis, kDeviceTreeValue, status);
  if (!status.isFatal()) node->setProperty(kDeviceNodeAttribute, &value, sizeof value, status);
}

static void connectSimulatedChassis(tControlTarget driver, tStatus2& status) {
  driver.send(kBringUp, std::tuple(), status);
  driver.ask<u32>(kConnect, std::tuple(u32{0}), status);
  const bool isDetectionUsed = driver.ask<u32>(kLacksDetection, std::tuple(), status) == 0;
  if (isDetectionUsed && !status.isFatal()) return;
  tLocalStatus own(status);
  driver.send(kBeforeReset, std::tuple(), own);
}

// While the host starts, the network may need its time: the first reservation of the process tries again.
static void reserveWithRetries(const tGUID& chassis, const tProductDescriptor& product, u32 timeoutMilliseconds, tStatus2& status) {
  static std::atomic_flag hasTried;
  const tTimerDeadline deadline(timeoutMilliseconds, status);
  const bool mayRetry = !hasTried.test_and_set();
  tStatus2 own;
  do reserveChassis(chassis, product, 0, deadline.getRemainingMilliseconds(status), own.clear());
  while (mayRetry && (own == kErrorReservationFailed || isNetworkError(own)) && !status.isFatal() && deadline.getRemainingMilliseconds(status) > 0);
  status.merge(own);
}

static void settleRequest(tReservationRequest request, const tGUID& chassis, const tProductDescriptor& product, u32 timeoutMilliseconds) {
  tStatus2 own, storing;  // not reported: the request is over in any case
  if (request == kReserveRequested)
    reserveWithRetries(chassis, product, timeoutMilliseconds, own);
  else
    nKVYIF100::tChassisReserver::unreserveChassis(chassis, nRegistryUtils::getNetworkConfigTimeout(), 0, own);
  const tStorageWriter storage(u"", storing);
  storage->setAttributeI32(chassis, kReservationRequest, kNothingRequested, storing);
  if (!own.isFatal()) storage->setAttributeU32(chassis, kReservedFlag, request == kReserveRequested, storing);
  storage->save(storing);
}

static void connectReservedChassis(tControlTarget driver, const tGUID& chassis, const tProductDescriptor& product, u32 timeoutMilliseconds) {
  tStatus2 own;  // not reported: the stored flag tells the outcome
  reserveWithRetries(chassis, product, timeoutMilliseconds, own);
  const u32 address = nKVYIF100::tChassisIPAddressRetriever::getChassisIPAddress(chassis, own, 0);
  driver.ask<u32>(kConnect, std::tuple(address), own);
  const bool isDetectionUsed = driver.ask<u32>(kLacksDetection, std::tuple(), own) == 0;
  if (isDetectionUsed && !own.isFatal()) {
    startDetection(chassis, own);
    if (!own.isFatal()) return;
    tStatus2 disconnecting;
    driver.send(kBeforeReset, std::tuple(), disconnecting);
  }
  tStatus2 storing;
  storeReservedFlag(chassis, u"", false, storing);
}

void tPardoxDriverInitializer::initialize(tDriverProxy& device, tStatus2& status) {
  const u32 timeoutMilliseconds = getConnectionTimeout(status);  // first: a reservation must not be lost to an unreadable value
  const tGUID chassis = device.getDeviceGUID(status);
  publishDeviceTreeValue(chassis, status);
  tControlTarget driver(&device);
  const bool isSimulated = driver.ask<u32>(kIsSimulated, std::tuple(), status) != 0;
  if (isSimulated) return connectSimulatedChassis(driver, status);

  const tProductDescriptor* product = readChassisProduct(driver, status);
  driver.send(kBringUp, std::tuple(), status);
  registerChassisWithoutLoader(chassis, status);
  if (status.isFatal()) return;
  const i32 request = tStorageReader(u"", status)->getAttributeI32(chassis, kReservationRequest, status);
  if (request == kReserveRequested || request == kReleaseRequested)
    settleRequest(static_cast<tReservationRequest>(request), chassis, *product, timeoutMilliseconds);
  const bool isReserved = tStorageReader(u"", status)->getAttributeU32(chassis, kReservedFlag, status) != 0;
  if (isReserved) connectReservedChassis(driver, chassis, *product, timeoutMilliseconds);
  if (!status.isFatal()) return;
  tStatus2 dropped;  // nobody unregisters what did not come up
  unregisterChassis(chassis, dropped);
}
}
