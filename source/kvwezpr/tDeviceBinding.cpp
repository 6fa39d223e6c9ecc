#include "tDeviceBinding.h"
#include <algorithm>

namespace nKVWEZPR4TUH100 {
void tDeviceBinding::bind(const tDriverProxy& device, tStatus2& status) {
  if (status.isFatal()) return;
  client = nullptr;
  clientObject.close(status);
  proxy.reset(device.clone(status));
  if (!proxy) return;
  const tNString hostName = proxy->getHostname(status);
  hostName.checkAllocation(status);
  clientObject = decltype(clientObject)(nKVWAJ120::tDriverBroker::createDriverClient(proxy->getDeviceGUID(status), hostName, status));
  client = objectCast<nKVWAJ120::iDriverClient>(clientObject.get(), status);
  if (!client) clientObject.close(status);
}

tNString narrowClassName(const tWString& name, tStatus2& status) {
  tNString narrow(name.size(), '\0');
  checkAllocations(status, name, narrow);
  if (!status.isFatal()) std::ranges::transform(name, narrow.begin(), [](char16_t character) { return static_cast<char>(character); });
  return narrow;
}
}
