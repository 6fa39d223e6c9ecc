#pragma once
#include "controlOperations.h"
#include "digitalSettings.h"
#include "kvjwx/iDigControlProviderExpert.h"
#include "tSettingsManager.h"

namespace nKVOVX100 {
// Prepares the output lanes of a chassis for their first values. The chassis's device expert owns it, and compiles it for every output.
class tTessikChassisDOPrimingSubExpert : public tControlProvider {
 public:
  struct tOutput {
    bool isClocked = false, hasSerialLines = false, usesOnboardMemory = false;
    u32 timingID = kAllOnes;
    u32 adaptorID = kAllOnes;  // that feeds serial modules
    tVector<nKVOVR100::tPortLineMask> lanes = {};
  };

  ~tTessikChassisDOPrimingSubExpert() override;  // takes its settings back
  void initialize(iTaskFacade* task, nKVJWX100::iDigControlProviderExpert& newOperations, const tGUID& chassis, tStatus2& status);
  void compile(const tOutput& output, tStatus2& status);                   // joins the list of operations too
  void addSerialPriming(tControlOperationAdder& adder, tStatus2& status);  // once the stream runs, before the clock does

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  nKVJWX100::iDigControlProviderExpert* operations = nullptr;
  tSettingsManager<nKVOVR100::tTessikChassisDOPrimingSettings> priming;
};
}
