#pragma once
#include "kvjoxt/reportables.h"
#include "kvjoxt/tIntrinsicTypeReportable.h"
#include "kvjoxt/tStatus2.h"

namespace nKVJOXT100 {
// What the stand-in host and its simulated devices refuse as real ones do, with codes of their own.
inline constexpr i32 kUnknownTerminal = -299003;  // a name that the device lacks
inline constexpr i32 kHardwareTaken = -299002;    // by another task, which must unreserve it first
inline constexpr u32 kUsageResource = 409;        // hardware that one task can have at a time

inline void refuseTaken(const tWString& resource, const nKVVUX100::tGUID& device, const char* component, tStatus2& status) {
  i32 own = 0;  // without memory the report lacks an item
  tStatus2Description report;
  if (!device.isNull()) report.addReportItem(kUsageDevice, tGUIDReportable(device), own);
  report.addReportItem(kUsageResource, tIntrinsicTypeReportable<tWString>(resource, own), own);
  status.setCode(kHardwareTaken, component, &report);
}
}
