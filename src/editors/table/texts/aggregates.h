#pragma once

// Calculates with numbers that are stored as text. A percentage counts with its value, and the result of
// percentages only is a percentage. All functions return an empty text for an empty list.

#include <string>
#include <vector>

namespace editors {

using NumberTexts = std::vector<std::string>;

std::string SumNumbers(const NumberTexts& numbers);
// Divides the sum by the number of cells, each of which may contain several numbers. Empty without a cell.
std::string AverageNumbers(const NumberTexts& numbers, int cell_count);
std::string MaxNumber(const NumberTexts& numbers);
std::string MinNumber(const NumberTexts& numbers);

}  // namespace editors
