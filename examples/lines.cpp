// Sets eight digital lines, and reads four of them with another task. No device of the family has lines, so this takes a module of the tests.
#include "example.h"
#include "testLines.h"
using namespace nExample;
using nHostTest::tLineProducts, nHostTest::tTestProducts;

int main() {
  const tTestProducts products;
  const tLineProducts lineProducts;
  tHost host;
  host.network.addChassis(u"Rig", tTestProducts::kChassis, {tLineProducts::kParallelModule});  // has no EEPROM, and needs no bring-up

  {
    tUserTask relays(host.status);
    relays.add(u"RigBank1/port0", kDigitalOutput, kLineOutput);
    relays.write<u32>({0xA5});
  }  // the lines keep their states

  tUserTask contacts(host.status);
  contacts.add(u"RigBank1/port0/line4:7", kDigitalInput, kLineInput);
  const std::vector<u32> states = contacts.read<u32>(1);
  if (states.empty()) return host.finish(false);

  std::printf("The port is set to 0xA5; its upper four lines read 0x%X.\n", states[0]);
  return host.finish(states[0] == 0xA);
}
