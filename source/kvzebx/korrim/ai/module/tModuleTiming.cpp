/*
 * Answers what the clocks of a module ask about its capabilities: which terminal starts
 * conversions, which mode applies and how long a listed channel takes.
 */
#include "tModuleTiming.h"
#include "capabilityLookups.h"

namespace nKVOVX100 {

tCIWString tModuleTiming::getTimerTerminal(tStatus2& status) const {
  if (limits.timerSource == tTimerSource::kSlotTimer) return getSlotTerminal(kSlotTimer, status);
  // Still returns the software terminal after this error, so callers have to check the status.
  if (limits.timerSource != tTimerSource::kSoftware) status.setCode(kStatusNotSupported, "kvovru");
  return expandOnChassis(nTerminals::kSoftware, status);
}

const tConversionMode* tModuleTiming::findConversionMode(u32 code, tStatus2& status) const {
  // Without a table an empty span is searched, so the look-up fails as it does for an unknown
  // code.
  return findCapsRecordByID(converter.modes ? converter.modes->modes : std::span<const tConversionMode>(), code, status);
}

bool tModuleTiming::isModeLeftToClock(tStatus2& status) const {
  return !channels.isADCTimingModeNonDefault(status) || getADCTimingCode(tAIScanlist::kRequested, status) == kAutomaticCode;
}

const tConversionMode* tModuleTiming::findFastestMode(tStatus2& status) const {
  // A mode that was asked for rules out the faster ones.
  return converter.modes && isModeLeftToClock(status) ? findSmallestStepRecord(converter.modes->modes, status) : findChosenMode(status);
}

const tChannelDelay* tModuleTiming::findChannelDelay(const tBRXCartridgeAIChannelExpert& channel) const {
  const auto isOfChannel = [&](const tChannelDelay& delay) { return channel.getPhysicalName() == delay.channel; };
  const auto found = std::ranges::find_if(converter.channelDelays, isOfChannel);
  // Points into the converter's own table, so nobody has to free it.
  return found == converter.channelDelays.end() ? nullptr : &*found;
}
}
