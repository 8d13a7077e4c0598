/*
 * Judges a region by its elements and drawn marks: what share of it is text, and whether rules
 * that crowd together in the picture still keep a distance on the page. The spacing check measures
 * the marks' rectangles and leaves the region as it is. The recheck changes the region: it
 * prepares it at a finer factor, extracts the rulings again and holds their adjacency against the
 * caller's limits.
 */
#include "layout/generators/tables/grid/ruling_spacing.h"

#include "layout/elements/element_factory.h"
#include "layout/generators/tables/grid/grid_review.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/grid_checks.h"

namespace layout {
namespace {

// `pixel` is the size of one in the section's own picture.
bool StandApart(CJXQDFLR_RangeList lines, float pixel) {
  constexpr float kThickness = 1, kLeastGap = 0.5f, kLeastUsualGap = 0.75f;
  lines.MergeCloserThan(kThickness);
  // MostFrequentGap gives 0 for fewer than two ranges, so an axis with one line or none fails.
  // Both axes need at least two lines after merging.
  return lines.ExtremeGap(Extreme::kSmallest) >= kLeastGap * pixel &&
         MostFrequentGap(lines) >= kLeastUsualGap * pixel;
}

}  // namespace

std::optional<ElementCoverage> MeasureElementCoverage(const TableRegion& region) {
  float count = 0, covered = 0;
  CJXQDFLR_Rect all;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsOrCarriesText()) {
      ++count;
      covered += box.Area();
    }
    all.Union(box);
  }
  if (!all.HasArea()) return std::nullopt;
  return ElementCoverage{count / static_cast<float>(region.elements.size()), covered / all.Area()};
}

bool HasRegularRulingSpacing(const TableRegion& region) {
  constexpr float kMany = 0.6f, kMostScraps = 0.33f;
  const std::optional<PerAxis<float>> adjacent = AdjacentIndexRatios(region.rulings.positions);
  if (!adjacent || std::max(adjacent->x, adjacent->y) < kMany) return false;

  const float pixel = region.section_pixel_size();
  size_t dots = 0, splinters = 0;
  PerAxis<CJXQDFLR_RangeList> lines;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      if (!mark.IsRule()) continue;
      const CJXQDFLR_Rect& rect = mark.place.rect;
      const Axis axis = rect.Width() > rect.Height() ? Axis::X : Axis::Y;
      if (mark.place.box.width == 1 && mark.place.box.height == 1) {
        ++dots;
      } else if (rect.ShortSide() < pixel) {
        ++splinters;
      } else {
        lines[axis].InsertRange(CJXQDFLR_FloatRange::At(Across(rect, axis).Center()));
      }
    }
  }
  const size_t elements = region.elements.size() + region.frame_elements.size();
  // The larger of the two counts is compared, not their sum: with 30 elements, 9 dots and 9
  // splinters pass (the limit is 9.9), 10 dots don't.
  return static_cast<float>(std::max(dots, splinters)) <= kMostScraps * static_cast<float>(elements) &&
         StandApart(std::move(lines.x), pixel) && StandApart(std::move(lines.y), pixel);
}

bool RecheckAtFineRaster(TableRegion& region, PerAxis<float> max_adjacency) {
  constexpr int kFineFactor = 4, kLeastRun = 6;
  if (!region.PreCheck({.factor = kFineFactor})) return false;
  region.rulings_extracted = false;
  if (!ExtractRulingLines(region, {.least_run = {kLeastRun, kLeastRun}, .accept_single_lines = true}))
    return false;
  const std::optional<PerAxis<float>> adjacent = AdjacentIndexRatios(region.rulings.positions);
  // Without ratios there is nothing to hold against the limits, so the region passes and skips the
  // review.
  if (!adjacent) return true;
  if (adjacent->x > max_adjacency.x || adjacent->y > max_adjacency.y) return false;
  // The ratios were just compared with the caller's limits, so the review leaves that check out.
  ReviewRulingGrid(region, /*check_adjacency=*/false);
  return true;
}

}  // namespace layout
