/*
 * Tells from a region's lines whether they make a small, even lattice of nearly square cells, or a
 * block of evenly spaced rows that stop just short of the full width. Both tests only read the
 * region. They meet when the lattice is a single cell: a frame that looks like something else,
 * staff rows among others, is then refused.
 */
#include "layout/generators/tables/grid/lattice_checks.h"

#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// The lines that run from edge to edge, thick ones once, and the edges of the picture. Empty if there is
// none.
std::vector<int> FullLinesWithEdges(const TableRegion& region, Axis axis) {
  const KeyBitmap picture = region.picture();
  const RunMap& lengths = region.rulings.lengths[axis];
  std::vector<int> lines;
  for (const auto& [line, length] : lengths) {
    // A line directly after another recorded one is skipped: of 49 and 50, only 49 counts.
    if (length == LineLength(picture, axis) && !lengths.contains(line - 1)) lines.push_back(line);
  }
  if (lines.empty()) return lines;
  PushBackUnique(lines, 0);
  PushBackUnique(lines, LastLine(picture, axis));
  std::ranges::sort(lines);
  return lines;
}

// A frame and nothing else: other things than a table cell may look so.
bool IsFrameOfSomethingElse(const TableRegion& region) {
  constexpr float kHeadHeight = 0.3f, kMostOfPage = 0.75f;
  const KeyBitmap picture = region.picture();
  // With two lines each way, one may be an edge that FullLinesWithEdges added though nothing is
  // drawn there; only a closed outline counts as a frame.
  if (!IsRectOutlineSet(picture)) return false;
  const std::optional<PixelRect> head = FindShadedHeadBand(picture, region.edition());
  if (head && static_cast<float>(head->height) < kHeadHeight * static_cast<float>(picture.height())) {
    return true;
  }
  return region.rows_stop_short || FindStaffRows(region) ||
         BoxOf(region.section()).Area() > kMostOfPage * region.context().GetPageRect().Area();
}

struct Spacing {
  int least = std::numeric_limits<int>::max(), most = 0;
};

Spacing SpacingOf(const std::vector<int>& lines) {
  Spacing spacing;
  for (size_t i = 1; i < lines.size(); ++i) {
    spacing.least = std::min(spacing.least, lines[i] - lines[i - 1]);
    spacing.most = std::max(spacing.most, lines[i] - lines[i - 1]);
  }
  return spacing;
}

}  // namespace

bool IsRegularLattice(const TableRegion& region) {
  constexpr size_t kMaxLines = 4;
  constexpr int kLeastSpacing = 5, kMaxUneven = 2, kMaxCells = 3;
  constexpr float kNearlySquare = 0.55f;
  if (region.rulings.rows().empty() || region.rulings.columns().empty()) return false;
  const std::vector<int> rows = FullLinesWithEdges(region, Axis::X);
  const std::vector<int> columns = FullLinesWithEdges(region, Axis::Y);
  if (rows.size() != columns.size() || rows.size() < 2 || rows.size() > kMaxLines) return false;
  if (rows.size() == 2 && IsFrameOfSomethingElse(region)) return false;

  const Spacing high = SpacingOf(rows), wide = SpacingOf(columns);
  const auto is_even = [](const Spacing& spacing, int extent) {
    // The first test also keeps zero out of the division. Lines at 0, 5, 12 and 19 of 20 are even
    // enough, with distances of 5, 7 and 7, but 20 / 5 gives 4 cells, which is too many.
    return spacing.least >= kLeastSpacing && spacing.most - spacing.least <= kMaxUneven &&
           extent / spacing.least <= kMaxCells;
  };
  return is_even(high, region.height()) && is_even(wide, region.width()) &&
         static_cast<float>(std::min(high.least, wide.least)) >
             kNearlySquare * static_cast<float>(std::max(high.least, wide.least));
}

std::optional<std::vector<int>> FindStaffRows(const TableRegion& region) {
  constexpr float kNearlyAll = 0.95f;
  constexpr int kMaxUneven = 5;
  const RulingGrid& rulings = region.rulings;
  if (region.kind != TableKind::kRuled || rulings.rows().size() < 3 || rulings.columns().size() != 2) {
    return std::nullopt;
  }
  const int width = region.width();
  std::vector<int> staff;
  CJXQDFLR_IntRangeSet bands;
  int shortest = width, longest = 0;
  for (const auto& [row, length] : rulings.lengths.x) {
    const bool is_frame = row == 0 || row == region.height() - 1;
    // At a width of 200, rows of 191 to 198 pixels stop short. The first and last row of the
    // picture count for the spacing, but not for the result or the comparison of lengths.
    const bool stops_short =
        static_cast<float>(length) > kNearlyAll * static_cast<float>(width) && length < width - 1;
    if (!is_frame && !stops_short) continue;
    bands.Insert(CJXQDFLR_IntRange::At(row));
    if (is_frame) continue;
    staff.push_back(row);
    shortest = std::min(shortest, length);
    longest = std::max(longest, length);
  }
  // Without two bands there is no gap, and the mean below would divide by zero. The lengths may
  // differ by one pixel at most.
  if (staff.size() < 2 || bands.Count() < 2 || longest - shortest >= 2) return std::nullopt;
  const int least = bands.ExtremeIntGap(Extreme::kSmallest), most = bands.ExtremeIntGap(Extreme::kLargest);
  const int mean = bands.TotalIntGap() / bands.GapCount();
  // Gaps of 12, 8, 8, 8 and 12 have a mean of 9 in whole numbers, and pass.
  if (least <= kMaxUneven || most - mean >= kMaxUneven || mean - least >= kMaxUneven) return std::nullopt;
  return staff;
}

}  // namespace layout
