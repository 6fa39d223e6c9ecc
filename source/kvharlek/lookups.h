#pragma once
#include "kvduz/iTerminalUtilities.h"
#include "kvqyai/tTask.h"
#include "names.h"

namespace nKVHARLEK_1_0 {
u32 getCartridgeKindCount(u32 kind, tStatus2& status);  // table entries of a module's program; all ones and -50003: no such kind

// Which header field of an EEPROM a set of attribute IDs means: kHeaderDate, kHeaderTemperature or kHeaderValue; false: none.
template <class tHasID>
bool deduceCalibrationModeFromAttributes(const tHasID& hasID, u32& mode) {
  if (hasID(kExternalCalibrationDate) || hasID(kSelfCalibrationDate))
    mode = kHeaderDate;
  else if (hasID(kHeaderField))
    mode = kHeaderValue;
  else if (hasID(kSelfCalibrationTemperature) || hasID(kExternalCalibrationTemperature))
    mode = kHeaderTemperature;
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
