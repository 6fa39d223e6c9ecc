#pragma once
#include "controlOperations.h"
#include "outputSettings.h"
#include "tCDIOTimingExpert.h"

namespace nKVOVX100 {
// The timing of output lines. It cuts a finite number of samples into blocks that the engine's counter can hold.
class tQRT5CDIOOutputTimingExpert : public tCDIOTimingExpert {
 public:
  tQRT5CDIOOutputTimingExpert();

 private:
  tPrimitiveRegistration& getController() override { return controller; }
  void setUp(tStatus2& status) override;
  void fillSettings(u64 bufferSize, tStatus2& status) override;
  void addRouteOperations(u32 code, tControlList& list) override;

  void fillCounts(bool isEndless, tStatus2& status);

  tSettingsManager<nKVOVR100::tOutputTimingControllerSettings> controller;
  tAttribute<u32> allowsDefaultRate{kDefaultRateAllowed};
};
}
