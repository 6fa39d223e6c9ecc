#include "capabilityLookups.h"
#include <gmock/gmock.h>
#include "errorCodes.h"
#include "tAIFrontEndIntervalConstraintAlgorithm.h"

namespace nKVHARLEK_1_0 {
namespace {
using nKVOVRLP100::tAIFrontEndIntervalConstraintAlgorithm, nKVOVRLP100::tCalRanges, nKVOVRLP100::tDiscreteSampleRateCaps;
using testing::ElementsAre;

constexpr tConversionMode kModes[] = {{.code = 3, .step = 1, .rate = 10}, {.code = 4, .step = 4, .rate = 100}, {.code = 5, .step = 8, .rate = 1000}};

TEST(capabilityLookups, fitCountsToSteps) {
  tStatus2 status;
  EXPECT_EQ(findLargestStepWithinLimit(kModes, 12, 10, status), &kModes[1]);  // 10 becomes 10, 12 and 16
  EXPECT_EQ(findSmallestStepRecord(kModes, status), &kModes[0]);
  EXPECT_EQ(findCapsRecordByID(kModes, 5, status), &kModes[2]);
  EXPECT_EQ(findFirstRecordForRate(kModes, 12, 10, 100 + 1e-8, status), &kModes[1]);
  EXPECT_EQ(status.getCode(), 0);
  EXPECT_FALSE(findFirstRecordForRate(kModes, 12, 10, 101, status));  // the fast one needs 16
  EXPECT_EQ(status.getCode(), kErrorFirmwareNotInTable);
}

TEST(capabilityLookups, keepHugeCountsHuge) {  // rounded up they exceed 32 bits
  tStatus2 status;
  EXPECT_EQ(findLargestStepWithinLimit(kModes, kAllOnes, kAllOnes, status), &kModes[0]);
  EXPECT_EQ(status.getCode(), 0);
}

TEST(capabilityLookups, stopAtAModeWithoutRate) {
  static constexpr tConversionMode kWithoutRate[] = {{.code = 1, .step = 1}, {.code = 2, .step = 1, .rate = 1000}};
  tStatus2 status;
  EXPECT_FALSE(findFirstRecordForRate(kWithoutRate, 10, 1, 5, status));
  EXPECT_EQ(status.getCode(), 0);
}

TEST(capabilityLookups, mapADCTimingModes) {
  tStatus2 status;
  for (const i32 mode : {16097, 14713, 14714, 14712, 10195}) EXPECT_EQ(codeToADCTimingMode(adcTimingModeToCode(mode, status), status), mode);
  EXPECT_EQ(codeToADCTimingMode(6, status), 10137);
  EXPECT_EQ(codeToADCTimingMode(7, status), 10137);
  EXPECT_EQ(status.getCode(), 0);
  EXPECT_EQ(adcTimingModeToCode(10137, status), 0u);
  EXPECT_EQ(status.getCode(), kErrorCodeOutOfRange);
}

TEST(capabilityLookups, findChannelsAndPins) {
  i32 code = 0;
  const tProductDescriptor& bank = *findProductDescriptor(0x7940, code);
  tStatus2 status;
  EXPECT_EQ(findChannelDescriptorByName(bank, u"AI7", status), &bank.channels->analogInputs[7]);
  EXPECT_EQ(findChannelDescriptorByName(bank, u"_cjtemp1", status)->positiveInput, 275u);
  EXPECT_FALSE(findChannelDescriptorByName(bank, u"ai8", status));
  EXPECT_FALSE(findChannelDescriptorByName({}, u"ai0", status));
  EXPECT_EQ(findSortedRecord(bank.channels->pins, 444)->pin, 6u);
  EXPECT_FALSE(findSortedRecord(bank.channels->pins, 16));
  EXPECT_FALSE(findSortedRecord(bank.channels->pins, 446));
  EXPECT_EQ(status.getCode(), 0);
}

TEST(capabilityLookups, testSupportedWirings) {
  tResistanceRecord resistance;
  resistance.resistanceWirings = 1 << 4;
  resistance.rtdWirings = 1 << 3;
  tStatus2 status;
  EXPECT_TRUE(testCapsMaskBit(resistance, 4, tUsage::kResistance, status));
  EXPECT_FALSE(testCapsMaskBit(resistance, 4, tUsage::kRTD, status));
  EXPECT_TRUE(testCapsMaskBit(resistance, 3, tUsage::kRTD, status));
  EXPECT_EQ(status.getCode(), 0);
  EXPECT_FALSE(testCapsMaskBit(resistance, 5, tUsage::kRTD, status));
  EXPECT_EQ(status.getCode(), kStatusNotSupportedValue);
  status.clear();
  EXPECT_FALSE(testCapsMaskBit(resistance, 3, tUsage::kVoltage, status));
  EXPECT_EQ(status.getCode(), kStatusNotSupportedValue);
}

constexpr tScaledDecimalRange kTen{{-10}, {10}}, kFive{{-5}, {5}}, kUnipolar{{0}, {5}}, kSameFive{{-5000, -3}, {5000, -3}};

TEST(tAIFrontEndIntervalConstraintAlgorithm, keepsTheRangesOfAChannel) {
  static constexpr const tScaledDecimalRange* kRanges[] = {&kTen, &kFive, &kUnipolar};
  static constexpr tExcitationRecord kThreeVolts{tExcitationOrigin::kInternal, {3}};
  static constexpr tRangeConstraint kConstraints[] = {{.range = &kTen, .positiveInput = 2},
                                                      {.range = &kFive, .wiring = tWiring::kReferenced, .usage = tUsage::kVoltage},
                                                      {.range = &kUnipolar, .excitation = &kThreeVolts},
                                                      {.range = &kFive, .leavesNoOther = true, .positiveInput = 7, .internalChannel = u"_aignd"}};
  static constexpr tInputRangeTable kTable{kRanges, kConstraints};
  tStatus2 status;
  tAIFrontEndIntervalConstraintAlgorithm algorithm(kTable);
  algorithm.findMatchingConstraints(status);
  EXPECT_THAT(algorithm.ranges, ElementsAre(&kTen, &kFive, &kUnipolar));

  algorithm.positiveInput = 2;
  algorithm.wiring = tWiring::kReferenced;
  algorithm.excitation = &kThreeVolts;
  algorithm.findMatchingConstraints(status);
  EXPECT_THAT(algorithm.ranges, ElementsAre(&kFive));  // of its two keys the second constraint has one
  algorithm.usage = tUsage::kVoltage;
  algorithm.findMatchingConstraints(status);
  EXPECT_TRUE(algorithm.ranges.empty());

  tAIFrontEndIntervalConstraintAlgorithm internal(kTable);
  internal.positiveInput = 7;
  internal.internalChannel = u"_AIGND";
  internal.findMatchingConstraints(status);
  EXPECT_THAT(internal.ranges, ElementsAre(&kFive));
  EXPECT_EQ(status.getCode(), 0);
  internal.internalChannel = {};
  internal.findMatchingConstraints(status);
  EXPECT_EQ(status.getCode(), kStatusUnexpected);
}

TEST(tCalRanges, findsAndSelectsFormats) {
  static constexpr tCalRanges::tEntry<tCalRanges::tFormat> kFormats[] = {{&kTen, {1, 1}}, {&kFive, {2, 2}}, {&kSameFive, {3, 3}}};
  static constexpr tCalRanges kTable{.formats = kFormats};
  tStatus2 status;
  EXPECT_EQ(tCalRanges::findRange(&kTable, kSameFive, status), &kFormats[1]);
  EXPECT_FALSE(tCalRanges::findRange(&kTable, kUnipolar, status));
  EXPECT_EQ(tCalRanges::selectRange(&kTable, -2, 2, kVoltageQuantity, status), &kFormats[1]);  // the first of two that it fills alike
  EXPECT_EQ(tCalRanges::selectRange(&kTable, -7, 2, kVoltageQuantity, status), &kFormats[0]);
  EXPECT_FALSE(tCalRanges::selectRange(&kTable, -2, 2, kCurrentQuantity, status));
  EXPECT_EQ(status.getCode(), 0);
  EXPECT_FALSE(tCalRanges::findRange(nullptr, kTen, status));
  EXPECT_EQ(status.getCode(), kStatusNullReference);
}

TEST(tDiscreteSampleRateCaps, addsIncrements) {
  static constexpr tDiscreteSampleRateCaps::tIncrement kIncrements[] = {{1, 10}, {2, 20}};
  static constexpr tDiscreteSampleRateCaps::tPairIncrement kPairs[] = {{7, 100, 1000}};
  static constexpr tDiscreteSampleRateCaps::tEntry kEntries[] = {{&kTen, 1, kIncrements, kPairs}, {&kFive, 2}};
  static constexpr tDiscreteSampleRateCaps kCaps{kEntries};
  tStatus2 status;
  EXPECT_EQ(tDiscreteSampleRateCaps::lookupRate(&kCaps, kTen, 2, 7, false, status), 121);
  EXPECT_EQ(tDiscreteSampleRateCaps::lookupRate(&kCaps, kTen, 3, 7, true, status), 1101);
  EXPECT_EQ(tDiscreteSampleRateCaps::lookupRate(&kCaps, kSameFive, 2, 7, true, status), 2);
  EXPECT_EQ(status.getCode(), 0);
  EXPECT_EQ(tDiscreteSampleRateCaps::lookupRate(&kCaps, kUnipolar, 2, 7, true, status), 0);
  EXPECT_EQ(status.getCode(), kStatusNullReference);
}
}
}
