/*
 * Finds the rulings anew from the paths that form a table's frame, so that drawings inside the
 * cells no longer count. TakeConnectedFrame starts at a rule on the region's edge, gathers what
 * hangs together with it and removes these paths from the candidates. ReextractFromFrame draws
 * them into a region of their own and extracts the lines from that picture. If the result is no
 * frame, the former rulings come back. If it is one, KeepRulingsOf brings the region's own picture
 * into line with it.
 */
#include "layout/generators/tables/grid/ruling_frame.h"

#include <queue>
#include <unordered_set>

#include "layout/basics/box_grid.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/frame/thick_bars.h"
#include "layout/generators/tables/grid/grid_review.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

// ---- Which paths hang together

bool LiesAlongEdge(const CJXQDFLR_Rect& region, const CJXQDFLR_Rect& box) {
  // Compares each side of the box with the same side of the region. A left edge 0.05 away from the
  // region's left edge counts, one 0.1 away does not.
  constexpr float kOnEdge = 0.07f;
  return std::ranges::any_of(
      base::kSides, [&](Side side) { return std::fabs(box.Edge(side) - region.Edge(side)) <= kOnEdge; });
}

// A rule from edge to edge that nothing touches.
bool IsLoneFullRule(const TableRegion& region, const CJXQDFLR_ContentElement& path,
                    const CJXQDFLR_Rect& box) {
  constexpr float kNearlyAll = 0.95f;
  // The longer side tells the direction, and a square counts as running along Y. In a grid 400
  // wide, a rule along X must be at least 380 long.
  const Axis axis = box.Width() > box.Height() ? Axis::X : Axis::Y;
  const ElementMark* const mark = region.marks.OnlyOf(path);
  return mark && box.IsRuleLike() &&
         Along(box, axis).Length() >= kNearlyAll * Along(region.grid().rect, axis).Length() &&
         IsRectFreeOfAdjacentRulings(region.picture(), mark->place.box);
}

// Takes them out of `candidates`.
ElementList TakeConnectedFrame(const TableRegion& region, ElementList& candidates) {
  constexpr float kTouching = 0.05f;  // points
  std::vector<const CJXQDFLR_PathElement*> paths;
  for (const CJXQDFLR_ContentElement* element : candidates) {
    if (const auto* path = AsPathElement(element)) paths.push_back(path);
  }
  // `paths`, `boxes` and `taken` share one index. Candidates that are no paths are not in them and
  // stay where they are.
  const BoxGrid boxes(BoxesOf(paths));
  const auto is_rule = [&](int index) { return IsRuleOrDot(boxes[index]); };
  // The search needs a rule or dot on the region's edge to start from. Without one the result is
  // empty and the candidates are untouched.
  int seed = 0;
  while (seed < boxes.Count() && !(is_rule(seed) && LiesAlongEdge(region.grid().rect, boxes[seed]))) ++seed;
  if (seed == boxes.Count()) return {};

  std::vector<bool> taken(paths.size());
  std::queue<int> pieces;
  const auto take = [&](int index) {
    taken[index] = true;
    pieces.push(index);
  };
  take(seed);
  // Nothing touches these rules, so the spread below could not reach them. They are taken as
  // further starting points.
  for (int i = 0; i < boxes.Count(); ++i) {
    if (!taken[i] && IsLoneFullRule(region, *paths[i], boxes[i])) take(i);
  }
  // Spreads from piece to piece. A path is marked as taken when it is queued, so it enters the
  // queue only once and the loop ends.
  for (; !pieces.empty(); pieces.pop()) {
    const CJXQDFLR_Rect box = boxes[pieces.front()];
    for (const int index : boxes.Meeting(box.Inflated(kTouching, kTouching))) {
      // Only rules, dots and paths that round a corner join. Any other shape that touches the
      // frame stays out and does not pass the connection on to its neighbours.
      if (!taken[index] && RectsConnect(boxes[index], box, kTouching) &&
          (is_rule(index) || paths[index]->OnlyRoundsCorners())) {
        take(index);
      }
    }
  }
  std::unordered_set<const CJXQDFLR_ContentElement*> frame;
  for (size_t i = 0; i < paths.size(); ++i) {
    if (taken[i]) frame.insert(paths[i]);
  }
  return TakeElementsIf(candidates, [&](const auto& element) { return frame.contains(&element); });
}

// ---- The rulings that they alone make

bool FillsPicture(const KeyBitmap& picture, const BitmapLineSet& positions) {
  // The lines must span nearly the whole picture both ways: at 200 by 100 pixels, at least 190 by
  // 95.
  constexpr float kNearlyAll = 0.95f;
  const PixelRect box = MeasureGridExtent(picture, positions);
  return IsFilledRectInBitmap(picture, box) &&
         static_cast<float>(box.width) >= kNearlyAll * static_cast<float>(picture.width()) &&
         static_cast<float>(box.height) >= kNearlyAll * static_cast<float>(picture.height());
}

// Rulings of anything but the frame become areas again.
void KeepRulingsOf(const KeyBitmap& frame, TableRegion& region) {
  const KeyBitmap picture = region.picture(), pristine = region.pristine();
  for (int y = 0; y < picture.height(); ++y) {
    const std::span<const Argb> before = pristine.Row(y), kept = frame.Row(y);
    const std::span<Argb> row = picture.Row(y);
    for (size_t x = 0; x < row.size(); ++x) {
      // The rule channel comes from the frame's picture and all other channels from the pristine
      // one, so earlier changes to the picture are lost. Both must have the region's size, as they
      // are read at the same coordinates.
      row[x] = (before[x] & ~kRuleChannel) | (kept[x] & kRuleChannel);
      if (!IsRulePixel(before[x]) || IsRulePixel(kept[x])) continue;
      // A pixel that loses its rule gains 127 in the graphic channel. The limit keeps the sum
      // inside its eight bits: 0 becomes 127, and 200 becomes 255 instead of 327.
      const Argb area = std::min(255u, (before[x] >> 8 & 0xFF) + 127);
      row[x] = (row[x] & ~kGraphicChannel) | area << 8;
    }
  }
}

bool ReextractFromFrame(TableRegion& region, ElementList frame, bool keep_out) {
  constexpr float kMany = 0.65f;
  // Brings back the rulings from before the attempt. The paths return to the region's elements
  // too, unless the caller wants them kept out.
  const auto refuse = [&](RulingGrid& rulings) {
    region.rulings = std::move(rulings);
    if (!keep_out) region.elements.insert(region.elements.end(), frame.begin(), frame.end());
    return false;
  };
  if (frame.empty()) return false;
  TableRegion look(region.attempt, region.kind);
  const bool is_shown = look.PreCheck({.elements = frame, .trim = false});
  // Pictures of different sizes cannot be compared pixel by pixel. The present lines are then only
  // reviewed again, and the call still returns true, without setting any frame elements.
  if (!is_shown || look.width() != region.width() || look.height() != region.height()) {
    ReviewRulingGrid(region, /*check_adjacency=*/false);
    if (!keep_out) region.elements.insert(region.elements.end(), frame.begin(), frame.end());
    return true;
  }

  // The copy must be made first, because a new scan empties `region.rulings`. Without the cleared
  // flag, the extraction would reuse the old lines and not scan the frame's picture.
  RulingGrid before = region.rulings;
  region.rulings_extracted = false;
  if (!ExtractRulingLines(region, {.bitmap = look.picture(), .accept_single_lines = keep_out}) ||
      !FillsPicture(look.picture(), region.rulings.positions)) {
    return refuse(before);
  }
  // Without ratios the frame is accepted as it is. With them, a retry without thick bars comes
  // first and ends the work if it succeeds. After that, 0.7 and 0.9 are refused, while 0.7 and 0.5
  // are reviewed and kept.
  if (const auto adjacent = AdjacentIndexRatios(region.rulings.positions)) {
    if (std::optional<ElementList> rulings = RetryWithoutThickBars(region, frame)) {
      region.frame_elements = std::move(*rulings);
      return true;
    }
    if (std::min(adjacent->x, adjacent->y) > kMany) return refuse(before);
    ReviewRulingGrid(region, /*check_adjacency=*/false);
  }
  KeepRulingsOf(look.picture(), region);
  region.frame_elements = std::move(frame);
  return true;
}

}  // namespace

// The paths leave `candidates` before the attempt. If it is refused without `keep_out`, they go to
// the end of `region.elements`, whichever list they came from, so their order can change.
bool IsolateRulingFrame(TableRegion& region, ElementList& candidates, bool keep_out) {
  return ReextractFromFrame(region, TakeConnectedFrame(region, candidates), keep_out);
}

}  // namespace layout
