/*
 * Closes the frame of a partly ruled table by adding lines to region.rulings, whose positions are
 * pixel rows and columns of region.picture(). CompleteOuterFrame goes from the strongest evidence
 * to the weakest: solid rulings, then enough crossing lines, then lines that miss the region's
 * edges by a pixel at most. RetryWithStrictRulings extracts the rulings anew from a finer picture,
 * cleans them up, and ends in the same completion. Its steps change the same lists of positions,
 * so their order matters.
 */
#include "layout/generators/tables/half_ruled/outer_frame.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/grid/area_groups.h"
#include "layout/generators/tables/grid/grid_completion.h"
#include "layout/generators/tables/grid/grid_review.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/half_ruled/frame_shapes.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

constexpr float kUnknownPlace = -1;

// From side to side.
void AddFullLine(TableRegion& region, Axis axis, int position, float place = kUnknownPlace) {
  // Callers take the front and back of the positions for the outermost lines, so the list must
  // stay sorted after each insertion.
  const KeyBitmap picture = region.picture();
  region.rulings.MergeLineIntoAxisBucket(axis, RulingRecord(position, {0, LineLength(picture, axis)}, place),
                                         LineCount(picture, axis), /*sort_again=*/true);
}

// What CompleteSides found: too few crossing lines to judge, both outer lines drawn in full, or at
// least one of them added.
enum class Sides : uint8_t { kUnknown, kComplete, kAdded };

// Adds the two outer lines along `axis` where enough lines across them tell that there is a table.
Sides CompleteSides(TableRegion& region, Axis axis) {
  const std::vector<int>&along = region.rulings.positions[axis],
        &across = region.rulings.positions[Other(axis)];
  const int length = LineLength(region.picture(), axis), last = LastLine(region.picture(), axis);
  // True when the lines found do not span the region from edge to edge, so that at least one outer
  // line is lacking.
  const bool is_inside = !along.empty() && along.back() - along.front() < last;
  // Two crossing lines are enough. A single one counts only together with a line along the axis,
  // and only if an outer line is lacking.
  if (across.size() < 2 && !(across.size() == 1 && is_inside)) return Sides::kUnknown;
  const RunMap& lengths = region.rulings.lengths[axis];
  // A line at the edge counts only if its run has the full length; otherwise a full one is added.
  // Both ends are tested before either is changed.
  const bool has_first = RunOf(lengths, 0) >= length, has_last = RunOf(lengths, last) >= length;
  if (has_first && has_last) return Sides::kComplete;
  const PerSide<int>& insets = region.frame_insets;
  const int first_inset = axis == Axis::Y ? insets.left : insets.top;
  const int last_inset = axis == Axis::Y ? insets.right : insets.bottom;
  if (!has_first) AddFullLine(region, axis, first_inset);
  // Insets count inwards from the edge: with a last column of 199 and a right inset of 3, the line
  // goes to 196.
  if (!has_last) AddFullLine(region, axis, last - last_inset);
  return Sides::kAdded;
}

// The rulings reach the edges of the region but for a pixel, and make two sides of a frame or more.
bool CloseLineBox(TableRegion& region) {
  constexpr float kNearlyFull = 0.95f;
  constexpr int kMaxMissing = 2;
  const PixelRect lines = MeasureGridExtent(region.pristine(), region.rulings.positions);
  const PixelRect whole = region.picture().Bounds();
  const bool reaches_edges = std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return Along(lines, axis).begin <= 1 && Along(whole, axis).end - Along(lines, axis).end <= 1;
  });
  // Lines that already cover the whole region have no missing pixel to make up for, and are not
  // judged here.
  if ((lines.width >= whole.width && lines.height >= whole.height) || !reaches_edges) return false;
  int added = 0;
  for (const Axis axis : {Axis::Y, Axis::X}) {
    const CJXQDFLR_IntRange across = Across(lines, axis);
    for (const int line : {across.begin, across.end - 1}) {
      // On a picture 200 pixels long a run of 191 passes for a drawn side, while one of 190 gets a
      // full line.
      if (static_cast<float>(RunOf(region.rulings.lengths[axis], line)) >
          kNearlyFull * static_cast<float>(LineLength(region.picture(), axis))) {
        continue;
      }
      AddFullLine(region, axis, line);
      ++added;
    }
  }
  return added <= kMaxMissing;
}

bool BandHitsContent(const TableRegion& region, const CJXQDFLR_Rect& band) {
  return std::ranges::any_of(region.elements, [&](const CJXQDFLR_ContentElement* element) {
    return (element->IsText() || HasPathOrImageParts(*element)) && band.Intersects(BoxOf(*element));
  });
}

// Returns whether the line had a record.
bool RemoveSeparatorAt(RulingGrid& rulings, Axis axis, int position) {
  // The position goes even when there is no record, so false tells the caller that the line was
  // known by its position alone.
  std::vector<int>& positions = rulings.positions[axis];
  if (const auto line = std::ranges::find(positions, position); line != positions.end())
    positions.erase(line);
  std::vector<RulingRecord>& records = rulings.records[axis];
  const auto record = std::ranges::find(records, position, &RulingRecord::position);
  if (record == records.end()) return false;
  records.erase(record);
  return true;
}

}  // namespace

bool CompleteOuterFrame(TableRegion& region) {
  if (AreRulingsSolid(region)) {
    for (const Axis axis : base::kAxes) {
      AddFullLine(region, axis, 0);
      AddFullLine(region, axis, LastLine(region.picture(), axis));
    }
    return true;
  }
  // The sides come first because they then count as crossing lines for top and bottom. Three rules
  // without any column line get a left and a right side here, and the next call finds the two
  // crossing lines it needs. Both calls must run, whatever the first returns.
  const Sides columns = CompleteSides(region, Axis::Y);
  const Sides rows = CompleteSides(region, Axis::X);
  if (columns == Sides::kAdded || rows == Sides::kAdded) return true;
  return (columns == Sides::kComplete && rows == Sides::kComplete) || CloseLineBox(region);
}

void AddBandEdgeRulings(TableRegion& region, const PixelRect& head) {
  constexpr float kReach = 0.005f;  // points
  const std::vector<GridPlace> areas = GroupAreaElements(region, /*only_boxes=*/false);
  // The rules below may stick out of the shading by half their width.
  const auto area = std::ranges::find_if(areas, [&](const GridPlace& place) {
    // The rows must agree exactly, while the sides may differ by a pixel.
    return place.box.Rows() == head.Rows() && std::abs(place.box.x - head.x) <= 1 &&
           std::abs(place.box.Columns().end - head.Columns().end) <= 1;
  });
  // Negative places are refused, since a record uses -1 for a place that is not known.
  if (area == areas.end() || area->rect.top < 0 || area->rect.bottom < 0) return;
  const CJXQDFLR_FloatRange section = BoxOf(region.section()).Horizontal();
  const auto add = [&](int row, float place) {
    // The band is as wide as the section but only 0.01 points high, so it meets just what touches
    // or crosses the edge itself.
    if (BandHitsContent(region,
                        CJXQDFLR_Rect::FromRanges(Axis::X, section, {place - kReach, place + kReach})))
      return;
    // A ruling one pixel away is taken for the same edge. A second line beside it would make a row
    // one pixel high.
    if (region.rulings.HasLine(Axis::X, row - 1) || region.rulings.HasLine(Axis::X, row + 1)) return;
    AddFullLine(region, Axis::X, row, place);
  };
  if (head.y >= 0) add(head.y, area->rect.top);
  // The end of the rows is exclusive, so the lower line lies just below the shading. When the
  // shading reaches the bottom of the region, there is no such pixel row.
  if (head.Rows().end < region.height()) add(head.Rows().end, area->rect.bottom);
}

void SnapEdgeRulingsToBorder(TableRegion& region, Axis axis) {
  const std::vector<int>& positions = region.rulings.positions[axis];
  const int last = LastLine(region.picture(), axis);
  if (positions.empty()) return;
  // Both ends are tested before either moves, because `positions` refers to the live list. With a
  // last line of 99, lines at 1 and 98 go to 0 and 99.
  const bool moves_first = positions.front() == 1, moves_last = positions.back() == last - 1;
  const auto move = [&](int from, int to) {
    // A line with a record comes back as a full line; one without gets only its new position.
    if (RemoveSeparatorAt(region.rulings, axis, from)) {
      AddFullLine(region, axis, to);
    } else {
      region.rulings.AddLinePosition(axis, to, last + 1, /*sort_again=*/true);
    }
  };
  if (moves_first) move(1, 0);
  if (moves_last) move(last - 1, last);
}

bool RetryWithStrictRulings(TableRegion& region) {
  constexpr int kFineFactor = 4, kLeastRun = 6;
  constexpr float kMostlyAdjacent = 0.6f;
  if (!region.PreCheck({.factor = kFineFactor})) return false;
  // Positions found so far belong to the earlier picture, so the rulings have to be extracted
  // again.
  region.rulings_extracted = false;
  if (!ExtractRulingLines(region, {.least_run = {kLeastRun, kLeastRun}, .accept_single_lines = true}))
    return false;
  // Snapping comes before the ratios and the framing test, so that both see lines at the edge
  // instead of one pixel inside.
  for (const Axis axis : base::kAxes) SnapEdgeRulingsToBorder(region, axis);
  if (const auto adjacent = AdjacentIndexRatios(region.rulings.positions)) {
    // The smaller ratio decides: 0.9 and 0.5 are not enough. If both exceed 0.6, the grid is
    // accepted as it stands, and no line is added. Otherwise it is reviewed without the adjacency
    // check, which has just been made here.
    if (std::min(adjacent->x, adjacent->y) > kMostlyAdjacent) return true;
    ReviewRulingGrid(region, /*check_adjacency=*/false);
  }
  // The edges of the head are added after the review, so it does not judge them, but before the
  // framing test, which measures them too.
  if (const auto head = FindShadedHeadBand(region.picture(), region.edition()))
    AddBandEdgeRulings(region, *head);
  if (!IsBoxFullyFramed(region, MeasureGridExtent(region.picture(), region.rulings.positions)))
    CompleteGrid(region, Rulings::kPartial);
  return CompleteOuterFrame(region);
}

}  // namespace layout
