#pragma once
#include "kvviq/iChannelExpert.h"
#include "tZEBAttributeMap.h"

namespace nKVHARLEK_1_0 {
// What the experts of a channel have in common. They stand in a chain, from the chassis down to the accessory that the user sees.
class tChannelExpert : public virtual iChannelExpert {
 public:
  tChannelExpert() = default;
  tChannelExpert(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, tStatus2& status) {
    tChannelExpert::initialize(newName, newTask, newParent, status);
  }
  virtual void initialize(const tCIWString& newName, iTaskFacade* newTask, iChannelExpert* newParent, tStatus2& status);
  virtual tObject* queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) = 0;  // its own; null: not offered

  void setChildChannelExpert(iChannelExpert& newChild, tStatus2&) override { child = &newChild; }
  iAttribute* queryChannelAttributePtr(u32 id, const tCIWString& channel, tStatus2& status) override;  // only the parent knows several channels
  iAttribute* queryChannelAttributePtr(u32 id, tStatus2& status) override;                             // what it lacks it asks its parent for
  tObject* queryChannelExpertInterfaceChainToParent(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  tObject* queryChannelExpertInterfaceChainToChild(const nKVVUX100::tClass& wanted, tStatus2& status) override;
  void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const override;

  tCIWString name;
  iTaskFacade* task = nullptr;  // nothing here is owned
  iChannelExpert *parent = nullptr, *child = nullptr;
  tZEBAttributeMap attributes;
};
}
