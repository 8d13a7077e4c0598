// Ink is drawn as smooth lines through the pen's points or, where the pen told how hard it was pressed, as
// the outline of strokes that swell and thin.

#include <cmath>
#include <span>
#include <vector>

#include "pdf/annot/annotation.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/clouds.h"
#include "pdf/annot/appearance/generators.h"

using pdf::Appearance;
using pdf::ContentText;
using pdf::MaybeAppearance;

namespace {

CJXQ_PointF MidpointOf(CJXQ_PointF a, CJXQ_PointF b) { return (a + b) * 0.5f; }
float DistanceOf(CJXQ_PointF a, CJXQ_PointF b) { return std::hypot(b.x - a.x, b.y - a.y); }

// ---- Lines of even width ----

struct ControlPoints {
  // `before` ends the curve that arrives at the point, `after` starts the one that leaves it.
  CJXQ_PointF before, after;
};

// Those around `middle` on a smooth curve through three points.
ControlPoints SmoothControlPoints(CJXQ_PointF previous, CJXQ_PointF middle, CJXQ_PointF next) {
  const CJXQ_PointF first = MidpointOf(previous, middle), second = MidpointOf(middle, next);
  const float before = DistanceOf(previous, middle), after = DistanceOf(middle, next);
  // Splits the line between the two midpoints in the ratio of the neighbouring distances. For (0,
  // 0), (10, 0), (10, 30) the distances are 10 and 30, so the share is 0.75 and the split lies at
  // (6.25, 3.75). Points that coincide give 0 instead of a division by zero.
  const float share = before + after > 0x1p-23f ? after / (before + after) : 0;
  // Moves both midpoints so that the split falls on `middle`. In the example the shift is (3.75,
  // -3.75) and the controls are (8.75, -3.75) and (13.75, 11.25). They lie on one line through
  // (10, 0), so the curve has no kink there.
  const CJXQ_PointF shift = middle - (second + (first - second) * share);
  return {first + shift, second + shift};
}

// Needs at least one point. One or two points make a straight line, and from three on each segment
// is a curve.
void WriteEvenStroke(ContentText& content, std::span<const CJXQ_PointF> points) {
  content.Move(points[0]);
  if (points.size() <= 2) content.Line(points.back());  // one point: the round caps make a dot
  // Carries the leaving control point from one segment to the next. The first segment has none and
  // uses its own start, as the last one uses its own end.
  CJXQ_PointF control = points[0];
  for (size_t i = 1; i < points.size() && points.size() > 2; ++i) {
    const bool is_last = i + 1 == points.size();
    const ControlPoints around = is_last ? ControlPoints{points[i], points[i]}
                                         : SmoothControlPoints(points[i - 1], points[i], points[i + 1]);
    content.Curve(control, around.before, points[i]);
    control = around.after;
  }
  content.Operator("S");
}

// ---- Strokes of varying width ----

struct PressedPoint {
  CJXQ_PointF position;
  float radius = 0;
};

std::vector<PressedPoint> PressedPointsOf(const CJXQPDF_Array& positions, const CJXQPDF_Array& brush,
                                          float border_width) {
  // The brush holds triples of x, y and pressure, and an incomplete triple at the end is dropped.
  std::vector<PressedPoint> points(brush.size() / 3);
  // Positions are taken from the stroke only if it has exactly one pair for each triple. With 7
  // brush numbers there are 2 points, so the stroke must have 4 numbers, or else the brush's own x
  // and y are used.
  const bool has_positions = positions.size() == 2 * points.size();
  for (size_t i = 0; i < points.size(); ++i) {
    const CJXQPDF_Array& source = has_positions ? positions : brush;
    const size_t first = has_positions ? 2 * i : 3 * i;
    // The pressure scales the border width to a radius, not a diameter: 0.5 at width 4 gives a
    // radius of 2.
    points[i] = {{source.GetNumberAt(first), source.GetNumberAt(first + 1)},
                 brush.GetNumberAt(3 * i + 2) * border_width};
  }
  return points;
}

// The outline goes along one side and comes back along the other.
class BrushOutline {
 public:
  explicit BrushOutline(ContentText& content) : content_(content) {}

  // Returns how far the stroke reaches back beyond its first point, if it got any length.
  std::optional<CJXQ_PointF> Write(std::span<const PressedPoint> points) {
    // The far side is written at once, while the points of the near side are collected for the way
    // back. `points` must not be empty.
    std::optional<CJXQ_PointF> back;
    PressedPoint last = points[0];
    for (const PressedPoint& next : points.subspan(1)) {
      const float length = DistanceOf(last.position, next.position);
      // Points too close to the last accepted one are passed over, since their direction would be
      // unsteady. With a radius of 4 anything nearer than 2 is skipped. `last` stays where it was,
      // so small steps add up until one counts. The negated test also rejects NaN.
      if (!(length > 0) || length < last.radius / 2) continue;
      const CJXQ_PointF along = (next.position - last.position) * (1 / length);
      // A quarter turn clockwise from `along`: a stroke to the right, (1, 0), gives (0, -1). The
      // near side is at plus `across`, the far side at minus.
      const CJXQ_PointF across{along.y, -along.x};
      if (back) {
        // Must run before `far_end_` is replaced, because it joins the end of the previous segment
        // to the start of this one.
        Join(last.position - across * last.radius);
      } else {
        // This is a control point, which the cap doesn't touch: it bulges only about 0.89 of a
        // radius. Being further out, the point is a sufficient bound for the cap.
        back = last.position - along * (2 * last.radius);
        Begin(last.position + across * last.radius, *back, last.position - across * last.radius);
      }
      far_end_ = next.position - across * next.radius;
      near_side_.push_back(next.position + across * next.radius);
      last = next;
    }
    // If no step was long enough, `last` is still the first point, and the stroke becomes a dot of
    // that radius.
    back ? Return(last.position) : WriteDot(last);
    return back;
  }

 private:
  // A round cap from the near side to the far one.
  void Begin(CJXQ_PointF near, CJXQ_PointF back, CJXQ_PointF far) {
    content_.Move(near).Curve(near, back, far);
    near_side_ = {near};
    pen_ = last_join_ = far;
  }
  void Join(CJXQ_PointF far) {
    // Adjoining segments have different directions and end apart from each other, so their corners
    // are averaged. The curve ends halfway between two joins and takes the older join as its
    // control, which rounds the bends.
    const CJXQ_PointF join = MidpointOf(far, far_end_);
    CurveTo(last_join_, MidpointOf(join, last_join_));
    last_join_ = join;
  }
  void Return(CJXQ_PointF stroke_end) {
    // Completes the far side, which so far has only come halfway to the last join.
    CurveTo(last_join_, far_end_);
    CJXQ_PointF passed = stroke_end;
    for (size_t i = near_side_.size(); i-- > 0;) {
      // The first curve bends from the far side around the stroke's end. After that each near
      // point serves as control for a curve to the midpoint before the next one, from the last
      // point back to the first.
      CurveTo(passed, MidpointOf(passed, near_side_[i]));
      passed = near_side_[i];
    }
    content_.Line(near_side_[0]);
    content_.Operator("h").Operator("f");
  }
  void CurveTo(CJXQ_PointF control, CJXQ_PointF end) {
    content_.Curve(pen_, control, end);
    pen_ = end;
  }
  void WriteDot(const PressedPoint& point) {
    const auto [x, y] = point.position;
    AnnotWriteEllipse(content_, {x - point.radius, x + point.radius, y - point.radius, y + point.radius});
    content_.Operator("f");
  }

  ContentText& content_;
  CJXQ_PointF pen_, last_join_, far_end_;
  std::vector<CJXQ_PointF> near_side_;
};

}  // namespace

MaybeAppearance AnnotBuildInkAppearance(CJXQPDF_Annot& annot) {
  CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const CJXQPDF_Array* const strokes = dictionary.GetArrayFor("InkList");
  const CJXQPDF_Array* const brushes = dictionary.GetArrayFor("InkListBrush");
  // Pressure counts only if there is one brush entry for each stroke. Otherwise all strokes are
  // drawn with even width.
  const bool is_brush = strokes && brushes && strokes->size() == brushes->size();
  if (annot.ink_path.empty() && (!strokes || strokes->empty())) return std::nullopt;

  const CJXQ_ByteString intent = AnnotGetIntent(annot);
  // Multiplying lets the page show through the ink of a highlighter.
  Appearance ink = pdf::StartShape(annot, intent == "MarkPen" || intent == "InkHighlight" ? "Multiply" : "");
  const float border_width = AnnotGetBorderWidth(annot);
  AnnotWriteStrokeStyle(ink.content, dictionary, border_width, pdf::LineCap::Round, pdf::LineJoin::Round);
  // Strokes with pressure are filled outlines, so they need the ink's colour as fill colour too.
  if (is_brush && !pdf::HasInterior(annot))
    pdf::WriteColorOrBlack(ink.content, pdf::ColorOf(annot, "C"), pdf::Ink::Fill);

  CJXQ_FloatRect rect = AnnotGetRectFromDict(annot);
  if (!annot.ink_path.empty()) {
    ink.content.WritePath(annot.ink_path.points()).Operator(is_brush ? "f" : "S");
    rect.Union(annot.ink_path.GetBoundingBox());
  }
  CJXQ_FloatRect even_strokes;
  // A path in `ink_path` takes the place of the lists. It is tested first because `strokes` may be
  // null when there is such a path.
  for (size_t i = 0; annot.ink_path.empty() && i < strokes->size(); ++i) {
    const CJXQPDF_Array* const stroke = strokes->GetArrayAt(i);
    const CJXQPDF_Array* const brush = is_brush ? brushes->GetArrayAt(i) : nullptr;
    // Fewer than three numbers make no point, and the outline needs one. Such a stroke is left
    // out, not drawn with even width.
    if (stroke && brush && brush->size() >= 3) {
      const auto back = BrushOutline(ink.content).Write(PressedPointsOf(*stroke, *brush, border_width));
      if (back) rect.UnionPoint(back->x, back->y);
    } else if (stroke && !is_brush && !stroke->empty()) {
      const std::vector<CJXQ_PointF> points = pdf::PointsOf(stroke);
      WriteEvenStroke(ink.content, points);
      CJXQ_FloatRect box = BoundingRectOfPoints(points);
      box.Inflate(border_width, border_width);
      // Kept apart from `rect`, which these strokes don't widen here: their box goes to RepairRect
      // instead.
      even_strokes.UnionNonEmpty(box);
    }
  }
  // The annotation's rectangle and the form's box are changed together, and only if the path or a
  // cap reached outside.
  if (rect != AnnotGetRectFromDict(annot)) {
    dictionary.SetRectFor("Rect", rect);
    ink.SetBox(rect);
  }
  pdf::RepairRect(annot, ink, even_strokes);
  return ink;
}
