/*
 * Implements a task as a thin front over its parts: channels holds the devices, steps moves the
 * task between states, and reader and writer carry the samples. State calls are noted and then
 * passed to steps, which calls back into openTransfers to open the transfers. The remaining
 * methods answer queries about the task's interfaces, host and devices.
 */
#include "tHostTask.h"
#include "kvgufu/iThread.h"

#include <algorithm>

namespace nKVQYAI100 {
using namespace nKVRVTA100;
using nKVVIQ200::iTimingExpert;
using nKVVUX100::classOf;
using nKVVUX100::objectCast;

// Members are initialised in the order the class declares them, not the order written here, so
// number and taskObject must be declared before channels, and channels before strategy. The
// callback given to steps captures this, so a task must stay at one address. An empty name is
// replaced by the number: task 7 is called "7".
tHostTask::tHostTask(const tWString& name, const tWString& target, tStatus2& status)
    : number(noteNewTask()),
      taskObject(target),
      channels(number, taskObject, status),
      strategy(*this, channels),
      attributes(channels, strategy),
      steps(taskObject, channels, strategy, [this](tStatus2& status) { openTransfers(status); }),
      reader(*this, number, status),
      writer(*this) {
  taskObject.name = name.empty() ? formatWide("%u", number) : name;
  taskObject.name.checkAllocation(status);
  mutex = syncOpen(tSyncParameters(), status);
  note("create");
}

tHostTask::~tHostTask() {
  note("destroy");
  syncClose(mutex);
  noteTaskEnd();
}

void tHostTask::tSessionRelease::operator()(nKVQY100::iStorageSession* session) const {
  tStatus2 own;  // nobody is left to hear of an error
  nKVQY100::tStorageSessionBuilderAndBroker::releaseSession(session, own);
}

void tHostTask::verify(tStatus2& status) {
  note("verify");
  steps.raiseTo(tTaskSteps::kIdle, status);
}
void tHostTask::reserve(tStatus2& status) {
  note("reserve");
  steps.raiseTo(tTaskSteps::kReserved, status);
}
void tHostTask::commit(tStatus2& status) {
  note("commit");
  steps.raiseTo(tTaskSteps::kCommitted, status);
}
void tHostTask::start(tStatus2& status) {
  note("start");
  steps.run(status);
}
// The downward calls stop, uncommit and unreserve do nothing on a fatal status, whereas the upward
// calls and abort hand it on to steps.
void tHostTask::stop(tStatus2& status) {
  note("stop");
  if (!status.isFatal()) steps.endRun(status);
}
void tHostTask::uncommit(tStatus2& status) {
  note("uncommit");
  if (!status.isFatal()) steps.lowerTo(tTaskSteps::kReserved, status);
}
void tHostTask::unreserve(tStatus2& status) {
  note("unreserve");
  if (!status.isFatal()) steps.lowerTo(tTaskSteps::kIdle, status);
}
void tHostTask::abort(tStatus2& status) {
  note("abort");
  steps.abort(status);
}

void tHostTask::openTransfers(tStatus2& status) {
  if (channels.canBeRead()) reader.open(status);
  if (channels.hasOutputs()) writer.open(status);
}

// An interface the task does not offer gives nullptr and leaves the status alone.
tObject* tHostTask::queryInterface(const tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (wanted == classOf<nKVVIQ200::iWatchdogExpert>() && channels.getWatchdog()) return channels.getWatchdog()->queryExpertInterface(wanted, status);
  if (wanted == classOf<nKVTOQ100::iChannelManager>()) return &channels;
  if (wanted == classOf<iTaskDoneAccessor>() || wanted == classOf<iRemoteTargetAccessor>()) return this;
  if (wanted == classOf<nKVVIQ200::iAttributeOwner>()) return &taskObject;
  if (wanted != classOf<nKVVIQ200::iWaitForValidTimestamp>()) return nullptr;
  // The strategy's expert goes first. Without one, a device can answer only if there is a single
  // outermost device; with two, the result is nullptr.
  if (strategy.get()) return strategy.get()->queryExpertInterface(wanted, status);
  return channels.getOutermostDevices().size() == 1 ? channels.getDevices().front().expert->queryExpertInterface(wanted, status) : nullptr;
}

// Polls until done, timed out or failed. The done test precedes the time test, so a timeout of 0
// still succeeds if the task is done already; a negative timeout waits without limit.
void tHostTask::waitUntilDone(f64 timeout, tStatus2& status) {
  constexpr i32 kTimeIsUp = -299001;  // a code of this host alone
  const auto isDone = [&] {
    if (isEnded()) return true;
    if (channels.hasInputs()) return reader.hasAllSamples(status);
    return channels.getDevices().empty() || attributes.readTiming(kSampleMode, status) == kFinite;
  };
  const tJZTimeAbsolute start = tGUFSysInfo::getTime();
  while (!status.isFatal() && !isDone()) {
    const tJZTimeAbsolute now = tGUFSysInfo::getTime();
    // fraction counts units of 2^-64 s, and its difference may be negative: from 10.75 s to 12.25
    // s gives 2 + (0.25 - 0.75) = 1.5.
    const f64 elapsed = static_cast<f64>(now.seconds - start.seconds) + (static_cast<f64>(now.fraction) - static_cast<f64>(start.fraction)) * 0x1p-64;
    if (timeout >= 0.0 && elapsed >= timeout)
      status.setCode(kTimeIsUp, "kvrvtfu");
    else
      tThreadUtility::sleep(1);
  }
}

void tHostTask::getTargetName(tWString& name, tStatus2& status) {
  if (!status.isFatal()) taskObject.getHostName(name);
}

// The session is made on first use and stays owned by the task, so callers must not release it. A
// null result is not kept, and the next call tries again.
nKVQY100::iStorageSession* tHostTask::getStorageSession(tStatus2& status) {
  tWString host;
  if (!session) session.reset(nKVQY100::tStorageSessionBuilderAndBroker::getSession(nKVQY100::tURL(taskObject.getHostName(host)), status));
  return session.get();
}
void tHostTask::getDeviceExperts(tVector<nKVVIQ200::iDeviceExpertAccessor*>& experts, tStatus2& status) {
  if (status.isFatal()) return;
  for (const tTaskDevice& device : channels.getDevices())
    if (!device.parent) experts.push_back(device.expert);
  experts.checkAllocation(status);
}
// Adds one entry for each device without a parent, in the same order as getDeviceExperts.
void tHostTask::getTimingExperts(tVector<iTimingExpert*>& experts, tStatus2& status) {
  if (status.isFatal()) return;
  for (const tTaskDevice& device : channels.getDevices())
    if (!device.parent) experts.push_back(objectCast<iTimingExpert>(device.expert->queryExpertInterface(classOf<iTimingExpert>(), status), status));
  experts.checkAllocation(status);
}
}
