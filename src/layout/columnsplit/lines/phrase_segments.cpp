#include "layout/columnsplit/lines/phrase_segments.h"

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/text_checks.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kNoGap = std::numeric_limits<float>::max();

// Two lines of a table share its gutters: the narrowest one shows how wide a blank between cells can be.
float NarrowestCommonGap(const ColumnTextLine& line, const ColumnTextLine* other) {
  if (!other) return kNoGap;
  CJXQDFLR_RangeList both = line.item_ranges;
  both.AddAll(other->item_ranges);
  both.MergeCloserThan(GetScaledGapTolerance(line.font_size, GapTolerance::kWide));

  float narrowest = kNoGap;
  for (const RangeGap& gap : Gaps(both)) {
    if (gap.Width() < narrowest &&
        RangeListsAlignAt(line.item_ranges, other->item_ranges, gap.range, 0.2f * line.font_size)) {
      narrowest = gap.Width();
    }
  }
  return narrowest;
}

// Whether the next line on that side which reaches over the gap has one in the same place. Then even a narrow
// blank may part cells.
bool IsGapAlignedInLines(const ColumnContext& context, const LineGapPair& pair, Neighbour side,
                         float widest) {
  const CJXQDFLR_FloatRange gap = pair.Range();
  const ColumnTextLine* other = NeighbourLine(context, *pair.line, side);
  while (other && !other->cross_extent.Contains(gap)) other = NeighbourLine(context, *other, side);
  if (!other) return false;

  const int index = RangeListFindOverlappingGap(other->item_ranges, gap, /*first=*/true);
  if (index < 0) return false;
  const CJXQDFLR_FloatRange other_gap = other->item_ranges.GapAt(index);
  if (!RangesWithinDistance(gap, other_gap, 0.2f * GetContextMinUnit(context), Align::StartsOrEnds)) {
    return false;
  }

  const LineItem &left = pair.Left(), &right = pair.Right();
  if (!AreRangesJoinedByKnownGap(context, left.index_range, right.index_range)) return true;
  if (AreRangesJoinedInFlow(context, left.index_range, right.index_range) &&
      (IsPunctuationOrEnclosedNumberChar(left.LastChar()) ||
       IsPunctuationOrEnclosedNumberChar(right.FirstChar()))) {
    return false;
  }
  const bool left_is_cjk = IsCjkScriptChar(left.LastChar()),
             right_is_cjk = IsCjkScriptChar(right.FirstChar());
  if (left_is_cjk && right_is_cjk) return true;
  if (other_gap.Length() <= widest || !(left_is_cjk || right_is_cjk)) return false;
  const CJXQDFLR_FloatRange between = FloatRangeGapBetween(other->extent, pair.line->extent);
  return CollectBlocksOverlapping(context, between, Axis::Y).empty();
}

bool IsPhraseBoundary(const ColumnContext& context, const LineGapPair& pair, float widest) {
  const float width = pair.Range().Length();
  if (width > widest) {
    return !AreRangesJoinedByKnownGap(context, pair.Left().index_range, pair.Right().index_range) ||
           !IsJoinedCharPair(pair.Left(), pair.Right());
  }
  if (IsGapAlignedInLines(context, pair, Neighbour::kAfter, widest)) return true;
  if (context.edition() == Edition::Lite && IsGapAlignedInLines(context, pair, Neighbour::kBefore, widest)) {
    return true;
  }
  return !(width < widest);
}

}  // namespace

CJXQDFLR_RangeList ParsePhraseSegments(const ColumnContext& context, const ColumnTextLine& line) {
  const float common = std::min(NarrowestCommonGap(line, NeighbourLine(context, line, Neighbour::kBefore)),
                                NarrowestCommonGap(line, NeighbourLine(context, line, Neighbour::kAfter)));
  const float by_width = std::min(line.char_width, std::max(0.5f * line.char_width, 21.0f));
  const float by_size = std::min(GetSizeScaledGapLimit(line.font_size), common);
  const float widest = std::max(by_width, by_size) - kEpsilon;

  std::vector<int> joined;
  for (int i = 0; i < line.item_ranges.GapCount(); ++i) {
    if (!IsPhraseBoundary(context, {&line, i}, widest)) joined.push_back(i);
  }
  CJXQDFLR_RangeList phrases = line.item_ranges;
  RangeListMergeAtGaps(phrases, joined);
  return phrases;
}

bool IsJoinedCharPair(const LineItem& left, const LineItem& right) {
  constexpr std::u16string_view kPairs[] = {u"()",   u"（）", u"年月", u"月日", u"日时", u"时分",
                                            u"分秒", u"～时", u"英语", u"目录", u"（)",  u"(）"};
  const char16_t pair[] = {left.LastChar(), right.FirstChar()};
  if (std::ranges::find(kPairs, std::u16string_view(pair, 2)) != std::end(kPairs)) return true;
  if (IsBasicColonChar(left.LastChar()) && !IsBasicColonChar(right.LastChar()) &&
      right.extent.Length() < 1.2f * right.first_font_size) {
    return true;
  }
  return IsEmDashChar(right.FirstChar());
}

}  // namespace layout::ColumnSplit
