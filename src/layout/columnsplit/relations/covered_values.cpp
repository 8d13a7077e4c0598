// Do the columns on one side of a gap cover the values on the other?
//
//   Region        2021     2022
//                 -------------
//   North  12 13  14       15     the gaps within "Region" and "2021" lie under the head's columns

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/space_kinds.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

// Answers the question for one gap and holds what both directions share. CoveredBy tests one band
// against the other side, first by lines and then by bands. is_group_ sets how strict the tests
// are: text written as a group needs a column at all of its gaps, other text at just one of them.
// The context is held by reference and has to outlive the object.
class CoveredValues {
 public:
  CoveredValues(const ColumnContext& context, const CJXQDFLR_FloatRange& gap)
      : context_(context),
        gap_(gap),
        unit_(GetContextMinUnit(context)),
        is_group_(WereWrittenAsGroup(context, gap)) {}

  // Whether the columns of `band` cover what stands beyond the gap, on that side of it.
  bool CoveredBy(const ColumnBlock& band, const ColumnBlock& beyond, Neighbour side) {
    // The free columns come from the lines and the profile from the blocks of the band; a column
    // known to either of them can cover.
    const CJXQDFLR_RangeList free = ColumnsNotSplitBeyond(band, side);
    CJXQDFLR_RangeList columns = UniteRangeLists(free, band.profile);
    // For a group, only columns that meet the reach of the free ones stay. The Lite edition then
    // goes on only if exactly one is left.
    if (is_group_) {
      columns = RangesMeeting(columns, free.Extent());
      if (context_.edition() == Edition::Lite && columns.Count() != 1) return false;
    }
    // The bands are asked only when the lines give no cover.
    return CoverLinesBeyond(columns, side) || CoverBandsBeyond(columns, beyond, side);
  }

 private:
  // What the lines of a band cover, without the columns that the lines after it divide by delimiters only.
  CJXQDFLR_RangeList ColumnsNotSplitBeyond(const ColumnBlock& band, Neighbour side) {
    // The index found among the text extents is used for context_.lines too, so both have to run
    // in step; an index outside the lines yields no columns.
    const CJXQDFLR_RangeList& lines = context_.text_extents.y;
    const int line = RangeListFindOverlapping(lines, band.extent, /*first=*/side == Neighbour::kAfter);
    if (line < 0 || line >= std::ssize(context_.lines)) return {};
    const CJXQDFLR_RangeList columns = BuildLineRangesInSpan(context_, band.extent);

    const ColumnTextLine* next = NeighbourLine(context_, context_.lines[line], side);
    // Without a next line, or a closed box in it, nothing can divide the columns, so they are
    // returned whole.
    if (!next) return columns;
    const PlainLineBox box = FindFirstPlainLineBox(context_, *next, side);
    if (!box.is_closed) return columns;
    const CJXQDFLR_RangeList beyond = BuildLineRangesInSpan(context_, box.extent);
    CJXQDFLR_RangeList delimiters;
    for (const RangeGap& gap : Gaps(beyond)) {
      // The gap comes from the lines beyond, but the delimiter test runs over the band's own
      // lines. A gap that sticks out of the columns divides none of them.
      if (columns.ContainsRange(gap.range) && IsDelimiterInAllLines(gap.range, band.extent)) {
        delimiters.InsertRange(gap.range);
      }
    }
    return RangeListKeepUnmatched(columns, delimiters);
  }

  bool IsDelimiterInAllLines(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& band) {
    const LineGapPairs breaks = CollectLinePairsAcrossGap(context_, gap, band);
    // Without the check for empty, all_of would be true for a gap that no pair of texts stands
    // around.
    return !breaks.empty() && std::ranges::all_of(breaks, [&](const LineGapPair& pair) {
      return TestInlineGap(context_, pair, SpaceKind::kPartsTexts);
    });
  }

  // The text that goes on from the line beside the gap, as far as all of it reaches, or any.
  bool CoverLinesBeyond(const CJXQDFLR_RangeList& columns, Neighbour side) {
    const ColumnTextLine* line = FindLineAtPosition(context_, gap_, side);
    if (!line) return false;
    CJXQDFLR_FloatRange common, all;
    const CJXQDFLR_RangeList pieces = GetLinePieces(context_, *line);
    for (const CJXQDFLR_FloatRange& piece : pieces) {
      const auto segment = FindLineSegmentSpan(context_, *line, piece, side, IndexJoin::kKnownGap);
      if (!segment) continue;
      // `common` shrinks to the rows that the segments share while `all` grows: segments over 10
      // to 40 and 10 to 60 give 10 to 40 and 10 to 60.
      common = common.IsEmpty() ? segment->extent : common.Intersection(segment->extent);
      all.Union(segment->extent);
    }
    // This is the edge away from the text beyond, so both ranges take in the gap itself.
    const float edge = side == Neighbour::kAfter ? gap_.lo : gap_.hi;
    common.AddValue(edge);
    all.AddValue(edge);
    // The second test runs only if `all` reaches past `common`; otherwise it would ask the same
    // again.
    return CoverGapsOver(columns, common) || (!common.Contains(all) && CoverGapsOver(columns, all));
  }

  bool CoverGapsOver(const CJXQDFLR_RangeList& columns, const CJXQDFLR_FloatRange& rows) {
    CJXQDFLR_RangeList content = BuildLineRangesInSpan(context_, rows);
    // A single range has no gap within it, and an empty list of gaps would pass all_of. The count
    // is checked again below because the block profile can close the gaps between lines.
    if (content.Count() < 2) return false;
    content = UniteRangeLists(content, BuildOverlappingBlockProfile(context_, rows, Axis::Y));
    if (content.Count() < 2) return false;
    return AllOrAny(Gaps(content), [&](const RangeGap& gap) {
      return RangeNearList(gap.range, columns, 0.2f * unit_) &&
             IsGapCleanAcrossLines(context_, rows, gap.range);
    });
  }

  bool CoverBandsBeyond(const CJXQDFLR_RangeList& columns, const ColumnBlock& beyond, Neighbour side) {
    const std::optional<BandGroup> group = ExtendGroupAcrossBands(context_, beyond.extent, side);
    // The tolerance is half of that for lines: with a unit of 10, a gap may lie 1 off a column
    // here and 2 there.
    return group && AllOrAny(group->gaps, [&](const CJXQDFLR_FloatRange& gap) {
             return RangeNearList(gap, columns, 0.1f * unit_);
           });
  }

  // Where the text was written across the gap, chance meetings don't count.
  template <class List, class Test>
  bool AllOrAny(const List& list, Test test) const {
    return is_group_ ? std::ranges::all_of(list, test) : std::ranges::any_of(list, test);
  }

  const ColumnContext& context_;
  const CJXQDFLR_FloatRange gap_;
  const float unit_;
  const bool is_group_;
};

}  // namespace

// Gap i lies between the bands i and i + 1. The upper band is tried as the cover first, then the
// roles are swapped.
bool IsValueCover(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int above = bands.FindGap(gap);
  if (above < 0) return false;
  CoveredValues values(context, gap);
  return values.CoveredBy(bands.items[above], bands.items[above + 1], Neighbour::kAfter) ||
         values.CoveredBy(bands.items[above + 1], bands.items[above], Neighbour::kBefore);
}

}  // namespace layout::ColumnSplit
