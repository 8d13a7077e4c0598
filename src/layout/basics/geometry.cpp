/*
 * Decides what boxes and segments look like and how two boxes lie to each other, with tolerances
 * for imprecise drawings. Shape tests take the diagonal of a box as its direction, so a thin box
 * counts as a line when its diagonal runs close to an axis. OverlapIsMarginal sorts pairs into
 * thin and thick boxes and hands each kind to its own helper. Most tests rely on comparisons with
 * NaN being false, so that a null box fails them.
 */
#include "layout/basics/geometry.h"

#include "layout/basics/rule_thickness.h"

namespace layout {
namespace {

// A shorter segment has no direction to speak of.
constexpr float kShortestLine = 1.25f;  // points

// The sine is rise over length. kEpsilon keeps a segment of no length from dividing by zero, even
// when min_length is 0.
bool RisesLessThan(float rise, float length, float max_sine, float min_length) {
  return length >= std::max(min_length, kEpsilon) && std::fabs(rise) / length < max_sine;
}

CJXQDFLR_Segment DiagonalOf(const CJXQDFLR_Rect& rect) {
  return {{rect.left, rect.top}, {rect.right, rect.bottom}};
}

// A dash of a dashed rule is too short to be slender, so it may be a little stouter.
bool IsShortDash(const CJXQDFLR_Rect& rect) {
  constexpr float kSinThirteenDegrees = 0.2249f;
  constexpr float kHalfCharacter = kDefaultFontSize / 2;
  const CJXQDFLR_Segment diagonal = DiagonalOf(rect);
  // A dash of 8 by 1.5 has a diagonal of 8.14 and a sine of 0.184: too steep for the ten degrees
  // of other lines, but accepted here.
  return rect.ShortSide() < kHalfCharacter && rect.LongSide() > kHalfCharacter &&
         rect.LongSide() < kDefaultFontSize &&
         (diagonal.IsNearHorizontal(kSinThirteenDegrees, 0) ||
          diagonal.IsNearVertical(kSinThirteenDegrees, 0));
}

// ---- Marginal overlaps

// Shares up to which an overlap is marginal: of a line's length, of the extent across a line, of a box.
constexpr double kNearEnd = 0.1f;
constexpr double kNearBorder = 0.15f;
constexpr double kNarrowStrip = 0.2f;

bool IsThin(const CJXQDFLR_Rect& rect) { return rect.ShortSide() < thickest::kFineRule; }
// Only the width is looked at, so a box that is thin both ways counts as vertical.
Axis DirectionOfLine(const CJXQDFLR_Rect& line) {
  return line.Width() < thickest::kFineRule ? Axis::Y : Axis::X;
}

// How far the middle of the overlap lies from the nearer end of both boxes together.
float DistanceFromBorder(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, Axis axis) {
  const float middle = Along(a.Intersection(b), axis).Center();
  const CJXQDFLR_FloatRange both = Along(a.United(b), axis);
  return std::min(middle - both.lo, both.hi - middle);
}

bool LinesMeetAtTheirEnds(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  const Axis direction = DirectionOfLine(a);
  if (direction == DirectionOfLine(b)) {
    // Lines from 0 to 100 and from 95 to 200 share 5, less than a tenth of the shorter one, and so
    // merely meet.
    const float shorter = std::min(Along(a, direction).Length(), Along(b, direction).Length());
    return a.Intersection(b).LongSide() < kNearEnd * shorter;
  }
  // In a corner the overlap lies near an end of the joint extent on at least one axis; where lines
  // cross in their middles it is far from the ends on both.
  const float from_border = std::min(DistanceFromBorder(a, b, Axis::X), DistanceFromBorder(a, b, Axis::Y));
  return from_border < kNearEnd * std::min(a.LongSide(), b.LongSide());
}

bool LineGrazesCorner(const CJXQDFLR_Rect& line, const CJXQDFLR_Rect& box) {
  // Either the line barely reaches into the box, or, below, it runs along close to one of its
  // borders.
  if (line.Intersection(box).LongSide() < kNearEnd * line.LongSide()) return true;
  const Axis across = Other(DirectionOfLine(line));
  return DistanceFromBorder(line, box, across) < kNearBorder * Along(line.United(box), across).Length();
}

bool SticksOutLittle(CJXQDFLR_FloatRange outer, CJXQDFLR_FloatRange inner, float ratio) {
  constexpr float kLeastMargin = 2.5f;  // points
  // With a ratio of 0.8 a length of 100 may stick out by about 20 on either side, and a length of
  // 10 by 2.5, not 2. Ratios of 1 and above allow a tenth, not nothing.
  const float margin = std::max((ratio < 1 ? 1 - ratio : 0.1f) * inner.Length(), kLeastMargin);
  return outer.lo - inner.lo <= margin && inner.hi - outer.hi <= margin;
}

}  // namespace

float CJXQDFLR_Segment::Length() const {
  const double dx = double{end.x} - start.x, dy = double{end.y} - start.y;
  return std::sqrt(static_cast<float>(dx * dx + dy * dy));
}

bool CJXQDFLR_Segment::IsNearHorizontal(float max_sine, float min_length) const {
  return RisesLessThan(end.y - start.y, Length(), max_sine, min_length);
}

bool CJXQDFLR_Segment::IsNearVertical(float max_sine, float min_length) const {
  return RisesLessThan(end.x - start.x, Length(), max_sine, min_length);
}

bool CJXQDFLR_Segment::IsHorizontalLine() const { return IsNearHorizontal(kSinTenDegrees, kShortestLine); }
bool CJXQDFLR_Segment::IsVerticalLine() const { return IsNearVertical(kSinTenDegrees, kShortestLine); }

void CJXQDFLR_Rect::AddPoint(float x, float y) {
  // An inverted box is empty too, so its old edges are dropped. In a box that is not empty, a NaN
  // coordinate moves no edge.
  if (IsEmpty()) *this = {x, x, y, y};
  if (left > x) left = x;
  if (x > right) right = x;
  if (bottom > y) bottom = y;
  if (y > top) top = y;
}

void CJXQDFLR_Rect::RecentreAt(float x, float y) {
  *this = CJXQDFLR_Rect{x, x, y, y}.Inflated(Width() / 2, Height() / 2);
}

CJXQDFLR_Rect CJXQDFLR_Rect::Transformed(const CJXQ_Matrix& matrix) const {
  if (IsEmpty()) return *this;
  const CJXQ_FloatRect placed = matrix.TransformRect(ToFloatRect());
  return {placed.left, placed.right, placed.bottom, placed.top};
}

bool CJXQDFLR_Rect::NearlyContains(const CJXQDFLR_Rect& other, float ratio) const {
  // The margins alone would accept a small box that lies wholly outside: 10.2 to 12 ends only 2
  // beyond a range of 0 to 10.
  return Intersects(other) && SticksOutLittle(Horizontal(), other.Horizontal(), ratio) &&
         SticksOutLittle(Vertical(), other.Vertical(), ratio);
}

bool FloatRangesOverlapByRatio(CJXQDFLR_FloatRange outer, CJXQDFLR_FloatRange inner, float ratio) {
  // Contains is asked first because a range of no length inside the outer one has no overlap with
  // a length.
  return outer.Contains(inner) ||
         (outer.Intersection(inner).HasLength() && SticksOutLittle(outer, inner, ratio));
}

bool CJXQDFLR_Rect::OverlapIsMarginal(const CJXQDFLR_Rect& other) const {
  const CJXQDFLR_Rect common = Intersection(other);
  // This comes before the test for containment, so a box without width or height is marginal even
  // inside the other.
  if (!common.HasArea()) return true;
  if (Contains(other) || other.Contains(*this)) return false;
  if (IsThin(*this) && IsThin(other)) return LinesMeetAtTheirEnds(*this, other);

  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_FloatRange mine = Along(*this, axis), theirs = Along(other, axis);
    // Where one extent holds the other, the overlap is a strip, and its thickness decides: 1.5 of
    // a box 10 high is below a fifth and marginal. Boxes that cross have this on both axes, and
    // the strip is then as thick as the thinner box, so they are never marginal.
    if (!mine.Contains(theirs) && !theirs.Contains(mine)) continue;
    const float thinner = std::min(Across(*this, axis).Length(), Across(other, axis).Length());
    return Across(common, axis).Length() < kNarrowStrip * thinner;
  }
  if (IsThin(*this)) return LineGrazesCorner(*this, other);
  if (IsThin(other)) return LineGrazesCorner(other, *this);
  return common.Area() < kNarrowStrip * std::min(Area(), other.Area());
}

bool CJXQDFLR_Rect::IsRuleLike(float max_thickness) const {
  constexpr double kTan85Degrees = 11.4301f, kTan80Degrees = 5.6712f;
  // No dash is as stout as most characters, whose boxes are tested again and again.
  if (IsInvalid() || ShortSide() > 0.25f * LongSide()) return false;
  // A short dash is accepted before max_thickness is looked at, so a smaller limit does not
  // exclude it.
  if (IsShortDash(*this)) return true;

  const double length = LongSide(), thickness = ShortSide();
  const double cap =
      std::min<double>(max_thickness < 0 ? thickest::kLongRule : max_thickness, thickest::kLongRule);
  // The thickness allowed grows with the length, about 8.7 for a length of 100, but never beyond
  // the cap. Short lines may have kShortRule, and the second condition still asks for a length of
  // 5.67 times the thickness.
  return thickness <= std::min(std::max<double>(length / kTan85Degrees, thickest::kShortRule), cap) &&
         length >= thickness * kTan80Degrees &&
         (DiagonalOf(*this).IsHorizontalLine() || DiagonalOf(*this).IsVerticalLine());
}

bool CJXQDFLR_Rect::IsDotLike(float font_size) const {
  // A mark too short to have a direction, even a single point, is no line and therefore passes.
  return !IsInvalid() && LongSide() < (font_size < 0 ? kDefaultFontSize : font_size) * 0.5f &&
         !DiagonalOf(*this).IsHorizontalLine() && !DiagonalOf(*this).IsVerticalLine();
}

void PixelRect::Union(const PixelRect& other) {
  if (other.IsEmpty()) return;
  if (IsEmpty()) {
    *this = other;
    return;
  }
  // The far edges are taken first, since Columns and Rows are computed from the x and y that
  // change next.
  const int right = std::max(Columns().end, other.Columns().end);
  const int bottom = std::max(Rows().end, other.Rows().end);
  x = std::min(x, other.x);
  y = std::min(y, other.y);
  width = right - x;
  height = bottom - y;
}

}  // namespace layout
