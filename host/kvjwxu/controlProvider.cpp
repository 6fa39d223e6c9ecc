#include "kvjwx/iDigControlProviderExpert.h"

namespace nKVJWX100 {
using nKVVIQ200::iControlProviderExpert, nKVVIQ200::tControlOperationAdder;
using tProvider = tDigControlProviderExpert;

void tProvider::reset(tStatus2& status) {
  if (status.isFatal()) return;
  for (std::vector<tEntry>& entries : lists) entries.clear();
}

void tProvider::insert(tPhase phase, const tEntry& entry, u32 place, tStatus2& status) {
  std::vector<tEntry>& entries = lists[phase];
  tryAllocating(status, [&] { entries.insert(place == kInFront ? entries.begin() : entries.end(), entry); });
}

void tProvider::registerControlProvider(iControlProviderExpert* provider, u32 placeUp, u32 placeDown, tStatus2& status) {
  for (const tPhase phase : {kCommit, kStart}) insert(phase, {provider, {}}, placeUp, status);
  for (const tPhase phase : {kStop, kUncommit}) insert(phase, {provider, {}}, placeDown, status);
}

void tProvider::addCommitControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) {
  insert(kCommit, {nullptr, operation}, place, status);
}
void tProvider::addPreStartControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) {
  insert(kPreStart, {nullptr, operation}, place, status);
}
void tProvider::addPostStopControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) {
  insert(kPostStop, {nullptr, operation}, place, status);
}
void tProvider::addUncommitControlOperation(const tControlOperation& operation, u32 place, tStatus2& status) {
  insert(kUncommit, {nullptr, operation}, place, status);
}

void tProvider::list(tPhase phase, tAdd addOfProvider, tControlOperationAdder& adder, tStatus2& status) const {
  for (const tEntry& entry : lists[phase])
    if (entry.provider)
      (entry.provider->*addOfProvider)(adder, status);
    else
      adder.add(entry.operation, status);
}

void tProvider::addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  list(kCommit, &iControlProviderExpert::addCommitControlOperations, adder, status);
}
void tProvider::addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  for (const tPhase phase : {kPreStart, kStart}) list(phase, &iControlProviderExpert::addStartControlOperations, adder, status);
}
void tProvider::addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  for (const tPhase phase : {kStop, kPostStop}) list(phase, &iControlProviderExpert::addStopControlOperations, adder, status);
}
void tProvider::addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) {
  list(kUncommit, &iControlProviderExpert::addUncommitControlOperations, adder, status);
}
}
