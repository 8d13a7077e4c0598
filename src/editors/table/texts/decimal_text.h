#pragma once

// Exact arithmetic with decimal numbers of any length. They are stored as text: an optional sign, digits, and
// at most one point.

#include <string>
#include <string_view>

namespace editors {

struct DecimalParts {
  bool is_negative = false;
  std::string_view whole, fraction;  // without leading and trailing zeros
};
DecimalParts SplitAtPoint(std::string_view number);

// Returns -1, 0 or 1.
int CompareNumbers(std::string_view a, std::string_view b);
std::string AddNumbers(std::string_view a, std::string_view b);
// The quotient is rounded to six digits more than the number has. `count` is at least 1.
std::string DivideByCount(std::string_view number, int count);
// Multiplies by a power of ten, which may be negative.
std::string MovePoint(std::string_view number, int places);

}  // namespace editors
