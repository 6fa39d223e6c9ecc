/*
 * Names the terminals of a module and its chassis for the module's parts, and queues their steps
 * for commit and uncommit.
 */
#include "tLineModule.h"

#include "slotTerminals.h"

namespace nKVOVX100 {
tCIWString tLineModule::nameSlotTerminal(const char* signal, tStatus2& status) const {
  return slotTerminal(terminals, identity.parent, slotOf(identity.slotIndex, getChassis(), status), signal, status);
}

tCIWString tLineModule::nameChassisTerminal(std::u16string_view localName, tStatus2& status) const {
  tCIWString fullName;
  terminals.qualifyTerminal(identity.parent, toNarrow(localName), fullName, status);
  return fullName;
}

// Each step goes in front of all others, so the list is walked from its end: with {A, B}, B is put
// in first and then A before it, which runs A, B.
void tLineModule::atCommit(std::initializer_list<tStep> steps, tStatus2& status) const {
  for (auto step = std::rbegin(steps); step != std::rend(steps); ++step)
    operations.addCommitControlOperation({step->first.getPrimitiveID(), step->second}, nKVJWX100::kInFront, status);
}

void tLineModule::atUncommit(std::initializer_list<tStep> steps, tStatus2& status) const {
  for (const auto& [part, code] : steps) operations.addUncommitControlOperation({part.getPrimitiveID(), code}, nKVJWX100::kBehind, status);
}
}
