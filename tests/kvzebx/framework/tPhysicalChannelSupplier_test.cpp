/*
 * Checks the channel lists that two suppliers, created by class name, give for configured devices,
 * and the helpers that split, complete and resolve channel names. A supplier gets just the GUID of
 * a device, so a test first sets up a configuration with the wanted products and then compares
 * names, order, classes and aliases. A product that isn't known has to give an empty list and an
 * error. The last test needs no supplier and works on the names alone.
 */
#include "tPhysicalChannelSupplier.h"
#include <gtest/gtest.h>
#include "channelNames.h"
#include "errorCodes.h"
#include "owned.h"
#include "tTestBank.h"
#include "tTestWorld.h"

using namespace nKVHARLEK_1_0;
using nKVZODCF100::tPhysicalChannelInfo;

namespace {
struct tPhysicalChannelSupplierTest : testing::Test {
  tPhysicalChannelSupplierTest() { configuration.initialize(u"", 0, status); }
  tVector<tPhysicalChannelInfo> getChannels(const tGUID& device, const tNString& supplier = "nKVOVX100::tPhysicalChannelSupplier") {
    tVector<tPhysicalChannelInfo> channels;
    auto* made = nKVVUX100::newInstanceAs<nKVZODCF100::iPhysicalChannelSupplier>(supplier, status);
    // Without a supplier the loop is skipped and the list stays empty. The list of the second pass
    // is the one returned, so anything a supplier wrongly kept from the first would show in the
    // tests.
    for (i32 i = 0; made && i < 2; ++i) {  // the second time is like the first
      channels.clear();
      made->getPhysicalChannels(device, channels, configuration, status);
    }
    nKVVUX100::deleteObject(made, status);
    return channels;
  }
  nKVZODCF100::tZODConfiguration configuration;
  tStatus2 status;
};

TEST_F(tPhysicalChannelSupplierTest, listsTheInputsOfEveryProduct) {
  const struct {
    u32 chassis, module, inputCount, coldJunctionCount;
  } kProducts[] = {{0x7941, 0x7940, 8, 2}, {0x7943, 0x7942, 4, 0}, {0x7945, 0x7944, 4, 0}};
  for (const auto& product : kProducts) {
    const nHostTest::tTestWorld world(product.chassis, {product.module});
    const auto channels = getChannels(world.modules[0]);
    // Stops the test on a wrong size, as the loop below takes its expectations from the index.
    ASSERT_EQ(channels.size(), product.inputCount + product.coldJunctionCount);
    for (u32 i = 0; i < channels.size(); ++i) {
      // Inputs come first, and the cold junctions behind them count from 0 again: with 8 inputs,
      // index 8 is _cjtemp0 and index 9 is _cjtemp1.
      const bool isInput = i < product.inputCount;
      EXPECT_EQ(channels[i].getName(), isInput ? formatWide("ai%u", i) : formatWide("_cjtemp%u", i - product.inputCount));
      EXPECT_EQ(channels[i].getExpert(), "nKVOVX100::tBRXCartridgeAIDeviceExpert");
      EXPECT_EQ(channels[i].device, world.modules[0]);
      EXPECT_EQ(channels[i].channelClass, isInput ? 0u : 1u);
    }
    // Without cold junctions the last channel would be an input, which this check is not about.
    if (product.coldJunctionCount > 0) {
      EXPECT_EQ(channels.back().getSupportedTerminalConfigurationTypes(), tVector<i32>{kReferenced});
    }
    const auto internal = getChannels(world.chassis);
    // Guards the access to index 64. The internal inputs take 0 to 63, and the counters follow
    // with a class of their own.
    ASSERT_GT(internal.size(), 64u);
    EXPECT_EQ(internal[63].getName(), u"_ai63");
    EXPECT_EQ(internal[64].getName(), u"_ctr0");
    EXPECT_EQ(internal[64].channelClass, 2u);
    EXPECT_TRUE(internal[0].getSupportedTerminalConfigurationTypes().empty());
  }
  EXPECT_EQ(status, 0);
}

TEST_F(tPhysicalChannelSupplierTest, numbersLinesAcrossPorts) {
  const nHostTest::tTestWorld world(nHostTest::tTestProducts::kChassis, {nHostTest::tTestProducts::kModule});
  u32 lineCount = 0, outputCount = 0;
  for (const auto& channel : getChannels(world.modules[0], "nKVOVX100::tZEBPhysicalChannelSupplier")) {
    EXPECT_EQ(channel.getExpansionList().size(), channel.lineCount);
    // The macro evaluates its arguments once, and the increment runs for lines alone. The number
    // thus goes on from one port to the next, line0 to line3, and a port has no alias.
    EXPECT_EQ(channel.getAliases(), channel.isLine ? tVector<tCIWString>{formatWide("line%u", lineCount++)} : tVector<tCIWString>());
    outputCount += std::ranges::count(channel.getUsageTypes(), 1100010322);  // voltage
  }
  EXPECT_EQ(lineCount, 4u);
  EXPECT_EQ(outputCount, 4u);
  EXPECT_EQ(status, 0);
}

TEST_F(tPhysicalChannelSupplierTest, putsAnAliasOfTheProductBehindTheNumber) {
  // The port stands between the two lines, to show that it doesn't use up a line number.
  static constexpr tChannelRecord kLines[] = {{.name = u"port0/line0", .kind = tChannelKind::kLine},
                                              {.name = u"port0", .kind = tChannelKind::kLine, .lineCount = 1, .alias = "Relays"},
                                              {.name = u"port1/line0", .kind = tChannelKind::kLine, .alias = "PFI0"}};
  nHostTest::tTestBank bank(nHostTest::tTestBank::kP4410);
  bank.channels = {.lines = kLines};
  const nHostTest::tTestWorld world(bank.getChassis(), {bank.getNumber()});
  const auto channels = getChannels(world.modules[0], "nKVOVX100::tZEBPhysicalChannelSupplier");
  ASSERT_EQ(channels.size(), 3u);
  EXPECT_EQ(channels[1].getAliases(), tVector<tCIWString>{u"Relays"});
  // port1/line0 is the second line of the product and so line1; its own alias comes after that.
  // The port above has just the alias from the record.
  EXPECT_EQ(channels[2].getAliases(), (tVector<tCIWString>{u"line1", u"PFI0"}));
}

TEST_F(tPhysicalChannelSupplierTest, refusesUnknownProducts) {
  const nHostTest::tConfiguredDevice unknown = nHostTest::addConfiguredChassis(u"Dev2", 0x1234, {});
  EXPECT_TRUE(getChannels(unknown.device).empty());
  EXPECT_EQ(status, kErrorProductNotInTable);
  // This device was added without a world, so the test has to clear it away itself or Dev2 could
  // reach later tests. The checks above are EXPECTs, which don't leave the function, so this line
  // is reached even if they fail.
  nHostTest::clearConfiguration();
}

TEST(channelNames, joinAndSplit) {
  const nHostTest::tTestWorld world(0x7941, {0x7940});
  tStatus2 status;
  const tTerminals terminals(nKVDUZ220::tTerminalUtilitiesFactory::createTerminalUtilities(status));
  const tChannelName name = splitNameAtFirstSlash(u"Dev1Bank1/AI0"), plain = splitNameAtFirstSlash(u"ai0"), deep = splitNameAtFirstSlash(u"a/b/c");
  // The name was split from AI0; the comparison ignores case.
  EXPECT_EQ(name.channel, u"ai0");
  EXPECT_EQ(name.device, u"Dev1Bank1");
  // Without a slash there is no device part, which differs from an empty one.
  EXPECT_EQ(plain.device, std::nullopt);
  EXPECT_EQ(deep.channel, u"b/c");

  const auto& product = *findProductDescriptor(0x7940, status);
  EXPECT_TRUE(isProductChannelName(name, product, status));
  // The rest behind the first slash is b/c, which the product doesn't have as a channel.
  EXPECT_FALSE(isProductChannelName(deep, product, status));
  EXPECT_EQ(buildNameOnDevice(plain, world.modules[0], *terminals, status), u"Dev1Bank1/ai0");
  // A name without a device fits the device it is asked for; one with a device fits that device
  // alone. Dev1Bank1 is the module, so the chassis is refused below.
  EXPECT_TRUE(nameResolvesToDevice(plain, world.modules[0], *terminals, status));
  EXPECT_TRUE(nameResolvesToDevice(name, world.modules[0], *terminals, status));
  EXPECT_FALSE(nameResolvesToDevice(name, world.chassis, *terminals, status));
  EXPECT_EQ(status, 0);
}
}
