#include "tBRXCartridgeBaseAORuntimeManager.h"
#include "errorCodes.h"
#include "nString.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeBaseAORuntimeManager);

namespace nKVOVR100 {
void tOutputRuntime::setUpProcessor(tStatus2& status) {
  constexpr u32 kAllDataMemory = 15;
  const tProductDescriptor& product = *module.product;
  if (!product.processor || !product.calibration || !product.calibration->outputConstants) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  program.initialize(holder.getHost(), module, product.processor->firmware, status);
  dataMemory.initialize(holder.getHost(), module.parent, {product.processor->dataMemory, kDataMemoryKind, static_cast<i32>(module.slotIndex)},
                        status);
  dataMemory.getSettings().resource.bitMask = kAllDataMemory;
  program.addMisc(status);
  setOutputMiscWords(product, program.misc.getSettings(), status);
  program.addBus(u"BRX Calibration", status);
  program.bus.getSettings().options = 0;
  program.addWatchdogManager(status);
  for (tPrimitiveRegistration* primitive : std::initializer_list<tPrimitiveRegistration*>{&program.batch, &dataMemory, &program.misc,
                                                                                          &program.processor, &program.bus, &program.watchdogManager})
    primitive->commit(status, kUpdateFlagClear);
}

tCIWString tOutputRuntime::nameSlotTerminal(const char* signal, tStatus2& status) {
  const tTerminals terminals = openTerminals(holder.getHost(), status);
  if (status.isFatal()) return {};
  return slotTerminal(*terminals, module.parent, slotOf(module.slotIndex, *module.carrier->chassis, status), signal, status);
}

void tOutputRuntime::addRouteToSlot(const tCIWString& source, const char* signal, tStatus2& status) {
  routes.compile(routeCount++, {.source = source, .destinations = {nameSlotTerminal(signal, status)}}, status);
}

void tOutputRuntime::setUpConvertRoutes(tStatus2& status) {
  routes.initialize(holder.getHost(), module, status);
  addRouteToSlot(u"Software", "ConvertPulse", status);
  addRouteToSlot(nameSlotTerminal("ConvertPulse", status), "Convert", status);
}

void tOutputRuntime::commit(tStatus2& status) {
  if (!isApplied) holder.apply(status);
  if (status.isFatal()) return;
  isApplied = true;
  iRuntime& runtime = *holder.getRuntime();
  if (runtime.getState(status) == nKVWAJ110::kRuntimeNew) runtime.reserve(status);
  if (status.isFatal() || runtime.getState(status) != nKVWAJ110::kRuntimeReserved) return;
  runtime.commit(status);
  if (status == kErrorCannotReserve) status.clear().setCode(kErrorDeviceNotPresent, "kvovru");
}

void tOutputRuntime::connectRoutes(tStatus2& status) {
  if (areRoutesConnected) return;
  nKVVIQ200::tItemList<tControlOperation> connect, disconnect;
  routes.addCommitControlOperations(connect, status);
  routes.addUncommitControlOperations(disconnect, status);
  holder.begin(connect.items, disconnect.items, status);
  areRoutesConnected = !status.isFatal();
}

void tOutputRuntime::load(const tVector<tControlOperation>& operations, const tVector<tControlOperation>& unload, tStatus2& status) {
  if (hasLoaded) return holder.perform(operations, status);
  holder.begin(operations, unload, status);
  hasLoaded = !status.isFatal();
}

void tOutputRuntime::tearDown(tStatus2& status) {
  holder.stop(status);
  while (routeCount > 0) {
    tLocalStatus own(status);
    routes.release(--routeCount, own);
  }
}

tBRXCartridgeBaseAORuntimeManager::~tBRXCartridgeBaseAORuntimeManager() {
  tStatus2 dropped;  // nobody is left to hear of it
  tearDown(dropped);
}

void tBRXCartridgeBaseAORuntimeManager::initialize(const tNString& hostName, const tGUID& module, const tProductDescriptor& product,
                                                   tStatus2& status) {
  if (status.isFatal()) return;
  tearDown(status);
  tWString wideName;
  convertToWideString(hostName, wideName, status);
  tDeviceIdentity identity = identifyDevice(module, wideName, status);
  identity.product = &product;
  if (!product.analogOutput || product.analogOutput->isUnipolar == product.analogOutput->isBipolar) status.setCode(kStatusNotSupported, "kvovru");
  if (status.isFatal()) return;
  runtime = createRuntime(hostName, identity, status);
  if (status.isFatal()) tearDown(status);
}

std::unique_ptr<tOutputRuntime> tBRXCartridgeBaseAORuntimeManager::createRuntime(const tNString& hostName, const tDeviceIdentity& module,
                                                                                 tStatus2& status) {
  return std::unique_ptr<tOutputRuntime>(newObject<tOutputRuntime>(status, hostName, module, status));
}

void tBRXCartridgeBaseAORuntimeManager::tearDown(tStatus2& status) {
  if (runtime) runtime->tearDown(status);
  runtime.reset();
}

void tBRXCartridgeBaseAORuntimeManager::loadValues(u32, const tVector<u8>&, tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }
void tBRXCartridgeBaseAORuntimeManager::start(tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }
void tBRXCartridgeBaseAORuntimeManager::writeOutputs(tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }
void tBRXCartridgeBaseAORuntimeManager::stop(tStatus2& status) { status.setCode(kStatusNotSupported, "kvovru"); }
}
