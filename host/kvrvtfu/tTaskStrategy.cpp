#include "tTaskStrategy.h"

#include <algorithm>

namespace nKVQYAI100 {
namespace {
// Collects the operations that a strategy lists, and owns them from then on.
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

// Those that all outermost devices support, in the order of the first.
tVector<tNString> tTaskStrategy::listCandidates(tStatus2& status) const {
  tVector<tNString> common;
  bool isFirst = true;
  for (const tTaskDevice& device : channels.getDevices()) {
    if (device.parent) continue;
    nKVVIQ200::tItemList<tNString> names;
    if (auto* supported = queryExpert<nKVVIQ200::iSupportedSyncStrategies>(*device.expert, status))
      supported->getSupportedSyncStrategies(names, status);
    const auto isMissing = [&](const tNString& name) { return std::find(names.items.begin(), names.items.end(), name) == names.items.end(); };
    if (std::exchange(isFirst, false))
      common = std::move(names.items);
    else
      common.erase(std::remove_if(common.begin(), common.end(), isMissing), common.end());
  }
  return common;
}

// A strategy that fails has declined, and so has a name that nobody serves. But lack of memory says nothing of the task.
bool tTaskStrategy::accepts(nKVTOQ100::iSynchronizationStrategy* one, tStatus2& own, tStatus2& status) {
  const bool isAccepted = !own.isFatal() && one->accepts(own);
  if (own == kStatusNoMemory) status.merge(own);
  return isAccepted && !own.isFatal();
}

void tTaskStrategy::drop(tStatus2& status) {
  strategy->reset(status);
  if (status.isFatal()) return;  // it stays for another try, since it alone knows what the user had set
  nKVVUX100::deleteObject(std::exchange(strategy, nullptr), status);
}

void tTaskStrategy::choose(tStatus2& status) {
  const std::size_t count = channels.getOutermostDevices().size();
  if (status.isFatal() || (!strategy && count < 2)) return;
  tVector<tNString> candidates = listCandidates(status);
  if (status.isFatal()) return;

  if (strategy) {
    tStatus2 own;
    const bool isStillOffered = std::find(candidates.begin(), candidates.end(), className) != candidates.end();
    if (count != deviceCount || !isStillOffered || !accepts(strategy, own, status)) drop(status);
  }
  for (tNString& candidate : candidates) {
    if (status.isFatal() || (strategy && candidate == className)) return;  // none that comes before the present one takes the task
    tStatus2 own;
    auto* other = nKVVUX100::newInstanceAs<nKVTOQ100::iSynchronizationStrategy>(candidate, own);
    if (other) other->initialize(&task, own);
    if (accepts(other, own, status)) {
      if (strategy) drop(status);
      if (status.isFatal()) return nKVVUX100::deleteObject(other, own);
      strategy = other;
      className = std::move(candidate);
      deviceCount = count;
      isNew = true;
      return;
    }
    nKVVUX100::deleteObject(other, status);
  }
  status.setCode(kStatusNotSupported, "kvrvtfu");
}

void tTaskStrategy::analyzeTiming(tStatus2& status) {
  if (!strategy || status.isFatal()) return;
  strategy->analyzeTiming(status);
  if (!status.isFatal()) {
    isNew = false;
  } else if (isNew) {
    nKVJOXT100::tLocalStatus own(status);
    drop(own);
  }
}

tTaskStrategy::tOperations tTaskStrategy::listOperations(tTaskPhase phase, tStatus2& status) {
  if (!strategy || status.isFatal()) return {};
  tOwnedOperations lists[kUncommitPhase + 1];
  strategy->enumerateControlOperations(lists[kCommitPhase], lists[kStartPhase], lists[kStopPhase], lists[kUncommitPhase], status);
  return std::move(lists[phase].operations);
}
}
