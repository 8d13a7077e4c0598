// Is a gap large enough to part things by its width alone?

#include <algorithm>

#include "layout/basics/range_places.h"
#include "layout/basics/range_queries.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

// Judges the gaps between rows by their length, for a whole region and for its text lines alone.
// IsLargeGap starts with the plainest test: past the wide threshold a gap is large at once, past
// the large one it must also stand out against a neighbouring gap. What fails both goes on to two
// special cases, a region of just two bands and rows at mostly even distances. IsTextLargeGap
// works on the line extents instead and has no special cases.
constexpr float kClearlyLarger = 1.5f;  // times the gap before or after

// What each piece of a band covers of its height.
std::vector<CJXQDFLR_RangeList> RowsOfPieces(const ColumnContext& context, const ColumnBlock& band) {
  std::vector<CJXQDFLR_RangeList> rows(band.profile.Count());
  for (const CJXQDFLR_ContentElement* element : band.elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    const int piece = IndexOfRangeHolding(band.profile, box.Horizontal());
    // An element that no single piece holds gets a negative index and adds no rows.
    if (piece >= 0) rows[piece].InsertRange(box.Vertical());
  }
  return rows;
}

// In a table most rows stand equally far apart. A wider gap beside such a one parts something.
class UnusualRowGaps {
 public:
  explicit UnusualRowGaps(const ColumnContext& context) {
    for (const ColumnBlock& band : GapContextVectorForAxis(context, Axis::Y)) {
      const std::vector<CJXQDFLR_RangeList> rows = RowsOfPieces(context, band);
      // The piece with the most separate rows speaks for its band, since a cell of several lines
      // elsewhere would hide row gaps.
      const auto most_rows = std::ranges::max_element(rows, {}, &CJXQDFLR_RangeList::Count);
      if (most_rows != rows.end()) rows_.AddAll(*most_rows);
    }
    // With fewer than two gaps nothing is usual. least_ stays NaN, each comparison with it fails,
    // and Has answers no.
    if (rows_.GapCount() < 2) return;
    constexpr float kHair = 0.01f;  // points
    // A unit of 10 gives 4.5 points, a unit of 5 gives 3 and not 2.25.
    const float tolerance = std::max(0.45f * GetContextMinUnit(context), 3.0f);
    if (const auto usual = RangeListDominantGapRange(rows_, tolerance)) least_ = usual->hi + kHair;
  }

  bool Has(const CJXQDFLR_FloatRange& gap) const {
    // Written as a negation so that a NaN on either side also ends here.
    if (!(least_ <= gap.Length())) return false;
    const int index = GapNear(rows_, gap);
    return index >= 0 && IsUnusual(index) && (IsUsual(index - 1) || IsUsual(index + 1));
  }

 private:
  bool IsUnusual(int index) const { return rows_.GapAt(index).Length() >= least_; }
  bool IsUsual(int index) const { return rows_.GapAt(index).Length() < least_; }  // no for no gap

  CJXQDFLR_RangeList rows_;
  float least_ = kNaN;
};

// The only gap between bands has no others to be compared with: the gaps between the lines tell.
bool IsLargeBetweenTwoBands(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const float large = GetLargeGapThreshold(context);
  if (GapContextRangesForAxis(context, Axis::Y).Count() != 2 || gap.Length() < large) return false;
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  if (TestSpanAgainstProfile(lines, gap, GapSides::kEither, kClearlyLarger, false)) return true;

  const CJXQDFLR_FloatRange between_lines = lines.GapAt(IndexOfGapHolding(lines, gap));
  if (!between_lines.IsValid()) return false;
  const float wide = GetWideGapThreshold(context);
  if (between_lines.Length() > wide) return true;
  // With wide 20 and large 10 the two lines must stand more than 17 apart; with large 15, more
  // than 18.75.
  if (lines.Count() != 2 || !(between_lines.Length() > std::max(0.85f * wide, 1.25f * large))) return false;

  const CJXQDFLR_RangeList columns = BuildOverlappingBlockProfile(context, lines.Extent(), Axis::Y);
  // One column with a wider gap of its own is enough, as a longer line elsewhere can narrow the
  // gap between whole lines.
  return columns.Count() >= 2 && std::ranges::any_of(columns, [&](const CJXQDFLR_FloatRange& column) {
           const CJXQDFLR_FloatRange there = GetNeighbourGapInSpan(context, gap, column, Axis::Y);
           return there.IsValid() && there.Length() > wide;
         });
}

}  // namespace

bool IsLargeGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const float width = gap.Length();
  if (width > GetWideGapThreshold(context)) return true;
  if (width > GetLargeGapThreshold(context) &&
      TestSpanAgainstBlockProfile(context, Axis::Y, gap, GapSides::kEither, kClearlyLarger, false)) {
    return true;
  }
  return IsLargeBetweenTwoBands(context, gap) || context.Keep<UnusualRowGaps>().Has(gap);
}

bool IsTextLargeGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  if (gap.Length() > GetWideGapThreshold(context)) return true;
  const float unit = GetContextMinUnit(context);
  // For a line gap of 5 and a unit of 10 the limit is 8.5; for a line gap of 8 it is 9.6.
  if (!(gap.Length() > std::max(1.2f * context.line_gap, 0.85f * unit))) return false;
  // A copy, because the next step removes ranges and the context's own list must keep them.
  CJXQDFLR_RangeList lines = context.text_extents.y;
  lines.RemoveShorterThan(std::min(0.2f * unit, 2.5f));
  return TestSpanAgainstProfile(lines, gap, GapSides::kEither, kClearlyLarger, false);
}

}  // namespace layout::ColumnSplit
