/*
 * Configures a module's processor, line directions and share of the chassis lines, and puts them
 * into effect in one pass. The settings are filled and committed to the runtime's host first; then
 * the runtime starts, loads the processor, connects the routes, commits the line primitives and
 * applies the lines. The parts refer to each other by primitive ID, so the processor and its misc
 * part must exist before the directions are filled. One status runs through all steps.
 */
#include "moduleLines.h"
#include "digitalSettings.h"
#include "lookups.h"
#include "nString.h"
#include "tModuleProcessor.h"
#include "tRouteSet.h"
#include "tRuntimeHolder.h"

namespace nKVOVR100 {
using namespace nKVWAJ100;

namespace {
enum tLineRequest : u32 { kApplyLines = 463 };

void fillDirections(tBRXCartridgeDIODirectionSettings& settings, const tDeviceIdentity& module, const tModuleProcessor& processor) {
  constexpr u32 kLinesPerPort = 8;
  u32 shift = 0;
  for (const tPortRecord& port : module.product->digital->ports) {
    // Each port takes 8 bits however few lines it has: 4 output lines followed by 8 input lines
    // give an outputMask of 0xF and an inputMask of 0xFF00. The shift is done in 64 bits because a
    // port of 32 lines would overflow a u32.
    const u64 lines = ((u64{1} << port.lineCount) - 1) << shift;
    (port.direction == tPortDirection::kOutput ? settings.outputMask : settings.inputMask) |= static_cast<u32>(lines);
    shift += kLinesPerPort;
  }
  // Copied after the loop, when both masks are complete.
  settings.undrivenMask = settings.inputMask;
  settings.drivenMask = settings.outputMask;
  settings.miscID = processor.misc.getPrimitiveID();
  settings.processorID = processor.processor.getPrimitiveID();
  settings.userCode = kRuntimeUser;
  settings.device = module.device;
}

void compileRoutes(tRouteSet& routes, iSettingsHost* host, const tDeviceIdentity& module, tStatus2& status) {
  const tTerminals terminals = openTerminals(host, status);
  if (status.isFatal()) return;
  const tSlot slot = slotOf(module.slotIndex, *module.carrier->chassis, status);
  const auto nameTerminal = [&](const char* signal) { return slotTerminal(*terminals, module.parent, slot, signal, status); };
  // Named once because it joins two routes: software drives this terminal, and from there the
  // pulse goes on, inverted, to the module's sample clock.
  const tCIWString convertPulse = nameTerminal("ConvertPulse");
  routes.initialize(host, module, status);
  routes.compile(0, {.source = u"Software", .destinations = {convertPulse}}, status);
  routes.compile(1, {.source = convertPulse, .destinations = {u"dio/SampleClock"}, .modifiers = kInvertSignal}, status);
  routes.compile(2, {.source = nameTerminal("PicoBlaze"), .destinations = {nameTerminal("Timer")}}, status);
}
}

void setUpModuleLines(const tGUID& device, const tNString& hostName, tStatus2& status) {
  tWString wideName, user;
  convertAsciiToWideString(hostName, wideName, status);
  const tDeviceIdentity module = identifyDevice(device, wideName, status);
  // The status comes first, since the product can be read only after the module was identified.
  // Leaving here means that no runtime was made.
  if (status.isFatal() || !module.product->digital || module.product->digital->ports.empty() || !module.product->processor) return;
  widenString(module.product->name, user, status);

  tRuntimeHolder runtime(hostName, status);
  tModuleProcessor processor;
  processor.initialize(runtime.getHost(), module, module.product->processor->firmware, status);
  if (module.product->processor->bus) processor.addBus(user, status);
  processor.addMisc(status);
  processor.addWatchdogManager(status);
  // The check above guarantees a first port.
  const bool isSerial = module.product->digital->ports[0].kind == tPortKind::kSerial;
  constexpr u32 kParallelCount = 18;
  processor.misc.getSettings().kindCount = isSerial ? getCartridgeKindCount(module.product->processor->kind, status) : kParallelCount;

  tSettingsManager<tBRXCartridgeDIODirectionSettings> directions;
  directions.initialize(runtime.getHost(), device, {"nKVOVR100::tBRXCartridgeDIODirectionSupervisor", kLineDirectionKind}, status);
  fillDirections(directions.getSettings(), module, processor);
  tSettingsManager<tBRXChassisImmedDigSettings> lines;
  // These settings belong to the parent chassis, with the slot index telling its modules apart,
  // while the identifier below names the module itself.
  lines.initialize(runtime.getHost(), module.parent, {nKVJWR100::kImmedDigPrimName, kSerialLinesKind, static_cast<i32>(module.slotIndex)}, status);
  lines.getSettings().identifier = tGeneralIdentifier(device, nKVJWR100::kImmedDigPrimName, 0, status);
  lines.getSettings().user = directions.getSettings().user = user;
  lines.getSettings().userCode = kRuntimeUser;
  const tChassisRecord& chassis = *module.carrier->chassis;
  lines.getSettings().chassis = {chassis.slotCount, chassis.segmentCount, chassis.slotsPerSegment};
  directions.commit(status, kUpdateFlagClear);
  lines.commit(status, kUpdateFlagClear);
  tRouteSet routes;
  compileRoutes(routes, runtime.getHost(), module, status);
  processor.commit(status, kUpdateFlagClear);

  runtime.start(status);
  runtime.begin(processor.getLoadOperations(), processor.getUnloadOperations(), status);
  nKVVIQ200::tItemList<tControlOperation> connect, disconnect;
  routes.addCommitControlOperations(connect, status);
  routes.addUncommitControlOperations(disconnect, status);
  runtime.begin(connect.items, disconnect.items, status);
  for (const u32 id : {directions.getPrimitiveID(), lines.getPrimitiveID()}) runtime.begin({{id, kControlCommit}}, {{id, kControlUncommit}}, status);
  // Comes last, when the lines have been committed to the running runtime.
  runtime.perform({{lines.getPrimitiveID(), kApplyLines}}, status);
  // Reached after a failure too, as nothing returns once the runtime exists.
  runtime.stop(status);
}
}
