#pragma once
#include "kvvux/tClass.h"
#include "errorCodes.h"
#include "tControlTarget.h"
#include "tProductDescriptor.h"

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

inline const tProductDescriptor* readChassisProduct(tControlTarget driver, tStatus2& status) {  // null, and an error: no chassis, or unknown
  const tProductDescriptor* product = findProductDescriptor(driver.ask<u32>(kGetProductNumber, std::tuple(), status), status);
  if (product && !product->chassis) status.setCode(kErrorProductNotInTable, "kvovru");
  return status.isFatal() ? nullptr : product;
}
}
