/*
 * Finds inputs of a module's counters that share a line but want it conditioned differently.
 * checkSharedLines() first gathers the inputs that the counters really use, with the arm start if
 * it has a line here, and then compares them in pairs. Unused inputs are left out, so their
 * settings can't cause a conflict.
 */
#include "counterLineCheck.h"
#include "counterCodes.h"

namespace nKVOVX100 {
using nKVOVR100::tCICounterRecord, nKVOVR100::tCounterTerminalRecord;

namespace {
constexpr i32 kErrorLineConfigurationsDiffer = -201508, kErrorLineLevelsDiffer = -201509, kErrorLineFiltersDiffer = -201510;

void addUsedInputs(const tCICounterRecord& counter, tVector<tCounterTerminalRecord>& inputs) {
  const bool countsEdges = counter.mode == kModeCountEdges;
  const bool isPosition = counter.mode == kModePosition || counter.mode == kModeTwoPulsePosition;
  const bool isVelocity = counter.mode == kModeVelocity || counter.mode == kModeTwoPulseVelocity;
  inputs.push_back(counter.first);
  if ((isPosition && counter.isIndexEnabled) || (countsEdges && counter.directionFromSecond)) inputs.push_back(counter.second);
  if (isPosition || isVelocity || (countsEdges && counter.isGateEnabled)) inputs.push_back(counter.third);
  if (countsEdges && counter.isResetEnabled)
    inputs.push_back({.terminalConfiguration = counter.resetTerminalConfiguration,
                      .logicLevel = counter.resetLogicLevel,
                      .line = counter.resetSelect - kResetByFirstLine,
                      .filter = counter.resetFilter,
                      .filterCount = counter.resetFilterCount});
}

// The checks go from configuration to level to filter, and the first difference decides the code.
i32 findConflict(const tCounterTerminalRecord& a, const tCounterTerminalRecord& b) {  // 0: none
  if (a.line != b.line) return 0;
  if (a.terminalConfiguration != b.terminalConfiguration) return kErrorLineConfigurationsDiffer;
  if (a.logicLevel != b.logicLevel) return kErrorLineLevelsDiffer;
  return a.filter != b.filter || a.filterCount != b.filterCount ? kErrorLineFiltersDiffer : 0;
}
}

void checkSharedLines(const nKVOVR100::tCICounterList& list, bool hasArmStartLine, tStatus2& status) {
  if (status.isFatal()) return;
  tVector<tCounterTerminalRecord> inputs;
  // The arm start counts as single-ended and floating, so a differential counter input on its line
  // gives -201508.
  if (hasArmStartLine)
    inputs.push_back({.terminalConfiguration = kCodeSingleEnded,
                      .logicLevel = kCodeFloating,
                      .line = static_cast<i32>(list.armStartSelect),
                      .filter = list.armStartFilter,
                      .filterCount = list.armStartFilterCount});
  for (const tCICounterRecord& counter : list.counters) addUsedInputs(counter, inputs);
  inputs.checkAllocation(status);
  // Each pair is met once, also two inputs of the same counter: four inputs make six comparisons.
  for (std::size_t i = 0; i < inputs.size(); ++i)
    for (std::size_t k = i + 1; k < inputs.size(); ++k)
      if (const i32 conflict = findConflict(inputs[i], inputs[k])) status.setCode(conflict, "kvovru");
}
}
