/*
 * Holds the scopes and the buffer through which a calibration reaches its storage. tOpenStorage
 * and tStorageUpdate open and begin in their constructors, and close and end in their destructors,
 * so an update has to be declared after the opening it relies on. tFoundValues collects values in
 * memory until store passes them on.
 */
#include "calibrationSession.h"
#include <algorithm>
#include <ranges>
#include "kvqyai/utilities.h"
#include "lists.h"
#include "tTVRCartridgeEEPROMRuntimeManager.h"

namespace nKVHARLEK_1_0 {
using nKVQYAI100::tTokenManager;

tCalibrationContext makeSelector(u32 key, tStatus2& status) {
  tCalibrationContext selector;
  selector.setValue(key, tValuePtr(), status);
  return selector;
}

tCalibrationHandle::~tCalibrationHandle() {
  tStatus2 dropped;  // nobody is left to hear of it
  if (isOpen()) tTokenManager::deleteToken(token, dropped);
}

void tCalibrationHandle::open(tObject* manager, u32& callersHandle, tStatus2& status) {
  if (!status.isFatal()) callersHandle = token = tTokenManager::addPointer(manager, status);
}

void tCalibrationHandle::close(u32& callersHandle, tStatus2& status) {
  // The local status lets the token be deleted even if the caller already has an error.
  tLocalStatus own(status);
  tTokenManager::deleteToken(token, own);
  // Cleared even if the deletion failed, so that the destructor doesn't try it again.
  callersHandle = token = 0;
}

tOpenStorage::tOpenStorage(iCalibrationStorage& storage, tStatus2& status, tStatus2& endStatus) : storage(storage), endStatus(endStatus) {
  if (status.isFatal()) return;
  // Collects the result of the opening apart from what the caller's status held before.
  tLocalStatus own(status);
  storage.open(own);
  openingCode = own;
}

tOpenStorage::~tOpenStorage() {
  tLocalStatus own(endStatus);
  storage.close(own);
}

bool tOpenStorage::areConstantsDamaged(u32 kind) const {
  using namespace nKVOVR100;
  if (const auto* eeprom = nKVVUX100::objectCast<const tTVRCartridgeEEPROMRuntimeManager>(&storage)) return eeprom->areConstantsDamaged(kind);
  // Other storages only warn of a table as a whole.
  return openingCode == (kind == kExternalCalibration ? kWarningInvalidCalibration : kWarningSelfCalibrationChecksum);
}

tStorageUpdate::tStorageUpdate(iCalibrationStorage& storage, tStatus2& status, tStatus2& endStatus)
    : storage(storage), status(status), endStatus(endStatus) {
  storage.beginUpdate(status);
}

tStorageUpdate::~tStorageUpdate() {
  tStatus2 dropped;  // the failure itself is what counts
  auto* eeprom = nKVVUX100::objectCast<nKVOVR100::tTVRCartridgeEEPROMRuntimeManager>(&storage);
  // Has to come before endUpdate, while the update is still going. The status is looked at only
  // now, so errors since the constructor count too.
  if (eeprom && status.isFatal()) eeprom->undoWrites(dropped);
  tLocalStatus own(endStatus);
  storage.endUpdate(own);
}

void tFoundValues::writeCalibrationValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) {
  // Keeps a copy, because callers may pass a temporary value.
  append(values, tFoundValue{context, tValuePtr(value.clone(status))}, status);
}

void tFoundValues::readCachedValue(const tCalibrationContext& context, iValue& value, tStatus2& status) {
  if (status.isFatal()) return;
  // Searched from the back, so the latest value wins: after 5 and then 7 for the same context, 7
  // is read. Only without a match is the storage asked.
  for (const tFoundValue& found : values | std::views::reverse)
    if (tCalibrationContext::contains(found.context, context, status)) return value.assign(*found.value.get(), status);
  storage.readCachedValue(context, value, status);
}

void tFoundValues::store(tStatus2& status) const {
  if (status.isFatal()) return;
  for (const tFoundValue& found : values) storage.writeCalibrationValue(found.context, *found.value.get(), status);
}
}
