#pragma once

// Exact arithmetic on decimal numbers of any length that are kept as texts: an optional sign, digits, and at
// most one point.

#include <string>
#include <string_view>

namespace editors {

struct DecimalParts {
  bool is_negative = false;
  std::string_view whole, fraction;  // without zeros at the outer ends
};
DecimalParts SplitAtPoint(std::string_view number);

// -1, 0 or 1.
int CompareNumbers(std::string_view a, std::string_view b);
std::string AddNumbers(std::string_view a, std::string_view b);
// Exact to the last digit of the number, then rounded to six digits more. The count is at least 1.
std::string DivideByCount(std::string_view number, int count);
// By so many powers of ten. Also negative.
std::string MovePoint(std::string_view number, int places);

}  // namespace editors
