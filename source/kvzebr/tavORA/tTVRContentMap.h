#pragma once
#include "kvwez/tCalibrationContext.h"
#include "tProductDescriptor.h"
#include "tTVR_EEPROMDataRetriever.h"

namespace nKVOVR100 {
using nKVWEZ110::tCalibrationContext;

struct tEEPROMSection {  // from `start` on, with its checksum behind it
  u32 start = 0, size = 0, checksumSize = 0;
  u32 getChecksumAddress() const { return start + size; }
};
inline constexpr i32 kWarningHeaderChecksum = 200045, kWarningSelfCalibrationChecksum = 200047;  // beside kWarningInvalidCalibration

struct tEEPROMConstant {
  u32 address = 0, size = 0;
  u32 section = 0;  // whose checksum covers it
};

// Tells where a module's calibration constants stand in the image of its EEPROM. Sections: 0 header of the calibration area; 1 and 2
// header and data of the external calibration, 3 and 4 of the self-calibration, 5 and 6 of a third table.
class tTVRContentMap {
 public:
  // The kind of calibration decides between the tables, at each look-up. In simulated modules nothing is found.
  tTVRContentMap(i32 calibrationKind, bool isSimulated, const tGUID& device, const tProductDescriptor& product)
      : calibrationKind(calibrationKind), isSimulated(isSimulated), device(device), product(product) {}
  void load(const tVector<u8>& image, tStatus2& status);  // once

  tEEPROMSection getSection(u32 section, tStatus2& status) const;
  tEEPROMSection getTableExtent(tStatus2& status) const;                                              // with all its checksums
  u32 getChecksum(const tEEPROMSection& section, std::span<const u8> image, tStatus2& status) const;  // as it ought to be
  void verifySection(u32 section, std::span<const u8> image, tStatus2& status) const;                 // a wrong checksum: a warning
  u16 readDeviceAreaWord(tStatus2& status) const;

  tEEPROMConstant locateTableHeaderField(i32 field, tStatus2& status) const;      // kHeaderDate, kHeaderTemperature, kHeaderValue
  tEEPROMConstant locateCalibrationInfoField(i32 field, tStatus2& status) const;  // values of kTextField
  tEEPROMConstant locateCoefficient(const tCalibrationContext& context, tStatus2& status) const;
  tEEPROMConstant locateCoefficientBlock(tStatus2& status) const;  // of a delta-sigma module's outputs
  static u32 parseChannelNumber(const tProductDescriptor& product, std::u16string_view name, tStatus2& status);

  i32 calibrationKind;

 private:
  u32 getTableNumber(tStatus2& status) const;

  bool isSimulated;
  tGUID device;
  const tProductDescriptor& product;
  std::unique_ptr<nKVOVP100::tTVRVectorEEPROMData> data;
  std::unique_ptr<nKVOVP100::tTVR_EEPROMDataRetriever> layout;
};
}
