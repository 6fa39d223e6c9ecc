#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

// What the stand-ins that route signals or count them know of terminals.
namespace nKVDUZ220 {
// "/Dev1/PFI0" for that name and for "PFI0" on this device. No device has "Software", which stays as it is.
tCIWString getFullTerminalName(const tCIWString& terminal, const nKVVUX100::tGUID& device, nKVJOXT100::tStatus2& status);
// Refuses a full name whose device has no such terminal, and names it in the report. Only the devices of the family are checked, by the list that
// the library has of their terminals; those of others are incomplete. An empty name passes.
void checkTerminal(const tCIWString& terminal, nKVJOXT100::tStatus2& status);
}
