#pragma once
#include "kvjoxt/tStatus2.h"
#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace nKVDUZ220 {
// Refuses a full name whose device has no such terminal, and names it in the report. Only the devices of the family are checked, by the list that
// the library has of their terminals; those of others are incomplete. For the stand-ins that route signals or count them.
void checkTerminal(const tCIWString& terminal, nKVJOXT100::tStatus2& status);
}
