#pragma once
#include "tBRXCartridgeAISampleClockSubExpert.h"
#include "tBRX_ZEBCartridgeAIConvertClockSubExpert.h"

namespace nKVOVX100 {
// The sample clock of a module with one converter behind a multiplexer. Each of its edges starts a scan, within which the convert clock
// takes the channels one after the other. It tells how fast that can be, and leaves the rate itself to the chassis.
class tBRX_ZEBCartridgeAISampleClockSubExpert : public tBRX_ZEBBaseCartridgeAISampleClockSubExpert {
 public:
  tBRX_ZEBCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status);
  void selectADCTimingMode(tStatus2& status) override;
  void analyze(tStatus2& status) override;
  void compile(const tDeferredRoutes& deferred, tStatus2& status) override;

 private:
  u32 getSettlingTicks(tStatus2& status) const;
  void placeChannels(tStatus2& status);
  f64 getScanRate(f64 convertRate, tStatus2& status);

  tBRX_ZEBCartridgeAIConvertClockSubExpert convertClock;
  tAttribute<f64> reachableRate{kReachableSampleRate};
};
}
