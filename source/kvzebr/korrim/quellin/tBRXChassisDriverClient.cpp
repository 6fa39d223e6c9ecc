/*
 * Stands for a chassis toward its driver: it keeps a proxy of its own, passes on take-down and
 * resets, and hands out further interfaces. Initializing asks the driver once whether the chassis
 * is simulated and whether detection is used, and later calls branch on these answers. Around a
 * reset the detection of modules is suspended and then resumed; a simulated chassis has its
 * modules reset one by one instead.
 */
#include "tBRXChassisDriverClient.h"
#include "cartridgeDetection.h"
#include "deviceClients.h"
#include "nString.h"
#include "tHardwareConfigurationScope.h"
#include "tNetworkVersion.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXChassisDriverClient);

namespace nKVOVR100 {
void tBRXChassisDriverClient::initialize(tDriverProxy& device, tStatus2& status) {
  // The clone is kept in `proxy` only when all below has succeeded; on failure it is deleted on
  // return.
  std::unique_ptr<tDriverProxy> own(device.clone(status));
  chassis = device.getDeviceGUID(status);
  hostName = device.getHostname(status);
  convertToWideString(hostName, wideHostName, status);
  if (status.isFatal()) return;
  tControlTarget driver(own.get());
  isSimulated = driver.ask<u32>(kIsSimulated, std::tuple(), status) != 0;
  // The driver tells whether it lacks detection, hence the comparison with 0.
  isDetectionUsed = driver.ask<u32>(kLacksDetection, std::tuple(), status) == 0;
  product = readChassisProduct(driver, status);
  if (status.isFatal()) return;
  attributes.initialize(hostName, chassis, *product, status);
  if (!status.isFatal()) proxy = std::move(own);
}

void tBRXChassisDriverClient::finalize(tStatus2& status) {
  if (!isSimulated) getDriver().send(kTakeDown, std::tuple(), status);
}

void tBRXChassisDriverClient::reset(tStatus2& status) {
  getDriver().send(kAnnounceReset, std::tuple(), status);
  interruptDetection(status);
  sendReset(status);
  recoverModules(status);
}
void tBRXChassisDriverClient::sendReset(tStatus2& status) { getDriver().send(kReset, std::tuple(), status); }

// The first half of a reset whose middle is sent separately. Detection stops before the driver
// prepares, and postReset lets the driver finish before detection resumes.
void tBRXChassisDriverClient::preReset(tStatus2& status) {
  interruptDetection(status);
  getDriver().send(kBeforeReset, std::tuple(), status);
}
void tBRXChassisDriverClient::postReset(tStatus2& status) {
  getDriver().send(kAfterReset, std::tuple(), status);
  recoverModules(status);
}

void tBRXChassisDriverClient::interruptDetection(tStatus2& status) {
  // The same condition as for resuming in recoverModules, so each suspension has its counterpart.
  if (!isSimulated && isDetectionUsed) suspendDetection(hostName, chassis, status);
}
void tBRXChassisDriverClient::recoverModules(tStatus2& status) {
  if (isSimulated)
    resetModuleClients(status);
  else if (isDetectionUsed)
    resumeDetection(hostName, chassis, status);
}

// Null GUID: nothing to reset.
static tGUID findResettableBank(const tGUID& chassis, u32 bankNumber, const tWString& hostName, tStatus2& status) {
  constexpr i32 kAttributeMissing = -201266;
  const tStorageReader storage(hostName, status);
  const tGUID bank = nKVQY100::nStorageSessionOrvel::getBank(*storage, chassis, bankNumber, status);
  tHardwareConfigurationScope configuration(hostName, status);
  const IkojObjectEZPtr object = configuration.openObject(bank, status);
  // The object is used below, so it must have been opened.
  if (status.isFatal()) return {};
  IkojObjectEZPtr face;
  status.setCode(statusFromResult(object->queryInterface(nKVZODCF100::kBankInterface, face)), "kvovru");
  tStatus2 own;
  const bool isLeftOut = storage->getAttributeBool(bank, nKVZODCF100::kBankNotReset, own);
  // The attribute is optional: its absence is no error, but other failures count.
  if (own != kAttributeMissing) status.merge(own);
  return face && !isLeftOut ? bank : tGUID();
}

static void resetClient(const tGUID& module, const tNString& hostName, tStatus2& status) {
  using nKVWAJ120::tDriverBroker;
  tHandle<&tDriverBroker::destroyDriverClient> client(tDriverBroker::createDriverClient(module, hostName, status));
  // A module's client has one of two generations of the interface; the older is tried first, and
  // just one reset is sent.
  if (auto* older = objectCast<nKVWAJ100::iDriverClient>(client.get()))
    older->reset(status);
  else if (auto* newer = objectCast<nKVWAJ120::iDriverClient>(client.get()))
    newer->reset(status);
  else
    status.setCode(kStatusUnexpected, "kvovru");
  // Closed by hand so that errors of destroying it reach the status.
  client.close(status);
}

void tBRXChassisDriverClient::resetModuleClients(tStatus2& status) {
  if (status.isFatal()) return;
  // Banks are numbered from 1, so a chassis with 8 modules is asked for 1 to 8.
  for (u32 number = 1; number <= product->chassis->modules.size(); ++number) {
    tLocalStatus own(status);  // the others are reset even so
    const tGUID bank = findResettableBank(chassis, number, wideHostName, own);
    if (!bank.isNull()) resetClient(bank, hostName, own);
  }
}

static tVector<u32> readEndpointBufferSizes(tControlTarget driver, tStatus2& status) {
  constexpr i32 kBlockTooSmall = 50650;
  constexpr u32 kMostSizes = 65536;  // no device has as many
  // The number of sizes is not known beforehand, so the block doubles until the reply fits: 32, 64
  // and so on up to 65536, at most 12 attempts.
  for (u32 capacity = 32; capacity <= kMostSizes && !status.isFatal(); capacity *= 2) {
    tVector<u32> reply(1 + capacity);  // their number, then the sizes
    reply.checkAllocation(status);
    if (status.isFatal()) return {};
    tLocalStatus own(status);
    driver.ask(kGetEndpointBufferSizes, std::tuple(), std::span(reinterpret_cast<u8*>(reply.data()), reply.size() * sizeof(u32)), own);
    if (own == kBlockTooSmall) {
      // Too small a block is a reason to try again, not something for the caller to hear of.
      own.clear();
      continue;
    }
    if (own.isFatal()) return {};
    // A number larger than the block would make the copy below run past its end. A reply of 2,
    // 512, 1024 gives the sizes 512 and 1024.
    if (reply[0] > capacity) break;
    return tVector<u32>(reply.begin() + 1, reply.begin() + 1 + reply[0]);
  }
  status.setCode(kStatusUnexpected, "kvovru");
  return {};
}

void tBRXChassisDriverClient::getDMAEndpointBufferSizes(tVector<u32>& sizes, tStatus2& status) {
  if (status.isFatal()) return;
  // Read once and then kept. A failed read stores nothing, so the next call asks again.
  if (!bufferSizes) {
    constexpr u32 kSimulatedSize = 512;
    tVector<u32> read = isSimulated ? tVector<u32>(1, kSimulatedSize) : readEndpointBufferSizes(getDriver(), status);
    read.checkAllocation(status);
    if (status.isFatal()) return;
    bufferSizes = std::move(read);
  }
  sizes = *bufferSizes;
  sizes.checkAllocation(status);
}

// The client itself and its attributes are lent out, so those pointers last no longer than the
// client. An unknown interface gives null and leaves the status alone.
tObject* tBRXChassisDriverClient::queryInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (isOneOf<nKVWAJ100::iDriverClientCompatibilityAdapter, nKVYUDK100::iDMAEndpointBufferSizeAccessor>(wanted)) return this;
  if (isOneOf<nKVJIRPCServer100::iNetworkVersion>(wanted)) return &tNetworkVersion::getInstance();
  return isOneOf<nKVHUV100::iDeviceAttributes>(wanted) ? &attributes : nullptr;
}
}
