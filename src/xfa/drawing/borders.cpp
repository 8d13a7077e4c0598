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

enum Side { kTopSide, kRightSide, kBottomSide, kLeftSide };

bool IsSeen(const CXFA_Node& part) {
  const XfaEnum presence = part.GetEnumOrUnknown(XfaAttribute::kPresence);
  return presence == XfaEnum::kVisible || presence == XfaEnum::kUnknown;
}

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

// The last one that is given holds for all that follow.
std::array<EdgeLook, 4> ReadEdges(const CXFA_Node& border) {
  std::array<EdgeLook, 4> edges;
  const std::vector<CXFA_Node*> given = ChildrenOf(border, kEdge);
  for (size_t i = 0; i < edges.size() && !given.empty(); ++i)
    edges[i] = ReadEdge(*given[std::min(i, given.size() - 1)]);
  return edges;
}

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

CJXQ_PathData RoundedRect(const CJXQ_FloatRect& box, float radius) {
  constexpr float kCircle = 0.5523f;
  radius = std::min({radius, box.Width() / 2, box.Height() / 2});
  const float rest = radius * (1 - kCircle);
  CJXQ_PathData path;
  path.MoveTo(box.left + radius, box.bottom);
  path.LineTo(box.right - radius, box.bottom);
  path.CurveTo(box.right - rest, box.bottom, box.right, box.bottom + rest, box.right, box.bottom + radius);
  path.LineTo(box.right, box.top - radius);
  path.CurveTo(box.right, box.top - rest, box.right - rest, box.top, box.right - radius, box.top);
  path.LineTo(box.left + radius, box.top);
  path.CurveTo(box.left + rest, box.top, box.left, box.top - rest, box.left, box.top - radius);
  path.LineTo(box.left, box.bottom + radius);
  path.CurveTo(box.left, box.bottom + rest, box.left + rest, box.bottom, box.left + radius, box.bottom);
  path.CloseFigure();
  return path;
}

CJXQ_PathData OutlineOf(const CXFA_Node& border, const CJXQ_FloatRect& box, bool is_round) {
  if (is_round) return BuildCirclePath(box);
  float radius = 0;
  for (const CXFA_Node* const corner : ChildrenOf(border, kCorner))
    radius = std::max(radius, corner->GetPointsOrZero(XfaAttribute::kRadius));
  if (radius > 0) return RoundedRect(box, radius);
  CJXQ_PathData path;
  path.AppendRect(box.left, box.bottom, box.right, box.top);
  return path;
}

// Colours that change along one direction, as so many stripes.
void FillGradient(pdf::Canvas& canvas, const CJXQ_FloatRect& box, Color first, Color last,
                  XfaEnum direction) {
  constexpr int kStripes = 64;
  const bool is_sideways = direction != XfaEnum::kToTop && direction != XfaEnum::kToBottom;
  if (direction == XfaEnum::kToLeft || direction == XfaEnum::kToBottom) std::swap(first, last);
  for (int i = 0; i < kStripes; ++i) {
    CJXQ_FloatRect stripe = box;  // up to the far side, since stripes that only touch would show seams
    const float share = static_cast<float>(i) / kStripes;
    (is_sideways ? stripe.left : stripe.bottom) += share * (is_sideways ? box.Width() : box.Height());
    canvas.FillRect(stripe, ToCanvasColor(Mix(first, last, share)));
  }
}

void DrawGround(pdf::Canvas& canvas, const CXFA_Node& border, const CJXQ_FloatRect& box, bool is_round) {
  CXFA_Node* const fill = border.FindChildByElement(kFill);
  if (!fill || !IsSeen(*fill) || box.IsEmpty()) return;
  const Color color = CXFA_FillData(fill).GetFillColor(false);
  for (const XfaElement kind : {kLinear, kRadial}) {
    const CXFA_Node* const gradient = fill->FindChildByElement(kind);
    if (!gradient) continue;
    const CXFA_Node* const end = gradient->FindChildByElement(kColor);
    const Color last = end ? ParseColor(end->GetTextOrEmpty(XfaAttribute::kValue)) : kBlack;
    const XfaEnum type = gradient->GetEnumOrUnknown(XfaAttribute::kType);
    if (kind == kLinear) return FillGradient(canvas, box, color, last, type);
    canvas.FillRect(box, ToCanvasColor(Mix(color, last, 0.5f)));
    return;
  }
  canvas.Fill(OutlineOf(border, box, is_round), ToCanvasColor(color));
}

}  // namespace

CPWL_Color ToCanvasColor(Color color) {
  return ColorFromBytes(color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF);
}

void DrawBorder(pdf::Canvas& canvas, const CXFA_Node* border, const CJXQ_FloatRect& outer, bool is_round) {
  if (!border || !IsSeen(*border)) return;
  const Insets insets = GetInsets(*border);
  CJXQ_FloatRect box{outer.left + insets.left, outer.right - insets.right, outer.bottom + insets.bottom,
                     outer.top - insets.top};
  DrawGround(canvas, *border, box, is_round);

  const std::array<EdgeLook, 4> edges = ReadEdges(*border);
  const XfaEnum hand = border->GetEnumOrUnknown(XfaAttribute::kHand);
  const float side = hand == XfaEnum::kRight ? 0.5f : hand == XfaEnum::kLeft ? -0.5f : 0.0f;
  box.left += side * edges[kLeftSide].width;
  box.right -= side * edges[kRightSide].width;
  box.bottom += side * edges[kBottomSide].width;
  box.top -= side * edges[kTopSide].width;

  const bool is_uniform = std::ranges::all_of(edges, [&](const EdgeLook& e) { return e == edges[0]; });
  const bool is_flat = ShadeOf(edges[0], true) == edges[0].color;
  if (is_uniform && (is_flat || is_round)) {
    if (edges[0].width > 0)
      canvas.Stroke(OutlineOf(*border, box, is_round), ToCanvasColor(ShadeOf(edges[0], true)),
                    LineOf(edges[0]));
    return;
  }
  const CJXQ_PointF corners[] = {
      {box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}};
  for (int i = 0; i < 4; ++i) {
    if (edges[i].width <= 0) continue;
    const CJXQ_PointF from = corners[i], to = corners[(i + 1) % 4];
    CJXQ_PathData path;
    path.MoveTo(from.x, from.y);
    path.LineTo(to.x, to.y);
    canvas.Stroke(path, ToCanvasColor(ShadeOf(edges[i], i == kTopSide || i == kLeftSide)), LineOf(edges[i]));
  }
}

void DrawArc(pdf::Canvas& canvas, const CXFA_Node& arc, const CJXQ_FloatRect& outer) {
  CJXQ_FloatRect box = outer;
  if (arc.ReadBooleanValue(XfaAttribute::kCircular).value_or(false)) {
    const float radius = std::min(box.Width(), box.Height()) / 2;
    const CJXQ_PointF centre = box.Center();
    box = {centre.x - radius, centre.x + radius, centre.y - radius, centre.y + radius};
  }
  const float start = static_cast<float>(arc.GetIntegerOrZero(XfaAttribute::kStartAngle));
  const float sweep = static_cast<float>(arc.ReadIntegerValue(XfaAttribute::kSweepAngle).value_or(360));
  CJXQ_PathData path;
  if (std::abs(sweep) >= 360) {
    path = BuildCirclePath(box);
  } else {
    constexpr int kSteps = 72;
    const CJXQ_PointF centre = box.Center();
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
  const EdgeLook look =
      edge ? ReadEdge(*edge) : EdgeLook{.width = CXFA_StrokeData(nullptr).GetThickness().ToPoints()};
  if (look.width <= 0) return;
  const bool rises = line.GetEnumOrUnknown(XfaAttribute::kSlope) == XfaEnum::kSlash;
  CJXQ_PathData path;
  path.MoveTo(box.left, rises ? box.bottom : box.top);
  path.LineTo(box.right, rises ? box.top : box.bottom);
  canvas.Stroke(path, ToCanvasColor(look.color), LineOf(look));
}

}  // namespace xfa
