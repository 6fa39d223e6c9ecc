/*
 * Keeps the direction settings of a parallel module's lines and adds the module's control
 * operations to the task's commit and uncommit. A compile stores the masks and commits them, while
 * setTristateLines sends a change straight to the module and stores it afterwards. Both end in
 * storeTristateLines, so the derived masks always follow from the same rule.
 */
#include "tBRXCartridgeParallelDIODirectionSubExpert.h"

#include "runtimeNames.h"
#include "tControlTarget.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;

namespace {
bool canWatchdogTakeOver(const tPortRecord& port) {
  constexpr u32 kDrivenByWatchdog = 3, kLineCount = 8;
  return port.kind == tPortKind::kParallel && port.driveKind == kDrivenByWatchdog && port.lineCount == kLineCount;
}
}

tBRXCartridgeParallelDIODirectionSubExpert::tBRXCartridgeParallelDIODirectionSubExpert(const tLineModule& module, tStatus2& status) : module(module) {
  directions.initialize(&module.task, module.identity.device, {"nKVOVR100::tBRXCartridgeDIODirectionSupervisor", kLineDirectionKind}, status);
  nKVOVR100::tBRXCartridgeDIODirectionSettings& settings = directions.getSettings();
  settings.miscID = module.processor.misc.getPrimitiveID();
  settings.processorID = module.processor.processor.getPrimitiveID();
  settings.userCode = static_cast<i32>(module.task.getDescriptionCode());
  settings.user = module.task.getDescription();
  settings.user.checkAllocation(status);
  settings.device = module.identity.parent;
  settings.hasWatchdog = module.getChassis().watchdog && canWatchdogTakeOver(module.getRecord().ports[0]);
}

void tBRXCartridgeParallelDIODirectionSubExpert::compile(const tLineMasks& masks, tStatus2& status) {
  if (status.isFatal()) return;
  // This returns before any control operation is added, so an unused module takes no part in the
  // commit.
  if (masks.input == 0 && masks.output == 0) return directions.uncommit(status);

  // Tristate alone needs no new reservation of the lines.
  nKVOVR100::tBRXCartridgeDIODirectionSettings& settings = directions.getSettings();
  // The comparison has to come before the assignments below, which overwrite the old masks.
  const bool hasChanged = masks.input != settings.inputMask || masks.output != settings.outputMask || masks.isUnbuffered != settings.isUnbuffered;
  settings.inputMask = masks.input;
  settings.outputMask = masks.output;
  settings.isUnbuffered = masks.isUnbuffered;
  // The driven and undriven masks are derived from the input and output masks, so those must be
  // stored first.
  storeTristateLines(masks.tristate);
  directions.commit(status, hasChanged);

  const tModuleProcessor& parts = module.processor;
  module.atCommit({{directions, kControlCommit},
                   {parts.batch, kControlBatchBegin},
                   {parts.misc, kControlCommit},
                   {parts.processor, kControlCommit},
                   {parts.batch, kControlBatchEnd}},
                  status);
  // Undoes the commit in reverse: the processor, then misc, and the directions last, outside the
  // batch as before.
  module.atUncommit({{parts.batch, kControlBatchBegin},
                     {parts.processor, kControlUncommit},
                     {parts.misc, kControlUncommit},
                     {parts.batch, kControlBatchEnd},
                     {directions, kControlUncommit}},
                    status);
}

void tBRXCartridgeParallelDIODirectionSubExpert::setTristateLines(u32 toTristate, u32 toDrive, tStatus2& status) {
  constexpr u32 kSetDrivers = 282;
  const u32 affected = toTristate | toDrive;
  tControlTarget(&module.task, directions.getPrimitiveID()).send(kSetDrivers, std::tuple(affected, toDrive, affected, toDrive), status);
  if (!status.isFatal()) storeTristateLines((getTristateLines() & ~toDrive) | toTristate);
}

void tBRXCartridgeParallelDIODirectionSubExpert::storeTristateLines(u32 mask) {
  nKVOVR100::tBRXCartridgeDIODirectionSettings& settings = directions.getSettings();
  settings.tristateMask = mask;
  // With inputs 0x0F, outputs 0xF0 and tristate 0x10, the undriven lines are 0x1F and the driven
  // ones 0xE0.
  settings.undrivenMask = settings.inputMask | mask;
  settings.drivenMask = settings.outputMask & ~mask;
}
}
