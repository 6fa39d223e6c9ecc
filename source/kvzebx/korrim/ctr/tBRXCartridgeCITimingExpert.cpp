/*
 * Settles the sample clock and the arm start of one module and lays the routes that bring both to
 * its counters. updateFromChannels coerces the attributes at verify; compile then asks the
 * chassis's timing for the engine, compiles the routes and commits the timing controller.
 * chassisTiming and engineRouting have to be set before that. compileArmStart also notes whether
 * the source is one of the module's own lines, which the device expert needs for its counter list.
 */
#include "tBRXCartridgeCITimingExpert.h"
#include "attributeAccess.h"
#include "attributeHashes.h"
#include "tDefault.h"
#include "tError.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeCITimingExpert);

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorTerminalCannotTrigger = -200254;
constexpr char kTriggerLineSet[] = "Q706PFI";
constexpr std::u16string_view kArmStartInput = u"ci/ArmStartTrigger", kToBackplane = u"ci/TriggerToBp";
}

void tBRXCartridgeCITimingExpert::initialize(iTaskFacade* task, const tDeviceIdentity& newModule, iTerminalUtilities& newTerminals,
                                             tStatus2& status) {
  // Both are kept as pointers, so they must outlive this expert.
  module = &newModule;
  terminals = &newTerminals;
  controller.initialize(task, module->device, {module->product->counters->timingControllerSupervisor, kInputTimingKind}, status);
  controller.getSettings().hasNoOversampling = 0;
  attributes.initialize(task, kBRXCartridgeCITimingExpertAttributeHash, status);
  attributes.add(std::tie(armStartEdge, armStartSource, controllerID, channelCount, armStartFilterEnable, armStartFilterWidth, isArmedByChassis),
                 status);
  attributes.add(std::tie(sampleClockEdge, maximumSampleRate, sampleRate, timingType, sampleClockSource), status);
  applyDefaults(*module->product, &tAttributeDefaults::timingCI, attributes, status);
  routes.initialize(task, *module, status);
}

iAttribute* tBRXCartridgeCITimingExpert::queryTimingAttributePtr(u32 id, const tCIWString& device, tStatus2& status) {
  // Before initialize there is no module and the answer is null, as it is for the name of another
  // device.
  return module && device == module->name ? attributes.getAttributePtr(id, status) : nullptr;
}

iAttribute* tBRXCartridgeCITimingExpert::queryTimingAttributePtr(u32 id, tStatus2& status) {
  // Without channels the module count is the one attribute that can still be reached this way.
  return hasChannels() || id == kModuleChannelCount ? attributes.getAttributePtr(id, status) : nullptr;
}

tObject* tBRXCartridgeCITimingExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  const bool isOffered = isOneOf<iTimingExpert, iBRXCartridgeAITimingExpert, iTimingExpertWithQueryInterface>(wanted);
  return isOffered && !status.isFatal() ? this : nullptr;
}

void tBRXCartridgeCITimingExpert::resetArmStart(tStatus2& status) {
  // The module that had the source is forgotten along with the attributes, so that no later
  // compile takes the arm start from its line.
  armStartModule = nullptr;
  armStartSource.resetToDefault(status);
  armStartEdge.resetToDefault(status);
  isArmedByChassis.resetToDefault(status);
  armStartFilterEnable.resetToDefault(status);
  armStartFilterWidth.resetToDefault(status);
}

void tBRXCartridgeCITimingExpert::updateFromChannels(tStatus2& status) {
  if (!module) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  if (hasChannels()) {
    // Starts from the requested value and not from the one coerced last time, so a repeated verify
    // expands what was asked for.
    const tCIWString source = expandTerminal(*terminals, sampleClockSource.getRequestedValue(), module->device, status);
    // The fastest clock is the timebase divided by the product's divisor: 100 MHz and a divisor of
    // 4 would allow 25 MHz.
    maximumSampleRate.setCoercedValue(module->product->timebases->rate / module->product->counters->sampleClockDivisor, status);
    sampleClockSource.setCoercedValue(source, status);
  }
  controllerID.setCoercedValue(hasChannels() ? controller.getPrimitiveID() : kAllOnes, status);
}

void tBRXCartridgeCITimingExpert::compile(tStatus2& status) {
  if (!chassisTiming || !engineRouting) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  const u32 engine = readValue(*chassisTiming, kTimingEngineInUse, status);
  compileSampleClock(engine, status);
  compileArmStart(status);

  nKVOVR100::tTimingControllerRecord& timing = controller.getSettings().timing;
  timing.isOnDemand = readValue(*chassisTiming, kSampleTimingType, status) == kOnDemand;
  timing.timingEngine = static_cast<u8>(engine);
  controller.commit(status, kUpdateFlagClear);
  // compileSampleClock hands the engine's routing settings to its routes as the place for deferred
  // ones, so this commit must follow it. With no specifiers there is nothing to commit.
  if (!engineRouting->getSettings().routeSpecifiers.empty()) engineRouting->commit(status, kUpdateFlagSet);
  attributes.markAllCompiled(status);
}

tCIWString tBRXCartridgeCITimingExpert::getSlotTerminal(const char* signal, tStatus2& status) const {
  return slotTerminal(*terminals, module->parent, slotOf(module->slotIndex, *module->carrier->chassis, status), signal, status);
}

// The clock reaches the counters over the slot's convert line, which is active low. The action bit tells the module's program of it.
void tBRXCartridgeCITimingExpert::compileSampleClock(u32 engine, tStatus2& status) {
  tDeferredRoutingSettings* deferred = &engineRouting->getSettings();
  const tCIWString convertPulse = getSlotTerminal("ConvertPulse", status);
  // With a falling sample clock edge the signal is kept, otherwise it is inverted, which suits the
  // active low line.
  routes.compile(kToConvertPulse,
                 {.source = sampleClockSource.getValue(status),
                  .destinations = {convertPulse},
                  .modifiers = sampleClockEdge.getValue(status) == kFalling ? kKeepSignal : kInvertSignal,
                  .sourceAttribute = static_cast<i32>(kSampleClockSource.id),
                  .polarityAttribute = static_cast<i32>(kSampleClockEdge.id),
                  .device = module->device,
                  .deferred = deferred},
                 status);
  // Picks the clock up where the first route ends: convertPulse is the destination there and the
  // source here.
  routes.compile(kToSampleClock,
                 {.source = convertPulse, .destinations = {nTerminals::kCISampleClock}, .device = module->device, .deferred = deferred}, status);
  routes.compile(
      kActionBit,
      {.source = engineTerminal(engine, "SampleClock", status), .destinations = {getSlotTerminal("ActionBitZero", status)}, .deferred = deferred},
      status);
}

// Every arm start comes in over the slot's oversample line. The chassis feeds that line, or else the module that has the source does.
void tBRXCartridgeCITimingExpert::compileArmStart(tStatus2& status) {
  // Whether there is a source is judged by the pushed edge. A line fed by the chassis counts
  // separately, as it needs no source here.
  const bool hasSource = isPushed(armStartEdge), isFedByChassis = isArmedByChassis.getValue(status) != 0;
  const tCIWString oversample = getSlotTerminal("Oversample", status);
  // isOwnLine can raise an error, so it is asked only if there is a source.
  isSourceLocal = hasSource && isOwnLine(armStartSource.getValue(status), status);
  if (isSourceLocal) {
    // A chain in which each destination is the next source: backplane, Ready, Timer, Oversample.
    const tCIWString ready = getSlotTerminal("Ready", status), timer = getSlotTerminal("Timer", status);
    connect(kToReady, kToBackplane, ready, status);
    connect(kToTimer, ready, timer, status);
    connect(kToOversample, timer, oversample, status);
  } else {
    // An earlier compile may have laid these for a local source, so they are given back.
    routes.release(kToReady, status);
    routes.release(kToTimer, status);
    // With a source elsewhere that the chassis doesn't feed, the line is taken from the module
    // that has the source. If the chassis feeds it, no route into it is laid here.
    if (hasSource && !isFedByChassis)
      connect(kToOversample, getOversampleLineOf(armStartModule, status), oversample, status);
    else
      routes.release(kToOversample, status);
  }
  // The last leg, from the oversample line to the counters' arm start input, is the same whoever
  // feeds the line.
  if (hasSource || isFedByChassis)
    connect(kArmStart, oversample, kArmStartInput, status);
  else
    routes.release(kArmStart, status);
}

bool tBRXCartridgeCITimingExpert::isOwnLine(const tCIWString& source, tStatus2& status) const {
  tGUID owner;
  tNString localName;
  terminals->resolveQualifiedTerminal(source, owner, localName, status);
  if (status.isFatal() || owner != module->device) return false;
  // A line of this module that can't trigger still counts as its own and returns true, with the
  // error in the status.
  if (!terminals->belongsToTerminalSet(owner, terminals->getLineKey(owner, localName, status), kTriggerLineSet, status))
    tError(kErrorTerminalCannotTrigger).property(kArmStartSource).value(source).raise(status);
  return true;
}

tCIWString tBRXCartridgeCITimingExpert::getOversampleLineOf(const tBRXCartridgeCITimingExpert* other, tStatus2& status) const {
  if (!other) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return {};
  const tChassisRecord& chassis = *module->carrier->chassis;
  tCIWString line = other->getSlotTerminal("Oversample", status);
  // On a chassis with several segments the name needs the segment of the other module, not of this
  // one.
  if (chassis.segmentCount > 1) tTerminalNameBuilder::insertSegmentPrefix(line, slotOf(other->getSlotIndex(), chassis, status).segment, status);
  return line;
}

void tBRXCartridgeCITimingExpert::connect(tRoute route, const tCIWString& source, const tCIWString& destination, tStatus2& status) {
  // Unlike the sample clock's routes, these get no deferred settings.
  routes.compile(route, {.source = source, .destinations = {destination}, .device = module->device}, status);
}
}
