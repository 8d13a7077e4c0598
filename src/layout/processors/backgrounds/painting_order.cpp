/*
 * Tells from the painting order and the ink whether a panel lies behind an element or covers it.
 * PanelPieces sorts the panel's content once and finds the pieces near a box through a grid.
 * ClassifyBackgroundLink asks for each content element whether a later piece hides it, and then
 * whether the hidden content still shows through. The search draws on the work budget of the
 * context; once that is used up, nothing more counts as hidden.
 */
#include "layout/processors/backgrounds/painting_order.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

ElementList PiecesOf(const CJXQDFLR_StructureElement& panel) {
  ElementList pieces = GetContentElementsDeep(panel);
  SortInPaintingOrder(pieces);
  return pieces;
}

// `piece` is painted later than `content`.
bool PieceHides(const CJXQDFLR_ContentElement& piece, const CJXQDFLR_ContentElement& content) {
  constexpr float kLeastShare = 0.33f, kShareOfCharacter = 0.5f;
  const CJXQDFLR_Rect box = BoxOf(content), common = box.Intersection(BoxOf(piece));
  // Less than a third of the content covered does not count as hiding. The negated comparison also
  // turns away an area that is not a number.
  if (common.IsInvalid() || !(common.Area() >= kLeastShare * box.Area())) return false;
  const CJXQDFLR_TextElement* text = AsTextElement(&content);
  return (!text || text->FindCharRangeInRect(common, kShareOfCharacter)) &&
         !piece.LetsContentShowThroughIn(box);
}

bool PanelHides(const PanelPieces& panel, const CJXQDFLR_ContentElement& content) {
  const int index = content.GetPageObjectIndex();
  base::WorkBudget& budget = content.GetRecognizeContext().budget;
  // Most panels are painted before all that lies on them.
  if (panel.all().back()->GetPageObjectIndex() <= index || budget.IsExhausted()) return false;
  // Only pieces whose boxes meet the content are looked at, and each of them is charged to the
  // budget.
  const ElementList near = panel.Meeting(BoxOf(content));
  budget.Spend(std::ssize(near));
  return std::ranges::any_of(near, [&](const CJXQDFLR_ContentElement* piece) {
    return piece->GetPageObjectIndex() > index && PieceHides(*piece, content);
  });
}

// All of the content lies beneath the panel, within `hidden`.
bool ShowsThrough(const PanelPieces& panel, const CJXQDFLR_Rect& hidden) {
  constexpr Argb kLeastCoveringAlpha = 210;
  const Argb color = panel.panel().GetAttr(attr::kColor);
  // A panel at half opacity has an alpha near 128, below 210, so what lies beneath it counts as
  // visible. Colour 0 means that none is known and decides nothing.
  if (color != 0 && color >> 24 < kLeastCoveringAlpha) return true;
  if (std::ranges::none_of(panel.all(), &CJXQDFLR_ContentElement::IsNormalBlend)) return true;
  if (hidden.IsInvalid()) return false;

  bool has_graphics = false;
  for (const CJXQDFLR_ContentElement* piece : panel.all()) {
    if (piece->IsText() || BoxOf(*piece).IsInvalid()) continue;
    if (!ElementShowsNoInk(*piece, hidden)) return false;
    has_graphics = true;
  }
  // Text pieces are skipped above, so a panel made of text alone does not count as letting content
  // through.
  return has_graphics;
}

}  // namespace

// The grid is built from the sorted pieces and returns indices into them, so pieces_ must be
// declared before grid_ and not be reordered later.
PanelPieces::PanelPieces(const CJXQDFLR_StructureElement& panel)
    : panel_(panel), pieces_(PiecesOf(panel)), grid_(BoxesOf(pieces_)) {}

ElementList PanelPieces::Meeting(const CJXQDFLR_Rect& box) const {
  ElementList meeting;
  for (const int index : grid_.Meeting(box)) meeting.push_back(pieces_[index]);
  return meeting;
}

Placement ClassifyBackgroundLink(const CJXQDFLR_StructureElement& element, const PanelPieces& panel) {
  if (!FirstPainted(element)) return Placement::kBackground;
  // This return also guards PanelHides, which reads the last piece without a check.
  if (panel.all().empty()) return Placement::kNone;

  const CJXQDFLR_StructureElement* const artifacts = FindArtifactGroup(element.GetRecognizeContext());
  ElementList hidden;
  bool all_hidden = true;
  ForEachContentElement(element, [&](CJXQDFLR_ContentElement& content) {
    const auto is_apart = [&](const CJXQDFLR_StructureElement& above) {
      return &above == &panel.panel() || &above == artifacts;
    };
    // Content inside the panel itself or among the artifacts does not stand on the panel and has
    // no say.
    if (FindAncestorIf(content, is_apart)) return;
    if (PanelHides(panel, content)) {
      hidden.push_back(&content);
    } else {
      all_hidden = false;
    }
  });
  if (hidden.empty()) return Placement::kBackground;

  const CJXQDFLR_Rect hidden_box = BoxOf(hidden);
  if (all_hidden) return ShowsThrough(panel, hidden_box) ? Placement::kBackground : Placement::kForeground;
  const auto is_clear = [&](const auto* piece) { return piece->LetsContentShowThroughIn(hidden_box); };
  // When only part is hidden, each piece must let the hidden area show through; a single one that
  // does not gives kNone.
  return std::ranges::all_of(panel.all(), is_clear) ? Placement::kBackground : Placement::kNone;
}

}  // namespace layout
