#include "kvgufu/iThread.h"
#include "syncService.h"
#include "tPardoxDriverClient.h"

namespace nKVOVR100 {
// The driver client of a network chassis that keeps the time of a sync domain. The host makes it by the name in the product table.
class tMerrowDriverClient : public tPardoxDriverClient {
 public:
  void prepareForDisconnect(tStatus2& status) override;
};
}
KV_REGISTER_CLASS(nKVOVR100::tMerrowDriverClient);

namespace nKVOVR100 {
void tMerrowDriverClient::prepareForDisconnect(tStatus2& status) {
  tPardoxDriverClient::prepareForDisconnect(status);
  if (isSimulated) return;
  tNString address;
  nKVYIF100::tChassisIPAddressRetriever::getChassisIPAddressString(chassis, address, status, 0);
  const tNString parameters = makeNetworkDeviceParameters(address);
  parameters.checkAllocation(status);

  constexpr u32 kCalls = 10, kPause = 500;  // ms
  constexpr i32 kServiceBusy = -52031;
  tSyncServiceError error;
  for (u32 call = 0; call < kCalls && !status.isFatal() && !error.hasFailed(); ++call) {
    kvnuhsapi_unloadResources(kNetworkDeviceParameters, parameters.c_str(), &error);
    if (error.code != kServiceBusy) continue;
    error.clear();
    tThreadUtility::sleep(kPause);
  }
  status.setCode(error.code, "kvovru");
}
}
