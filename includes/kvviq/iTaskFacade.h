#pragma once
#include "kvduz/iPrimitiveSettingsManager.h"
#include "kvviq/iAttribute.h"
#include "kvwaj/iPrimitiveSupervisor.h"

namespace nKVVIQ200 {
class iChannelExpert;

// The settings operations come from the routing library's interface of the same name; one object answers both casts.
class iPrimitiveSettingsManager : public virtual nKVDUZ220::iPrimitiveSettingsManager, public virtual iAttributeOwner {
 public:
  // Goes to the supervisor of that primitive at once. While the task isn't reserved: -200983.
  virtual void performControlOperation(const nKVWAJ100::tControlOperation& operation, nKVWAJ100::tFixedSizeControlParameterBlock* request,
                                       nKVWAJ100::tFixedSizeControlParameterBlock* reply, tStatus2& status) = 0;  // either block may be null
  virtual u32 canPerformControlOperations(tStatus2& status) = 0;                                                  // 1 while the task is reserved
  virtual bool isRunning(tStatus2& status) = 0;                                                                   // between its start and its stop
};

struct tLocalChannelSpecification {  // a channel that an expert adds for its own use
  tCIWString name;
  tCIWString endpointDevice;                 // of the physical channels
  tVector<tCIWString> physicalChannelNames;  // without the device
  tVector<tCIWString> scaleNames;            // "_AICustomScale": none
};
// The task's channels, by their names in the task. A hidden channel is one that experts add for their own use, such as a cold junction: it has
// users, and goes with the last of them. Adding and releasing enter the device expert again, so hold no lock and no iterator.
class iChannelTaskFacade : public virtual tObject {
 public:
  virtual iChannelExpert* getChannelExpert(const tCIWString& name, tStatus2& status) = 0;  // its lowest expert; null: no such channel
  virtual u32 hasChannel(const tCIWString& name, tStatus2& status) = 0;
  virtual void addHiddenChannel(const tLocalChannelSpecification& specification, const tCIWString& user, tStatus2& status) = 0;
  virtual void addChannelUser(const tCIWString& name, const tCIWString& user, tStatus2& status) = 0;
  virtual void releaseChannelUser(const tCIWString& name, const tCIWString& user, tStatus2& status) = 0;
};
// The task, as its experts see it. It outlives them.
class iTaskFacade : public virtual iPrimitiveSettingsManager,
                    public virtual iChannelTaskFacade,
                    public virtual nKVDUZ220::iDescriptivePrimitiveSettingsManager {};

class tPhysicalChannelConfiguration {  // one device's share of a channel
 public:
  tPhysicalChannelConfiguration() = default;
  tPhysicalChannelConfiguration(const nKVVUX100::tGUID& device, const tVector<tCIWString>& names, const tCIWString& endpointDevice = {})
      : device(device), names(names), endpointDevice(endpointDevice) {}
  const nKVVUX100::tGUID& getComponentGUIDRef() const { return device; }
  const tVector<tCIWString>& getPhysicalChannelNameVtrRef() const { return names; }  // "ai0"; never empty
  bool isEndpoint() const { return !endpointDevice.empty(); }                        // the lowest device, as the user named it
  const tCIWString& getEndpointDeviceName() const { return endpointDevice; }

 private:
  nKVVUX100::tGUID device;
  tVector<tCIWString> names;
  tCIWString endpointDevice;
};
class tPhysicalChannelConfigurationItr {  // a place in the chain from the lowest device up
 public:
  explicit tPhysicalChannelConfigurationItr(const tVector<tPhysicalChannelConfiguration>& chain, std::size_t place = 0)
      : chain(&chain), place(place) {}
  const tPhysicalChannelConfiguration& getPhysicalChannelConfigurationRef() const { return (*chain)[place]; }
  tPhysicalChannelConfigurationItr getParentPhysicalChannelConfigurationItr() const { return tPhysicalChannelConfigurationItr(*chain, place + 1); }

 private:
  const tVector<tPhysicalChannelConfiguration>* chain;
  std::size_t place;
};
}
