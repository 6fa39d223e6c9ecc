#pragma once
#include "kvviq/iAttribute.h"

namespace nKVVIQ200 {
// One device's share of a channel, made and owned by that device's expert. The shares form a chain from the chassis (the parent) down to the
// host's own (the last child), where every query of a user starts. An attribute that nobody has is null, without an error.
class iChannelExpert : public virtual tObject {
 public:
  // Once, right after the creation. The child is not owned.
  virtual void setChildChannelExpert(iChannelExpert& child, tStatus2& status) = 0;
  virtual iAttribute* queryChannelAttributePtr(tAttributeID id, const tCIWString& name, tStatus2& status) = 0;
  virtual iAttribute* queryChannelAttributePtr(tAttributeID id, tStatus2& status) = 0;  // what an expert lacks it asks its parent for
  // Ask this expert first, then one after the other up or down; null at the end.
  virtual tObject* queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status) = 0;
  virtual tObject* queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status) = 0;
  virtual void exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const = 0;
};
// Carries a limit or a trigger level through the scales of a channel's chain.
class iChannelExpertScaler : public virtual tObject {
 public:
  // `boundSelector`: 0 a minimum, 2 a maximum. `mode`: 0 from this level to the end of the chain, 1 back from there, 2 from the start to this
  // level, 3 back to the start. With `coerce` a value outside moves to the limit, without it gives -200077. A falling scale toggles `inverted`.
  virtual f64 scaleValue(f64 value, u32 boundSelector, u32 mode, u32 coerce, u32* inverted, tStatus2& status) = 0;
};
// Offered by channels of several lines, which have an attribute for each line. Lists are appended to.
class iChannelExpertMultiAttributeAccessor : public virtual tObject {
 public:
  virtual void queryChannelAttributePtr(tAttributeID id, const tCIWString& name, tVector<iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void queryChannelAttributePtr(tAttributeID id, tVector<iAttribute*>& attributes, tStatus2& status) = 0;
  virtual void expandChannelContext(tAttributeID id, const tCIWString& name, tVector<tCIWString>& names, tStatus2& status) = 0;
  virtual void expandEmptyChannelContext(tAttributeID id, tVector<tCIWString>& names, tStatus2& status) = 0;
};
}
