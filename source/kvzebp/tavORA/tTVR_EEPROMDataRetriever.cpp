#include "tTVR_EEPROMDataRetriever.h"
#include <algorithm>
#include "eepromFields.h"
#include "errorCodes.h"
#include "tError.h"

namespace nKVOVP100 {
constexpr i32 kErrorBeyondImage = -50010;

tTVRVectorEEPROMData::tTVRVectorEEPROMData(const tVector<u8>& image, tStatus2& status) : image(image) {
  this->image.checkAllocation(status);
  if (image.empty()) status.setCode(kStatusUnexpected, "kvovru");
}

void tTVRVectorEEPROMData::read(u32 offset, u32 count, u8* buffer, tStatus2& status) const {
  if (u64{offset} + count > image.size()) status.setCode(kErrorBeyondImage, "kvovru");
  if (!buffer) status.setCode(kStatusNullReference, "kvovru");
  if (!status.isFatal()) std::copy_n(image.begin() + offset, count, buffer);
}

// The only layout of images, and the versions of their calibration area
constexpr u16 kKnownLayout = 0x101, kFirstSignature = 0x3A29, kLastSignature = 0xC5D7;
constexpr u32 kLayoutAddress = 20, kHeaderSize = 48, kFirstTable = 40;

struct tTableLayout {  // offsets from the start of the table; all ones: it has none
  u32 value, headerChecksum, data;
};
constexpr tTableLayout kShortTable{kAllOnes, 9, 11}, kLongTable{9, 13, 15};
struct tCalibrationLayout {
  u16 version;
  const tTableLayout* tables[3];
};
constexpr tCalibrationLayout kCalibrationLayouts[] = {{0x101, {&kShortTable, &kShortTable}},
                                                      {0x102, {&kLongTable, &kLongTable}},
                                                      {0x103, {&kLongTable, &kLongTable, &kShortTable}}};

enum tArea : u32 { kHeader, kDeviceArea, kChecksumArea, kCalibrationArea, kTable1, kTable2, kTable3 };
struct tFieldPlace {
  tEEPROMField field;
  tArea area;
  u32 offset;  // of a table: its checksum
};
constexpr tFieldPlace kFieldPlaces[] = {{kHeaderChecksum, kChecksumArea, 0},
                                        {kDataSize, kCalibrationArea, 36},
                                        {kCalibrationChecksum, kCalibrationArea, 38},
                                        {kCalibrationVersion, kCalibrationArea, 0},
                                        {kWord4, kHeader, 4},
                                        {kLayoutWord, kHeader, 20},
                                        {kSecondSignature, kChecksumArea, 2},
                                        {kTable2Checksum, kTable2, 0},
                                        {kTable1Checksum, kTable1, 0},
                                        {kDeviceAreaAddress, kHeader, 22},
                                        {kDeviceAreaSize, kDeviceArea, 0},
                                        {kWord10, kHeader, 10},
                                        {kDescriptorSize, kDeviceArea, 8},
                                        {kDeviceWord, kDeviceArea, 2},
                                        {kProductWord, kHeader, 6},
                                        {kDeviceWord4, kDeviceArea, 4},
                                        {kTable3Checksum, kTable3, 0},
                                        {kSignature, kHeader, 2},
                                        {kChecksumAreaAddress, kDeviceArea, 6},
                                        {kWord8, kHeader, 8}};

tTVR_EEPROMDataRetriever::tTVR_EEPROMDataRetriever(const iTVR_EEPROMData* image, bool skipsLayout, const tGUID& device, tStatus2& status)
    : image(image), skipsLayout(skipsLayout), device(device) {
  if (!image) status.setCode(kStatusUnexpected, "kvovru");
}

void tTVR_EEPROMDataRetriever::setUnsupportedLayoutError(tStatus2& status) const {
  if (!status.isFatal()) tError(kErrorDeviceNotFound).value(device, kUsageDevice).raise(status);
}

u16 tTVR_EEPROMDataRetriever::readU16(u32 offset, tStatus2& status) const {
  u8 bytes[2] = {};
  if (image)
    image->read(offset, 2, bytes, status);
  else
    setUnsupportedLayoutError(status);
  return static_cast<u16>(status.isFatal() ? 0 : bytes[0] << 8 | bytes[1]);
}

void tTVR_EEPROMDataRetriever::parseLayout(tStatus2& status) {
  if (status.isFatal() || skipsLayout) return;
  layout = {};
  const u16 known = readU16(kLayoutAddress, status);
  if (known != kKnownLayout) setUnsupportedLayoutError(status);
  if (status.isFatal()) return;
  layout.starts[kHeader] = 0;
  layout.starts[kDeviceArea] = getFieldValue(kDeviceAreaAddress, status);
  layout.starts[kChecksumArea] = getFieldValue(kChecksumAreaAddress, status);
  layout.productNumber = getFieldValue(kProductWord, status);
  if (layout.starts[kDeviceArea] > kHeaderSize) findTables(status);
  verifyHeader(status);
  if (status.isFatal()) layout = {};
}

void tTVR_EEPROMDataRetriever::findTables(tStatus2& status) {
  const u16 version = readU16(kHeaderSize, status);
  const auto known = std::ranges::find(kCalibrationLayouts, version, &tCalibrationLayout::version);
  if (status.isFatal() || known == std::end(kCalibrationLayouts)) return;
  layout.starts[kCalibrationArea] = kHeaderSize;
  const u32 dataSize = getFieldValue(kDataSize, status);
  u32 start = kHeaderSize + kFirstTable;
  for (u32 i = 0; i < std::size(known->tables) && known->tables[i]; ++i) {
    const tTableLayout& table = *known->tables[i];
    const u32 data = start + table.data;
    layout.tables[i] = {start, table.value == kAllOnes ? kAllOnes : start + table.value, start + table.headerChecksum, data, data + dataSize};
    start = data + dataSize + 1;
  }
}

u16 tTVR_EEPROMDataRetriever::addToChecksum(u16 checksum, u32 offset, u32 size, tStatus2& status) const {
  tVector<u8> bytes(size);
  bytes.checkAllocation(status);
  image->read(offset, size, bytes.data(), status);
  return updateCRC16(checksum, bytes);
}

void tTVR_EEPROMDataRetriever::verifyHeader(tStatus2& status) const {
  if (getFieldValue(kSignature, status) == kFirstSignature && getFieldValue(kSecondSignature, status) == kLastSignature) {
    constexpr u32 kFirstChecked = 2;
    u16 checksum = addToChecksum(kFirstCRC16, kFirstChecked, kHeaderSize - kFirstChecked, status);
    const u16 size = getFieldValue(kDeviceAreaSize, status);
    if (size > 0) checksum = addToChecksum(checksum, layout.starts[kDeviceArea], size, status);
    if (checksum == getFieldValue(kHeaderChecksum, status)) return;
  }
  setUnsupportedLayoutError(status);
}

u32 tTVR_EEPROMDataRetriever::getFieldAddress(u32 field, tStatus2& status) const {
  if (status.isFatal()) return 0;
  if (const auto* place = std::ranges::find(kFieldPlaces, field, &tFieldPlace::field); place != std::end(kFieldPlaces)) {
    if (place->area >= kTable1) return getTable(place->area - kTable1 + 1, status).headerChecksum;
    if (layout.starts[place->area] != kAllOnes) return layout.starts[place->area] + place->offset;
  }
  setUnsupportedLayoutError(status);
  return 0;
}

tCalibrationTable tTVR_EEPROMDataRetriever::getTable(u32 number, tStatus2& status) const {
  const bool exists = number - 1 < std::size(layout.tables) && layout.tables[number - 1].start != kAllOnes;
  if (!exists) setUnsupportedLayoutError(status);
  return status.isFatal() ? tCalibrationTable() : layout.tables[number - 1];
}

// In two early products the descriptor's size may take one byte only; the descriptor then begins a byte earlier.
bool tTVR_EEPROMDataRetriever::hasByteSize(tStatus2& status) const {
  constexpr u16 kEarlyProducts[] = {0x70A4, 0x70A5};
  const bool isEarly = std::ranges::count(kEarlyProducts, layout.productNumber) != 0;
  return isEarly && readU16(getFieldAddress(kDescriptorSize, status), status) > 0xFF;
}

u16 tTVR_EEPROMDataRetriever::getFieldValue(u32 field, tStatus2& status) const {
  const u16 value = readU16(getFieldAddress(field, status), status);
  if (field == kDeviceAreaSize && hasByteSize(status)) return static_cast<u16>(value - 1);
  if (field == kDescriptorSize && hasByteSize(status)) return value >> 8;
  return value;
}

tEEPROMPlace tTVR_EEPROMDataRetriever::getFieldLocation(u32 text, tStatus2& status) const {
  constexpr u32 kTextSize = 10;
  constexpr u32 kTextOffsets[] = {2, 0, 12, 22};
  if (text == kDescriptorText) {
    const u32 address = getFieldAddress(kDescriptorSize, status) + (hasByteSize(status) ? 1 : 2);
    return {address, getFieldValue(kDescriptorSize, status)};
  }
  if (text >= std::size(kTextOffsets)) setUnsupportedLayoutError(status);
  const u32 area = getFieldAddress(kCalibrationVersion, status);
  return status.isFatal() ? tEEPROMPlace() : tEEPROMPlace{area + kTextOffsets[text], kTextSize};
}
}
