#pragma once
#include "owned.h"

namespace nKVWEZPR4TUH100 {
// How a part of a calibration procedure holds its device: by a proxy and a driver client of its own, which go with it.
class tDeviceBinding {
 public:
  void bind(const tDriverProxy& device, tStatus2& status);  // lets go of an earlier one; a client that is no iDriverClient: -89000
  bool isBound() const { return client != nullptr; }
  const tDriverProxy* getProxy() const { return proxy.get(); }

  template <class T>
  T* query(tStatus2& status) const {  // an interface of the client, which stays the client's; not offered: -89000
    return objectCast<T>(client && !status.isFatal() ? client->queryInterface(nKVVUX100::classOf<T>(), status) : nullptr, status);
  }

 private:
  std::unique_ptr<tDriverProxy> proxy;
  tHandle<&nKVWAJ120::tDriverBroker::destroyDriverClient> clientObject;
  nKVWAJ120::iDriverClient* client = nullptr;
};

tNString narrowClassName(const tWString& name, tStatus2& status);  // contexts have them as wide texts; the low byte of each character counts
}
