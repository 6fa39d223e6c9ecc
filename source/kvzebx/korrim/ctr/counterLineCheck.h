#pragma once
#include "counterInputSettings.h"

namespace nKVOVX100 {
// A module conditions each line once, so all inputs that use one must agree: in their terminal configuration (-201508), their logic
// level (-201509) and their filter (-201510). `hasArmStartLine`: the arm start comes in on a line of this module.
void checkSharedLines(const nKVOVR100::tCICounterList& list, bool hasArmStartLine, tStatus2& status);
}
