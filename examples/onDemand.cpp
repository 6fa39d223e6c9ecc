// Reads two thermocouples of an OV-P4420 whenever the program wants to: no clock, one value of each. A thermocouple only tells how much its tip
// differs from its cold junction, the terminals of the bank. So the sensor there is read, too; the host makes degrees of both.
#include "example.h"
using namespace nExample;

int main() {
  constexpr u32 kFirstColdJunction = 274;  // the input code of "_cjtemp0" in the simulated bank
  constexpr f64 kThermocouples[] = {0.004096, 0.020644}, kColdJunctions[] = {0.612, 0.634};

  tHost host;
  const auto oven = host.network.addDevice(u"Oven", kOVP4420);
  auto& inputs = host.network.getModule(oven.banks[0]).inputs;
  for (u32 i = 0; i < 2; ++i) {
    inputs[i].signal = [=](f64) { return kThermocouples[i]; };
    inputs[kFirstColdJunction + i].signal = [=](f64) { return kColdJunctions[i]; };
  }
  host.network.open(host.status);

  tUserTask task(host.status);
  task.add(u"OvenBank1/ai0:1", kAnalogInput, kThermocouple);
  tWString sensors[2];
  for (u32 i = 0; i < 2; ++i) {
    sensors[i] = task.get(kColdJunctionChannel, {task.names[i]});  // without its bank: "_cjtemp1"
    task.add(u"OvenBank1/" + sensors[i], kAnalogInput, kVoltage);
  }
  const std::vector<f64> volts = task.read(1);
  if (volts.size() < 4) return host.finish(false);

  bool isRight = true;
  for (u32 i = 0; i < 2; ++i) {
    const f64 thermocouple = volts[i], sensor = volts[2 + i];
    std::printf("ai%u gives %.3f mV, and its cold junction %s gives %.1f mV.\n", i, thermocouple * 1000, toNarrow(sensors[i]).c_str(), sensor * 1000);
    const f64 expected = kColdJunctions[sensors[i].back() - u'0'];
    isRight = isRight && std::abs(thermocouple - kThermocouples[i]) < 1e-7 && std::abs(sensor - expected) < 1e-6;
  }
  return host.finish(isRight);
}
