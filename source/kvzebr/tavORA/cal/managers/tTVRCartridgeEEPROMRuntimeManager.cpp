/*
 * Keeps a byte image of a calibration EEPROM and a map that finds sections, header fields, texts
 * and constants in it, and converts between those bytes and typed values. Opening fills the image
 * and checks the layout; reads take their values from the image, refreshed from the device first
 * if asked. Immediate writes of values renew the checksum of their section at once, while batched
 * ones leave that to commitWrites. Writes note the old bytes first, so undoWrites can put them
 * back until endUpdate drops the list. The map is null after a failed layout, too, so code must
 * test it before use.
 */
#include "tTVRCartridgeEEPROMRuntimeManager.h"
#include <bit>
#include <ranges>
#include "eepromFields.h"
#include "lists.h"
#include "lookups.h"
#include "numbers.h"
#include "times.h"

KV_REGISTER_CLASS(nKVOVR100::tTVRCartridgeEEPROMRuntimeManager);

namespace nKVOVR100 {
using nKVJOK100::tValue;

constexpr u32 kSectionsInUse = 5;  // a third table is only read
// Section numbers as the map counts them. Sections 0 and 3 have no name here: 0 is passed as a
// plain number, and 3 is reached by the loops over all sections.
constexpr u32 kExternalHeader = 1, kExternalConstants = 2, kSelfConstants = 4;

void tTVRCartridgeEEPROMRuntimeManager::readContents(tStatus2& status) {
  load(status);
  if (!status.isFatal()) {
    const u32 size = getEEPROMSize(status);
    if (!status.isFatal()) image.resize(size);
    image.checkAllocation(status);
    readEEPROMImage(image, status);
    tLocalStatus own(status);
    // The access ends here even if the image could not be read.
    endUpdate(own);
  }
  tLocalStatus layout(status);
  if (!status.isFatal()) findSections(layout);
  // Whoever wants only bytes can work without a layout, so its errors are dropped, but a lack of
  // memory still counts. The map is null by then, which also skips the verification below.
  if ((getRuntimeOptions() & kForBytesOnly) && layout != kStatusNoMemory && layout.isFatal()) layout.clear();
  if (contents && hasSections()) verifySections(layout);
}

void tTVRCartridgeEEPROMRuntimeManager::findSections(tStatus2& status) {
  contents.reset(newObject<tTVRContentMap>(status, calibrationKind, skipsLayout(), device, *product));
  if (contents) contents->load(image, status);
  // The checksums themselves are dropped. Computing them makes a section that does not fit the
  // image fail here, before other code relies on its place.
  for (u32 section = 0; section < kSectionsInUse && hasSections() && !status.isFatal(); ++section)
    contents->getChecksum(contents->getSection(section, status), image, status);
  if (status.isFatal()) contents.reset();
}

void tTVRCartridgeEEPROMRuntimeManager::closeRuntime(tStatus2& status) {
  tZEBEEPROMRuntimeManager::closeRuntime(status);
  image = tVector<u8>();  // also forgets a lack of memory, which would fail every later opening
  contents.reset();
}

void tTVRCartridgeEEPROMRuntimeManager::endUpdate(tStatus2& status) {
  tZEBEEPROMRuntimeManager::endUpdate(status);
  overwritten.clear();
}

void tTVRCartridgeEEPROMRuntimeManager::setCalibrationKind(u32 kind, tStatus2& status) {
  // Both copies must change: findSections builds a new map from the member at each commit, and
  // would otherwise bring the old kind back.
  if (!status.isFatal() && contents) contents->calibrationKind = calibrationKind = static_cast<i32>(kind);
}

// Tries an opening and reports whether it went through without a fatal status; a checksum warning
// alone does not make it false. A runtime that is already open is refused, since the closing here
// would end it.
bool tTVRCartridgeEEPROMRuntimeManager::checkCalibrationArea(tStatus2& status) {
  if (runtime) status.setCode(kStatusNotSupportedValue, "kvovru");
  if (status.isFatal()) return false;
  openRuntime(status);
  closeRuntime(status);
  return !status.isFatal();
}

void tTVRCartridgeEEPROMRuntimeManager::recordAccess(u32 address, std::span<const u8> bytes, tStatus2& status) {
  // The sum has 64 bits because an address near the top of the u32 range would wrap and pass the
  // test. An access past the image but within the EEPROM enlarges the image: with 256 bytes of 512
  // held, two bytes at 300 end at 302, so it grows to 512.
  const u64 end = u64{address} + bytes.size();
  if (end > image.size()) {
    if (end > product->eeprom->size) status.setCode(kErrorBeyondEEPROM, "kvovru");
    if (status.isFatal()) return;
    image.resize(product->eeprom->size);
    image.checkAllocation(status);
  }
  if (!status.isFatal()) std::ranges::copy(bytes, image.begin() + address);
}

// The checksum of constants has one byte, so it fits one in 256 mixtures of old and new ones. Before it would, it is changed: a table whose
// writing is cut off must never pass for good. One that equals the other table is no mixture, but a copy that is complete.
void tTVRCartridgeEEPROMRuntimeManager::keepChecksumWrong(u32 address, std::span<const u8> bytes, tStatus2& status) {
  if (!contents || !hasSections() || (getRuntimeOptions() & kForBytesOnly)) return;
  for (const u32 section : {kExternalConstants, kSelfConstants}) {
    const tEEPROMSection place = contents->getSection(section, status);
    // The unsigned difference tests both ends at once. With start 100 and size 20, address 119
    // gives 19 and is inside, 120 gives 20 and is outside, and 90 wraps to a huge number.
    if (status.isFatal() || address - place.start >= place.size) continue;
    tVector<u8> next = image;
    next.checkAllocation(status);
    if (status.isFatal()) return;
    std::ranges::copy(bytes.first(std::min(bytes.size(), next.size() - address)), next.begin() + address);
    const u8 stored = image[place.getChecksumAddress()];
    // Nothing needs to be done if the bytes change nothing, if the stored checksum will not fit
    // the new contents anyway, or if both tables will then be equal.
    if (next == image || contents->getChecksum(place, next, status) != stored || areConstantsEqual(next, 0)) continue;
    // The spoilt checksum goes out before the new bytes, so it must not fit the present contents
    // either. If 0x5A is stored and would fit the new bytes, 0x5B is written, or 0x58 if the
    // present bytes add up to 0x5B.
    const bool fitsNow = contents->getChecksum(place, image, status) == (stored ^ 1u);
    writeEEPROMByte(kWriteBatched, place.getChecksumAddress(), stored ^ (fitsNow ? 2 : 1), status);
  }
}

// A request that fails may have reached the EEPROM all the same, so its bytes count as overwritten, too.
void tTVRCartridgeEEPROMRuntimeManager::writeBytes(tEEPROMWrite request, u32 address, std::span<const u8> bytes, tStatus2& status) {
  // This has to come before the request itself: afterwards the device could already hold a mixture
  // that fits its checksum.
  if (request == kWriteBatched) keepChecksumWrong(address, bytes, status);
  const u64 end = std::min<u64>(u64{address} + bytes.size(), image.size());
  // The old values must be taken before the request goes out, while the image still has them.
  // Bytes past the end of the image are not noted, so undoWrites cannot restore them.
  for (u32 i = address; i < end; ++i) append(overwritten, tOldByte{i, image[i]}, status);
  tZEBEEPROMRuntimeManager::writeBytes(request, address, bytes, status);
}

void tTVRCartridgeEEPROMRuntimeManager::undoWrites(tStatus2& status) {
  const tVector<tOldByte> undone = std::exchange(overwritten, {});
  // Going backwards leaves the oldest value in a byte that was written twice: 5 overwritten by 7
  // and then 9 is noted as 5, 7, and gets back 7, then 5. The base method is called directly, so
  // that undoing neither fills the list again nor touches checksums.
  for (const auto& [address, value] : undone | std::views::reverse)
    tZEBEEPROMRuntimeManager::writeBytes(kWriteBatched, address, std::span(&value, 1), status);
}

// Reads for the sake of the image; the local bytes are dropped. `step` must be from 1 to 8, the
// size of the buffer, and divide `size`, or the last read goes past the field.
void tTVRCartridgeEEPROMRuntimeManager::refresh(u32 address, u32 size, u32 step, tStatus2& status) {
  u8 bytes[8];
  for (u32 i = 0; i < size; i += step) readBytes(address + i, std::span(bytes, step), status);
}

// Checksums
void tTVRCartridgeEEPROMRuntimeManager::verifySections(tStatus2& status) {
  if (!contents) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  contents->verifySection(0, image, status);
  bool isRepairable = false;
  const tChecksumRepair* repair = product->eeprom->checksumRepair;
  // A wrong header checksum is forgiven only if the product has a repair record, the device word
  // is not above its limit, and the stored checksum is exactly the one in the record.
  if (status == kWarningHeaderChecksum && repair && contents->readDeviceAreaWord(status) <= repair->highestDeviceWord) {
    const tEEPROMSection header = contents->getSection(0, status);
    isRepairable = readBits(image, header.getChecksumAddress(), header.checksumSize, status) == repair->headerChecksum;
    if (isRepairable && status == kWarningHeaderChecksum) status.clear();
  }
  // While defaults may be present, the end is 4, so the constants of the self-calibration, section
  // 4, are left out.
  const u32 end = mayHoldDefaults ? kSelfConstants : kSectionsInUse;
  for (u32 section = 1; section < end; ++section) contents->verifySection(section, image, status);
  // Any other warning prevents the repair, because renewing all the checksums would make a damaged
  // section look whole.
  if (!isRepairable || status != 0) return;
  beginUpdate(status);
  renewAllChecksums(status);
  commitWrites(status);
  tLocalStatus own(status);
  endUpdate(own);
}

bool tTVRCartridgeEEPROMRuntimeManager::isDamaged(u32 section) const {
  tStatus2 found;
  if (contents && hasSections()) contents->verifySection(section, image, found);
  return found != 0;
}

bool tTVRCartridgeEEPROMRuntimeManager::isExternalTableDamaged() const { return isDamaged(kExternalHeader) || isDamaged(kExternalConstants); }
bool tTVRCartridgeEEPROMRuntimeManager::areConstantsDamaged(u32 kind) const {
  return isDamaged(kind == kExternalCalibration ? kExternalConstants : kSelfConstants);
}
// False if a table does not fit into `bytes`, if the sizes differ, or if `offset` is not below
// both sizes; an empty remainder thus never counts as equal.
bool tTVRCartridgeEEPROMRuntimeManager::areConstantsEqual(std::span<const u8> bytes, u32 offset) const {
  const auto getConstants = [&](u32 section) {
    tStatus2 found;
    const tEEPROMSection place = contents ? contents->getSection(section, found) : tEEPROMSection();
    return place.getChecksumAddress() <= bytes.size() ? bytes.subspan(place.start, place.size) : std::span<const u8>();
  };
  const auto external = getConstants(kExternalConstants), self = getConstants(kSelfConstants);
  return std::min(external.size(), self.size()) > offset && std::ranges::equal(external.subspan(offset), self.subspan(offset));
}

void tTVRCartridgeEEPROMRuntimeManager::updateSectionChecksum(u32 section, tEEPROMWrite request, tStatus2& status) {
  const tEEPROMSection place = contents->getSection(section, status);
  const u32 address = place.getChecksumAddress(), checksum = contents->getChecksum(place, image, status);
  // A checksum that is already right costs no write.
  if (readBits(image, address, place.checksumSize, status) == checksum) return;
  // The high byte comes first, and a short checksum takes the last byte only: 0x1234 goes out as
  // 12 34 with two bytes, and 0x005A as 5A with one.
  const u8 bytes[] = {static_cast<u8>(checksum >> 8), static_cast<u8>(checksum)};
  writeBytes(request, address, std::span(bytes).last(place.checksumSize), status);
}

void tTVRCartridgeEEPROMRuntimeManager::renewAllChecksums(tStatus2& status) {
  for (u32 section = 0; section < kSectionsInUse && contents && hasSections(); ++section) updateSectionChecksum(section, kWriteBatched, status);
}

bool tTVRCartridgeEEPROMRuntimeManager::isWritten(const tEEPROMSection& section) const {
  // An address before the section wraps to a large number and fails the comparison, too.
  return std::ranges::any_of(overwritten, [&](const tOldByte& old) { return old.address - section.start < section.size; });
}

// Elsewhere the checksums stay, so that they go on to tell of damage.
void tTVRCartridgeEEPROMRuntimeManager::commitWrites(tStatus2& status) {
  if (contents && hasSections() && !status.isFatal()) {
    // A layout that the batch has spoilt does not stop the commit: the map is then null, the loop
    // does nothing, and the bytes go out without new checksums. Only a lack of memory is passed
    // on.
    tStatus2 layout;
    findSections(layout);  // single bytes may have changed where they lie, or spoilt that
    if (layout == kStatusNoMemory) status.merge(layout);
    for (u32 section = 0; section < kSectionsInUse && contents; ++section)
      if (isWritten(contents->getSection(section, status))) updateSectionChecksum(section, kWriteBatched, status);
  }
  // Last, so that the checksums added above belong to the same batch as the data.
  tZEBEEPROMRuntimeManager::commitWrites(status);
}

void tTVRCartridgeEEPROMRuntimeManager::commit(tStatus2& status) {
  if (status.isFatal()) return;
  commitWrites(status);
  // Set even if the commit failed, since some of the bytes may have reached the EEPROM.
  isImagePending = true;
}

void tTVRCartridgeEEPROMRuntimeManager::copyExternalToSelfCalibration(tStatus2& status) {
  if (!contents) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  // The extent of a table depends on the kind set in the map, so the kind is switched for each
  // query and put back before anything can return.
  const i32 presentKind = std::exchange(contents->calibrationKind, kExternalCalibration);
  const tEEPROMSection external = contents->getTableExtent(status);
  contents->calibrationKind = kSelfCalibration;
  const tEEPROMSection self = contents->getTableExtent(status);
  contents->calibrationKind = presentKind;

  tVector<u8> bytes(status.isFatal() ? 0 : external.size);
  bytes.checkAllocation(status);
  readEEPROMBlock(bytes, external.start, status);
  // The shorter table sets the limit: of 40 external bytes, 32 go into a self-calibration table of
  // 32. The checksums follow in commitWrites.
  for (u32 i = 0; i < std::min(external.size, self.size) && !status.isFatal(); ++i) writeEEPROMByte(kWriteBatched, self.start + i, bytes[i], status);
  commitWrites(status);
}

// Values
struct tTVRCartridgeEEPROMRuntimeManager::tField {
  enum { kDate, kTemperature, kText, kConstant } kind = kConstant;
  tEEPROMConstant place;
  u32 key = 0;  // of a text
};

// Header fields are tried first, then texts, and whatever is left is taken for a constant. A field
// comes back even with a fatal status, so callers must check that before they use the place.
tTVRCartridgeEEPROMRuntimeManager::tField tTVRCartridgeEEPROMRuntimeManager::locate(const tCalibrationContext& context, tStatus2& status) const {
  if (!contents) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  u32 header = 0;
  if (deduceCalibrationModeFromAttributes([&](u32 id) { return context.hasKey(id); }, header)) {
    if (header == kHeaderValue) status.setCode(kStatusNotSupportedValue, "kvovru");
    return {header == kHeaderDate ? tField::kDate : tField::kTemperature, contents->locateTableHeaderField(static_cast<i32>(header), status)};
  }
  if (context.hasKey(kTextField)) {
    const i32 key = context.getValue(kTextField, status);
    return {tField::kText, contents->locateCalibrationInfoField(key, status), static_cast<u32>(key)};
  }
  const tEEPROMConstant constant = contents->locateCoefficient(context, status);
  // storeConstant and fetchConstant work with 32 bits and four bytes, and rely on this limit.
  if (constant.size > sizeof(u32)) status.setCode(kStatusNotSupportedValue, "kvovru");  // a block of them
  return {tField::kConstant, constant};
}

void tTVRCartridgeEEPROMRuntimeManager::writeValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) {
  if (status.isFatal()) return;
  store(context, value, kWriteNow, status);
  isImagePending = true;
}
void tTVRCartridgeEEPROMRuntimeManager::writeCalibrationValue(const tCalibrationContext& context, const iValue& value, tStatus2& status) {
  store(context, value, kWriteBatched, status);
}
void tTVRCartridgeEEPROMRuntimeManager::readValue(const tCalibrationContext& context, iValue& value, tStatus2& status) {
  fetch(context, value, true, status);
}
void tTVRCartridgeEEPROMRuntimeManager::readCachedValue(const tCalibrationContext& context, iValue& value, tStatus2& status) {
  fetch(context, value, false, status);
}

void tTVRCartridgeEEPROMRuntimeManager::store(const tCalibrationContext& context, const iValue& value, tEEPROMWrite request, tStatus2& status) {
  const tField field = locate(context, status);
  if (status.isFatal()) return;
  const u32 address = field.place.address;
  switch (field.kind) {
    case tField::kDate: {  // whole seconds
      tFixed64x64 time = tValue<tJZTimeAbsolute>(value, status).get();
      constexpr tFixed64x64 kLatest(std::numeric_limits<i64>::max()), kEarliest(std::numeric_limits<i64>::min());
      roundFixed64x64ToInteger(kToNearestEven, kLatest, kEarliest, time, status);
      // The EEPROM has the most significant byte first, so the seconds are swapped before they are
      // written; readBits gives them back in the right order.
      writeEEPROMU64(request, address, __builtin_bswap64(static_cast<u64>(time.seconds)), status);
      break;
    }
    case tField::kTemperature:
      writeEEPROMByte(request, address, truncateTo<u8>(tValue<f64>(value, status).get()), status);
      break;
    case tField::kText:
      // Returns past the checksum update below, because writeInfoField does its own.
      return writeInfoField(field.key, tValue<tCIWString>(value, status).get(), request, status);
    case tField::kConstant:
      storeConstant(field.place, value, request, status);
  }
  // A batched value leaves its checksum to commitWrites, which finds the section by the
  // overwritten bytes.
  if (request == kWriteNow) updateSectionChecksum(field.place.section, request, status);
}

void tTVRCartridgeEEPROMRuntimeManager::fetch(const tCalibrationContext& context, iValue& value, bool isFromDevice, tStatus2& status) {
  const tField field = locate(context, status);
  if (status.isFatal()) return;
  const auto [address, size, section] = field.place;
  if (field.kind == tField::kText) return value.assign(tValue<tCIWString>(readInfoFieldFrom(field.key, isFromDevice, status)), status);
  if (field.kind == tField::kConstant) return fetchConstant(field.place, value, isFromDevice, status);
  // A wrong checksum only leaves a warning beside the value. It is judged by the image as it was
  // before the refresh.
  contents->verifySection(section, image, status);
  if (isFromDevice) refresh(address, size, size, status);
  const u64 bits = readBits(image, address, size, status);
  if (status.isFatal()) return;
  // Dates are whole seconds without a fraction. A temperature is one signed byte: 0xFB becomes
  // -5.0.
  if (field.kind == tField::kDate)
    value.assign(tValue<tJZTimeAbsolute>(tFixed64x64(static_cast<i64>(bits))), status);
  else
    value.assign(tValue<f64>(static_cast<i8>(bits)), status);
}

// Constants of one size come in values of several types; three bytes fill the low ones of a 32-bit value.
template <class tTry>
static bool tryTypes(u32 size, const tTry& attempt, tStatus2& status) {
  // The first type that the value accepts ends the search, so the order matters where a value
  // would take several.
  switch (size) {
    case 1:
      return attempt(u8()) || attempt(i8());
    case 2:
      return attempt(u16()) || attempt(i16());
    case 3:
      return attempt(u32()) || attempt(i32());
    case 4:
      return attempt(u32()) || attempt(i32()) || attempt(f32());
  }
  status.setCode(kStatusNotSupportedValue, "kvovru");
  return false;
}
// The unsigned integer as wide as T, since std::bit_cast needs equal sizes: u32 for f32, u8 for
// i8.
template <class T>
using tBitsOf = std::conditional_t<sizeof(T) == 1, u8, std::conditional_t<sizeof(T) == 2, u16, u32>>;

bool tTVRCartridgeEEPROMRuntimeManager::keepsConstantsInMemoryOrder() const {
  return product->calibration && (product->calibration->layout & kConstantsInMemoryOrder);
}

void tTVRCartridgeEEPROMRuntimeManager::storeConstant(const tEEPROMConstant& place, const iValue& value, tEEPROMWrite request, tStatus2& status) {
  u32 bits = 0;
  const auto take = [&]<class T>(T) {
    // Each attempt has its own status, so that a type that does not fit leaves no error behind
    // when a later one does.
    tStatus2 own;
    const tValue<T> typed(value, own);
    bits = std::bit_cast<tBitsOf<T>>(typed.get());
    return !own.isFatal();
  };
  if (!tryTypes(place.size, take, status)) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;

  u8 bytes[4];
  const bool isReversed = keepsConstantsInMemoryOrder();
  // With the usual order the high byte comes first: an i16 of -2 is 0xFFFE and gives FF FE, in
  // memory order FE FF. Of three bytes, 0x00123456 gives 12 34 56, and the top byte is lost.
  for (u32 i = 0; i < place.size; ++i) bytes[i] = static_cast<u8>(bits >> 8 * (isReversed ? i : place.size - 1 - i));
  // Three bytes go out one at a time, just as fetchConstant reads them.
  if (place.size == 3)
    for (u32 i = 0; i < 3; ++i) writeEEPROMByte(request, place.address + i, bytes[i], status);
  else
    writeBytes(isReversed ? kWriteBatched : request, place.address, std::span(bytes, place.size), status);
}

void tTVRCartridgeEEPROMRuntimeManager::fetchConstant(const tEEPROMConstant& place, iValue& value, bool isFromDevice, tStatus2& status) {
  const bool isReversed = keepsConstantsInMemoryOrder();
  // Constants in memory order come from the image even when the device is asked for, unless they
  // have three bytes.
  if (isFromDevice && (!isReversed || place.size == 3)) refresh(place.address, place.size, place.size == 3 ? 1 : place.size, status);
  u32 bits = static_cast<u32>(readBits(image, place.address, place.size, status));
  if (status.isFatal()) return;
  // Swapping all 32 bits leaves the constant at the top, so it is shifted down by the unused
  // bytes. The bytes 34 12 are read as 0x3412, swapped to 0x12340000, and shifted by 16 to 0x1234.
  if (isReversed) bits = __builtin_bswap32(bits) >> 8 * (4 - place.size);
  const auto give = [&]<class T>(T) {
    tStatus2 own;
    value.assign(tValue<T>(std::bit_cast<T>(static_cast<tBitsOf<T>>(bits))), own);
    return !own.isFatal();
  };
  if (!tryTypes(place.size, give, status)) status.setCode(kStatusNoInterface, "kvovru");
}

// Texts: a fixed number of characters, two bytes each, and the product's terminator
static u32 getTextLength(const tInformationTypeRecord* texts, u32 key, tStatus2& status) {
  // A key below kInfoText wraps to a large number, so the one range check catches it as well.
  const u32 field = key - static_cast<u32>(kInfoText);
  if (!texts || field >= std::size(texts->lengths)) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? 0 : texts->lengths[field];
}

void tTVRCartridgeEEPROMRuntimeManager::writeInfoField(u32 key, const tWString& text, tEEPROMWrite request, tStatus2& status) {
  if (!contents) status.setCode(kStatusUnexpected, "kvovru");
  text.checkAllocation(status);
  if (status.isFatal()) return;
  const tEEPROMConstant place = contents->locateCalibrationInfoField(static_cast<i32>(key), status);
  const tInformationTypeRecord* texts = product->calibration->informationType;
  const u32 length = getTextLength(texts, key, status);
  if (texts && texts->encoding != 0) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  const auto write = [&](u32 index, u16 character) { writeEEPROMU16(request, place.address + 2 * index, __builtin_bswap16(character), status); };
  // The whole field is written, so nothing of a longer old text remains. With a length of 4, "AB"
  // is filled up with two NULs and "ABCDE" loses its E.
  for (u32 i = 0; i < length; ++i) write(i, i < text.size() ? text[i] : u'\0');
  // The terminator lies behind the fixed characters: with a length of 4, at byte 8 of the field.
  if (texts->hasTerminator) write(length, texts->terminator);
  if (request == kWriteNow) updateSectionChecksum(place.section, request, status);
}

tWString tTVRCartridgeEEPROMRuntimeManager::readInfoFieldFrom(u32 key, bool isFromDevice, tStatus2& status) {
  if (!contents) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  const tEEPROMConstant place = contents->locateCalibrationInfoField(static_cast<i32>(key), status);
  const u32 length = getTextLength(product->calibration->informationType, key, status);
  if (status.isFatal()) return {};
  contents->verifySection(place.section, image, status);
  // Only the characters are fetched, two bytes each; the terminator is neither read nor checked.
  if (isFromDevice) refresh(place.address, 2 * length, 1, status);
  tWString text;
  for (u32 i = 0; i < length; ++i) text.push_back(static_cast<char16_t>(readBits(image, place.address + 2 * i, 2, status)));
  text.checkAllocation(status);
  return text;
}
}
