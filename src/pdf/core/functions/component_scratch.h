#pragma once

#include <array>
#include <span>
#include <vector>

// The components of one colour, or the arguments of one function call: zeroed floats that need no
// allocation unless there are more than sixteen.
class ComponentScratch {
 public:
  ComponentScratch() = default;
  explicit ComponentScratch(size_t count) : count_(count) {
    if (count > in_place_.size()) on_heap_.resize(count);
  }

  size_t size() const { return count_; }
  float* begin() { return on_heap_.empty() ? in_place_.data() : on_heap_.data(); }
  const float* begin() const { return on_heap_.empty() ? in_place_.data() : on_heap_.data(); }
  float* end() { return begin() + count_; }
  const float* end() const { return begin() + count_; }
  float& operator[](size_t index) { return begin()[index]; }
  float operator[](size_t index) const { return begin()[index]; }

 private:
  std::array<float, 16> in_place_{};
  std::vector<float> on_heap_;
  size_t count_ = 0;
};
