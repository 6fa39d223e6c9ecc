#include "tCalibrationTaskFacade.h"

namespace nKVWEZPR4TUH100 {
class tAOTaskFacade : public tCalibrationTaskFacade {  // for analog outputs; procedures make it by name
 public:
  void configure(const tCalibrationContext& context, tStatus2& status) override {
    static constexpr tSetting kSettings[] = {onChannels(kOutputMaximum), onChannels(kOutputMinimum), onChannels(kOutputTerminalConfiguration),
                                             onChannels(kOutput10776),   onChannels(kOutput10857),   onChannels(kOutput10858),
                                             onChannels(kOutput10777),   onChannels(kOutput10859),   onChannels(kOutput10786),
                                             onChannels(kOutput10862)};
    copySettings(kSettings, context, status);
    tCalibrationTaskFacade::configure(context, status);
  }
  void addChannels(const tWString& physicalChannels, i32 usage, tStatus2& status) override {
    addChannelsOfType(physicalChannels, usage, kAnalogOutput, status);
  }
};
}

KV_REGISTER_CLASS(nKVWEZPR4TUH100::tAOTaskFacade);
