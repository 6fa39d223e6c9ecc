/*
 * Narrows a module's input ranges down to those that a channel's settings leave open. The search
 * starts from the whole table, and each constraint that fits the keys set beforehand cuts the list
 * further. A key that a constraint leaves unset fits any setting.
 */
#include "tAIFrontEndIntervalConstraintAlgorithm.h"
#include "codeTable.h"

namespace nKVOVRLP100 {
bool tAIFrontEndIntervalConstraintAlgorithm::fits(const tRangeConstraint& constraint, tStatus2& status) const {
  const auto isMet = [](auto key, auto unset, auto own) { return key == unset || key == own; };
  if (!isMet(constraint.positiveInput, kAllOnes, positiveInput) || !isMet(constraint.negativeInput, kAllOnes, negativeInput) ||
      !isMet(constraint.wiring, tWiring::kNone, wiring) || !isMet(constraint.usage, tUsage::kNone, usage) ||
      !isMet(constraint.bridge, tBridge::kNone, bridge) || !isMet(constraint.excitation, nullptr, excitation) ||
      !isMet(constraint.auxiliaryKey, kAllOnes, auxiliaryKey))
    return false;
  if (!constraint.internalChannel) return true;
  if (!internalChannel.data()) status.setCode(kStatusUnexpected, "kvovru");
  return isSameValue<std::u16string_view>(constraint.internalChannel, internalChannel);
}

void tAIFrontEndIntervalConstraintAlgorithm::findMatchingConstraints(tStatus2& status) {
  if (status.isFatal()) return;
  ranges.assign(table.ranges.begin(), table.ranges.end());
  ranges.checkAllocation(status);
  if (status.isFatal()) return;
  for (const tRangeConstraint& constraint : table.constraints)
    if (fits(constraint, status)) {
      // With leavesNoOther every range but the constraint's own goes, otherwise just that one.
      // Ranges are compared by address and none comes back, so two fitting constraints with
      // leavesNoOther and different ranges empty the list.
      const auto isTaken = [&](const tScaledDecimalRange* range) { return (range == constraint.range) != constraint.leavesNoOther; };
      ranges.erase(std::remove_if(ranges.begin(), ranges.end(), isTaken), ranges.end());
    }
}
}
