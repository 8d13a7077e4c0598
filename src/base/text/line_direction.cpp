#include "base/text/line_direction.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <string>

#include "base/text/bidi_runs.h"
#include "base/text/unicode_classes.h"

namespace base {
namespace {

constexpr char32_t kCellGap = U'\t';

// "A1 - אבג" and "A1: אבג" begin on the left, also on a page that is read from the right.
bool BeginsWithLabel(std::u32string_view shown) {
  const auto is_leftward = [](char32_t c) { return DirectionOf(c) == BidiDirection::RightToLeft; };
  const auto is_rightward = [](char32_t c) { return DirectionOf(c) == BidiDirection::LeftToRight; };
  const auto word = std::ranges::find_if(shown, is_leftward);
  const auto label_end = std::find_if(std::reverse_iterator(word), shown.rend(), is_rightward).base();
  const std::u32string_view between(label_end, word);
  const auto is_dash = [](char32_t c) { return GetCharClass(c) == CharClass::Dash; };
  return label_end != shown.begin() && (between.starts_with(U": ") || std::ranges::any_of(between, is_dash));
}

// "אבג - A1" is read from the right.
bool EndsWithLabel(std::u32string_view shown) {
  const auto is_leftward = [](char32_t c) { return DirectionOf(c) == BidiDirection::RightToLeft; };
  const std::u32string_view rest(std::ranges::find_if(shown | std::views::reverse, is_leftward).base(),
                                 shown.end());
  const auto dash = std::ranges::find(rest, CharClass::Dash, GetCharClass);
  return dash != rest.end() && CountLeftwardMajority({dash, rest.end()}) == -1;
}

// Dots that lead to the right edge, or to a number there. They may stand apart.
bool LeadsToTheRight(std::u32string shown) {
  constexpr int kLeastDots = 4;  // a sentence may begin with three
  std::erase_if(shown, [](char32_t c) { return IsSpaceChar(c); });
  const auto is_letter = [](char32_t c) { return MajorClassOf(c) == MajorClass::Letter; };
  const auto last_letter = std::ranges::find_if(shown | std::views::reverse, is_letter).base();
  return std::count(last_letter, shown.end(), U'.') + 3 * std::count(last_letter, shown.end(), U'…') >=
         kLeastDots;
}

// Cells of a table, and what else stands apart, count once each. The columns of a table follow the page.
bool HasAsManyPartsFromRight(std::u32string_view shown) {
  constexpr int kTableRow = 4;
  if (std::ranges::count(shown, kCellGap) >= kTableRow - 1) return true;
  int balance = 0;
  for (const auto part : std::views::split(shown, kCellGap)) {
    const int majority = CountLeftwardMajority({part.begin(), part.end()});
    balance += (majority > 0) - (majority < 0);
  }
  return balance >= 0;
}

bool HasMostLetters(std::u32string_view shown) {
  const auto is_leftward = [](char32_t c) { return DirectionOf(c) == BidiDirection::RightToLeft; };
  const auto is_ink = [](char32_t c) { return !IsSpaceChar(c); };
  return 2 * std::ranges::count_if(shown, is_leftward) > std::ranges::count_if(shown, is_ink);
}

}  // namespace

void LetterCounts::Add(char32_t c) {
  const BidiClass direction = GetUnicodeBidiClass(c);
  from_left += direction == BidiClass::L;
  from_right += direction == BidiClass::R || direction == BidiClass::AL;
}

bool ReadsFromRight(std::u32string_view shown, const TextAround& around) {
  const int majority = CountLeftwardMajority(shown);
  if ((around.is_from_left && majority <= 0) || LeadsToTheRight(std::u32string(shown))) return false;
  if (majority > 0 || around.is_leftward || HasMostLetters(shown)) return true;
  if (majority == 0) return around.follows_leftward_line || (around.is_from_right && !BeginsWithLabel(shown));
  return around.is_from_right &&
         (around.follows_leftward_line || EndsWithLabel(shown) || HasAsManyPartsFromRight(shown));
}

}  // namespace base
