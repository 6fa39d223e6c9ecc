/*
 * Collects the wishes for a signal route, compiles them into settings with full terminal names,
 * and simulates the connection in a table of the process. The setters of tRouteSpecifier only
 * change its own route; compile, which needs initialize first, hands a qualified copy to the
 * settings manager and logs it for tests. On a commit tRouteSupervisor enters its route in the
 * table unless a line already has another source; uncommit, its destructor or the specifier's
 * release take it out. One mutex guards both the table and the log.
 */
#include "kvduz/tRouteSpecifier.h"
#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include "kvduz/iTerminalUtilities.h"
#include "kvduz/terminals.h"
#include "kvgufu/hostTest.h"
#include "kvjoxt/hardwareErrors.h"
#include "kvjoxt/reportables.h"
#include "kvjoxt/setNamedCode.h"

namespace nKVDUZ220 {
using nKVJOXT100::tStatus2;
using nKVVUX100::tGUID;

namespace {
constexpr const char* kComponent = "kvduz2u";
// Spelled like the class that is registered at the end; renaming one means changing both.
constexpr const char* kSupervisor = "nKVDUZ220::tRouteSupervisor";
const nKVWAJ100::tEnvironmentID kEnvironment(1, 0);

struct tConnection {
  // Only compared to find a supervisor's own entry, not dereferenced.
  const void* maker;  // a supervisor
  tRoute route;
};
struct tRoutes {
  std::mutex lock;
  std::vector<tConnection> connections;
  tVector<tRoute> compiled;  // until a test takes them
};
tRoutes& getRoutes() {
  // Never deleted, so that a supervisor destroyed late, while statics are being torn down, still
  // finds the lock and the table.
  static tRoutes& routes = *new tRoutes;  // used until the process ends
  return routes;
}

// Tells whether the route drives this terminal. One whose signal is there already doesn't.
bool drives(const tRoute& route, const tCIWString& terminal) {
  return route.source != terminal && std::ranges::count(route.destinations, terminal) > 0;
}
bool isLine(const tCIWString& terminal) {
  constexpr std::u16string_view kPrefix = u"PFI";
  // Only the part behind the last slash counts: "/Dev1/PFI3" is a line by its "PFI".
  const std::u16string_view name = terminal.view().substr(terminal.rfind(u'/') + 1).substr(0, kPrefix.size());
  return compareCaseInsensitiveW(name.data(), name.data() + name.size(), kPrefix.data(), kPrefix.data() + kPrefix.size()) == 0;
}

// Refuses a line that has another source. The terminals inside a device aren't checked.
void checkLines(const tRoute& wanted, tStatus2& status) {
  // The caller must hold the lock, as the connections are read here. Several routes may drive one
  // line as long as their source is the same.
  for (const tCIWString& terminal : wanted.destinations) {
    const auto isRival = [&](const tConnection& one) { return one.route.source != wanted.source && drives(one.route, terminal); };
    if (!isLine(terminal) || !drives(wanted, terminal) || std::ranges::none_of(getRoutes().connections, isRival)) continue;
    nKVJOXT100::setNamedCode(status, nKVJOXT100::kHardwareTaken, kComponent, nKVJOXT100::kUsageResource, terminal);
  }
}

// Tells which attribute a failed route has its terminal from.
void nameAttribute(i32 attributeID, tStatus2& status) {
  // -1 stands for no attached attribute.
  if (!status.isFatal() || attributeID == -1) return;
  nKVJOXT100::tStatus2Description description;
  if (const auto* present = status.getDescription()) description = *present;  // names a device that doesn't exist
  // The attribute named first stays, so the order of the calls in compile decides which one is
  // reported.
  if (description.hasReportItem(nKVJOXT100::kUsageProperty)) return;
  // A status of its own, so that trouble with the report item doesn't touch the error being
  // described.
  i32 itemStatus = 0;
  description.addReportItem(nKVJOXT100::kUsageProperty, nKVJOXT100::tPropertyIDReportable(static_cast<u32>(attributeID)), itemStatus);
  status.setDescription(description);
}
}

// Covers the members that allocate; the rest of a route are plain values.
static void checkRoute(const tRoute& route, i32& status) {
  route.source.checkAllocation(status);
  route.destinations.checkAllocation(status);
  route.passthroughTerminalGroupName.checkAllocation(status);
  route.preferredTriggerGroupName.checkAllocation(status);
}

// One route as it goes to the runtime; the specifier makes it at its compile.
class tRouteSettings : public nKVWAJ100::tPrimitiveSettings {
 public:
  void checkAllocation(i32& status) const { checkRoute(route, status); }
  nKVVUX100::iCloneable* clone(i32& status) const override { return cloneObject(*this, status); }
  void writeExternal(nKVVUX100::iObjectWriter& writer, i32& status) const override {
    // The order of the values is a contract with readExternal: device, source, counted
    // destinations, two names, three flags, three attributes, then the base. A change here needs
    // the same one there.
    checkAllocation(status);
    route.defaultDevice.writeExternal(writer, status);
    writer.writeWideString(route.source, status);
    writer.writeU32(static_cast<u32>(route.destinations.size()), status);
    for (const tCIWString& destination : route.destinations) writer.writeWideString(destination, status);
    for (const tNString* name : {&route.passthroughTerminalGroupName, &route.preferredTriggerGroupName}) writer.writeString(*name, status);
    for (const u32 flags : {route.signalModifiers, route.bounceOffPreferredTriggerGroup, route.errorOnIdenticalTerminals})
      writer.writeU32(flags, status);
    for (const i32 attribute : {route.polarityAttribute, route.sourceAttribute, route.destinationAttribute}) writer.writeI32(attribute, status);
    tPrimitiveSettings::writeExternal(writer, status);
  }
  void readExternal(nKVVUX100::iObjectReader& reader, i32& status) override {
    route.defaultDevice.readExternal(reader, status);
    nKVVUX100::readInto(route.source, reader.readWideString(status), status);
    nKVVUX100::readList(
        reader, route.destinations, [&](i32& own) { return tCIWString(reader.readWideString(own)); }, status);
    for (tNString* name : {&route.passthroughTerminalGroupName, &route.preferredTriggerGroupName})
      nKVVUX100::readInto(*name, reader.readString(status), status);
    for (u32* flags : {&route.signalModifiers, &route.bounceOffPreferredTriggerGroup, &route.errorOnIdenticalTerminals})
      nKVVUX100::readInto(*flags, reader.readU32(status), status);
    for (i32* attribute : {&route.polarityAttribute, &route.sourceAttribute, &route.destinationAttribute})
      nKVVUX100::readInto(*attribute, reader.readI32(status), status);
    tPrimitiveSettings::readExternal(reader, status);
    // The route's ID isn't written on its own; it comes from the base and so can be taken over
    // only after the base has been read.
    nKVVUX100::readInto(route.runtimePrimitiveID, getRuntimePrimitiveID(status), status);
    checkAllocation(status);
  }

  tRoute route;  // its terminals with their devices
};

class tRouteSupervisor : public nKVWAJ100::iPrimitiveSupervisor {  // makes and ends the connection
 public:
  // Without this the table would keep an entry whose maker no longer exists, and a later
  // supervisor at the same address would take it for its own.
  ~tRouteSupervisor() override { disconnectRoute(); }
  void initialize(const nKVWAJ100::iPrimitiveSettings& settings, nKVVUX100::tObject*, tStatus2& status) override { updateSettings(settings, status); }
  void updateSettings(const nKVWAJ100::iPrimitiveSettings& settings, tStatus2& status) override {
    // Changes only the stored route. A connection already in the table keeps the former one until
    // the next commit.
    if (const auto* own = nKVVUX100::objectCast<const tRouteSettings>(&settings, status)) route = own->route;
    checkRoute(route, status);
  }
  void control(u32 code, nKVWAJ100::tFixedSizeControlParameterBlock*, nKVWAJ100::tFixedSizeControlParameterBlock*, tStatus2& status) override {
    if (status.isFatal()) return;
    if (code != nKVWAJ100::kControlCommit && code != nKVWAJ100::kControlUncommit) {
      status.setCode(kStatusNotSupported, kComponent);
      return;
    }
    // Taking out the own entry first keeps a repeated commit from adding a second one or meeting
    // its former route as a rival. It must also come before the guard below, because
    // disconnectRoute locks the same mutex, which isn't recursive.
    disconnectRoute();
    if (code == nKVWAJ100::kControlUncommit) return;
    // The table gets a copy, so the supervisor can commit the same route again.
    tRoute made = route;
    checkRoute(made, status);
    const std::lock_guard guard(getRoutes().lock);
    checkLines(made, status);
    tryAllocating(status, [&] { getRoutes().connections.push_back({this, std::move(made)}); });
  }

 private:
  void disconnectRoute() {
    const std::lock_guard guard(getRoutes().lock);
    std::erase_if(getRoutes().connections, [this](const tConnection& one) { return one.maker == this; });
  }
  tRoute route;
};

namespace {
// Shared by the setters: after an earlier fatal status the member stays as it was.
// std::type_identity_t leaves T to be deduced from the member alone, so the value is converted to
// the member's type. Plain members have no checkAllocation, hence the requires.
template <class T>
void keep(T& member, const std::type_identity_t<T>& value, tStatus2& status) {
  if (status.isFatal()) return;
  member = value;
  if constexpr (requires { member.checkAllocation(status); }) member.checkAllocation(status);
}
}

void tRouteSpecifier::initialize(iPrimitiveSettingsManager* settingsManager, tStatus2& status) {
  // Atomic and shared by all specifiers, so that those initialized at the same time on different
  // threads get different IDs.
  static std::atomic<u32> nextID = 0x10000000;  // above all that runtimes give out
  if (!settingsManager) status.setCode(kStatusNullReference, kComponent);
  if (status.isFatal()) return;
  manager = settingsManager;
  // An ID that is already set survives, so initializing again doesn't cut the link to settings
  // added before.
  if (route.runtimePrimitiveID == kAllOnes) route.runtimePrimitiveID = nextID++;
}

void tRouteSpecifier::setDefaultDevice(const tGUID& device, tStatus2& status) { keep(route.defaultDevice, device, status); }
void tRouteSpecifier::setSource(const tCIWString& terminal, tStatus2& status) { keep(route.source, terminal, status); }
void tRouteSpecifier::setSource(const tGUID& device, const tNString& localName, tStatus2& status) {
  // Here the name is completed at once with the given device; a name set without one waits for
  // compile and the default device.
  setSource(getFullTerminalName(toWide(localName), device, status), status);
}
void tRouteSpecifier::setDestination(const tCIWString& terminal, tStatus2& status) { setDestinations({terminal}, status); }
void tRouteSpecifier::setDestination(const tGUID& device, const tNString& localName, tStatus2& status) {
  setDestination(getFullTerminalName(toWide(localName), device, status), status);
}
void tRouteSpecifier::setDestinations(const tVector<tCIWString>& terminals, tStatus2& status) { keep(route.destinations, terminals, status); }
void tRouteSpecifier::setSignalModifiers(u32 modifiers, tStatus2& status) { keep(route.signalModifiers, modifiers, status); }
void tRouteSpecifier::setPassthroughTerminalGroupName(const tNString& name, tStatus2& status) {
  keep(route.passthroughTerminalGroupName, name, status);
}
void tRouteSpecifier::setPreferredTriggerGroupName(const tNString& name, tStatus2& status) { keep(route.preferredTriggerGroupName, name, status); }
void tRouteSpecifier::bounceOffPreferredTriggerGroup(u32 flag, tStatus2& status) { keep(route.bounceOffPreferredTriggerGroup, flag, status); }
void tRouteSpecifier::setErrorOnIdenticalTerminals(u32 flag, tStatus2& status) { keep(route.errorOnIdenticalTerminals, flag, status); }
void tRouteSpecifier::attachAttributeToPolarity(i32 attributeID, tStatus2& status) { keep(route.polarityAttribute, attributeID, status); }
void tRouteSpecifier::attachAttributeToSource(i32 attributeID, tStatus2& status) { keep(route.sourceAttribute, attributeID, status); }
void tRouteSpecifier::attachAttributeToDestination(i32 attributeID, tStatus2& status) { keep(route.destinationAttribute, attributeID, status); }
// Detaching stores the -1 that nameAttribute takes as no attribute.
void tRouteSpecifier::detachAttributeFromPolarity(tStatus2& status) { keep(route.polarityAttribute, -1, status); }
void tRouteSpecifier::detachAttributeFromSource(tStatus2& status) { keep(route.sourceAttribute, -1, status); }

void tRouteSpecifier::compile(tStatus2& status) {
  if (!manager) status.setCode(kStatusNullReference, kComponent);
  if (status.isFatal()) return;
  tRouteSettings settings;
  // Only this copy gets full names. The specifier keeps the names as they were set, so a later
  // compile can complete them with another default device.
  settings.route = route;
  // Checked before the clear, while the copied destinations are still there.
  settings.checkAllocation(status);
  settings.route.destinations.clear();
  settings.setRuntimePrimitiveID(route.runtimePrimitiveID, status);

  settings.route.source = getFullTerminalName(route.source, route.defaultDevice, status);
  if (settings.route.source.empty()) status.setCode(kStatusMissing, kComponent);
  checkTerminal(settings.route.source, status);
  // Done before the destinations are looked at, and followed by a return, so a faulty source is
  // reported with the attribute of the source.
  nameAttribute(route.sourceAttribute, status);
  if (status.isFatal()) return;
  for (const tCIWString& destination : route.destinations) {
    const tCIWString qualified = getFullTerminalName(destination, route.defaultDevice, status);
    checkTerminal(qualified, status);
    if (!qualified.empty()) settings.route.destinations.push_back(qualified);
    // Compares full names, so a short and a long spelling of one terminal count as equal. Without
    // the flag such a destination is accepted, and drives later treats it as needing no
    // connection.
    if (route.errorOnIdenticalTerminals && qualified == settings.route.source) status.setCode(kStatusUnexpected, kComponent);
  }
  settings.route.destinations.checkAllocation(status);
  if (settings.route.destinations.empty()) status.setCode(kStatusMissing, kComponent);
  nameAttribute(route.destinationAttribute, status);
  if (status == kStatusUnexpected) nameAttribute(route.sourceAttribute, status);  // equal ends: whichever the user has named
  settings.checkAllocation(status);

  // The first successful compile adds the settings, later ones replace them. isAdded is set only
  // after success, so a compile after a failed adding tries to add again.
  if (isAdded)
    manager->updatePrimitiveSettings(settings, kEnvironment, 0, status);
  else
    manager->addPrimitiveSettings(settings, kSupervisor, kEnvironment, status);
  if (status.isFatal()) return;
  isAdded = true;
  const std::lock_guard guard(getRoutes().lock);
  nHostTest::addToLog(getRoutes().compiled, settings.route);
}

void tRouteSpecifier::release(tStatus2& status) {
  if (status.isFatal()) return;
  {
    const std::lock_guard guard(getRoutes().lock);
    // The specifier doesn't know its supervisor, so it finds the connections by the ID that went
    // along with the settings.
    std::erase_if(getRoutes().connections, [&](const tConnection& one) { return one.route.runtimePrimitiveID == route.runtimePrimitiveID; });
  }
  // Outside of the locked scope, because a supervisor that ends during the removal takes the same
  // lock in its destructor. The flag is cleared first: a second release asks for nothing, and
  // manager is used only after a successful compile.
  if (std::exchange(isAdded, false)) manager->removePrimitiveSettings(route.runtimePrimitiveID, kEnvironment, status);
}

// There is something to commit only between a successful compile and the release.
bool tRouteSpecifier::expectsCommitControlOperation(tStatus2& status) const { return !status.isFatal() && isAdded; }
nKVWAJ100::tControlOperation tRouteSpecifier::getCommitControlOperation(tStatus2& status) const {
  // After a fatal status the operation is a default one, without this route's ID.
  return status.isFatal() ? nKVWAJ100::tControlOperation() : nKVWAJ100::tControlOperation{route.runtimePrimitiveID, nKVWAJ100::kControlCommit};
}
bool tRouteSpecifier::expectsUncommitControlOperation(tStatus2& status) const { return !status.isFatal() && isAdded; }
nKVWAJ100::tControlOperation tRouteSpecifier::getUncommitControlOperation(tStatus2& status) const {
  return status.isFatal() ? nKVWAJ100::tControlOperation() : nKVWAJ100::tControlOperation{route.runtimePrimitiveID, nKVWAJ100::kControlUncommit};
}
}
KV_REGISTER_CLASS(nKVDUZ220::tRouteSettings);
KV_REGISTER_CLASS(nKVDUZ220::tRouteSupervisor);

namespace nHostTest {
using nKVDUZ220::getRoutes;

tVector<nKVDUZ220::tRoute> takeCompiledRoutes() {
  const std::lock_guard guard(getRoutes().lock);
  // Leaves an empty log, so each compiled route is handed out once.
  return std::exchange(getRoutes().compiled, {});
}
tVector<nKVDUZ220::tRoute> getConnections() {
  const std::lock_guard guard(getRoutes().lock);
  tVector<nKVDUZ220::tRoute> routes;
  // Copies under the lock, so the caller can look at the routes while supervisors go on
  // connecting; unlike the log, the table keeps its entries.
  for (const nKVDUZ220::tConnection& connection : getRoutes().connections) routes.push_back(connection.route);
  return routes;
}
}
