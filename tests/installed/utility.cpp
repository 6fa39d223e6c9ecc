// A configuration tool: makes a route without a task, lists terminals and asks a bank what it is.
#include <kvovru.h>

#include <cstdio>

struct tTerminalSearch : iTerminalCallback {
  void takeTerminal(const tNString& name, tStatusRecord&) override { hasPFI0 |= name == "/Orvel1/PFI0"; }
  bool hasPFI0 = false;
};

int main() {
  tStatusRecord status;
  const uint32_t session = createRoutingSession(&status);
  uint32_t route = 0;
  addRoute(session, u"/Orvel1/PFI0", u"/Orvel1/te0/StartTrigger", 0, &route, &status);
  commit(session, &status);
  tTerminalSearch search;
  queryDUZTerminals(0, &search, &status);
  uncommit(session, &status);
  destroyRoutingSession(session, &status);

  uint8_t product[2] = {};
  const int32_t eepromStatus = readEEPROM_MultiByte("Orvel1Bank", 6, product, 2);
  std::printf("route %#x, status %d; product %02X%02X, status %d\n", route, status.code, product[0], product[1], eepromStatus);
  return route && search.hasPFI0 && !status.code && !eepromStatus && product[0] == 0x79 && product[1] == 0x40 ? 0 : 1;
}
