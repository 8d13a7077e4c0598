/*
 * Extends the ground by rule-like paths and images from the layers beneath and above when together
 * they form one closed pattern. The ground must first be numerous and made of small or thin
 * pieces; then candidates are collected, and the joint box and its projections are checked. The
 * stack is changed after the last check, so an early return leaves it untouched.
 */
#include "layout/generators/backgrounds/pattern_absorption.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/path_element.h"

namespace layout {
namespace {

constexpr size_t kLeastStrokes = 30;

// Many small or thin things.
bool IsPattern(ElementSpan ground) {
  constexpr double kLargestShare = 0.3f, kThickestShare = 0.1f, kThickest = 15;
  const CJXQDFLR_Rect all = BoxOf(ground);
  // In a section of 400 by 200 a piece may be 20 thick and have an area of 24000; in a small
  // section 15 is still allowed as thickness.
  const double thickest = std::max(kThickestShare * all.ShortSide(), kThickest);
  return std::ranges::all_of(ground, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    return !(box.Area() > kLargestShare * all.Area()) && !(box.ShortSide() > thickest);
  });
}

bool MayBridge(const CJXQDFLR_ContentElement& element) {
  if (element.IsImage()) return IsRuleOrDotElement(element, /*need_color=*/true);
  return element.IsPath() && !IsLinkOrMarkupAnnotElement(element) &&
         PathElementIsRuleWithin(element, /*strict=*/false);
}

// Real rules say that the section is no mere pattern.
bool IsRealRule(const CJXQDFLR_ContentElement& element) {
  constexpr float kLeastThickness = 3;  // points
  // What is left as a bridge is at least 3 thick and either an image or a filled path without a
  // stroke.
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  return BoxOf(element).ShortSide() < kLeastThickness ||
         (path && (path->IsStrokedPath() || !path->IsFilledPath()));
}

// Nothing when one of them forbids it.
std::optional<ElementList> CollectBridges(const ElementStack& stack) {
  ElementList bridges;
  for (const ElementList* list : {&stack.under, &stack.above}) {
    for (CJXQDFLR_ContentElement* element : *list) {
      if (!MayBridge(*element)) continue;
      if (IsRealRule(*element)) return std::nullopt;
      bridges.push_back(element);
    }
  }
  return bridges;
}

}  // namespace

void AbsorbIntoPatternLayer(ElementStack& stack, float cell) {
  constexpr double kLeastShareOfElements = 0.15f, kMostBridges = 0.25;
  constexpr float kWidestGap = 3;  // points
  const size_t strokes = stack.ground.size();
  const size_t all_elements = stack.under.size() + strokes + stack.above.size();
  if (strokes < kLeastStrokes || strokes < kLeastShareOfElements * all_elements || !IsPattern(stack.ground)) {
    return;
  }
  const std::optional<ElementList> bridges = CollectBridges(stack);
  // 200 strokes allow 50 bridges; 40 strokes allow 30, because the limit does not fall below
  // kLeastStrokes.
  if (!bridges || bridges->empty() ||
      bridges->size() > std::max<double>(kMostBridges * strokes, kLeastStrokes))
    return;

  ElementList pattern = stack.ground;
  pattern.insert(pattern.end(), bridges->begin(), bridges->end());
  const auto is_one_block = [&](Axis axis) {
    CJXQDFLR_RangeList covered = ProjectBoxes(pattern, axis);
    // Gaps under half a cell, and at most 3 points, are closed: a cell of 4 closes those under 2.
    covered.MergeCloserThan(std::min(0.5f * cell, kWidestGap));
    return covered.Count() <= 1;
  };
  if (!std::ranges::all_of(base::kAxes, is_one_block)) return;
  CJXQDFLR_Rect all = BoxOf(pattern);
  all.Union(BoxOf(stack.under));
  all.Union(BoxOf(stack.above));
  // Anything in the other layers that sticks out of the pattern's box stops the move.
  if (all != BoxOf(pattern)) return;

  stack.ground = std::move(pattern);
  // The bridges have to leave their old lists, or they would stand in two layers at once.
  const std::unordered_set<const CJXQDFLR_ContentElement*> moved(bridges->begin(), bridges->end());
  const auto is_moved = [&](const auto* element) { return moved.contains(element); };
  std::erase_if(stack.under, is_moved);
  std::erase_if(stack.above, is_moved);
}

}  // namespace layout
