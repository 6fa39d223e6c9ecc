#pragma once
#include "kvjoxt/tIntrinsicTypeReportable.h"
#include "kvjoxt/tStatus2Description.h"

namespace nKVQYTS100 {
class tGenericStatusDescription : public nKVJOXT100::tStatus2Description {  // the framework's description of an error of one channel
 public:
  void set(u32 usage, const tWString& value, i32& status) {  // replaces the item of this usage, or adds it
    u32 index = 0;
    const nKVJOXT100::tIntrinsicTypeReportable<tWString> item(value, status);
    if (findMatchingUsageType(usage, index, status))
      replaceReportItemAtIndex(index, usage, item, status);
    else
      addReportItem(usage, item, status);
  }
  nKVVUX100::iCloneable* clone(i32& status) const override { return newObject<tGenericStatusDescription>(status, *this); }
};
}
