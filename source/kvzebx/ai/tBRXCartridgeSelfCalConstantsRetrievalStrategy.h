#pragma once
#include "names.h"

namespace nKVOVX100 {
// Asks a module for the constants of its cold-junction sensors whenever kSelfCalibrationConstants of such a channel is read.
// The task must be reserved, and not running.
class tBRXCartridgeSelfCalConstantsRetrievalStrategy : public nKVVIQ200::iAttributeRetrievalStrategy {
 public:
  tBRXCartridgeSelfCalConstantsRetrievalStrategy(nKVVIQ200::iPrimitiveSettingsManager& task, u32 frontEndID, u16 slotIndex, u32 constantCount)
      : task(task), frontEndID(frontEndID), slotIndex(slotIndex), constantCount(constantCount) {}
  void retrieve(iAttribute& attribute, tStatus2& status) override;  // after an error the attribute keeps its value

 private:
  nKVVIQ200::iPrimitiveSettingsManager& task;
  u32 frontEndID;
  u16 slotIndex;
  u32 constantCount;
};
}
