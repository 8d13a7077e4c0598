#pragma once

// What is known of a section while generators decide what it holds: its picture, and the layers that they cut
// it into. Each layer becomes a structure element.

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "layout/basics/counted_ref.h"
#include "layout/basics/orientation.h"
#include "layout/elements/element_kind.h"
#include "layout/elements/layers/layer_bitmap.h"
#include "layout/elements/tree/structure_attribute.h"

namespace layout {

using RecipeRef = CJXQDFLR_RefCountRef<CJXQDFLR_SectRecipe>;
using LayerRef = CJXQDFLR_RefCountRef<CJXQDFLR_SectRecipeLayer>;
using LayerList = std::vector<LayerRef>;

// How a section is drawn. Its layers share it, and may outlive the recipe.
struct RecipeCanvas {
  CJXQDFLR_PixelGrid grid;
  PixelPoint offset;  // of the section's bitmap in the grid: blank margins are trimmed off
  Measure measure = Measure::kGlyphs;
  std::map<ElementKind, float> kind_zoom;  // factors by which elements of a kind are drawn smaller or larger
};

class CJXQDFLR_SectRecipeLayer final : public CJXQDFLR_RefCounted<CJXQDFLR_SectRecipeLayer> {
 public:
  // `recipe` may be null.
  explicit CJXQDFLR_SectRecipeLayer(const CJXQDFLR_SectRecipe* recipe) { SetRecipe(recipe); }

  const RecipeCanvas* canvas() const { return canvas_.get(); }
  void SetRecipe(const CJXQDFLR_SectRecipe* recipe);

  // ---- Its picture, which is blank where the layer is not

  bool HasBitmap() const { return bitmap_ || !sketched_box_.IsEmpty(); }
  // Returns an empty list without one. A sketch is painted now.
  KeyBitmap picture() const;
  void SetBitmap(LayerBitmap bitmap);
  // The picture will show that box of the strokes. Most layers are never asked for theirs.
  void SetSketch(std::vector<KeyStroke> strokes, const PixelRect& box);

  // Returns where the picture lies in that of the section, and in the grid; all zero without one.
  PixelRect GetRectInSection() const;
  PixelRect GetPixelRect() const;
  PixelPoint AddOffset(PixelPoint point) const { return point + offset; }

  // ---- What belongs to it

  // Returns nothing unless the element lies within the picture.
  std::optional<PixelRect> GetElementPixelBox(const CJXQDFLR_ContentElement& element) const;

  // From now on these elements, and pieces cut from them, belong to the layer, whatever its pixels say.
  void CollectIndexRanges(ElementSpan elements);
  bool HasRanges() const { return !part_ranges_.empty(); }
  const CJXQDFLR_IntRangeSet& index_ranges() const { return index_ranges_; }

  // Judges by ranges if the layer has them, else by ink. A layer without a bitmap contains nothing. Ask this;
  // the two below are for CJXQDFLR_ThumbnailColour, which asks in the same way in a picture of its own.
  bool ContainsElement(const CJXQDFLR_ContentElement& element) const;

  bool ContainsByRange(const CJXQDFLR_ContentElement& element) const;
  // Returns whether, within `box`, the picture has a channel in common with whatever the strokes paint there.
  // Both count in a grid that has the section's picture at `section_offset`.
  bool CoversStrokes(std::span<const KeyStroke> strokes, const PixelRect& box,
                     PixelPoint section_offset) const;

  PixelPoint offset;      // of its picture in that of the section
  bool ink_mode = false;  // whether an element that is tested by ink is drawn in detail
  ElementList elements;   // that it was made from; none for a layer that was cut from a picture

  // The section's structure element gets these.
  StructureType type = StructureType::kGroup;
  ContentsKind sub_type = ContentsKind::kContent;
  BlockOrientation orientation;
  AttributeMap attributes;
  bool keep = true;
  CJXQDFLR_Rect content_rect;  // around its elements
  CJXQDFLR_Rect aux_rect;

 private:
  bool InkCoveredByLayer(const CJXQDFLR_ContentElement& element, const PixelRect& box) const;

  std::shared_ptr<const RecipeCanvas> canvas_;
  mutable LayerBitmap bitmap_;
  mutable std::vector<KeyStroke> strokes_;  // until they are painted
  PixelRect sketched_box_;
  CJXQDFLR_IntRangeSet index_ranges_;                // of page objects
  std::map<int, CJXQDFLR_IntRangeSet> part_ranges_;  // their characters or parts
};

class CJXQDFLR_SectRecipe final : public CJXQDFLR_RefCounted<CJXQDFLR_SectRecipe> {
 public:
  // Leads from the section's picture to the grid.
  PixelPoint AddOffset(PixelPoint point) const { return point + canvas->offset; }

  const std::shared_ptr<RecipeCanvas> canvas = std::make_shared<RecipeCanvas>();
  LayerBitmap bitmap;
  LayerList layers;
  bool extract_components = true;  // from what the generators leave

  // The section's structure element gets these.
  StructureType type = StructureType::kGroup;
  ContentsKind contents_kind = ContentsKind::kBlocks;
  BlockOrientation orientation;
  AttributeMap attributes;
};

using CJXQDFLR_Recipe = CJXQDFLR_SectRecipe;  // there is no other kind

}  // namespace layout
