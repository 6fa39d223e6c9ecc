/*
 * Turns the filter settings of a module's channels into counts and writes the widths and intervals
 * that result back as coerced values. There are three filters: a width for each line, one filter
 * for the whole module, and a line filter that is registered with the chassis for the slot.
 * `analyze` checks the channels and works out the counts; `compile` commits the slot's filter from
 * them, so it has to follow. `sendLineCounts` works out the counts of the lines again and sends
 * them straight to a primitive.
 */
#include "tModuleLineFilters.h"

#include "attributeAccess.h"
#include "digitalErrors.h"
#include "numbers.h"
#include "runtimeNames.h"
#include "tBRXCartridgePhysicalChannelMapper.h"
#include "tControlTarget.h"

namespace nKVOVX100 {
using tMapper = tBRXCartridgePhysicalChannelMapper;

namespace {
constexpr i32 kErrorFilterNeedsInterval = -200771;
constexpr f64 kLineCountsPerUnit = 50, kModuleCountsPerSecond = 100000;

// A count is 1/50 of the unit: 0.1 gives 5.05 and so 5, while 0.01 gives 1, which reads back as
// 0.02. `kNoise` lifts a product that falls just short of a whole number.
u32 countOfWidth(f64 width) {  // any width filters at least a little
  constexpr f64 kNoise = 0.05;
  return width == 0 ? 0 : std::max(saturateTo<u32>(width * kLineCountsPerUnit + kNoise), 1u);
}
}

void tModuleLineFilters::initialize(iTaskFacade* newTask, const tDeviceIdentity& newModule, tStatus2& status) {
  constexpr u32 kFamiliesWithLineFilter[] = {2, 4};
  task = newTask;
  module = &newModule;
  // Cleared here because `analyze` leaves both alone for a module without filters per line.
  moduleFilterCount.setAllValues(0, status);
  lineCounts.setAllValues({}, status);
  const tProcessorRecord& processor = *module->product->processor;
  if (module->carrier->chassis->minimumLineFilter != 0 && std::ranges::count(kFamiliesWithLineFilter, processor.family) > 0)
    lineFilter.initialize(task, module->parent, {processor.lineFilter, kLineFilterKind, static_cast<i32>(module->slotIndex)}, status);
}

void tModuleLineFilters::refuse(i32 code, u32 attributeID, tStatus2& status) const {
  errorOf(kLineModuleFile, code).property(attributeID).value(module->device, kUsageDevice).raise(status);
}

void tModuleLineFilters::analyze(tModuleLineChannels channels, tAttribute<i32>& timingType, tStatus2& status) {
  tVector<u32> counts = makeLineCounts(status);
  tFilter moduleFilter;
  slotFilter.interval = 0;
  for (const auto& channel : channels) {
    channel->analyzeChannel(status);
    if (status.isFatal()) return;
    // A module has one module filter and one slot filter, so the first channel sets them and the
    // others have to ask for the same.
    const bool isFirst = channel == channels.front();
    if (hasFiltersPerLine()) {
      countLines(*channel, counts, status);
      analyzeModuleFilter(*channel, isFirst, moduleFilter, status);
    }
    if (hasLineFilter() && !channel->isOutput()) analyzeLineFilter(*channel, isFirst, timingType, status);
  }
  if (status.isFatal() || !hasFiltersPerLine()) return;
  pushValue(lineCounts, counts, status);
  pushValue(moduleFilterCount, moduleFilter.enable != 0 ? moduleFilter.count : 0, status);
}

tVector<u32> tModuleLineFilters::makeLineCounts(tStatus2& status) const {
  tVector<u32> counts(getRecord().ports[0].lineCount);
  counts.checkAllocation(status);
  return counts;
}

// Of a line that channels share, the later one decides.
void tModuleLineFilters::countLines(tChannel& channel, tVector<u32>& counts, tStatus2& status) const {
  const u32 count = countOfWidth(channel.filterWidth.getValue(status));
  channel.filterWidth.setCoercedValue(count / kLineCountsPerUnit, status);
  const auto store = [&](const tChannelRecord* line) {
    const bool isOfPort = line && line->port < getRecord().ports.size();
    const std::size_t number = isOfPort ? getRecord().ports[line->port].firstLine + line->line : counts.size();
    if (number < counts.size()) counts[number] = count;
  };
  for (const tCIWString& name : channel.physicalLines.getValue(status)) {
    const tChannelRecord* record = tMapper::findLineRecord(*module->product, name, status);
    if (!record) return;
    if (record->lineCount == 0) store(record);
    for (const char16_t* lineName : record->lineNames) store(tMapper::findLineRecord(*module->product, lineName, status));
  }
}

void tModuleLineFilters::checkAgreement(const tFilter& filter, const tAttribute<u32>& enable, const tAttribute<f64>& interval,
                                        tStatus2& status) const {
  // Values are compared as requested, before any coercion, so the intervals can be tested for
  // equality. If both differ, only the enable is reported.
  if (enable.getRequestedValue() != filter.enable)
    refuse(kErrorValuesDiffer, enable.getID(), status);
  else if (interval.getRequestedValue() != filter.interval)
    refuse(kErrorValuesDiffer, interval.getID(), status);
}

void tModuleLineFilters::analyzeModuleFilter(tChannel& channel, bool isFirst, tFilter& filter, tStatus2& status) const {
  const f64 interval = channel.moduleFilterInterval.getRequestedValue();
  if (isFirst)
    filter = {channel.moduleFilterEnable.getRequestedValue(), interval, roundToU32(interval * kModuleCountsPerSecond)};
  else
    checkAgreement(filter, channel.moduleFilterEnable, channel.moduleFilterInterval, status);
  // An interval of 0.000014 s gives 1.4, so 1 count, and reads back as 0.00001 s.
  channel.moduleFilterInterval.setCoercedValue(filter.count / kModuleCountsPerSecond, status);
}

void tModuleLineFilters::analyzeLineFilter(tChannel& channel, bool isFirst, tAttribute<i32>& timingType, tStatus2& status) {
  if (status.isFatal()) return;
  const f64 clockRate = module->carrier->timebases->rate;
  if (isFirst) {
    const u32 enable = channel.lineFilterEnable.getRequestedValue();
    const f64 interval = channel.lineFilterInterval.getRequestedValue();
    // Rounded down: 1.275 us at a clock of 100 MHz gives 127.5, so 127 counts, and reads back as
    // 1.27 us. A disabled filter has count 0 and reads back as 0.
    slotFilter = {enable, interval, enable != 0 ? floorToU32(interval * clockRate) : 0};
  } else {
    checkAgreement(slotFilter, channel.lineFilterEnable, channel.lineFilterInterval, status);
  }

  // Checked for the first channel only, as the others are held to its values.
  if (isFirst && slotFilter.enable != 0) {
    if (timingType.getValue(status) == kOnDemand)
      errorOf(kLineModuleFile, kErrorConflictingAttributes).conflicting(timingType).conflicting(channel.lineFilterEnable).raise(status);
    if (channel.lineFilterInterval.getState() != nKVVIQ200::kStateUser) refuse(kErrorFilterNeedsInterval, kLineFilterEnable, status);
    if (slotFilter.count < module->carrier->chassis->minimumLineFilter) refuse(kErrorUnsupportedValue, kLineFilterInterval, status);
  }
  channel.lineFilterInterval.setCoercedValue(slotFilter.count / clockRate, status);
}

void tModuleLineFilters::compile(const tLineModule& parts, tStatus2& status) {
  // Without a filter, what an earlier compile may have committed is withdrawn.
  if (!hasLineFilter() || slotFilter.enable == 0) return lineFilter.uncommit(status);
  // 127 counts give 62. The arithmetic is unsigned, so a count below 2 would wrap round;
  // `analyzeLineFilter` has compared the count with the chassis's minimum before.
  lineFilter.getSettings().filter = slotFilter.count / 2 - 1;
  parts.atCommit({{lineFilter, nKVWAJ100::kControlCommit}}, status);
  parts.atUncommit({{lineFilter, nKVWAJ100::kControlUncommit}}, status);
  lineFilter.commit(status, kUpdateFlagClear);
}

void tModuleLineFilters::sendLineCounts(tModuleLineChannels channels, u32 primitiveID, tStatus2& status) {
  constexpr u32 kSetLineFilters = 422;
  tVector<u32> counts = makeLineCounts(status);
  for (const auto& channel : channels) countLines(*channel, counts, status);
  // The tuple holds references, the first of them to a temporary, so it is valid only within this
  // statement.
  tControlTarget(task, primitiveID).send(kSetLineFilters, std::forward_as_tuple(static_cast<u32>(counts.size()), counts), status);
}
}
