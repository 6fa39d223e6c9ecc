/*
 * Reports changes to stored objects in batches, one method for each kind of change.
 */
#pragma once
#include "kvzodcf/storageObjects.h"

namespace nKVQY100 {
// Pairs an object with its own property list, so one call can report different properties for
// different objects.
struct tResourceModification {
  IkojObjectEZPtr object;
  tVector<u32> changedProperties;
};
class iDAVQClientUpdateResourceProvider : public virtual nKVVUX100::tObject {  // is told when configured devices change
 public:
  virtual void addResources(const tVector<IkojObjectEZPtr>& objects, nKVJOXT100::tStatus2& status) = 0;
  virtual void removeResources(const tVector<IkojObjectEZPtr>& objects, nKVJOXT100::tStatus2& status) = 0;
  virtual void modifyResources(const tVector<tResourceModification>& modifications, nKVJOXT100::tStatus2& status) = 0;
  virtual void refreshResources(const tVector<IkojObjectEZPtr>& objects, nKVJOXT100::tStatus2& status) = 0;
};
}
