// Prices behind goods, opening hours behind days, or times behind dates stand in a column of their own and
// still belong to their lines.

#include <algorithm>

#include "layout/columnsplit/filters/filters.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/text_checks.h"

namespace layout::ColumnSplit {
namespace {

int CountLetters(const CJXQ_WideString& text) {
  return std::ranges::count_if(
      text, [](char16_t c) { return base::MajorOf(GetCharClass(c)) == base::MajorClass::Letter; });
}

// "12.50", "9.00 - 17.00" or "EUR 3.20".
bool IsValue(const CJXQ_WideString& text) {
  constexpr int kLongestUnit = 3;
  return std::ranges::any_of(text, IsDigitOfAnyWidth) && CountLetters(text) <= kLongestUnit;
}

// "Friday, July 30" or "12 June": a single number, which may be a day of the month.
bool IsDay(const CJXQ_WideString& text) {
  constexpr size_t kLongest = 30;
  constexpr int kLastDay = 31;
  const auto begin = std::ranges::find_if(text, IsDigitOfAnyWidth);
  const auto end = std::find_if_not(begin, text.end(), IsDigitOfAnyWidth);
  if (begin == end || text.size() > kLongest || std::any_of(end, text.end(), IsDigitOfAnyWidth)) return false;
  const int day = CJXQ_WideString(std::u16string_view(begin, end)).GetInteger();
  return (begin == text.begin() || end == text.end()) && day > 0 && day <= kLastDay;
}

bool IsName(const CJXQ_WideString& text) {
  return CountLetters(text) > 1 && std::ranges::none_of(text, IsDigitOfAnyWidth);
}

// "Boats", a wide blank and "12.50": nothing else stands in the line.
bool IsNameWithValue(const LineGapPair& space) {
  const CJXQDFLR_FloatRange gap = space.Range();
  CJXQ_WideString name, value;
  for (const LineItem& item : space.line->items) (item.extent.lo < gap.lo ? name : value) += item.text;
  return IsName(name) && (IsValue(value) || IsDay(value));
}

// "19:38" or "7:05:12".
bool BeginsWithTime(const CJXQ_WideString& text) {
  const std::u16string_view all(text);
  const size_t colon = all.find(u':');
  return colon >= 1 && colon <= 2 && all.size() >= colon + 3 &&
         std::ranges::all_of(all.substr(0, colon), IsDigitOfAnyWidth) &&
         std::ranges::all_of(all.substr(colon + 1, 2), IsDigitOfAnyWidth);
}

}  // namespace

bool IsBlankBeforeTimes(const Gap& gap) {
  constexpr float kBlank = 0.6f;  // of the type size
  const LineGapPairs& spaces = gap.Spaces();
  const auto times = std::ranges::count_if(spaces, [](const LineGapPair& space) {
    return space.Range().Length() < kBlank * space.line->font_size &&
           IsDigitOfAnyWidth(space.Left().LastChar()) && BeginsWithTime(space.Right().text);
  });
  return times > 0 && times + 1 >= std::ssize(spaces);  // the titles may break there too
}

bool IsBlankBeforeColons(const Gap& gap) {
  constexpr size_t kFewest = 2;
  const LineGapPairs& spaces = gap.Spaces();
  return spaces.size() >= kFewest && std::ranges::all_of(spaces, [](const LineGapPair& space) {
           return IsColonChar(CharAt(space.Right().text, 0));
         });
}

void JoinValuesWithNames(GapRun& run) {
  constexpr int kFewestValues = 3;
  const ColumnContext& region = run.Region();
  if (run.Ranges().Count() != 2 || run.Blocks().front().axis != Axis::X ||
      FindAncestor(region.region, StructureType::kTable)) {
    return;
  }
  const Gap gap = run.GapAt(0);
  const LineGapPairs& spaces = gap.Spaces();
  const auto values = std::ranges::count_if(spaces, IsNameWithValue);
  // There may be a title above them, and a day without hours.
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(region, gap.RowsAcross());
  // Without text around it, the list may be a table.
  if (spaces.size() == region.lines.size()) return;
  if (values >= kFewestValues && values >= 0.75f * lines.size()) run.CloseAll();
}

}  // namespace layout::ColumnSplit
