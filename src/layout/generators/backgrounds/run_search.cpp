/*
 * Finds the stretch of the list that serves as ground and splits the elements there. The list is
 * cut into runs at elements that cannot be ground, each run is measured by how much it covers and
 * how densely, and the largest that passes is kept. It must then cover enough of the section, with
 * a lower share accepted for further reasons. The order of the list matters, since a run is a
 * range of neighbouring positions. An empty list or an exhausted budget gives no result.
 */
#include "layout/generators/backgrounds/run_search.h"

#include <algorithm>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/generators/backgrounds/background_run.h"
#include "layout/generators/backgrounds/layer_geometry.h"
#include "layout/generators/backgrounds/painting_classes.h"
#include "layout/generators/backgrounds/run_split.h"

namespace layout {
namespace {

constexpr float kNearlyAll = 0.9f;
// The least share of the section that a ground covers; the lower one needs a further reason.
constexpr double kUsualShare = 0.8f, kLeastShare = 0.72f;

// ---- Runs

bool EndsRun(const CJXQDFLR_ContentElement& element, bool comes_in_strips, GroundSearch search) {
  if (IsForegroundKind(element, search)) return true;
  if (element.IsPath()) {
    return IsLinkOrMarkupAnnotElement(element) || PathElementIsRuleWithin(element, /*strict=*/false) ||
           IsPathWithParts(element);
  }
  if (element.IsImage()) {
    // If thin strips make up most of the section, they stay in the runs, so that a picture cut
    // into strips can be a ground.
    return (!comes_in_strips && IsRuleOrDotElement(element, /*need_color=*/true)) ||
           (search == GroundSearch::kBeforeColumns && IsImageWithParts(element));
  }
  return element.IsAnnotation() && !IsPageSizedAnnotation(element) && IsLinkOrMarkupAnnotElement(element);
}

std::vector<CJXQDFLR_IntRange> CutIntoRuns(ElementSpan elements, bool sorted_by_kind, GroundSearch search) {
  const bool comes_in_strips = IsRuleImageDominated(elements);
  CJXQDFLR_BackgroundRun run(elements, sorted_by_kind, search);
  std::vector<CJXQDFLR_IntRange> runs;
  const auto close = [&] {
    if (run.IsOpen()) runs.push_back(run.positions());
    run.Reset();
  };
  for (int position = 0; position < std::ssize(elements); ++position) {
    const CJXQDFLR_ContentElement& element = *elements[position];
    // Such an element belongs to no run: two areas, a text and one more area give [0, 2) and [3,
    // 4), if the run accepts the second area.
    if (EndsRun(element, comes_in_strips, search)) {
      close();
      continue;
    }
    if (run.IsOpen() && !run.Accepts(element)) close();
    run.Append(element, position);
  }
  close();
  return runs;
}

// ---- The best of them

Coverage CoverageOnPage(ElementSpan elements) {
  const CJXQDFLR_Rect page = elements.front()->GetRecognizeContext().GetPageRect();
  Coverage coverage;
  for (const CJXQDFLR_ContentElement* element : elements) coverage.Add(BoxOf(*element).Intersection(page));
  return coverage;
}

// Overlapping pieces count no more than their common box, scattered ones no more than their own
// areas: 10 and 10 in a box of 200 use 20.
float UsedArea(const Coverage& coverage) { return std::min(coverage.area, coverage.all.Area()); }

bool FillsItsBox(ElementSpan run, const Coverage& coverage, float cell, GroundSearch search,
                 const std::optional<CJXQDFLR_Rect>& if_only_run) {
  constexpr double kLeastOfOnlyRun = 0.75;
  const double least = search == GroundSearch::kBeforeColumns ? 0.85f : 0.8f;
  // Pieces that overlap can push this quotient above 1, so the ink is measured as well. ChooseRun
  // tests UsedArea first, which rules out a division by zero.
  if (coverage.area / coverage.all.Area() < least) return false;
  const std::optional<CJXQDFLR_PixelGrid> grid = MakeThumbnailGrid(coverage.all, cell);
  // Without a grid the ink counts as full; without a profile it is -1 and fails the limits below.
  const float ink = grid ? ComputeLayerColorProfile(*grid, run).value_or(-1) : 1;
  if (search == GroundSearch::kBeforeColumns) return ink >= least && !HasFewWideGaps(run, cell);
  // After the columns 0.75 is enough for a run that is the only one, starts the list and has a box
  // that nearly contains that of all elements.
  return ink >= least ||
         (ink >= kLeastOfOnlyRun && if_only_run && coverage.all.NearlyContains(*if_only_run, kNearlyAll));
}

// A ground for some of the text, with all else of the section on one side of it in the list.
bool IsPanelForSomeText(ElementSpan elements, int position, float cell, GroundSearch search) {
  // Equal for a position in the middle and for a sole element, which is first and last at once;
  // both are refused.
  if ((position == 0) == (position == std::ssize(elements) - 1)) return false;
  const CJXQDFLR_Rect box = BoxOf(*elements[position]);
  if (search == GroundSearch::kBeforeColumns) {
    const bool is_beside_gap = std::ranges::any_of(base::kAxes, [&](Axis axis) {
      const CJXQDFLR_RangeList covered = ProjectBoxes(elements, axis);
      for (int i = 0; i < covered.GapCount(); ++i) {
        // Gap i lies between the covered ranges i and i + 1, so these are its two neighbours.
        if (covered.GapAt(i).Length() >= cell &&
            (covered.At(i).Contains(Along(box, axis)) || covered.At(i + 1).Contains(Along(box, axis)))) {
          return true;
        }
      }
      return false;
    });
    if (is_beside_gap) return false;
  }
  // Text that the box covers only in part counts as outside.
  bool any_inside = false, any_outside = false;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!element->IsText()) continue;
    const CJXQDFLR_Rect text = BoxOf(*element);
    (box.Intersects(text) && box.NearlyContains(text, kNearlyAll) ? any_inside : any_outside) = true;
  }
  return any_inside && any_outside;
}

std::optional<ChosenRun> ChooseRun(ElementSpan elements, std::span<const CJXQDFLR_IntRange> runs, float cell,
                                   GroundSearch search) {
  constexpr size_t kFewElements = 3;
  const Coverage all = CoverageOnPage(elements);
  if (runs.empty() || !(all.all.Area() > 0)) return std::nullopt;
  const bool is_only_run = runs.size() == 1 && runs.front().begin == 0;

  float best = 0;
  ChosenRun chosen;
  for (const CJXQDFLR_IntRange& range : runs) {
    const ElementSpan run = elements.subspan(range.begin, range.Length());
    const Coverage coverage = CoverageOnPage(run);
    // A later run must be larger to replace the chosen one, so the first of equals wins.
    if (UsedArea(coverage) > best &&
        FillsItsBox(run, coverage, cell, search, is_only_run ? std::optional(all.all) : std::nullopt)) {
      best = UsedArea(coverage);
      chosen.positions = range;
    }
  }

  const float whole = UsedArea(all);
  if (best >= kUsualShare * whole) return chosen;
  // Of a whole of 1000, 850 is taken at once, 750 needs one of the reasons below, and 700 is
  // refused.
  if (!(best >= kLeastShare * whole)) return std::nullopt;
  if (elements.size() < kFewElements) return chosen;

  Coverage outside;
  for (int position = 0; position < std::ssize(elements); ++position) {
    if (!chosen.positions.ContainsValue(position) && !elements[position]->IsText()) {
      outside.Add(BoxOf(*elements[position]));
    }
  }
  // More than 1000 closely packed elements other than text outside the run are reason enough for
  // the lower share.
  if (outside.IsCrowded()) return chosen;
  chosen.is_panel_for_some_text =
      chosen.positions.Length() == 1 && IsPanelForSomeText(elements, chosen.positions.begin, cell, search);
  return chosen.is_panel_for_some_text ? std::optional(chosen) : std::nullopt;
}

}  // namespace

std::optional<ElementStack> SplitAtGround(ElementSpan elements, float cell, bool sorted_by_kind,
                                          GroundSearch search) {
  if (elements.empty()) return std::nullopt;
  const std::vector<CJXQDFLR_IntRange> runs = CutIntoRuns(elements, sorted_by_kind, search);
  if (elements.front()->GetRecognizeContext().budget.IsExhausted()) return std::nullopt;
  const std::optional<ChosenRun> run = ChooseRun(elements, runs, cell, search);
  return run ? SplitAtRun(elements, *run, cell, search) : std::nullopt;
}

}  // namespace layout
