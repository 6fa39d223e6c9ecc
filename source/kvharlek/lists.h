#pragma once
#include <utility>
#include "names.h"

namespace nKVHARLEK_1_0 {
// For a list that outlives the call. Without memory it stays as it was, and may grow at the next try.
template <class T, class tItem>
void append(tVector<T>& list, tItem&& item, tStatus2& status) {
  if (status.isFatal()) return;
  list.push_back(std::forward<tItem>(item));
  list.checkAllocation(status);
  list.clearAllocationFailed();
}
}
