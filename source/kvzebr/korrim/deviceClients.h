#pragma once
#include "kvvux/tClass.h"
#include "names.h"

// What the initializers, clients and finalizers of devices share.
namespace nKVOVR100 {
enum tDeviceRequest : u32 {
  kReset = 1,
  kBeforeReset = 2,  // or before the connection ends
  kAfterReset = 3,
  kConnect = 3,  // with the address of a chassis; answers whether a reset is needed
  kBringUp = 8,
  kGetProductNumber = 11,
  kTakeDown = 16,
  kIsSimulated = 19,
  kLacksDetection = 32,  // 0: the driver looks for the modules of the chassis
  kIsConnected = 58,
  kIsResetNeeded = 59,
  kGetEndpointBufferSizes = 68,
  kAnnounceReset = 72,
  kSetSyncConnections = 73,
  kAnnounceRelease = 74
};

template <class... tInterfaces>
bool isOneOf(const nKVVUX100::tClass& wanted) {
  return ((wanted == nKVVUX100::classOf<tInterfaces>()) || ...);
}
}
