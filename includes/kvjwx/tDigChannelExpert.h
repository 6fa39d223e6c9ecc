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
enum tDirection : u32 { kInput = 0, kOutput = 1 };  // of a channel, and of the group that it is the first of

class iTristateHelper : public virtual nKVVUX100::tObject {};  // made by the device expert, passed on; nobody asks it anything

class tTristateCommittal : public nKVVIQ200::iAttributeCommittalStrategy, public virtual nKVVUX100::tObject {  // of a channel's lines
 public:
  struct tEntry {
    tLineNode* line = nullptr;
    tSubdeviceNode* subdevice = nullptr;
    u32 lineMask = 0;  // the line's bit
    u32 tristate = 0;
    const iAttribute* attribute = nullptr;  // whose value that is
  };
  tTristateCommittal(nKVVIQ200::iTaskFacade* task, tLineTree* lineTree, iTristateHelper*, tStatus2&) : task(task), lineTree(lineTree) {}
  bool commit(iAttribute& attribute, tStatus2& status) override;                                // the value goes into the line's entry
  void addEntry(tLineNode& line, const iAttribute& attribute, u32 tristate, tStatus2& status);  // in front of those of its subdevice
  const std::list<tEntry>& getEntries() const { return entries; }

 protected:
  nKVVIQ200::iTaskFacade* task;
  tLineTree* lineTree;
  std::list<tEntry> entries;  // ordered by subdevice number
};

// A channel of lines on a device. Bit k of its values is its k-th line from the lowest on. What it lacks it asks its parent for.
class tDigChannelExpert : public virtual nKVVIQ200::iChannelExpert,
                          public virtual nKVVIQ200::iChannelExpertMultiAttributeAccessor,
                          public virtual nKVVIQ200::iAttributeProvider,
                          public virtual nKVVIQ200::iAttributeTransaction,
                          public virtual nKVQYEL200::iInputProviderExpert,
                          public virtual nKVQYEL200::iOutputProviderExpert,
                          private nKVVIQ200::iAttributeObserver {
 public:
  class tDigLineInfo : public virtual nKVVUX100::tObject {  // one for each line
   public:
    tLineNode* getLineNode() const { return lineNode; }
    void setLineNode(tLineNode* value);                                       // counts as its user
    nKVVIQ200::tAttribute<u32>* getTristateAttribute() { return &tristate; }  // its committal strategy is the channel's tristate committal

   private:
    tLineNode* lineNode = nullptr;
    nKVVIQ200::tAttribute<u32> tristate{nKVRVTA100::kLineTristate};
  };

  ~tDigChannelExpert() override;
  virtual void initialize(nKVVIQ200::iTaskFacade* task, tDigDeviceCapabilities* capabilities, iChannelExpert* parent, tLineTree* lineTree,
                          const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place, nKVVIQ200::iDeviceExpert* deviceExpert,
                          iTristateHelper* tristateHelper, tStatus2& status);
  virtual void compile(tStatus2& status);
  virtual void setCoercedAndMarkVerified(tStatus2& status);
  virtual void setInputPrimitiveID(u32 id, tStatus2& status);   // of the stream that the channel reads
  virtual void setOutputPrimitiveID(u32 id, tStatus2& status);  // that it writes
  void removeNodesFromLineTree();                               // those that no other channel uses
  tDirection getChannelType() const { return direction; }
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
  void resolveDirection();  // from the channel's type; it stays pending with a type that is not one of lines

  nKVVIQ200::iTaskFacade* task = nullptr;
  tDigDeviceCapabilities* capabilities = nullptr;
  tLineTree* lineTree = nullptr;
  tDirection direction = kInput;
  bool isDirectionResolvable = false;  // the channel's type has been set
  bool isDirectionPending = true;
  nKVVIQ200::tAttributeObservable<i32> channelTypeAttribute{nKVRVTA100::kChannelType};

 private:
  void attributeChanged(const iAttribute& before, iAttribute& attribute, tStatus2& status) override;
  void addLine(const tCIWString& lineName, tStatus2& status);
  void placeLines(nKVQYEL200::tDigitalDataSpecification& specification, tStatus2& status) const;

  iChannelExpert *parent = nullptr, *child = nullptr;
  nKVVIQ200::tAttribute<tVector<tCIWString>> physicalLines{nKVRVTA100::kPhysicalLines};
  nKVVIQ200::tAttribute<u32> mayBeBuffered{nKVRVTA100::kLinesMayBeBuffered};
  std::unique_ptr<tTristateCommittal> tristateCommittal;
  nKVQYEL200::tInputDigitalDataSpecification input;
  nKVQYEL200::tOutputDigitalDataSpecification output;
  bool isInputNew = true, isOutputNew = true;  // since it was last given out
  tCIWString name;
  tVector<tDigLineInfo*> lineInfos;
};
}
