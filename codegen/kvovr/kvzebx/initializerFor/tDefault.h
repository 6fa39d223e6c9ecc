#pragma once
#include "kvviq/tAttribute.h"
#include "names.h"
#include <limits>
#include <variant>

namespace nKVHARLEK_1_0 {
// Ranges by their values: attributes keep the address. The host gets the word as it is.
template <auto tMinimum, decltype(tMinimum) tMaximum, u32 tWord = 0>
inline constexpr nKVVIQ200::tContinuousRangeFlyweight<decltype(tMinimum)> kBetween{tMinimum, tMaximum, tWord};
template <u32 tMinimum, u32 tMaximum, u32 tStep>
inline constexpr nKVVIQ200::tIntervalRangeFlyweight<u32> kInSteps{tMinimum, tMaximum, tStep, 0};
template <auto tFirst, decltype(tFirst)... tMore>
inline constexpr decltype(tFirst) kValues[] = {tFirst, tMore...};
template <auto tFirst, decltype(tFirst)... tMore>
inline constexpr nKVVIQ200::tDiscreteRangeFlyweight<decltype(tFirst)> kOneOf{kValues<tFirst, tMore...>, 1 + sizeof...(tMore), 0, 0};
template <auto tValue, u32 tWord = 0>
inline constexpr nKVVIQ200::tDiscreteRangeFlyweight<decltype(tValue)> kOnly{kValues<tValue>, 1, tWord, 0};

template <std::size_t n>
struct tLiteral {
  constexpr tLiteral(const char16_t (&literal)[n]) { std::copy(literal, literal + n, text); }
  char16_t text[n];
};
template <tLiteral tText>
inline constexpr const char16_t* kTexts[] = {tText.text};
template <tLiteral tText>
inline constexpr nKVVIQ200::tDiscreteRangeFlyweight<tCIWString> kOnlyText{kTexts<tText>, 1, 0, 0};

inline constexpr f64 kSmallest = std::numeric_limits<f64>::min(), kLargest = std::numeric_limits<f64>::max();
inline constexpr f64 kInfinity = std::numeric_limits<f64>::infinity();
inline constexpr const auto& kAnyNumber = kBetween<-kLargest, kLargest>;

struct tProductDescriptor;
struct tAttributeDefaults;
struct tChannelRecord;

inline constexpr struct tTellObserver {
} kTellObserver;

// A row of a table of defaults: an attribute with its default and range, or another table.
// Without a range the attribute keeps its own; a default may lie outside its range.
class tDefault {
  template <class V>
  using tPlain = std::conditional_t<std::is_arithmetic_v<V>, V, const char16_t*>;  // times and lists leave the value out
  struct tNoRange {};
  struct tTable {
    const tDefault* rows;
    std::size_t count;
  };

 public:
  template <class K>
  constexpr tDefault(tAttributeKey<K> key, std::type_identity_t<tPlain<tValueOf<K>>> value = {})
      : id(key), value(value), set(&setAttribute<tValueOf<K>, tNoRange>) {}
  template <class K, class tRange>
  constexpr tDefault(tAttributeKey<K> key, std::type_identity_t<tPlain<tValueOf<K>>> value, const tRange& range)
      : id(key), value(value), range(&range), set(&setAttribute<tValueOf<K>, tRange>) {}
  template <class K, class tRange>
  constexpr tDefault(tAttributeKey<K> key, std::type_identity_t<tPlain<tValueOf<K>>> value, const tRange& range, tTellObserver)
      : id(key), value(value), range(&range), set(&setAttribute<tValueOf<K>, tRange, true>) {}
  template <std::size_t n>
  constexpr tDefault(const tDefault (&rows)[n]) : value(tTable{rows, n}), set(&setTable) {}

  void apply(iAttributeProvider& expert, tStatus2& status) const { set(*this, expert, status); }

 private:
  template <class V>
  V getValue() const {
    if constexpr (std::is_arithmetic_v<V>)
      return std::get<V>(value);
    else if constexpr (std::is_same_v<V, tCIWString>)
      return std::get<const char16_t*>(value);
    else if constexpr (std::is_same_v<V, tJZTimeAbsolute>)
      return {};
    else
      return V(1);  // a list gets one empty entry
  }
  template <class V, class tRange, bool tellsObserver = false>
  static void setAttribute(const tDefault& row, iAttributeProvider& expert, tStatus2& status) {
    tAttribute<V>* attribute = nKVVIQ200::findAttribute(expert, tAttributeKey<V>{row.id}, status);
    if (!attribute) return;
    nKVVIQ200::tAttributeObservable<V>* observable = nullptr;
    if constexpr (tellsObserver) observable = objectCast<nKVVIQ200::tAttributeObservable<V>>(attribute);
    if (observable)
      observable->setAllValuesAndCommit(row.getValue<V>(), status);
    else
      attribute->setAllValues(row.getValue<V>(), status);
    if constexpr (!std::is_same_v<tRange, tNoRange>) attribute->setRange(*static_cast<const tRange*>(row.range), status);
  }
  static void setTable(const tDefault& row, iAttributeProvider& expert, tStatus2& status);

  u32 id = 0;
  std::variant<i32, u32, u64, f64, const char16_t*, tTable> value;
  const void* range = nullptr;
  void (*set)(const tDefault& row, iAttributeProvider& expert, tStatus2& status);
};

// Those of the latest added product with this number, else of the family's; null: none.
const tAttributeDefaults* findDefaults(u32 productNumber);

// In the order of the rows, up to the first error. Attributes that the expert lacks are skipped.
void applyDefaults(std::span<const tDefault> rows, iAttributeProvider& expert, tStatus2& status);
// The product's for one kind of expert; none: -223747.
void applyDefaults(const tProductDescriptor& product, std::span<const tDefault> tAttributeDefaults::*kind, iAttributeProvider& expert,
                   tStatus2& status);
// What an analog input channel gets beyond its product's defaults; none known: -223747.
void applyDefaults(const tChannelRecord& channel, iAttributeProvider& expert, tStatus2& status);
}
