// A region that is a single line of text still has a gap at each wide blank.

#include <algorithm>

#include "layout/columnsplit/context/neighbour_bands.h"
#include "layout/columnsplit/cuts/parent_columns.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/lines/line_checks.h"
#include "layout/columnsplit/tables/header_keys.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {

void CJXQDFLR_OneLineNorm_FOFilter(GapRun& run) {
  // In a table the texts of a row may stand a little uneven.
  constexpr PerEdition<float> kUnevenRow{.full = 1.45f, .lite = 1.2f};
  const ColumnContext& region = run.Region();
  const bool is_in_table = FindAncestor(region.region, StructureType::kTable);
  if (!is_in_table && FollowsParentColumns(region, run.Ranges(), run.Blocks(), /*loose=*/true)) return;
  const float highest = (is_in_table ? kUnevenRow[run.edition()] : 1.2f) * run.Unit();
  run.CloseIf([&](const Gap& gap) {
    const CJXQDFLR_FloatRange rows = gap.RowsAcross();
    if (rows.Length() > highest) return false;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(region, rows);
    return !line || !IsOutlineHeaderLine(*line) ||
           GetLinePhraseSegments(region, *line).ContainsRange(gap.Range());
  });
}

// A dash or a bullet between two texts goes with the nearer one.
void CJXQDFLR_OneLineMidPriority_FOFilter(GapRun& run) {
  const float near = 2.5f * run.Unit();
  const auto is_lower = [](const ColumnBlock& piece, const ColumnBlock& text) {
    return piece.covered_length < 1.2f * std::max(piece.font_size, text.font_size);
  };
  const auto align = [](const ColumnBlock& a, const ColumnBlock& b) {
    return AreBlocksLineAligned(a, b, 0.75f, {.check_sizes = true});
  };
  std::vector<int> closed;
  for (int i = 1; i < run.Ranges().GapCount(); ++i) {
    const ColumnBlock &left = run.Blocks()[i - 1], &piece = run.Blocks()[i], &right = run.Blocks()[i + 1];
    if (!is_lower(piece, left) || !is_lower(piece, right)) continue;
    const float before = run.Ranges().GapAt(i - 1).Length(), after = run.Ranges().GapAt(i).Length();
    const bool fits_left = align(left, piece), fits_right = align(piece, right);
    if (fits_left && near > before && (!fits_right || after > 2 * before)) {
      closed.push_back(i - 1);
    } else if (fits_right && near > after) {
      closed.push_back(i);
    }
  }
  run.Close(closed);
}

// In a line below the last row of a table, only the gaps between the cells of that row count.
void CJXQDFLR_OneLineOfTBRow_FOFilter(GapRun& run) {
  const ColumnContext& region = run.Region();
  const CJXQDFLR_FloatRange row = GetBlocksSpan(run.Blocks());
  if (!IsBelowOneAndQuarterOf(run.Unit(), row.Length()) || !IsHeaderKeyBand(region, row) ||
      !AreKeyCellGapsHeaderGaps(region) ||
      !IsSeparableOneLineBand(region, run.Ranges(), run.Blocks(), run.Unit())) {
    return;
  }
  run.CloseIf([&](const Gap& gap) { return !IsInHeaderKeyRange(region, row, gap.Range()); });
}

}  // namespace layout::ColumnSplit
