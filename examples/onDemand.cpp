// Reads two thermocouples of an OV-P4420 whenever the program wants to: no clock, one value of each.
#include "example.h"
using namespace nExample;

int main() {
  tHost host;
  const auto oven = host.network.addDevice(u"Oven", kOVP4420);
  auto& inputs = host.network.getModule(oven.banks[0]).inputs;
  inputs[0].signal = [](f64) { return 0.004096; };
  inputs[1].signal = [](f64) { return 0.020644; };
  host.network.open(host.status);

  tUserTask task(host.status);
  task.add(u"OvenBank1/ai0:1", kAnalogInput, kVoltage);
  const std::vector<f64> volts = task.read(1);
  if (host.status.isFatal()) return host.finish(false);

  std::printf("The thermocouples give %.3f mV and %.3f mV.\n", volts[0] * 1000, volts[1] * 1000);
  return host.finish(std::abs(volts[0] - 0.004096) < 1e-7 && std::abs(volts[1] - 0.020644) < 1e-7);
}
