/*
 * Tests whether text in columns of similar width goes on from the foot of one column to the head
 * of the next. Each pair of neighbours needs only one kind of evidence: the look of the text at
 * foot and head, or the order in which the content was painted. DoColumnsConnect tries the columns
 * formed by the joined line ranges first, then those of the phrase segments. HasParallelColumns
 * cuts a block at its merged gaps and puts each neighbouring pair to DoColumnsConnect.
 */
#include "layout/columnsplit/blocks/kinds/parallel_columns.h"

#include <ranges>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

class ColumnConnection {
 public:
  ColumnConnection(const ColumnContext& context, const CJXQDFLR_FloatRange& band)
      : context_(context),
        band_(band),
        lines_(CollectLinesOverlappingSpan(context, band)),
        unit_(GetContextMinUnit(context)) {}

  bool ConnectsAll(const CJXQDFLR_RangeList& columns, const CJXQDFLR_FloatRange& span) {
    // An invalid span means that the columns are all looked at. Fewer than two leave nothing to
    // connect.
    const CJXQDFLR_RangeList clipped = span.IsValid() ? RangesMeeting(columns, span) : columns;
    if (clipped.Count() < 2 || lines_.empty()) return false;
    // The allowed difference in width is the looser of two limits in the full edition and the
    // stricter one otherwise. With a widest column of 200 and a unit of 10 the limits are 20 and
    // 12.5, so the full edition allows 20 and the other 12.5. The widest is taken from the whole
    // list, not just from the columns within the span.
    const float tenth = 0.1f * columns.ExtremeLength(Extreme::kLargest);
    const float few_characters = std::max(1.25f * unit_, 6.0f);
    const float uneven = context_.edition() == Edition::Full ? std::max(tenth, few_characters)
                                                             : std::min(tenth, few_characters);
    if (clipped.ExtremeLength(Extreme::kLargest) - clipped.ExtremeLength(Extreme::kSmallest) > uneven) {
      return false;
    }
    for (int i = 0; i < clipped.GapCount(); ++i) {
      const CJXQDFLR_FloatRange left = clipped.At(i), right = clipped.At(i + 1);
      // Painting order is asked only where the text itself gives no proof, and one pair that fails
      // both tests fails the whole set.
      if (!DoesTextFlowAcross(left, right) && !DoesPaintingFlowAcross(left, right)) return false;
    }
    return true;
  }

 private:
  // ---- By the text: a paragraph ends a column, or stops there without an end

  bool DoesTextFlowAcross(const CJXQDFLR_FloatRange& left, const CJXQDFLR_FloatRange& right) {
    // The left column is read from its foot upwards. Its last row must reach the end of the
    // column, since a short row would suggest that the paragraph is finished there. The rows above
    // are read until both an indented row and a row with closing or separating punctuation have
    // been seen, which marks the column as running text. If either is missing, the columns are not
    // joined by this test.
    const float straight = 0.35f * unit_;

    std::optional<LineItem> tail;
    bool has_indent = false, has_sentence = false;
    for (const ColumnTextLine& line : std::views::reverse(lines_)) {
      // Lines that do not reach into this column are passed over, but a line that does and yields
      // no edge rows ends the test.
      if (ItemsOver(line, left).empty()) continue;
      const std::vector<LineItem> rows = BuildEdgeItems(context_, line, left);
      if (rows.empty()) return false;
      for (const LineItem& row : std::views::reverse(rows)) {
        if (!tail) {
          if (!RangesWithinDistance(row.extent, left, straight, Align::Ends)) return false;
          tail = row;
        }
        // The indent must be about one or two characters: with a unit of 10, from 12 to 25.
        has_indent |= GapWithinRange(row.extent, left, {1.2f * unit_, 2.5f * unit_}, Margin::Lower);
        has_sentence |= IsCjkClosingOrSeparatorText(row.text);
      }
      if (has_indent && has_sentence) break;
    }
    if (!has_indent || !has_sentence) return false;

    const std::optional<LineItem> head = FindHead(right, straight);
    if (!head || std::fabs(head->last_font_size - tail->first_font_size) > kSameFontSize) return false;
    // A sign on both sides of the break rules the flow out, and none on either side lets it pass.
    // With a sign on just one side the index ranges of the two rows must be joined as well.
    const bool head_is_sign = IsPunctuationOrEnclosedNumberChar(head->FirstChar());
    const bool tail_is_sign = IsPunctuationOrEnclosedNumberChar(tail->LastChar());
    if (head_is_sign && tail_is_sign) return false;
    return head_is_sign == tail_is_sign ||
           AreRangesJoinedInFlow(context_, tail->index_range, head->index_range);
  }

  // The first row of a column whose rows are not indented up to the end of its first sentence.
  std::optional<LineItem> FindHead(const CJXQDFLR_FloatRange& column, float straight) {
    std::optional<LineItem> head;
    for (const ColumnTextLine& line : lines_) {
      if (ItemsOver(line, column).empty()) continue;
      const std::vector<LineItem> rows = BuildEdgeItems(context_, line, column);
      if (rows.empty()) return std::nullopt;
      for (const LineItem& row : rows) {
        // An indented row before the first sentence ends would mean that a new paragraph starts at
        // the head, so the column then has no usable head. The row returned is the first one, not
        // the one that holds the punctuation.
        if (!RangesWithinDistance(row.extent, column, straight, Align::Starts)) return std::nullopt;
        if (!head) head = row;
        if (IsCjkClosingOrSeparatorText(row.text)) return head;
      }
    }
    return std::nullopt;
  }

  // ---- By the order of painting

  CJXQDFLR_IntRange IndicesOfColumn(const CJXQDFLR_FloatRange& column) {
    // The result is one range from the lowest index to the highest, so it also spans whatever was
    // painted between the elements of the column.
    CJXQDFLR_IntRange indices;
    for (const ColumnTextLine& line : lines_) {
      for (const CJXQDFLR_ContentElement* element : ElementsOver(context_, line.elements, column, Axis::X)) {
        indices.Union(PageObjectOf(*element));
      }
    }
    return indices;
  }

  // A template, so that the same search runs down the lines for the head of a column and up the
  // reversed lines for its foot.
  template <class Lines>
  static CJXQDFLR_IntRange FirstIndices(Lines&& lines, const CJXQDFLR_FloatRange& column) {
    for (const ColumnTextLine& line : lines) {
      const CJXQDFLR_IntRange indices = UniteLineItemIndexRangesInSpan(line, column);
      if (indices.HasLength()) return indices;
    }
    return {};
  }

  bool DoesPaintingFlowAcross(const CJXQDFLR_FloatRange& left, const CJXQDFLR_FloatRange& right) {
    // The columns as wholes must join first, then the foot of the left one with the head of the
    // right one.
    if (!AreRangesJoinedInFlow(context_, IndicesOfColumn(left), IndicesOfColumn(right)) ||
        !AreRangesJoinedInFlow(context_, FirstIndices(std::views::reverse(lines_), left),
                               FirstIndices(lines_, right))) {
      return false;
    }

    // The text above may have the same two columns: then these go on there.
    const std::span<const ColumnBlock> here = CollectBlocksOverlapping(context_, band_, Axis::Y);
    // With no block here, or none found above, there is nothing that could contradict the painting
    // order.
    if (here.empty()) return true;
    const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(left, right);
    const ColumnBlock* next = FindBlockBesideBlock(context_, here.front(), Neighbour::kBefore);
    const ColumnBlock* above =
        next ? FindBlockCoveringCrossSpan(context_, next->extent, Axis::Y, Neighbour::kBefore, gap) : nullptr;
    if (!above) return true;
    // The two columns are added so that only a gap left open by both blocks can be found between
    // them. For columns from 0 to 100 and 120 to 220, a line above that runs from 0 to 220 closes
    // the gap, and the flow holds.
    CJXQDFLR_RangeList covered = UniteRangeLists(above->profile, here.front().profile);
    covered.InsertRange(left);
    covered.InsertRange(right);
    const int found = RangeListFindOverlappingGap(covered, gap);
    // Range found + 1 is the one that follows the gap. If the blocks can be joined there, or the
    // text reads row by row across the gap, the columns belong to the text above and the flow is
    // denied.
    return found < 0 ||
           (!AreBlockPartsJoinableInSpan(context_, *above, here.front(), covered.At(found + 1)) &&
            !IsRowWiseReadingAcrossSpan(context_, *above, here.front(), covered.GapAt(found)));
  }

  const ColumnContext& context_;
  const CJXQDFLR_FloatRange band_;
  const std::span<const ColumnTextLine> lines_;
  const float unit_;
};

}  // namespace

bool DoColumnsConnect(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                      const CJXQDFLR_FloatRange& span) {
  if (!band.IsValid()) return false;
  ColumnConnection connection(context, band);
  const CJXQDFLR_RangeList joined = BuildLineRangesInSpan(context, band);
  if (connection.ConnectsAll(joined, span)) return true;
  // The second try is worth making only if the phrase segments do not cover the joined ranges to
  // within a fifth of a unit, as otherwise they offer no further gaps.
  const CJXQDFLR_RangeList phrases = CollectSpanPhraseSegments(context, band);
  return !RangeListCoversAll(phrases, joined, 0.2f * GetContextMinUnit(context)) &&
         connection.ConnectsAll(phrases, span);
}

bool HasParallelColumns(const ColumnContext& context, const ColumnBlock& block) {
  const CJXQDFLR_RangeList& gaps = BlockMergedRanges(context, block);
  if (gaps.IsEmpty()) return false;
  const CJXQDFLR_RangeList columns = RangeListSplitByGaps({block.cross_extent}, gaps);
  if (columns.Count() < 2 || RangeListAnyGapNear(columns, BuildLineRangesInSpan(context, block.extent),
                                                 0.2f * GetContextMinUnit(context))) {
    return false;
  }
  // Widths are compared pair by pair, so they may drift across the block. With a unit of 10,
  // columns of 100, 110 and 120 pass as pairs that differ by 10, though the three together would
  // differ by 20.
  for (int i = 0; i < columns.GapCount(); ++i) {
    if (!DoColumnsConnect(context, block.extent, columns.At(i).United(columns.At(i + 1)))) return false;
  }
  return true;
}

}  // namespace layout::ColumnSplit
