#pragma once
#include "tBRXCartridgeCITimingExpert.h"
#include "tChassisTimingContext.h"
#include "tCommonTime.h"

namespace nKVOVX100 {
using tCounterModules = tVector<tBRXCartridgeCITimingExpert*>;

// Arms the counters of all modules in a task at once. A member of the chassis's timing expert. A module that has the source on one of
// its lines hands the signal to the others by itself. Any other source, a time or the start of the task, the chassis brings to the
// timer line of the first module, and from there to each module's oversample line.
class tBRXChassisArmStartTriggerSubExpert {
 public:
  // Adds its attributes to the owner's map, before the defaults are applied. Both arguments outlive it; the owner fills the list
  // with the modules that have channels before each `validate`.
  void initialize(const tChassisTimingContext& newOwner, const tCounterModules& newModules, u32 subsystemID, tStatus2& status);
  void reserveFilterLine(tStatus2& status) { filter.reserveLine(*owner->filterLines, status); }  // whenever the owner has new ones
  void validate(tStatus2& status);                                                               // tells the modules who arms them
  void compile(tStatus2& status);                                                                // before the filter lines are compiled

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;  // all but kControlStop

  tTimeTriggerRouting timeRouting;  // the owner lists its operations

 private:
  enum tKind { kBySoftware, kByTime, kByChassisLine, kByModuleLine };

  void pushSourceToModules(tStatus2& status);
  tCIWString getSlotLine(const tBRXCartridgeCITimingExpert& module, const char* signal, tStatus2& status) const;
  void compileRoutes(tStatus2& status);
  void compileSourceRoute(const tCIWString& timer, tStatus2& status);
  void compileChassisFilter(tRouteEnds& route, tStatus2& status);
  void compileModuleFilter(tStatus2& status);
  void compileFanOut(const tCIWString& timer, tStatus2& status);

  const tChassisTimingContext* owner = nullptr;
  const tCounterModules* modules = nullptr;
  tKind kind = kBySoftware;                             // as last validated
  tBRXCartridgeCITimingExpert* sourceModule = nullptr;  // with kByModuleLine

  tAttribute<tCIWString> terminal{kArmStartTerminal}, source{kArmStartSource};
  nKVVIQ200::tAttributeObservable<i32> type{kArmStartType};
  tAttribute<i32> edge{kArmStartEdge};
  tSignalFilter filter{kArmStartFilter};
  tChassisTimeTriggerSubExpert timeTrigger{kArmStartTimeKeys};
  tRouteSet sourceRoute, fanOut;  // apart, since the fan-out comes first at commit and at uncommit
};
}
