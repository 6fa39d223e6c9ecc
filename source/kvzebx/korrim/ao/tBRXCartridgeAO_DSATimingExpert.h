#pragma once
#include "tBRXCartridgeAOTimingExpert.h"

namespace nKVOVX100 {
// A module whose delta-sigma converters run from an oversample timebase. It has only certain rates, and its filters delay the output.
// Such modules start together on a sync pulse, and the faster ones wait so that all have one delay.
class tBRXCartridgeAO_DSATimingExpert : public tBRXCartridgeAOTimingExpert {
 public:
  void initialize(iTaskFacade* newTask, const tDeviceIdentity& newModule, iTerminalUtilities& newTerminals, const tModuleOutputs& newChannels,
                  tStatus2& status) override;
  void resolveSampleTiming(tStatus2& status) override;
  void applyDelayAlignment(tStatus2& status) override;

  // Before each `compile`: what the module's program needs beside the timing.
  void describeChannels(tVector<i32> calibrationWords, u32 miscID, tStatus2& status);
  void compile(tClockSource source, tStatus2& status) override;
  void release(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const override;
  bool isDeltaSigma() const override { return true; }

 private:
  enum tRoute : u32 { kConvertPulse, kSyncPulseIn, kOversampleExport, kOversampleImport, kInterrupt, kRouteCount };  // in the order of commit

  const tOutputDeltaSigmaRecord& getRecord() const { return *module->product->analogOutput->deltaSigma; }
  f64 getChassisRate() const { return module->carrier->timebases->rate; }
  tCIWString getOwnTerminal(const tCIWString& terminal, tStatus2& status) const;
  f64 findMaximumRate(f64 timebase) const;
  u32 chooseDivisor(f64 timebase, f64 rate, tStatus2& status) const;
  void computeDelays(tStatus2& status);
  void routeTimebase(tStatus2& status);
  void routeSyncPulse(tStatus2& status);

  tAttribute<tCIWString> syncPulseTerminal{kSyncPulseTerminal};
  tAttribute<f64> commonDelay{kSyncPulseMinimumDelay}, ownDelay{kFilterDelay};  // s
  nKVVIQ200::tAttributeEnum<tSampleTimingType> timingType{kSampleTimingType};
  tAttribute<u32> timebaseDivisor{kSampleTimebaseDivisor};
  tAttribute<f64> timebaseRate{kSampleTimebaseRate}, ownTimebaseRate{kModuleTimebaseRate};
  tAttribute<tCIWString> timebaseSource{kSampleTimebaseSource}, ownTimebaseTerminal{kModuleTimebaseTerminal};

  tSettingsManager<nKVOVR100::tBRXCartridgeDSA_AOTimingControllerSettings> controller;  // the analysis writes divisor and delay into it
  tRouteSet routes;
};
}
