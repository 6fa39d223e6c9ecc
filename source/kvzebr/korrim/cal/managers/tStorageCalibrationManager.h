#pragma once
#include "calibrationSession.h"

namespace nKVHARLEK_1_0 {
// Base of the calibration managers that have a calibration storage: dates, temperatures, passwords, the user's text and the restore, and
// who may open and close a calibration. A derived class finds the storage and has the constants collected.
class tStorageCalibrationManager : public nKVWEZ110::iCalibrationManager {
 public:
  tJZTimeAbsolute getCalibrationDateAndTime(u32 kind, tStatus2& status) override;  // any failure: -200445
  f64 getCalibrationTemperature(u32 kind, tStatus2& status) override;              // the same
  void changeExternalCalibrationPassword(const tWString& oldPassword, const tWString& newPassword, tStatus2& status) override;
  tWString getCalibrationInfoText(tStatus2& status) override;
  void setCalibrationInfoText(const tWString& text, tStatus2& status) override;  // longer than the device keeps: a warning
  u32 isSelfCalibrationSupported(tStatus2& status) override { return status.isFatal() ? 0 : hasSelfCalibration; }
  void restoreExternalCalibrationConstants(tStatus2& status) override;  // from a damaged table: -200157

 protected:
  struct tRules {  // in which managers differ
    void (iCalibrationStorage::*read)(const tCalibrationContext&, iValue&, tStatus2&);
    bool (*isSamePassword)(std::u16string_view given, std::u16string_view stored);
    i32 errorWithoutDevice, errorWhenOpen;
    const char* sourceFile;  // that errors name
  };
  explicit tStorageCalibrationManager(const tRules& rules) : rules(rules) {}

  bool require(bool condition, i32 error, tStatus2& status, std::source_location where = std::source_location::current()) const;  // false: an error
  bool requireDevice(tStatus2& status) const { return require(storage, rules.errorWithoutDevice, status); }
  void openSession(const tWString& password, u32& callersHandle, tStatus2& status);
  bool closeSession(u32& callersHandle, tStatus2& status);  // runs whatever the status holds; false: not the handle of an open one
  bool isSessionOpen() const { return handle.isOpen(); }
  static std::u16string_view withoutPadding(std::u16string_view text) { return text.substr(0, text.find_last_not_of(u'\0') + 1); }

  // Both are called while the storage is open.
  virtual bool isExternalTableDamaged(const tOpenStorage& opened) const { return opened.getOpeningCode() == kWarningInvalidCalibration; }
  virtual void publishConstants(tStatus2&) {}  // to those who keep a copy of them

  iCalibrationStorage* storage = nullptr;  // null: there is no device yet
  u32 hasExternalCalibration = 0, hasSelfCalibration = 0;

 private:
  bool verifyPassword(const tWString& password, tStatus2& status);
  void readHeader(u32 kind, u32 tCalibrationKind::*key, iValue& value, tStatus2& status);
  tWString readText(i32 field, tStatus2& status);
  void writeText(i32 field, const tWString& text, tStatus2& status);

  const tRules rules;
  tCalibrationHandle handle;
};
}
