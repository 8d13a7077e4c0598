/*
 * Looks for the panel under a text block by climbing from the block's element through its owners.
 * At each level a reference stored on the element wins; otherwise the siblings are tried in tree
 * order, first by kind, then by shape, then by how they cover the lines. The first one that passes
 * ends the search. Nearly all tests of cover compare ranges across the lines, so a panel need not
 * reach along their full length.
 */
#include "layout/paragraph/background_box.h"

#include <algorithm>

#include "layout/elements/element_access.h"

namespace layout {
namespace {

using Block = CJXQDFLR_TextBlockProcessorState;

bool IsPlacedBehindOrBefore(const CJXQDFLR_StructureElement& element) {
  return HasCode(element, attr::kPlacement, Placement::kBackground) ||
         HasCode(element, attr::kPlacement, Placement::kForeground);
}

// The editions differ in what they accept. Lite takes figures and decorations alike, if they are
// placed behind or before the text or have a decoration other than kNone. Elsewhere a figure
// counts by its placement alone, and a decoration only by the four kinds listed at the end.
bool IsBackgroundCandidate(const CJXQDFLR_StructureElement& element, Edition edition) {
  const bool is_figure = element.Is(StructureType::kFigure),
             is_decoration = element.Is(StructureType::kDecoration);
  if (edition == Edition::Lite) {
    return (is_figure || is_decoration) &&
           (IsPlacedBehindOrBefore(element) || !HasCode(element, attr::kDecoration, Decoration::kNone));
  }
  if (is_figure) return IsPlacedBehindOrBefore(element);
  const Decoration kind = element.GetAttr(attr::kDecoration);
  return is_decoration && (kind == Decoration::kNone || kind == Decoration::kAxisChart ||
                           kind == Decoration::kFlowChart || kind == Decoration::kPieChart);
}

// Neither a rule nor a dot.
bool IsBoxLike(const CJXQDFLR_Rect& box) {
  constexpr float kDot = 5.25f;  // points
  if (box.IsInvalid() || box.IsRuleLike()) return false;
  const CJXQDFLR_Segment diagonal{{box.left, box.top}, {box.right, box.bottom}};
  // A box with a long side of 5.25 points or more passes whatever its diagonal; a smaller one
  // needs a diagonal that counts as a line.
  return diagonal.IsHorizontalLine() || diagonal.IsVerticalLine() || box.LongSide() >= kDot;
}

// Whether a panel, or a group around it, lies on another one, as do the cells of a coloured table.
bool IsOverBackgroundBox(const CJXQDFLR_StructureElement& panel) {
  constexpr float kCovered = 0.9f;
  constexpr size_t kMaxSiblings = 30;
  for (const CJXQDFLR_StructureElement* element = &panel;
       element->Is(StructureType::kFigure) || element->Is(StructureType::kGroup);
       element = element->GetOwner()) {
    const CJXQDFLR_StructureElement* parent = element->GetOwner();
    if (!parent) return false;
    const StructureSpan siblings = Children(*parent);
    // A group whose parent has more than 30 children ends the climb with a no, before its siblings
    // are compared. A figure is compared however many siblings it has.
    if (element->Is(StructureType::kGroup) && siblings.size() > kMaxSiblings) return false;
    const CJXQDFLR_Rect box = BoxOf(*element);
    const bool lies_on_one = std::ranges::any_of(siblings, [&](const CJXQDFLR_StructureElement* sibling) {
      return sibling != element && sibling->Is(StructureType::kFigure) &&
             (IsPlacedBehindOrBefore(*sibling) || !HasCode(*sibling, attr::kDecoration, Decoration::kNone)) &&
             BoxOf(*sibling).NearlyContains(box, kCovered);
    });
    if (lies_on_one) return true;
  }
  return false;
}

// The lines in groups with wide gaps between them: just one of the groups meets the panel, and lies on it.
bool HoldsOneGroup(const Block& block, const CJXQDFLR_FloatRange& panel) {
  constexpr float kWideGap = 2;  // in line heights
  int meeting = 0, contained = 0;
  CJXQDFLR_FloatRange group;
  for (int i = 0; i < block.StateGetItemCount(); ++i) {
    group.Union(block.frame.Across(block.lines[i]->bbox));
    // A group closes at the last line or before a wide gap: with a mean line height of 10, a gap
    // of 25 closes it and one of 15 does not.
    const bool is_last = i + 1 == block.StateGetItemCount() ||
                         block.LineGapBefore(i + 1) > kWideGap * block.block_mean_line_height;
    if (!is_last) continue;
    meeting += panel.Intersects(group);
    contained += panel.Contains(group);
    group = {};
  }
  // Touching a second group is enough to fail, even where the first lies fully on the panel.
  return meeting == 1 && contained == 1;
}

bool IsBlockOnBox(const Block& block, const CJXQDFLR_StructureElement& panel) {
  constexpr float kWholePage = 0.9f;
  constexpr float kMaxLines = 0.72f;
  constexpr float kSmall = 20;  // points
  const CJXQDFLR_Rect box = BoxOf(panel), page = block.context->GetPageRect();
  // Both sides must pass 90% of the page. A band over the full width but half the height is still
  // a possible panel.
  if (box.Width() > kWholePage * page.Width() && box.Height() > kWholePage * page.Height()) return false;

  const CJXQDFLR_FloatRange across = block.frame.Across(box);
  const auto is_on_box = [&](const auto& line) { return across.Contains(block.frame.Across(line->bbox)); };
  const int most = static_cast<int>(kMaxLines * static_cast<float>(block.StateGetItemCount()));
  const bool holds_lines = across.Contains(block.frame.Across(block.block_rect)) ||
                           std::ranges::count_if(block.lines, is_on_box) > most ||
                           HoldsOneGroup(block, across);
  // The costly question last.
  return holds_lines && !(box.ShortSide() > kSmall && IsOverBackgroundBox(panel));
}

}  // namespace

CJXQDFLR_StructureElement* FindBackgroundElement(const Block& block) {
  for (CJXQDFLR_StructureElement* element = block.element; element; element = element->GetOwner()) {
    if (CJXQDFLR_StructureElement* ground = element->GetAttr(attr::kBackgroundRef).Get()) return ground;
    if (CJXQDFLR_StructureElement* frame = element->GetAttr(attr::kForegroundRef).Get()) return frame;
    // The topmost element has no siblings to try, but its own references were still read above.
    if (!element->GetOwner()) break;
    for (CJXQDFLR_StructureElement* sibling : Children(*element->GetOwner())) {
      if (sibling == element || !IsBackgroundCandidate(*sibling, block.edition())) continue;
      const bool is_box = block.edition() == Edition::Lite || IsBoxLike(BoxOf(*sibling));
      if (is_box && IsBlockOnBox(block, *sibling)) return sibling;
    }
  }
  return nullptr;
}

}  // namespace layout
