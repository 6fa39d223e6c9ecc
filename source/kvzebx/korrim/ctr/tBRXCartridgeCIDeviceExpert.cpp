/*
 * Sets up, verifies and compiles the counters of one module. setUp makes the timing expert and
 * prepares the settings of the subsystem, the counters and the module's program; the other methods
 * use the timing expert unchecked, so setUp has to succeed first. Channels are sorted into
 * counters and status channels as they are made. The analyze methods settle attribute values, then
 * compile gathers the counters' records, the shared level and the arm start in one list and
 * commits it along with the subsystem and the program. Without counters compile does nothing.
 */
#include "tBRXCartridgeCIDeviceExpert.h"
#include "attributeHashes.h"
#include "counterLineCheck.h"
#include "errorCodes.h"
#include "lookups.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeCIDeviceExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;
using nKVOVR100::tCICounterList, nKVVUX100::classOf;

namespace {
constexpr i32 kErrorSharedLevelsDiffer = -209807;
// Used when no counter compares with the level. toLevelCode turns it into 4 << 11 = 8192.
constexpr f64 kUnusedSharedLevel = 4.0;  // V
constexpr u32 kLevelFractionBits = 11;

// Fixed point with the whole volts above the 11 fraction bits. 1.5 V gives 0.5 * 2048 = 1024 for
// the fraction and 1 << 11 = 2048 for the volt, together 3072. The fraction is cut, not rounded.
// Both parts pass through a u16, so the level must not be negative.
u32 toLevelCode(f64 level) {
  return truncateTo<u16>((level - std::trunc(level)) * (1 << kLevelFractionBits)) | u32{truncateTo<u16>(level)} << kLevelFractionBits;
}
}

void tBRXCartridgeCIDeviceExpert::setUp(tStatus2& status) {
  const tProductDescriptor& product = *identity.product;
  // The methods below and the timing expert follow these pointers without asking again, so a
  // product or chassis that lacks one is refused here.
  if (!product.counters || !product.processor || !product.processor->highSpeedBus || !product.timebases || !identity.carrier->chassis)
    status.setCode(kStatusNotSupported, "kvovru");
  if (status.isFatal()) return;
  const auto start = [&](tBRXCartridgeCITimingExpert& expert, tStatus2& own) { expert.initialize(task, identity, *terminals, own); };
  // Must come before initializeSettings, which writes the module's IDs into the timing expert's
  // controller.
  if (!timing.select(product.counters->timingExpert, start, status)) return;
  initializeSettings(status);
  attributes.initialize(task, kBRXCartridgeCIDeviceExpertAttributeHash, status);
  attributes.addAttribute(counterSettingsID, status);
  applyDefaults(product, &tAttributeDefaults::deviceCI, attributes, status);
}

void tBRXCartridgeCIDeviceExpert::initializeSettings(tStatus2& status) {
  const tCounterRecord& record = *identity.product->counters;
  subsystem.initialize(task, identity.device, {record.subsystemSupervisor, kCISubsystemKind}, status);
  subsystem.getSettings().inputSubsystem = tGeneralIdentifier(identity.device, kInputSubsystemKind, 0, status);

  // The misc and processor parts have to exist before their primitive IDs are copied below.
  program.initialize(task, identity, nullptr, status);
  program.addFIFO(status);
  program.addMisc(status);
  program.addHighSpeedBus(status);
  program.processor.getSettings().isWatchdogManaged = identity.carrier->chassis->watchdog != nullptr;

  counterSettings.initialize(task, identity.device, {record.counterSupervisor, kCounterKind}, status);
  counterSettings.getSettings().hasNoOversampling = 0;
  // The counter settings and the timing controller refer to the same misc and processor parts, so
  // both get the same pair of IDs.
  counterSettings.getSettings().module =
      timing.get()->controller.getSettings().module = {.miscID = program.misc.getPrimitiveID(), .processorID = program.processor.getPrimitiveID()};
}

void tBRXCartridgeCIDeviceExpert::setParentExpert(iDeviceExpert* newParent, tStatus2& status) {
  tDeviceExpert::setParentExpert(newParent, status);
  if (status.isFatal()) return;
  // The base class has set the parent by now. The timing expert reads the engine and the timing
  // type through this pointer, and its compile fails with kStatusUnexpected while it is null.
  timing.get()->chassisTiming = objectCast<iTimingExpert>(parent ? parent->queryExpertInterface(classOf<iTimingExpert>(), status) : nullptr, status);
}

tObject* tBRXCartridgeCIDeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  if (status.isFatal()) return nullptr;
  if (wanted == classOf<iTimingExpert>()) return timing.get();
  return isOneOf<iControlProviderExpert, iCapsProvider>(wanted) ? this : nullptr;
}

// Channels.

iChannelExpert* tBRXCartridgeCIDeviceExpert::createChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfigurationItr& place,
                                                           tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  // Counters are numbered from 0: with a counterCount of 4, "ctr3" fits and "ctr4" is refused. The
  // name of a status channel has no number at its end, counts as 0 and passes.
  const u32 counter = getCounterOrLineNumber(getPhysicalName(place.getPhysicalChannelConfigurationRef(), status), status);
  if (!status.isFatal() && counter >= identity.product->counters->counterCount) status.setCode(kErrorChannelListDoesNotFit, "kvovru");
  return tDeviceExpert::createChannel(name, place, status);
}

iChannelExpert* tBRXCartridgeCIDeviceExpert::makeChannel(const tCIWString& name, const nKVVIQ200::tPhysicalChannelConfiguration& place,
                                                         iChannelExpert* parentChannel, tStatus2& status) {
  const tCIWString& physicalName = getPhysicalName(place, status);
  // Both lists are searched before the channel is made, so a physical channel can't be used twice
  // in the module.
  for (const auto* list : {&counters, &statusChannels})
    for (const auto& other : list->getAll())
      if (other->getPhysicalChannelName() == physicalName) refuseUsedInput(tError(kErrorPhysicalChannelInUse), other->name, name, place, status);

  std::unique_ptr<tBRXCartridgeCIChannelExpert> channel(
      newObject<tBRXCartridgeCIChannelExpert>(status, name, task, parentChannel, identity, *terminals, place, status));
  if (status.isFatal()) return nullptr;
  // The kind is known only now, because the constructor looks up the terminal's record. Until the
  // list takes it over, the unique_ptr destroys the channel on failure.
  auto& list = channel->isStatusChannel() ? statusChannels : counters;
  iChannelExpert* added = list.add(std::move(channel), name, status);
  // Counts the counters alone; adding a status channel leaves the number as it was.
  timing.get()->channelCount.setCoercedValue(getCounterCount(), status);
  return added;
}

void tBRXCartridgeCIDeviceExpert::removeChannel(const tCIWString& name, tStatus2& status) {
  // The counters hold a plain pointer to an expression inside the status channel, so it has to be
  // cleared before that channel is destroyed.
  if (statusChannels.find(name))
    for (const auto& counter : counters.getAll()) counter->statusExpression = nullptr;
  statusChannels.remove(name);
  counters.remove(name);
  timing.get()->channelCount.setCoercedValue(getCounterCount(), status);
}

// Verifying.

void tBRXCartridgeCIDeviceExpert::analyzeChannels(tStatus2& status) {
  // Status channels are left out: they have no measurement, and prepare would refuse them.
  for (const auto& counter : counters.getAll()) counter->prepare(status);
  for (const auto* list : {&counters, &statusChannels})
    for (const auto& channel : list->getAll()) channel->tellSlotNumber(status);
  // kAllOnes stands in for the ID while there are no counters, as compile then commits no counter
  // settings.
  counterSettingsID.setCoercedValue(getCounterCount() > 0 ? counterSettings.getPrimitiveID() : kAllOnes, status);
}

void tBRXCartridgeCIDeviceExpert::analyzeTiming(tStatus2& status) {
  const tNamingScope errorsNameTheDevice(identity.device, status);
  for (iDeviceExpert* child : children) child->analyzeTiming(status);
  timing.get()->updateFromChannels(status);
}

void tBRXCartridgeCIDeviceExpert::compile(tStatus2& status) {
  // A status channel alone isn't enough to go on. This return also ensures that compileCounters
  // has at least one counter.
  if (status.isFatal() || getCounterCount() == 0) return;
  const tNamingScope errorsNameTheDevice(identity.device, status);
  // The reference leads into the settings, so the helpers write in place. Emptying the list first
  // keeps the records of an earlier compile from staying in front of the new ones.
  tCICounterList& list = counterSettings.getSettings().list = {};
  compileCounters(list, status);
  list.sharedLevel = toLevelCode(agreeOnSharedLevel(status));
  // Has to run before the next two steps: it finds out whether the arm start comes from one of the
  // module's own lines, which both of them ask.
  timing.get()->compile(status);
  compileArmStart(list, status);
  checkSharedLines(list, timing.get()->isArmStartSourceLocal(), status);
  counterSettings.commit(status, kUpdateFlagClear);
  updateExpressions(status);
  subsystem.commit(status, kUpdateFlagClear);
  commitProgram(status);
}

void tBRXCartridgeCIDeviceExpert::compileCounters(tCICounterList& list, tStatus2& status) {
  const tCounterTiming clock{timing.get()->timingType.getValue(status) == kOnDemand, timing.get()->sampleRate.getValue(status)};
  for (const auto& counter : counters.getAll()) list.counters.push_back(counter->buildCounterRecord(clock, status));
  // The allocation is checked before back() is used. isLast marks the end of the list and belongs
  // to the final record alone.
  list.counters.checkAllocation(status);
  if (!status.isFatal()) list.counters.back().isLast = 1;
}

// The module has one threshold for all its single-ended inputs.
f64 tBRXCartridgeCIDeviceExpert::agreeOnSharedLevel(tStatus2& status) {
  // The first level found is the one the others must equal exactly; counters without a level are
  // passed over. 1.5, none, 1.5 agree on 1.5, while 1.5, none, 2.0 raise an error that carries
  // both values.
  std::optional<f64> agreed;
  for (const auto& counter : counters.getAll()) {
    const std::optional<f64> level = counter->getSharedLevel(status);
    if (!agreed)
      agreed = level;
    else if (level && level != agreed)
      tError(kErrorSharedLevelsDiffer).property(kSharedInputLevel).value(*agreed).property(kSharedInputLevel).value(*level).raise(status);
  }
  return agreed.value_or(kUnusedSharedLevel);
}

// Only what the chassis has pushed counts: without a digital source the list keeps the values of its class.
void tBRXCartridgeCIDeviceExpert::compileArmStart(tCICounterList& list, tStatus2& status) {
  tBRXCartridgeCITimingExpert& own = *timing.get();
  if (isPushed(own.armStartEdge)) list.isArmStartRising = own.armStartEdge.getValue(status) != kFalling;
  // The filter is written only if both its enable and its width were pushed and the enable is set.
  if (isPushed(own.armStartFilterEnable) && isPushed(own.armStartFilterWidth) && own.armStartFilterEnable.getValue(status)) {
    list.armStartFilter = kCodeFilterOn;
    list.armStartFilterCount = toFilterCount(own.armStartFilterWidth.getValue(status), own.getFilterTimebaseRate());
  }
  if (!isPushed(own.armStartSource)) return;
  // A local source is selected by its line number, so a name ending in "PFI3" gives 3. For other
  // sources the code tells just whether the chassis or another module feeds the line.
  if (own.isArmStartSourceLocal())
    list.armStartSelect = getCounterOrLineNumber(own.armStartSource.getValue(status), status);
  else
    list.armStartSelect = own.isArmedByChassis.getValue(status) ? kArmStartByChassis : kArmStartByOtherModule;
}

void tBRXCartridgeCIDeviceExpert::updateExpressions(tStatus2& status) {
  // The status channel goes first, because the counters get a pointer to its new expression.
  // Without such a channel they get null, which also replaces an older pointer.
  iInputExpression* statusExpression = nullptr;
  for (const auto& channel : statusChannels.getAll()) statusExpression = channel->updateInputExpression(status);
  for (const auto& counter : counters.getAll()) {
    counter->statusExpression = statusExpression;
    counter->updateInputExpression(status);
  }
}

void tBRXCartridgeCIDeviceExpert::commitProgram(tStatus2& status) {
  const tProductDescriptor& product = *identity.product;
  program.setFirmware(product.processor->firmware, status);
  nKVOVR100::tBRXCartridgeMiscSettings& misc = program.misc.getSettings();
  misc.kindCount = getCartridgeKindCount(product.processor->kind, status);
  misc.hasNoConverterProgram = misc.isKindNine = 1;
  misc.resolution = product.counters->resolution;
  program.commit(status, kUpdateFlagSet);

  const u32 width = product.counters->sampleWidth;
  nKVOVR100::tBRXCartridgeFIFOSettings& fifo = program.fifo.getSettings();
  fifo.transferKind = nKVOVR100::kHighSpeedTransfer;
  // A status word takes as much room as a sample: at a width of 8, three counters and a status
  // channel make 32 bytes.
  fifo.bytesPerScan = static_cast<u16>((getCounterCount() + statusChannels.getAll().size()) * width);
  // In bits, and 32 at most: a width of 8 gives min(8, 4) * 8 = 32, a width of 2 gives 16.
  fifo.sampleWidth = static_cast<u8>(std::min<u32>(width, sizeof(u32)) * 8);
  program.fifo.commit(status, kUpdateFlagSet);
}

// Running.

void tBRXCartridgeCIDeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  // One of the two timing calls runs: at a commit the timing's operations go ahead of the
  // program's, for other codes they follow them.
  if (code == kControlCommit) timing.get()->addControlOperations(code, adder, status);
  program.addInputOperations(code, adder, status);
  if (code != kControlCommit) timing.get()->addControlOperations(code, adder, status);
}
}
