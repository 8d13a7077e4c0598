#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>

namespace base {

// A vector of plain values that allocates only when it outgrows the room inside it.
template <class T, size_t kRoom>
requires std::is_trivially_copyable_v<T>
class InlineVector {
 public:
  InlineVector() = default;
  InlineVector(const InlineVector& other) { Append(other); }
  InlineVector(InlineVector&& other) noexcept { *this = std::move(other); }
  InlineVector& operator=(const InlineVector& other) {
    if (this == &other) return *this;
    clear();
    Append(other);
    return *this;
  }
  InlineVector& operator=(InlineVector&& other) noexcept {
    if (this == &other) return *this;
    heap_ = std::move(other.heap_);
    capacity_ = std::exchange(other.capacity_, kRoom);
    size_ = std::exchange(other.size_, 0);
    if (!heap_) std::copy_n(other.inside_.begin(), size_, inside_.begin());
    return *this;
  }

  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }

  T* begin() { return heap_ ? heap_.get() : inside_.data(); }
  const T* begin() const { return heap_ ? heap_.get() : inside_.data(); }
  T* end() { return begin() + size_; }
  const T* end() const { return begin() + size_; }
  T& operator[](size_t index) { return begin()[index]; }
  const T& operator[](size_t index) const { return begin()[index]; }
  T& back() { return begin()[size_ - 1]; }

  void clear() { size_ = 0; }
  void reserve(size_t count) {
    if (count <= capacity_) return;
    count = std::max<size_t>(count, 2 * capacity_);
    auto larger = std::make_unique_for_overwrite<T[]>(count);
    std::copy_n(begin(), size_, larger.get());
    heap_ = std::move(larger);
    capacity_ = count;
  }
  void push_back(T value) {
    reserve(size_ + 1);
    begin()[size_++] = value;
  }
  // The values may be this vector's own.
  void Append(const InlineVector& values) {
    const size_t count = values.size();
    reserve(size_ + count);
    std::copy_n(values.begin(), count, end());
    size_ += count;
  }

  void Insert(size_t index, T value) {
    reserve(size_ + 1);
    std::copy_backward(begin() + index, end(), end() + 1);
    begin()[index] = value;
    ++size_;
  }
  // Removes the values from `first` up to, not including, `last`.
  void Erase(size_t first, size_t last) {
    std::copy(begin() + last, end(), begin() + first);
    size_ -= last - first;
  }

 private:
  // The values are in `heap_` as soon as it exists.
  std::unique_ptr<T[]> heap_;
  uint32_t size_ = 0, capacity_ = kRoom;
  std::array<T, kRoom> inside_{};
};

}  // namespace base
