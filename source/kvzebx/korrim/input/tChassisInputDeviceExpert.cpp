/*
 * Runs the compile steps and the control sequences that a chassis's analog and counter inputs
 * share. It coordinates the timing, the transfer, the services, the sync watch and the module
 * experts, while a derived class supplies the timing expert and calls the steps. setUpInput has to
 * come first, as it stores the subsystem and the bank and creates the transfer. A compile then
 * goes through beginCompile, chooseTransfer, compileTransfer and commitSettings, and the stream
 * description is filled on the way. addControlOperations lists what must run at each change of
 * state.
 */
#include "tChassisInputDeviceExpert.h"
#include "runtimeNames.h"
#include "errorCodes.h"
#include "numbers.h"

namespace nKVOVX100 {
using nKVVUX100::classOf;

void tChassisInputDeviceExpert::setUpInput(tPrimitiveRegistration& newSubsystem, const tInputSubsystemFields& fields,
                                           const tInputTransferChoice::tRules& rules, tStatus2& status) {
  if (status.isFatal()) return;
  subsystem = &newSubsystem;
  bank = &fields.bank;
  bank->isSimulated = identity.isSimulated;
  bank->hasWatchdog = identity.product->chassis->watchdog != nullptr;
  transfer.emplace(rules, identity, fields).initialize(task, subsystem->getPrimitiveID(), attributes, status);
  services.initialize(task, identity, status);
  syncWatch.initialize(task, identity, {tSyncWatch::kInput}, attributes, status);
  getTiming().initialize({task, identity, *terminals, channels, subsystem->getPrimitiveID(), fields}, status);
}

void tChassisInputDeviceExpert::addChildExpert(iDeviceExpert* child, tStatus2& status) {
  if (!child) status.setCode(kStatusNoInterface, "kvovru");
  if (status.isFatal()) return;
  // The timing interface is looked up before the child is added, so a child without one is refused
  // with nothing to undo.
  auto* timing = objectCast<iTimingExpert>(child->queryExpertInterface(classOf<iTimingExpert>(), status), status);
  if (status.isFatal()) return;
  // The old length is kept so that a failure in either of the next two calls can cut the list back
  // to it.
  const std::size_t count = children.size();
  tDeviceExpert::addChildExpert(child, status);
  getTiming().addModuleTimingExpert(*timing, status);
  if (!status.isFatal()) return;
  children.resize(count);  // the host deletes a child that was refused
  children.clearAllocationFailed();
}

tObject* tChassisInputDeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (isOneOf<iTerminalProviderExpert, iControlProviderExpert, iCapsProvider>(wanted)) return this;
  // The device may have no product yet; the interface for valid timestamps is then not offered.
  const bool keepsTime = identity.product && identity.product->chassis->timeSync;
  const bool isOfTiming =
      isOneOf<iTimingExpert, nKVVIQ200::iSupportedSyncStrategies>(wanted) || (keepsTime && wanted == classOf<nKVVIQ200::iWaitForValidTimestamp>());
  return isOfTiming ? &getTiming() : nullptr;
}

iAttribute* tChassisInputDeviceExpert::queryDeviceAttributePtr(u32 id, tStatus2& status) {
  // Only the sync watch needs the channels' names, so the list is not built for other attributes.
  if (!tSyncWatch::answers(id)) return attributes.getAttributePtr(id, status);
  tVector<tCIWString> names;
  for (const auto& channel : channels.getAll()) names.push_back(channel->name);
  names.checkAllocation(status);
  return syncWatch.queryAttributePtr(id, getTiming(), names, status);
}

void tChassisInputDeviceExpert::analyzeTiming(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  // The order matters: the modules analyze their timing after prepareModules and before the
  // chassis does its own, and the sync watch comes last because it is handed the analyzed timing.
  getTiming().prepareModules(status);
  for (iDeviceExpert* module : children) module->analyzeTiming(status);
  getTiming().analyzeTiming(status);
  syncWatch.analyze(getTiming(), tSyncWatch::behaviorsOf(channels.getAll(), status), status);
}

u32 tChassisInputDeviceExpert::getChannelSlotMask(tStatus2& status) {
  u32 mask = 0;
  // Slot numbers start at 1 and bits at 0: channels in slots 1, 3 and 3 give 1 | 4 = 5, so a slot
  // with several channels appears once.
  for (const auto& channel : channels.getAll()) mask |= bitOf(channel->slotNumber.getValue(status) - 1);
  return mask;
}

void tChassisInputDeviceExpert::beginCompile(const char* subsystemKind, tStatus2& status) {
  if (channels.getAll().empty()) status.setCode(kErrorNoChannels, "kvovru");
  if (status.isFatal()) return;
  tChassisInputChannelExpert::takeBackTransferChoices(channels, status);
  const u32 engine = getTiming().getTimingEngine(status);
  const i32 index = engine == kEngineAI ? 0 : engine == kEngine0 ? 1 : engine == kEngine1 ? 2 : -1;  // as identifiers count; -1: not known
  bank->inputSubsystem = {identity.device, kInputSubsystemKind, index, status};
  bank->identifier = {identity.device, subsystemKind, index, status};
}

void tChassisInputDeviceExpert::chooseTransfer(tScanTransfer& scan, u64 spareSamples, tStatus2& status) {
  if (status.isFatal()) return;
  // choose needs the stream described and its slot mask set. The bytes per scan and the sample
  // width follow only in compileTransfer.
  getTiming().describeStream(transfer->stream, status);
  transfer->stream.slotMask = getChannelSlotMask(status);
  transfer->choose(scan, getTiming().getTimingType(), spareSamples, status);
}

u32 tChassisInputDeviceExpert::compileTransfer(tScanTransfer& scan, u32 bytesPerScan, u32 sampleWidth, tStatus2& status) {
  if (status.isFatal()) return kAllOnes;
  transfer->stream.bytesPerScan = bytesPerScan;
  transfer->stream.sampleWidth = sampleWidth;
  const u32 streamID = transfer->compile(scan, getTiming().getMaximumRate(), status);
  // The channels come after the transfer's compile, so they take the values as it leaves them in
  // scan. Channels that do not count in the scan get them too.
  for (const auto& channel : channels.getAll()) channel->takeScanValues(scan, status);
  return streamID;
}

void tChassisInputDeviceExpert::commitSettings(tStatus2& status) {
  if (status.isFatal()) return;
  // This is written ahead of the commit, so that the bank is complete by then.
  bank->startsWithSampleClock = getTiming().isSampleClockWithoutStartTrigger(status);
  subsystem->commit(status, kUpdateFlagSet);
  getTiming().commitFilterRoutes(status);
  services.compile(getTiming(), status);
  syncWatch.compile(getTiming(), subsystem->getPrimitiveID(), tSyncWatch::behaviorsOf(channels.getAll(), status), tSyncWatch::kInput, status);
}

void tChassisInputDeviceExpert::addTerminals(nKVVIQ200::iItemAdder<const nKVQYEL200::tTerminal*>& adder, u32& changed, tStatus2& status) {
  // Without a chosen transfer there is no terminal to give, and that is reported as an error
  // rather than as an empty list.
  if (transfer && transfer->getChosen())
    transfer->getChosen()->addTerminals(adder, changed, status);
  else
    status.setCode(kStatusUnexpected, "kvovru");
}

void tChassisInputDeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  using namespace nKVWAJ100;
  tControlList list(adder, status);
  tChassisInputTimingExpert& timing = getTiming();
  iDataTransferSubExpert* stream = transfer ? transfer->getChosen() : nullptr;
  // The modules are walked backwards only if the code leads down and the derived class asks for
  // it.
  const auto addModules = [&] { addChildOperations(code, isWayDown(code) && endsModulesBackwards(), adder, status); };

  if (code == kControlCommit) {
    list.add(services, code).add(timing, code);
    addModules();
    list.add(subsystem, code).add(stream, code);
  } else if (code == kControlStart) {
    // The stream starts before the subsystem, so that the first samples already find a running
    // transfer.
    addModules();
    list.add(stream, code);
    addBeforeTimingStarts(list);
    list.add(timing, kControlPreStart).add(subsystem, kControlPreStart);
    // With a start trigger the subsystem only waits; on demand each read takes its own scan.
    if (timing.isSampleClockWithoutStartTrigger(status)) list.add(subsystem, code);
    list.add(syncWatch, code);
  } else if (code == kControlStop) {
    // Here the subsystem, as the source of samples, stops before the stream that carries them; the
    // post-stop steps lie in between.
    list.add(syncWatch, code).add(subsystem, code).add(timing, code);
    list.add(subsystem, kControlPostStop).add(timing, kControlPostStop).add(stream, code);
    addModules();
  } else {
    // The remaining codes go through the same parts as a commit, but in the opposite order, so the
    // stream comes first and the services last.
    list.add(stream, code).add(subsystem, code);
    addModules();
    list.add(timing, code).add(services, code);
  }
}
}
