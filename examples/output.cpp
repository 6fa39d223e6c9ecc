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
  host.network.takeWrittenCodes();  // those with which the bring-up has put all outputs at zero

  const std::vector<f64> stairs = {-5, -2.5, 0, 2.5, 5};
  tUserTask task(host.status);
  task.add(u"RigBank1/ao0", kAnalogOutput, kVoltage);
  task.setClock(1000, kFinite, stairs.size());
  task.write(stairs);
  task.start();
  task.stop();

  constexpr f64 kVoltsPerCode = 20.0 / 65536;                 // 16 bits for -10 to 10 V
  const tVector<u16> sent = host.network.takeWrittenCodes();  // each sample fills a word of 32 bits
  bool isRight = sent.size() == 2 * stairs.size();
  for (std::size_t i = 0; isRight && i < stairs.size(); ++i) {
    const auto code = static_cast<i16>(sent[2 * i]);
    std::printf("%4.1f V reach the converter as code %6d.\n", stairs[i], code);
    isRight = std::abs(code * kVoltsPerCode - stairs[i]) < kVoltsPerCode;
  }
  return host.finish(isRight);
}
