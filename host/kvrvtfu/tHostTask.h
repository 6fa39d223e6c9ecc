/*
 * Joins the parts of one task, from its task object to its reader and writer, and answers the
 * outer interfaces with them. Calls that need a certain state go to the steps: ensureVerified and
 * ensureCommitted raise the task, run and endRun start and end a run. Channels, strategy and
 * attributes work on the same task object and hold references to one another, so the order of the
 * fields is part of the design.
 */
#pragma once
#include "kvgufu/sync.h"
#include "tTaskSteps.h"
#include "taskCalls.h"
#include "taskTransfer.h"

namespace nKVQYAI100 {
// A task of the task API. It holds the parts that do the work, and is the face that users, strategies, reader and writer see.
class tHostTask : public tTask,
                  public nKVTOQ100::iTaskDoneAccessor,
                  public nKVTOQ100::iRemoteTargetAccessor,
                  public nKVTOQ100::iSyncStrategyTaskFacade,
                  private iTransferTask {
 public:
  tHostTask(const tWString& name, const tWString& target, tStatus2& status);
  ~tHostTask() override;

  void note(const tNString& call) const { noteTaskCall(number, call); }
  nHostTest::tTaskObject& getTaskObject() { return taskObject; }
  tTaskChannels& getChannels() override { return channels; }
  const tTaskAttributes& getAttributes() const override { return attributes; }
  const tTaskStrategy& getStrategy() const { return strategy; }
  tTaskSteps& getSteps() { return steps; }
  iSyncObject* getMutex() const { return mutex; }

  tObject* queryInterface(const tClass& wanted, tStatus2& status) override;
  void verify(tStatus2& status) override;
  void reserve(tStatus2& status) override;
  void commit(tStatus2& status) override;
  void start(tStatus2& status) override;
  void stop(tStatus2& status) override;
  void uncommit(tStatus2& status) override;
  void unreserve(tStatus2& status) override;
  void abort(tStatus2& status) override;
  // Null is a normal answer here and comes without an error, so callers must test for it. A task
  // with nothing but analog outputs has no reader.
  tReader* getReader(tStatus2&) override { return channels.canBeRead() ? &reader : nullptr; }
  tWriter* getWriter(tStatus2&) override { return channels.hasOutputs() ? &writer : nullptr; }
  tReaderValueCache& getReaderValueCache() override { return readerValueCache; }

  void waitUntilDone(f64 timeout, tStatus2& status) override;
  u32 getTargetKind(tStatus2& status) override { return taskObject.isRemote(status); }
  void getTargetName(tWString& name, tStatus2& status) override;

  nKVQY100::iStorageSession* getStorageSession(tStatus2& status) override;
  const tVector<tGUID>& getDevices(tStatus2&) override { return channels.getOutermostDevices(); }
  void getDeviceExperts(tVector<nKVVIQ200::iDeviceExpertAccessor*>& experts, tStatus2& status) override;
  void getTimingExperts(tVector<nKVVIQ200::iTimingExpert*>& experts, tStatus2& status) override;

 private:
  // A deleter for the unique_ptr below, which would otherwise call delete on the session. It isn't
  // called while the pointer is null.
  struct tSessionRelease {
    void operator()(nKVQY100::iStorageSession* session) const;
  };

  // These overrides are private, as is the base iTransferTask, so outside code can't call them
  // through a tHostTask.
  nKVWAJ110::iRuntime* getRuntime(tStatus2& status) override { return taskObject.getRuntime(status); }
  bool isRunning() const override { return steps.isRunning(); }
  bool isEnded() const override { return steps.isEnded(); }
  // A verified task stands at kIdle, so that is the step to reach here.
  void ensureVerified(tStatus2& status) override { steps.raiseTo(tTaskSteps::kIdle, status); }
  void ensureCommitted(tStatus2& status) override { steps.raiseTo(tTaskSteps::kCommitted, status); }
  void run(tStatus2& status) override { steps.run(status); }
  void endRun(tStatus2& status) override { steps.endRun(status); }
  void openTransfers(tStatus2& status);

  // They end in reverse: the strategy before the experts, and the task object last, since experts give their IDs back to it.
  u32 number;
  nHostTest::tTaskObject taskObject;
  iSyncObject* mutex = nullptr;
  std::unique_ptr<nKVQY100::iStorageSession, tSessionRelease> session;
  // Its destructor clears two callbacks in the task object, which must therefore still exist at
  // that time.
  tTaskChannels channels;
  tTaskStrategy strategy;
  // Keeps references to channels and strategy, so it has to stay behind both.
  tTaskAttributes attributes;
  tTaskSteps steps;
  tTaskReader reader;
  tTaskWriter writer;
  tReaderValueCache readerValueCache;
};
}
