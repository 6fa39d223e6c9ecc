/*
 * Gathers what the outputs of a chassis are to do when the watchdog expires and turns it into
 * settings for the kernel side. The first request for a channel's attribute makes an entry in
 * `states`; an analog output whose module has its own watchdog is also registered in `modules`,
 * which keeps using that entry. At compile, counters become a code table in the watchdog's
 * settings, while analog outputs and lines go into the lists for hidden tasks or through the
 * sub-experts in `modules`. Once the task is reserved, the user's actions and the question whether
 * the watchdog has expired go to its primitive.
 */
#include "tBRXChassisWatchdogTimerDeviceExpert.h"
#include "codeTable.h"
#include "errorCodes.h"
#include "kvzodcf/tObjectTable.h"
#include "lists.h"
#include "nParseUtilities.h"
#include "numbers.h"
#include "tControlTarget.h"
#include "tDefault.h"
#include "tHiddenTask.h"
#include "watchdogOutputs.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXChassisWatchdogTimerDeviceExpert);

namespace nKVOVX100 {
using nKVOVR100::findOutputProduct, nKVOVR100::getDeviceOfChannel;

namespace {
constexpr i32 kErrorNeedsChannelName = -200099, kErrorModuleWithoutOutputs = -200662, kErrorTimeoutOutOfRange = -200668;
constexpr u32 kFirstAction = 470, kSecondAction = 471, kAskIfExpired = 472;  // requests to the watchdog
constexpr f64 kNoTimeout = -1.0;

constexpr tAttributeHash kKeys({kWatchdogExpired, kWatchdogTimeout, kWatchdog8988, kWatchdog12381});
// Stands for kNoChange and also fills the places of counters that nobody has named, so both are
// treated alike.
constexpr u8 kCounterKeepsRunning = 2;
constexpr tCodeRow<i32> kCounterCodes[] = {{kLow, 0}, {kHigh, 1}, {kNoChange, kCounterKeepsRunning}};

// A null product gives false, so the result of a look-up can be passed in as it is.
bool hasOwnWatchdog(const tProductDescriptor* module) { return module && module->analogOutput && *module->analogOutput->watchdogSupervisor; }

// Null: no memory, and the map is as it was.
template <class T>
T* insert(std::map<tCIWString, std::unique_ptr<T>>& map, tCIWString name, std::unique_ptr<T> object, tStatus2& status) {
  T* inserted = nullptr;
  name.checkAllocation(status);
  // If the name is already there, `emplace` keeps the old entry, and the pointer is to that one
  // while the new object is destroyed. Callers therefore search the map first.
  tryAllocating(status, [&] { inserted = map.emplace(std::move(name), std::move(object)).first->second.get(); });
  return inserted;
}
}

void tBRXChassisWatchdogTimerDeviceExpert::setUp(tStatus2& status) {
  attributes.initialize(task, kKeys, status);
  attributes.add(std::tie(hasExpired, timeout, attribute8988, attribute12381), status);
  // Reading `hasExpired` leads to `retrieve`, which asks the watchdog.
  hasExpired.setRetrievalStrategy(this);
  applyDefaults(*identity.product, &tAttributeDefaults::deviceWatchdog, attributes, status);
  const tWatchdogRecord* record = identity.product->chassis ? identity.product->chassis->watchdog : nullptr;
  // The return below keeps a null `record` from being used for the supervisors' names.
  if (!record) status.setCode(kErrorProductNotInTable, "kvovru");
  if (status.isFatal()) return;

  watchdog.initialize(task, identity.device, {record->supervisor, kWatchdogTimerKind}, status);
  taskCreation.initialize(task, identity.device, {.supervisor = record->taskCreationSupervisor, .where = kInProcess}, status);
  connection.initialize(task, identity.device, {.supervisor = "nKVYIF100::tConnectionReestablishingSupervisor", .where = kInProcess}, status);
  // The runtime's hidden tasks have to be tied to this watchdog, so its ID is read here, after
  // `watchdog` has been initialized.
  taskCreation.getSettings().watchdogID = watchdog.getPrimitiveID();
  connection.getSettings().runtimeData.device = identity.device;
}

tObject* tBRXChassisWatchdogTimerDeviceExpert::queryExpertInterface(const nKVVUX100::tClass& wanted, tStatus2& status) {
  const bool isOffered =
      isOneOf<iWatchdogExpert, iDeviceExpertAccessor, iDeviceExpertMultiAttributeAccessor, iControlProviderExpert, iTimingExpert>(wanted);
  return isOffered && !status.isFatal() ? this : nullptr;
}

void tBRXChassisWatchdogTimerDeviceExpert::getChannelAttributePtrs(u32 id, const tCIWString& channel, tVector<iAttribute*>& list, tStatus2& status) {
  // An ID that is no expiration attribute is passed over without an error, and the list stays as
  // it is.
  const auto kind = tState::kindOf(id);
  if (status.isFatal() || !kind) return;
  checkAllocations(status, list, channel);
  if (!status.isFatal()) list.push_back(nullptr);  // first, so that nothing fails once a new state stands
  list.checkAllocation(status);
  if (status.isFatal()) return;
  const auto known = states.find(channel);
  // The kind matters only for a new state. A known one keeps the kind of its first request, so
  // kWatchdogOutputType asked of a channel that began as a line finds nothing.
  tState* state = known != states.end() ? known->second.get() : addState(channel, *kind, status);
  list.back() = state ? state->getAttribute(id) : nullptr;
  // Takes the placeholder away again, so that no null entry is left for the caller.
  if (!list.back()) list.pop_back();
}

void tBRXChassisWatchdogTimerDeviceExpert::getAllChannelAttributePtrs(u32, tVector<iAttribute*>&, tStatus2& status) {
  status.setCode(kErrorNeedsChannelName, "kvovru");
}

auto tBRXChassisWatchdogTimerDeviceExpert::addState(const tCIWString& channel, tState::tKind kind, tStatus2& status) -> tState* {
  tState* state = insert(states, channel, std::unique_ptr<tState>(newObject<tState>(status, kind, task, status)), status);
  // The state is in the map before the module hears of it, because the sub-expert needs it at each
  // compile. Nothing that can fail may be added after this call: the erase below would then
  // destroy a state that a module still uses.
  if (state && kind == tState::kOutput) addOutput(channel, *state, status);
  if (!status.isFatal()) return state;
  // Relies on the caller having found no entry of this name; otherwise an older state would be
  // deleted here.
  states.erase(channel);
  return nullptr;
}

void tBRXChassisWatchdogTimerDeviceExpert::addOutput(const tCIWString& channel, tState& state, tStatus2& status) {
  const tCIWString moduleName = getDeviceOfChannel(channel, status);
  tStatus2 lookUp;  // whatever keeps the module from being found, it has no such output
  const tProductDescriptor* product = findOutputProduct(moduleName, lookUp);
  // Only a lack of memory is passed on as what it is; other look-up errors are replaced by the one
  // that names the module.
  if (lookUp == kStatusNoMemory) status.merge(lookUp);
  if (!product) tError(kErrorModuleWithoutOutputs).value(moduleName, kUsageChannelName).raise(status);
  // Outputs of a module without its own watchdog need nothing more here; `listHiddenTaskChannels`
  // finds them in `states`.
  if (status.isFatal() || !hasOwnWatchdog(product)) return;

  if (const auto known = modules.find(moduleName); known != modules.end()) return known->second->addChannel(channel, state, status);
  using tModule = tBRXCartridgeAO_DSAWatchdogDeviceSubExpert;
  std::unique_ptr<tModule> module(newObject<tModule>(status, task, moduleName, status));
  if (!status.isFatal()) module->addChannel(channel, state, status);
  insert(modules, moduleName, std::move(module), status);  // only with its first channel: an empty one would fail every compile
}

void tBRXChassisWatchdogTimerDeviceExpert::compile(tStatus2& status) {
  if (status.isFatal()) return;
  identity.name = tStorageReader(u"", status)->getName(identity.device, status);  // it may have another since
  identity.name.checkAllocation(status);
  // Needs the fresh name, with which `checkDevice` compares, and must come before the commits,
  // because it also fills `removals`.
  listHiddenTaskChannels(status);
  auto& settings = watchdog.getSettings();
  settings.counterStates = buildCounterCodes(status);
  settings.timeout = computeTimeoutTicks(status);
  settings.watchdog12381 = attribute12381.getValue(status);

  watchdog.commit(status, kUpdateFlagSet);
  taskCreation.commit(status, kUpdateFlagSet);
  for (const auto& [name, module] : modules) module->compile(status);
  for (const auto& removal : removals) removal->commit(status, kUpdateFlagSet);
  if (status.isFatal()) return;
  const tTransferRecord* transfer = identity.product->transfer;
  // A product without a transfer record counts as one that is not on the network, and its
  // connection settings are never committed.
  if (transfer && transfer->connection == tConnection::kNetworkChassis) connection.commit(status, kUpdateFlagSet);
}

// Outputs and lines learn their states from hidden tasks, which the runtime makes from these lists.
void tBRXChassisWatchdogTimerDeviceExpert::listHiddenTaskChannels(tStatus2& status) {
  auto& lists = taskCreation.getSettings();
  const auto all =
      std::tie(lists.currentChannels, lists.currents, lists.voltageChannels, lists.voltages, lists.tristateLines, lists.lines, lists.lineStates);
  // Each compile starts with empty lists; otherwise a second one would append the same channels
  // again.
  std::apply([]<class... T>(T&... list) { ((list = T()), ...); }, all);

  for (const auto& [name, one] : states) {
    checkDevice(name, status);
    const i32 state = one->state.getValue(status);
    // Called for its error alone: an unknown level ends the listing here, before `verifyCounters`
    // makes a task. `buildCounterCodes` looks the code up again.
    if (one->kind == tState::kCounter) codeOf(kCounterCodes, state, kStatusUnexpected, status);
    if (status.isFatal()) return;
    // Names and values are parallel lists, matched by position. An output or line with kNoChange
    // fits none of the branches, so no hidden task touches it.
    if (one->kind == tState::kOutput && state == kCurrent) {
      lists.currentChannels.push_back(name);
      lists.currents.push_back(one->value.getValue(status));
    } else if (one->kind == tState::kOutput && state == kVoltage && !hasOwnWatchdog(findOutputProduct(getDeviceOfChannel(name, status), status))) {
      // Voltages of a module with its own watchdog are left out, since its sub-expert hands them
      // over in `compile`.
      lists.voltageChannels.push_back(name);
      lists.voltages.push_back(one->value.getValue(status));
    } else if (one->kind == tState::kLine && state == kTristate) {
      lists.tristateLines.push_back(name);
    } else if (one->kind == tState::kLine && (state == kHigh || state == kLow)) {
      lists.lines.push_back(name);
      // A high line followed by a low one gives {kAllOnes, 0}, in the order of `lines`.
      lists.lineStates.push_back(state == kHigh ? kAllOnes : 0);
    }
  }
  // The loop appends without looking at each allocation, so this one check has to cover all the
  // lists.
  std::apply([&](const auto&... list) { checkAllocations(status, list...); }, all);
}

// A channel belongs to the chassis or to one of its modules.
void tBRXChassisWatchdogTimerDeviceExpert::checkDevice(const tCIWString& channel, tStatus2& status) {
  // With a chassis "Dev1", the channel "Dev1Bank2/port0" gives the device "Dev1Bank2", whose
  // parent "Dev1" is accepted. A channel of the chassis itself returns at once, as there is no
  // module to be removed.
  const tCIWString device = getDeviceOfChannel(channel, status);
  if (status.isFatal() || device == identity.name) return;
  tCIWString carrier;
  tStatus2 lookUp;  // another chassis has no parent
  nKVQYAI100::get29B7(device, carrier, lookUp);
  // A missing parent is no failure of the look-up: `carrier` then differs from the chassis's name,
  // and the next check reports the channel as foreign.
  if (lookUp != kErrorDeviceAttributeNotAnswered) status.merge(lookUp);
  carrier.checkAllocation(status);
  if (carrier != identity.name) tError(kErrorChannelOfOtherDevice).value(identity.device, kUsageDevice).value(channel, kUsageLineName).raise(status);
  watchRemoval(device, status);
}

// The kernel side is to notice when a module is pulled out whose outputs the watchdog relies on.
void tBRXChassisWatchdogTimerDeviceExpert::watchRemoval(const tCIWString& moduleName, tStatus2& status) {
  const tGUID module = tStorageReader(u"", status)->getObjectGUIDFromName(nKVZODCF100::kStorageClassModule, moduleName, status);
  // Compared by GUID, so that further channels of the same module, or another compile, do not add
  // a second entry.
  if (status.isFatal() || std::ranges::any_of(removals, [&](const auto& one) { return one->getSettings().identifier.device.value == module; }))
    return;
  std::unique_ptr<tRemoval> removal(newObject<tRemoval>(status));
  if (removal) removal->initialize(task, module, {"nKVOVR100::tBRXCartridgeRemovalSupervisor", kRemovalKind}, status);
  append(removals, std::move(removal), status);
}

// The host knows which names are counters that can have an output: let it try a pulse train on them.
void tBRXChassisWatchdogTimerDeviceExpert::verifyCounters(tStatus2& status) const {
  const auto isCounter = [](const auto& entry) { return entry.second->kind == tState::kCounter; };
  if (status.isFatal() || std::ranges::none_of(states, isCounter)) return;
  tHiddenTask pulses(u"", u"", status);
  for (const auto& entry : states)
    if (isCounter(entry)) pulses.addChannels(entry.first, kCounterOutput, kPulseOutputFrequency, status);
  // The values only have to be acceptable ones: the task is verified, not started, and is gone
  // when this method returns.
  pulses.setOnChannels(kPulseFrequency, 1.0, status);
  pulses.setOnChannels(kPulseDutyCycle, 0.5, status);
  pulses.setOnChannels(kPulseInitialDelay, 0.0, status);
  pulses.setOnChannels(kPulseIdleLevel, kLow, status);
  pulses.setOnChannels(kPulseOutputFrequencyUnits, kHertz, status);
  pulses.run(&nKVTOQ100::iTask::verify, status);
}

tVector<u8> tBRXChassisWatchdogTimerDeviceExpert::buildCounterCodes(tStatus2& status) {
  // Comes first so that a name the host does not accept as a counter output is reported by the
  // host, not as kStatusUnexpected below.
  verifyCounters(status);
  if (status.isFatal()) return {};
  const auto* engine = identity.product->timingEngine;
  // One code for each counter of the device, found by its number. With four counters, of which
  // only number 2 has a state and that is high, the result is {2, 2, 1, 2}. Without a timing
  // engine the table is empty, and any counter is an error.
  tVector<u8> codes(engine ? engine->counterCount : 0, kCounterKeepsRunning);
  codes.checkAllocation(status);
  for (const auto& [name, one] : states) {
    if (one->kind != tState::kCounter) continue;
    const u32 number = getTrailingNumber(name, status);
    if (number >= codes.size()) status.setCode(kStatusUnexpected, "kvovru");
    // Must stand before the write, as `number` may lie past the end.
    if (status.isFatal()) break;
    codes[number] = static_cast<u8>(codeOf(kCounterCodes, one->state.getValue(status), kStatusUnexpected, status));
  }
  return codes;
}

u32 tBRXChassisWatchdogTimerDeviceExpert::computeTimeoutTicks(tStatus2& status) {
  const f64 seconds = timeout.getValue(status);
  // The user's -1.0, for no timeout, becomes 0 ticks.
  if (status.isFatal() || seconds == kNoTimeout) return 0;
  // The limits are one tick and kAllOnes ticks. At a rate of 1000 per second, 0.25 seconds give
  // 250 ticks and 0.0005 seconds are refused. NaN fails both comparisons and is refused too.
  const f64 rate = identity.product->chassis->watchdog->timebaseRate, shortest = 1.0 / rate, longest = kAllOnes / rate;
  if (seconds >= shortest && seconds <= longest) return saturateTo<u32>(seconds * rate);
  tError(kErrorTimeoutOutOfRange).outside(kWatchdogTimeout, seconds, shortest, longest).raise(status);
  return 0;
}

void tBRXChassisWatchdogTimerDeviceExpert::addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) {
  // The code goes on unchanged; the watchdog's primitive is the only one that gets operations from
  // here.
  adder.add({watchdog.getPrimitiveID(), code}, status);
}

void tBRXChassisWatchdogTimerDeviceExpert::sendAction(u32 code, tStatus2& status) {
  if (status.isFatal()) return;
  if (!task->canPerformControlOperations(status)) status.setCode(kErrorTaskNotReserved, "kvovru");
  tControlTarget(task, watchdog.getPrimitiveID()).send(code, std::tuple(), status);
}
void tBRXChassisWatchdogTimerDeviceExpert::watchdogControl470(tStatus2& status) { sendAction(kFirstAction, status); }
void tBRXChassisWatchdogTimerDeviceExpert::watchdogControl471(tStatus2& status) { sendAction(kSecondAction, status); }

void tBRXChassisWatchdogTimerDeviceExpert::retrieve(iAttribute&, tStatus2& status) {
  if (!task->canPerformControlOperations(status)) status.setCode(kErrorReadWhileNotReserved, "kvovru");
  // The attribute passed in is not looked at, because `hasExpired` is the only one with this
  // strategy.
  hasExpired.setCoercedValue(tControlTarget(task, watchdog.getPrimitiveID()).ask<u32>(kAskIfExpired, std::tuple(), status), status);
}
}
