/*
 * Checks three steps between a product and a stored calibration value: choosing the limits of the
 * range that a context names, choosing the number format, and converting a value to the type of
 * its field. Rows are compared by address, so a test tells exactly which one was picked and not
 * merely that the contents agree.
 */
#include "constantLimits.h"
#include <gtest/gtest.h>
#include "eepromFields.h"
#include "testProducts.h"

using namespace nHostTest;
using namespace nKVOVR100;
using nKVJOK100::tValue;

TEST(constantLimits, areThoseOfTheRangeThatAContextNames) {
  const tProductVariant bank(0x7940, 0x7940);
  const auto rows = bank.calibration.ranges->limits;
  tStatus2 status;
  nKVWEZ110::tCalibrationContext context;
  // A context that names no range gets the limits of the first row.
  const auto* limits = findLimits(bank.product, context, status);
  ASSERT_EQ(limits, &rows[0].value);
  EXPECT_EQ(std::tuple(limits->nominalOffset, limits->nominalGain), std::tuple(8388608.0, 5592405.0));
  // This high end is off by 0.00000005 and still matches row 1 once the low end is set too. The
  // low end of -0.078 further down is off by 0.000125, which is too much.
  context.setValue(kInputRangeHigh, 0.07812505, status);
  EXPECT_EQ(findLimits(bank.product, context, status), &rows[0].value);  // half a range names none
  context.setValue(kInputRangeLow, -0.078125, status);
  EXPECT_EQ(findLimits(bank.product, context, status), &rows[1].value);
  const tConstantRange calibrated = findFormat(bank.product, status);
  ASSERT_EQ(status, 0);
  EXPECT_EQ(calibrated.format->gainExponent, -6);

  context.setValue(kInputRangeLow, -0.078, status);
  EXPECT_EQ(findLimits(bank.product, context, status), nullptr);
  EXPECT_EQ(status, -50003);
  tProductDescriptor uncalibrated = bank.product;
  // A product without calibration is reported with a code of its own, apart from that of an
  // unknown range.
  uncalibrated.calibration = nullptr;
  EXPECT_EQ(findLimits(uncalibrated, context, status.clear()), nullptr);
  EXPECT_EQ(status, -50004);
  EXPECT_EQ(findFormat(tTestProducts::getModule(), status.clear()).format, nullptr);
  EXPECT_EQ(status, -50150);
}

TEST(constantFormat, ofAModuleWithoutAVoltageRangeIsThatOfItsLastQuantity) {
  using nKVOVRLP100::tCalRanges;
  static constexpr tScaledDecimalRange kAmperes{{-20, -3, kCurrentQuantity}, {20, -3, kCurrentQuantity}},
      kOhms{{0, 0, kResistanceQuantity}, {400, 0, kResistanceQuantity}};
  static constexpr tCalRanges::tEntry<tCalRanges::tFormat> kFormats[] = {{&kAmperes, {-9, -15}}, {&kOhms, {-6, -9}}};
  static constexpr tCalRanges kRanges{{}, kFormats};
  tCurrentRecord current;
  current.range = &kAmperes;
  tResistanceRecord resistance;  // names no range: its limits choose one
  // 390 is not the end of a range. It lies within the 0 to 400 of `kOhms`, which is therefore
  // chosen.
  resistance.maximum = 390;
  tFrontEndRecord frontEnd{.current = &current};
  const tInputRecord input{.frontEnd = &frontEnd};
  const tCalibrationRecord calibration{.ranges = &kRanges};
  const tProductDescriptor product{.analogInput = &input, .calibration = &calibration};

  tStatus2 status;
  EXPECT_EQ(findFormat(product, status).format, &kFormats[0].value);
  // `product` reaches `frontEnd` through pointers, so this change takes effect without building it
  // anew. Resistance then goes before current.
  frontEnd.resistance = &resistance;
  EXPECT_EQ(findFormat(product, status).format, &kFormats[1].value);
}

template <class T>
static std::pair<T, i32> store(f64 value, u32 fieldType) {
  tStatus2 status;
  // Starts at 0, the value that the refused cases below expect to find.
  tValue<T> holder(0);
  storeTypedConstant(value, fieldType, holder, status);
  return {holder.get(), status.getCode()};
}

// Fractions are cut toward zero: -7.9 gives -7 and 65535.5 gives 65535. The holder may be wider
// than the field, as with an `i32` for `kI16`. Refusals differ in their code: `kI24` gives -89000
// and the field type 8 gives -50003.
TEST(aTypedConstant, isStoredAsItsFieldHasIt) {
  EXPECT_EQ(store<f32>(0.1, kF32), std::pair(0.1f, 0));
  EXPECT_EQ(store<i16>(-7.9, kI16), std::pair(i16{-7}, 0));
  EXPECT_EQ(store<i32>(-7.9, kI16), std::pair(-7, 0));
  EXPECT_EQ(store<u16>(65535.5, kU16), std::pair(u16{65535}, 0));
  EXPECT_EQ(store<u32>(4e9, kU32), std::pair(4000000000u, 0));
  EXPECT_EQ(store<u32>(1, kI24), std::pair(0u, -89000));
  EXPECT_EQ(store<u32>(1, 8), std::pair(0u, -50003));
}
