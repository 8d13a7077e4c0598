/*
 * Weighs each layer by the kind of picture it shows, projects it onto the rows of the section and
 * joins layers whose rows meet or cover each other. A weighted centre column tells the layers that
 * cross it from those beside it; both sorts are merged apart before the crossing ones take in
 * lighter neighbours. Layers with ruled edges sit out the merging, and members lighter than their
 * group are split off again. The steps share one list of projections and rely on what the earlier
 * ones left in it, so their order matters.
 */
#include "layout/generators/component_projection.h"

#include <algorithm>
#include <cmath>

#include "layout/basics/merge_until_stable.h"
#include "layout/elements/layers/element_pool.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/scans/ruled_edges.h"

namespace layout {
namespace {

// What a layer shows weighs more the more it holds a section together.
constexpr float kRuleWeight = 5, kTextWeight = 3, kMixedWeight = 2, kGraphicWeight = 1, kBlankWeight = -1;

// Floor for the margins that grow with the length of a range, so that short ranges get some slack
// too.
constexpr float kLeastMargin = 2.5f;  // pixels

float LayerKindWeight(const CJXQDFLR_SectRecipeLayer& layer, Edition edition) {
  const ColorHistogram histogram = BuildColorHistogram(layer.picture());
  // An empty picture takes weight away from the sum in BuildProjections instead of adding to it.
  if (histogram.total == 0) return kBlankWeight;
  switch (ClassifyThumbnailHistogram(histogram, layer.picture(), edition)) {
    case ThumbnailClass::kRules:
      return kRuleWeight;
    case ThumbnailClass::kText:
      return kTextWeight;
    case ThumbnailClass::kGraphics:
      return kGraphicWeight;
    default:
      return kMixedWeight;
  }
}

// Means of the same weights may differ in their last bits.
bool SameWeight(float a, float b) {
  // The tolerance grows with the sum: for two weights near 3 it is about 1.4e-6. The second test
  // serves two zeros, for which the first would ask 0 < 0. NaN equals nothing here, not even
  // itself.
  constexpr float kTwoLastBits = 2 * 0x1p-23f;
  return std::fabs(a - b) < std::fabs(a + b) * kTwoLastBits ||
         std::fabs(a - b) < std::numeric_limits<float>::min();
}

// By the rows of each. Nothing is comparable with the mean of two weights without rows.
float MeanWeight(float a, CJXQDFLR_IntRange a_rows, float b, CJXQDFLR_IntRange b_rows) {
  const auto length = [](CJXQDFLR_IntRange rows) { return static_cast<float>(rows.Length()); };
  const float total = length(a_rows) + length(b_rows);
  // Weight 3 over 30 rows and weight 1 over 10 rows give (90 + 10) / 40 = 2.5.
  return total < kEpsilon ? kNaN : (a * length(a_rows) + b * length(b_rows)) / total;
}

bool MeetOrNearlyMeet(CJXQDFLR_IntRange a, CJXQDFLR_IntRange b) {
  constexpr float kShareOfLength = 0.05f;
  if (!a.IsValid() || !b.IsValid()) return false;
  if (a.Intersects(b)) return true;
  // The margin comes from the length of b alone, so the order of the arguments counts. With 100
  // rows in b a gap of 4 is near enough, as the margin is 5; with 20 rows in b the margin is 2.5
  // and the same gap is too wide.
  const float margin = std::max(kLeastMargin, kShareOfLength * static_cast<float>(b.Length()));
  return static_cast<float>(b.begin - a.end) <= margin && static_cast<float>(a.begin - b.end) <= margin;
}

bool NearlyContainsRows(CJXQDFLR_IntRange a, CJXQDFLR_IntRange b) {
  constexpr float kMayStickOut = 1 - 0.9f;
  if (!a.IsValid() || !b.IsValid()) return false;
  if (a.Contains(b)) return true;
  const CJXQDFLR_IntRange common = a.Intersection(b);
  // About a tenth of b may stick out at each end: if b has the rows 0 to 100, an a from 8 to 92
  // still counts as containing it.
  const float margin = std::max(kLeastMargin, kMayStickOut * static_cast<float>(b.Length()));
  return common.HasLength() && static_cast<float>(common.begin - b.begin) <= margin &&
         static_cast<float>(b.end - common.end) <= margin;
}

// One or several layers, by the rows of pixels that they take.
struct Projection {
  // Indexes into the layers of the run. A projection starts with one and gains more by merging,
  // but never becomes empty.
  std::vector<size_t> layers;
  CJXQDFLR_IntRange crossing = {};  // of those that lie across the centre of the section
  CJXQDFLR_IntRange side = {};      // of those beside it
  float weight;
  bool was_split_off = false;

  // False as soon as there are rows beside the centre, so a projection with both ranges is treated
  // as a side one.
  bool OnlyCrosses() const { return crossing.IsValid() && side.IsEmpty(); }
};

using Projections = std::vector<Projection>;

bool SideRangeLess(const Projection& a, const Projection& b) { return a.side.Less(b.side); }

bool SameKindRangesMeet(const Projection& a, const Projection& b) {
  if (!SameWeight(a.weight, b.weight)) return false;
  const CJXQDFLR_IntRange first = a.OnlyCrosses() ? a.crossing : a.side;
  const CJXQDFLR_IntRange second = b.OnlyCrosses() ? b.crossing : b.side;
  // Graphics get no margin: they have to share rows. A mere touch is enough only when one of the
  // two has no length itself.
  if (!SameWeight(a.weight, kGraphicWeight)) return MeetOrNearlyMeet(first, second);
  const CJXQDFLR_IntRange common = first.Intersection(second);
  return common.HasLength() || (common.IsValid() && !(first.HasLength() && second.HasLength()));
}

bool SideRangesCover(const Projection& a, const Projection& b) {
  // The weights have to agree unless the first projection is text, which may join another kind. It
  // does not matter which of the two contains the other.
  return (SameWeight(a.weight, b.weight) || SameWeight(a.weight, kTextWeight)) &&
         (NearlyContainsRows(a.side, b.side) || NearlyContainsRows(b.side, a.side));
}

void Append(Projections& list, Projections&& more) {
  list.insert(list.end(), std::make_move_iterator(more.begin()), std::make_move_iterator(more.end()));
}

template <class Test>
Projections TakeIf(Projections& list, Test test) {
  // What passes the test goes to the back and is moved out; both parts keep their order, on which
  // the stable sorts later build.
  const auto taken = std::stable_partition(list.begin(), list.end(), std::not_fn(test));
  Projections result(std::make_move_iterator(taken), std::make_move_iterator(list.end()));
  list.erase(taken, list.end());
  return result;
}

class ProjectionOrder {
 public:
  ProjectionOrder(Attempt& attempt, const LayerList& layers) : attempt_(attempt), layers_(layers) {}

  std::optional<LayerList> Run() {
    if (!BuildProjections()) return std::nullopt;
    // This has to come before the first merge, because the test for ruled edges looks at the first
    // layer of each projection and so expects it to be the only one.
    Projections rulings = SetAsideRulingProjections();
    MergePass(/*crossing=*/true, SameKindRangesMeet);
    MergePass(/*crossing=*/false, SameKindRangesMeet);
    MergeCrossingIntoSide();
    MergePass(/*crossing=*/false, SideRangesCover);
    // The sort reads the side range alone. Both the rulings and the former crossing groups have
    // their rows there by now.
    Append(projections_, std::move(rulings));
    std::ranges::stable_sort(projections_, SideRangeLess);
    SplitWeakerMembers();
    return BuildProjectedLayers();
  }

 private:
  CJXQDFLR_IntRange RowsOfLayer(size_t index) const { return layers_[index]->GetRectInSection().Rows(); }

  // False when no layer has any weight.
  bool BuildProjections() {
    double weights = 0, weighted_centres = 0;
    for (size_t i = 0; i < layers_.size(); ++i) {
      const float weight = LayerKindWeight(*layers_[i], attempt_.edition());
      const PixelRect box = layers_[i]->GetRectInSection();
      projections_.push_back({.layers = {i}, .weight = weight});
      weights += weight;
      // Text of weight 3 centred at 50 and a drawing of weight 1 centred at 90 put the centre at
      // (150 + 90) / 4 = 60.
      weighted_centres += weight * (box.width / 2 + box.x);
    }
    // Blank layers count as -1, so one drawing and one blank layer sum to 0. The division below
    // needs a positive sum.
    if (weights <= 0 || weighted_centres < 0) return false;
    const int centre = static_cast<int>(weighted_centres / weights);
    for (size_t i = 0; i < layers_.size(); ++i) {
      // Only one of the two ranges is filled; the other stays as it was initialised, and
      // OnlyCrosses tells them apart by that.
      const bool crosses = layers_[i]->GetRectInSection().Columns().ContainsValue(centre);
      (crosses ? projections_[i].crossing : projections_[i].side) = RowsOfLayer(i);
    }
    return true;
  }

  // Tables and frames join nothing.
  Projections SetAsideRulingProjections() {
    Projections rulings = TakeIf(projections_, [&](const Projection& each) {
      return SameWeight(each.weight, kRuleWeight) && HasRuledEdges(layers_[each.layers[0]]->picture());
    });
    // The rulings miss MergeCrossingIntoSide, so their rows are brought to the side range here.
    for (Projection& each : rulings) {
      if (each.side.IsEmpty()) each.side = each.crossing;
    }
    return rulings;
  }

  template <class Test>
  void MergePass(bool crossing, Test may_join) {
    // Only one sort is taken out and merged; the other waits in the list, and the merged ones go
    // behind it.
    Projections taken =
        TakeIf(projections_, [crossing](const Projection& each) { return each.OnlyCrosses() == crossing; });
    CJXQDFLR_IntRange Projection::*const rows = crossing ? &Projection::crossing : &Projection::side;
    MergeUntilStable(taken, may_join, [rows](Projection& into, const Projection& from) {
      into.layers.insert(into.layers.end(), from.layers.begin(), from.layers.end());
      // The mean needs the row counts from before the merge, so it has to be taken before the
      // ranges are united.
      into.weight = MeanWeight(into.weight, into.*rows, from.weight, from.*rows);
      (into.*rows).Union(from.*rows);
    });
    Append(projections_, std::move(taken));
  }

  // What lies across the centre takes in the lighter things beside it.
  void MergeCrossingIntoSide() {
    Projections crossing = TakeIf(projections_, [](const Projection& each) { return each.OnlyCrosses(); });
    for (Projection& centre : crossing) {
      std::erase_if(projections_, [&](const Projection& beside) {
        // The weights are compared in this negated form so that a NaN on either side keeps the two
        // apart.
        if (!beside.crossing.IsEmpty() || !(beside.weight <= centre.weight) ||
            !MeetOrNearlyMeet(centre.crossing, beside.side)) {
          return false;
        }
        centre.layers.insert(centre.layers.end(), beside.layers.begin(), beside.layers.end());
        // The centre gets lighter with what it takes in. Text of weight 3 over 40 rows that has
        // taken a drawing of weight 1 over 40 rows is down to 2, and another text beside it is
        // then too heavy to join.
        centre.weight = MeanWeight(centre.weight, centre.crossing, beside.weight, beside.side);
        // The crossing range stays as it is, so later neighbours are measured against the centre
        // itself and not against what it has gathered.
        centre.side.Union(beside.side);
        return true;
      });
    }
    // From here on nothing counts as crossing, and the last merge pass covers all that is left in
    // the list.
    for (Projection& centre : crossing) {
      centre.side.Union(centre.crossing);
      centre.crossing = {};
    }
    Append(crossing, std::move(projections_));
    projections_ = std::move(crossing);
  }

  // What weighs less than the group that it has joined stands alone after all.
  void SplitWeakerMembers() {
    Projections split_off;
    for (Projection& group : projections_) {
      // Going backwards keeps the indexes of the members still to be seen valid when one is
      // erased. At least one member stays.
      for (size_t i = group.layers.size(); i-- > 0 && group.layers.size() > 1;) {
        const size_t member = group.layers[i];
        const float weight = LayerKindWeight(*layers_[member], attempt_.edition());
        // The weight of the group is not adjusted as members leave: in a group of 2.5 a drawing of
        // weight 1 goes and a text of weight 3 stays. A group whose weight is NaN keeps all its
        // members.
        if (!(group.weight > weight)) continue;
        split_off.push_back(
            {.layers = {member}, .side = RowsOfLayer(member), .weight = weight, .was_split_off = true});
        group.layers.erase(group.layers.begin() + i);
      }
    }
    // The split-off members stand in front of the groups, so the stable sort puts them first where
    // the rows compare as equal.
    Append(split_off, std::move(projections_));
    projections_ = std::move(split_off);
    std::ranges::stable_sort(projections_, SideRangeLess);
  }

  std::optional<LayerList> BuildProjectedLayers() {
    ElementPool pool(attempt_.elements());
    LayerList result;
    for (const Projection& projection : projections_) {
      // A projection with a single layer hands that layer on; only joined ones need a new layer
      // over their gathered elements.
      LayerRef layer = layers_[projection.layers[0]];
      if (projection.layers.size() > 1) {
        ElementList members;
        for (const size_t index : projection.layers) {
          const ElementList taken = pool.Take(*layers_[index]);
          members.insert(members.end(), taken.begin(), taken.end());
        }
        layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(attempt_.recipe, members);
        if (!layer) return std::nullopt;
      }
      if (projection.was_split_off) layer->attributes.SetAttr(attr::kPlacement, Placement::kFlat);
      // The type is read before the reference is moved away. Each artifact layer goes to the very
      // front, so several of them end up in reverse order.
      const bool is_set_aside = layer->type == StructureType::kArtifacts;
      result.insert(is_set_aside ? result.begin() : result.end(), std::move(layer));
    }
    return result;
  }

  Attempt& attempt_;
  const LayerList& layers_;
  Projections projections_;
};

}  // namespace

bool CJXQDFLR_ComponentProjection::Run(Attempt& attempt, LayerList& layers) {
  if (layers.size() < 2) return false;
  for (const LayerRef& layer : layers) {
    layer->SetRecipe(&attempt.recipe);
    MarkFramedLayer(layer->picture());
  }
  std::optional<LayerList> ordered = ProjectionOrder(attempt, layers).Run();
  // The list is replaced only after the run, which reads it by reference, has ended with a result.
  if (ordered) layers = std::move(*ordered);
  return ordered.has_value();
}

}  // namespace layout
