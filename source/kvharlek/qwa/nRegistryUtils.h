#pragma once
#include "tStatusRecord.h"

namespace nKVHARLEK_1_0 {
namespace nRegistryUtils {
u32 getNetworkConfigTimeout();  // ms
void readStringValue(std::u16string_view key, std::u16string_view valueName, tWString& text, tStatusRecord& record);
}
void getDriverInstallationPath(tWString& path, tStatus2& status);  // of the host, with a backslash at its end
}
