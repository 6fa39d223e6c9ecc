// Two devices measure as one: naming their channels in one task is enough. They agree on a time, and both start at it.
#include <ctime>
#include "example.h"
#include "kvviq/iDeviceExpert.h"
using namespace nExample;

int main() {
  tHost host;
  for (const char16_t* name : {u"NorthPier", u"SouthPier"}) {
    const auto pier = host.network.addDevice(name, kOVP4410);
    host.network.getModule(pier.banks[0]).inputs[0].signal = [](f64 seconds) { return std::sin(100 * seconds); };  // one wave reaches both
  }
  host.network.open(host.status);

  tUserTask task(host.status);
  task.add(u"NorthPierBank1/ai0, SouthPierBank1/ai0", kAnalogInput, kVoltage);
  task.setClock(10000, kFinite, 1000);
  // Taken before the start, so that the check at the end can tell that the agreed time lay ahead:
  // the first sample must fall in a later whole second.
  const tJZTimeAbsolute before = tGUFSysInfo::getTime();
  task.start();

  tJZTimeAbsolute first;
  if (auto* stamps = task.query<nKVVIQ200::iWaitForValidTimestamp>()) stamps->waitForValidTimestamp(kSampleClockEvent, 10.0, first, host.status);
  const std::vector<f64> volts = task.read(1000);
  if (volts.size() < 2 * 1000) return host.finish(false);

  const std::time_t time = first.seconds - kSecondsFrom1904To1970;
  char text[32] = "";
  std::strftime(text, sizeof text, "%H:%M:%S", std::gmtime(&time));
  f64 worst = 0;
  // Samples of the two channels alternate, so the pair at `i` and `i + 1` was taken at one time
  // and should be equal.
  for (std::size_t i = 0; i < volts.size(); i += 2) worst = std::max(worst, std::abs(volts[i] - volts[i + 1]));
  std::printf("Both devices take their first sample at %s UTC. Their 1000 samples differ by %.1f µV at most.\n", text, worst * 1e6);
  // The last sample is number 999, taken at 999 / 10000 = 0.0999 s, where the signal is sin(100 *
  // 0.0999) = sin(9.99).
  return host.finish(first.seconds > before.seconds && worst < 5e-6 && std::abs(volts.back() - std::sin(9.99)) < 5e-6);
}
