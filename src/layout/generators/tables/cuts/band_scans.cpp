/*
 * Reads the key picture between the lines of a region: which rows are blank, which columns of a
 * band hold ink, and how neighbouring bands differ. The channels of a pixel tell text, rules and
 * drawings apart, and MarkProfile adds the counts per line that show shading. CollectBandInkRuns
 * does the main scan, and IsMiddleBandDistinct compares three bands by the gaps in its result. The
 * last two functions work with boxes on the page instead.
 */
#include "layout/generators/tables/cuts/band_scans.h"

#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/grid/line_flags.h"

namespace layout {
namespace {

// Shading covers nearly all of the line.
bool IsMostlyGraphic(const MarkProfile& profile, const KeyBitmap& picture, Axis axis, int line) {
  constexpr float kMostOthers = 0.1f;
  const int length = LineLength(picture, axis);
  // On a line of 200 pixels, up to 20 may lack the graphic mark.
  return static_cast<float>(length - profile(axis, line).graphic.count) <=
         kMostOthers * static_cast<float>(length);
}

}  // namespace

bool IsRowEmpty(const KeyBitmap& picture, int row) {
  return row >= 0 && row < picture.height() && !picture.Any<IsMarkedPixel>(picture.Line(Axis::X, row));
}

std::optional<int> FindEmptyRow(const KeyBitmap& picture, int row, int end) {
  // An `end` above `row` makes the search go upwards; with both equal nothing is looked at.
  const int step = row < end ? 1 : -1;
  for (; row != end; row += step) {
    if (IsRowEmpty(picture, row)) return row;
  }
  return std::nullopt;
}

CJXQDFLR_IntRangeSet CollectBandInkRuns(const KeyBitmap& picture, const MarkProfile& profile,
                                        const BitmapLineSet& lines, const PixelRect& band) {
  const PixelRect inside = band.Intersection(picture.Bounds());
  const LineFlags rows(lines.x), columns(lines.y);
  // Whether a column is ground is measured over the whole picture, not only over the band, and so
  // is asked once before the rows are scanned.
  std::vector<bool> is_ground_column(inside.width), is_ink(inside.width);
  for (int i = 0; i < inside.width; ++i)
    is_ground_column[i] = IsMostlyGraphic(profile, picture, Axis::Y, inside.x + i);

  for (int y = inside.y; y < inside.Rows().end; ++y) {
    const bool is_ground_row = IsMostlyGraphic(profile, picture, Axis::X, y);
    const std::span<const Argb> pixels = picture.Row(y).subspan(inside.x, inside.width);
    for (int i = 0; i < inside.width; ++i) {
      // Even a trace counts.
      const bool has_text = pixels[i] & kTextChannel, has_rule = pixels[i] & kRuleChannel;
      // Drawing ink in a row or column that is shaded almost throughout is ground and no content.
      const bool has_drawing = (pixels[i] & kGraphicChannel) && !is_ground_row && !is_ground_column[i];
      const bool is_on_line = rows[y] || columns[inside.x + i];
      // Rule ink on a known line is the grid itself; off the lines it is content. Text counts even
      // where it stands on a line.
      if (has_text || has_drawing || (has_rule && !is_on_line)) is_ink[i] = true;
    }
  }
  CJXQDFLR_IntRangeSet runs;
  for (int i = 0; i < inside.width; ++i) {
    if (is_ink[i]) runs.Insert(CJXQDFLR_IntRange::At(inside.x + i));
  }
  return runs;
}

bool IsMiddleBandDistinct(const KeyBitmap& picture, const BitmapLineSet& lines, int upper, int lower) {
  const std::vector<int>& rows = lines.x;
  const auto found = std::ranges::find(rows, upper);
  const auto index = static_cast<size_t>(found - rows.begin());
  // Three bands need a line before `upper` and one after `lower`. An `upper` that is not in the
  // list has the list's size as its index and ends here too.
  if (index == 0 || index + 2 >= rows.size() || rows[index + 1] != lower) return false;
  const MarkProfile profile(picture);
  const auto count_gaps = [&](size_t row) {
    // The band takes in the row of its upper line, where rule ink is ignored.
    const PixelRect band{0, rows[row], picture.width(), rows[row + 1] - rows[row]};
    return CountGapsWiderThan(CollectBandInkRuns(picture, profile, lines, band), 1);
  };
  const int gaps = count_gaps(index);
  // Gap counts of 3, 1 and 3 make the middle band distinct; 1, 1 and 3 do not.
  return gaps != count_gaps(index - 1) && gaps != count_gaps(index + 1);
}

CJXQDFLR_Rect BandOnPage(const TableRegion& region, const RulingPlaces& places, const PixelRect& band) {
  CJXQDFLR_Rect box = region.PageBox(band);
  if (box.IsNull()) return box;
  const auto correct = [](const std::map<int, float>& known, int pixel, float& edge) {
    // Only an edge on exactly the pixel of a known ruling is replaced; others keep the place
    // computed from pixels.
    if (const auto place = known.find(pixel); place != known.end()) edge = place->second;
  };
  correct(places.x, band.y, box.top);
  correct(places.x, band.Rows().end, box.bottom);
  correct(places.y, band.x, box.left);
  correct(places.y, band.Columns().end, box.right);
  return box;
}

bool LiesInBand(const CJXQDFLR_Rect& band, const CJXQDFLR_Rect& box) {
  constexpr float kLeastHeight = 0.95f, kLeastWidth = 0.5f;
  const CJXQDFLR_Rect common = band.Intersection(box);
  // Unless it lies wholly inside, a box 10 high and 40 wide must share more than 9.5 of its height
  // and more than 20 of its width.
  return band.Contains(box) ||
         (common.Height() > kLeastHeight * box.Height() && common.Width() > kLeastWidth * box.Width());
}

}  // namespace layout
