// Finds backgrounds by painting order: opaque things with more content painted on them.

#include <algorithm>

#include "layout/elements/order/reading_order.h"
#include "layout/generators/backgrounds/background2_generator.h"
#include "layout/generators/backgrounds/background_layers.h"
#include "layout/generators/backgrounds/element_orders.h"
#include "layout/generators/backgrounds/ground_probes.h"
#include "layout/generators/backgrounds/painting_classes.h"
#include "layout/generators/backgrounds/pattern_absorption.h"
#include "layout/generators/backgrounds/run_search.h"

namespace layout::CJXQDFLR_Background2Generator {
namespace {

// Splits the elements at a ground, choosing between two orders. If the content order conflicts
// with the reading order, the painted order is searched as it is; otherwise a copy is sorted by
// kind first, so that the attempt's own list stays as it was.
std::optional<ElementStack> FindLayers(const Attempt& attempt) {
  const float cell = attempt.recipe.canvas->grid.cell;
  if (ContentOrderConflictsWithReadingOrder(attempt.elements())) {
    return SplitBackgroundRun(attempt.painted(), cell, /*sorted_by_kind=*/false);
  }
  ElementList elements(attempt.elements().begin(), attempt.elements().end());
  OrderCandidatesForBackground(elements, GroundSearch::kAfterColumns);
  std::optional<ElementStack> stack = SplitBackgroundRun(elements, cell, /*sorted_by_kind=*/true);
  // After sorting by kind, standing before the run does not mean being painted beneath it, so
  // these elements join the ones above. `under` is then empty and PreferOpaqueThingsOnRun does
  // nothing.
  if (stack) {
    stack->above.insert(stack->above.end(), stack->under.begin(), stack->under.end());
    stack->under.clear();
  }
  return stack;
}

// Opaque things on the run, with more content after them, are the ground of that content, and the run is one
// layer with it.
void PreferOpaqueThingsOnRun(ElementStack& stack) {
  if (stack.under.empty() || stack.ground.empty() || stack.above.empty()) return;
  const auto is_opaque_on_run = [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    return !element->IsRegion() &&
           std::ranges::any_of(
               stack.ground,
               [&](const CJXQDFLR_ContentElement* piece) { return NearlyCovers(BoxOf(*piece), box); }) &&
           !element->LetsContentShowThroughIn(box);
  };
  // stable_partition returns the elements that fail the test; if that is all of them, nothing
  // opaque lies on the run.
  const auto others = std::ranges::stable_partition(stack.under, is_opaque_on_run);
  if (others.size() == stack.under.size()) return;
  // `others` points into `under`, so its elements are copied before the erase, which leaves just
  // the new ground there.
  stack.above.insert(stack.above.end(), stack.ground.begin(), stack.ground.end());
  stack.above.insert(stack.above.end(), others.begin(), others.end());
  SortInPaintingOrder(stack.above);
  stack.under.erase(others.begin(), others.end());
  stack.ground = std::exchange(stack.under, {});
}

// A drawing and a picture side by side are no ground of what only partly lies on them.
bool AreTwoThingsBeside(const CJXQDFLR_StructureElement& section, ElementSpan ground) {
  // The two areas are added and their overlap taken off once: 50 and 40 with an overlap of 10
  // cover 80, less than 0.9 of a section of 100, so they count as beside each other.
  constexpr double kNearlyAll = 0.9f;
  if (ground.size() != 2 || ground[0]->GetKind() == ground[1]->GetKind()) return false;
  const CJXQDFLR_Rect first = BoxOf(*ground[0]), second = BoxOf(*ground[1]);
  return kNearlyAll * BoxOf(section).Area() >
         first.Area() + second.Area() - first.Intersection(second).Area();
}

}  // namespace

bool TryLayeredBackground(Attempt& attempt) {
  if (AreAllNotesWithPopup(attempt.elements()) || IsMerelyDecoratedLine(attempt)) return false;
  std::optional<ElementStack> stack = FindLayers(attempt);
  if (!stack) return false;
  AbsorbIntoPatternLayer(*stack, attempt.recipe.canvas->grid.cell);
  // FindLayers and AbsorbIntoPatternLayer append at the end of lists, so painting order has to be
  // restored before the layers are used further.
  for (ElementList* list : {&stack->under, &stack->ground, &stack->above}) SortInPaintingOrder(*list);
  PreferOpaqueThingsOnRun(*stack);
  if (attempt.context().options.reduced_analysis && AreTwoThingsBeside(attempt.section, stack->ground)) {
    return false;
  }
  return EmitGround(attempt, std::move(*stack), GroundSearch::kAfterColumns);
}

}  // namespace layout::CJXQDFLR_Background2Generator
