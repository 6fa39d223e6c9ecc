/*
 * Files the attributes of an expert under the places that its key table gives their IDs.
 * `initialize` sizes the list to the keys and has to precede any adding.
 */
#include "tZEBAttributeMap.h"

namespace nKVHARLEK_1_0 {
constexpr const char* kSourceFile = "source/kvzebx/tZEBAttributeMap";

void tZEBAttributeMap::initialize(nKVVIQ200::iAttributeOwner* newOwner, const iAttributeHash& newKeys, tStatus2& status) {
  if (status.isFatal()) return;
  // Built aside and moved in only after the allocation check, so a failure leaves the former list
  // and keys untouched.
  tVector<nKVVIQ200::tAttributeBase*> newAttributes(newKeys.getKeys().size());
  newAttributes.checkAllocation(status);
  if (status.isFatal()) return;
  attributes = std::move(newAttributes);
  keys = &newKeys;
  owner = newOwner;
}

void tZEBAttributeMap::place(nKVVIQ200::tAttributeBase& attribute, tStatus2& status) {
  if (status.isFatal()) return;
  attribute.setOwner(owner);
  // Without keys each ID counts as unknown. A place already taken keeps its first attribute; the
  // second is refused, though its owner has been set by then.
  const u32 place = keys ? keys->lookup(attribute.getID()) : kAllOnes;
  if (place == kAllOnes)
    status.setCode(kStatusUnexpected, "kvovru", kSourceFile, 84);
  else if (attributes[place])
    status.setCode(kStatusUnexpected, "kvovru", kSourceFile, 90);
  else
    attributes[place] = &attribute;
}

void tZEBAttributeMap::exportAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  for (const auto* attribute : attributes) {
    if (status.isFatal()) return;
    if (attribute) attribute->exportUserDesiredValue(writer, status);
  }
}

void tZEBAttributeMap::markAllCompiled(tStatus2& status) {
  if (status.isFatal()) return;
  for (auto* attribute : attributes)
    if (attribute) attribute->setVerified(true);
}
}
