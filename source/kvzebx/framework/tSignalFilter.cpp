#include "tSignalFilter.h"
#include "lookups.h"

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

const char* tSignalFilter::locate(tInputRouteExpert& route, const tDeviceIdentity& chassis, iTerminalUtilities& terminals, u32 segment,
                                  tStatus2& status) {
  if (enable.getValue(status) == 0 && secondEnable.getValue(status) == 0) return kNoPassthroughGroup;
  const tCIWString from = route.getSourceTerminal(status);
  if (isFilterableUserTerminal(terminals, from, chassis.device, status)) return kNoPassthroughGroup;
  const auto find = [&](const tCIWString& terminal) {
    tLine line;
    tNString localName;
    terminals.resolveTerminal(terminal, chassis.device, line.device, localName, status);
    line.key = terminals.getLineKey(line.device, localName, status);
    return line;
  };
  source = route.isOnboardClock(from, status) ? tLine{source.device} : find(from);
  destination = find(route.getDestinationTerminal(status));
  return filterableTriggerGroup(*chassis.product, segment, status);
}

void tSignalFilter::configure(const tFilterLines& lines, iAttribute& sourceAttribute, tStatus2& status) {
  if (!lines || status.isFatal()) return;
  lines->setTriggerSpecification({.source = &sourceAttribute,
                                  .enable = &enable,
                                  .secondEnable = &secondEnable,
                                  .minimumPulseWidth = &minimumPulseWidth,
                                  .timebaseSource = &timebaseSource,
                                  .timebaseRate = &timebaseRate,
                                  .sourceDevice = source.device,
                                  .sourceLine = source.key,
                                  .destinationDevice = destination.device,
                                  .destinationLine = destination.key,
                                  .filterLine = filterLine},
                                 status);
  lines->compile(status);
}
}
