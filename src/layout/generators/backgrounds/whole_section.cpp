// Recognises graphics without text that are one compact thing.

#include <algorithm>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/backgrounds/background2_generator.h"
#include "layout/generators/backgrounds/layer_geometry.h"
#include "layout/generators/backgrounds/painting_classes.h"
#include "layout/generators/layer_plan.h"

namespace layout::CJXQDFLR_Background2Generator {
namespace {

// The highest alpha that still counts as transparent: 15 does, 16 does not.
constexpr int kAlmostTransparent = 0x0F;

// No text. Only in a watermark some graphics may have been read as text.
bool HoldsOnlyGraphics(const CJXQDFLR_StructureElement& section, ElementSpan elements) {
  const auto is_text = [](const CJXQDFLR_ContentElement* element) {
    const ElementKind kind = element->GetKind();
    return kind == ElementKind::kText || kind == ElementKind::kFormula || kind == ElementKind::kChemFormula;
  };
  const auto has_parts = [](const CJXQDFLR_ContentElement* element) { return HasPathOrImageParts(*element); };
  if (std::ranges::any_of(elements, is_text)) return false;
  // Usually a single element with path or image parts is enough to refuse. With the decoration on
  // the section some may have them, but not all.
  return std::ranges::none_of(elements, has_parts) ||
         (HasWtmhDecoration(section) && !std::ranges::all_of(elements, has_parts));
}

// Rules that leave a gap from edge to edge are several things.
bool RulesHangTogether(ElementSpan elements) {
  constexpr size_t kMaxElements = 3000;
  constexpr float kClose = 5.5f;  // points
  const auto is_rule = [](const CJXQDFLR_ContentElement* element) {
    return element->IsImage() ? IsRuleOrDotElement(*element, /*need_color=*/true)
                              : PathElementIsRuleWithin(*element, /*strict=*/false);
  };
  // The question is put to rules alone. One element of another kind, or more than 3000 elements,
  // and the answer is yes without a look at the gaps.
  if (elements.size() > kMaxElements || !std::ranges::all_of(elements, is_rule)) return true;
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    CJXQDFLR_RangeList covered = ProjectBoxes(elements, axis);
    // Rules at heights 10 and 14 merge into one range here; rules at 10 and 20 stay two, and the
    // section is refused.
    covered.MergeCloserThan(kClose);
    return covered.Count() <= 1;
  });
}

// All content of the page but for what has been set aside.
ElementList ContentOfPage(const CJXQDFLR_StructureElement& root) {
  ElementList content(Content(root).begin(), Content(root).end());
  for (const CJXQDFLR_StructureElement* child : Children(root)) {
    // This skips artifacts directly below the root. Those deeper down come in with
    // GetContentElementsDeep.
    if (child->Is(StructureType::kArtifacts)) continue;
    const ElementList inner = GetContentElementsDeep(*child);
    content.insert(content.end(), inner.begin(), inner.end());
  }
  return content;
}

// A unit of the page's content, and no fragment cut out of a larger drawing.
bool SectionHoldsWholeContent(const Attempt& attempt, ElementSpan elements, const CJXQDFLR_PixelGrid& grid) {
  constexpr float kDense = 0.8f;
  const CJXQDFLR_StructureElement* const root = GetRootStructureElement(attempt.section);
  // These two answers need no look at the rest of the page: a single element can't be a fragment
  // of several, and gaps in the order that other content accounts for are no sign of a cut.
  if (elements.size() == 1 || GapsCoveredByContent(attempt.context(), CollectElementIndexRanges(elements)))
    return true;
  // A section without a profile counts as 0 and goes on to the comparison with the page.
  if (ComputeLayerColorProfile(grid, elements).value_or(0) >= kDense) return true;
  if (!root) return false;

  const ElementList content = ContentOfPage(*root);
  // With no more content on the page than in the section, equal numbers mean that the section is
  // all of it. Fewer on the page can happen because ContentOfPage leaves artifacts out.
  if (content.size() <= elements.size()) return content.size() == elements.size();
  const auto meets_section = [&](const auto* element) { return BoxOf(*element).Intersects(grid.rect); };
  // The numbers must agree exactly. If the section has 40 elements and 41 on the page meet its
  // rectangle, something foreign reaches in and the section is taken for a fragment.
  return std::ranges::count_if(content, meets_section) == std::ssize(elements);
}

// The limit is a twelfth of the whole, held between 6 and 10.5: a side of 60 gives 5, raised to 6;
// 96 gives 8; 240 gives 20, lowered to 10.5. Dots and rules pass at any length.
bool EveryElementSmallOrRule(ElementSpan elements) {
  constexpr float kShareOfWhole = 1 / 12.0f, kSmallestLimit = 6, kLargestLimit = 10.5f;
  const CJXQDFLR_Rect all = BoxOf(elements);
  const auto limit = [&](Axis axis) {
    const float side = all.IsEmpty() ? 0 : Along(all, axis).Length();
    return std::clamp(side * kShareOfWhole, kSmallestLimit, kLargestLimit);
  };
  return std::ranges::all_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    return (box.Width() < limit(Axis::X) && box.Height() < limit(Axis::Y)) || box.IsDotLike() ||
           box.IsRuleLike();
  });
}

// 0 when there is none worth keeping.
Argb CommonColor(ElementSpan elements) {
  const Argb color = GetElementsColor(elements, /*test_edges=*/true).value_or(0);
  // A colour with some alpha is kept as it is, and so is a fully transparent one if an element is
  // large. Among small things and rules, a transparent colour must be borne out by each element
  // below.
  if (color == 0 || pdf::AlphaOf(color) != 0 || !EveryElementSmallOrRule(elements)) return color;
  const bool all_transparent = std::ranges::all_of(elements, [](const CJXQDFLR_ContentElement* element) {
    const std::optional<Argb> own = GetElementColor(*element);
    // An element without a colour of its own speaks against a transparent whole.
    return own && (*own == 0 || pdf::AlphaOf(*own) <= kAlmostTransparent);
  });
  return all_transparent ? color : 0;
}

}  // namespace

// Every test comes before the plan is made, so a refusal there has not touched the recipe. At
// least one element is needed, because the first is read to tell a rule from a figure.
bool TryWholeBackground(Attempt& attempt) {
  const ElementSpan elements = attempt.elements();
  if (AreAllNotesWithPopup(elements) || !HoldsOnlyGraphics(attempt.section, elements) ||
      !RulesHangTogether(elements)) {
    return false;
  }
  const CJXQDFLR_PixelGrid& section_grid = attempt.recipe.canvas->grid;
  const std::optional<CJXQDFLR_PixelGrid> grid = MakeThumbnailGrid(section_grid.rect, section_grid.cell);
  // Without a thumbnail grid this test is left out and the section goes on as if it were whole.
  if (grid && !SectionHoldsWholeContent(attempt, elements, *grid)) return false;

  const CJXQDFLR_Rect box = BoxOf(attempt.section);
  // The shape is that of the whole section, while the kind is read from its first element.
  const bool is_rule = elements.front()->IsPath() && (box.IsRuleLike() || box.IsDotLike());
  LayerPlan plan(attempt);
  CJXQDFLR_SectRecipeLayer& ground =
      plan.AddSettled(elements, is_rule ? StructureType::kDecoration : StructureType::kFigure);
  ground.attributes.SetAttr(attr::kPlacement, Placement::kBackground);
  // A colour of 0 stands for none, and then the attribute stays unset.
  if (const Argb color = CommonColor(elements)) ground.attributes.SetAttr(attr::kColor, color);
  return plan.Apply();
}

}  // namespace layout::CJXQDFLR_Background2Generator
