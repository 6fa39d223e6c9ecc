#include "kvgufu/windows.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>

#include "kvrvts/tCaseInsensitiveBasicString.h"

namespace {
struct tRegistryValue {
  u32 type = kRegistryDword;
  std::vector<u8> data;
};
struct tKey {
  i32 error = 0;
  std::map<tCIWString, tRegistryValue> values;
};
struct tSystem {
  std::mutex mutex;
  std::map<tCIWString, tKey> registry;
  std::map<tModule, tNString> modules;  // loaded libraries by their handles
  tNString debugOutput;
};
tSystem& getSystem() {
  static tSystem& system = *new tSystem;
  return system;
}

void setValue(std::u16string_view path, std::u16string_view name, u32 type, const void* data, std::size_t size) {
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  const auto* bytes = static_cast<const u8*>(data);
  system.registry[path].values[name] = {type, {bytes, bytes + size}};
}
}

u32 GetModuleFileNameA(tModule module, char* buffer, u32 size) {
  if (size == 0) return 0;
  char program[4096];
  std::string_view name;
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  if (!module) {
    name = {program, static_cast<std::size_t>(std::max<ssize_t>(readlink("/proc/self/exe", program, sizeof program), 0))};
  } else if (const auto found = system.modules.find(module); found != system.modules.end()) {
    name = found->second;
  }
  name = name.substr(0, size - 1);
  buffer[name.copy(buffer, name.size())] = '\0';
  return static_cast<u32>(name.size());
}

void OutputDebugStringA(const char* text) {
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  system.debugOutput += text;
}

i32 tRegistryKey::open(std::u16string_view wanted, tRegistryView view) {
  constexpr std::u16string_view kSoftware = u"Software\\";
  tCIWString full(wanted);
  if (view == kRegistry32 && tCIWString(wanted.substr(0, kSoftware.size())) == kSoftware) full.insert(kSoftware.size(), u"Wow6432Node\\");
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  const auto found = system.registry.find(full);
  if (found == system.registry.end()) return kRegistryNotFound;
  if (found->second.error == 0) path = full;
  return found->second.error;
}

i32 tRegistryKey::query(std::u16string_view name, u32* type, void* data, u32* size) const {
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  const auto key = system.registry.find(path);
  if (key == system.registry.end()) return kRegistryNotFound;
  const auto found = key->second.values.find(name);
  if (found == key->second.values.end()) return kRegistryNotFound;
  const tRegistryValue& value = found->second;
  const u32 capacity = size ? *size : 0;
  if (type) *type = value.type;
  if (size) *size = static_cast<u32>(value.data.size());
  if (!data) return 0;
  if (capacity < value.data.size()) return kRegistryMoreData;
  std::copy(value.data.begin(), value.data.end(), static_cast<u8*>(data));
  return 0;
}

tLoadedLibrary::tLoadedLibrary(tLibraryEntry entry, const char* fileName) : entry(entry) {
  {
    tSystem& system = getSystem();
    const std::lock_guard lock(system.mutex);
    system.modules[this] = fileName;
  }
  loaded = entry(this, 1, nullptr) != 0;
  if (!loaded) unload();
}
tLoadedLibrary::~tLoadedLibrary() {
  if (loaded) unload();
}
void tLoadedLibrary::unload() {
  entry(this, 0, nullptr);
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  system.modules.erase(this);
}
bool tLoadedLibrary::isLoaded() const { return loaded; }
bool tLoadedLibrary::attachThread() { return entry(this, 2, nullptr) != 0; }
void tLoadedLibrary::detachThread() { entry(this, 3, nullptr); }

namespace nHostTest {
void setRegistryDword(std::u16string_view path, std::u16string_view name, u32 value) { setValue(path, name, kRegistryDword, &value, sizeof value); }
void setRegistryText(std::u16string_view path, std::u16string_view name, std::u16string_view text) {
  const std::u16string terminated(text);  // the NUL is stored as well
  setValue(path, name, kRegistryText, terminated.c_str(), (terminated.size() + 1) * sizeof(char16_t));
}
void setRegistryError(std::u16string_view path, i32 result) {
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  system.registry[path].error = result;
}
void clearRegistry() {
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  system.registry.clear();
}
tNString takeDebugOutput() {
  tSystem& system = getSystem();
  const std::lock_guard lock(system.mutex);
  return std::exchange(system.debugOutput, {});
}
}
