#pragma once
#include "kvgufu/iDeviceTree.h"
#include "names.h"

namespace nKVHARLEK_1_0::nGufTree {
void findDeviceNodeByGUID(const tJZGUID& device, iDeviceNode*& node, tStatus2& status);  // none: null and warning 50002
}
