/*
 * Fits the chassis's common sample clock and timebase to counters. A timebase source on another
 * device tells no rate, so it is stored with the user's rate or with none, and the clock is told
 * the same. The clock is validated first, which also sorts the channels by slot, and compiled
 * later; both steps end by putting this file's name on fatal errors of the common code.
 */
#include "tBRXChassisCISampleClockSubExpert.h"

namespace nKVOVX100 {
namespace {
void claimErrorOfBase(tStatus2& status) {
  // Errors from elsewhere, such as those of terminal resolution, keep their own source.
  if (!status.isFatal() || !std::string_view(status.getSourceFile()).starts_with("source/kvzebx/korrim/input/tChassisSampleClock")) return;
  // Code and description have to be moved out before `clear` drops them.
  const tStatus2 raised = std::move(status);
  status.clear().setCode(raised.getCode(), "kvovru", raised.getDescription());
}
}

bool tBRXChassisCISampleTimebaseSubExpert::isOfOtherDevice(tStatus2& status) const {
  if (!isSet(source) || namesOnboardClock(source.getRequestedValue())) return false;
  const tGUID device = resolveTerminal(*owner->terminals, source.getRequestedValue(), owner->chassis->device, status).owner;
  // A terminal that can't be resolved doesn't count as another device's; the error stays in the
  // status.
  return !status.isFatal() && device != owner->chassis->device;
}

f64k tBRXChassisCISampleTimebaseSubExpert::getKnownRate(tStatus2& status) const {
  // A rate set by the user spares the lookup, wherever the source is.
  return !isSet(rate) && isOfOtherDevice(status) ? f64k() : getTimebaseRate(status);
}

void tBRXChassisCISampleTimebaseSubExpert::resolveTimebase(tStatus2& status) {
  if (!isOfOtherDevice(status)) return tChassisSampleTimebase::resolveTimebase(status);
  store({isSet(rate) ? std::optional(rate.getRequestedValue()) : std::nullopt, source.getRequestedValue()}, status);
}

void tBRXChassisCISampleTimebaseSubExpert::useFastTerminals(tCIWString& from, tCIWString& to, tStatus2& status) {
  // The suffix goes onto the destination, and only if the source's local name is one of these
  // three.
  constexpr nTerminals::tName kFastTimebases[] = {nTerminals::k10MHzTimebase, nTerminals::k12_8MHzTimebase, nTerminals::k13_1072MHzTimebase};
  const tCIWString localName = resolveTerminal(*owner->terminals, from, owner->chassis->device, status).localName;
  if (std::ranges::any_of(kFastTimebases, [&](nTerminals::tName fast) { return localName == fast; })) addFastSuffix(to);
  to.checkAllocation(status);
}

void tBRXChassisCISampleClockSubExpert::validate(i32 timingType, tChassisInputChannels& channels, tStatus2& status) {
  channels.sort([](const tChassisInputChannelExpert& channel) { return channel.slotNumber.getCoercedValue(); });  // as the modules send
  selectSampleRate(timingType, channels, status);
  claimErrorOfBase(status);
}

void tBRXChassisCISampleClockSubExpert::compile(std::size_t channelCount, nKVOVR100::tTimingControllerRecord& record, tStatus2& status) {
  tChassisSampleClock::compile(channelCount, record, status);
  claimErrorOfBase(status);
}

void tBRXChassisCISampleClockSubExpert::agreeWithModules(tSelection& selection, tStatus2& status) {
  proposeRate(selection, status);
  checkRate(selection, status);
  updateScanTiming(selection, status);
}
}
