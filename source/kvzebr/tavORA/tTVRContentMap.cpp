/*
 * Translates sections and named fields of the calibration area into addresses within an EEPROM
 * image. load() must come first, since the look-ups need the layout that it parses. getSection()
 * is the base of the others: it sets an error when there is no layout, and the locating methods
 * add their offsets to the start it gives. They also name the section, which tells whose checksum
 * covers the bytes. Which table they use follows from calibrationKind at the time of the call.
 */
#include "tTVRContentMap.h"
#include "constantLayouts.h"
#include "codeTable.h"
#include "eepromFields.h"
#include "errorCodes.h"
#include "kvgufu/text.h"

namespace nKVOVR100 {
using namespace nKVOVP100;

// Section 0 is the head of the calibration area. Each table, counted from 1, adds two: its header and its constants.
constexpr u32 kExternalTable = 1, kSelfCalibrationTable = 2;
// Table 2 has its header in section 3 and its constants in section 4; getSection() reverses this.
constexpr u32 getHeaderSection(u32 table) { return 2 * table - 1; }
constexpr u32 getConstantsSection(u32 table) { return 2 * table; }
constexpr u32 kHeaderChecksumSize = sizeof(u16), kConstantsChecksumSize = sizeof(u8);

// A second call is an error, even if the first one got no further than creating the data.
void tTVRContentMap::load(const tVector<u8>& image, tStatus2& status) {
  if (data || layout) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  data.reset(newObject<tTVRVectorEEPROMData>(status, image, status));
  // The retriever gets a plain pointer to the data, which this object goes on owning, so the data
  // must be created first.
  layout.reset(newObject<tTVR_EEPROMDataRetriever>(status, data.get(), isSimulated, device, status));
  if (layout) layout->parseLayout(status);
}

// An unknown kind sets an error and still gives a table number; callers pass both on to
// getSection(), which then returns an empty section.
u32 tTVRContentMap::getTableNumber(tStatus2& status) const {
  if (calibrationKind == kExternalCalibration) return kExternalTable;
  if (calibrationKind != kSelfCalibration) status.setCode(kErrorInvalidConstants, "kvovru");
  return kSelfCalibrationTable;
}

tEEPROMSection tTVRContentMap::getSection(u32 section, tStatus2& status) const {
  constexpr u32 kSectionCount = 7;
  if (section >= kSectionCount) status.setCode(kStatusNotSupportedValue, "kvovru");
  if (!layout) status.setCode(kErrorDeviceNotFound, "kvovru");
  if (status.isFatal()) return {};
  if (section == 0) {
    const u32 start = layout->getFieldAddress(kCalibrationVersion, status);
    return {start, layout->getFieldAddress(kCalibrationChecksum, status) - start, kHeaderChecksumSize};
  }
  // Sections 3 and 4 both give table 2 here: (3 + 1) / 2 and (4 + 1) / 2, rounded down. The odd
  // one is the header. A size is the distance from the first byte to the checksum, which isn't
  // counted.
  const tCalibrationTable table = layout->getTable((section + 1) / 2, status);
  const bool isHeader = section % 2 == 1;
  return isHeader ? tEEPROMSection{table.start, table.headerChecksum - table.start, kHeaderChecksumSize}
                  : tEEPROMSection{table.data, table.dataChecksum - table.data, kConstantsChecksumSize};
}

// Counts on the constants following directly behind the header's checksum. A header of 20 bytes
// and constants of 64 give 20 + 2 + 64 + 1 = 87. The checksum size is 0 because both checksums are
// already inside.
tEEPROMSection tTVRContentMap::getTableExtent(tStatus2& status) const {
  const u32 number = getTableNumber(status);
  const tEEPROMSection header = getSection(getHeaderSection(number), status), constants = getSection(getConstantsSection(number), status);
  return {header.start, header.size + kHeaderChecksumSize + constants.size + kConstantsChecksumSize, 0};
}

u32 tTVRContentMap::getChecksum(const tEEPROMSection& section, std::span<const u8> image, tStatus2& status) const {
  // subspan() doesn't check its bounds, so this must come first. It includes the stored checksum,
  // which verifySection() reads next, and adds in 64 bits so that a large address can't wrap.
  if (u64{section.getChecksumAddress()} + section.checksumSize > image.size()) status.setCode(kErrorDeviceNotFound, "kvovru");
  if (status.isFatal()) return 0;
  const std::span<const u8> bytes = image.subspan(section.start, section.size);
  // The size of the checksum tells its type: one byte is a CRC-8, as for constants, and two are a
  // CRC-16, as for headers.
  return section.checksumSize == sizeof(u8) ? updateCRC8(kFirstCRC8, bytes) : updateCRC16(kFirstCRC16, bytes);
}

void tTVRContentMap::verifySection(u32 section, std::span<const u8> image, tStatus2& status) const {
  const tEEPROMSection place = getSection(section, status);
  const u32 checksum = getChecksum(place, image, status);
  if (checksum == readBits(image, place.getChecksumAddress(), place.checksumSize, status)) return;
  // Indexed by section number: header and constants of a table share a result, and the third table
  // has no warning of its own.
  constexpr i32 kResults[] = {kWarningHeaderChecksum,          kWarningInvalidCalibration,      kWarningInvalidCalibration,
                              kWarningSelfCalibrationChecksum, kWarningSelfCalibrationChecksum, kStatusNotSupportedValue,
                              kStatusNotSupportedValue};
  status.setCode(kResults[section], "kvovru");
}

u16 tTVRContentMap::readDeviceAreaWord(tStatus2& status) const {
  if (!layout) status.setCode(kErrorDeviceNotFound, "kvovru");
  return status.isFatal() ? 0 : layout->getFieldValue(kDeviceWord, status);
}

// The header starts with the date in 8 bytes, and the temperature is the signed byte behind it, at
// start + 8. The address of kHeaderValue comes from the parsed layout instead, where all ones mean
// that the table has no such field.
tEEPROMConstant tTVRContentMap::locateTableHeaderField(i32 field, tStatus2& status) const {
  constexpr u32 kDateSize = 8;
  const u32 number = getTableNumber(status);
  const u32 section = getHeaderSection(number);
  const u32 start = getSection(section, status).start;
  if (status.isFatal()) return {};
  switch (field) {
    case kHeaderDate:
      return {start, kDateSize, section};
    case kHeaderTemperature:
      return {start + kDateSize, sizeof(i8), section};
    case kHeaderValue: {
      const u32 value = layout->getTable(number, status).value;
      if (value != kAllOnes) return {value, sizeof(u32), section};
      layout->setUnsupportedLayoutError(status);
      return {};
    }
  }
  status.setCode(kStatusNotSupportedValue, "kvovru");
  return {};
}

tEEPROMConstant tTVRContentMap::locateCalibrationInfoField(i32 field, tStatus2& status) const {
  constexpr tCodeRow<i32> kTexts[] = {{kInfoText, kUserText}, {kSecondPassword, kSecondPasswordText}, {kPassword, kPasswordText}};
  if (!product.calibration) status.setCode(kStatusUnexpected, "kvovru");
  const u32 text = static_cast<u32>(codeOf(kTexts, field, kStatusNotSupportedValue, status));
  // Called for its checks alone: without a layout it sets the error that keeps the code below from
  // using a null pointer.
  getSection(0, status);
  if (status.isFatal()) return {};
  const auto [address, size] = layout->getFieldLocation(text, status);
  return {address, size, 0};
}

tEEPROMConstant tTVRContentMap::locateCoefficient(const tCalibrationContext& context, tStatus2& status) const {
  const u32 section = getConstantsSection(getTableNumber(status));
  const tEEPROMSection constants = getSection(section, status);
  // The place counts from the start of the constants, not of the image: offset 20 in constants
  // that start at 300 is address 320.
  const tConstantPlace place = findConstant(product, context, constants.size, status);
  return status.isFatal() ? tEEPROMConstant() : tEEPROMConstant{constants.start + place.offset, place.size, section};
}

tEEPROMConstant tTVRContentMap::locateCoefficientBlock(tStatus2& status) const {
  const u32 section = getConstantsSection(getTableNumber(status));
  const tEEPROMSection constants = getSection(section, status);
  const tConstantPlace place = findCoefficientBlock(product, constants.size, status);
  return status.isFatal() ? tEEPROMConstant() : tEEPROMConstant{constants.start + place.offset, place.size, section};
}

// Takes the digits at the end of the name: "ai12" gives 12, "ai007" gives 7 and "ai0" gives 0. A
// name made up of digits alone is refused, as is an empty one. Where the format has sensors,
// "_cjtemp2" gives 2 + kFirstSensorChannel, which keeps sensors apart from ordinary channels.
u32 tTVRContentMap::parseChannelNumber(const tProductDescriptor& product, std::u16string_view name, tStatus2& status) {
  if (status.isFatal()) return 0;
  const auto begins = [&](std::u16string_view prefix) {
    return findCaseInsensitiveW(name.data(), name.size(), 0, prefix.data(), prefix.size()) == 0;
  };
  const tConstantFormat* format = product.calibration ? product.calibration->inputConstants : nullptr;
  const u32 kind = format ? format->kind : 0;
  // Nine digits, not counting leading zeros, are at most 999999999, so the sum below can't
  // overflow 32 bits.
  constexpr u32 kNeutralChannel = 3, kMaximumDigits = 9;
  // Must come before the search for digits, as this name needs none.
  if (kind == kConstantsWithNeutral && begins(u"neutral")) return kNeutralChannel;

  const std::size_t last = name.find_last_not_of(u"0123456789");
  const std::size_t first = last == name.npos ? name.npos : name.find_first_not_of(u'0', last + 1);
  const std::u16string_view digits = first == name.npos ? u"" : name.substr(first);
  if (last == name.npos || digits.size() > kMaximumDigits) {
    status.setCode(kStatusUnexpected, "kvovru");
    return 0;
  }
  u32 number = 0;
  for (const char16_t digit : digits) number = 10 * number + static_cast<u32>(digit - u'0');
  return kind == kConstantsWithSensors && begins(u"_cjtemp") ? number + kFirstSensorChannel : number;
}
}
