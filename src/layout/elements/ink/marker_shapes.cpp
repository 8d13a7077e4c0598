// Tells the rounded corners of frames and tables from other curves.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_parts.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// When a side runs along an axis.
constexpr PerEdition<float> kGreatestSine{.full = 0.175f, .lite = 0.17365f};
constexpr float kLeastLength = 1.25f;  // points

// A path's points are in its own space, whereas the boxes they are judged against are on the page.
// The point travels as a rectangle without size, whose centre is the result.
CJXQDFLR_Point OnPage(const CJXQDFLR_PathElement& path, CJXQDFLR_Point point) {
  return CJXQDFLR_Rect{point.x, point.x, point.y, point.y}.Transformed(path.GetMatrix()).Center();
}

bool HasFourLongSides(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box) {
  constexpr float kShareOfWidth = 0.85f, kShareOfHeight = 0.6f;
  // In either edition this allows about ten degrees off the axis.
  const float sine = kGreatestSine[path.GetVersion()];
  const CJXQDFLR_IntRange segments = path.GetSegmentRange();
  int horizontal = 0, vertical = 0;
  for (int index = segments.begin; index < segments.end; ++index) {
    const PathPart part = path.GetPartPoint(index);
    if (part.IsCurve()) continue;
    const CJXQDFLR_Segment side{OnPage(path, part.start), OnPage(path, part.end)};
    if (side.IsNearHorizontal(sine, kLeastLength)) {
      // In a box of 100 by 50, a horizontal side must be longer than 85 and a vertical one longer
      // than 30. Shorter sides are passed over and do no harm; two long ones each way are enough.
      horizontal += path.GetSegmentRect(index).Width() > kShareOfWidth * box.Width();
    } else if (side.IsNearVertical(sine, kLeastLength)) {
      vertical += path.GetSegmentRect(index).Height() > kShareOfHeight * box.Height();
    }
  }
  return horizontal >= 2 && vertical >= 2;
}

// It has no one colour, or is bare but for a line too thin to count.
bool LooksLikeAnOutline(const CJXQDFLR_PathElement& path) {
  constexpr float kClearlyInked = 125;
  const std::optional<Argb> color = GetElementColor(path);
  if (!color) return true;
  // An unstroked path gets no stroke colour here, so a bare one without a line is no outline.
  const std::optional<Argb> stroke = path.IsStrokedPath() ? GetPathStrokeColor(*path.link()) : std::nullopt;
  return color == kNoInk && stroke && ArgbColorDistance(*stroke, kNoInk) > kClearlyInked;
}

bool IsHollow(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box) {
  constexpr float kRim = 0.1f;  // of a side; one unit at least
  // A box of 200 by 50 loses 20 at the left and right and 5 at the top and bottom, which leaves
  // 160 by 40. The rim keeps the frame's own line out of the sample.
  const CJXQDFLR_Rect inner =
      box.Inflated(-std::max(1.0f, kRim * box.Width()), -std::max(1.0f, kRim * box.Height()));
  const std::optional<Argb> color = GetElementColorInRect(path, inner);
  // Several colours inside give no value and so count as filled; a single colour must be wholly
  // transparent.
  return color && pdf::AlphaOf(*color) == 0;
}

bool IsOneSmallArc(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box) {
  constexpr float kLargest = 32, kSquareWithin = 0.1f;  // points; the other is a share
  const CJXQDFLR_IntRange segments = path.GetSegmentRange();
  if (segments.Length() != 1 || !path.PartIsCurve(segments.begin)) return false;
  const CJXQDFLR_Rect arc = path.GetSegmentRect(segments.begin);
  // The element may be one segment of a larger path. The arc must therefore span the box of the
  // whole path object, and be nearly square: 10 by 10.9 passes, 10 by 11.1 doesn't.
  return FloatNearlyEqual(arc.left, box.left) && FloatNearlyEqual(arc.right, box.right) &&
         FloatNearlyEqual(arc.bottom, box.bottom) && FloatNearlyEqual(arc.top, box.top) &&
         arc.LongSide() < kLargest && arc.LongSide() - arc.ShortSide() < kSquareWithin * arc.ShortSide();
}

// The corner towards which the path's one arc bulges.
RoundedCorner BulgeOf(const CJXQDFLR_PathElement& path) {
  // Draws the chord from the first point to the last and looks on which side of it the first
  // control point lies. This side and the slope of the chord together give the corner.
  const PathPoints points = path.GetPathObject().path.GetPoints();
  if (points.size() != 3 && points.size() != 4) return kNoCorner;
  const CJXQDFLR_Point first = OnPage(path, PositionOf(points.front()));
  const CJXQDFLR_Point control = OnPage(path, PositionOf(points[1]));
  const CJXQDFLR_Point last = OnPage(path, PositionOf(points.back()));
  // A chord this close to upright has no usable slope, and the division below could be by zero.
  if (FloatNearlyEqual(first.x, last.x, 1)) return kNoCorner;
  const float slope = (last.y - first.y) / (last.x - first.x);
  // The height of the chord at the control point. From (0, 0) to (10, 10) with a control point at
  // (0, 5), the slope is 1 and the chord is at 0; 5 lies above it, so the arc bulges to the top
  // left.
  const float chord = control.x * slope + (last.y - last.x * slope);
  if (slope == 0 || control.y == chord) return kNoCorner;
  if (control.y > chord) return slope > 0 ? kTopLeft : kTopRight;
  return slope > 0 ? kBottomRight : kBottomLeft;
}

RoundedCorner CornerTouched(const CJXQDFLR_Rect& arc, const CJXQDFLR_Rect& box) {
  const auto near = [](float a, float b) { return FloatNearlyEqual(a, b, 1); };
  const bool top = near(arc.top, box.top), bottom = near(arc.bottom, box.bottom);
  if (!top && !bottom) return kNoCorner;
  // Top goes before bottom and left before right, so an arc that reaches opposite edges is put
  // down to the first of them.
  if (near(arc.left, box.left)) return top ? kTopLeft : kBottomLeft;
  if (near(arc.right, box.right)) return top ? kTopRight : kBottomRight;
  return kNoCorner;
}

bool HasArcsOnlyInCorners(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box) {
  constexpr float kArcsToASide = 3;  // more than so many would fit
  const CJXQDFLR_Segment diagonal{{box.left, box.top}, {box.right, box.bottom}};
  // A very flat box is measured along its width, since its corner arcs may take up its whole
  // height; others go by height. At 200 by 20 an arc must be narrower than 66.7, at 200 by 60
  // lower than 20.
  const Axis axis =
      diagonal.IsNearHorizontal(kGreatestSine[path.GetVersion()], kLeastLength) ? Axis::X : Axis::Y;
  const CJXQDFLR_IntRange segments = path.GetSegmentRange();
  bool has_arc = false;
  for (int index = segments.begin; index < segments.end; ++index) {
    if (!path.PartIsCurve(index)) continue;
    const CJXQDFLR_Rect arc = path.GetSegmentRect(index);
    const RoundedCorner corner = box.Contains(arc) ? CornerTouched(arc, box) : kNoCorner;
    // One curve away from the corners, or one too long, refuses the whole path. Straight segments
    // have been skipped and may lie anywhere.
    if (corner == kNoCorner || !(Along(arc, axis).Length() * kArcsToASide < Along(box, axis).Length())) {
      return false;
    }
    // With several arcs, the corner of the last one stands.
    path.findings().rounded_corner = corner;
    has_arc = true;
  }
  return has_arc;
}

}  // namespace

bool FindRoundedCorners(const CJXQDFLR_PathElement& path) {
  // A path in which characters have been recognised is taken for writing, whatever its curves look
  // like.
  if (path.GetPartCounts().curved <= 0 || ElementPartsHaveMarks(path)) return false;
  const CJXQDFLR_Rect box = path.link()->GetBBox(Space::kPage);
  // The sides are tested first because this needs geometry alone, while the two tests after it ask
  // for the colour of the element.
  if (HasFourLongSides(path, box) && LooksLikeAnOutline(path) && IsHollow(path, box)) return true;
  // A lone arc fills its box and touches all four edges, so CornerTouched couldn't tell its
  // corner, and it could never be under a third of the box. Its bulge has to decide instead.
  if (!IsOneSmallArc(path, box)) return HasArcsOnlyInCorners(path, box);
  const RoundedCorner corner = BulgeOf(path);
  if (corner != kNoCorner) path.findings().rounded_corner = corner;
  return corner != kNoCorner;
}

bool CJXQDFLR_PathElement::OnlyRoundsCorners() const {
  // Worked out at the first call and kept, false as well as true. The same findings also receive
  // the corner.
  if (!findings_.only_rounds_corners) findings_.only_rounds_corners = FindRoundedCorners(*this);
  return *findings_.only_rounds_corners;
}

}  // namespace layout
