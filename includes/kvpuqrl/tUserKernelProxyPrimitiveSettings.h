#pragma once
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVPUQRL100 {
class tUserKernelProxyPrimitiveSettings : public nKVWAJ100::tPrimitiveSettings {  // either end of an output stream to the kernel side
 public:
  static const char* getOutputStreamProxyPrimitiveSupervisorClassName() { return "nKVPUQRL100::tOutputStreamProxyPrimitiveSupervisor"; }
  static const char* getOutputStreamDispatcherPrimitiveSupervisorClassName() { return "nKVPUQRL100::tOutputStreamDispatcherPrimitiveSupervisor"; }
  void checkAllocation(i32& status) const { streamName.checkAllocation(status); }
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;  // peer, stream name, base
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  u32 peerPrimitiveID = kAllOnes;  // of the dispatcher: where the data go
  tNString streamName;             // joins the two ends
};
}
