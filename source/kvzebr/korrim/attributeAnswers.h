#pragma once
#include "kvjok/tValue.h"
#include "tDeviceIdentity.h"

namespace nKVHARLEK_1_0 {
// The device that `tAttributeReflector` is asked about. Its product record gives the answers.
struct tReflectedDevice : tDeviceIdentity {
  tWString hostName;
};

// An attribute that devices answer, and how: {kDeviceHasSeveralInputs, [](const tReflectedDevice& device) -> std::optional<u32> {...}},
// or {kDeviceInputCouplings, by<listCouplings>}. Without a value the product does not answer it. Where the channel matters, the function
// also takes its name, and the status.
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

template <auto tFunction>
struct tBy {  // a named function as a row's answer
  template <class... T>
  requires std::is_invocable_v<decltype(tFunction), T...>
  auto operator()(T&&... arguments) const { return tFunction(std::forward<T>(arguments)...); }
};
template <auto tFunction>
inline constexpr tBy<tFunction> by;

// A field of a record that the product may lack.
template <class R, class T>
std::optional<T> fieldOf(const R* record, T R::*field) {
  return record ? std::optional<T>(record->*field) : std::nullopt;
}
inline std::optional<f64> nonzero(std::optional<f64> value) { return value != 0.0 ? value : std::nullopt; }
template <class T>
std::optional<tVector<T>> listUnlessEmpty(std::optional<std::span<const T>> values) {
  return values && !values->empty() ? std::optional(tVector<T>(values->begin(), values->end())) : std::nullopt;
}

// Each table in a source of its own, and asked only of products that have the record. No attribute stands twice.
extern const std::span<const tAttributeAnswer> kAnalogInputAnswers, kAnalogOutputAnswers, kDigitalAnswers;

// What several tables need
using tChannelRecords = std::span<const tChannelRecord>;
tChannelRecords listChannels(const tReflectedDevice& device, tChannelRecords tChannelTable::*list);
bool hasUsage(tChannelRecords channels, tUsage usage);
// In the first list that has the name, in any letter case; none: -200197.
const tChannelRecord* needChannel(const tReflectedDevice& device, std::initializer_list<tChannelRecords tChannelTable::*> lists,
                                  const tCIWString& name, tStatus2& status);

struct tChoice {
  bool isOffered;
  i32 value;
};
tVector<i32> listOffered(std::initializer_list<tChoice> choices);
tVector<i32> listTerminalConfigurations(const tChannelRecord* channel);  // null: none
tVector<i32> listTriggers(const tTriggerSupport& triggers);
tVector<i32> listSampleModes(bool hasSinglePoint);
i32 getDMAMechanism(const tReflectedDevice& device);
}
