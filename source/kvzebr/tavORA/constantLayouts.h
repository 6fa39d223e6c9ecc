#pragma once
#include "kvwez/tCalibrationContext.h"
#include "tProductDescriptor.h"

namespace nKVOVR100 {
struct tConstantPlace {
  u32 offset = 0, size = 0;  // from the start of a table's data
};
// Where the product keeps the constant that the context names. Outside of the data: -50150.
tConstantPlace findConstant(const tProductDescriptor& product, const nKVWEZ110::tCalibrationContext& context, u32 dataSize, tStatus2& status);
tConstantPlace findCoefficientBlock(const tProductDescriptor& product, u32 dataSize, tStatus2& status);
}
