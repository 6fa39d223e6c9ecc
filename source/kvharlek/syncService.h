#pragma once
#include "json.h"
#include "kvgufu/tString.h"

// What all callers of the sync-domain service share.
namespace nKVHARLEK_1_0 {
struct tSyncServiceError : tJsonTextBuffer {  // the last argument of each call; frees the text that the service wrote
  tSyncServiceError() : tJsonTextBuffer{.code = 0, .size = 0, .grow = jsonGrowBuffer, .text = nullptr} {}
  ~tSyncServiceError() { jsonGrowBuffer(this, 0); }
  tSyncServiceError(const tSyncServiceError&) = delete;
  tSyncServiceError& operator=(const tSyncServiceError&) = delete;

  bool hasFailed() const { return code < 0; }
  void clear() {  // the service does nothing while the record holds an error
    code = 0;
    jsonStartObject(*this);
  }
};

// Kind and text by which the resources of a chassis are loaded and unloaded. The service wants every blank.
inline constexpr char kNetworkDeviceParameters[] = "networkDeviceParams";
inline tNString makeNetworkDeviceParameters(const tNString& address) { return tNString(R"({ "remoteHost" : ")") + address + R"(" } )"; }
}
