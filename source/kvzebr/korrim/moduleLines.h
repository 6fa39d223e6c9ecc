#pragma once
#include "names.h"

namespace nKVOVR100 {
// Tells a module with digital lines their directions and its clock, through a runtime that is gone afterwards. Other modules: nothing.
void setUpModuleLines(const tGUID& module, const tNString& hostName, tStatus2& status);
}
