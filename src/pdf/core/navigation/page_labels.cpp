/*
 * Builds a page's label from the range that covers it: the prefix, then the page's number within
 * that range, written in the range's style.
 */
#include "pdf/core/navigation/page_labels.h"

#include <algorithm>
#include <string>

#include "base/ascii.h"
#include "base/roman_numerals.h"
#include "pdf/core/navigation/number_tree.h"
#include "pdf/core/objects/document.h"

namespace {

// Both keep a label to about a thousand letters.
constexpr int64_t kRomanPeriod = 1'000'000;
constexpr int64_t kLetterCountPeriod = 1000;

// a to z, then aa to zz, and so on.
std::string Letters(int64_t number) {
  if (number < 1) return {};
  // For 28, 27 / 26 + 1 gives two letters and 27 % 26 gives b, so the result is "bb".
  return std::string(((number - 1) / 26 + 1) % kLetterCountPeriod,
                     static_cast<char>('a' + (number - 1) % 26));
}

// An unknown or absent style gives no text, so that the prefix stands alone.
std::string NumberInStyle(int64_t number, std::string_view style) {
  if (style == "D") return std::to_string(number);
  std::string text;
  if (style == "r" || style == "R") text = base::RomanNumeral(number % kRomanPeriod);
  if (style == "a" || style == "A") text = Letters(number);
  if (style == "R" || style == "A") std::ranges::transform(text, text.begin(), base::ToAsciiUpper<char>);
  return text;
}

}  // namespace

CJXQ_WideString PageLabelGetLabel(const CJXQPDF_Document& document, int page_index) {
  if (!document.GetRoot()) return {};
  const auto range =
      CJXQPDF_NumberTree(document.GetRoot()->GetDictFor("PageLabels")).LookupAtOrBelow(page_index);
  // A negative key is no page, so such a range is ignored.
  const auto* label = pdf::As<CJXQPDF_Dictionary>(range && range->key >= 0 ? range->value : nullptr);
  if (!label) return CJXQ_WideString::FromLatin1(std::to_string(int64_t{page_index} + 1));

  // Added in 64 bits, as St may be near INT_MAX. With St 8 at key 10, page 19 gives 8 + 19 - 10 =
  // 17.
  const int64_t number = int64_t{label->GetIntegerForOr("St", 1)} + page_index - range->key;
  CJXQ_WideString text = label->GetUnicodeTextFor("P");
  text += CJXQ_WideString::FromLatin1(NumberInStyle(number, label->GetConstStringFor("S")));
  return text;
}
