/*
 * Finds the offset and size of a calibration constant within the data of a table, from what the
 * product descriptor says of the layout and what the context says of the constant. findConstant()
 * makes one tConstantFinder for one search: its constructor looks up the field sizes, find()
 * chooses a rule, and the rule works out a place that checkPlace() holds against the size of the
 * data. Many rules multiply an index by the size of a pair and let findInPair() choose the half.
 * They share one status and may calculate on after an error, because checkPlace() then gives an
 * empty place.
 */
#include "constantLayouts.h"
#include <algorithm>
#include "codeTable.h"
#include "eepromFields.h"
#include "errorCodes.h"
#include "numbers.h"
#include "tTVRContentMap.h"
#include "tTVRQ632Enums.h"

namespace nKVOVR100 {
namespace {
// Callers may go on calculating with this index, even as a huge unsigned number: findRange() has
// set an error by then, so checkPlace() drops the result.
constexpr i32 kNoneFits = -1;

struct tPlace {
  // A channel number can have nine digits: 999999999 times a pair of 8 bytes is 7999999992, which
  // 32 bits would wrap into a small offset that might pass checkPlace().
  u64 offset = 0;  // channel numbers may be anything
  u32 size = 0;
};
struct tRangeRow {
  f64 high, low;
  i32 index;
};

// One search for the place of a calibration constant. The product's layout flags choose the rule, the context tells channel and options.
class tConstantFinder {
 public:
  tConstantFinder(const tProductDescriptor& product, const tCalibrationContext& context, u32 dataSize, tStatus2& status);
  tPlace find();

 private:
  struct tLayout {  // by bits of the product's layout flags
    u32 set, clear;
    tPlace (tConstantFinder::*find)();
  };
  static const tLayout kLayouts[];

  // A pair is an offset and the gain behind it.
  tPlace findInPair(u64 start, i32 otherKinds = kStatusNotSupportedValue);
  tPlace findByChannel();
  tPlace findByCoupling();
  tPlace findByResolution();
  tPlace findByResolutionAndTerminal();
  tPlace findByFilter();
  tPlace findByRange();
  tPlace findBySmallRange();
  tPlace findByPolarity();
  tPlace findByMode();
  tPlace findByBridge();
  tPlace findColdJunction();
  tPlace findDeltaSigmaEntry();

  // Errors of the look-up go into the shared status, so a rule can ask for several attributes in a
  // row without a check between them.
  template <class K>
  auto get(tAttributeKey<K> key) {
    return context.getValue(key, status);
  }
  u32 getChannel() {
    const tCIWString name = get(kPhysicalChannel);
    name.checkAllocation(status);
    return tTVRContentMap::parseChannelNumber(product, name, status);
  }
  template <std::size_t n>
  i32 findRange(const tRangeRow (&rows)[n]);
  // Sets the error and gives an empty place, so that a rule can refuse in its return statement.
  tPlace refuse(i32 code) {
    status.setCode(code, "kvovru");
    return {};
  }

  const tProductDescriptor& product;
  const tCalibrationContext& context;
  tStatus2& status;
  const u32 dataSize;
  const i32 kind, model;
  u32 gain = 0, offset = 0, auxiliary = 0, extra = 0;  // sizes
  u32 additional = 0;                                  // the same, of a constant for each output
};

// With an error, or without a format, the sizes stay 0 and the status is fatal; find() tests that
// before it uses the product's calibration.
tConstantFinder::tConstantFinder(const tProductDescriptor& product, const tCalibrationContext& context, u32 dataSize, tStatus2& status)
    : product(product),
      context(context),
      status(status),
      dataSize(dataSize),
      kind(context.getValue(kConstantKind, status)),
      model(product.analogInput ? product.analogInput->model : kNoModel) {
  const tCalibrationRecord* calibration = product.calibration;
  // Input constants take precedence: the output format counts only for a product that has none.
  const tConstantFormat* format = calibration ? calibration->inputConstants ? calibration->inputConstants : calibration->outputConstants : nullptr;
  if (!format) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  // Type 0 stands for a field that the format lacks; it takes no room.
  const auto sizeOf = [&](u32 type) { return type ? getFieldSize(type, status) : 0; };
  gain = sizeOf(format->gainType);
  offset = sizeOf(format->offsetType);
  auxiliary = sizeOf(format->auxiliaryType);
  // The last field has two homes. For inputs it lies in the channel's own entry and widens the
  // step from channel to channel; for outputs it goes into a block behind the pairs of the
  // channels, so it must not count in that step.
  if (calibration->inputConstants)
    extra = sizeOf(format->extraType);
  else if (product.analogOutput && product.analogOutput->hasAdditionalConstant)
    additional = auxiliary;
}

template <std::size_t n>
i32 tConstantFinder::findRange(const tRangeRow (&rows)[n]) {
  // Both ends must match a row within the tolerance, since the limits are floating-point numbers
  // that may have been calculated.
  const f64 high = get(kInputRangeHigh), low = get(kInputRangeLow);
  for (const tRangeRow& row : rows)
    if (high == tTolerantF64{row.high, kEqualityTolerance} && low == tTolerantF64{row.low, kEqualityTolerance}) return row.index;
  refuse(kStatusNotSupportedValue);
  return kNoneFits;
}

// The members offset and gain are sizes here. With 4 bytes for either and a start of 24, the
// offset constant is at 24 and the gain constant at 28.
tPlace tConstantFinder::findInPair(u64 start, i32 otherKinds) {
  if (kind == kGain) return {start + offset, gain};
  if (kind == kOffset) return {start, offset};
  return refuse(otherKinds);
}

// Entries follow one another by channel. With 4 bytes each for gain and offset and no extra field,
// the gain of channel 2 is at 2 * 8 + 4 = 20. The additional constants come after the entries:
// with two output channels and 4 bytes for each such constant, that of channel 1 is at 2 * 8 + 4 =
// 20.
tPlace tConstantFinder::findByChannel() {
  const u64 channel = getChannel(), size = gain + offset + extra;
  if (kind != kAdditionalConstant) return findInPair(size * channel, kErrorInvalidConstants);
  const u32 channelCount = product.analogOutput ? product.analogOutput->channelCount : 0;
  return {channelCount * size + additional * channel, additional};
}

// The set for AC coupling repeats the order of the first one, a fixed 12 bytes further on; other
// couplings use the first set.
tPlace tConstantFinder::findByCoupling() {
  constexpr u32 kSecondSet = 12;
  tPlace place = findByChannel();
  if (get(kCoupling) == kAC) place.offset += kSecondSet;
  return place;
}

tPlace tConstantFinder::findByResolution() {
  constexpr u32 kSecondSet = 96;
  tPlace place = findByChannel();
  if (get(kADCTimingMode) == kHighResolution) place.offset += kSecondSet;
  return place;
}

// The two shifts add up: high speed 0, high speed with differential terminals 192, high resolution
// 288, high resolution with differential terminals 288 + 192 = 480. Other timing modes use the
// first set, and the terminal configuration isn't asked for, so the context may lack it.
tPlace tConstantFinder::findByResolutionAndTerminal() {
  constexpr u32 kSecondSet = 288, kDifferentialSet = 192;
  tPlace place = findByChannel();
  const i32 timing = get(kADCTimingMode);
  if (timing == kHighResolution) place.offset += kSecondSet;
  if (timing != kHighResolution && timing != kHighSpeed) return place;
  if (get(kTerminalConfiguration) == kDifferential) place.offset += kDifferentialSet;
  return place;
}

// The pairs stand behind 36 bytes of entries, which findDeltaSigmaEntry() handles when the context
// names an acquisition kind other than kAdjustPoint. For channel 0 the pair starts at 36 for high
// speed, at 60 for high speed with the filter and at 84 for high resolution, where the filter
// makes no difference.
tPlace tConstantFinder::findByFilter() {
  constexpr u32 kEntries = 36, kSecondSet = 48, kFilteredSet = 24;
  if (context.hasKey(kAcquisitionKind) && get(kAcquisitionKind) != kAdjustPoint) return findDeltaSigmaEntry();
  tPlace place = findByChannel();
  place.offset += kEntries;
  const i32 timing = get(kADCTimingMode);
  const u32 isFiltered = get(kFilterEnable);
  if (timing == kHighResolution) place.offset += kSecondSet;
  if (timing == kHighSpeed && isFiltered) place.offset += kFilteredSet;
  return place;
}

// The table begins with four coefficients in the order of kPolynomial, followed by a pair for each
// range. The key kConstantGroup alone, whatever its value, selects the coefficients. With fields
// of 4 bytes, the gain coefficient is at 2 * 4 = 8, while the gain for the range of 5 to -5 is at
// 4 * 4 + 8 + 4 = 28.
tPlace tConstantFinder::findByRange() {
  constexpr i32 kPolynomial[] = {kFourthCoefficient, kThirdCoefficient, kGain, kOffset};
  if (context.hasKey(kConstantGroup)) {
    const auto found = std::ranges::find(kPolynomial, kind);
    return found == std::end(kPolynomial) ? refuse(kErrorInvalidConstants)
                                          : tPlace{auxiliary * static_cast<u64>(found - std::begin(kPolynomial)), auxiliary};
  }
  constexpr tRangeRow kRanges[] = {{10, -10, 0}, {5, -5, 1}, {1, -1, 2}, {0.2, -0.2, 3}};
  const i32 range = findRange(kRanges);
  return findInPair(std::size(kPolynomial) * auxiliary + (gain + offset) * static_cast<u64>(range));
}

// The limits 0.078125 and 0.08 share a pair. Models with slow channels have a second set of two
// ranges for high speed: 2.5 to -2.5 then has index 1 + 2 = 3, and its pair starts at 24 if a pair
// takes 8 bytes. In timing modes other than the two named, such models get the whole data as the
// place, whatever the kind of constant.
tPlace tConstantFinder::findBySmallRange() {
  constexpr tRangeRow kRanges[] = {{0.078125, -0.078125, 0}, {0.08, -0.08, 0}, {2.5, -2.5, 1}};
  constexpr i32 kRangesInSet = 2;
  i32 range = findRange(kRanges);
  if (hasSlowChannels(model)) {
    const i32 timing = get(kADCTimingMode);
    if (timing != kHighSpeed && timing != kHighResolution) return {0, dataSize};
    if (timing == kHighSpeed) range += kRangesInSet;
  }
  return findInPair((gain + offset) * static_cast<u64>(range));
}

// A set holds one offset, shared by the channels, and then a gain for each channel. The set for
// ranges that start at 0 follows the bipolar one with its 8 gains. With fields of 4 bytes it
// starts at 4 + 8 * 4 = 36, and its gain for channel 2 is at 36 + 4 + 2 * 4 = 48.
tPlace tConstantFinder::findByPolarity() {
  constexpr u32 kBipolarGains = 8;
  const bool isInput = context.hasKey(kInputRangeHigh);
  const f64 low = isInput ? get(kInputRangeLow) : get(kDACRangeLow);
  if (!isInput) get(kDACRangeHigh);  // it must be there
  const u64 unipolarSet = std::fabs(low) < kEqualityTolerance ? offset + kBipolarGains * gain : 0;
  if (kind == kOffset) return {unipolarSet, offset};
  return kind == kGain ? tPlace{unipolarSet + offset + u64{getChannel()} * gain, gain} : refuse(kErrorInvalidConstants);
}

// A channel has 21 pairs in a row, one for each mode. With 8 bytes in a pair, channel 1 in mode 3
// starts at (21 + 3) * 8 = 192. Wiring and bridge are asked for only where they apply and are 0
// otherwise.
tPlace tConstantFinder::findByMode() {
  constexpr u32 kModeCount = 21;
  if (!product.calibration->inputConstants || product.calibration->inputConstants->kind != kConstantsByMode) return refuse(kStatusUnexpected);
  const i32 usage = get(kInputUsage);
  const bool isResistance = usage == kResistance || usage == kRTD;
  const bool isBridge = context.hasKey(kBridgeConfiguration);
  const f64 low = get(kInputRangeLow), high = get(kInputRangeHigh);
  const i32 wires = isResistance ? get(kResistanceConfiguration) : 0, bridge = isBridge ? get(kBridgeConfiguration) : 0;
  const u64 channel = getChannel();
  if (status.isFatal()) return {};
  // A status of its own, so that a failed mode look-up is reported as kStatusNotSupportedValue and
  // its own code goes no further.
  tStatus2 own;
  const i32 mode = nKVOVP100::tTVRQ632Enums::getModeCode(usage, low, high, wires, bridge, own);
  return own.isFatal() ? refuse(kStatusNotSupportedValue) : findInPair((kModeCount * channel + static_cast<u32>(mode)) * (gain + offset));
}

// Here the mode is the outer index and the channel the inner one, unlike in findByMode(). The
// resistance must be in the context but counts for quarter bridges only. A quarter bridge of 120
// ohms at 5 V has mode 6 + 1 + 3 = 10, so channel 2 has pair 2 + 4 * 10 = 42.
tPlace tConstantFinder::findByBridge() {  // twelve modes
  constexpr u64 kChannelsInMode = 4;
  constexpr tCodeRow<i32> kBridges[] = {{kFullBridge, 0}, {kHalfBridge, 3}, {kQuarterBridge, 6}};
  constexpr tCodeRow<f64> kResistances[] = {{350, 0}, {120, 3}}, kExcitations[] = {{10, 0}, {5, 1}, {3, 2}};
  const i32 bridge = get(kBridgeConfiguration);
  const f64 resistance = get(kBridgeResistance);
  get(kInputRangeHigh);  // the limits must be there, though all ranges share their constants
  get(kInputRangeLow);
  i32 mode = codeOf(kBridges, bridge, kStatusUnexpected, status) + codeOf(kExcitations, get(kExcitationValue), kStatusUnexpected, status);
  if (bridge == kQuarterBridge) mode += codeOf(kResistances, resistance, kStatusUnexpected, status);
  return findInPair((getChannel() + kChannelsInMode * static_cast<u32>(mode)) * (gain + offset));
}

// Ten pairs for channels come first, then the sensors, which have only an offset; the kind of
// constant isn't looked at for them. With fields of 4 bytes, the second sensor is at 4 + 10 * 8 =
// 84.
tPlace tConstantFinder::findColdJunction() {
  constexpr u32 kPairCount = 10;
  if (!context.hasKey(kConstantGroup) || get(kConstantGroup) != kColdJunctionConstants) return findByChannel();
  const u32 channel = getChannel();
  // parseChannelNumber() adds kFirstSensorChannel to the number of a sensor. A lower number isn't
  // a sensor's, and the subtraction below would wrap.
  if (channel < kFirstSensorChannel) return refuse(kStatusUnexpected);
  return {u64{offset} * (channel - kFirstSensorChannel) + kPairCount * (gain + offset), offset};
}

// A channel owns a run of entries of one size. With 3 entries before the third kind, 5 from it on
// and 4 bytes in each, channel 1 starts at 8 * 4 = 32 and its kDSAEntry3 is at 32 + 3 * 4 = 44.
tPlace tConstantFinder::findDeltaSigmaEntry() {
  const tDeltaSigmaConstants* entries = product.calibration->deltaSigma;
  if (!entries) return refuse(kStatusUnexpected);
  const u32 size = getFieldSize(entries->type, status);
  const u64 start = u64{entries->countBeforeEntry3 + entries->countFromEntry3} * size * getChannel();
  switch (get(kAcquisitionKind)) {
    case kDSAEntry1:
      return {start, size};
    case kDSAEntry2:
      return {start + size, size};
    case kDSAEntry3:
      return {start + entries->countBeforeEntry3 * size, size};
  }
  return refuse(kErrorInvalidConstants);
}

// Takes bit numbers, not masks: flags({1, 4}) is 2 + 16 = 18.
constexpr u32 flags(std::initializer_list<u32> bits) {
  u32 mask = 0;
  for (const u32 bit : bits) mask |= 1u << bit;
  return mask;
}
// A single bit has no meaning to the library: the bits that must be set and those that must be clear choose a rule together.
const tConstantFinder::tLayout tConstantFinder::kLayouts[] = {{flags({2, 5, 6}), flags({1, 4, 9}), &tConstantFinder::findByRange},
                                                              {flags({1, 4, 10}), flags({2, 5, 6, 7, 9}), &tConstantFinder::findByCoupling},
                                                              {flags({2}), flags({1, 4, 5, 6, 7, 9}), &tConstantFinder::findByPolarity},
                                                              {flags({1, 4}), flags({2, 5, 6, 7, 9}), &tConstantFinder::findByChannel},
                                                              {flags({2, 5}), flags({1, 4, 6, 7, 9}), &tConstantFinder::findBySmallRange},
                                                              {flags({1, 4, 7}), flags({2, 5, 6, 9, 11}), &tConstantFinder::findByResolution},
                                                              {flags({1, 4, 7, 9}), flags({2, 5, 6}), &tConstantFinder::findByResolutionAndTerminal},
                                                              {flags({1, 4, 7, 11}), flags({2, 5, 6, 9}), &tConstantFinder::findByFilter}};

// The cold-junction format and the kP4450Model model override the layout flags, so they are tested
// first. A product with neither bit 0 nor a layout bit is looked up by mode.
tPlace tConstantFinder::find() {
  if (status.isFatal()) return {};
  const tCalibrationRecord& calibration = *product.calibration;
  if (calibration.inputConstants && calibration.inputConstants->kind == kConstantsWithColdJunction) return findColdJunction();
  if (model == kP4450Model) return findByBridge();
  constexpr u32 kHasLayout = flags({0}), kIsConstantLayout = flags({3}), kLayoutBits = flags({1, 2, 3, 4, 5, 6, 7, 9});
  if (!(calibration.layout & kHasLayout)) return calibration.layout & kLayoutBits ? refuse(kStatusNotSupportedValue) : findByMode();
  // The first row that matches wins. A layout with bits 1, 4 and 10 fits both the row for coupling
  // and the plain row for channels, so the row for coupling must stay in front.
  if (calibration.layout & kIsConstantLayout)
    for (const tLayout& layout : kLayouts)
      if ((calibration.layout & layout.set) == layout.set && !(calibration.layout & layout.clear)) return (this->*layout.find)();
  return refuse(kStatusNotSupportedValue);
}

// A place may end exactly at the end of the data: offset 60 with size 4 fits into 64 bytes, offset
// 61 doesn't. The sum is made in 64 bits, and once it has passed, the offset can be narrowed
// without loss.
tConstantPlace checkPlace(const tPlace& place, u32 dataSize, tStatus2& status) {
  if (place.offset + place.size > dataSize) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? tConstantPlace() : tConstantPlace{static_cast<u32>(place.offset), place.size};
}
}

tConstantPlace findConstant(const tProductDescriptor& product, const tCalibrationContext& context, u32 dataSize, tStatus2& status) {
  return checkPlace(tConstantFinder(product, context, dataSize, status).find(), dataSize, status);
}

// The coefficients follow the pairs of the output channels. With two channels, pairs of 8 bytes
// and 16 bytes of coefficients per channel, the block starts at 16 and has 32 bytes.
tConstantPlace findCoefficientBlock(const tProductDescriptor& product, u32 dataSize, tStatus2& status) {
  const tConstantFormat* format = product.calibration ? product.calibration->outputConstants : nullptr;
  if (!format || !product.analogOutput) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  const tOutputRecord& output = *product.analogOutput;
  const u32 pairs = (getFieldSize(format->gainType, status) + getFieldSize(format->offsetType, status)) * output.channelCount;
  return checkPlace({pairs, output.coefficientSize * output.channelCount}, dataSize, status);
}
}
