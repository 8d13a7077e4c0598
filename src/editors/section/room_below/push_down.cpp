#include "editors/section/room_below/push_down.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/moving_together.h"
#include "editors/section/room_below/pushing.h"

namespace editors {
namespace {

// Returns one of the rules that lies under `rect`, and above `y`, or null. They go from the lowest upwards.
const FixedRule* FindRuleBetween(const CJXQ_FloatRect& rect, float y, std::span<const FixedRule> rules) {
  constexpr float kDescent = 2;  // letters may touch the rule below them
  for (auto rule = std::ranges::upper_bound(rules, y, {}, &FixedRule::y);
       rule != rules.end() && rule->y < rect.bottom + kDescent; ++rule)
    if (SharedWidth(rect, rule->left, rule->right) > kTouching) return &*rule;
  return nullptr;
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
    const bool is_behind_rule = FindRuleBetween(
        {std::max(text.left, next.left), std::min(text.right, next.right), text.bottom, text.top},
        next.Center().y, rules);
    const bool is_in_bar = floors.bar && next.Center().y < *floors.bar;
    if (IsBelow(next, text) && !is_behind_rule && !is_in_bar && !is_ornament(i)) below.push_back(i);
  }
  std::ranges::sort(below, std::greater(), [&](size_t i) { return neighbours[i].top; });
  return below;
}

// A text that grows, and what stands below it. Each way to make room pushes that anew.
class PageBelow {
 public:
  PageBelow(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
            size_t text_count, std::span<const FixedRule> rules, const Floors& floors, float line_height)
      : growth_(growth),
        neighbours_(neighbours),
        text_count_(text_count),
        rules_(rules),
        floors_(floors),
        below_(FindBelow(text, neighbours, text_count, rules, floors)),
        pushing_(text, neighbours, text_count, line_height) {}

  void Push(const Shrinking& gaps) { distances = pushing_.Push(growth_, below_, gaps); }

  // Whether what has moved stays above the margin and the last text of the page, and clear of frames.
  bool HasFreeRoom() {
    return std::ranges::all_of(below_, [&](size_t i) {
      const CJXQ_FloatRect& rect = neighbours_[i];
      const float bottom = rect.bottom - distances[i];
      if (distances[i] <= 0) return true;
      if (!(rect.top > LastText())) return StopAt({"the last text", LastText()});
      const Floor margin = FloorUnder(rect, floors_, rules_, Depth::Margin);
      if (!(bottom >= margin.y)) return StopAt(margin);
      const FixedRule* const frame = FindRuleBetween(rect, bottom - kLeastGapAboveFoot, floors_.frames);
      return !frame || StopAt({"a frame", frame->y});
    });
  }
  bool PartsNeighbours() const { return editors::PartsNeighbours(neighbours_, below_, distances); }

  // Whether all has moved as far as the text has grown, and stays above the margin.
  bool HasMovedAsOne() {
    return std::ranges::all_of(below_, [&](size_t i) {
      const CJXQ_FloatRect& rect = neighbours_[i];
      if (rect.IsEmpty()) return true;
      if (distances[i] != growth_) return false;
      const Floor margin = FloorUnder(rect, floors_, rules_, Depth::Margin);
      return rect.bottom - growth_ >= margin.y || StopAt(margin);
    });
  }

  bool HasMovedFoot() {
    return std::ranges::any_of(below_, [&](size_t i) {
      const CJXQ_FloatRect& rect = neighbours_[i];
      if (!(distances[i] > 0) || !pushing_.IsFoot(rect, floors_.foot) || !StandsApart(rect)) return false;
      stopped_at = {"the foot of the page", floors_.foot};
      return true;
    });
  }

  // Returns by how much something has moved too far.
  float FindMissing(Depth depth) {
    float missing = 0;
    for (const size_t i : below_) {
      if (!(distances[i] > 0)) continue;
      const Floor end = FloorUnder(neighbours_[i], floors_, rules_, depth);
      const float too_far = end.y - (neighbours_[i].bottom - distances[i]);
      if (!(too_far > missing)) continue;
      missing = too_far;
      stopped_at = end;
    }
    return missing;
  }

  // On a page with free room, more than the foot stays.
  float Foot() const { return floors_.foot; }
  float LastText() const { return std::max(floors_.foot, floors_.last_text); }

  std::vector<float> distances;
  std::optional<Floor> stopped_at;  // by which the last way that failed did so

 private:
  bool StopAt(const Floor& floor) {
    stopped_at = floor;
    return false;
  }
  // The last line of a page without a foot is closer to the one above it.
  bool StandsApart(const CJXQ_FloatRect& rect) const {
    return std::ranges::none_of(neighbours_.first(text_count_), [&](const CJXQ_FloatRect& other) {
      return IsBelow(rect, other) && other.bottom - rect.top < kLeastGapAboveFoot &&
             SharedWidth(other, rect.left, rect.right) > kTouching;
    });
  }

  float growth_;
  std::span<const CJXQ_FloatRect> neighbours_;
  size_t text_count_;
  std::span<const FixedRule> rules_;
  const Floors& floors_;
  std::vector<size_t> below_;  // from top to bottom
  Pushing pushing_;
};

// ---- The ways to make room. Each returns whether that is enough.

struct Limits {
  float widest = 0, least = 0;  // of the gaps, which give way
  Depth depth = Depth::Margin;
};

bool KeepGaps(PageBelow& page, const Limits&) {
  page.Push({.foot = page.LastText(), .least = kWidestGap, .enough = kWidestGap});
  return page.HasFreeRoom() && !page.PartsNeighbours();
}

bool ShrinkWidestGaps(PageBelow& page, const Limits& limits) {
  constexpr float kStep = 3;
  for (float gap = limits.widest; gap > limits.least; gap -= kStep) {
    page.Push({.foot = page.LastText(), .least = gap});
    if (page.HasFreeRoom()) return true;
  }
  return false;
}

bool MoveAsOne(PageBelow& page, const Limits& limits) {
  page.Push({.foot = page.Foot(), .least = limits.least});
  return page.HasMovedAsOne();
}

bool ShrinkInProportion(PageBelow& page, const Limits& limits) {
  constexpr float kMostShare = 0.5f, kPrecision = 0.01f;
  std::vector<float> found;
  for (float share = kMostShare, step = share / 2; step > kPrecision; step /= 2) {
    page.Push({.foot = page.LastText(), .least = limits.least, .enough = limits.widest, .share = share});
    const bool shrinks_enough = page.HasFreeRoom() && !page.PartsNeighbours();
    if (shrinks_enough) found = page.distances;
    if (found.empty()) return false;
    share += shrinks_enough ? -step : step;
  }
  page.distances = std::move(found);
  return true;
}

bool KeepFoot(PageBelow& page, const Limits& limits) {
  page.Push({.foot = page.Foot(), .least = limits.widest});
  if (!page.HasMovedFoot()) return false;
  for (float gap = limits.widest - 1; gap >= limits.least; --gap) {
    page.Push({.foot = page.Foot(), .least = gap});
    if (!page.HasMovedFoot() && page.FindMissing(limits.depth) <= 0) return true;
  }
  return false;
}

bool ShrinkAllGaps(PageBelow& page, const Limits& limits) {
  page.Push({.foot = page.Foot(), .least = limits.least});
  return page.FindMissing(limits.depth) <= 0;
}

constexpr float kStillWide = 24, kLineGap = 3, kTightGap = 2;

enum class Page { HasRoom, IsFull };
struct Way {
  std::string_view name;
  Page page;
  bool (*make_room)(PageBelow& page, const Limits& limits);
  Limits limits = {};
};
// They are gone through in order.
constexpr Way kWays[] = {
    // The gaps above headings keep their width, or most of it.
    {"gaps stay", Page::HasRoom, KeepGaps},
    // Nobody misses some of the white above the notes of a page.
    {"wide gaps shrink", Page::HasRoom, ShrinkWidestGaps, {kWidestGap, kStillWide}},
    // Where no gap is wide, the last lines may go down into the margin with the others.
    {"all moves as one", Page::HasRoom, MoveAsOne, {.least = kUsualGap}},
    // If all gaps give way a little, nobody sees it.
    {"gaps shrink in proportion", Page::HasRoom, ShrinkInProportion, {kWidestGap, kLineGap}},
    {"other gaps shrink", Page::HasRoom, ShrinkWidestGaps, {kStillWide, kUsualGap}},
    // Before the foot of the page moves, the gaps above it shrink further, and no more than that takes.
    {"the foot stays", Page::IsFull, KeepFoot, {kUsualGap, kLeastGap}},
    // Else white space gives way as far as it takes, and then the margin.
    {"usual gaps", Page::IsFull, ShrinkAllGaps, {.least = kUsualGap}},
    {"narrow gaps", Page::IsFull, ShrinkAllGaps, {.least = kLeastGap}},
    {"tight gaps", Page::IsFull, ShrinkAllGaps, {.least = kTightGap}},
    {"into the margin", Page::IsFull, ShrinkAllGaps, {.least = kTightGap, .depth = Depth::LeastMargin}},
    {"to the edge of the paper",
     Page::IsFull,
     ShrinkAllGaps,
     {.least = kTightGap, .depth = Depth::PaperEdge}},
};

}  // namespace

PushedDown PushDown(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                    size_t text_count, std::span<const FixedRule> rules, const Floors& floors,
                    float line_height, Depth deepest) {
  const FixedRule* const crossed = growth > 0 ? FindRuleBetween(text, text.bottom - growth, rules) : nullptr;
  PageBelow page(text, growth, neighbours, text_count, rules, floors, line_height);
  const bool may_have_room = floors.keeps_gaps && !crossed;
  for (const Way& way : kWays) {
    if ((way.page == Page::HasRoom && !may_have_room) || way.limits.depth > deepest) continue;
    if (!way.make_room(page, way.limits)) continue;
    if (crossed) page.stopped_at = {"a rule", crossed->y};
    return {.distances = std::move(page.distances),
            .has_room = !crossed,
            .keeps_gaps = way.page == Page::HasRoom,
            .why = {.way = way.name, .floor = page.stopped_at}};
  }
  const float missing = page.FindMissing(deepest);
  for (float& distance : page.distances) distance = std::max(distance - missing, 0.0f);
  return {.distances = std::move(page.distances),
          .has_room = false,
          .missing = missing,
          .why = {.floor = page.stopped_at}};
}

}  // namespace editors
