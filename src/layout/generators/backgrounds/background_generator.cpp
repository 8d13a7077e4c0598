/*
 * Splits a section into what lies under a ground, the ground itself and what lies above it, and
 * hands the three lists on to be emitted as layers. `Run` first looks for evidence of a ground: a
 * colour, then a filled region, then a majority of graphics. The evidence also chooses the
 * splitter, by colour, by kind or by order. Whatever the splitter returns then goes through
 * pattern absorption and sorting before it is emitted; a section without a stack is left
 * untouched.
 */
#include "layout/generators/backgrounds/background_generator.h"

#include <algorithm>

#include "layout/elements/element_factory.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/order/reading_order.h"
#include "layout/generators/backgrounds/background_layers.h"
#include "layout/generators/backgrounds/element_orders.h"
#include "layout/generators/backgrounds/ground_probes.h"
#include "layout/generators/backgrounds/guided_partition.h"
#include "layout/generators/backgrounds/layer_geometry.h"
#include "layout/generators/backgrounds/painting_classes.h"
#include "layout/generators/backgrounds/pattern_absorption.h"
#include "layout/generators/backgrounds/run_search.h"
#include "layout/generators/text/text_checks.h"

namespace layout {
namespace {

// Graphics alone, of which one fills the section: there is nothing to be told apart.
bool CoversSectionFrame(const CJXQDFLR_StructureElement& section, ElementSpan elements) {
  constexpr float kMargin = 0.1f, kWidestMargin = 3;
  const auto shows_text = [](const auto* element) { return ShowsText(*element); };
  // A lone element, or any text among them, keeps the section open to the search.
  if (elements.size() < 2 || std::ranges::any_of(elements, shows_text)) return false;
  const CJXQDFLR_Rect box = BoxOf(section);
  // The margin is a tenth of each side but at most 3 units: a section 20 high gives way by 2, one
  // 200 high by 3.
  const CJXQDFLR_Rect inner = box.Inflated(-std::min(kMargin * box.Width(), kWidestMargin),
                                           -std::min(kMargin * box.Height(), kWidestMargin));
  return std::ranges::any_of(elements, [&](const auto* element) { return BoxOf(*element).Contains(inner); });
}

// Graphics that fill their section, and draw neither a table nor a diagram.
std::optional<ElementStack> TakeWholeSectionAsLayer(ElementSpan elements, float cell) {
  constexpr double kLeastArea = 0.73f, kLeastInk = 0.82f;
  const CJXQDFLR_Rect page = elements.front()->GetRecognizeContext().GetPageRect();
  Coverage coverage;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (IsForeground(*element, GroundSearch::kBeforeColumns)) return std::nullopt;
    // Clipping to the page keeps what hangs over its edge out of both the covered area and the
    // common box.
    coverage.Add(BoxOf(*element).Intersection(page));
  }
  // A common box of 100 by 100 needs at least 7300 covered.
  if (kLeastArea * coverage.all.Area() > coverage.area) return std::nullopt;
  const std::optional<CJXQDFLR_PixelGrid> grid = MakeThumbnailGrid(coverage.all, cell);
  // Without a grid the ink test is skipped, but a grid that yields no profile counts as 0 and
  // refuses.
  if (grid && ComputeLayerColorProfile(*grid, elements).value_or(0) < kLeastInk) return std::nullopt;
  if (HasFewWideGaps(elements, cell) || IsMostlyGridMarked(elements, cell)) return std::nullopt;
  return ElementStack{.under = {}, .ground = {elements.begin(), elements.end()}, .above = {}};
}

std::optional<ElementStack> SplitByOrder(const Attempt& attempt) {
  const float cell = attempt.recipe.canvas->grid.cell;
  // Where the two orders conflict, the painting order is evidence of what covers what and must be
  // kept; otherwise the candidates may be rearranged to suit the search.
  const bool order_matters = ContentOrderConflictsWithReadingOrder(attempt.elements());
  const ElementSpan source = order_matters ? attempt.painted() : attempt.elements();
  ElementList elements(source.begin(), source.end());
  if (!order_matters) OrderCandidatesForBackground(elements, GroundSearch::kBeforeColumns);

  std::optional<ElementStack> stack = SplitBackgroundLayer(elements, cell, !order_matters);
  // Only when no run of elements can be split off may the whole section become the ground, with
  // nothing under or above it.
  if (!stack) stack = TakeWholeSectionAsLayer(elements, cell);
  if (stack && !order_matters) {
    // After rearranging, a place before the ground does not mean being painted beneath it, so
    // nothing may be reported as hidden: those elements join the content above.
    stack->above.insert(stack->above.end(), stack->under.begin(), stack->under.end());
    stack->under.clear();
  }
  return stack;
}

}  // namespace

bool CJXQDFLR_BackgroundGenerator::Run(Attempt& attempt) {
  const Argb color = ProbeBackgroundColor(attempt);
  const bool is_filled = color == 0 && IsFilledBackgroundRegion(attempt);
  // A colour of 0 means that none was found. The filled region is probed only then, and with
  // neither, just a section of mostly graphics goes on.
  if (color == 0 && !is_filled && !attempt.IsMostlyGraphics()) return false;

  const ElementSpan elements = attempt.elements();
  constexpr Editions kLeavesCoveredFrames = kFullOnly;
  // The lite edition goes on even where one graphic covers the whole frame.
  if (AreAllNotesWithPopup(elements) || IsMerelyDecoratedLine(attempt) ||
      (kLeavesCoveredFrames[attempt.edition()] && CoversSectionFrame(attempt.section, elements))) {
    return false;
  }
  // A colour takes precedence; `is_filled` can be true only without one.
  std::optional<ElementStack> stack = color != 0  ? SplitByColor(elements, color)
                                      : is_filled ? SplitByKind(elements)
                                                  : SplitByOrder(attempt);
  if (!stack) return false;
  AbsorbIntoPatternLayer(*stack, attempt.recipe.canvas->grid.cell);
  // Splitting by order may have rearranged and joined the lists, and absorption works on them too,
  // so painting order is restored last, just before the layers are made.
  for (ElementList* list : {&stack->under, &stack->ground, &stack->above}) SortInPaintingOrder(*list);
  return EmitGround(attempt, std::move(*stack), GroundSearch::kBeforeColumns, color);
}

}  // namespace layout
