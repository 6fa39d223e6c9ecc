/*
 * Counts the living tasks, numbers them and logs their calls for tests, all in one shared record
 * behind one lock.
 */
#include "taskCalls.h"
#include "kvgufu/hostTest.h"
#include "kvqyai/hostTest.h"

#include <mutex>

namespace nKVQYAI100 {
namespace {
struct tTaskCalls {
  std::mutex lock;
  tVector<tNString> calls;
  u32 lastNumber = 0;
  u32 taskCount = 0;
};
tTaskCalls& getCalls() {
  // Never deleted, so a task that ends during static destruction still finds the lock.
  static tTaskCalls& calls = *new tTaskCalls;
  return calls;
}
}

u32 noteNewTask() {
  const std::lock_guard guard(getCalls().lock);
  ++getCalls().taskCount;
  return ++getCalls().lastNumber;
}
void noteTaskEnd() {
  const std::lock_guard guard(getCalls().lock);
  --getCalls().taskCount;
}
void noteTaskCall(u32 taskNumber, const tNString& call) {
  const std::lock_guard guard(getCalls().lock);
  nHostTest::addToLog(getCalls().calls, formatText("%u ", taskNumber) + call);
}
}

namespace nHostTest {
using nKVQYAI100::getCalls;

u32 getTaskCount() {
  const std::lock_guard guard(getCalls().lock);
  return getCalls().taskCount;
}
tVector<tNString> takeTaskCalls() {
  const std::lock_guard guard(getCalls().lock);
  // Numbers restart at 1 only when no task is alive; otherwise a new task could get the number of
  // a living one.
  if (getCalls().taskCount == 0) getCalls().lastNumber = 0;
  return std::exchange(getCalls().calls, {});
}
}
