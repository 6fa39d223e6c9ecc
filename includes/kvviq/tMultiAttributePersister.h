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
    constexpr u32 kListTag = 16, kEndTag = 65535, kEntryHeaderSize = 10;
    writer.writeU32(kListTag, status);
    writer.writeU32(static_cast<u32>(attributes.size() * (kEntryHeaderSize + sizeof(T)) + sizeof kEndTag), status);
    for (const tAttribute<T>* attribute : attributes) attribute->exportRequestedValue(writer, status);
    writer.writeU32(kEndTag, status);
  }
};
}
