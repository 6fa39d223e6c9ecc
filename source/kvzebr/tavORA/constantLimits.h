#pragma once
#include "kvwez/tCalibrationContext.h"
#include "tProductDescriptor.h"

// What a product's tables say of its analog-input constants: for calibrators, and for the retrievers that stand in nominal ones.
namespace nKVOVR100 {
struct tConstantRange {
  const tScaledDecimalRange* range = nullptr;  // as the front end names it; null: it gives limits only
  const nKVOVRLP100::tCalRanges::tFormat* format = nullptr;
};
// The range in which the module is calibrated, with the exponents of its constants: that for voltage, else the last that the module
// has for current, bridges or resistance. Without a table of ranges -50004; without a front end or a range that fits -50150.
tConstantRange findFormat(const tProductDescriptor& product, tStatus2& status);

// Limits and nominal values for the range between the context's kInputRangeLow and kInputRangeHigh; without these, for the first range.
// Null after an error: -50004 without a list of limits, -50003 for an unknown range.
const nKVOVRLP100::tCalRanges::tLimits* findLimits(const tProductDescriptor& product, const nKVWEZ110::tCalibrationContext& context,
                                                   tStatus2& status);

// Gives the holder the value as a field of this tFieldType has it, integers cut toward zero. Fields of 16 bits also go into
// holders of 32. An unknown type: -50003; a holder of another type: -89000.
void storeTypedConstant(f64 value, u32 fieldType, nKVJOK100::iValue& holder, tStatus2& status);
}
