// Prices behind goods, opening hours behind days, or times behind dates stand in a column of their own and
// still belong to their lines.

#include <algorithm>

#include "layout/columnsplit/filters/filters.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

int CountLetters(const CJXQ_WideString& text) {
  return std::ranges::count_if(
      text, [](char16_t c) { return base::MajorOf(GetCharClass(c)) == base::MajorClass::Letter; });
}

// "12.50", "9.00 - 17.00" or "EUR 3.20".
bool IsValue(const LineItem& item) {
  constexpr int kLongestUnit = 3;
  return std::ranges::any_of(item.text, IsDigitOfAnyWidth) && CountLetters(item.text) <= kLongestUnit;
}

bool IsName(const LineItem& item) {
  return CountLetters(item.text) > 1 && std::ranges::none_of(item.text, IsDigitOfAnyWidth);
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

void JoinValuesWithNames(GapRun& run) {
  constexpr int kFewestValues = 3;
  const ColumnContext& region = run.Region();
  if (run.Ranges().Count() != 2 || run.Blocks().front().axis != Axis::X ||
      FindAncestor(region.region, StructureType::kTable)) {
    return;
  }
  const Gap gap = run.GapAt(0);
  const LineGapPairs& spaces = gap.Spaces();
  const auto values = std::ranges::count_if(spaces, [](const LineGapPair& space) {
    return space.line->items.size() == 2 && IsName(space.Left()) && IsValue(space.Right());
  });
  // There may be a title above them, and a day without hours.
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(region, gap.RowsAcross());
  // Without text around it, the list may be a table.
  if (lines.size() == region.lines.size()) return;
  if (values >= kFewestValues && values >= 0.75f * lines.size()) run.CloseAll();
}

}  // namespace layout::ColumnSplit
