#pragma once
#include "kvgufu/tVector.h"

namespace nHostTest {
u64 getAllocationCount();  // how often this thread has asked the host for memory, `new` included

// Adds to a log that tests take from time to time. The oldest entries go: a program that never takes them must not grow.
template <class T>
void addToLog(tVector<T>& log, std::type_identity_t<T> entry) {
  constexpr std::size_t kMostEntries = 2000;
  if (log.size() >= kMostEntries) log.erase(log.begin(), log.begin() + kMostEntries / 2);
  log.push_back(std::move(entry));
}
}
