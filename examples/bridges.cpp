// Sets up two strain gauges of an OV-P4450 as quarter bridges and nulls them: what they read without a load becomes their zero.
#include "example.h"
#include "kvwez/nulling.h"
using namespace nExample;

int main() {
  constexpr f64 kAtRest[] = {0.0012, -0.0007}, kLoad = 0.0005;  // V

  tHost host;
  const auto beam = host.network.addDevice(u"Beam", kOVP4450);
  f64 load = 0;
  for (u32 i = 0; i < 2; ++i) host.network.getModule(beam.banks[0]).inputs[i].signal = [&load, atRest = kAtRest[i]](f64) { return atRest + load; };
  host.network.open(host.status);

  tUserTask task(host.status);
  task.add(u"BeamBank1/ai0:1", kAnalogInput, kStrainGage);
  task.set(kBridgeConfiguration, kQuarterBridge);
  task.set(kBridgeResistance, 350);  // ohms; or 120
  task.set(kExcitationValue, 3);     // volts; or 5
  task.setClock(10000, kFinite, 10);
  nKVWEZ100::tSoftwareBridgeNullCalibration().perform(task.task, task.names, host.status);

  load = kLoad;
  const std::vector<f64> volts = task.read(1);
  if (volts.size() < 2) return host.finish(false);

  bool isRight = true;
  for (u32 i = 0; i < 2; ++i) {
    const f64 zero = task.get(kBridgeInitialVoltage, {task.names[i]});
    std::printf("ai%u has its zero at %.3f mV. Under load it reads %.3f mV, %.3f mV more.\n", i, zero * 1000, volts[i] * 1000,
                (volts[i] - zero) * 1000);
    isRight = isRight && std::abs(zero - kAtRest[i]) < 1e-7 && std::abs(volts[i] - zero - kLoad) < 1e-7;
  }
  return host.finish(isRight);
}
