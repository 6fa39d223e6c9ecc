/*
 * Sends requests for sensor data sheets to a module, setting up and taking down a runtime around
 * each one. The public methods differ in request code and fields; `runWithDataSheets` does the
 * rest and hands their lambda a target once the module is loaded. A derived class decides in
 * `setUpModule` what the module needs for this, and the loading follows from the parts it adds.
 * `initialize` must have succeeded before.
 */
#include "tTEDSRuntimeManager.h"
#include "nString.h"
#include "runtimeNames.h"
#include "tControlTarget.h"

KV_REGISTER_CLASS(nKVOVR100::tTEDSRuntimeManager);
KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeTEDSRuntimeManager);

namespace nKVOVR100 {
using namespace nKVWAJ100;

enum tTEDSRequest : u32 { kReadBytes = 410, kWriteBytes, kReadBlockA, kReadBlockB, kWriteBlock, kQueryValue };
constexpr u32 kBlockSize = 8;

// `product` is set last, so a failed first call leaves it null and later requests end with
// kStatusNullReference. The descriptor is not copied and has to outlive this object.
void tTEDSRuntimeManager::initialize(const tNString& newHostName, const tGUID& newDevice, const tProductDescriptor& newProduct, tStatus2& status) {
  if (status.isFatal()) return;
  hostName = newHostName;
  hostName.checkAllocation(status);
  device = newDevice;
  if (!newProduct.teds) status.setCode(kStatusNullReference, "kvovru");
  if (!status.isFatal()) product = &newProduct;
}

template <class tWork>
void tTEDSRuntimeManager::runWithDataSheets(const tWork& work, tStatus2& status) {
  if (!product) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  tRuntimeHolder runtime(hostName, status);
  tModuleProcessor processor;
  setUpModule(processor, runtime.getHost(), status);
  tSettingsManager<tTEDSSettings> dataSheets;
  dataSheets.initialize(runtime.getHost(), device, {product->teds->supervisor, kSensorDataSheetKind}, status);
  // Read after `setUpModule`, which gives these parts their IDs.
  dataSheets.getSettings().module = {processor.misc.getPrimitiveID(), processor.processor.getPrimitiveID(), processor.bus.getPrimitiveID()};
  dataSheets.getSettings().batchID = processor.batch.getPrimitiveID();
  processor.commit(status, kUpdateFlagClear);
  dataSheets.commit(status, kUpdateFlagClear);

  runtime.start(status);
  const u32 id = dataSheets.getPrimitiveID();
  // Each `begin` takes operations together with those that undo them. The data sheets are
  // committed before the module's program is loaded.
  runtime.begin({{id, kControlCommit}}, {{id, kControlUncommit}}, status);
  runtime.begin(processor.getLoadOperations(), processor.getUnloadOperations(), status);
  if (!status.isFatal()) work(tControlTarget(runtime.getRuntime(), id));
  runtime.stop(status);
}

void tTEDSRuntimeManager::readTEDSBytes(u32 a, u32 count, u32 b, u8* buffer, tStatus2& status) {
  runWithDataSheets([&](tControlTarget target) { target.ask(kReadBytes, std::tuple(a, count, b), std::span(buffer, count), status); }, status);
}
// The count comes after both `a` and `b` here, but between them in `readTEDSBytes`; the fields go
// out in that order.
void tTEDSRuntimeManager::writeTEDSBytes(u32 a, u32 b, u32 count, const u8* bytes, tStatus2& status) {
  runWithDataSheets([&](tControlTarget target) { target.send(kWriteBytes, std::tuple(a, b, count, std::span(bytes, count)), status); }, status);
}
void tTEDSRuntimeManager::readTEDSBlockA(u32 a, u8* eightBytes, tStatus2& status) {
  runWithDataSheets([&](tControlTarget target) { target.ask(kReadBlockA, std::tuple(a), std::span(eightBytes, kBlockSize), status); }, status);
}
void tTEDSRuntimeManager::readTEDSBlockB(u32 a, u8* eightBytes, tStatus2& status) {
  runWithDataSheets([&](tControlTarget target) { target.ask(kReadBlockB, std::tuple(a), std::span(eightBytes, kBlockSize), status); }, status);
}
void tTEDSRuntimeManager::writeTEDSBlock(u32 a, const u8* eightBytes, tStatus2& status) {
  runWithDataSheets([&](tControlTarget target) { target.send(kWriteBlock, std::tuple(a, std::span(eightBytes, kBlockSize)), status); }, status);
}
// 0 also comes back when the runtime could not be set up, so the status has to be tested before
// the value is used.
u32 tTEDSRuntimeManager::queryTEDSValue(u32 a, tStatus2& status) {
  u32 value = 0;
  runWithDataSheets([&](tControlTarget target) { value = target.ask<u32>(kQueryValue, std::tuple(a), status); }, status);
  return value;
}

void tBRXCartridgeTEDSRuntimeManager::setUpModule(tModuleProcessor& processor, iSettingsHost* host, tStatus2& status) {
  tWString wideName, user;
  convertAsciiToWideString(hostName, wideName, status);
  widenString(product->name, user, status);
  const tTEDSRecord& record = *product->teds;
  // An empty firmware name counts as missing. The bus comes from the data sheet record, not from
  // the product's processor record as with the shorter `addBus`.
  if (!record.bus || !*record.firmware) status.setCode(kStatusNullReference, "kvovru");
  const tDeviceIdentity module = identifyDevice(device, wideName, status);
  if (status.isFatal()) return;
  processor.initialize(host, module, record.firmware, status);
  processor.addBus(*record.bus, user, status);
  processor.addMisc(status);
  processor.addWatchdogManager(status);
  processor.misc.getSettings().mode = kSamplingMode;
}
}
