#pragma once

// What forms calculate of their fields: "SUM", "PRD", "AVG", "MIN" or "MAX", in any case.

#include <span>
#include <string_view>
#include <vector>

#include "base/wide_string.h"

namespace scripting {

// Any other operation gives `a`.
double CombineSimple(std::u16string_view operation, double a, double b);
// The result has six decimals. Any other operation gives 0.
double CalculateSimple(std::u16string_view operation, std::span<const double> numbers);

// "a, b,c"
std::vector<CJXQ_WideString> SplitFieldNames(std::u16string_view names);

}  // namespace scripting
