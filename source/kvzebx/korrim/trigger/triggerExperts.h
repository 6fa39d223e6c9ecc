#pragma once
#include "f64k.h"
#include "tChassisTimeTriggerSubExpert.h"
#include "tSignalFilter.h"
#include "triggerTraits.h"

// The triggers of tasks whose timing engine is known beforehand: analog output and digital lines. They are members of those timing experts.
namespace nKVOVX100 {
// What all of them have: a type, the route from a source to the engine's trigger terminal, and the routes on to where the user exports it.
class tTriggerExpert {
 public:
  tTriggerExpert(const tTriggerExpert&) = delete;
  tTriggerExpert& operator=(const tTriggerExpert&) = delete;
  virtual ~tTriggerExpert() = default;

  virtual void setSegment(u32 newSegment);
  virtual void setSpansSegments(bool isSpanning);
  virtual void release(tStatus2& status);  // in place of `compile`, for a task that does without the timing engine
  virtual void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status);

  nKVVIQ200::tAttributeObservable<i32> type;

 protected:
  explicit tTriggerExpert(const tTriggerTraits& traits);
  virtual tInputRouteExpert& getInputRouteExpert() = 0;
  void initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                  const tCIWString& newEngineTerminal, tStatus2& status);
  void compileCommon(tAttribute<i32>& timingType, tStatus2& status);

  const tTriggerTraits& traits;
  const tDeviceIdentity* chassis = nullptr;
  iTerminalUtilities* terminals = nullptr;
  tCIWString destination;  // "ao/StartTrigger"; also the source of the exports
  u32 segment = 0;
  tOutputRouteExpert outputRoute;

 private:
  tAttribute<tCIWString> terminal;  // the full name of `destination`, for the user
};

// A trigger that a digital source can give, through a filter. E: tEdge or tLevel.
template <class E>
class tDigitalTriggerExpert : public tTriggerExpert {
 public:
  // Both do nothing on a chassis without filter lines.
  void reserveFilterLine(const tFilterLines& lines, tStatus2& status) { filter.reserveLine(lines, status); }  // whenever they are opened anew
  void configureFilterLine(const tFilterLines& lines, tStatus2& status);  // after `compile`; the owner then compiles the lines

 protected:
  explicit tDigitalTriggerExpert(const tTriggerTraits& traits);
  tInputRouteExpert& getInputRouteExpert() override { return inputRoute; }
  void initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                  const tCIWString& engineTerminal, tStatus2& status);
  void checkType(tStatus2& status);  // neither digital nor none: -50150
  void compileRoutes(tAttribute<i32>& timingType, tStatus2& status);

 private:
  static constexpr i32 kDigitalType = std::is_same_v<E, tLevel> ? kDigitalLevel : kDigitalEdge;
  void compileDigitalRoute(tStatus2& status);

  tInvertibleInputRouteExpert<E> inputRoute;
  tSignalFilter filter;
};
extern template class tDigitalTriggerExpert<tEdge>;
extern template class tDigitalTriggerExpert<tLevel>;
using tEdgeTriggerExpert = tDigitalTriggerExpert<tEdge>;
using tLevelTriggerExpert = tDigitalTriggerExpert<tLevel>;

// `initialize` of the three below adds their attributes to the map, before the defaults are applied. Chassis, terminals and map outlive them.
// `timingType` is the owner's kSampleTimingType: on demand, any trigger is -200262.

// Holds the engine while a line has a level.
class tPauseTriggerExpert : public tLevelTriggerExpert {
 public:
  tPauseTriggerExpert() : tLevelTriggerExpert(kPauseTraits) {}
  using tLevelTriggerExpert::initialize;            // with "ao/PauseTrigger" or its like
  void setSpansSegments(bool isSpanning) override;  // only a real trigger goes to both
  void compile(tAttribute<i32>& timingType, tStatus2& status);
};

// Ends a finite acquisition of digital lines some samples after an edge.
class tReferenceTriggerExpert : public tEdgeTriggerExpert {
 public:
  tReferenceTriggerExpert() : tEdgeTriggerExpert(kReferenceTraits) {}
  void initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                  tStatus2& status);
  void compile(tAttribute<i32>& timingType, tAttribute<i32>& sampleMode, tStatus2& status);
  u32 getPretriggerSamples(tStatus2& status);  // 0 without a trigger

 private:
  tAttribute<u32> pretriggerSamples{kPretriggerSamples};
};

struct tStartDelayClocks {  // what an engine counts its start delay with
  f64k sampleRate, tickRate;
  tAttribute<tCIWString>* conflicting = nullptr;  // the source of a clock from outside, with which the user may set no delay
  u32 minimumTicks = 0, maximumTicks = kAllOnes;
};

// Starts the engine at once, on an edge or at a time, and turns the delay to the first sample into ticks.
class tStartTriggerExpert : public tEdgeTriggerExpert {
 public:
  tStartTriggerExpert() : tEdgeTriggerExpert(kStartTraits) {}
  // `timeRouting` takes the route of a start by time. The owner initializes and clears it, and commits and lists it while the type is kTime.
  void initialize(iTaskFacade* task, const tDeviceIdentity& newChassis, iTerminalUtilities& newTerminals, tZEBAttributeMap& attributes,
                  const tCIWString& engineTerminal, tSettingsManager<tDeferredRoutingSettings>& timeRouting, tStatus2& status);
  void setSegment(u32 newSegment) override;
  void setSpansSegments(bool isSpanning) override;

  void prepare(tStatus2& status);  // while the task is analyzed: gives up the routes of the kind before
  void release(tStatus2& status) override;
  f64k getDelayFrequency(const f64k& sampleRate, tStatus2& status);  // one over the delay; unknown for a delay in ticks
  // A delay outside the limits is an error, and `ticks` is the nearer limit.
  void compile(tAttribute<i32>& timingType, const tStartDelayClocks& clocks, u32& ticks, tStatus2& status);

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;  // a start by time ends at kControlPostStop

 private:
  bool isByTime(tStatus2& status);
  void compileTimeRoute(tStatus2& status);
  void refuseDelay(tAttribute<tCIWString>& conflicting, tStatus2& status);
  void compileDelay(const tStartDelayClocks& clocks, u32& ticks, tStatus2& status);

  tAttribute<f64> delay{kStartDelay};
  nKVVIQ200::tAttributeEnum<tDigitalWidthUnits> delayUnits{kStartDelayUnits};
  tChassisTimeTriggerSubExpert timeTrigger{kStartTimeKeys};
  tRouteSet timeRoute;
  bool spansSegments = false;
};
}
