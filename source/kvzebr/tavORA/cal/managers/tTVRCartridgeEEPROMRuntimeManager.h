#pragma once
#include "tTVRContentMap.h"
#include "tZEBEEPROMRuntimeManager.h"

namespace nKVOVR100 {
// Finds the calibration values in the EEPROM by itself, in an image that it keeps equal to what it reads and writes. Batched writes get their
// checksums at the commit, so a batch that is cut off shows. Until an access ends, all that it has written can be undone.
class tTVRCartridgeEEPROMRuntimeManager : public tZEBEEPROMRuntimeManager {
 public:
  void closeRuntime(tStatus2& status) override;
  void endUpdate(tStatus2& status) override;

  void setCalibrationKind(u32 kind, tStatus2& status) override;  // only while it is open; stays for later openings
  u32 getCalibrationKind(tStatus2&) override { return static_cast<u32>(calibrationKind); }
  bool checkCalibrationArea(tStatus2& status) override;  // opens and closes it
  void commit(tStatus2& status) override;
  void copyExternalToSelfCalibration(tStatus2& status) override;

  // By the context: kSelfCalibrationDate or kExternalCalibrationDate, and the temperatures, those of the present kind; texts by
  // kTextField; else a constant. Values are of the type that fits the field, or none is taken: -89000.
  void writeValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) override;
  void writeCalibrationValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) override;
  void readValue(const tCalibrationContext& context, iValue& value, tStatus2& status) override;
  void readCachedValue(const tCalibrationContext& context, iValue& value, tStatus2& status) override;

  void writeString(u32 key, const tWString& text, tStatus2& status) override { writeInfoField(key, text, kWriteNow, status); }
  void writeStringBatched(u32 key, const tWString& text, tStatus2& status) override { writeInfoField(key, text, kWriteBatched, status); }
  tWString readInfoField(u32 key, tStatus2& status) { return readInfoFieldFrom(key, true, status); }  // with trailing NULs
  tWString readCachedInfoField(u32 key, tStatus2& status) { return readInfoFieldFrom(key, false, status); }
  void commitWrites(tStatus2& status) override;
  void renewAllChecksums(tStatus2& status) override;
  void undoWrites(tStatus2& status) override;
  void verifySections(tStatus2& status);  // wrong checksums: a warning
  // By their checksums, whose warnings one about another section would hide; closed: false.
  bool isExternalTableDamaged() const;
  bool areConstantsDamaged(u32 kind) const;
  bool areConstantsEqual(u32 offset) const { return areConstantsEqual(image, offset); }  // in both tables, from this byte on

  bool mayHoldDefaults = false;  // set while the self-calibration table may hold defaults without a checksum, which is no damage

 protected:
  void readContents(tStatus2& status) override;
  void recordAccess(u32 address, std::span<const u8> bytes, tStatus2& status) override;
  void writeBytes(tEEPROMWrite request, u32 address, std::span<const u8> bytes, tStatus2& status) override;
  virtual bool skipsLayout() const { return isSimulated; }

  bool isImagePending = false;  // the host's configuration has an older one
  tVector<u8> image;

 private:
  struct tField;
  tField locate(const tCalibrationContext& context, tStatus2& status) const;
  void store(const tCalibrationContext& context, const iValue& value, tEEPROMWrite request, tStatus2& status);
  void fetch(const tCalibrationContext& context, iValue& value, bool isFromDevice, tStatus2& status);
  void storeConstant(const tEEPROMConstant& place, const iValue& value, tEEPROMWrite request, tStatus2& status);
  void fetchConstant(const tEEPROMConstant& place, iValue& value, bool isFromDevice, tStatus2& status);
  bool keepsConstantsInMemoryOrder() const;

  void writeInfoField(u32 key, const tWString& text, tEEPROMWrite request, tStatus2& status);
  tWString readInfoFieldFrom(u32 key, bool isFromDevice, tStatus2& status);
  void refresh(u32 address, u32 size, u32 step, tStatus2& status);  // the image, from the device
  void findSections(tStatus2& status);                              // by the image; none, or outside of it: an error
  bool isWritten(const tEEPROMSection& section) const;              // in the present access
  void keepChecksumWrong(u32 address, std::span<const u8> bytes, tStatus2& status);
  bool isDamaged(u32 section) const;
  bool areConstantsEqual(std::span<const u8> bytes, u32 offset) const;
  void updateSectionChecksum(u32 section, tEEPROMWrite request, tStatus2& status);
  bool hasSections() const { return product->calibration && !skipsLayout(); }

  struct tOldByte {
    u32 address;
    u8 value;
  };
  tVector<tOldByte> overwritten;             // by the present access, in the order of its writes
  std::unique_ptr<tTVRContentMap> contents;  // null: closed, or without a layout
  i32 calibrationKind = kSelfCalibration;
};
}
