/*
 * Rates one block of a page as its possible title. The score starts as the block's largest type
 * size and is then raised or lowered for place, wider neighbours, emphasis and content, each step
 * with a short reason. Two steps take off a share of the value reached so far, so moving a step
 * past them changes the result.
 */
#include "layout/processors/headings/heading_score.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/verdicts.h"

namespace layout {
namespace {

// A wider paragraph above or below. Under a line of larger type the title is the smaller one.
float PointsForNeighbour(const HeadingBlock& block, const HeadingBlock& neighbour) {
  constexpr float kWider = 2.5f;  // in type sizes, at both ends
  constexpr float kPoints = 1, kPointsUnderLarger = 2;
  const CJXQDFLR_FloatRange inner = block.box.Horizontal(), outer = neighbour.box.Horizontal();
  const float least = kWider * block.text.largest_size;
  // With 12 point type the neighbour must reach more than 30 points further at both ends.
  if (neighbour.direction != block.direction || !(inner.lo - outer.lo > least) ||
      !(outer.hi - inner.hi > least)) {
    return 0;
  }
  return neighbour.text.largest_size > block.text.largest_size ? kPointsUnderLarger : kPoints;
}

}  // namespace

float ScoreHeadingCandidate(const HeadingPage& page, int index, bool is_likely) {
  const HeadingBlock& block = page.blocks[index];
  if (!block.IsTextBlock() || !page.sections_box.HasArea() || block.box.IsInvalid()) return 0;
  NoteSubject(page.context, *block.element);
  Score score(page.context);
  score.Add(block.text.largest_size, "type size");

  if (block.box.Intersects(page.head_exclusion_region)) {
    // Takes off 35 percent, but 1.5 at least: 20 becomes 13, and 4 becomes 2.5.
    constexpr float kKept = 0.65f, kLeast = 1.5f;
    score.Add(std::min(-kLeast, (kKept - 1) * score.value()), "in the head of the page");
  }
  if (is_likely) score.Add(1.5f, "where titles stand");
  if (block.box.Horizontal().ContainsValue(page.sections_box.Horizontal().Center())) {
    score.Add(0.5f, "centred");
    // Both neighbours can count, so a centred title between two wider blocks of larger type gains
    // 4.
    for (const int neighbour : {index - 1, index + 1}) {
      if (neighbour < 0 || neighbour >= std::ssize(page.blocks)) continue;
      if (const float points = PointsForNeighbour(block, page.blocks[neighbour]); points > 0) {
        score.Add(points, "beside a wider block");
      }
    }
  }
  if (block.IsBold()) score.Add(1, "bold");
  const bool has_formula = block.element->Is(StructureType::kFormula) ||
                           !CollectDescendants(*block.element, StructureType::kFormula).empty();
  // Takes off a quarter, but 3 at least: 20 becomes 15, 8 becomes 5, and a value below 3 turns
  // negative.
  if (has_formula) score.Add(-std::max(0.25f * score.value(), 3.0f), "holds a formula");
  if (HasCode(*block.element, attr::kLineAlignment, LineAlignment::kCentre)) score.Add(1.5f, "centred lines");
  if (!block.element->Is(StructureType::kParagraph) &&
      HasCode(*block.element, attr::kLRMode, LRMode::kDetected)) {
    score.Add(1.5f, "detected as a heading");
  }
  return score.value();
}

}  // namespace layout
