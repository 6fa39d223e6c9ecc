/*
 * Calibrates a module with six ranges, one range at a time, and stores the constants of all of
 * them together. A setup context must come first: it fixes the channels and the selected row, on
 * which the later steps for points depend. For a fitted range, compile prepares an acquisition and
 * process files its result under that row; for a derived range, adjust only records a resistance
 * or a mark. Commit then walks the rows, fitting lines to the points of some and scaling the
 * stored constants of a base row for the others.
 */
#include <algorithm>
#include <cmath>
#include "aiCalibrationStrategies.h"
#include "numbers.h"
#include "tBaseBRXCartridgeCalibrator.h"
#include "tError.h"
#include "utilities.h"

namespace nKVOVR100 {
namespace {
enum tQ628Error : i32 {
  kErrorAdjustWithoutRange = -201005,
  kErrorOnlyOneChannel = -201494,
  kErrorPointsWithoutRange = -201497,
  kErrorRangeHasNoPoints = -201499,
  kErrorChannelNotInSetup = -201500,
  kErrorResistanceOutOfRange = -201501
};

// The order counts. Commit goes through the rows upwards and a derived row reads the constants of
// its base, so 60 V must come after 16 V and the current range after 65 mV. kNoRow lies beyond
// kRowCount and must not be used as an index.
enum tRow : u32 { kRow16V, kRow65mV, kRowIEPE, kRow60V, kRowCurrent, kRowBridge, kRowCount, kNoRow };
struct tRangeRow {
  f64 minimum, maximum;
  i32 usage;
  tQuantity quantity;
  tRow base;  // from whose constants its own are derived; none: they are fitted to the points
  std::array<f64, 3> points = {};

  bool isDerived() const { return base != kNoRow; }
};
// The entries stand in the order of tRow, which indexes them. Derived rows leave their points at
// zero; getDataPoints refuses to give these out.
constexpr tRangeRow kQ628CalibrationRanges[kRowCount] = {{-16.0, 16.0, kVoltage, kVoltageQuantity, kNoRow, {-12.0, 0.0, 12.0}},
                                                         {-0.065, 0.065, kVoltage, kVoltageQuantity, kNoRow, {-0.05, 0.0, 0.05}},
                                                         {-5.0, 5.0, kVoltage, kVoltageQuantity, kNoRow, {0.0, 1.0, 3.0}},
                                                         {-60.0, 60.0, kVoltage, kVoltageQuantity, kRow16V},
                                                         {-0.02, 0.02, kCurrent, kCurrentQuantity, kRow65mV},
                                                         {-0.022, 0.022, kBridge, kRatioQuantity, kNoRow, {-0.012, 0.0, 0.012}}};

constexpr f64 kRate = 51200.0;  // Hz
constexpr u32 kSamplesPerSecond = 51200;
constexpr u32 kIEPESettlingSeconds = 6, kIEPESineSeconds = 10;
constexpr f64 kIEPECurrent = 0.002, kBridgeVoltage = 3.3;
// The current range is the 65 mV range across this shunt: 0.02 A * 3.01 Ohm = 60.2 mV, which fits
// into it.
constexpr f64 kShuntResistance = 3.01;  // Ohm, of the current range

// The range of 60 V is that of 16 V behind a divider, whose lower resistance the user measures and enters. All in Ohm.
constexpr f64 kLeastResistance = 375000.0, kNominalResistance = 390000.0, kMostResistance = 405000.0, kUpperResistance = 1100000.0;
f64 getDividerFactor(f64 resistance) {
  constexpr f64 kNominalKilohms = 390.0, kItsReciprocal = 0.002564102;  // they cancel, but for the rounding of the second
  // This is (lower + upper) / lower. The nominal 390000 Ohm gives 1490000 / 390000, about 3.8205,
  // so 16 V at the converter stands for about 61 V at the input, enough for the range of 60 V.
  return (resistance + kUpperResistance) * kItsReciprocal / (resistance / kNominalKilohms);
}

template <class T>
void addOnce(tVector<T>& values, T value) {
  // Keeps the order of first appearance. Voltage is the usage of four rows, but an error message
  // should list it once.
  if (std::ranges::count(values, value) == 0) values.push_back(value);
}

tRow selectRange(const tCalibrationContext& setup, tStatus2& status) {
  const f64 minimum = setup.getValue(kInputMinimum, status), maximum = setup.getValue(kInputMaximum, status);
  const i32 usage = setup.getValue(kInputUsage, status);
  if (status.isFatal()) return kNoRow;
  tVector<i32> usages;
  tVector<f64> minimums, maximums;
  for (u32 row = 0; row < kRowCount; ++row) {
    const tRangeRow& range = kQ628CalibrationRanges[row];
    // The usage is noted before rows of another usage are skipped, so that the message about an
    // unsupported usage can list all of them. The limits are noted after it, since only those of
    // the wanted usage are of help.
    addOnce(usages, range.usage);
    if (range.usage != usage) continue;
    if (tTolerantF64{minimum, kEqualityTolerance} == range.minimum && tTolerantF64{maximum, kEqualityTolerance} == range.maximum)
      return static_cast<tRow>(row);
    addOnce(minimums, range.minimum);
    addOnce(maximums, range.maximum);
  }
  checkAllocations(status, usages, minimums, maximums);
  // No limits were gathered, so no row has this usage and the limits are not worth reporting.
  if (minimums.empty()) {
    tError(kErrorUnsupportedValue).allowed<i32>(kInputUsage, usage, usages).raise(status);
    return kNoRow;
  }
  // The usage exists, but not with this pair of limits. Each limit may well be in its list: -5 V
  // and 16 V are both supported for voltage, yet no row has them together.
  tError error(kErrorConflictingAttributes);
  error.header(kUsageGroup).property(kInputUsage, kUsageListedProperty).enumeration(kInputUsage, usage).newline();
  error.header(kUsageGroup).property(kInputMinimum, kUsageListedProperty).value(minimum).value(minimums, kUsageSupportedValues);
  error.header(kUsageGroup).property(kInputMaximum, kUsageListedProperty).value(maximum).value(maximums, kUsageSupportedValues);
  error.raise(status);
  return kNoRow;
}

void setRange(tCalibrationContext& constant, const tRangeRow& range, tStatus2& status) {
  constant.setValue(kInputRangeLow, range.minimum, status);
  constant.setValue(kInputRangeHigh, range.maximum, status);
}

void setExcitation(tCalibrationContext& context, f64 value, i32 quantity, tStatus2& status) {
  context.setValue(kExcitationSource, kInternal, status);
  context.setValue(kExcitationValue, value, status);
  context.setValue(kExcitationVoltageOrCurrent, quantity, status);
}

f64 getDeviationRMS(const tVector<f64>& samples, f64 mean) {
  f64 sum = 0.0;
  for (const f64 sample : samples) sum += (sample - mean) * (sample - mean);
  // The mean is taken out, so a constant offset under a sine does not count: the samples 1 and 3
  // with mean 2 give sqrt(2 / 2) = 1. The sum is divided by the full count, as an RMS value
  // requires.
  return std::sqrt(sum / static_cast<f64>(samples.size()));
}
}

// Calibrates the six ranges of a Q628 module. The user selects a range with a setup context and takes its points, then the next range.
// The range for IEPE sensors is AC coupled: its first point is the shorted input, the others are sines given by their RMS values.
class tQ628Calibrator : public tBaseBRXCartridgeCalibrator,
                        public nKVWEZ110::iCalibrationDataPointStrategy,
                        public iCalContextCompilationStrategy,
                        public iCalConstantCommittalStrategy,
                        public iCalDataPostProcessor {
 public:
  tQ628Calibrator() {
    compilation = this;
    dataSupplier = &supplier;
    postProcessor = this;
    constantCommittal = this;
  }
  void setSetupContext(const tCalibrationContext& setup, tStatus2& status) override;
  void getDataPoints(const tCalibrationContext& context, tValuePtr& points, tStatus2& status) override;
  void compile(tCalibrationContext& context, tStatus2& status) override;
  void process(const tCalibrationContext& context, const tChannelSamples& samples, tStatus2& status) override;
  void commit(u32 kind, iCalibrationStorage& storage, tStatus2& status) override;
  bool isComplete(const iCalibrationStorage&) const override { return std::ranges::all_of(data, &tCalibrationData::isComplete); }

 private:
  void prepare(const tNString& hostName, tStatus2& status) override;
  void clearPoints(tStatus2& status) override;
  void adjust(tCalibrationContext& context, tStatus2& status) override;

  void configureAcquisition(tCalibrationContext& context, const tRangeRow& limits, u32 seconds, tStatus2& status) const;
  u32 channelIndex(const tCIWString& physicalChannel, tStatus2& status) const;
  bool isChannelInSetup(const tCIWString& physicalChannel, tStatus2& status) const;
  void addResistance(const tVector<tCIWString>& channels, f64 resistance, tStatus2& status);
  void commitFitted(u32 row, iCalibrationStorage& storage, tStatus2& status);
  void commitDerived(u32 row, iCalibrationStorage& storage, tStatus2& status) const;

  tAIDataSupplier supplier;
  tAICalConstantValidationStrategy validation;
  // Chosen by setSetupContext and read by the steps that take points. Commit and isComplete don't
  // depend on it, as they go through all rows.
  tRow selected = kNoRow;
  tCIWString setupChannels;
  // Each row keeps its own points, so those of one range survive when the user goes on to the
  // next.
  tCalibrationData data[kRowCount];
};

void tQ628Calibrator::prepare(const tNString& hostName, tStatus2& status) {
  supplier.setHostName(hostName, status);
  validation.initialize(*product, status);
}

void tQ628Calibrator::clearPoints(tStatus2& status) {
  for (u32 row = 0; row < kRowCount && requireProduct(status); ++row) {
    // A derived row needs just one entry per channel, the resistance or the mark that the channel
    // takes part. The fitted rows hold their three points.
    const tRangeRow& range = kQ628CalibrationRanges[row];
    data[row].reset(product->analogInput->channelCount, range.isDerived() ? 1 : static_cast<u32>(range.points.size()), status);
  }
}

u32 tQ628Calibrator::channelIndex(const tCIWString& physicalChannel, tStatus2& status) const {
  const tChannelRecord* channel = findInputChannel(physicalChannel, *product, status);
  if (channel && channel->positiveInput >= product->analogInput->channelCount) status.setCode(kStatusUnexpected, "kvovru");
  // The result is the channel's slot in the calibration data, which setCalibratedChannel later
  // turns back into a name. Zero after an error is also a valid slot, so callers must look at the
  // status before they rely on it.
  return status.isFatal() ? 0 : channel->positiveInput;
}

bool tQ628Calibrator::isChannelInSetup(const tCIWString& physicalChannel, tStatus2& status) const {
  const u32 wanted = channelIndex(physicalChannel, status);
  // Channels are compared by input and not by spelling. After an error both sides can be 0 and
  // match, so the answer counts only while the status is good.
  return std::ranges::any_of(expandChannelList(setupChannels, status), [&](const tCIWString& name) { return channelIndex(name, status) == wanted; });
}

// Selecting a range
void tQ628Calibrator::setSetupContext(const tCalibrationContext& setup, tStatus2& status) {
  checkCalibrationId(setup, status);
  // A context with the wrong calibration id ends here and leaves the earlier selection and its
  // channels in force.
  if (status.isFatal()) return;
  setupChannels = setup.getValue(kPhysicalChannel, status);
  checkChannelsBelongToDevice(setupChannels, status);
  selected = selectRange(setup, status);  // none after any error, so that no point is taken on channels that were refused
  if (selected != kRowIEPE && selected != kRow60V && selected != kRowBridge) return;

  // One acquisition switches the front end to what the user is about to connect or measure.
  tCalibrationContext acquisition;
  acquisition.assign(setup, status);
  // The range of 60 V is switched on with the limits of its base, 16 V. The IEPE range runs for 6
  // s, or 307200 samples per channel, to let the input settle; the others run for one second.
  configureAcquisition(acquisition, kQ628CalibrationRanges[selected == kRow60V ? kRow16V : selected], selected == kRowIEPE ? kIEPESettlingSeconds : 1,
                       status);
  tChannelSamples discarded;
  supplier.supply(acquisition, discarded, status);
}

// The limits come from the caller, but coupling and excitation follow the selected row, so the
// selection must be made before this is called. Raw codes are read because the constants are
// computed from codes.
void tQ628Calibrator::configureAcquisition(tCalibrationContext& context, const tRangeRow& limits, u32 seconds, tStatus2& status) const {
  context.setValue(kPhysicalChannel, setupChannels, status);
  context.setValue(kSampleTimingType, kSampleClock, status);
  context.setValue(kSampleRate, kRate, status);
  context.setValue(kSampleMode, kFinite, status);
  context.setValue(kContextSamplesPerChannel, seconds * kSamplesPerSecond, status);
  context.setValue(kInputUsage, limits.usage, status);
  context.setValue(kInputMinimum, limits.minimum, status);
  context.setValue(kInputMaximum, limits.maximum, status);
  context.setValue(kReadMode, kReadRaw, status);
  context.setValue(kCoupling, selected == kRowIEPE ? kAC : kDC, status);
  context.setValue(kTerminalConfiguration, kDifferential, status);
  if (selected == kRowIEPE) setExcitation(context, kIEPECurrent, kCurrent, status);
  if (selected == kRowBridge) {
    setExcitation(context, kBridgeVoltage, kVoltage, status);
    context.setValue(kBridgeConfiguration, kFullBridge, status);
  }
}

void tQ628Calibrator::getDataPoints(const tCalibrationContext& context, tValuePtr& points, tStatus2& status) {
  checkCalibrationId(context, status);
  // The row must be tested before it is used as an index, since kNoRow lies outside the table.
  if (selected == kNoRow)
    status.setCode(kErrorPointsWithoutRange, "kvovru");
  else if (kQ628CalibrationRanges[selected].isDerived())
    status.setCode(kErrorRangeHasNoPoints, "kvovru");
  else
    giveDataPoints<f64>(kQ628CalibrationRanges[selected].points, points, status);
}

// Taking a point
void tQ628Calibrator::compile(tCalibrationContext& context, tStatus2& status) {
  checkAdjustPoint(context, status);
  if (selected == kNoRow) status.setCode(kErrorAdjustWithoutRange, "kvovru");
  const tCIWString list = context.getValue(kPhysicalChannel, status);
  const tVector<tCIWString> names = expandChannelList(list, status);
  if (status.isFatal()) return;
  if (selected == kRow60V) {  // each channel has a divider of its own
    if (names.size() > 1) status.setCode(kErrorOnlyOneChannel, "kvovru");
    if (names.empty() || !isChannelInSetup(names.front(), status)) status.setCode(kErrorChannelNotInSetup, "kvovru");
  } else if (list != setupChannels) {
    const tVector<tCIWString> setupNames = expandChannelList(setupChannels, status);
    tError(kErrorChannelListDoesNotFit).value(names, kUsageContextChannels).value(setupNames, kUsageSupportedValues).raise(status);
  }
  if (status.isFatal()) return;
  // The first point of the IEPE range is the shorted input and takes one second; once it is there,
  // the next ones are sines and take 10 s, or 512000 samples. The first channel can speak for all,
  // because the list is the one of the setup and its channels get their points together.
  const bool isSine = selected == kRowIEPE && data[kRowIEPE].hasPoints(channelIndex(names.front(), status));
  configureAcquisition(context, kQ628CalibrationRanges[selected], isSine ? kIEPESineSeconds : 1, status);
}

void tQ628Calibrator::adjust(tCalibrationContext& context, tStatus2& status) {
  if (selected == kNoRow || !kQ628CalibrationRanges[selected].isDerived()) return tBaseBRXCartridgeCalibrator::adjust(context, status);

  // Nothing is acquired for a derived range: its point only tells which channels are to get constants.
  tCalibrationContext checked;
  checked.assign(context, status);
  // Compile runs on a copy for the sake of its checks. The settings that it makes are dropped and
  // the caller's context stays as it was.
  compile(checked, status);
  const tVector<tCIWString> channels = expandChannelList(context.getValue(kPhysicalChannel, status), status);
  if (selected == kRow60V) return addResistance(channels, context.getValue(kReferenceValue, status), status);
  // Both values are placeholders. The point makes this channel one of those that commitDerived
  // visits, which takes nothing from it for the current range.
  for (const tCIWString& name : channels) data[kRowCurrent].addPoint(channelIndex(name, status), 0.0, 0.0, status);
}

void tQ628Calibrator::addResistance(const tVector<tCIWString>& channels, f64 resistance, tStatus2& status) {
  if (status.isFatal()) return;
  // Both bounds are exclusive, so exactly 375000 Ohm is refused. A value that is not a number
  // fails both comparisons and is refused too.
  if (resistance > kLeastResistance && resistance < kMostResistance)
    return data[kRow60V].addPoint(channelIndex(channels.front(), status), kNominalResistance, resistance, status);
  tError error(kErrorResistanceOutOfRange);
  error.value(channels, kUsageChannelName).value(resistance, kUsageRequestedValue);
  error.value(kLeastResistance, kUsageMinimum).value(kMostResistance, kUsageMaximum).raise(status);
}

void tQ628Calibrator::process(const tCalibrationContext& context, const tChannelSamples& samples, tStatus2& status) {
  if (!requireProduct(status)) return;
  const tVector<tCIWString>& names = supplier.getChannelNames();
  // Names and samples are matched by position, so their counts must agree. The error also keeps
  // the loop from running with kNoRow, which would index beyond the data.
  if (selected == kNoRow || samples.size() != names.size() || names.size() > product->analogInput->channelCount)
    status.setCode(kStatusUnexpected, "kvovru");
  const f64 reference = context.getValue(kReferenceValue, status);
  for (std::size_t i = 0; i < names.size() && !status.isFatal(); ++i) {
    const u32 channel = channelIndex(names[i], status);
    const f64 mean = getMean(samples[i], status);
    tCalibrationData& points = data[selected];
    // Other ranges take the mean code against the reference. The IEPE range takes the mean just
    // once per channel, for the shorted input at 0 V whatever reference was given, and after that
    // the RMS deviation, because the mean of a sine says nothing about its size.
    if (selected != kRowIEPE)
      points.addPoint(channel, mean, reference, status);
    else if (points.hasPoints(channel))
      points.addPoint(channel, getDeviationRMS(samples[i], mean), reference, status);
    else
      points.addPoint(channel, mean, 0.0, status);
  }
}

// Storing. Derived ranges stand behind their bases, and so get the new constants of these.
void tQ628Calibrator::commit(u32, iCalibrationStorage& storage, tStatus2& status) {
  for (u32 row = 0; row < kRowCount && requireProduct(status); ++row) {
    if (kQ628CalibrationRanges[row].isDerived())
      commitDerived(row, storage, status);
    else
      commitFitted(row, storage, status);
  }
}

void tQ628Calibrator::commitFitted(u32 row, iCalibrationStorage& storage, tStatus2& status) {
  const tRangeRow& range = kQ628CalibrationRanges[row];
  data[row].validate(status);
  const auto* format = nKVOVRLP100::tCalRanges::selectRange(product->calibration->ranges, range.minimum, range.maximum, range.quantity, status);
  if (!format) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  // All rows share one validation object, so the exponent must be set anew for each range before
  // its constants are stored.
  validation.setGainExponent(format->value.gainExponent);

  tCalibrationContext constant;
  setRange(constant, range, status);
  const auto commitChannel = [&](u32 channel, const tCalibrationData::tPoints& points) {
    // The shorted input of the IEPE range gives its offset, and only the sines its gain.
    const std::size_t first = row == kRowIEPE ? 1 : 0, anchor = row == kRowIEPE ? 0 : points.measured.size() / 2;
    // Codes are x and references are y, so the slope is the input quantity per code. Sines of 1
    // and 3 V read as 200000 and 600000 codes would give 2 / 400000 = 0.000005 V per code.
    const f64 slope = fitLineLeastSquares(std::span(points.measured).subspan(first), std::span(points.references).subspan(first)).slope;
    setCalibratedChannel(constant, *product, channel, status);
    validation.storeLine(constant, slope, points, anchor, storage, status);
  };
  data[row].forEachCalibratedChannel(commitChannel, status);
}

void tQ628Calibrator::commitDerived(u32 row, iCalibrationStorage& storage, tStatus2& status) const {
  const tRangeRow& range = kQ628CalibrationRanges[row];
  tCalibrationContext constant, baseConstant;
  setRange(constant, range, status);
  setRange(baseConstant, kQ628CalibrationRanges[range.base], status);
  // The template argument picks the type of the stored code: gains are unsigned, offsets signed.
  // The kind is written into the context of the base range, which serves as the key for the
  // lookup.
  const auto readBase = [&]<class T>(i32 kind, T) -> f64 {
    tValue<T> code;
    baseConstant.setValue(kConstantKind, kind, status);
    storage.readCachedValue(baseConstant, code, status);
    return code.get();
  };
  const auto commitChannel = [&](u32 channel, const tCalibrationData::tPoints& points) {
    setCalibratedChannel(constant, *product, channel, status);
    setCalibratedChannel(baseConstant, *product, channel, status);
    const f64 baseGain = readBase(kGain, u32()), baseOffset = readBase(kOffset, i32());
    // A gain of zero must be caught before the offset is divided by it.
    if (baseGain == 0) status.setCode(kErrorInvalidConstants, "kvovru");
    if (status.isFatal()) return;
    const f64 gain = row == kRow60V ? getDividerFactor(points.references.front()) * baseGain : baseGain / kShuntResistance;
    // The offset is scaled by the same factor as the gain. For the current range, a base gain of
    // 301000 with an offset of 602 gives 301000 / 3.01 = 100000 and 100000 * 602 / 301000 = 200.
    validation.store(constant, {{kGain, gain, false}, {kOffset, gain * baseOffset / baseGain, true}}, storage, status);
  };
  data[row].forEachCalibratedChannel(commitChannel, status);
}
}

KV_REGISTER_CLASS(nKVOVR100::tQ628Calibrator);
