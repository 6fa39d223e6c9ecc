#pragma once
#include <optional>
#include <ostream>
#include <variant>
#include <vector>
#include "tTestBank.h"

// The kinds of tasks that the tests of whole tasks go through, and what a user may do with each.
namespace nHostTest {
enum tScope { kOnChannel, kOnTiming, kOnDevice };
using tUserValue = std::variant<u32, i32, u64, f64, tCIWString, tJZTimeAbsolute, tVector<tCIWString>, tVector<u32>, tVector<i32>, tVector<f64>>;

struct tChoice {  // an attribute with a few values: the first does no harm, others may be refused
  template <class K>
  tChoice(tScope scope, tAttributeKey<K> key, std::initializer_list<std::type_identity_t<tValueOf<K>>> values)
      : scope(scope), id(key), values(values.begin(), values.end()) {}
  tChoice(tScope scope, u32 id, std::vector<tUserValue> values) : scope(scope), id(id), values(std::move(values)) {}
  tChoice forAll() && { return isForAll = true, *this; }

  tScope scope;
  u32 id;
  std::vector<tUserValue> values;
  bool isForAll = false;  // channels must agree in it, and a new one may take it from the first
};
using tTopic = std::vector<tChoice>;  // attributes that act together

struct tTaskKind {
  struct tDevice {  // "Dev1", "Dev2"
    u32 product;
    tVector<u32> modules;
  };
  struct tChannel {
    tWString name;
    i32 usage = kVoltage;
  };
  static constexpr i32 kWatchdog = 0;  // in place of a channel type

  const char* name;
  std::vector<tDevice> devices;
  i32 channelType;
  std::vector<tChannel> channels;  // in the order in which they are added
  tTopic usual;                    // with the first value of each the task runs
  std::vector<tTopic> topics;
  std::optional<tTestBank::tKind> bank;
};
const std::vector<tTaskKind>& getTaskKinds();

inline void PrintTo(const tTaskKind& kind, std::ostream* stream) { *stream << kind.name; }
}
