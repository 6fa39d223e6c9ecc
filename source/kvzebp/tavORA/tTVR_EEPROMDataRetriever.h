#pragma once
#include "names.h"

namespace nKVOVP100 {
// The bytes of a module's EEPROM, as `tTVR_EEPROMDataRetriever` reads them. They must outlive the retriever.
class iTVR_EEPROMData {
 public:
  virtual ~iTVR_EEPROMData() = default;
  virtual void read(u32 offset, u32 count, u8* buffer, tStatus2& status) const = 0;  // beyond the end: -50010
};
// An EEPROM image in memory, so that constants can be looked up without asking the module.
class tTVRVectorEEPROMData : public iTVR_EEPROMData {
 public:
  tTVRVectorEEPROMData(const tVector<u8>& image, tStatus2& status);  // keeps a copy; an empty one: -50150
  void read(u32 offset, u32 count, u8* buffer, tStatus2& status) const override;

 private:
  tVector<u8> image;
};

enum tEEPROMField : u32 {  // numbers that stand in an image; without a role here: kWord
  kHeaderChecksum,
  kDataSize,
  kCalibrationChecksum,
  kCalibrationVersion,
  kWord4,
  kLayoutWord,
  kSecondSignature,
  kTable2Checksum,
  kTable1Checksum,
  kDeviceAreaAddress,
  kDeviceAreaSize,
  kWord10,
  kDescriptorSize,
  kDeviceWord,
  kProductWord,
  kDeviceWord4,
  kTable3Checksum,
  kSignature,
  kChecksumAreaAddress,
  kWord8
};
enum tEEPROMText : u32 { kSecondPasswordText, kDescriptorText, kPasswordText, kUserText };
struct tEEPROMPlace {
  u32 address = 0, size = 0;
};

// A table of constants: date (8 bytes), temperature (1) and, if it has one, another value (4); their checksum (2); the data and theirs (1).
struct tCalibrationTable {
  u32 start = kAllOnes, value = kAllOnes;  // value: all ones for none
  u32 headerChecksum = 0, data = 0, dataChecksum = 0;
};

// Finds the fields, texts and calibration tables in an EEPROM image, for the content map and the initializer of outputs.
class tTVR_EEPROMDataRetriever {
 public:
  // Without its layout, as in simulated modules, nothing is found. The data are not owned; the device is named in errors.
  tTVR_EEPROMDataRetriever(const iTVR_EEPROMData* image, bool skipsLayout, const tGUID& device, tStatus2& status);
  void parseLayout(tStatus2& status);  // also checks the header; after an error nothing is found

  // What the image doesn't have: -200152 with the device, and 0.
  u32 getFieldAddress(u32 field, tStatus2& status) const;
  u16 getFieldValue(u32 field, tStatus2& status) const;
  tEEPROMPlace getFieldLocation(u32 text, tStatus2& status) const;
  tCalibrationTable getTable(u32 number, tStatus2& status) const;  // from 1
  u32 getProductNumber() const { return layout.productNumber; }    // 0: not known
  void setUnsupportedLayoutError(tStatus2& status) const;          // an earlier error stays

 private:
  struct tLayout {
    u32 productNumber = 0;
    u32 starts[4] = {kAllOnes, kAllOnes, kAllOnes, kAllOnes};  // of header, device, checksum and calibration area
    tCalibrationTable tables[3];
  };

  u16 readU16(u32 offset, tStatus2& status) const;
  u16 addToChecksum(u16 checksum, u32 offset, u32 size, tStatus2& status) const;
  bool hasByteSize(tStatus2& status) const;
  void findTables(tStatus2& status);
  void verifyHeader(tStatus2& status) const;

  const iTVR_EEPROMData* image;
  bool skipsLayout;
  tGUID device;
  tLayout layout;
};
}
