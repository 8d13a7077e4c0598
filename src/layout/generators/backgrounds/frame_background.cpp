// Finds a frame around the section, whose content then lies on it as on a background.

#include <algorithm>

#include "layout/elements/layers/element_groups.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/backgrounds/background2_generator.h"
#include "layout/generators/layer_plan.h"

namespace layout::CJXQDFLR_Background2Generator {
namespace {

CJXQDFLR_Rect FrameBoxOf(const IJXQDFLR_Element& element) { return BoxOf(element, Measure::kFontClipped); }

// The strip, one unit wide, along one side of the section.
CJXQDFLR_FloatRange EdgeBand(const CJXQDFLR_Rect& box, Side side) {
  // For a section from 10 to 110 the low side gives 10 to 11 and the high side 109 to 110.
  const CJXQDFLR_FloatRange extent = Along(box, AxisOf(side));
  return side == LowSide(AxisOf(side)) ? CJXQDFLR_FloatRange{extent.lo, extent.lo + 1}
                                       : CJXQDFLR_FloatRange{extent.hi - 1, extent.hi};
}

class FrameDetector {
 public:
  explicit FrameDetector(Attempt& attempt)
      : attempt_(attempt), box_(FrameBoxOf(attempt.section)), cell_(attempt.recipe.canvas->grid.cell) {}

  bool Run() {
    constexpr float kLeastSide = 50;  // points
    // The order matters: picking the borders fills the members that all later tests read, and &&
    // keeps those from running while a border is still null. Layers are made only after every test
    // has passed.
    return box_.Width() >= kLeastSide && box_.Height() >= kLeastSide && PickBorders() &&
           std::ranges::all_of(base::kSides, [this](Side side) { return BorderSpansEdge(side); }) &&
           std::ranges::all_of(base::kAxes, [this](Axis axis) { return OppositeBordersApart(axis); }) &&
           InnerHasWideGap() && BordersPaintedTogether() && EmitLayers();
  }

 private:
  // The longest path that touches each side.
  bool PickBorders() {
    inner_.assign(attempt_.elements().begin(), attempt_.elements().end());
    for (const Side side : {Side::Left, Side::Right, Side::Bottom, Side::Top}) {
      CJXQDFLR_ContentElement* longest = nullptr;
      float length = 0;
      for (CJXQDFLR_ContentElement* element : inner_) {
        // What is no path gets a default box, so that it is not taken for a border.
        const CJXQDFLR_Rect box = element->IsPath() ? FrameBoxOf(*element) : CJXQDFLR_Rect();
        if (!EdgeBand(box_, side).Intersects(Along(box, AxisOf(side))) ||
            !(Across(box, AxisOf(side)).Length() > length)) {
          continue;
        }
        longest = element;
        length = Across(box, AxisOf(side)).Length();
      }
      if (!longest) return false;
      borders_[side] = longest;
      // A chosen path is no longer content and cannot serve another side. A frame drawn as one
      // rectangle therefore does not pass; four separate paths are needed.
      std::erase(inner_, longest);
    }
    return !inner_.empty();
  }

  bool BorderSpansEdge(Side side) const {
    // At least 2, and more only for cells above 10: a cell of 20 gives 4. With 2, a border from 2
    // to 98 still spans a section from 0 to 100.
    const float tolerance = std::max(0.2f * cell_, 2.0f);
    const CJXQDFLR_FloatRange extent = Across(FrameBoxOf(*borders_[side]), AxisOf(side));
    return extent.Inflated(tolerance, tolerance).Contains(Across(box_, AxisOf(side)));
  }

  // A narrow frame is rather a thick rule.
  bool OppositeBordersApart(Axis axis) const {
    const CJXQDFLR_FloatRange low = Along(FrameBoxOf(*borders_[LowSide(axis)]), axis);
    const CJXQDFLR_FloatRange high = Along(FrameBoxOf(*borders_[HighSide(axis)]), axis);
    if (!low.IsValid() || !high.IsValid() || low.Intersects(high)) return false;
    // Ranges that do not meet have an intersection of negative length, which is the gap. Borders
    // at 0 to 2 and 98 to 100 give 96, more than half of 100, and pass; borders at 0 to 30 and 70
    // to 100 give only 40 and fail.
    const float gap = -low.Intersection(high).Length();
    return 0.5f * low.United(high).Length() < gap;
  }

  bool InnerHasWideGap() const {
    // Half a cell, but at least 4.5: a cell of 20 asks for more than 10. One such gap between the
    // contents, in either direction, is enough.
    const float least_gap = std::max(0.5f * cell_, 4.5f);
    PerAxis<CJXQDFLR_RangeList> covered;
    for (const CJXQDFLR_ContentElement* element : inner_) {
      const CJXQDFLR_Rect box = FrameBoxOf(*element);
      if (box.IsInvalid()) continue;
      for (const Axis axis : base::kAxes) covered[axis].InsertRange(Along(box, axis));
    }
    return std::ranges::any_of(
        base::kAxes, [&](Axis axis) { return covered[axis].ExtremeGap(Extreme::kLargest) > least_gap; });
  }

  // In one go, without inner content between them.
  bool BordersPaintedTogether() {
    ElementList borders;
    for (const Side side : base::kSides) borders.push_back(borders_[side]);
    // Both sets are collected with the same artifact indices, so that their runs can be compared.
    const CJXQDFLR_IntRangeSet& artifacts = ArtifactIndices(attempt_.context());
    const CJXQDFLR_IntRangeSet frame = CollectElementIndexRanges(borders, artifacts);
    const CJXQDFLR_IntRangeSet inner = CollectElementIndexRanges(inner_, artifacts);
    // Borders with the indices 4 to 7 make one run. The count is tested first, as only then does
    // the front run stand for the whole frame.
    return frame.Count() == 1 && std::ranges::none_of(inner.Stored(), [&](const auto& run) {
             return run.Intersects(frame.Front());
           });
  }

  bool EmitLayers() {
    LayerPlan plan(attempt_);
    // One settled layer for each border, added before the content that lies within them. Each span
    // points into the member array, which outlives the plan.
    for (const Side side : {Side::Left, Side::Right, Side::Bottom, Side::Top}) {
      plan.AddSettled({&borders_[side], 1});
    }
    plan.Add(inner_);
    return plan.Apply();
  }

  Attempt& attempt_;
  const CJXQDFLR_Rect box_;
  const float cell_;
  PerSide<CJXQDFLR_ContentElement*> borders_{};
  ElementList inner_;
};

}  // namespace

bool TryFrameBackground(Attempt& attempt) { return FrameDetector(attempt).Run(); }

}  // namespace layout::CJXQDFLR_Background2Generator
