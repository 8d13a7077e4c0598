#pragma once

// What is known of a section while generators decide what it holds: its picture, and the layers that they cut
// it into. Each layer becomes a structure element.

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "layout/elements/element_kind.h"
#include "layout/elements/layers/pixel_grid.h"
#include "layout/elements/tree/structure_attribute.h"
#include "layout/framework/counted_ref.h"
#include "layout/framework/orientation.h"

class CJXQ_DIBitmap;

namespace layout {

using RecipeRef = CJXQDFLR_RefCountRef<CJXQDFLR_SectRecipe>;
using LayerRef = CJXQDFLR_RefCountRef<CJXQDFLR_SectRecipeLayer>;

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
  explicit CJXQDFLR_SectRecipeLayer(const CJXQDFLR_SectRecipe* recipe);
  ~CJXQDFLR_SectRecipeLayer();

  const RecipeCanvas* canvas() const { return canvas_.get(); }
  // Where its bitmap lies in the grid; all zero without one.
  PixelRect GetPixelRect() const;
  // Nothing unless the element lies within that.
  std::optional<PixelRect> GetElementPixelBox(const CJXQDFLR_ContentElement& element) const;

  // From now on these elements, and pieces cut from them, belong to the layer, whatever its pixels say.
  void CollectIndexRanges(ElementSpan elements);
  bool HasRanges() const { return !part_ranges_.empty(); }
  const CJXQDFLR_IntRangeSet& index_ranges() const { return index_ranges_; }

  // By ranges if it has them, else by ink. A layer without a bitmap contains nothing.
  bool ContainsElement(const CJXQDFLR_ContentElement& element) const;
  bool ContainsByRange(const CJXQDFLR_ContentElement& element) const;
  bool InkCoveredByLayer(const CJXQDFLR_ContentElement& element, const PixelRect& box) const;

  std::unique_ptr<CJXQ_DIBitmap> bitmap;  // blank where the layer is not
  PixelPoint offset;                      // from the section's bitmap
  bool ink_mode = false;                  // the first two drawing options when an element is tested by ink

  // For its structure element.
  StructureType type = StructureType::kGroup;
  ContentsKind sub_type = ContentsKind::kContent;
  BlockOrientation orientation;
  AttributeMap attributes;
  bool keep = true;
  CJXQDFLR_Rect content_rect;  // around its elements
  CJXQDFLR_Rect aux_rect;

 private:
  std::shared_ptr<const RecipeCanvas> canvas_;
  CJXQDFLR_IntRangeSet index_ranges_;                // of page objects
  std::map<int, CJXQDFLR_IntRangeSet> part_ranges_;  // their characters or parts
};

class CJXQDFLR_SectRecipe final : public CJXQDFLR_RefCounted<CJXQDFLR_SectRecipe> {
 public:
  CJXQDFLR_SectRecipe();
  ~CJXQDFLR_SectRecipe();

  const std::shared_ptr<RecipeCanvas> canvas = std::make_shared<RecipeCanvas>();
  std::unique_ptr<CJXQ_DIBitmap> bitmap;
  std::vector<LayerRef> layers;
  bool extract_components = true;  // from what the generators leave

  // For the section's structure element.
  StructureType type = StructureType::kGroup;
  ContentsKind contents_kind = ContentsKind::kBlocks;
  BlockOrientation orientation;
  AttributeMap attributes;
};

}  // namespace layout
