#pragma once
#include "kvwaj/drivers.h"

namespace nKVYUDK100 {
class iDMAEndpointBufferSizeAccessor : public virtual nKVVUX100::tObject {  // offered by the chassis driver clients
 public:
  virtual void getDMAEndpointBufferSizes(tVector<u32>& sizes, nKVJOXT100::tStatus2& status) = 0;  // in bytes
};
// Asks a new driver client of the device. The answer is never empty: that is -50150.
class tDMAEndpointBufferSizeAccessor {
 public:
  static void getDMAEndpointBufferSizes(const nKVVUX100::tGUID& device, const tNString& hostName, tVector<u32>& sizes, nKVJOXT100::tStatus2& status);
};
}
