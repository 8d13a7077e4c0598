#include "editors/section/room_below/push_down.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/moving_together.h"
#include "editors/section/room_below/pushing.h"

namespace editors {
namespace {

// Whether one of the rules lies under `rect`, and above `y`.
bool IsRuleBetween(const CJXQ_FloatRect& rect, float y, std::span<const FixedRule> rules) {
  constexpr float kDescent = 2;  // letters may touch the rule below them
  return std::ranges::any_of(rules, [&](const FixedRule& rule) {
    return SharedWidth(rect, rule.left, rule.right) > kSharedWidth && rule.y < rect.bottom + kDescent &&
           rule.y > y;
  });
}

// How far down the box may reach.
float FloorOf(const CJXQ_FloatRect& rect, std::span<const FixedRule> rules, float floor) {
  for (const FixedRule& rule : rules) {
    if (SharedWidth(rect, rule.left, rule.right) > kSharedWidth && rule.y < rect.Center().y)
      floor = std::max(floor, std::min(rule.y, rect.bottom));
  }
  return floor;
}

// What may have to make room for a text, from top to bottom.
std::vector<size_t> FindBelow(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours,
                              size_t text_count, std::span<const FixedRule> rules, const Floors& floors) {
  // An ornament in the corner of the paper stays, and texts may stand half on it.
  const auto is_ornament = [&](size_t i) {
    return i >= text_count && RisesFromPaperEdge(neighbours[i], floors) &&
           std::ranges::any_of(neighbours.first(text_count), [&](const CJXQ_FloatRect& other) {
             return other.Overlaps(neighbours[i]) && !neighbours[i].ContainsRect(other);
           });
  };
  std::vector<size_t> below;
  for (size_t i = 0; i < neighbours.size(); ++i) {
    const CJXQ_FloatRect& next = neighbours[i];
    const bool is_in_other_cell = IsRuleBetween(
        {std::max(text.left, next.left), std::min(text.right, next.right), text.bottom, text.top},
        next.Center().y, rules);
    const bool is_in_bar = floors.bar && next.Center().y < *floors.bar;
    if (IsBelow(next, text) && !is_in_other_cell && !is_in_bar && !is_ornament(i)) below.push_back(i);
  }
  std::ranges::sort(below, std::greater(), [&](size_t i) { return neighbours[i].top; });
  return below;
}

// On a nearly full page all gaps give way a little, so that nobody sees it. Returns whether that is enough.
bool PushInProportion(const Pushing& pushing, float growth, std::span<const size_t> below,
                      const std::function<bool()>& is_enough, std::vector<float>& distances) {
  constexpr float kLineGap = 3, kMostShare = 0.5f, kPrecision = 0.01f;
  std::vector<float> found;
  for (float share = kMostShare, step = share / 2; step > kPrecision; step /= 2) {
    distances = pushing.Push(growth, below, {.least = kLineGap, .enough = kWidestGap, .share = share});
    const bool shrinks_enough = is_enough();
    if (shrinks_enough) found = distances;
    if (found.empty()) return false;
    share += shrinks_enough ? -step : step;
  }
  distances = std::move(found);
  return true;
}

}  // namespace

PushedDown PushDown(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                    size_t text_count, std::span<const FixedRule> rules, Floors floors, float line_height) {
  const std::vector<size_t> below = FindBelow(text, neighbours, text_count, rules, floors);
  const float last_text = std::max(floors.foot, floors.last_text);
  const bool stays_in_cell = growth <= 0 || !IsRuleBetween(text, text.bottom - growth, rules);
  PushedDown pushed{.distances = std::vector<float>(neighbours.size())};
  // With room on the page, the gaps above headings keep their width, or most of it.
  const auto has_free_room = [&](size_t i) {
    const CJXQ_FloatRect& rect = neighbours[i];
    const float distance = pushed.distances[i], bottom = rect.bottom - distance;
    return distance <= 0 || (rect.top > last_text && bottom >= FloorOf(rect, rules, floors.usual) &&
                             !IsRuleBetween(rect, bottom - kLeastGapAboveFoot, floors.frames));
  };
  const Pushing pushing(text, neighbours, text_count, line_height, floors.foot);
  if (floors.keeps_gaps && stays_in_cell) {
    constexpr float kStillWide = 24, kStep = 3;
    const Pushing above_last(text, neighbours, text_count, line_height, last_text);
    pushed.keeps_gaps = true;
    pushed.distances = above_last.Push(growth, below, {.least = kWidestGap, .enough = kWidestGap});
    const auto keeps_page = [&] {
      return std::ranges::all_of(below, has_free_room) &&
             !PartsNeighbours(neighbours, below, pushed.distances);
    };
    if (keeps_page()) return pushed;
    const auto shrink_wide_gaps = [&](float widest, float least) {
      for (float gap = widest; gap > least; gap -= kStep) {
        pushed.distances = above_last.Push(growth, below, {.least = gap});
        if (std::ranges::all_of(below, has_free_room)) return true;
      }
      return false;
    };
    // Where no gap is wide, the last lines may go down into the margin with the others.
    const auto moves_as_one = [&] {
      pushed.distances = pushing.Push(growth, below, {.least = kUsualGap});
      return std::ranges::all_of(below, [&](size_t i) {
        const CJXQ_FloatRect& rect = neighbours[i];
        return rect.IsEmpty() ||
               (pushed.distances[i] == growth && rect.bottom - growth >= FloorOf(rect, rules, floors.usual));
      });
    };
    // Nobody misses some of the white above the notes of a page. Other gaps give way together.
    if (shrink_wide_gaps(kWidestGap, kStillWide) || moves_as_one() ||
        PushInProportion(above_last, growth, below, keeps_page, pushed.distances) ||
        shrink_wide_gaps(kStillWide, kUsualGap))
      return pushed;
    pushed.keeps_gaps = false;
  }
  const auto find_missing = [&](float floor) {
    float missing = 0;
    for (const size_t i : below) {
      if (pushed.distances[i] > 0)
        missing = std::max(
            missing, FloorOf(neighbours[i], rules, floor) - (neighbours[i].bottom - pushed.distances[i]));
    }
    return missing;
  };
  // The last line of a page without a foot is closer to the one above it.
  const auto stands_apart = [&](const CJXQ_FloatRect& rect) {
    return std::ranges::none_of(neighbours.first(text_count), [&](const CJXQ_FloatRect& other) {
      return IsBelow(rect, other) && other.bottom - rect.top < kLeastGapAboveFoot &&
             SharedWidth(other, rect.left, rect.right) > kSharedWidth;
    });
  };
  const auto moves_foot = [&] {
    return std::ranges::any_of(below, [&](size_t i) {
      return pushed.distances[i] > 0 && pushing.IsFoot(neighbours[i]) && stands_apart(neighbours[i]);
    });
  };
  // Before the foot of the page moves, the gaps above it shrink further, and no more than that takes.
  pushed.distances = pushing.Push(growth, below, {.least = kUsualGap});
  if (moves_foot()) {
    for (float gap = kUsualGap - 1; gap >= kLeastGap; --gap) {
      pushed.distances = pushing.Push(growth, below, {.least = gap});
      if (moves_foot() || find_missing(floors.usual) > 0) continue;
      pushed.has_room = stays_in_cell;
      return pushed;
    }
  }
  const std::pair<float, float> attempts[] = {{kUsualGap, floors.usual},
                                              {kLeastGap, floors.usual},
                                              {2.0f, floors.usual},
                                              {2.0f, floors.lowest},
                                              {2.0f, std::min(floors.edge, floors.lowest)}};
  for (const auto& [least_gap, floor] : attempts) {
    pushed.distances = pushing.Push(growth, below, {.least = least_gap});
    const float missing = find_missing(floor);
    pushed.has_room = missing <= 0 && stays_in_cell;
    pushed.missing = missing;
    if (missing <= 0) return pushed;
    for (float& distance : pushed.distances) distance = std::max(distance - missing, 0.0f);
  }
  return pushed;
}

}  // namespace editors
