#pragma once
#include "names.h"

namespace nKVOVX100 {
inline constexpr i32 kErrorSyncService = -209836;
inline constexpr i32 kStatusCorrelationNotPossible = -52020;  // the service's own code, which only `correlateTimestamp` passes on
inline constexpr i32 kWarningNotSynchronized = 209804;        // the time is that of a device which may have drifted

struct tTimescaleTime {  // since the epoch of a timescale
  u64 seconds = 0;
  u32 nanoseconds = 0;
};

// The door to the host's sync-domain service, for experts, strategies and supervisors. It has no state, so any thread may call it.
// Whatever the service refuses is kErrorSyncService. `hostName` and `chassis` select the network address of a chassis.
class tSyncDomainCoordinator {
 public:
  // A domain that keeps the time of `chassis`. `domainURI` is written before the service creates it, the timescales only on success.
  static void createSyncDomain(const tWString& hostName, const tGUID& chassis, tWString& domainURI, tWString& deviceTimescaleURI,
                               tWString& systemTimescaleURI, tStatus2& status);
  static void addSyncableDevice(const tWString& hostName, const tGUID& chassis, const tWString& domainURI, tStatus2& status);
  static bool startSyncDomain(const tWString& domainURI, tStatus2& status);  // false: it did not start
  static bool isSyncDomainCoherent(const tWString& domainURI, tStatus2& status);
  static void stopSyncDomain(const tWString& domainURI, tStatus2& status);  // and deletes it; runs whatever the status holds

  static void createTimestampCorrelator(const tWString& firstURI, const tWString& secondURI, tStatus2& status);
  static tTimescaleTime correlateTimestamp(tTimescaleTime time, const tWString& fromURI, const tWString& toURI, tStatus2& status);
  static void deleteTimestampCorrelator(const tWString& firstURI, const tWString& secondURI, tStatus2& status);  // runs whatever the status holds

  static tTimescaleTime getTimescaleTime(const tWString& timescaleURI, tStatus2& status);  // now
};
}
