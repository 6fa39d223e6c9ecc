#pragma once
#include "kvtoq/iTask.h"

namespace nKVWEZ100 {
// Makes the present reading of a task's bridges their zero. No names: of all channels. The task must not be reserved (-200557).
class iBridgeNullCalibration : public virtual nKVVUX100::tObject {
 public:
  virtual void perform(nKVTOQ100::iTask* task, const tVector<tCIWString>& channels, nKVJOXT100::tStatus2& status) = 0;
};
// The host's, registered. It runs the task for one sample of each channel, and keeps the volts in the channel's kBridgeInitialVoltage. What the task
// reads stays plain volts: the host's scaling takes the zero off when it makes strain of them.
class tSoftwareBridgeNullCalibration : public iBridgeNullCalibration {
 public:
  void perform(nKVTOQ100::iTask* task, const tVector<tCIWString>& channels, nKVJOXT100::tStatus2& status) override;
};
}
namespace nKVWEZ110 {
// Measures the offset that the detection of open thermocouples causes in their leads, for the task's channels.
class iThermocoupleLeadOffsetNullingCalibration : public virtual nKVVUX100::tObject {
 public:
  virtual void perform(nKVTOQ100::iTask* task, const tVector<tCIWString>& channels, nKVJOXT100::tStatus2& status) = 0;
};
}
