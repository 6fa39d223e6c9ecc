/*
 * Checks that variants and test products behave in the tables, in calibration images, in attribute
 * setters and while a chassis opens. Most tests build a world around a chassis and modules, act on
 * its hardware or on a task, and compare values or statuses. Added products and worlds are scoped
 * objects, so each must outlive the calls that look it up.
 */
#include "testProducts.h"
#include <gtest/gtest.h>
#include "eepromFields.h"
#include "tDefault.h"
#include "tHiddenTask.h"
#include "tTVRContentMap.h"
#include "tTestWorld.h"
#include "tTwoSegmentChassis.h"

namespace nHostTest {
namespace {
using nKVOVR100::tTVRContentMap;

TEST(aProductVariant, keepsTheDefaultsOfItsModel) {
  // Copied before the variant is added, because the same look-up afterwards is meant to find the
  // variant's defaults.
  const tAttributeDefaults model = *findDefaults(0x7940);
  const tProductVariant bank(0x7940, 0x7940);
  const tAddedProduct added{bank.product, bank.defaults};
  const tAttributeDefaults& found = *findDefaults(0x7940);
  // Comparing addresses rather than contents shows that the variant still uses the model's own
  // arrays.
  EXPECT_EQ(found.channelAI.data(), model.channelAI.data());
  EXPECT_EQ(found.timingAI.data(), model.timingAI.data());
  EXPECT_FALSE(tTwoSegmentChassis::get().defaults.timingAI.empty());
}

// Offset and gain of the last channel, from an image whose checksums are right.
std::pair<f64, f64> readConstants(u32 productNumber, const tVector<u8>& image, i32 calibrationKind) {
  const tProductDescriptor& product = tTestProducts::get(productNumber).product;
  tStatus2 status;
  tTVRContentMap contents(calibrationKind, false, {}, product);
  contents.load(image, status);
  // One status runs through loading, the five section checks and both reads, and is tested once at
  // the end.
  for (u32 section = 0; section <= 4; ++section) contents.verifySection(section, image, status);
  const auto read = [&](i32 kind, u32 type) {
    nKVWEZ110::tCalibrationContext context;
    context.setValue(kPhysicalChannel, u"Dev1Bank1/ao3", status);
    context.setValue(kConstantKind, kind, status);
    return readField(image, contents.locateCoefficient(context, status).address, type, status);
  };
  const tConstantFormat& format = *product.calibration->outputConstants;
  const std::pair constants(read(kOffset, format.offsetType), read(kGain, format.gainType));
  // Four channels with one coefficient each: 4 * 2 = 8 for the plain module, 4 * 3 = 12 for the
  // delta-sigma one.
  EXPECT_EQ(contents.locateCoefficientBlock(status).size, 4 * product.analogOutput->coefficientSize);
  EXPECT_EQ(status, 0);
  return constants;
}

TEST(theOutputModules, haveNominalConstantsOrThoseOfATest) {
  const struct {
    u32 product, coefficientSize;
    f64 gain;
  } modules[] = {{tTestProducts::kModule, 2, 305176}, {tTestProducts::kDeltaSigmaModule, 3, 1192}};
  for (const auto& [product, coefficientSize, gain] : modules) {
    tTestWorld world(tTestProducts::kChassis, {product});
    // A reference, so the reads after `setEEPROM` see the new image.
    const tVector<u8>& image = world.hardware.getModule(world.modules[0]).eeprom;
    EXPECT_EQ(readConstants(product, image, kExternalCalibration), std::pair(0.0, gain));
    // Only the fourth entry, ao3, is filled, and the external and self sets differ, so a read from
    // the wrong channel or set can't match. The negative offset also shows that the sign survives
    // both coefficient sizes.
    world.setEEPROM(world.modules[0], makeEEPROMImage(product, makeCalibrationData({{}, {}, {}, {-3000, 300000}}, 4, coefficientSize),
                                                      makeCalibrationData({{}, {}, {}, {1500, 310000}}, 4, coefficientSize)));
    EXPECT_EQ(readConstants(product, image, kExternalCalibration), std::pair(-3000.0, 300000.0));
    EXPECT_EQ(readConstants(product, image, kSelfCalibration), std::pair(1500.0, 310000.0));
  }
}

TEST(theTestProducts, takeOnlyNumbersAndNoNegativeWaits) {
  using namespace nKVQYAI100;
  // NaN compares false with every bound, so a check that only asks whether a value is too low or
  // too high would let it through.
  constexpr f64 kNoNumber = std::numeric_limits<f64>::quiet_NaN();
  const tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule});
  const struct {
    const char16_t* channel;
    i32 type, usage;
    void (*set)(tTask*, const tVector<tCIWString>&, u32, const f64&, tStatus2&);
    u32 id;
    f64 value;
  } rows[] = {{u"ctr0", kCounterInput, kCountEdges, setTaskChannelAttribute<f64>, kSharedInputLevel, kNoNumber},
              {u"ctr0", kCounterInput, kFrequency, setTaskChannelAttribute<f64>, kCounterTimeout, kNoNumber},
              {u"ctr0", kCounterInput, kCountEdges, setTaskTimingAttribute<f64>, kConvertDelay, kNoNumber},
              {u"ctr0", kCounterInput, kCountEdges, setTaskTimingAttribute<f64>, kConvertRate, kNoNumber},
              {u"ctr0", kCounterInput, kCountEdges, setTaskDeviceAttribute<f64>, kInputWaitTime, -1},
              {u"port0/line0", kDigitalOutput, kLineOutput, setTaskChannelAttribute<f64>, kModuleLineFilterWidth, kNoNumber},
              {u"port0/line0", kDigitalInput, kLineInput, setTaskDeviceAttribute<f64>, kInputWaitTime, -1},
              {u"port0/line0", kDigitalOutput, kLineOutput, setTaskDeviceAttribute<f64>, kOutputWaitTime, -1},
              {u"ao0", kAnalogOutput, kVoltage, setTaskDeviceAttribute<f64>, kOutputWaitTime, -1}};
  // Each row gets its own task and status, so one refused value can't affect the next row.
  for (const auto& row : rows) {
    tStatus2 status;
    tHiddenTask task(u"", u"", status);
    task.addChannels(tWString(u"Dev1Bank1/") + row.channel, row.type, row.usage, status);
    // Stops here if the channel can't be added; otherwise that error could be taken for the
    // setter's.
    ASSERT_EQ(status, 0);
    row.set(task.get(), {}, row.id, row.value, status);
    EXPECT_EQ(status, -200077) << row.id;
  }
}

TEST(theChassisWithTwoSegments, leavesNothingBehindWhicheverRequestOfItsBringUpFails) {
  constexpr i32 kFailure = -50999;
  const tManualClock clock;
  const tTwoSegmentChassis added;
  // The first pass fails request n alone, the second n and all that follow. With n = 3 and five
  // requests, that is 3 only, then 3, 4 and 5.
  for (const bool isLasting : {false, true})
    for (u32 n = 1;; ++n) {
      tTestWorld world(tTwoSegmentChassis::kProduct, {0x7944});  // its end checks what was lent
      const tRecorder recorder;
      world.hardware.failNthRequest(n, kFailure, isLasting);
      world.hardware.open(world.status);
      const auto& requests = recorder.getRequests();
      // The loop ends once opening finishes before request n comes. If opening takes 12 requests,
      // n = 1 to 12 each fail one and n = 13 succeeds with 12 recorded. The lower bound on n keeps
      // the test from passing after hardly any requests.
      if (!world.hardware.hasNthRequestCome()) {
        EXPECT_EQ(world.status, 0);
        EXPECT_EQ(requests.size(), n - 1);
        EXPECT_GT(n, 10u);
        break;
      }
      ASSERT_GE(requests.size(), n);
      // `requests` counts from 0 but n from 1, hence i - 1. A failure anywhere else would mean
      // that the injected error wasn't the only one.
      for (u32 i = 1; i <= requests.size(); ++i) ASSERT_EQ(requests[i - 1].result == kFailure, i == n || (isLasting && i > n)) << n << " " << i;
      // Closing must also work after an opening that failed partway, before the world's end makes
      // its check.
      world.hardware.close(world.status);
    }
}
}
}
