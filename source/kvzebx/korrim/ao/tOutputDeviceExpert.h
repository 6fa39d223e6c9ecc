#pragma once
#include "controlOperations.h"
#include "tDeviceExpert.h"

namespace nKVOVX100 {
// What the device experts for analog output have in common, those of modules and that of their chassis.
class tOutputDeviceExpert : public tDeviceExpert, public tControlProvider {
 public:
  // The parent hears only of a channel that this device can have.
  iChannelExpert* createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, tStatus2& status) final;
  void disableChannel(const tCIWString& name, tStatus2& status) final;  // an unknown name is not passed on

  const tOutputRecord& getRecord() const { return *identity.product->analogOutput; }  // after `initialize`

 protected:
  virtual bool hasChannel(const tCIWString& name) const = 0;
  virtual void checkIsFree(const tCIWString& /*name*/, const tChannelRecord& /*output*/, tStatus2&) const {}
  virtual iChannelExpert* makeOutput(const tCIWString& name, const tCIWString& physicalName, u32 index, iChannelExpert* parentChannel,
                                     tStatus2& status) = 0;

 private:
  iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                              tStatus2& status) final;
  const tChannelRecord* findOutput(const nKVVIQ200::tPhysicalChannelConfiguration& place, tStatus2& status) const;
};
}
