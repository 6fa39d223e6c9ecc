/*
 * Gives access to stored devices, accessories and their attributes, which live in one table shared
 * by the process, tObjectTable. A session merely carries a URL; the reader and the writer do the
 * work, and each holds the table's lock from construction to destruction. Writes are handed to an
 * edit object and need a closing save(). Errors travel through the status argument, and once it is
 * fatal the lookups return empty values, so a caller can chain several calls and test the status
 * at the end.
 */
#include "kvqy/storageSessions.h"
#include "kvzodcf/tZODConfiguration.h"

#include <algorithm>

namespace nKVQY100 {
using namespace nKVZODCF100;

namespace {
constexpr i32 kUnknownObject = -200220;
constexpr i32 kNoAttribute = -201266;
constexpr const char* kComponent = "kvrvtfu";

// Only remembers whose configuration is meant.
class tSession : public iStorageSession {
 public:
  explicit tSession(const tURL& url) : url(url) {}
  const tURL& getURL() const override { return url; }

 private:
  tURL url;
};

// Common gate for access by GUID: a status that is already fatal and an unknown object both give
// nullptr, so callers need to test only the pointer. The pointer comes straight from the table, so
// use it while the table's lock is held.
const tStoredObject* findObject(const tGUID& object, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  const tStoredObject* found = tObjectTable::getInstance().find(object);
  if (!found) status.setCode(kUnknownObject, kComponent);
  return found;
}

// T has to be the exact type held in the variant. A value stored as another type is treated like a
// missing one and sets kNoAttribute. The T() returned on failure, 0 for numbers, can also be a
// real value, so only the status tells the two apart.
template <class T>
T readAttribute(const tGUID& object, u32 attributeID, tStatus2& status) {
  if (!findObject(object, status)) return T();
  const tStoredValue* value = tObjectTable::getInstance().findValue(object, attributeID);
  if (const T* typed = value ? std::get_if<T>(value) : nullptr) return *typed;
  status.setCode(kNoAttribute, kComponent);
  return T();
}

// The lock is empty when the constructor got a null session or a status that was already fatal.
// Such a reader or writer still exists, and its calls report kStatusNullReference here.
void checkLock(const std::unique_lock<std::recursive_mutex>& lock, tStatus2& status) {
  if (!lock) status.setCode(kStatusNullReference, kComponent);
}
}

// Tries each run of digits and dots that begins with a digit and returns the first one with
// exactly three dots; the size of the numbers is not checked. For "v2.1/x" the run "2.1" has one
// dot, the search resumes at "/", finds no more digits, and the whole text is returned.
tWString tURL::getIPv4NetworkAddressPortion(tStatus2& status) const {
  if (status.isFatal()) return {};
  for (std::size_t start = 0; (start = text.find_first_of(u"0123456789", start)) != tWString::npos;) {
    // A run that reaches the end of the text gives npos, which min() turns into the text's size so
    // that the length and the next start stay valid.
    const std::size_t end = std::min(text.find_first_not_of(u"0123456789.", start), text.size());
    const tWString part = text.substr(start, end - start);
    if (std::count(part.begin(), part.end(), u'.') == 3) return part;
    start = end;
  }
  return text;
}

// The caller owns the result and gives it back through releaseSession, which deletes it.
iStorageSession* tStorageSessionBuilderAndBroker::getSession(const tURL& url, tStatus2& status) { return newObject<tSession>(status, url); }
void tStorageSessionBuilderAndBroker::releaseSession(iStorageSession* session, tStatus2&) { delete session; }

// Other threads wait here while a reader or writer is alive, so keep these objects short-lived.
// The mutex is recursive, which lets one thread hold a reader and a writer together.
tStorageSessionReaderWithLock::tStorageSessionReaderWithLock(iStorageSession* session, tStatus2& status) : session(session) {
  if (status.isFatal()) return;
  if (session) lock = std::unique_lock(tObjectTable::getInstance().getLock());
  checkLock(lock, status);
}
tCIWString tStorageSessionReaderWithLock::getName(const tGUID& object, tStatus2& status) const {
  checkLock(lock, status);
  const tStoredObject* found = findObject(object, status);
  return found ? found->name : tCIWString();
}
tGUID tStorageSessionReaderWithLock::getParent(const tGUID& object, tStatus2& status) const {
  checkLock(lock, status);
  const tStoredObject* found = findObject(object, status);
  return found ? found->parent : tGUID();
}
void tStorageSessionReaderWithLock::getChildren(const tGUID& object, tVector<tGUID>& children, tStatus2& status) const {
  checkLock(lock, status);
  if (!findObject(object, status)) return;
  tObjectTable::getInstance().getChildren(object, children);
  children.checkAllocation(status);
}
tGUID tStorageSessionReaderWithLock::getClassIDForObject(const tGUID& object, tStatus2& status) const {
  checkLock(lock, status);
  const tStoredObject* found = findObject(object, status);
  return found ? found->classID : tGUID();
}
// A name that is not found in the given storage class sets the same code as an unknown GUID.
tGUID tStorageSessionReaderWithLock::getObjectGUIDFromName(u32 storageClass, const tCIWString& name, tStatus2& status) const {
  checkLock(lock, status);
  if (status.isFatal()) return {};
  if (const tStoredObject* found = tObjectTable::getInstance().findByName(storageClass, name)) return found->guid;
  status.setCode(kUnknownObject, kComponent);
  return {};
}
u32 tStorageSessionReaderWithLock::getAttributeU32(const tGUID& object, u32 attributeID, tStatus2& status) const {
  checkLock(lock, status);
  // Numbers are stored as i64 and cut to their low 32 bits here. A stored -5 is returned as
  // 4294967291, and getAttributeI32 casts that back to -5.
  return static_cast<u32>(readAttribute<i64>(object, attributeID, status));
}
i32 tStorageSessionReaderWithLock::getAttributeI32(const tGUID& object, u32 attributeID, tStatus2& status) const {
  return static_cast<i32>(getAttributeU32(object, attributeID, status));
}
bool tStorageSessionReaderWithLock::getAttributeBool(const tGUID& object, u32 attributeID, tStatus2& status) const {
  return getAttributeU32(object, attributeID, status) != 0;
}
// The list is read into a local first, so texts keeps its old content if anything fails.
void tStorageSessionReaderWithLock::getAttributeStringList(const tGUID& object, u32 attributeID, tVector<tWString>& texts, tStatus2& status) const {
  checkLock(lock, status);
  tVector<tWString> stored = readAttribute<tVector<tWString>>(object, attributeID, status);
  stored.checkAllocation(status);
  if (!status.isFatal()) texts = std::move(stored);
}
// A missing flag means not simulated and is no error, which is why this does not use
// readAttribute. Only a bad lock or an unknown object touches the status; the result is 0 or 1.
u32 tStorageSessionReaderWithLock::isSimulated(const tGUID& object, tStatus2& status) const {
  checkLock(lock, status);
  if (!findObject(object, status)) return 0;
  const tStoredValue* value = tObjectTable::getInstance().findValue(object, kPropertySimulated);
  const i64* flag = value ? std::get_if<i64>(value) : nullptr;
  return flag && *flag;
}
tURL tStorageSessionReaderWithLock::getHostURL(tStatus2& status) const {
  checkLock(lock, status);
  // The status is tested before session is used, because a reader built on a null session gets
  // this far with nothing to dereference.
  return status.isFatal() ? tURL() : session->getURL();
}

// The session is only tested for null and the u32 is ignored.
tStorageSessionWriterWithLock::tStorageSessionWriterWithLock(iStorageSession* session, u32, tStatus2& status) {
  if (status.isFatal()) return;
  if (session) lock = std::unique_lock(tObjectTable::getInstance().getLock());
  checkLock(lock, status);
}
void tStorageSessionWriterWithLock::setAttributeU32(const tGUID& object, u32 attributeID, u32 value, tStatus2& status) {
  checkLock(lock, status);
  // Widening keeps the value's sign: 4294967295 is stored as such here, while setAttributeI32
  // stores -1 as -1. getAttributeU32 reads 4294967295 from both.
  if (findObject(object, status)) edit.setValue(object, attributeID, i64{value}, status);
}
void tStorageSessionWriterWithLock::setAttributeI32(const tGUID& object, u32 attributeID, i32 value, tStatus2& status) {
  checkLock(lock, status);
  if (findObject(object, status)) edit.setValue(object, attributeID, i64{value}, status);
}
// Passing the setters' status on to this call means that one fatal failure among them leaves the
// whole edit unsaved.
void tStorageSessionWriterWithLock::save(tStatus2& status) {
  checkLock(lock, status);
  if (!status.isFatal()) edit.save();
}

// Needs no reader, as it takes the table's lock itself, and the recursive mutex allows the call
// while the same thread holds one. Classes are looked up in the same table as objects; the URL is
// ignored.
u32 tCapabilitiesAccessor::getClassU32Attribute(const tURL&, const tGUID& classID, u32 attributeID, tStatus2& status) {
  const std::lock_guard lock(tObjectTable::getInstance().getLock());
  return static_cast<u32>(readAttribute<i64>(classID, attributeID, status));
}
tWString tCapabilitiesAccessor::getClassStringAttribute(const tURL&, const tGUID& classID, u32 attributeID, tStatus2& status) {
  const std::lock_guard lock(tObjectTable::getInstance().getLock());
  return readAttribute<tWString>(classID, attributeID, status);
}

tGUID nStorageSessionOrvel::getBank(const tStorageSessionReaderWithLock& reader, const tGUID& device, u32 bankNumber, tStatus2& status) {
  tVector<tGUID> children;
  reader.getChildren(device, children, status);
  for (const tGUID& child : children) {
    const tStoredValue* slot = tObjectTable::getInstance().findValue(child, kSlotNumber);
    // Variants are equal only if they hold the same type, so the slot number must be stored as i64
    // to match.
    if (slot && *slot == tStoredValue(i64{bankNumber})) return child;
  }
  status.setCode(kUnknownObject, kComponent);
  return {};
}

// accessories and sides run in parallel: the side at index i belongs to the accessory at index i,
// and the side's connector number decides the match. Finding none returns an empty GUID without
// setting an error, unlike getBank.
tGUID nStorageSessionAccessory::getConnectedAccessory(const tStorageSessionReaderWithLock& reader, const tGUID& device, u32 connector,
                                                      tStatus2& status) {
  tZODConfiguration configuration;
  configuration.initialize(reader.getHostURL(status).getText(), 0, status);
  tVector<tGUID> accessories, sides;
  configuration.getDeviceConfiguration().getConnectedAccessoriesForDevice(device, accessories, sides, status);
  for (std::size_t i = 0; i < sides.size() && !status.isFatal(); ++i)
    if (reader.getAttributeU32(sides[i], kPropertyConnectorNumber, status) == connector) return accessories[i];
  return {};
}
void nStorageSessionAccessory::getSupportedClassIDs(const tStorageSessionReaderWithLock& reader, const tGUID& device, u32, tVector<tGUID>& classIDs,
                                                    tStatus2& status) {
  // Called only for its checks of the lock and the device; the class ID is dropped.
  reader.getClassIDForObject(device, status);
  if (status.isFatal()) return;
  const tStoredValue* value = tObjectTable::getInstance().findValue(device, kClassAccessories);
  // Supported classes are appended to what classIDs already holds. A device without such a list
  // adds nothing and is no error.
  if (const auto* supported = value ? std::get_if<tVector<tGUID>>(value) : nullptr)
    classIDs.insert(classIDs.end(), supported->begin(), supported->end());
  classIDs.checkAllocation(status);
}
tGUID nStorageSessionAccessory::createAccessory(tStorageSessionWriterWithLock& writer, const tGUID& classID, const tGUID& device, u32 connector,
                                                tStatus2& status) {
  return writer.getEdit().addAccessory(classID, device, connector, status);
}
}
