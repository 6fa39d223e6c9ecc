#include "tLM50CalibrationTemperature.h"
#include <gmock/gmock.h>
#include "kvqyai/hostTest.h"
#include "tAICalibrationTaskManager.h"
#include "tTestWorld.h"

using namespace nKVOVR100;
using namespace nHostTest;
using testing::ElementsAre;

namespace {
struct tMillivolts : iCalibrationTemperatureDataScaler {
  f64 scale(f64 raw, tStatus2&) override { return raw / 1000; }
};

class aBoardTemperature : public testing::Test {
 protected:
  aBoardTemperature() {
    addPlainChannels(u"Dev1Bank1", u"ai0:1");
    calibration.hasBoardSensor = true;
    product.calibration = &calibration;
    module.product = &product;
    takeTaskCalls();
  }
  f64 measure() { return tLM50CalibrationTemperature(module, u"", scaler).getTemperature(status.clear()); }

  tStatus2 status;
  tTestWorld world{0x7941, {0x7940}};
  tDeviceIdentity module = identifyDevice(world.modules[0], u"", status);
  tProductDescriptor product = *module.product;
  tCalibrationRecord calibration = *product.calibration;
  tMillivolts scaler;
};
}

TEST_F(aBoardTemperature, isMeasuredByATaskOfItsOwn) {
  const struct { f64 raw, temperature; } cases[] = {{750, 25}, {500, 0}, {400, -10}};
  for (const auto& [raw, temperature] : cases) {
    const tPlainSamples samples(raw);
    EXPECT_NEAR(measure(), temperature, 1e-12);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(getTaskCount(), 0u);
  }
  EXPECT_THAT(takeTaskCalls(), testing::IsSupersetOf({"1 create", "1 channel Dev1Bank1/ai0 10322 10100", "1 set 6165 2.5", "1 set 6166 -2.5",
                                                      "1 set 100 10050", "1 set 6379 941200", "1 set 4880 1000"}));
}

TEST_F(aBoardTemperature, isNotInventedWhenItCannotBeMeasured) {
  const struct {
    u64 sampleCount;
    i32 result, status;
  } cases[] = {{999, 0, -200697}, {999, -200010, -201188}, {0, -200361, -201188}, {0, -50150, -50150}};
  for (const auto& [sampleCount, result, code] : cases) {
    const tPlainSamples samples(750, sampleCount, result);
    takeTaskCalls();
    EXPECT_EQ(measure(), 0.0);
    EXPECT_EQ(status, code);
    EXPECT_EQ(getTaskCount(), 0u);
    EXPECT_THAT(takeTaskCalls(), testing::Contains(testing::HasSubstr(" stop")));
  }
  calibration.hasBoardSensor = false;  // as on all banks of the family
  EXPECT_EQ(measure(), 0.0);
  EXPECT_EQ(status, -200338);
  module.isSimulated = true;
  EXPECT_EQ(measure(), 0.0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(tLM50CalibrationTemperature().getTemperature(status), 0.0);
  EXPECT_EQ(status, kStatusNullReference);
}

TEST_F(aBoardTemperature, comesFromTheChannelBehindTheCodes) {
  static constexpr tInternalChannel kChannels[] = {{u"_external_channel"}, {u"_boardTemperature", 257, 264}};
  static constexpr tScaledDecimalRange kRange{{-10}, {10}};
  tFrontEndRecord frontEnd = *product.analogInput->frontEnd;
  frontEnd.internalChannels = kChannels;
  tInputRecord input = *product.analogInput;
  input.frontEnd = &frontEnd;
  product.analogInput = &input;
  tAICalibrationTaskManager manager(module, u"");
  const tRawMeasurement measurement{.positiveInput = 257, .negativeInput = 264, .range = kRange, .samplesPerChannel = 3};
  manager.configureChannels(measurement, {0, 1}, status);
  EXPECT_THAT(takeTaskCalls(), testing::Contains("1 set 8600 _boardTemperature").Times(2));
  const tPlainSamples samples(-7);
  EXPECT_THAT(manager.readChannelMeans(status), ElementsAre(-7, -7));
  manager.configureChannels(measurement, {1}, status);
  EXPECT_EQ(getTaskCount(), 1u);
  EXPECT_THAT(manager.readChannelMeans(status), ElementsAre(-7));
  EXPECT_EQ(status, 0);

  manager.configureChannels(measurement, {0, 8}, status);  // there are eight
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_TRUE(manager.readChannelMeans(status.clear()).empty());
  EXPECT_EQ(status, kStatusUnexpected);
  EXPECT_THAT(takeTaskCalls(), testing::Contains("3 stop"));
  input.channelCount = 1;  // then the channel itself is behind them
  addPlainChannels(u"Dev1Bank1", u"_boardTemperature");
  manager.configureChannels(measurement, {0}, status.clear());
  EXPECT_THAT(takeTaskCalls(), testing::Contains("4 channel Dev1Bank1/_boardTemperature 10322 10100"));
  EXPECT_EQ(status, 0);
}

TEST_F(aBoardTemperature, canBeReadAsCodesOfEitherWidth) {
  tAICalibrationTaskManager manager(module, u"");
  const tPlainSamples samples(-7);
  const struct {
    u32 width;
    bool isSigned;
    f64 mean;
  } cases[] = {{2, true, -7}, {2, false, 0xFFF9}, {4, true, -7}, {4, false, 0xFFFFFFF9}};
  for (const auto& [width, isSigned, mean] : cases) {
    manager.setSampleWidth(width, status);
    manager.configureChannels({.range = *module.product->analogInput->frontEnd->ranges->ranges.front(), .samplesPerChannel = 3, .isSigned = isSigned},
                              {0, 1}, status);
    EXPECT_THAT(manager.readChannelMeans(status), ElementsAre(mean, mean));
  }
  manager.setSampleWidth(2, status);
  i16 codes[7] = {};
  EXPECT_EQ(manager.readRaw(codes, status), 3u);
  EXPECT_THAT(codes, ElementsAre(-7, -7, -7, -7, -7, -7, 0));
  EXPECT_EQ(status, 0);

  manager.setSampleWidth(3, status);
  EXPECT_EQ(status, kStatusNotSupportedValue);
  EXPECT_EQ(manager.getSampleWidth(status.clear()), 2u);
  manager.destroyTask(status);
  EXPECT_TRUE(manager.readChannelMeans(status).empty());
  EXPECT_EQ(status, kStatusNullReference);
}
