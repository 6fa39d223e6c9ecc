/*
 * Keeps the change detection settings of a chassis's lanes, and those of all lanes together, in
 * step with a task's masks. `initialize` registers them; `compile` commits the lanes whose masks
 * call for it, uncommits the others and then stores the ID of the common primitive in the device
 * node. `withdraw` undoes this, and `addControlOperations` lists the steps for a change of state.
 * The lanes have to be compiled before `all` is committed, because its settings hold their IDs.
 */
#include "tChangeDetectionLanes.h"

#include "controlOperations.h"
#include "digitalErrors.h"
#include "runtimeNames.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;

void tChangeDetectionLanes::initialize(iTaskFacade* task, const tCDIODeviceCapabilities& capabilities, tCDIODeviceNode& newNode, tStatus2& status) {
  const tGUID& device = capabilities.getDeviceGUID();
  chassis = capabilities.getIdentity().product->chassis;
  node = &newNode;
  if (!tryAllocating(status, [&] { lanes = std::make_unique<tLane[]>(chassis->slotCount); })) return;

  for (u32 index = 0; index < chassis->slotCount; ++index) {
    tLane& lane = lanes[index];
    lane.detection.initialize(task, device, {chassis->changeDetectionSupervisor, kChangeDetectionKind, static_cast<i32>(index)}, status);
    lane.outsideTask.initialize(task, device, {capabilities.getLane(index).supervisor}, status);
    nKVOVR100::tBRXChassisImmedDigSettings& settings = lane.outsideTask.getSettings();
    settings.identifier = tGeneralIdentifier(device, nKVJWR100::kImmedDigPrimName, static_cast<i32>(chassis->firstModulePort + index), status);
    settings.chassis = {chassis->slotCount, chassis->segmentCount, chassis->slotsPerSegment};
  }
  all.initialize(task, device, {"nKVOVR100::tBRXMultiCartridgeChangeDetectionSupervisor", kMultiChangeDetectionKind}, status);
}

void tChangeDetectionLanes::compile(tVector<tChangeMasks> byPort, u32 segment, tStatus2& status) {
  if (status.isFatal()) return;
  // Changes in the other segment arrive on line 0 of this segment's last lane.
  const u32 first = chassis->firstModulePort, lastOfSegment = first + chassis->slotsPerSegment * (segment + 1) - 1;
  // With `firstModulePort` 4 and 8 slots in a segment, segment 0 ends at port 11 and segment 1 at
  // port 19. The line goes into both masks, so it is watched and also reserved like a line outside
  // the task. `byPort` is passed by value, so the change stays in here.
  if (chassis->segmentCount > 1 && lastOfSegment < byPort.size()) {
    byPort[lastOfSegment].first |= 1;
    byPort[lastOfSegment].outsideTask |= 1;
  }

  nKVOVR100::tBRXMultiCartridgeChangeDetectionSettings& settings = all.getSettings();
  // Emptied first because `compileLane` adds the ID of each lane that detects changes.
  settings.moduleIDs = tVector<u32>();
  for (u32 port = first; port < byPort.size() && !status.isFatal(); ++port)
    if (port - first < chassis->slotCount)
      compileLane(lanes[port - first], byPort[port], status);
    else if (byPort[port].first != 0 || byPort[port].second != 0)
      errorOf(sourceFile, kErrorLineCannotDetectChanges).raise(status);
  settings.moduleIDs.checkAllocation(status);
  settings.targetID = node->signalID;
  all.commit(status, kUpdateFlagSet);
  // The node learns of the common primitive only when its commit went well.
  if (status.isFatal()) return;
  node->multiChangeDetectionID = all.getPrimitiveID();
  node->isMultiChangeDetectionCommitted = true;
}

void tChangeDetectionLanes::compileLane(tLane& lane, const tChangeMasks& masks, tStatus2& status) {
  lane.detection.getSettings().firstMask = masks.first;
  lane.detection.getSettings().secondMask = masks.second;
  if (masks.first != 0 || masks.second != 0) {
    lane.detection.commit(status, kUpdateFlagSet);
    all.getSettings().moduleIDs.push_back(lane.detection.getPrimitiveID());
  } else {
    // An earlier compile may have committed this lane.
    lane.detection.uncommit(status);
  }

  lane.outsideTask.getSettings().lineMask = masks.outsideTask;
  if (node->readsBack && masks.outsideTask != 0)
    lane.outsideTask.commit(status, kUpdateFlagClear);
  else
    lane.outsideTask.uncommit(status);
}

void tChangeDetectionLanes::withdraw(tStatus2& status) {
  const std::span<tLane> each = getLanes();
  // Lanes go from last to first, and detection ends on all of them before the reservations are
  // given up.
  for (auto lane = each.rbegin(); lane != each.rend(); ++lane) withdrawAll({&lane->detection}, status);
  for (auto lane = each.rbegin(); lane != each.rend(); ++lane) withdrawAll({&lane->outsideTask}, status);
  withdrawAll({&all}, status);
  node->multiChangeDetectionID = kAllOnes;
  node->isMultiChangeDetectionCommitted = false;
}

void tChangeDetectionLanes::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  const std::span<tLane> each = getLanes();
  // At commit the order is reservations, `all`, then the lanes; at start it is the same without
  // the reservations. With any other code the lanes come before `all`, and three lanes under
  // `kLastLaneFirst` go 2, 1, 0.
  const bool isWayUp = code == kControlCommit || code == kControlStart, goesBackwards = !isWayUp && order == tOrder::kLastLaneFirst;
  tControlList list(adder, status);
  if (code == kControlCommit)
    for (const tLane& lane : each) list.add(lane.outsideTask, code);
  if (isWayUp) list.add(all, code);
  for (std::size_t i = 0; i < each.size(); ++i) list.add(each[goesBackwards ? each.size() - 1 - i : i].detection, code);
  if (!isWayUp) list.add(all, code);
}
}
