/*
 * Runs the content map over simulated EEPROM images of three products. A map is built for a
 * product, loads an image once, and then tells where constants, header fields and sections lie;
 * setting `calibrationKind` on a loaded map selects the table it answers for. The tests compare
 * those places with the values in the image, damage single bytes to provoke the checksum warnings,
 * and feed in truncated and randomly altered images.
 */
#include "tTVRContentMap.h"
#include <gtest/gtest.h>
#include <random>
#include "eepromFields.h"
#include "errorCodes.h"
#include "kernel/tSimulatedHardware.h"

using namespace nKVOVR100;

namespace {
const tProductDescriptor& findProduct(u32 number) {
  i32 status = 0;
  return *findProductDescriptor(number, status);
}

// Contexts for all constants of a bank
tVector<tCalibrationContext> listConstants(const tProductDescriptor& product, tStatus2& status) {
  // Three bridges, three excitations and two kinds give 18 contexts for each channel, while
  // resistance and range stay fixed.
  tVector<tCalibrationContext> contexts;
  for (const tChannelRecord& channel : product.channels->analogInputs)
    for (const i32 bridge : {kFullBridge, kHalfBridge, kQuarterBridge})
      for (const f64 excitation : {3.0, 5.0, 10.0})
        for (const i32 kind : {kOffset, kGain}) {
          tCalibrationContext context;
          context.setValue(kPhysicalChannel, channel.name, status);
          context.setValue(kBridgeConfiguration, bridge, status);
          context.setValue(kExcitationValue, excitation, status);
          context.setValue(kBridgeResistance, 350.0, status);
          context.setValue(kInputRangeHigh, 1.0, status);
          context.setValue(kInputRangeLow, -1.0, status);
          context.setValue(kConstantKind, kind, status);
          contexts.push_back(context);
        }
  return contexts;
}
}

class tEveryBank : public testing::TestWithParam<u32> {
 protected:
  const tProductDescriptor& product = findProduct(GetParam());
  tVector<u8> image = nHostTest::makeEEPROMImage(GetParam());
  tStatus2 status;
};

TEST_P(tEveryBank, hasItsConstantsWhereTheMapSays) {
  tTVRContentMap map(kSelfCalibration, false, {}, product);
  map.load(image, status);
  const tConstantFormat& format = *product.calibration->inputConstants;
  for (const i32 kind : {kSelfCalibration, kExternalCalibration}) {
    // Changed without loading again, as the image holds both tables: self-calibration in section 4
    // and external calibration in section 2.
    map.calibrationKind = kind;
    for (const tCalibrationContext& context : listConstants(product, status)) {
      const bool isGain = context.getValue(kConstantKind, status) == kGain;
      const tEEPROMConstant place = map.locateCoefficient(context, status);
      EXPECT_EQ(place.section, kind == kSelfCalibration ? 4u : 2u);
      // The gains listed share one raw value and the offsets another, so a gain taken for an
      // offset shows at once.
      EXPECT_EQ(readField(image, place.address, isGain ? format.gainType : format.offsetType, status), isGain ? 5592405 : 8388608);
    }
  }
  for (u32 section = 0; section < 5; ++section) map.verifySection(section, image, status);
  EXPECT_EQ(status, 0);
  // 1 is neither of the two kinds, so there is no table whose extent could be given.
  map.calibrationKind = 1;
  map.getTableExtent(status);
  EXPECT_EQ(status, -200157);
}

TEST_P(tEveryBank, warnsOfDamage) {
  tTVRContentMap map(kSelfCalibration, false, {}, product);
  map.load(image, status);
  // Indexed by section: 1 and 2 share a warning, and so do 3 and 4.
  constexpr i32 kWarnings[] = {200045, 200046, 200046, 200047, 200047};
  for (u32 section = 0; section < std::size(kWarnings); ++section) {
    const tEEPROMSection place = map.getSection(section, status);
    // Takes the first byte of the section, the last one before the checksum and the checksum
    // itself, the edges where a range that is off by one would show.
    for (const u32 address : {place.start, place.getChecksumAddress() - 1, place.getChecksumAddress()}) {
      image[address] ^= 0x10;
      map.verifySection(section, image, status);
      EXPECT_EQ(status, kWarnings[section]) << address;
      status.clear();
      // Flipping the same bit again restores the byte, so each round starts from an intact image.
      image[address] ^= 0x10;
    }
  }
}

// Whatever an image holds: nothing outside of it is read, and no constant lies outside of it.
TEST_P(tEveryBank, survivesAnyImage) {
  // Seeded with the product number, so a failing run can be repeated exactly.
  std::mt19937 random(GetParam());
  const tVector<tCalibrationContext> contexts = listConstants(product, status);
  ASSERT_EQ(status, 0);
  const auto examine = [&](const tVector<u8>& damaged) {
    tStatus2 loading;
    tTVRContentMap map(kSelfCalibration, false, {}, product);
    map.load(damaged, loading);
    // Goes past section 4, the last one, because the map has to cope with numbers that name no
    // section.
    for (u32 section = 0; section < 7; ++section) {
      tStatus2 own;
      map.verifySection(section, damaged, own);
    }
    // A fresh status, so that a failed load does not carry over into the lookup.
    tStatus2 own;
    const tEEPROMConstant place = map.locateCoefficient(contexts[random() % contexts.size()], own);
    // Reads what the map points to, at most 8 bytes, since the place has to lie inside even a
    // damaged image.
    readBits(damaged, place.address, std::min(place.size, 8u), own);
    return !loading.isFatal();
  };
  // Tries each length short of the whole image, beginning with an empty one.
  for (std::size_t size = 0; size < image.size(); ++size) examine(tVector<u8>(image.begin(), image.begin() + static_cast<std::ptrdiff_t>(size)));
  u32 parsedCount = 0;
  for (u32 i = 0; i < 10000; ++i) {
    tVector<u8> damaged = image;
    // Overwrites zero to seven bytes, anywhere in the image for an even `i` and within the first
    // 140 bytes for an odd one, so that half of the rounds concentrate on the start.
    for (u32 count = random() % 8; count > 0; --count) damaged[random() % (i % 2 ? 140 : damaged.size())] = static_cast<u8>(random());
    parsedCount += examine(damaged);
  }
  // Makes sure that enough images get through `load`, as the lookups would otherwise hardly be
  // exercised.
  EXPECT_GT(parsedCount, 1000u);
}
INSTANTIATE_TEST_SUITE_P(, tEveryBank, testing::Values(0x7940, 0x7942, 0x7944));

TEST(tTVRContentMap, findsFieldsAndTexts) {
  tStatus2 status;
  tTVRContentMap map(kExternalCalibration, false, {}, findProduct(0x7940));
  map.load(nHostTest::makeEEPROMImage(0x7940), status);
  EXPECT_EQ(map.locateTableHeaderField(kHeaderTemperature, status).address, 96u);
  EXPECT_EQ(map.locateTableHeaderField(kHeaderValue, status).address, 97u);
  // From here on the same kind of request is answered from the self-calibration table, so the
  // header date lies at 170 while the external header fields were at 96 and 97.
  map.calibrationKind = kSelfCalibration;
  EXPECT_EQ(map.locateTableHeaderField(kHeaderDate, status).address, 170u);
  EXPECT_EQ(map.getTableExtent(status).size, 13u + 2 + 66 + 1);
  EXPECT_EQ(map.locateCalibrationInfoField(kSecondPassword, status).address, 50u);
  EXPECT_EQ(map.locateCalibrationInfoField(kPassword, status).address, 60u);
  EXPECT_EQ(status, 0);
  map.locateCalibrationInfoField(14693, status);
  EXPECT_EQ(status, kStatusNotSupportedValue);
  map.verifySection(5, {}, status.clear());
  EXPECT_EQ(status, kErrorDeviceNotFound);
  // A map takes one image only: a second `load` is refused even though the image is intact.
  map.load(nHostTest::makeEEPROMImage(0x7940), status.clear());
  EXPECT_EQ(status, kStatusUnexpected);
}
