#pragma once

#include <cstdint>

#include "base/wide_string.h"

// An exact decimal number of up to 96 bits, with 0 to 28 digits behind the point. Zero is never negative.
// Nothing fails: digits that don't fit are lost, and dividing by zero gives zero.
class CJXQ_DecimalNumber {
 public:
  static constexpr int kMaxScale = 28;

  CJXQ_DecimalNumber() = default;
  explicit CJXQ_DecimalNumber(int value);
  // Reads up to the first character that is not part of a number.
  explicit CJXQ_DecimalNumber(CJXQ_WideView text);
  // Makes a number with that many digits behind the point, the last one rounded.
  CJXQ_DecimalNumber(double value, int digits);

  CJXQ_WideString ToText() const;  // "0.50": zeros at the end stay
  double ToDouble() const;
  int GetScale() const { return scale_; }
  bool IsZero() const { return magnitude_ == 0; }

  int CompareTo(const CJXQ_DecimalNumber& other) const;  // -1, 0 or 1
  CJXQ_DecimalNumber Multiply(const CJXQ_DecimalNumber& factor) const;
  CJXQ_DecimalNumber Divide(const CJXQ_DecimalNumber& divisor) const;
  void Rescale(int scale);  // halves are rounded away from zero

 private:
  using Magnitude = unsigned __int128;

  CJXQ_DecimalNumber(Magnitude magnitude, int scale, bool is_negative)
      : magnitude_(magnitude), scale_(scale), is_negative_(is_negative && magnitude != 0) {}
  template <class Wide>
  static CJXQ_DecimalNumber FromWide(Wide value, int scale, bool is_negative);

  Magnitude magnitude_ = 0;
  int scale_ = 0;
  bool is_negative_ = false;
};
