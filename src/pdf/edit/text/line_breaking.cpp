#include "pdf/edit/text/line_breaking.h"

#include <algorithm>
#include <array>
#include <span>

#include "base/text/unicode_classes.h"

namespace {

struct CharRange {
  char32_t first, last;
};

constexpr CharRange kOpeningPunctuation[] = {
    {0x1, 0x1},       {0x3, 0x3},       {0x28, 0x28},     {0x5B, 0x5B},     {0x7B, 0x7B},
    {0x300A, 0x300A}, {0x300C, 0x300C}, {0x300E, 0x300E}, {0x3010, 0x3010}, {0x3014, 0x3014},
    {0x3016, 0x3016}, {0x3018, 0x3018}, {0x301A, 0x301A}, {0xFF08, 0xFF08}, {0xFF3B, 0xFF3B},
    {0xFF5B, 0xFF5B}, {0xFF62, 0xFF62}};

constexpr CharRange kBreakPunctuation[] = {
    {0x1, 0x4},       {0x21, 0x22},     {0x27, 0x29},     {0x2C, 0x2F},     {0x3A, 0x3B},
    {0x3F, 0x3F},     {0x5B, 0x5B},     {0x5D, 0x5D},     {0x7B, 0x7B},     {0x7D, 0x7D},
    {0x80, 0x94},     {0x96, 0x96},     {0xB4, 0xB4},     {0xB8, 0xB8},     {0x2010, 0x2013},
    {0x2018, 0x201F}, {0x2032, 0x2037}, {0x203C, 0x203E}, {0x2044, 0x2044}, {0x3001, 0x3003},
    {0x3005, 0x3005}, {0x3009, 0x3011}, {0x3014, 0x301B}, {0x301D, 0x301F}, {0xFE50, 0xFE5E},
    {0xFE63, 0xFE63}, {0xFF01, 0xFF02}, {0xFF07, 0xFF09}, {0xFF0C, 0xFF0C}, {0xFF0E, 0xFF0F},
    {0xFF1A, 0xFF1B}, {0xFF1F, 0xFF1F}, {0xFF3B, 0xFF3B}, {0xFF3D, 0xFF3D}, {0xFF40, 0xFF40},
    {0xFF5B, 0xFF5D}, {0xFF61, 0xFF65}, {0xFF9E, 0xFF9F}};

constexpr CharRange kLatinLetters[] = {{0x41, 0x5A},     {0x61, 0x7A},     {0xC0, 0x24F},
                                       {0x1E00, 0x1EFF}, {0x2C60, 0x2C7F}, {0xA720, 0xA7FF},
                                       {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A}};

constexpr CharRange kCurrencySigns[] = {{0x24, 0x24},     {0x80, 0x80},     {0xA2, 0xA5},
                                        {0x20A0, 0x20CF}, {0x2116, 0x2116}, {0xFE69, 0xFE69},
                                        {0xFF04, 0xFF04}, {0xFFE0, 0xFFE1}, {0xFFE5, 0xFFE6}};

constexpr CharRange kCjkChars[] = {{0x1100, 0x11FF}, {0x2E80, 0x2FFF},   {0x3005, 0x3006},
                                   {0x3021, 0x3029}, {0x3031, 0x3035},   {0x3040, 0x9FBF},
                                   {0xAC00, 0xD7AF}, {0xF900, 0xFAFF},   {0xFE30, 0xFE4F},
                                   {0xFF66, 0xFF9D}, {0x20000, 0x2A6DF}, {0x2F800, 0x2FA1F}};

// The ranges ascend.
bool IsInAny(std::span<const CharRange> ranges, char32_t c) {
  const auto range = std::ranges::lower_bound(ranges, c, {}, &CharRange::last);
  return range != ranges.end() && c >= range->first;
}

enum class DirectionGroup { RightToLeft, LeftToRight, Neutral };

DirectionGroup GetDirectionGroup(char32_t c) {
  switch (GetUnicodeBidiClass(c)) {
    case base::BidiClass::R:
    case base::BidiClass::AL:
      return DirectionGroup::RightToLeft;
    case base::BidiClass::L:
    case base::BidiClass::AN:
    case base::BidiClass::EN:
      return DirectionGroup::LeftToRight;
    default:
      return DirectionGroup::Neutral;
  }
}

constexpr bool IsDigit(char32_t c) { return base::InRange(c, '0', '9'); }

// A letter, mark or number of a script that puts blanks between its words.
bool IsPartOfSpacedWord(char32_t c) {
  using enum base::Script;
  const base::Script script = GetUnicodeScript(c);
  if (script == Thai || script == Lao || script == Khmer || script == Myanmar || script == Tibetan)
    return false;
  const base::MajorClass kind = base::MajorClassOf(c);
  return IsArabicBlockChar(c) || kind == base::MajorClass::Letter || kind == base::MajorClass::Mark ||
         kind == base::MajorClass::Number;
}

}  // namespace

bool IsOpeningPunctuation(char32_t c) { return IsInAny(kOpeningPunctuation, c); }
bool IsBreakPunctuation(char32_t c) { return IsInAny(kBreakPunctuation, c); }
bool IsLatinLetter(char32_t c) { return IsInAny(kLatinLetters, c); }
bool IsCJKChar(char32_t c) { return IsInAny(kCjkChars, c); }
bool IsCurrencySign(char32_t c) { return IsInAny(kCurrencySigns, c); }

bool IsJoiningPunctuation(char32_t c) { return c == 6 || c == '\'' || c == ',' || c == '.' || c == '/'; }

// The first rule that applies decides.
bool CanBreakBetween(char32_t previous, char32_t current) {
  if (IsBreakPunctuation(current) || IsBreakPunctuation(previous)) return true;
  if (previous == u' ' || previous == u'\u3000') return true;
  const auto is_word_char = [](char32_t c) { return IsLatinLetter(c) || IsDigit(c); };
  if (is_word_char(previous) && is_word_char(current)) return false;
  if (IsJoiningPunctuation(previous) || IsJoiningPunctuation(current) || IsCurrencySign(previous))
    return false;
  if (IsCurrencySign(current) || IsCJKChar(current) || IsCJKChar(previous)) return true;
  if (GetDirectionGroup(previous) != GetDirectionGroup(current)) return true;
  return !(IsPartOfSpacedWord(previous) && IsPartOfSpacedWord(current));
}
