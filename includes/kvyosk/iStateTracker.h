/*
 * Abstract interface without state of its own: an implementation is told when a control operation
 * begins and ends, and answers which steps, such as commit or start, it takes part in.
 */
#pragma once
#include "kvjoxt/tStatus2.h"

namespace nKVYOSK100 {
class iStateTracker {  // how far a supervisor's control operations have gone
 public:
  virtual ~iStateTracker() = default;
  virtual void beginControlOperation(i32 code, nKVJOXT100::tStatus2& status) = 0;
  virtual void endControlOperation(i32 code, nKVJOXT100::tStatus2& status) = 0;
  virtual u32 takesPartInCommit() = 0;
  virtual u32 takesPartInPreStart() = 0;
  virtual u32 takesPartInStart() = 0;
  virtual u32 takesPartInStop() = 0;
  virtual u32 takesPartInPostStop() = 0;
  virtual u32 takesPartInUncommit() = 0;
  virtual u32 takesPartIn(i32 code) = 0;
  virtual i32 getState() = 0;
};
}
