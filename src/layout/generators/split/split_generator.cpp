/*
 * Cuts a section into two or three parts at a single band and stacks them. Run settles the writing
 * direction, draws a finer picture of the section, has the band looked for in it and cuts the
 * picture there. The parts then take their elements out of one shared list, and the cut stands
 * only if that list ends empty and at least two parts received something.
 */
#include "layout/generators/split/split_generator.h"

#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/order/writing_direction.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/split/band_search.h"

namespace layout {
namespace {

// The picture in which the band is looked for: finer than the section's own, and with smaller text, so that
// lines stand apart.
RecipeRef DrawForSplit(const Attempt& attempt) {
  constexpr float kTextZoom = 0.8f;
  const RecipeRef drawn = MakeCounted<CJXQDFLR_SectRecipe>();
  RecipeCanvas& canvas = *drawn->canvas;
  canvas.grid = attempt.recipe.canvas->grid;
  canvas.grid.cell *= 0.5f;
  canvas.grid.rect = BoxOf(attempt.section, Measure::kFontClipped);
  canvas.measure = Measure::kFontClipped;
  canvas.kind_zoom = {{ElementKind::kText, kTextZoom}};

  CJXQDFLR_ThumbnailColourZoom color(canvas.grid, canvas.measure, canvas.kind_zoom);
  TrimmedBitmap picture = color.RenderTrimmed(attempt.elements());
  if (!picture) return nullptr;
  // The trimmed picture counts its pixels from its own corner. IsCoveredByElements adds this
  // offset back before it turns a gap into a rectangle of the page.
  canvas.offset = picture.offset;
  drawn->bitmap = std::move(picture.bitmap);
  return drawn;
}

// Whether elements reach into the gap across more than a fifth of a pixel.
bool IsCoveredByElements(ElementSpan elements, const RecipeCanvas& canvas, const PixelRect& gap) {
  const std::optional<CJXQDFLR_Rect> box = PixelRectToRect(canvas.grid, gap.Moved(canvas.offset));
  if (!box) return false;
  CJXQDFLR_RangeList covered;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect common = BoxOf(*element).Intersection(*box);
    if (common.HasArea()) covered.InsertRange(common.Horizontal());
  }
  // Only widths are summed, so a flat element covers as much as a tall one. The cell was halved in
  // DrawForSplit, which makes the limit a tenth of the section's own cell.
  return covered.TotalLength() >= 0.2f * canvas.grid.cell;
}

// In reading order; those that would be empty are left out.
std::vector<PixelRect> CutAtBand(const PixelRect& whole, const CJXQDFLR_IntRange& band, Axis axis) {
  const CJXQDFLR_IntRange along = ::layout::Along(whole, axis), across = Across(whole, axis);
  std::vector<PixelRect> parts;
  // In a picture 20 rows high, a band of 2 to 18 gives 0 to 2, 2 to 18 and 18 to 20. A band that
  // begins at 0 leaves no first part.
  for (const CJXQDFLR_IntRange& stretch :
       {CJXQDFLR_IntRange{along.begin, band.begin}, band, CJXQDFLR_IntRange{band.end, along.end}}) {
    if (stretch.HasLength()) parts.push_back(PixelRect::FromRanges(axis, stretch, across));
  }
  if (axis == Axis::X) std::ranges::reverse(parts);  // vertical text begins at the right
  return parts;
}

}  // namespace

bool CJXQDFLR_SplitGenerator::Run(Attempt& attempt) {
  constexpr int kLeastSide = 10;  // pixels
  const WritingDirection direction = AnalyseElementsToBitmap(attempt.elements()).direction;
  if (direction == WritingDirection::kUndetermined) return false;
  const RecipeRef drawn = DrawForSplit(attempt);
  if (!drawn) return false;
  const KeyBitmap picture = *drawn->bitmap;
  if (std::min(picture.width(), picture.height()) < kLeastSide) return false;

  const bool is_horizontal =
      direction == WritingDirection::kNone || direction == WritingDirection::kLeftToRight;
  const std::optional<CJXQDFLR_IntRange> band =
      is_horizontal ? FindSplitRows(picture,
                                    [&](const PixelRect& gap) {
                                      return IsCoveredByElements(attempt.elements(), *drawn->canvas, gap);
                                    })
                    : FindSplitColumns(picture);
  if (!band) return false;

  // Shrinks as the parts take their elements. Whatever is still in it at the end fits into no
  // single part, and the section is refused.
  ElementList rest(attempt.elements().begin(), attempt.elements().end());
  LayerPlan plan(attempt);
  int count = 0;
  for (const PixelRect& box : CutAtBand(picture.Bounds(), *band, is_horizontal ? Axis::Y : Axis::X)) {
    const LayerRef part = CJXQDFLR_SectRecipeLayerRef::CreateFromBitmapRect(picture, box);
    if (!part) return false;
    part->SetRecipe(drawn.Get());
    const ElementList elements = MoveElementsContainedInLayer(*part, rest);
    // A part without elements uses up no number, so the rows stay without holes. Vertical text is
    // numbered as rows too, the rightmost part first.
    if (elements.empty()) continue;
    plan.Add(elements).attributes.SetAttr(attr::kRowColSpan, {.rows = CJXQDFLR_IntRange::At(count++)});
  }
  // Apply stands last in the condition, so the plan is not applied when elements are left over or
  // only one part was filled.
  if (!rest.empty() || count < 2 || !plan.Apply(LayerOrder::kAsAdded)) return false;
  attempt.recipe.contents_kind = ContentsKind::kStacked;
  attempt.section.SetAttr(attr::kColumnWritingMode, direction == WritingDirection::kVerticalRightToLeft
                                                        ? WritingMode::kVerticalRightToLeft
                                                        : WritingMode::kLeftToRight);
  return true;
}

}  // namespace layout
