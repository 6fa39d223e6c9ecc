/*
 * Runs the timing of one module's analog inputs: it picks the sample clock that suits the module,
 * keeps an analog trigger where the product has one, and fills the record of the timing
 * controller. initialize must come first, since it sets the pointers and makes the sample clock
 * that the later steps use. updateFromChannels settles conversion mode, trigger and clock, and
 * compile turns the results into routes and committed settings. Comparators and acquisition values
 * share one controller record, which is committed after both are in.
 */
#include "tBRXCartridgeAITimingExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "controlOperations.h"
#include "kvqyai/utilities.h"
#include "numbers.h"
#include "tBRXCartridgeAnalogTriggerSubExpert.h"
#include "tBRX_DSARefClockCartridgeAISampleClockSubExpert.h"
#include "tBRX_SZEBCartridgeAISampleClockSubExpert.h"
#include "tBRX_ZEBCartridgeAISampleClockSubExpert.h"
#include "tDefault.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAITimingExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;

namespace {
constexpr i32 kErrorModuleTimingNotSaved = -201099;
constexpr u32 kActionBitRoute = 0;
// Stands in the controller's record for a window or timeout that does not exist, as 0 would be a
// real length.
constexpr i64 kNoLimit = -1;

// By these the chassis tells the kinds of modules apart, and those without channels.
constexpr u32 kAlwaysOffered[] = {kSampleTimebaseExports, kReferenceTimebaseSource, kSyncPulseSource, kConvertClockSource, kModuleChannelCount};

// The order of the tests matters: a multiplexed module gets its clock whatever its other records
// say, and the reference clock is looked at only for modules that oversample.
tBRXCartridgeAISampleClockSubExpert* newSampleClock(const tModuleTiming& timing, tStatus2& status) {
  if (timing.input.frontEnd->isMultiplexed) return newObject<tBRX_ZEBCartridgeAISampleClockSubExpert>(status, timing, status);
  if (!timing.limits.oversampling) return newObject<tBRX_SZEBCartridgeAISampleClockSubExpert>(status, timing, status);
  if (timing.timebases.hasReferenceClock) return newObject<tBRX_DSARefClockCartridgeAISampleClockSubExpert>(status, timing, status);
  return newObject<tBRX_DSACartridgeAISampleClockSubExpert>(status, timing, status);
}

i64 toCount(f64 value, tStatus2& status) {
  u64 count = 0;
  nKVQYAI100::f64_convertToU64(value, &count, status);
  return static_cast<i64>(count);
}

// A missing manager becomes null settings, by which the sample clock knows to compile its routes
// at once.
tDeferredRoutingSettings* getSettingsOf(tSettingsManager<tDeferredRoutingSettings>* manager) { return manager ? &manager->getSettings() : nullptr; }
}

tBRXCartridgeAITimingExpert::tBRXCartridgeAITimingExpert() = default;
tBRXCartridgeAITimingExpert::~tBRXCartridgeAITimingExpert() = default;

void tBRXCartridgeAITimingExpert::initialize(iTaskFacade* task, const tDeviceIdentity& newModule, tAIScanlist& newChannels,
                                             iTerminalUtilities& newTerminals, tStatus2& status) {
  if (status.isFatal()) return;
  // Only the addresses are kept, so the module, the channel list and the terminals must outlive
  // this expert.
  module = &newModule;
  channels = &newChannels;
  terminals = &newTerminals;
  slot = slotOf(module->slotIndex, *module->carrier->chassis, status);
  attributes.initialize(task, kBRXCartridgeAITimingExpertAttributeHash, status);
  attributes.add(std::tie(settingsID, channelCount, slowRateLimit, syncRole), status);
  controller.initialize(task, module->device, {module->product->analogInput->timingControllerSupervisor, kInputTimingKind}, status);
  controller.getSettings().hasNoOversampling = !module->product->processor->highSpeedBus;
  actionBitRoute.initialize(task, *module, status);
  clockRoutes.initialize(task, *module, status);
  // The trigger and the sample clock are built on the parts above, so none is made after a
  // failure.
  if (status.isFatal()) return;

  if (module->product->analogInput->analogTrigger) {
    auto* comparator = newObject<tBRXCartridgeAnalogTriggerSubExpert>(status);
    // Owned before it is initialized, so that it is freed with this expert even if its
    // initialization fails.
    analogTrigger.reset(comparator);
    if (comparator) comparator->initialize(task, *module, *channels, *terminals, status);
  }
  const tModuleTiming timing{*task, *module, slot, *terminals, *channels, attributes, controller.getSettings().timing, clockRoutes, slowRateLimit};
  sampleClock.reset(newSampleClock(timing, status));
  // Defaults come last because the sample clock adds its attributes, such as rate and edge, to the
  // map only when it is constructed.
  applyDefaults(*module->product, &tAttributeDefaults::timingAI, attributes, status);
}

void tBRXCartridgeAITimingExpert::setModuleSettingIDs(const nKVOVR100::tModulePrimitivesRecord& ids, tStatus2& status) {
  if (analogTrigger) analogTrigger->setCartridgePrimitiveIDs(ids.miscID, ids.processorID, ids.busID, status);
  controller.getSettings().module = ids;
}

void tBRXCartridgeAITimingExpert::updateChannelCount(tStatus2& status) { channelCount.setCoercedValue(channels->getCount(), status); }

u32 tBRXCartridgeAITimingExpert::getUserADCTimingCode(tStatus2& status) const {
  // The special code tells the caller that the user has set no mode, so that it is not confused
  // with a mode that was requested.
  if (!channels->isADCTimingModeSet(status)) return kNoTimingCode;
  return channels->getADCTimingCode(module->product->analogInput->converter->modes, tAIScanlist::kRequested, status);
}

void tBRXCartridgeAITimingExpert::updateTimebaseDivisor(tStatus2& status) {
  if (!module->product->analogInput->timing->oversampling) return;
  const f64 timebaseRate = readValue(attributes, kSampleTimebaseRate, status), rate = readValue(attributes, kSampleRate, status);
  // Rounded down, so the divided timebase is never slower than the requested rate: 1,000,000 over
  // 300,000 is 3.33 and gives 3.
  if (auto* divisor = needAttribute(attributes, kSampleTimebaseDivisor, status)) divisor->setCoercedValue(floorToU32(timebaseRate / rate), status);
}

void tBRXCartridgeAITimingExpert::updateFromChannels(tStatus2& status) {
  if (status.isFatal()) return;
  if (!channels->isEmpty()) {
    // The mode is chosen first because the analog trigger is compiled with it, and the clock is
    // analyzed only after the trigger has raised no fatal error.
    sampleClock->selectADCTimingMode(status);
    // hasParent stands last as it raises an error: a module without a trigger, or with updates
    // turned off, needs no parent here.
    if (analogTrigger && isTriggerUpdateEnabled && hasParent(status)) {
      analogTrigger->setFiniteAcquisition(readValue(*parent, kSampleMode, status) == kFinite, status);
      analogTrigger->compile(status);
    }
    if (!status.isFatal()) sampleClock->analyze(status);
  }
  // Set on every call, so a module that loses its last channel goes back to all ones.
  settingsID.setCoercedValue(channels->isEmpty() ? kAllOnes : controller.getPrimitiveID(), status);
}

bool tBRXCartridgeAITimingExpert::hasParent(tStatus2& status) const {
  if (!parent) status.setCode(kStatusNoInterface, "kvovru");
  return !status.isFatal();
}

void tBRXCartridgeAITimingExpert::compile(tStatus2& status) {
  if (!hasParent(status)) return;
  if (analogTrigger) analogTrigger->commit(status);
  // The first manager of each pair takes the sample clock's routes, so they are gathered before
  // the commits further down.
  sampleClock->compile({getSettingsOf(deferredRoutes.timingEngine[0]), getSettingsOf(deferredRoutes.syncPulse[0])}, status);

  const u32 engine = readValue(*parent, kTimingEngineInUse, status);
  routeSampleClock(engine, status);
  fillAcquisition(engine, status);
  // The comparators must be in the record before the controller is committed, or the module would
  // not be sent them.
  if (analogTrigger) analogTrigger->addComparatorRecords(controller.getSettings().timing.comparators, status);

  controller.commit(status, kUpdateFlagClear);
  // Comes after every route has been compiled, since compiling is what fills these settings.
  // Managers that are absent or hold no route are passed over.
  for (auto* routes : {deferredRoutes.timingEngine[0], deferredRoutes.timingEngine[1], deferredRoutes.syncPulse[0], deferredRoutes.syncPulse[1]})
    if (routes && !routes->getSettings().routeSpecifiers.empty()) routes->commit(status, kUpdateFlagSet);
  attributes.markAllCompiled(status);
}

// The chassis's sample clock tells the module when to hand on a scan, unless it hands on each sample as it comes.
void tBRXCartridgeAITimingExpert::routeSampleClock(u32 engine, tStatus2& status) {
  // Releasing the route matters when the mode has changed since the last compile; otherwise the
  // old one would stay.
  if (isPerChannelMode) return actionBitRoute.release(kActionBitRoute, status);
  const tRouteEnds ends{.source = engineTerminal(engine, "SampleClock", status),
                        .destinations = {slotTerminal(*terminals, module->parent, slot, "ActionBitZero", status)},
                        .deferred = getSettingsOf(deferredRoutes.timingEngine[0])};
  actionBitRoute.compile(kActionBitRoute, ends, status);
}

void tBRXCartridgeAITimingExpert::fillAcquisition(u32 engine, tStatus2& status) {
  nKVOVR100::tTimingControllerRecord& record = controller.getSettings().timing;
  record.isOnDemand = readValue(*parent, kSampleTimingType, status) == kOnDemand;
  record.timingEngine = static_cast<u8>(engine);
  // The period is kept in whole nanoseconds: 12.8 MHz gives 78.125, stored as 78.
  record.timebasePeriod = roundToU32(f64{kNanosecondsPerSecond} / module->product->timebases->rate);

  // The parent has to offer the acquisition interface; the check of the status below keeps a null
  // pointer from being used.
  auto* chassis = objectCast<iModuleAcquisitionProvider>(parent, status);
  if (status.isFatal()) return;
  const tModuleAcquisition acquisition = chassis->getModuleAcquisition(status);
  record.triggerCount = acquisition.triggerCount;
  record.pretriggerSamples = acquisition.pretriggerSamples;
  // The total includes the samples before the trigger: 1000 samples with 200 before it leave 800
  // after it.
  record.posttriggerSamples = static_cast<u32>(acquisition.samplesPerChannel) - acquisition.pretriggerSamples;

  const f64 windowRate = module->product->analogInput->triggerWindowRate;
  // kNoWindow is a marker and not a time, so it is compared exactly and never multiplied by the
  // rate.
  const auto countWindow = [&](f64 seconds) { return seconds == kNoWindow ? kNoLimit : toCount(windowRate * seconds, status); };
  record.triggerWindow = countWindow(acquisition.triggerWindow);
  record.retriggerWindow = countWindow(acquisition.retriggerWindow);

  // A trigger may come at the end of its window, and its samples after that.
  record.triggerTimeout = kNoLimit;
  // Without a window the trigger may come at any time, so there is no moment at which to give up
  // waiting.
  if (record.triggerWindow == kNoLimit) return;
  const f64 rate = acquisition.sampleRate.value_or(0);
  // An acquisition that gives no rate counts as 0 and is an error here; the negated test catches
  // NaN as well.
  if (!(rate > 0)) status.setCode(kStatusUnexpected, "kvovru");
  // In milliseconds: 800 samples at 1000 per second and a window of 2 s make 2.8 s, so 2800 plus 1
  // gives 2801.
  record.triggerTimeout = toCount((record.posttriggerSamples / rate + acquisition.triggerWindow) * kMillisecondsPerSecond + 1, status);
}

void tBRXCartridgeAITimingExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  // Start is passed on as pre-start, so these parts act in the step before the start itself; other
  // codes go through unchanged.
  tControlList(adder, status).addNested(code == kControlStart ? kControlPreStart : code, actionBitRoute, analogTrigger, clockRoutes);
}

iAttribute* tBRXCartridgeAITimingExpert::queryTimingAttributePtr(u32 id, tStatus2& status) {
  // Until there are channels, only the listed IDs are answered and the rest give null. The pointer
  // is tested too, as it is null before initialize.
  const bool isOffered = (channels && !channels->isEmpty()) || std::ranges::count(kAlwaysOffered, id);
  return isOffered ? attributes.getAttributePtr(id, status) : nullptr;
}

iAttribute* tBRXCartridgeAITimingExpert::queryTimingAttributePtr(u32 id, const tCIWString& device, tStatus2& status) {
  return module && device == module->name ? queryTimingAttributePtr(id, status) : nullptr;
}

void tBRXCartridgeAITimingExpert::exportTimingAttributes(nKVVUX100::iObjectWriter&, tStatus2& status) const {
  // The writer stays unused, as these settings cannot be saved. Each attribute that the user has
  // set raises its own error; values that were merely coerced or defaulted pass silently.
  for (const u32 id : kBRXCartridgeAITimingExpertAttributeHash.getKeys()) {
    const auto* attribute = objectCast<nKVVIQ200::tAttributeBase>(attributes.getAttributePtr(id, status));
    if (attribute && attribute->getState() == nKVVIQ200::kStateUser)
      tError(kErrorModuleTimingNotSaved).value(module->device, kUsageDevice).newline().property(id, kUsageListedProperty).raise(status);
  }
}

tObject* tBRXCartridgeAITimingExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  using nKVVUX100::classOf;
  if (status.isFatal()) return nullptr;
  // Answered by the trigger's own object, so the result is null for a module without an analog
  // trigger.
  if (wanted == classOf<iBRXCartridgeAnalogTriggerSubExpert>()) return analogTrigger.get();
  const bool isOwn = isOneOf<iTimingExpert, iBRXCartridgeAITimingExpert, iTimingExpertWithQueryInterface>(wanted);
  return isOwn ? this : nullptr;
}
}
