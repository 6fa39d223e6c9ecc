#pragma once
#include <list>
#include "kvjwx/tDigDeviceCapabilities.h"
#include "kvjwx/tLineTree.h"
#include "kvqyel/expressions.h"
#include "kvviq/iChannelExpert.h"
#include "kvviq/iDeviceExpert.h"
#include "kvviq/tAttribute.h"

namespace nKVJWX100 {
using nKVVIQ200::iAttribute;
class iTristateHelper : public virtual nKVVUX100::tObject {};  // made by the device expert, passed on; nobody asks it anything
class tTristateAttribute;

class tTristateCommittal : public nKVVIQ200::iAttributeCommittalStrategy, public virtual nKVVUX100::tObject {  // of a channel's lines
 public:
  struct tEntry {
    tLineNode* line = nullptr;
    tSubdeviceNode* subdevice = nullptr;
    u32 lineMask = 0;  // the line's bit
    u32 tristate = 0;
  };
  tTristateCommittal(nKVVIQ200::iTaskFacade* task, tLineTree* lineTree, iTristateHelper*, tStatus2&) : task(task), lineTree(lineTree) {}
  bool commit(iAttribute& attribute, tStatus2& status) override;  // the value goes into the line's entry
  const std::list<tEntry>& getEntries() const { return entries; }

 protected:
  nKVVIQ200::iTaskFacade* task;
  tLineTree* lineTree;
  std::list<tEntry> entries;  // ordered by subdevice number
};

class tDigChannelExpert : public virtual nKVVIQ200::iChannelExpert,
                          public virtual nKVVIQ200::iChannelExpertMultiAttributeAccessor,
                          public virtual nKVVIQ200::iAttributeProvider,
                          public virtual nKVVIQ200::iAttributeTransaction,
                          public virtual nKVQYEL200::iInputProviderExpert,
                          public virtual nKVQYEL200::iOutputProviderExpert {
 public:
  class tDigLineInfo : public virtual nKVVUX100::tObject {  // one for each line
   public:
    tDigLineInfo();
    ~tDigLineInfo() override;
    tLineNode* getLineNode() const { return lineNode; }
    void setLineNode(tLineNode* value) { lineNode = value; }
    nKVVIQ200::tAttribute<u32>* getTristateAttribute() const;  // 6387; its committal strategy is the channel's tristate committal

   private:
    tLineNode* lineNode = nullptr;
    std::unique_ptr<tTristateAttribute> tristate;
  };

  tDigChannelExpert();
  ~tDigChannelExpert() override;
  virtual void initialize(nKVVIQ200::iTaskFacade* task, tDigDeviceCapabilities* capabilities, iChannelExpert* parent, tLineTree* lineTree,
                          const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, nKVVIQ200::iDeviceExpert* deviceExpert,
                          iTristateHelper* tristateHelper, tStatus2& status);
  virtual void compile(tStatus2& status);
  virtual void setCoercedAndMarkVerified(tStatus2& status);
  virtual void setInputPrimitiveID(u32 id, tStatus2& status);   // of the stream that the channel reads
  virtual void setOutputPrimitiveID(u32 id, tStatus2& status);  // that it writes
  virtual void removeNodesFromLineTree(tStatus2& status);
  u32 getChannelType() const { return direction; }
  u32 getMemMapType(tStatus2&) const { return 0; }                          // not memory-mapped
  const tVector<tDigLineInfo*>& getLineInfos() const { return lineInfos; }  // in the order of the channel's lines
  const tCIWString& getChannelName() const { return name; }

  void setChildChannelExpert(iChannelExpert& child, tStatus2& status) override;
  iAttribute* queryChannelAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;
  void queryChannelAttributePtr(u32 id, const tCIWString& name, tVector<iAttribute*>& attributes, tStatus2& status) override;
  void queryChannelAttributePtr(u32 id, tVector<iAttribute*>& attributes, tStatus2& status) override;
  void expandChannelContext(u32 id, const tCIWString& name, tVector<tCIWString>& names, tStatus2& status) override;
  void expandEmptyChannelContext(u32 id, tVector<tCIWString>& names, tStatus2& status) override;
  nKVVUX100::tObject* queryChannelExpertInterfaceChainToParent(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  nKVVUX100::tObject* queryChannelExpertInterfaceChainToChild(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;
  iAttribute* getAttributePtr(u32 id, const tCIWString& name, tStatus2& status) override;
  iAttribute* getAttributePtr(u32 id, tStatus2& status) override;
  void beginAttributeTransaction(u32 id, tStatus2& status) override;
  void endAttributeTransaction(u32 id, tStatus2& status) override;
  nKVQYEL200::iInputExpression* getInputExpression(u32& changed, tStatus2& status) override;
  nKVQYEL200::iOutputExpression* getScaledOutputExpression(u32& changed, tStatus2& status) override;  // a tOutputDigitalDataSpecification

 protected:
  virtual tTristateCommittal* _createTristateCommittal(nKVVIQ200::iTaskFacade* task, tLineTree* lineTree, iTristateHelper* helper, tStatus2& status) {
    return newObject<tTristateCommittal>(status, task, lineTree, helper, status);
  }
  virtual tDigLineInfo* _createLineInfo(tStatus2& status) { return newObject<tDigLineInfo>(status); }
  virtual void _destroyLineAttributes() {}  // for derived destructors

  nKVVIQ200::iTaskFacade* task = nullptr;
  tDigDeviceCapabilities* capabilities = nullptr;
  tLineTree* lineTree = nullptr;
  u32 direction = 0;              // 0 input, 1 output
  u32 isDirectionResolvable = 0;  // the channel-type attribute tells it
  u32 isDirectionPending = 0;     // and has not been read yet
  nKVVIQ200::tAttributeEnum<nKVRVTA100::tChannelType> channelTypeAttribute{nKVRVTA100::kChannelType};

 private:
  struct tState;
  std::unique_ptr<tState> state;
  tCIWString name;
  tVector<tDigLineInfo*> lineInfos;
};
}
