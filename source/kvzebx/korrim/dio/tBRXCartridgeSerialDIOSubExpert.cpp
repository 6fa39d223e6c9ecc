/*
 * Prepares a serial module for a task: it routes the clock to the module, orders the control
 * operations and fills the settings of the bus and misc parts. Timing and direction decide which
 * clock is used and which routes exist. The device expert calls compile before it commits the
 * processor, so the settings written here are part of that commit.
 */
#include "tBRXCartridgeSerialDIOSubExpert.h"

#include "lookups.h"
#include "tPlacedAdder.h"

namespace nKVOVX100 {
using namespace nKVWAJ100;

tBRXCartridgeSerialDIOSubExpert::tBRXCartridgeSerialDIOSubExpert(const tLineModule& module, tStatus2& status) : module(module) {
  routes.initialize(&module.task, module.identity, status);
}

void tBRXCartridgeSerialDIOSubExpert::compile(bool isHardwareTimed, bool isOutput, tStatus2& status) {
  if (status.isFatal()) return;
  compileRoutes(isHardwareTimed, isOutput, status);
  addControlOperations(isHardwareTimed, status);
  fillSettings(status);
}

void tBRXCartridgeSerialDIOSubExpert::compileRoutes(bool isHardwareTimed, bool isOutput, tStatus2& status) {
  using namespace nTerminals;
  enum tRoute : u32 { kToConvertPulse, kToModule, kToTimer, kToActionBitZero, kToActionBitOne };
  // On demand the software signal takes the place of a sample clock; otherwise the direction picks
  // the output or the input clock.
  const tCIWString clock = module.nameChassisTerminal(!isHardwareTimed ? kSoftware : isOutput ? kDOSampleClock : kDISampleClock, status);
  const tCIWString convertPulse = module.nameSlotTerminal("ConvertPulse", status);
  tCIWString moduleClock;
  module.terminals.qualifyTerminal(module.identity.device, "dio/SampleClock", moduleClock, status);

  // This route and the next form a chain: the clock reaches ConvertPulse inverted and goes on from
  // there to the module's SampleClock, which therefore gets the inverted signal too.
  routes.compile(kToConvertPulse, {.source = clock, .destinations = {convertPulse}, .modifiers = kInvertSignal}, status);
  routes.compile(kToModule, {.source = convertPulse, .destinations = {moduleClock}}, status);
  routes.compile(kToTimer, {.source = module.nameSlotTerminal("PicoBlaze", status), .destinations = {module.nameSlotTerminal("Timer", status)}},
                 status);
  // Releasing matters when timing or direction has changed since the last compile, as the old
  // route would otherwise remain. A clocked output has both action bits, a clocked input only
  // ActionBitZero, and use on demand neither.
  const auto routeClockIf = [&](bool isNeeded, tRoute route, const char* signal) {
    if (!isNeeded) return routes.release(route, status);
    routes.compile(route, {.source = clock, .destinations = {module.nameSlotTerminal(signal, status)}}, status);
  };
  routeClockIf(isHardwareTimed, kToActionBitZero, "ActionBitZero");
  routeClockIf(isHardwareTimed && isOutput, kToActionBitOne, "ActionBitOne");
}

// The routes stand around the module's own parts, and with a clock its batch does too. The commit is written from its end to its beginning,
// since each `atCommit` goes in front of the earlier ones.
void tBRXCartridgeSerialDIOSubExpert::addControlOperations(bool isHardwareTimed, tStatus2& status) {
  using nKVJWX100::iDigControlProviderExpert;
  const tModuleProcessor& parts = module.processor;
  // With a clock the finished order is routes, batch begin, misc, bus, processor, batch end.
  if (isHardwareTimed) module.atCommit({{parts.batch, kControlBatchEnd}}, status);
  module.atCommit({{parts.misc, kControlCommit}, {parts.bus, kControlCommit}, {parts.processor, kControlCommit}}, status);
  if (isHardwareTimed) module.atCommit({{parts.batch, kControlBatchBegin}}, status);
  tPlacedAdder inFront(module.operations, &iDigControlProviderExpert::addCommitControlOperation, nKVJWX100::kInFront);
  routes.addCommitControlOperations(inFront, status);

  tPlacedAdder behind(module.operations, &iDigControlProviderExpert::addUncommitControlOperation, nKVJWX100::kBehind);
  routes.addUncommitControlOperations(behind, status);
  if (isHardwareTimed) module.atUncommit({{parts.batch, kControlBatchBegin}}, status);
  // The parts are undone in the reverse of their commit order.
  module.atUncommit({{parts.processor, kControlUncommit}, {parts.bus, kControlUncommit}, {parts.misc, kControlUncommit}}, status);
  if (isHardwareTimed) module.atUncommit({{parts.batch, kControlBatchEnd}}, status);
}

void tBRXCartridgeSerialDIOSubExpert::fillSettings(tStatus2& status) {
  const tProcessorRecord& record = *module.identity.product->processor;
  // The bus record is read field by field below, so a product without one is refused here.
  if (!record.bus) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  // This is the device expert's own processor, not a copy, so what is written here is what it
  // commits later.
  nKVOVR100::tBRXCartridgeSPISettings& bus = module.processor.bus.getSettings();
  const tChassisRecord& chassis = module.getChassis();
  bus.mode = record.bus->mode;
  bus.clockDivisor = record.bus->clockDivisor;
  bus.chipSelect = record.bus->chipSelect;
  bus.pins = record.bus->pins;
  bus.chassis = {chassis.slotCount, chassis.segmentCount, chassis.slotsPerSegment};

  nKVOVR100::tBRXCartridgeMiscSettings& misc = module.processor.misc.getSettings();
  misc.kindCount = getCartridgeKindCount(record.kind, status);
  misc.mode = 0;
}
}
