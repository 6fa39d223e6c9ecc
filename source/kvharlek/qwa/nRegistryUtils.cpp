#include "nRegistryUtils.h"
#include "kvgufu/windows.h"

namespace nKVHARLEK_1_0 {
u32 nRegistryUtils::getNetworkConfigTimeout() {
  constexpr u32 kDefault = 3000;
  u32 value = 0, type = 0, size = sizeof(value);
  tRegistryKey key;
  const bool isRead = key.open(u"Software\\Corvessa\\KV-Rivolt\\CurrentVersion", kRegistry32) == 0 &&
                      key.query(u"NetworkConfigTimeout", &type, &value, &size) == 0 && type == kRegistryDword;
  return isRead ? value : kDefault;
}

void nRegistryUtils::readStringValue(std::u16string_view keyPath, std::u16string_view valueName, tWString& text, tStatusRecord& record) {
  if (record.code < 0) return;
  const auto fail = [&](u32 line) { mergeStatusRecord(record, -50204, "kvovru", "includes/kvharlek/qwa/nRegistryUtils", line); };
  tRegistryKey key;
  if (key.open(keyPath) != 0) return fail(166);
  u32 type = 0, size = 0;
  if (key.query(valueName, &type, nullptr, &size) != 0 || type != kRegistryText) return fail(179);
  tWString buffer(size / sizeof(char16_t) + 1, u'\0');
  if (buffer.allocationFailed() || key.query(valueName, &type, buffer.data(), &size) != 0) return fail(193);
  text.assign(buffer.view().substr(0, buffer.view().find_last_not_of(u'\0') + 1));
  if (text.allocationFailed()) mergeStatusRecord(record, kStatusNoMemory, "kvovru", "includes/kvharlek/qwa/nRegistryUtils", 193);
}

void getDriverInstallationPath(tWString& path, tStatus2& status) {
  callWithRecord(status, [&](tStatusRecord& record) {
    nRegistryUtils::readStringValue(u"SOFTWARE\\Wow6432Node\\Corvessa\\KV-Rivolt\\CurrentVersion", u"Path", path, record);
  });
}
}
