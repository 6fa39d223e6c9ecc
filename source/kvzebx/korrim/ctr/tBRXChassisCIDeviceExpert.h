#pragma once
#include "counterInputSettings.h"
#include "tBRXChassisCIChannelExpert.h"
#include "tBRXChassisCITimingExpert.h"
#include "tChassisInputDeviceExpert.h"

namespace nKVOVX100 {
// The chassis of a task that measures with the counters of modules. The host makes it by name, and the modules' experts below it.
// It clocks the counters and gathers their samples into frames: slot by slot, each module's status behind its counters.
class tBRXChassisCIDeviceExpert : public tChassisInputDeviceExpert {
 public:
  void analyzeChannels(tStatus2&) override {}
  void compile(tStatus2& status) override;

  // Before the first compile these add nothing.
  void addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  using tFrame = tVector<tChassisInputChannelExpert*>;

  void setUp(tStatus2& status) override;
  tChassisInputTimingExpert& getTiming() override { return timing; }
  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) override;
  void removeChannel(const tCIWString& name, tStatus2& status) override;
  bool isCompiled() const { return transfer && transfer->getChosen(); }

  void checkSlots(tStatus2& status);
  void listModuleSettings(tStatus2& status);
  tScanTransfer listCounters(tStatus2& status);
  tFrame layOutFrame(tStatus2& status);

  tChassisInputChannels statusChannels;  // beside the base's list of counters
  tSettingsManager<nKVOVR100::tKorrimCISubsystemSettings> subsystem;
  tBRXChassisCITimingExpert timing;
};
}
