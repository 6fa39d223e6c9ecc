#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvwaj/tPrimitiveSettings.h"

namespace nKVQYRL100 {
// Frames as they come from a device. A frame is one sample of every channel.
class iInputStream {
 public:
  virtual ~iInputStream() = default;
  // Gives the number of frames read: all, or fewer, without an error, when the acquisition ends or the time is up. Seconds.
  virtual u64 read(void* frames, u32 frameSize, u64 frameCount, f64 timeout, nKVJOXT100::tStatus2& status) = 0;
};
// A task's reader casts the supervisor that a terminal names to this, to get at the samples.
class iInputStreamPrimitiveSupervisor : public virtual nKVVUX100::tObject {
 public:
  virtual iInputStream* getInputStream(nKVJOXT100::tStatus2& status) = 0;  // stays the supervisor's
};
// Codes on their way to a device's converters.
class iOutputStream {
 public:
  virtual ~iOutputStream() = default;
  virtual void write(u32 samplesPerChannel, u32 zero, const tVector<u16>& codes, u32 secondZero, nKVJOXT100::tStatus2& status) = 0;
};
// The same for a task's writer.
class iOutputStreamPrimitiveSupervisor : public virtual nKVVUX100::tObject {
 public:
  virtual iOutputStream* getOutputStream(nKVJOXT100::tStatus2& status) = 0;
};

// Output streams by name: a dispatcher offers its own, the proxy of the same stream name writes to it.
void offerOutputStream(const tNString& streamName, iOutputStream* stream, nKVJOXT100::tStatus2& status);  // not owned; null: no more
iOutputStream* findOutputStream(const tNString& streamName);                                              // null: none

class tNetworkProxyPrimitiveSettings : public nKVWAJ100::tPrimitiveSettings {  // either end of an output stream to another host
 public:
  static const char* getOutputStreamNetworkProxyPrimitiveSupervisorClassName() { return "nKVQYRL100::tOutputStreamNetworkProxyPrimitiveSupervisor"; }
  static const char* getOutputStreamNetworkDispatcherPrimitiveSupervisorClassName() {
    return "nKVQYRL100::tOutputStreamNetworkDispatcherPrimitiveSupervisor";
  }
  nKVVUX100::iCloneable* clone(i32& status) const override;
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override;  // peer, kind, host name, stream name, base
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override;

  u32 peerPrimitiveID = kAllOnes;  // of the dispatcher: where the data go
  u32 kind = 0;                    // 2 on both ends
  tNString hostName;
  tNString streamName;  // joins the two ends
};
}
