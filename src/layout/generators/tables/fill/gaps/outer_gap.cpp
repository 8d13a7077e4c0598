/*
 * Looks for one more column gap outside the known columns, on the side asked for. A gap in the
 * whole content that is wide enough is taken at once; narrower ones are collected and then put to
 * the single lines by IsBlankInMostLines.
 */
#include "layout/generators/tables/fill/gaps/outer_gap.h"

namespace layout {
namespace {

// One very wide blank is enough, else a quarter of the lines must have a wide one, or three quarters one.
bool IsBlankInMostLines(std::span<const TableGridBand> rows, const CJXQDFLR_FloatRange& gap, float width) {
  int wide = 0, medium = 0;
  for (const TableGridBand& row : rows) {
    const int blank = row.cross_extents.FlipGapIndex(row.cross_extents.FindContainingGap(gap));
    if (blank < 0) continue;
    const float length = row.cross_extents.GapAt(blank).Length();
    if (length > 4 * width) return true;
    if (length > 2 * width) {
      ++wide;
    } else if (length > width) {
      ++medium;
    }
  }
  const int count = static_cast<int>(rows.size());
  // Both limits must be exceeded: of 8 lines, 3 wide blanks or 7 medium ones. Wide blanks do not
  // count as medium.
  return wide > count / 4 || medium > 3 * count / 4;
}

}  // namespace

std::optional<CJXQDFLR_FloatRange> FindOuterSeparatorGap(std::span<const TableGridBand> rows,
                                                         const CJXQDFLR_RangeList& content,
                                                         const CJXQDFLR_RangeList& columns, Beside side,
                                                         float width) {
  if (content.Count() < 2 || columns.Count() < 2) return std::nullopt;
  const bool before = side == Beside::kBefore;
  const float edge = before ? columns.LeadingEdgeAt(0) : columns.TrailingEdgeAt(columns.Count() - 1);
  CJXQDFLR_RangeList candidates;
  for (const RangeGap& gap : Gaps(content)) {
    if (!(before ? gap.range.hi <= edge : gap.range.lo >= edge)) continue;
    // The first gap of full width in list order wins, even over narrower ones met before it, as
    // the candidates wait until all gaps have been seen.
    if (gap.Width() >= width) return gap.range;
    if (gap.Width() > 0.5f * width) candidates.InsertRange(gap.range);
  }
  for (const CJXQDFLR_FloatRange& gap : candidates) {
    if (IsBlankInMostLines(rows, gap, width)) return gap;
  }
  return std::nullopt;
}

}  // namespace layout
