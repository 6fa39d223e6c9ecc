// Plays a staircase on an analog output. No device of the family has one, so this takes a module of the tests.
#include "example.h"
#include "testProducts.h"
using namespace nExample;
using nHostTest::tTestProducts;

int main() {
  const tTestProducts products;
  tHost host;
  host.network.addChassis(u"Rig", tTestProducts::kChassis, {tTestProducts::kModule});
  host.network.open(host.status);

  const std::vector<f64> stairs = {-5, -2.5, 0, 2.5, 5};
  tUserTask task(host.status);
  task.add(u"RigBank1/ao0", kAnalogOutput, kVoltage);
  task.setClock(1000, kFinite, stairs.size());
  task.write(stairs);
  task.start();
  task.stop();

  constexpr f64 kVoltsPerCode = 20.0 / 65536;  // 16 bits for -10 to 10 V
  const tVector<u16> codes = host.network.takeWrittenCodes();
  bool isRight = codes.size() == stairs.size();
  for (std::size_t i = 0; isRight && i < stairs.size(); ++i) {
    std::printf("%4.1f V reach the converter as code %6d.\n", stairs[i], static_cast<i16>(codes[i]));
    isRight = std::abs(static_cast<i16>(codes[i]) * kVoltsPerCode - stairs[i]) < kVoltsPerCode;
  }
  return host.finish(isRight);
}
