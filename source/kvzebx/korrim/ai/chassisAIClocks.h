#pragma once
#include "tChassisSampleClock.h"

// Timebase and sample clock of a chassis's analog inputs, members of its timing expert. Beyond those of counters they serve
// delta-sigma modules, which bring their own clock, and multiplexed ones, which need time between their conversions.
namespace nKVOVX100 {
// The timebase, with the attributes of the reference clock and those by which another timebase can be imposed.
class tBRXChassisAISampleTimebaseSubExpert : public tChassisSampleTimebase {
 public:
  void initialize(const tChassisTimingContext& newOwner, tDeferredRoutingSettings& newRouting, tStatus2& status) override;
  f64k getReferenceClockRate(tStatus2& status) const { return getRequestedRate(referenceRate, referenceSource, status); }
  void resolveTimebase(tStatus2& status) override;

  tAttribute<f64> referenceRate{kReferenceTimebaseRate};
  tAttribute<tCIWString> referenceSource{kReferenceTimebaseSource};
  tAttribute<f64> chosenRate{kChosenTimebaseRate};  // pushed, both stand in for the chassis's own choice
  tAttribute<tCIWString> chosenTerminal{kChosenTimebaseTerminal};

 private:
  bool isImposed() const;
  void noteFallback(const tTimebaseChoice& choice, tStatus2& status) override;
  void useFastTerminals(tCIWString& from, tCIWString& to, tStatus2& status) override;
};

// The sample clock. It settles one rate with the modules, and the time that multiplexed ones get between conversions.
class tBRXChassisAISampleClockSubExpert : public tChassisSampleClock {
 public:
  tBRXChassisAISampleClockSubExpert() : tChassisSampleClock({}) {}

  struct tModuleClocking {
    bool isDeltaSigma = false;        // such a module makes the clock
    bool sharesOwnTimebase = false;   // from a timebase that is internal to the chassis
    bool usesReferenceClock = false;  // a module that follows one is in the task
    bool isPerChannelMode = false;
  };
  void setModuleClocking(const tModuleClocking& clocking);  // before `selectSampleRate`

 private:
  f64k getTimebaseRate(tStatus2& status) override;
  void resetModules(tStatus2& status) override;
  void agreeWithModules(tSelection& selection, tStatus2& status) override;
  bool takeModuleAnswers(tSelection& selection, tStatus2& status);
  void searchExtraConversionTime(tSelection& selection, tStatus2& status);
  void pushExtraConversionTime(f64 seconds, tStatus2& status);
};
}
