#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvrvta/tAttributeID.h"

namespace nKVVIQ200 {
using nKVJOXT100::tStatus2;
using nKVRVTA100::tAttributeID;
using nKVVUX100::tClass;
using nKVVUX100::tObject;

// One setting of a task, whatever its type; `castToAttribute` gives the typed one. It belongs to an expert and lives as long as that.
class iAttribute : public virtual tObject {
 public:
  virtual tAttributeID getID() const = 0;
  virtual void importUserDesiredValue(nKVVUX100::iObjectReader& reader, tStatus2& status) = 0;
  virtual void exportUserDesiredValue(nKVVUX100::iObjectWriter& writer, tStatus2& status) const = 0;  // nothing unless the user set it
};

class iAttributeOwner : public virtual tObject {  // the task object
 public:
  virtual bool areAttributesLocked(tStatus2& status) = 0;  // may values not change now?
};
class iAttributeProvider : public virtual tObject {  // null, without an error: no such attribute
 public:
  virtual iAttribute* getAttributePtr(tAttributeID id, const tCIWString& name, tStatus2& status) = 0;
  virtual iAttribute* getAttributePtr(tAttributeID id, tStatus2& status) = 0;
};
// Attached to an attribute whose value only the device or the runtime knows.
class iAttributeRetrievalStrategy {
 public:
  virtual ~iAttributeRetrievalStrategy() = default;
  virtual void retrieve(iAttribute& attribute, tStatus2& status) = 0;  // writes the coerced value; runs before a read
};
// Attached to an attribute that may change while the task is reserved; it runs after each set. If it fails, the old value is back.
class iAttributeCommittalStrategy {
 public:
  virtual ~iAttributeCommittalStrategy() = default;
  virtual bool commit(iAttribute& attribute, tStatus2& status) = 0;  // false: applied; true: it failed, or the task must be verified again
};
// Hears of a new value at once, not only at the next verify. If it fails, the old value is back.
class iAttributeObserver {
 public:
  virtual ~iAttributeObserver() = default;
  virtual void attributeChanged(const iAttribute& before, iAttribute& attribute, tStatus2& status) = 0;  // `before`: a copy
};
class iAttributeRangeInitializer : public virtual tObject {  // created by name, run once, deleted
 public:
  virtual void initializeAttributeRanges(iAttributeProvider& provider, tStatus2& status) = 0;
};
class iAttributeTransaction : public virtual tObject {  // offered by some channel experts; around sets of one attribute
 public:
  virtual void beginAttributeTransaction(tAttributeID id, tStatus2& status) = 0;
  virtual void endAttributeTransaction(tAttributeID id, tStatus2& status) = 0;
};
class iAttributeSerializationStrategy;  // of source attributes that name channels: always null
}
