#pragma once
#include <cstring>
#include <vector>
#include "kvduz/tRouteSpecifier.h"
#include "tInputTask.h"
#include "tTestWorld.h"

namespace nHostTest {
// A user's task with counters.
class tCounterTask : public tInputTask {
 public:
  tCounterTask() = default;
  explicit tCounterTask(const tWString& channels, i32 usage = kCountEdges, i32 type = kCounterInput) { add(channels, usage, type); }
  void add(const tWString& channels, i32 usage = kCountEdges, i32 type = kCounterInput) { task.addChannels(channels, type, usage, status); }

  template <class K>
  void setDevice(tAttributeKey<K> key, const std::type_identity_t<tValueOf<K>>& value) {
    nKVQYAI100::setTaskDeviceAttribute<tValueOf<K>>(task.get(), {}, key, value, status);
  }
  template <class K>
  tValueOf<K> getDevice(tAttributeKey<K> key) {
    tValueOf<K> value{};
    nKVQYAI100::getTaskDeviceAttribute(task.get(), {}, key, value, status);
    return value;
  }

  i32 commit() { return run(&nKVTOQ100::iTask::commit); }
  i32 start() { return run(&nKVTOQ100::iTask::start); }
  i32 stop() { return run(&nKVTOQ100::iTask::stop); }
  i32 unreserve() { return run(&nKVTOQ100::iTask::unreserve); }  // lets attributes change again

  std::vector<f64> read(std::size_t channelCount = 1) {  // one value of each
    std::vector<f64> values(channelCount, -1);
    nKVQYRL100::tInterleavedInputScalingStrategy<f64> strategy(nKVQYRL100::iScaler::kScaledF64, values.data());
    if (!status.isFatal()) task->getReader(status)->read(1, 1, strategy, nullptr, nullptr, status);
    return values;
  }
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
