#include "tTVRContentMap.h"
#include "constantLayouts.h"
#include "codeTable.h"
#include "eepromFields.h"
#include "errorCodes.h"
#include "kvgufu/text.h"

namespace nKVOVR100 {
using namespace nKVOVP100;

void tTVRContentMap::load(const tVector<u8>& image, tStatus2& status) {
  if (data || layout) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  data.reset(newObject<tTVRVectorEEPROMData>(status, image, status));
  layout.reset(newObject<tTVR_EEPROMDataRetriever>(status, data.get(), isSimulated, device, status));
  if (layout) layout->parseLayout(status);
}

u32 tTVRContentMap::getTableNumber(tStatus2& status) const {
  if (calibrationKind == kExternalCalibration) return 1;
  if (calibrationKind != kSelfCalibration) status.setCode(kErrorInvalidConstants, "kvovru");
  return 2;
}

tEEPROMSection tTVRContentMap::getSection(u32 section, tStatus2& status) const {
  constexpr u32 kSectionCount = 7;
  if (section >= kSectionCount) status.setCode(kStatusNotSupportedValue, "kvovru");
  if (!layout) status.setCode(kErrorDeviceNotFound, "kvovru");
  if (status.isFatal()) return {};
  if (section == 0) {
    const u32 start = layout->getFieldAddress(kCalibrationVersion, status);
    return {start, layout->getFieldAddress(kCalibrationChecksum, status) - start, 2};
  }
  const tCalibrationTable table = layout->getTable((section + 1) / 2, status);
  const bool isHeader = section % 2 == 1;
  return isHeader ? tEEPROMSection{table.start, table.headerChecksum - table.start, 2}
                  : tEEPROMSection{table.data, table.dataChecksum - table.data, 1};
}

tEEPROMSection tTVRContentMap::getTableExtent(tStatus2& status) const {
  const u32 number = getTableNumber(status);
  const tEEPROMSection header = getSection(2 * number - 1, status), constants = getSection(2 * number, status);
  return {header.start, header.size + 2 + constants.size + 1, 0};
}

u32 tTVRContentMap::getChecksum(const tEEPROMSection& section, std::span<const u8> image, tStatus2& status) const {
  if (u64{section.getChecksumAddress()} + section.checksumSize > image.size()) status.setCode(kErrorDeviceNotFound, "kvovru");
  if (status.isFatal()) return 0;
  const std::span<const u8> bytes = image.subspan(section.start, section.size);
  return section.checksumSize == 1 ? updateCRC8(0xFF, bytes) : updateCRC16(0xFFFF, bytes);
}

void tTVRContentMap::verifySection(u32 section, std::span<const u8> image, tStatus2& status) const {
  const tEEPROMSection place = getSection(section, status);
  const u32 checksum = getChecksum(place, image, status);
  if (checksum == readBits(image, place.getChecksumAddress(), place.checksumSize, status)) return;
  constexpr i32 kResults[] = {200045, 200046, 200046, 200047, 200047, kStatusNotSupportedValue, kStatusNotSupportedValue};
  status.setCode(kResults[section], "kvovru");
}

u16 tTVRContentMap::readDeviceAreaWord(tStatus2& status) const {
  if (!layout) status.setCode(kErrorDeviceNotFound, "kvovru");
  return status.isFatal() ? 0 : layout->getFieldValue(kDeviceWord, status);
}

tEEPROMConstant tTVRContentMap::locateTableHeaderField(i32 field, tStatus2& status) const {
  const u32 number = getTableNumber(status);
  const u32 section = 2 * number - 1;
  const u32 start = getSection(section, status).start;
  if (status.isFatal()) return {};
  switch (field) {
    case kHeaderDate:
      return {start, 8, section};
    case kHeaderTemperature:
      return {start + 8, 1, section};
    case kHeaderValue: {
      const u32 value = layout->getTable(number, status).value;
      if (value != kAllOnes) return {value, 4, section};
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
  getSection(0, status);
  if (status.isFatal()) return {};
  const auto [address, size] = layout->getFieldLocation(text, status);
  return {address, size, 0};
}

tEEPROMConstant tTVRContentMap::locateCoefficient(const tCalibrationContext& context, tStatus2& status) const {
  const u32 section = 2 * getTableNumber(status);
  const tEEPROMSection constants = getSection(section, status);
  const tConstantPlace place = findConstant(product, context, constants.size, status);
  return status.isFatal() ? tEEPROMConstant() : tEEPROMConstant{constants.start + place.offset, place.size, section};
}

tEEPROMConstant tTVRContentMap::locateCoefficientBlock(tStatus2& status) const {
  const u32 section = 2 * getTableNumber(status);
  const tEEPROMSection constants = getSection(section, status);
  const tConstantPlace place = findCoefficientBlock(product, constants.size, status);
  return status.isFatal() ? tEEPROMConstant() : tEEPROMConstant{constants.start + place.offset, place.size, section};
}

u32 tTVRContentMap::parseChannelNumber(const tProductDescriptor& product, std::u16string_view name, tStatus2& status) {
  if (status.isFatal()) return 0;
  const auto begins = [&](std::u16string_view prefix) {
    return findCaseInsensitiveW(name.data(), name.size(), 0, prefix.data(), prefix.size()) == 0;
  };
  const tConstantFormat* format = product.calibration ? product.calibration->inputConstants : nullptr;
  const u32 kind = format ? format->kind : 0;
  constexpr u32 kNeutralChannel = 3, kFirstSensor = 8, kMaximumDigits = 9;
  if (kind == 6 && begins(u"neutral")) return kNeutralChannel;

  const std::size_t last = name.find_last_not_of(u"0123456789");
  const std::size_t first = last == name.npos ? name.npos : name.find_first_not_of(u'0', last + 1);
  const std::u16string_view digits = first == name.npos ? u"" : name.substr(first);
  if (last == name.npos || digits.size() > kMaximumDigits) {
    status.setCode(kStatusUnexpected, "kvovru");
    return 0;
  }
  u32 number = 0;
  for (const char16_t digit : digits) number = 10 * number + static_cast<u32>(digit - u'0');
  return kind == 7 && begins(u"_cjtemp") ? number + kFirstSensor : number;
}
}
