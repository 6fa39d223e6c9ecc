#include "kvzodcf/tZODConfiguration.h"
#include "storageObjects.h"

namespace nKVZODCF100 {
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;

namespace {
constexpr const char* kComponent = "kvzodcfu";
constexpr i32 kUnknownDevice = -200220;

tTableEdit& editOf(const IkojStorageEZPtr& storage) { return static_cast<tTableStorage&>(*storage).getEdit(); }
}

tZODConfiguration::~tZODConfiguration() {
  tStatus2 own;
  finalize(own);
}

void tZODConfiguration::initialize(const tWString& hostNameOrURL, u32, tStatus2& status) {
  if (status.isFatal()) return;
  finalize(status);
  storage = openTableStorage(hostNameOrURL, false, status);
}
void tZODConfiguration::initialize2(const IkojStorageEZPtr& openStorage, tStatus2& status) {
  tWString url;
  if (!openStorage) status.setCode(kStatusNullReference, kComponent);
  if (!status.isFatal()) mergeStatus(status, statusFromResult(openStorage->getURL(url)));
  initialize(url, 0, status);
}
void tZODConfiguration::saveConfiguration(tStatus2& status) {
  if (!storage) status.setCode(kStatusMissing, kComponent);
  if (!status.isFatal()) editOf(storage).save();
}
void tZODConfiguration::revertConfiguration(tStatus2& status) {
  if (storage && !status.isFatal()) editOf(storage).revert();
}
void tZODConfiguration::finalize(tStatus2& status) {
  revertConfiguration(status);
  if (!status.isFatal()) storage = nullptr;
}

tWString tZODConfiguration::getSystemHostname() const {
  tWString url;
  if (storage) storage->getURL(url);
  return url;
}
IkojStorageEZPtr tZODConfiguration::getStorage(tStatus2& status) const { return status.isFatal() ? nullptr : storage; }

bool tZODConfiguration::getCapabilityByCLSID(const IkojObjectEZPtr& object, const tGUID& classID, IkojObjectEZPtr& capability, tStatus2& status) {
  if (!object) status.setCode(kStatusNullReference, kComponent);
  if (status.isFatal()) return false;
  IkojObjectEZPtr found;
  mergeStatus(status, statusFromResult(object->queryInterface(classID, found)));
  if (found) capability = found;
  return found != nullptr;
}

tGUID tBRXConfiguration::getBRXChassisGUIDFromBRXModule(const tGUID& module, tStatus2& status) const {
  if (status.isFatal()) return {};
  const tObjectTable& table = tObjectTable::getInstance();
  const std::lock_guard guard(tObjectTable::getInstance().getLock());
  if (const tStoredObject* stored = table.find(module)) return stored->parent;
  status.setCode(kUnknownDevice, kComponent);
  return {};
}

tZODConfiguration* getZODConfigInstanceNoDelay(const tWString& url, tStatus2& status) {
  static std::mutex& lock = *new std::mutex;
  static tZODConfiguration* instance = nullptr;
  if (status.isFatal()) return nullptr;
  const std::lock_guard guard(lock);
  if (instance) return instance;
  std::unique_ptr<tZODConfiguration> created(newObject<tZODConfiguration>(status));
  if (created) created->initialize(url, 0, status);
  if (!status.isFatal()) instance = created.release();
  return instance;
}
}
