/*
 * Reduces a list of number texts to a single one, working on decimal text throughout. Each number
 * is first brought to a plain decimal, so percentages and other numbers can be added and compared
 * alike. Whether the result gets a percent sign is decided apart from the arithmetic, and the
 * average takes over that choice from the sum.
 */
#include "editors/table/texts/aggregates.h"

#include <algorithm>

#include "editors/table/texts/decimal_text.h"
#include "editors/table/texts/number_text.h"

namespace editors {
namespace {

std::string ValueOf(std::string_view number) {
  return PercentToDecimal(number).value_or(NormalizeNumber(number));
}

// `sign` is 1 for the largest, and -1 for the smallest.
std::string FindExtreme(const NumberTexts& numbers, int sign) {
  if (numbers.empty()) return {};
  std::string best = ValueOf(numbers[0]);
  bool has_percentage = false, has_plain_number = false;
  for (const std::string& number : numbers) {
    const std::string value = ValueOf(number);
    if (CompareNumbers(value, best) == sign) best = value;
    const bool is_percentage = number.ends_with('%');
    has_percentage = has_percentage || is_percentage;
    // A zero does not count as a plain number: the largest of "0" and "20%" is "20%", but that of
    // "3" and "20%" is "3".
    has_plain_number = has_plain_number || (!is_percentage && value != "0");
  }
  return has_percentage && !has_plain_number ? DecimalToPercent(best) : best;
}

}  // namespace

std::string SumNumbers(const NumberTexts& numbers) {
  if (numbers.empty()) return {};
  std::string sum = "0";
  size_t percentages = 0;
  bool has_fractions = false;
  for (const std::string& number : numbers) {
    sum = AddNumbers(sum, ValueOf(number));
    if (number.ends_with('%')) {
      ++percentages;
    } else {
      has_fractions = has_fractions || NormalizeNumber(number).find('.') != std::string::npos;
    }
  }
  // If whole numbers and percentages add up to less than 1, the sum is shown as a percentage.
  const bool is_part_of_whole = !has_fractions && sum != "0" && SplitAtPoint(sum).whole.empty();
  // "20%", "1" and "-1" give "20%", but "50%" and "0.3" give "0.8", because a fraction among the
  // numbers rules out the percentage.
  const bool shows_percentage = percentages == numbers.size() || is_part_of_whole;
  return shows_percentage ? NormalizeNumber(DecimalToPercent(sum)) : sum;
}

std::string AverageNumbers(const NumberTexts& numbers, int cell_count) {
  if (numbers.empty() || cell_count < 1) return {};
  const std::string sum = SumNumbers(numbers);
  // The sum may carry a percent sign, so "20%" is divided as 0.2 and turned back into a percentage
  // afterwards.
  const std::string average = DivideByCount(ValueOf(sum), cell_count);
  return sum.ends_with('%') ? NormalizeNumber(DecimalToPercent(average)) : average;
}

std::string MaxNumber(const NumberTexts& numbers) { return FindExtreme(numbers, 1); }
std::string MinNumber(const NumberTexts& numbers) { return FindExtreme(numbers, -1); }

}  // namespace editors
