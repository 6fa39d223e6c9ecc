/*
 * Runs the physical channel mappers against test worlds and compares the records they give:
 * channel names, device and expert class. Most tests go through map, which empties the fixture's
 * records, asks a mapper for one device and one name, and turns the answer into short texts. The
 * status is shared by the calls of a test and map does not clear it, so a check for 0 covers the
 * calls before it, and a lookup meant to fail comes last or is followed by status.clear(). Other
 * tests call the static lookups directly with products copied and changed on the spot.
 */
#include "tBRXCartridgePhysicalChannelMapper.h"
#include <gtest/gtest.h>
#include "accessoryTable.h"
#include "errorCodes.h"
#include "tChildAccessoriesPhysicalChannelMapper.h"
#include "tTestWorld.h"
#include "tTwoSegmentChassis.h"

using namespace nKVOVX100;
using nHostTest::tTestProducts, nHostTest::tTestWorld;
using tMapper = tBRXCartridgePhysicalChannelMapper;
using tTexts = std::vector<std::string>;

namespace {
constexpr u32 kQ614 = 0x77B7, kVKA430 = 0x4E7;

struct tMapperTest : testing::Test {
  tMapperTest() { configuration.initialize(u"", 0, status); }
  // Each record as its names and its expert without the namespace.
  template <class T = tMapper>
  tTexts map(const tGUID& device, const tCIWString& name) {
    // Tests read records by index after a call, so what they hold is the result of the latest map
    // and is lost with the next one.
    records.clear();
    T().getChildPhysicalChannels(configuration, {device, {name}, {}}, records, status);
    tTexts texts;
    for (const tPhysicalChannelRecord& record : records) {
      std::string text;
      for (const tCIWString& one : record.channelNames) text += std::string(toNarrow(one).view()) + " ";
      // The names each end in a space, so a record without an expert reads "_ai9 " and one with an
      // expert "ai0 tConnectionDeviceExpert".
      texts.push_back(text + record.expertClassName.substr(std::string_view("nKVOVX100::").size()).c_str());
    }
    return texts;
  }
  nKVZODCF100::tZODConfiguration configuration;
  tPhysicalChannelRecords records;
  tStatus2 status;
};

TEST_F(tMapperTest, givesChassisBankAndFirstAccessory) {
  const tTestWorld world(0x7941, {0x7940});
  EXPECT_EQ(map(world.modules[0], u"_CJTemp1"), (tTexts{"_ai9 ", "_CJTemp1 tBRXCartridgeAIDeviceExpert"}));

  const tGUID block = nHostTest::addAccessory(kQ614, world.modules[0]);
  nHostTest::addAccessory(kVKA430, world.modules[0], 1);
  // ASSERT rather than EXPECT, because the lines below index records and must not run on a shorter
  // list. The accessory added second, with the index 1, gives no record: the third one belongs to
  // block.
  ASSERT_EQ(map(world.modules[0], u"ai0"),
            (tTexts{"_ai0 ", "ai0 tBRXCartridgeAIDeviceExpert", "ai0 tConnectionDeviceExpert", "ai0 tCJCAccessoryDeviceExpert"}));
  EXPECT_EQ(records[0].device, world.chassis);
  EXPECT_EQ(records[1].device, world.modules[0]);
  EXPECT_EQ(records[2].device, block);
  EXPECT_EQ(status, 0);

  // An unknown name leaves no record at all, not even the one of the chassis that would come
  // first.
  EXPECT_TRUE(map(world.modules[0], u"ai8").empty());
  EXPECT_EQ(status, kErrorPhysicalChannelUnknown);
}

TEST_F(tMapperTest, reportsEveryLackOfMemory) {
  const tTestWorld world(0x7941, {0x7940});
  nHostTest::addAccessory(kQ614, world.modules[0]);
  const tPhysicalChannelRecord channel{world.modules[0], {u"ai0"}, {}};
  // Each round lets one more allocation succeed before the failure. The loop ends with the first
  // round in which nothing failed, as the call then had all the memory it asked for.
  for (u32 successes = 0;; ++successes) {
    tPhysicalChannelRecords found;
    const nHostTest::tFailAllocations failing(successes, 1);
    tMapper().getChildPhysicalChannels(configuration, channel, found, status.clear());
    if (failing.getFailureCount() == 0) break;
    // A failure may be reported or absorbed, but a status of 0 is accepted only with the complete
    // result: four records, the second with its expert's name.
    ASSERT_TRUE(status == kStatusNoMemory || (status == 0 && found.size() == 4 && !found[1].expertClassName.empty())) << successes;
  }
}

TEST_F(tMapperTest, mapsOutputsCountersAndLines) {
  const tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule, tTestProducts::kModule});
  EXPECT_EQ(map(world.modules[1], u"ao2"), (tTexts{"_ao2 ", "ao2 tBRXCartridgeAODeviceExpert"}));
  EXPECT_EQ(map(world.modules[1], u"ctr1"), (tTexts{"_ctr1 ", "ctr1 tBRXCartridgeCIDeviceExpert"}));
  EXPECT_EQ(map(world.modules[1], u"_ctrStatus"), (tTexts{"_ctrStatus ", "_ctrStatus tBRXCartridgeCIDeviceExpert"}));
  // The index 1 is the second slot, hence "_slot2". Case is ignored in the lookup; the module's
  // record keeps the spelling asked for, while the chassis's record has its own name.
  EXPECT_EQ(map(world.modules[1], u"LINE3"), (tTexts{"_slot2/port0/line3 ", "LINE3 tBRXCartridgeDIODeviceExpert"}));
  // A port stands for its four lines, which share one record.
  EXPECT_EQ(map(world.modules[1], u"port0").at(1), "port0/line0 port0/line1 port0/line2 port0/line3 tBRXCartridgeDIODeviceExpert");
  EXPECT_EQ(status, 0);
  // Near misses: no number, a wrong prefix, one past the last line (they run from 0 to 3) and a
  // trailing character. The status is cleared for each, so the error comes from that very name.
  for (const char16_t* name : {u"line", u"lin3", u"line4", u"line3x"}) {
    EXPECT_EQ(tMapper::findLineRecord(tTestProducts::getModule(), name, status.clear()), nullptr);
    EXPECT_EQ(status, kErrorPhysicalChannelUnknown);
  }

  tVector<nKVZODCF100::tPhysicalChannelInfo> channels;
  configuration.getDeviceConfiguration().getPhysicalChannels(world.modules[1], channels, status.clear());
  const auto line = std::ranges::find(channels, tCIWString(u"port0/line1"), &nKVZODCF100::tPhysicalChannelInfo::getName);
  ASSERT_NE(line, channels.end());
  EXPECT_EQ(line->getAliases(), (tVector<tCIWString>{u"line1", u"PFI1"}));
}

TEST_F(tMapperTest, servesSerialModulesAndSegmentChannels) {
  static constexpr tPortRecord kPorts[] = {{.kind = tPortKind::kSerial}};
  static constexpr tDigitalRecord kSerial{.ports = kPorts};
  static constexpr tChannelRecord kCounters[] = {{.name = u"ctr7", .kind = tChannelKind::kSegmentChannel, .segmentChannels = {u"_ctr3", u"_ctr7"}}};
  // The product points to the local copies of its processor and channel table. They are declared
  // before added and so outlive it.
  tProductDescriptor product = tTestProducts::getModule();
  tProcessorRecord processor = *product.processor;
  tChannelTable table = *product.channels;
  table.segmentChannels = processor.segmentChannels = kCounters;
  product.productNumber = 0x7FE0;
  product.processor = &processor;
  product.channels = &table;
  product.digital = &kSerial;
  const tAddedProduct added(product, {});
  const tTestWorld world(tTestProducts::kChassis, {tTestProducts::kModule, tTestProducts::kModule, product.productNumber});
  // The serial module's lines appear under port1 of the chassis, where a module without this
  // change has port0.
  EXPECT_EQ(map(world.modules[2], u"port0/line2").at(0), "_slot3/port1/line2 ");
  // Of the two names in segmentChannels the first is the one expected in the chassis's record.
  EXPECT_EQ(map(world.modules[2], u"ctr7").at(0), "_ctr3 ");
  tVector<nKVZODCF100::tPhysicalChannelInfo> channels;
  configuration.getDeviceConfiguration().getPhysicalChannels(world.modules[2], channels, status);
  EXPECT_EQ(channels.back().getName(), u"ctr7");
  EXPECT_EQ(status, 0);
}

TEST_F(tMapperTest, findsAModulesOwnSegmentChannelsOnlyInAChassisWithOneSegment) {
  static constexpr tDigitalRecord kDigital{.hasSegmentChannels = true};
  static constexpr tChannelRecord kCounters[] = {{.name = u"ctr7", .kind = tChannelKind::kSegmentChannel}};
  static constexpr tChannelTable kTable{.segmentChannels = kCounters};
  tProductDescriptor module = tTestProducts::getModule();
  module.digital = &kDigital;
  module.channels = &kTable;
  // Comparing with the array checks the address: the result points into the module's own table and
  // is no copy.
  EXPECT_EQ(tMapper::findModuleChannelDescriptor(module, tTestProducts::getChassis(), u"CTR7", status), kCounters);
  EXPECT_FALSE(tMapper::findModuleChannelDescriptor(module, nHostTest::tTwoSegmentChassis::get().product, u"ctr7", status));
  EXPECT_EQ(status, kErrorPhysicalChannelUnknown);
}

TEST_F(tMapperTest, findsTheModuleLineOfAChassisLine) {
  static constexpr tChannelRecord kLines[] = {
      {.name = u"parallel", .port = 3, .line = 5}, {.name = u"serial", .port = 12, .line = 20}, {.name = u"own", .port = 0}};
  static constexpr tChannelTable kTable{.lines = kLines};
  tProductDescriptor chassis = tTestProducts::getChassis();
  chassis.channels = &kTable;
  tCIWString name;
  u32 slotIndex = 0;
  // Port 3 of the chassis leads to port0 at slot index 1, and port 12 to port1 at slot index 2,
  // with the line number unchanged. Port 0 belongs to no module and gives the error.
  tMapper::getPortLineName(chassis, u"parallel", name, slotIndex, status);
  EXPECT_TRUE(name == u"port0/line5" && slotIndex == 1);
  tMapper::getPortLineName(chassis, u"serial", name, slotIndex, status);
  EXPECT_TRUE(name == u"port1/line20" && slotIndex == 2);
  tMapper::getPortLineName(chassis, u"own", name, slotIndex, status);
  EXPECT_EQ(status, kErrorPhysicalChannelUnknown);
  // A product without a chassis record has to give the same error; the status is cleared first
  // because "own" has already left it there.
  chassis.chassis = nullptr;
  tMapper::getPortLineName(chassis, u"serial", name, slotIndex, status.clear());
  EXPECT_EQ(status, kErrorPhysicalChannelUnknown);
}

TEST_F(tMapperTest, childMapperAddsAccessoriesOfAnalogInputs) {
  using tChildMapper = tChildAccessoriesPhysicalChannelMapper;
  const tTestWorld world(0x7945, {0x7944, 0x7942, 0x7940});
  EXPECT_EQ(map<tChildMapper>(world.modules[0], u"AI1"), (tTexts{"AI1 ", "AI1 tConnectionDeviceExpert"}));
  // A digital line comes back as the given record alone, without accessories.
  EXPECT_EQ(map<tChildMapper>(world.modules[0], u"port0/line0"), tTexts{"port0/line0 "});

  nHostTest::addAccessory(kQ614, world.modules[1]);  // on "Connector 0", while the input is on "CH2"
  EXPECT_EQ(map<tChildMapper>(world.modules[1], u"ai2"), tTexts{"ai2 "});

  nHostTest::addAccessory(kVKA430, world.modules[2]);  // no connection, so that the search goes on
  nHostTest::addAccessory(kQ614, world.modules[2], 1);
  ASSERT_EQ(map<tChildMapper>(world.modules[2], u"ai0"),
            (tTexts{"ai0 ", "ai0 tConnectionDeviceExpert", "ai0 tCJCAccessoryDeviceExpert", "ai0 tCJCAccessoryDeviceExpert"}));

  // A sensor with the value 0 switches the accessory's own off.
  nHostTest::setStoredValue(world.chassis, nKVZODCF100::kPropertySensorValue, i64{0});
  // The device comes from the last map call, so this has to happen before map runs again and
  // empties the records.
  nHostTest::setStoredValue(records[3].device, nKVZODCF100::kPropertySensors, tVector<tGUID>{world.chassis});
  EXPECT_EQ(map<tChildMapper>(world.modules[2], u"ai0").size(), 3u);
  EXPECT_EQ(status, 0);
  map<tChildMapper>(world.modules[2], u"ai9");
  EXPECT_EQ(status, kErrorPhysicalChannelUnknown);
}

TEST_F(tMapperTest, findsAccessoriesByNumberFamilyAndConnector) {
  tProductDescriptor product = *findProductDescriptor(0x7944, status);
  EXPECT_EQ(findAccessoryDescriptor(0x7944, &product, status), nullptr);
  tChannelTable table = *product.channels;
  // With the product pointing to the local table, the changes to connector and family below take
  // effect in the next lookup.
  product.channels = &table;
  table.connector = "4pincombicon";
  EXPECT_EQ(findAccessoryDescriptor(0x7944, &product, status)->pinCount, 4u);
  // The family now decides too: kVKA430 is not found for family 3, while 0x7184 is.
  table.connectorFamily = 3;
  EXPECT_EQ(findAccessoryDescriptor(kVKA430, &product, status), nullptr);
  EXPECT_NE(findAccessoryDescriptor(0x7184, &product, status), nullptr);

  // One accessory can have different entries for its channels: AI12 and ai16 get different range
  // initializers. No product is needed for this lookup.
  EXPECT_STREQ(findAccessoryEntry(0x753E, u"AI12", nullptr, status)->rangeInitializer, "nKVOVX100::tTB_Q617AIChanCJC1ARI");
  EXPECT_STREQ(findAccessoryEntry(0x753E, u"ai16", nullptr, status)->rangeInitializer, "nKVOVX100::tTB_Q617AutoZeroChanARI");
}
}
