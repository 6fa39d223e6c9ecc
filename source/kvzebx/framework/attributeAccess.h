#pragma once
#include "kvviq/iChannelExpert.h"
#include "kvviq/iDeviceExpert.h"
#include "names.h"

namespace nKVHARLEK_1_0 {
// Whoever has attributes answers here.
inline iAttribute* queryAttribute(iAttributeProvider& expert, u32 id, tStatus2& status) { return expert.getAttributePtr(id, status); }
inline iAttribute* queryAttribute(iTimingExpert& expert, u32 id, tStatus2& status) { return expert.queryTimingAttributePtr(id, status); }
inline iAttribute* queryAttribute(iChannelExpert& expert, u32 id, tStatus2& status) { return expert.queryChannelAttributePtr(id, status); }
inline iAttribute* queryAttribute(nKVVIQ200::iDeviceExpertAccessor& expert, u32 id, tStatus2& status) {
  return expert.queryDeviceAttributePtr(id, status);
}

template <class E, class K>
tAttribute<tValueOf<K>>* needAttribute(E& expert, tAttributeKey<K> key, tStatus2& status) {  // none: -89000
  return nKVVIQ200::castToAttribute<tValueOf<K>>(status.isFatal() ? nullptr : queryAttribute(expert, key, status), status);
}
template <class E, class K>
tAttribute<tValueOf<K>>* attributeOf(E& expert, tAttributeKey<K> key, tStatus2& status) {  // null: it has none
  iAttribute* attribute = status.isFatal() ? nullptr : queryAttribute(expert, key, status);
  return attribute ? nKVVIQ200::castToAttribute<tValueOf<K>>(attribute, status) : nullptr;
}

// The value as it is now: refreshed, then coerced.
template <class E, class K>
tValueOf<K> readValue(E& expert, tAttributeKey<K> key, tStatus2& status) {
  auto* attribute = needAttribute(expert, key, status);
  return attribute ? attribute->getValue(status) : tValueOf<K>();
}

// As an expert's value, not the user's. What an expert has pushed already passes also while the attribute is locked, unless a
// committal strategy wants to hear of it.
template <class T>
void pushValue(tAttribute<T>& attribute, const std::type_identity_t<T>& value, tStatus2& status) {
  const bool isThere = attribute.getState() == nKVVIQ200::kStateExpert && attribute.getRequestedValue() == value;
  if (!isThere || attribute.getCommittalStrategy()) attribute.setAndCommit(nKVVIQ200::kStateExpert, value, status);
}
template <class E, class K>
void offerValue(E& expert, tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value, tStatus2& status) {  // if it has it
  if (auto* attribute = attributeOf(expert, key, status)) pushValue(*attribute, value, status);
}

// Takes back what an analysis has made of the values that were asked for.
template <class... T>
void restoreRequestedValues(tStatus2& status, tAttribute<T>&... attributes) {
  (attributes.setCoercedValue(attributes.getRequestedValue(), status), ...);
}

// A value that an analysis pushes into an attribute of its own expert. The next one takes it back first, lest it pass for a wish.
template <class T>
class tOwnChoice {
 public:
  void push(tAttribute<T>& attribute, std::type_identity_t<T> value, tStatus2& status) {
    if constexpr (tHasAllocationFlag<T>) value.checkAllocation(status);
    pushValue(attribute, value, status);
    if (!status.isFatal()) pushed = std::move(value);
  }
  void withdraw(tAttribute<T>& attribute, tStatus2& status) {  // unless somebody has set another since
    if (attribute.getState() == nKVVIQ200::kStateExpert && stands(attribute) && !attribute.isCovered()) attribute.resetToDefault(status);
    if (!status.isFatal()) pushed.reset();
  }
  bool stands(const tAttribute<T>& attribute) const { return pushed == attribute.getRequestedValue(); }

 private:
  std::optional<T> pushed;
};

// The primitives that some of the experts name by this attribute; all ones is none.
template <class tExperts>
tVector<u32> collectPrimitiveIDs(const tExperts& experts, tAttributeKey<u32> key, tStatus2& status) {
  tVector<u32> ids;
  for (auto* expert : experts)
    if (auto* id = attributeOf(*expert, key, status); id && id->getValue(status) != kAllOnes) ids.push_back(id->getCoercedValue());
  ids.checkAllocation(status);
  return ids;
}
}
