/*
 * Judges a region by its rulings as a whole, in three questions that share no state and leave the
 * region unchanged. HasFramedInnerTable() splits the elements at the box around the outermost
 * ruling positions and renders the inner ones alone. HasFewLooseEnds() reads the picture at the
 * inner crossings, and turns to the paths behind the rulings when too many crossings are loose.
 * HasRowStructure() keeps the positions that were also extracted and counts the bands they form.
 */
#include "layout/generators/tables/frame/region_shape_checks.h"

#include <unordered_set>

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/path_element.h"
#include "layout/generators/tables/cuts/element_sharing.h"
#include "layout/generators/tables/grid/corner_closing.h"
#include "layout/generators/tables/mark_checks.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// Whether the elements alone have rulings all around them.
bool AreFramed(const TableRegion& region, ElementSpan elements) {
  constexpr CJXQDFLR_ThumbnailOptions kLook{
      .detail = true, .wide_tolerance = true, .text_rules = true, .underline_only = true};
  const TrimmedBitmap look = CJXQDFLR_ThumbnailColourOrigin(region.grid(), kLook).RenderTrimmed(elements);
  return look && IsRectOutlineSet(*look.bitmap);
}

// Whether most paths that draw rulings are boxes.
bool RulingsAreBoxes(const TableRegion& region) {
  constexpr int kFewOthers = 10;
  constexpr float kMany = 0.8f;
  std::unordered_set<int> seen;
  int boxes = 0, others = 0;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
    // The insertion stands last, so that a page object is entered only through a path with a line
    // record; its further pieces are then not counted again.
    if (!path || !region.marks.ElementHasLineRecord(*path) || !seen.insert(path->GetPageObjectIndex()).second)
      continue;
    ++(path->GetPathObject().path.AsRect() ? boxes : others);
  }
  // Ten others or fewer give no, however many boxes there are. With 12 others it takes 10 boxes,
  // since 0.8 * 12 = 9.6.
  return others > kFewOthers && static_cast<float>(boxes) > kMany * static_cast<float>(others);
}

}  // namespace

bool HasFramedInnerTable(const TableRegion& region) {
  constexpr int kMaxBefore = 2, kMaxBehind = 3;  // pixels
  const BitmapLineSet& lines = region.rulings.positions;
  if (lines.x.size() < 2 || lines.y.size() < 2) return false;
  const PixelRect frame = PixelRect::FromRanges(Axis::X, {lines.y.front(), lines.y.back() + 1},
                                                {lines.x.front(), lines.x.back() + 1});
  // The distance behind includes the last line's own pixel: at a width of 100, a last column at 97
  // gives 3 and passes, one at 96 gives 4 and fails.
  if (frame == region.picture().Bounds() || frame.x > kMaxBefore || frame.y > kMaxBefore ||
      region.width() - lines.y.back() > kMaxBehind || region.height() - lines.x.back() > kMaxBehind) {
    return false;
  }
  const auto [inside, outside] = SplitElementsByRect(region, region.elements, frame);
  if (outside.size() != 1 || !region.marks.ElementHasLineRecord(*outside.front())) return false;
  const std::optional<PixelRect> place = region.PixelBox(*outside.front());
  // One pixel less on each side lets the lone rule run along the frame's own line, but not into
  // the grid.
  const PixelRect within_frame{frame.x + 1, frame.y + 1, frame.width - 2, frame.height - 2};
  return place && place->Intersection(within_frame).IsEmpty() && AreFramed(region, inside);
}

bool HasFewLooseEnds(const TableRegion& region) {
  constexpr float kFew = 60, kMany = 0.8f;
  if (!region.HasPicture()) return false;
  const auto& [rows, columns] = region.rulings.positions;
  int going_on = 0, loose = 0;
  // Adding to row, not subtracting from size(), keeps an empty list from wrapping round. The
  // outermost lines are left out, as rulings end there in a table too.
  for (size_t row = 1; row + 1 < rows.size(); ++row) {
    for (size_t column = 1; column + 1 < columns.size(); ++column) {
      const PixelPoint crossing{columns[column], rows[row]};
      if (!IsRulePixel(region.picture().At(crossing.x, crossing.y))) continue;
      const PerSide<bool> arms = GetCrossingArms(region.picture(), crossing);
      const int count = arms.left + arms.right + arms.top + arms.bottom;
      const bool goes_on = (arms.left && arms.right) || (arms.top && arms.bottom);
      going_on += goes_on;
      // A T-shaped crossing goes on; a corner or a single arm is loose; a pixel without arms is
      // neither.
      loose += count > 0 && !goes_on;
    }
  }
  // Where 100 crossings go on, the limit is 80 loose ones; where 50 do, the floor of 60 holds. The
  // paths are looked at only beyond that limit.
  return !(static_cast<float>(loose) > std::max(kFew, kMany * static_cast<float>(going_on))) ||
         !RulingsAreBoxes(region);
}

bool HasRowStructure(const TableRegion& region) {
  constexpr size_t kFewRows = 2, kFewColumnRecords = 2;
  const auto lasting = [&](Axis axis) {
    std::vector<int> lines;
    for (const int line : region.rulings.positions[axis]) {
      if (std::ranges::count(region.rulings.extracted_positions[axis], line)) lines.push_back(line);
    }
    return lines;
  };
  const std::vector<int> rows = lasting(Axis::X);
  const bool has_columns = !lasting(Axis::Y).empty() || region.rulings.records.y.size() > kFewColumnRecords;
  if ((rows.size() <= kFewRows && !has_columns) || region.height() < 1) return false;

  // Rows closer than a letter is high are one.
  const float pixel = region.grid().rect.Height() / static_cast<float>(region.height());
  const int letter = static_cast<int>(std::round(region.section_pixel_size() / pixel));
  CJXQDFLR_IntRangeSet bands;
  for (const int row : rows) bands.Insert(CJXQDFLR_IntRange::At(row));
  bands.MergeCloserThan(letter);
  // Without columns, three rows at 0, 3 and 50 and a letter of 5 pixels merge into two bands, so
  // the answer is no.
  return bands.Count() != 2 || has_columns;
}

}  // namespace layout
