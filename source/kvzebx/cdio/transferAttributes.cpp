/*
 * Hides whether a transfer attribute is stored as u32 or i32: wishes leave as i64, and agreed
 * values are cast back to the stored type.
 */
#include "transferAttributes.h"

namespace nKVOVX100 {
using nKVVIQ200::tAttributeBase;

void tTransferAttribute::initialize(const tTransferAttributeRow& newRow, iTaskFacade* task) {
  row = &newRow;
  // The variant starts out as u32. Switching makes a new attribute, so it has to happen before the
  // ID and owner are set.
  if (row->isEnumeration()) attribute.emplace<tAttribute<i32>>();
  get().setID(row->id);
  get().setOwner(task);
}

tAttributeBase& tTransferAttribute::get() {
  return std::visit([](tAttributeBase& typed) -> tAttributeBase& { return typed; }, attribute);
}

tAgreedValue tTransferAttribute::getWish() const {
  const u32 state = get().getState();
  // A value set by an expert is requested as well, but doesn't count as the user's.
  const bool isChosen = state == nKVVIQ200::kStateUser || state == nKVVIQ200::kStateExpert;
  const i64 value = std::visit([&](const auto& typed) -> i64 { return isChosen ? typed.getRequestedValue() : typed.getDefaultValue(); }, attribute);
  return {value, state == nKVVIQ200::kStateUser};
}

void tTransferAttribute::takeAgreedValue(const tCDIODeviceNode& node, tStatus2& status) {
  const i64 value = (node.transfers[row->direction].*row->agreed).value;
  std::visit([&]<class T>(tAttribute<T>& typed) { typed.setCoercedValue(static_cast<T>(value), status); }, attribute);
  get().setVerified(true);
}
}
