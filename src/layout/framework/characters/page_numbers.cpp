#include "layout/framework/characters/page_numbers.h"

#include "base/ascii.h"
#include "layout/framework/characters/numerals.h"

namespace layout {

std::optional<int> NumberAtEnd(std::u16string_view text) {
  constexpr size_t kMaxDigits = 6;
  size_t begin = text.size();
  while (begin > 0 && base::IsAsciiDigit(text[begin - 1])) --begin;
  if (begin == text.size() || text.size() - begin > kMaxDigits) return std::nullopt;
  int number = 0;
  for (const char16_t digit : text.substr(begin)) number = AppendDigit(number, digit - u'0');
  return number;
}

bool DoNumbersGoUpAndDown(std::span<const int> numbers) {
  int down = 0;
  for (size_t i = 1; i < numbers.size(); ++i) down += numbers[i] < numbers[i - 1];
  return down > 0 && 4 * down >= std::ssize(numbers);
}

}  // namespace layout
