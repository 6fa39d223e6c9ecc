#pragma once
#include "kvjirpcserver/rpcClient.h"
#include "names.h"

namespace nKVOVR100 {
class tNetworkVersion : public virtual nKVJIRPCServer100::iNetworkVersion {  // of the protocol that the library speaks with remote hosts
 public:
  static tNetworkVersion& getInstance();  // what the driver clients hand out
  void getProtocolVersion(u32* version, i32& status) override;
  void getMinimumProtocolVersion(u32* version, i32& status) override { getProtocolVersion(version, status); }
  void getProductName(tNString& name, i32& status) override;
};
}
