#pragma once
#include "kvqyel/expressions.h"
#include "names.h"

// A parallel module is read and written by whole ports. These stand between the values of a channel and the image of its port.
// The module's channel expert owns and fills them; the host asks them for scalers.
namespace nKVOVX100 {
// What the expressions of both directions know: where the lines of a channel lie in the image of a parallel module.
struct tBRXCartridgeParallelDIOScaleExpression {
  void checkAllocation(i32& status) const { checkAllocations(status, ports, masks, lineOffsets, shifts); }

  tVector<u32> ports;        // the bytes of the image that have lines of the channel
  tVector<u8> masks;         // for each of them: those lines
  tVector<u32> lineOffsets;  // for each line, from the lowest on: its bit in a value
  tVector<u8> shifts;        // for each byte; of outputs only
};

// For reading: takes the lines of a channel out of its port.
class tBRXCartridgeParallelDIScaleExpression : public nKVQYEL200::iInputExpression, public tBRXCartridgeParallelDIOScaleExpression {
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;
  nKVQYEL200::iInputExpression* inner = nullptr;  // the chassis's; not owned
};

// For writing: puts the lines of a channel into its port.
class tBRXCartridgeParallelDOScaleExpression : public nKVQYEL200::iOutputExpression, public tBRXCartridgeParallelDIOScaleExpression {
 public:
  nKVQYRL100::iScaler* createScaler(void* context, tStatus2& status) override;
  nKVQYEL200::iOutputExpression* inner = nullptr;  // the chassis's; not owned
};
}
