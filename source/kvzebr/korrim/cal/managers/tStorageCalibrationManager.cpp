/*
 * Checks passwords, guards the single calibration session, and reads and writes the dates,
 * temperatures and texts in a module's calibration storage. Public methods check for a device,
 * open the storage for their own scope, select the calibration kind where it matters and then read
 * or write through a selector. `require` turns failed conditions into errors, and its result
 * decides whether a method goes on. The storage pointer is shared by these methods and may be null
 * until a derived class sets it.
 */
#include "tStorageCalibrationManager.h"

namespace nKVHARLEK_1_0 {
// The result tells the state of the status, not just of the condition: with an earlier error it is
// false even where the condition holds. Callers rely on this to run several checks in a row and
// test only the last.
bool tStorageCalibrationManager::require(bool condition, i32 error, tStatus2& status, std::source_location where) const {
  if (!condition) status.setCode(error, "kvovru", rules.sourceFile, static_cast<i32>(where.line()));
  return !status.isFatal();
}

// Sessions
bool tStorageCalibrationManager::verifyPassword(const tWString& password, tStatus2& status) {
  password.checkAllocation(status);
  // This return also protects `*storage` below: `changeExternalCalibrationPassword` gets here even
  // after `requireDevice` has failed, and the pointer is null then.
  if (status.isFatal()) return false;
  const tOpenStorage opened(*storage, status);
  // The kind has to be selected before the password fields are read.
  storage->setCalibrationKind(kExternalCalibration, status);
  if (rules.isSamePassword(password, readText(kPassword, status))) return true;
  const tWString second = readText(kSecondPassword, status);
  // A second field of four null characters is cut to an empty text and so matches nothing, not
  // even an empty password.
  return !withoutPadding(second).empty() && rules.isSamePassword(password, second);  // a blank field is no password
}

void tStorageCalibrationManager::openSession(const tWString& password, u32& callersHandle, tStatus2& status) {
  require(verifyPassword(password, status), kErrorWrongPassword, status);
  require(!handle.isOpen(), rules.errorWhenOpen, status);
  handle.open(this, callersHandle, status);
}

bool tStorageCalibrationManager::closeSession(u32& callersHandle, tStatus2& status) {
  // The handle is compared only while a session is open, so a value left over from a closed
  // session doesn't count as its own.
  const bool isOwn = handle.isOpen() && callersHandle == handle.get();
  require(isOwn, kErrorWrongCalibrationHandle, status);
  if (isOwn) handle.close(callersHandle, status);
  return isOwn;
}

// Dates and temperatures
void tStorageCalibrationManager::readHeader(u32 kind, u32 tCalibrationKind::*key, iValue& value, tStatus2& status) {
  if (!require(storage, kErrorCalibrationNotPossible, status)) return;
  const tOpenStorage opened(*storage, status);
  // `kind` is an index into the table, so it is checked before either use. The member pointer
  // `key` picks the date or the temperature field of the entry.
  if (require(kind < std::size(kCalibrationKinds), kErrorCalibrationNotPossible, status)) {
    storage->setCalibrationKind(kCalibrationKinds[kind].code, status);
    (storage->*rules.read)(makeSelector(kCalibrationKinds[kind].*key, status), value, status);
  }
  // The cause is replaced on purpose of the interface: a `kind` out of range and a failed read
  // give the caller the same code.
  if (status.isFatal()) require(false, kErrorCalibrationNotPossible, status.clear());
}

tJZTimeAbsolute tStorageCalibrationManager::getCalibrationDateAndTime(u32 kind, tStatus2& status) {
  tValue<tJZTimeAbsolute> date;
  readHeader(kind, &tCalibrationKind::dateKey, date, status);
  return date.get();
}

f64 tStorageCalibrationManager::getCalibrationTemperature(u32 kind, tStatus2& status) {
  tValue<f64> temperature;
  readHeader(kind, &tCalibrationKind::temperatureKey, temperature, status);
  return temperature.get();
}

// Texts
tWString tStorageCalibrationManager::readText(i32 field, tStatus2& status) {
  tCalibrationContext selector;
  selector.setValue(kTextField, field, status);
  tValue<tCIWString> value;
  (storage->*rules.read)(selector, value, status);
  tWString text = value.get();
  text.checkAllocation(status);
  // After an error the caller gets an empty text, never a partly read one.
  if (status.isFatal()) text.clear();
  return text;
}

void tStorageCalibrationManager::writeText(i32 field, const tWString& text, tStatus2& status) {
  tCalibrationContext selector;
  selector.setValue(kTextField, field, status);
  const tValue<tCIWString> value(text);
  value.checkAllocation(status);
  const tStorageUpdate update(*storage, status);
  storage->writeValue(selector, value, status);
}

void tStorageCalibrationManager::changeExternalCalibrationPassword(const tWString& oldPassword, const tWString& newPassword, tStatus2& status) {
  requireDevice(status);
  require(hasExternalCalibration, kErrorCalibrationNotPossible, status);
  require(newPassword.size() <= kPasswordLength, kErrorPasswordTooLong, status);
  if (!require(verifyPassword(oldPassword, status), kErrorWrongPassword, status)) return;
  // The opening inside `verifyPassword` ended with that call, so the storage is opened again here
  // and the kind selected anew before the write.
  const tOpenStorage opened(*storage, status);
  storage->setCalibrationKind(kExternalCalibration, status);
  writeText(kPassword, newPassword, status);
}

tWString tStorageCalibrationManager::getCalibrationInfoText(tStatus2& status) {
  if (!requireDevice(status)) return {};
  const tOpenStorage opened(*storage, status);
  return readText(kInfoText, status);
}

void tStorageCalibrationManager::setCalibrationInfoText(const tWString& text, tStatus2& status) {
  if (requireDevice(status)) {
    const tOpenStorage opened(*storage, status);
    writeText(kInfoText, text, status);
  }
  // The length is checked after the write, so a text that is too long has already gone to the
  // storage when the warning is set. A text of exactly the maximum length gives no warning.
  require(text.size() <= getCalibrationInfoTextMaxLength(status), kWarningInfoTextTooLong, status);
}

void tStorageCalibrationManager::restoreExternalCalibrationConstants(tStatus2& status) {
  requireDevice(status);
  if (!require(hasExternalCalibration, kErrorCalibrationNotPossible, status)) return;
  const tOpenStorage opened(*storage, status);
  // A copy of a damaged table would destroy good constants, and get fresh checksums.
  if (require(!isExternalTableDamaged(opened), kErrorInvalidConstants, status)) {
    // The update ends with this block, before `publishConstants` runs, while `opened` keeps the
    // storage open as that method requires.
    const tStorageUpdate update(*storage, status);
    storage->copyExternalToSelfCalibration(status);
  }
  publishConstants(status);
}
}
