#pragma once
#include "kvzodcf/tObjectTable.h"

namespace nKVQY100 {
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;

class tURL {  // where a storage is
 public:
  explicit tURL(const tWString& hostNameOrURL = {}) : text(hostNameOrURL) {}  // "": this host
  const tWString& getText() const { return text; }
  tNString getAsNarrowString() const { return text.empty() ? tNString("127.0.0.1") : toNarrow(text); }
  tWString getIPv4NetworkAddressPortion(tStatus2& status) const;  // "10.1.2.3" out of a URL; without one the whole text

 private:
  tWString text;
};

// The way to a host's configuration, for readers and writers. All sessions show the one table of tObjectTable.h.
class iStorageSession {
 public:
  virtual ~iStorageSession() = default;
  virtual const tURL& getURL() const = 0;
};
// Opens the configuration of a host for those who read or write what is stored of a device.
class tStorageSessionBuilderAndBroker {
 public:
  static iStorageSession* getSession(const tURL& url, tStatus2& status);   // release each one
  static void releaseSession(iStorageSession* session, tStatus2& status);  // null allowed
};

// Holds the configuration's lock while it lives: one thread may nest readers and writers, another waits. An unknown name or object: -200220; an
// attribute that neither the object nor its class has: -201266; no session: -50004.
class tStorageSessionReaderWithLock {
 public:
  tStorageSessionReaderWithLock(iStorageSession* session, tStatus2& status);
  tCIWString getName(const tGUID& object, tStatus2& status) const;
  tGUID getParent(const tGUID& object, tStatus2& status) const;                             // null GUID, without an error: none
  void getChildren(const tGUID& object, tVector<tGUID>& children, tStatus2& status) const;  // appends
  tGUID getClassIDForObject(const tGUID& object, tStatus2& status) const;
  tGUID getObjectGUIDFromName(u32 storageClass, const tCIWString& name, tStatus2& status) const;  // classes: tStorageClass
  u32 getAttributeU32(const tGUID& object, u32 attributeID, tStatus2& status) const;
  i32 getAttributeI32(const tGUID& object, u32 attributeID, tStatus2& status) const;
  bool getAttributeBool(const tGUID& object, u32 attributeID, tStatus2& status) const;
  void getAttributeStringList(const tGUID& object, u32 attributeID, tVector<tWString>& texts, tStatus2& status) const;  // replaces
  u32 isSimulated(const tGUID& object, tStatus2& status) const;
  tURL getHostURL(tStatus2& status) const;

 private:
  iStorageSession* session;
  std::unique_lock<std::recursive_mutex> lock;
};
class tStorageSessionWriterWithLock {  // the same lock; what is not saved is taken back in the end
 public:
  tStorageSessionWriterWithLock(iStorageSession* session, u32 flag, tStatus2& status);  // flag 1
  void setAttributeU32(const tGUID& object, u32 attributeID, u32 value, tStatus2& status);
  void setAttributeI32(const tGUID& object, u32 attributeID, i32 value, tStatus2& status);
  void save(tStatus2& status);
  nKVZODCF100::tTableEdit& getEdit() { return edit; }

 private:
  std::unique_lock<std::recursive_mutex> lock;  // outlives the edit
  nKVZODCF100::tTableEdit edit;
};

class tCapabilitiesAccessor {  // attributes of classes
 public:
  static u32 getClassU32Attribute(const tURL& url, const tGUID& classID, u32 attributeID, tStatus2& status);
  static tWString getClassStringAttribute(const tURL& url, const tGUID& classID, u32 attributeID, tStatus2& status);
};

namespace nStorageSessionOrvel {
tGUID getBank(const tStorageSessionReaderWithLock& reader, const tGUID& device, u32 bankNumber, tStatus2& status);  // from 1
}
namespace nStorageSessionAccessory {  // of a device's connector
tGUID getConnectedAccessory(const tStorageSessionReaderWithLock& reader, const tGUID& device, u32 connector, tStatus2& status);  // null GUID: none
void getSupportedClassIDs(const tStorageSessionReaderWithLock& reader, const tGUID& device, u32 connector, tVector<tGUID>& classIDs,
                          tStatus2& status);
tGUID createAccessory(tStorageSessionWriterWithLock& writer, const tGUID& classID, const tGUID& device, u32 connector, tStatus2& status);
}
}
