#pragma once
#include "names.h"

namespace nKVOVX100 {
// What one output does when the watchdog expires. The watchdog's device expert makes it when the user first asks for one of its
// attributes, and that attribute decides its kind.
class tBRXChannelExpirationState {
 public:
  enum tKind { kOutput, kLine, kCounter };
  static std::optional<tKind> kindOf(u32 attributeID);  // none: no attribute of an expiration state

  tBRXChannelExpirationState(tKind kind, nKVVIQ200::iAttributeOwner* owner, tStatus2& status);
  // An ID of another kind gives the attribute that has its role here: `kWatchdogLineState`, asked of an analog output, gives its `value`.
  // Null: there is none.
  iAttribute* getAttribute(u32 id);

  const tKind kind;
  tAttribute<i32> state;                        // of a line or counter its level, of an analog output its type; kNoChange at first
  tAttribute<f64> value{kWatchdogOutputValue};  // of an analog output
};
}
