#pragma once
#include "kvqyai/tTask.h"
#include "kvviq/hostTest.h"

namespace nKVTOQ100 {
class iSynchronizationStrategy;
}

namespace nHostTest {
nKVTOQ100::iSynchronizationStrategy* getSyncStrategy(nKVQYAI100::tTask& task);                       // null: none is needed, or none is chosen yet
tTaskObject& getTaskObject(nKVQYAI100::tTask& task);                                                 // its settings, channels and locks
nKVVIQ200::iDeviceExpert* getDeviceExpert(nKVQYAI100::tTask& task, const nKVVUX100::tGUID& device);  // null: none
void addPlainChannels(const tCIWString& device, const tWString& channels);  // "ctr0:3, ai0:3, port0/line0:7"; until clearConfiguration
struct tPlainSamples {                                                      // what plain analog inputs give at each read while this exists
  explicit tPlainSamples(f64 value, u64 count = ~u64{}, i32 result = 0);    // `result`: the code when more are wanted
  ~tPlainSamples();
  tPlainSamples(const tPlainSamples&) = delete;
  tPlainSamples& operator=(const tPlainSamples&) = delete;
};
void connectLines(const tCIWString& outputTerminal, const tCIWString& inputTerminal);  // a cable: "/Mod1/port1line0", "/Mod2/port0line0"
void disconnectLines();
u32 getTaskCount();                 // not destroyed yet
tVector<tNString> takeTaskCalls();  // since the last call, of all tasks
}
