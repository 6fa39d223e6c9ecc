/*
 * Takes a runtime of one's own through apply, reserve and commit, and back again. `begin` keeps in
 * `ends` what undoes its operations; `stop` performs these lists, then uncommits and unreserves as
 * the state read at its start demands. `start` goes through `stop` first, and once more when a
 * step has failed.
 */
#include "tRuntimeHolder.h"
#include "lists.h"
#include "nString.h"

namespace nKVHARLEK_1_0 {
using namespace nKVWAJ110;

static tWString widen(const tNString& hostName, tStatus2& status) {
  tWString wide;
  convertAsciiToWideString(hostName, wide, status);
  return wide;
}

tRuntimeHolder::tRuntimeHolder(const tNString& hostName, tStatus2& status)
    : runtime(tRuntimeFactory::createRuntime(hostName, status)),
      changes(nKVWAJ100::tRuntimeSpecificationChangeListFactory::createChangeList(status)),
      host(widen(hostName, status), runtime.get(), changes.get()) {}

tRuntimeHolder::~tRuntimeHolder() {
  tStatus2 dropped;  // nobody is left to hear of it
  stop(dropped);
}

bool tRuntimeHolder::hasRuntime(tStatus2& status) const {
  if (!runtime || !changes) status.setCode(kStatusUnexpected, "kvovru");
  return !status.isFatal();
}

void tRuntimeHolder::apply(tStatus2& status) {
  if (!hasRuntime(status)) return;
  runtime->applyChangeList(changes.get(), status);
  changes->clear(status);  // changes that were not taken stay for the next time
}

void tRuntimeHolder::start(tStatus2& status) {
  if (!hasRuntime(status)) return;
  stop(status);  // a way back that failed may have left something reserved
  apply(status);
  runtime->reserve(status);
  runtime->commit(status);
  if (status.isFatal()) stop(status);
}

void tRuntimeHolder::perform(const tVector<tControlOperation>& operations, tStatus2& status) {
  operations.checkAllocation(status);
  if (!hasRuntime(status)) return;
  runtime->performControlOperations(operations, status);
  tStatus2 dropped;  // the failure itself is what counts
  if (status.isFatal()) runtime->discardControlOperations(dropped);
}

void tRuntimeHolder::begin(const tVector<tControlOperation>& operations, const tVector<tControlOperation>& end, tStatus2& status) {
  const std::size_t count = ends.size();
  // The way back is stored before the operations run. If they fail, the resize drops just this
  // entry: with two stored, the third is appended and removed again.
  append(ends, end, status);
  perform(operations, status);
  if (status.isFatal()) ends.resize(count);
}

void tRuntimeHolder::stop(tStatus2& status) {
  if (!runtime) return;
  tStatus2 clean;
  const u32 state = runtime->getState(clean);
  // With A begun before B, B's end runs first. Each list is dropped even when it fails or the
  // runtime is lost, so a later `stop` doesn't repeat it.
  for (; !ends.empty(); ends.pop_back()) {
    tLocalStatus own(status);
    if (state != kAllOnes) perform(ends.back(), own);
  }
  if (state == kRuntimeCommitted) {
    tLocalStatus own(status);
    runtime->uncommit(own);
  }
  // A committed runtime goes through both steps, a new one through neither, any other state
  // through this one alone.
  if (state != kRuntimeNew) {
    tLocalStatus own(status);
    runtime->unreserve(own);
  }
}
}
