/*
 * Lets the sides of a frame follow its lower edge when that moves down. FindPictureFrames has to
 * run first: it notes the upright pictures and widens the level ones in the surroundings.
 * LengthenSides reads both, along with the distances already set for what moves, and hands the
 * distance of an edge on to the sides that end there. All lists share the index of the surrounding
 * boxes, in which texts come first.
 */
#include "editors/section/room_below/frame_sides.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "editors/section/drawn_table.h"
#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/neighbours.h"
#include "editors/section/room_below/push_down.h"
#include "editors/section/room_below/surroundings.h"

namespace editors {
namespace {

constexpr float kThickestBar = 8;  // of a frame that is drawn with pictures
constexpr float kLeastSide = 12;   // of any frame: shorter pieces may be those of a dotted line

// Those that have several pieces may be dashed.
bool IsUprightRule(const CJXQ_FloatRect& rect, const pdf::PathEdges& edges) {
  // Each edge has to be nearly as long as the whole, which the short pieces of a dashed line are
  // not. Without edges the test of all would pass, hence the check for none.
  return rect.Width() < kThickestRule && rect.Height() > kLeastSide && !edges.empty() &&
         std::ranges::all_of(edges, [&](const CJXQ_FloatRect& edge) {
           return edge.Height() > rect.Height() - kThickestRule;
         });
}

}  // namespace

void FindPictureFrames(std::span<const Neighbour> neighbours, Surroundings& around) {
  std::vector<size_t> level;
  for (size_t i = around.text_count; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& rect = around.rects[i];
    // A picture counts as part of a frame if its shorter side is at most 8. Square ones are taken
    // as level, and upright ones no longer than 12 are dropped.
    if (!neighbours[i].image || std::min(rect.Width(), rect.Height()) > kThickestBar) continue;
    if (rect.Height() > rect.Width()) {
      if (rect.Height() > kLeastSide) around.picture_sides.push_back(i);
    } else {
      level.push_back(i);
    }
  }
  // From left to right, a bar only ever has to grow at its right end.
  std::ranges::sort(level, {}, [&](size_t i) { return around.rects[i].left; });
  std::vector<CJXQ_FloatRect> bars;
  const auto continues = [&](const CJXQ_FloatRect& bar, const CJXQ_FloatRect& piece) {
    return std::abs(bar.top - piece.top) < kTouching && std::abs(bar.bottom - piece.bottom) < kTouching &&
           piece.left < bar.right + kTouching && piece.right > bar.left - kTouching;
  };
  for (const size_t i : level) {
    const auto bar = std::ranges::find_if(
        bars, [&](const CJXQ_FloatRect& other) { return continues(other, around.rects[i]); });
    if (bar == bars.end()) {
      bars.push_back(around.rects[i]);
    } else {
      bar->right = std::max(bar->right, around.rects[i].right);
    }
  }
  // The widths are written back only once all bars are complete. Pieces at 0 to 100, 100 to 200
  // and 200 to 300 all become 0 to 300; in a single pass the first would have kept 100.
  for (const size_t i : level) {
    const auto bar = std::ranges::find_if(
        bars, [&](const CJXQ_FloatRect& other) { return continues(other, around.rects[i]); });
    around.rects[i].left = bar->left;
    around.rects[i].right = bar->right;
  }
}

void LengthenSides(const Surroundings& around, const DrawnTable* table, PushedDown& down) {
  // Parts of the table above its cut are not taken as a lower edge, even if they have a distance.
  const auto is_above_cut = [&](size_t i) {
    return table && around.rects[i].Center().y > table->GetCut() && std::ranges::count(table->paths, i) > 0;
  };
  std::vector<size_t> moved;
  for (size_t i = around.text_count; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& rect = around.rects[i];
    if (down.distances[i] > 0 && !is_above_cut(i) && rect.Height() < kThickestBar &&
        rect.Width() > 2 * kThickestRule)
      moved.push_back(i);
  }
  for (size_t i = around.text_count; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& side = around.rects[i];
    const bool is_picture = std::ranges::count(around.picture_sides, i) > 0;
    // What already has a distance is left alone, so a side that moves as a whole is not lengthened
    // as well.
    if (down.distances[i] > 0 || (!is_picture && !IsUprightRule(side, around.edges[i]))) continue;
    const auto rule = std::ranges::find_if(moved, [&](size_t other) {
      const CJXQ_FloatRect& edge = around.rects[other];
      // Pictures have a thickness, so their side ends at the top of the bar; a drawn side ends at
      // the middle of the rule.
      const bool ends_there = std::abs((is_picture ? edge.top : edge.Center().y) - side.bottom) < kRuleReach;
      return ends_there && (is_picture || edge.Height() < kThickestRule) &&
             side.left < edge.right + kRuleReach && side.right > edge.left - kRuleReach;
    });
    if (rule == moved.end()) continue;
    down.sides.push_back(i);
    down.distances[i] = down.distances[*rule];
  }
}

}  // namespace editors
