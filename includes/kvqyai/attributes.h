#pragma once
#include "kvgufu/sync.h"
#include "kvqyai/tTask.h"

namespace nKVQYAI100 {
// Mind the order of arguments. An empty channel list means all channels or all devices. Lists are replaced.
// Device and timing attributes are those of the outermost devices that serve the channels. Nobody has the attribute: -200452.
void getChannelAttributeList(tTask* task, u32 id, const tVector<tCIWString>& channels, tVector<iAttribute*>& attributes, tStatus2& status);
void getDeviceAttributeList(tTask* task, u32 id, const tVector<tCIWString>& channels, tVector<iAttribute*>& attributes, tStatus2& status);
void getTimingAttributePtrList(tTask* task, const tVector<tCIWString>& channels, u32 id, tVector<iAttribute*>& attributes, tStatus2& status);
// What the user sets without naming a channel is for the whole task, so a device that joins later gets it, too. For that the setters
// tell the task of each value here.
enum tAttributeHolder { kHeldByDevice, kHeldByTiming };
void noteUserValue(tTask* task, const tVector<tCIWString>& channels, tAttributeHolder holder, const tVector<iAttribute*>& attributes,
                   tStatus2& status);
iAttribute* getReadAttributePtr(tTask* task, u32 id, tStatus2& status);
// Around the sets of one attribute on several channels, so that experts can send them to the device together.
void beginAttributeTransaction(tTask* task, u32 id, tStatus2& status);
void endAttributeTransaction(tTask* task, u32 id, tStatus2& status);
// The name of the channel at that position of the list; empty behind its end.
void getChannelAttributeErrorContext(tTask* task, const tVector<tCIWString>& channels, std::size_t position, tWString& channelName, tStatus2& status);
void setAttributeStateNotVerified(tTask* task, tStatus2& status);
// A committal strategy has given the devices a new value. The task goes on as it is, and is verified again before it is next reserved.
void setAttributeStateCommitted(tTask* task, tStatus2& status);
void verifyAttributes(tTask* task, tStatus2& status);  // `verify`

void get2A96(tTask* task, u32& isAnyAffected, tStatus2& status);                     // device attribute 10902
void get2A97(tTask* task, tVector<tCIWString>& channels, tStatus2& status);          // 10903; right after get2A96
void get231D(const tCIWString& device, u32& productNumber, tStatus2& status);        // from the configuration
void get29B7(const tCIWString& device, tCIWString& parentDevice, tStatus2& status);  // -200197: none
void get223B(const tCIWString& device, f64& value, tStatus2& status);                // 0.0; nobody asks

// Keeps a lock for each task. Whoever works on a task through several calls holds it meanwhile.
class tTaskSyncManager {
 public:
  static tTaskSyncManager& getInstance();
  iSyncObject* getTaskMutex(tTask* task, tStatus2& status);  // the task's; for tAutoMutex
};
}
