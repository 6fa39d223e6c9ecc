#pragma once
#include "kvwaj/iPrimitiveSupervisor.h"
#include "kvyosk/iStateTracker.h"

namespace nKVYOSK100 {
using nKVJOXT100::tStatus2;

// Tells the runtime how far a `tSupervisor` has come: 10 to 40 by phases, 50 to 70 by control operations.
class tSupStateTracker : public iStateTracker {
 public:
  void beginControlOperation(i32, tStatus2&) override {}
  void endControlOperation(i32 code, tStatus2& status) override;
  u32 takesPartInCommit() override { return flags >> kCommitBit & 1; }
  u32 takesPartInPreStart() override { return flags >> kPreStartBit & 1; }
  u32 takesPartInStart() override { return flags >> kStartBit & 1; }
  u32 takesPartInStop() override { return flags >> kStopBit & 1; }
  u32 takesPartInPostStop() override { return flags >> kPostStopBit & 1; }
  u32 takesPartInUncommit() override { return flags >> kUncommitBit & 1; }
  u32 takesPartIn(i32 code) override;
  i32 getState() override { return state; }

  virtual void setTakesPartInCommit(u32 value, tStatus2& status) { setFlag(kCommitBit, value, status); }
  virtual void setTakesPartInPreStart(u32 value, tStatus2& status) { setFlag(kPreStartBit, value, status); }
  virtual void setTakesPartInStart(u32 value, tStatus2& status) { setFlag(kStartBit, value, status); }
  virtual void setTakesPartInStop(u32 value, tStatus2& status) { setFlag(kStopBit, value, status); }
  virtual void setTakesPartInPostStop(u32 value, tStatus2& status) { setFlag(kPostStopBit, value, status); }
  virtual void setTakesPartInUncommit(u32 value, tStatus2& status) { setFlag(kUncommitBit, value, status); }
  void setTakesPartIn(u32 code, tStatus2& status);  // a control code; others change nothing

 private:
  enum tBit : u32 { kCommitBit, kPreStartBit, kStartBit, kStopBit, kPostStopBit, kUncommitBit };
  void setFlag(u32 bit, u32 value, const tStatus2& status) {
    if (!status.isFatal()) flags = value ? flags | 1u << bit : flags & ~(1u << bit);
  }
  i32 state = 0;
  u32 flags = 0;  // a bit for each control operation in which the supervisor takes part
};

// Has the supervisor undo, the latest first, what the tracker says that it has done.
void unwindSupervisorControlOperations(iStateTracker& tracker, nKVWAJ100::iPrimitiveSupervisor& supervisor, tStatus2& status);
}
