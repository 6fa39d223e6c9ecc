#pragma once
#include <algorithm>
#include "kvviq/tAttribute.h"

namespace nKVVIQ200 {
template <class T>
class tMultiAttributePersister {  // exports one attribute of all lines of a digital channel; T: u32, f64
 public:
  static void exportUserDesiredValues(const tVector<tAttribute<T>*>& attributes, nKVVUX100::iObjectWriter& writer, tStatus2& status) {
    const auto isSet = [](const tAttribute<T>* one) { return one->getState() == kStateUser; };
    const auto isLikeFirst = [&](const tAttribute<T>* one) { return one->getRequestedValue() == attributes[0]->getRequestedValue(); };
    if (std::none_of(attributes.begin(), attributes.end(), isSet)) return;
    if (std::all_of(attributes.begin(), attributes.end(), isLikeFirst)) {
      attributes[0]->exportRequestedValue(writer, status);
      return;
    }
    writer.writeU32(16, status);
    writer.writeU32(static_cast<u32>(attributes.size() * (10 + sizeof(T)) + 4), status);
    for (const tAttribute<T>* attribute : attributes) attribute->exportRequestedValue(writer, status);
    writer.writeU32(65535, status);
  }
};
}
