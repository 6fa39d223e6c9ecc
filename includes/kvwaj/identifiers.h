#pragma once
#include "kvvux/tGUID.h"

namespace nKVWAJ100 {
// Names a piece of hardware that a primitive takes. Equal identifiers have equal hash codes.
class iResourceIdentifier : public virtual nKVVUX100::iCloneableExternalizable {
 public:
  virtual u64 getHashCode() const = 0;
  virtual u32 equalTo(const iResourceIdentifier* other) const = 0;  // 1 or 0; null or another class: 0
};

struct tGUIDIdentifier {
  nKVVUX100::tGUID value;
};
struct tStringIdentifier {
  tNString value;
};
struct tNumberIdentifier {
  i32 value = 0;
};

class tGeneralIdentifier : public iResourceIdentifier {  // names the resource of a runtime primitive
 public:
  tGeneralIdentifier() = default;  // empty
  tGeneralIdentifier(const nKVVUX100::tGUID& device, const tNString& kindName, i32 index, i32& status)
      : device{device}, kind{kindName}, index{index} {
    checkAllocation(status);
  }

  bool allocationFailed() const noexcept { return kind.value.allocationFailed(); }
  void checkAllocation(i32& status) const noexcept { kind.value.checkAllocation(status); }
  u64 getHashCode() const override;
  u32 equalTo(const iResourceIdentifier* other) const override;
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;  // GUID, kind name, index
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;
  friend bool operator==(const tGeneralIdentifier& a, const tGeneralIdentifier& b) {
    return a.device.value == b.device.value && a.kind.value == b.kind.value && a.index.value == b.index.value;
  }

  tGUIDIdentifier device;   // in the configuration storage
  tStringIdentifier kind;   // such as "AI_ADC"
  tNumberIdentifier index;  // module, channel or counter number; 0 for a single resource; -1 (all ones): none
};

class tEnvironmentID {  // where a primitive runs
 public:
  tEnvironmentID() = default;
  tEnvironmentID(u32 first, u32 second) : first(first), second(second) {}
  void setHostname(const tNString& name, i32& status) {
    if (status >= 0) hostname = name;
    hostname.checkAllocation(status);
  }
  friend bool operator==(const tEnvironmentID&, const tEnvironmentID&) = default;

  u32 first = 0;  // 1: this process, 2: kernel side
  u32 second = 0;
  tNString hostname;
};
}
