/*
 * Links parts of the page's tree to the panel that lies behind them and notes its colour. Run
 * looks first for the panel of the page itself and then walks down the tree. Cells and frames
 * search among what lies below them, sections among their siblings. Each search begins with a link
 * that is known already, so the order of the walk matters: what is linked earlier answers for what
 * comes later. The pieces of a panel are kept in the step's state and used again for every element
 * compared with it.
 */
#include "layout/processors/backgrounds/background_processor.h"

#include <algorithm>

#include "layout/elements/element_access.h"

namespace layout {
namespace {

bool IsNoContent(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kArtifacts) || element.Is(StructureType::kRulings);
}

// The panel of a table is not that of the page, however large the table is.
bool IsPanelOfTableIn(const CJXQDFLR_StructureElement& group, const CJXQDFLR_StructureElement& panel) {
  return std::ranges::any_of(Children(group), [&](const CJXQDFLR_StructureElement* child) {
    if (!child->Is(StructureType::kTable)) return false;
    // The table may be linked to the panel already; if not, the panel is measured against the
    // table's own box.
    const std::optional<Panel> known = GetBackgroundOf(*child);
    return (known && known->element == &panel) || IsBackgroundSection(panel, BoxOf(*child));
  });
}

bool IsPaintedBefore(const CJXQDFLR_StructureElement& first, const CJXQDFLR_StructureElement& next) {
  return GetContentOrderRange(first).Less(GetContentOrderRange(next));
}

// `other` covers the section: it may itself be a panel, or a group with one.
std::optional<Panel> PanelOfSibling(CJXQDFLR_StructureElement& other,
                                    const CJXQDFLR_StructureElement& section) {
  const CJXQDFLR_Rect own_box = BoxOf(other), box = BoxOf(section);
  // A sibling that is itself a panel is taken whatever the painting order. A panel inside a group
  // counts only if the whole group was painted before the section.
  if (IsBackgroundSection(other, own_box)) return PanelWithColor(other, own_box);
  CJXQDFLR_StructureElement* const child = FindBackgroundChild(other, box);
  if (!child || !IsPaintedBefore(other, section)) return std::nullopt;
  return PanelWithColor(*child, box);
}

}  // namespace

Status CJXQDFLR_BackgroundProcessor::Run(IJXQDFLR_CallBack* callback) {
  CJXQDFLR_StructureElement* const root = context().result_root;
  if (!root) return kFinished;
  return RunStages(state_->cursor, {[&] { FindElementBackground(*root); }, [&] { WalkStructureTree(*root); }},
                   callback);
}

// A table comes before its rows and cells, which may learn of their panel from it.
void CJXQDFLR_BackgroundProcessor::WalkStructureTree(CJXQDFLR_StructureElement& element) {
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    // The whole branch is passed over, not just this element.
    if (IsNoContent(*child)) continue;
    switch (child->GetType()) {
      case StructureType::kSection:
        FindSiblingBackground(*child);
        break;
      case StructureType::kTable:
        ProcessTableBackground(*child);
        break;
      case StructureType::kTableHeaderCell:
      case StructureType::kTableCell:
      case StructureType::kFrame:
        FindElementBackground(*child);
        break;
      default:
        break;
    }
    // The element's own search is over before its children are visited. Types without a search are
    // still descended into.
    WalkStructureTree(*child);
  }
}

const PanelPieces& CJXQDFLR_BackgroundProcessor::PiecesOf(const CJXQDFLR_StructureElement& panel) {
  // The pieces are worked out only on the first request. References stay valid when more panels
  // are added, since a std::map does not move its entries; the keys are addresses, so the panels
  // must outlive the map.
  return state_->panels.try_emplace(&panel, panel).first->second;
}

bool CJXQDFLR_BackgroundProcessor::Link(CJXQDFLR_StructureElement& element, const Panel& panel) {
  return SetBackgroundLink(element, *panel.element,
                           ClassifyBackgroundLink(element, PiecesOf(*panel.element)));
}

std::optional<Argb> CJXQDFLR_BackgroundProcessor::LinkToOwnPanel(CJXQDFLR_StructureElement& element,
                                                                 const Panel& panel) {
  // If the link is refused, neither the colour nor the panel's reference to a sibling is touched.
  if (!Link(element, panel)) return std::nullopt;
  SetBackgroundColorAttr(element, panel.color);
  ClearSiblingBackgroundRef(*panel.element);
  return panel.color;
}

std::optional<Argb> CJXQDFLR_BackgroundProcessor::FindElementBackground(CJXQDFLR_StructureElement& element) {
  if (const std::optional<Panel> known = GetBackgroundOf(element)) {
    SetBackgroundColorAttr(element, known->color);
    return known->color;
  }
  const bool is_page = &element == context().result_root;
  const CJXQDFLR_Rect area = is_page ? context().GetPageRect() : BoxInsideBorders(element);
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    if (IsNoContent(*child)) continue;
    CJXQDFLR_StructureElement* const panel =
        IsBackgroundSection(*child, area) ? child : FindBackgroundChild(*child, area);
    // For the page, a panel found deeper in a child is skipped when it belongs to a table there,
    // and the search goes on. A child that is itself the panel is not asked about this.
    if (!panel || (is_page && panel != child && IsPanelOfTableIn(*child, *panel))) continue;
    // The first panel found ends the search, even when the link to it is refused.
    return LinkToOwnPanel(element, PanelWithColor(*panel, area));
  }
  return std::nullopt;
}

void CJXQDFLR_BackgroundProcessor::FindSiblingBackground(CJXQDFLR_StructureElement& section) {
  constexpr float kNearlyAll = 0.9f;
  if (const std::optional<Panel> known = GetBackgroundOf(section)) {
    SetBackgroundColorAttr(section, known->color);
    return;
  }
  const CJXQDFLR_StructureElement* const parent = section.GetOwner();
  if (!parent) return;
  const CJXQDFLR_Rect box = BoxOf(section);
  for (CJXQDFLR_StructureElement* sibling : Children(*parent)) {
    if (sibling == &section || sibling->Is(StructureType::kArtifacts)) continue;
    const CJXQDFLR_Rect sibling_box = BoxOf(*sibling);
    // Only a sibling that covers nearly all of the section can lie behind it.
    if (!sibling_box.NearlyContains(box, kNearlyAll)) continue;
    const std::optional<Panel> panel = PanelOfSibling(*sibling, section);
    if (!panel) continue;
    // A panel much larger than the section says little about the section's own ground.
    if (!IsKnownAbove(*parent, *panel->element) && Link(section, *panel) &&
        box.NearlyContains(sibling_box, kNearlyAll)) {
      SetBackgroundColorAttr(section, panel->color);
    }
    // The first sibling with a panel decides, even if the panel is known further up or the link is
    // refused.
    return;
  }
}

}  // namespace layout
