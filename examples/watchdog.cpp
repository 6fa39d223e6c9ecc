// Tells a device to pull the output of a counter low when it hasn't heard from this program for half a second.
#include "example.h"
#include "kvqyai/watchdog.h"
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

  f64 timeout = 0;
  getTaskDeviceAttribute(watchdog.task, {}, kWatchdogTimeout, timeout, host.status);
  const bool goesLow = watchdog.get(kWatchdogCounterState, {u"Rig/_ctr0"}) == kLow;
  if (host.status.isFatal() || !goesLow) return host.finish(false);
  std::printf("The watchdog runs: after %g s of silence it pulls the output of Rig/_ctr0 low.\n", timeout);

  const auto hasExpired = [&] {
    u32 answer = 0;
    getTaskDeviceAttribute(watchdog.task, {}, kWatchdogExpired, answer, host.status);
    return answer != 0;
  };
  const bool atFirst = hasExpired();
  constexpr u32 kHasExpiredRequest = 472;  // the simulated device keeps no time, so it is told what to answer
  host.network.setReply("nKVOVR100::tBRXChassisWatchdogSupervisor", kHasExpiredRequest, 1);
  const bool atLast = hasExpired();

  std::printf("Has the watchdog expired? At first: %s. Once the simulated device pretends that the time is up: %s.\n", atFirst ? "yes" : "no",
              atLast ? "yes" : "no");
  return host.finish(timeout == 0.5 && !atFirst && atLast);
}
