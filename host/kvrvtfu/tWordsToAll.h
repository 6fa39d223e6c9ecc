#pragma once
#include <span>
#include <vector>
#include "kvqyai/attributes.h"
#include "kvviq/iDeviceExpert.h"
#include "kvvux/typedStreams.h"

namespace nKVQYAI100 {
using nKVVIQ200::iDeviceExpert;
struct tTaskDevice;

// What the user has set of timing or devices without naming a channel is for the whole task, so a device that joins later gets it, too. The setters
// of the task API note each value here, and `tTaskChannels` repeats those for the whole task to a new device. Lists of devices may hold inner ones,
// which don't count.
class tWordsToAll {
 public:
  void note(tAttributeHolder holder, const iAttribute& attribute, bool isForAll, tStatus2& status);  // as the user has just set it
  void forgetTakenBack(std::span<const tTaskDevice> devices);                                        // what has been reset on all of them
  // A saved task doesn't tell to whom a value was said. Where all devices have the same, it passes for the task's.
  void noteLoaded(std::span<const tTaskDevice> devices, tStatus2& status);
  void repeat(iDeviceExpert& joined, tStatus2& status) const;  // what it refuses, it does without: the verify judges the whole task

 private:
  struct tWord {
    tAttributeHolder holder;
    u32 id;
    nKVVUX100::tTypedStream value;  // as it is saved, without the ID; empty: only said to single devices
  };
  bool isNoted(tAttributeHolder holder, u32 id) const;
  std::vector<tWord> words;  // in the order in which they were said
};
}
