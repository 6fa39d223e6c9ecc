#include "tTaskStrategy.h"

#include <algorithm>

namespace nKVQYAI100 {
namespace {
class tOwnedOperations : public nKVTOQ100::tControlOperationList {
 public:
  void add(nKVTOQ100::iControlOperation* const& operation, tStatus2& status) override {
    tryAllocating(status, [&] { operations.emplace_back(operation); });
  }
  tTaskStrategy::tOperations operations;
};
}

tTaskStrategy::~tTaskStrategy() {
  tStatus2 own;  // nobody is left to hear of an error
  nKVVUX100::deleteObject(strategy, own);
}

void tTaskStrategy::choose(tStatus2& status) {
  if (status.isFatal() || deviceCount == channels.getOutermostDevices().size()) return;
  nKVVUX100::deleteObject(std::exchange(strategy, nullptr), status);
  deviceCount = 0;
  std::vector<nKVVIQ200::tItemList<tNString>> names;
  for (const tTaskDevice& device : channels.getDevices()) {
    if (device.parent) continue;
    auto* supported = queryExpert<nKVVIQ200::iSupportedSyncStrategies>(*device.expert, status);
    names.emplace_back();
    if (supported) supported->getSupportedSyncStrategies(names.back(), status);
  }
  if (names.size() < 2) return;
  for (const tNString& name : names[0].items) {
    const auto lists = [&](const auto& one) { return std::find(one.items.begin(), one.items.end(), name) != one.items.end(); };
    if (status.isFatal() || !std::all_of(names.begin(), names.end(), lists)) continue;
    tStatus2 own;  // a name that nobody serves is passed over
    strategy = nKVVUX100::newInstanceAs<nKVTOQ100::iSynchronizationStrategy>(name, own);
    if (strategy) strategy->initialize(&task, own);
    if (strategy && strategy->accepts(own) && !own.isFatal()) {
      deviceCount = channels.getOutermostDevices().size();
      return;
    }
    nKVVUX100::deleteObject(std::exchange(strategy, nullptr), status);
  }
  status.setCode(kStatusNotSupported, "kvrvtfu");
}

tTaskStrategy::tOperations tTaskStrategy::listOperations(tTaskPhase phase, tStatus2& status) {
  if (!strategy || status.isFatal()) return {};
  tOwnedOperations lists[kUncommitPhase + 1];
  strategy->enumerateControlOperations(lists[kCommitPhase], lists[kStartPhase], lists[kStopPhase], lists[kUncommitPhase], status);
  return std::move(lists[phase].operations);
}
}
