#pragma once
#include "analogInputSettings.h"
#include "controlOperations.h"
#include "tBRXCartridgeAITimingExpert.h"
#include "tDeviceExpert.h"
#include "tModuleProcessor.h"

namespace nKVOVX100 {
class tBRXCartridgeAIDigitizerSubExpert;

// The analog inputs of one module in a task. The host makes it by name, as a child of the chassis's expert, which lists its control operations.
// Its digitizer has the channels, its timing expert the clocks; it keeps the settings that drive the module as a whole.
class tBRXCartridgeAIDeviceExpert : public tDeviceExpert, public tControlProvider, public virtual iBRXSlowAIDeviceProxy {
 public:
  tBRXCartridgeAIDeviceExpert();
  ~tBRXCartridgeAIDeviceExpert() override;

  void setParentExpert(iDeviceExpert* newParent, tStatus2& status) override;
  tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override;  // a status list only where the model reports it
  using tDeviceExpert::queryDeviceAttributePtr;
  void analyzeChannels(tStatus2& status) override;
  void analyzeTiming(tStatus2& status) override;
  void compile(tStatus2& status) override;

  void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) override;

  // For the chassis.
  bool isSlowDevice() const override { return identity.product->analogInput->isSlow; }
  void setConvertsForEachSample(bool converts, tStatus2& status) override;
  u32 getChannelCount() const;  // with hidden ones
  // The module's share of kPerChannelScanTime. The counts are the fewest and the most channels that a module of the task has.
  f64 computeModuleScanTiming(u32 scansPerTerm, u32 fewestChannels, u32 mostChannels, tStatus2& status);

 private:
  void setUp(tStatus2& status) override;
  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) override;
  void removeChannel(const tCIWString& name, tStatus2& status) override;
  void openCalibrationData(tStatus2& status);
  void setUpSettings(tStatus2& status);
  void commitDeviceSettings(tStatus2& status);
  void commitFIFOSettings(tStatus2& status);

  tSettingsManager<nKVOVR100::tAISubsystemSettings> subsystem;
  tModuleProcessor program;
  tSettingsManager<nKVOVR100::tOrvelChannelLEDSettings> channelLEDs;
  tNamedInstance<iCalibrationDataRetriever> calibrationData;
  std::unique_ptr<tBRXCartridgeAIDigitizerSubExpert> digitizer;
  tNamedInstance<tBRXCartridgeAITimingExpert> timing;
};
}
