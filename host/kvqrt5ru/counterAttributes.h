#pragma once
#include <memory>
#include <vector>
#include "kvviq/tAttribute.h"

namespace nKVQRT5X100 {
using nKVJOXT100::tStatus2;

// The attributes that one of the counter bases owns: all that the library's initializers know, but for those of time synchronization.
struct tCounterAttributes {
  enum tKind { kOfDevice, kOfTiming, kOfChannel };
  static std::unique_ptr<tCounterAttributes> create(tKind kind, nKVVIQ200::iAttributeOwner* owner, tStatus2& status);  // null: an error

  nKVVIQ200::tAttributeBase* find(u32 id) const;  // null: none
  template <class K>
  auto& get(nKVRVTA100::tAttributeKey<K> key) const {  // only of those that it has
    return static_cast<nKVVIQ200::tAttribute<typename nKVRVTA100::tAttributeKey<K>::tValue>&>(*find(key));
  }
  void exportAll(nKVVUX100::iObjectWriter& writer, tStatus2& status) const;

  std::vector<std::unique_ptr<nKVVIQ200::tAttributeBase>> all;  // by rising ID
};
}
