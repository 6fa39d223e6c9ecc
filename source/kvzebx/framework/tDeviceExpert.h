#pragma once
#include "channels.h"
#include "expertInterfaces.h"
#include "owned.h"
#include "tChannelExpert.h"

namespace nKVHARLEK_1_0 {
// What the experts of modules, chassis and accessories have in common. A module's parent is the expert of its chassis.
class tDeviceExpert : public virtual nKVVIQ200::iDeviceExpert, public virtual nKVOVX100::iCapsProvider {
 public:
  void initialize(iTaskFacade* newTask, IkojObjectEZPtr device, tStatus2& status) override;
  void setParentExpert(iDeviceExpert* newParent, tStatus2& status) override;
  void addChildExpert(iDeviceExpert* child, tStatus2& status) override;
  iChannelExpert* createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, tStatus2& status) override;
  void disableChannel(const tCIWString& name, tStatus2& status) override;  // its own channel, then its parent's
  void exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override { attributes.exportAttributes(writer, status); }
  iAttribute* queryDeviceAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryDeviceAttributePtr(u32 id, tStatus2& status) override { return attributes.getAttributePtr(id, status); }
  const tProductDescriptor* getCaps() const override { return identity.product; }

 protected:
  virtual tDeviceIdentity identify(tStatus2& status) { return identifyDevice(storageObject, status); }  // accessories are no product of their own
  virtual void setUp(tStatus2& status) = 0;                                                             // the end of `initialize`
  virtual iChannelExpert* makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place, iChannelExpert* parentChannel,
                                      tStatus2& status) = 0;
  virtual void removeChannel(const tCIWString& name, tStatus2& status) = 0;  // also after a failed `makeChannel`; none: nothing

  void addChildOperations(u32 code, bool isBackwards, tControlOperationAdder& adder, tStatus2& status) const;  // of the modules that list some

 public:
  iTaskFacade* task = nullptr;
  IkojObjectEZPtr storageObject;
  tDeviceIdentity identity;
  tTerminals terminals;  // of the task's host
  tZEBAttributeMap attributes;
  iDeviceExpert* parent = nullptr;
  tVector<iDeviceExpert*> children;
};
}
