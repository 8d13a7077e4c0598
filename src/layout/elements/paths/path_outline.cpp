/*
 * Reduces a path's parts to a polygon and tells whether two such polygons touch, cross or contain
 * one another. Curves are halved until nearly flat; every piece adds a corner to the polygon and a
 * chord that remembers how far the curve may stray from it. The meeting test goes from a point in
 * a polygon through crossing edges to distances between chords, and the pairwise steps give up,
 * finding nothing, when there are too many pairs.
 */
#include "layout/elements/paths/path_outline.h"

namespace layout {
namespace {

using Point = CJXQDFLR_Point;
using Polygon = std::span<const Point>;
using Chord = PathOutline::Chord;

// In the path's units. A curve that strays absurdly far is not worth following.
constexpr float kFlatEnough = 5;
constexpr float kAbsurdDeviation = 100000 * kFlatEnough;
// At that rate even a deviation just under the absurd one, 500000, falls to about 1.9 after nine
// halvings.
constexpr int kMaxHalvings = 10;  // each quarters the deviation, unless rounding interferes

// Outlines with more pairs than this are not compared edge by edge.
constexpr size_t kTooManyPairs = 450 * 450;

Point Midpoint(Point a, Point b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }

// The cross product: its sign tells the side of the line on which p lies, and divided by the
// length of ab it is the distance. For (0,0), (4,0) and (1,3) it is 12, so the distance is 3.
float SideOf(Point a, Point b, Point p) { return (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x); }

bool SegmentsIntersect(Point a, Point b, Point c, Point d) {
  for (const Axis axis : base::kAxes) {
    if (std::max(a[axis], b[axis]) < std::min(c[axis], d[axis])) return false;
    if (std::max(c[axis], d[axis]) < std::min(a[axis], b[axis])) return false;
  }
  // A product of zero counts as meeting, so touching ends do. Segments on one line also give zero;
  // the test of extents above has rejected those that lie apart.
  return !(SideOf(c, d, a) * SideOf(c, d, b) > 0) && !(SideOf(a, b, c) * SideOf(a, b, d) > 0);
}

bool EdgesIntersect(Polygon a, Polygon b) {
  if (a.size() * b.size() >= kTooManyPairs) return false;
  for (size_t i = 0, before_i = a.size() - 1; i < a.size(); before_i = i++) {
    for (size_t j = 0, before_j = b.size() - 1; j < b.size(); before_j = j++) {
      if (SegmentsIntersect(a[before_i], a[i], b[before_j], b[j])) return true;
    }
  }
  return false;
}

bool PointInPolygon(Polygon polygon, Point p) {
  bool inside = false;
  Point from = polygon.back();
  for (const Point& to : polygon) {
    // Counts the edges to the left of p. The range of y is open below, so a corner shared by two
    // edges is not counted twice on the way up, and a level edge never reaches the division by
    // zero.
    if (std::min(to.y, from.y) < p.y && p.y <= std::max(to.y, from.y) && (p.x >= to.x || p.x >= from.x)) {
      inside ^= p.x > to.x + (p.y - to.y) / (from.y - to.y) * (from.x - to.x);
    }
    from = to;
  }
  return inside;
}

bool ChordNear(const CJXQDFLR_Segment& chord, float tolerance, Point p) {
  const float a = PointDistance(chord.start, p), b = PointDistance(chord.end, p), c = chord.Length();
  if (a < kEpsilon || b < kEpsilon) return true;
  // By Pythagoras, the angle at the start is then right or obtuse, so the start is the nearest
  // point. For a chord from (0,0) to (4,0) and p at (-3,0), 49 >= 16 + 9, and the distance is 3. A
  // chord without length also ends here.
  if (b * b >= c * c + a * a) return a <= tolerance;
  if (a * a >= c * c + b * b) return b <= tolerance;
  return std::fabs(SideOf(chord.start, chord.end, p)) <= tolerance * c;
}

// Segments that do not cross are closest at one of their ends, so four checks suffice. Crossing
// ones can slip through, which is why Meets tries EdgesIntersect first.
bool EndsComeNear(const CJXQDFLR_Segment& a, const CJXQDFLR_Segment& b, float tolerance) {
  return ChordNear(a, tolerance, b.start) || ChordNear(a, tolerance, b.end) ||
         ChordNear(b, tolerance, a.start) || ChordNear(b, tolerance, a.end);
}

bool CurvesTouchEdges(std::span<const Chord> chords, Polygon corners) {
  if (chords.size() * corners.size() >= kTooManyPairs) return false;
  for (const Chord& chord : chords) {
    for (size_t i = 1; i < corners.size(); ++i) {
      if (EndsComeNear(chord, {corners[i - 1], corners[i]}, chord.tolerance)) return true;
    }
  }
  return false;
}

bool CurvesTouch(std::span<const Chord> first, std::span<const Chord> second) {
  for (const Chord& a : first) {
    for (const Chord& b : second) {
      if (EndsComeNear(a, b, a.tolerance + b.tolerance)) return true;
    }
  }
  return false;
}

}  // namespace

float BezierMaxDeviation(const BezierCurve& curve) {
  constexpr float kShortestChord = 0.03f;
  const float length = PointDistance(curve[0], curve[3]);
  if (!(length > kShortestChord)) return 0;
  const float y1 = SideOf(curve[0], curve[3], curve[1]) / length;
  const float y2 = SideOf(curve[0], curve[3], curve[2]) / length;
  if (std::fabs(y1) < kEpsilon && std::fabs(y2) < kEpsilon) return 0;

  const auto height_at = [&](double t) -> float {
    return t >= 0 && t < 1 ? std::fabs(3 * t * (1 - t) * ((1 - t) * y1 + t * y2)) : 0;
  };
  // The height is greatest where its derivative, a t^2 + b t + c, is zero.
  const double a = 9 * (y1 - y2), b = 6 * (y2 - 2 * y1), c = 3 * y1;
  // Equal heights leave a linear equation: with y1 = y2 = 4, b is -24 and c is 12, so t is 0.5 and
  // the height 3.
  if (std::fabs(a) < kEpsilon) return height_at(-c / b);
  const double discriminant = b * b - 4 * a * c;
  if (discriminant < 0) return 0;
  const double root = std::sqrt(discriminant);
  return std::max(height_at((root - b) / (2 * a)), height_at((-root - b) / (2 * a)));
}

PathOutline::PathOutline(PathPoints points, PathParts parts) {
  for (const PathPart& part : parts) {
    if (part.start == part.end) continue;
    if (corners_.empty()) corners_.push_back(part.start);
    if (part.IsCurve()) {
      const int first = part.points.begin;
      const Point second = part.points.Length() > 1 ? PositionOf(points[first + 1]) : Point{0, 0};
      Flatten({part.start, PositionOf(points[first]), second, part.end}, 0);
    } else {
      corners_.push_back(part.end);
    }
  }
}

void PathOutline::Flatten(const BezierCurve& curve, int depth) {
  const float deviation = BezierMaxDeviation(curve);
  // A curve that strays 60 gives halves of about 15 and quarters of about 3.75, hence four chords.
  // The start is not added, being the last corner already, and taking the first half first keeps
  // the corners in path order.
  if (!(deviation > kFlatEnough && deviation < kAbsurdDeviation) || depth == kMaxHalvings) {
    corners_.push_back(curve[3]);
    chords_.push_back({{curve[0], curve[3]}, deviation});
    return;
  }
  const Point first = Midpoint(curve[0], curve[1]), inner = Midpoint(curve[1], curve[2]);
  const Point last = Midpoint(curve[2], curve[3]);
  const Point before = Midpoint(first, inner), after = Midpoint(inner, last);
  const Point middle = Midpoint(before, after);
  Flatten({curve[0], first, before, middle}, depth + 1);
  Flatten({middle, after, last, curve[3]}, depth + 1);
}

bool PathOutline::Meets(const PathOutline& other) const {
  if (corners_.empty() || other.corners_.empty()) return false;
  if (PointInPolygon(corners_, other.corners_[0]) || PointInPolygon(other.corners_, corners_[0])) return true;
  if (EdgesIntersect(corners_, other.corners_)) return true;
  if (CurvesTouchEdges(chords_, other.corners_) || CurvesTouchEdges(other.chords_, corners_)) return true;
  // Each chord came with a corner, so this product also bounds the pairs of chords.
  return chords_.size() * other.corners_.size() < kTooManyPairs && CurvesTouch(chords_, other.chords_);
}

int64_t PathOutline::CostOfMeeting(const PathOutline& other) const {
  constexpr int kCostOfCurves = 30;  // distances are dear
  const size_t pairs = std::min(corners_.size() * other.corners_.size(), kTooManyPairs);
  const bool curved = !chords_.empty() || !other.chords_.empty();
  return static_cast<int64_t>(corners_.size() + other.corners_.size() + pairs * (curved ? kCostOfCurves : 1));
}

}  // namespace layout
