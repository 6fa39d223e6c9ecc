#pragma once
#include "kvviq/iAttribute.h"

namespace nKVVIQ200 {
class iChannelExpert : public virtual tObject {  // made and owned by device experts
 public:
  virtual void setChildChannelExpert(iChannelExpert& child, tStatus2& status) = 0;
  virtual iAttribute* queryChannelAttributePtr(tAttributeID id, const tCIWString& name, tStatus2& status) = 0;
  virtual iAttribute* queryChannelAttributePtr(tAttributeID id, tStatus2& status) = 0;  // what an expert lacks it asks its parent for
  // Ask this expert first, then one after the other up or down; null at the end.
  virtual tObject* queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status) = 0;
  virtual tObject* queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status) = 0;
  virtual void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const = 0;
};
class iChannelExpertScaler : public virtual tObject {
 public:
  virtual f64 scaleValue(f64 value, u32 boundSelector, u32 mode, u32 coerce, u32* inverted, tStatus2& status) = 0;
};
class iChannelExpertMultiAttributeAccessor : public virtual tObject {  // channels of several lines
 public:
  virtual void queryChannelAttributePtr(tAttributeID id, const tCIWString& name, tVector<iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void queryChannelAttributePtr(tAttributeID id, tVector<iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void expandChannelContext(tAttributeID id, const tCIWString& name, tVector<tCIWString>& names, tStatus2& status) = 0;
  virtual void expandEmptyChannelContext(tAttributeID id, tVector<tCIWString>& names, tStatus2& status) = 0;
};
}
