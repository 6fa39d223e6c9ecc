// One counter of a device's timing engine sends pulses, another counts them.
#include "example.h"
#include "kvqyai/hostTest.h"
using namespace nExample;

int main() {
  tHost host;
  host.network.addDevice(u"Rig", kOVP4420);
  nHostTest::connectLines(u"_Ctr0Out", u"_Ctr1A");  // a simulated cable
  host.network.open(host.status);

  tUserTask counter(host.status), pulses(host.status);
  counter.add(u"Rig/_ctr1", kCounterInput, kCountEdges);
  pulses.add(u"Rig/_ctr0", kCounterOutput, kPulseOutputTicks);
  pulses.set(kPulseFirstTicks, 100);  // a simulated counter sends as many pulses as these ticks

  counter.start();
  const std::vector<f64> before = counter.read(1);
  pulses.start();
  const std::vector<f64> after = counter.read(1);
  if (before.empty() || after.empty()) return host.finish(false);

  std::printf("The counter stands at %g before the pulses and at %g after them.\n", before[0], after[0]);
  return host.finish(before[0] == 0 && after[0] == 100);
}
