#pragma once
#include <vector>
#include "kvviq/tAttribute.h"

namespace nKVQRT5X100 {
using nKVJOXT100::tStatus2;

// Notes each attribute that a strategy covers, and uncovers all of them at once. They must outlive this, or be uncovered before they go.
class tCoveredAttributes {
 public:
  template <class T>
  void write(nKVVIQ200::tAttribute<T>& attribute, u32 state, const std::type_identity_t<T>& value, tStatus2& status) {
    const bool isHeld = state == nKVVIQ200::kStateUser || attribute.isCovered();  // else its expert has pushed it, and may take it back
    const bool isThere = isHeld && attribute.getState() == state && attribute.getRequestedValue() == value;
    if (isThere && !attribute.getCommittalStrategy()) return;
    if (note(attribute, status)) attribute.cover(state, value, status);
  }
  template <class T>
  void writeCoercedValue(nKVVIQ200::tAttribute<T>& attribute, const std::type_identity_t<T>& value, tStatus2& status) {
    if (note(attribute, status)) attribute.coverCoercedValue(value, status);
  }
  template <class T>
  void writeDefault(nKVVIQ200::tAttribute<T>& attribute, tStatus2& status) {
    if (note(attribute, status)) attribute.coverWithDefault(status);
  }
  void takeBack(tStatus2& status) {  // after an error the rest stays for another try
    for (nKVVIQ200::tAttributeBase* attribute : attributes) attribute->uncover(status);
    std::erase_if(attributes, [](const auto* attribute) { return !attribute->isCovered(); });
  }

 private:
  bool note(nKVVIQ200::tAttributeBase& attribute, tStatus2& status) {
    return attribute.isCovered() ? !status.isFatal() : tryAllocating(status, [&] { attributes.push_back(&attribute); });
  }
  std::vector<nKVVIQ200::tAttributeBase*> attributes;
};
}
