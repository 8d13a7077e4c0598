/*
 * Judges whether the rulings found in a region can be relied on as a table's grid, and mends small
 * breaks in them. One check looks at the elements behind the rulings and asks how many are shaped
 * like lines; another looks at grids with just three solid lines in one direction. The mending
 * step draws into the region's picture and takes the line positions from the region's rulings, so
 * these must be filled in before it runs.
 */
#include "layout/generators/tables/half_ruled/ruling_quality.h"

#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/tables/cells/ruling_elements.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/mark_checks.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// As thin as a hair, a box, or as thick at one end as at the other.
bool IsLineLikePath(const CJXQDFLR_PathElement& path) {
  constexpr float kThin = 1, kAlike = 0.5f, kMargin = 0.1f;
  const CJXQDFLR_Rect box = BoxOf(path);
  const std::span<const CJXQ_PathPoint> points = path.GetPathObject().path.GetPoints();
  if (box.ShortSide() <= kThin || points.size() <= 2 || path.GetPathObject().path.AsRect()) return true;

  // Splits the points at the middle of the long axis and compares how far each half spreads across
  // it. A wedge with points (0,0), (0,4) and (100,2) spreads 4 in one half and 0 in the other, so
  // it is no line. Points more than kMargin outside the box are left out, and a half without
  // points counts as alike.
  const Axis axis = LongAxis(box);
  const float middle = Along(box, axis).Center();
  const CJXQDFLR_Rect reach = box.Inflated(kMargin, kMargin);
  const CJXQ_Matrix matrix = path.GetMatrix();
  CJXQDFLR_Rect before, behind;
  for (const CJXQ_PathPoint& point : points) {
    const CJXQ_PointF place = matrix.Transform(point.position());
    if (!reach.ContainsPoint({place.x, place.y})) continue;
    CJXQDFLR_Rect& half = (axis == Axis::X ? place.x : place.y) <= middle ? before : behind;
    half.Union({place.x, place.x, place.y, place.y});
  }
  return before.IsNull() || behind.IsNull() ||
         std::fabs(Across(before, axis).Length() - Across(behind, axis).Length()) < kAlike;
}

bool HasCornerMark(const CJXQDFLR_PathElement& path) { return path.GetRoundedCorner() != 0; }

}  // namespace

bool AreRulingsMostlyLinePaths(TableRegion& region) {
  constexpr float kMost = 0.8f;
  const ElementList rulings = CollectRulingElements(region, {.refine = false, .keep_content = true});
  // Taken out of the region, which is left with none, even when the function returns early.
  const LineMembers members = std::exchange(region.line_members, {});
  if (rulings.empty()) return false;
  int good = 0, counted = 0;
  for (const Axis axis : base::kAxes) {
    for (const auto& [line, elements] : members.lines[axis]) {
      good += static_cast<int>(elements.size());
      counted += static_cast<int>(elements.size());
      for (const CJXQDFLR_ContentElement* element : elements) {
        const CJXQDFLR_PathElement* const path = AsPathElement(element);
        if (!path || IsLineLikePath(*path) || HasCornerMark(*path)) continue;
        --good;
        // A dot leaves both counts, any other odd shape only the good one. Of ten elements with
        // one dot and one odd shape, 8 of 9 are good, which passes as more than 7.2. An element on
        // several lines counts once for each.
        counted -= BoxOf(*path).IsDotLike(region.section_pixel_size());
      }
    }
  }
  return static_cast<float>(good) > kMost * static_cast<float>(counted);
}

void CloseRulingBreaks(TableRegion& region) {
  constexpr int kShort = 3, kLong = 4, kMaxBlank = 2;  // pixels
  const KeyBitmap picture = region.picture();
  const RulingGrid& rulings = region.rulings;
  const auto is_full = [&](int row) { return RunOf(rulings.lengths.x, row) == picture.width(); };
  if (rulings.columns().empty() || std::ranges::count_if(rulings.rows(), is_full) <= 2) return;

  const auto is_closable = [&](const PixelRect& gap, int length) {
    if (length < kShort) return true;
    const int blank = picture.Count<IsBlankPixel>(gap);
    // A gap of 3 or 4 pixels closes only if graphic pixels fill all but two at most: 2 blank and 2
    // graphic close, 3 blank and 1 graphic do not.
    return length <= kLong && blank <= kMaxBlank && blank + picture.Count<IsGraphicPixel>(gap) == length;
  };
  const auto close = [&](Axis axis, int line, bool also_longer) {
    const CJXQDFLR_IntRangeSet runs = picture.Runs<IsRulePixel>(axis, line);
    for (int i = 0; i < runs.GapCount(); ++i) {
      const CJXQDFLR_IntRange gap = runs.GapAt(i);
      // A gap that runs exactly from one crossing line to the next is an open side of a cell, not
      // a break, and stays open however short it is.
      if (rulings.HasLine(Other(axis), gap.begin - 1) && rulings.HasLine(Other(axis), gap.end)) continue;
      const PixelRect pixels = PixelRect::FromRanges(axis, gap, CJXQDFLR_IntRange::At(line));
      if (also_longer ? is_closable(pixels, gap.Length()) : gap.Length() < kShort)
        MarkRectRuling(picture, pixels, MarkWhere::kOnlyUnmarked);
    }
  };
  for (const int column : rulings.columns()) close(Axis::Y, column, /*also_longer=*/true);
  for (const int row : rulings.rows()) {
    if (!is_full(row)) close(Axis::X, row, /*also_longer=*/false);
  }
}

bool CheckThreeLineGrid(const TableRegion& region, PerAxis<int> solid) {
  constexpr int kLines = 3, kWideGap = 9, kMaxMissing = 3;
  constexpr float kMostOfPage = 0.8f, kMostOfWidth = 0.9f, kMostOfHeight = 0.8f;
  // Only three solid lines one way and none the other are examined; every other grid passes.
  if (!(solid == PerAxis<int>{kLines, 0}) && !(solid == PerAxis<int>{0, kLines})) return true;
  const Axis axis = solid.x == kLines ? Axis::X : Axis::Y, across = Other(axis);
  const KeyBitmap picture = region.pristine();

  const CJXQDFLR_StructureElement* const root = GetRootStructureElement(region.section());
  if (root && region.context().options.reduced_analysis) {
    const std::vector<RulingRecord>& records = region.rulings.records[across];
    bool is_divided = false;
    for (size_t i = 1; i + 1 < records.size(); ++i) {
      // The first and last records are skipped, as only a line between them divides the grid. On a
      // length of 200 pixels its longest segment must exceed 197.
      is_divided |=
          records[i].segments.ExtremeIntLength(Extreme::kLargest) > LineLength(picture, across) - kMaxMissing;
    }
    const CJXQDFLR_Rect whole = BoxOf(*root), own = BoxOf(region.section());
    if (!is_divided && whole.Area() > kMostOfPage * region.context().GetPageRect().Area() &&
        own.Width() > kMostOfWidth * whole.Width() && own.Height() > kMostOfHeight * whole.Height()) {
      return false;
    }
  }
  // With fewer than three lines across, the grid passes only if the painted pixels, projected on
  // that axis, leave no gap of 9 pixels or more.
  return region.rulings.positions[across].size() >= kLines ||
         picture.Project<IsPaintedPixel>(picture.Bounds(), across).ExtremeIntGap(Extreme::kLargest) <
             kWideGap;
}

}  // namespace layout
