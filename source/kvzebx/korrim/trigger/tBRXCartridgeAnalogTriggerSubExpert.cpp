/*
 * Keeps the analog triggers that a chassis registers with one module, each reduced to a condition
 * on the signal, and programs the module's comparator. Registering only stores entries by key;
 * `commit` later turns `form`, `codes` and `coupling` into settings, or undoes them where they do
 * not apply. For comparators of single channels, `addComparatorRecords` turns the watched channels
 * into records instead.
 */
#include "tBRXCartridgeAnalogTriggerSubExpert.h"
#include "controlOperations.h"
#include "tRouteSet.h"
#include "triggerSources.h"
#include <algorithm>

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeAnalogTriggerSubExpert);

namespace nKVOVX100 {
using namespace nKVWAJ100;
using nKVOVR100::tAnalogComparatorRecord;

namespace {
// The values go into the settings as they are, so their order must not change.
enum tComparatorMode : i32 { kModeBelow, kModeAbove, kModeWindow, kModeAboveWithHysteresis, kModeBelowWithHysteresis };
}

void tBRXCartridgeAnalogTriggerSubExpert::initialize(iTaskFacade* newTask, const tDeviceIdentity& module, const iModuleChannels& newChannels,
                                                     iTerminalUtilities& newTerminals, tStatus2& status) {
  if (status.isFatal()) return;
  input = module.product->analogInput;
  if (!input || !input->analogTrigger) status.setCode(kStatusUnexpected, "kvovru");
  if (status.isFatal()) return;
  task = newTask;
  device = module.device;
  channels = &newChannels;
  terminals = &newTerminals;
  manager.initialize(task, device, {getRecord().supervisor, nKVOVR100::kAnalogTriggerKind}, status);
  terminals->expandTerminalName(nTerminals::kAnalogComparisonEvent, device, comparisonEvent, status);

  constexpr std::size_t kTriggersOfATask = 3;  // start, reference and pause
  triggers.reserve(kTriggersOfATask);
  triggers.checkAllocation(status);
}

void tBRXCartridgeAnalogTriggerSubExpert::setCartridgePrimitiveIDs(u32 miscID, u32 processorID, u32 busID, tStatus2& status) {
  if (!status.isFatal()) manager.getSettings().module = {miscID, processorID, busID};
}

void tBRXCartridgeAnalogTriggerSubExpert::setFiniteAcquisition(bool newIsFinite, tStatus2& status) {
  if (!status.isFatal()) isFinite = newIsFinite;
}

void tBRXCartridgeAnalogTriggerSubExpert::enter(const tTrigger& trigger, tStatus2& status) {
  if (status.isFatal()) return;
  // A known key replaces its entry, so a trigger may register again without being unregistered
  // first.
  if (const auto known = std::ranges::find(triggers, trigger.key, &tTrigger::key); known != triggers.end())
    *known = trigger;
  else
    triggers.push_back(trigger);
  triggers.checkAllocation(status);
  triggers.clearAllocationFailed();  // the list is as it was, and good for another try
}

void tBRXCartridgeAnalogTriggerSubExpert::registerAnalogEdgeTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) {
  // An edge is stored as the condition that holds after it: rising becomes kAboveLevel, any other
  // slope kBelowLevel.
  const tTrigger entry{trigger, trigger.when->getValue(status) == kRising ? kAboveLevel : kBelowLevel};
  enter(entry, status);
  // Set only once the entry is in the list, so that a failed allocation does not leave the two at
  // odds.
  if (!status.isFatal()) edge = entry;
}

void tBRXCartridgeAnalogTriggerSubExpert::registerAnalogMultiEdgeTrigger(const tAnalogMultiEdgeRegistration& trigger, tStatus2& status) {
  // Stays out of `triggers`, as it has lists in place of single values. There is one place, so a
  // later registration takes it whatever its key.
  if (!status.isFatal()) multiEdge = trigger;
}

void tBRXCartridgeAnalogTriggerSubExpert::registerAnalogLevelTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) {
  enter({trigger, trigger.when->getValue(status)}, status);
}

void tBRXCartridgeAnalogTriggerSubExpert::registerAnalogWindowTrigger(const tAnalogTriggerRegistration& trigger, tStatus2& status) {
  const i32 when = trigger.when->getValue(status);
  // Entering counts as being inside and leaving as being outside; the conditions of a pause
  // trigger pass unchanged.
  enter({trigger, when == kEnteringWindow ? kInsideWindow : when == kLeavingWindow ? kOutsideWindow : when}, status);
}

void tBRXCartridgeAnalogTriggerSubExpert::unregisterTrigger(const iBRXChassisTriggerSubExpert* key, tStatus2& status) {
  if (status.isFatal()) return;
  if (const auto known = std::ranges::find(triggers, key, &tTrigger::key); known != triggers.end()) triggers.erase(known);
  // The keys are compared because another trigger may have taken the place since; an unknown key
  // changes nothing.
  if (edge && edge->key == key) edge.reset();
  if (multiEdge && multiEdge->key == key) multiEdge.reset();
}

bool tBRXCartridgeAnalogTriggerSubExpert::isComparatorOutputInverted(tStatus2& status) const {
  if (form == tForm::kNone) status.setCode(kStatusUnexpected, "kvovru");
  // The window mode is the same for both conditions and reports the inside, so the outside needs
  // the inverse. Levels have a mode for each direction and need none.
  return !status.isFatal() && form == tForm::kWindow && codes.condition != kInsideWindow;
}

u32 tBRXCartridgeAnalogTriggerSubExpert::getSignalModifiers() const { return getRecord().isInverted ? kInvertSignal : kKeepSignal; }

void tBRXCartridgeAnalogTriggerSubExpert::commit(tStatus2& status) {
  if (status.isFatal()) return;
  // The shared comparator has no work when there is no trigger or when the channels have
  // comparators of their own, so earlier settings are taken back.
  if (form == tForm::kNone || hasChannelComparators()) return uncommit(status);
  auto& settings = manager.getSettings();
  settings.isEnabled = 1;
  settings.isACCoupled = coupling == kAC;
  settings.upperCode = codes.code;
  settings.lowerCode = codes.secondCode;
  // Equal codes mean no hysteresis. Above a level with codes 1000 and 900, upper stays 1000 and
  // lower 900; below a level with 1000 and 1100, the swap makes upper 1100 and lower 1000.
  const bool hasHysteresis = codes.code != codes.secondCode;
  if (form == tForm::kWindow)
    settings.comparatorMode = kModeWindow;
  else if (codes.condition == kAboveLevel)
    settings.comparatorMode = hasHysteresis ? kModeAboveWithHysteresis : kModeAbove;
  else {
    settings.comparatorMode = hasHysteresis ? kModeBelowWithHysteresis : kModeBelow;
    std::swap(settings.upperCode, settings.lowerCode);  // the hysteresis lies above the level
  }
  manager.commit(status, kUpdateFlagClear);
}

void tBRXCartridgeAnalogTriggerSubExpert::addComparatorRecords(tVector<tAnalogComparatorRecord>& records, tStatus2& status) {
  records.checkAllocation(status);
  if (multiEdge && watched.empty()) status.setCode(kStatusUnexpected, "kvovru");  // no codes for its sources
  if (status.isFatal()) return;
  // The records are replaced, not added to, and this happens only after the checks above have
  // passed.
  records.clear();
  for (const tWatchedChannel& one : watched) {
    iBRXAIChannelQueries* channel = findChannel(one.name, status);
    if (!channel) return refuseTriggerSource(kStartAnalogSource, one.name, status);
    // The cast keeps the bits of a negative code, so -1 goes out as 0xFFFFFFFF.
    records.push_back({.multiplexerSelect = channel->getMultiplexerSelect(status),
                       .hysteresisCode = one.codes.secondCode,
                       .levelCode = static_cast<u32>(one.codes.signedCode),
                       .slope = one.slope});
  }
  records.checkAllocation(status);
  records.clearAllocationFailed();  // the next compile fills it anew
}

void tBRXCartridgeAnalogTriggerSubExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) const {
  // Any other code adds no operation, since the settings matter only at these three.
  if (code == kControlCommit || code == kControlPreStart || code == kControlUncommit) tControlList(adder, status).add(manager, code);
}
}
