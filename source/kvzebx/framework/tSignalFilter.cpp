#include "tSignalFilter.h"
#include "lookups.h"
#include <cmath>

namespace nKVHARLEK_1_0 {
tFilterLines openFilterLines(iTaskFacade* task, const tDeviceIdentity& chassis, iTerminalUtilities& terminals, u32 segment, tStatus2& status) {
  const tChassisRecord* record = chassis.product->chassis;
  if (status.isFatal() || !record || !record->filterLines) return tFilterLines();
  const char* group = filterableTriggerGroup(*chassis.product, segment, status);
  return tFilterLines(nKVQRT5X100::tFilterLineManagerFactory::createFilterLineManager({.filterLines = record->filterLines,
                                                                                       .device = chassis.device,
                                                                                       .task = task,
                                                                                       .terminalUtilities = &terminals,
                                                                                       .segment = segment,
                                                                                       .groupName = group},
                                                                                      status));
}

tSignalFilter::tSignalFilter(const tFilterKeys& keys)
    : enable(keys.enable),
      minimumPulseWidth(keys.minimumPulseWidth),
      timebaseSource(keys.timebaseSource),
      timebaseRate(keys.timebaseRate),
      secondEnable(keys.secondEnable) {}

void tSignalFilter::reserveLine(const tFilterLines& lines, tStatus2& status) {
  if (lines && !status.isFatal()) filterLine = lines->reserveLine(status);
}

void tSignalFilter::withdraw(const tFilterLines& lines, tStatus2& status) {
  if (!lines || status.isFatal()) return;
  lines->withdrawTrigger(filterLine, status);
  deferredGroup = kNoPassthroughGroup;
}

tSignalFilter::tLine tSignalFilter::findLine(iTerminalUtilities& terminals, const tCIWString& terminal, const tGUID& device, tStatus2& status) {
  tLine line;
  tNString localName;
  terminals.resolveTerminal(terminal, device, line.device, localName, status);
  line.key = terminals.getLineKey(line.device, localName, status);
  return line;
}

const char* tSignalFilter::locate(tInputRouteExpert& route, const tDeviceIdentity& chassis, iTerminalUtilities& terminals, u32 segment,
                                  tStatus2& status) {
  if (!isEnabled(status)) return kNoPassthroughGroup;
  const tCIWString from = route.getSourceTerminal(status);
  if (isFilterableUserTerminal(terminals, from, chassis.device, status)) return kNoPassthroughGroup;
  const bool isOnboardClock = route.carriesClock() && route.isOnboardClock(from, status);
  source = isOnboardClock ? tLine{source.device} : findLine(terminals, from, chassis.device, status);
  destination = findLine(terminals, route.getDestinationTerminal(status), chassis.device, status);
  return filterableTriggerGroup(*chassis.product, segment, status);
}

void tSignalFilter::locateEnds(const tCIWString& from, const tCIWString& to, const tGUID& chassis, iTerminalUtilities& terminals, tStatus2& status) {
  source = findLine(terminals, from, chassis, status);
  destination = findLine(terminals, to, chassis, status);
}

void tSignalFilter::sendSpecification(const tFilterLines& lines, iAttribute& sourceAttribute, bool isDeferred, tStatus2& status) {
  if (!lines || status.isFatal()) return;
  lines->setTriggerSpecification({.source = &sourceAttribute,
                                  .enable = &enable,
                                  .secondEnable = &secondEnable,
                                  .minimumPulseWidth = &minimumPulseWidth,
                                  .timebaseSource = &timebaseSource,
                                  .timebaseRate = &timebaseRate,
                                  .flag = isDeferred,
                                  .sourceDevice = source.device,
                                  .sourceLine = source.key,
                                  .destinationDevice = destination.device,
                                  .destinationLine = destination.key,
                                  .filterLine = filterLine},
                                 status);
}

void tSignalFilter::specify(const tFilterLines& lines, iAttribute& sourceAttribute, tStatus2& status) {
  sendSpecification(lines, sourceAttribute, false, status);
}

void tSignalFilter::configure(const tFilterLines& lines, iAttribute& sourceAttribute, tStatus2& status) {
  specify(lines, sourceAttribute, status);
  if (lines && !status.isFatal()) lines->compile(status);
}

// A pulse width below one period of the filter's timebase lets everything through.
bool tSignalFilter::hasEffect(tStatus2& status) {
  if (enable.getValue(status) == 0) return secondEnable.getValue(status) != 0;
  const f64 width = minimumPulseWidth.getValue(status);
  return width != 0.0 && !(std::fabs(width) < 1.0 / timebaseRate.getValue(status));
}

const char* tSignalFilter::specifyDeferred(const tDeferredFilterPlace& place, const tRouteEnds& route, iAttribute& sourceAttribute, tLineState state,
                                           tStatus2& status) {
  checkAllocations(status, route.source, route.destinations);
  if (!place.lines || status.isFatal()) return kNoPassthroughGroup;
  const auto inSegment = [&](const tCIWString& terminal) { return fullTerminal(place.terminals, place.chassis, place.segment, terminal, status); };
  if (isEnabled(status)) {
    deferredGroup = filterableTriggerGroup(*place.chassis.product, place.segment, status);
    const tLine line = findLine(place.terminals, inSegment(route.source), place.chassis.device, status);
    if (status.isFatal()) return kNoPassthroughGroup;
    source = line;
    destination = {place.chassis.device, static_cast<u32>(state)};
  }
  sendSpecification(place.lines, sourceAttribute, true, status);

  if (route.destinations.empty() || !hasEffect(status)) return deferredGroup;
  const tWString terminal = inSegment(route.destinations.front());
  if (status.isFatal()) return kNoPassthroughGroup;
  place.users.filterLines.push_back(filterLine);
  place.users.terminals.push_back(terminal);
  checkAllocations(status, place.users.filterLines, place.users.terminals);
  return deferredGroup;
}
}
