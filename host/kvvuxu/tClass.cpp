#include "kvvux/tClass.h"
#include "kvvux/hostTest.h"

#include <algorithm>
#include <deque>
#include <map>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <unordered_map>
#include <vector>

namespace nKVVUX100 {
// One for each type that was ever asked for. It stays, so that a tClass outlives its registration.
struct tClassRecord {
  struct tRegistration {
    const tClassImplementation* owner;
    const char* fullName;
    tCreateFunction create;
    tDestroyFunction destroy;
  };
  std::vector<tRegistration> registrations;  // the last one holds
};

namespace {
// A type is known by its name; one of an unnamed namespace by its address as well, since another may have the same name.
struct tTypeKey {
  explicit tTypeKey(const std::type_info& type) : name(type.name()), local(name.find("_GLOBAL__N_") == name.npos ? nullptr : &type) {}
  friend bool operator==(const tTypeKey&, const tTypeKey&) = default;
  std::string_view name;
  const std::type_info* local;
};
struct tTypeHash {
  std::size_t operator()(const tTypeKey& key) const { return std::hash<std::string_view>()(key.name); }
};

struct tRegistry {
  std::shared_mutex mutex;
  std::deque<std::string> typeNames;  // copies for the keys: a library that is unloaded takes its own away
  std::unordered_map<tTypeKey, tClassRecord, tTypeHash> byType;
  std::map<std::string, std::vector<tClassRecord*>, std::less<>> byName;  // the last one holds
};
tRegistry& getRegistry() {
  static tRegistry& registry = *new tRegistry;
  return registry;
}

tClassRecord& recordOf(const std::type_info& type) {
  tRegistry& registry = getRegistry();
  tTypeKey key(type);
  {
    const std::shared_lock lock(registry.mutex);
    if (const auto found = registry.byType.find(key); found != registry.byType.end()) return found->second;
  }
  const std::unique_lock lock(registry.mutex);
  if (const auto found = registry.byType.find(key); found != registry.byType.end()) return found->second;  // another thread was faster
  key.name = registry.typeNames.emplace_back(key.name);
  return registry.byType[key];
}

tClassRecord::tRegistration registrationOf(const tClassRecord* record) {  // all null: none
  const std::shared_lock lock(getRegistry().mutex);
  return record && !record->registrations.empty() ? record->registrations.back() : tClassRecord::tRegistration{};
}
}

tClass tObject::getClass(i32& status) const { return status < 0 ? tClass() : tClass::forType({&typeid(*this)}); }

tClass tClass::forType(const tTypeToken& token) {
  tClass result;
  result.record = &recordOf(*token.type);
  return result;
}

tClass tClass::forName(const tNString& fullName, i32& status) {
  tClass result;
  fullName.checkAllocation(status);
  if (status < 0) return result;
  tRegistry& registry = getRegistry();
  const std::shared_lock lock(registry.mutex);
  const auto found = registry.byName.find(fullName.view());
  if (found != registry.byName.end() && !found->second.empty())
    result.record = found->second.back();
  else
    mergeStatus(status, kStatusNoInterface);
  return result;
}

tObject* tClass::newInstance(i32& status) const {
  if (status < 0) return nullptr;
  if (const auto create = registrationOf(record).create) return create(status);
  mergeStatus(status, kStatusNoInterface);
  return nullptr;
}

void tClass::deleteInstance(tObject* object, i32& status) const {
  if (status < 0 || !object) return;
  const auto destroy = registrationOf(record).destroy;
  (destroy ? destroy : &destroyInstance)(object, status);
}

tNString tClass::getName() const { return registrationOf(record).fullName; }

tClassImplementation::tClassImplementation(const char* fullName, tCreateFunction create, tDestroyFunction destroy, const tTypeToken& token)
    : record(recordOf(*token.type)) {
  tRegistry& registry = getRegistry();
  const std::unique_lock lock(registry.mutex);
  record.registrations.push_back({this, fullName, create, destroy});
  registry.byName[fullName].push_back(&record);
}

tClassImplementation::~tClassImplementation() {
  tRegistry& registry = getRegistry();
  const std::unique_lock lock(registry.mutex);
  auto& registrations = record.registrations;
  const auto own = std::find_if(registrations.begin(), registrations.end(), [this](const auto& registration) { return registration.owner == this; });
  auto& named = registry.byName[own->fullName];
  named.erase(std::find(named.begin(), named.end(), &record));
  registrations.erase(own);
}

void destroyInstance(tObject* object, i32& status) {
  if (status >= 0) delete object;
}
tObject* createAbstractInstance(i32& status) {
  mergeStatus(status, kStatusAbstractClass);
  return nullptr;
}
void destroyAbstractInstance(tObject*, i32& status) { mergeStatus(status, kStatusAbstractClass); }

void deleteObject(tObject* object, i32& status) {
  if (!object) return;
  i32 own = 0;
  object->getClass(own).deleteInstance(object, own);
  mergeStatus(status, own);
}
}

tVector<tNString> nHostTest::getClassNames() {
  tVector<tNString> names;
  nKVVUX100::tRegistry& registry = nKVVUX100::getRegistry();
  const std::shared_lock lock(registry.mutex);
  for (const auto& [name, records] : registry.byName)
    if (!records.empty()) names.push_back(name);
  return names;
}
