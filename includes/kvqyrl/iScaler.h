#pragma once
#include "kvjoxt/tStatus2.h"

namespace nKVQYRL100 {
using nKVJOXT100::tStatus2;

// Does the arithmetic of an expression. A scaler passes the raw formats on to its input unchanged.
class iScaler {
 public:
  enum tScaledDataFormat : i32 {
    kScaledF64 = 2,
    kLineStatesU32 = 4,  // digital lines
    kRawI16 = 5,         // codes as they come, without scaling
    kRawI32 = 6,
    kRawU32 = 7,
    kRawU64 = 16  // status words of counters
  };
  virtual ~iScaler() = default;
  // Turns samples of ONE channel from frames into values (input) or from values into frames (output).
  // Values lie `valueStride` bytes apart, frames `frameSize` bytes.
  virtual void scale(void* values, u32 valueStride, void* frames, u32 frameSize, u32 zero, u64 sampleCount, tScaledDataFormat format,
                     tStatus2& status) = 0;
};

class tScalerFactory {  // the caller owns the result, the result owns its inputs; they are deleted when the call fails
 public:
  static iScaler* createSoftwareQuarterBridgeCompletionScaler(f64 nominalResistance, iScaler* input, tStatus2& status);
  static iScaler* createCounterStatusScaler(u64 statusSelector, iScaler* counterStatus, tStatus2& status);
  static iScaler* createInputMaskingScaler(i32 maskWidth, iScaler* data, iScaler* counterStatus, tStatus2& status);
  static iScaler* createPortSplittingDIScaler(const tVector<u32>& ports, const tVector<u8>& masks, const tVector<u32>& lineOffsets, iScaler* input,
                                              tStatus2& status);
  static iScaler* createPortSplittingDOScaler(const tVector<u32>& ports, const tVector<u8>& masks, const tVector<u32>& lineOffsets, iScaler* output,
                                              tStatus2& status);
  static iScaler* createPortSplittingShiftingDOScaler(const tVector<u32>& ports, const tVector<u8>& masks, const tVector<u32>& lineOffsets,
                                                      const tVector<u8>& shifts, iScaler* output, tStatus2& status);
};
}
