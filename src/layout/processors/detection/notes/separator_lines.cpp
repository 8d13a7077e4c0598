/*
 * Finds the short rules that part footnotes from the text and, from the highest of them, sorts the
 * page's elements into footnote candidates. Flat strokes are found on a raster, thinned out by
 * position, and only then given back the elements that draw them, whose exact boxes must pass a
 * last test of shape and surroundings. CollectFootnoteCandidates runs both halves, the search
 * first and the division after it.
 */
#include "layout/processors/detection/notes/separator_lines.h"

#include <algorithm>
#include <unordered_set>

#include "layout/processors/detection/claim.h"
#include "layout/processors/detection/notes/notes.h"
#include "layout/processors/detection/notes/strokes.h"

namespace layout {
namespace {

// One success in either order is enough here; the stacks in SelectSeparatorRects ask for both.
bool CoverEachOther(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b, float ratio) {
  return FloatRangesOverlapByRatio(a, b, ratio) || FloatRangesOverlapByRatio(b, a, ratio);
}

// Rules above each other, from the same place to the same place, belong to tables and frames; a separator
// stands alone, and low on the page.
std::vector<CJXQDFLR_Rect> SelectSeparatorRects(std::span<const CJXQDFLR_Rect> rules, float highest) {
  constexpr float kInBand = 0.4f;
  CJXQDFLR_RangeList bands;
  for (const CJXQDFLR_Rect& rule : rules) bands.InsertRange(rule.Horizontal());
  std::vector<CJXQDFLR_Rect> selected;
  for (const CJXQDFLR_FloatRange& band : bands) {
    std::vector<std::vector<CJXQDFLR_Rect>> stacks;
    std::vector<CJXQDFLR_Rect> own;
    std::ranges::copy_if(rules, std::back_inserter(own), [&](const CJXQDFLR_Rect& rule) {
      return CoverEachOther(band, rule.Horizontal(), kInBand);
    });
    std::ranges::stable_sort(own, std::greater(), &CJXQDFLR_Rect::top);
    for (const CJXQDFLR_Rect& rule : own) {
      // Comparing with the first rule of a stack, not the last, keeps small shifts from adding up
      // down a table.
      const auto stack = std::ranges::find_if(stacks, [&](const auto& each) {
        const CJXQDFLR_FloatRange first = each.front().Horizontal();
        return FloatRangesOverlapByRatio(first, rule.Horizontal(), kNearlyAll) &&
               FloatRangesOverlapByRatio(rule.Horizontal(), first, kNearlyAll);
      });
      if (stack == stacks.end()) {
        stacks.push_back({rule});
      } else {
        stack->push_back(rule);
      }
    }
    for (const auto& stack : stacks) {
      // The height counts only after stacking: a rule above the limit still disqualifies one below
      // it that has the same ends.
      if (stack.size() == 1 && stack.front().top <= highest) selected.push_back(stack.front());
    }
  }
  return selected;
}

// The element draws the stroke, or part of it, or stands just above or below it. The small asterisk of a note
// does so too: with it the line would be too high.
bool BelongsToStroke(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& stroke, float cell) {
  constexpr float kMost = 0.7f, kReach = 2.75f;
  if (stroke.NearlyContains(box, kMost) || box.NearlyContains(stroke, kMost)) return true;
  // Positive only when the two lie apart: for a stroke from 100 to 101 and a box from 102 to 103
  // it is 1. Boxes that share some height can join through the containment test alone.
  const float gap = std::max(box.bottom - stroke.top, stroke.bottom - box.top);
  return gap > 0 && gap < kReach * cell && box.United(stroke).Height() <= kClose &&
         CoverEachOther(box.Horizontal(), stroke.Horizontal(), kMost);
}

bool TouchesVerticalRule(const CJXQDFLR_Rect& box, std::span<const CJXQDFLR_Rect> rules) {
  constexpr float kReach = 0.05f;
  const CJXQDFLR_Rect near =
      box.Inflated(std::max(kReach * box.Width(), kClose), std::max(kReach * box.Height(), kClose));
  return std::ranges::any_of(rules, [&](const CJXQDFLR_Rect& rule) { return rule.Meets(near); });
}

}  // namespace

std::vector<SeparatorLine> FindSeparatorLines(ElementSpan elements, const CJXQDFLR_Rect& page) {
  constexpr float kHighest = 0.3f, kShortest = 0.08f, kSteep = 2, kNarrow = 3;
  CJXQDFLR_BaseAnalyzer raster(elements);
  if (!raster.PrepareRaster(kFootnoteRaster)) return {};

  ElementList drawn, strokes;
  std::vector<CJXQDFLR_Rect> annotations, vertical_rules;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (element->IsAnnotation()) {
      annotations.push_back(GetElementBox(*element));
    } else if ((element->IsText() || element->IsPath() || element->IsImage()) &&
               !IsPageBackground(*element, page)) {
      drawn.push_back(element);
    }
  }
  for (const ObjectPieces& pieces : GroupByPageObject(drawn)) {
    const CJXQDFLR_Rect& box = pieces.box;
    // Whole page objects are judged, so a rule drawn in many pieces counts by its joint box. What
    // MayBeStroke refuses may still be a vertical rule, which later speaks against lines that
    // touch it.
    if (MayBeStroke(pieces)) {
      AppendElements(strokes, pieces.elements);
    } else if (box.IsRuleLike() && box.Height() > kSteep * box.Width() && box.Width() < kNarrow) {
      vertical_rules.push_back(box);
    }
  }
  const float highest = raster.region().bottom + kHighest * page.Height();
  std::vector<SeparatorLine> lines;
  for (const CJXQDFLR_Rect& box : SelectSeparatorRects(FindFlatStrokes(strokes, page, raster), highest)) {
    lines.push_back({{}, box});
  }
  // The raster yields boxes without elements, so these are matched by place. An element goes to
  // the first line that fits, never to two.
  for (CJXQDFLR_ContentElement* element : strokes) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    const auto line = std::ranges::find_if(
        lines, [&](const SeparatorLine& each) { return BelongsToStroke(box, each.box, raster.scale()); });
    if (line != lines.end()) line->elements.push_back(element);
  }
  std::erase_if(lines, [&](SeparatorLine& line) {
    // The raster's box is only as exact as its cells, so the tests below use the elements' own
    // boxes. In a region 500 wide a line must be at least 40 long.
    line.box = {};
    for (const CJXQDFLR_ContentElement* element : line.elements) line.box.Union(GetElementBox(*element));
    const CJXQDFLR_Rect& box = line.box;
    const bool is_annotated = std::ranges::any_of(
        annotations, [&](const CJXQDFLR_Rect& each) { return each.NearlyContains(box, kNearlyAll); });
    return is_annotated ||
           !(box.Height() < box.Width() && box.Height() <= kClose &&
             box.Width() >= kShortest * raster.region().Width()) ||
           TouchesVerticalRule(box, vertical_rules);
  });
  return lines;
}

FootnoteArea DivideAtSeparators(ElementSpan elements, std::span<const SeparatorLine> separators) {
  FootnoteArea area;
  if (separators.empty()) return area;
  std::unordered_set<const CJXQDFLR_ContentElement*> rules;
  float level = -HUGE_VALF;
  for (const SeparatorLine& line : separators) {
    rules.insert(line.elements.begin(), line.elements.end());
    // The highest separator sets the level for the whole page: with one at 140 and one at 90 in
    // the next column, text at 120 there counts as below.
    level = std::max(level, line.box.bottom);
  }
  const CJXQDFLR_Rect whole = BoxOf(elements);
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    // Rules come first, or an image that draws one would be left out below.
    if (rules.contains(element)) {
      area.rules.push_back(element);
    } else if (element->IsImage()) {
      continue;
    } else if (box.top <= level) {
      area.below.push_back(element);
    } else if (box.top <= whole.Vertical().Center()) {
      area.between.push_back(element);
    }
  }
  return area;
}

ElementList CollectFootnoteCandidates(AnalysedPage& page) {
  const FootnoteArea area = DivideAtSeparators(page.elements, FindSeparatorLines(page.elements, page.box));
  if (area.below.empty()) return {};
  ElementList candidates = area.rules;
  AppendElements(candidates, area.below);
  AppendElements(candidates, area.between);
  return candidates;
}

}  // namespace layout
