#pragma once
#include "kvjwx/builders.h"

namespace nKVJWX100 {
// The base of device experts with digital lines. It keeps a tree of the lines in use, which its builders turn into settings. A derived expert
// replaces the parts through the factories below; `initialize` calls each once, and owns what they give.
class tDigDeviceExpert : public virtual nKVVIQ200::iDeviceExpert, public virtual nKVVIQ200::iAttributeProvider {
 public:
  tDigDeviceExpert() = default;
  ~tDigDeviceExpert() override;
  void initialize(nKVVIQ200::iTaskFacade* newTask, IkojObjectEZPtr device, tStatus2& status) override;
  void setParentExpert(iDeviceExpert* parent, tStatus2& status) override;
  void addChildExpert(iDeviceExpert* child, tStatus2& status) override;
  nKVVIQ200::iChannelExpert* createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place,
                                           tStatus2& status) override;
  // Takes the channel's lines out of the tree and deletes it. An unknown name does nothing.
  void disableChannel(const tCIWString& name, tStatus2& status) override;
  void exportDeviceAttributes(nKVVUX100::iObjectWriter&, tStatus2&) const override {}
  void analyzeChannels(tStatus2&) override {}
  void analyzeTiming(tStatus2&) override {}
  nKVVUX100::tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  iAttribute* queryDeviceAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* queryDeviceAttributePtr(u32, tStatus2&) override { return nullptr; }
  iAttribute* getAttributePtr(u32, const tCIWString&, tStatus2&) override { return nullptr; }
  iAttribute* getAttributePtr(u32, tStatus2&) override { return nullptr; }

 protected:
  virtual tDigDeviceCapabilities* _createDeviceCapabilities(tStatus2& status) = 0;
  virtual tImmedDigSettingsBuilder* _createImmedDigSettingsBuilder(tStatus2& status) = 0;
  virtual iDigStreamBuilder* _createStreamBuilder(tStatus2& status);  // for tasks without a sample clock
  virtual tDigChannelExpert* _createChannelExpert(tStatus2& status) = 0;
  virtual iDigControlProviderExpert* _createControlProviderExpert(tStatus2& status) { return newObject<tDigControlProviderExpert>(status); }
  virtual tLineTree* _createLineTree(tStatus2& status) = 0;
  virtual tChannelGroup* _createChannelGroup(tStatus2& status) = 0;
  virtual iTristateHelper* _createTristateHelper(tStatus2& status) { return newObject<iTristateHelper>(status); }
  void removeUnusedSubdevices(tStatus2& status);  // from both builders and the tree

  // Owned, made by `initialize`.
  nKVVIQ200::iTaskFacade* task = nullptr;  // not owned
  IkojObjectEZPtr storageObject;
  std::unique_ptr<tDigDeviceCapabilities> capabilities;
  std::unique_ptr<tLineTree> lineTree;
  std::unique_ptr<tChannelGroup> channelGroup;
  std::unique_ptr<iDigControlProviderExpert> controlProviderHost;
  std::unique_ptr<tImmedDigSettingsBuilder> immediateBuilder;
  std::unique_ptr<iDigStreamBuilder> streamBuilder;
  std::unique_ptr<iTristateHelper> tristateHelper;
  tVector<tDigChannelExpert*> channels;             // owned
  tVector<nKVVIQ200::iDeviceExpert*> childExperts;  // of modules; not owned
  iDeviceExpert* parentExpert = nullptr;            // not owned
};
}
