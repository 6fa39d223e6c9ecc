/*
 * Looks up table entries, a terminal's membership in a set and a single sample. The functions
 * share no state and report through the caller's status, so a result counts only while that is not
 * fatal.
 */
#include "lookups.h"
#include "errorCodes.h"
#include "kvqyai/read.h"
#include "nString.h"

namespace nKVHARLEK_1_0 {
u32 getCartridgeKindCount(u32 kind, tStatus2& status) {
  constexpr u32 kCounts[] = {2, 3, 8, 18};
  // Kind 2 gives 8; kind 4 lies behind the table and fails. A status that is already fatal gives
  // all ones too, even for a valid kind.
  if (kind < std::size(kCounts) && !status.isFatal()) return kCounts[kind];
  status.setCode(kStatusNotSupportedValue, "kvovru", "source/kvzebrlp/tBRXCartridgeCaps", 108);
  return kAllOnes;
}

void setStringAttributeFromNameTable(u32 index, u32 attributeID, std::span<const char* const> names, iAttributeProvider& provider, tStatus2& status) {
  // Must come before names[index], which has no bounds check of its own.
  if (index >= names.size()) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  const tNString narrowName = names[index];
  narrowName.checkAllocation(status);
  tWString name;
  widenString(narrowName, name, status);
  iAttribute* attribute = provider.getAttributePtr(attributeID, status);
  if (!attribute) return;
  if (auto* text = nKVVIQ200::castToAttribute<tCIWString>(attribute, status)) text->setAllValues(name, status);
}

bool isFilterableUserTerminal(nKVDUZ220::iTerminalUtilities& terminals, const tCIWString& terminal, const tGUID& device, tStatus2& status) {
  tGUID owner;
  tNString localName;
  terminals.resolveTerminal(terminal, device, owner, localName, status);
  // The key is made from the resolved owner and local name, so resolveTerminal has to run first.
  const u32 key = terminals.getLineKey(owner, localName, status);
  return terminals.belongsToTerminalSet(owner, key, "FilterableUserTerminal", status);
}

u32 readOneU32Sample(nKVQYAI100::tTask* task, tStatus2& status) {
  // A null task is no error: 0 comes back and the status stays as it is, whereas a null reader
  // sets a code.
  if (status.isFatal() || !task) return 0;
  nKVQYAI100::tReader* reader = task->getReader(status);
  if (!reader) status.setCode(kErrorNoReaderOrWriter, "kvovru");
  if (status.isFatal()) return 0;
  nKVQYAI100::setReaderF64Attribute(1.0, task, reader, task->getReaderValueCache(), status);
  u32 sample = 0;
  u64 count = 0;
  nKVQYRL100::tInterleavedInputScalingStrategy<u32> strategy(nKVQYRL100::iScaler::kRawU32, &sample);
  reader->read(nKVQYAI100::kOneRawSample, 1, strategy, &count, nullptr, status);
  return status.isFatal() ? 0 : sample;
}
}
