#include "kvzodcf/tObjectTable.h"
#include <algorithm>

namespace nKVZODCF100 {
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;

namespace {
constexpr const char* kComponent = "kvzodcfu";

u32 getSharedID(u32 id) {  // attribute and property that are one value
  switch (id) {
    case kPropertyProductNumber:
      return kClassProductNumber;
    case kPropertyReservationRequest:
      return kReservationRequest;
    case kPropertySyncConnections:
      return kSyncConnections;
    default:
      return id;
  }
}

void checkAllocation(const tStoredValue& value, i32& status) {
  std::visit(
      [&](const auto& content) {
        if constexpr (requires { content.checkAllocation(status); }) content.checkAllocation(status);
      },
      value);
}
}

tObjectTable& tObjectTable::getInstance() {
  static tObjectTable& table = *new tObjectTable;  // used until the process ends
  return table;
}
std::recursive_mutex& tObjectTable::getLock() { return lock; }

const tStoredObject* tObjectTable::find(const tGUID& object) const {
  const std::lock_guard guard(lock);
  const auto place = std::ranges::find(objects, object, [](const auto& one) { return one->guid; });
  return place == objects.end() ? nullptr : place->get();
}

const tStoredObject* tObjectTable::findByName(u32 storageClass, const tCIWString& name) const {
  const std::lock_guard guard(lock);
  for (const auto& object : objects) {
    const bool isAmongModules = storageClass == kStorageClassModule && object->storageClass == kStorageClassDevice;
    if ((object->storageClass == storageClass || isAmongModules) && object->name == name) return object.get();
  }
  return nullptr;
}

const tStoredValue* tObjectTable::findValue(const tGUID& object, u32 id) const {
  const std::lock_guard guard(lock);
  const tStoredObject* holder = find(object);
  for (const tStoredObject* one : {holder, holder ? find(holder->classID) : nullptr}) {
    if (!one) continue;
    if (const auto place = one->values.find(getSharedID(id)); place != one->values.end()) return &place->second;
  }
  return nullptr;
}

void tObjectTable::getChildren(const tGUID& parent, tVector<tGUID>& children) const {
  const std::lock_guard guard(lock);
  for (const auto& object : objects)
    if (object->parent == parent) children.push_back(object->guid);
}

void tObjectTable::clear() {
  const std::lock_guard guard(lock);
  objects.clear();
}

void tTableEdit::setValue(const tGUID& object, u32 id, const tStoredValue& value, tStatus2& status) {
  const tObjectTable& table = tObjectTable::getInstance();
  const std::lock_guard guard(table.lock);
  auto* target = const_cast<tStoredObject*>(table.find(object));
  if (!target) status.setCode(kStatusStorageGone, kComponent);
  tStoredValue copy = value;
  checkAllocation(copy, status);
  tryAllocating(status, [&] {
    changes.push_back({object, getSharedID(id), std::nullopt});
    const auto place = target->values.find(getSharedID(id));
    if (place == target->values.end())
      target->values.emplace(getSharedID(id), std::move(copy));
    else
      changes.back().before = std::exchange(place->second, std::move(copy));
  });
}

void tTableEdit::addObject(const tStoredObject& object, tStatus2& status) {
  tObjectTable& table = tObjectTable::getInstance();
  const std::lock_guard guard(table.lock);
  if (table.find(object.guid)) status.setCode(kStatusUnexpected, kComponent);
  tryAllocating(status, [&] {
    auto copy = std::make_unique<tStoredObject>();
    *copy = object;
    copy->name.checkAllocation(status);
    copy->interfaces.checkAllocation(status);
    for (auto place = copy->values.begin(); place != copy->values.end(); ++place) checkAllocation(place->second, status);
    if (status.isFatal()) return;
    table.objects.reserve(table.objects.size() + 1);
    changes.push_back({object.guid, kAllOnes, std::nullopt});
    table.objects.push_back(std::move(copy));
  });
}

tGUID tTableEdit::addAccessory(const tGUID& classID, const tGUID& device, u32 connector, tStatus2& status) {
  const tObjectTable& table = tObjectTable::getInstance();
  const std::lock_guard guard(table.lock);
  if (!table.find(classID) || !table.find(device)) status.setCode(kStatusStorageGone, kComponent);
  tStoredObject accessory{.guid = tGUID::createNew(0), .classID = classID};
  tStoredObject side{.guid = tGUID::createNew(0)};
  if (side.guid.isNull()) status.setCode(kStatusNoMemory, kComponent);
  tryAllocating(status, [&] {
    side.values = {{kPropertyConnectedDevice, device},
                   {kPropertyAccessory, accessory.guid},
                   {kPropertyConnectorNumber, i64{connector}},
                   {kPropertySensors, tVector<tGUID>()}};
  });
  addObject(accessory, status);
  addObject(side, status);
  return status.isFatal() ? tGUID() : accessory.guid;
}

void tTableEdit::save() {
  const std::lock_guard guard(tObjectTable::getInstance().lock);
  changes.clear();
}

void tTableEdit::revert() {
  tObjectTable& table = tObjectTable::getInstance();
  const std::lock_guard guard(table.lock);
  for (; !changes.empty(); changes.pop_back()) {
    tChange& change = changes.back();
    auto* target = const_cast<tStoredObject*>(table.find(change.object));
    if (!target) continue;
    if (change.id == kAllOnes)
      std::erase_if(table.objects, [&](const auto& object) { return object.get() == target; });
    else if (!change.before)
      target->values.erase(change.id);
    else if (const auto place = target->values.find(change.id); place != target->values.end())
      place->second = std::move(*change.before);
  }
}
}
