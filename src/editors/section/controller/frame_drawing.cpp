/*
 * Draws box and selection frames and computes where their handles lie. HandleSizes turns screen
 * sizes into page units for one scale, and the rectangle functions, the repaint area and the
 * painter all build on it, so a changed size has to fit all of them. FramePainter keeps only
 * references to the device and the matrix, which must outlive it. Shapes painted later cover
 * earlier ones: first the stalk and frame, then the resize handles, then the rotation handle with
 * its arrow.
 */
#include "editors/section/controller/frame_drawing.h"

#include <algorithm>
#include <limits>

#include "graphics/device/fill_mode.h"
#include "graphics/device/render_device.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/annot/appearance/arcs.h"

namespace editors {
namespace {

constexpr float kFrameDistance = 3;  // from the box
constexpr pdf::Argb kTurnHandle = 0x66000000;

CJXQ_FloatRect SquareAround(CJXQ_PointF centre, float half) {
  return {centre.x - half, centre.x + half, centre.y - half, centre.y + half};
}

}  // namespace

void StrokePath(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix, const CJXQ_PathData& path,
                pdf::Argb color, float width, pdf::Argb fill) {
  // A fill of 0 also switches the fill rule off, so only the line is drawn.
  CJXQ_StrokeStyleData style;
  style.line_width = width;
  device.DrawPath(path, &matrix, &style, fill, color,
                  {.rule = fill ? pdf::FillRule::Winding : pdf::FillRule::None});
}

// The scale must be above zero. At scale 4 the grab distance is 2 units, or 8 pixels; at scale 1
// it is capped at 5, and the stalk at 10, so that they do not grow without limit on a small view.
HandleSizes::HandleSizes(float scale)
    : grab(std::min(8 / scale, 5.0f)),
      half_handle(5 / scale),
      stalk(std::min(18 / scale, 10.0f)),
      stalk_gap(5 / scale),
      turn_radius(10 / scale) {}

std::array<CJXQ_FloatRect, 8> HandleRectsOf(const CJXQ_FloatRect& frame, const HandleSizes& sizes) {
  const CJXQ_PointF middle = frame.Center();
  // The order is a contract with MoveHandleEdges, where the index decides which edges move: 0 is
  // the lower left corner, 3 the middle of the right side.
  const CJXQ_PointF places[] = {{frame.left, frame.bottom},  {middle.x, frame.bottom},
                                {frame.right, frame.bottom}, {frame.right, middle.y},
                                {frame.right, frame.top},    {middle.x, frame.top},
                                {frame.left, frame.top},     {frame.left, middle.y}};
  std::array<CJXQ_FloatRect, 8> rects;
  std::ranges::transform(places, rects.begin(),
                         [&](CJXQ_PointF place) { return SquareAround(place, sizes.half_handle); });
  return rects;
}

CJXQ_FloatRect RotateHandleRectOf(const CJXQ_FloatRect& frame, const HandleSizes& sizes) {
  const float bottom = frame.top + sizes.stalk + sizes.stalk_gap;
  return SquareAround({frame.Center().x, bottom + sizes.turn_radius}, sizes.turn_radius);
}

CJXQ_FloatRect AreaOfSelectionFrame(const CJXQ_FloatRect& rect, float scale) {
  const HandleSizes sizes(scale);
  const float soft_edge = 2 / scale;
  // Leaves room at the sides for the rotation circle when the box is narrower than the circle: at
  // scale 1 it is 3 + 10 + 2 = 15.
  const float reach = kFrameDistance + sizes.turn_radius + soft_edge;  // the frame may be narrower than that
  CJXQ_FloatRect area = rect.Normalized();
  area.Inflate(reach, reach);
  // At scale 1 the top rises by 15 + 35 = 50, while the circle ends 48 above the box. Too small an
  // area would leave traces of the handle behind after a move.
  area.top += sizes.stalk + sizes.stalk_gap + 2 * sizes.turn_radius;
  return area;
}

void FramePainter::DrawRect(const CJXQ_FloatRect& rect, pdf::Argb color) const {
  CJXQ_PathData path;
  path.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
  StrokePath(device_, matrix_, path, color);
}

void FramePainter::DrawBoxFrame(const CJXQ_FloatRect& rect, pdf::Argb color) const {
  if (rect.IsEmpty()) return;
  CJXQ_FloatRect frame = rect;
  frame.Inflate(kFrameDistance, kFrameDistance);
  DrawRect(frame, color);
}

void FramePainter::DrawSelectionFrame(const CJXQ_FloatRect& rect, float scale,
                                      std::span<const CJXQ_FloatRect> handles, pdf::Argb color) const {
  // The sizes are divided by the scale, so a zero or negative one has to stop here.
  if (scale < std::numeric_limits<float>::epsilon()) return;
  const HandleSizes sizes(scale);
  CJXQ_FloatRect frame = rect.Normalized();
  frame.Inflate(kFrameDistance, kFrameDistance);

  CJXQ_PathData stalk;
  const float x = frame.Center().x, foot = frame.top + sizes.stalk_gap;
  stalk.MoveTo(x, foot);
  stalk.LineTo(x, foot + sizes.stalk);
  StrokePath(device_, matrix_, stalk, color);
  DrawRect(frame, color);

  const auto circle = [](const CJXQ_FloatRect& box) {
    CJXQ_PathData path;
    AppendArcToPath(path, box, 0, 360);
    return path;
  };
  for (const CJXQ_FloatRect& handle : handles) {
    // Only the centre and height of the given rectangle count, so the handle is round whatever its
    // width.
    const CJXQ_FloatRect box = SquareAround(handle.Center(), handle.Height() / 2);
    StrokePath(device_, matrix_, circle(box), color, 0, pdf::kOpaqueWhite);
  }

  CJXQ_FloatRect turn = RotateHandleRectOf(frame, sizes);
  // The circle is painted one radius above the place that RotateHandleRectOf gives;
  // AreaOfSelectionFrame allows for this lift.
  turn.Translate(0, turn.Height() / 2);
  // Without a stroke style and with line colour 0 the circle is filled only.
  device_.DrawPath(circle(turn), &matrix_, nullptr, kTurnHandle, 0, {.rule = pdf::FillRule::Winding});

  // An arrow that goes round in it.
  CJXQ_FloatRect arc_box = turn;
  arc_box.Inflate(-sizes.stalk_gap, -sizes.stalk_gap);
  CJXQ_PathData arc;
  // If no arc comes out there is no end point to put the head on, so the handle stays without an
  // arrow.
  if (!AppendArcToPath(arc, arc_box, 75, 285) || arc.empty()) return;
  StrokePath(device_, matrix_, arc, pdf::kOpaqueWhite, 1.8f / scale);
  const CJXQ_PointF end = arc.points().back().position();
  const float half = 2 / scale;
  CJXQ_PathData head;
  // The head is a triangle with its base centred on the end of the arc and its tip half a base
  // below.
  head.MoveTo(end.x - half, end.y);
  head.LineTo(end.x + half, end.y);
  head.LineTo(end.x, end.y - half);
  head.CloseFigure();
  StrokePath(device_, matrix_, head, pdf::kOpaqueWhite, 0, pdf::kOpaqueWhite);
}

}  // namespace editors
