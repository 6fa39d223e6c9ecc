// The task API's calls that make and end tasks and channels, and what tests may see of a task.
#include "kvqyai/hostTest.h"
#include "kvqyai/watchdog.h"
#include "tHostTask.h"

namespace nKVQYAI100 {
using nKVVUX100::objectCast;

const tWString tConstCache::emptyStrW;

void MAPICreateTask(tTask*& task, const tWString& name, const tWString&, const tWString&, iTaskRegistrar*, const tWString& targetURL,
                    tStatus2& status) {
  tHostTask* created = newObject<tHostTask>(status, name, targetURL, status);
  // `task` is written only on success, so after an error the caller's pointer is as it was.
  if (status.isFatal())
    delete created;
  else
    task = created;
}
void MAPICreateWatchdogTask(tTask*& task, const tWString& name, const tCIWString& device, const tWString& targetURL, tStatus2& status) {
  std::unique_ptr<tHostTask> created(newObject<tHostTask>(status, name, targetURL, status));
  // If the watchdog can't be made, `created` still owns the task and deletes it on return.
  if (created) created->getChannels().createWatchdog(device, status);
  if (!status.isFatal()) task = created.release();
}
void MAPICreateChannel(tTask* task, const tWString&, const tWString& physicalChannels, i32 usageType, i32 channelType, i32 lineGrouping,
                       const tWString&, tVector<tCIWString>& createdNames, tStatus2& status) {
  auto* own = objectCast<tHostTask>(task, status);
  if (!own) return;
  // Noted before the attempt, so a creation that fails is noted, too. Channel "a/b" with usage 1
  // and type 2 gives "channel a/b 1 2".
  own->note(tNString("channel ") + toNarrow(physicalChannels) + formatText(" %d %d", usageType, channelType));
  own->getChannels().create(physicalChannels, usageType, channelType, lineGrouping == 1, createdNames, status);
}
void MAPIDestroyTask(tTask* task, iTaskRegistrar*, tStatus2& status) {
  // Cast without the status: a task of another class is left alone and no error is set.
  auto* own = objectCast<tHostTask>(task);
  if (!own) return;
  // `lowerTo` works whatever the status holds, so the task is stopped and unreserved before it is
  // deleted, even behind an earlier error.
  own->getSteps().lowerTo(tTaskSteps::kIdle, status);
  delete own;
}
}

namespace nHostTest {
using nKVQYAI100::tHostTask;

// The reference cast throws `std::bad_cast` for a task of another class.
tTaskObject& getTaskObject(nKVQYAI100::tTask& task) { return dynamic_cast<tHostTask&>(task).getTaskObject(); }
nKVTOQ100::iSynchronizationStrategy* getSyncStrategy(nKVQYAI100::tTask& task) { return dynamic_cast<tHostTask&>(task).getStrategy().get(); }
nKVVIQ200::iDeviceExpert* getDeviceExpert(nKVQYAI100::tTask& task, const nKVVUX100::tGUID& device) {
  // Finds inner devices as well as outermost ones.
  for (const auto& one : dynamic_cast<tHostTask&>(task).getChannels().getDevices())
    if (one.guid == device) return one.expert;
  return nullptr;
}
}
