#pragma once
#include "kvjirpcserver/rpcClient.h"
#include "names.h"

namespace nKVOVR100 {
// Tells the host which version of the protocol the library speaks with remote hosts.
class tNetworkVersion : public virtual nKVJIRPCServer100::iNetworkVersion {
 public:
  static tNetworkVersion& getInstance();  // what the driver clients hand out
  void getProtocolVersion(u32* version, i32& status) override;
  void getMinimumProtocolVersion(u32* version, i32& status) override { getProtocolVersion(version, status); }
  void getProductName(tNString& name, i32& status) override;
};
}
