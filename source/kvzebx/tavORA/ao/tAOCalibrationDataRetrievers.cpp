/*
 * Turns ideal or stored constants into a line from output values to codes, and reads the
 * correction words of delta-sigma outputs. Scaling first asks whether ideal constants apply;
 * otherwise it reads an offset and a gain through the base's content map and inverts them. The
 * base's initialize and loadCalibrationData must come first, since they set the product, the image
 * and the map. Errors travel in the status, and after a fatal one no coefficients are appended.
 */
#include "tAOCalibrationDataRetrievers.h"
#include "attributeAccess.h"
#include "eepromFields.h"
#include "errorCodes.h"
#include "numbers.h"

KV_REGISTER_CLASS(nKVOVX100::tBaseTVR_AOCalibrationDataRetriever);
KV_REGISTER_CLASS(nKVOVX100::tBaseTVR_AO_DSACalibrationDataRetriever);

namespace nKVOVX100 {
namespace {

void appendLine(tVector<f64>& coefficients, f64 offset, f64 slope, tStatus2& status) {
  if (status.isFatal()) return;
  coefficients.push_back(offset);
  coefficients.push_back(slope);
  coefficients.checkAllocation(status);
}
}

const tOutputRecord* tBaseTVR_AOCalibrationDataRetriever::needOutputRecord(tStatus2& status) const {
  if (!product || !product->analogOutput) status.setCode(kStatusNullReference, "kvovru");
  return status.isFatal() ? nullptr : product->analogOutput;
}

// Value 0 gets code 0, and the slope is in codes per unit. With 16 bits and a bipolar reference of
// 10 it is 65536 / 20 = 3276.8, so 5 becomes 16384.
void tBaseTVR_AOCalibrationDataRetriever::getIdealOutputCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) const {
  const f64 reference = readValue(channel, kDACReferenceValue, status);
  if (const tOutputRecord* output = needOutputRecord(status))
    appendLine(coefficients, 0.0, std::exp2(output->resolution) / (output->isBipolar ? 2 * reference : reference), status);
}

void tBaseTVR_AOCalibrationDataRetriever::getScalingCoefficients(tVector<f64>& coefficients, iChannelExpert& channel, tStatus2& status) {
  if (usesDefaults) return getIdealOutputCoefficients(coefficients, channel, status);
  const tConstantFormat* format = product && product->calibration ? product->calibration->outputConstants : nullptr;
  if (!format) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;

  // The constants tell the value of a code; the way back is wanted.
  if (contents) contents->calibrationKind = kSelfCalibration;
  // The calibration kind must be set before these reads, because the map locates both constants.
  // If there is no map, readScaledField reports it.
  const tScaledConstant offsetUnit{1, format->offsetExponent, format->isOffsetNegated}, gainUnit{1, format->gainExponent};
  const f64 offset = readScaledField(makeContext(channel, kOffset, status), offsetUnit.toF64(), format->offsetType, status);
  f64 gain = readScaledField(makeContext(channel, kGain, status), gainUnit.toF64(), format->gainType, status);
  if (gain == 0.0) {
    status.setCode(kWarningInvalidCalibration, "kvovru");
    gain = 1.0;
  }
  // Solves value = offset + gain * code for the code. Offset 2 and gain 0.5 append -4 and 2, so
  // value 3 gives code 2, and 2 + 0.5 * 2 is 3 again.
  appendLine(coefficients, -offset / gain, 1.0 / gain, status);
}

void tBaseTVR_AO_DSACalibrationDataRetriever::readCalibrationCoefficients(tVector<i32>& words, tStatus2& status) const {
  const tOutputRecord* output = needOutputRecord(status);
  if (!output) return;
  words = tVector<i32>(output->channelCount);
  words.checkAllocation(status);
  // With ideal constants the list still has one element for each channel, but nothing is read into
  // it.
  if (usesDefaults || words.empty()) return;

  if (!contents) status.setCode(kStatusMissing, "kvovru");
  const u32 address = status.isFatal() ? 0 : contents->locateCoefficientBlock(status).address;
  // Word i is read at address + i * coefficientSize, so this step must match the size of the
  // field, or reads would overlap or leave gaps.
  if (output->coefficientSize != getFieldSize(kI24, status)) status.setCode(kStatusUnexpected, "kvovru");
  for (u32 i = 0; i < words.size() && !status.isFatal(); ++i)
    words[i] = static_cast<i32>(readField(image, address + i * output->coefficientSize, kI24, status));
  // Drops the words read before a failure, so that a partial list cannot pass for a whole one.
  if (status.isFatal()) words.clear();
}
}
