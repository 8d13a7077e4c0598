/*
 * Turns border, arc and line nodes into fills and strokes on a canvas. Nodes are first read into
 * plain looks, in which a width of 0 stands for anything that is not to be drawn, so the drawing
 * code tests widths and not nodes. DrawBorder takes the insets off the box, paints the ground,
 * moves the sides by the border's hand and then strokes either one closed outline or four edges
 * with their corner arcs. Both ways take their geometry from BoxSides, so arcs and straight parts
 * meet at the same points. Sides and corners count clockwise from the upper left throughout, and
 * index arithmetic depends on that.
 */
#include "xfa/drawing/borders.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "pdf/form/appearance/marks.h"
#include "xfa/layout/box_sizes.h"

using enum XfaElement;

namespace xfa {
namespace {

struct EdgeLook {
  float width = 0;  // 0: not drawn
  Color color = kBlack;
  XfaEnum stroke = XfaEnum::kSolid;

  bool operator==(const EdgeLook&) const = default;
};

// Side i runs from corner i to corner (i + 1) % 4. The arrays of edges and corners and the tables
// of BoxSides share this order, so it cannot change in one place alone.
enum Side { kTopSide, kRightSide, kBottomSide, kLeftSide };

// A presence that is not given counts as visible; every other value hides the part.
bool IsSeen(const CXFA_Node& part) {
  const XfaEnum presence = part.GetEnumOrUnknown(XfaAttribute::kPresence);
  return presence == XfaEnum::kVisible || presence == XfaEnum::kUnknown;
}

// A hidden edge comes back with width 0, and a negative thickness becomes 0, so callers need only
// check the width. Corners are read with this too, for the line along their arc.
EdgeLook ReadEdge(CXFA_Node& edge) {
  if (!IsSeen(edge)) return {};
  const CXFA_StrokeData stroke(&edge);
  return {.width = std::max(stroke.GetThickness().ToPoints(), 0.0f),
          .color = stroke.GetStrokeColor(),
          .stroke = edge.GetEnumOrUnknown(XfaAttribute::kStroke)};
}

std::vector<CXFA_Node*> ChildrenOf(const CXFA_Node& node, XfaElement element) {
  std::vector<CXFA_Node*> found;
  for (CXFA_Node& child : node.Children()) {
    if (child.Is(element)) found.push_back(&child);
  }
  return found;
}

// The last one that is given holds for all that follow; without any, thin lines are drawn.
std::array<EdgeLook, 4> ReadEdges(const CXFA_Node& border) {
  std::array<EdgeLook, 4> edges;
  const std::vector<CXFA_Node*> given = ChildrenOf(border, kEdge);
  if (given.empty()) edges.fill({.width = CXFA_StrokeData(nullptr).GetThickness().ToPoints()});
  // With two edges A and B the index stops at 1: A is the top, B the right, bottom and left. The
  // check for an empty list also keeps size() - 1 from wrapping around.
  for (size_t i = 0; i < edges.size() && !given.empty(); ++i)
    edges[i] = ReadEdge(*given[std::min(i, given.size() - 1)]);
  return edges;
}

struct CornerLook {
  float radius = 0;
  EdgeLook line = {};

  bool operator==(const CornerLook&) const = default;
};
// In the order of the edges that begin there: the upper left one first.
using Corners = std::array<CornerLook, 4>;

// Repeats the last corner as ReadEdges does the last edge. Without corners, or where the join is
// not round, the radius stays 0 and the corner is square.
Corners ReadCorners(const CXFA_Node& border) {
  Corners corners;
  const std::vector<CXFA_Node*> given = ChildrenOf(border, kCorner);
  for (size_t i = 0; i < corners.size() && !given.empty(); ++i) {
    CXFA_Node& corner = *given[std::min(i, given.size() - 1)];
    // Only round joins have a radius that shows.
    if (corner.GetEnumOrUnknown(XfaAttribute::kJoin) == XfaEnum::kRound)
      corners[i] = {std::max(corner.GetPointsOrZero(XfaAttribute::kRadius), 0.0f), ReadEdge(corner)};
  }
  return corners;
}

// Dashes grow with the width: at width 2, dashed gives 6 on and 6 off, dotted 2 and 2, and both
// dash-dot kinds 6 and 2. Other strokes stay solid; what raised or lowered ones need comes from
// ShadeOf.
pdf::LineStyle LineOf(const EdgeLook& edge) {
  pdf::LineStyle line{.width = edge.width};
  switch (edge.stroke) {
    case XfaEnum::kDashed:
      line.dash = {3 * edge.width, 3 * edge.width};
      break;
    case XfaEnum::kDotted:
      line.dash = {edge.width, edge.width};
      break;
    case XfaEnum::kDashDot:
    case XfaEnum::kDashDotDot:
      line.dash = {3 * edge.width, edge.width};
      break;
    default:
      break;
  }
  return line;
}

Color Mix(Color from, Color to, float share) {
  Color mixed = 0xFF;
  for (const int shift : {16, 8, 0}) {
    const auto part = [=](Color color) { return static_cast<float>(color >> shift & 0xFF); };
    mixed = mixed << 8 | static_cast<Color>(std::lround(part(from) + (part(to) - part(from)) * share));
  }
  return mixed;
}

// What light from the upper left makes of an edge.
Color ShadeOf(const EdgeLook& edge, bool is_upper_left) {
  // The four strokes with depth use these two colours in place of the edge's own. Lowered and
  // raised are mirror images: what is dark at the top and left of one is light there on the other.
  constexpr Color kDark = 0xFF808080, kLight = 0xFFD4D0C8;
  switch (edge.stroke) {
    case XfaEnum::kLowered:
    case XfaEnum::kEtched:
      return is_upper_left ? kDark : kLight;
    case XfaEnum::kRaised:
    case XfaEnum::kEmbossed:
      return is_upper_left ? kLight : kDark;
    default:
      return edge.color;
  }
}

// The corners of a box with the ways to the next and the one before, clockwise from the upper left.
struct BoxSides {
  std::array<CJXQ_PointF, 4> corners;
  // Since y grows upwards, the right side runs down with -1 and the left side up with 1.
  std::array<CJXQ_PointF, 4> to_next{{{1, 0}, {0, -1}, {-1, 0}, {0, 1}}};
  // Half the shorter side, so that two arcs on one side cannot overlap: a box of 100 by 20 allows
  // at most 10.
  float most_radius;

  explicit BoxSides(const CJXQ_FloatRect& box)
      : corners{{{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}}},
        most_radius(std::min(box.Width(), box.Height()) / 2) {}

  float RadiusOf(const CornerLook& corner) const { return std::min(corner.radius, most_radius); }
  // Where the edge that begins at this corner leaves its arc, and where the one before enters it.
  CJXQ_PointF Leaves(int i, const CornerLook& corner) const {
    return corners[i] + to_next[i] * RadiusOf(corner);
  }
  CJXQ_PointF Enters(int i, const CornerLook& corner) const {
    // (i + 3) % 4 is the side before. At corner 0 that is the left side, which runs up, so the
    // point lies one radius below the upper left corner.
    return corners[i] - to_next[(i + 3) % 4] * RadiusOf(corner);
  }
  // The path must already stand at Enters(i), since only the curve is added; it ends at Leaves(i).
  void AddArc(int i, const CornerLook& corner, CJXQ_PathData& path) const {
    constexpr float kCircle = 0.5523f;
    // A single Bézier curve comes close to a quarter circle if its control points lie 0.5523 of
    // the radius from the ends. Measured from the corner that is the rest: 4.477 for a radius of
    // 10.
    const float rest = RadiusOf(corner) * (1 - kCircle);
    const CJXQ_PointF from = corners[i] - to_next[(i + 3) % 4] * rest, to = corners[i] + to_next[i] * rest;
    const CJXQ_PointF end = Leaves(i, corner);
    path.CurveTo(from.x, from.y, to.x, to.y, end.x, end.y);
  }
};

// Each step goes to where a corner is entered and adds its arc, if it has one. With radius 0 that
// point is the corner itself. Closing the figure supplies the last stretch of the left side.
CJXQ_PathData OutlineOf(const Corners& corners, const CJXQ_FloatRect& box, bool is_round) {
  if (is_round) return BuildCirclePath(box);
  const BoxSides sides(box);
  CJXQ_PathData path;
  for (int i = 0; i < 4; ++i) {
    const CJXQ_PointF start = sides.Enters(i, corners[i]);
    i == 0 ? path.MoveTo(start.x, start.y) : path.LineTo(start.x, start.y);
    if (corners[i].radius > 0) sides.AddArc(i, corners[i], path);
  }
  path.CloseFigure();
  return path;
}

// Colours that change along one direction, as so many stripes.
void FillGradient(pdf::Canvas& canvas, const CJXQ_FloatRect& box, Color first, Color last,
                  XfaEnum direction) {
  constexpr int kStripes = 64;
  // Every type but the two vertical ones runs sideways, an unknown one included.
  const bool is_sideways = direction != XfaEnum::kToTop && direction != XfaEnum::kToBottom;
  // Stripes are laid from the left or the bottom, so the opposite directions only need their
  // colours exchanged.
  if (direction == XfaEnum::kToLeft || direction == XfaEnum::kToBottom) std::swap(first, last);
  for (int i = 0; i < kStripes; ++i) {
    CJXQ_FloatRect stripe = box;  // up to the far side, since stripes that only touch would show seams
    const float share = static_cast<float>(i) / kStripes;
    (is_sideways ? stripe.left : stripe.bottom) += share * (is_sideways ? box.Width() : box.Height());
    canvas.FillRect(stripe, ToCanvasColor(Mix(first, last, share)));
  }
}

// Colours that change from the centre outwards, as so many discs, each on the one before.
void FillRadialGradient(pdf::Canvas& canvas, const CJXQ_FloatRect& box, Color centre, Color edge) {
  constexpr int kDiscs = 64;
  // The first discs reach beyond the sides of the box, so they must be cut.
  const auto clip = canvas.Clip(box);
  const CJXQ_PointF middle = box.Center();
  for (int i = 0; i < kDiscs; ++i) {
    const float share = static_cast<float>(i) / kDiscs;
    // An ellipse through the corners has half axes of 1 / sqrt(2), about 0.707, of the width and
    // height. Later discs shrink from there, so the outermost colour has to be painted first.
    const float size = (1 - share) * std::numbers::sqrt2_v<float> / 2;  // the largest reaches the corners
    const float across = box.Width() * size, up = box.Height() * size;
    canvas.Fill(BuildCirclePath({middle.x - across, middle.x + across, middle.y - up, middle.y + up}),
                ToCanvasColor(Mix(edge, centre, share)));
  }
}

void DrawGround(pdf::Canvas& canvas, const CXFA_Node& border, const CJXQ_FloatRect& box, bool is_round) {
  CXFA_Node* const fill = border.FindChildByElement(kFill);
  // Insets can use up the whole box, and then there is nothing to paint.
  if (!fill || !IsSeen(*fill) || box.IsEmpty()) return;
  // The fill's own colour is where a gradient starts; the colour below the gradient is where it
  // ends, black if none is given.
  const Color color = CXFA_FillData(fill).GetFillColor(false);
  for (const XfaElement kind : {kLinear, kRadial}) {
    const CXFA_Node* const gradient = fill->FindChildByElement(kind);
    if (!gradient) continue;
    const CXFA_Node* const end = gradient->FindChildByElement(kColor);
    const Color last = end ? ParseColor(end->GetTextOrEmpty(XfaAttribute::kValue)) : kBlack;
    const XfaEnum type = gradient->GetEnumOrUnknown(XfaAttribute::kType);
    if (kind == kLinear) return FillGradient(canvas, box, color, last, type);
    // Towards the centre, the fill's own colour lies outside and the gradient's in the middle;
    // otherwise the other way round.
    return type == XfaEnum::kToCenter ? FillRadialGradient(canvas, box, last, color)
                                      : FillRadialGradient(canvas, box, color, last);
  }
  canvas.Fill(OutlineOf(ReadCorners(border), box, is_round), ToCanvasColor(color));
}

}  // namespace

pdf::DeviceColor ToCanvasColor(Color color) { return pdf::ColorFromRgb(color); }

void DrawBorder(pdf::Canvas& canvas, const CXFA_Node* border, const CJXQ_FloatRect& outer, bool is_round) {
  if (!border || !IsSeen(*border)) return;
  const Insets insets = GetInsets(*border);
  CJXQ_FloatRect box{outer.left + insets.left, outer.right - insets.right, outer.bottom + insets.bottom,
                     outer.top - insets.top};
  // Painted before the sides move and before any stroke, so the ground fills the inset box and the
  // edges lie on top of it.
  DrawGround(canvas, *border, box, is_round);

  const std::array<EdgeLook, 4> edges = ReadEdges(*border);
  const XfaEnum hand = border->GetEnumOrUnknown(XfaAttribute::kHand);
  // A right hand moves each side inwards by half its width, so an edge of width 2 lies wholly
  // within the box; a left hand moves it outwards. Otherwise strokes are centred on the sides.
  const float side = hand == XfaEnum::kRight ? 0.5f : hand == XfaEnum::kLeft ? -0.5f : 0.0f;
  box.left += side * edges[kLeftSide].width;
  box.right -= side * edges[kRightSide].width;
  box.bottom += side * edges[kBottomSide].width;
  box.top -= side * edges[kTopSide].width;

  const Corners corners = ReadCorners(*border);
  // One outline can stand for all only if the edges are equal and no rounded corner lacks a line,
  // since such a corner must stay open.
  const bool is_uniform =
      std::ranges::all_of(edges, [&](const EdgeLook& e) { return e == edges[0]; }) &&
      std::ranges::all_of(corners, [](const CornerLook& c) { return c.radius <= 0 || c.line.width > 0; });
  const bool is_flat = ShadeOf(edges[0], true) == edges[0].color;
  // Strokes with depth need two shades and so go edge by edge. An ellipse has no sides to tell
  // apart and takes the upper left shade all round.
  if (is_uniform && (is_flat || is_round)) {
    if (edges[0].width > 0)
      canvas.Stroke(OutlineOf(corners, box, is_round), ToCanvasColor(ShadeOf(edges[0], true)),
                    LineOf(edges[0]));
    return;
  }
  const BoxSides sides(box);
  for (int i = 0; i < 4; ++i) {
    const bool is_upper_left = i == kTopSide || i == kLeftSide;
    // An arc is shaded like the side that begins at its corner, and is drawn even if that side has
    // no width.
    if (const EdgeLook& line = corners[i].line; corners[i].radius > 0 && line.width > 0) {
      const CJXQ_PointF start = sides.Enters(i, corners[i]);
      CJXQ_PathData arc;
      arc.MoveTo(start.x, start.y);
      sides.AddArc(i, corners[i], arc);
      canvas.Stroke(arc, ToCanvasColor(ShadeOf(line, is_upper_left)), LineOf(line));
    }
    if (edges[i].width <= 0) continue;
    const int next = (i + 1) % 4;
    // The straight part spans from the end of one arc to the start of the next; between square
    // corners it covers the full side.
    const CJXQ_PointF from = sides.Leaves(i, corners[i]), to = sides.Enters(next, corners[next]);
    CJXQ_PathData path;
    path.MoveTo(from.x, from.y);
    path.LineTo(to.x, to.y);
    canvas.Stroke(path, ToCanvasColor(ShadeOf(edges[i], is_upper_left)), LineOf(edges[i]));
  }
}

void DrawArc(pdf::Canvas& canvas, const CXFA_Node& arc, const CJXQ_FloatRect& outer) {
  CJXQ_FloatRect box = outer;
  if (arc.ReadBooleanValue(XfaAttribute::kCircular).value_or(false)) {
    // The circle takes the shorter side as its diameter and stays centred in the box.
    const float radius = std::min(box.Width(), box.Height()) / 2;
    const CJXQ_PointF centre = box.Center();
    box = {centre.x - radius, centre.x + radius, centre.y - radius, centre.y + radius};
  }
  const float start = arc.ReadMeasurementValue(XfaAttribute::kStartAngle).value_or(XfaMeasurement()).value;
  const float sweep = arc.ReadMeasurementValue(XfaAttribute::kSweepAngle).value_or(XfaMeasurement{360}).value;
  CJXQ_PathData path;
  // A full turn in either direction is a closed ellipse, and so is an arc without a sweep, which
  // counts as 360.
  if (std::abs(sweep) >= 360) {
    path = BuildCirclePath(box);
  } else {
    constexpr int kSteps = 72;
    const CJXQ_PointF centre = box.Center();
    // Both ends are included, which makes 73 points; a sweep of 90 degrees has them 1.25 degrees
    // apart. Angles count from the right and, for a positive sweep, anticlockwise, as y grows
    // upwards.
    for (int i = 0; i <= kSteps; ++i) {
      const float angle = (start + sweep * static_cast<float>(i) / kSteps) * std::numbers::pi_v<float> / 180;
      const float x = centre.x + std::cos(angle) * box.Width() / 2;
      const float y = centre.y + std::sin(angle) * box.Height() / 2;
      i == 0 ? path.MoveTo(x, y) : path.LineTo(x, y);
    }
  }
  CXFA_Node* const fill = arc.FindChildByElement(kFill);
  if (fill && IsSeen(*fill)) canvas.Fill(path, ToCanvasColor(CXFA_FillData(fill).GetFillColor(false)));
  CXFA_Node* const edge = arc.FindChildByElement(kEdge);
  const EdgeLook look =
      edge ? ReadEdge(*edge) : EdgeLook{.width = CXFA_StrokeData(nullptr).GetThickness().ToPoints()};
  if (look.width > 0) canvas.Stroke(path, ToCanvasColor(look.color), LineOf(look));
}

void DrawLine(pdf::Canvas& canvas, const CXFA_Node& line, const CJXQ_FloatRect& box) {
  CXFA_Node* const edge = line.FindChildByElement(kEdge);
  // A missing edge still gives a line of default thickness, whereas a hidden one has width 0 and
  // draws nothing.
  const EdgeLook look =
      edge ? ReadEdge(*edge) : EdgeLook{.width = CXFA_StrokeData(nullptr).GetThickness().ToPoints()};
  if (look.width <= 0) return;
  // Only a slash climbs from the lower left; any other slope falls from the upper left. In a box
  // without height both are level.
  const bool rises = line.GetEnumOrUnknown(XfaAttribute::kSlope) == XfaEnum::kSlash;
  CJXQ_PathData path;
  path.MoveTo(box.left, rises ? box.bottom : box.top);
  path.LineTo(box.right, rises ? box.top : box.bottom);
  canvas.Stroke(path, ToCanvasColor(look.color), LineOf(look));
}

}  // namespace xfa
