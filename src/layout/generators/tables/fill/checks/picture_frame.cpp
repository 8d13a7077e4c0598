// A frame that images and shading divide, not cells: a verdict of region_checks.h.

#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"

namespace layout {
namespace {

// The merged boxes of those that lie in the row, give or take a pixel at the right and below.
std::vector<PixelRect> MergeBoxesInRow(const Fill& fill, std::span<const PlacedElement> elements,
                                       const PixelRect& row) {
  const PixelRect roomy{row.x, row.y, row.width + 1, row.height + 1};
  ElementList inside;
  for (const PlacedElement& placed : elements) {
    if (roomy.Contains(placed.box)) inside.push_back(placed.element);
  }
  return inside.empty() ? std::vector<PixelRect>() : MergeFillBoxes(fill.lines, inside).pixels;
}

// Whether pictures take up a row of the region, or one drawing with no more than a block of text beside it.
bool IsPictureRow(const Fill& fill, const Area& row, bool is_below_picture) {
  constexpr float kNearlyAll = 0.95f, kTall = 0.9f, kWide = 0.75f;
  const PixelRect& box = row.box();
  const auto width = static_cast<float>(box.width), height = static_cast<float>(box.height);
  int64_t area = 0;
  for (const PixelRect& image : MergeBoxesInRow(fill, fill.images, box)) area += image.Area();
  if (static_cast<float>(area) > kNearlyAll * static_cast<float>(box.Area())) return true;

  const std::vector<PixelRect> drawings = MergeBoxesInRow(fill, fill.shaded_areas, box);
  if (drawings.size() != 1) return false;
  const PixelRect& drawing = drawings.front();
  const bool is_tall = static_cast<float>(drawing.height) > kTall * height;
  if (static_cast<float>(drawing.width) < kWide * width &&
      static_cast<float>(drawing.height) < kTall * height)
    return false;
  if (is_below_picture) return true;
  if (!is_tall) return IsSingleColumnCell(row);
  const CJXQDFLR_IntRange left{box.x, drawing.x}, right{drawing.Columns().end, box.Columns().end};
  const CJXQDFLR_IntRange beside = left.Length() > right.Length() ? left : right;
  return static_cast<float>(beside.Length()) > 0.5f * width && IsSingleColumnCell(row.Part(Axis::X, beside));
}

}  // namespace

//  +-----------+
//  |  picture  |   A poster, or a scanned chart with its legend, in a frame that takes up the page.
//  +-----------+
//  |  legend   |
//  +-----------+
bool IsPictureFrameRegion(const Fill& fill, const Area& table) {
  constexpr int kThinRow = 3;  // pixels
  constexpr float kMostOfPage = 0.8f, kNearlyAllOfPage = 0.9f;
  if ((fill.images.empty() && fill.shaded_areas.empty()) || table.Height() < table.Width()) return false;
  const std::vector<Area> rows = table.Rows();
  if (rows.size() < 2 || rows.size() > 4) return false;

  int pictures = 0;  // the height of the rows from the top that hold them
  bool is_picture = false;
  for (size_t i = 0; i < rows.size(); ++i) {
    const bool repeats = i > 0 && rows[i].Height() <= kThinRow && rows[i].IsEmpty();
    if (!repeats) is_picture = IsPictureRow(fill, rows[i], is_picture);
    if (!is_picture) break;
    pictures += rows[i].Height();
  }
  if (pictures == 0) return false;
  const CJXQDFLR_Rect page = fill.region().context().GetPageRect(), box = BoxOf(fill.region().section());
  return box.Height() > kMostOfPage * page.Height() &&
         (5 * int64_t{pictures} > table.Height() || box.Width() > kNearlyAllOfPage * page.Width());
}

}  // namespace layout
