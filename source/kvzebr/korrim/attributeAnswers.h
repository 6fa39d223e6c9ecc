#pragma once
#include "kvjok/tValue.h"
#include "tDeviceIdentity.h"

namespace nKVHARLEK_1_0 {
struct tReflectedDevice : tDeviceIdentity {  // whose product record gives the answers
  tWString hostName;
};

// An attribute that devices answer, and how: {kDeviceHasSeveralInputs, [](const tReflectedDevice& device) -> std::optional<u32> {...}}.
// Without a value the product does not answer it. Where the channel matters, the function also takes its name, and the status.
class tAttributeAnswer {
 public:
  template <class K, class tFunction>
  constexpr tAttributeAnswer(tAttributeKey<K> key, tFunction) : attributeID(key), function(&run<tValueOf<K>, tFunction>) {}

  // False: not answered. An error counts as an answer.
  bool give(const tReflectedDevice& device, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) const {
    return function(device, channel, receiver, status);
  }

  u32 attributeID;

 private:
  template <class T, class tFunction>
  static bool run(const tReflectedDevice& device, const tCIWString& channel, nKVJOK100::iValue& receiver, tStatus2& status) {
    std::optional<T> value;
    if constexpr (std::is_invocable_v<tFunction, const tReflectedDevice&>)
      value = tFunction()(device);
    else
      value = tFunction()(device, channel, status);
    if (value) {
      if constexpr (tHasAllocationFlag<T>) value->checkAllocation(status);
      receiver.assign(nKVJOK100::tValue<T>(*value), status);
    }
    return value || status.isFatal();
  }

  bool (*function)(const tReflectedDevice&, const tCIWString&, nKVJOK100::iValue&, tStatus2&);
};

// A field of a record that the product may lack.
template <class R, class T>
std::optional<T> fieldOf(const R* record, T R::*field) {
  return record ? std::optional<T>(record->*field) : std::nullopt;
}

// Each table in a source of its own. No attribute stands twice.
extern const std::span<const tAttributeAnswer> kAnalogInputAnswers, kAnalogOutputAnswers, kDigitalAnswers;
}
