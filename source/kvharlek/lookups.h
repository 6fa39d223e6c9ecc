#pragma once
#include "kvduz/iTerminalUtilities.h"
#include "kvqyai/tTask.h"
#include "names.h"

namespace nKVHARLEK_1_0 {
u32 getCartridgeKindCount(u32 kind, tStatus2& status);  // table entries of a module's program; all ones and -50003: no such kind

// Which header field of an EEPROM a set of attribute IDs means: 14687 date, 14688 temperature, 14689; false: none.
template <class tHasID>
bool deduceCalibrationModeFromAttributes(const tHasID& hasID, u32& mode) {
  if (hasID(6245) || hasID(6242))
    mode = 14687;
  else if (hasID(10718))
    mode = 14689;
  else if (hasID(6244) || hasID(6247))
    mode = 14688;
  else
    return false;
  return true;
}

// An attribute that the provider lacks is skipped.
void setStringAttributeFromNameTable(u32 index, u32 attributeID, std::span<const char* const> names, iAttributeProvider& provider, tStatus2& status);
// May a line filter sit behind the terminal? Any name of it.
bool isFilterableUserTerminal(nKVDUZ220::iTerminalUtilities& terminals, const tCIWString& terminal, const tGUID& device, tStatus2& status);
u32 readOneU32Sample(nKVQYAI100::tTask* task, tStatus2& status);  // unscaled; without a task 0
}
