/*
 * Fetches a module's self-calibration constants from its front end with one control request and
 * stores them as the attribute's value.
 */
#include "tBRXCartridgeSelfCalConstantsRetrievalStrategy.h"
#include "tControlTarget.h"

namespace nKVOVX100 {
void tBRXCartridgeSelfCalConstantsRetrievalStrategy::retrieve(iAttribute& attribute, tStatus2& status) {
  constexpr i32 kErrorTaskIsRunning = -200479;
  constexpr u32 kReadSelfCalibrationConstants = 4105;
  if (status.isFatal()) return;
  if (task.isRunning(status)) status.setCode(kErrorTaskIsRunning, "kvovru");
  tVector<i32> constants(constantCount);
  constants.checkAllocation(status);
  // The reply is written straight into the vector's memory, four bytes a constant: 4 constants
  // make a span of 16 bytes.
  const std::span reply(reinterpret_cast<u8*>(constants.data()), constants.size() * sizeof(i32));
  tControlTarget(&task, frontEndID).ask(kReadSelfCalibrationConstants, std::tuple(slotIndex), reply, status);
  if (auto* list = nKVVIQ200::castToAttribute<tVector<i32>>(&attribute, status)) list->setCoercedValue(constants, status);
}
}
