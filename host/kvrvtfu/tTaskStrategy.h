#pragma once
#include "kvtoq/iSynchronizationStrategy.h"
#include "tTaskChannels.h"

namespace nKVQYAI100 {
enum tTaskPhase { kCommitPhase, kStartPhase, kStopPhase, kUncommitPhase };  // each has its list of control operations

// Chooses and owns the synchronization strategy of a task with several outermost devices.
class tTaskStrategy {
 public:
  using tOperations = std::vector<std::unique_ptr<nKVTOQ100::iControlOperation>>;

  tTaskStrategy(nKVTOQ100::iSyncStrategyTaskFacade& task, const tTaskChannels& channels) : task(task), channels(channels) {}
  ~tTaskStrategy();
  tTaskStrategy(const tTaskStrategy&) = delete;
  tTaskStrategy& operator=(const tTaskStrategy&) = delete;

  // At each verify, after the channels' analysis: the first candidate that takes the task, as in a new one. The present strategy stays if
  // it is that, else it is reset. None fits: -50256.
  void choose(tStatus2& status);
  // A new strategy that refuses the task goes at once: it would still be there when the user has taken back what led to it.
  void analyzeTiming(tStatus2& status);
  nKVTOQ100::iSynchronizationStrategy* get() const { return strategy; }  // null: none is needed, or none is chosen yet
  tOperations listOperations(tTaskPhase phase, tStatus2& status);        // after an error: those that came before it

 private:
  tVector<tNString> listCandidates(tStatus2& status) const;
  static bool accepts(nKVTOQ100::iSynchronizationStrategy* one, tStatus2& own, tStatus2& status);
  void drop(tStatus2& status);

  nKVTOQ100::iSyncStrategyTaskFacade& task;
  const tTaskChannels& channels;
  nKVTOQ100::iSynchronizationStrategy* strategy = nullptr;
  tNString className;
  std::size_t deviceCount = 0;  // that the strategy was chosen for
  bool isNew = false;           // no analysis of it has succeeded yet
};
}
