/*
 * Builds layers in two ways. Elements are sketched through the recipe's grid, and the layer
 * remembers which elements it was made from; a picture is cut into regions or runs, and each piece
 * is copied into a small bitmap with its offset in the source. The cutting functions collect their
 * pieces under a shared kind of pixel budget and give back an empty list once it is spent. The
 * rest sorts finished layers into painting order, folds them into each other, or takes elements
 * out of a list.
 */
#include "layout/elements/layers/section_layers.h"

#include "base/limits.h"
#include "layout/elements/element_access.h"
#include "layout/elements/layers/thumbnail_color.h"

namespace layout {
namespace {

// A blank layer for that box of the source.
LayerRef NewLayerAt(const KeyBitmap& source, const PixelRect& box) {
  if (box.x < 0 || box.y < 0 || box.width > source.width() || box.height > source.height()) return nullptr;
  LayerBitmap bitmap = CreateLayerBitmap(box.width, box.height);
  if (!bitmap) return nullptr;
  LayerRef layer = MakeCounted<CJXQDFLR_SectRecipeLayer>(nullptr);
  layer->SetBitmap(std::move(bitmap));
  layer->offset = {box.x, box.y};
  return layer;
}

// The layers that one picture is cut into. A thousand frames in each other would take a thousand pictures'
// worth of memory, and so would a million specks.
class CutLayers {
 public:
  // False once they have become too much.
  bool Add(LayerRef layer) {
    // A layer is charged for its object as well as its pixels, so a multitude of one-pixel specks
    // also uses up the budget.
    constexpr int64_t kOwnSize = sizeof(CJXQDFLR_SectRecipeLayer) / sizeof(Argb);
    // A null layer is skipped and counts as success. A caller that needs the layer has to test it
    // first, as SplitBitmapIntoConnectedLayers does.
    if (!layer) return true;
    layers_.push_back(std::move(layer));
    return pixels_.Spend(layers_.back()->GetRectInSection().Area() + kOwnSize);
  }
  LayerList Take() { return std::move(layers_); }

 private:
  LayerList layers_;
  base::WorkBudget pixels_{base::limits::kMaxPixelsOfCutLayers};
};

// Both layers must have offsets in the same section picture. With the outer layer at (10, 5) and
// the inner box at (14, 9), the part beneath starts at (4, 4) of the outer picture. Pasting into
// that part changes the outer layer itself. Only pixels are carried over, not the inner layer's
// elements or index ranges.
bool FoldInto(const CJXQDFLR_SectRecipeLayer& outer, const CJXQDFLR_SectRecipeLayer& inner) {
  const PixelRect box = inner.GetRectInSection();
  if (box.IsEmpty() || !outer.GetRectInSection().Contains(box)) return false;
  const KeyBitmap beneath = outer.picture().Part(box.Moved(PixelPoint{} - outer.offset));
  if (!beneath.AllMatch<IsBlankPixel>(beneath.Bounds())) return false;
  beneath.Paste(inner.picture(), {});
  return true;
}

}  // namespace

namespace CJXQDFLR_SectRecipeLayerRef {

LayerRef CreateForRecipe(const CJXQDFLR_SectRecipe& recipe, ElementSpan elements) {
  const CJXQDFLR_ThumbnailColourOrigin thumbnail(recipe.canvas->grid);
  if (elements.empty() || thumbnail.params().bounds.IsEmpty()) return nullptr;
  std::vector<KeyStroke> strokes = thumbnail.Sketch(elements);
  const PixelRect box = TrimmedBox(thumbnail.params().bounds, BoxAround(strokes));

  LayerRef layer = MakeCounted<CJXQDFLR_SectRecipeLayer>(&recipe);
  layer->SetSketch(std::move(strokes), box);
  // The box counts in the grid, the offset in the section's picture. A box at (30, 40) with a
  // canvas offset of (20, 25) gives (10, 15).
  layer->offset = PixelPoint{box.x, box.y} - recipe.canvas->offset;
  layer->elements.assign(elements.begin(), elements.end());
  // From here on the layer answers ContainsElement by these ranges, so its sketch need not be
  // painted for that.
  layer->CollectIndexRanges(elements);
  layer->content_rect = BoxOf(elements);
  return layer;
}

LayerRef CreateFromBitmapRect(const KeyBitmap& source, const PixelRect& box) {
  LayerRef layer = NewLayerAt(source, box);
  if (layer) layer->picture().Paste(source.Part(box), {});
  return layer;
}

LayerRef CreateFromBitmap(const KeyBitmap& source, std::span<const PixelPoint> pixels, const PixelRect& box,
                          Argb kept_bits) {
  LayerRef layer = pixels.empty() ? nullptr : NewLayerAt(source, box);
  if (!layer) return nullptr;
  const KeyBitmap picture = layer->picture();
  // Pixels that are not listed should hold what a blank source pixel would become under the same
  // mask. Where the masked value still counts as blank, the new bitmap can stay as it is.
  if (!IsBlankPixel(kKeyBlank & kept_bits)) picture.Set(picture.Bounds(), kKeyBlank & kept_bits);
  for (const PixelPoint pixel : pixels) {
    // The listed pixels count in the source. One outside the box would index beyond the layer's
    // own rows, so it is skipped.
    if (box.Contains(pixel))
      picture.Row(pixel.y - box.y)[pixel.x - box.x] = source.At(pixel.x, pixel.y) & kept_bits;
  }
  return layer;
}

}  // namespace CJXQDFLR_SectRecipeLayerRef

// ---- From elements

LayerList CreateRecipeLayersForGroups(const CJXQDFLR_SectRecipe& recipe,
                                      std::span<const ElementList> groups) {
  LayerList layers;
  for (const ElementList& group : groups) {
    // A group that yields no layer is left out, so a layer's place in the result need not match
    // that of its group.
    if (LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(recipe, group)) {
      layers.push_back(std::move(layer));
    }
  }
  return layers;
}

LayerList CreateRecipeLayersByIndexGroups(const CJXQDFLR_SectRecipe& recipe, ElementSpan elements) {
  return CreateRecipeLayersForGroups(recipe, IndexRuns(elements));
}

// ---- From a picture

LayerList SplitBitmapIntoConnectedLayers(const KeyBitmap& source) {
  CutLayers layers;
  for (const PixelRegion& region : source.Regions<IsPaintedPixel>()) {
    const LayerRef layer = NewLayerAt(source, region.box);
    // The budget is charged before any pixel is copied. The list shares the layer, so painting it
    // afterwards still reaches the listed one.
    if (!layer || !layers.Add(layer)) return {};
    const KeyBitmap picture = layer->picture();
    // Copying the whole box would also bring in paint of other regions that reach into it, so the
    // region's runs are copied one by one.
    for (const PixelRect& run : region.runs)
      picture.Paste(source.Part(run), PixelPoint{run.x, run.y} - layer->offset);
  }
  return layers.Take();
}

LayerList SplitBitmapIntoRegionLayers(const KeyBitmap& source, const KeyBitmap& mask, PixelPairTest* accept,
                                      int level, Argb kept_bits) {
  CJXQDFLR_PickoutConnectedRegionDiff pickout(source, mask, source.Bounds(), accept,
                                              Connectivity::kByCornersToo, level);
  CutLayers layers;
  for (int y = 0; y < source.height(); ++y) {
    for (int x = 0; x < source.width(); ++x) {
      // The region's points and box are read only after Extract has succeeded, and before the next
      // call to it.
      if (pickout.Extract({x, y}) && !layers.Add(CJXQDFLR_SectRecipeLayerRef::CreateFromBitmap(
                                         source, pickout.points(), pickout.GetRegionRect(), kept_bits))) {
        return {};
      }
    }
  }
  return layers.Take();
}

LayerList SplitBitmapIntoRunLayers(const KeyBitmap& source, BlockOrientation orientation, PixelTest* accept) {
  const Axis axis = orientation.LineAxis();
  const int length = Along(source.Bounds(), axis).end;
  CutLayers layers;
  for (int line = 0; line < Across(source.Bounds(), axis).end; ++line) {
    const auto accepts = [&](int at) {
      return accept(axis == Axis::X ? source.At(at, line) : source.At(line, at));
    };
    // `end` stops at the first refused pixel, and the step moves past it. If pixels 2 to 4 of six
    // are accepted, the run is {2, 5}, and the next start is 6, which ends the line.
    for (int begin = 0, end = 0; begin < length; begin = ++end) {
      while (end < length && accepts(end)) ++end;
      if (end == begin) continue;
      const PixelRect run = PixelRect::FromRanges(axis, {begin, end}, CJXQDFLR_IntRange::At(line));
      if (!layers.Add(CJXQDFLR_SectRecipeLayerRef::CreateFromBitmapRect(source, run))) return {};
    }
  }
  return layers.Take();
}

// ---- Lists

ElementList MoveElementsContainedInLayer(const CJXQDFLR_SectRecipeLayer& layer, ElementList& elements) {
  return TakeElementsIf(elements, [&](const auto& element) { return layer.ContainsElement(element); });
}

// A layer with several ranges, or none, compares as neither less nor greater. That is no
// consistent order for a mixed list, so SortProjectionsBySingleRange checks the whole list before
// it sorts.
bool ProjectionRefLess(const LayerRef& a, const LayerRef& b) {
  const CJXQDFLR_IntRangeSet &first = a->index_ranges(), &second = b->index_ranges();
  return first.Count() == 1 && second.Count() == 1 && first.Front().Less(second.Front());
}

bool SortProjectionsBySingleRange(LayerList& layers) {
  const auto is_one_run = [](const LayerRef& layer) { return layer->index_ranges().Count() == 1; };
  if (layers.size() > 1 && !std::ranges::all_of(layers, is_one_run)) return false;
  std::ranges::stable_sort(layers, ProjectionRefLess);
  return true;
}

// Folding only adds paint, so a pair that has been refused stays refused and one pass is enough.
bool MergeNestedLayers(LayerList& layers) {
  base::WorkBudget pairs(base::limits::kLayoutWorkPerPage);
  for (const LayerRef& outer : layers) {
    if (!outer) continue;
    // Each outer layer is charged for a full pass over the list. When the budget runs out, the
    // folds made so far stay.
    if (!pairs.Spend(std::ssize(layers))) break;
    for (LayerRef& inner : layers) {
      // Folded layers are set to null and erased after the loops, since erasing here would
      // invalidate both iterations.
      if (inner && inner != outer && FoldInto(*outer, *inner)) inner = nullptr;
    }
  }
  return std::erase(layers, LayerRef()) > 0;
}

}  // namespace layout
