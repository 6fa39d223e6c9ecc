#pragma once
#include <compare>
#include <string>
#include <string_view>
#include "kvgufu/tVector.h"

// std::basic_string with the same flag, which passes on to all that is made of a string: copies, parts, sums.
// Positions behind the end count as the end; nothing throws.
template <class C>
class tBasicString {
 public:
  using value_type = C;
  using size_type = std::size_t;
  using tView = std::basic_string_view<C>;
  using iterator = typename std::basic_string<C>::iterator;
  using const_iterator = typename std::basic_string<C>::const_iterator;
  static constexpr size_type npos = tView::npos;

  tBasicString() noexcept = default;
  tBasicString(const C* text) noexcept {
    if (text) assign(tView(text));
  }  // null: empty
  tBasicString(const C* text, size_type length) noexcept { assign(tView(text, length)); }
  tBasicString(size_type count, C character) noexcept { append(count, character); }
  template <class S>
  requires(std::convertible_to<const S&, tView> && !std::derived_from<S, tBasicString> && !std::convertible_to<const S&, const C*>)
      tBasicString(const S& text)
  noexcept { assign(tView(text)); }
  tBasicString(const tBasicString& other) noexcept { *this = other; }
  tBasicString(tBasicString&& other) noexcept : text(std::move(other.text)), failed(std::exchange(other.failed, false)) { other.text.clear(); }
  ~tBasicString() = default;
  tBasicString& operator=(const tBasicString& other) noexcept {
    if (this != &other && grow(other.size(), [&] { text = other.text; })) failed = other.failed;
    return *this;
  }
  tBasicString& operator=(const C* other) noexcept {
    assign(other ? tView(other) : tView());
    return *this;
  }
  tBasicString& operator=(tBasicString&& other) noexcept {
    if (this == &other) return *this;
    text = std::move(other.text);
    other.text.clear();
    failed = std::exchange(other.failed, false);
    return *this;
  }

  bool allocationFailed() const noexcept { return failed; }
  void clearAllocationFailed() noexcept { failed = false; }
  template <class S>
  void inheritAllocationFailure(const S& source) noexcept {
    failed |= source.allocationFailed();
  }
  void checkAllocation(i32& status) const noexcept {
    if (failed) mergeStatus(status, kStatusNoMemory);
  }

  operator tView() const noexcept { return text; }
  tView view() const noexcept { return text; }
  const C* c_str() const noexcept { return text.c_str(); }
  const C* data() const noexcept { return text.data(); }
  C* data() noexcept { return text.data(); }
  size_type size() const noexcept { return text.size(); }
  size_type capacity() const noexcept { return text.capacity(); }
  bool empty() const noexcept { return text.empty(); }
  C& operator[](size_type index) noexcept { return text[index]; }
  const C& operator[](size_type index) const noexcept { return text[index]; }
  const C& back() const noexcept { return text.back(); }
  iterator begin() noexcept { return text.begin(); }
  iterator end() noexcept { return text.end(); }
  const_iterator begin() const noexcept { return text.begin(); }
  const_iterator end() const noexcept { return text.end(); }

  void assign(tView other) noexcept {
    if (grow(other.size(), [&] { text = other; })) failed = false;
  }
  tBasicString& append(tView other) noexcept {
    grow(other.size(), [&] { text.append(other); });
    return *this;
  }
  template <std::derived_from<tBasicString> S>
  tBasicString& append(const S& other) noexcept {
    inheritAllocationFailure(other);
    return append(other.view());
  }
  tBasicString& append(size_type count, C character) noexcept {
    grow(count, [&] { text.append(count, character); });
    return *this;
  }
  tBasicString& operator+=(tView other) noexcept { return append(other); }
  template <std::derived_from<tBasicString> S>
  tBasicString& operator+=(const S& other) noexcept {
    return append(other);
  }
  void push_back(C character) noexcept { append(1, character); }
  void insert(size_type position, tView other) noexcept {
    grow(other.size(), [&] { text.insert(clamp(position), other); });
  }
  void replace(size_type position, size_type count, tView other) noexcept {
    grow(other.size(), [&] { text.replace(clamp(position), count, other); });
  }
  void resize(size_type count, C fill = C()) noexcept {
    grow(count > size(), [&] { text.resize(count, fill); });
  }
  void reserve(size_type count) noexcept {
    grow(count > capacity(), [&] { text.reserve(count); });
  }
  void clear() noexcept { text.clear(); }

  tBasicString substr(size_type position, size_type count = npos) const noexcept {
    tBasicString part(view().substr(clamp(position), count));
    part.inheritAllocationFailure(*this);
    return part;
  }
  size_type find(tView pattern, size_type start = 0) const noexcept { return text.find(pattern, start); }
  size_type find(C character, size_type start = 0) const noexcept { return text.find(character, start); }
  size_type rfind(C character, size_type start = npos) const noexcept { return text.rfind(character, start); }
  size_type find_first_of(tView set, size_type start = 0) const noexcept { return text.find_first_of(set, start); }
  size_type find_first_not_of(tView set, size_type start = 0) const noexcept { return text.find_first_not_of(set, start); }
  size_type find_last_not_of(tView set, size_type start = npos) const noexcept { return text.find_last_not_of(set, start); }
  bool starts_with(tView other) const noexcept { return text.starts_with(other); }
  bool ends_with(tView other) const noexcept { return text.ends_with(other); }

  friend tBasicString operator+(tBasicString a, tView b) noexcept {
    a.append(b);
    return a;
  }

  template <std::derived_from<tBasicString> S>
  friend tBasicString operator+(tBasicString a, const S& b) noexcept {
    a.append(b);
    return a;
  }

  // Exact comparison, with another string, a view or a literal.
  template <class S>
  requires(std::convertible_to<const S&, tView> && !requires { typename S::tIgnoresCase; }) friend bool operator==(const tBasicString& a,
                                                                                                                   const S& b) noexcept {
    return a.view() == tView(b);
  }
  template <class S>
  requires(std::convertible_to<const S&, tView> && !requires { typename S::tIgnoresCase; }) friend std::strong_ordering operator<=>(
      const tBasicString& a, const S& b) noexcept {
    return a.view() <=> tView(b);
  }

 private:
  size_type clamp(size_type position) const noexcept { return position < size() ? position : size(); }
  template <class tStep>
  bool grow(size_type count, tStep&& step) noexcept {
    const bool isDone = _memTryGrowing(count > 0, step);
    if (!isDone) failed = true;
    return isDone;
  }

  std::basic_string<C> text;
  bool failed = false;
};

using tNString = tBasicString<char>;      // narrow text: UTF-8 where it is not ASCII
using tWString = tBasicString<char16_t>;  // wide text: UTF-16; literals u"..."

extern template class tBasicString<char>;
extern template class tBasicString<char16_t>;
extern template class tVector<tNString>;
extern template class tVector<tWString>;
