#pragma once
#include "errorCodes.h"
#include "tAOCalibrationDataRetrievers.h"
#include "tBRXChannelExpirationState.h"
#include "tModuleProcessor.h"
#include "watchdogSettings.h"

namespace nKVOVX100 {
class tBRXCartridgeAO_DSAWatchdogChannelSubExpert;

// A delta-sigma output module has a watchdog of its own, which takes the converter's code for each of its channels. The watchdog's device
// expert has one of these for each such module that an expiration state names.
class tBRXCartridgeAO_DSAWatchdogDeviceSubExpert {
 public:
  tBRXCartridgeAO_DSAWatchdogDeviceSubExpert(iTaskFacade* task, const tCIWString& moduleName, tStatus2& status);  // it has analog outputs
  ~tBRXCartridgeAO_DSAWatchdogDeviceSubExpert();

  // "Dev1Bank1/ao0", once for each. The state must be there at each compile. An error changes nothing.
  void addChannel(const tCIWString& name, tBRXChannelExpirationState& state, tStatus2& status);
  // All channels of the module must be there, with one type. Where that is kNoChange, the settings are withdrawn with a warning.
  void compile(tStatus2& status);

 private:
  void initializeSettings(iTaskFacade* task, tStatus2& status);
  tVector<u32> computeExpirationCodes(tStatus2& status);

  tCIWString name;  // as the user wrote it
  tDeviceIdentity module;
  tBaseTVR_AO_DSACalibrationDataRetriever retriever;
  tVector<std::unique_ptr<tBRXCartridgeAO_DSAWatchdogChannelSubExpert>> channels;  // by number; null: not in the task
  tSettingsManager<nKVOVR100::tBRXCartridgeAO_DSAWatchdogSettings> watchdog;
  tModuleProcessor program;
};
}
