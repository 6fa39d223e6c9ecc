#pragma once
#include "synchronizationSettings.h"
#include "tRouteSet.h"
#include "tSettingsManager.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
inline constexpr i32 kErrorNoTimestampYet = -209844;

struct tTimestampRow {  // one event whose time a chassis can take
  i32 event;            // as `waitForValidTimestamp` names it
  tAttributeKey<u32> enable;
  tAttributeKey<tJZTimeAbsolute> time;
  tAttributeKey<i32> timescale;
  tAttributeKey<tCIWString> terminal;       // of the timing expert: its coerced value names the signal,
  const char16_t* fixedTerminal = nullptr;  // unless this does
  constexpr tTimestampRow from(const char16_t* signal) const { return {event, enable, time, timescale, terminal, signal}; }
};
inline constexpr tTimestampRow kSampleClockTimestampRow{kSampleClockEvent, kSampleClockTimestampEnable, kSampleClockTimestamp,
                                                        kSampleClockTimestampTimescale, kSampleClockTerminal};
inline constexpr tTimestampRow kStartTimestampRow{kStartTriggerEvent, kStartTriggerTimestampEnable, kStartTriggerTimestamp,
                                                  kStartTriggerTimestampTimescale, kStartTriggerTerminal};
inline constexpr tTimestampRow kReferenceTimestampRow{kReferenceTriggerEvent, kReferenceTriggerTimestampEnable, kReferenceTriggerTimestamp,
                                                      kReferenceTriggerTimestampTimescale, kReferenceTriggerTerminal};
inline constexpr tTimestampRow kArmStartTimestampRow{kArmStartEvent, kArmStartTimestampEnable, kArmStartTimestamp, kArmStartTimestampTimescale,
                                                     kArmStartTerminal};

// Where the operation of a timestamp's deferred route stands: before the timestamp's own, or behind it.
struct tTimestampOrder {
  bool commitsRouteFirst = false, uncommitsRouteFirst = true;
};

// One timestamp of a task: its three attributes, the route of its signal, and the settings that take and correlate the time.
// On a chassis that keeps no time it has its attributes and is never enabled.
class tChassisTimestampSubExpert : private nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  explicit tChassisTimestampSubExpert(const tTimestampRow& row) : row(row) {}
  // Before the defaults are applied. `owner` answers for the timing type, the row's terminal and the sync domain.
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& chassis, iTimingExpert& owner, tZEBAttributeMap& attributes, tStatus2& status);
  void setSubsystemID(u32 primitiveID) { routing.getSettings().sourceQueryPrimitiveID = primitiveID; }  // who knows the timing engine
  void setSegment(u32 segment) { routes.setSegment(segment); }                                          // of the task, on a chassis with two
  bool isEnabled() const { return keepsTime && enable.getCoercedValue() != 0; }

  void validate(tStatus2& status);  // on demand or remote it is switched off; -201298 if the user switched it on
  void compile(tStatus2& status);   // clears, fills and commits its deferred routing too; not enabled: `release`
  void release(tStatus2& status);   // gives up the route of an earlier compile
  void addControlOperations(u32 code, tTimestampOrder order, tControlOperationAdder& adder, tStatus2& status) const;  // all but start and stop

  tControlOperation getTimestampRuntimeTarget(tStatus2& status) const;               // not enabled: -209842
  void waitForValidTimestamp(f64 timeout, tJZTimeAbsolute& time, tStatus2& status);  // s; -1: without limit

  const tTimestampRow row;
  tAttribute<u32> enable{row.enable};

 private:
  void retrieve(iAttribute& attribute, tStatus2& status) override;
  tJZTimeAbsolute readValidTimestamp(f64 timeout, tStatus2& status);

  iTaskFacade* task = nullptr;
  iTimingExpert* timing = nullptr;
  tGUID device;
  bool keepsTime = false, isSimulated = false;
  bool isSwitchedOff = false;  // by the latest `validate`
  tAttribute<i32> timescale{row.timescale};
  tAttribute<tJZTimeAbsolute> timestamp{row.time};
  tSettingsManager<tDeferredRoutingSettings> routing;
  tSettingsManager<nKVOVR100::tChassisCorratTimestampSettings> capture;
  tSettingsManager<nKVOVR100::tTimestampCorrelationSettings> correlation;
  tRouteSet routes;
};

// A member of the timing expert of a chassis: its timestamps, in the order in which they are compiled, committed and started.
class tTimestampList {
 public:
  explicit tTimestampList(std::span<const tTimestampRow> rows, tTimestampOrder order = {});  // at most one row for each event

  void initialize(iTaskFacade* task, const tDeviceIdentity& chassis, iTimingExpert& owner, tZEBAttributeMap& attributes, tStatus2& status);
  void setSubsystemID(u32 primitiveID);  // before `compile`
  void setSegment(u32 segment);
  void analyze(tStatus2& status);
  void compile(tStatus2& status, bool isClocked = true);  // a sample clock that doesn't run has no timestamp
  // Of those that are enabled: kControlCommit and kControlPreStart; backwards kControlPostStop and kControlUncommit.
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const;

  tChassisTimestampSubExpert* find(i32 event);                            // for owners that take a step row by row; null: no such row
  tControlOperation getReadOperation(i32 event, tStatus2& status) const;  // for transfers; not enabled: -209842
  // No such row: -200452. On a chassis that keeps no time it does nothing.
  void waitForValidTimestamp(i32 event, f64 timeout, tJZTimeAbsolute& time, tStatus2& status);

 private:
  static constexpr std::size_t kEventCount = 4;
  std::optional<tChassisTimestampSubExpert> timestamps[kEventCount];  // filled from the front
  tTimestampOrder order;
  bool keepsTime = false;
};
}
