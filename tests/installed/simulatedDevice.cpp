// Loaded in front of a program, gives it a network device "Orvel1" with one bank.
#include "kernel/tSimulatedHardware.h"

static const auto& hardware = []() -> auto& {
  auto& created = *new nHostTest::tSimulatedHardware;  // as long as the process
  created.addDevice(u"Orvel1", 0x7941);
  return created;
}
();
