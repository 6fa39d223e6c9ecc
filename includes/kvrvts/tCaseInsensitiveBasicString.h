#pragma once
#include "kvgufu/text.h"

namespace nKVRVTS100 {
// The wide string of channel, device and terminal names and of string attributes: == and < ignore case,
// with a string, a view or a literal on either side. find and rfind stay exact.
template <class C>
class tCaseInsensitiveBasicString : public tBasicString<C> {
 public:
  using tIgnoresCase = void;
  using tView = typename tBasicString<C>::tView;
  using tBasicString<C>::tBasicString;
  using tBasicString<C>::operator=;
  tCaseInsensitiveBasicString() noexcept = default;
  tCaseInsensitiveBasicString(const tBasicString<C>& other) noexcept : tBasicString<C>(other) {}

  template <class S>
  requires(std::convertible_to<const S&, tView>) friend bool operator==(const tCaseInsensitiveBasicString& a, const S& b) noexcept {
    return compare(a.view(), tView(b)) == 0;
  }
  template <class S>
  requires(std::convertible_to<const S&, tView>) friend std::weak_ordering operator<=>(const tCaseInsensitiveBasicString& a, const S& b) noexcept {
    return compare(a.view(), tView(b)) <=> 0;
  }

 private:
  static i32 compare(tView a, tView b) noexcept { return compareCaseInsensitiveW(a.data(), a.data() + a.size(), b.data(), b.data() + b.size()); }
};
}
using tCIWString = nKVRVTS100::tCaseInsensitiveBasicString<char16_t>;

extern template class nKVRVTS100::tCaseInsensitiveBasicString<char16_t>;
extern template class tVector<tCIWString>;
