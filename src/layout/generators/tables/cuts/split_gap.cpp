#include "layout/generators/tables/cuts/split_gap.h"

#include "layout/basics/box_grid.h"

namespace layout {
namespace {

// A close net of rules, of which gaps say nothing.
bool HasManyScatteredRules(const TableRegion& region) {
  constexpr int kManyGaps = 5;
  constexpr float kMostlyCovered = 0.7f;
  const auto is_scattered = [](const CJXQDFLR_RangeList& rules) {
    return rules.GapCount() > kManyGaps && rules.CoverageRatio() < kMostlyCovered;
  };
  return is_scattered(region.left_edge_rules) && is_scattered(region.top_edge_rules);
}

// The rulings that run along one axis.
class RulesAlong {
 public:
  RulesAlong(const TableRegion& region, Axis axis)
      : axis_(axis),
        whole_(region.grid().rect),
        near_(std::min(region.pixel_size() / 2, kFarthest)),
        rules_(Collect(region, axis)) {}

  // On both sides of the gap, they cover more than half of the region.
  bool Bound(CJXQDFLR_FloatRange gap) const {
    constexpr float kMost = 0.5f;
    const CJXQDFLR_Rect around =
        CJXQDFLR_Rect::FromRanges(axis_, Along(whole_, axis_), gap.Inflated(near_, near_));
    std::vector<CJXQDFLR_Rect> bounding;
    CJXQDFLR_Rect all;
    for (const int index : rules_.Meeting(around)) {
      const CJXQDFLR_FloatRange place = Across(rules_[index], axis_);
      if (!FloatNearlyEqual(place.lo, gap.hi, near_) && !FloatNearlyEqual(place.hi, gap.lo, near_)) continue;
      bounding.push_back(rules_[index]);
      all.Union(rules_[index]);
    }
    if (bounding.empty() || Across(all, axis_).Length() < gap.Length()) return false;

    const float middle = Across(all, axis_).Center();
    CJXQDFLR_RangeList before, behind;
    for (const CJXQDFLR_Rect& rule : bounding) {
      const float place = axis_ == Axis::X ? rule.top : rule.left;
      if (place < middle) before.InsertRange(Along(rule, axis_));
      if (place > middle) behind.InsertRange(Along(rule, axis_));
    }
    return std::min(before.TotalLength(), behind.TotalLength()) > kMost * Along(whole_, axis_).Length();
  }

 private:
  static constexpr float kFarthest = 3.5f;  // points

  static std::vector<CJXQDFLR_Rect> Collect(const TableRegion& region, Axis axis) {
    constexpr float kLeastThickness = 2.625f;  // points
    std::vector<CJXQDFLR_Rect> rules;
    for (const CJXQDFLR_ContentElement* element : region.elements) {
      const std::span<const ElementMark> marks = region.marks.Of(*element);
      if (!element->IsPath() || marks.empty() || !marks.front().IsRule()) continue;
      const CJXQDFLR_Rect box = BoxOf(*element);
      if (Along(box, axis).Length() > Across(box, axis).Length() &&
          box.IsRuleLike(std::max(region.pixel_size() / 2, kLeastThickness))) {
        rules.push_back(box);
      }
    }
    return rules;
  }

  const Axis axis_;
  const CJXQDFLR_Rect whole_;
  const float near_;
  const BoxGrid rules_;
};

}  // namespace

std::optional<SplitGap> FindSplitGap(const TableRegion& region) {
  constexpr float kLeastGap = 0.5f;  // points
  if (!region.seen.thin_rule || HasManyScatteredRules(region)) return std::nullopt;
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_RangeList covered = region.Spans(Other(axis));
    std::optional<RulesAlong> rules;
    for (int i = 0; i < covered.GapCount(); ++i) {
      const CJXQDFLR_FloatRange gap = covered.GapAt(i);
      if (gap.Length() > region.pixel_size()) return SplitGap{axis, gap};
      if (!(gap.Length() > kLeastGap)) continue;
      if (!rules) rules.emplace(region, axis);
      if (rules->Bound(gap)) return SplitGap{axis, gap};
    }
  }
  return std::nullopt;
}

}  // namespace layout
