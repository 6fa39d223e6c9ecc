#include "kvjoxt/setNamedCode.h"
#include "kvjoxt/tIntrinsicTypeReportable.h"

bool nKVJOXT100::setNamedCode(tStatus2& status, i32 code, const char* component, u32 usage, const tWString& name, std::source_location where) {
  i32 own = 0;  // without memory the error has no name
  tStatus2Description description;
  description.addReportItem(usage, tIntrinsicTypeReportable<tWString>(name, own), own);
  return status.setCode(code, component, &description, where);
}
