#pragma once

// Arithmetic that is safe for any number a file may hold.

#include <concepts>
#include <cstdint>
#include <limits>
#include <optional>

namespace base {

// Truncates toward zero and saturates; NaN is 0. A plain cast is undefined outside the range.
constexpr int ToIntClamped(double value) {
  constexpr int kLeast = std::numeric_limits<int>::min();
  constexpr int kGreatest = std::numeric_limits<int>::max();
  if (value > kLeast && value < kGreatest) [[likely]]
    return static_cast<int>(value);
  return value > 0 ? kGreatest : value < 0 ? kLeast : 0;
}

// The same with other roundings; RoundToInt takes halves away from zero.
constexpr int RoundToInt(double value) { return ToIntClamped(value >= 0 ? value + 0.5 : value - 0.5); }

constexpr int FloorToInt(double value) {
  const int whole = ToIntClamped(value);
  return whole - (value < whole && whole != std::numeric_limits<int>::min());
}

constexpr int CeilToInt(double value) {
  const int whole = ToIntClamped(value);
  return whole + (value > whole && whole != std::numeric_limits<int>::max());
}

template <std::integral T>
constexpr T DivideRoundingUp(T value, std::type_identity_t<T> divisor) {  // for values from 0 up
  return value / divisor + (value % divisor != 0);
}

// An integer that remembers whether any step on its way overflowed:
//   const std::optional<size_t> size = (Checked<size_t>(width) * height * 4).Value();
template <std::integral T>
class Checked {
 public:
  template <std::integral U>
  constexpr Checked(U value) {
    overflowed_ = __builtin_add_overflow(value, 0, &value_);
  }

  constexpr bool IsValid() const { return !overflowed_; }
  constexpr std::optional<T> Value() const { return overflowed_ ? std::nullopt : std::optional(value_); }

  friend constexpr Checked operator+(Checked a, Checked b) {
    a.overflowed_ |= __builtin_add_overflow(a.value_, b.value_, &a.value_) || b.overflowed_;
    return a;
  }
  friend constexpr Checked operator-(Checked a, Checked b) {
    a.overflowed_ |= __builtin_sub_overflow(a.value_, b.value_, &a.value_) || b.overflowed_;
    return a;
  }
  friend constexpr Checked operator*(Checked a, Checked b) {
    a.overflowed_ |= __builtin_mul_overflow(a.value_, b.value_, &a.value_) || b.overflowed_;
    return a;
  }

 private:
  T value_ = 0;
  bool overflowed_ = false;
};

}  // namespace base

using CheckedInt32 = base::Checked<int32_t>;
using CheckedInt64 = base::Checked<int64_t>;

constexpr int RoundFloatToInt(float value) { return base::RoundToInt(value); }
