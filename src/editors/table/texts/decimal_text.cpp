/*
 * Does decimal arithmetic on the digits themselves. SplitAtPoint cuts a number into a sign and two
 * runs of digits without outer zeros, and each operation starts from these parts. Where the result
 * is a number, JoinAtPoint trims it again and writes it in one normal form, so results can be fed
 * back in. The parts are views into the argument, whose text has to outlive them. Characters are
 * not checked: a letter would be counted as if it were a digit.
 */
#include "editors/table/texts/decimal_text.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

namespace editors {
namespace {

// Trims again, because a carry place or a moved point leaves new zeros: "-" with "07" and "50"
// gives "-7.5". Zero gets no minus.
std::string JoinAtPoint(bool is_negative, std::string_view whole, std::string_view fraction) {
  // A run of nothing but zeros gives npos, which min() turns into the whole length. Below, npos +
  // 1 wraps to 0 and empties such a fraction.
  whole.remove_prefix(std::min(whole.find_first_not_of('0'), whole.size()));
  fraction = fraction.substr(0, fraction.find_last_not_of('0') + 1);
  std::string text(is_negative && !(whole.empty() && fraction.empty()) ? "-" : "");
  text += whole.empty() ? "0" : whole;
  if (!fraction.empty()) (text += '.') += fraction;
  return text;
}

// Needs parts without outer zeros: then the longer whole is the larger one. Fractions compare as
// text from the point on, so "5" is above "25", and "25" above its own beginning "2".
int CompareMagnitudes(const DecimalParts& a, const DecimalParts& b) {
  if (a.whole.size() != b.whole.size()) return a.whole.size() < b.whole.size() ? -1 : 1;
  const int order = a.whole.compare(b.whole);
  const int result = order != 0 ? order : a.fraction.compare(b.fraction);
  return (result > 0) - (result < 0);
}

// Returns all digits without the point, padded with zeros to these lengths.
std::string AlignedDigits(const DecimalParts& number, size_t whole_size, size_t fraction_size) {
  // Both sizes must be at least those of the number, or the unsigned difference wraps.
  std::string digits(whole_size - number.whole.size(), '0');
  (digits += number.whole) += number.fraction;
  digits.append(fraction_size - number.fraction.size(), '0');
  return digits;
}

}  // namespace

DecimalParts SplitAtPoint(std::string_view number) {
  DecimalParts parts;
  if (number.starts_with('-') || number.starts_with('+')) {
    parts.is_negative = number[0] == '-';
    number.remove_prefix(1);
  }
  const size_t point = std::min(number.find('.'), number.size());
  parts.whole = number.substr(0, point);
  // Without a point, point + 1 would lie past the end, where substr throws.
  parts.fraction = number.substr(std::min(point + 1, number.size()));
  parts.whole.remove_prefix(std::min(parts.whole.find_first_not_of('0'), parts.whole.size()));
  parts.fraction = parts.fraction.substr(0, parts.fraction.find_last_not_of('0') + 1);
  return parts;
}

int CompareNumbers(std::string_view a, std::string_view b) {
  const DecimalParts x = SplitAtPoint(a), y = SplitAtPoint(b);
  if (x.is_negative != y.is_negative) return x.is_negative ? -1 : 1;
  // Of two negative numbers, the one with the larger magnitude is the smaller.
  return x.is_negative ? CompareMagnitudes(y, x) : CompareMagnitudes(x, y);
}

std::string AddNumbers(std::string_view a, std::string_view b) {
  DecimalParts larger = SplitAtPoint(a), smaller = SplitAtPoint(b);
  // With the larger magnitude first, a subtraction leaves no borrow at the front, and the result
  // has the sign of that number. For 5 + -7.5, "075" minus "050" is "025", which becomes "-2.5".
  if (CompareMagnitudes(larger, smaller) < 0) std::swap(larger, smaller);
  const size_t whole_size = larger.whole.size() + 1;  // a place for the carry
  const size_t fraction_size = std::max(larger.fraction.size(), smaller.fraction.size());
  std::string sum = AlignedDigits(larger, whole_size, fraction_size);
  const std::string other = AlignedDigits(smaller, whole_size, fraction_size);
  const int sign = larger.is_negative == smaller.is_negative ? 1 : -1;
  int carry = 0;  // -1 is a borrow
  for (size_t i = sum.size(); i-- > 0;) {
    const int digit = sum[i] - '0' + sign * (other[i] - '0') + carry;
    carry = digit > 9 ? 1 : digit < 0 ? -1 : 0;
    // A 12 writes 2 and carries 1; a -3 writes 7 and borrows 1.
    sum[i] = static_cast<char>('0' + digit - 10 * carry);
  }
  const std::string_view digits = sum;
  return JoinAtPoint(larger.is_negative, digits.substr(0, whole_size), digits.substr(whole_size));
}

std::string DivideByCount(std::string_view number, int count) {
  const DecimalParts parts = SplitAtPoint(number);
  int64_t remainder = 0;
  // Long division, one digit at a time. The remainder is shared by both calls, so what is left of
  // the whole goes on into the fraction: 10 / 4 gives "02" and a remainder of 2, from which the
  // rest "500000" makes "2.5".
  const auto divide = [&](std::string_view digits) {
    std::string quotient;
    for (const char digit : digits) {
      remainder = remainder * 10 + (digit - '0');
      quotient += static_cast<char>('0' + remainder / count);
      remainder %= count;
    }
    return quotient;
  };
  const std::string whole = divide(parts.whole);
  std::string fraction = divide(parts.fraction);
  char rest[16];
  const auto end =
      std::to_chars(rest, std::end(rest), static_cast<double>(remainder) / static_cast<double>(count),
                    std::chars_format::fixed, 6)
          .ptr;
  fraction.append(rest + 2, end);  // after "0."
  return JoinAtPoint(parts.is_negative, whole, fraction);
}

std::string MovePoint(std::string_view number, int places) {
  const DecimalParts parts = SplitAtPoint(number);
  std::string digits = std::string(parts.whole) + std::string(parts.fraction);
  // The point's new place among the digits. "12.5" moved by -2 has it at 0, so all of "125" is
  // fraction. "5" moved by -2 has it at -1 and needs one more zero in front: "0.05". "1.5" moved
  // by 3 has it at 4, and "15" is filled up to "1500".
  const int point = static_cast<int>(parts.whole.size()) + places;
  if (point < 0) digits.insert(0, static_cast<size_t>(-point), '0');
  const size_t whole_size = static_cast<size_t>(std::max(point, 0));
  if (digits.size() < whole_size) digits.resize(whole_size, '0');
  const std::string_view all = digits;
  return JoinAtPoint(parts.is_negative, all.substr(0, whole_size), all.substr(whole_size));
}

}  // namespace editors
