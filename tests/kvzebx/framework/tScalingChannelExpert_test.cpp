/*
 * Tests the scaling along a chain of channels and the check of limits that builds on it. Three
 * linear channels, chassis, module and sensor, are linked in both directions, and the module is
 * the one under test. Values are scaled from it to either end and back; then limits in volts are
 * refused, with a report in the units of the sensor. The expected numbers follow from the slopes
 * and offsets given in the fixture.
 */
#include "tScalingChannelExpert.h"
#include <gtest/gtest.h>
#include "kvviq/hostTest.h"

using namespace nKVHARLEK_1_0;
using namespace nKVOVX100;

namespace {
inline constexpr tAttributeHash kLimitKeys({kInputMinimum, kInputMaximum, kInputScaleName, kBridgeInitialVoltage});

class tLinearChannel : public tScalingChannelExpert {  // forward: slope * value + offset
 public:
  tLinearChannel(iTaskFacade* task, iChannelExpert* parent, f64 slope, f64 offset, tStatus2& status)
      : tScalingChannelExpert(u"force", task, parent, status), slope(slope), offset(offset) {
    // The base class gets the parent; this gives the parent its child, without which there is no
    // way from the module to the sensor.
    if (parent) parent->setChildChannelExpert(*this, status);
    attributes.initialize(task, kLimitKeys, status);
    attributes.add(std::tie(minimum, maximum, scaleName, initialVoltage), status);
  }
  f64 slope, offset;
  u32 preparationCount = 0;
  tAttribute<f64> minimum{kInputMinimum}, maximum{kInputMaximum}, initialVoltage{kBridgeInitialVoltage};
  tAttribute<tCIWString> scaleName{kInputScaleName};

 protected:
  f64 scaleForward(f64 value, u32, u32, u32* inverted, tStatus2&) override { return toggle(inverted), slope * value + offset; }
  f64 scaleBackward(f64 value, u32, u32, u32* inverted, tStatus2&) override { return toggle(inverted), (value - offset) / slope; }
  void prepareScaling(tStatus2& status) override {
    // Shows that the preparation runs once, however many values are scaled.
    ++preparationCount;
    tScalingChannelExpert::prepareScaling(status);
  }

 private:
  // Flips the flag, so two falling scales in a chain cancel. The pointer is used without a check
  // and must not be null.
  void toggle(u32* inverted) const { *inverted ^= slope < 0; }
};

struct tScalingChannelExpertTest : testing::Test {
  // The name leads the limit check to the sensor, which holds the user's values.
  tScalingChannelExpertTest() { task.setChannelExpert(u"force", &sensor); }
  f64 scale(f64 value, u32 mode) { return module.scaleValue(value, 0, mode, 0, &inverted, status); }
  // The user asked for a maximum in newtons, which the module has in volts; it can take -10 V to 10 V.
  i32 validate(f64 newtons, f64 volts, bool isInput = true) {
    sensor.minimum.setAllValues(-newtons, status);
    sensor.maximum.setAllValues(newtons, status);
    module.maximum.setAllValues(volts, status);
    refused.clear();
    module.validateMinMax(module.maximum, {-10.0, 10.0}, 1e-7, kInputMinimum, isInput, refused);
    return refused;
  }
  std::string_view getText() {
    // Kept in a member, because the view returned points into it; the next call replaces the text.
    text = refused.getDescription() ? refused.getDescription()->toText() : tNString();
    return text;
  }
  nHostTest::tTaskObject task;
  tStatus2 status, refused;
  tNString text;
  // The order matters: each channel needs its parent, and all of them the task and the status
  // above.
  tLinearChannel chassis{&task, nullptr, 0.5, 0.0, status}, module{&task, &chassis, 2.0, 1.0, status}, sensor{&task, &module, 100.0, 0.0, status};
  u32 inverted = 0;
};

TEST_F(tScalingChannelExpertTest, convertsAlongTheChainInBothDirections) {
  EXPECT_EQ(scale(3.0, 4), 3.0);
  EXPECT_EQ(module.preparationCount, 1u);
  // 2 * 3 + 1 = 7 in the module, then 100 * 7 = 700 in the sensor.
  EXPECT_EQ(scale(3.0, kFromHereToEnd), 700.0);
  // Backward through the module, (3 - 1) / 2 = 1, then the chassis, 1 / 0.5 = 2.
  EXPECT_EQ(scale(3.0, kFromHereToStart), 2.0);
  // Forward through the chassis, 0.5 * 3 = 1.5, then the module, 2 * 1.5 + 1 = 4.
  EXPECT_EQ(scale(3.0, kFromStartToHere), 4.0);
  // 300 / 100 = 3 in the sensor, then (3 - 1) / 2 = 1 in the module.
  EXPECT_EQ(scale(300.0, kFromEndToHere), 1.0);
  EXPECT_EQ(inverted, 0u);
  sensor.slope = -100.0;
  EXPECT_EQ(scale(3.0, kFromHereToEnd), -700.0);
  EXPECT_EQ(inverted, 1u);
  EXPECT_EQ(module.preparationCount, 1u);
  status.setCode(-1, "test");
  // Under an error the value comes back unscaled.
  EXPECT_EQ(scale(3.0, kFromHereToEnd), 3.0);
}

TEST_F(tScalingChannelExpertTest, reportsLimitsInTheUsersUnits) {
  // Exceeds 10 V by 5e-8, which the tolerance of 1e-7 allows.
  EXPECT_EQ(validate(1000.0, 10.0 + 5e-8), 0);
  EXPECT_EQ(validate(2000.0, 20.0), -200077);
  // The range of 10 V either way becomes 10 * 100 = 1000 in the sensor's units.
  EXPECT_EQ(getText(), "166=property 6109, 36=2000, 152=-1000, 153=1000\n");
  sensor.initialVoltage.setAndCommit(nKVVIQ200::kStateUser, 0.25, status);
  EXPECT_EQ(validate(2000.0, 20.0), -201398);
  EXPECT_EQ(getText(), "166=property 6109, 36=2000, 152=-1000, 153=1000\n166=property 6125, 83=0.25\n");
}

TEST_F(tScalingChannelExpertTest, namesTheOtherLimitWhenTheScaleFalls) {
  sensor.slope = -100.0;
  EXPECT_EQ(validate(2000.0, 20.0), -200077);
  // With a falling scale the 20 V belong to -2000, which the user gave as the minimum, so the
  // report names that property.
  EXPECT_EQ(getText(), "166=property 6110, 36=-2000, 152=-1000, 153=1000\n");
  sensor.slope = 0.0;
  // A slope of 0 can't be inverted and has a code of its own.
  EXPECT_EQ(validate(2000.0, 20.0), -200357);
}

TEST_F(tScalingChannelExpertTest, explainsAValueThatOnlyTheScaleMakesTooLarge) {
  // 500 lies within the 1000 that 10 V stand for; just the 20 V are too much, so the user's number
  // alone wouldn't explain the refusal.
  EXPECT_EQ(validate(500.0, 20.0), -200535);
  EXPECT_EQ(getText(), "43=property 6109, 83=500");
  EXPECT_EQ(validate(5.0, 20.0), -200536);
  sensor.scaleName.setAllValues(u"Load cell", status);
  EXPECT_EQ(validate(500.0, 20.0), -200537);
  EXPECT_EQ(getText(), "43=property 6109, 36=500, 115=1000, 116=-1000, 145=\"Load cell\"");
}

TEST_F(tScalingChannelExpertTest, needsTheTasksChannel) {
  task.setChannelExpert(u"force", nullptr);
  EXPECT_EQ(validate(2000.0, 20.0), kStatusNullReference);
  module.validateMinMax(module.maximum, {f64k(), 10.0}, 1e-7, kInputMinimum, true, status);
  EXPECT_EQ(status, -213706);
}
}
