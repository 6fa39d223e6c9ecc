/*
 * Works out which values a test can give to one attribute of a task. findChoice() looks the
 * attribute up, visitAs() recovers its value type, and offerValues() tries candidates on a copy:
 * the usual values and those that a provoked refusal reports. Values from the topics of the task's
 * kind are added at the end. Throughout, the present value stays first and the one used for the
 * provocation last, so callers can rely on these positions.
 */
#include "attributeChoices.h"
#include <limits>
#include "kvjoxt/reportables.h"

namespace nHostTest {
using namespace nKVJOXT100;

namespace {
template <class T>
using tReport = std::conditional_t<std::is_same_v<T, i32>, tEnumPropertyReportable,
                                   tIntrinsicTypeReportable<std::conditional_t<std::is_same_v<T, tCIWString>, tWString, T>>>;

// No range goes as far, unless it has no end.
template <class T>
constexpr T kOutside = std::numeric_limits<T>::max();
// NaN compares false with both limits of a range, even infinite ones, while the largest f64 would
// lie inside a range without end.
template <>
constexpr f64 kOutside<f64> = std::numeric_limits<f64>::quiet_NaN();
constexpr const char16_t* kNowhere = u"Nowhere";

// What users often ask for, where the range is wide.
template <class T>
std::vector<T> getUsual() {
  if constexpr (std::is_same_v<T, f64>)
    return {0, 1e-5, 1e-3, 0.5, 10, 1000, 25000, 13.1072e6};
  else if constexpr (std::is_same_v<T, tCIWString>)
    return {u"/Dev1/PFI0", u"PFI1", u"OnboardClock", u"100kHzTimebase", u"13.1072MHzTimebase", u""};
  else if constexpr (std::is_same_v<T, tJZTimeAbsolute>)
    return {{0, 3800001000}, {1ull << 63, 3800002000}};
  else if constexpr (std::is_same_v<T, tVector<tCIWString>>)
    return {{}, {u"/Dev1/PFI1"}, {u"/Dev1/PFI0", u"/Dev1/PFI1"}};
  else if constexpr (std::is_arithmetic_v<T>)
    return {0, 1, 2, 100, 40000};
  else
    return {{}, {1}, {1, 2}};
}

// A refusal tells what would be accepted.
template <class T>
void addAllowed(const tStatus2& refusal, std::vector<T>& values) {
  const tStatus2Description* description = refusal.getDescription();
  for (u32 i = 0; description && i < description->getReportItemCount(); ++i) {
    const u32 usage = description->getReportItemUsage(i);
    if (usage != kUsageMinimum && usage != kUsageMaximum && usage != kUsageAllowedValues) continue;
    // The cast gives null for an item that holds another type, and such an item is passed over.
    if (const auto* allowed = dynamic_cast<const tReport<T>*>(description->getReportItem(i)))
      values.insert(values.end(), allowed->getValues().begin(), allowed->getValues().end());
  }
}

template <class T>
std::vector<tUserValue> offerValues(tAttribute<T> attribute) {  // a copy, to try values on
  attribute.setOwner(nullptr);
  attribute.setCommittalStrategy(nullptr);
  attribute.setRetrievalStrategy(nullptr);
  std::vector<T> candidates = getUsual<T>();
  std::vector<tUserValue> values{attribute.getRequestedValue()};
  // A warning counts as acceptance; only a fatal status refuses a value.
  const auto accepts = [&](const T& value, tStatus2& status) {
    attribute.setValue(nKVVIQ200::kStateUser, value, status);
    return !status.isFatal();
  };
  tStatus2 refusal;
  T outside{};
  if constexpr (std::is_arithmetic_v<T>) outside = kOutside<T>;
  if constexpr (std::is_same_v<T, tCIWString>) outside = kNowhere;
  // Only the refusal matters here, not the result. Without a description, addAllowed() adds
  // nothing and the usual values remain.
  accepts(outside, refusal);
  addAllowed(refusal, candidates);
  for (const T& candidate : candidates) {
    tStatus2 status;
    if (std::ranges::find(values, tUserValue(candidate)) == values.end() && accepts(candidate, status)) values.push_back(candidate);
  }
  values.push_back(outside);
  return values;
}

// The last parameter only lets the compiler deduce the alternatives of the variant. It is never
// dereferenced, so callers pass null.
template <class... T, class tVisit>
void visitAs(iAttribute& attribute, const tVisit& visit, std::variant<T...>*) {
  // Returning true ends the fold at the first type that fits. If none fits, visit isn't called.
  const auto tryAs = [&]<class V>(tAttribute<V>* typed) { return typed && (visit(*typed), true); };
  (tryAs(dynamic_cast<tAttribute<T>*>(&attribute)) || ...);
}
}

tUserValue readRequested(iAttribute& attribute) {
  tUserValue value;
  visitAs(
      attribute, [&](const auto& typed) { value = typed.getRequestedValue(); }, static_cast<tUserValue*>(nullptr));
  return value;
}

std::optional<tChoice> findChoice(const tUserTask& task, const tTaskKind& kind, tScope scope, u32 id) {
  const tVector<iAttribute*> attributes = task.find(scope, id, tUserTask::kAllChannels);
  if (attributes.empty()) return std::nullopt;
  std::vector<tUserValue> values;
  visitAs(
      *attributes.front(), [&](const auto& typed) { values = offerValues(typed); }, static_cast<tUserValue*>(nullptr));
  // Inserting behind the first value keeps both ends in place: a known c turns {a, b, outside}
  // into {a, c, b, outside}.
  for (const tTopic& topic : kind.topics)
    for (const tChoice& known : topic)
      for (const tUserValue& value : known.values)
        if (known.id == id && known.scope == scope && std::ranges::find(values, value) == values.end()) values.insert(values.begin() + 1, value);
  return tChoice(scope, id, std::move(values));
}

}
