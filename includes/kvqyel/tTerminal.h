#pragma once
#include "kvviq/iItemAdder.h"
#include "kvwaj/identifiers.h"

namespace nKVQYEL200 {
using nKVJOXT100::tStatus2;

// Tells the host whether a stream is an input, an input with a buffer, or an output.
class iStreamFlavor : public virtual nKVVUX100::tObject {};
class iBufferInputStreamFlavor : public virtual iStreamFlavor {};
// The caller gives a flavor back here.
class tStreamFlavorFactory {
 public:
  static iStreamFlavor* createInputStreamFlavor(tStatus2& status);
  static iStreamFlavor* createBufferInputStreamFlavor(tStatus2& status);  // an iBufferInputStreamFlavor
  static iStreamFlavor* createOutputStreamFlavor(tStatus2& status);
  static void destroyStreamFlavor(iStreamFlavor* flavor, tStatus2& status);  // null allowed
};

// Tells the host where the samples of a device come from or go to: the stream of a primitive. It is no terminal of a signal.
class tTerminal {
 public:
  void setEnvironment(const nKVWAJ100::tEnvironmentID& value, tStatus2& status) {
    if (status.isFatal()) return;
    environment = value;
    environment.hostname.checkAllocation(status);
  }
  u32 getRawDataWidth() const { return rawDataWidth; }  // bytes of a frame
  void setRawDataWidth(u32 value) { rawDataWidth = value; }
  u32 getPrimitiveID() const { return primitiveID; }
  void setPrimitiveID(u32 value) { primitiveID = value; }
  iStreamFlavor* getStreamFlavorPtr() const { return flavor; }  // not owned
  void setStreamFlavorPtr(iStreamFlavor* value) { flavor = value; }
  bool isMaskingEnabled() const { return maskingEnabled; }
  void setMaskingEnabled(u32 value) { maskingEnabled = value != 0; }

 private:
  nKVWAJ100::tEnvironmentID environment;
  u32 rawDataWidth = 0;
  u32 primitiveID = kAllOnes;
  iStreamFlavor* flavor = nullptr;
  bool maskingEnabled = false;
};
// Offered by outermost device experts, and asked after a verify. The terminals stay the expert's, and hold until the next verify. `changed` is
// only ever set to 1.
class iTerminalProviderExpert : public virtual nKVVUX100::tObject {
 public:
  virtual void addTerminals(nKVVIQ200::iItemAdder<const tTerminal*>& adder, u32& changed, tStatus2& status) = 0;
};

inline u64 getDefaultContinuousBufferSize(f64 /*sampleRate*/) { return 10000; }  // samples per channel
}
