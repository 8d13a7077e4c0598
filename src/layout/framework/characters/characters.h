#pragma once

// What kind of mark is this character? For Unicode's own classes see base/text/unicode_classes.h.

#include <string_view>

#include "base/text/unicode_classes.h"
#include "layout/framework/characters/leader_chars.h"

namespace layout {

constexpr int GetDotLeaderCount() { return static_cast<int>(kDotLeaders.size()); }

// Returns whether `c` is in the literal. Asking for all of it, the compiler merges them into a few ranges.
template <size_t kSize>
constexpr bool IsOneOf(char32_t c, const char32_t (&literal)[kSize]) {
  bool found = false;
  for (size_t i = 0; i + 1 < kSize; ++i) found |= c == literal[i];
  return found;
}

constexpr bool IsTildeChar(char32_t c) { return IsOneOf(c, U"~\u02DC\u2053\u223C\uFF5E"); }
constexpr bool IsColonChar(char32_t c) {
  return IsOneOf(c, U":\u0589\u05C3\u0703\u0704\u1361\u16EC\u1804\u205A\uFE13\uFE30\uFE55\uFF1A");
}
constexpr bool IsNumberSeparatorChar(char32_t c) { return IsOneOf(c, U",-=\u2A75\u2A76\u3001\uFF0C"); }
// Returns whether the lines of a typed table meet in it.
constexpr bool IsBoxCornerChar(char32_t c) { return c == '+' || base::InRange(c, U'┌', U'╋'); }
constexpr bool IsSuperOrSubscriptChar(char32_t c) {
  return IsOneOf(c, U"¹²³") || base::InRange(c, 0x2070, 0x209F);
}
// Returns whether it is an emoji or the like. Items are opened with them.
inline bool IsPictograph(char32_t c) {
  return c >= 0x1F000 && GetCharClass(c) == base::CharClass::OtherSymbol;
}
// Returns whether it is any punctuation.
inline bool IsPunctuation(char32_t c) { return base::MajorClassOf(c) == base::MajorClass::Punctuation; }

// ---- What numbers an item

enum class NumberingKind : uint8_t {
  kNone,
  kDigit,
  kLowerLetter,
  kUpperLetter,
  kChineseNumeral,
  kFormalChineseNumeral,
  kEnclosed,  // ①, ⑴, ⓐ
};

constexpr NumberingKind ClassifyNumberingChar(char32_t c) {
  using base::InRange;
  if (InRange(c, '0', '9') || InRange(c, U'０', U'９')) return NumberingKind::kDigit;
  if (InRange(c, 'a', 'z') || InRange(c, U'ａ', U'ｚ')) return NumberingKind::kLowerLetter;
  if (InRange(c, 'A', 'Z') || InRange(c, U'Ａ', U'Ｚ')) return NumberingKind::kUpperLetter;
  if (IsOneOf(c, U"〇一二三四五六七八九十百千")) return NumberingKind::kChineseNumeral;
  if (IsOneOf(c, U"零壹贰叁肆伍陆柒捌玖拾佰仟")) return NumberingKind::kFormalChineseNumeral;
  return InRange(c, 0x2460, 0x24FF) ? NumberingKind::kEnclosed : NumberingKind::kNone;
}

}  // namespace layout
