/*
 * Judges page numbers by their text alone: a number at the end, a number behind a word for "page",
 * or a column of numbers by how often it falls. The functions keep no state, and of them only
 * IsLabelledPageNumber uses another, IsPageWord.
 */
#include "layout/framework/characters/page_numbers.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/text/unicode_properties.h"
#include "layout/framework/characters/numerals.h"

namespace layout {

std::optional<int> NumberAtEnd(std::u16string_view text) {
  constexpr size_t kMaxDigits = 6;
  size_t begin = text.size();
  while (begin > 0 && base::IsAsciiDigit(text[begin - 1])) --begin;
  // Seven digits or more give nothing, not their last six.
  if (begin == text.size() || text.size() - begin > kMaxDigits) return std::nullopt;
  int number = 0;
  for (const char16_t digit : text.substr(begin)) number = AppendDigit(number, digit - u'0');
  return number;
}

bool IsPageWord(std::u16string_view word) {
  constexpr std::u16string_view kWords[] = {
      u"p",       u"pg",    u"page", u"pag",    u"pagina",   u"pág",      u"página",   u"pàgina", u"s",
      u"seite",   u"str",   u"sida", u"strona", u"strana",   u"stranica", u"sivu",     u"side",   u"oldal",
      u"halaman", u"sayfa", u"стр",  u"с",      u"страница", u"стор",     u"сторінка", u"σελ",    u"σελίδα"};
  return std::ranges::any_of(kWords, [word](std::u16string_view other) {
    // Only the given word is lowered, so the entries of the list have to be in small letters.
    return std::ranges::equal(word, other, {}, [](char16_t c) { return base::ToLowerCase(c); });
  });
}

bool IsLabelledPageNumber(std::u16string_view text) {
  constexpr std::u16string_view kDigits = u"0123456789";
  constexpr size_t kLongestBetween = 6;  // " sur "
  const size_t number = text.find_first_of(kDigits);
  if (number == text.npos) return false;
  // When nothing but fillers precedes the number, npos + 1 wraps to 0 and the empty word fails, so
  // a bare "14" is no labelled number.
  const size_t word_end = text.substr(0, number).find_last_not_of(u". \u00A0") + 1;
  if (!IsPageWord(text.substr(0, word_end))) return false;
  const size_t behind = text.find_first_not_of(kDigits, number), last = text.find_last_not_of(kDigits);
  // Either the text ends with the first number, or it ends with another digit and at most six
  // characters lie between. In "Seite 1 von 3" they are at 7 to 11, and 11 - 7 is below 6.
  return behind == text.npos || (last + 1 < text.size() && last - behind < kLongestBetween);
}

bool DoNumbersGoUpAndDown(std::span<const int> numbers) {
  int down = 0;
  for (size_t i = 1; i < numbers.size(); ++i) down += numbers[i] < numbers[i - 1];
  // True when at least a quarter as many falls as numbers occur: 1, 5, 9, 2, 6 has one fall among
  // five and fails, 3, 8, 2, 9 passes. Without the first test an empty list would pass.
  return down > 0 && 4 * down >= std::ssize(numbers);
}

}  // namespace layout
