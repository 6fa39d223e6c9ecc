// Loaded in front of a program, gives it a network device "Orvel1" with its only bank, "Orvel1Bank".
#include "kernel/tSimulatedHardware.h"

static const auto& hardware = []() -> auto& {
  auto& created = *new nHostTest::tSimulatedHardware;  // as long as the process
  nHostTest::renameObject(created.addDevice(u"Orvel1", 0x7941).banks[0], u"Orvel1Bank");
  return created;
}
();
