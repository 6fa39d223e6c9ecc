/*
 * Reads a device timestamp through another supervisor and replies with an absolute time,
 * correlated to the system timescale where the settings ask for it. `findPeers` must run before
 * `readTimestamp`, which reports an error without its peer.
 */
#include "tTimestampCorrelationSupervisor.h"
#include "timescaleTimes.h"

KV_REGISTER_CLASS(nKVOVR100::tTimestampCorrelationSupervisor);

namespace nKVOVR100 {
using namespace nKVOVX100;

namespace {
constexpr u32 kReadDeviceTimesRequest = 1001;  // takes the ms to wait; answers with two i64, ns since 1970

tJZTimeAbsolute fromDeviceTime(i64 nanoseconds) {
  // Fixed point keeps every nanosecond, which an f64 could not at this size. 1,500,000,000 ns
  // becomes 1.5 s, and the epoch shift then changes whole seconds alone.
  tFixed64x64 time = tFixed64x64::divide(tFixed64x64(nanoseconds), tFixed64x64(i64{kNanosecondsPerSecond}));
  time.seconds += kSecondsFrom1904To1970;
  return time;
}
}

void tTimestampCorrelationSupervisor::findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) {
  timestamp = lookup.getPrimitiveSupervisor(settings.timestampID, status);
}

tJZTimeAbsolute tTimestampCorrelationSupervisor::correlate(i64 taken, i64 fallback, tStatus2& status) const {
  const tTimescaleTime onHost = tSyncDomainCoordinator::correlateTimestamp(splitNanoseconds(static_cast<u64>(taken)), settings.deviceTimescaleURI,
                                                                           settings.systemTimescaleURI, status);
  if (status != kStatusCorrelationNotPossible) return toAbsoluteTime(onHost, kSince1601);
  // Clearing the error first lets the read succeed with a warning and the fallback time.
  status.clear().setCode(kWarningNotSynchronized, "kvovru");
  return fromDeviceTime(fallback);
}

void tTimestampCorrelationSupervisor::readTimestamp(tControlBlock* request, tControlBlock* reply, tStatus2& status) {
  if (!timestamp) status.setCode(kStatusNullReference, "kvovru");
  tParameterBlockValidateHelper::checkPointer(request, status);
  tParameterBlockValidateHelper::checkPointer(reply, status);
  tControlBlock times(2 * sizeof(i64), status);
  // One test covers the peer, both pointers and the block's allocation, before any is used.
  if (status.isFatal()) return;
  timestamp->control(kReadDeviceTimesRequest, request, &times, status);
  const i64 taken = times.readI64(status), fallback = times.readI64(status);
  if (status.isFatal()) return;

  const bool needsCorrelation = settings.timescale != kDeviceTimescale && !settings.isUncorrelated;
  const tJZTimeAbsolute time = needsCorrelation ? correlate(taken, fallback, status) : fromDeviceTime(taken);
  // The fraction goes first, and readers of the reply must keep to that order.
  reply->writeU64(time.fraction, status);
  reply->writeI64(time.seconds, status);
}
}
