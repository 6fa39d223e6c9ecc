#include "tProductDescriptor.h"
#include <gtest/gtest.h>
#include <cmath>
#include "capabilityLookups.h"
#include "errorCodes.h"

namespace nKVHARLEK_1_0 {
namespace {
const tProductDescriptor& find(u32 productNumber) {
  i32 status = 0;
  return *findProductDescriptor(productNumber, status);
}

TEST(productTable, findsEachProductByNumberAndName) {
  struct {
    u32 productNumber;
    const char *name, *model;
    bool isChassis, hasTEDS;
    std::size_t inputs, coldJunctions, counters;
  } const rows[] = {{0x7940, "OV-P4420_Bank", "OV-P4420", false, false, 8, 2, 0}, {0x7941, "OV-P4420", "OV-P4420", true, false, 64, 0, 5},
                    {0x7942, "OV-P4450_Bank", "OV-P4450", false, true, 4, 0, 0},  {0x7943, "OV-P4450", "OV-P4450", true, false, 64, 0, 5},
                    {0x7944, "OV-P4410_Bank", "OV-P4410", false, false, 4, 0, 0}, {0x7945, "OV-P4410", "OV-P4410", true, false, 64, 0, 5}};
  for (const auto& row : rows) {
    i32 status = 0;
    const tProductDescriptor* product = findProductDescriptor(row.productNumber, status);
    ASSERT_TRUE(product) << row.name;
    EXPECT_EQ(findProductDescriptorByName(row.name, status), product);
    EXPECT_EQ(status, 0);
    EXPECT_STREQ(product->model, row.model);
    EXPECT_EQ(product->chassis != nullptr, row.isChassis);
    EXPECT_EQ(product->timingEngine != nullptr, row.isChassis);
    EXPECT_EQ(product->processor && product->eeprom && product->calibration && product->channelLEDs, !row.isChassis);
    EXPECT_EQ(product->teds != nullptr, row.hasTEDS);
    EXPECT_EQ(product->channels->analogInputs.size(), row.inputs);
    EXPECT_EQ(product->channels->coldJunctions.size(), row.coldJunctions);
    EXPECT_EQ(product->channels->counters.size(), row.counters);
  }
}

TEST(productTable, refusesWhatItLacks) {
  i32 status = 0;
  EXPECT_FALSE(findProductDescriptor(0x7946, status));
  EXPECT_EQ(status, kErrorProductNotInTable);
  EXPECT_FALSE(findProductDescriptor(0x7944, status));  // after an error nothing is looked up
  status = 0;
  EXPECT_FALSE(findProductDescriptorByName("ov-p4410", status));
  EXPECT_EQ(status, kErrorProductNotInTable);
}

// Modules and the chassis that carry them name each other.
TEST(productTable, linksModulesAndChassis) {
  for (const u32 productNumber : {0x7941, 0x7943, 0x7945})
    for (const char* module : find(productNumber).chassis->modules) {
      i32 status = 0;
      const tProductDescriptor* found = findProductDescriptorByName(module, status);
      ASSERT_TRUE(found);
      EXPECT_EQ(found->processor->chassisProduct, productNumber);
      EXPECT_STREQ(found->processor->chassisModel, find(productNumber).name);
      tStatus2 own;
      EXPECT_TRUE(findFirmwareByName(found->processor->firmware, own));
    }
}

// Highest and lowest rate that a product tells its users, from the numbers in its records.
TEST(productTable, givesTheRatesOfTheFamily) {
  for (const u32 productNumber : {0x7942, 0x7944}) {
    const tProductDescriptor& bank = find(productNumber);
    const tOversamplingTable& oversampling = *bank.analogInput->timing->oversampling;
    EXPECT_EQ(bank.timebases->rate / oversampling.records.front().factor, 100000.0);
    EXPECT_EQ(bank.timebases->rate / (oversampling.records.back().factor * oversampling.divisorCount), 625.0);
  }
  const tProductDescriptor& chassis = find(0x7941);
  EXPECT_EQ(chassis.timebases->rate / chassis.analogInput->converter->singleChannelTicks, 80e6 / 3);
  EXPECT_EQ(chassis.analogInput->timing->sampleClockDivisor.maximum, 4294967295u);

  // A chassis adds its own time to each conversion of the thermocouple bank.
  const tProductDescriptor& bank = find(0x7940);
  const tConverterRecord& converter = *bank.analogInput->converter;
  EXPECT_EQ(converter.singleChannelTicks, 941200u);
  for (const u32 ticks : {converter.scanTicks.front(), converter.scanTicks[bank.analogInput->channelCount - 1]}) {
    const f64 wholeTicks = std::ceil((chassis.chassis->convertOffset + ticks / 80e6) * 80e6 - 1e-7);
    EXPECT_DOUBLE_EQ(1 / (wholeTicks / 80e6 - chassis.chassis->convertOffset + chassis.chassis->extraScanTime), 80e6 / 941200);
  }
}

TEST(productTable, findsAddedProductsFirst) {
  static constexpr tProductDescriptor kAnotherP4410{.productNumber = 0x7945, .name = "another"}, kNew{.productNumber = 0x1234, .name = "new"};
  i32 status = 0;
  {
    const tAddedProduct first(kAnotherP4410, {.productNumber = 0x7945});
    auto second = std::make_unique<tAddedProduct>(kNew, tAttributeDefaults{.productNumber = 0x1234});
    const tAddedProduct third(kAnotherP4410, {});
    second.reset();  // not the latest
    EXPECT_EQ(findProductDescriptor(0x7945, status), &kAnotherP4410);
    EXPECT_EQ(findProductDescriptorByName("another", status), &kAnotherP4410);
    EXPECT_FALSE(findProductDescriptor(0x1234, status));
  }
  status = 0;
  EXPECT_STREQ(findProductDescriptor(0x7945, status)->name, "OV-P4410");
  EXPECT_FALSE(tAddedProduct::getLatest());
}

TEST(productTable, resolvesTimingEnginesForTheHost) {
  tStatus2 status;
  auto* resolver = nKVVUX100::newInstanceAs<nKVQRT5R100::iQRT5CapsResolver>("nKVOVR100::tQRT5CapsResolver", status);
  ASSERT_TRUE(resolver);
  EXPECT_EQ(resolver->getCapsByProductName("OV-P4410", status), &nKVQRT5R100::kDeviceTimingEngine);
  EXPECT_EQ(resolver->getCapsByProductID(0, 0x7943, status), &nKVQRT5R100::kDeviceTimingEngine);
  EXPECT_FALSE(resolver->getCapsByProductID(0, 0x7944, status));
  EXPECT_FALSE(status.isFatal());
  EXPECT_FALSE(resolver->getCapsByProductName("ov-p4410", status));
  EXPECT_EQ(status.getCode(), kErrorProductNotInTable);
  nKVVUX100::deleteObject(resolver, status);
}
}
}
