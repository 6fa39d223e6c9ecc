#pragma once
#include "kvviq/iDeviceExpert.h"
#include "tSettingsManager.h"

// How experts list the requests that commit, start, stop and uncommit send to their primitives. Each part of an expert has one function
// for that, `addControlOperations`, which gets the step as its control code and passes over those in which it has nothing to do.
namespace nKVHARLEK_1_0 {
constexpr bool isWayDown(u32 code) {
  return code == nKVWAJ100::kControlStop || code == nKVWAJ100::kControlPostStop || code == nKVWAJ100::kControlUncommit;
}

// Base of all that the host asks for its four lists.
class tControlProvider : public virtual nKVVIQ200::iControlProviderExpert {
 public:
  virtual void addControlOperations(u32 code, tControlOperationAdder& adder, tStatus2& status) = 0;  // of one of these four

  void addCommitControlOperations(tControlOperationAdder& adder, tStatus2& status) final {
    addControlOperations(nKVWAJ100::kControlCommit, adder, status);
  }
  void addStartControlOperations(tControlOperationAdder& adder, tStatus2& status) final {
    addControlOperations(nKVWAJ100::kControlStart, adder, status);
  }
  void addStopControlOperations(tControlOperationAdder& adder, tStatus2& status) final {
    addControlOperations(nKVWAJ100::kControlStop, adder, status);
  }
  void addUncommitControlOperations(tControlOperationAdder& adder, tStatus2& status) final {
    addControlOperations(nKVWAJ100::kControlUncommit, adder, status);
  }
};

// With it an expert writes its control operations in the order of the calls, without asking which of its parts are in use.
class tControlList {
 public:
  tControlList(tControlOperationAdder& adder, tStatus2& status) : adder(adder), status(status) {}

  // A part is a primitive's ID (all ones: none), its settings (only while they are committed), something that lists operations itself,
  // or a pointer to one of these (null: none).
  template <class T>
  tControlList& add(T&& part, u32 code) {
    using tPart = std::remove_cvref_t<T>;
    if constexpr (std::is_integral_v<tPart>) {
      if (const u32 id = part; id != kAllOnes) adder.add({id, code}, status);
    } else if constexpr (std::is_base_of_v<tPrimitiveRegistration, tPart>) {
      if (part.isCommitted()) add(part.getPrimitiveID(), code);
    } else if constexpr (requires { *part; }) {
      if (part) add(*part, code);
    } else if constexpr (requires { part.addControlOperations(code, adder, status); }) {
      part.addControlOperations(code, adder, status);
    } else if (!status.isFatal()) {
      addByName(part, code);
    }
    return *this;
  }

  // In this order on the way up, and backwards on the way down.
  template <class tFirst, class... tOthers>
  tControlList& addNested(u32 code, tFirst&& first, tOthers&&... others) {
    if (!isWayDown(code)) add(first, code);
    if constexpr (sizeof...(others) != 0) addNested(code, others...);
    return isWayDown(code) ? add(first, code) : *this;
  }

 private:
  // The host's objects have a function for each step. Routes and filter lines are neither started nor stopped.
  template <class T>
  void addByName(T& part, u32 code) {
    if (code == nKVWAJ100::kControlCommit) part.addCommitControlOperations(adder, status);
    if (code == nKVWAJ100::kControlUncommit) part.addUncommitControlOperations(adder, status);
    if constexpr (std::is_base_of_v<nKVVIQ200::iControlProviderExpert, T>) {
      if (code == nKVWAJ100::kControlStart) part.addStartControlOperations(adder, status);
      if (code == nKVWAJ100::kControlStop) part.addStopControlOperations(adder, status);
    }
  }

  tControlOperationAdder& adder;
  tStatus2& status;
};
}
