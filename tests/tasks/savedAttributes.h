#pragma once
#include <functional>
#include "kvvux/typedStreams.h"
#include "tUserTask.h"

// Saves what the user of a task has set, and loads it into a new task, as a host does.
namespace nHostTest {
using tSavedValues = tVector<nKVVUX100::tTypedValue>;

// One owner of attributes, as a host sees it: a channel, or the timing or the rest of a device.
struct tOwner {
  tScope scope;
  std::function<void(nKVVUX100::iObjectWriter&, tStatus2&)> save;
  std::function<tVector<iAttribute*>(u32 id, tStatus2&)> find;  // several where each line of a channel has its own
};
std::vector<tOwner> listOwners(const tTaskRig& rig, const tUserTask& task);  // the same order for all tasks of a kind
iTimingExpert* getTiming(const tUserTask& task, const nKVVUX100::tGUID& device, tStatus2& status);

// What an owner saves, by ID. An attribute is its ID, its state, a u16 and its value, in which no u16 stands.
std::map<u32, tSavedValues> save(const tOwner& owner);

// Gives a new task of the same kind all that the other saves. What that one lacks gives -200452.
void copySaved(const tTaskRig& rig, const tUserTask& from, const tUserTask& to, tStatus2& status);
}
