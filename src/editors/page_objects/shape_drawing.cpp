// What shows of a shape while it is drawn, pointed at or edited.

#include <array>
#include <cmath>
#include <numbers>

#include "editors/page_objects/shape_object.h"
#include "graphics/device/render_device.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/annot/appearance/arcs.h"
#include "pdf/page/path_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace {

constexpr std::uint32_t kHandleColor = 0xFF3383B7;
constexpr std::uint32_t kDrawnShape = 0xFF000000, kSelectedShape = 0xFF325EC3;
constexpr std::uint32_t kPointColor = 0xFF63A187, kCentreColor = 0xFFBF4D37;

// Paths go through `matrix`, so the sizes used here are in page units and the handles grow with
// the zoom. Both members are references, so a pen must not outlive the drawing call.
struct HandlePen {
  CJXQ_RenderDevice& device;
  const CJXQ_Matrix& matrix;

  void Stroke(const CJXQ_PathData& path, std::uint32_t color, const CJXQ_StrokeStyleData& style = {}) const {
    device.DrawPath(path, &matrix, &style, {}, color, {});
  }
  void Fill(const CJXQ_PathData& path, std::uint32_t color) const {
    device.DrawPath(path, &matrix, nullptr, color, {}, {.rule = pdf::FillRule::Winding});
  }
  // Four units a side. HitTestHandles reaches 3 units from the same centre, so a new size here
  // needs a new reach there.
  void Square(CJXQ_PointF centre) const {
    CJXQ_PathData path;
    path.AppendRect(centre.x - 2, centre.y - 2, centre.x + 2, centre.y + 2);
    Fill(path, kHandleColor);
  }
  static CJXQ_PathData Circle(CJXQ_PointF centre, float radius) {
    CJXQ_PathData path;
    AppendArcToPath(path, {centre.x - radius, centre.x + radius, centre.y - radius, centre.y + radius}, 0,
                    360);
    return path;
  }
};

CJXQ_PathData Outline(const CJXQ_FloatRect& box) {
  CJXQ_PathData path;
  path.AppendRect(box.left, box.bottom, box.right, box.top);
  return path;
}

}  // namespace

void CPDFSDK_GeometryPageObject::DrawHandles(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                                             const CJXQ_FloatRect& box) {
  const HandlePen pen{device, page_to_device};
  pen.Stroke(Outline(box), kHandleColor);
  const CJXQ_PointF centre = box.Center();
  for (const float x : {box.left, centre.x, box.right}) {
    for (const float y : {box.bottom, centre.y, box.top}) {
      // Nine grid positions less the middle one leave the eight squares that HitTestHandles looks
      // for. The exact comparison works because the loops take their middle values from `centre`
      // itself.
      if (x != centre.x || y != centre.y) pen.Square({x, y});
    }
  }
  pen.Stroke(HandlePen::Circle(centre, 2), kHandleColor);

  // While the rotation handle is held, it stays under the pointer. Its usual place depends on the
  // box, which changes as the shape turns.
  const CJXQ_PointF rotation = pressed_ && handle_ == pdf::ShapeHandle::Rotation
                                   ? current_point_
                                   : pdf::GetRotationHandlePoint(box, GetObjectMatrix());
  CJXQ_PathData line;
  line.MoveTo(centre.x, box.top);
  line.LineTo(rotation.x, rotation.y);
  pen.Stroke(line, kHandleColor, {.dashes = {3, 3}});

  constexpr float kRadius = 5;
  // A full turn that starts and ends at -45 degrees, which is where the arrow head goes.
  const pdf::ArcCurves arc = ArcToBezierPoints(
      {rotation.x - kRadius, rotation.x + kRadius, rotation.y - kRadius, rotation.y + kRadius}, -45, 315);
  CJXQ_PathData arrow;
  arrow.MoveTo(arc.start.x, arc.start.y);
  for (const CJXQ_PointF& point : arc.points) arrow.AppendPoint({point.x, point.y, pdf::PointKind::Bezier});
  pen.Stroke(arrow, kHandleColor, {.line_width = 2, .dashes = {}});
  // The head is put on the last point, and back() needs one.
  if (arc.points.empty()) return;
  CJXQ_PathData head;
  const std::array<CJXQ_PointF, 3> corners = ArrowHeadPoints(arc.points.back(), 2, 30);
  head.MoveTo(corners[0].x, corners[0].y);
  head.LineTo(corners[1].x, corners[1].y);
  head.LineTo(corners[2].x, corners[2].y);
  head.CloseFigure();
  pen.Fill(head, kHandleColor);
}

// A shading has no path, so it gets only the frame and the centre mark.
void CPDFSDK_GeometryPageObject::DrawPoints(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                                            const CJXQ_FloatRect& box) {
  const HandlePen pen{device, page_to_device};
  pen.Stroke(Outline(box), kDrawnShape, {.dashes = {3}});
  const auto mark = [&](CJXQ_PointF point, float radius, std::uint32_t color) {
    const CJXQ_PathData circle = HandlePen::Circle(point, radius);
    // Zero stands for no fill. The last mark is thus a bare ring of radius 2, and the disc of
    // radius 5 shows through it.
    if (color != 0) pen.Fill(circle, color);
    pen.Stroke(circle, kDrawnShape);
  };
  if (const CJXQPDF_PathObject* const path = GetPDFObject().AsPath()) {
    // The points are in the path's own space, while `box` is in page space already.
    for (const CJXQ_PathPoint& point : path->path.GetPoints())
      mark(path->matrix.Transform(point.position()), 2, kPointColor);
  }
  mark(box.Center(), 5, kCentreColor);
  mark(box.Center(), 2, 0);
}

// A shape under way is on no page yet, so its path is stroked here. After that only marks are
// drawn.
void CPDFSDK_GeometryPageObject::OnDraw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device) {
  if (IsRemoved()) return;
  if (drawing_) {
    // Brings the path up to current_point_. A freehand path is left alone, as Drag has gathered
    // its points.
    RebuildShape();
    const CJXQPDF_PathObject& path = *GetPDFObject().AsPath();
    if (!path.path || path.path->empty()) return;
    const CJXQ_StrokeStyleData style = path.stroke_style ? *path.stroke_style : CJXQ_StrokeStyleData();
    // From path space to page space, then to the device; the order matters.
    const CJXQ_Matrix matrix = path.matrix * page_to_device;
    device.DrawPath(*path.path, &matrix, &style, {}, selected ? kSelectedShape : kDrawnShape, {});
    return;
  }
  if (!IsEditMode()) return;
  const pdf::EditMode mode = GetView().GetSDKDocument().GetEditMode();
  // True for a path in path mode, and for a shading in another mode.
  const bool has_kind = GetPDFObject().IsPath() == (mode == pdf::EditMode::PathObjects);
  const CJXQ_FloatRect box = GetTransformedBox();
  if (has_kind && selected) DrawHandles(device, page_to_device, box);
  if (has_kind && hovered_) HandlePen{device, page_to_device}.Stroke(Outline(box), kHandleColor);
  // The 'E' key sets this and clears `selected`, so the points take the place of the handles.
  if (shows_points_) DrawPoints(device, page_to_device, box);
}
