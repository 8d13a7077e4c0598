/*
 * Answers two questions about a region's rulings: whether one rule lies outside an otherwise
 * framed grid, and whether the rows make a table. The first works on elements, split by the box
 * around the ruling positions and rendered apart from the rest; the second works on positions
 * alone. Neither changes the region.
 */
#include "layout/generators/tables/frame/region_shape_tests.h"

#include "layout/elements/layers/thumbnail_colour.h"
#include "layout/generators/tables/cuts/element_sharing.h"
#include "layout/generators/tables/mark_tests.h"

namespace layout {
namespace {

// Whether the elements alone have rulings all around them.
bool AreFramed(const TableRegion& region, ElementSpan elements) {
  constexpr CJXQDFLR_ThumbnailOptions kLook{
      .detail = true, .wide_tolerance = true, .text_rules = true, .underline_only = true};
  const TrimmedBitmap look = CJXQDFLR_ThumbnailColourOrigin(region.grid(), kLook).RenderTrimmed(elements);
  // The test of look has to come first, because the bitmap is dereferenced after it.
  return look && IsRectOutlineSet(*look.bitmap);
}

}  // namespace

bool HasFramedInnerTable(const TableRegion& region) {
  constexpr int kMostBefore = 2, kMostBehind = 3;
  const BitmapLineSet& lines = region.rulings.positions;
  if (lines.x.size() < 2 || lines.y.size() < 2) return false;
  // Rows run along X, so the columns in lines.y give the horizontal range. The ranges are
  // half-open, hence the + 1: columns 2 to 97 make a frame 96 pixels wide.
  const PixelRect frame = PixelRect::FromRanges(Axis::X, {lines.y.front(), lines.y.back() + 1},
                                                {lines.x.front(), lines.x.back() + 1});
  if (frame == region.picture().Bounds() || frame.x > kMostBefore || frame.y > kMostBefore ||
      region.width() - lines.y.back() > kMostBehind || region.height() - lines.x.back() > kMostBehind) {
    return false;
  }
  const auto [inside, outside] = SplitElementsByRect(region, region.elements, frame);
  if (outside.size() != 1 || !region.marks.ElementHasLineRecord(*outside.front())) return false;
  const std::optional<PixelRect> place = region.PixelBox(*outside.front());
  const PixelRect within_frame{frame.x + 1, frame.y + 1, frame.width - 2, frame.height - 2};
  return place && place->Intersection(within_frame).IsEmpty() && AreFramed(region, inside);
}

bool HasRowStructure(const TableRegion& region) {
  constexpr size_t kFewRows = 2, kFewColumnRecords = 2;
  const auto lasting = [&](Axis axis) {
    std::vector<int> lines;
    for (const int line : region.rulings.positions[axis]) {
      // A position counts only if it is in both lists, so lines added after extraction do not make
      // rows or columns.
      if (std::ranges::count(region.rulings.extracted_positions[axis], line)) lines.push_back(line);
    }
    return lines;
  };
  const std::vector<int> rows = lasting(Axis::X);
  const bool has_columns = !lasting(Axis::Y).empty() || region.rulings.records.y.size() > kFewColumnRecords;
  // The height is checked here because it is the divisor below.
  if ((rows.size() <= kFewRows && !has_columns) || region.height() < 1) return false;

  // Rows closer than a letter is high are one.
  const float pixel = region.grid().rect.Height() / static_cast<float>(region.height());
  // The height of a letter in pixels of this region, whose scale may differ from that of the
  // section.
  const int letter = static_cast<int>(std::round(region.section_pixel_size() / pixel));
  CJXQDFLR_IntRangeSet bands;
  for (const int row : rows) bands.Insert(CJXQDFLR_IntRange::At(row));
  bands.MergeCloserThan(letter);
  return bands.Count() != 2 || has_columns;
}

}  // namespace layout
