#pragma once
#include "synchronizationSettings.h"
#include "tSupervisor.h"

namespace nKVOVR100 {
inline constexpr u32 kReadTimestampRequest = 1002;  // takes a u32, the ms to wait; answers with an absolute time, the fraction first

// Turns the latest timestamp of a chassis into an absolute time: as the chassis counts it, or correlated to the clock of this host.
class tTimestampCorrelationSupervisor : public tSupervisor<tTimestampCorrelationSupervisor, tTimestampCorrelationSettings> {
 public:
  void readTimestamp(tControlBlock* request, tControlBlock* reply, tStatus2& status);
  static constexpr tStep kSteps[] = {{kReadTimestampRequest, &tTimestampCorrelationSupervisor::readTimestamp}};

 protected:
  void findPeers(nKVWAJ100::iSupervisorLookup& lookup, tStatus2& status) override;

 private:
  tJZTimeAbsolute correlate(i64 taken, i64 fallback, tStatus2& status) const;

  nKVWAJ100::iPrimitiveSupervisor* timestamp = nullptr;
};
}
