/*
 * Decides whether elements draw a table by painting them into a bitmap of their own and studying
 * its rows and columns of rule pixels. The region and the font size set the scale; the painted
 * picture yields run maps, these yield the lines, and the lines yield the share that are direct
 * neighbours. A high share means thick strokes or hatching and speaks against a table. One test
 * accepts lone rules and full grids early, then weighs density and the number of rulings. The
 * other asks for long thin rulings and compares the outermost with a second set of elements on the
 * same pixel grid.
 */
#include "layout/elements/scans/element_grids.h"

#include "layout/elements/element_access.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/elements/text/font_size.h"

namespace layout {
namespace {

constexpr float kMostSizesAcross = 350;  // a larger region is pictured as if its text were larger
constexpr float kFewAreThick = 0.3f, kMostAreThick = 0.6f;  // shares of AdjacentIndexRatios

// Both callers halve the result to get the pixel pitch, so the longer side stays within about 700
// pixels. A region 7000 units long with text of size 10 gets size 20, unless the default is
// larger, and so pixels of 10 units. The negated comparison lets a region whose side is NaN keep
// the given size.
float SizeThatFits(const CJXQDFLR_Rect& region, float font_size) {
  if (std::isnan(font_size)) font_size = kDefaultFontSize;
  if (font_size > 0 && !(region.LongSide() > kMostSizesAcross * font_size)) return font_size;
  return std::max(kDefaultFontSize, region.LongSide() / kMostSizesAcross);
}

LayerBitmap PaintRulings(const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                         CJXQDFLR_ThumbnailColourProfile* profile = nullptr) {
  const CJXQDFLR_ThumbnailOptions options{.detail = true,
                                          .wide_tolerance = true,
                                          .segment_analysis = profile != nullptr,
                                          .text_rules = true,
                                          .underline_only = true};
  return CJXQDFLR_ThumbnailColourOrigin(grid, options).RenderTrimmed(elements, profile).bitmap;
}

PerAxis<float> ThickShares(const BitmapLineSet& lines) {
  // No ratios at all are read as zero, the same as lines that stand apart.
  return AdjacentIndexRatios(lines).value_or(PerAxis<float>{});
}

// The rulings that are at least that long.
BitmapLineSet LongLines(const RunMaps& runs, PerAxis<int> least) {
  return {LinesWhere(RowLines(runs), [&](int run) { return run >= least.x; }),
          LinesWhere(ColumnLines(runs), [&](int run) { return run >= least.y; })};
}

bool WholeRulingsMakeCells(const KeyBitmap& picture, const RunMaps& runs) {
  // A ruling may fall one pixel short of the side. Two whole rows and one whole column are enough,
  // three whole rows are not.
  const BitmapLineSet whole = LongLines(runs, {picture.width() - 1, picture.height() - 1});
  return BothHaveAtLeast(whole, 1) && RowLines(whole).size() + ColumnLines(whole).size() >= 3;
}

// A map or a plot of thousands of strokes has runs of rule pixels on most lines. The more elements there are,
// the less of that is put up with.
bool IsDenseDrawing(size_t elements, const KeyBitmap& picture, const RunMaps& runs, PerAxis<float> thick) {
  constexpr size_t kMany = 3000, kVeryMany = 10'000, kCountless = 20'000;
  constexpr float kMostAreShort = 0.6f;
  if (elements <= kMany) return false;

  // Half the side, rounded up: 21 pixels for a width of 41.
  const BitmapLineSet long_ones = LongLines(runs, {(picture.width() + 1) / 2, (picture.height() + 1) / 2});
  // Of 10 rows with runs, at least 7 must be short, and the columns must agree. An axis without
  // runs compares 0 > 0, so it stops this branch.
  const bool most_are_short = std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return runs[axis].size() - long_ones[axis].size() > kMostAreShort * runs[axis].size();
  });
  // Past 10,000 elements the two shares are added: 0.9 and 0.4 are then thick enough, though the
  // smaller is below 0.6.
  const bool most_are_thick = elements > kVeryMany ? thick.x + thick.y > 2 * kMostAreThick
                                                   : std::min(thick.x, thick.y) > kMostAreThick;
  if (most_are_short && most_are_thick) return true;

  const PerAxis<float> long_and_thick = ThickShares(long_ones);
  return elements > kCountless &&
         (!BothHaveAtLeast(long_ones, 2) || std::max(long_and_thick.x, long_and_thick.y) > kFewAreThick);
}

bool HasManyRulings(const KeyBitmap& picture, const BitmapLineSet& lines, const RunMaps& runs,
                    Edition edition) {
  constexpr size_t kLeastRulings = 5;
  constexpr int kLongRuling = 30;  // pixels
  if (!BothHaveAtLeast(lines, kLeastRulings)) return false;
  // The count of five each way is required first; after that one of these four confirmations is
  // enough.
  return BothHaveAtLeast(LongLines(runs, {kLongRuling, kLongRuling}), kLeastRulings) ||
         FindRuledOppositeEdges(picture, /*lenient=*/true) ||
         BitmapLooksRuledTable(picture, lines, /*lenient=*/false, edition) ||
         LayerHasMostlyClosedFrame(picture);
}

}  // namespace

bool ElementsRenderAsTable(ElementSpan elements, float font_size, CJXQDFLR_ThumbnailColourProfile* profile) {
  const CJXQDFLR_Rect region = BoxOf(elements);
  const LayerBitmap bitmap = PaintRulings({region, SizeThatFits(region, font_size) / 2}, elements, profile);
  // An empty span has to leave by here, because front() is read further down.
  if (!bitmap) return false;
  const KeyBitmap picture = *bitmap;
  // A picture of 1 by 40 is a lone rule. A dot of 1 by 1 goes on to the other tests.
  if ((picture.width() == 1) != (picture.height() == 1)) return true;

  const RunMaps runs = FindRunMaps(picture);
  const BitmapLineSet lines = LinesOf(runs);
  const PerAxis<float> thick = ThickShares(lines);
  if (thick == PerAxis<float>{} && WholeRulingsMakeCells(picture, runs)) return true;

  // An image that comes in thin strips is painted as rules.
  if (elements.front()->IsImage() && std::min(thick.x, thick.y) > kMostAreThick) return false;
  return !IsDenseDrawing(elements.size(), picture, runs, thick) &&
         HasManyRulings(picture, lines, runs, elements.front()->GetVersion());
}

bool ElementsRenderAsTableBySize(ElementSpan measured, ElementSpan elements) {
  return ElementsRenderAsTable(elements, MeanFontSize(measured).value_or(kNaN));
}

bool ElementsInsideRuledGrid(ElementSpan grid, ElementSpan inner) {
  constexpr float kHeadlineSize = 20, kSmallRegion = kMostSizesAcross * kDefaultFontSize / 2;
  constexpr float kLongRuling = 0.6f;
  constexpr PerAxis<size_t> kTooFewRulings{10, 5};

  const CJXQDFLR_Rect region = BoxOf(grid);
  float font_size = SizeThatFits(region, MeanFontSize(grid).value_or(kNaN));
  // Large text would make the pixels of a small region so coarse that neighbouring rulings merge.
  if (font_size > kHeadlineSize && region.LongSide() < kSmallRegion) font_size = kDefaultFontSize;
  const CJXQDFLR_PixelGrid pixels{region, font_size / 2};
  const LayerBitmap bitmap = PaintRulings(pixels, grid);
  if (!bitmap) return false;

  // Runs shorter than 60% of the side are dropped: in a picture 41 wide, a row needs 24 pixels.
  const BitmapLineSet lines =
      LinesOf(FindRunMaps(*bitmap, {base::FloorToInt(kLongRuling * bitmap->width()),
                                    base::FloorToInt(kLongRuling * bitmap->height())}));
  const PerAxis<float> thick = ThickShares(lines);
  // Eleven rows or six columns are enough without the other; ten rows with five columns are
  // refused.
  if (RowLines(lines).size() <= kTooFewRulings.x && ColumnLines(lines).size() <= kTooFewRulings.y)
    return false;
  if (std::max(thick.x, thick.y) >= kFewAreThick) return false;

  const PixelRect box = ClipRectToGrid(pixels, BoxOf(inner)).value_or(PixelRect{});
  // Rulings from row 3 to row 40 give the range 3 to 41, end excluded. An axis without rulings
  // sets no bound.
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return lines[axis].empty() ||
           CJXQDFLR_IntRange{lines[axis].front(), lines[axis].back() + 1}.Contains(Across(box, axis));
  });
}

}  // namespace layout
