/*
 * Decides from two neighbouring characters whether a line may end between them. CanBreakBetween is
 * a chain of rules in which the first that applies settles the answer, so their order matters as
 * much as their content. The rules look characters up in constant tables of code point ranges, and
 * take scripts and major classes from the Unicode data. No state is kept, so the answers depend on
 * the characters alone.
 */
#include "pdf/edit/text/line_breaking.h"

#include <algorithm>
#include <array>
#include <span>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"

namespace {

// Both ends belong to the range, so a single character is written twice.
struct CharRange {
  char32_t first, last;
};

constexpr CharRange kOpeningPunctuation[] = {
    {0x1, 0x1},       {0x3, 0x3},       {0x28, 0x28},     {0x5B, 0x5B},     {0x7B, 0x7B},
    {0x3008, 0x3008}, {0x300A, 0x300A}, {0x300C, 0x300C}, {0x300E, 0x300E}, {0x3010, 0x3010},
    {0x3014, 0x3014}, {0x3016, 0x3016}, {0x3018, 0x3018}, {0x301A, 0x301A}, {0xFF08, 0xFF08},
    {0xFF3B, 0xFF3B}, {0xFF5B, 0xFF5B}, {0xFF5F, 0xFF5F}, {0xFF62, 0xFF62}};

// Closing marks, and what else belongs to the character before it.
constexpr CharRange kNeverBegin[] = {
    {0x21, 0x21},     {0x25, 0x25},     {0x29, 0x29},     {0x2C, 0x2C},     {0x2E, 0x2E},
    {0x3A, 0x3B},     {0x3F, 0x3F},     {0x5D, 0x5D},     {0x7D, 0x7D},     {0xA0, 0xA0},
    {0xAD, 0xAD},     {0xB0, 0xB0},     {0xBB, 0xBB},     {0x200B, 0x200B}, {0x200D, 0x200D},
    {0x2019, 0x2019}, {0x201D, 0x201D}, {0x2026, 0x2026}, {0x202F, 0x202F}, {0x2030, 0x2030},
    {0x2032, 0x2033}, {0x203A, 0x203A}, {0x203C, 0x203C}, {0x2060, 0x2060}, {0x2103, 0x2103},
    {0x3001, 0x3002}, {0x3005, 0x3005}, {0x3009, 0x3009}, {0x300B, 0x300B}, {0x300D, 0x300D},
    {0x300F, 0x300F}, {0x3011, 0x3011}, {0x3015, 0x3015}, {0x3017, 0x3017}, {0x3019, 0x3019},
    {0x301B, 0x301B}, {0x301E, 0x301F}, {0x303B, 0x303B}, {0x309B, 0x309E}, {0x30FB, 0x30FE},
    {0xFE50, 0xFE57}, {0xFEFF, 0xFEFF}, {0xFF01, 0xFF01}, {0xFF05, 0xFF05}, {0xFF09, 0xFF09},
    {0xFF0C, 0xFF0C}, {0xFF0E, 0xFF0E}, {0xFF1A, 0xFF1B}, {0xFF1F, 0xFF1F}, {0xFF3D, 0xFF3D},
    {0xFF5D, 0xFF5D}, {0xFF60, 0xFF61}, {0xFF63, 0xFF65}, {0xFF9E, 0xFF9F}};

// Currency signs before their amount, opening quotes, and what joins both its neighbours.
constexpr CharRange kNeverEnd[] = {{0xA0, 0xA0},     {0xAB, 0xAB},     {0x200D, 0x200D}, {0x2018, 0x2018},
                                   {0x201A, 0x201C}, {0x201E, 0x201F}, {0x202F, 0x202F}, {0x2039, 0x2039},
                                   {0x2060, 0x2060}, {0x301D, 0x301D}, {0xFEFF, 0xFEFF}};

constexpr CharRange kLatinLetters[] = {{0x41, 0x5A},     {0x61, 0x7A},     {0xC0, 0x24F},
                                       {0x1E00, 0x1EFF}, {0x2C60, 0x2C7F}, {0xA720, 0xA7FF},
                                       {0xFF21, 0xFF3A}, {0xFF41, 0xFF5A}};

constexpr CharRange kCurrencySigns[] = {{0x24, 0x24},     {0x80, 0x80},     {0xA2, 0xA5},
                                        {0x20A0, 0x20CF}, {0x2116, 0x2116}, {0xFE69, 0xFE69},
                                        {0xFF04, 0xFF04}, {0xFFE0, 0xFFE1}, {0xFFE5, 0xFFE6}};

// Holds letters, not general punctuation: 0x3001 is absent here, and IsInCjkText adds it.
constexpr CharRange kCjkChars[] = {{0x1100, 0x11FF}, {0x2E80, 0x2FFF},   {0x3005, 0x3006},
                                   {0x3021, 0x3029}, {0x3031, 0x3035},   {0x3040, 0x9FBF},
                                   {0xAC00, 0xD7AF}, {0xF900, 0xFAFF},   {0xFE30, 0xFE4F},
                                   {0xFF66, 0xFF9D}, {0x20000, 0x2A6DF}, {0x2F800, 0x2FA1F}};

// The ranges ascend.
bool IsInAny(std::span<const CharRange> ranges, char32_t c) {
  // Finds the first range that does not end before c, the one range that can hold it, as long as
  // ranges neither overlap nor lose their order. For 0x3C in kNeverBegin that is {0x3F, 0x3F},
  // which starts too late, so the answer is false.
  const auto range = std::ranges::lower_bound(ranges, c, {}, &CharRange::last);
  return range != ranges.end() && c >= range->first;
}

bool IsAsciiSign(char32_t c) { return c > ' ' && c < 0x7F && !base::IsAsciiDigit(c) && !IsLatinLetter(c); }

// A line may end on both sides of these.
bool IsPictograph(char32_t c) {
  return base::InRange(c, 0x2600, 0x27BF) || base::InRange(c, 0x1F000, 0x1FAFF);
}

// Wider than IsCJKChar by the punctuation and the fullwidth forms. A fullwidth A, 0xFF21, is thus
// both a Latin letter and part of CJK text.
bool IsInCjkText(char32_t c) {
  return IsCJKChar(c) || base::InRange(c, 0x3000, 0x303F) || base::InRange(c, 0xFF01, 0xFF65);
}

}  // namespace

bool IsOpeningPunctuation(char32_t c) { return IsInAny(kOpeningPunctuation, c); }
bool IsLatinLetter(char32_t c) { return IsInAny(kLatinLetters, c); }
bool IsCJKChar(char32_t c) { return IsInAny(kCjkChars, c); }

bool IsInScriptWithoutBlanks(char32_t c) {
  using enum base::Script;
  // Spares the script lookup for Latin and CJK text.
  if (c < 0x0E00 || c > 0x17FF) return false;
  const base::Script script = GetUnicodeScript(c);
  return script == Thai || script == Lao || script == Khmer || script == Myanmar || script == Tibetan;
}

bool HasBlanksBetweenWords(char32_t c) {
  // Hangul is the exception in CJK text, as Korean puts blanks between words; Han and kana give
  // false.
  return IsInCjkText(c) ? GetUnicodeScript(c) == base::Script::Hangul : !IsInScriptWithoutBlanks(c);
}

// Punctuation stays with its word, and with the digits of an amount or a date.
bool CanBreakBetween(char32_t previous, char32_t current) {
  constexpr char32_t kSoftHyphen = 0xAD, kInvisibleSpace = 0x200B, kIdeographicSpace = 0x3000;
  constexpr std::u32string_view kPartingSigns = U"-/,;\u2010\u2013\u2014";
  // Comes first, so that after a blank even a closing bracket may begin a line. The zero width
  // space is also in kNeverBegin: a line may end after it, but not before it unless another blank
  // precedes.
  if (previous == ' ' || previous == kIdeographicSpace || previous == kInvisibleSpace) return true;
  // Must stand before the CJK rule, which would otherwise let a closing bracket or a full stop
  // begin a line after an ideograph. A blank stays on the line of the word it follows, and a
  // combining mark stays with its base.
  if (current == ' ' || IsInAny(kNeverBegin, current) || IsInAny(kNeverEnd, previous) ||
      IsOpeningPunctuation(previous) || IsInAny(kCurrencySigns, previous) ||
      base::MajorClassOf(current) == base::MajorClass::Mark) {
    return false;
  }
  // One CJK neighbour is enough, so a line may also end between an ideograph and a Latin letter.
  if (IsInCjkText(previous) || IsInCjkText(current) || previous == kSoftHyphen) return true;
  // "well-known", "and/or"; but not "1,000", "12/31" or "-5".
  if (kPartingSigns.find(previous) != kPartingSigns.npos)
    return base::MajorClassOf(current) == base::MajorClass::Letter;
  // Keeps "a@b" whole, and stops a break before the slash of "and/or"; the break after that slash
  // was already granted above.
  if (IsAsciiSign(previous) || IsAsciiSign(current)) return false;
  const auto stands_alone = [](char32_t c) { return IsInScriptWithoutBlanks(c) || IsPictograph(c); };
  // Two Latin letters or digits end up here and give false, so a plain word is not split.
  return stands_alone(previous) || stands_alone(current);
}
