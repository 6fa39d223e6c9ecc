#pragma once
#include <cstring>
#include <vector>
#include "tAcquisition.h"
#include "tTestWorld.h"

namespace nHostTest {
// A user's task with counters.
class tCounterTask : public tAcquisition {
 public:
  tCounterTask() = default;
  explicit tCounterTask(const tWString& channels, i32 usage = kCountEdges, i32 type = kCounterInput) { add(channels, usage, type); }
  void add(const tWString& channels, i32 usage = kCountEdges, i32 type = kCounterInput) { task.addChannels(channels, type, usage, status); }

  i32 commit() { return run(&nKVTOQ100::iTask::commit); }
  i32 unreserve() { return run(&nKVTOQ100::iTask::unreserve); }  // lets attributes change again

  std::vector<f64> read(u32 channelCount = 1) { return tAcquisition::read(1, channelCount); }  // one value of each
  tJZTimeAbsolute waitForTimestamp(const tGUID& chassis, i32 event) {
    using nKVVIQ200::iWaitForValidTimestamp;
    tJZTimeAbsolute time;
    tObject* offered = getDeviceExpert(*task.get(), chassis)->queryExpertInterface(nKVVUX100::classOf<iWaitForValidTimestamp>(), status);
    if (auto* waiter = objectCast<iWaitForValidTimestamp>(offered, status)) waiter->waitForValidTimestamp(event, 1.0, time, status);
    return time;
  }
};

// The routes that are made now, one text for each destination: "/Dev1/PFI0 > /Dev1/Slot1/Timer", with "!>" where it is inverted.
inline std::vector<std::string> listCounterRoutes(std::string_view having = "") {
  std::vector<std::string> routes;
  for (const nKVDUZ220::tRoute& route : getConnections())
    for (const tCIWString& destination : route.destinations) {
      const std::string text = std::string(toNarrow(route.source)) + (route.signalModifiers ? " !> " : " > ") + std::string(toNarrow(destination));
      if (text.find(having) != text.npos) routes.push_back(text);
    }
  return routes;
}

// Every frame of the chassis has these words, and zeros behind them.
inline void sendWords(tTestWorld& world, std::vector<u32> words) {
  world.hardware.getChassis(world.chassis).makeSample = [words](u64, u8* frame, u32 size) {
    std::memset(frame, 0, size);
    std::memcpy(frame, words.data(), std::min<std::size_t>(size, words.size() * sizeof(u32)));
  };
}
}
