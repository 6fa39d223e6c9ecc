/*
 * Helpers that look up products and channels, translate between channel names and indices, and
 * compute means and fitted lines. Most report trouble through the status that the caller passes in
 * and return null or 0 after it, so the status has to be checked before a result is used. The line
 * fit has no status and answers with values that are not numbers instead.
 */
#include "utilities.h"
#include <limits>
#include "capabilityLookups.h"
#include "deviceRequests.h"
#include "kvqyai/utilities.h"
#include "kvwezgu/kvwezgu.h"
#include "tControlTarget.h"

namespace nKVOVR100 {
const tProductDescriptor* askCalibratedProduct(tDriverProxy* device, tStatus2& status) {
  const u32 number = tControlTarget(device).ask<u32>(kGetProductNumber, std::tuple(), status);
  const tProductDescriptor* product = status.isFatal() ? nullptr : findProductDescriptor(number, status);
  if (product && !product->calibration) status.setCode(kStatusNullReference, "kvovru");
  // A product that was found but has no calibration record is held back as well, so callers may
  // use its calibration without another test.
  return status.isFatal() ? nullptr : product;
}

bool isDataInterface(const nKVVUX100::tClass& wanted) {
  return isOneOf<nKVWEZ110::iCalibrationDataCollector, nKVWEZ110::iCalibrationDataPointStrategy>(wanted);
}

tVector<tCIWString> expandChannelList(const tWString& list, tStatus2& status) {
  tVector<tCIWString> names;
  nKVQYAI100::parseColonSyntaxStringToVectorW(list, names, status);
  names.checkAllocation(status);
  return names;
}

const tChannelRecord* findInputChannel(const tWString& physicalChannel, const tProductDescriptor& product, tStatus2& status) {
  tCIWString device, name;
  nKVQYAI100::parseNameToComponentsW(physicalChannel, device, name, status);
  name.checkAllocation(status);
  const tChannelRecord* channel = status.isFatal() ? nullptr : findChannelDescriptorByName(product, name, status);
  if (!channel) status.setCode(kStatusUnexpected, "kvovru");
  return channel;
}

i32 mapCalibrationChannelIndex(const tCIWString& physicalChannel, const tCalibrationContext& context, const tProductDescriptor* product,
                               tStatus2& status) {
  if (!product) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return 0;
  const tChannelRecord* channel = findInputChannel(physicalChannel, *product, status);
  // The terminal configuration is optional, so its presence is tested before it is read; without
  // it the inputs count as not referenced.
  const bool isReferenced = context.hasKey(kTerminalConfiguration) && context.getValue(kTerminalConfiguration, status) == kReferenced;
  if (status.isFatal()) return 0;

  constexpr i32 kGroupSize = 8;
  constexpr struct { i32 firstCode, firstIndex; } kGroups[] = {{kFirstSensorCode, 0}, {16, 8}, {32, 16}, {48, 24}};
  const i32 code = static_cast<i32>(channel->positiveInput);
  // In the group that starts at 48, code 50 becomes 24 + 50 - 48 = 26. Codes outside the groups,
  // and those of referenced inputs, are returned unchanged.
  for (const auto& [firstCode, firstIndex] : kGroups)
    if (!isReferenced && code >= firstCode && code < firstCode + kGroupSize) return firstIndex + code - firstCode;
  return code;
}

void setCalibratedChannel(tCalibrationContext& context, const tProductDescriptor& product, u32 index, tStatus2& status) {
  // The index is a position in the product's list of analog inputs. Calibrators pass the slot
  // number of their data, so slots and list must have the same order. After an error the context
  // keeps its former channel.
  if (!product.channels || index >= product.channels->analogInputs.size()) status.setCode(kStatusUnexpected, "kvovru");
  if (!status.isFatal()) context.setValue(kPhysicalChannel, product.channels->analogInputs[index].name, status);
}

f64 getMean(const tVector<f64>& samples, tStatus2& status) {
  return nKVWEZG100_doubleMean(samples.data(), static_cast<u32>(samples.size()), status.getCodePointer());
}

tFittedLine fitLineLeastSquares(std::span<const f64> x, std::span<const f64> y) {
  f64 sumX = 0, sumY = 0, sumXX = 0, sumXY = 0;
  for (std::size_t i = 0; i < x.size(); ++i) {
    sumX += x[i];
    sumY += y[i];
    sumXX += x[i] * x[i];
    sumXY += x[i] * y[i];
  }
  // Neither rounding nor noise must make a line out of one value that was taken several times.
  const auto hasSpread = [](std::span<const f64> values) { return std::ranges::adjacent_find(values, std::not_equal_to()) != values.end(); };
  const f64 count = static_cast<f64>(x.size());
  // Equal readings are refused along with equal x, so a caller that divides by the slope does not
  // meet the zero of a flat line.
  const f64 divisor = hasSpread(x) && hasSpread(y) ? sumX * sumX - count * sumXX : std::numeric_limits<f64>::quiet_NaN();
  // Both numerators and the divisor have the opposite sign of the usual form, which cancels. For x
  // = 0, 2 and y = 1, 5 the divisor is 4 - 8 = -4, the slope (12 - 20) / -4 = 2 and the intercept
  // (20 - 24) / -4 = 1.
  return {(sumX * sumY - count * sumXY) / divisor, (sumXY * sumX - sumY * sumXX) / divisor};
}
}
