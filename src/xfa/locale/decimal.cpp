/*
 * Keeps a decimal number as a whole magnitude below 2^96, a count of digits behind the point and a
 * sign, so 12.50 is 1250 with scale 2. Products, quotients and comparisons are worked out in 256
 * bits, and FromWide brings the first two back to 96 bits by giving up digits behind the point. A
 * double is printed, parsed as text, shifted by its exponent and rounded by Rescale.
 */
#include "xfa/locale/decimal.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/ascii.h"

namespace {

using Uint128 = unsigned __int128;

constexpr Uint128 kLimit = Uint128(1) << 96;

// 256 bits, the lowest first.
struct WideNumber {
  std::array<uint32_t, 8> words = {};

  WideNumber() = default;
  explicit WideNumber(Uint128 value) {
    for (int i = 0; i < 4; ++i) words[i] = static_cast<uint32_t>(value >> 32 * i);
  }

  Uint128 Low() const {
    Uint128 value = 0;
    for (int i = 3; i >= 0; --i) value = value << 32 | words[i];
    return value;
  }
  bool Fits(int word_count) const {
    return std::all_of(words.begin() + word_count, words.end(), [](uint32_t word) { return word == 0; });
  }
  bool operator<(const WideNumber& other) const {
    return std::lexicographical_compare(words.rbegin(), words.rend(), other.words.rbegin(),
                                        other.words.rend());
  }

  void MultiplyBy(uint32_t factor) {
    uint64_t carry = 0;
    for (uint32_t& word : words) {
      carry += uint64_t{word} * factor;
      word = static_cast<uint32_t>(carry);
      carry >>= 32;
    }
  }
  uint32_t DivideBy(uint32_t divisor) {  // returns the remainder
    uint64_t rest = 0;
    for (auto word = words.rbegin(); word != words.rend(); ++word) {
      rest = rest << 32 | *word;
      *word = static_cast<uint32_t>(rest / divisor);
      rest %= divisor;
    }
    return static_cast<uint32_t>(rest);
  }
};

// Of two 96-bit numbers.
WideNumber Product(Uint128 a, Uint128 b) {
  WideNumber product;
  for (int i = 0; i < 3; ++i) {
    uint64_t carry = 0;
    const uint64_t digit = static_cast<uint32_t>(a >> 32 * i);
    // b uses only three words, so the fourth round adds a zero product and stores the last carry.
    // Even with all parts at their maximum the sum is exactly 2^64 - 1.
    for (int k = 0; k < 4; ++k) {
      carry += product.words[i + k] + digit * static_cast<uint32_t>(b >> 32 * k);
      product.words[i + k] = static_cast<uint32_t>(carry);
      carry >>= 32;
    }
  }
  return product;
}

// Binary long division: takes one bit at a time and sets a quotient bit wherever the divisor goes
// into the rest. Divide rules out a zero divisor beforehand.
WideNumber Quotient(const WideNumber& dividend, Uint128 divisor) {
  WideNumber quotient;
  Uint128 rest = 0;  // stays below the divisor, which has 96 bits
  for (int bit = 255; bit >= 0; --bit) {
    rest = rest << 1 | (dividend.words[bit / 32] >> bit % 32 & 1);
    if (rest < divisor) continue;
    rest -= divisor;
    quotient.words[bit / 32] |= 1u << bit % 32;
  }
  return quotient;
}

}  // namespace

// Drops digits behind the point until the number fits.
template <class Wide>
CJXQ_DecimalNumber CJXQ_DecimalNumber::FromWide(Wide value, int scale, bool is_negative) {
  // The digit dropped last decides the rounding alone, as those before it lie further right: 249
  // with scale 30 loses 9, then 4, and becomes 2 with scale 28.
  uint32_t dropped = 0;
  for (; scale > 0 && (scale > kMaxScale || !value.Fits(3)); --scale) dropped = value.DivideBy(10);
  return {(value.Low() + (dropped >= 5 ? 1 : 0)) % kLimit, scale, is_negative};
}

// Widened to 64 bits first, because the absolute value of the lowest int does not fit in an int.
CJXQ_DecimalNumber::CJXQ_DecimalNumber(int value)
    : CJXQ_DecimalNumber(static_cast<Magnitude>(std::abs(int64_t{value})), 0, value < 0) {}

CJXQ_DecimalNumber::CJXQ_DecimalNumber(CJXQ_WideView text) {
  text.remove_prefix(std::min(text.find_first_not_of(u' '), text.size()));
  const bool is_negative = text.starts_with(u'-');
  if (is_negative || text.starts_with(u'+')) text.remove_prefix(1);
  bool has_point = false;
  for (const char16_t c : text) {
    if (c == '.') {
      has_point = true;
      continue;
    }
    if (!base::IsAsciiDigit(c) || (has_point && scale_ == kMaxScale)) break;
    magnitude_ = (magnitude_ * 10 + (c - '0')) % kLimit;
    scale_ += has_point;
  }
  is_negative_ = is_negative && magnitude_ != 0;
}

CJXQ_DecimalNumber::CJXQ_DecimalNumber(double value, int digits) : scale_(std::clamp(digits, 0, kMaxScale)) {
  // The shortest text that means this number: 1.005 has no more digits for a user, whatever is stored.
  const CJXQ_WideString text = CJXQ_WideString::Format(u"%.15g", std::abs(value));
  // The limit lies just below 2^96, so the multiplications by ten for a positive exponent cannot
  // overflow. Larger values, infinity and NaN leave zero with the requested scale.
  if (!std::isfinite(value) || std::abs(value) >= 7.9e28) return;
  const int exponent_at = text.Find(u"e");
  CJXQ_DecimalNumber number{CJXQ_WideView(text).substr(0, exponent_at < 0 ? text.size() : exponent_at)};
  if (exponent_at >= 0) {
    int exponent = 0;
    for (size_t i = exponent_at + 2; i < text.size(); ++i) exponent = exponent * 10 + (text[i] - '0');
    if (text[exponent_at + 1] == '-') {
      // Dividing by ten only moves the point: 1.5e-07 is read as 15 with scale 1 and ends with
      // scale 8. At kMaxScale a digit is rounded off first to make room.
      for (; exponent > 0; --exponent) {
        if (number.scale_ == kMaxScale) number.Rescale(kMaxScale - 1);
        ++number.scale_;
      }
    } else {
      for (; exponent > 0; --exponent) {
        if (number.scale_ > 0) {
          --number.scale_;
        } else {
          number.magnitude_ = number.magnitude_ * 10 % kLimit;
        }
      }
    }
  }
  number.Rescale(scale_);
  *this = {number.magnitude_, scale_, value < 0};
}

CJXQ_WideString CJXQ_DecimalNumber::ToText() const {
  std::u16string text;
  // Writes the digits backwards and pads with zeros until the scale is filled: 5 with scale 3
  // gives "500.", then gets a zero for the whole part and is reversed to "0.005".
  for (Magnitude rest = magnitude_; rest > 0 || static_cast<int>(text.size()) <= scale_; rest /= 10) {
    text += static_cast<char16_t>('0' + static_cast<int>(rest % 10));
    if (static_cast<int>(text.size()) == scale_) text += u'.';
  }
  if (text.ends_with(u'.')) text += u'0';
  if (is_negative_) text += u'-';
  std::ranges::reverse(text);
  return text;
}

double CJXQ_DecimalNumber::ToDouble() const {
  const double value = static_cast<double>(magnitude_) / std::pow(10.0, scale_);
  return is_negative_ ? -value : value;
}

int CJXQ_DecimalNumber::CompareTo(const CJXQ_DecimalNumber& other) const {
  // This relies on zero never being negative; otherwise two zeros could differ.
  if (is_negative_ != other.is_negative_) return is_negative_ ? -1 : 1;
  WideNumber a(magnitude_), b(other.magnitude_);
  for (int scale = scale_; scale < other.scale_; ++scale) a.MultiplyBy(10);
  for (int scale = other.scale_; scale < scale_; ++scale) b.MultiplyBy(10);
  const int order = a < b ? -1 : b < a ? 1 : 0;
  return is_negative_ ? -order : order;
}

CJXQ_DecimalNumber CJXQ_DecimalNumber::Multiply(const CJXQ_DecimalNumber& factor) const {
  return FromWide(Product(magnitude_, factor.magnitude_), scale_ + factor.scale_,
                  is_negative_ != factor.is_negative_);
}

CJXQ_DecimalNumber CJXQ_DecimalNumber::Divide(const CJXQ_DecimalNumber& divisor) const {
  if (divisor.IsZero()) return {};
  WideNumber dividend(magnitude_);
  int scale = scale_ - divisor.scale_;
  for (; scale < 0; ++scale) dividend.MultiplyBy(10);
  const int least_scale = scale;
  // The next loop would never end for zero, which fits however often it is multiplied.
  if (IsZero()) return {0, least_scale, false};

  // Scales the dividend up to nearly 224 bits. Divided by at most 96 bits, that still gives a
  // quotient of more than 96 bits, so FromWide has spare digits to round from.
  for (; dividend.Fits(7); ++scale) dividend.MultiplyBy(10);
  dividend.DivideBy(10);
  --scale;
  CJXQ_DecimalNumber result =
      FromWide(Quotient(dividend, divisor.magnitude_), scale, is_negative_ != divisor.is_negative_);
  // Removes the zeros that the scaling added, but stops at the scale the operands imply: 6 / 4
  // becomes 1.5, while 1.50 / 0.5 stays 3.0.
  for (; result.scale_ > least_scale && result.magnitude_ % 10 == 0; --result.scale_) result.magnitude_ /= 10;
  return result;
}

void CJXQ_DecimalNumber::Rescale(int scale) {
  scale = std::clamp(scale, 0, kMaxScale);
  for (; scale_ < scale; ++scale_) magnitude_ = magnitude_ * 10 % kLimit;
  if (scale_ > scale) {
    Magnitude unit = 1;
    for (; scale_ > scale; --scale_) unit *= 10;
    magnitude_ = (magnitude_ + unit / 2) / unit;
  }
  // Rounding can reach zero, as with -0.04 at scale 1, and zero must lose its sign.
  is_negative_ = is_negative_ && magnitude_ != 0;
}
