#pragma once
#include "kvzodcf/tObjectTable.h"

class IkojObject;
class IkojStorage;
class IkojByteSource;
using IkojObjectEZPtr = std::shared_ptr<IkojObject>;  // counted references: pass and return them by value
using IkojStorageEZPtr = std::shared_ptr<IkojStorage>;
using IkojByteSourceEZPtr = std::shared_ptr<IkojByteSource>;

// Results are negative for a failure: statusFromResult makes them status codes. A failure leaves the output as it was.
class IkojByteSource {
 public:
  virtual ~IkojByteSource() = default;
  virtual i32 read(u32 count, void* buffer, u32& countRead) = 0;  // from the start; 0 and null: countRead is the size
  virtual i32 write(u32 count, const void* bytes) = 0;            // replaces all bytes
};
// An object of the configuration, or a capability of one. A property that it lacks reads as 0 or empty; a missing object or byte source is
// `kResultStorageGone`. What is written belongs to the configuration that the storage came from, which saves it or takes it back.
class IkojObject {
 public:
  virtual ~IkojObject() = default;
  virtual i32 getGUID(nKVVUX100::tGUID& guid) = 0;
  virtual i32 getClassGUID(nKVVUX100::tGUID& classID) = 0;
  virtual i32 isOfClass(u32 flag, const nKVVUX100::tGUID& classID, bool& answer) = 0;            // flag 1
  virtual i32 queryInterface(const nKVVUX100::tGUID& interfaceID, IkojObjectEZPtr& object) = 0;  // success and null: not offered
  virtual i32 getStorage(IkojStorageEZPtr& storage) = 0;
  virtual i32 getU32(u32 propertyID, u32& value) = 0;
  virtual i32 getI64(u32 propertyID, i64& value) = 0;
  virtual i32 getText(u32 propertyID, tWString& text) = 0;
  virtual i32 getTextList(u32 propertyID, tVector<tWString>& texts) = 0;
  virtual i32 getObject(u32 propertyID, IkojObjectEZPtr& object) = 0;
  virtual i32 getObjectList(u32 propertyID, tVector<IkojObjectEZPtr>& objects) = 0;
  virtual i32 getByteSource(u32 propertyID, IkojByteSourceEZPtr& source) = 0;
  virtual i32 setU32(u32 propertyID, u32 value) = 0;
};
// The configuration of one host, in which the objects of devices are opened by their GUIDs. Calls give result codes (`statusFromResult`).
class IkojStorage {
 public:
  virtual ~IkojStorage() = default;
  virtual i32 getURL(tWString& url) = 0;  // "" for this host: the text from which a storage session's URL is made
  virtual i32 openObject(const nKVVUX100::tGUID& object, IkojObjectEZPtr& result) = 0;
};
