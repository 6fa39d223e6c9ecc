#include "tError.h"

namespace nKVHARLEK_1_0 {
void tError::raise(tStatus2& status) const {
  const auto* items = description.getReportItemCount() > 0 ? &description : nullptr;
  if (sourceFile)
    status.setCode(code, "kvovru", sourceFile, line, items);
  else
    status.setCode(code, "kvovru", items, where);
}

void addNameToError(u32 usage, const nKVJOXT100::iReportable& name, tStatus2& status) {
  i32 own = 0;
  auto* description = status.getDescription();
  if (!description) {
    nKVJOXT100::tStatus2Description made;
    made.addReportItem(usage, name, own);
    status.setDescription(made);
  } else if (!description->hasReportItem(kUsageChannelName) && !description->hasReportItem(kUsageDevice)) {
    description->addNewline(own);
    description->addReportItem(usage, name, own);
  }
}
}
