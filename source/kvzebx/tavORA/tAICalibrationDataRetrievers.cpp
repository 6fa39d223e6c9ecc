/*
 * Produces the coefficients that turn input codes into values: two for a line, four for a
 * polynomial. The constants are either ideal, from the limits of a range or of the front end, or
 * stored. For stored ones, a context is filled with what identifies them, the range supplies the
 * exponents, and the base's content map finds the place in the image, so the base must be
 * initialized and loaded first. Coefficients are appended together at the end, so an earlier
 * failure leaves the caller's list as it was.
 */
#include "tAICalibrationDataRetrievers.h"
#include "attributeAccess.h"
#include "constantLimits.h"
#include "errorCodes.h"
#include "numbers.h"

namespace nKVOVX100 {
namespace {
f64 getCodeCount(const tConverterRecord& converter) { return std::exp2(converter.resolution == 14 ? 16 : converter.resolution); }  // 14 come as 16

template <class K>
void addChannelValue(tCalibrationContext& context, iChannelExpert& channel, tAttributeKey<K> key, tStatus2& status) {
  // A value that the channel cannot give is an error here, whereas the base's
  // fillCalibrationContext skips it. Callers therefore add only keys that the product calls for.
  context.setValue(key, readValue(channel, key, status), status);
}
}

// Checks the front end too, though it returns only the converter: after a non-null result callers
// use product->analogInput->frontEnd without another check.
const tConverterRecord* needConverter(const tProductDescriptor* product, tStatus2& status) {
  const tInputRecord* input = product ? product->analogInput : nullptr;
  if (!input || !input->converter || !input->frontEnd) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? nullptr : input->converter;
}

// For a 24-bit code in the upper bits of a 4-byte sample, the raw number is the code times 2^(32 -
// 24) = 256, so the gain is divided by 256.
f64 toRawGain(f64 gainPerCode, const tConverterRecord& converter) {
  return converter.isLeftJustified ? gainPerCode / std::exp2(8.0 * converter.sampleWidth - converter.resolution) : gainPerCode;
}

// A non-null result also vouches for product->calibration, which readLine and the polynomial code
// then use unchecked.
const tConstantFormat* tBaseTVR_AICalibrationDataRetriever::needFormat(tStatus2& status) const {
  if (!product || !product->calibration || !product->calibration->inputConstants) status.setCode(kStatusUnexpected, "kvovru");
  return status.isFatal() ? nullptr : product->calibration->inputConstants;
}

const tScaledDecimalRange* tBaseTVR_AICalibrationDataRetriever::getRange(iChannelExpert& channel, tStatus2& status) const {
  auto* queries = objectCast<iBRXAIChannelQueries>(&channel);
  if (!queries) status.setCode(kStatusNullReference, "kvovru");
  return status.isFatal() ? nullptr : queries->getScaling(status).range;
}

f64 tBaseTVR_AICalibrationDataRetriever::readConstant(tCalibrationContext& context, i32 constantKind, u32 type, tStatus2& status) {
  if (image.empty()) status.setCode(kErrorDeviceNotFound, "kvovru");
  if (contents) contents->calibrationKind = kSelfCalibration;
  context.setValue(kConstantKind, constantKind, status);
  return readScaledField(context, 1.0, type, status);
}

// Takes the context by value, so the kinds set during the reads do not reach the caller's copy. A
// null range, or one that the product's table does not have, ends in kStatusUnexpected and a line
// of zeros.
auto tBaseTVR_AICalibrationDataRetriever::readLine(tCalibrationContext context, const tScaledDecimalRange* range, tStatus2& status) -> tLine {
  context.checkAllocation(status);
  const tConstantFormat* format = needFormat(status);
  const nKVOVRLP100::tCalRanges* ranges = format ? product->calibration->ranges : nullptr;
  const auto* entry = ranges && range ? nKVOVRLP100::tCalRanges::findRange(ranges, *range, status) : nullptr;
  if (!entry) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  const tScaledConstant offsetUnit{1, entry->value.offsetExponent, format->isOffsetNegated}, gainUnit{1, entry->value.gainExponent};
  // Both reads change the same context. Braces guarantee evaluation from left to right, so each
  // read sees its own kind.
  return {readConstant(context, kOffset, format->offsetType, status) * offsetUnit.toF64(),
          readConstant(context, kGain, format->gainType, status) * gainUnit.toF64()};
}

void tBaseTVR_AICalibrationDataRetriever::getIdealCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) const {
  const f64 low = readValue(channel, kInputRangeLow, status), high = readValue(channel, kInputRangeHigh, status);
  const tConverterRecord* converter = needConverter(product, status);
  if (!converter) return;
  // Spreads the range over the steps between codes: -10 to 10 with 16 bits gives 20 / 65535, about
  // 0.000305 per code.
  const f64 codeCount = getCodeCount(*converter), gain = (high - low) / (codeCount - 1);
  // With offset coding, code 0 stands at the bottom of the range. In the example above the offset
  // becomes -32768 * gain, about -10.00015, and code 65535 gives about 9.99985. A module on
  // defaults keeps offset 0 even then.
  const bool startsBelowZero = converter->isOffsetCoded && !usesDefaults && low < 0.0;
  appendValues(coefficients, {startsBelowZero ? -codeCount / 2 * gain : 0.0, toRawGain(gain, *converter)}, status);
}

void tBaseTVR_AICalibrationDataRetriever::getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) {
  if (usesDefaults) return getIdealCoefficients(coefficients, channel, status);
  const tScaledDecimalRange* range = getRange(channel, status);
  const tConverterRecord* converter = needConverter(product, status);
  if (!converter) return;

  // Each timing mode, and the filter, may have constants of its own.
  tCalibrationContext context;
  fillCalibrationContext(channel, context, status);
  // These keys go in before readLine, because they help to tell apart the constants that it looks
  // up. needConverter has already made sure that the product, its input and its front end exist.
  const tConversionModes* modes = converter->modes;
  if (modes) addChannelValue(context, channel, kADCTimingMode, status);
  if (!product->analogInput->frontEnd->filterCutoffs.empty() || (modes && modes->filterCount != 0))
    addChannelValue(context, channel, kFilterEnable, status);

  const tLine line = readLine(context, range, status);
  // The stored line counts from the middle of the codes. For 16-bit offset coding with gain 0.001
  // and offset 0.5, c0 is 0.5 - 32.768 = -32.268, so raw code 32768 gives 0.5 again.
  const f64 offsetOfCoding = converter->isOffsetCoded ? getCodeCount(*converter) / 2 * line.gain : 0.0;
  appendValues(coefficients, {line.offset - offsetOfCoding, toRawGain(line.gain, *converter)}, status);
}

void tTVR_AIHardwareCalibrationDataRetriever::getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) {
  getIdealCoefficients(coefficients, channel, status);
}

void tTVR_AIHardwareCalibrationDataRetriever::getHardwareCalibrationConstants(tVector<i32>& constants, iChannelExpert& channel, tStatus2& status) {
  if (status.isFatal()) return;
  // The list is replaced, not extended as in the scaling methods. A status that is fatal on entry
  // leaves it alone.
  constants.clear();
  if (usesDefaults) return appendValues(constants, {0, 0}, status);
  const tConstantFormat* format = needFormat(status);
  if (!format) return;

  constexpr u32 kKindWithUncalibratedSensor = 2;
  if (format->kind == kKindWithUncalibratedSensor) {
    constexpr std::u16string_view kSensor = u"/_cjtemp";
    const tCIWString name = readValue(channel, kPhysicalChannel, status);
    name.checkAllocation(status);
    // For such a format a channel with, say, "/_cjtemp0" in its name, in upper or lower case, gets
    // an empty list and no error. Callers must allow for a list without the usual two constants.
    if (findCaseInsensitiveW(name.data(), name.size(), 0, kSensor.data(), kSensor.size()) >= 0) return;
  }

  tCalibrationContext context;
  fillCalibrationContext(channel, context, status);
  tLine codes;
  // The channel chooses between the stored codes and the nominal ones of the limits. Here tLine
  // holds plain codes: no exponent is applied, since the module takes them as integers.
  if (!readValue(channel, kNominalConstants, status))
    codes = {readConstant(context, kOffset, format->offsetType, status), readConstant(context, kGain, format->gainType, status)};
  else if (const auto* limits = nKVOVR100::findLimits(*product, context, status))
    codes = {limits->nominalOffset, limits->nominalGain};
  appendValues(constants, {truncateTo<i32>(codes.offset), truncateTo<i32>(codes.gain)}, status);
}

// Ignores the channel: the gain comes from the front end's voltage limits, so every range gets the
// same one. Limits of -10 and 10 with 16 bits give 20 / 65535.
void tTVR_AIAnalogRangeHardwareCalibrationDataRetriever::getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert&, tStatus2& status) {
  const tConverterRecord* converter = needConverter(product, status);
  if (!converter) return;
  const tLimits& limits = product->analogInput->frontEnd->voltage;
  appendValues(coefficients, {0.0, (limits.maximum - limits.minimum) / (std::exp2(converter->resolution) - 1)}, status);
}

void tTVR_MCalCalibrationDataRetriever::getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) {
  // This path appends two coefficients and the stored one four, so callers must go by the length
  // of the list.
  if (usesDefaults) return getIdealCoefficients(coefficients, channel, status);
  // fillCalibrationContext passes over attributes that a channel lacks. These two are demanded
  // beforehand, so that their absence is reported.
  needAttribute(channel, kPhysicalChannel, status);
  needAttribute(channel, kInputUsage, status);
  const tScaledDecimalRange* range = getRange(channel, status);
  tCalibrationContext context;
  fillCalibrationContext(channel, context, status);
  const tLine line = readLine(context, range, status);
  if (status.isFatal()) return;

  // Set only after readLine, which needs the range's own offset and gain. From here on kOffset and
  // kGain name the polynomial's first two terms.
  context.setValue(kConstantGroup, kPolynomialConstants, status);
  const auto term = [&](i32 kind) { return readConstant(context, kind, product->calibration->inputConstants->auxiliaryType, status) * line.gain; };
  // Puts the polynomial into the range's line: value = offset + gain * p(code). With gain 2,
  // offset 1 and p = 0.5 + code, the list is 2, 2, 0, 0; code 3 gives 8, which is 1 + 2 * 3.5.
  appendValues(coefficients, {term(kOffset) + line.offset, term(kGain), term(kThirdCoefficient), term(kFourthCoefficient)}, status);
}

void tTVR_MCalCalibrationDataRetriever::appendRangeCalibrationData(tVector<f64>& coefficients, const tScaledDecimalRange& range, tStatus2& status) {
  const f64 low = range.minimum.toF64(), high = range.maximum.toF64();
  if (usesDefaults) {
    // Dividing by the code count less 2 makes the range symmetric: for -10 to 10 with 16 bits the
    // gain is 20 / 65534, so code 32767 gives exactly 10 before any adjustment for the sample's
    // layout.
    if (const tConverterRecord* converter = needConverter(product, status))
      appendValues(coefficients, {0.0, toRawGain((high - low) / (getCodeCount(*converter) - 2), *converter)}, status);
    return;
  }
  constexpr u32 kConstantsByRange = 1 << 6;  // a flag of the layout
  // No channel is at hand, so the context below holds nothing but the limits of the range. That is
  // enough only for a layout with this flag. needFormat comes first, as it guards the access to
  // the calibration record.
  if (needFormat(status) && !(product->calibration->layout & kConstantsByRange)) status.setCode(kStatusNotSupportedValue, "kvovru");
  tCalibrationContext context;
  context.setValue(kInputRangeLow, low, status);
  context.setValue(kInputRangeHigh, high, status);
  const tLine line = readLine(context, &range, status);
  appendValues(coefficients, {line.offset, line.gain}, status);
}
}
KV_REGISTER_CLASS(nKVOVX100::tBaseTVR_AICalibrationDataRetriever);
KV_REGISTER_CLASS(nKVOVX100::tTVR_AIHardwareCalibrationDataRetriever);
KV_REGISTER_CLASS(nKVOVX100::tTVR_AIAnalogRangeHardwareCalibrationDataRetriever);
KV_REGISTER_CLASS(nKVOVX100::tTVR_MCalCalibrationDataRetriever);
