/*
 * Gives trigger tests an owner with its own task, attributes and routing, and reads back the
 * routes made in the test world. The constructor sets up the subsystem and both routing managers;
 * a derived rig adds the triggers, and its compile clears old routes before new ones are added.
 * listCommittedRoutes then commits, reads the routes and undoes it all, so one rig can go round
 * many times. The methods share one status, which must be clear when the rig is destroyed.
 */
#pragma once
#include <gmock/gmock.h>
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "chassisTriggers.h"
#include "controlOperations.h"
#include "describeStatus.h"
#include "kvduz/tRouteSpecifier.h"
#include "moduleSettings.h"
#include "tChassisTimeTriggerSubExpert.h"
#include "tDefault.h"
#include "tTestWorld.h"

namespace nHostTest {
using namespace nKVOVX100;

// The routes that are made now: "/Dev1/PFI0 -> /Dev1/ai/StartTrigger", "~>" where it is inverted, and the group that it passes.
inline std::vector<std::string> listRoutes() {
  std::vector<std::string> list;
  for (const nKVDUZ220::tRoute& route : getConnections())
    for (const tCIWString& destination : route.destinations) {
      // A route with several destinations gives one entry for each. The string copies the narrow
      // text before the temporary behind the view is gone.
      list.emplace_back(toNarrow(route.source + (route.signalModifiers == 2 ? u" ~> " : u" -> ") + destination).view());
      if (!route.passthroughTerminalGroupName.empty()) list.back() += std::string(" via ") + route.passthroughTerminalGroupName.c_str();
    }
  return list;
}

// Stands for the timing expert that owns triggers, in a task of its own whose runtime gives it the engine "ai".
struct tTriggerOwner {
  tTriggerOwner(tTestWorld& world, const iAttributeHash& keys) : chassis(identifyDevice(world.chassis, u"", status)) {
    world.hardware.setReply("subsystem", 440, tVector<u8>{2, 0});
    attributes.initialize(&task, keys, status);
    subsystem.initialize(&task, {}, {.supervisor = "subsystem"}, status);
    routing.initialize(&task, {}, {.supervisor = "nKVOVR100::tUnknownTimingEngineDeferredRoutingSupervisor", .where = kInProcess}, status);
    timeRouting.initialize(&task, {}, kTimeTriggerRouting, status);
    // Both routings ask the same subsystem primitive about their source and their destination.
    for (auto* settings : {&routing.getSettings(), &timeRouting.getSettings()})
      settings->sourceQueryPrimitiveID = settings->destinationQueryPrimitiveID = subsystem.getPrimitiveID();
    subsystem.commit(status, 0);
  }
  // A test has to take the errors it expects with takeError or takeCode; one that remains fails it
  // here.
  ~tTriggerOwner() { EXPECT_EQ(describe(status), "0"); }

  template <class K>
  void set(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {
    if (auto* attribute = needAttribute(attributes, key, status)) attribute->setAndCommit(nKVVIQ200::kStateUser, value, status);
  }
  template <class K>
  tValueOf<K> get(tAttributeKey<K> key) {
    return readValue(attributes, key, status);
  }
  std::string takeError() { return describe(std::exchange(status, {})); }
  // Clears the status like takeError, but keeps only the code.
  i32 takeCode() { return std::exchange(status, {}); }

  void clearRoutes() {
    routing.getSettings().clearRouteSpecifiers(status);
    timeRouting.getSettings().clearRouteSpecifiers(status);
  }
  // Commits the task after a compile, and goes back. Gives the routes that it had. `addOperations(code, adder)`: those of the triggers.
  std::vector<std::string> listCommittedRoutes(const std::function<void(u32, tControlOperationAdder&)>& addOperations) {
    const bool isByTime = get(kStartTriggerType) == kTime;
    routing.commit(status, 1);
    // The time routing takes part only when the start type is kTime; otherwise kAllOnes goes into
    // the control list in place of its primitive ID.
    if (isByTime) timeRouting.commit(status, 1);
    task.applyChanges(status);
    iRuntime* runtime = task.getRuntime(status);
    // Checked before the runtime is used. The caller gets an empty list, and the error stays in
    // status.
    if (status.isFatal()) return {};
    runtime->reserve(status);
    if (status.isFatal()) return {};
    const auto perform = [&](u32 code) {
      nKVVIQ200::tItemList<tControlOperation> operations;
      addOperations(code, operations);
      tControlList(operations, status).add(routing, code).add(isByTime ? timeRouting.getPrimitiveID() : kAllOnes, code);
      runtime->performControlOperations(operations.items, status);
    };
    perform(nKVWAJ100::kControlCommit);
    // Has to be read between commit and uncommit, since after the latter no route may be left, as
    // checked below.
    const std::vector<std::string> routes = listRoutes();
    perform(nKVWAJ100::kControlUncommit);
    runtime->unreserve(status);
    EXPECT_THAT(listRoutes(), testing::IsEmpty());
    return routes;
  }

  // Stands first because the initializers of chassis and terminals already write to it; likewise
  // task comes before terminals.
  tStatus2 status;
  const tDeviceIdentity chassis;
  tTaskObject task;
  const tTerminals terminals = openTerminals(&task, status);
  tZEBAttributeMap attributes;
  tSettingsManager<nKVOVR100::tBrindleBatchSettings> subsystem;
  tSettingsManager<tDeferredRoutingSettings> routing, timeRouting;
};

// The three triggers of an analog input task, with the defaults of the family.
struct tHolderRig : tTriggerOwner {
  explicit tHolderRig(tTestWorld& world) : tTriggerOwner(world, kBRXChassisAITimingExpertAttributeHash) {}

  void initialize(bool hasAnalogTriggers, tStatus2& result) {
    attributes.clear();
    // These two belong to the rig and not to the triggers, so they are added again after each
    // clear.
    attributes.add(std::tie(engine, syncRole), result);
    triggers.initialize(
        {&task, &chassis, terminals.get(), &attributes, &modules, &routing, &timeRouting, &filterLines, &filterUsers, hasAnalogTriggers}, result);
    if (const tProductDescriptor* family = findProductDescriptor(0x7945, result))
      applyDefaults(*family, &tAttributeDefaults::timingAI, attributes, result);
  }
  void compile(tStatus2& result) {
    clearRoutes();
    // Starts empty like the routes, so that no filter user of an earlier compile remains.
    filterUsers = {};
    triggers.compile(result);
  }
  // Does not compile, unlike commit in rigs that do both, so compile has to be called first.
  std::vector<std::string> listCommittedRoutes() {
    return tTriggerOwner::listCommittedRoutes([&](u32 code, tControlOperationAdder& adder) { triggers.addControlOperations(code, adder, status); });
  }

  tAttribute<u32> engine{kTimingEngineInUse};
  tAttribute<i32> syncRole{kSyncRole};
  tVector<iTimingExpert*> modules;
  tFilterLines filterLines;
  nKVOVR100::tBRXDeferredFilterRouteSettings filterUsers;
  // Last member, so it is destroyed before the members whose addresses initialize gave it.
  tChassisTriggers triggers;
};
}
