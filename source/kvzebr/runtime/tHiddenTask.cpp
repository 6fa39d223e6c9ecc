/*
 * Wraps the calls that create, fill and destroy a task of the library, with a handle that owns the
 * task.
 */
#include "tHiddenTask.h"

namespace nKVHARLEK_1_0 {
using namespace nKVQYAI100;

void destroyHiddenTask(tTask* task, tStatus2& status) { MAPIDestroyTask(task, nullptr, status); }

static tTask* createTask(const tWString& name, const tWString& hostName, tStatus2& status) {
  tTask* task = nullptr;
  MAPICreateTask(task, name, tConstCache::emptyStrW, tConstCache::emptyStrW, nullptr, hostName, status);
  return task;
}

tHiddenTask::tHiddenTask(const tWString& name, const tWString& hostName, tStatus2& status) : task(createTask(name, hostName, status)) {}

// False also for a status that was fatal before, so callers skip their call after an earlier
// error.
bool tHiddenTask::exists(tStatus2& status) const {
  if (!task) status.setCode(kStatusNullReference, "kvovru");
  return !status.isFatal();
}

void tHiddenTask::addChannels(const tWString& physicalChannels, i32 channelType, i32 usageType, tStatus2& status) {
  physicalChannels.checkAllocation(status);
  if (!exists(status)) return;
  // Lines named in one string share a single channel; the flag is set for the digital types alone.
  const i32 isOneForAllLines = channelType == kDigitalInput || channelType == kDigitalOutput;
  tVector<tCIWString> names;
  MAPICreateChannel(get(), tConstCache::emptyStrW, physicalChannels, usageType, channelType, isOneForAllLines, tConstCache::emptyStrW, names, status);
}
}
