/*
 * Carries out commands on paths, reports their properties, adds new shapes and decides what the
 * pointer hits. A command's mask selects its steps: an insertion comes first and supplies the
 * handle, and the other steps then style or place that new path just as they would an existing
 * one. Queries use the same bits to fill in what the caller asks for. While single points are
 * edited, the grips for turning and resizing are switched off.
 */
#include "editors/paths/path_editor.h"

#include <algorithm>
#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/objects/object_change.h"
#include "editors/objects/run_command.h"
#include "editors/undo/object_undo.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/sdk/page_view.h"

using editors::PathPaint;

// ---- Commands ----

bool CJXQPDF_PathEditor::ExecuteCommand(Handle* handle, const editors::EditCommand& command,
                                        CPDFSDK_ViewPage* page) {
  namespace step = editors::path_step;
  using Editor = CJXQPDF_PathEditor;
  using Record = PathCommandRecord;
  constexpr editors::CommandStep<Editor, Record> kSteps[] = {
      {step::kOpacity,
       [](Editor& e, Handle* h, const Record& r) { return e.SetOpacity(h, r.opacity, Undoable::Yes); }},
      {step::kRotate,
       [](Editor& e, Handle* h, const Record& r) {
         // Rotate counts counter-clockwise, so 30 degrees clockwise become -30. The box is in the
         // object's own coordinates, unlike the page rectangle that the kRect step uses.
         return e.Rotate(h, r.clockwise ? -r.angle : r.angle, h->GetPageObject()->GetPaintedBox(), {},
                         /*bind_to_table=*/true, Undoable::Yes);
       }},
      {step::kFlip,
       [](Editor& e, Handle* h, const Record& r) {
         // A direction that isn't asked for counts as done. If the horizontal flip fails, the
         // vertical one is not tried.
         return (!r.flip_horizontally || e.Flip(h, /*vertical=*/false, Undoable::Yes)) &&
                (!r.flip_vertically || e.Flip(h, /*vertical=*/true, Undoable::Yes));
       }},
      {step::kRect,
       [](Editor& e, Handle* h, const Record& r) {
         // Without a rectangle, two points serve instead: (10, 20) and (50, 80) give left 10,
         // right 50, bottom 20 and top 80. If that is empty too, the step succeeds and changes
         // nothing.
         CJXQ_FloatRect rect = r.rect;
         if (const auto& points = r.shape.points; rect.IsEmpty() && points.size() == 2)
           rect = {points[0].x, points[1].x, points[0].y, points[1].y};
         return rect.IsEmpty() ||
                e.Resize(h, h->GetObjectRect(), rect, /*bind_to_table=*/true, Undoable::Yes);
       }},
      {step::kLayer, [](Editor& e, Handle* h, const Record& r) { return e.ChangeLayer(h, r.layer); }},
      {step::kStrokeColor,
       [](Editor& e, Handle* h, const Record& r) { return e.SetStrokeColor(h, r.stroke, Undoable::Yes); }},
      {step::kFillColor,
       [](Editor& e, Handle* h, const Record& r) { return e.SetFillColor(h, r.fill, Undoable::Yes); }},
      {step::kLineWidth, [](Editor& e, Handle* h,
                            const Record& r) { return e.SetLineWidth(h, r.line.line_width, Undoable::Yes); }},
      {step::kLineCap,
       [](Editor& e, Handle* h, const Record& r) { return e.SetLineCap(h, r.line.line_cap, Undoable::Yes); }},
      {step::kLineJoin, [](Editor& e, Handle* h,
                           const Record& r) { return e.SetLineJoin(h, r.line.line_join, Undoable::Yes); }},
      {step::kDashes, [](Editor& e, Handle* h,
                         const Record& r) { return e.SetDashPattern(h, r.line.dashes, Undoable::Yes); }},
      {step::kControlPoints,
       [](Editor& e, Handle* h, const Record& r) { return e.SetControlPointMode(h, r.control_point_mode); }},
  };
  // The first bit found in this order wins, so one command inserts at most one shape.
  constexpr std::pair<uint32_t, editors::Shape> kInserts[] = {
      {step::kInsertLine, editors::Shape::Line},
      {step::kInsertRectangle, editors::Shape::Rectangle},
      {step::kInsertEllipse, editors::Shape::Ellipse}};
  const auto* const record = dynamic_cast<const Record*>(&command);
  if (!record) return false;
  // Owns the new handle until the function returns, as handle is a plain pointer.
  HandlePtr inserted;
  for (const auto& [bit, shape] : kInserts) {
    if (!(record->mask & bit)) continue;
    inserted = InsertShape(shape, *record, page);
    // Replaces the caller's handle even when the insertion failed. It is null then and the command
    // fails, instead of styling the path that was selected before.
    handle = inserted.get();
    if (GetManager()) GetManager()->DropBand();
    break;
  }
  return handle && handle->IsValid() && editors::RunCommand(*this, handle, command, kSteps);
}

bool PathPropertyRecord::AgreesWith(const EditProperties& other) const {
  const auto* const record = dynamic_cast<const PathPropertyRecord*>(&other);
  if (!record) return false;
  namespace step = editors::path_step;
  const auto is_same = [](float a, float b) { return std::fabs(a - b) < editors::kTolerance; };
  // A bit missing from this record's mask counts as agreement. The other record's mask is not
  // consulted.
  const auto agrees = [&](uint32_t bit, bool same) { return (mask & bit) == 0 || same; };
  // Dashes agree if there are equally many and each pair is within the tolerance.
  return agrees(step::kOpacity, is_same(opacity, record->opacity)) &&
         agrees(step::kRotate, is_same(rotation, record->rotation)) &&
         agrees(step::kRect, rect == record->rect) &&
         agrees(step::kStrokeColor, stroke.color == record->stroke.color) &&
         agrees(step::kFillColor, fill.color == record->fill.color) &&
         agrees(step::kLineWidth, is_same(line.line_width, record->line.line_width)) &&
         agrees(step::kLineCap, line.line_cap == record->line.line_cap) &&
         agrees(step::kLineJoin, line.line_join == record->line.line_join) &&
         agrees(step::kDashes, std::ranges::equal(line.dashes, record->line.dashes, is_same));
}

bool CJXQPDF_PathEditor::QueryProperties(Handle* handle, editors::EditProperties& properties) {
  namespace step = editors::path_step;
  auto* const record = dynamic_cast<PathPropertyRecord*>(&properties);
  const CJXQPDF_PageObject* const object =
      record && handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  const CJXQPDF_PathObject* const path = object ? object->AsPath() : nullptr;
  if (!path) return false;
  // Turns false when a wanted value is missing. The remaining values are still filled in, so a
  // false result can come with a partly useful record.
  bool complete = true;
  const auto wants = [&](uint32_t bits) { return (record->mask & bits) != 0; };
  if (wants(step::kOpacity)) record->opacity = path->general_state.GetStrokeAlpha();
  // The matrix gives the angle counter-clockwise and the record wants it clockwise: 90 becomes
  // 270, and 0 becomes 360.
  if (wants(step::kRotate)) record->rotation = 360 - VectorAngleDegrees({path->matrix.a, path->matrix.b});
  if (wants(step::kFlip)) record->mirrored = path->matrix.DetectAxisMirroring();
  if (wants(step::kRect)) {
    record->rect = handle->GetObjectRect();
    complete = !record->rect.IsEmpty();
  }
  // One of these bits is enough to copy the whole line style. A path without one leaves the
  // record's line as it was.
  if (wants(step::kLineWidth | step::kLineCap | step::kLineJoin | step::kDashes)) {
    if (path->stroke_style) record->line = *path->stroke_style;
    complete = complete && path->stroke_style;
  }
  for (const bool is_fill : {false, true}) {
    if (!wants(is_fill ? step::kFillColor : step::kStrokeColor)) continue;
    // A paint that can't be told becomes kNoPathColor. Its top byte is set, so it can't be
    // mistaken for black, which is 0.
    const std::optional<PathPaint> paint = PaintOf(handle, is_fill);
    (is_fill ? record->fill : record->stroke) = paint.value_or(PathPaint{editors::kNoPathColor, false});
    complete = complete && paint;
  }
  if (wants(step::kControlPoints)) record->control_point_mode = control_point_mode_;
  return complete;
}

// ---- New shapes ----

IJXQPDF_EditorBase::HandlePtr CJXQPDF_PathEditor::InsertShape(editors::Shape shape,
                                                              const PathCommandRecord& record,
                                                              CPDFSDK_ViewPage* page) {
  if (!page || !page->PageViewGetPDFPage()) return nullptr;
  // A shape without extent is refused here, before anything is created or added.
  auto points = editors::BuildShape(shape, record.shape, editors::Corner::OfPath);
  if (!points) return nullptr;
  auto path = std::make_unique<CJXQPDF_PathObject>();
  path->path.Emplace(std::move(*points));
  path->stroke = true;
  // The miter limit is always 10, whatever the record's line says.
  path->stroke_style.Emplace(record.line).miter_limit = 10;
  path->general_state.Emplace();
  // The reset has to come before the black stroke, which it would otherwise wipe out. Colour steps
  // of the same command can still change it afterwards.
  path->color_state.ResetToDefault();
  const float black[] = {0, 0, 0};
  path->color_state.SetStrokeColor(GetStockColorSpace(ColorSpaceFamily::DeviceRGB), black);
  path->CalcBoundingBox();

  const auto handle = std::make_shared<CJXQPDF_PathEditHandle>(page);
  // The plain pointer is taken before the move, which leaves path empty. Both members then refer
  // to the same object, and off_page owns it.
  handle->object = path.get();
  handle->off_page = std::move(path);
  if (!AddNewObject(handle)) return nullptr;
  // In a batch this notice is left out. Otherwise it is sent with refreshing held back, and the
  // new path's area is marked for repainting below in either case.
  if (!IsBatchMode()) {
    const editors::NoRefresh no_refresh(*this);
    NotifyChanged(handle.get());
  }
  InvalidateArea(page, handle->GetObjectRect());
  return handle;
}

// ---- Under the pointer ----

bool CJXQPDF_PathEditor::HitMoveArea(Handle* handle, CJXQ_PointF point) {
  return handle && handle->IsValid() &&
         handle->HitTest(MapPointToObject(handle, point), GetViewScale()).on_frame;
}

bool CJXQPDF_PathEditor::HitRotateGrip(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point) {
  return !IsControlPointMode() && IJXQPDF_EditorBase::HitRotateGrip(page, handle, point);
}

// Without grips in this mode, a press near a corner can't start a resize while single points are
// being moved.
std::optional<int> CJXQPDF_PathEditor::HitGrip(Handle* handle, CJXQ_PointF point) {
  return IsControlPointMode() ? std::nullopt : IJXQPDF_EditorBase::HitGrip(handle, point);
}
