/*
 * Checks that a scaler fetches its calibration constants from the simulated device at the first
 * `scale`, keeps them afterwards, and fetches them again if the first attempt failed. The product
 * it scales for is put together from altered copies of an existing product's records.
 */
#include "tTVRCartridgeTemperatureDataScaler.h"
#include <gtest/gtest.h>
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;

TEST(tTVRCartridgeTemperatureDataScaler, readsItsConstantsOnce) {
  tStatus2 status;
  tTestWorld world(0x7941, {0x7940});
  // A module whose constants are told apart by their range, as those of a temperature sensor are.
  static constexpr tScaledDecimalRange kRange{{-10}, {10}};
  // The device holds the raw gain 5592405 and offset 8388608. The exponents -6 and -2 make them
  // 5.592405 and 83886.08, and the offset enters with its sign turned.
  static constexpr nKVOVRLP100::tCalRanges::tEntry<nKVOVRLP100::tCalRanges::tFormat> kFormats[] = {{&kRange, {-2, -6}}};
  static constexpr nKVOVRLP100::tCalRanges kRanges{{}, kFormats};
  const tProductDescriptor& product = *findProductDescriptor(0x7940, status);
  static constexpr tConstantFormat kFormat{.isOffsetNegated = true, .gainType = 6, .offsetType = 6};
  // The copied records are linked to each other by address, so these locals have to outlive
  // `added`.
  tCalibrationRecord calibration = *product.calibration;
  calibration.inputConstants = &kFormat;
  calibration.layout = 0b1101101;
  calibration.ranges = &kRanges;
  tFrontEndRecord frontEnd = *product.analogInput->frontEnd;
  frontEnd.voltage = {{-10, 10}, &kRange};
  tInputRecord input = *product.analogInput;
  input.frontEnd = &frontEnd;
  tProductDescriptor sensing = product;
  sensing.calibration = &calibration;
  sensing.analogInput = &input;
  const tAddedProduct added(sensing, {});

  const auto makeScaler = [&] { return tTVRCartridgeTemperatureDataScaler(std::make_unique<tDriverProxy>(world.modules[0], status), sensing); };
  auto scaler = makeScaler();
  EXPECT_DOUBLE_EQ(scaler.scale(2.0, status), 2 * 5.592405 - 83886.08);
  // Recording starts after the first `scale`, so an empty list shows that the second one sent
  // nothing.
  const tRecorder recorder;
  EXPECT_DOUBLE_EQ(scaler.scale(0.0, status), -83886.08);
  EXPECT_EQ(recorder.listRequests(), "");
  EXPECT_EQ(status, 0);

  bool hasFailed = true;
  // Fails the first request, then the second and so on, until a round needs fewer requests than
  // the number set to fail.
  for (u32 request = 1; hasFailed; ++request) {  // a failure leaves nothing that passes for the constants
    auto another = makeScaler();
    world.hardware.failNthRequest(request, -50405);
    another.scale(2.0, status);
    hasFailed = world.hardware.hasNthRequestCome();
    world.hardware.failNthRequest(0, 0);
    EXPECT_EQ(status, hasFailed ? -50405 : 0);
    EXPECT_DOUBLE_EQ(another.scale(2.0, status.clear()), 2 * 5.592405 - 83886.08) << request;
    EXPECT_EQ(status, 0);
  }

  // The sign is taken from the record at each call and not kept with the constants, so the same
  // scaler follows the change.
  calibration.isTemperatureNegated = true;
  EXPECT_DOUBLE_EQ(scaler.scale(0.0, status), 83886.08);
  calibration.inputConstants = nullptr;
  EXPECT_EQ(scaler.scale(1.0, status), 0.0);
}
