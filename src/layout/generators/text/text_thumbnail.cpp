/*
 * Turns text elements into a coarse picture and maps between page, grid and picture. TextThumbnail
 * picks one colour class by the axis of the lines, and that class gives the rectangle by which an
 * element is drawn. Render must come first: it stores the picture, its offset in the grid and the
 * bands of its strokes, which LocateElement and MakeLineStrips then use. Graphics go a separate
 * way, through RenderBorderThumbnail.
 */
#include "layout/generators/text/text_thumbnail.h"

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/order/text_cores.h"

namespace layout {
namespace {

// What has no core of its own gets a stripe through its middle.
CJXQDFLR_Rect MiddleStripe(const CJXQDFLR_Rect& box, Axis line_axis, float thickness) {
  // The stripe starts at the centre line and has its thickness on one side of it, while along the
  // line it keeps the full length of the box.
  const float middle = Across(box, line_axis).Center();
  return CJXQDFLR_Rect::FromRanges(line_axis, Along(box, line_axis), {middle, middle + thickness});
}

}  // namespace

// ---- The two looks

bool CJXQDFLR_ThumbnailColourBaseline::Draw(const CJXQDFLR_ContentElement& element,
                                            ThumbnailSketch& sketch) const {
  const std::optional<GridPlace> place = sketch.BoxInside(RectOf(element));
  if (place) sketch.Draw(element, InkClass::kText, *place);
  return place.has_value();
}

CJXQDFLR_Rect CJXQDFLR_ThumbnailColourBaseline::RectOf(const CJXQDFLR_ContentElement& element) const {
  if (element.IsText()) {
    // The core over the whole advance is preferred. It is given up for the other core when it
    // misses the grid's rectangle altogether.
    const CJXQDFLR_Rect core = GetElementCoreBox(element, frame_.rotation(), /*whole_advance=*/true);
    return core.Intersects(params().grid.rect)
               ? core
               : GetElementCoreBox(element, frame_.rotation(), /*whole_advance=*/false);
  }
  const bool is_formula = element.IsRegion();
  // An element that is neither text nor a region and has no path or image parts gets an empty
  // rectangle.
  if (!is_formula && !HasPathOrImageParts(element)) return {};
  const CJXQDFLR_Rect core = GetElementCoreBox(element, frame_.rotation(), /*whole_advance=*/false);
  if (!core.IsEmpty()) return core;
  // Formulas get a stripe that depends on the edition of the element, other graphics the bare
  // epsilon.
  constexpr PerEdition<float> kFormulaStripe{.full = 0.01f + kEpsilon, .lite = kEpsilon};
  return MiddleStripe(BoxOf(element, frame_), frame_.LineAxis(),
                      is_formula ? kFormulaStripe[element.GetVersion()] : kEpsilon);
}

CJXQDFLR_Rect CJXQDFLR_ThumbnailColourWM::RectOf(const CJXQDFLR_ContentElement& element) const {
  return ElementTextCoreRectPlain(element, frame().rotation());
}

// ---- The picture

TextThumbnail::TextThumbnail(const CJXQDFLR_PixelGrid& grid, const ReadingFrame& frame) : frame_(frame) {
  if (frame.LineAxis() == Axis::X) {
    color_ = std::make_unique<CJXQDFLR_ThumbnailColourBaseline>(grid, frame);
  } else {
    color_ = std::make_unique<CJXQDFLR_ThumbnailColourWM>(grid, frame);
  }
}

bool TextThumbnail::Render(ElementSpan text) {
  const std::vector<KeyStroke> strokes = color_->Sketch(text);
  const PixelRect painted = BoxAround(strokes);
  // Strokes come in grid pixels, the picture starts at its own corner. With a corner at y = 12, a
  // stroke in a horizontal line that starts at row 15 starts at row 3 of the picture.
  offset_ = {painted.x, painted.y};
  picture_ = PaintStrokes(painted, strokes);
  // Bands of an earlier call would otherwise mix with those of the new picture.
  bands_.Clear();
  for (const KeyStroke& stroke : strokes) {
    bands_.InsertRange(Across(stroke.box.Moved(PixelPoint{} - offset_), frame_.LineAxis()));
  }
  return picture_ != nullptr;
}

std::optional<GridPlace> TextThumbnail::LocateElement(const CJXQDFLR_ContentElement& element) const {
  std::optional<GridPlace> place = color_->GetElementRects(element);
  // The pixel box alone moves into the picture; the rest of the place stays as the colour class
  // gave it.
  if (place) place->box = place->box.Moved(PixelPoint{} - offset_);
  return place;
}

std::vector<PixelRect> TextThumbnail::MakeLineStrips() const {
  const Axis axis = frame_.LineAxis();
  std::vector<PixelRect> strips;
  for (const CJXQDFLR_IntRange& band : bands_) {
    strips.push_back(PixelRect::FromRanges(axis, Along(picture().Bounds(), axis), band));
  }
  return strips;
}

// ---- Graphics

BorderThumbnail::BorderThumbnail(const CJXQDFLR_PixelGrid& grid)
    : CJXQDFLR_ThumbnailColourOrigin(
          grid, {.detail = true, .segment_analysis = true, .text_rules = true, .underline_only = true}) {}

TrimmedBitmap RenderBorderThumbnail(const CJXQDFLR_PixelGrid& grid, ElementSpan elements,
                                    CJXQDFLR_ThumbnailColourProfile* profile) {
  return BorderThumbnail(grid).RenderTrimmed(elements, profile);
}

}  // namespace layout
