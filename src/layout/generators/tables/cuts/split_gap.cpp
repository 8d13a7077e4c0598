/*
 * Finds the first blank stretch that parts a region's elements along one of the axes. A gap wider
 * than a pixel counts at once, while a narrower one counts only if rules on both sides of it cover
 * more than half of the region's length. A close net of rules ends the search before it starts,
 * and the narrow gap of a double rule within one table is passed over.
 */
#include "layout/generators/tables/cuts/split_gap.h"

#include "layout/basics/box_grid.h"
#include "layout/elements/text_element.h"

namespace layout {
namespace {

// A close net of rules, of which gaps say nothing.
bool HasManyScatteredRules(const TableRegion& region) {
  constexpr int kManyGaps = 5;
  constexpr float kMostlyCovered = 0.7f;
  const auto is_scattered = [](const CJXQDFLR_RangeList& rules) {
    return rules.GapCount() > kManyGaps && rules.CoverageRatio() < kMostlyCovered;
  };
  // Both directions must be broken up: six gaps with 60 percent covered in only one of them are
  // not enough.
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
      // The grid returns what meets the widened strip; of that, only rules with an edge at the
      // facing edge of the gap, give or take near_, count.
      if (!FloatNearlyEqual(place.lo, gap.hi, near_) && !FloatNearlyEqual(place.hi, gap.lo, near_)) continue;
      bounding.push_back(rules_[index]);
      all.Union(rules_[index]);
    }
    // Rules on one side alone span little more than their own thickness, so a rule of 0.5 points
    // beside a gap of 2 fails here.
    if (bounding.empty() || Across(all, axis_).Length() < gap.Length()) return false;

    const float middle = Across(all, axis_).Center();
    CJXQDFLR_RangeList before, behind;
    for (const CJXQDFLR_Rect& rule : bounding) {
      const float place = axis_ == Axis::X ? rule.top : rule.left;
      if (place < middle) before.InsertRange(Along(rule, axis_));
      if (place > middle) behind.InsertRange(Along(rule, axis_));
    }
    // The weaker side decides: in a region 400 points long, each side needs more than 200 covered.
    return std::min(before.TotalLength(), behind.TotalLength()) > kMost * Along(whole_, axis_).Length();
  }

 private:
  static constexpr float kFarthest = 3.5f;  // points

  // Static, because it runs in the initializer list, while the object is still being built.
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

// The texts of all rows leave a wide blank.
bool HasColumnsOfText(const TableRegion& region) {
  constexpr float kBlank = 1;  // in heights of the text
  CJXQDFLR_RangeList covered;
  float height = 0;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    height = std::max(height, BoxOf(*text).Height());
    const CJXQDFLR_IntRange characters = text->GetCharIntRange();
    // Measured by character and not by text, so that a wide blank within one text can show too.
    for (int i = characters.begin; i < characters.end; ++i)
      covered.InsertRange(text->GetCharBBox(i).Horizontal());
  }
  return covered.ExtremeGap(Extreme::kLargest) > kBlank * height;
}

// The gap of a double rule, as below the titles of a table: its column lines break there and go on behind it.
bool IsDoubleRule(const TableRegion& region, const CJXQDFLR_FloatRange& gap) {
  constexpr float kWidest = 3.5f, kTouching = 1.5f, kSamePlace = 1, kNarrowest = 8;  // points
  if (gap.Length() > kWidest) return false;
  std::vector<float> above, below;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!element->IsPath() || !(box.Width() < kWidest && box.Height() > kWidest)) continue;
    if (FloatNearlyEqual(box.bottom, gap.hi, kTouching)) above.push_back(box.Horizontal().Center());
    if (FloatNearlyEqual(box.top, gap.lo, kTouching)) below.push_back(box.Horizontal().Center());
  }
  // Both lists must be in order, since neighbours are compared next, and then the two lists place
  // by place.
  std::ranges::sort(above);
  std::ranges::sort(below);
  // Frames of texts or cells that stand side by side have lines of their own, close to each other.
  const auto are_close = [](float left, float right) { return right - left < kNarrowest; };
  const auto are_same = [](float a, float b) { return FloatNearlyEqual(a, b, kSamePlace); };
  // The titles may have no lines between them.
  if (above.size() == 2 && below.size() > 2) below = {below.front(), below.back()};
  // Lines above at 50 and 300 match lines below at 50, 120, 200 and 300, of which only the outer
  // two were kept. Two lines could also be the sides of a mere frame, so they need columns of text
  // as well.
  return std::ranges::adjacent_find(above, are_close) == above.end() &&
         std::ranges::equal(above, below, are_same) &&
         (above.size() > 2 || (above.size() == 2 && HasColumnsOfText(region)));
}

}  // namespace

std::optional<SplitGap> FindSplitGap(const TableRegion& region) {
  constexpr float kLeastGap = 0.5f;  // points
  if (!region.seen.thin_rule || HasManyScatteredRules(region)) return std::nullopt;
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_RangeList covered = region.Spans(Other(axis));
    std::optional<RulesAlong> rules;
    for (int i = 0; i < covered.GapCount(); ++i) {
      const CJXQDFLR_FloatRange gap = covered.GapAt(i);
      // Asked before the width is, since the gap of a double rule may be wider than a pixel.
      if (axis == Axis::X && IsDoubleRule(region, gap)) continue;
      if (gap.Length() > region.pixel_size()) return SplitGap{axis, gap};
      // With pixels of 1 point, a gap of 0.8 goes on to the test of its rules and one of 0.4 is
      // dropped.
      if (!(gap.Length() > kLeastGap)) continue;
      // Collected at the first narrow gap of an axis and kept for the others, as the rules do not
      // depend on the gap.
      if (!rules) rules.emplace(region, axis);
      if (rules->Bound(gap)) return SplitGap{axis, gap};
    }
  }
  return std::nullopt;
}

}  // namespace layout
