#pragma once
#include "kvviq/iItemAdder.h"
#include "kvwaj/identifiers.h"

namespace nKVQYEL200 {
using nKVJOXT100::tStatus2;

class iStreamFlavor : public virtual nKVVUX100::tObject {};
class iBufferInputStreamFlavor : public virtual iStreamFlavor {};
class tStreamFlavorFactory {
 public:
  static iStreamFlavor* createInputStreamFlavor(tStatus2& status);
  static iStreamFlavor* createBufferInputStreamFlavor(tStatus2& status);  // an iBufferInputStreamFlavor
  static iStreamFlavor* createOutputStreamFlavor(tStatus2& status);
  static void destroyStreamFlavor(iStreamFlavor* flavor, tStatus2& status);  // null allowed
};

class tTerminal {  // the end of a data stream; no signal terminal
 public:
  const nKVWAJ100::tEnvironmentID& getEnvironment() const { return environment; }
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
class iTerminalProviderExpert : public virtual nKVVUX100::tObject {  // offered by device experts
 public:
  virtual void addTerminals(nKVVIQ200::iItemAdder<const tTerminal*>& adder, u32& changed, tStatus2& status) = 0;
};

inline u64 getDefaultContinuousBufferSize(f64 /*sampleRate*/) { return 10000; }  // samples per channel
}
