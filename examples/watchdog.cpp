// Tells a device to pull the output of a counter low when it hasn't heard from this program for half a second. Then falls silent.
#include "example.h"
#include "kvqyai/watchdog.h"
#include "kvviq/iDeviceExpert.h"
using namespace nExample;

int main() {
  tHost host;
  host.network.addDevice(u"Rig", kOVP4420);
  host.network.open(host.status);

  tTask* created = nullptr;
  MAPICreateWatchdogTask(created, u"", u"Rig", u"", host.status);
  tUserTask watchdog(created, host.status);
  setTaskDeviceAttribute<f64>(watchdog.task, {}, kWatchdogTimeout, 0.5, host.status);
  watchdog.set(kWatchdogCounterState, kLow, {u"Rig/_ctr0"});
  watchdog.start();

  auto* actions = watchdog.query<nKVVIQ200::iWatchdogExpert>();
  const bool goesLow = watchdog.get(kWatchdogCounterState, {u"Rig/_ctr0"}) == kLow;
  if (host.status.isFatal() || !goesLow) return host.finish(false);
  std::printf("The watchdog runs: after 0.5 s of silence it pulls the output of Rig/_ctr0 low.\n");

  const auto hasExpired = [&] {
    u32 answer = 0;
    getTaskDeviceAttribute(watchdog.task, {}, kWatchdogExpired, answer, host.status);
    return answer != 0;
  };
  constexpr f64 kPeriod = 0.25;  // s
  for (int i = 0; i < 8; ++i) {
    host.network.passTime(kPeriod);            // a simulated device keeps no time of its own
    actions->watchdogControl470(host.status);  // feeds it
  }
  const bool whileFed = hasExpired();
  host.network.passTime(2 * kPeriod);
  const bool afterSilence = hasExpired();
  actions->watchdogControl471(host.status);  // clears the expiration
  const bool onceCleared = hasExpired();

  const auto tell = [](bool answer) { return answer ? "yes" : "no"; };
  std::printf("Has it expired? Fed for 2 s: %s. After 0.5 s of silence: %s. Once that is cleared: %s.\n", tell(whileFed), tell(afterSilence),
              tell(onceCleared));
  return host.finish(!whileFed && afterSilence && !onceCleared);
}
