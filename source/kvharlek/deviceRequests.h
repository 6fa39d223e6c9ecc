#pragma once
#include "kvgufu/types.h"

namespace nKVOVR100 {
// What the kernel-side driver of a chassis or module is asked through its proxy (`tControlTarget`).
enum tDeviceRequest : u32 {
  kReset = 1,
  kBeforeReset = 2,  // or before the connection ends
  kAfterReset = 3,
  kConnect = 3,  // with the address of a chassis; answers whether a reset is needed
  kBringUp = 8,
  kDownloadFlash = 10,
  kGetProductNumber = 11,
  kTakeDown = 16,
  kIsSimulated = 19,
  kForceFirmwareUpdate = 23,
  kForceBootstrapUpdate = 24,
  kSendBrindleMessage = 25,
  kLacksDetection = 32,  // 0: the driver looks for the modules of the chassis
  kIsConnected = 58,
  kIsResetNeeded = 59,
  kGetEndpointBufferSizes = 68,
  kAnnounceReset = 72,
  kSetSyncConnections = 73,
  kAnnounceRelease = 74
};
}
