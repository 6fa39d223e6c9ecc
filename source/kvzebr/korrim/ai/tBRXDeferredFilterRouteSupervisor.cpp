#include "tBRXDeferredFilterRouteSupervisor.h"
#include "engineQueries.h"
#include "owned.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXDeferredFilterRouteSupervisor);

namespace nKVOVR100 {
using nKVDUZ220::tTerminalUtilitiesFactory;

void tBRXDeferredFilterRouteSupervisor::findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) {
  filters = lookup.getPrimitiveSupervisor(settings.filterID, status);
  timingEngine = lookup.getPrimitiveSupervisor(settings.timingEngineQueryID, status);
}

tVector<u32> tBRXDeferredFilterRouteSupervisor::findTerminalCodes(tStatus2& status) const {
  const u16 engine = askEngine(timingEngine, kTimingEngineQuery, status);
  const tTerminals terminals(tTerminalUtilitiesFactory::createTerminalUtilities(status));
  tVector<u32> codes;
  for (tWString terminal : settings.terminals) {
    if (const std::size_t place = terminal.find(u'?'); place != tWString::npos)
      terminal.replace(place, 1, nameEngine(kTimingEngineQuery, engine, status));
    terminal.checkAllocation(status);
    if (status.isFatal()) break;
    tGUID device;
    tNString localName;
    terminals->resolveTerminal(terminal, settings.device, device, localName, status);
    codes.push_back(terminals->getLineKey(device, localName, status));
  }
  codes.checkAllocation(status);
  return codes;
}

void tBRXDeferredFilterRouteSupervisor::write(const tVector<u32>& terminalCodes, tStatus2& status) {
  constexpr u32 kWriteRoutes = 0x73746348;
  if (status.isFatal()) return;
  tVector<u32> pairs;
  for (std::size_t i = 0; i < terminalCodes.size(); ++i) {
    pairs.push_back(terminalCodes[i]);
    pairs.push_back(settings.filterLines[i]);
  }
  pairs.checkAllocation(status);
  tControlTarget(filters).send(kWriteRoutes, std::tuple(static_cast<u32>(terminalCodes.size()), pairs), status);
}

void tBRXDeferredFilterRouteSupervisor::writeRoutes(tControlBlock*, tControlBlock*, tStatus2& status) {
  if (settings.terminals.size() != settings.filterLines.size()) status.setCode(kStatusUnexpected, "kvovru");
  write(findTerminalCodes(status), status);
}

void tBRXDeferredFilterRouteSupervisor::clearRoutes(tControlBlock*, tControlBlock*, tStatus2& status) {
  const tVector<u32> none(settings.filterLines.size(), kAllOnes);
  none.checkAllocation(status);
  write(none, status);
}
}
