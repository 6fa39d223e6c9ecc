/*
 * Describes the parts a module's processor needs (batch, processor, buses, FIFO, misc, watchdog
 * manager) as settings registered with a host, and lists the operations that load and unload them.
 * `initialize` comes first, as it stores the host and module and creates the batch whose ID other
 * parts refer to; the add methods then follow as needed. After `commit` has handed over the
 * settings, the lists from `getLoadOperations` and `getUnloadOperations` go to the runtime. A part
 * that was never added is recognized by the ID kAllOnes and left out of those lists.
 */
#include "tModuleProcessor.h"
#include "controlOperations.h"
#include "errorCodes.h"
#include "lookups.h"

namespace nKVHARLEK_1_0 {
using namespace nKVWAJ100;

void tModuleProcessor::initialize(iSettingsHost* newHost, const tDeviceIdentity& newModule, const char* firmware, tStatus2& status) {
  if (status.isFatal()) return;
  host = newHost;
  module = newModule;
  if (!module.product->processor || !module.carrier->chassis) status.setCode(kErrorFirmwareNotInTable, "kvovru");
  if (status.isFatal()) return;
  const tProcessorRecord& names = *module.product->processor;
  batch.initialize(host, {}, {.supervisor = names.batch}, status);
  batch.getSettings().parameter = module.carrier->chassis->batchPeriod;
  processor.initialize(host, module.parent, placeInSlot(names.processor, kProcessorKind), status);
  processor.getSettings().runtimeData.batchID = batch.getPrimitiveID();
  setFirmware(firmware, status);
}

void tModuleProcessor::setFirmware(const char* name, tStatus2& status) {
  const tFirmwareRecord* firmware = findFirmwareByName(name, status);
  if (!firmware) return;
  nKVOVR100::tBRXCartridgeProcessorSettings& settings = processor.getSettings();
  settings.program.assign(firmware->program.begin(), firmware->program.end());
  settings.program.checkAllocation(status);
  settings.jumpInstruction = firmware->instruction;
  settings.jumpAddress = firmware->address;
}

void tModuleProcessor::addBus(const tWString& user, tStatus2& status) {
  if (status.isFatal()) return;
  // The product's own bus; the other overload takes a record from the caller, such as the one for
  // sensor data sheets.
  const tBusRecord* record = module.product->processor->bus;
  if (!record) status.setCode(kStatusNullReference, "kvovru");
  if (record) addBus(*record, user, status);
}

// What both buses tell: the chassis, the batch, and who works with the module.
template <class tBusSettings>
void tModuleProcessor::describeBus(tBusSettings& settings, const tWString& user, tStatus2& status) const {
  const tChassisRecord& chassis = *module.carrier->chassis;
  settings.chassis = {chassis.slotCount, chassis.segmentCount, chassis.slotsPerSegment};
  settings.batchID = batch.getPrimitiveID();
  settings.userCode = kRuntimeUser;
  settings.user = user;
  auto* describing = objectCast<nKVDUZ220::iDescriptivePrimitiveSettingsManager>(host);
  // The host's description steps in when no user is named; a name given by the caller, such as
  // "Orvel LED Control", goes with kRuntimeUser.
  if (user.empty() && describing) {
    settings.userCode = static_cast<i32>(describing->getDescriptionCode());
    settings.user = describing->getDescription();
  }
  settings.user.checkAllocation(status);
}

void tModuleProcessor::addBus(const tBusRecord& record, const tWString& user, tStatus2& status) {
  if (status.isFatal()) return;
  bus.initialize(host, module.parent, placeInSlot(module.product->processor->serialBus, kBusKind), status);
  nKVOVR100::tBRXCartridgeSPISettings& settings = bus.getSettings();
  settings.mode = record.mode;
  settings.clockDivisor = record.clockDivisor;
  settings.chipSelect = record.chipSelect;
  settings.pins = record.pins;
  settings.options = record.options;
  describeBus(settings, user, status);
}

// Once this part has an ID, `getActiveBus` prefers it to the serial bus.
void tModuleProcessor::addHighSpeedBus(tStatus2& status) {
  if (status.isFatal()) return;
  const tHighSpeedBusRecord* record = module.product->processor->highSpeedBus;
  if (!record) {
    status.setCode(kStatusNullReference, "kvovru");
    return;
  }
  constexpr i32 kTransfersSamples = 2;
  highSpeedBus.initialize(host, module.parent, placeInSlot(module.product->processor->fastBus, kHighSpeedInterfaceKind), status);
  nKVOVR100::tBRXCartridgeHSISettings& settings = highSpeedBus.getSettings();
  settings.isEnabled = 1;
  settings.clockDivisor = record->clockDivisor;
  settings.transferMode = kTransfersSamples;
  settings.laneCode = static_cast<i32>(record->laneCode);
  settings.mode = record->mode;
  settings.options = static_cast<i32>(record->options);
  describeBus(settings, u"", status);
}

// `commit` does not include the FIFO, so its settings have to be committed separately.
void tModuleProcessor::addFIFO(tStatus2& status) {
  if (status.isFatal()) return;
  fifo.initialize(host, module.parent, placeInSlot(module.product->processor->fifo, kDataMemoryKind), status);
  fifo.getSettings().runtimeData.batchID = batch.getPrimitiveID();
}

void tModuleProcessor::addMisc(tStatus2& status) {
  if (status.isFatal()) return;
  misc.initialize(host, module.parent, placeInSlot(module.product->processor->miscellaneous, kMiscellaneousKind), status);
  misc.getSettings().runtimeData.batchID = batch.getPrimitiveID();
}

void tModuleProcessor::addWatchdogManager(tStatus2& status) {
  // A chassis without a watchdog is no error; the manager is then simply not set up.
  if (status.isFatal() || !module.carrier->chassis->watchdog) return;
  watchdogManager.initialize(host, {}, {.supervisor = nKVYUDK100::kBRXChassisWatchdogManagerSupervisor}, status);
  watchdogManager.getSettings().runtimeData.device = module.parent;
  watchdogManager.getSettings().primData.interaction = 1;
}

void tModuleProcessor::commit(tStatus2& status, u32 updateFlag) {
  for (tPrimitiveRegistration* part : std::initializer_list<tPrimitiveRegistration*>{&misc, &processor, &getActiveBus(), &batch, &watchdogManager})
    part->commit(status, updateFlag);
}

tPrimitiveRegistration& tModuleProcessor::getActiveBus() {
  // kAllOnes is the ID of a part that was not initialized; with both buses added the high-speed
  // one wins.
  if (highSpeedBus.getPrimitiveID() != kAllOnes) return highSpeedBus;
  return bus;
}

using tStep = std::pair<const tPrimitiveRegistration&, u32>;
// Steps of parts without an ID drop out: when misc was not added, loading is batch begin, bus,
// processor, batch end.
static tVector<tControlOperation> listOperations(std::initializer_list<tStep> steps) {
  tVector<tControlOperation> operations;
  for (const auto& [part, code] : steps)
    if (part.getPrimitiveID() != kAllOnes) operations.push_back({part.getPrimitiveID(), code});
  return operations;
}

tVector<tControlOperation> tModuleProcessor::getLoadOperations() const {
  // Inside the batch the processor comes last, after the bus and misc that are set up for it.
  return listOperations(
      {{batch, kControlBatchBegin}, {bus, kControlCommit}, {misc, kControlCommit}, {processor, kControlCommit}, {batch, kControlBatchEnd}});
}

tVector<tControlOperation> tModuleProcessor::getUnloadOperations() const {
  // Takes the parts back in reverse order, with the batch still opened first and closed last.
  return listOperations(
      {{batch, kControlBatchBegin}, {processor, kControlUncommit}, {misc, kControlUncommit}, {bus, kControlUncommit}, {batch, kControlBatchEnd}});
}

// Start and stop concern the FIFO alone, commit and uncommit go through the batch, and any other
// code adds nothing.
void tModuleProcessor::addInputOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  tControlList list(adder, status);
  if (code == kControlStart) list.add(fifo, kControlPreStart);
  if (code == kControlStop) list.add(fifo, kControlPostStop);
  if (code != kControlCommit && code != kControlUncommit) return;
  list.add(batch, kControlBatchBegin).addNested(code, misc, getActiveBus(), processor);
  // Last inside the batch, and on commit alone; uncommit adds no operation for the FIFO.
  if (code == kControlCommit) list.add(fifo, code);
  list.add(batch, kControlBatchEnd);
}

void setOutputMiscWords(const tProductDescriptor& module, nKVOVR100::tBRXCartridgeMiscSettings& settings, tStatus2& status) {
  if (!module.analogOutput || !module.processor) status.setCode(kStatusNullReference, "kvovru");
  if (status.isFatal()) return;
  const tOutputRecord& output = *module.analogOutput;
  // Exactly one of the two must hold: unipolar alone sets `hasConverterProgram`, bipolar alone
  // clears it, both or neither gives kStatusNotSupported.
  if (output.isUnipolar == output.isBipolar) status.setCode(kStatusNotSupported, "kvovru");
  const u32 kindCount = getCartridgeKindCount(module.processor->kind, status);
  // The settings are written only after the last check, so a failure leaves them unchanged.
  if (status.isFatal()) return;
  settings.kindCount = kindCount;
  settings.hasConverterProgram = output.isUnipolar;
  settings.resolution = output.resolution;
}
}
