/*
 * Looks up what is painted behind an element, or between a fill and its text, without changing the
 * tree. Two of the queries go by placement: they search the siblings of an element and of its
 * ancestors, or those of a line's section, for blocks marked as background that nearly contain the
 * box. The third goes by painting order and compares page object indices, then the colours of what
 * lies where fill and text overlap.
 */
#include "layout/textrun/decorations/grounds.h"

#include "layout/elements/ink/element_color.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

bool IsGround(const CJXQDFLR_StructureElement& element) {
  return HasCode(element, attr::kPlacement, Placement::kBackground);
}

}  // namespace

const CJXQDFLR_StructureElement* FindBackgroundBlock(const CJXQDFLR_StructureElement& element) {
  constexpr float kNearlyAll = 0.9f;
  // At each level a named ground is taken first, then a sibling that holds the box of that level.
  // A ground beside a near ancestor thus wins over a name set on a farther one.
  for (const CJXQDFLR_StructureElement* inner = &element; inner; inner = inner->GetOwner()) {
    if (const CJXQDFLR_StructureElement* named = inner->GetAttr(attr::kBackgroundRef).Get()) return named;
    if (!inner->GetOwner()) break;
    const CJXQDFLR_Rect box = BoxOf(*inner);
    for (const CJXQDFLR_StructureElement* sibling : Children(*inner->GetOwner())) {
      const bool may_be_ground = sibling != inner && (sibling->Is(StructureType::kFigure) ||
                                                      sibling->Is(StructureType::kDecoration));
      if (may_be_ground && IsGround(*sibling) && BoxOf(*sibling).NearlyContains(box, kNearlyAll))
        return sibling;
    }
  }
  return nullptr;
}

bool IsOverOtherColoredBackground(const CJXQDFLR_StructureElement& line, Argb color) {
  constexpr float kMargin = 6, kNearlyAll = 0.9f;
  const CJXQDFLR_StructureElement* section = FindAncestor(line, StructureType::kSection);
  if (!section || !section->GetOwner()) return false;
  const CJXQDFLR_Rect box = BoxOf(line);
  // Long lines are held to a stricter ratio, which leaves a margin of 6: a long side of 200 gives
  // 0.97, while one of 40 gives 0.9 instead of 0.85.
  const float ratio = std::max(1 - kMargin / box.LongSide(), kNearlyAll);
  return std::ranges::any_of(Children(*section->GetOwner()), [&](const CJXQDFLR_StructureElement* item) {
    if (item->Is(StructureType::kArtifacts) || item == &line || !IsGround(*item)) return false;
    const Argb* own = item->FindAttr(attr::kColor);
    return own && ColorsDiffer(*own, color) && BoxOf(*item).NearlyContains(box, ratio);
  });
}

bool IsPaintedOverBetween(ElementSpan fill, const CJXQDFLR_TextElement& text, Argb color,
                          StructureSpan blocks) {
  if (fill.empty() || !std::ranges::all_of(fill, [](const auto* element) { return element->IsPath(); }))
    return false;
  // What was painted after the fill's first element and before the text: for indices 3 and 7 these
  // are 4 to 6. Direct neighbours in that order have nothing between them.
  const CJXQDFLR_IntRange between{fill.front()->GetPageObjectIndex() + 1, text.GetPageObjectIndex()};
  const CJXQDFLR_Rect common = BoxOf(fill).Intersection(BoxOf(text));
  if (!between.HasLength() || common.IsInvalid()) return false;
  for (const CJXQDFLR_StructureElement* block : blocks) {
    if (!BoxOf(*block).Meets(common)) continue;
    for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*block)) {
      if (!between.ContainsValue(element->GetPageObjectIndex()) || !BoxOf(*element).Meets(common)) continue;
      const std::optional<Argb> own = GetElementColor(*element);
      if (own && ColorsDiffer(*own, color)) return true;
    }
  }
  return false;
}

}  // namespace layout
