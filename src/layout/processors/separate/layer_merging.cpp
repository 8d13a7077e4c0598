/*
 * Shortens a long list of layers by joining two of the same thumbnail class at a time. Facts about
 * the layers are kept in a vector parallel to the list; a pair is chosen from the facts alone,
 * then the real layers are joined and the new one is measured. This goes on until few layers are
 * left, no pair fits or the work budget runs out.
 */
#include "layout/processors/separate/layer_merging.h"

#include <algorithm>

#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/scans/ruled_edges.h"

namespace layout {
namespace {

struct LayerFacts {
  ThumbnailClass color;
  PixelRect box;
  bool is_ruled_frame;  // such a layer keeps to itself
};

// Nothing for a layer without paint.
std::optional<LayerFacts> MeasureLayer(const CJXQDFLR_SectRecipeLayer& layer, Edition edition) {
  const KeyBitmap picture = layer.picture();
  const ColorHistogram histogram = BuildColorHistogram(picture);
  if (histogram.colored == 0) return std::nullopt;
  const ThumbnailClass color = ClassifyThumbnailHistogram(histogram, picture, edition);
  return LayerFacts{color, layer.GetRectInSection(),
                    color == ThumbnailClass::kRules && IsBorderMostlyRuled(picture, false)};
}

bool MayMergeLayers(const std::vector<LayerFacts>& layers, size_t a, size_t b) {
  if (layers[a].color != layers[b].color || layers[a].is_ruled_frame || layers[b].is_ruled_frame)
    return false;
  // A layer of another class blocks the pair if it touches the box around both: with a at x 0 to
  // 10, b at 20 to 30 and the other at 12 to 18 in the same rows, they stay apart. Layers of the
  // same class in between do not matter.
  PixelRect between = layers[a].box;
  between.Union(layers[b].box);
  return std::ranges::none_of(layers, [&](const LayerFacts& other) {
    return other.color != layers[a].color && !other.box.Intersection(between).IsEmpty();
  });
}

std::optional<std::pair<size_t, size_t>> FindMergeablePair(const std::vector<LayerFacts>& layers,
                                                           base::WorkBudget& budget) {
  for (size_t a = 0; a < layers.size(); ++a) {
    for (size_t b = a + 1; b < layers.size(); ++b) {
      // A pair is checked against the whole list, so it costs that much budget. Running out looks
      // like finding no pair.
      if (!budget.Spend(std::ssize(layers))) return std::nullopt;
      if (MayMergeLayers(layers, a, b)) return std::pair(a, b);
    }
  }
  return std::nullopt;
}

}  // namespace

void MergeLikeLayers(Attempt& attempt, LayerList& layers) {
  constexpr size_t kFew = 8, kMost = 1000;
  if (layers.size() > kMost) return;
  std::vector<LayerFacts> facts;
  for (const LayerRef& layer : layers) {
    const std::optional<LayerFacts> measured = MeasureLayer(*layer, attempt.edition());
    if (!measured) return;
    facts.push_back(*measured);
  }

  while (layers.size() >= kFew) {
    const auto pair = FindMergeablePair(facts, attempt.context().budget);
    if (!pair) return;
    // `kept` is the smaller index, so erasing `merged` from both vectors leaves it pointing at the
    // same layer.
    const auto [kept, merged] = *pair;
    ElementList elements(attempt.elements().begin(), attempt.elements().end());
    ElementList members;
    for (const size_t index : {kept, merged}) {
      layers[index]->SetRecipe(&attempt.recipe);
      const ElementList taken = MoveElementsContainedInLayer(*layers[index], elements);
      members.insert(members.end(), taken.begin(), taken.end());
    }
    layers.erase(layers.begin() + merged);
    facts.erase(facts.begin() + merged);
    const LayerRef both = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(attempt.recipe, members);
    if (!both) {
      layers.erase(layers.begin() + kept);
      return;
    }
    layers[kept] = both;
    const std::optional<LayerFacts> measured = MeasureLayer(*both, attempt.edition());
    if (!measured) return;
    facts[kept] = *measured;
  }
}

}  // namespace layout
