#pragma once
#include "settingsRecords.h"

// Routes of a chassis that only the runtime can finish: "?" in their terminals stands for what the device has in use by then.
namespace nKVOVR100 {
// The signals that pass a filter line. `tSignalFilter` adds them; `tBRXDeferredFilterRouteSupervisor` hands them to the filter once the timing
// engine is known.
struct tBRXDeferredFilterRouteSettings : tSettings<tBRXDeferredFilterRouteSettings> {
  static auto fields(auto& s) { return tieFields(s.filterID, s.timingEngineQueryID, s.terminals, s.filterLines, s.device); }
  u32 filterID = kAllOnes;             // takes the routes
  u32 timingEngineQueryID = kAllOnes;  // knows the timing engine
  tVector<tWString> terminals;
  tVector<u32> filterLines;  // one for each terminal
  tGUID device;
};

struct tSyncPulseAndTriggerRoutingSettings
    : tSettings<tSyncPulseAndTriggerRoutingSettings> {  // sync pulse, trigger and software in turn to one terminal
  static auto fields(auto& s) {
    return tieFields(s.device, s.syncPulseQueryID, s.timingEngineQueryID, s.timerID, s.syncPulseSource, s.triggerSource, s.destination, s.isEnabled);
  }
  tGUID device;
  u32 syncPulseQueryID = kAllOnes, timingEngineQueryID = kAllOnes, timerID = kAllOnes;
  tWString syncPulseSource, triggerSource, destination;
  u32 isEnabled = 1;  // whether the chassis generates the sync pulse; the routes are made anyway
};
}
