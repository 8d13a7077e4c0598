/*
 * Classifies text by script and single characters by their part in formulas. Two templates carry
 * most script checks: IsMostly tolerates a small share of other characters, IsRunOf tolerates none
 * but ring characters and zeros. The Western checks go by code ranges instead and depend on the
 * edition. Nothing here keeps state.
 */
#include "layout/framework/characters/script_checks.h"

#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/text_checks.h"

namespace layout {
namespace {

using base::InRange;
using CharTest = bool(char32_t);

template <CharTest kInScript>
bool IsMostly(std::u16string_view text) {
  constexpr int kLeastPercent = 95;
  const auto in_script = std::ranges::count_if(text, kInScript);
  const auto all = std::ssize(text) - std::ranges::count(text, 0);
  // Zeros are left out of the total, but spaces count in it: 19 of 20 characters pass, 18 of 19 do
  // not. The first test turns away an empty text, for which 0 >= 0 would hold.
  return in_script > 0 && 100 * in_script >= kLeastPercent * all;
}

template <CharTest kInScript>
bool IsRunOf(std::u16string_view text) {
  char32_t previous = 0;
  for (const char16_t c : text) {
    if (c == 0) continue;
    // A ring character passes only right behind a character of the script, zeros aside.
    if (!kInScript(c) && !(IsRingChar(c) && kInScript(previous))) return false;
    previous = c;
  }
  // Still 0 if the text was empty or held nothing but zeros.
  return previous != 0;
}

bool IsWesternChar(char32_t c, Edition edition) {
  constexpr char32_t kFirstGreek = 0x370;
  constexpr PerEdition<bool> kLongDashesAreWestern{.full = true, .lite = false};
  // Everything below Greek passes, digits, spaces and zeros included; the long dashes pass only in
  // the full edition.
  return c < kFirstGreek || IsOneOf(c, U"〔〕") || (kLongDashesAreWestern[edition] && InRange(c, U'‒', U'―'));
}

}  // namespace

bool IsMostlyArabicText(std::u16string_view text) { return IsMostly<IsArabicChar>(text); }
bool IsMostlyHebrewText(std::u16string_view text) { return IsMostly<IsHebrewChar>(text); }
bool IsMostlyDevanagari(std::u16string_view text) { return IsMostly<IsDevanagariChar>(text); }
bool IsMostlyMyanmar(std::u16string_view text) { return IsMostly<IsMyanmarChar>(text); }

bool IsMostlyMongolianText(std::u16string_view text) {
  constexpr int kPercent = 40;
  // Exactly 40 percent is not enough: 2 of 5 fail, 3 of 5 pass. Unlike in IsMostly, zeros count in
  // the total.
  return 100 * std::ranges::count_if(text, IsMongolianChar) > kPercent * std::ssize(text);
}

bool IsThaiText(std::u16string_view text) { return IsRunOf<IsThaiChar>(text); }
bool IsTibetanText(std::u16string_view text) { return IsRunOf<IsTibetanChar>(text); }

bool HasCjkCharacter(std::u16string_view text) { return std::ranges::any_of(text, base::IsCjk); }

bool IsWesternText(std::u16string_view text, Edition edition) {
  // Holds for an empty text, unlike the script checks above.
  return std::ranges::all_of(text, [edition](char32_t c) { return IsWesternChar(c, edition); });
}

bool IsWesternOrMathChar(char32_t c, Edition edition) {
  const bool is_greek = InRange(c, 0x370, 0x3FF);
  return is_greek || InRange(c, U'∀', U'⋿') || IsWesternChar(c, edition);
}

bool HasLeadersOnly(std::u16string_view text) { return AllCharsMatch(text, IsLeaderChar); }

bool IsLargeOperatorChar(char32_t c) { return IsOneOf(c, U"ΠΣ∏∑⊓⎲⎳") || InRange(c, U'∫', U'∳'); }

bool IsFormulaDelimiterChar(char32_t c) {
  // The range takes in the pieces from which tall brackets are built.
  return IsOneOf(c, U"()[]{}|=「」∂→√∛∜⌠⌡θΘ") || InRange(c, U'⎛', U'⎰');
}

// Contains the ideograph 一, which looks like a minus; IsHanButNoOperator therefore returns false
// for it although its script is Han.
bool IsOperatorChar(char32_t c) { return IsOneOf(c, U"一+-*x"); }
bool IsArrowOrComparisonChar(char32_t c) { return IsOneOf(c, U"!<>↓→"); }

bool IsHanButNoOperator(char32_t c) { return GetUnicodeScript(c) == base::Script::Han && !IsOperatorChar(c); }

}  // namespace layout
