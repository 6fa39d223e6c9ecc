#pragma once
#include <concepts>
#include <initializer_list>
#include <iterator>
#include <type_traits>
#include <vector>
#include "kvgufu/allocation.h"

template <class T>
concept tHasAllocationFlag = requires(const T& value) {
  { value.allocationFailed() } -> std::same_as<bool>;
};

// std::vector whose growth never throws: a growing call that fails changes nothing and sets the flag.
// Whoever holds one calls `checkAllocation` before he reads or hands on its contents. A copy of a flagged list is flagged.
template <class T>
class tVector {
  static_assert(!std::is_same_v<T, bool>, "use u8 for flags");

 public:
  using value_type = T;
  using size_type = std::size_t;
  using difference_type = std::ptrdiff_t;
  using reference = T&;
  using const_reference = const T&;
  using iterator = typename std::vector<T>::iterator;
  using const_iterator = typename std::vector<T>::const_iterator;

  tVector() noexcept = default;
  tVector(std::initializer_list<T> list) noexcept { assign(list.begin(), list.end()); }
  explicit tVector(size_type count) noexcept { resize(count); }
  tVector(size_type count, const T& value) noexcept { resize(count, value); }
  template <std::input_iterator tIterator>
  tVector(tIterator first, tIterator last) noexcept {
    assign(first, last);
  }
  tVector(const tVector& other) noexcept { *this = other; }
  tVector(tVector&& other) noexcept : items(std::move(other.items)), failed(std::exchange(other.failed, false)) {}
  ~tVector() = default;
  tVector& operator=(const tVector& other) noexcept {
    if (this != &other && grow(other.size(), [&] { items = other.items; })) failed = other.failed;
    return *this;
  }
  tVector& operator=(std::initializer_list<T> list) noexcept {
    assign(list.begin(), list.end());
    return *this;
  }
  tVector& operator=(tVector&& other) noexcept {
    items = std::move(other.items);
    failed = std::exchange(other.failed, false);
    return *this;
  }

  // The flag. For a vector of strings or vectors it also tells of theirs.
  bool allocationFailed() const noexcept {
    if constexpr (tHasAllocationFlag<T>)
      for (const T& item : items)
        if (item.allocationFailed()) return true;
    return failed;
  }
  void clearAllocationFailed() noexcept { failed = false; }
  void checkAllocation(i32& status) const noexcept {  // -50352 when the flag is set
    if (allocationFailed()) mergeStatus(status, kStatusNoMemory);
  }

  size_type size() const noexcept { return items.size(); }
  bool empty() const noexcept { return items.empty(); }
  size_type capacity() const noexcept { return items.capacity(); }
  T* data() noexcept { return items.data(); }
  const T* data() const noexcept { return items.data(); }
  T& operator[](size_type index) noexcept { return items[index]; }
  const T& operator[](size_type index) const noexcept { return items[index]; }
  T& front() noexcept { return items.front(); }
  const T& front() const noexcept { return items.front(); }
  T& back() noexcept { return items.back(); }
  const T& back() const noexcept { return items.back(); }
  iterator begin() noexcept { return items.begin(); }
  iterator end() noexcept { return items.end(); }
  const_iterator begin() const noexcept { return items.begin(); }
  const_iterator end() const noexcept { return items.end(); }

  void push_back(const T& value) noexcept {
    grow(1, [&] { items.push_back(value); });
  }
  void push_back(T&& value) noexcept {
    grow(1, [&] { items.push_back(std::move(value)); });
  }
  template <class... tArguments>
  void emplace_back(tArguments&&... arguments) noexcept {
    grow(1, [&] { items.emplace_back(std::forward<tArguments>(arguments)...); });
  }
  template <std::input_iterator tIterator>
  void assign(tIterator first, tIterator last) noexcept {
    if (grow(first == last ? 0 : 1, [&] { items.assign(first, last); })) failed = false;
  }
  iterator insert(const_iterator position, const T& value) noexcept {  // end() when it failed
    iterator result = items.end();
    return grow(1, [&] { result = items.insert(position, value); }) ? result : items.end();
  }
  template <std::input_iterator tIterator>
  void insert(const_iterator position, tIterator first, tIterator last) noexcept {
    grow(first == last ? 0 : 1, [&] { items.insert(position, first, last); });
  }
  void resize(size_type count) noexcept {
    grow(count > size(), [&] { items.resize(count); });
  }
  void resize(size_type count, const T& value) noexcept {
    grow(count > size(), [&] { items.resize(count, value); });
  }
  void reserve(size_type count) noexcept {
    grow(count > capacity(), [&] { items.reserve(count); });
  }
  iterator erase(const_iterator position) noexcept { return items.erase(position); }
  iterator erase(const_iterator first, const_iterator last) noexcept { return items.erase(first, last); }
  void pop_back() noexcept { items.pop_back(); }
  void clear() noexcept { items.clear(); }

  friend bool operator==(const tVector& a, const tVector& b) noexcept { return a.items == b.items; }

 private:
  template <class tStep>
  bool grow(size_type count, tStep&& step) noexcept {
    const bool isDone = _memTryGrowing(count > 0, step);
    if (!isDone) failed = true;
    return isDone;
  }

  std::vector<T> items;
  bool failed = false;
};

// Compiled once, in kvgufu.
extern template class tVector<u8>;
extern template class tVector<i32>;
extern template class tVector<u32>;
extern template class tVector<f64>;
