#pragma once
#include "tBRX_DSACartridgeAISampleClockSubExpert.h"

namespace nKVOVX100 {
// The sample clock of a delta-sigma module that locks its own oscillator to a reference clock. The converters' mode decides on the
// oversampling factor, and the channels' filters and the rate decide on the mode.
class tBRX_DSARefClockCartridgeAISampleClockSubExpert : public tBRX_DSABaseCartridgeAISampleClockSubExpert {
 public:
  tBRX_DSARefClockCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status)
      : tBRX_DSABaseCartridgeAISampleClockSubExpert(timing, status) {}
  void analyze(tStatus2& status) override;
  void compile(const tDeferredRoutes& deferred, tStatus2& status) override;

 private:
  struct tFilterWishes {  // of the user, over all channels
    bool isSwitchedOff = false;
    std::optional<f64> cutoff;  // Hz; only where it decides on the mode
  };
  tFilterWishes collectFilterWishes(tStatus2& status) const;
  const tConversionMode* findMode(const tFilterWishes& filters, tStatus2& status);
  void chooseADCTimingMode(tStatus2& status);
  u32 getScanTicks() const;
  f64 getConverterDelay(tStatus2& status) override;
  void computeDelayCounts(tStatus2& status) override;

  bool isPerChannelMode = false;  // the module then needs no clock from the chassis
};
}
