#pragma once
#include "kvduz/tRouteSpecifier.h"
#include "moduleSettings.h"
#include "tRuntimeHolder.h"
#include "tSettingsManager.h"
#include "tTestWorld.h"

namespace nHostTest {
using namespace ::nKVHARLEK_1_0;

// A device and a runtime like that of a task, with three supervisors of the kernel side, "first" to "third", that answer as told.
struct tTaskPeers {
  tTaskPeers() {
    for (std::size_t i = 0; i < 3; ++i) {
      peers[i].initialize(task.getHost(), {}, {.supervisor = kNames[i]}, status);
      peers[i].commit(status, 0);
    }
  }
  static constexpr const char* kNames[] = {"first", "second", "third"};
  u32 getID(u32 peer) const { return peers[peer].getPrimitiveID(); }
  void answer(u32 peer, u32 code, u16 value) { world.hardware.setReply(kNames[peer], code, tVector<u8>{static_cast<u8>(value), 0}); }
  i32 take() { return std::exchange(status, {}).getCode(); }
  static std::string listConnections() {
    std::string list;
    for (const nKVDUZ220::tRoute& route : getConnections())
      list += std::string(toNarrow(route.source).c_str()) + " " + toNarrow(route.destinations[0]).c_str() + "\n";
    return list;
  }

  tTestWorld world{tTestProducts::kChassis, {0x7944}};  // whose terminals may have any names
  tStatus2 status;
  tRuntimeHolder task{"", status};
  tSettingsManager<nKVOVR100::tBrindleBatchSettings> peers[3];
};
}
