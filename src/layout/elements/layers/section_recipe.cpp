/*
 * Implements a layer: a picture, its place in the section, and the elements that belong to it. The
 * picture is either a finished bitmap or a list of strokes that is painted when first asked for.
 * Whether an element belongs is decided by recorded index ranges if there are any; otherwise the
 * element is drawn alone and its ink compared with the picture. Three coordinate systems meet
 * here: the layer's own pixels, the section's picture and the grid, linked by the layer's offset
 * and the canvas offset.
 */
#include "layout/elements/layers/section_recipe.h"

#include "layout/elements/content_element.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/thumbnail_color.h"

namespace layout {

void CJXQDFLR_SectRecipeLayer::SetRecipe(const CJXQDFLR_SectRecipe* recipe) {
  canvas_ = recipe ? recipe->canvas : nullptr;
}

// ---- Its picture

KeyBitmap CJXQDFLR_SectRecipeLayer::picture() const {
  // The strokes are handed over as they are painted, so the layer does not keep them beside the
  // bitmap.
  if (!bitmap_) bitmap_ = PaintStrokes(sketched_box_, std::exchange(strokes_, {}));
  return bitmap_ ? KeyBitmap(*bitmap_) : KeyBitmap();
}

void CJXQDFLR_SectRecipeLayer::SetBitmap(LayerBitmap bitmap) {
  // Clearing the sketch also empties its box. Otherwise HasBitmap would stay true after a null
  // bitmap is set.
  SetSketch({}, {});
  bitmap_ = std::move(bitmap);
}

void CJXQDFLR_SectRecipeLayer::SetSketch(std::vector<KeyStroke> strokes, const PixelRect& box) {
  bitmap_ = nullptr;
  strokes_ = std::move(strokes);
  sketched_box_ = box;
}

PixelRect CJXQDFLR_SectRecipeLayer::GetRectInSection() const {
  if (!HasBitmap()) return {};
  // The size of a sketch is known from its box, so asking for the place paints nothing.
  if (!bitmap_) return {offset.x, offset.y, sketched_box_.width, sketched_box_.height};
  return {offset.x, offset.y, bitmap_->width(), bitmap_->height()};
}

PixelRect CJXQDFLR_SectRecipeLayer::GetPixelRect() const {
  // A layer at (10, 15) in a section whose canvas offset is (20, 25) lies at (30, 40) in the grid.
  // Without a canvas the result stays in section coordinates.
  return GetRectInSection().Moved(HasBitmap() && canvas_ ? canvas_->offset : PixelPoint{});
}

// ---- What belongs to it

std::optional<PixelRect> CJXQDFLR_SectRecipeLayer::GetElementPixelBox(
    const CJXQDFLR_ContentElement& element) const {
  if (!HasBitmap() || !canvas_) return std::nullopt;
  const auto find = [&](CJXQDFLR_ThumbnailColour&& thumbnail) {
    // The bounds are narrowed to this layer's picture, so an element that sticks out of it gets no
    // box.
    thumbnail.SetBounds(GetPixelRect());
    return thumbnail.GetElementPixelBox(element);
  };
  if (canvas_->kind_zoom.empty()) return find(CJXQDFLR_ThumbnailColour(canvas_->grid, canvas_->measure));
  return find(CJXQDFLR_ThumbnailColourZoom(canvas_->grid, canvas_->measure, canvas_->kind_zoom));
}

// Repeated calls add to what is there. Once characters 3 to 8 of a page object are recorded, a
// piece with characters 4 to 6 belongs to the layer too, but one that reaches character 9 does
// not.
void CJXQDFLR_SectRecipeLayer::CollectIndexRanges(ElementSpan members) {
  index_ranges_.AddAll(CollectElementIndexRanges(members));
  for (const CJXQDFLR_ContentElement* element : members) {
    part_ranges_[element->GetPageObjectIndex()].InsertRange(element->GetCharIntRange());
  }
}

bool CJXQDFLR_SectRecipeLayer::ContainsElement(const CJXQDFLR_ContentElement& element) const {
  if (!HasBitmap()) return false;
  if (HasRanges()) return ContainsByRange(element);
  const std::optional<PixelRect> box = GetElementPixelBox(element);
  return box && InkCoveredByLayer(element, *box);
}

bool CJXQDFLR_SectRecipeLayer::ContainsByRange(const CJXQDFLR_ContentElement& element) const {
  const auto parts = part_ranges_.find(element.GetPageObjectIndex());
  return parts != part_ranges_.end() && parts->second.ContainsRange(element.GetCharIntRange());
}

bool CJXQDFLR_SectRecipeLayer::InkCoveredByLayer(const CJXQDFLR_ContentElement& element,
                                                 const PixelRect& box) const {
  if (!HasBitmap() || !canvas_ || !PixelsOfGrid(canvas_->grid)) return false;
  const CJXQDFLR_ThumbnailOptions options{.detail = ink_mode,
                                          .wide_tolerance = ink_mode,
                                          .segment_analysis = true,
                                          .text_rules = true,
                                          .underline_only = true};
  const auto strokes = CJXQDFLR_ThumbnailColourOrigin(canvas_->grid, options).RenderElementAlone(element);
  return !strokes || CoversStrokes(*strokes, box, canvas_->offset);
}

bool CJXQDFLR_SectRecipeLayer::CoversStrokes(std::span<const KeyStroke> strokes, const PixelRect& box,
                                             PixelPoint section_offset) const {
  // An empty box is tested as the single pixel at its corner.
  const PixelRect tested = box.IsEmpty() ? PixelRect{box.x, box.y, 1, 1} : box;
  const PixelRect inked = tested.Intersection(BoxAround(strokes));
  const LayerBitmap alone = PaintStrokes(inked, strokes);
  // No ink within the box leaves nothing to cover, which counts as covered. Ink that could not be
  // painted counts as not covered.
  if (!alone) return inked.IsEmpty();

  const KeyBitmap ink = *alone, shown = picture();
  // Leads from the grid to the layer's own pixels: ink at (33, 42), with a section offset of (20,
  // 25) and a layer offset of (10, 15), starts at (3, 2).
  const PixelPoint corner = PixelPoint{inked.x, inked.y} - section_offset - offset;
  for (int y = 0; y < inked.height; ++y) {
    for (int x = 0; x < inked.width; ++x) {
      const Argb pixel = ink.Row(y)[x];
      // One inked pixel that shares no channel with the layer's pixel is enough to refuse the
      // element.
      if (IsPaintedPixel(pixel) && IsBlankPixel(pixel & shown.At(corner.x + x, corner.y + y))) return false;
    }
  }
  return true;
}

}  // namespace layout
