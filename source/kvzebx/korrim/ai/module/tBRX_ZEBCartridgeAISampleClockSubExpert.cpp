/*
 * Finds out how fast whole scans can follow each other when one converter serves the channels in
 * turn. selectADCTimingMode has to run first, because the convert clock's analysis depends on the
 * mode. analyze then runs that clock, places the channels by its delay and rate, and derives the
 * highest and the reachable scan rate. compile hands on to the convert clock before it adds its
 * own routes and the sample period.
 */
#include "tBRX_ZEBCartridgeAISampleClockSubExpert.h"
#include "attributeAccess.h"
#include "numbers.h"

namespace nKVOVX100 {
namespace {
enum tRoute : u32 { kTimerRoute = kFirstSampleClockRoute, kSourceRoute };
}

// `timing` is the inherited member here, which exists before convertClock is built and lasts as
// long as it. That matters because convertClock keeps a reference to it.
tBRX_ZEBCartridgeAISampleClockSubExpert::tBRX_ZEBCartridgeAISampleClockSubExpert(const tModuleTiming& newTiming, tStatus2& status)
    : tBRX_ZEBBaseCartridgeAISampleClockSubExpert(newTiming, status), convertClock(timing, status) {
  timing.attributes.addAttribute(reachableRate, status);
}

void tBRX_ZEBCartridgeAISampleClockSubExpert::selectADCTimingMode(tStatus2& status) {
  const u32 channelCount = getScanChannelCount(timing.channels.getAll(), status);
  // The channels share the period equally: 1000 Hz at a timebase of 10 MHz gives 10000 ticks, so
  // each of four channels may take 2500.
  chooseConversionMode(floorToU32Tolerant(timing.timebases.rate / rate.getRequestedValue() / channelCount), status);
}

void tBRX_ZEBCartridgeAISampleClockSubExpert::analyze(tStatus2& status) {
  // Has to come first, since placeChannels and getScanRate read the delay and the rate that it
  // finds.
  convertClock.analyze(status);
  placeChannels(status);
  f64 highest = getScanRate(convertClock.getMaximumRate(status), status), reachable = getScanRate(convertClock.getRate(status), status);
  if (status.isFatal()) return;

  // Rounded up to whole milliseconds, so 300 Hz gives 4. This and the slow rate limit must be
  // taken before the module's own pace replaces `reachable` below.
  samplePeriod = ceilToU32Tolerant(kMillisecondsPerSecond / reachable);
  if (!timing.limits.isAutomaticTimingOff) timing.slowRateLimit.setCoercedValue(reachable, status);
  if (runsAtOwnPace()) highest = reachable = maximumRate.getDefaultValue();

  maximumRate.setCoercedValue(highest, status);
  reachableRate.setCoercedValue(isOnDemand() ? std::numeric_limits<f64>::infinity() : reachable, status);
  isAutomatic.setCoercedValue(wantsAutomaticTiming(), status);
  resolveSource(status);
}

// From a convert pulse until its sample is there.
u32 tBRX_ZEBCartridgeAISampleClockSubExpert::getSettlingTicks(tStatus2& status) const {
  if (!timing.converter.modes) return timing.converter.settlingTicks;
  const tConversionMode* mode = isOnDemand() ? timing.findChosenMode(status) : timing.findFastestMode(status);
  // A mode may deliver its sample later than the converter settles, so the longer time counts.
  return mode ? std::max(timing.converter.settlingTicks, mode->delay) : 0;
}

// Tells each channel when it is converted. A ground that is only measured once has no place in the scan, and at the module's own pace
// no channel has a fixed one.
void tBRX_ZEBCartridgeAISampleClockSubExpert::placeChannels(tStatus2& status) {
  const bool zeroesOnce = scanUsesAutoZeroOnce(timing.channels.getAll(), status);
  const f64 delay = convertClock.getDelay(kSeconds, status), convertRate = convertClock.getRate(status);
  const f64 settlingTime = getSettlingTicks(status) / timing.timebases.rate;
  u32 place = 0;
  for (const auto& channel : timing.channels.getAll()) {
    const bool isScanned = !(zeroesOnce && channel->isUncountedGroundReference(status)), isPlaced = isScanned && !runsAtOwnPace();
    // With 1000 conversions a second, a delay of 0.5 ms and a settling time of 0.2 ms, the third
    // channel is sampled at 2.5 ms and its offset is 2.7 ms.
    if (tAttribute<f64>* offset = findOpenOffset(*channel, status))
      pushValue(*offset, isPlaced ? settlingTime + place / convertRate + delay : 0.0, status);
    channel->setChannelSampleAttribute(isPlaced ? place / convertRate + delay : 0.0, status);
    // Adds 0 for a ground outside the scan, so the next channel leaves no gap.
    place += isScanned;
  }
}

// A scan needs its conversions, and must be over before the next one begins.
f64 tBRX_ZEBCartridgeAISampleClockSubExpert::getScanRate(f64 convertRate, tStatus2& status) {
  // Four channels at 1000 Hz allow 250 scans a second. If delay and overhead take 2 ms, the three
  // steps between channels bring a scan to 5 ms, and the result drops to 200.
  const f64 channelCount = getScanChannelCount(timing.channels.getAll(), status);
  const f64 overhead = timing.converter.scanOverheadTicks / timing.timebases.rate;
  return std::min(convertRate / channelCount, 1 / ((channelCount - 1) / convertRate + convertClock.getDelay(kSeconds, status) + overhead));
}

void tBRX_ZEBCartridgeAISampleClockSubExpert::compile(const tDeferredRoutes& deferred, tStatus2& status) {
  convertClock.compile(status);
  routeTimerToInterrupt(kTimerRoute, timing.module.parent, status);
  timing.routes.compile(kSourceRoute, getSourceRoute(kSlotTimer, deferred.timingEngine, status), status);
  timing.record.samplePeriod = samplePeriod;
  if (runsAtOwnPace()) warnAboveOwnPaceLimit(status);
}
}
