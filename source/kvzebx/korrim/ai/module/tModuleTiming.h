#pragma once
#include "inputTimingSettings.h"
#include "slotTerminals.h"
#include "tAIScanlist.h"
#include "tRouteSet.h"
#include "tZEBAttributeMap.h"

namespace nKVOVX100 {
// Each clock numbers its routes from here, so that they are committed in the direction of the signals.
enum tFirstRoute : u32 { kFirstTimebaseRoute = 0, kFirstConvertClockRoute = 10, kFirstSampleClockRoute = 20 };

// Lines of a module's slot.
inline constexpr char kSlotTimer[] = "Timer", kSlotTimerTimebase[] = "TimerTimebase", kSlotInterrupt[] = "Interrupt",
                      kSlotConvertPulse[] = "ConvertPulse";

// What the clocks and timebases of one module work with. Its timing expert hands it to them, and all that it refers to outlives them.
struct tModuleTiming {
  iTaskFacade& task;
  const tDeviceIdentity& module;
  tSlot slot;
  iTerminalUtilities& terminals;
  tAIScanlist& channels;
  tZEBAttributeMap& attributes;
  nKVOVR100::tTimingControllerRecord& record;
  tRouteSet& routes;
  tAttribute<f64>& slowRateLimit;

  const tInputRecord& input = *module.product->analogInput;
  const tInputTimingRecord& limits = *input.timing;
  const tConverterRecord& converter = *input.converter;
  const tTimebaseRecord& timebases = *module.product->timebases;

  tCIWString getSlotTerminal(const char* line, tStatus2& status) const { return slotTerminal(terminals, module.parent, slot, line, status); }
  tCIWString expandOnModule(const tCIWString& terminal, tStatus2& status) const { return expandTerminal(terminals, terminal, module.device, status); }
  tCIWString expandOnChassis(const tCIWString& terminal, tStatus2& status) const {
    return expandTerminal(terminals, terminal, module.parent, status);
  }
  tCIWString getTimerTerminal(tStatus2& status) const;  // that starts conversions: the slot's timer or "Software"; neither: -50256

  u32 getADCTimingCode(tAIScanlist::tValueKind kind, tStatus2& status) const { return channels.getADCTimingCode(converter.modes, kind, status); }
  const tConversionMode* findConversionMode(u32 code, tStatus2& status) const;  // not in the table, or no table: null and -223749
  const tConversionMode* findChosenMode(tStatus2& status) const {
    return findConversionMode(getADCTimingCode(tAIScanlist::kCoerced, status), status);
  }
  bool isModeLeftToClock(tStatus2& status) const;  // nobody has asked for a certain one
  // The fastest that the scan may still get: any as long as the mode is left to the clock, else the chosen one.
  const tConversionMode* findFastestMode(tStatus2& status) const;
  u32 getConversionTicks(u32 channelCount) const { return channelCount == 1 ? converter.singleChannelTicks : converter.multiChannelTicks; }
  const tChannelDelay* findChannelDelay(const tBRXCartridgeAIChannelExpert& channel) const;  // null: not listed
};
}
