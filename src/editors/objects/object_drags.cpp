// Handles the dragging of objects, and finds their parts under the pointer. During a drag only an outline
// moves; the object itself is changed at the end.

#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/objects/placement.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using editors::Phase;

namespace {

struct TurnedObject {
  CJXQ_FloatRect upright;  // its box before the rotation
  CJXQ_Matrix matrix;      // from that box to the page
  float rotation = 0;      // degrees
};

TurnedObject MeasureTurned(const CJXQPDF_EditHandle& handle) {
  TurnedObject result;
  const CJXQPDF_PageObject* const object = handle.GetPageObject();
  const CJXQ_Matrix* const matrix = object ? object->GetMatrix() : nullptr;
  if (!matrix) return {.upright = handle.GetObjectRect(), .matrix = {}, .rotation = 0};
  result.rotation = VectorAngleDegrees({matrix->a, matrix->b});
  const CJXQ_FloatRect box = editors::BoxUnder(*object, {});
  result.upright =
      editors::BoxUnder(*object, MakeRectCenterRotationMatrix(box, result.rotation, /*reverse=*/true));
  result.matrix = MakeRectCenterRotationMatrix(box, result.rotation) * handle.GetFormMatrix();
  return result;
}

CJXQPDF_EditHandle* IfValid(CJXQPDF_EditHandle* handle) {
  return handle && handle->IsValid() ? handle : nullptr;
}

}  // namespace

// ---- The drags ----

void IJXQPDF_EditorBase::ResetDrag(Handle* handle) {
  press_point_.reset();
  outlines_.clear();
  if (handle) handle->SetTrackRect({});
}

std::optional<bool> IJXQPDF_EditorBase::BeginOrCancelDrag(Handle* handle, CJXQ_PointF point, Phase phase) {
  if (handle && (phase == Phase::Drag || phase == Phase::Release)) return {};
  ResetDrag(handle);
  rotation_ = 0;
  if (!handle || phase == Phase::Cancel) return false;
  press_point_ = point;
  if (alignment_) alignment_->Reset();
  return true;
}

void IJXQPDF_EditorBase::PostOutline(Handle* handle, const editors::Outline& outline, bool draw) {
  outlines_.assign(1, outline);
  if (draw && !IsBatchMode() && GetManager())
    DrawTrackingOutline(GetManager()->GetLastPointerPage(), handle, editors::color::kOutline);
}

CJXQ_FloatRect IJXQPDF_EditorBase::FollowPointer(const CPDFSDK_ViewPage* page, Handle& handle,
                                                 CJXQ_PointF point, CJXQ_PointF by, bool snaps) {
  CJXQ_FloatRect rect = handle.GetObjectRect();
  if (IsBatchMode() || !alignment_) {  // they all move by the same distance
    rect.Translate(by.x, by.y);
    return rect;
  }
  if (!handle.track_rect.IsEmpty()) rect = handle.track_rect;
  press_point_ = point;
  if (snaps) {
    alignment_->SnapMove(page, handle, GetViewScale(), by.x, by.y, rect);
  } else {
    alignment_->PostGuides(handle, GetViewScale(), by.x, by.y, rect);
  }
  return rect;
}

bool IJXQPDF_EditorBase::TrackMove(CPDFSDK_ViewPage*, Handle* handle, CJXQ_PointF point, Phase phase,
                                   bool snaps) {
  if (const auto done = BeginOrCancelDrag(IfValid(handle), point, phase)) return *done;
  if (phase == Phase::Drag) {
    const CJXQ_PointF by = point - press_point_.value_or(point);
    const CJXQ_FloatRect rect = FollowPointer(handle->page, *handle, point, by, snaps);
    handle->SetTrackRect(rect);
    PostOutline(handle, {rect, {}}, snaps);
    return true;
  }
  const CJXQ_FloatRect rect = handle->track_rect.Normalized();
  CPDFSDK_ViewPage* const last = GetManager() ? GetManager()->GetLastPointerPage() : nullptr;
  ResetDrag(handle);
  if (rect.IsEmpty()) return true;
  if (snaps && last && last != handle->page) {
    MoveToPage(handle, rect, last);
  } else {
    Move(handle, rect, /*bind_to_table=*/handle == GetFocusHandle(), Undoable::Yes);
  }
  return true;
}

bool IJXQPDF_EditorBase::TrackResize(Handle* handle, CJXQ_PointF point, int grip, Phase phase,
                                     bool keep_ratio) {
  if (const auto done = BeginOrCancelDrag(IfValid(handle), point, phase)) return *done;
  if (phase == Phase::Drag) {
    CJXQ_FloatRect rect = handle->GetObjectRect();
    if (keep_ratio && grip % 2 == 0) ConstrainAspect(rect, grip, point);
    const CJXQ_PointF by = point - press_point_.value_or(point);
    if (alignment_) alignment_->TrackResizeRect(*handle, GetViewScale(), grip, by.x, by.y, rect);
    handle->SetTrackRect(rect);
    PostOutline(handle, {rect, {}}, /*draw=*/true);
    return true;
  }
  const CJXQ_FloatRect rect = handle->track_rect.Normalized();
  ResetDrag(handle);
  if (!rect.IsEmpty()) Resize(handle, handle->GetObjectRect(), rect, /*bind_to_table=*/true, Undoable::Yes);
  return true;
}

void IJXQPDF_EditorBase::ShowTurned(Handle& handle, const CJXQ_FloatRect& rect, bool free,
                                    CJXQ_PointF pointer) {
  const TurnedObject object = MeasureTurned(handle);
  handle.SetTrackRect(object.upright);
  const float total = object.rotation + rotation_;
  if (!free) rotation_ -= total - std::trunc(total);
  PostOutline(&handle, {object.upright, object.matrix * MakeRectCenterRotationMatrix(rect, rotation_)},
              /*draw=*/true);
  if (free) return;
  PostRotationAngle({.pointer = pointer,
                     .page_index = handle.page->PageViewGetPageIndex(),
                     .degrees = ShownAngle(static_cast<int>(total))});
}

bool IJXQPDF_EditorBase::TrackRotate(Handle* handle, CJXQ_PointF point, const CJXQ_FloatRect& rect,
                                     Phase phase, bool free) {
  if (const auto done = BeginOrCancelDrag(IfValid(handle), point, phase)) return *done;
  if (phase == Phase::Drag) {
    rotation_ = AngleBetween(press_point_.value_or(point), point, rect.Center());
    ShowTurned(*handle, rect, free, point);
    return true;
  }
  const float turn = rotation_;
  TrackRotateAngle(handle, 0, rect, phase, free);
  rotation_ = turn;  // other members of the selection need it too
  return true;
}

bool IJXQPDF_EditorBase::TrackRotateAngle(Handle* handle, float angle, const CJXQ_FloatRect& rect,
                                          Phase phase, bool free) {
  if (!handle || !handle->IsValid()) return false;
  if (phase == Phase::Drag) {
    rotation_ -= angle;
    ShowTurned(*handle, rect, free, {});
    return true;
  }
  if (phase != Phase::Release) return false;
  const float turn = std::exchange(rotation_, 0.0f);
  ResetDrag(handle);
  if (editors::IsNearZero(turn)) return true;
  CJXQ_FloatRect centre = rect;
  if (handle->GetParentFormObject()) centre = handle->GetFormMatrix().InverseOrIdentity().TransformRect(rect);
  Rotate(handle, turn, centre, {}, /*bind_to_table=*/true, Undoable::Yes);
  return true;
}

// ---- Under the pointer ----

bool IJXQPDF_EditorBase::HitTestObject(Handle* handle, CJXQ_PointF point) {
  if (!handle || !handle->IsValid()) return false;
  const IJXQPDF_EditorBase* const editor = GetManager() ? GetManager()->GetEditorOf(handle) : this;
  return handle->HitTest(editor ? editor->MapPointToObject(handle, point) : point).inside;
}

bool IJXQPDF_EditorBase::HitMoveArea(Handle* handle, CJXQ_PointF point) {
  constexpr float kPixels = 8, kWidest = 5;
  const float scale = GetViewScale();
  if (!handle || !handle->IsValid() || IsInTableCell(handle) || editors::IsNearZero(scale)) return false;
  const CJXQ_FloatRect rect = handle->GetObjectRect();
  if (rect.IsEmpty()) return false;
  point = MapPointToObject(handle, point);
  const float reach = std::min(kPixels / scale, kWidest);
  CJXQ_FloatRect outer = rect, inner = rect;
  outer.Inflate(reach, reach);
  inner.Inflate(-reach / 2, -reach / 2);
  return outer.ContainsPoint(point.x, point.y) && (inner.IsEmpty() || !inner.ContainsPoint(point.x, point.y));
}

bool IJXQPDF_EditorBase::HitRotateGrip(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point) {
  if (!page || !handle || !handle->IsValid() || IsInTableCell(handle)) return false;
  const auto grip = RotateGripRect(*page, handle->GetObjectRect(), GetViewScale());
  point = MapPointToObject(handle, point);
  return grip && !grip->IsEmpty() && grip->ContainsPoint(point.x, point.y);
}

std::optional<int> IJXQPDF_EditorBase::HitGrip(Handle* handle, CJXQ_PointF point) {
  if (!handle || !handle->IsValid() || IsInTableCell(handle)) return std::nullopt;
  const CJXQ_FloatRect rect = handle->GetObjectRect();
  const auto grips = rect.IsEmpty() ? std::nullopt : BuildGripRects(rect, GetViewScale());
  if (!grips) return std::nullopt;
  point = MapPointToObject(handle, point);
  for (int i = 0; i < static_cast<int>(grips->size()); ++i) {
    if (!(*grips)[i].IsEmpty() && (*grips)[i].ContainsPoint(point.x, point.y)) return i;
  }
  return std::nullopt;
}

bool IJXQPDF_EditorBase::ShowsFrame(Handle* handle) const {
  if (!handle || !GetManager() || GetManager()->GetFrameMode() == editors::FrameMode::None ||
      IsInTableCell(handle))
    return false;
  const Handle* const owner = handle->GetOwner();
  return !owner || !owner->IsTableHandle() || handle == GetFocusHandle();
}

bool IJXQPDF_EditorBase::ScrollIntoView(Handle* handle, const CJXQ_FloatRect& rect, bool notify) {
  if (!handle || !handle->IsValid() || !handle->page || !handle->GetPDFPage()) return false;
  CJXQ_FloatRect page_box = handle->GetPDFPage()->GetBBox();
  page_box.Transform(MakeRectCenterRotationMatrix(page_box, handle->page->PageViewGetRotationDegrees()));
  const CJXQ_FloatRect bounds = handle->GetBoundingRect();
  GetEnvironment().GetSystemHandler().GetHost().HostShowRect(handle->page->PageViewGetPageIndex(),
                                                             bounds.Intersected(page_box));
  if (!notify) return true;
  CJXQ_FloatRect area = rect;
  if (const Handle* const focus = GetFocusHandle(); focus && focus->page) {
    const CJXQ_FloatRect left = focus->GetBoundingRect();
    if (focus->page == handle->page) {
      area.UnionNonEmpty(left);
    } else {
      InvalidateArea(focus->page, left);
    }
  }
  {
    const editors::NoRefresh no_refresh(*this);
    NotifyChanged(handle);
  }
  area.UnionNonEmpty(bounds);
  InvalidateArea(handle->page, area);
  return true;
}
