/*
 * Shows the objects of the table through the storage's interfaces. A tTableStorage opens objects,
 * each of which keeps only a GUID and looks its entry up again on every request for stored data;
 * byte sources work the same way. Writing goes back through the storage's setValue, so that one
 * edit collects the changes. Tests can plan a failure for an object's property or for its opening.
 * The table's lock guards the planned failures as well as the entries.
 */
#include "storageObjects.h"
#include <algorithm>
#include <cstring>
#include "kvgufu/iDeviceTree.h"
#include "kvzodcf/hostTest.h"

namespace nKVZODCF100 {
using nKVVUX100::tGUID;

namespace {
// Used as the property ID in the map of failures, so failStorage with the ID 0 makes opening the
// object fail.
constexpr u32 kOpening = 0;  // in place of a property

std::map<std::pair<tGUID, u32>, i32>& getFailures() {  // that tests want; under the table's lock
  static auto& failures = *new std::map<std::pair<tGUID, u32>, i32>;
  return failures;
}
i32 findFailure(const tGUID& object, u32 id) {
  // The callers hold the table's lock; 0 means that no failure is planned.
  const auto place = getFailures().find({object, id});
  return place == getFailures().end() ? 0 : place->second;
}

template <class T, class... tArguments>
std::shared_ptr<T> makeShared(i32& status, const tArguments&... arguments) {
  std::shared_ptr<T> object;
  // make_shared reports a lack of memory by an exception; tryAllocating is there to turn it into
  // the status.
  tryAllocating(status, [&] { object = std::make_shared<T>(arguments...); });
  return object;
}

// Reads one property of bytes, piece by piece, from the object table.
class tTableByteSource : public IkojByteSource {
 public:
  // Sharing the storage keeps it alive for as long as someone holds the source.
  tTableByteSource(const std::shared_ptr<tTableStorage>& storage, const tGUID& object, u32 id) : storage(storage), object(object), id(id) {}
  i32 read(u32 count, void* buffer, u32& countRead) override {
    const std::lock_guard guard(tObjectTable::getInstance().getLock());
    if (const i32 failure = findFailure(object, id)) return failure;
    // Looked up on each call, so a read after a write sees the new bytes.
    const tStoredValue* value = tObjectTable::getInstance().findValue(object, id);
    const auto* bytes = value ? std::get_if<tVector<u8>>(value) : nullptr;
    if (!bytes) return kResultStorageGone;
    // Without a buffer the answer is the full size, so a caller can ask for it first. With one, 10
    // stored bytes and a count of 4 give 4. Each read starts at the first byte.
    countRead = static_cast<u32>(buffer ? std::min<std::size_t>(count, bytes->size()) : bytes->size());
    // An empty list may have a null data pointer, which memcpy doesn't allow even for 0 bytes.
    if (buffer && countRead > 0) std::memcpy(buffer, bytes->data(), countRead);
    return 0;
  }
  i32 write(u32 count, const void* bytes) override {
    const auto* first = static_cast<const u8*>(bytes);
    // Replaces the whole value; nothing of the old bytes remains behind the new ones.
    return storage->setValue(object, id, tVector<u8>(first, first + count));
  }

 private:
  std::shared_ptr<tTableStorage> storage;
  tGUID object;
  u32 id;
};

// One object of the table, as the storage's interfaces show it.
class tTableObject : public IkojObject, public std::enable_shared_from_this<tTableObject> {
 public:
  // Only the GUID is kept, so an object may vanish from the table while this one lives; requests
  // for its data then give kResultStorageGone.
  tTableObject(const std::shared_ptr<tTableStorage>& storage, const tGUID& guid) : storage(storage), guid(guid) {}

  i32 getGUID(tGUID& result) override {
    result = guid;
    return 0;
  }
  i32 getClassGUID(tGUID& classID) override {
    return look([&](const tStoredObject& stored) { classID = stored.classID; });
  }
  i32 isOfClass(u32, const tGUID& classID, bool& answer) override {
    return look([&](const tStoredObject& stored) { answer = stored.classID == classID; });
  }
  i32 queryInterface(const tGUID& interfaceID, IkojObjectEZPtr& object) override {  // what offers a capability has its properties, too
    return look([&](const tStoredObject& stored) {
      const bool isOffered = std::ranges::find(stored.interfaces, interfaceID) != stored.interfaces.end();
      // The object answers for its own capabilities, sharing ownership of itself, so it has to be
      // held by a shared_ptr. An interface that it lacks gives null without an error.
      object = isOffered ? shared_from_this() : nullptr;
    });
  }
  i32 getStorage(IkojStorageEZPtr& result) override {
    result = storage;
    return 0;
  }

  i32 getU32(u32 propertyID, u32& value) override {
    // Numbers are stored as i64; only the lower 32 bits are returned.
    return read<i64>(propertyID, [&](i64 stored) { value = static_cast<u32>(stored); });
  }
  i32 getI64(u32 propertyID, i64& value) override { return copyTo(value, propertyID); }
  i32 getText(u32 propertyID, tWString& text) override { return copyTo(text, propertyID); }
  i32 getTextList(u32 propertyID, tVector<tWString>& texts) override { return copyTo(texts, propertyID); }
  i32 getObject(u32 propertyID, IkojObjectEZPtr& object) override {
    tGUID target;
    const i32 result = copyTo(target, propertyID);
    if (result < 0) return result;
    // A property that is missing reads as a null GUID, which is reported as gone instead of being
    // opened.
    return target.isNull() ? kResultStorageGone : storage->openObject(target, object);
  }
  i32 getObjectList(u32 propertyID, tVector<IkojObjectEZPtr>& objects) override {
    tVector<tGUID> targets;
    i32 result = copyTo(targets, propertyID);
    tVector<IkojObjectEZPtr> opened;
    for (const tGUID& target : targets) {
      opened.emplace_back();
      // Checked before back() is used, since the new entry might not exist.
      opened.checkAllocation(result);
      if (result >= 0) result = storage->openObject(target, opened.back());
      // One target that can't be opened fails the whole call, and the caller's list stays as it
      // was.
      if (result < 0) return result;
    }
    if (result >= 0) objects = std::move(opened);
    return result;
  }
  i32 getByteSource(u32 propertyID, IkojByteSourceEZPtr& source) override {
    // Only tells whether bytes are there, without copying them; the source reads them later. The
    // false below keeps a missing property from passing for an empty one.
    bool isHeld = false;
    i32 result = read<tVector<u8>>(
        propertyID, [&](const tVector<u8>&) { isHeld = true; }, false);
    if (result >= 0 && !isHeld) result = kResultStorageGone;
    if (auto opened = makeShared<tTableByteSource>(result, storage, guid, propertyID)) source = opened;
    return result;
  }
  // Stored as i64 because getU32 looks for that type; a value of another type would read as 0.
  i32 setU32(u32 propertyID, u32 value) override { return storage->setValue(guid, propertyID, i64{value}); }

 private:
  template <class tStep>
  i32 look(const tStep& step) const {
    // Held while the step runs, because the entry is only good under the lock. A step has to copy
    // what it wants to keep.
    const std::lock_guard guard(tObjectTable::getInstance().getLock());
    const tStoredObject* stored = tObjectTable::getInstance().find(guid);
    if (!stored) return kResultStorageGone;
    step(*stored);
    return 0;
  }
  // Takes the value of a property; an empty one when the object holds none of this type.
  template <class T, class tStep>
  i32 read(u32 propertyID, const tStep& take, bool takesMissing = true) const {
    i32 failure = 0;
    const i32 result = look([&](const tStoredObject&) {
      failure = findFailure(guid, propertyID);
      const tStoredValue* value = tObjectTable::getInstance().findValue(guid, propertyID);
      const T* held = value ? std::get_if<T>(value) : nullptr;
      // A negative code leaves the target untouched. A positive one is returned along with the
      // value.
      if (failure < 0) return;
      if (held)
        take(*held);
      else if (takesMissing)
        take(T());
    });
    // An object that is gone comes before a planned failure, as the step didn't run.
    return result < 0 ? result : failure;
  }
  template <class T>
  i32 copyTo(T& target, u32 propertyID) const {
    return read<T>(propertyID, [&](const T& value) { target = value; });
  }

  std::shared_ptr<tTableStorage> storage;
  tGUID guid;
};
}

i32 tTableStorage::getURL(tWString& result) {
  result = url;
  return 0;
}
i32 tTableStorage::openObject(const tGUID& object, IkojObjectEZPtr& result) {
  const std::lock_guard guard(tObjectTable::getInstance().getLock());
  // A planned failure comes first, even if the table has no such object.
  i32 code = findFailure(object, kOpening);
  if (code >= 0 && !tObjectTable::getInstance().find(object)) code = kResultNoObject;
  if (auto opened = makeShared<tTableObject>(code, shared_from_this(), object)) result = opened;
  return code;
}
i32 tTableStorage::setValue(const tGUID& object, u32 id, const tStoredValue& value) {
  const std::lock_guard guard(tObjectTable::getInstance().getLock());
  if (const i32 failure = findFailure(object, id)) return failure;
  nKVJOXT100::tStatus2 status;
  edit.setValue(object, id, value, status);
  // Otherwise the change waits in the edit until someone who gets it from getEdit saves it.
  if (savesAtOnce) edit.save();
  return status;
}

std::shared_ptr<tTableStorage> openTableStorage(const tWString& url, bool savesAtOnce, i32& status) {
  return makeShared<tTableStorage>(status, url, savesAtOnce);
}
}

namespace nHostTest {
using namespace nKVZODCF100;

IkojObjectEZPtr openStorageObject(const tGUID& object) {
  i32 own = 0;  // the answer says enough
  IkojObjectEZPtr result;
  // The storage is local, but the opened object shares it and so keeps it alive after the return.
  if (const auto storage = openTableStorage(u"", true, own)) storage->openObject(object, result);
  return result;
}
void failStorage(const tGUID& object, u32 id, i32 result) {
  const std::lock_guard guard(tObjectTable::getInstance().getLock());
  // A result of 0 takes a planned failure back; another call for the same place replaces the code.
  if (result == 0)
    getFailures().erase({object, id});
  else
    getFailures()[{object, id}] = result;
}
void clearConfiguration() {
  // One lock for all steps, so no other thread finds an emptied table with the old failures still
  // planned. The chassis states of networkChassis.cpp are cleared separately, by
  // clearNetworkChassis.
  const std::lock_guard guard(tObjectTable::getInstance().getLock());
  tObjectTable::getInstance().clear();
  getFailures().clear();
  clearDeviceTree();
}
}
