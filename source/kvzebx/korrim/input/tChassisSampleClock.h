#pragma once
#include "errorCodes.h"
#include "inputTimingSettings.h"
#include "kvduz/tTerminalOperationSpecifier.h"
#include "tChassisInputChannelExpert.h"
#include "tChassisSampleTimebase.h"

namespace nKVOVX100 {
// The one sample clock of all modules in an analog or counter input task. A member of the chassis's timing expert, which has it select
// source, divisor, rate and delays at each analysis, and compile them into routes and the timing controller's record.
class tChassisSampleClock {
 public:
  virtual ~tChassisSampleClock() = default;
  // Adds its attributes to the owner's map. The first routing takes the clock's own route, the second all others; they may be one.
  void initialize(const tChassisTimingContext& newOwner, tChassisSampleTimebase& newTimebase, tDeferredRoutingSettings& newClockRouting,
                  tDeferredRoutingSettings& newExportRouting, tStatus2& status);
  void reserveFilterLine(tStatus2& status) { filter.reserveLine(*owner->filterLines, status); }  // whenever the owner has new ones

  f64k getRequestedRate(tStatus2& status);  // by the divisor or the rate; unknown when neither is set
  // Finds a rate that all modules take, and gives each channel the offset of its conversion. A failure leaves its own attributes alone.
  void selectSampleRate(i32 timingType, const tChassisInputChannels& channels, tStatus2& status);
  f64k getSelectedRate() const { return {rate.getCoercedValue(), isRateKnown}; }  // unknown on demand, and of a clock from outside
  void compile(std::size_t channelCount, nKVOVR100::tTimingControllerRecord& record, tStatus2& status);  // with the timebase
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;            // commit or uncommit; the same

  bool isTimebaseTerminal(const tCIWString& name, tStatus2& status) const;  // of any timing engine

  tAttribute<i32> edge{kSampleClockEdge};
  tAttribute<f64> rate{kSampleRate}, maximumRate{kMaximumSampleRate};
  tAttribute<tCIWString> source{kSampleClockSource}, terminal{kSampleClockTerminal};
  tAttribute<tVector<tCIWString>> exports{kSampleClockExports};

 protected:
  struct tRules {                     // where kinds of tasks differ
    tEngine firstEngine = kEngineAI;  // that kSampleClockTerminal names before the first analysis
    bool hasLinesInDelayReport = true;
    // These may change between analyses.
    bool dividesAnySource = false;    // the divisor holds for a module's clock, too
    bool usesModuleTimebase = false;  // and the chassis's limits don't
    bool isRouteOff = false;
    i32 externalDelayError = kErrorDelayWithExternalClock;  // of a start delay beside a clock from outside
  };
  struct tScanTiming {
    f64 maximumRate = 0, convertRate = 0;  // Hz
    f64 firstDelay = 0;                    // s, from the clock's edge to the first conversion
  };
  struct tSelection {  // one run of `selectSampleRate`; rates in Hz
    bool isOnDemand = false;
    tVector<tAttribute<f64>*> offsets = {};  // of the channels, by the least that each needs
    tScanTiming scan = {};
    f64 ceiling = 0, floor = 0, tolerance = 0;
    f64k timebaseRate = {}, rate = {};
    tCIWString source = {};
    bool isDivided = false;  // the source is the engine's timebase
    u32 divisor = 0;
  };

  explicit tChassisSampleClock(const tRules& rules) : rules(rules) {}
  virtual f64k getTimebaseRate(tStatus2& status) { return timebase->getTimebaseRate(status); }
  virtual void resetModules(tStatus2& status);  // to what they can do by themselves
  // Gets from the rate that the user wants to the one that the modules run at: `proposeRate`, `checkRate`, `updateScanTiming`.
  virtual void agreeWithModules(tSelection& selection, tStatus2& status) = 0;
  void proposeRate(const tSelection& selection, tStatus2& status);  // -201093: a module refuses it
  void checkRate(tSelection& selection, tStatus2& status);          // against the ceiling; the divisor follows a known rate
  void updateScanTiming(tSelection& selection, tStatus2& status);   // of the modules, then of the scan

  tRules rules;
  const tChassisTimingContext* owner = nullptr;

 private:
  void updateModules(tStatus2& status);
  void computeScanTiming(tSelection& selection, tStatus2& status);
  void findModuleLimits(tSelection& selection, tStatus2& status);
  void chooseTimebase(tSelection& selection, tStatus2& status);
  void chooseSource(i32 timingType, tSelection& selection, tStatus2& status);
  void chooseDivisor(tSelection& selection, tStatus2& status);
  void chooseStartingRate(tSelection& selection);
  f64 chooseStartDelay(const tSelection& selection, tStatus2& status);
  void store(const tSelection& selection, f64 delayTicks, tStatus2& status);
  tError& nameUnknownTimebase(tError&& error, bool hasLines) const;

  void fillRecord(std::size_t channelCount, nKVOVR100::tTimingControllerRecord& record, tStatus2& status);
  void compileClockRoute(tStatus2& status);
  void compileExports(tStatus2& status);
  const tInputTimingRecord& getLimits() const { return *owner->chassis->product->analogInput->timing; }

  tChassisSampleTimebase* timebase = nullptr;
  tDeferredRoutingSettings *clockRouting = nullptr, *exportRouting = nullptr;
  tAttribute<u32> divisor{kSampleTimebaseDivisor};
  tAttribute<f64> startDelay{kStartDelay}, convertDelay{kConvertDelay}, convertRate{kConvertRate};
  tAttribute<i32> startDelayUnits{kStartDelayUnits}, exportBehavior{kExportedSampleClockBehavior};
  tSignalFilter filter{kSampleClockFilter};
  bool isRateKnown = false;
  tRouteSet routes, endRoutes;                           // before and behind the next in the lists of operations
  nKVDUZ230::tTerminalOperationSpecifier exportInPlace;  // to the terminal that the clock comes from
};

// Between kSamplePeriods, kTicks and kSeconds; other units: -50150. Unknown when a rate that it needs is.
f64k convertDelayUnits(const f64k& delay, const f64k& timebaseRate, const f64k& sampleRate, i32 from, i32 to, tStatus2& status);
}
