#pragma once
#include <vector>
#include "kvqyai/attributes.h"
#include "kvviq/iDeviceExpert.h"
#include "kvvux/typedStreams.h"

namespace nKVQYAI100 {
using nKVVIQ200::iDeviceExpert;
struct tTaskDevice;

iAttribute* queryAttribute(iDeviceExpert& device, tAttributeHolder holder, u32 id, tStatus2& status);  // null: it has none

// What the user has set without naming a channel is for the whole task, so a device that joins later gets it, too. The setters of the task API
// note each such value here, and `tTaskChannels` repeats them for a new device.
class tWordsToAll {
 public:
  void note(tAttributeHolder holder, const iAttribute& attribute, tStatus2& status);  // as the user has just set it
  void forgetTakenBack(const std::vector<tTaskDevice>& devices);                      // what none of the outermost ones has any more
  void repeat(iDeviceExpert& joined, tStatus2& status) const;  // what it refuses, it does without: the verify judges the whole task

 private:
  struct tWord {
    tAttributeHolder holder;
    u32 id;
    nKVVUX100::tTypedStream value;
  };
  std::vector<tWord> words;  // in the order in which they were said
};
}
