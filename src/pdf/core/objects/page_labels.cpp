/*
 * Works out the label of a page from the document's PageLabels tree. The range that begins at or
 * before the page supplies a prefix, a first number and a style. The page's distance from the
 * start of the range is added to the first number, and the sum is spelled in that style behind the
 * prefix. Without a usable range the label is the page's position counted from 1.
 */
#include "pdf/core/objects/page_labels.h"

#include <algorithm>
#include <string>

#include "base/ascii.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/number_tree.h"

namespace {

// Both keep a label to about a thousand letters.
constexpr int64_t kRomanPeriod = 1'000'000;
constexpr int64_t kLetterCountPeriod = 1000;

std::string RomanNumeral(int64_t number) {
  // The values fall and include the subtractive pairs, so taking the greatest that fits is enough:
  // 1994 gives m, cm, xc, iv.
  static constexpr std::pair<int, std::string_view> kSigns[] = {
      {1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"}, {50, "l"},
      {40, "xl"},  {10, "x"},   {9, "ix"},  {5, "v"},    {4, "iv"},  {1, "i"}};
  std::string numeral;
  // Zero, a negative number and a multiple of the period give an empty numeral.
  number %= kRomanPeriod;
  for (const auto& [value, sign] : kSigns) {
    for (; number >= value; number -= value) numeral += sign;
  }
  return numeral;
}

// a to z, then aa to zz, and so on.
std::string Letters(int64_t number) {
  if (number < 1) return {};
  // Number 28 gives 27 / 26 + 1 = 2 letters, each 'a' + 1, so "bb".
  return std::string(((number - 1) / 26 + 1) % kLetterCountPeriod,
                     static_cast<char>('a' + (number - 1) % 26));
}

// An unknown or missing style gives no text, which leaves a label of the prefix alone.
std::string NumberInStyle(int64_t number, std::string_view style) {
  if (style == "D") return std::to_string(number);
  std::string text;
  if (style == "r" || style == "R") text = RomanNumeral(number);
  if (style == "a" || style == "A") text = Letters(number);
  if (style == "R" || style == "A") std::ranges::transform(text, text.begin(), base::ToAsciiUpper<char>);
  return text;
}

}  // namespace

CJXQ_WideString PageLabelGetLabel(const CJXQPDF_Document& document, int page_index) {
  if (!document.GetRoot()) return {};
  const auto range =
      CJXQPDF_NumberTree(document.GetRoot()->GetDictFor("PageLabels")).LookupAtOrBelow(page_index);
  const auto* label = pdf::As<CJXQPDF_Dictionary>(range && range->key >= 0 ? range->value : nullptr);
  if (!label) return CJXQ_WideString::FromLatin1(std::to_string(int64_t{page_index} + 1));

  // With a range from index 4 and "St" 10, page index 7 gets 10 + 7 - 4 = 13.
  const int64_t number = int64_t{label->GetIntegerForOr("St", 1)} + page_index - range->key;
  CJXQ_WideString text = label->GetUnicodeTextFor("P");
  text += CJXQ_WideString::FromLatin1(NumberInStyle(number, label->GetConstStringFor("S")));
  return text;
}
