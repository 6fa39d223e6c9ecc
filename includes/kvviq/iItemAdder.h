#pragma once
#include "kvwaj/iPrimitiveSupervisor.h"

namespace nKVVIQ200 {
// The caller's list, lent for one call. It copies each item.
template <class T>
class iItemAdder {
 public:
  virtual ~iItemAdder() = default;
  virtual void add(const T& item, nKVJOXT100::tStatus2& status) = 0;
};
template <class T>
class tItemList : public iItemAdder<T> {  // keeps them in order
 public:
  void add(const T& item, nKVJOXT100::tStatus2& status) override {
    if (status.isFatal()) return;
    items.push_back(item);
    items.checkAllocation(status);
  }
  tVector<T> items;
};
using tControlOperationAdder = iItemAdder<nKVWAJ100::tControlOperation>;
}
