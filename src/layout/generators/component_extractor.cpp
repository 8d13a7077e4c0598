/*
 * Takes the picture of a layer apart into connected components and makes each a layer with its own
 * elements. A search finds a seed pixel, fills from it, moves the elements in the filled box out
 * of the rest and draws the rest anew, until one channel or nothing is left. Rules are taken
 * first, then graphics, then text. The remaining elements, their picture and its offset must be
 * renewed together, since boxes found in the picture are used to pick elements. Fewer than two
 * components count as no result.
 */
#include "layout/generators/component_extractor.h"

#include <algorithm>

#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/elements/scans/ruled_edges.h"

namespace layout {
namespace {

// One channel of the key colours: where a component of it may begin, and how far it goes. A tint belongs to a
// component, but begins none.
struct ComponentChannel {
  PixelTest* begins;
  PixelPairTest* continues;
};

// The unused second argument lets these serve as pair tests for the fill; only the first pixel
// decides.
constexpr bool HasRule(Argb pixel, Argb = 0) { return pixel & kRuleChannel; }
constexpr bool HasGraphic(Argb pixel, Argb = 0) { return pixel & kGraphicChannel; }
constexpr bool HasText(Argb pixel, Argb = 0) { return pixel & kTextChannel; }

// The lambdas are needed because a default argument is not part of a function pointer's type:
// HasGraphic and HasText cannot be passed as tests of one pixel.
constexpr ComponentChannel kRulesFirst[] = {
    {IsRulePixel, HasRule},
    {[](Argb pixel) { return HasGraphic(pixel); }, HasGraphic},
    {[](Argb pixel) { return HasText(pixel); }, HasText},
};
// This has to stay a reference into the array, because TakeComponent recognises the text channel
// by its address.
constexpr const ComponentChannel& kTextComponents = kRulesFirst[2];

// Where the first component of a channel begins.
std::optional<PixelPoint> FindSeed(const KeyBitmap& picture, const ComponentChannel& channel) {
  // Rows are read from the top and each from the left, so the seed is the leftmost match in the
  // highest row that has one.
  for (int y = 0; y < picture.height(); ++y) {
    const std::span<const Argb> row = picture.Row(y);
    const auto seed = std::ranges::find_if(row, channel.begins);
    if (seed != row.end()) return PixelPoint{static_cast<int>(seed - row.begin()), y};
  }
  return std::nullopt;
}

// The box around the component that begins there.
std::optional<PixelRect> FindComponent(const KeyBitmap& picture, const ComponentChannel& channel,
                                       PixelPoint seed) {
  const LayerBitmap marks = CreateBitmapLike(picture);
  const auto region = marks ? FloodFillRegion(picture, *marks, seed, channel.continues) : std::nullopt;
  return region ? std::optional(region->box) : std::nullopt;
}

bool HasOneChannel(const ColorHistogram& histogram) {
  const bool used[] = {histogram.CountWithAny(kRuleChannel) > 0, histogram.CountWithAny(kGraphicChannel) > 0,
                       histogram.CountWithAny(kTextChannel) > 0};
  // A picture with a single colour passes too, even if that colour is in none of the three
  // channels.
  return histogram.counts.size() <= 1 || std::ranges::count(used, true) <= 1;
}

// Closes the frame that two opposite rules begin.
void CloseOpenFrame(const KeyBitmap& picture) {
  const std::optional<Axis> ruled = FindRuledOppositeEdges(picture, /*lenient=*/false);
  if (!ruled) return;
  const Axis open = Other(*ruled);
  // Rules at the top and bottom, for example, get lines down both sides. The fill can then go from
  // one rule to the other and take the frame as one component.
  for (const int line : {0, LastLine(picture, open)}) {
    FillPixelRect(picture, kKeyBlank | kRuleChannel, picture.Line(open, line));
  }
}

// By a closer look, those elements in the layer that belong to its first component. Others only come near it.
ElementList RefineComponentElements(const CJXQDFLR_SectRecipe& recipe, const CJXQDFLR_SectRecipeLayer& layer,
                                    const ComponentChannel& channel, ElementList elements) {
  // The elements come by value, so this takes them from a copy and the caller's list stays
  // complete.
  ElementList near = MoveElementsContainedInLayer(layer, elements);
  const RecipeRef finer = MakeCounted<CJXQDFLR_SectRecipe>();
  // Halving the cell, from 4 to 2 for instance, can show a space between elements that ran
  // together in the coarser picture.
  finer->canvas->grid = {recipe.canvas->grid.rect, recipe.canvas->grid.cell * 0.5f};
  const TrimmedBitmap picture = RenderElementsToTrimmedBitmap(finer->canvas->grid, near);
  if (!picture) return {};
  // Layer offsets count from that of their recipe's canvas. Without this the component below would
  // be looked for in the wrong place on the page.
  finer->canvas->offset = picture.offset;
  CloseOpenFrame(*picture.bitmap);

  const std::optional<PixelPoint> seed = FindSeed(*picture.bitmap, channel);
  const std::optional<PixelRect> box = seed ? FindComponent(*picture.bitmap, channel, *seed) : std::nullopt;
  const LayerRef component =
      box ? CJXQDFLR_SectRecipeLayerRef::CreateFromBitmapRect(*picture.bitmap, *box) : nullptr;
  if (!component) return {};
  component->SetRecipe(finer.Get());
  return MoveElementsContainedInLayer(*component, near);
}

class ComponentSearch {
 public:
  ComponentSearch(Attempt& attempt, const CJXQDFLR_SectRecipeLayer& layer)
      : attempt_(attempt), recipe_(attempt.recipe), offset_(layer.offset) {
    ElementList all(attempt.elements().begin(), attempt.elements().end());
    rest_ = MoveElementsContainedInLayer(layer, all);
    picture_ = CropBitmap(layer.picture(), layer.picture().Bounds());
  }

  std::optional<LayerList> Run() {
    if (rest_.empty() || !picture_) return std::nullopt;
    for (const ComponentChannel& channel : kRulesFirst) {
      // The loop ends because a successful TakeComponent moves at least one element out of the
      // rest. The seed is looked for afresh each time, as the picture has been replaced.
      while (const std::optional<PixelPoint> seed = FindSeed(*picture_, channel)) {
        MarkFramedLayer(*picture_);
        // What is left in a single channel is not divided further: all remaining elements form the
        // last component.
        if (HasOneChannel(BuildColorHistogram(*picture_))) {
          if (LayerRef last = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(recipe_, rest_)) {
            components_.push_back(std::move(last));
          }
          return Components();
        }
        const std::optional<PixelRect> box = FindComponent(*picture_, channel, *seed);
        // A failure here gives up the whole search, together with the components already found.
        if (!box || !TakeComponent(*box, channel)) return std::nullopt;
        if (rest_.empty()) return Components();
      }
    }
    return Components();
  }

 private:
  std::optional<LayerList> Components() {
    // This moves the list out, so it can only be the last step of a search.
    return components_.size() > 1 ? std::optional(std::move(components_)) : std::nullopt;
  }

  PixelPoint InSection(PixelPoint offset_in_grid) const { return offset_in_grid - recipe_.canvas->offset; }

  // False when it has no elements of its own, and when the page has cost enough.
  bool TakeComponent(const PixelRect& box, const ComponentChannel& channel) {
    // The cost is the number of pixels plus that of the remaining elements: a picture of 200 by
    // 100 with 50 elements costs 20050.
    if (!attempt_.context().budget.Spend(KeyBitmap(*picture_).Bounds().Area() + std::ssize(rest_)))
      return false;
    LayerRef component = CJXQDFLR_SectRecipeLayerRef::CreateFromBitmapRect(*picture_, box);
    if (!component) return false;
    component->SetRecipe(&recipe_);
    // The box was found in the current picture, which may begin further in than the section. With
    // the picture at (30, 10), an offset of (5, 5) becomes (35, 15).
    component->offset = component->offset + offset_;

    // The box around a rule or graphic may also hold elements that only lie near it. The members
    // are therefore picked on the finer grid and drawn again on the usual one, and that picture
    // and its offset replace those of the box. Text keeps its box.
    if (&channel != &kTextComponents) {
      const ElementList members = RefineComponentElements(recipe_, *component, channel, rest_);
      TrimmedBitmap own = RenderElementsToTrimmedBitmap(recipe_.canvas->grid, members);
      if (!own) return false;
      component->SetBitmap(std::move(own.bitmap));
      component->offset = InSection(own.offset);
    }
    // Only here do the elements leave the rest. A component that gets none would leave the picture
    // as it was and the same seed would be found again, so it counts as a failure.
    if (MoveElementsContainedInLayer(*component, rest_).empty()) return false;
    MarkFramedLayer(component->picture());
    components_.push_back(std::move(component));

    TrimmedBitmap remaining = RenderElementsToTrimmedBitmap(recipe_.canvas->grid, rest_);
    // No picture is fine if no elements remain, since Run then stops before it uses the old one.
    // Otherwise the rest could not be drawn and the search fails.
    if (!remaining) return rest_.empty();
    picture_ = std::move(remaining.bitmap);
    offset_ = InSection(remaining.offset);
    return true;
  }

  Attempt& attempt_;
  const CJXQDFLR_SectRecipe& recipe_;
  ElementList rest_;     // not yet in a component
  LayerBitmap picture_;  // of these
  PixelPoint offset_;    // of the picture in that of the section
  LayerList components_;
};

}  // namespace

std::optional<LayerList> CJXQDFLR_ComponentExtractor::Run(Attempt& attempt, const LayerRef& layer) {
  if (!layer->HasBitmap()) return std::nullopt;
  layer->SetRecipe(&attempt.recipe);
  const KeyBitmap picture = layer->picture();
  MarkFramedLayer(picture);
  const ColorHistogram histogram = BuildColorHistogram(picture);
  // At least two colours are needed for anything to be separated, and a picture classed as text is
  // left whole.
  if (histogram.counts.size() < 2 ||
      ClassifyThumbnailHistogram(histogram, picture, attempt.edition()) == ThumbnailClass::kText) {
    return std::nullopt;
  }
  return ComponentSearch(attempt, *layer).Run();
}

}  // namespace layout
