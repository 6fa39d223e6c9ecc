#pragma once
#include "transferAttributes.h"

namespace nKVOVX100 {
// A channel of lines on a device with a timing engine, for input or for output. Beyond the framework's channel it has the attributes of
// its transfer and six for each line. Its device expert makes it, and its group compiles it.
class tCDIOChannelExpert : public nKVJWX100::tDigChannelExpert {
 public:
  class tCDIOLineInfo : public tDigLineInfo {
   public:
    tLineAttributes attributes;
  };

  void initialize(iTaskFacade* newTask, nKVJWX100::tDigDeviceCapabilities* newCapabilities, iChannelExpert* parent, nKVJWX100::tLineTree* newLineTree,
                  const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, nKVVIQ200::iDeviceExpert* deviceExpert,
                  nKVJWX100::iTristateHelper* tristateHelper, tStatus2& status) override;
  void compile(tStatus2& status) override;
  void setCoercedAndMarkVerified(tStatus2& status) override;

  using tDigChannelExpert::getAttributePtr, tDigChannelExpert::queryChannelAttributePtr;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;  // of the transfer's only those that the channel can use
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override;           // all of them, for the defaults
  tObject* queryChannelExpertInterfaceChainToChild(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;

  tTransferAttribute transferAttributes[std::size(kTransferAttributes)];  // by row; the group reads them

 protected:
  tDigLineInfo* _createLineInfo(tStatus2& status) override { return newObject<tCDIOLineInfo>(status); }

 private:
  tTransferAttribute* findTransferAttribute(u32 id);
  void checkLane(const nKVJWX100::tLineNode& line, tStatus2& status) const;
  template <class T>
  void exportLineAttribute(tAttribute<T> tLineAttributes::*member, nKVVUX100::iObjectWriter& writer, tStatus2& status) const;

  tCDIODeviceCapabilities* device = nullptr;
  tCDIODeviceNode* deviceNode = nullptr;
};
}
