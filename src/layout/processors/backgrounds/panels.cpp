/*
 * Holds the shared rules for panels: which elements qualify, what colour they have and how links
 * to them are stored. A link is a reference attribute on the element that lies on the panel, and
 * its colour is a separate attribute. Colour 0 means unknown throughout, so it is returned but not
 * written as a background colour.
 */
#include "layout/processors/backgrounds/panels.h"

#include <algorithm>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

bool IsBackgroundSection(const CJXQDFLR_StructureElement& element, const CJXQDFLR_Rect& rect, PanelFit fit) {
  constexpr float kNineTenths = 0.9f, kWidestMargin = 6;
  if (!HasCode(element, attr::kPlacement, Placement::kBackground)) return false;
  // The margin of 6 only matters for long sides above 60: at 200 the ratio is 1 - 6 / 200 = 0.97,
  // at 40 it would be 0.85 and 0.9 is used.
  const float ratio =
      fit == PanelFit::kBySize ? std::max(kNineTenths, 1 - kWidestMargin / rect.LongSide()) : kNineTenths;
  const CJXQDFLR_Rect box = BoxOf(element);
  return box.HasArea() && box.NearlyContains(rect, ratio);
}

CJXQDFLR_StructureElement* FindBackgroundChild(const CJXQDFLR_StructureElement& parent,
                                               const CJXQDFLR_Rect& rect) {
  const StructureSpan children = Children(parent);
  const auto found =
      std::ranges::find_if(children, [&](const auto* child) { return IsBackgroundSection(*child, rect); });
  return found == children.end() ? nullptr : *found;
}

Panel PanelWithColor(CJXQDFLR_StructureElement& panel, const CJXQDFLR_Rect& rect) {
  // A stored colour saves the rendering; otherwise the content is rendered within rect, and a
  // failure gives 0.
  if (const Argb own = panel.GetAttr(attr::kColor)) return {&panel, own};
  return {&panel,
          GetElementsColorByRendering(GetContentElementsDeep(panel), rect, /*test_edges=*/false).value_or(0)};
}

std::optional<Panel> GetBackgroundOf(const CJXQDFLR_StructureElement& element) {
  constexpr float kNearlyAll = 0.95f;
  const ElementRef* reference = element.FindAttr(attr::kBackgroundRef);
  const CJXQDFLR_StructureElement* const parent = element.GetOwner();
  // A table without its own link takes that of its parent if it fills more than 95 percent of the
  // parent's area.
  if (!reference && parent && element.Is(StructureType::kTable) &&
      BoxOf(element).Area() > kNearlyAll * BoxOf(*parent).Area()) {
    reference = parent->FindAttr(attr::kBackgroundRef);
  }
  CJXQDFLR_StructureElement* const panel = reference ? reference->Get() : nullptr;
  return panel ? std::optional(Panel{panel, panel->GetAttr(attr::kColor)}) : std::nullopt;
}

bool IsKnownAbove(const CJXQDFLR_StructureElement& parent, const CJXQDFLR_StructureElement& panel) {
  const auto lies_on_panel = [&](const CJXQDFLR_StructureElement* element) {
    return element && element->GetAttr(attr::kBackgroundRef).Get() == &panel;
  };
  // Looks at the parent and one level above it; a missing grandparent counts as not lying on the
  // panel.
  return lies_on_panel(&parent) || lies_on_panel(parent.GetOwner());
}

bool SetBackgroundLink(CJXQDFLR_StructureElement& element, CJXQDFLR_StructureElement& panel,
                       Placement placement) {
  // kNone leaves the element untouched, and false tells the caller that no link was made.
  if (placement != Placement::kBackground && placement != Placement::kForeground) return false;
  element.SetAttr(placement == Placement::kBackground ? attr::kBackgroundRef : attr::kForegroundRef, &panel);
  return true;
}

void SetBackgroundColorAttr(CJXQDFLR_StructureElement& element, Argb color) {
  if (color != 0) element.SetAttr(attr::kBackgroundColor, color);
}

void ClearSiblingBackgroundRef(const CJXQDFLR_StructureElement& panel) {
  if (!panel.GetOwner()) return;
  const StructureSpan siblings = Children(*panel.GetOwner());
  const auto found = std::ranges::find_if(siblings, [&](const CJXQDFLR_StructureElement* sibling) {
    // Only the first sibling that refers to the panel loses its reference; the panel itself is
    // left out.
    return sibling != &panel && sibling->GetAttr(attr::kBackgroundRef).Get() == &panel;
  });
  if (found != siblings.end()) (*found)->RemoveAttr(attr::kBackgroundRef);
}

CJXQDFLR_IntRange GetContentOrderRange(const CJXQDFLR_StructureElement& element) {
  CJXQDFLR_IntRange painted;
  ForEachContentElement(element, [&](const CJXQDFLR_ContentElement& content) {
    // Negative indices are skipped so that they cannot stretch the range; without any others it
    // stays as constructed.
    if (content.GetPageObjectIndex() >= 0) painted.AddIndex(content.GetPageObjectIndex());
  });
  return painted;
}

CJXQDFLR_Rect BoxInsideBorders(const CJXQDFLR_StructureElement& cell) {
  constexpr float kThinnest = 0.5f;  // points
  const PerSide<float> borders = cell.GetAttr(attr::kBorderThickness);
  const auto width = [&](Side side) {
    // The test for NaN comes first because clamp would pass it on. Unknown borders count as 0.5
    // and wide ones are capped, so a wrong thickness cannot eat up the cell.
    return std::isnan(borders[side]) ? kThinnest : std::clamp(borders[side], kThinnest, thickest::kShortRule);
  };
  const CJXQDFLR_Rect box = BoxOf(cell);
  // A cell from 20 to 100 and 20 to 60 with unknown borders becomes 20.5 to 99.5 and 20.5 to 59.5.
  return {box.left + width(Side::Left), box.right - width(Side::Right), box.bottom + width(Side::Bottom),
          box.top - width(Side::Top)};
}

}  // namespace layout
