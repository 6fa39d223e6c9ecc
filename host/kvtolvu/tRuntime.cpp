#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>
#include "kernelSide.h"
#include "kvwaj/distinctIDs.h"

using nHostTest::tRecordedSettings;
using nHostTest::tRuntimeStep;
using nKVJOXT100::tLocalStatus;
using nKVJOXT100::tStatus2;

namespace nKVWAJ100 {
namespace {
constexpr const char* kComponent = "kvtolvu";

enum tChangeKind { kAdd, kUpdate, kRemove };
struct tChange {
  tChangeKind kind;
  tRecordedSettings content;
};

// Keeps copies of the settings that are added, updated or removed, until a runtime applies them.
class tChangeList : public iRuntimeSpecificationChangeList {
 public:
  void addPrimitiveSettings(const iPrimitiveSettings& settings, const tNString& supervisorClassName, const tEnvironmentID& environment,
                            tStatus2& status) override {
    append({kAdd, {supervisorClassName, environment, settings.getRuntimePrimitiveID(status), 0, copy(settings, status)}}, status);
  }
  void removePrimitiveSettings(u32 runtimePrimitiveID, const tEnvironmentID& environment, tStatus2& status) override {
    append({kRemove, {"", environment, runtimePrimitiveID, 0, nullptr}}, status);
  }
  void updatePrimitiveSettings(const iPrimitiveSettings& settings, const tEnvironmentID& environment, u32 updateFlag, tStatus2& status) override {
    append({kUpdate, {"", environment, settings.getRuntimePrimitiveID(status), updateFlag, copy(settings, status)}}, status);
  }
  void clear(tStatus2& status) override {
    if (!status.isFatal()) changes.clear();
  }
  const tVector<tChange>& getChanges() const { return changes; }

 private:
  static std::shared_ptr<const iPrimitiveSettings> copy(const iPrimitiveSettings& settings, tStatus2& status) {
    if (status.isFatal()) return nullptr;
    std::unique_ptr<nKVVUX100::iCloneable> clone(settings.clone(status));
    const auto* result = nKVVUX100::objectCast<const iPrimitiveSettings>(clone.get(), status);
    if (!result) return nullptr;
    clone.release();
    return std::shared_ptr<const iPrimitiveSettings>(result);
  }
  void append(const tChange& change, tStatus2& status) {
    if (status.isFatal()) return;
    const std::size_t count = changes.size();
    changes.push_back(change);
    if (changes.size() > count && !changes.back().content.supervisorClassName.allocationFailed()) return;
    changes.clearAllocationFailed();
    changes.resize(count);
    status.setCode(kStatusNoMemory, kComponent);
  }

  tVector<tChange> changes;
};
}

iRuntimeSpecificationChangeList* tRuntimeSpecificationChangeListFactory::createChangeList(tStatus2& status) { return newObject<tChangeList>(status); }
void tRuntimeSpecificationChangeListFactory::destroyChangeList(iRuntimeSpecificationChangeList* list, tStatus2&) { delete list; }
}

namespace nKVWAJ110 {
namespace {
using namespace nKVWAJ100;

class tRuntime;
struct tProcess {  // what all runtimes share
  std::mutex lock;
  std::set<tRuntime*> runtimes;
  std::set<u32> primitiveIDs;
  u32 latestPrimitiveID = 0;
  i32 failures[nHostTest::kStepControl + 1] = {};  // for the next step of each kind
};
tProcess& getProcess() {
  static tProcess& process = *new tProcess;  // runtimes end as late as in static destructors
  return process;
}

struct tPhase {  // a way up and its way back
  void (*begin)(iPrimitiveSupervisor& supervisor, iSupervisorLookup& lookup, tStatus2& status);
  void (iPrimitiveSupervisor::*end)(tStatus2& status);
};
constexpr tPhase kPhases[] = {
    {[](auto& supervisor, auto& lookup, auto& status) { supervisor.connect(lookup, status); }, &iPrimitiveSupervisor::disconnect},
    {[](auto& supervisor, auto&, auto& status) { supervisor.prepare(status); }, &iPrimitiveSupervisor::unprepare},
    {[](auto& supervisor, auto&, auto& status) { supervisor.reserve(status); }, &iPrimitiveSupervisor::unreserve}};

struct tPrimitive {
  u32 id = kAllOnes;
  tNString supervisorClassName;
  bool isInKernel = false;
  std::unique_ptr<iPrimitiveSupervisor> supervisor;
};

// Makes a supervisor for each primitive, leads them through their phases, and passes requests on to them.
class tRuntime : public iRuntime {
 public:
  tRuntime() {
    const std::lock_guard guard(getProcess().lock);
    getProcess().runtimes.insert(this);
  }
  ~tRuntime() override {
    const std::lock_guard guard(getProcess().lock);
    getProcess().runtimes.erase(this);
  }

  u32 createRuntimePrimitiveID(tStatus2& status) override {
    tProcess& process = getProcess();
    const std::lock_guard guard(process.lock);
    u32 id = kAllOnes;
    tryAllocating(status, [&] { id = *process.primitiveIDs.insert(process.latestPrimitiveID + 1).first; });
    if (id != kAllOnes) process.latestPrimitiveID = id;
    return id;
  }
  void releaseRuntimePrimitiveID(u32 id, tStatus2& status) override {
    if (status.isFatal()) return;
    const std::lock_guard guard(getProcess().lock);
    getProcess().primitiveIDs.erase(id);
  }

  void applyChangeList(iRuntimeSpecificationChangeList* list, tStatus2& status) override {
    const tStep step(*this, status);
    if (!mayStep(nHostTest::kStepApply, state == kRuntimeNew, status)) return;
    const auto* changes = dynamic_cast<tChangeList*>(list);
    if (!changes) {
      status.setCode(kStatusNullReference, kComponent);
      return;
    }
    std::vector<u32> added;
    for (const tChange& change : changes->getChanges()) {
      if (change.kind == kAdd) add(change.content, status);
      if (change.kind == kUpdate) update(change.content, status);
      if (change.kind == kRemove) remove(change.content.runtimePrimitiveID);
      if (status.isFatal()) break;
      if (change.kind == kAdd) added.push_back(change.content.runtimePrimitiveID);
      record(change);
    }
    if (status.isFatal())
      for (const u32 id : added) remove(id);
  }

  void reserve(tStatus2& status) override {
    const tStep step(*this, status);
    if (!mayStep(nHostTest::kStepReserve, state == kRuntimeNew, status)) return;
    const std::size_t stepCount = std::size(kPhases) * primitives.size();
    std::size_t done = 0;
    while (done < stepCount) {
      kPhases[done / primitives.size()].begin(*primitives[done % primitives.size()].supervisor, *this, status);
      if (status.isFatal()) return takeBack(done, status);
      ++done;
    }
    state = kRuntimeReserved;
  }
  void commit(tStatus2& status) override {
    if (mayStep(nHostTest::kStepCommit, state == kRuntimeReserved, status)) state = kRuntimeCommitted;
  }
  void uncommit(tStatus2& status) override {
    if (state == kRuntimeCommitted && mayStep(nHostTest::kStepUncommit, true, status)) state = kRuntimeReserved;
  }
  void unreserve(tStatus2& status) override {
    const tStep step(*this, status);
    uncommit(status);
    if ((state != kRuntimeNew || isLost) && mayStep(nHostTest::kStepUnreserve, true, status)) takeDown(status);
  }
  u32 getState(tStatus2& status) override { return status.isFatal() || isLost ? kAllOnes : state; }

  void performControlOperation(const tControlOperation& operation, tFixedSizeControlParameterBlock* request, tFixedSizeControlParameterBlock* reply,
                               tStatus2& status) override {
    const tStep step(*this, status);
    if (status.isFatal() || fails(nHostTest::kStepControl, status)) return;
    if (request) request->rewind();
    if (reply) reply->clear();
    if (iPrimitiveSupervisor* supervisor = getPrimitiveSupervisor(operation.runtimePrimitiveID, status))
      supervisor->control(operation.code, request, reply, status);
    else
      status.setCode(kStatusUnexpected, kComponent);
  }
  void performControlOperations(const tVector<tControlOperation>& operations, tStatus2& status) override {
    for (const tControlOperation& operation : operations) performControlOperation(operation, nullptr, nullptr, status);
  }
  void discardControlOperations(tStatus2&) override {}  // a list stops at a failure and leaves nothing behind

  void abort(tStatus2& status) override {
    if (status.isFatal()) return;
    std::unique_lock lock(turnLock);
    isAbortWanted = true;
    if (stepDepth > 0) return;  // the thread that is in a step does it when that ends
    stepDepth = 1;
    stepper = std::this_thread::get_id();
    lock.unlock();
    endStep(status);
  }
  iPrimitiveSupervisor* getPrimitiveSupervisor(u32 runtimePrimitiveID, tStatus2& status) override {
    const auto place = status.isFatal() ? primitives.end() : find(runtimePrimitiveID);
    return place == primitives.end() ? nullptr : place->supervisor.get();
  }

  void takeDown(tStatus2& status) {
    if (state != kRuntimeNew) takeBack(std::size(kPhases) * primitives.size(), status);
    state = kRuntimeNew;
    isLost = false;
  }
  void lose() { isLost = true; }

 private:
  // Supervisors take one call at a time, and `abort` comes from any thread. So threads take turns. An abort never waits for its turn:
  // the step before it may need a lock that the aborting thread holds, such as the configuration's.
  struct tStep {
    tStep(tRuntime& runtime, tStatus2& status) : runtime(runtime), status(status) {
      std::unique_lock lock(runtime.turnLock);
      runtime.turnEnded.wait(lock, [&] { return runtime.stepDepth == 0 || runtime.stepper == std::this_thread::get_id(); });
      runtime.stepper = std::this_thread::get_id();
      ++runtime.stepDepth;
    }
    ~tStep() { runtime.endStep(status); }
    tRuntime& runtime;
    tStatus2& status;
  };
  void endStep(tStatus2& status) {
    std::unique_lock lock(turnLock);
    while (stepDepth == 1 && std::exchange(isAbortWanted, false)) {
      lock.unlock();
      for (std::size_t i = primitives.size(); i-- > 0;) {
        tLocalStatus own(status);
        primitives[i].supervisor->abort(own);
      }
      lock.lock();
    }
    if (--stepDepth == 0) turnEnded.notify_all();
  }

  static bool fails(tRuntimeStep step, tStatus2& status) {
    const std::lock_guard guard(getProcess().lock);
    return status.setCode(std::exchange(getProcess().failures[step], 0), kComponent) && status.isFatal();
  }
  bool mayStep(tRuntimeStep step, bool isAllowed, tStatus2& status) const {
    if (status.isFatal() || fails(step, status)) return false;
    if (isAllowed && (!isLost || step >= nHostTest::kStepUncommit)) return true;
    status.setCode(kStatusUnexpected, kComponent);
    return false;
  }
  void takeBack(std::size_t stepCount, tStatus2& status) {  // the latest step first; one that fails doesn't stop the others
    while (stepCount-- > 0) {
      tLocalStatus own(status);
      (*primitives[stepCount % primitives.size()].supervisor.*kPhases[stepCount / primitives.size()].end)(own);
    }
  }

  std::vector<tPrimitive>::iterator find(u32 id) { return std::ranges::find(primitives, id, &tPrimitive::id); }
  void add(const tRecordedSettings& settings, tStatus2& status) {
    tPrimitive primitive{settings.runtimePrimitiveID, settings.supervisorClassName, false, nullptr};
    i32 unknown = 0;
    const auto supervisorClass = nKVVUX100::tClass::forName(settings.supervisorClassName, unknown);
    checkAllocations(status, settings.supervisorClassName, primitive.supervisorClassName);
    if (status.isFatal()) return;
    if (find(primitive.id) != primitives.end()) {
      status.setCode(kStatusUnexpected, kComponent);
    } else if (!supervisorClass.isEmpty()) {
      primitive.supervisor.reset(nKVVUX100::newInstanceAs<iPrimitiveSupervisor>(supervisorClass, status));
    } else if (settings.environment.first == 1) {
      status.setCode(kStatusNoInterface, kComponent);
    } else if (nHostTest::iKernelDriver* driver = nHostTest::getKernelDriver(status)) {
      primitive.isInKernel = true;
      primitive.supervisor.reset(driver->createSupervisor(settings.supervisorClassName, status));
    }
    if (!primitive.supervisor) {
      status.setCode(kStatusNoInterface, kComponent);
      return;
    }
    primitive.supervisor->initialize(*settings.settings, nullptr, status);
    if (status.isFatal()) return;
    const auto place = primitive.isInKernel ? std::ranges::find(primitives, false, &tPrimitive::isInKernel) : primitives.end();
    primitives.insert(place, std::move(primitive));
  }
  void update(const tRecordedSettings& settings, tStatus2& status) {
    if (iPrimitiveSupervisor* supervisor = getPrimitiveSupervisor(settings.runtimePrimitiveID, status))
      supervisor->updateSettings(*settings.settings, status);
    else
      status.setCode(kStatusUnexpected, kComponent);
  }
  void remove(u32 id) {
    if (const auto place = find(id); place != primitives.end()) primitives.erase(place);
  }
  void record(const tChange& change) {
    tRecordedSettings content = change.content;
    if (change.kind == kUpdate) content.supervisorClassName = find(content.runtimePrimitiveID)->supervisorClassName;
    nHostTest::recordSettings(content);
  }

  std::vector<tPrimitive> primitives;  // those of the kernel side first
  u32 state = kRuntimeNew;
  std::mutex turnLock;  // for the next four; never held during a call
  std::condition_variable turnEnded;
  std::thread::id stepper;
  u32 stepDepth = 0;
  bool isAbortWanted = false;
  std::atomic<bool> isLost = false;
};
}

iRuntime* tRuntimeFactory::createRuntime(const tNString&, tStatus2& status) { return newObject<tRuntime>(status); }

void tRuntimeFactory::destroyRuntime(iRuntime* runtime, tStatus2& status) {
  if (!runtime) return;
  tLocalStatus own(status);
  static_cast<tRuntime*>(runtime)->takeDown(own);
  delete runtime;
}
}

namespace nHostTest {
using nKVWAJ110::getProcess;

void failRuntimeStep(tRuntimeStep step, i32 code) {
  const std::lock_guard guard(getProcess().lock);
  getProcess().failures[step] = code;
}
void loseRuntimes() {
  const std::lock_guard guard(getProcess().lock);
  for (nKVWAJ110::tRuntime* runtime : getProcess().runtimes) runtime->lose();
}
void skipRuntimePrimitiveIDs(u32 last) {
  const std::lock_guard guard(getProcess().lock);
  getProcess().latestPrimitiveID = std::max(getProcess().latestPrimitiveID, last);
}
u32 getRuntimeCount() {
  const std::lock_guard guard(getProcess().lock);
  return static_cast<u32>(getProcess().runtimes.size());
}
u32 getRuntimePrimitiveIDCount() {
  const std::lock_guard guard(getProcess().lock);
  return static_cast<u32>(getProcess().primitiveIDs.size());
}
}
