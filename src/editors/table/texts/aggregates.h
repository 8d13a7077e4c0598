#pragma once

// Sum, average, largest and smallest of numbers that are texts. Percentages take part with their value; a
// result of percentages alone is one too. All are empty for an empty list.

#include <string>
#include <vector>

namespace editors {

using NumberTexts = std::vector<std::string>;

std::string SumNumbers(const NumberTexts& numbers);
// A cell with several numbers counts once.
std::string AverageNumbers(const NumberTexts& numbers, int cell_count);
std::string MaxNumber(const NumberTexts& numbers);
std::string MinNumber(const NumberTexts& numbers);

}  // namespace editors
