/*
 * Attribute questions climb from an accessory towards its module: a channel tries
 * queryOwnAttribute first and passes on to its parent what that leaves null, while a device holds
 * no answer itself. Without a parent, or with a fatal status, the answer is null and nothing is
 * exported.
 */
#include "tAccessoryDeviceExpert.h"

namespace nKVOVX100 {
iAttribute* tAccessoryChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  iAttribute* own = status.isFatal() ? nullptr : queryOwnAttribute(id, status);
  if (status.isFatal()) return nullptr;
  return own || !parent ? own : parent->queryChannelAttributePtr(id, status);
}

iAttribute* tAccessoryDeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  return parent && !status.isFatal() ? parent->queryDeviceAttributePtr(id, status) : nullptr;
}

iAttribute* tAccessoryDeviceExpert::queryDeviceAttributePtr(u32 id, const tCIWString& name, tStatus2& status) {
  return parent && !status.isFatal() ? parent->queryDeviceAttributePtr(id, name, status) : nullptr;
}

void tAccessoryDeviceExpert::exportDeviceAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  if (parent && !status.isFatal()) parent->exportDeviceAttributes(writer, status);
}
}
