#pragma once
#include "tProductDescriptor.h"

namespace nKVOVRLP100 {
// Which of a module's input ranges a channel can have. Its keys are those of the constraints.
class tAIFrontEndIntervalConstraintAlgorithm {
 public:
  explicit tAIFrontEndIntervalConstraintAlgorithm(const tInputRangeTable& table) : table(table) {}
  void findMatchingConstraints(tStatus2& status);  // in the order of the table

  tBridge bridge = tBridge::kNone;
  u32 positiveInput = kAllOnes, negativeInput = kAllOnes;
  tWiring wiring = tWiring::kNone;
  tUsage usage = tUsage::kNone;
  const tExcitationRecord* excitation = nullptr;
  std::u16string_view internalChannel = u"_external_channel";
  u32 auxiliaryKey = kAllOnes;
  tVector<const tScaledDecimalRange*> ranges;  // that are left

 private:
  bool fits(const tRangeConstraint& constraint, tStatus2& status) const;
  const tInputRangeTable& table;
};
}
