/*
 * Draws new shapes from pointer events, and moves, scales, turns and deletes those already on the
 * page. Press, Drag and Release work on a path that stays off the page until Finish records an
 * undo item; click-drawn shapes end with EndClicks instead. `drawing_` marks a shape under way,
 * whose path is rebuilt from last_point_, current_point_ and clicked_. For an existing object the
 * same events change its matrix through SetMatrix, and a drag is recorded as one undo step. A
 * gradient tool draws a plain path too, which becomes a shading on its first insertion.
 */
#include "editors/page_objects/shape_object.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "editors/page_objects/object_changes.h"
#include "editors/page_objects/page_object_editor.h"
#include "pdf/annot/appearance/arcs.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/color/pattern.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/shading_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/writing/resource_names.h"

namespace pdf {
namespace {

// Relies on the enum order: a tool put between these two is taken as drawn by clicks.
bool DrawsByClicks(ShapeTool tool) { return tool >= ShapeTool::Polyline && tool <= ShapeTool::ClosedCurve; }

// Each corner takes a fifth of the side along both axes: 20 by 10 in a box of 100 by 50. The
// outline starts on the left edge below the upper corner and runs over the top.
std::vector<CJXQ_PathPoint> RoundedRectangle(const CJXQ_FloatRect& box) {
  CJXQ_PathData path;
  const auto x = [&](float share) { return box.left + share * box.Width(); };
  const auto y = [&](float share) { return box.bottom + share * box.Height(); };
  path.MoveTo(x(0), y(0.8f));
  path.CurveTo(x(0), y(0.9f), x(0.1f), y(1), x(0.2f), y(1));
  path.LineTo(x(0.8f), y(1));
  path.CurveTo(x(0.9f), y(1), x(1), y(0.9f), x(1), y(0.8f));
  path.LineTo(x(1), y(0.2f));
  path.CurveTo(x(1), y(0.1f), x(0.9f), y(0), x(0.8f), y(0));
  path.LineTo(x(0.2f), y(0));
  path.CurveTo(x(0.1f), y(0), x(0), y(0.1f), x(0), y(0.2f));
  path.LineTo(x(0), y(0.8f));
  path.CloseFigure();
  return std::move(path.mutable_points());
}

// Three points after the first make a curve each. Where the last curve lacks control points, they lie on its
// end.
std::vector<CJXQ_PathPoint> CurveThrough(const std::vector<CJXQ_PointF>& clicked, CJXQ_PointF present) {
  // `clicked` must not be empty; PointsOfShape checks that.
  std::vector<CJXQ_PathPoint> points{{clicked[0].x, clicked[0].y, PointKind::Move}};
  std::vector<CJXQ_PointF> rest(clicked.begin() + 1, clicked.end());
  if (rest.empty()) return points.push_back({present.x, present.y, PointKind::Line}), points;
  // With clicks A and B and the pointer at P, B serves as both control points: the curve is B, B,
  // P.
  if (rest.size() == 1) rest.push_back(rest[0]);
  // The pointer is left out only where the curves are complete and end on it already. Clicks A, B,
  // C, D with the pointer at P give B, C, D and then P, P, P.
  if (rest.size() % 3 != 0 || rest.back() != present) rest.push_back(present);
  while (rest.size() % 3 != 0) rest.push_back(present);
  for (const CJXQ_PointF& point : rest) points.push_back({point.x, point.y, PointKind::Bezier});
  return points;
}

}  // namespace

ShapeTool ShapeOfTool(int edit_tool) {
  // A gradient tool is numbered eight above its shape, so 15, where it is such a tool, gives shape
  // 7. Numbers outside 5 to 13 after that, such as the 0 from GetTool, give None.
  if (MakesGradient(edit_tool)) edit_tool -= 8;
  return edit_tool >= 5 && edit_tool <= 13 ? static_cast<ShapeTool>(edit_tool) : ShapeTool::None;
}

// Dragged shapes use `start` and `present`; click-drawn ones use `clicked` and `present`. Freehand
// and None give no points, so they must not be rebuilt through here.
std::vector<CJXQ_PathPoint> PointsOfShape(ShapeTool tool, CJXQ_PointF start, CJXQ_PointF present,
                                          const std::vector<CJXQ_PointF>& clicked) {
  // Normalized, so a shape may be dragged in any direction.
  const CJXQ_FloatRect box = CJXQ_FloatRect{start.x, present.x, start.y, present.y}.Normalized();
  CJXQ_PathData path;
  switch (tool) {
    case ShapeTool::Line:
      path.MoveTo(start.x, start.y);
      path.LineTo(present.x, present.y);
      break;
    case ShapeTool::Rectangle:
      path.AppendRect(box.left, box.bottom, box.right, box.top);
      break;
    case ShapeTool::RoundedRectangle:
      return RoundedRectangle(box);
    case ShapeTool::Ellipse:
      AppendArcToPath(path, box, 0, 360);
      break;
    case ShapeTool::Polyline:
    case ShapeTool::Polygon: {
      if (clicked.empty()) break;
      path.MoveTo(clicked[0].x, clicked[0].y);
      for (size_t i = 1; i < clicked.size(); ++i) path.LineTo(clicked[i].x, clicked[i].y);
      const CJXQ_PointF rest = present - clicked.back();
      // After a click the pointer still lies on the last corner, and a line of no length would be
      // added.
      if (std::abs(rest.x) > 0.0001f || std::abs(rest.y) > 0.0001f) path.LineTo(present.x, present.y);
      if (tool == ShapeTool::Polygon) {
        path.LineTo(clicked[0].x, clicked[0].y);
        path.CloseFigure();
      }
      break;
    }
    case ShapeTool::Curve:
    case ShapeTool::ClosedCurve:
      // An open and a closed curve are alike here; EndClicks adds the closing line.
      return clicked.empty() ? std::vector<CJXQ_PathPoint>() : CurveThrough(clicked, present);
    default:
      break;
  }
  return std::move(path.mutable_points());
}

}  // namespace pdf

using pdf::ShapeHandle;
using pdf::ShapeTool;

// The base takes its reference before the pointer is moved into TakeOver, which then owns the path
// while it is off the page. The tool is read once, so choosing another one later does not change
// this shape.
CPDFSDK_GeometryPageObject::CPDFSDK_GeometryPageObject(std::unique_ptr<CJXQPDF_PageObject> path,
                                                       CPDFSDK_ViewPage& view)
    : CPDFSDK_PageObject(*path, view), is_new_(true), tool_(view.GetSDKDocument().GetEditTool()) {
  TakeOver(std::move(path));
}

// Zero once the object has been inserted, which makes the pointer events edit it instead of
// drawing.
int CPDFSDK_GeometryPageObject::GetTool() const { return is_new_ ? tool_ : 0; }
bool CPDFSDK_GeometryPageObject::IsEditMode() const { return GetView().GetSDKDocument().IsPageObjectMode(); }

// ---- Boxes ----

CJXQ_FloatRect CPDFSDK_GeometryPageObject::GetRect() {
  // An empty rect_ means not measured. For a path the result is in the path's own space and
  // includes the stroke width; for a shading it is the clip box, in page space. Use
  // GetTransformedBox where page space is needed.
  if (!rect_.IsEmpty()) return rect_;
  if (const CJXQPDF_PathObject* const path = GetPDFObject().AsPath()) {
    if (path->path) {
      const CJXQ_StrokeStyleData style = path->stroke_style ? *path->stroke_style : CJXQ_StrokeStyleData();
      rect_ = path->path->GetStrokeBoundingBox(style.line_width, style.miter_limit);
    }
  } else if (GetPDFObject().clip_path) {
    rect_ = GetPDFObject().clip_path.GetClipBox();
  }
  return rect_;
}

CJXQ_FloatRect CPDFSDK_GeometryPageObject::GetTransformedBox() {
  return GetPDFObject().IsPath() ? GetObjectMatrix().TransformRect(GetRect()) : GetRect();
}

bool CPDFSDK_GeometryPageObject::HitTest(CJXQ_PointF point) {
  if (IsRemoved()) return false;
  CJXQ_FloatRect box = GetTransformedBox().Normalized();
  if (IsEditMode()) {
    // The handle found is kept, and Press calls HitTest for just that. Drag then moves by it.
    handle_ = pdf::HitTestHandles(box, GetObjectMatrix(), point);
    if (handle_ != ShapeHandle::None) return true;
  }
  box.Inflate(1, 1);
  return box.ContainsPoint(point.x, point.y);
}

bool CPDFSDK_GeometryPageObject::Refresh() {
  const auto reach = [&] {
    CJXQ_FloatRect area = GetTransformedBox();
    if (selected || hovered_) area.Inflate(25, 25);  // the rotation handle stands out that far
    return area;
  };
  // The old area has to be taken before rect_ is reset, as reach() measures anew after that. An
  // object not measured before has no old area.
  CJXQ_FloatRect area = rect_.IsEmpty() ? CJXQ_FloatRect() : reach();
  rect_.Reset();
  area.UnionNonEmpty(reach());
  Repaint(area);
  return true;
}

// ---- Events ----

bool CPDFSDK_GeometryPageObject::OnPointer(CPDFSDK_ViewPage&, const pdf::PointerEvent& event) {
  switch (event.kind) {
    case pdf::PointerKind::Enter:
      // Set before Refresh, so that the area has the wide margin.
      hovered_ = true;
      return Refresh();
    case pdf::PointerKind::Leave:
      // Refresh comes first, while hovered_ still widens the area; otherwise the outer margin
      // would not be repainted.
      Refresh();
      hovered_ = false;
      return true;
    case pdf::PointerKind::LeftDown:
      return !IsRemoved() && Press(event.point);
    case pdf::PointerKind::Move:
      return !IsRemoved() && Drag(event.point);
    case pdf::PointerKind::LeftUp:
      return !IsRemoved() && Release();
    case pdf::PointerKind::RightUp:
      return EndClicks();
    default:
      return false;
  }
}

bool CPDFSDK_GeometryPageObject::Press(CJXQ_PointF point) {
  pressed_ = true;
  const ShapeTool tool = pdf::ShapeOfTool(GetTool());
  // Also the loose end of a click-drawn shape, so it must be set before RebuildShape.
  current_point_ = point;
  if (tool == ShapeTool::None) {
    if (!IsEditMode()) return true;
    last_point_ = point;
    // Release compares with this to see whether anything changed, and the undo item goes back to
    // it.
    matrix_at_press_ = GetObjectMatrix();
    HitTest(point);
    return true;
  }
  // RebuildShape does nothing unless this is set.
  drawing_ = true;
  if (pdf::DrawsByClicks(tool)) {
    // A second press on the same spot, as in a double click, adds no corner.
    if (clicked_.empty() || clicked_.back() != point) clicked_.push_back(point);
    RebuildShape();
    return Refresh();
  }
  // For a dragged shape this stays the starting point until the button is released.
  last_point_ = point;
  if (tool == ShapeTool::Freehand) {
    GetPDFObject().AsPath()->path.Emplace(
        std::vector<CJXQ_PathPoint>{{point.x, point.y, pdf::PointKind::Move}});
  }
  return true;
}

bool CPDFSDK_GeometryPageObject::Drag(CJXQ_PointF point) {
  const ShapeTool tool = pdf::ShapeOfTool(GetTool());
  if (tool == ShapeTool::None) {
    if (!IsEditMode() || !pressed_) return true;
    current_point_ = point;
    // Each step starts from the box as it is now and from the last point, not from the press.
    // Right dragged from 100 to 110 to 120 on a box from 0 to 100 gives 1.1 and then 120 / 110,
    // together 1.2.
    TransformBy(pdf::StepOfHandle(handle_, GetTransformedBox().Normalized(), last_point_, point));
    last_point_ = point;
    return true;
  }
  // Click-drawn shapes follow the pointer between clicks with no button held; the others only
  // while pressed.
  if (!pressed_ && !pdf::DrawsByClicks(tool)) return true;
  current_point_ = point;
  if (tool == ShapeTool::Freehand) {
    // Points are added as they come, whether or not they fill a curve; CompleteFreehandPath makes
    // up the rest.
    GetPDFObject().AsPath()->path.GetModify().AppendPoint({point.x, point.y, pdf::PointKind::Bezier});
  } else {
    RebuildShape();
  }
  return Refresh();
}

bool CPDFSDK_GeometryPageObject::Release() {
  const bool was_pressed = std::exchange(pressed_, false);
  handle_ = ShapeHandle::None;
  const ShapeTool tool = pdf::ShapeOfTool(GetTool());
  if (tool != ShapeTool::None) {
    // Letting go ends a dragged shape, while a click-drawn one goes on until the right button
    // comes up.
    if (!pdf::DrawsByClicks(tool) && drawing_) Finish();
  } else if (IsEditMode() && was_pressed && GetObjectMatrix() != matrix_at_press_) {
    // One item covers the whole drag, however many steps it took. A press without a change of
    // matrix records nothing.
    RecordUndo(std::make_unique<CPDFSDK_GeomMatrix_UndoAction>(*this, matrix_at_press_, GetObjectMatrix()));
  }
  return true;
}

bool CPDFSDK_GeometryPageObject::EndClicks() {
  const ShapeTool tool = pdf::ShapeOfTool(GetTool());
  if (!pdf::DrawsByClicks(tool) || !drawing_) return true;
  // Must come before clicked_ is cleared, since without clicks the path would come out empty.
  RebuildShape();
  if (CJXQPDF_Path& path = GetPDFObject().AsPath()->path;
      tool == ShapeTool::ClosedCurve && path && !path->empty()) {
    const CJXQ_PathPoint first = path->GetPoint(0);
    path.GetModify().AppendPoint({first.x, first.y, pdf::PointKind::Line, /*close=*/true});
  }
  clicked_.clear();
  Finish();
  return true;
}

// A mere click draws nothing.
void CPDFSDK_GeometryPageObject::Finish() {
  // Cleared first, so that a later redraw does not rebuild the finished path from points that are
  // gone.
  drawing_ = false;
  if (pdf::ShapeOfTool(tool_) == ShapeTool::Freehand) CompleteFreehandPath();
  const CJXQPDF_PathObject* const path = GetPDFObject().AsPath();
  // A lone starting point is not recorded, and the object then stays off the page.
  if (path && path->path && path->path->size() > 1)
    RecordUndo(std::make_unique<CPDFSDK_GeomNew_UndoAction>(*this));
  Refresh();
}

bool CPDFSDK_GeometryPageObject::OnKeyDown(int key, pdf::EventFlags) {
  if (IsRemoved()) return false;
  if (key >= pdf::key::kLeft && key <= pdf::key::kDown) {
    // Indexed by the key, so the key codes must run left, up, right, down. The y axis points up,
    // hence 1 for up; a step is one page unit.
    constexpr CJXQ_PointF kSteps[] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}};
    const CJXQ_PointF step = kSteps[key - pdf::key::kLeft];
    TransformBy({1, 0, 0, 1, step.x, step.y});
  } else if (key == pdf::key::kDelete) {
    // An object that the page does not list, such as a shape still being drawn, cannot be deleted.
    if (GetPage() && GetPage()->GetObjectIndex(&GetPDFObject()))
      RecordUndo(std::make_unique<CPDFSDK_GeomDelete_UndoAction>(*this));
  } else if (key == 'E') {
    selected = false;
    shows_points_ = true;
    Refresh();
  }
  return true;
}

void CPDFSDK_GeometryPageObject::EndEditing() {
  // Before the flags are cleared, so that the area still reaches as far as the handles.
  Refresh();
  pressed_ = drawing_ = shows_points_ = selected = false;
  clicked_.clear();
  handle_ = ShapeHandle::None;
}

// ---- Changes ----

void CPDFSDK_GeometryPageObject::RebuildShape() {
  const ShapeTool tool = pdf::ShapeOfTool(tool_);
  // PointsOfShape has no points for freehand and would wipe what Drag gathered. Without drawing_,
  // the path is finished and must stay as it is.
  if (!drawing_ || tool == ShapeTool::Freehand) return;
  GetPDFObject().AsPath()->path.Emplace(pdf::PointsOfShape(tool, last_point_, current_point_, clicked_));
}

// Every curve needs three points.
void CPDFSDK_GeometryPageObject::CompleteFreehandPath() {
  CJXQPDF_Path& path = GetPDFObject().AsPath()->path;
  // The first point is the start, the rest must be a multiple of three. Five points leave 4, so
  // the last is repeated twice and two curves result. A lone start is left alone.
  while (path && path->size() > 1 && (path->size() - 1) % 3 != 0)
    path.GetModify().AppendPoint(path->GetPoint(path->size() - 1));
}

// The step is in page space and so comes after the object's own matrix.
void CPDFSDK_GeometryPageObject::TransformBy(const CJXQ_Matrix& step) { SetMatrix(GetObjectMatrix() * step); }

bool CPDFSDK_GeometryPageObject::SetMatrix(const CJXQ_Matrix& matrix) {
  // Repaints the old place. The Refresh at the end works out the earlier area with the new matrix,
  // so it cannot cover where a path was.
  Refresh();
  if (CJXQPDF_PathObject* const path = GetPDFObject().AsPath()) {
    path->matrix = matrix;
    path->CalcBoundingBox();
  } else if (CJXQPDF_ShadingObject* const shading = GetPDFObject().AsShading()) {
    // The clip is the shading's shape, and follows it.
    if (shading->clip_path) shading->clip_path.Transform(shading->matrix.InverseOrIdentity() * matrix);
    // Only now, as the clip above needs the old matrix: it goes back through that and forward
    // through the new one. From a shift of 10 to a shift of 15, the clip moves by 5.
    shading->matrix = matrix;
    shading->SetBBoxFromClip();
  }
  MarkModified();
  return Refresh();
}

bool CPDFSDK_GeometryPageObject::InsertIntoPage() {
  // Only the first insertion converts the shape. When redo puts the object back, is_new_ is off
  // and the same shading is used. If the conversion fails, the object stays new and off the page.
  if (is_new_) {
    if (pdf::MakesGradient(tool_) && !BecomeGradient()) return false;
    is_new_ = false;
  }
  return CPDFSDK_PageObject::InsertIntoPage();
}

// The shape clips an axial shading from black to white, which runs from left to right as the page is shown.
bool CPDFSDK_GeometryPageObject::BecomeGradient() {
  constexpr float kBeyond = 4;
  CJXQPDF_Page* const page = GetPage();
  // Checked before anything is added to the document.
  if (!page || !page->GetDocument() || !page->GetResources()) return false;
  CJXQPDF_Document& document = *page->GetDocument();

  auto ramp = std::make_unique<CJXQPDF_Dictionary>();
  const auto set_numbers = [](CJXQPDF_Dictionary& dictionary, const char* key,
                              std::initializer_list<float> numbers) {
    auto array = std::make_unique<CJXQPDF_Array>();
    for (const float number : numbers) array->AddNumber(number);
    dictionary.SetFor(key, std::move(array));
  };
  ramp->SetIntegerFor("FunctionType", 2);
  set_numbers(*ramp, "Domain", {0, 1});
  set_numbers(*ramp, "C0", {0, 0, 0});
  set_numbers(*ramp, "C1", {1, 1, 1});
  // Exponent 1 makes the ramp linear: a quarter of the way along, each colour component is 0.25.
  ramp->SetIntegerFor("N", 1);
  const std::uint32_t ramp_number = document.AddIndirectObject(std::move(ramp))->GetObjNum();

  auto stitching = std::make_unique<CJXQPDF_Dictionary>();
  stitching->SetIntegerFor("FunctionType", 3);
  set_numbers(*stitching, "Domain", {0, 1});
  // One function has no inner boundary, so the array is empty, and Encode holds a single pair.
  set_numbers(*stitching, "Bounds", {});
  set_numbers(*stitching, "Encode", {0, 1});
  auto functions = std::make_unique<CJXQPDF_Array>();
  functions->AddReference(&document, ramp_number);
  stitching->SetFor("Functions", std::move(functions));
  const std::uint32_t stitching_number = document.AddIndirectObject(std::move(stitching))->GetObjNum();

  const CJXQ_FloatRect box = GetRect();
  const int turns = page->GetRotation();
  // On a page turned by a quarter, the axis must span the height instead of the width. A box of
  // 100 by 40 gives -30, so the half length is 50 - 30 + 4 = 24, which is 4 beyond the box at
  // either end once turned.
  const float longer = (box.Height() - box.Width()) * 0.5f * static_cast<float>(turns % 2);
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(box, static_cast<float>(turns) * 90);
  const CJXQ_PointF from = turn.Transform({box.left - longer - kBeyond, box.Center().y});
  const CJXQ_PointF to = turn.Transform({box.right + longer + kBeyond, box.Center().y});

  auto shading = std::make_unique<CJXQPDF_Dictionary>();
  shading->SetIntegerFor("ShadingType", 2);
  set_numbers(*shading, "Coords", {from.x, from.y, to.x, to.y});
  shading->SetNameFor("ColorSpace", "DeviceRGB");
  set_numbers(*shading, "Domain", {0, 1});
  auto extend = std::make_unique<CJXQPDF_Array>();
  // One flag for each end: the end colours go on past the axis.
  for (int i = 0; i < 2; ++i) extend->Add(std::make_unique<CJXQPDF_Boolean>(true));
  shading->SetFor("Extend", std::move(extend));
  shading->SetRectFor("BBox", page->GetBBox());
  shading->SetReferenceFor("Function", &document, stitching_number);
  CJXQPDF_Dictionary* const entry = document.AddIndirectObject(std::move(shading));

  CJXQPDF_Dictionary& entries = pdf::EntriesForChange(pdf::ResourcesForChange(*page), "Shading");
  // Takes the first free name, so existing entries are not replaced.
  int number = 1;
  while (entries.KeyExist("JXQS" + std::to_string(number))) ++number;
  entries.SetReferenceFor("JXQS" + std::to_string(number), &document, entry->GetObjNum());

  auto object = std::make_unique<CJXQPDF_ShadingObject>();
  object->shading = std::static_pointer_cast<CJXQPDF_ShadingPattern>(
      document.LoadPattern(entry, pdf::PatternSource::Shading, {}));
  // The path is still this object's content here, so a failure leaves the drawn shape in place.
  if (!object->shading || !object->shading->Load()) return false;
  CJXQPDF_Path shape = GetPDFObject().AsPath()->path;
  object->clip_path.AppendPath(std::move(shape), pdf::FillRule::EvenOdd, /*merge=*/false);
  // Path and state are read before TakeOver, which destroys the old path object.
  object->general_state = GetPDFObject().general_state;
  object->SetBBoxFromClip();
  // The cached box was the path's; GetRect now has to measure the clip.
  rect_.Reset();
  TakeOver(std::move(object));
  return true;
}
