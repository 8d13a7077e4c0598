/*
 * Draws page elements as key-coloured strokes on a pixel grid, in three looks: a plain one, one
 * that zooms text, and a close one steered by options. Each look decides which rectangle an
 * element takes and how it is drawn; sketching, painting, trimming and the layer test are shared.
 * Elements become strokes in grid coordinates first, and pixels are painted from those. The bounds
 * in the parameters say which part of the grid the current picture shows, so Render and
 * RenderTrimmed set them, and later questions about boxes and layers depend on them.
 */
#include "layout/elements/layers/thumbnail_color.h"

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_strategies.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text_element.h"

namespace layout {
namespace {

// A path that is not made of rules is drawn as one graphic. One that is a single rule or dot is
// drawn whole, and one that holds several is drawn part by part, so that the space between them is
// not filled with rule ink.
void DrawPlainPath(const CJXQDFLR_PathElement& path, const GridPlace& place, ThumbnailSketch& sketch) {
  if (!PathElementIsRuleWithin(path, /*strict=*/true)) {
    sketch.Draw(path, InkClass::kGraphic, place);
  } else if (IsRuleOrDot(place.rect)) {
    sketch.Draw(path, InkClass::kRule, place);
  } else {
    DrawPathParts(path, /*tolerance=*/-1, sketch);
  }
}

// The path as a whole is too large for a rule or dot, yet consists of rules. The test for rules is
// the lenient one here, unlike in DrawPlainPath.
bool HoldsSeveralRules(const CJXQDFLR_PathElement& path) {
  return !IsRuleOrDot(BoxOf(path)) && PathElementIsRuleWithin(path, /*strict=*/false) &&
         !path.OnlyRoundsCorners();
}

// Nothing unless all of them are within the bounds.
std::optional<PixelRect> BoxAroundParts(const CJXQDFLR_PathElement& path,
                                        const CJXQDFLR_ThumbnailParams& params) {
  PixelRect around;
  bool all_inside = true;
  ForEachPathPart(path, [&](int, const CJXQDFLR_Rect& rect) {
    const std::optional<GridPlace> part = params.BoxInside(rect);
    if (part) around.Union(part->box);
    all_inside &= part.has_value();
  });
  // A path without parts gives an empty box, not nothing.
  return all_inside ? std::optional(around) : std::nullopt;
}

std::optional<PixelRect> PixelsOf(const std::optional<GridPlace>& place) {
  return place ? std::optional(place->box) : std::nullopt;
}

}  // namespace

// ---- The plain look

CJXQDFLR_ThumbnailColour::CJXQDFLR_ThumbnailColour(const CJXQDFLR_PixelGrid& grid, Measure measure)
    : params_(CJXQDFLR_ThumbnailParams::WholeGrid(grid)), measure_(measure) {}

bool CJXQDFLR_ThumbnailColour::Render(const KeyBitmap& picture, ElementSpan elements,
                                      CJXQDFLR_ThumbnailColourProfile* profile) {
  if (picture.IsEmpty()) return false;
  // The picture's own bounds become the bounds of the look, so grid pixels and picture pixels
  // coincide and the strokes need no offset.
  SetBounds(picture.Bounds());
  // The picture is blanked even when there are no elements, so nothing of its former content shows
  // through.
  picture.Set(picture.Bounds(), kKeyBlank);
  PaintStrokes(picture, {}, Sketch(elements, profile));
  return true;
}

TrimmedBitmap CJXQDFLR_ThumbnailColour::RenderTrimmed(ElementSpan elements,
                                                      CJXQDFLR_ThumbnailColourProfile* profile) {
  // An earlier call may have narrowed the bounds, which would drop elements outside them from the
  // sketch.
  params_ = CJXQDFLR_ThumbnailParams::WholeGrid(params_.grid);
  if (elements.empty() || params_.bounds.IsEmpty()) return {};
  const std::vector<KeyStroke> strokes = Sketch(elements, profile);
  const PixelRect kept = TrimmedBox(params_.bounds, BoxAround(strokes));
  // Later questions refer to the trimmed picture. LayerContainsElement takes the corner of these
  // bounds as the section's offset, so they must match the bitmap that is returned.
  SetBounds(kept);
  return {PaintStrokes(kept, strokes), {kept.x, kept.y}};
}

std::vector<KeyStroke> CJXQDFLR_ThumbnailColour::Sketch(ElementSpan elements,
                                                        CJXQDFLR_ThumbnailColourProfile* profile) const {
  ThumbnailSketch sketch(params_, profile);
  sketch.ReserveStrokes(elements.size());
  // The result of Draw is ignored: an element that does not fit the bounds simply adds nothing.
  for (const CJXQDFLR_ContentElement* element : elements) Draw(*element, sketch);
  return sketch.TakeStrokes();
}

std::optional<std::vector<KeyStroke>> CJXQDFLR_ThumbnailColour::RenderElementAlone(
    const CJXQDFLR_ContentElement& element) const {
  // Uses the whole grid whatever the bounds are, so the strokes keep grid coordinates. Nothing is
  // returned when the element could not be drawn at all, which differs from an empty list.
  ThumbnailSketch sketch(CJXQDFLR_ThumbnailParams::WholeGrid(params_.grid));
  if (!Draw(element, sketch)) return std::nullopt;
  return sketch.TakeStrokes();
}

std::optional<GridPlace> CJXQDFLR_ThumbnailColour::GetElementRects(
    const CJXQDFLR_ContentElement& element) const {
  return params_.BoxInside(RectOf(element));
}

std::optional<PixelRect> CJXQDFLR_ThumbnailColour::GetElementPixelBox(
    const CJXQDFLR_ContentElement& element) const {
  const std::optional<PixelRect> box = PixelsOf(GetElementRects(element));
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  // The box of the whole path has to fit the bounds first. For a path of several rules the result
  // is then the box around its parts, matching how they are drawn.
  return box && path && HoldsSeveralRules(*path) ? BoxAroundParts(*path, params_) : box;
}

// Asks in the same order as the layer's own ContainsElement, ranges before ink, but draws the
// element in this look and places the layer in this look's picture.
bool CJXQDFLR_ThumbnailColour::LayerContainsElement(const CJXQDFLR_SectRecipeLayer& layer,
                                                    const CJXQDFLR_ContentElement& element) const {
  if (!layer.HasBitmap()) return false;
  if (layer.HasRanges()) return layer.ContainsByRange(element);

  const PixelPoint offset{params_.bounds.x, params_.bounds.y};
  const std::optional<PixelRect> box = GetElementPixelBox(element);
  // Layer offsets count from the corner of the bounds. With bounds at (20, 25), a layer at (10,
  // 15) starts at (30, 40) in the grid, where the element's box is measured. Testing the box first
  // saves drawing elements that stick out.
  if (!box || !layer.GetRectInSection().Moved(offset).Contains(*box)) return false;
  const std::optional<std::vector<KeyStroke>> strokes = RenderElementAlone(element);
  return strokes && layer.CoversStrokes(*strokes, *box, offset);
}

ElementList CJXQDFLR_ThumbnailColour::SplitByLayer(const CJXQDFLR_SectRecipeLayer& layer,
                                                   ElementList& elements) const {
  return TakeElementsIf(elements, [&](const auto& element) { return LayerContainsElement(layer, element); });
}

bool CJXQDFLR_ThumbnailColour::Draw(const CJXQDFLR_ContentElement& element, ThumbnailSketch& sketch) const {
  // The place comes from the sketch, not from params_, because RenderElementAlone passes a sketch
  // with wider bounds.
  const std::optional<GridPlace> place = sketch.BoxInside(RectOf(element));
  if (!place) return false;
  if (const CJXQDFLR_PathElement* path = AsPathElement(&element)) {
    DrawPlainPath(*path, *place, sketch);
  } else {
    sketch.Draw(element, element.IsText() ? InkClass::kText : InkOfKind(element, {}, params_.grid), *place);
  }
  return true;
}

CJXQDFLR_Rect CJXQDFLR_ThumbnailColour::RectOf(const CJXQDFLR_ContentElement& element) const {
  // A region is measured by its glyphs whatever measure was chosen for the look.
  return BoxOf(element, element.IsRegion() ? Measure::kGlyphs : measure_);
}

// ---- Zoomed

CJXQDFLR_Rect ZoomRect(float factor, const CJXQDFLR_Rect& rect) {
  // Half of the change goes to each side, so the centre stays. A factor of 1.5 on a 100 by 20 box
  // gives 0.25, which adds 25 left and right and 5 above and below: 150 by 30. A factor of zero or
  // less is replaced by 0.5, which halves the box.
  const float growth = ((factor > 0 ? factor : 0.5f) - 1) * 0.5f;
  return rect.Inflated(growth * rect.Width(), growth * rect.Height());
}

CJXQDFLR_ThumbnailColourZoom::CJXQDFLR_ThumbnailColourZoom(const CJXQDFLR_PixelGrid& grid, Measure measure,
                                                           const KindZoom& zoom)
    : CJXQDFLR_ThumbnailColour(grid, measure) {
  // Without an entry for text the factor stays unset, and text keeps its size.
  if (const auto text = zoom.find(ElementKind::kText); text != zoom.end()) text_factor_ = text->second;
}

bool CJXQDFLR_ThumbnailColourZoom::Draw(const CJXQDFLR_ContentElement& element,
                                        ThumbnailSketch& sketch) const {
  // Text and paths are drawn as in the plain look. Other elements get the default ink of their
  // kind, whatever the grid is.
  if (element.IsText() || element.IsPath()) return CJXQDFLR_ThumbnailColour::Draw(element, sketch);
  const std::optional<GridPlace> place = sketch.BoxInside(RectOf(element));
  if (place) sketch.Draw(element, DefaultInk(element), *place);
  return place.has_value();
}

CJXQDFLR_Rect CJXQDFLR_ThumbnailColourZoom::RectOf(const CJXQDFLR_ContentElement& element) const {
  const CJXQDFLR_Rect rect = BoxOf(element, measure());
  return element.IsText() && text_factor_ ? ZoomRect(*text_factor_, rect) : rect;
}

// ---- The close look

std::optional<PixelRect> CJXQDFLR_ThumbnailColourOrigin::GetElementPixelBox(
    const CJXQDFLR_ContentElement& element) const {
  return PixelsOf(GetElementRects(element));
}

bool CJXQDFLR_ThumbnailColourOrigin::Draw(const CJXQDFLR_ContentElement& element,
                                          ThumbnailSketch& sketch) const {
  const std::optional<GridPlace> place = sketch.BoxInside(RectOf(element));
  if (!place) return false;
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) {
    // Text can lie within the bounds and still be reported as not drawn. RenderElementAlone then
    // returns nothing for it.
    return DrawOriginText(*text, *place, options_, sketch);
  }
  if (const CJXQDFLR_PathElement* path = AsPathElement(&element)) {
    DrawOriginPath(*path, *place, options_, sketch);
  } else {
    sketch.Draw(element, InkOfKind(element, options_, params().grid), *place);
  }
  return true;
}

// ---- One picture

bool RenderThumbnailColor(const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                          const CJXQDFLR_ThumbnailOptions& options,
                          CJXQDFLR_ThumbnailColourProfile* profile) {
  return CJXQDFLR_ThumbnailColourOrigin(grid, options).Render(picture, elements, profile);
}

// The result carries the corner of the trimmed box, which places the bitmap in the grid again.
TrimmedBitmap RenderElementsToTrimmedBitmap(const CJXQDFLR_PixelGrid& grid, ElementSpan elements) {
  return CJXQDFLR_ThumbnailColourOrigin(grid).RenderTrimmed(elements);
}

bool RenderThumbnailColorPlain(const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid,
                               ElementSpan elements) {
  // This look measures elements by kFontClipped, which affects both where they are drawn and
  // whether they fit the picture.
  return CJXQDFLR_ThumbnailColour(grid, Measure::kFontClipped).Render(picture, elements);
}

}  // namespace layout
