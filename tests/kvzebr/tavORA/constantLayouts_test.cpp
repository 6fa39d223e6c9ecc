/*
 * Checks the arithmetic that leads from a product, a calibration context and a channel name to the
 * offset and size of one constant within the calibration data. A case builds a `tProduct` from a
 * layout, a kind and sometimes a model, fills a context from key and value pairs, and compares
 * what `findConstant` returns or reports. The last test covers the parsing of channel names by
 * itself.
 */
#include "constantLayouts.h"
#include <gtest/gtest.h>
#include "errorCodes.h"
#include "tTVRContentMap.h"

using namespace nKVOVR100;

namespace {
constexpr u32 kDataSize = 4096;

// A product whose constants have sizes that tell them apart: gain 4, offset 3, auxiliary 2, extra 0 bytes.
struct tProduct {
  explicit tProduct(u32 layout, u32 kind = 0, i32 model = 0) {
    format.kind = kind;
    calibration.layout = layout;
    input.model = model;
  }
  // An offset and a gain make a pair of 3 + 4 = 7 bytes, the 7 in the expected offsets below. The
  // records point at each other inside the object, so a copy of a `tProduct` would still refer to
  // the original.
  tConstantFormat format{.gainType = 7, .offsetType = 3, .auxiliaryType = 2};
  tDeltaSigmaConstants deltaSigma{2, 3, 2};
  tCalibrationRecord calibration{.inputConstants = &format, .deltaSigma = &deltaSigma};
  tInputRecord input;
  tProductDescriptor product{.analogInput = &input, .calibration = &calibration};
};

using tEntries = std::vector<std::pair<u32, std::variant<i32, u32, f64>>>;
tCalibrationContext makeContext(const tEntries& entries, const char16_t* channel) {
  tStatus2 status;
  tCalibrationContext context;
  context.setValue(kPhysicalChannel, channel, status);
  // Each value is stored with the type it has in the variant, so the form of a literal matters:
  // `1u` becomes a `u32` and `3` an `i32`.
  for (const auto& [key, value] : entries)
    std::visit([&]<class T>(T number) { context.setValue(key, nKVJOK100::tValuePtr(new nKVJOK100::tValue<T>(number)), status); }, value);
  EXPECT_EQ(status, 0);
  return context;
}
// `flags({0, 1, 3, 4})` gives 1 + 2 + 8 + 16 = 0x1B, the value of `kByChannel`.
constexpr u32 flags(std::initializer_list<u32> bits) {
  u32 mask = 0;
  for (const u32 bit : bits) mask |= 1u << bit;
  return mask;
}
}

TEST(findConstant, followsTheLayoutOfTheProduct) {
  constexpr u32 kByRange = flags({0, 2, 3, 5, 6}), kByCoupling = flags({0, 1, 3, 4, 10}), kByPolarity = flags({0, 2, 3}), kByChannel = 0x1B,
                kSmallRange = flags({0, 2, 3, 5}), kByResolution = flags({0, 1, 3, 4, 7}), kByTerminal = flags({0, 1, 3, 4, 7, 9}),
                kByFilter = flags({0, 1, 3, 4, 7, 11});
  // The channel is 2 in every case. By channel, its pair starts at 2 * 7 = 14 with the offset, and
  // the gain follows at 17. By range, four auxiliary constants of 2 bytes come first, so the gain
  // in pair 3 lies at 8 + 21 + 3 = 32.
  const struct {
    // By polarity, one offset is followed by the gains of eight channels. The bipolar gain of
    // channel 2 lies at 3 + 2 * 4 = 11. The unipolar block starts with its offset at 3 + 8 * 4 =
    // 35, and its gain for channel 2 lies at 38 + 8 = 46.
    u32 layout, kind;
    i32 model;
    // In the `kRTD` case a channel has 21 pairs, and pair 14 of channel 2 gives (42 + 14) * 7 + 3
    // = 395. In the `kQuarterBridge` case the channel is the inner index instead: (2 + 4 * 11) * 7
    // + 3 = 325.
    tEntries context;
    // An offset of 0 with the size `kDataSize` covers the whole data instead of a single constant.
    // The three `kDSAEntry` cases lie side by side with 2 bytes each, at 20, 22 and 24.
    u32 offset, size;
  } cases[] = {{kByChannel, 9, 23, {{10717, kGain}}, 2 * 7 + 3, 4},
               {kByChannel, 9, 23, {{10717, kOffset}}, 2 * 7, 3},
               {kByCoupling, 0, 0, {{10717, kGain}, {100, kAC}}, 2 * 7 + 3 + 12, 4},
               {kByRange, 0, 0, {{10717, kGain}, {6165, 0.2}, {6166, -0.2}}, 4 * 2 + 3 * 7 + 3, 4},
               {kByRange, 0, 0, {{10717, kThirdCoefficient}, {10721, 14681}}, 2, 2},
               {kByPolarity, 0, 0, {{10717, kGain}, {6165, 10.0}, {6166, 0.0}}, 2 * 3 + 10 * 4, 4},
               {kByPolarity, 0, 0, {{10717, kGain}, {6190, 10.0}, {6189, -10.0}}, 3 + 2 * 4, 4},
               {kByPolarity, 0, 0, {{10717, kOffset}, {6165, 10.0}, {6166, 0.0}}, 3 + 8 * 4, 3},
               {kSmallRange, 0, 0, {{10717, kOffset}, {6165, 2.5}, {6166, -2.5}}, 7, 3},
               {kSmallRange, 0, 8, {{10717, kOffset}, {6165, 2.5}, {6166, -2.5}, {10745, 14712}}, 3 * 7, 3},
               {kSmallRange, 0, 8, {{10717, kOffset}, {6165, 2.5}, {6166, -2.5}, {10745, 14713}}, 0, kDataSize},
               {kByResolution, 0, 0, {{10717, kOffset}, {10745, 10195}}, 2 * 7 + 96, 3},
               {kByTerminal, 0, 0, {{10717, kOffset}, {10745, 10195}, {4247, kDifferential}}, 2 * 7 + 288 + 192, 3},
               {kByTerminal, 0, 0, {{10717, kOffset}, {10745, 14713}}, 2 * 7, 3},
               {kByFilter, 0, 0, {{10717, kOffset}, {10745, 14712}, {6146, 1u}}, 36 + 2 * 7 + 24, 3},
               {kByFilter, 0, 0, {{10717, kOffset}, {10757, kDSAEntry1}}, 2 * 5 * 2, 2},
               {kByFilter, 0, 0, {{10717, kOffset}, {10757, kDSAEntry2}}, 2 * 5 * 2 + 2, 2},
               {kByFilter, 0, 0, {{10717, kOffset}, {10757, kDSAEntry3}}, 2 * 5 * 2 + 2 * 2, 2},
               {0, 2, 0, {{10717, kGain}, {1685, kRTD}, {6165, 505.0}, {6166, 0.0}, {6273, 3}}, (2 * 21 + 14) * 7 + 3, 4},
               {0, 10, 25, {{10717, kGain}, {135, kQuarterBridge}, {6124, 120.0}, {6133, 3.0}, {6165, 1.0}, {6166, -1.0}}, (2 + 4 * 11) * 7 + 3, 4},
               {0, 11, 24, {{10717, kGain}}, 2 * 7 + 3, 4}};
  for (const auto& test : cases) {
    tStatus2 status;
    const tProduct product(test.layout, test.kind, test.model);
    const auto [offset, size] = findConstant(product.product, makeContext(test.context, u"Mod1/ai2"), kDataSize, status);
    EXPECT_EQ(status, 0) << test.layout << ' ' << test.offset;
    EXPECT_EQ(offset, test.offset) << test.layout;
    EXPECT_EQ(size, test.size) << test.layout;
  }
}

TEST(findConstant, findsSingleConstantsBehindAllPairs) {
  tStatus2 status;
  const auto find = [&](const tProduct& product, const tEntries& entries, const char16_t* channel) {
    const auto [offset, size] = findConstant(product.product, makeContext(entries, channel), kDataSize, status);
    return std::pair(offset, size);
  };
  // Ten pairs take 70 bytes, and the constant sought lies 3 bytes behind them at 73. It has 3
  // bytes although the context asks for a gain.
  EXPECT_EQ(find(tProduct(0, 11), {{10717, kGain}, {10721, kColdJunctionConstants}}, u"ai9"), std::pair(10 * 7 + 3u, 3u));

  const tOutputRecord output{.channelCount = 4, .hasAdditionalConstant = true};
  tProduct module(0x1B);
  // Makes an output module of it: the format moves to the outputs, and the inputs are left without
  // one.
  module.calibration.outputConstants = std::exchange(module.calibration.inputConstants, nullptr);
  module.product.analogOutput = &output;
  // Four pairs take 28 bytes. The additional constants of 2 bytes follow, so that of channel 3
  // lies at 28 + 3 * 2 = 34.
  EXPECT_EQ(find(module, {{10717, kAdditionalConstant}}, u"ao3"), std::pair(4 * 7 + 3 * 2u, 2u));
  EXPECT_EQ(status, 0);
}

TEST(findConstant, refusesWhatIsNotThere) {
  const struct {
    u32 layout, kind;
    // Channel 600 would have its pair at 600 * 7 = 4200, past the 4096 bytes of `kDataSize`.
    const char16_t* channel;
    tEntries context;
    i32 error;
  } cases[] = {{0x1B, 9, u"ai2", {{10717, kAdjustPoint}}, kErrorInvalidConstants},
               {0x1B, 9, u"ai2", {}, kStatusUnexpected},
               {0x1B, 9, u"12", {{10717, kGain}}, kStatusUnexpected},
               {0x1B, 9, u"ai600", {{10717, kGain}}, kStatusUnexpected},        // behind the data
               {0x1B, 9, u"ai999999999", {{10717, kGain}}, kStatusUnexpected},  // the same, beyond 32 bits
               {flags({0, 2, 3, 5, 6}), 0, u"ai2", {{10717, kGain}, {6165, 2.0}, {6166, -2.0}}, kStatusNotSupportedValue},
               {flags({0, 1, 3, 4, 7, 11}), 0, u"ai2", {{10717, kGain}, {10757, kDataPoint}}, kErrorInvalidConstants},
               {0x0B, 9, u"ai2", {{10717, kGain}}, kStatusNotSupportedValue},
               {0x02, 2, u"ai2", {{10717, kGain}}, kStatusNotSupportedValue},
               {0, 11, u"_cjtemp0", {{10717, kGain}, {10721, kColdJunctionConstants}}, kStatusUnexpected}};
  for (const auto& test : cases) {
    tStatus2 status;
    const tProduct product(test.layout, test.kind);
    findConstant(product.product, makeContext(test.context, test.channel), kDataSize, status);
    EXPECT_EQ(status, test.error) << test.layout << ' ' << test.kind;
  }
}

TEST(parseChannelNumber, readsTheDigitsAtTheEnd) {
  // A name without digits gives 0 and no error, but an empty name or one of digits alone is
  // refused. Leading zeros do no harm: `ai0000000001` gives 1, while `ai1234567890` is refused.
  // Special names depend on the kind, so `_cjtemp1` is 9 in kind 7 and 1 in kind 11, whatever the
  // case of its letters.
  const struct {
    u32 kind;
    const char16_t* name;
    u32 number;
    i32 error;
  } cases[] = {{0, u"ai12", 12, 0},        {0, u"ai007", 7, 0},   {0, u"Mod3/ai0", 0, 0},
               {0, u"ai", 0, 0},           {0, u"12", 0, -50150}, {0, u"ai1234567890", 0, -50150},
               {0, u"ai0000000001", 1, 0}, {6, u"Neutral", 3, 0}, {7, u"_CJTEMP1", 9, 0},
               {11, u"_cjtemp1", 1, 0},    {0, u"", 0, -50150}};
  for (const auto& [kind, name, number, error] : cases) {
    tStatus2 status;
    EXPECT_EQ(tTVRContentMap::parseChannelNumber(tProduct(0, kind).product, name, status), number);
    // Refused names return 0 as well, so only the status tells them from channel 0.
    EXPECT_EQ(status, error) << number;
  }
}
