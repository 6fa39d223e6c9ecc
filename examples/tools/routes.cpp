// A configuration tool: looks for a terminal, and connects it to another without a task.
#include <kvovru.h>
#include <kvsimulated.h>

#include <cstdio>

struct tTerminalSearch : iTerminalCallback {
  void takeTerminal(const tNString& name, tStatusRecord&) override { hasPFI0 |= name == "/Dev1/PFI0"; }
  bool hasPFI0 = false;
};

int main() {
  tStatusRecord status;  // after an error the next calls do nothing
  tJZGUID device;
  status.code = addSimulatedDevice("Dev1", 0x7941, &device);
  tTerminalSearch search;
  queryDUZTerminals(0, &search, &status);

  const uint32_t session = createRoutingSession(&status);
  uint32_t route = 0;
  addRouteWithGUID(session, &device, "PFI0", &device, "te0/StartTrigger", 0, &route, &status);
  commit(session, &status);
  std::printf("Dev1 %s PFI0, which now leads to te0/StartTrigger, status %d\n", search.hasPFI0 ? "has" : "lacks", status.code);
  destroyRoutingSession(session, &status);  // takes the route down
  return status.code < 0;
}
