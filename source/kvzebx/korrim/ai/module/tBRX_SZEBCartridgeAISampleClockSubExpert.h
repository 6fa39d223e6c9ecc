#pragma once
#include "tBRXCartridgeAISampleClockSubExpert.h"

namespace nKVOVX100 {
// The sample clock of a module that has a converter for each channel. There is no convert clock: the slot's timer starts all conversions,
// which take the time of the converters' mode.
class tBRX_SZEBCartridgeAISampleClockSubExpert : public tBRX_ZEBBaseCartridgeAISampleClockSubExpert {
 public:
  tBRX_SZEBCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status);
  void analyze(tStatus2& status) override;
  void compile(const tDeferredRoutes& deferred, tStatus2& status) override;

 private:
  struct tConversion {  // of one channel
    f64 offset = 0;     // s, until it is complete
    f64 maximumRate = std::numeric_limits<f64>::infinity();
  };
  u32 getSensorTicks(tStatus2& status) const;
  tConversion timeConversion(const tBRXCartridgeAIChannelExpert& channel, u32 sensorTicks, tStatus2& status);
  tConversion timeAtOwnPace(u32 sensorTicks, tStatus2& status);
  tConversion timeByMode(u32 sensorTicks, tStatus2& status);
  f64 getRateFor(u32 ticks, f64& offset) const;
  u32 getConversionTicks(tStatus2& status);
  void routeConvertPulse(tDeferredRoutingSettings* deferred, tStatus2& status);

  tSampleClockDelay delay{timing.timebases.rate};
};
}
