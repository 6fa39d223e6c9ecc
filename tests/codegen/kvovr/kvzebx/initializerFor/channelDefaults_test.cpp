/*
 * Checks the defaults of input and cold-junction channels against the product tables. A channel
 * record is applied to a set of test attributes, which then show the value that was set and which
 * others would be accepted. The tests cover chosen channels in detail, all inputs of a span of
 * products for success alone, and records that must be refused. The last test makes a range
 * initializer by its class name and checks the thermistor settings.
 */
#include <gtest/gtest.h>

#include "errorCodes.h"
#include "kvvux/tClass.h"
#include "tProductDescriptor.h"
#include "tTestAttributes.h"

namespace {
constexpr const char* kSensorRanges = "nKVOVX100::nOVP4420CJTempSensor::tSensorChannelARI";

i32 apply(const tChannelRecord& channel, iAttributeProvider& expert) {
  tStatus2 status;
  applyDefaults(channel, expert, status);
  return status;
}
// The product must be in the table, since the result is dereferenced without a look at `status`.
// The reference points into the descriptor, so test cases can hold on to its records.
const tChannelTable& channelsOf(u32 productNumber) {
  i32 status = 0;
  return *findProductDescriptor(productNumber, status)->channels;
}

TEST(channelDefaults, dependOnWhatTheChannelIsWiredTo) {
  struct tCase {
    const tChannelRecord& channel;
    i32 usage;
    const char16_t* sensor;
    f64 sensorValue;
  };
  // The two thermocouple inputs belong to one product but have different sensors and values, 0.232
  // and 0.296, so a default set for the whole product would fail.
  for (const tCase& one :
       {tCase{channelsOf(0x7944).analogInputs[0], kVoltage, u"", 0}, tCase{channelsOf(0x7942).analogInputs[3], kStrainGage, u"", 0},
        tCase{channelsOf(0x7940).analogInputs[4], kThermocouple, u"_cjtemp1", 0.232},
        tCase{channelsOf(0x7940).analogInputs[7], kThermocouple, u"_cjtemp0", 0.296}, tCase{channelsOf(0x7940).coldJunctions[1], kVoltage, u"", 0}}) {
    SCOPED_TRACE(testing::PrintToString(std::u16string(one.channel.name)));
    tTestAttributes expert(kInputUsage, kColdJunctionChannel, kSensorValue, kSensorClass);
    ASSERT_EQ(apply(one.channel, expert), 0);
    EXPECT_EQ(expert[kInputUsage].getCoercedValue(), one.usage);
    EXPECT_EQ(expert[kColdJunctionChannel].getCoercedValue(), one.sensor);
    EXPECT_EQ(expert[kSensorValue].getCoercedValue(), one.sensorValue);
    EXPECT_EQ(expert[kSensorClass].getCoercedValue().empty(), *one.channel.sensorClass == 0);
    // The sensor value is fixed by the wiring: a number such as 1.0, which none of these cases
    // expects, must be refused.
    EXPECT_FALSE(expert.accepts(kSensorValue, 1.0));
  }
}

TEST(channelDefaults, areThereForEveryInput) {
  // Built without keys, so only the returned status is examined.
  tTestAttributes expert;
  for (u32 productNumber = 0x7940; productNumber <= 0x7945; ++productNumber)
    for (const auto& list : {channelsOf(productNumber).analogInputs, channelsOf(productNumber).coldJunctions})
      for (const tChannelRecord& channel : list) EXPECT_EQ(apply(channel, expert), 0) << productNumber;

  // A copy, so that the changes below do not touch the product's table, which the other tests
  // share.
  tChannelRecord stranger = channelsOf(0x7940).analogInputs[4];
  // The sensor's name is a known one and its value is off by only 0.0000001, yet the record must
  // be refused: a near match does not count.
  const tChannelSensor otherSensor{u"_cjtemp1", 0.2320001};
  stranger.sensor = &otherSensor;
  EXPECT_EQ(apply(stranger, expert), kErrorProductNotInTable);
  stranger.sensor = nullptr;
  EXPECT_EQ(apply(stranger, expert), kErrorProductNotInTable);
}

TEST(channelDefaults, giveColdJunctionsTheirThermistor) {
  tStatus2 status;
  auto* ranges = nKVVUX100::newInstanceAs<nKVVIQ200::iAttributeRangeInitializer>(kSensorRanges, status);
  ASSERT_EQ(status, 0);
  tTestAttributes expert(kThermistor4193, kExcitationValue, kInputMaximum);
  ranges->initializeAttributeRanges(expert, status);
  // The results are in `expert`, so the initializer can be deleted before they are checked.
  nKVVUX100::deleteObject(ranges, status);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(expert[kThermistor4193].getCoercedValue(), 28000.0);
  EXPECT_FALSE(expert.accepts(kExcitationValue, 2.4));
  EXPECT_TRUE(expert.accepts(kInputMaximum, 85.0));
}
}
