/*
 * Removes ruling lines that exist just because a rule or frame is more than one pixel thick. One
 * step drops the inner edge of a thick frame by looking at the pixels between two lines. The other
 * merges lines on neighbouring pixels, but not before it has found a cell without extent. After a
 * merge it brings the separators, the picture and the segments back in step with the new
 * positions.
 */
#include "layout/generators/tables/grid/thin_cells.h"

#include "layout/generators/tables/cells/table_cells.h"
#include "layout/generators/tables/fill/table_layout.h"
#include "layout/generators/tables/grid/adjacent_lines.h"
#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid_checks.h"

namespace layout {
namespace {

bool HasCellWithoutExtent(const TableRegion& region) {
  TableCells cells;
  BuildTableCells(region.segments, cells);
  return std::ranges::any_of(cells, [&](const CJXQDFLR_TableCell& cell) {
    const PixelRect box = GetCellPixelRect(region.rulings, cell);
    return std::min(box.width, box.height) <= 1;
  });
}

bool MergeLinesAlong(TableRegion& region, const DoubleLines& doubles, Axis axis) {
  std::vector<int>& positions = region.rulings.positions[axis];
  const auto has_record = [&](int line) { return FindRecord(region.rulings.records[axis], line) != nullptr; };
  const size_t before = positions.size();
  // Expects sorted positions. After an erase i stays, because the list has closed up: {3, 4, 5}
  // becomes {4, 5} and then {5}, while {0, 1} keeps 0.
  for (size_t i = 1; i < positions.size();) {
    const int line = positions[i - 1], next = positions[i];
    if (next != line + 1 || doubles.IsTrueDoubleLine(axis, line) || has_record(line) || has_record(next) ||
        !AdjacentLinesShareRuns(region.picture(), axis, line, next)) {
      ++i;
    } else {
      // The picture's edge stays.
      positions.erase(positions.begin() + static_cast<ptrdiff_t>(line == 0 ? i : i - 1));
    }
  }
  return positions.size() != before;
}

constexpr bool IsFramePixel(Argb pixel) { return IsGraphicPixel(pixel) || IsRulePixel(pixel); }

}  // namespace

void DropInnerEdgesOfFrame(TableRegion& region) {
  constexpr int kThick = 2;  // pixels
  constexpr size_t kLeastLines = 4;
  for (const Axis axis : base::kAxes) {
    std::vector<int>& lines = region.rulings.positions[axis];
    const auto is_frame = [&](int first, int second) {
      const PixelRect band =
          PixelRect::FromRanges(axis, Along(region.picture().Bounds(), axis), {first, second});
      return second - first == kThick && region.picture().AllMatch<IsFramePixel>(band) &&
             CollectElementsInRect(region, band, /*only_text=*/true).empty();
    };
    // The band holds the first line and the pixel behind it, not the second line. The size is
    // tested again for the other side: {0, 2, 5, 7} can lose 5, and then the three lines left keep
    // 2.
    if (lines.size() >= kLeastLines && is_frame(lines.end()[-2], lines.back())) lines.erase(lines.end() - 2);
    if (lines.size() >= kLeastLines && is_frame(lines[0], lines[1])) lines.erase(lines.begin() + 1);
  }
}

bool MergeAdjacentSeparators(TableRegion& region) {
  constexpr float kMany = 0.5f;
  if (!HasCellWithoutExtent(region)) return true;
  const std::optional<PerAxis<float>> adjacent = AdjacentIndexRatios(region.rulings.positions);
  if (!adjacent) return true;
  if (std::max(adjacent->x, adjacent->y) > kMany) return false;

  const DoubleLines doubles(region);
  // Both calls run before the test, so that merged rows don't keep the columns from being merged.
  const bool rows = MergeLinesAlong(region, doubles, Axis::X);
  const bool columns = MergeLinesAlong(region, doubles, Axis::Y);
  if (!rows && !columns) return true;
  for (const Axis axis : base::kAxes) {
    region.rulings.SortAxisSeparators(axis);
    region.rulings.SortAxisBands(axis);
  }
  MarkRulingLinesInBitmap(region);
  // Segments are indexed by line, so the old ones no longer fit once a position has gone.
  RebuildSegments(region);
  return true;
}

}  // namespace layout
