#pragma once
#include "controlOperations.h"
#include "tBRXCartridgeCIChannelExpert.h"
#include "tBRXCartridgeCITimingExpert.h"
#include "tDeviceExpert.h"
#include "tModuleProcessor.h"

namespace nKVOVX100 {
// The counters of one module in a task. The host makes it by name, below the chassis's expert, which passes the timing's analysis and
// the control operations on to it. It tells the module what each counter does, and loads the module's program.
class tBRXCartridgeCIDeviceExpert : public tDeviceExpert, public tControlProvider {
 public:
  void setParentExpert(iDeviceExpert* newParent, tStatus2& status) override;
  iChannelExpert* createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void analyzeChannels(tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  void compile(tStatus2& status) override;

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  void setUp(tStatus2& status) override;
  void initializeSettings(tStatus2& status);
  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) override;
  void removeChannel(const tCIWString& name, tStatus2& status) override;
  u32 getCounterCount() const { return static_cast<u32>(counters.getAll().size()); }

  void compileCounters(nKVOVR100::tCICounterList& list, tStatus2& status);
  f64 agreeOnSharedLevel(tStatus2& status);
  void compileArmStart(nKVOVR100::tCICounterList& list, tStatus2& status);
  void updateExpressions(tStatus2& status);
  void commitProgram(tStatus2& status);

  tAttribute<u32> counterSettingsID{kCounterSettingsID};
  tNamedInstance<tBRXCartridgeCITimingExpert> timing;
  tSettingsManager<nKVOVR100::tCISubsystemSettings> subsystem;
  tSettingsManager<nKVOVR100::tBRXCartridgeCICounterSettings> counterSettings;
  tModuleProcessor program;
  tChannelList<tBRXCartridgeCIChannelExpert> statusChannels;  // at most one; a counter that goes may take it along
  tChannelList<tBRXCartridgeCIChannelExpert> counters;
};
}
