#pragma once
#include "errorCodes.h"
#include "tError.h"

namespace nKVOVX100 {
// Codes that several digital experts raise.
inline constexpr i32 kErrorLineCannotDetectChanges = -201020, kErrorTransferBlockWithoutBuffer = -200848;
inline constexpr i32 kWarningRateAboveLimit = 200036;

// An error whose report names the file of an expert, though a shared base or another of the expert's files raises it.
inline tError errorOf(const char* sourceFile, i32 code, std::source_location where = std::source_location::current()) {
  return tError(code).at(sourceFile, static_cast<i32>(where.line()));
}

template <class T>
struct tSetting {  // an attribute's ID with a value that may not be the attribute's own; i32: of an enumeration
  tSetting(u32 id, const T& value) : id(id), value(value) {}
  void addTo(tError& error) const {
    if constexpr (std::is_same_v<T, i32>)
      error.property(id).enumeration(id, value, kUsageConflictingValue);
    else
      error.property(id).value(value, kUsageConflictingValue);
  }
  u32 id;
  T value;
};
template <class... T>
void raiseConflict(tError error, tStatus2& status, const tSetting<T>&... settings) {
  (settings.addTo(error), ...);
  error.raise(status);
}
}
