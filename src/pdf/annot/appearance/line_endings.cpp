/*
 * Draws the figures at the ends of lines and reckons the boxes around them. A name is looked up in
 * a fixed table, and a frame is laid with its origin at the tip and its x axis back along the
 * line. Points given in that frame are then carried over to the page. Drawing uses the corners of
 * the path and measuring the outer points of its stroke, so a change to a figure must be made in
 * both. Colours and line width are not set here: the caller has to write them first.
 */
#include "pdf/annot/appearance/line_endings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>
#include <vector>

#include "pdf/annot/appearance/appearance.h"
#include "pdf/annot/appearance/line_frame.h"
#include "pdf/core/objects/object.h"

using pdf::ContentText;
using pdf::FillRule;
using pdf::LineFrame;

namespace {

// An arrow grows with the line, while the stubs below keep their length at any width.
constexpr float kArrowLength = 5;  // widths of the line
constexpr float kArrowAngle = 20;  // degrees between the line and each wing
constexpr float kStubLength = 15;  // units
constexpr float kRoot2 = std::numbers::sqrt2_v<float>;
constexpr float kCircleHandle = 0.552257f;  // from a quarter's end to its control point, in radii

enum class EndingShape { Arrow, Butt, Diamond, Square, Slash, Circle };

// `closed` both closes the path and lets it take a fill. Open figures are only stroked.
struct EndingStyle {
  std::string_view name;
  EndingShape shape;
  bool closed;
  bool reversed = false;  // an arrow that points back along the line
};

constexpr EndingStyle kEndingStyles[] = {
    {"OpenArrow", EndingShape::Arrow, false},
    {"ClosedArrow", EndingShape::Arrow, true},
    {"ROpenArrow", EndingShape::Arrow, false, true},
    {"RClosedArrow", EndingShape::Arrow, true, true},
    {"Butt", EndingShape::Butt, false},
    {"Diamond", EndingShape::Diamond, true},
    {"Square", EndingShape::Square, true},
    {"Slash", EndingShape::Slash, false},
    {"Circle", EndingShape::Circle, true},
};

// Null stands for every name without a figure, "None" among them.
const EndingStyle* FindEndingStyle(std::string_view name) {
  const auto* const style = std::ranges::find(kEndingStyles, name, &EndingStyle::name);
  return style == std::end(kEndingStyles) ? nullptr : style;
}

// Figures begin on the side of the greater x; beside a horizontal line, above it.
std::optional<LineFrame> FrameOfEnding(CJXQ_PointF tip, CJXQ_PointF from) {
  std::optional<LineFrame> frame = LineFrame::Between(tip, from);
  // The frame's y axis points to the left as seen from the tip towards `from`. With the tip at (0,
  // 0) and `from` at (0, -10), left is the side of the greater x, so nothing is mirrored. With
  // `from` at (0, 10) it is the other side, and the frame is flipped.
  const bool is_left_first = tip.y == from.y ? from.x > tip.x : from.y < tip.y;
  if (frame && !is_left_first) frame->Mirror();
  return frame;
}

// ---- Figures, in the frame of the line: x leads from the tip back along it ----

using FramePoints = std::vector<CJXQ_PointF>;

// Gives the wing on the side of positive y; callers negate y for the other. At width 2 it lies at
// about (9.40, 3.42), and reversed at (-9.40, 3.42).
CJXQ_PointF WingOf(const EndingStyle& style, float line_width) {
  const float angle = base::DegreesToRadians(style.reversed ? 180 - kArrowAngle : kArrowAngle);
  const float length = kArrowLength * line_width;
  return {length * std::cos(angle), length * std::sin(angle)};
}

FramePoints CornersOf(const EndingStyle& style, float size) {
  // Puts the corners of the square and the ends of the slash at a distance of `size` from the tip,
  // like the corners of the diamond.
  const float diagonal = size / kRoot2;
  switch (style.shape) {
    case EndingShape::Arrow: {
      const CJXQ_PointF wing = WingOf(style, size);
      return {wing, {0, 0}, {wing.x, -wing.y}};
    }
    case EndingShape::Butt:
      return {{0, size}, {0, -size}};
    case EndingShape::Diamond:
      return {{size, 0}, {0, size}, {-size, 0}, {0, -size}};
    case EndingShape::Square:
      return {{diagonal, diagonal}, {-diagonal, diagonal}, {-diagonal, -diagonal}, {diagonal, -diagonal}};
    case EndingShape::Slash:
      return {{diagonal, diagonal}, {-diagonal, -diagonal}};
    case EndingShape::Circle:
      // A circle has no corners: the empty list makes WriteEnding skip its loop.
      break;
  }
  return {};
}

void WriteCircleEnding(ContentText& content, const LineFrame& frame, float radius) {
  // The first point is repeated at the end so that the fourth quarter has somewhere to end.
  constexpr CJXQ_PointF kQuarters[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {1, 0}};
  const auto at = [&](CJXQ_PointF p) { return frame.At(p.x * radius, p.y * radius); };
  content.Move(at(kQuarters[0]));
  for (int i = 0; i < 4; ++i) {
    const CJXQ_PointF from = kQuarters[i], to = kQuarters[i + 1];
    // Each control point leaves its end along the tangent. With radius 2 the first quarter goes
    // from (2, 0) to (0, 2) by way of about (2, 1.10) and (1.10, 2).
    content.Curve(at(from + to * kCircleHandle), at(to + from * kCircleHandle), at(to));
  }
}

void WriteEnding(ContentText& content, const EndingStyle& style, const LineFrame& frame, float line_width,
                 bool filled) {
  // Writes only the path. Closing and painting are shared with the other figures below.
  if (style.shape == EndingShape::Circle) WriteCircleEnding(content, frame, line_width);
  const FramePoints corners = CornersOf(style, line_width);
  for (size_t i = 0; i < corners.size(); ++i) {
    const CJXQ_PointF point = frame.At(corners[i].x, corners[i].y);
    i == 0 ? content.Move(point) : content.Line(point);
  }
  if (style.closed) content.Operator("h");
  content.Paint(style.closed && filled ? FillRule::Winding : FillRule::None, /*stroke=*/true);
}

// ---- Boxes ----

// The outermost points of the stroked figure.
FramePoints StrokedOutline(const EndingStyle& style, float line_width) {
  const float half = line_width / 2;
  // The mitre reaches half a width times the root of 2 beyond the corner: at width 2 that is 2 +
  // 1.41 = 3.41 from the tip.
  const float corner = line_width + kRoot2 * half;  // of a mitred right angle
  switch (style.shape) {
    case EndingShape::Arrow: {
      const CJXQ_PointF wing = WingOf(style, line_width);
      const float sine = std::sin(base::DegreesToRadians(kArrowAngle));
      const float cosine = std::cos(base::DegreesToRadians(kArrowAngle));
      const float direction = style.reversed ? -1 : 1;
      // The sharper the angle, the further the mitre runs past the tip. At width 2 it is 1 / sin
      // 20°, about 2.92.
      const float mitre = half / sine;
      FramePoints points{{-mitre, 0}};
      for (const float side : {1.0f, -1.0f}) {
        // The two corners of the wing's flat end, half a width to either side of its middle line.
        for (const float edge : {half, -half})
          points.push_back({wing.x - edge * sine * direction, side * (wing.y + edge * cosine)});
        const float base = wing.x + direction * half;
        // Closing adds a base whose outer edge lies half a width beyond the wings. Its mitred
        // corner is where that edge meets the outer edge of the wing. At width 2 the base is at
        // 10.40, so y is (10.40 + 2.92) times tan 20°, about 4.85.
        if (style.closed) points.push_back({base, side * (std::abs(base) + mitre) * sine / cosine});
      }
      return points;
    }
    case EndingShape::Butt:
      return {{-half, line_width}, {-half, -line_width}};
    case EndingShape::Diamond:
      return {{0, corner}, {-corner, 0}, {0, -corner}};
    case EndingShape::Square:
      // Divided by the root of 2 this is the path's corner plus half a width on each axis: at
      // width 2, 1.41 + 1 = 2.41.
      return {{-corner / kRoot2, corner / kRoot2}, {-corner / kRoot2, -corner / kRoot2}};
    case EndingShape::Slash: {
      // The corners of the flat ends of the slash, at width 2 about 2.12 and 0.71.
      const float far = (line_width + half) / kRoot2, near = (line_width - half) / kRoot2;
      return {{far, near}, {near, far}, {-far, -near}, {-near, -far}};
    }
    case EndingShape::Circle:
      break;
  }
  return {};
}

CJXQ_FloatRect BoxOfEnding(std::string_view name, CJXQ_PointF tip, CJXQ_PointF from, float line_width,
                           bool with_stubs) {
  // Starts with the line itself, so that a name without a figure still gives a box around both
  // points.
  CJXQ_FloatRect box = CJXQ_FloatRect{tip.x, from.x, tip.y, from.y}.Normalized();
  const EndingStyle* const style = FindEndingStyle(name);
  if (style && style->shape == EndingShape::Circle) {
    // The radius is one width, and the stroke adds half of one. A circle looks the same from all
    // sides, so its box needs no frame and exists even where both points coincide.
    const float reach = line_width * 1.5f;
    box.Union({tip.x - reach, tip.x + reach, tip.y - reach, tip.y + reach});
    return box;
  }
  const std::optional<LineFrame> frame = FrameOfEnding(tip, from);
  if (!frame) return box;

  const float half = line_width / 2, length = frame->length();
  FramePoints outline;
  if (style) {
    outline = StrokedOutline(*style, line_width);
    // These points must agree with the stubs that AnnotWriteReversedLineEnding draws.
    if (with_stubs && style->shape == EndingShape::Arrow) {
      outline.push_back({-kStubLength, 0});
      outline.push_back({length - kStubLength, 0});
    }
  } else if (name == "None") {
    // Without a figure the stroke's own four corners count. Names that are neither known nor
    // "None" add nothing.
    outline = {{0, half}, {0, -half}, {length, half}, {length, -half}};
  }
  for (const CJXQ_PointF point : outline) {
    const CJXQ_PointF on_page = frame->At(point.x, point.y);
    box.UnionPoint(on_page.x, on_page.y);
  }
  return box;
}

}  // namespace

pdf::LineEndings pdf::LineEndingsOf(const CJXQPDF_Dictionary& annotation) {
  const CJXQPDF_Array* const names = annotation.GetArrayFor("LE");
  // Anything but an array of two leaves both ends at "None", and so does an empty name for its own
  // end. The results are views, not copies, so the annotation must outlive them.
  if (!names || names->size() != 2) return {};
  LineEndings endings;
  if (const std::string_view start = names->GetConstStringAt(0); !start.empty()) endings.start = start;
  if (const std::string_view end = names->GetConstStringAt(1); !end.empty()) endings.end = end;
  return endings;
}

void AnnotWriteLineEnding(ContentText& content, std::string_view name, CJXQ_PointF tip, CJXQ_PointF from,
                          float line_width, bool filled) {
  const EndingStyle* const style = FindEndingStyle(name);
  const std::optional<LineFrame> frame = FrameOfEnding(tip, from);
  // Without a known name, or with both points in one place, there is nothing to draw or no
  // direction to draw it in.
  if (style && frame) WriteEnding(content, *style, *frame, line_width, filled);
}

void AnnotWriteReversedLineEnding(ContentText& content, std::string_view name, CJXQ_PointF tip,
                                  CJXQ_PointF from, float line_width) {
  const EndingStyle* const found = FindEndingStyle(name);
  const std::optional<LineFrame> frame = FrameOfEnding(tip, from);
  if (!found || !frame) return;
  // A copy, because the table is constant. Flipping works both ways: "ROpenArrow" becomes an arrow
  // that points forward.
  EndingStyle style = *found;
  style.reversed = !style.reversed;
  WriteEnding(content, style, *frame, line_width, /*filled=*/true);
  if (style.shape != EndingShape::Arrow) return;
  // The stub starts at the tip and goes 15 units away from the line. It is a path of its own, as
  // the figure before it has already been painted.
  content.Move(tip).Line(frame->At(-kStubLength)).Operator("S");
  content.Move(from).Line(frame->At(frame->length() - kStubLength)).Operator("S");
}

void AnnotWriteCalloutLine(ContentText& content, const CJXQPDF_Dictionary& annotation, float line_width) {
  const CJXQPDF_Array* const line = annotation.GetArrayFor("CL");
  // Three points are required: tip, knee and the end at the box. Here "LE" is read as a single
  // name, not as the pair that LineEndingsOf expects.
  if (!line || line->size() != 6) return;
  const std::vector<CJXQ_PointF> points = pdf::PointsOf(line);
  AnnotWriteLineEnding(content, annotation.GetConstStringFor("LE"), points[0], points[1], line_width,
                       /*filled=*/false);
  content.Move(points[0]).Line(points[1]).Line(points[2]).Operator("S");
}

CJXQ_FloatRect AnnotLineEndingBox(std::string_view name, CJXQ_PointF tip, CJXQ_PointF from,
                                  float line_width) {
  return BoxOfEnding(name, tip, from, line_width, /*with_stubs=*/false);
}

CJXQ_FloatRect AnnotReversedLineEndingBox(std::string_view name, CJXQ_PointF tip, CJXQ_PointF from,
                                          float line_width) {
  return BoxOfEnding(name, tip, from, line_width, /*with_stubs=*/true);
}
