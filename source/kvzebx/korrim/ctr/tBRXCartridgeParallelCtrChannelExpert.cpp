/*
 * Gives a counter of the chassis terminal attributes of its own whose defaults are lines of a
 * digital module. `place` finds the counter in the module's channel table and checks the slot.
 * After that, a query by attribute ID first tries to build the terminals, which takes the channel
 * type, the measurement and, for frequency and period, the method. Whatever isn't one of these
 * terminals the parent channel answers. `pushTerminalsToParent` hands requested names to the
 * parent and `pullTerminalsFromParent` fetches the values it settled on, so the chassis must
 * analyze and compile between the two.
 */
#include "tBRXCartridgeParallelCtrChannelExpert.h"
#include "attributeAccess.h"
#include "capabilityLookups.h"
#include "counterCodes.h"
#include "errorCodes.h"
#include "tError.h"

KV_REGISTER_CLASS(nKVOVX100::tBRXCartridgeParallelCtrChannelExpert);

namespace nKVOVX100 {
namespace {
constexpr i32 kErrorSlotHasNoCounters = -201106;

enum tLineList : u32 { kGateLines, kSourceLines, kOutputLines, kAuxiliaryLines };  // of tCounterRecord::terminals
struct tTerminalEntry {
  u32 id = 0;  // 0: none
  tLineList list = kGateLines;
};
// One measurement with its terminals and the list that holds each one's default line. Unused
// entries keep ID 0, which `updateTerminals` skips. The method can decide the line: frequency with
// one counter takes the signal on a gate line, the other two methods take it on a source line.
struct tTerminalRow {
  i32 channelType, usage, method;  // method 0: the measurement has none
  tTerminalEntry entries[3];
};
// clang-format off
constexpr tTerminalRow kTerminalRows[] = {
    {kCounterInput, kCountEdges, 0,
     {{kCountDirectionInput.terminal, kAuxiliaryLines}, {kCountInput.terminal, kSourceLines}, {kCountResetInput.terminal, kGateLines}}},
    {kCounterInput, kFrequency, kOneCounterMethod, {{kFrequencyInput.terminal, kGateLines}}},
    {kCounterInput, kFrequency, kHighFrequencyMethod, {{kFrequencyInput.terminal, kSourceLines}}},
    {kCounterInput, kFrequency, kLargeRangeMethod, {{kFrequencyInput.terminal, kSourceLines}}},
    {kCounterInput, kPeriod, kOneCounterMethod, {{kPeriodInput.terminal, kGateLines}}},
    {kCounterInput, kPeriod, kHighFrequencyMethod, {{kPeriodInput.terminal, kSourceLines}}},
    {kCounterInput, kPeriod, kLargeRangeMethod, {{kPeriodInput.terminal, kSourceLines}}},
    {kCounterInput, kPulseWidth, 0, {{kPulseWidthInput.terminal, kGateLines}}},
    {kCounterInput, kSemiPeriod, 0, {{kSemiPeriodTerminal, kGateLines}}},
    {kCounterInput, kTwoEdgeSeparation, 0, {{kTwoEdgeAuxiliaryTerminal, kAuxiliaryLines}, {kTwoEdgeGateTerminal, kGateLines}}},
    {kCounterInput, kPulseFrequencyInput, 0, {{kPulseFrequencyTerminal, kGateLines}}},
    {kCounterInput, kPulseTimeInput, 0, {{kPulseTimeTerminal, kGateLines}}},
    {kCounterInput, kPulseTicksInput, 0, {{kPulseTicksTerminal, kGateLines}}},
    {kCounterInput, kAngularPosition, 0,
     {{kEncoderAInput.terminal, kSourceLines}, {kEncoderBInput.terminal, kAuxiliaryLines}, {kEncoderZInput.terminal, kGateLines}}},
    {kCounterInput, kLinearPosition, 0,
     {{kEncoderAInput.terminal, kSourceLines}, {kEncoderBInput.terminal, kAuxiliaryLines}, {kEncoderZInput.terminal, kGateLines}}},
    {kCounterOutput, kPulseOutputTime, 0, {{kPulseOutputTerminal, kOutputLines}}},
    {kCounterOutput, kPulseOutputFrequency, 0, {{kPulseOutputTerminal, kOutputLines}}},
    {kCounterOutput, kPulseOutputTicks, 0, {{kPulseOutputTerminal, kOutputLines}}}};
// clang-format on
}

void tBRXCartridgeParallelCtrChannelExpert::place(const tDeviceIdentity& newModule, nKVDUZ220::iTerminalUtilities& newTerminals,
                                                  const tCIWString& physicalName, tStatus2& status) {
  module = &newModule;
  terminals = &newTerminals;
  const tChannelTable* channels = module->product->channels;
  // A module without a channel table ends like an unknown name, with a null record and the error
  // below.
  const tChannelRecord* record = channels ? findNamedRecord(channels->counters, physicalName, status) : nullptr;
  if (!record) status.setCode(kErrorPhysicalChannelUnknown, "kvovru");
  if (status.isFatal()) return;
  // The index in the channel table also picks the counter's line from each list in `addTerminal`,
  // so both tables must keep their counters in the same order.
  position = record - channels->counters.data();
  const tNamingScope errorsNameTheChannel(name, status);
  checkSlot(physicalName, status);
}

void tBRXCartridgeParallelCtrChannelExpert::checkSlot(const tCIWString& physicalName, tStatus2& status) const {
  const tChassisRecord* chassis = module->carrier->chassis;
  // Only a slot that is listed as having no counters is refused. An absent chassis record, or a
  // slot beyond the table, passes without an error.
  if (!chassis || module->slotIndex >= chassis->slots.size() || chassis->slots[module->slotIndex].hasCounters) return;
  tVector<u32> fittingSlots;
  // Slots count from 0 here and from 1 in the message: if the entries 1 and 2 have counters, the
  // user reads 2 and 3. The smaller size is the bound, so the loop can't run past the table.
  for (u32 i = 0; i < std::min<std::size_t>(chassis->slotCount, chassis->slots.size()); ++i)
    if (chassis->slots[i].hasCounters) fittingSlots.push_back(i + 1);
  tError(kErrorSlotHasNoCounters)
      .value(module->device, kUsageDevice)
      .value(physicalName, kUsagePhysicalChannel)
      .newline()
      .value(module->slotIndex + 1, kUsageSlotNumber)
      .value(fittingSlots, kUsageAllowedValues)
      .raise(status);
}

// Builds the terminals once all is known that chooses them, and again when the method changes. The new ones drop what the user has set.
void tBRXCartridgeParallelCtrChannelExpert::updateTerminals(tStatus2& status) {
  // Too little knowledge is no error here. The method just returns, and a later query or push
  // tries again.
  if (status.isFatal() || !channelType) return;
  const i32 type = channelType->getValue(status);
  tAttribute<i32>* usageAttribute = type == kCounterInput ? inputUsage : outputUsage;
  if (!usageAttribute) return;
  const i32 usage = usageAttribute->getValue(status);
  const bool hasMethod = usage == kFrequency || usage == kPeriod;
  if (hasMethod && !method) return;
  // Measurements without a method look for 0, as their rows in the table have it.
  const i32 presentMethod = hasMethod ? method->getValue(status) : 0;
  // Once built, the terminals follow only the method of the same measurement. Going from one
  // counter to high frequency, for example, replaces the gate line by the source line under the
  // same ID. If the measurement itself changes, they stay as they are, and `checkUsage` reports it
  // for inputs.
  if (status.isFatal() || (built && (built->usage != usage || built->method == presentMethod))) return;

  const auto* row = std::ranges::find_if(
      kTerminalRows, [&](const tTerminalRow& one) { return one.channelType == type && one.usage == usage && one.method == presentMethod; });
  if (row == std::end(kTerminalRows)) status.setCode(kStatusNotSupported, "kvovru");
  if (status.isFatal()) return;
  for (const tTerminalEntry& entry : row->entries)
    if (entry.id != 0) addTerminal(entry.id, entry.list, type, status);
  // Set only after every terminal has been added, so a failed attempt doesn't count as built and
  // can be repeated.
  if (!status.isFatal()) built = {type, usage, presentMethod};
}

// The terminals are those of one measurement. All pulses that a counter can put out leave it by the same one.
void tBRXCartridgeParallelCtrChannelExpert::checkUsage(tStatus2& status) {
  if (status.isFatal() || !built || built->channelType != kCounterInput) return;
  // `inputUsage` can't be null here, since `updateTerminals` has read it before it recorded an
  // input.
  if (const i32 usage = inputUsage->getValue(status); usage != built->usage)
    tError(kErrorUnsupportedValue).allowed<i32>(kCounterUsage, usage, {built->usage}).raise(status);
}

void tBRXCartridgeParallelCtrChannelExpert::addTerminal(u32 id, u32 list, i32 type, tStatus2& status) {
  const tCounterRecord* counters = module->product->counters;
  // Each list is indexed by the counter's position. A list that is too short means that the module
  // has no such line for this counter, and the error then offers the opposite channel type.
  if (!counters || position >= counters->terminals[list].size())  // the module's lines serve only the other direction
    return tError(kErrorUnsupportedValue).allowed<i32>(kChannelType, type, {type == kCounterInput ? kCounterOutput : kCounterInput}).raise(status);

  tCIWString line;
  terminals->qualifyTerminal(module->device, counters->terminals[list][position], line, status);
  tTerminal terminal{tAttribute<tCIWString>(id), needAttribute(*parent, tAttributeKey<tCIWString>{id}, status)};
  terminal.own.setOwner(task);
  terminal.own.setAllValues(line, status);
  // An entry of the same ID is replaced, which is how a change of method brings in the new default
  // line.
  if (!status.isFatal()) tryAllocating(status, [&] { terminalsByID[id] = std::move(terminal); });
}

iAttribute* tBRXCartridgeParallelCtrChannelExpert::queryChannelAttributePtr(u32 id, tStatus2& status) {
  // The caller sets a value only after it has got the pointer, so a new type, measurement or
  // method shows its effect on the terminals at the next call.
  updateTerminals(status);
  if (status.isFatal() || !parent) return nullptr;
  const tAttributeKey<i32> key{id};
  const auto need = [&](tAttribute<i32>*& known) { return known ? known : known = needAttribute(*parent, key, status); };
  if (id == kChannelType) return need(channelType);
  if (id == kCounterUsage) return need(inputUsage);
  if (id == kCounterOutputUsage) return need(outputUsage);
  if (id == kFrequencyMethod || id == kPeriodMethod) return method ? method : method = attributeOf(*parent, key, status);
  // The channel's own terminal hides the parent's attribute of the same ID. The parent's gets its
  // value only by `pushTerminalsToParent`.
  const auto found = terminalsByID.find(id);
  return found != terminalsByID.end() ? &found->second.own : parent->queryChannelAttributePtr(id, status);
}

void tBRXCartridgeParallelCtrChannelExpert::pushTerminalsToParent(tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  updateTerminals(status);
  checkUsage(status);
  for (auto& [id, terminal] : terminalsByID) {
    if (terminal.own.isVerified()) continue;
    tCIWString fullName;
    // The name is expanded for the module's device and not for the chassis, so the parent gets a
    // full name that still means the module's line.
    terminals->expandTerminalName(terminal.own.getRequestedValue(), module->device, fullName, status);
    pushValue(*terminal.ofParent, fullName, status);
  }
}

void tBRXCartridgeParallelCtrChannelExpert::pullTerminalsFromParent(tStatus2& status) {
  const tNamingScope errorsNameTheChannel(name, status);
  // The values are fetched in one pass and marked verified in a second. If one fetch fails, none
  // of the pending terminals is marked, and the next push sends them all again.
  for (auto& [id, terminal] : terminalsByID)
    if (!terminal.own.isVerified()) terminal.own.setCoercedValue(terminal.ofParent->getValue(status), status);
  if (status.isFatal()) return;
  for (auto& [id, terminal] : terminalsByID) terminal.own.setVerified(true);
}

void tBRXCartridgeParallelCtrChannelExpert::exportChannelAttributes(nKVVUX100::iObjectWriter& writer, tStatus2& status) const {
  tChannelExpert::exportChannelAttributes(writer, status);
  for (const auto& [id, terminal] : terminalsByID)
    if (!status.isFatal()) terminal.own.exportUserDesiredValue(writer, status);
}
}
