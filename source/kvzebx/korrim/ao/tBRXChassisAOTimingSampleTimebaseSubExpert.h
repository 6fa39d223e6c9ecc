#pragma once
#include "attributeAccess.h"
#include "tBRXCartridgeAOTimingExpert.h"
#include "tTimebaseChooser.h"

namespace nKVOVX100 {
// The timebase from which a chassis divides the sample clock of its outputs: one of its own, a delta-sigma module's, or a signal from
// outside. A member of the chassis's timing expert.
class tBRXChassisAOTimingSampleTimebaseSubExpert {
 public:
  // Adds its attributes to the map, before the defaults are applied. Chassis and terminals outlive it.
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                  tStatus2& status);
  void setSegment(u32 segment) { route.setSegment(segment); }
  void setSpansSegments(bool isSpanning) { spansSegments = isSpanning; }

  void takeBackChoices(tStatus2& status);  // at the start of a verify; what the user or a strategy has set stays
  // For a task with delta-sigma modules: completes source and rate, which the modules need before anything is compiled.
  void resolveForModules(const tOutputModuleList& modules, tStatus2& status);

  void compile(i32 syncRole, tStatus2& status);  // chooses among `timebases`, and routes the choice to the timing engine
  void release(tStatus2& status) {
    isRateKnown = false;
    route.release(0, status);
  }
  f64k getTimebaseRate() const { return isRateKnown ? f64k(rate.getCoercedValue()) : f64k(); }    // after `compile`
  void computeDivisor(tAttribute<f64>& sampleRate, const tTickLimits& limits, tStatus2& status);  // and the rate that it gives

  tTimebaseChooser timebases;  // to be narrowed before `compile`; the highest is the default
  tRouteSet route;
  tAttribute<tCIWString> source{kSampleTimebaseSource};
  tAttribute<f64> rate{kSampleTimebaseRate};
  tAttribute<u32> divisor{kSampleTimebaseDivisor};

 private:
  void findRateOfSource(const tOutputModuleList& modules, tStatus2& status);
  void findSourceOfRate(const tOutputModuleList& modules, tStatus2& status);
  void chooseFastest(const tOutputModuleList& modules, tStatus2& status);
  void chooseRate(f64 value, tStatus2& status);
  void chooseSource(const tCIWString& terminal, tStatus2& status);
  tCIWString expand(const tCIWString& terminal, tStatus2& status) const;
  std::optional<tTimebase> findOwn(const tCIWString& terminal, tStatus2& status) const;
  void choose(tStatus2& status);

  iTaskFacade* task = nullptr;
  const tDeviceIdentity* chassis = nullptr;
  iTerminalUtilities* terminals = nullptr;
  tAttribute<i32> edge{kSampleTimebaseEdge};
  tAttribute<tCIWString> terminal{kSampleTimebaseTerminal};
  tAttribute<tVector<tCIWString>> exports{kSampleTimebaseExports};
  bool spansSegments = false, isRateKnown = false;

  // What `resolveForModules` has put in place of a default
  tOwnChoice<f64> chosenRate;
  tOwnChoice<tCIWString> chosenSource;
};
}
