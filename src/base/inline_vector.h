#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <type_traits>
#include <utility>
#include <vector>

namespace base {

// A vector of plain values that allocates only when it outgrows the room inside it.
template <class T, size_t kRoom>
requires std::is_trivially_copyable_v<T>
class InlineVector {
 public:
  size_t size() const { return heap_.empty() ? inside_count_ : heap_.size(); }
  bool empty() const { return size() == 0; }

  T* begin() { return heap_.empty() ? inside_.data() : heap_.data(); }
  const T* begin() const { return heap_.empty() ? inside_.data() : heap_.data(); }
  T* end() { return begin() + size(); }
  const T* end() const { return begin() + size(); }
  T& operator[](size_t index) { return begin()[index]; }
  const T& operator[](size_t index) const { return begin()[index]; }

  void push_back(T value) { Insert(size(), value); }
  void clear() {
    heap_.clear();
    inside_count_ = 0;
  }

  void Insert(size_t index, T value) {
    if (inside_count_ == kRoom) {
      heap_.reserve(2 * kRoom);
      heap_.assign(inside_.begin(), inside_.end());
      inside_count_ = 0;
    }
    if (!heap_.empty()) {
      heap_.insert(heap_.begin() + index, value);
      return;
    }
    for (size_t i = inside_count_++; i > index; --i) inside_[i] = inside_[i - 1];
    inside_[index] = value;
  }

  // Removes the values from `first` up to, not including, `last`.
  void Erase(size_t first, size_t last) {
    if (!heap_.empty()) {
      heap_.erase(heap_.begin() + first, heap_.begin() + last);
      return;
    }
    std::copy(begin() + last, end(), begin() + first);
    inside_count_ -= last - first;
  }

 private:
  // The values are all in one of the two.
  std::array<T, kRoom> inside_{};
  size_t inside_count_ = 0;
  std::vector<T> heap_;
};

}  // namespace base
