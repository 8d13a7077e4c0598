// Finds the colours of decorations, and drops those that can't be seen.

#include <unordered_set>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/decorations/decoration_steps.h"
#include "layout/textrun/decorations/grounds.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Strokes that are drawn one by one have the colour that all of them have.
std::optional<Argb> ColorOfStrokes(const ElementList& strokes) {
  // The strokes are measured together first. Only if that gives no colour are they measured one by
  // one, and then a single stroke without a colour leaves the whole without one.
  if (const std::optional<Argb> color = GetElementsColor(strokes, /*test_edges=*/false)) return color;
  Argb lowest = 0xFFFFFFFF, highest = 0;
  for (const CJXQDFLR_ContentElement* stroke : strokes) {
    const std::optional<Argb> color = GetElementColor(*stroke);
    if (!color) return std::nullopt;
    // Colours are compared as plain numbers, so the two ends of the range stand for all strokes.
    // If even these don't differ noticeably, the lowest is taken for all.
    lowest = std::min(lowest, *color);
    highest = std::max(highest, *color);
  }
  return strokes.empty() || ColorsDiffer(lowest, highest) ? std::nullopt : std::optional(lowest);
}

// Fills that already have such a colour hardly show.
bool HasStrongOrNoColor(const Element& fill) {
  // The top byte is the opacity: 44 of 255 is still faint, 45 is strong. A value of 0 counts as no
  // colour, not as a faint one.
  constexpr Argb kFaint = 44;
  const Argb color = fill.GetAttr(attr::kColor);
  return color == 0 || color >> 24 > kFaint;
}

bool IsPaintedArea(const CJXQDFLR_ContentElement* element) {
  const auto* path = AsPathElement(element);
  // A path that is neither filled nor stroked passes as well; one that is only stroked does not.
  return path && (path->IsFilledPath() || !path->IsStrokedPath()) && path->GetPartCounts().straight > 0;
}

}  // namespace

void AssignDecorationColors(const StructureList& decorations) {
  for (Element* decoration : decorations) {
    if (!IsLineDecoration(*decoration)) continue;
    // Without a common colour the attribute stays as it was.
    if (const auto color = ColorOfStrokes(GetContentElementsDeep(*decoration)))
      decoration->SetAttr(attr::kColor, *color);
  }
}

void AssignDecorationColors(DecoratedLine& line) { AssignDecorationColors(line.candidates); }

// Two fills on one place, as of a highlight that was drawn twice, show one colour together.
void ShareColorOfOverlappingFills(DecoratedLine& line) {
  constexpr float kNearlyAll = 0.9f, kMargin = 0.15f;
  struct Fill {
    Element* element;
    CJXQDFLR_Rect box;
    bool is_done = false;
  };
  std::vector<Fill> fills;
  for (Element* candidate : line.candidates) {
    if (IsFill(*candidate)) fills.push_back({candidate, BoxOf(*candidate, Measure::kFontClipped)});
  }
  for (size_t i = 0; i < fills.size(); ++i) {
    const Fill& first = fills[i];
    // A faint fill can't start a group, but it can join one below.
    if (first.is_done || !HasStrongOrNoColor(*first.element)) continue;
    ElementList content = GetContentElementsDeep(*first.element);
    CJXQDFLR_Rect common = first.box;
    std::vector<size_t> group;
    for (size_t j = 0; j < fills.size(); ++j) {
      const Fill& other = fills[j];
      // Each must nearly contain the other. A small fill inside a large one is thus not on the
      // same place.
      if (j == i || other.is_done || !first.box.NearlyContains(other.box, kNearlyAll) ||
          !other.box.NearlyContains(first.box, kNearlyAll)) {
        continue;
      }
      if (!common.IsEmpty()) common.Intersect(other.box);
      // Joins before its strength is tested: a faint fill gets the shared colour, though its
      // content has no part in finding it.
      group.push_back(j);
      if (!HasStrongOrNoColor(*other.element)) continue;
      const ElementList added = GetContentElementsDeep(*other.element);
      Append(content, added);
    }
    if (group.empty()) continue;
    group.push_back(i);
    std::optional<Argb> color;
    if (std::ranges::any_of(content, IsPaintedArea) && common.HasArea()) {
      // Leaves out the edges, where the fills may not quite cover each other: of a common area of
      // 100 by 10, the inner 70 by 7 is rendered.
      const CJXQDFLR_Rect inner = common.Inflated(-kMargin * common.Width(), -kMargin * common.Height());
      color = GetElementsColorByRendering(content, inner, /*test_edges=*/false);
    }
    for (const size_t member : group) {
      fills[member].is_done = true;
      if (color) {
        fills[member].element->SetAttr(attr::kColor, *color);
      } else {
        // Members of a group must not keep different colours, so without a shared one they all
        // lose theirs.
        fills[member].element->RemoveAttr(attr::kColor);
      }
    }
  }
}

// A white stroke on white paper is none. On a fill it can be seen.
void DemoteInvisibleDecorations(DecoratedLine& line) {
  StructureList white;
  for (Element* candidate : line.candidates) {
    if (!IsLineDecoration(*candidate) || BoxOf(*candidate).IsEmpty()) continue;
    std::optional<Argb> color = candidate->GetAttr(attr::kColor);
    // The content is measured only where no colour was stored. That makes this step depend on
    // AssignDecorationColors, which runs before it.
    if (!candidate->HasAttr(attr::kColor))
      color = GetElementsColor(GetContentElementsDeep(*candidate), /*test_edges=*/true);
    if (color && *color != 0 && !ColorsDiffer(*color, kWhite)) white.push_back(candidate);
  }
  const Element* owner = line.element().GetOwner();
  if (white.empty() || !owner) return;
  // On a ground that is not white, or whose colour is unknown, a white stroke may show, so nothing
  // is demoted.
  if (const Element* ground = FindBackgroundBlock(*owner)) {
    const Argb color = ground->GetAttr(attr::kColor);
    if (color == 0 || ColorsDiffer(color, kWhite)) return;
  }
  // Collected before the loop below gives out kSolid, which itself counts as a fill. Otherwise one
  // demoted stroke could keep another that crosses it from being demoted.
  std::vector<CJXQDFLR_Rect> fills;
  for (const Element* candidate : line.candidates) {
    if (IsFill(*candidate)) fills.push_back(BoxOf(*candidate));
  }
  for (Element* stroke : white) {
    const CJXQDFLR_Rect box = BoxOf(*stroke);
    if (std::ranges::any_of(fills, [&](const CJXQDFLR_Rect& fill) { return fill.Intersects(box); })) continue;
    stroke->SetAttr(attr::kDecoration, Decoration::kSolid);
    stroke->RemoveAttr(attr::kColor);
  }
}

}  // namespace layout
