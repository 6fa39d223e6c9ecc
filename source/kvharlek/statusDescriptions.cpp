#include "statusDescriptions.h"
#include "kvqyts/tGenericStatusDescription.h"

namespace nKVOVX100::nKVHARLEK_1_0 {
using nKVJOXT100::tEnumPropertyReportable;

void addEnumPropertyReportItem(u32 usage, u32 propertyID, i32 value, tStatus2Description& description, i32& status) {
  description.addReportItem(usage, tEnumPropertyReportable(propertyID, value, status), status);
}

void addEnumPropertyListReportItem(u32 propertyID, const tVector<i32>& values, tStatus2Description& description, i32& status) {
  description.addReportItem(kUsageAllowedValues, tEnumPropertyReportable(propertyID, values, status), status);
}

void addEnumValueOrNumberReportItem(u32 usage, u32 propertyID, i32 value, tStatus2Description& description, i32& status) {
  if (value < 0)
    addValueReportItem(usage, static_cast<u32>(value), description, status);
  else
    addEnumPropertyReportItem(usage, propertyID, value, description, status);
}

void addChannelNameToStatusDescription(tStatus2Description& description, const tWString& channelName, i32& status) {
  if (status < 0 || description.hasReportItem(kUsageChannelName) || description.hasReportItem(kUsageDevice)) return;
  if (auto* frameworks = objectCast<nKVQYTS100::tGenericStatusDescription>(&description))
    frameworks->set(kUsageChannelName, channelName, status);
  else
    addValueReportItem(kUsageChannelName, channelName, description, status);
}

void setStatusWithPropertyID(u32 attributeID, i32 code, const char* sourceFile, i32 line, tStatus2& status) {
  tGenericStatusDescription description;
  description.addPropertyReportItem(kUsageProperty, attributeID);
  if (description.getStatus().isFatal())
    status.merge(description.getStatus());
  else
    status.setCode(code, "kvovru", sourceFile, line, &description);
}
}
