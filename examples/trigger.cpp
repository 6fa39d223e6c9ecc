// Starts a measurement when the signal at the device's PFI0 terminal falls.
#include "example.h"
#include "kvduz/tRouteSpecifier.h"
using namespace nExample;

int main() {
  tHost host;
  const auto hammer = host.network.addDevice(u"Hammer", kOVP4410);
  host.network.getModule(hammer.banks[0]).inputs[0].signal = [](f64 seconds) { return 8 * std::exp(-500 * seconds); };
  host.network.open(host.status);

  tUserTask task(host.status);
  task.add(u"HammerBank1/ai0", kAnalogInput, kVoltage);
  task.setClock(10000, kFinite, 100);
  task.setTiming(kStartTriggerType, kDigitalEdge);
  task.setTiming(kStartTriggerSource, u"PFI0");
  task.setTiming(kStartTriggerEdge, kFalling);
  task.start();

  // Only the simulated network can show the way of the edge through the device. A falling edge is inverted on it.
  bool isWired = false;
  for (const nKVDUZ220::tRoute& route : nHostTest::getConnections()) {
    if (route.source != u"/Hammer/PFI0") continue;
    std::printf("The device leads PFI0 to %s and waits for the edge.\n", toNarrow(route.destinations.front()).c_str());
    isWired = route.destinations.front() == task.getTiming(kStartTriggerTerminal) && route.signalModifiers != 0;
  }

  const std::vector<f64> volts = task.read(100);  // returns once the edge has come; on a simulated device it comes at once
  if (volts.empty()) return host.finish(false);
  std::printf("The blow dies down from %.3f V to %.3f V.\n", volts.front(), volts.back());
  return host.finish(isWired && std::abs(volts.front() - 8) < 1e-5);
}
