#pragma once
#include "expertInterfaces.h"
#include "tSettingsManager.h"
#include "tSignalFilter.h"

// The triggers of tasks whose timing engine the runtime may choose: analog and counter input. They are members of those timing experts.
namespace nKVOVX100 {
struct tChassisTriggerContext {  // what the timing expert lends to its triggers; all of it outlives them
  iTaskFacade* task = nullptr;
  const tDeviceIdentity* chassis = nullptr;
  iTerminalUtilities* terminals = nullptr;
  tZEBAttributeMap* attributes = nullptr;            // has kTimingEngineInUse, and with analog triggers kSyncRole
  const tVector<iTimingExpert*>* modules = nullptr;  // those of the task, as they come; only for analog triggers
  // The owner initializes, clears, commits and lists both; the second only while the start trigger is kTime.
  tSettingsManager<tDeferredRoutingSettings>*routing = nullptr, *timeRouting = nullptr;
  const tFilterLines* filterLines = nullptr;                          // null or none: no filters; the owner compiles them after the triggers
  nKVOVR100::tBRXDeferredFilterRouteSettings* filterUsers = nullptr;  // wherever there are filter lines
  bool hasAnalogTriggers = false;                                     // also the attributes of retriggering: count and windows
};

struct tTriggerSlot;
class tBRXChassisDigitalTriggerSubExpert;

// One of the three triggers of the timing engine. It has a sub-expert for each kind of trigger, lets the one that the type names tell
// the source, and makes the routes from there to the engine and on to where the user exports it.
class tChassisTriggerHolder {
 public:
  tChassisTriggerHolder(const tChassisTriggerHolder&) = delete;
  tChassisTriggerHolder& operator=(const tChassisTriggerHolder&) = delete;
  ~tChassisTriggerHolder();

  void initialize(const tChassisTriggerContext& newContext, tStatus2& status);  // adds its attributes to the map, before the defaults are applied
  void reserveFilterLine(tStatus2& status);                                     // whenever the filter lines are opened anew after `initialize`

  // Before the modules are analyzed on their own: they would judge the trigger of the last selection by the attributes of now.
  void releaseSubExpert(tStatus2& status);

  // While the chassis is analyzed; its modules then are once more.
  void setSegment(u32 newSegment);
  void setSpansSegments(bool isSpanning, tStatus2& status);
  void selectSubExpert(tStatus2& status);

  void compile(tStatus2& status);
  // For all codes but kControlStop; the owner asks for the post-stop at the stop.
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;

  i32 getTriggerType(tStatus2& status);    // 0 after an error
  f64 getTriggerWindow(tStatus2& status);  // s, or kNoWindow; 0 without analog triggers, and of a pause trigger
  f64 getRetriggerWindow(tStatus2& status);

 protected:
  explicit tChassisTriggerHolder(const tTriggerSlot& slot);

 private:
  struct tKind {
    i32 type;
    std::unique_ptr<iBRXChassisTriggerSubExpert> expert;  // null: the device has no such trigger
  };
  template <class T, class... A>
  T* addKind(i32 kindType, bool isAvailable, tStatus2& status, const A&... arguments);
  void createKinds(tStatus2& status);
  iBRXChassisTriggerSubExpert* chooseKind(tStatus2& status);
  bool hasWindows() const;
  void coerceWindow(tAttribute<f64>& attribute, tStatus2& status);
  void expandTerminals(tStatus2& status);
  const char* compileFilter(const tRouteEnds& route, tStatus2& status);

  const tTriggerSlot& slot;
  tChassisTriggerContext context;
  nKVVIQ200::tAttributeObservable<i32> type;
  tAttribute<tVector<tCIWString>> exports;
  tAttribute<tCIWString> terminal;
  tAttribute<u32> count;
  tAttribute<f64> window, retriggerWindow;

  tVector<tKind> kinds;
  iBRXChassisTriggerSubExpert* active = nullptr;  // these two are among the kinds
  tBRXChassisDigitalTriggerSubExpert* digital = nullptr;
  tRouteSet routes;
  tCIWString destination;  // the engine's terminal, as of the last selection
  u32 segment = 0;
  bool spansSegments = false;
};

// Holds the kinds of the trigger that starts the acquisition.
struct tBRXChassisStartTriggerSubExpert : tChassisTriggerHolder {
  tBRXChassisStartTriggerSubExpert();
};
// Holds the kinds of the trigger that suspends the acquisition while its condition lasts.
struct tBRXChassisPauseTriggerSubExpert : tChassisTriggerHolder {
  tBRXChassisPauseTriggerSubExpert();
};
// Holds the kinds of the trigger that parts the pretrigger samples from those after it.
struct tBRXChassisReferenceTriggerSubExpert : tChassisTriggerHolder {
  tBRXChassisReferenceTriggerSubExpert();
};

// All three. Each call goes to them in this order, the operations of uncommit backwards.
struct tChassisTriggers {
  void initialize(const tChassisTriggerContext& context, tStatus2& status);
  void reserveFilterLines(tStatus2& status);
  void setSegment(u32 segment, bool spansSegments, tStatus2& status);
  void releaseSubExperts(tStatus2& status);
  void selectSubExperts(tStatus2& status);
  void compile(tStatus2& status);
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;

  tBRXChassisStartTriggerSubExpert start;
  tBRXChassisPauseTriggerSubExpert pause;
  tBRXChassisReferenceTriggerSubExpert reference;
};
}
