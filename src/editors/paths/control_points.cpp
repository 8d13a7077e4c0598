// Handles the dragging of single points of a path, which the application paints.

#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/objects/placement.h"
#include "editors/objects/shared_resources.h"
#include "editors/paths/path_editor.h"
#include "pdf/page/form_object.h"
#include "pdf/page/path_object.h"
#include "pdf/sdk/page_view.h"

using editors::ControlPoint;
using editors::Phase;

namespace {

// Null for a null or invalid handle as well as for an object that is no path, so callers need just
// one test.
CJXQPDF_PathObject* PathOfHandle(const CJXQPDF_EditHandle* handle) {
  CJXQPDF_PageObject* const object = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  return object ? object->AsPath() : nullptr;
}

}  // namespace

// ---- The mode ----

void CJXQPDF_PathEditor::PostPathEditInfo(const Handle* handle, int point_index, CJXQ_PointF pointer) const {
  // A notice goes out even if the mode is off or there is no path. It then has no points, which is
  // how SetEditing and a cancelled drag withdraw the earlier ones.
  pdf::PathEditInfo info;
  const CJXQPDF_PathObject* const path = IsControlPointMode() ? PathOfHandle(handle) : nullptr;
  if (path && path->path) {
    constexpr float kHairlineFactor = 4;  // an unfilled path is hard to see behind its points
    info.page_index = handle->page->PageViewGetPageIndex();
    info.point_index = point_index;
    info.fill_rule = path->fill_rule;
    info.color = editors::color::kSelect;
    // The default place, (0, 0), stands for no pointer and is left out.
    if (pointer.x > editors::kTolerance && pointer.y > editors::kTolerance) info.pointer = pointer;
    // Points pass through the path's own matrix first and then through that of the form, which
    // gives page coordinates.
    const CJXQ_Matrix to_page = path->matrix * handle->GetFormMatrix();
    for (CJXQ_PathPoint point : path->path.GetPoints()) {
      to_page.TransformPoint(point.x, point.y);
      info.points.push_back(point);
    }
    if (path->stroke_style) {
      info.stroke = *path->stroke_style;
      // A line width of 0.5 is passed on as 2 if the path has no fill.
      if (!path->IsFilled()) info.stroke.line_width *= kHairlineFactor;
      const CJXQ_FloatRect rect = handle->GetObjectRect();
      CJXQ_FloatRect own =
          path->path->GetStrokeBoundingBox(path->stroke_style->line_width, path->stroke_style->miter_limit);
      own.Transform(MakeRectCenterRotationMatrix(rect, handle->GetRotation()));
      // Guards the divisions below. The scales compare the object's box with that of the bare
      // path: 100 against 50 gives 2.
      if (!own.IsEmpty()) {
        info.horizontal_scale = rect.Width() / own.Width();
        info.vertical_scale = rect.Height() / own.Height();
      }
    }
  }
  Notify({pdf::EditNotice::PathEdited, std::move(info)});
}

bool CJXQPDF_PathEditor::SetControlPointMode(Handle* handle, int mode) {
  if (!editors::IsPointEditingOn()) return false;
  // Has to be set before the notice is posted, because PostPathEditInfo asks for the mode.
  control_point_mode_ = mode;
  PostPathEditInfo(handle);
  if (handle) InvalidateArea(handle->page, handle->GetObjectRect());
  return true;
}

bool CJXQPDF_PathEditor::OnDoubleClick(Handle* handle, pdf::EventFlags, CJXQ_PointF) {
  SetControlPointMode(handle, 1);
  return true;
}

bool CJXQPDF_PathEditor::SetEditing(Handle*, bool on) {
  if (!on && editors::IsPointEditingOn()) {
    control_point_mode_ = 0;
    PostPathEditInfo(nullptr);
  }
  return true;
}

void CJXQPDF_PathEditor::NotifyChanged(Handle* handle) {
  IJXQPDF_EditorBase::NotifyChanged(handle);
  PostPathEditInfo(handle);
}

// ---- The points ----

std::optional<int> CJXQPDF_PathEditor::HitControlPoint(Handle* handle, CJXQ_PointF point) {
  const CJXQPDF_PathObject* const path = IsControlPointMode() ? PathOfHandle(handle) : nullptr;
  if (!path) return std::nullopt;
  return editors::HitPathPoint(path->path.GetPoints(), path->matrix * handle->GetFormMatrix(), point,
                               GetViewScale());
}

// The path itself stays as it is during the drag, and only notices go out. On release it is
// changed once, so that a whole drag makes a single undo step.
bool CJXQPDF_PathEditor::TrackControlPoint(Handle* handle, CJXQ_PointF point, int index, Phase phase) {
  if (!editors::IsPointEditingOn()) return false;
  if (!handle || !handle->IsValid() || phase == Phase::Cancel || !IsControlPointMode()) {
    PostPathEditInfo(nullptr);
    ResetDrag(handle);
    return false;
  }
  if (phase == Phase::Release) {
    // Taken before ResetDrag, as the last place of the drag is the target; the place of the
    // release is not used.
    const std::optional<CJXQ_PointF> target = press_point_;
    ResetDrag(handle);
    if (target) MoveControlPoint(handle, {index, *target}, Undoable::Yes);
    return true;
  }
  if (phase == Phase::Press) ResetDrag(handle);
  press_point_ = point;
  PostPathEditInfo(handle, index, point);
  return true;
}

bool CJXQPDF_PathEditor::PutControlPoint(Handle* handle, ControlPoint to, Undoable undoable) {
  // MoveControlPoint refuses to work outside the mode.
  control_point_mode_ = 1;
  return MoveControlPoint(handle, to, undoable);
}

bool CJXQPDF_PathEditor::MoveControlPoint(Handle* handle, ControlPoint to, Undoable undoable) {
  editors::ObjectChange change(*this, handle, undoable);
  auto* const path = change.Object<CJXQPDF_PathObject>();
  if (!path || !path->path || !IsControlPointMode()) return false;
  if (to.index < 0 || to.index >= static_cast<int>(path->path->size())) return false;
  // The target is in page coordinates, the points are in the path's own. Without an inverse there
  // is no way back, so the move is refused before anything is altered.
  const std::optional<CJXQ_Matrix> from_page = (path->matrix * handle->GetFormMatrix()).Inverse();
  if (!from_page) return false;
  // Taken before GiveOwnForm and the change of the points, as the undo item needs the state from
  // before both.
  editors::ObjectState state = editors::ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);

  std::vector<CJXQ_PathPoint>& points = path->path.GetModify().mutable_points();
  const auto index = static_cast<size_t>(to.index), last = points.size() - 1;
  // The old place is kept in page coordinates, like the new one, and has to be read before the
  // loop below overwrites it.
  const ControlPoint before{to.index,
                            (path->matrix * handle->GetFormMatrix()).Transform(points[index].position())};
  const CJXQ_PointF place = from_page->Transform(to.point);
  // The first and the last point of a closed figure move together.
  const bool is_joint = (index == 0 || index == last) && points[0].position() == points[last].position();
  // With 5 points, last is 4: moving point 0 also moves 4 - 0 = 4, and moving point 4 also moves
  // 0. A point that is no joint is simply written twice.
  for (const size_t moved : {index, is_joint ? last - index : index}) {
    points[moved].x = place.x;
    points[moved].y = place.y;
  }
  path->RecalcBBox();
  // Widens the rectangular clips to the new box, which RecalcBBox has to have updated, lest they
  // cut off the moved part.
  if (path->clip_path) path->clip_path.UniteRectClips(CJXQ_FloatRect::FromIntRect(path->GetBBoxRect()));
  editors::RefreshForm(*handle);
  editors::DoneExactly<CJXQPDF_PathControlPointUndoAction>(change, *this, *handle, undoable, std::move(state),
                                                           before, to);
  PostPathEditInfo(handle);
  return true;
}

// Unlike those in the notices, these points are in the path's own space, without any matrix.
// SetPathPoints takes them in the same space.
bool CJXQPDF_PathEditor::GetPathPoints(Handle* handle, std::vector<CJXQ_PathPoint>& points) const {
  const CJXQPDF_PathObject* const path = PathOfHandle(handle);
  if (!path) return false;
  points.assign(path->path.GetPoints().begin(), path->path.GetPoints().end());
  return true;
}

bool CJXQPDF_PathEditor::SetPathPoints(Handle* handle, const std::vector<CJXQ_PathPoint>& points,
                                       Undoable undoable) {
  CJXQPDF_PathObject* const path = PathOfHandle(handle);
  if (!path) return false;
  editors::GiveOwnForm(*this, *handle);
  std::vector<CJXQ_PathPoint> before;
  // The old points have to be copied before Emplace replaces them, or there would be nothing to go
  // back to.
  GetPathPoints(handle, before);
  path->path.Emplace(points);
  path->CalcBoundingBox();
  editors::RefreshForm(*handle);
  if (undoable == Undoable::Yes)
    RecordUndo(handle->page, std::make_unique<CJXQPDF_PathPointsUndoAction>(*this, *handle, before, points),
               kind_);
  return true;
}
