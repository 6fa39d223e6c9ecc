#pragma once
#include "kvpuqdr/tDMATransferSettings.h"
#include "kvqyel/tTerminal.h"
#include "kvviq/iDeviceExpert.h"

namespace nKVPUQDX100 {
using nKVJOXT100::tStatus2;
using namespace nKVPUQDR100;

class iDMADataTransferExpert : public virtual nKVVIQ200::iControlProviderExpert, public virtual nKVQYEL200::iTerminalProviderExpert {
 public:
  virtual void initialize(nKVVIQ200::iPrimitiveSettingsManager* task, tStatus2& status) = 0;  // the task object
  virtual void setDeviceGUID(const nKVVUX100::tGUID& device, tStatus2& status) = 0;
  virtual void setDMAConfiguration(const tDMAConfigParamBlock& block, tStatus2& status) = 0;  // copies it
  virtual void setSampleRate(f64 rate, tStatus2& status) = 0;
  virtual void set(tDMAParameter parameter, i64 value, tStatus2& status) = 0;  // everything else
  virtual void compile(tStatus2& status) = 0;
  virtual void release(tStatus2& status) = 0;
  virtual u32 getStreamID(tStatus2& status) = 0;                  // 4
  virtual u32 getSecondTransferIdentifier(tStatus2& status) = 0;  // 42
  virtual u32 getTransferIdentifier(tStatus2& status) = 0;        // 43
};
class iInputDMADataTransferExpert : public virtual iDMADataTransferExpert {};
class iOutputDMADataTransferExpert : public virtual iDMADataTransferExpert {};

class tDMAExpertFactory {
 public:
  static iInputDMADataTransferExpert* createInputExpert(tStatus2& status, u32 allocationFlags);  // flags 0
  static iOutputDMADataTransferExpert* createOutputExpert(tStatus2& status, u32 allocationFlags);
  static void destroyInputExpert(iInputDMADataTransferExpert* expert, tStatus2& status);  // null allowed; `delete` does the same
  static void destroyOutputExpert(iOutputDMADataTransferExpert* expert, tStatus2& status);
};
}
