#pragma once
#include <vector>
#include "kvviq/iDeviceExpert.h"

namespace nKVJWX100 {
using nKVJOXT100::tStatus2;
using nKVWAJ100::tControlOperation;

enum tPlace : u32 { kInFront = 0, kBehind = 1 };  // of all that is there

// Collects the control operations of a chassis and its modules. `placeUp` counts for commit and start, `placeDown` for stop and uncommit.
// Pre-start operations come before the start of all providers, post-stop operations behind their stop.
class iDigControlProviderExpert : public virtual nKVVIQ200::iControlProviderExpert {
 public:
  virtual void reset(tStatus2& status) = 0;  // at the start of every compile
  virtual void registerControlProvider(nKVVIQ200::iControlProviderExpert* provider, u32 placeUp, u32 placeDown, tStatus2& status) = 0;
  virtual void addCommitControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) = 0;
  virtual void addPreStartControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) = 0;
  virtual void addPostStopControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) = 0;
  virtual void addUncommitControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) = 0;
};
// The host's implementation, which a digital device expert holds for its chassis and all modules.
class tDigControlProviderExpert : public iDigControlProviderExpert {
 public:
  void reset(tStatus2& status) override;
  void registerControlProvider(nKVVIQ200::iControlProviderExpert* provider, u32 placeUp, u32 placeDown, tStatus2& status) override;
  void addCommitControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) override;
  void addPreStartControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) override;
  void addPostStopControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) override;
  void addUncommitControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) override;
  void addCommitControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) override;
  void addStartControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) override;
  void addStopControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) override;
  void addUncommitControlOperations(nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) override;

 private:
  struct tEntry {  // a provider, or an operation
    nKVVIQ200::iControlProviderExpert* provider = nullptr;
    tControlOperation operation;
  };
  enum tPhase { kCommit, kPreStart, kStart, kStop, kPostStop, kUncommit, kPhaseCount };
  using tAdd = void (nKVVIQ200::iControlProviderExpert::*)(nKVVIQ200::tControlOperationAdder&, tStatus2&);
  void insert(tPhase phase, const tEntry& entry, u32 place, tStatus2& status);
  void list(tPhase phase, tAdd addOfProvider, nKVVIQ200::tControlOperationAdder& adder, tStatus2& status) const;
  std::vector<tEntry> lists[kPhaseCount];
};
}
