#include "kvgufu/iThread.h"
#include "kvgufu/sync.h"
#include "synchronizationSettings.h"
#include "tSupervisor.h"
#include "tSyncDomainCoordinator.h"

namespace nKVOVR100 {
using nKVWAJ100::iPrimitiveSupervisor;

// Asks about once a second whether a sync domain is coherent. When it is not, tells one primitive and ends.
// While it runs, only the stop flag is shared with the host's threads.
class tBRXChassisSyncMonitorThread : private iThread {
 public:
  tBRXChassisSyncMonitorThread(const tWString& domainURI, bool isCoherent, iPrimitiveSupervisor* watched)
      : domainURI(domainURI), isCoherent(isCoherent), watched(watched) {}
  ~tBRXChassisSyncMonitorThread() override {
    tStatus2 dropped;  // nobody is left to hear of it
    stop(dropped);
  }
  tBRXChassisSyncMonitorThread(const tBRXChassisSyncMonitorThread&) = delete;
  tBRXChassisSyncMonitorThread& operator=(const tBRXChassisSyncMonitorThread&) = delete;

  void start(tStatus2& status);  // once
  void stop(tStatus2& status);   // whatever the status holds: waits for the thread and gives its errors; not running: -50150

 private:
  static constexpr u32 kSyncLostRequest = 1200;
  static constexpr u32 kTurnMilliseconds = 20, kTurnsPerQuery = 51;  // short turns let a stop return soon
  u32 run() override;

  const tWString domainURI;
  bool isCoherent;
  iPrimitiveSupervisor* const watched;  // null: nobody hears of a loss
  tSyncAtomicU32 isStopping;
  iThreadController* controller = nullptr;
  tStatus2 threadStatus;
};

// Has the sync domain of a chassis watched from the start of a task to its stop. It has no `abort`: that comes from any thread,
// and the task's own stop follows it.
class tBRXChassisSyncMonitorSupervisor : public iPrimitiveSupervisor {
 public:
  void initialize(const nKVWAJ100::iPrimitiveSettings& newSettings, tObject*, tStatus2& status) override { updateSettings(newSettings, status); }
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& newSettings, tStatus2& status) override;
  void connect(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override;
  void disconnect(tStatus2& status) override;
  void control(u32 code, tControlBlock*, tControlBlock*, tStatus2& status) override;

 private:
  tBRXChassisSyncMonitorSettings settings;
  iPrimitiveSupervisor* watched = nullptr;
  std::unique_ptr<tBRXChassisSyncMonitorThread> thread;  // of the latest start
};
}
KV_REGISTER_CLASS(nKVOVR100::tBRXChassisSyncMonitorSupervisor);

namespace nKVOVR100 {
void tBRXChassisSyncMonitorThread::start(tStatus2& status) {
  domainURI.checkAllocation(status);
  if (controller) status.setCode(kStatusUnexpected, "kvovru");
  if (!status.isFatal()) controller = tThreadControllerFactory::create({.body = this}, status.getCodePointer());
}

void tBRXChassisSyncMonitorThread::stop(tStatus2& status) {
  isStopping = 1;
  if (!controller) {
    status.setCode(kStatusUnexpected, "kvovru");
    return;
  }
  controller->waitForCompletion(tLocalStatus(status).getCodePointer());
  tThreadControllerFactory::destroy(std::exchange(controller, nullptr), tLocalStatus(status).getCodePointer());
  status.merge(threadStatus);
}

u32 tBRXChassisSyncMonitorThread::run() {
  for (u32 turn = 1; isCoherent; ++turn) {
    if (isStopping) return 0;
    if (turn % kTurnsPerQuery == 0) isCoherent = nKVOVX100::tSyncDomainCoordinator::isSyncDomainCoherent(domainURI, threadStatus);
    if (isStopping || threadStatus.isFatal()) return 0;  // a query that failed tells nothing of the domain
    if (isCoherent) tThreadUtility::sleep(kTurnMilliseconds);
  }
  if (watched) watched->control(kSyncLostRequest, nullptr, nullptr, threadStatus);
  return 0;
}

void tBRXChassisSyncMonitorSupervisor::updateSettings(const nKVWAJ100::iPrimitiveSettings& newSettings, tStatus2& status) {
  const auto* own = objectCast<const tBRXChassisSyncMonitorSettings>(&newSettings, status);
  if (!own) return;
  settings = *own;
  settings.checkStatus(status);
}

void tBRXChassisSyncMonitorSupervisor::connect(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) {
  if (!status.isFatal()) watched = lookup.getPrimitiveSupervisor(settings.watchedID, status);
}

void tBRXChassisSyncMonitorSupervisor::disconnect(tStatus2&) {
  thread.reset();  // it would call a supervisor that is gone
  watched = nullptr;
}

void tBRXChassisSyncMonitorSupervisor::control(u32 code, tControlBlock*, tControlBlock*, tStatus2& status) {
  if (code == nKVWAJ100::kControlStart) {
    thread.reset(newObject<tBRXChassisSyncMonitorThread>(status, settings.syncDomainURI, settings.isCoherent != 0, watched));
    if (thread) thread->start(status);
  } else if (code != nKVWAJ100::kControlStop)
    status.setCode(kStatusNotSupported, "kvovru");
  else if (thread)
    thread->stop(status);
}
}
