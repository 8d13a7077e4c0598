// Tells whether the graphics of a section fill it as a background or a pattern does.

#include <algorithm>
#include <cmath>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/element_kinds_painter.h"
#include "layout/elements/layers/layer_bitmap.h"
#include "layout/generators/backgrounds/ground_probes.h"
#include "layout/generators/backgrounds/layer_geometry.h"
#include "layout/generators/backgrounds/painting_classes.h"

namespace layout {
namespace {

constexpr double kMostOfInk = 0.8f;

// The whole must not be 0. Callers see to that by testing their counts earlier, partly through the
// order of the conditions in one expression.
float Share(int part, int whole) { return static_cast<float>(part) / static_cast<float>(whole); }

// The pixels in which a key colour is strong.
int CountStrong(const ColorHistogram& histogram, int shift) {
  // Each channel is tested by itself, so one pixel can count for several kinds: 0xFF80FF00 is
  // strong in both text and graphics. Shares of different kinds may therefore add up to more than
  // 1.
  return histogram.CountWhere([shift](Argb color) { return (color >> shift & 0xFF) >= 0x7F; });
}
int CountText(const ColorHistogram& histogram) { return CountStrong(histogram, 16); }
int CountGraphics(const ColorHistogram& histogram) { return CountStrong(histogram, 8); }
int CountRules(const ColorHistogram& histogram) { return CountStrong(histogram, 0); }

// Graphics without text or rules: a ground, unless one large plain thing carries all the others.
bool IsFilledByPlainGraphics(ElementSpan elements) {
  constexpr double kMostOfArea = 0.75;
  constexpr size_t kMaxElements = 100;
  // In a section of 100 by 100 this is 7500. Two graphics of 4000 each pass together, and neither
  // is large enough to carry the other. Overlaps are counted twice, as the boxes are simply added
  // up.
  const double most = kMostOfArea * BoxOf(elements).Area();
  float area = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!element->IsText()) area += BoxOf(*element).Area();
  }
  if (!(area > most)) return false;
  // A single element has no others to carry, and above 100 elements the search for a carrier is
  // left out. A large element without one plain colour does not count as a carrier.
  return elements.size() < 2 || elements.size() > kMaxElements ||
         std::ranges::none_of(elements, [&](const CJXQDFLR_ContentElement* element) {
           return !element->IsText() && BoxOf(*element).Area() >= most && GetElementColor(*element);
         });
}

// The share of the area that belongs to level and upright strokes too thick for rules.
float ShareOfThickStrokes(ElementSpan elements, float cell) {
  constexpr float kLeastLength = 1.25f;  // points
  float all = 0, strokes = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    all += box.Area();
    // Paths are measured against the cell, all else by the general rule test. Text and rules are
    // left out of the strokes but still count in the whole, and so lower the share.
    const bool is_rule = element->IsPath() ? PathElementRuleTest(*element, cell, /*strict=*/false)
                                           : IsRuleOrDotElement(*element, /*need_color=*/true);
    if ((!element->IsPath() && !element->IsImage()) || is_rule) continue;
    // The diagonal tells the direction: in a box of 40 by 4 it slopes by about 6 degrees and is
    // nearly level, in one of 40 by 20 by about 27 degrees and is neither level nor upright.
    const CJXQDFLR_Segment diagonal{{box.left, box.top}, {box.right, box.bottom}};
    if (diagonal.IsNearHorizontal(kSinTenDegrees, kLeastLength) ||
        diagonal.IsNearVertical(kSinTenDegrees, kLeastLength)) {
      strokes += box.Area();
    }
  }
  return strokes / all;
}

// Fine enough to tell the strokes of a pattern apart.
float FinerCell(const CJXQDFLR_PixelGrid& grid, ElementSpan elements) {
  constexpr float kTextCell = 3.5f;
  constexpr float kMostCells = 150;
  const float cell = grid.cell;
  // A cell of 1 becomes 0.5, one of 2.7 becomes 1.5 and one of 6.5 becomes 5. The last is then cut
  // to 3.5 if there is no text and both sides are shorter than 525, which is 150 cells of 3.5.
  const float finer = cell < 1.5f ? 0.5f * cell : cell < kTextCell ? cell / 1.8f : cell / 1.3f;
  const bool is_small = std::trunc(grid.rect.Width() / kTextCell) < kMostCells &&
                        std::trunc(grid.rect.Height() / kTextCell) < kMostCells;
  return is_small && std::ranges::none_of(elements, &CJXQDFLR_ContentElement::IsText)
             ? std::min(finer, kTextCell)
             : finer;
}

// A pattern only a few pixels wide must at least be most of what is there.
bool IsLargeEnough(const KeyBitmap& picture, float cell, ElementSpan elements) {
  constexpr float kCoarse = 8.5f, kVeryCoarse = 17;
  const int side = std::min(picture.width(), picture.height());
  // For these cells the pixels alone decide, and four are needed. For others three are enough, and
  // a narrower picture can still pass by the areas below.
  if (kCoarse < cell && cell < kVeryCoarse) return side >= 4;
  if (side >= 3) return true;
  CJXQDFLR_Rect graphics, all;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (IsLinkOrMarkupAnnotElement(*element)) continue;
    all.Union(BoxOf(*element));
    if (!element->IsText()) graphics.Union(BoxOf(*element));
  }
  // Compares the boxes around all graphics and around everything, not sums of areas. Links and
  // markup are in neither.
  return 0.5 * all.Area() <= graphics.Area();
}

bool HasBlanksBetweenRules(const CJXQDFLR_RangeList& rules) {
  // Rules that reach from 0 to 100 with gaps of 60 in total have blanks; with gaps of 40 they
  // count as one pattern.
  return rules.TotalGap() > 0.5f * rules.Extent().Length();
}

// The section is one dense pattern of rules.
bool IsFilledByRules(CJXQDFLR_PixelGrid grid, ElementSpan elements) {
  constexpr double kDense = 0.85f, kOnlyRules = 0.95f;
  // The grid is passed by value, so the finer cell does not reach the canvas of the recipe.
  grid.cell = FinerCell(grid, elements);
  LayerBitmap bitmap = CreateLayerBitmap(grid);
  const std::optional<RuleCrossRanges> rules =
      bitmap ? PaintElementKinds(*bitmap, grid, elements) : std::nullopt;
  if (!rules || HasBlanksBetweenRules(rules->tall) || HasBlanksBetweenRules(rules->wide)) return false;
  PixelPoint offset;
  // Margins go first, or blank pixels around the pattern would lower its density.
  if (!TrimBitmapMargins(bitmap, offset) || !IsLargeEnough(*bitmap, grid.cell, elements)) return false;
  const ColorHistogram histogram = BuildColorHistogram(*bitmap);
  // Of 100 pixels left, 85 coloured ones are dense enough. At least 81 of these must then be
  // strong in the key colour of rules, as 80 / 85 is only 0.94.
  return histogram.total >= 2 && Share(histogram.colored, histogram.total) >= kDense &&
         Share(CountRules(histogram), histogram.colored) >= kOnlyRules;
}

}  // namespace

bool IsFilledBackgroundRegion(const Attempt& attempt) {
  constexpr size_t kManyElements = 1200;
  constexpr float kLeastRules = 0.5f;
  const ElementSpan elements = attempt.elements();
  const CJXQDFLR_PixelGrid& grid = attempt.recipe.canvas->grid;
  // From 1200 elements on, the gaps are not looked at and cannot rule the section out.
  if (elements.empty() || (elements.size() < kManyElements && HasFewWideGaps(elements, grid.cell))) {
    return false;
  }
  // Where there is text, only rules make a ground.
  const KeyBitmap drawing = attempt.drawing();
  // The two factors make 0.4: a drawing of 1000 pixels that shows any text needs at least 400 rule
  // pixels to go on.
  if (drawing.Any<IsTextPixel>(drawing.Bounds()) &&
      drawing.Count<IsRulePixel>(drawing.Bounds()) <
          kLeastRules * kMostOfInk * static_cast<double>(drawing.Bounds().Area())) {
    return false;
  }
  const TrimmedBitmap& picture = attempt.close_look();
  if (!picture) return false;
  const ColorHistogram histogram = BuildColorHistogram(*picture.bitmap);
  if (histogram.colored == 0 || Share(histogram.colored, histogram.total) < kMostOfInk) return false;

  const float rules = Share(CountRules(histogram), histogram.colored);
  if (rules == 0 && CountText(histogram) == 0 && IsFilledByPlainGraphics(elements)) return true;
  if (rules < kLeastRules) return false;
  // Mostly graphics, with rules in between half and 0.8: thick strokes must make up the
  // difference. With rules at 0.6, strokes of 0.1 are too few, while 0.25 lets the section go on
  // to the dense pattern test.
  if (Share(CountGraphics(histogram), histogram.colored) > kMostOfInk && rules < kMostOfInk &&
      ShareOfThickStrokes(elements, grid.cell) + rules < kMostOfInk) {
    return false;
  }
  return IsFilledByRules(grid, elements);
}

}  // namespace layout
