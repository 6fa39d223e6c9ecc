#pragma once
#include "controlOperations.h"
#include "tBRXChassisAIDigitizerSubExpert.h"
#include "tBRXChassisAITimingExpert.h"
#include "tBRXChassisStatusCollectorSubExpert.h"
#include "tChassisInputDeviceExpert.h"

namespace nKVOVX100 {
// The analog inputs of a chassis in a task. The host makes it by name, and gives it the experts of the modules as children. It has the
// settings of the subsystem, which runs the acquisition.
class tBRXChassisAIDeviceExpert : public tChassisInputDeviceExpert {
 public:
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;  // a status only where the modules report it
  using tChassisInputDeviceExpert::queryDeviceAttributePtr;
  void analyzeChannels(tStatus2& status) override;
  void compile(tStatus2& status) override;
  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

 private:
  tChassisInputTimingExpert& getTiming() override { return timing; }
  bool endsModulesBackwards() const override { return true; }
  void addBeforeTimingStarts(tControlList& list) override;
  void setUp(tStatus2& status) override;
  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) override;

  bool hasOversamplingModule(tStatus2& status);
  f64 computeScanTime(tStatus2& status);
  void compileSamples(tScanTransfer& scan, tStatus2& status);
  void applySlowModuleModes(tStatus2& status);

  tSettingsManager<nKVOVR100::tKorrimAISubsystemSettings> subsystem;
  tBRXChassisAIDigitizerSubExpert digitizer{channels, identity};
  tBRXChassisAITimingExpert timing;
  tBRXChassisStatusCollectorSubExpert collectors[7] = {kInputStatus12424, kInputStatus12568, kInputStatus10761, kInputStatus10726,
                                                       kInputStatus10902, kInputStatus10904, kInputStatus12544};
};
}
