/*
 * Declares the storage that opens the table's objects and collects their changes in one edit, for
 * use inside this library.
 */
#pragma once
#include "kvzodcf/storageObjects.h"

namespace nKVZODCF100 {
class tTableStorage : public IkojStorage, public std::enable_shared_from_this<tTableStorage> {  // a way to the table's objects
 public:
  tTableStorage(const tWString& url, bool savesAtOnce) : url(url), savesAtOnce(savesAtOnce) {}
  i32 getURL(tWString& result) override;
  i32 openObject(const nKVVUX100::tGUID& object, IkojObjectEZPtr& result) override;
  i32 setValue(const nKVVUX100::tGUID& object, u32 id, const tStoredValue& value);
  // Unless savesAtOnce is set, the changes of setValue stay here until this edit is saved.
  tTableEdit& getEdit() { return edit; }

 private:
  tWString url;
  bool savesAtOnce;  // belongs to no configuration
  tTableEdit edit;
};
std::shared_ptr<tTableStorage> openTableStorage(const tWString& url, bool savesAtOnce, i32& status);
}
