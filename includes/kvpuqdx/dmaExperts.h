#pragma once
#include "kvpuqdr/tDMATransferSettings.h"
#include "kvqyel/tTerminal.h"
#include "kvviq/iDeviceExpert.h"

namespace nKVPUQDX100 {
using nKVJOXT100::tStatus2;
using namespace nKVPUQDR100;

// Brings the samples of a buffered task over the network. An expert initializes it, tells it all about the transfer, in any order and as often as
// it likes, and compiles it; from then on it has a terminal and control operations. Its end releases it, so the task must still be there.
class iDMADataTransferExpert : public virtual nKVVIQ200::iControlProviderExpert, public virtual nKVQYEL200::iTerminalProviderExpert {
 public:
  virtual void initialize(nKVVIQ200::iPrimitiveSettingsManager* task, tStatus2& status) = 0;  // the task object
  virtual void setDeviceGUID(const nKVVUX100::tGUID& device, tStatus2& status) = 0;
  virtual void setDMAConfiguration(const tDMAConfigParamBlock& block, tStatus2& status) = 0;  // copies it
  virtual void setSampleRate(f64 rate, tStatus2& status) = 0;
  virtual void set(tDMAParameter parameter, i64 value, tStatus2& status) = 0;  // everything else
  // Gives the task the settings. Without a device or a sample size: -50104.
  virtual void compile(tStatus2& status) = 0;
  // Takes them back, whatever the status holds. Does nothing where there are none.
  virtual void release(tStatus2& status) = 0;
  // These three answer from `initialize` on. The device's own settings name the stream by the last two.
  virtual u32 getStreamID(tStatus2& status) = 0;
  virtual u32 getSecondTransferIdentifier(tStatus2& status) = 0;
  virtual u32 getTransferIdentifier(tStatus2& status) = 0;
};
// The same operations for both directions; the types keep the factory's calls apart.
class iInputDMADataTransferExpert : public virtual iDMADataTransferExpert {};
class iOutputDMADataTransferExpert : public virtual iDMADataTransferExpert {};

// Gives a transfer sub-expert the DMA expert that it then owns.
class tDMAExpertFactory {
 public:
  static iInputDMADataTransferExpert* createInputExpert(tStatus2& status, u32 allocationFlags);  // flags 0
  static iOutputDMADataTransferExpert* createOutputExpert(tStatus2& status, u32 allocationFlags);
  static void destroyInputExpert(iInputDMADataTransferExpert* expert, tStatus2& status);  // null allowed; `delete` does the same
  static void destroyOutputExpert(iOutputDMADataTransferExpert* expert, tStatus2& status);
};
}
