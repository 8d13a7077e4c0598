/*
 * Answers yes or no about a character from its Unicode class, its script or a fixed list, and
 * keeps no state between calls. The class is looked up once and compared with the accepted values,
 * and some tests add enclosed numbers or single characters to it.
 */
#include "layout/framework/characters/character_sets.h"

namespace layout {
namespace {

// ① to ⓾
bool IsEnclosedNumber(char32_t c) {
  // The range also holds enclosed letters such as ⓐ, which Unicode classes as symbols; the class
  // test drops them.
  return base::InRange(c, 0x2460, 0x24FE) && GetCharClass(c) == base::CharClass::OtherNumber;
}

}  // namespace

bool CharHasClassInSet(char32_t c) {
  using enum base::CharClass;
  const base::CharClass kind = GetCharClass(c);
  return kind == Digit || kind == MathSymbol || kind == UpperLetter || kind == LowerLetter;
}

bool IsDigitMathLowerOrPunctChar(char32_t c) {
  using enum base::CharClass;
  const base::CharClass kind = GetCharClass(c);
  // Capitals, dashes and paired quotation marks such as “ fall outside these classes.
  return kind == Digit || kind == MathSymbol || kind == LowerLetter || kind == OpenPunctuation ||
         kind == ClosePunctuation || kind == OtherPunctuation;
}

bool IsPunctuationOrEnclosedNumberChar(char32_t c) {
  using enum base::CharClass;
  const base::CharClass kind = GetCharClass(c);
  return base::MajorOf(kind) == base::MajorClass::Punctuation || kind == MathSymbol || IsEnclosedNumber(c);
}

bool IsNonSpacingMarkOrHiragana(char32_t c) {
  return GetCharClass(c) == base::CharClass::NonSpacingMark || GetUnicodeScript(c) == base::Script::Hiragana;
}

bool IsLatinLowercaseChar(char32_t c) {
  return GetCharClass(c) == base::CharClass::LowerLetter && GetUnicodeScript(c) == base::Script::Latin;
}

bool IsNumberingChar(char32_t c) {
  using base::InRange;
  // Of the Latin letters only I, V, X and P pass, in either case.
  return InRange(c, '0', '9') || InRange(c, U'０', U'９') || InRange(c, U'Ⅰ', U'Ⅻ') ||
         InRange(c, U'㈠', U'㈩') || InRange(c, U'⑴', U'⑽') || InRange(c, U'⒈', U'⒑') ||
         IsOneOf(c, U"iIvVxXpP封一二三四五六七八九十'/／\\＼>＞");
}

bool IsListMarkerLeadChar(char32_t c) {
  // Capitals go up to F but small letters only to d, in both widths.
  return IsOneOf(c, U"([❨❬ABCDEFabcdＡＢＣＤＥＦａｂｃｄ") || IsEnclosedNumber(c);
}

bool IsCommonSurnameChar(char32_t c) {
  static constexpr std::u16string_view kSurnameChars =
#include "layout/framework/characters/surnames.inc"
      ;
  // Needs the included characters in ascending order.
  return std::ranges::binary_search(kSurnameChars, c);
}

bool AnyTextHasSeparatorChar(std::span<const CJXQ_WideString> texts) {
  // One such character anywhere in one text is enough; an empty list gives false.
  return std::ranges::any_of(texts, IsCjkClosingOrSeparatorText);
}

}  // namespace layout
