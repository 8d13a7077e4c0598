/*
 * Decides whether a path is taken apart, and groups the subpaths of one that is into shapes.
 * AnatomyOf passes the verdict of ClassifyPath to a PathAnatomy, which lists the parts at once and
 * groups shapes on the first request. Grouping compares subpaths in pairs and spends from one
 * budget, which the cache owns and its anatomies refer to, so the cache must outlive such
 * requests. The verdict on a large path depends on the page total, 0 until SetPageTotal.
 */
#include "layout/elements/paths/path_shapes.h"

#include "base/limits.h"
#include "layout/elements/paths/path_outline.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

using pdf::PointKind;

// ---- Is it worth taking apart?

// In points of the path.
constexpr size_t kSmallPath = 16;  // quicker analysed again than kept
constexpr size_t kAlwaysSplit = 225;
constexpr size_t kLargePath = 450;
constexpr size_t kPointsPerRectangle = 5;

// The size from which a large path stays whole, filled grids aside. With 70,000 points on the page
// it is 900; 0 lets none through.
size_t TooManyPoints(int page_total) {
  if (page_total >= 90000) return 0;
  if (page_total >= 67500) return 900;
  return page_total >= 33750 ? 2250 : 4500;
}

// Needs exactly five points. Each of the sides 1-0, 2-1, 3-2 and 3-0 must share an x or a y.
std::optional<CJXQDFLR_Rect> AsClosedRectangle(PathPoints five) {
  const auto in_line = [&](int a, int b) {
    return FloatNearlyEqual(five[a].x, five[b].x) || FloatNearlyEqual(five[a].y, five[b].y);
  };
  if (!five[4].close || !in_line(3, 0)) return std::nullopt;
  for (int corner = 1; corner <= 3; ++corner) {
    if (five[corner].kind != PointKind::Line || !in_line(corner, corner - 1)) return std::nullopt;
  }
  return GetPathStrokedBox(five, nullptr);
}

struct DashPattern {
  bool bars = false;  // a bar code
  bool dots = false;  // a square code of tiny cells
};

// 60 bars of 1 by 10, set 2 apart, span 119 and have widths of 60 in total, more than a quarter,
// so they are a bar code. Set 9 apart they span 532, a quarter of which is 133.
DashPattern DetectDashPattern(const CJXQPDF_PathObject& path) {
  constexpr float kWidestBar = kDefaultFontSize / 2, kWidestDot = kDefaultFontSize / 4;
  constexpr float kBarSlenderness = 5;
  constexpr float kLeastBarCoverage = 0.25f;
  constexpr float kLargestCode = 50;  // points

  const PathPoints points = path.path.GetPoints();
  if (points.size() % kPointsPerRectangle != 0 || !PathIsFilled(path) || PathIsStroked(path)) return {};
  DashPattern found{.bars = true, .dots = true};
  CJXQDFLR_Rect all;
  float widths = 0;
  for (size_t first = 0; first < points.size(); first += kPointsPerRectangle) {
    const std::optional<CJXQDFLR_Rect> box = AsClosedRectangle(points.subspan(first, kPointsPerRectangle));
    if (!box) return {};
    all.Union(*box);
    widths += box->Width();
    found.bars &= box->Width() < kWidestBar && box->Height() > kBarSlenderness * box->Width();
    found.dots &= box->Width() < kWidestDot && FloatNearlyEqual(box->Height(), box->Width());
  }
  found.bars &=
      all.Height() < kLargestCode && all.Height() < all.Width() && widths > kLeastBarCoverage * all.Width();
  // More points than square units: a code 20 wide needs more than 80 cells of five points.
  found.dots &=
      points.size() > all.Area() && FloatNearlyEqual(all.Width(), all.Height()) && all.Width() < kLargestCode;
  return found;
}

// Curves and short slanted strokes make a drawing; rulings have neither.
bool HasFineDetail(PathPoints points) {
  for (size_t index = 0; index < points.size(); ++index) {
    if (points[index].kind == PointKind::Bezier) return true;
    if (points[index].kind != PointKind::Line || index == 0) continue;
    const CJXQDFLR_Segment line{PositionOf(points[index - 1]), PositionOf(points[index])};
    const float length = line.Length();
    if (length >= kEpsilon && length < kDefaultFontSize && !line.IsHorizontalLine() &&
        !line.IsVerticalLine()) {
      return true;
    }
  }
  return false;
}

// ---- Its subpaths

struct Subpath {
  CJXQDFLR_IntRange points;
  // A view into the caller's list, which must live longer.
  PathParts parts;
  CJXQDFLR_Rect box;
  int shape = -1;
  std::optional<PathOutline> outline = std::nullopt;  // made when its box first meets another
};

// A subpath reaches up to the next move from which something is drawn. Those that go nowhere are left out.
std::vector<Subpath> ListSubpaths(PathPoints points, PathParts parts) {
  const int count = static_cast<int>(points.size());
  const auto starts_subpath = [&](int index) {
    return points[index].kind == PointKind::Move &&
           (points[index].close || (index + 1 < count && points[index + 1].kind != PointKind::Move));
  };
  std::vector<Subpath> subpaths;
  // `end++` sets `begin` to the old end and `end` one further, so the search does not stop at the
  // subpath's own move. The first subpath begins at point 0, move or not.
  for (int begin = 0, end = 1; begin < count; begin = end++) {
    while (end < count && !starts_subpath(end)) ++end;
    const auto next = std::ranges::find_if(parts, [&](const PathPart& p) { return p.points.begin >= end; });
    const PathParts own(parts.begin(), next);
    parts = parts.subspan(own.size());
    // Also true of no parts, as after a lone move.
    if (std::ranges::all_of(own, [](const PathPart& part) { return part.start == part.end; })) continue;
    subpaths.push_back({{begin, end}, own, GetPathStrokedBox(points.subspan(begin, end - begin), nullptr)});
  }
  return subpaths;
}

// Of a filled path, whose last side need not be drawn.
bool IsUprightRectangle(const Subpath& subpath) {
  const auto is_upright = [](const auto& a, const auto& b) { return a.x == b.x || a.y == b.y; };
  const auto& sides = subpath.parts;
  const bool has_all_sides =
      sides.size() == 4 || (sides.size() == 3 && is_upright(sides.back().end, sides.front().start));
  return has_all_sides && std::ranges::all_of(sides, [&](const PathPart& side) {
           return !side.IsCurve() && is_upright(side.start, side.end);
         });
}

// The borders of a table: thin boxes in both directions, and more than a frame has.
bool DrawGrid(std::span<const Subpath> subpaths) {
  constexpr size_t kFrame = 4;
  constexpr float kSlender = 4;
  if (subpaths.size() <= kFrame || !std::ranges::all_of(subpaths, IsUprightRectangle)) return false;
  PerAxis<float> thickest{0, 0};
  for (const Subpath& subpath : subpaths) {
    const Axis axis = subpath.box.Width() > subpath.box.Height() ? Axis::X : Axis::Y;
    if (subpath.box.LongSide() >= kSlender * subpath.box.ShortSide())
      thickest[axis] = std::max(thickest[axis], subpath.box.ShortSide());
  }
  const float most = 1.5f * std::min(thickest.x, thickest.y);
  return std::ranges::all_of(subpaths, [&](const Subpath& box) { return box.box.ShortSide() <= most; });
}

// Curves and slanted lines rule a grid out before its boxes are listed.
bool IsGrid(PathPoints points) {
  constexpr size_t kMostPoints = 20'000;
  if (points.size() > kMostPoints) return false;
  for (size_t index = 0; index < points.size(); ++index) {
    if (points[index].kind == PointKind::Bezier) return false;
    if (points[index].kind == PointKind::Line && index > 0 && points[index].x != points[index - 1].x &&
        points[index].y != points[index - 1].y) {
      return false;
    }
  }
  const std::vector<PathPart> parts = ListPathParts(points);
  return DrawGrid(ListSubpaths(points, parts));
}

// Up to 225 points all but an empty path is taken apart, and below 450 all but bar codes. From
// there on a filled grid goes through before the size limit is asked; other paths must pass three
// tests, the size first, as it costs nothing.
bool ClassifyPath(const CJXQPDF_PathObject& path, int page_total) {
  const PathPoints points = path.path.GetPoints();
  if (points.size() <= kAlwaysSplit) return !points.empty();
  if (points.size() < kLargePath) return !DetectDashPattern(path).bars;
  // The ends of thin rules would pass for fine detail.
  if (PathIsFilled(path) && !PathIsStroked(path) && IsGrid(points)) return true;
  return points.size() < TooManyPoints(page_total) && !HasFineDetail(points) && !DetectDashPattern(path).dots;
}

// ---- Taking it apart

bool BelongTogether(Subpath& earlier, Subpath& later, PathPoints points, base::WorkBudget& budget) {
  if (!earlier.box.Meets(later.box)) return false;
  if (budget.IsExhausted()) return true;
  for (Subpath* subpath : {&earlier, &later}) {
    if (!subpath->outline) subpath->outline.emplace(points, subpath->parts);
  }
  budget.Spend(earlier.outline->CostOfMeeting(*later.outline));
  return earlier.outline->Meets(*later.outline);
}

// Each subpath joins the first one that it meets. Two shapes that it links stay two.
std::vector<PathShape> GroupIntoShapes(PathPoints points, PathParts parts, base::WorkBudget& budget) {
  std::vector<Subpath> subpaths = ListSubpaths(points, parts);
  std::vector<PathShape> shapes;
  // Rules of a grid meet at the crossings, yet each stays a shape of its own.
  if (DrawGrid(subpaths)) {
    for (const Subpath& rule : subpaths) shapes.push_back({rule.points});
    return shapes;
  }
  for (auto subpath = subpaths.begin(); subpath != subpaths.end(); ++subpath) {
    // Earlier subpaths only, so the one that is met has its shape number. If none is, the search
    // returns `subpath`.
    const auto met = std::find_if(subpaths.begin(), subpath, [&](Subpath& earlier) {
      return BelongTogether(earlier, *subpath, points, budget);
    });
    if (met == subpath) shapes.emplace_back();
    subpath->shape = met == subpath ? static_cast<int>(shapes.size()) - 1 : met->shape;
    shapes[subpath->shape].push_back(subpath->points);
  }
  return shapes;
}

}  // namespace

PathAnatomy::PathAnatomy(const CJXQPDF_PathObject& path, bool splittable, base::WorkBudget& budget)
    : object_(path), points_(path.path), splittable_(splittable), budget_(budget) {
  if (splittable) parts_ = ListPathParts(points_.GetPoints());
}

// The address alone might be that of an object which has taken a dead one's place.
bool PathAnatomy::Describes(const CJXQPDF_PathObject& path) const {
  return &object_ == &path && points_ == path.path;
}

PathParts PathAnatomy::PartsIn(CJXQDFLR_IntRange range) const {
  // A range that reaches outside is refused whole, not trimmed.
  if (!range.HasLength() || range.begin < 0 || range.end > std::ssize(parts_)) return {};
  return parts().subspan(range.begin, range.Length());
}

CJXQ_PathData PathAnatomy::ExtractPathParts(CJXQDFLR_IntRange range) const {
  return layout::ExtractPathParts(points_.GetPoints(), PartsIn(range));
}

CJXQDFLR_Rect PathAnatomy::GetPathPartRangeRect(CJXQDFLR_IntRange range) const {
  return layout::GetPathPartRangeRect(object_, PartsIn(range));
}

const std::vector<PathShape>& PathAnatomy::GetPathShapes() const {
  if (!shapes_) {
    const PathPoints points = points_.GetPoints();
    const CJXQDFLR_IntRange all{0, static_cast<int>(points.size())};
    shapes_ = splittable_ ? GroupIntoShapes(points, parts_, budget_) : std::vector(1, PathShape{all});
  }
  return *shapes_;
}

CJXQ_PathData PathAnatomy::ExtractPathShape(int index) const {
  if (index < 0 || index >= GetPathShapeCount()) return {};
  const PathPoints points = points_.GetPoints();
  std::vector<CJXQ_PathPoint> extract;
  for (const CJXQDFLR_IntRange& subpath : GetPathShapes()[index]) {
    // The first subpath may begin without a move. Where there is one, a second at the same place
    // draws nothing.
    if (splittable_) extract.push_back({points[subpath.begin].x, points[subpath.begin].y, PointKind::Move});
    extract.insert(extract.end(), points.begin() + subpath.begin, points.begin() + subpath.end);
  }
  return CJXQ_PathData(std::move(extract));
}

CJXQDFLR_Rect PathAnatomy::GetPathShapeRect(int index) const {
  const CJXQ_StrokeStyleData* style = object_.stroke_style.Get();
  // The one shape is the whole path, so nothing needs copying.
  if (!splittable_ && index == 0) return GetPathStrokedBox(points_.GetPoints(), style);
  return GetPathStrokedBox(ExtractPathShape(index).points(), style);
}

PathShapeCache::PathShapeCache() : budget_(base::limits::kLayoutWorkPerPage) {}

// Verdicts on large paths may change with the total; the small one's cannot. Anatomies already
// handed out live on through their shared pointers.
void PathShapeCache::SetPageTotal(int points) {
  page_total_ = points;
  large_.clear();
}

// All small paths share one slot, so switching between two of them analyses each anew. For a
// larger one the lookup adds an empty entry, filled below.
std::shared_ptr<const PathAnatomy> PathShapeCache::AnatomyOf(const CJXQPDF_PathObject& path) {
  auto& kept = path.path.GetPoints().size() <= kSmallPath ? latest_small_ : large_[&path];
  if (!kept || !kept->Describes(path)) {
    kept = std::make_shared<PathAnatomy>(path, ClassifyPath(path, page_total_), budget_);
  }
  return kept;
}

}  // namespace layout
