#pragma once

// The labels with which the items of lists begin.

#include <algorithm>
#include <string_view>

#include "base/text/unicode_classes.h"

namespace base {

// Returns whether the sign hardly does anything but open items, unlike a dash, a star or a tick. The last
// four are in symbol fonts.
constexpr bool IsBullet(char32_t c) {
  constexpr std::u32string_view kBullets = U"•‣⁃∙◦▪▫●○⚪⚫◆❖➔➢➤⎯\uF0A7\uF0B7\uF0D8\uF076";
  return kBullets.find(c) != kBullets.npos;
}
// A box may also be there to be ticked, or open a heading.
constexpr bool IsBulletOrBox(char32_t c) { return c == U'■' || c == U'□' || IsBullet(c); }

// "§ 2", "€ 20" and "& Co" are text, and so is "+ 49 30 1234".
inline bool CanOpenItems(char16_t sign, bool is_before_number) {
  constexpr std::u16string_view kSigns = u"*\u00B7";
  const CharClass kind = GetCharClass(sign);
  const bool is_symbol = kind == CharClass::MathSymbol || kind == CharClass::OtherSymbol;
  return IsBulletOrBox(sign) || kind == CharClass::PrivateUse || kind == CharClass::Dash ||
         kSigns.find(sign) != kSigns.npos || (is_symbol && !is_before_number);
}

// A bullet, "12.", "a)", "(3)" or "iv.".
inline bool IsListLabel(std::u16string_view word) {
  constexpr size_t kLongest = 5;
  const auto is_letter = [](char16_t unit) { return MajorClassOf(unit) == MajorClass::Letter; };
  const auto is_digit = [](char16_t unit) { return unit >= u'0' && unit <= u'9'; };
  const auto is_roman = [](char16_t unit) { return unit == u'i' || unit == u'v' || unit == u'x'; };
  if (word.size() == 1) return !is_letter(word[0]) && !is_digit(word[0]);
  if (word.empty() || word.size() > kLongest || (word.back() != u'.' && word.back() != u')')) return false;
  word.remove_suffix(1);
  if (word[0] == u'(') word.remove_prefix(1);
  if (word.empty()) return false;
  return (word.size() == 1 && is_letter(word[0])) || std::ranges::all_of(word, is_digit) ||
         std::ranges::all_of(word, is_roman);
}

// "2.1", "3.2." or "6.3.12", which may as well be an amount or a date.
constexpr bool IsSectionNumber(std::u16string_view word) {
  constexpr int kMostDigits = 2;
  int numbers = 0, digits = 0;
  for (const char16_t unit : word) {
    const bool is_digit = unit >= u'0' && unit <= u'9';
    if (is_digit ? digits == kMostDigits : unit != u'.' || digits == 0) return false;
    numbers += is_digit && digits == 0;
    digits = is_digit ? digits + 1 : 0;
  }
  return numbers > 1;
}

}  // namespace base
