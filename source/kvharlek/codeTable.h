#pragma once
#include "names.h"

namespace nKVHARLEK_1_0 {
template <class T>
struct tCodeRow {  // T: an enumeration value or a text
  T value;
  i32 code;
};

template <class T>
constexpr bool isSameValue(const T& a, const T& b) {  // wide texts are names: any letter case
  if constexpr (std::is_convertible_v<T, std::u16string_view>) {
    const std::u16string_view first(a), second(b);
    return compareCaseInsensitiveW(first.data(), first.data() + first.size(), second.data(), second.data() + second.size()) == 0;
  } else if constexpr (std::is_convertible_v<T, std::string_view>)
    return std::string_view(a) == std::string_view(b);
  else
    return a == b;
}

// Both give 0 or an empty value, and set the error where they are called, when no row fits.
template <class T, std::size_t n>
i32 codeOf(const tCodeRow<T> (&rows)[n], const std::type_identity_t<T>& value, i32 error, tStatus2& status,
           std::source_location where = std::source_location::current()) {
  if (status.isFatal()) return 0;
  for (const auto& row : rows)
    if (isSameValue(row.value, value)) return row.code;
  status.setCode(error, "kvovru", nullptr, where);
  return 0;
}
template <class T, std::size_t n>
T valueOf(const tCodeRow<T> (&rows)[n], i32 code, i32 error, tStatus2& status, std::source_location where = std::source_location::current()) {
  if (status.isFatal()) return T();
  for (const auto& row : rows)
    if (row.code == code) return row.value;
  status.setCode(error, "kvovru", nullptr, where);
  return T();
}
}
