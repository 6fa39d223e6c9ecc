#pragma once
#include "tBRXCartridgeAISampleClockSubExpert.h"
#include "tBRX_DSACartridgeAISampleTimebaseSubExpert.h"

namespace nKVOVX100 {
// The sample clock of a delta-sigma module. Its rate is that of the timebase over an oversampling factor and a divisor, and the converters'
// filters delay each sample. A sync pulse restarts the converters; the slot's timer, which counts the chassis's clock, starts them after it.
class tBRX_DSABaseCartridgeAISampleClockSubExpert : public tBRXCartridgeAISampleClockSubExpert {
 protected:
  enum tRoute : u32 { kInterruptRoute = kFirstSampleClockRoute, kConvertPulseRoute, kSyncPulseRoute, kSourceRoute, kTimerTimebaseRoute };
  static constexpr u32 kMostStartDelay = 0xFFFFF;  // ticks

  tBRX_DSABaseCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status);

  // The steps of an analysis, in their order. Between the last two the factor and the divisor are chosen.
  void beginAnalysis(tStatus2& status);
  void setTimebaseRate(f64 newRate);
  void updateRateLimits(f64 lowest, f64 highest, tStatus2& status);
  u32 coerceDivisor(u32 factor, tStatus2& status);  // the largest that is no slower than the rate; 0: none
  void finishAnalysis(tStatus2& status);
  void compileConverters(tDeferredRoutingSettings* syncPulseRoutes, tStatus2& status);

  virtual f64 getConverterDelay(tStatus2& status) = 0;      // s
  virtual void computeDelayCounts(tStatus2& status) = 0;    // `startDelay`, through the next
  void setStartDelay(f64 settlingTicks, tStatus2& status);  // ticks of the timebase that the converters need after the sync pulse
  f64 getTimerRate() const { return timing.module.carrier->timebases->rate; }
  const tOversamplingTable& getTable() const { return *timing.limits.oversampling; }

  tBRX_DSACartridgeAISampleTimebaseSubExpert timebase;
  tSampleClockDelay delay{kSlotTimerRate};
  tAttribute<f64> filterDelay{kFilterDelay};
  f64 timebaseRate = 0, rateTolerance = 0;  // Hz
  const tOversamplingRecord* oversampling = nullptr;
  u32 timerDivisor = 0;  // 0: none gives the rate
  u32 startDelay = 0;    // ticks of the slot's timer

 private:
  f64 findRateUpTo(f64 limit) const;
  u32 getTicksPerTimebasePeriod(tStatus2& status);
  void updateDelayAttributes(tStatus2& status);
  void updateChannelDelays(tStatus2& status);
  f64 getFilterDelay(tBRXCartridgeAIChannelExpert& channel, f64 sampleRate, tStatus2& status) const;

  tAttribute<f64> minimumRate{kMinimumSampleRate}, syncPulseDelay{kSyncPulseMinimumDelay}, extraSyncDelay{kExtraSyncDelay};
  tAttribute<u32> timebaseDivisor{kSampleTimebaseDivisor};
  tAttribute<tCIWString> syncPulseSource{kSyncPulseSource};
};

// The kind that the family has: the rate decides on the oversampling factor.
class tBRX_DSACartridgeAISampleClockSubExpert : public tBRX_DSABaseCartridgeAISampleClockSubExpert {
 public:
  tBRX_DSACartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status)
      : tBRX_DSABaseCartridgeAISampleClockSubExpert(timing, status) {}
  void analyze(tStatus2& status) override;
  void compile(const tDeferredRoutes& deferred, tStatus2& status) override;

 private:
  f64 getLeastDivisor() const;
  f64 getConverterDelay(tStatus2& status) override;
  void computeDelayCounts(tStatus2& status) override;
};
}
