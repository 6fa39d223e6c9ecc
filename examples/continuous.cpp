// Lets an OV-P4410 measure without end, and takes its samples block by block. None is lost between the blocks.
#include "example.h"
using namespace nExample;

int main() {
  constexpr f64 kRate = 10000;
  constexpr u64 kBlock = 1000;

  tHost host;
  const auto turbine = host.network.addDevice(u"Turbine", kOVP4410);
  host.network.getModule(turbine.banks[0]).inputs[0].signal = [](f64 seconds) { return seconds; };  // rises by a volt each second
  host.network.open(host.status);

  tUserTask task(host.status);
  task.add(u"TurbineBank1/ai0", kAnalogInput, kVoltage);
  task.setClock(kRate, kContinuous, kBlock);
  task.start();

  bool hasNoGap = true;
  for (u64 first = 0; first < 5 * kBlock; first += kBlock) {
    const std::vector<f64> volts = task.read(kBlock);
    if (volts.size() < kBlock) return host.finish(false);
    std::printf("The next %zu samples rise from %.4f V to %.4f V.\n", volts.size(), volts.front(), volts.back());
    for (u64 i = 0; i < kBlock; ++i) hasNoGap = hasNoGap && std::abs(volts[i] - (first + i) / kRate) < 1e-5;
  }
  task.stop();
  return host.finish(hasNoGap);
}
