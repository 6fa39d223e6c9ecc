#pragma once
#include "kvtoq/iTask.h"

namespace nKVWEZ100 {
// Makes the present reading of a task's bridges their zero.
class iBridgeNullCalibration : public virtual nKVVUX100::tObject {
 public:
  virtual void perform(nKVTOQ100::iTask* task, const tVector<tCIWString>& channels, nKVJOXT100::tStatus2& status) = 0;
};
class tSoftwareBridgeNullCalibration : public iBridgeNullCalibration {  // registered; the host's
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
