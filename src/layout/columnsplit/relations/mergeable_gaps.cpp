// Do two bands belong together, although a gap parts them?

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

// What a row of drawn cells says of the lines beside it. One that is no frame for text settles the question.
enum class FrameAnswer : uint8_t { kHoldsText, kHoldsOther, kIsNone };

// A row of a drawn table, such as coloured cells, of which the text goes on in the same columns.
//
//   ##########  ##########  ##########
//   Oak         Ash         Elm
FrameAnswer AskDrawnRow(const ColumnContext& context, const ColumnBlock& row, const CJXQDFLR_FloatRange& gap,
                        Neighbour direction) {
  const float unit = GetContextMinUnit(context);
  // Gaps narrower than half a unit are closed first, so that cells drawn in several parts count as
  // one.
  const CJXQDFLR_RangeList cells = WithoutGapsBelow(GraphicsAndRulesOf(row), 0.5f * unit);
  // A table row needs two cells or more, and they must span most of the row: for a covered length
  // of 200, at least 170.
  if (cells.Count() < 2 || 0.85f * row.covered_length > cells.Extent().Length()) return FrameAnswer::kIsNone;
  // The full edition looks for cells that match no piece of the row, any other edition for pieces
  // of the row that match no cell.
  const CJXQDFLR_RangeList outside = context.edition() == Edition::Full
                                         ? RangeListKeepUnmatched(cells, row.profile)
                                         : RangeListKeepUnmatched(row.profile, cells);
  // Small leftovers are allowed. If the narrowest cell is 40 wide, a leftover of 20 still passes
  // and one of 21 does not.
  if (!outside.IsEmpty() &&
      outside.ExtremeLength(Extreme::kLargest) > 0.5f * cells.ExtremeLength(Extreme::kSmallest)) {
    return FrameAnswer::kIsNone;
  }

  // The lines from the gap on, up to one that is as wide as the inner cells.
  const CJXQDFLR_FloatRange inner = RangeListGapEnvelope(cells);
  CJXQDFLR_FloatRange rows, width;
  int walked = 0;
  // The line that completes the width is still taken in, because both unions come before the step
  // to the next line. kFarthestLine ends the walk when no line gets wide enough.
  for (const ColumnTextLine* line = FindLineAtPosition(context, gap, direction);
       line && !width.Contains(inner) && walked < kFarthestLine; ++walked) {
    rows.Union(line->extent);
    width.Union(line->cross_extent);
    line = NeighbourLine(context, *line, direction);
  }
  if (!width.HasLength()) return FrameAnswer::kIsNone;

  bool fits_loosely = false;
  // Three tests, each looser than the last: the ranges of the lines must match the cells one to
  // one, then their phrases, and at last the cells need merely cover the phrases. Passing just the
  // last sets fits_loosely, which asks for more proof from the gutters below.
  if (!RangeListsCorrespond(cells, BuildLineRangesInSpan(context, rows), Counts::kMustBeEqual, 0.85f,
                            Unmatched::kRefused)) {
    const CJXQDFLR_RangeList phrases = CollectSpanPhraseSegments(context, rows);
    if (!RangeListsCorrespond(cells, phrases, Counts::kMustBeEqual, 0.85f, Unmatched::kAllowed)) {
      if (!RangeListCoversAll(cells, phrases, 0.2f * unit)) return FrameAnswer::kHoldsOther;
      fits_loosely = true;
    }
  }
  // The gutters are taken over the row and the lines together, so one that counts runs through
  // both. After a close match a single gutter away from the cells' ranges is enough.
  const bool goes_on = std::ranges::any_of(
      WideGapsOfBands(context, row.extent.United(rows)), [&](const CJXQDFLR_FloatRange& gutter) {
        if (RangeNearList(gutter, cells, 0.2f * unit)) return false;
        if (!fits_loosely) return true;
        const LineGapPairs breaks = CollectLinePairsAcrossGap(context, gutter, rows);
        // After a loose match, more than half of the line pairs across the gutter must also have a
        // space there that parts texts. A share of exactly one half fails.
        return GetMatchingSegmentRatio(context, breaks,
                                       [](const ColumnContext& region, const LineGapPair& pair) {
                                         return TestInlineGap(region, pair, SpaceKind::kPartsTexts);
                                       })
                   .Share() > 0.5f;
      });
  return goes_on ? FrameAnswer::kHoldsText : FrameAnswer::kHoldsOther;
}

bool IsBesideDrawnRow(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  constexpr int kFarthestBand = 3;  // bands
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int above = bands.FindGap(gap);
  if (above < 0) return false;
  // A gap has the index of the band above it, so the band below is at above + 1.
  const float size = std::max(bands.items[above].font_size, bands.items[above + 1].font_size);
  // For a font size of 12, gaps up to 30 pass even if the wide threshold is lower.
  if (gap.Length() > std::max(GetWideGapThreshold(context), 2.5f * size)) return false;

  // The rows above hold the text below the gap, those below it the text above.
  for (const Neighbour direction : {Neighbour::kAfter, Neighbour::kBefore}) {
    const int step = direction == Neighbour::kAfter ? -1 : 1;
    for (int i = 0; i <= kFarthestBand; ++i) {
      const int band = above + i * step;
      if (band < 0 || band >= bands.Count()) break;
      // Bands of text are passed over, so that a drawn row can be found behind them within
      // kFarthestBand steps.
      if (!IsGraphicDominatedBlock(context, bands.items[band])) continue;
      const FrameAnswer answer = AskDrawnRow(context, bands.items[band], gap, direction);
      // Just kHoldsOther lets the search go on in the other direction. The other two answers are
      // final for both directions.
      if (answer != FrameAnswer::kHoldsOther) return answer == FrameAnswer::kHoldsText;
      break;
    }
  }
  return false;
}

// A line of phrases in another font, such as the head of a table, above lines with the same columns.
bool GoesOnInOtherFont(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  // The sizes must differ, the lines must share no font, and the gap must not be large; otherwise
  // this is no head above its columns.
  if (!IsFontSizeDiffRelation(context, gap) || IsSimilarFontRelation(context, gap) ||
      IsLargeGapRelation(context, gap)) {
    return false;
  }
  const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context, Axis::Y);
  const int above = IndexOfGapHolding(bands, gap);
  if (above < 0) return false;
  const ColumnTextLine* head = FindSingleLineOverlappingSpan(context, bands.At(above));
  if (!head || !LineHasRObjSucInlineGap(context, *head)) return false;
  const CJXQDFLR_RangeList phrases = GetLinePhraseSegments(context, *head);
  const ColumnTextLine* below = FindSingleLineOverlappingSpan(context, bands.At(above + 1));
  if (phrases.Count() < 2 || !below) return false;

  CJXQDFLR_FloatRange common;
  for (const CJXQDFLR_FloatRange& phrase : phrases) {
    const auto column = FindLineSegmentSpan(context, *below, phrase, Neighbour::kAfter, IndexJoin::kKnownGap);
    // Each phrase of the head needs a column under it. One without ends the question.
    if (!column) return false;
    // While the range has no length it is seeded by Union, since intersecting an empty range could
    // not make it grow. Later columns narrow it to the rows they have in common.
    if (common.HasLength()) {
      common.Intersect(column->extent);
    } else {
      common.Union(column->extent);
    }
  }
  if (!common.IsValid()) return false;
  const CJXQDFLR_RangeList columns = BuildLineRangesInSpan(context, common);
  // The columns must match the phrases in number and also line up with them at their starts or
  // ends, within half a character: 3 for a character width of 6.
  return RangeListsCorrespond(phrases, columns, Counts::kMustBeEqual, 0.85f, Unmatched::kRefused) &&
         RangeListsMatchAll(phrases, columns, 0.5f * head->char_width, Align::StartsOrEnds,
                            Unmatched::kAllowed);
}

}  // namespace

bool IsMergeable(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return IsBesideDrawnRow(context, gap) || GoesOnInOtherFont(context, gap);
}

}  // namespace layout::ColumnSplit
