#pragma once
#include "kvviq/tAttribute.h"

namespace nKVVIQ200 {
template <class T>
class tMultiAttributePersister {  // exports one attribute of all lines of a digital channel; T: u32, f64
 public:
  static void exportUserDesiredValues(const tVector<tAttribute<T>*>& attributes, nKVVUX100::iObjectWriter& writer, tStatus2& status) {
    bool isSet = false;
    for (const tAttribute<T>* attribute : attributes) isSet |= attribute->getState() == kStateUser;
    if (!isSet) return;
    bool isSame = true;
    for (tAttribute<T>* attribute : attributes) {
      attribute->setAndCommit(kStateUser, attribute->getRequestedValue(), status);
      isSame &= attribute->getRequestedValue() == attributes[0]->getRequestedValue();
    }
    if (isSame) {
      attributes[0]->exportUserDesiredValue(writer, status);
      return;
    }
    writer.writeU32(16, status);
    writer.writeU32(static_cast<u32>(attributes.size() * (10 + sizeof(T)) + 4), status);
    for (const tAttribute<T>* attribute : attributes) attribute->exportUserDesiredValue(writer, status);
    writer.writeU32(65535, status);
  }
};
}
