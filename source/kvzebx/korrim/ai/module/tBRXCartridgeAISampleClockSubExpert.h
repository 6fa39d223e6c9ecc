#pragma once
#include "tModuleTiming.h"

namespace nKVOVX100 {
// What the sample clocks of all kinds of modules have in common. The module's timing expert makes one by the kind of its converter. The
// chassis pushes the rate and the source into the attributes; the clock answers in their coerced values with what the module can do.
class tBRXCartridgeAISampleClockSubExpert {
 public:
  struct tDeferredRoutes {  // take the routes whose terminals only the runtime knows; null: they are compiled at once
    tDeferredRoutingSettings *timingEngine = nullptr, *syncPulse = nullptr;
  };
  virtual ~tBRXCartridgeAISampleClockSubExpert() = default;

  // In this order, and only while the module has channels.
  virtual void selectADCTimingMode(tStatus2&) {}  // what the analog trigger must know before it is analyzed
  virtual void analyze(tStatus2& status) = 0;
  virtual void compile(const tDeferredRoutes& deferred, tStatus2& status) = 0;

 protected:
  tBRXCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status);

  void resolveSource(tStatus2& status);
  // The route from the source to a line of the slot. `invertsFalling`: the line acts on rising edges.
  tRouteEnds getSourceRoute(const char* line, tDeferredRoutingSettings* deferred, tStatus2& status, bool invertsFalling = true);
  void routeTimerToInterrupt(u32 number, const tGUID& defaultDevice, tStatus2& status);
  void routeTimerTimebase(u32 number, tStatus2& status);

  // The slowest mode that converts within `ticks`, when they are counted in whole steps from `leastTicks` on. None does: the fastest.
  const tConversionMode* findModeWithin(u32 ticks, u32 leastTicks, tStatus2& status) const;
  // Where a channel's conversion lies behind the sample clock; null: the user has told it.
  static tAttribute<f64>* findOpenOffset(tBRXCartridgeAIChannelExpert& channel, tStatus2& status);

  const tModuleTiming timing;
  tAttribute<f64> rate{kSampleRate}, maximumRate{kMaximumSampleRate};
  tAttribute<i32> timingType{kSampleTimingType}, edge{kSampleClockEdge};
  tAttribute<tCIWString> source{kSampleClockSource};
};

inline constexpr f64 kSlotTimerRate = 80e6;  // Hz, where no product tells it

// The time from the sample clock to the conversion, in whole ticks of the slot's timer. A member of the modules' sample clocks.
class tSampleClockDelay {
 public:
  explicit tSampleClockDelay(f64 timerRate) : timerRate(timerRate) {}
  void roundUp(tStatus2& status);
  u32 getTicks(tStatus2& status);

  tAttribute<f64> seconds{kSampleClockDelay};

 private:
  const f64 timerRate;
};

// The clock of a module whose conversions take a time of their own, whatever the sample rate: multiplexed and simultaneous ones.
// With automatic timing such a module converts at its own pace, and repeats its samples when the chassis is faster.
class tBRX_ZEBBaseCartridgeAISampleClockSubExpert : public tBRXCartridgeAISampleClockSubExpert {
 protected:
  tBRX_ZEBBaseCartridgeAISampleClockSubExpert(const tModuleTiming& timing, tStatus2& status);

  bool isOnDemand() const { return timingType.getRequestedValue() == kOnDemand; }
  bool wantsAutomaticTiming() const;
  bool runsAtOwnPace() const { return wantsAutomaticTiming() && timing.module.carrier->chassis->allowsSlowModules; }
  f64 getOwnPaceLimit() const { return timing.timebases.rate / timing.limits.automaticTimingDivisor; }  // of the chassis's rate
  void warnAboveOwnPaceLimit(tStatus2& status) const;
  void chooseConversionMode(u32 ticksPerConversion, tStatus2& status);  // the ticks that the rate leaves

  tAttribute<u32> isAutomatic{kAutomaticConvertTiming};
  u32 samplePeriod = 0;  // ms; from `analyze`
};
}
