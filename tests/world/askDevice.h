#pragma once
#include "kvhuv/deviceAttributes.h"
#include "names.h"

namespace nHostTest {
using namespace ::nKVHARLEK_1_0;

// What a device answers for an attribute, or a channel's when it is asked for that.
template <class K>
tValueOf<K> ask(nKVHUV100::iDeviceAttributes& device, tAttributeKey<K> key, tStatus2& status, const tCIWString& channel = u"") {
  nKVJOK100::tValue<tValueOf<K>> value;
  device.getAttribute(key, channel, value, status);
  return value.get();
}
// The error that it gives instead.
inline i32 refuse(nKVHUV100::iDeviceAttributes& device, u32 attributeID, const tCIWString& channel = u"") {
  tStatus2 status;
  ask(device, tAttributeKey<u32>{attributeID}, status, channel);
  return status;
}
}
