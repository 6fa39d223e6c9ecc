#pragma once
#include "kvtoq/iTask.h"

namespace nKVWEZ100 {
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
class iThermocoupleLeadOffsetNullingCalibration : public virtual nKVVUX100::tObject {
 public:
  virtual void perform(nKVTOQ100::iTask* task, const tVector<tCIWString>& channels, nKVJOXT100::tStatus2& status) = 0;
};
}
