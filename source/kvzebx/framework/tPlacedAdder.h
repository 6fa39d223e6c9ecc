#pragma once
#include "names.h"

namespace nKVHARLEK_1_0 {
// Gives what routes and settings add a place in a list that several experts share, as digital modules and their chassis do.
template <class T>
class tPlacedAdder : public tControlOperationAdder {
 public:
  using tAdd = void (T::*)(const tControlOperation& operation, u32 place, tStatus2& status);
  tPlacedAdder(T& list, tAdd addToList, u32 place) : list(list), addToList(addToList), place(place) {}
  void add(const tControlOperation& operation, tStatus2& status) override { (list.*addToList)(operation, place, status); }

 private:
  T& list;
  const tAdd addToList;
  const u32 place;
};
}
