#pragma once
#include "tModuleTiming.h"

namespace nKVOVX100 {
// The timebase of a convert clock, which owns it. The slot's timer can only count 80 MHz.
class tBRX_ZEBCartridgeAIConvertTimebaseSubExpert {
 public:
  tBRX_ZEBCartridgeAIConvertTimebaseSubExpert(const tModuleTiming& timing, tStatus2& status);
  f64 getRate(tStatus2& status);  // another source: -50150
  void compile(tStatus2& status);

 private:
  const tModuleTiming& timing;
  tAttribute<i32> source{kConvertTimebase};
};

// Paces the conversions within one scan of a multiplexed module. The module's sample clock owns it, and analyzes it once the converter's
// mode is chosen.
class tBRX_ZEBCartridgeAIConvertClockSubExpert {
 public:
  tBRX_ZEBCartridgeAIConvertClockSubExpert(const tModuleTiming& timing, tStatus2& status);  // `timing` outlives it
  void analyze(tStatus2& status);
  void compile(tStatus2& status);

  // What the analysis has found.
  f64 getDelay(i32 units, tStatus2& status);  // from the sample clock to the first conversion, in kSeconds or kTicks
  f64 getRate(tStatus2& status) { return rate.getValue(status); }
  f64 getMaximumRate(tStatus2& status) { return maximumRate.getValue(status); }

 private:
  struct tConverterLimits {
    u32 leastTicks = 0;   // of a conversion in the chosen mode
    f64 leastPeriod = 0;  // s; the same, unless the model is slower
    f64 maximumRate = 0;  // Hz, in the fastest mode that the scan may get
  };
  tConverterLimits findConverterLimits(f64 timebaseRate, tStatus2& status) const;
  tCIWString resolveSource(tStatus2& status) const;
  u32 chooseDivisor(f64 timebaseRate, f64 period, const tConverterLimits& converter, tStatus2& status) const;
  u32 chooseDelayTicks(f64 timebaseRate, tStatus2& status) const;
  u32 getChassisDelayTicks() const { return timing.module.carrier->analogInput->timing->convertDelay.minimum; }

  const tModuleTiming& timing;
  tBRX_ZEBCartridgeAIConvertTimebaseSubExpert timebase;
  tAttribute<i32> edge{kConvertClockEdge}, delayUnits{kConvertClockDelayUnits};
  tAttribute<f64> delay{kConvertClockDelay}, rate{kModuleConvertRate}, maximumRate{kMaximumConvertRate}, extraTime{kExtraConvertTime};
  tAttribute<tCIWString> source{kConvertClockSource};
  tAttribute<u32> divisor{kConvertDivisor};
};
}
