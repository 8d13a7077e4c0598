#include "layout/generators/figures/rectangle_tracing.h"

#include <array>
#include <deque>

#include "base/work_limits.h"

namespace layout {
namespace {

// Counted against the clock, so that turning left adds one.
enum Heading { kNowhere = -1, kRight = 0, kUp = 1, kLeft = 2, kDown = 3 };

constexpr Heading Turned(Heading heading, int quarters) {
  return static_cast<Heading>((heading + quarters) % 4);
}
constexpr Heading Reversed(Heading heading) { return Turned(heading, 2); }

constexpr PixelPoint StepFrom(PixelPoint from, Heading heading) {
  constexpr PixelPoint kSteps[] = {{1, 0}, {0, -1}, {-1, 0}, {0, 1}};
  return from + kSteps[heading];
}

// A pixel of a rule, and how the rule goes on from there.
struct CJXQDFLR_CornerPoint {
  PixelPoint at;
  Heading direction = kNowhere;      // back to where the walk came from
  std::array<int, 4> counters = {};  // how far the rule goes, by heading
  std::vector<Heading> directions = {};

  // The one of the two headings that is not `direction`.
  bool Heads(Heading heading) const { return std::ranges::count(directions, heading) > 0; }
};
using Corners = std::vector<CJXQDFLR_CornerPoint>;

class RuleWalk {
 public:
  explicit RuleWalk(const KeyBitmap& picture) : picture_(picture), visited_(picture.Bounds().Area()) {}

  // In the order in which the walk leaves them.
  Corners Follow(PixelPoint seed) {
    Visit(seed);
    corners_.push_back({.at = seed, .directions = {kRight, kDown}});
    // A rule may turn at every pixel, which is too deep for recursion.
    steps_.push_back({Step::kEnter, 0});
    while (!steps_.empty()) {
      const Step step = steps_.back();
      steps_.pop_back();
      if (step.kind == Step::kEnter) Enter(step.corner);
      if (step.kind == Step::kWalk) Walk(step.corner, step.heading);
      if (step.kind == Step::kLeave) found_.push_back(corners_[step.corner]);
    }
    return std::move(found_);
  }

 private:
  struct Step {
    enum Kind { kEnter, kWalk, kLeave } kind;
    size_t corner;
    Heading heading = kNowhere;
  };

  bool IsRule(PixelPoint at) const { return IsRulePixel(picture_.At(at.x, at.y)); }
  size_t PlaceOf(PixelPoint at) const { return size_t(at.y) * picture_.width() + at.x; }
  void Visit(PixelPoint at) { visited_[PlaceOf(at)] = true; }

  void Enter(size_t index) {
    const CJXQDFLR_CornerPoint& corner = corners_[index];
    const std::vector<Heading>& headings = corner.directions;
    const Heading onward = corner.direction == kNowhere ? kUp : Reversed(corner.direction);
    const bool turns = headings.size() == 1 && headings.front() != onward;
    if (headings.empty() || turns || corner.direction == kNowhere) steps_.push_back({Step::kLeave, index});
    for (size_t i = headings.size(); i-- > 0;) {
      if (headings[i] != onward) steps_.push_back({Step::kWalk, index, headings[i]});
    }
  }

  void Walk(size_t parent, Heading heading) {
    const size_t first = corners_.size();
    PixelPoint at = StepFrom(corners_[parent].at, heading);
    for (; picture_.Bounds().Contains(at); at = StepFrom(at, heading)) {
      int& length = corners_[parent].counters[heading];
      if (visited_[PlaceOf(at)]) {
        ++length;
        continue;
      }
      if (!IsRule(at)) break;
      ++length;
      Visit(at);
      CJXQDFLR_CornerPoint corner{.at = at, .direction = Reversed(heading)};
      corner.counters[corner.direction] = length;
      for (const int quarters : {1, 3, 2}) {
        const Heading out = Turned(corner.direction, quarters);
        if (IsRule(StepFrom(at, out))) corner.directions.push_back(out);
      }
      corners_.push_back(std::move(corner));
    }
    for (size_t i = corners_.size(); i-- > first;) {
      corners_[i].counters[heading] += static_cast<int>(corners_.size() - 1 - i);
      steps_.push_back({Step::kEnter, i});
    }
  }

  const KeyBitmap picture_;
  std::vector<bool> visited_;
  std::deque<CJXQDFLR_CornerPoint> corners_;
  std::vector<Step> steps_;
  Corners found_;
};

// Keeps ends, and places where the rule turns after a straight piece on either side.
void FilterCorners(Corners& corners, int width) {
  constexpr int kStraight = 3;  // pixels
  std::erase_if(corners, [&](CJXQDFLR_CornerPoint& corner) {
    std::vector<Heading>& headings = corner.directions;
    const auto is_straight = [&](Heading heading) { return corner.counters[heading] >= kStraight; };
    if (corner.direction == kNowhere)
      return headings.size() != 2 || std::ranges::none_of(headings, is_straight);
    if (headings.empty()) {
      if (corner.at == PixelPoint{width - 1, 0}) {
        headings = {kLeft, kDown};
      } else {
        headings = {corner.direction};
      }
      return false;
    }
    if (headings.size() != 1 || corner.counters[Reversed(corner.direction)] != 0 || !is_straight(headings[0]))
      return true;
    headings.push_back(corner.direction);
    return false;
  });
}

// The number of pixels from one to the other; 0 when they are not on one line.
int CornerSpan(PixelPoint a, PixelPoint b) {
  if (a.x == b.x) return std::abs(a.y - b.y) + 1;
  return a.y == b.y ? std::abs(a.x - b.x) + 1 : 0;
}

// Where a rule ends at a corner, that end is a corner too.
void LinkCorners(Corners& corners) {
  std::vector<CJXQDFLR_CornerPoint*> whole, ends;
  for (CJXQDFLR_CornerPoint& corner : corners) {
    if (corner.directions.size() == 2) whole.push_back(&corner);
    if (corner.directions.size() == 1) ends.push_back(&corner);
  }
  for (const CJXQDFLR_CornerPoint* corner : whole) {
    for (const Heading heading : corner->directions) {
      CJXQDFLR_CornerPoint* furthest = nullptr;
      int longest = 0;
      for (CJXQDFLR_CornerPoint* end : ends) {
        if (end->directions.size() != 1 || end->directions[0] != Turned(heading, 1)) continue;
        const int span = CornerSpan(corner->at, end->at);
        if (span > longest) {
          longest = span;
          furthest = end;
        }
      }
      if (furthest) furthest->directions.push_back(Reversed(heading));
    }
  }
}

// A corner of a box, and which one follows it against the clock.
struct CJXQDFLR_QuadrantPoint {
  PixelPoint at;
  int type;  // 0 top right, 1 top left, 2 bottom left, 3 bottom right
};

std::vector<CJXQDFLR_QuadrantPoint> MakeQuadrantPoints(const Corners& corners) {
  constexpr std::array<Heading, 2> kHeadings[] = {
      {kLeft, kDown}, {kRight, kDown}, {kRight, kUp}, {kLeft, kUp}};
  std::vector<CJXQDFLR_QuadrantPoint> points;
  for (const CJXQDFLR_CornerPoint& corner : corners) {
    if (corner.directions.size() != 2) continue;
    for (int type = 0; type < 4; ++type) {
      if (corner.Heads(kHeadings[type][0]) && corner.Heads(kHeadings[type][1])) {
        points.push_back({corner.at, type});
        break;
      }
    }
  }
  return points;
}

// How far the next corner of the box is; nothing when `to` can't be it.
std::optional<int> DistanceToNext(const CJXQDFLR_QuadrantPoint& from, const CJXQDFLR_QuadrantPoint& to) {
  if (to.type != (from.type + 1) % 4) return std::nullopt;
  const PixelPoint way = to.at - from.at;
  const int distances[] = {-way.x, way.y, way.x, -way.y};
  const int aside = from.type % 2 == 0 ? way.y : way.x;
  return aside == 0 && distances[from.type] > 0 ? std::optional(distances[from.type]) : std::nullopt;
}

std::vector<PixelRect> BuildRectanglesFromCorners(const Corners& corners) {
  constexpr size_t kLeastPoints = 3;  // of a box; the fourth corner may be rounded off
  std::vector<PixelRect> boxes;
  if (corners.size() < 4) return boxes;
  std::vector<CJXQDFLR_QuadrantPoint> points = MakeQuadrantPoints(corners);
  base::WorkBudget budget(20'000'000);  // a page of combs has thousands of corners that make no box
  for (size_t start = 0; points.size() >= kLeastPoints && start < points.size();) {
    std::vector<size_t> chain{start};
    while (chain.size() < 5) {
      std::optional<size_t> next;
      int shortest = kNoIndex;
      for (size_t i = 0; i < points.size(); ++i) {
        const std::optional<int> distance = DistanceToNext(points[chain.back()], points[i]);
        if (!distance || *distance > shortest) continue;
        shortest = *distance;
        next = i;
      }
      if (!next || *next == start) break;
      chain.push_back(*next);
    }
    if (!budget.Spend(std::ssize(points) * std::ssize(chain))) break;
    if (chain.size() < kLeastPoints || chain.size() > 4) {
      ++start;
      continue;
    }
    PixelRect box;
    for (const size_t i : chain) box.Union({points[i].at.x, points[i].at.y, 1, 1});
    boxes.push_back(box);
    std::ranges::sort(chain, std::greater());
    for (const size_t i : chain) points.erase(points.begin() + i);
    start = 0;
  }
  return boxes;
}

}  // namespace

std::vector<PixelRect> TraceRectangles(const KeyBitmap& picture) {
  for (int y = 0; y < picture.height(); ++y) {
    const std::span<const Argb> row = picture.Row(y);
    const auto first = std::ranges::find_if(row, IsRulePixel);
    if (first == row.end()) continue;
    Corners corners = RuleWalk(picture).Follow({static_cast<int>(first - row.begin()), y});
    FilterCorners(corners, picture.width());
    LinkCorners(corners);
    return BuildRectanglesFromCorners(corners);
  }
  return {};
}

}  // namespace layout
