#pragma once
#include "analogInputSettings.h"
#include "tAIScanlist.h"
#include "tSettingsManager.h"

namespace nKVOVX100 {
// The channels of one module, and the settings of its front end and converter. The module's device expert owns and calls it; the host comes
// through the attributes that list the channels which the running module flags.
class tBRXCartridgeAIDigitizerSubExpert : private nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  // The module and its calibration data outlive it. Its attributes go into the device's map.
  tBRXCartridgeAIDigitizerSubExpert(iTaskFacade& task, const tDeviceIdentity& module, iCalibrationDataRetriever* calibrationData,
                                    tZEBAttributeMap& attributes, tStatus2& status);
  void setModuleSettingIDs(const nKVOVR100::tModulePrimitivesRecord& ids);

  // Null: an error, and the scan is as it was. An input that another channel has: -200072.
  iChannelExpert* createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                                tStatus2& status);
  tAIScanlist& getChannels() { return channels; }

  void prepareChannels(tStatus2& status);
  void setConvertsForEachSample(bool converts) { frontEnd.getSettings().scan.isSlow = converts; }
  f64 computeModuleScanTiming(u32 scansPerTerm, u32 fewestChannels, u32 mostChannels, tStatus2& status);
  void commit(bool isPerChannelMode, tStatus2& status);  // nothing without channels

 private:
  void retrieve(iAttribute& statusList, tStatus2& status) override;
  bool describeChannels(tStatus2& status);
  u32 getConverterDelay(bool isFiltered, tStatus2& status) const;

  iTaskFacade& task;
  const tDeviceIdentity& module;
  const tInputRecord& input = *module.product->analogInput;
  iCalibrationDataRetriever* calibrationData;
  tSettingsManager<nKVOVR100::tAIScanningFrontEndSettings> frontEnd;
  tSettingsManager<nKVOVR100::tAI_ADCSettings> converter;
  tSettingsManager<nKVOVR100::tAIPoweredSensorSettings> sensorSupply;
  tAttribute<u32> frontEndID{kFrontEndSettingsID}, converterID{kADCSettingsID};
  tAttribute<tVector<tCIWString>> statusLists[7];
  u32 timingDivider = 0;
  tAIScanlist channels;
};
}
