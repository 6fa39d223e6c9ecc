#include "tGlobalDriverParameters.h"
#include "kvgufu/text.h"
#include "kvgufu/windows.h"

namespace nKVYOSK100 {
constexpr const char* kSourceFile = "includes/kvyosk/tGlobalDriverParameters";

static tWString makeKeyPath(std::string_view component, tStatus2& status) {  // "kvovru" and "kvovrk": service "kvovrk"
  if (component.ends_with('k') || component.ends_with('u')) component.remove_suffix(1);
  if (component.empty()) status.setCode(kStatusNotSupportedValue, "kvovru", kSourceFile, 175);
  const tWString path = tWString(u"SYSTEM\\CurrentControlSet\\Services\\") + toWide(component) + u"k\\Parameters";
  path.checkAllocation(status);
  return path;
}

static u32 readRegistryDword(const tWString& name, u32 defaultValue, tStatus2& status, const char* component) {
  const tWString path = makeKeyPath(component, status);
  if (status.isFatal()) return 0;
  const auto fail = [&](i32 code, i32 line) {
    status.setCode(code, "kvovru", kSourceFile, line);
    return 0;
  };
  tRegistryKey key;
  if (const i32 result = key.open(path); result != 0) return result == kRegistryNotFound ? defaultValue : fail(kStatusNotFound, 345);
  u32 value = 0, type = 0, size = sizeof(value);
  if (const i32 result = key.query(name, &type, &value, &size); result != 0)
    return result == kRegistryNotFound ? defaultValue : fail(kStatusNotFound, 365);
  return type == kRegistryDword ? value : fail(kStatusUnexpected, 369);
}

static tGlobalDriverParameters globalDriverParameters;

tGlobalDriverParameters& tGlobalDriverParameters::getInstance() { return globalDriverParameters; }
tGlobalDriverParameters::tGlobalDriverParameters() : lock(syncOpen({}, initStatus)) {}
tGlobalDriverParameters::~tGlobalDriverParameters() { syncClose(lock); }

void tGlobalDriverParameters::getParameter(const tWString& name, u32 defaultValue, u32& value, tStatus2& status, bool reread, const char* component) {
  status.setCode(initStatus, "kvovru", kSourceFile, 133);
  if (status.isFatal()) return;
  const tAutoMutex guard(lock, status);
  if (!guard.isLocked()) return;
  if (const auto cached = cache.find(name); cached != cache.end() && !reread) {
    value = cached->second;
    return;
  }
  value = readRegistryDword(name, defaultValue, status, component);
  tryAllocating(status, [&] { cache[name] = value; });
}
}
