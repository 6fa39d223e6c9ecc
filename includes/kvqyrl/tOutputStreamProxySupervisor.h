/*
 * Takes a stream name from the settings and resolves it to the offered stream at each write, so
 * settings must arrive before the first write, while the offer itself may come later.
 */
#pragma once
#include "kvqyrl/streams.h"
#include "kvwaj/iPrimitiveSupervisor.h"

namespace nKVQYRL100 {
// Stands in a runtime for an output stream that another has offered under a name, and passes the writes on to it.
template <class S>
class tOutputStreamProxySupervisor : public nKVWAJ100::iPrimitiveSupervisor, public iOutputStreamPrimitiveSupervisor, public iOutputStream {
 public:  // S: settings with a `streamName`
  void initialize(const nKVWAJ100::iPrimitiveSettings& settings, nKVVUX100::tObject*, nKVJOXT100::tStatus2& status) override {
    updateSettings(settings, status);
  }
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& settings, nKVJOXT100::tStatus2& status) override {
    const S* own = nKVVUX100::objectCast<const S>(&settings, status);
    // After a failed cast the earlier name stays, and writes still go to that stream.
    if (!own) return;
    streamName = own->streamName;
    streamName.checkAllocation(status);
  }
  void control(u32, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVJOXT100::tStatus2& status) override {
    status.setCode(kStatusNotSupported, "kvrvtfu");
  }
  // The stream is this object itself, so the pointer is good only while the supervisor lives.
  iOutputStream* getOutputStream(nKVJOXT100::tStatus2&) override { return this; }
  void write(u32 samplesPerChannel, u32 zero, const tVector<u16>& codes, u32 secondZero, nKVJOXT100::tStatus2& status) override {
    // Looked up anew each time because the registry doesn't own streams and an offer can be
    // withdrawn; a kept pointer could dangle.
    iOutputStream* dispatcher = findOutputStream(streamName);
    if (!dispatcher) status.setCode(kStatusUnexpected, "kvrvtfu");
    // A status that was already fatal on entry also stops the write here.
    if (!status.isFatal()) dispatcher->write(samplesPerChannel, zero, codes, secondZero, status);
  }

 private:
  tNString streamName;
};
}
