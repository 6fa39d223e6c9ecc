/*
 * Carries the exported routing calls into sessions that one static manager owns. The caller's
 * record becomes a status; for work on an open session `runInSession` then finds it by its handle,
 * holds its lock during one step and lets it go, and the status flows back into the record. Adding
 * a route only names its terminals, while the moves between states are left to the session. The
 * terminal query needs no session: it walks the configured devices and hands their terminals'
 * names to the callback one by one.
 */
#include "exportFrames.h"
#include "kvzodcf/tZODConfiguration.h"
#include "tDeviceIdentity.h"
#include "tRoutingSession.h"

using namespace ::nKVHARLEK_1_0;
using nKVDUZ220::tRouteSpecifier, nKVOVR100::tRoutingSession;

namespace {
nKVOVR100::tRoutingSessionManager sessions;  // its end closes what callers left open

// A handle that can't be had ends the call before the step, with the reason in the status. The
// unlock stands outside the step, so a step may return early.
template <class tStep>
void runInSession(u32 handle, tStatusRecord* record, const tStep& step) {
  runWithRecord(record, [&](tStatus2& status) {
    tRoutingSession* session = sessions.acquireSession<tRoutingSession>(handle, status);
    if (!session) return;
    step(*session, status);
    session->unlock();
  });
}

template <class tNameTerminals>
void addRouteTo(u32 session, u32 modifiers, u32* route, tStatusRecord* record, const tNameTerminals& nameTerminals) {
  runInSession(session, record, [&](tRoutingSession& routes, tStatus2& status) {
    u32 id = 0;
    routes.addRoute(nameTerminals, modifiers, id, status);
    // Written whatever the status says: 0 if no route was made, else its ID, even when naming a
    // terminal failed.
    if (route) *route = id;
  });
}
}

u32 createRoutingSession(tStatusRecord* record) {
  u32 handle = 0;
  runWithRecord(record, [&](tStatus2& status) { handle = sessions.createSession(status); });
  return handle;
}
void destroyRoutingSession(u32 session, tStatusRecord* record) {
  runWithRecord(record, [&](tStatus2& status) { sessions.destroySession(session, status); });
}

void addRoute(u32 session, const tWString& source, const tWString& destination, u32 modifiers, u32* route, tStatusRecord* record) {
  // Set before the session is looked up, so that an unknown handle leaves 0 and not an old number.
  if (route) *route = 0;
  addRouteTo(session, modifiers, route, record, [&](tRouteSpecifier& specifier, tStatus2& status) {
    specifier.setSource(source, status);
    specifier.setDestination(destination, status);
  });
}
void addRouteWithGUID(u32 session, const tJZGUID* sourceDevice, const tNString& source, const tJZGUID* destinationDevice, const tNString& destination,
                      u32 modifiers, u32* route, tStatusRecord* record) {
  addRouteTo(session, modifiers, route, record, [&](tRouteSpecifier& specifier, tStatus2& status) {
    // Both GUIDs are dereferenced below, so a null one has to end the naming here.
    refuseNull(status, sourceDevice, destinationDevice);
    if (status.isFatal()) return;
    specifier.setSource(*sourceDevice, source, status);
    specifier.setDestination(*destinationDevice, destination, status);
  });
}
void removeRoute(u32 session, u32 route, tStatusRecord* record) {
  runInSession(session, record, [&](tRoutingSession& routes, tStatus2& status) { routes.removeRoute(route, status); });
}
void commit(u32 session, tStatusRecord* record) {
  runInSession(session, record, [](tRoutingSession& routes, tStatus2& status) { routes.setState(tRoutingSession::kCommitted, status); });
}
void uncommit(u32 session, tStatusRecord* record) {
  // Stops at `kReserved`, not at `kIdle`: the runtime isn't stopped, and a later commit without
  // new routes needn't start it again.
  runInSession(session, record, [](tRoutingSession& routes, tStatus2& status) { routes.setState(tRoutingSession::kReserved, status); });
}

void queryDUZTerminals(u32 selector, iTerminalCallback* callback, tStatusRecord* record) {
  runWithRecord(record, [&](tStatus2& status) {
    refuseNull(status, callback);
    // The callback runs without the storage's lock.
    tNString hostName = tStorageReader(u"", status)->getHostURL(status).getAsNarrowString();
    if (hostName == "127.0.0.1") hostName.clear();
    auto* configuration = nKVZODCF100::getZODConfigInstanceNoDelay(u"", status);
    if (status.isFatal() || !configuration->getSecondaryStorage(status)) return;
    tVector<tGUID> devices;
    configuration->getDeviceConfiguration().getDevices(devices, 1, status);
    for (const tGUID& device : devices) {
      constexpr u32 kQueryOption = 2;  // the routing library takes two, whose meaning is its own
      tStatus2 dropped;                // a device that doesn't answer has no terminals
      tVector<tNString> names;
      const tCIWString deviceName = configuration->getDeviceConfiguration().getDeviceIdentifier(device, dropped);
      nKVDUZ220::QueryTerminals2(hostName, deviceName, device, selector, kQueryOption, kQueryOption, names, dropped);
      if (dropped.isFatal()) continue;
      for (const tNString& name : names) {
        // Tested before each name: if the callback fails on the second of three, the third isn't
        // delivered, while a mere warning lets the list go on.
        if (status.isFatal()) return;
        tStatusRecord own;
        callback->takeTerminal(name, own);
        mergeRecordIntoStatus(own, status);
      }
    }
  });
}
