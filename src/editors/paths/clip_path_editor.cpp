/*
 * Lets the clip path of one object at a time be replaced, moved, reshaped or removed. Commands and
 * drags alter a working copy in page coordinates, while the object's own clip path is kept aside
 * and taken off the object. Finishing puts back either the saved clip path or, if it was changed
 * and is to be kept, the working copy, brought into the space of the object's form and recorded
 * for undo. Undo items put their state into the working copy during editing, and into the object
 * otherwise.
 */
#include "editors/paths/clip_path_editor.h"

#include <algorithm>

#include "editors/manager/edit_manager.h"
#include "editors/objects/placement.h"
#include "editors/objects/shared_resources.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/writing/form_rebinding.h"

using editors::ClipPoints;
using editors::Phase;

namespace {

// A clip path can exist without holding a path, as RemoveClip leaves it during editing, and then
// counts as none.
bool HasPaths(const CJXQPDF_ClipPath& clip) { return clip && !clip->paths.empty(); }

// The cast is unchecked, so the handle must be one for which IsTextHandle() is true; SetEditing
// tests that first.
bool HasClippedText(const CJXQPDF_EditHandle& handle) {
  for (const auto& line : static_cast<const CJXQPDF_TextEditHandle&>(handle).GetTextBoxRecord().lines) {
    for (const auto& text : line.objects) {
      if (text->object && HasPaths(text->object->clip_path)) return true;
    }
  }
  return false;
}

// A shading needs its clip path: without one it would fill the page.
void SetClip(const CJXQPDF_EditHandle& handle, CJXQPDF_PageObject& object, const CJXQPDF_ClipPath& clip) {
  object.clip_path = clip;
  if (!object.IsShading() || !handle.GetPDFPage()) return;
  // The page box is in page coordinates, but an object in a form is measured in the form's space,
  // hence the inverse matrix.
  const CJXQ_FloatRect page = handle.GetPDFPage()->GetBBox();
  object.SetPaintedBox(handle.form ? handle.GetFormMatrix().InverseOrIdentity().TransformRect(page) : page);
  object.SetBBoxFromClip();
}

}  // namespace

// ---- The life of an edit ----

bool CJXQPDF_ClipPathEditor::IsEditing(const Handle* handle) const {
  return active_ && (!handle || handle == Edited());
}

bool CJXQPDF_ClipPathEditor::Attach(Handle* handle) {
  if (!handle || !handle->IsValid() || handle->IsRemoved()) return false;
  // Has to be set before SetWorkingClip, which takes the form matrix from the edited handle.
  edited_ = handle->weak_from_this();
  saved_ = handle->GetPageObject() ? handle->GetPageObject()->clip_path : CJXQPDF_ClipPath();
  SetWorkingClip(saved_);
  // SetWorkingClip has just set this flag, and a mere copy is no change.
  changed_ = false;
  current_path_ = CountPaths() > 0 ? 0 : -1;
  dirty_ = handle->GetBoundingRect();
  return true;
}

// Ending an edit here drops what was edited; the finish step of a command can keep it.
bool CJXQPDF_ClipPathEditor::SetEditing(Handle* handle, bool on) {
  if (!on || !handle || !handle->IsValid()) {
    Finish(/*apply=*/false);
    return true;
  }
  if (handle->IsTextHandle()) {
    active_ = HasClippedText(*handle);
  } else {
    // ExecuteCommand may have attached the handle already. While it is active it must not be
    // attached again, since that would save the missing clip path in place of the real one.
    if (handle == Edited() ? active_ : !Attach(handle)) return active_;
    if (handle->GetPageObject()) handle->GetPageObject()->clip_path.Release();
    active_ = true;
    RepaintHandle(*handle);
  }
  if (active_ && GetManager()) GetManager()->SetClipEditing(true);
  return active_;
}

void CJXQPDF_ClipPathEditor::Finish(bool apply) {
  // The object may be gone by now. Then nothing is put back, and only the editor's own state is
  // cleared.
  const std::shared_ptr<Handle> handle = edited_.lock();
  CJXQPDF_PageObject* const object = handle && handle->IsValid() ? handle->GetPageObject() : nullptr;
  if (object && !handle->IsTextHandle()) {
    CJXQPDF_ClipPath after = saved_;  // an unchanged clip path is restored exactly
    if (apply && changed_) {
      after = working_;
      if (handle->GetParentFormObject() && after)
        after.Transform(handle->GetFormMatrix().InverseOrIdentity());
    }
    // A command can attach, replace and finish without turning editing on. The clip path was then
    // never taken off, and is written only if the edit is to be kept.
    if (active_ || apply) SetClip(*handle, *object, after);
    if (apply && changed_) RecordChange(*handle, saved_, after);
    dirty_.UnionNonEmpty(handle->GetBoundingRect());
    InvalidateArea(handle->page, dirty_);
  }
  if (GetManager()) GetManager()->SetClipEditing(false);
  active_ = point_mode_ = changed_ = false;
  saved_.Release();
  working_.Release();
  current_path_ = -1;
  edited_.reset();
}

void CJXQPDF_ClipPathEditor::RecordChange(Handle& handle, const CJXQPDF_ClipPath& before,
                                          const CJXQPDF_ClipPath& after) {
  // Called before GiveOwnForm and again after it, so that each state of the undo item carries the
  // stream that goes with it. Both are null for an object outside a form.
  const auto form_stream = [&] { return handle.form ? handle.form->GetSourceStream() : nullptr; };
  CJXQPDF_Stream* const shared = form_stream();
  editors::GiveOwnForm(*this, handle);
  editors::MakeRoomInForm(handle);  // for what the clip has cut off
  using Action = CJXQPDF_ClipPathChangeUndoAction;
  RecordUndo(handle.page,
             std::make_unique<Action>(*this, handle, Action::State{before, shared},
                                      Action::State{after, form_stream()}),
             handle.kind);
}

// ---- Commands ----

bool CJXQPDF_ClipPathEditor::ExecuteCommand(Handle* handle, const editors::EditCommand& command,
                                            CPDFSDK_ViewPage*) {
  namespace step = editors::clip_step;
  // The steps run in the order of the code, not of the bits. With editing set, a mask of 0x220
  // first finishes the present edit and then begins a new one; 0x180 selects a path and then
  // deletes it.
  const auto* const params = dynamic_cast<const ClipPathEditParams*>(&command);
  if (!params) return false;
  const auto has = [&](uint32_t bit) { return (params->mask & bit) != 0; };
  if (!handle || !handle->IsValid()) {
    if (has(step::kEditing) && !params->editing) return SetEditing(nullptr, false);
    if (!handle) handle = Edited();
  }
  if (handle && handle != Edited()) {
    if (active_) Finish(/*apply=*/false);
    Attach(handle);
  }
  const bool is_valid = handle && handle->IsValid();
  if (is_valid) {
    if (has(step::kLine)) {
      ReplaceClip(editors::Shape::Line, params->shape);
    } else if (has(step::kRectangle)) {
      ReplaceClip(editors::Shape::Rectangle, params->shape);
    } else if (has(step::kEllipse)) {
      ReplaceClip(editors::Shape::Ellipse, params->shape);
    }
  }
  if (GetManager()) GetManager()->DropBand();
  bool succeeded = true;
  if (has(step::kShowGuides)) {
    succeeded = active_ && is_valid;
    if (succeeded && alignment_) alignment_->PostGuidesRotated(*handle, GetViewScale(), params->rect, 0);
  }
  if (has(step::kFinish)) {
    // Has to come before Finish, which releases the working copy that the points go into.
    if (params->apply) ApplyPointEdits(params->points);
    Finish(params->apply);
  }
  // The call stands before succeeded, so that it is made even if an earlier step failed. The
  // removing and deleting steps below do the same.
  if (has(step::kEditing)) succeeded = SetEditing(handle, params->editing) && succeeded;
  if (has(step::kPointMode)) {
    point_mode_ = params->point_mode && is_valid && active_;
    if (point_mode_) RepaintHandle(*handle);
    succeeded = point_mode_ && succeeded;
  }
  if (has(step::kRemove)) succeeded = RemoveClip(handle) && succeeded;
  if (has(step::kSelectPath)) {
    // The index is stored unchecked; ChangeSelectedPath and DeleteSelectedPath test it against the
    // number of paths.
    if (is_valid) current_path_ = params->path_index;
    succeeded = is_valid && succeeded;
  }
  if (has(step::kDeletePath)) succeeded = DeleteSelectedPath(handle) && succeeded;
  if (is_valid) InvalidateArea(handle->page, dirty_);
  return succeeded;
}

bool CJXQPDF_ClipPathEditor::ReplaceClip(editors::Shape shape, const editors::ShapeSpec& spec) {
  constexpr float kLineWidth = 1, kMiterLimit = 10;
  auto points = editors::BuildShape(shape, spec, editors::Corner::OfClip);
  if (!points) return false;
  CJXQPDF_Path path;
  path.Emplace(std::move(*points));
  // Starts an empty clip path, so that the new shape replaces the earlier paths instead of joining
  // them.
  working_.Emplace();
  working_.AppendPath(std::move(path), pdf::FillRule::Winding, /*merge=*/false);
  changed_ = true;
  dirty_.UnionNonEmpty(working_.GetStrokeClipBox(kLineWidth, kMiterLimit));
  return true;
}

bool CJXQPDF_ClipPathEditor::ApplyPointEdits(const ClipPoints& points) {
  for (const auto& [index, edited] : points) {
    if (index < 0 || index >= CountPaths()) return false;
    CJXQPDF_Path path = Paths()[index]->path;
    // A list may be shorter than its path: 3 places for 5 points move the first 3 and leave the
    // other 2. A longer one would write past the end. Paths handled before a refusal stay changed.
    if (path.GetPoints().size() < edited.size()) return false;
    std::vector<CJXQ_PathPoint>& target = path.GetModify().mutable_points();
    for (size_t i = 0; i < edited.size(); ++i) {
      // If no place differs, the flag stays as it was, and Finish can restore the saved clip path
      // exactly.
      changed_ = changed_ || target[i].position() != edited[i].position();
      target[i].x = edited[i].x;
      target[i].y = edited[i].y;
    }
    working_.ReplacePath(static_cast<size_t>(index), path);
  }
  return true;
}

// During editing only the working copy is emptied, and the object follows when the edit is
// finished. Otherwise the object loses its clip path at once, with an undo item of its own.
bool CJXQPDF_ClipPathEditor::RemoveClip(Handle* handle) {
  if (!handle || !handle->IsValid()) return false;
  if (active_) {
    if (!working_) return true;
    working_.Emplace();
    changed_ = true;
  } else if (CJXQPDF_PageObject* const object = handle->GetPageObject();
             object && HasPaths(object->clip_path)) {
    const CJXQPDF_ClipPath before = object->clip_path;
    SetClip(*handle, *object, {});
    RecordChange(*handle, before, {});
    saved_.Release();
    working_.Release();
  }
  current_path_ = -1;
  if (!IsBatchMode()) RepaintHandle(*handle);
  return true;
}

bool CJXQPDF_ClipPathEditor::DeleteSelectedPath(Handle* handle) {
  if ((!handle || !handle->IsValid()) && active_ && !Edited()) return false;
  if (current_path_ < 0 || current_path_ >= CountPaths()) return true;
  working_.DeletePath(static_cast<size_t>(current_path_));
  changed_ = true;
  current_path_ = -1;
  return true;
}

bool CJXQPDF_ClipPathEditor::QueryProperties(Handle* handle, editors::EditProperties& properties) {
  auto* const record = dynamic_cast<ClipPathProperties*>(&properties);
  if (!record || !handle || !handle->IsValid()) return false;
  // The edited object has no clip path on it for now, so the answer comes from the working copy,
  // which is in page coordinates already. That of another object is read from it and transformed.
  CJXQPDF_ClipPath clip = working_;
  if (handle != Edited()) {
    clip = handle->GetPageObject() ? handle->GetPageObject()->clip_path : CJXQPDF_ClipPath();
    if (clip && handle->GetParentFormObject()) clip.Transform(handle->GetFormMatrix());
  }
  record->has_clip = HasPaths(clip);
  if (!record->has_clip) return true;
  constexpr float kHardlyAnything = 0.001f;
  record->rect = clip.GetStrokeClipBox(kHardlyAnything, kHardlyAnything);
  int index = 0;
  // The indices count in the order of Paths(), so they can come back as path_index or as keys of
  // ClipPoints.
  for (const CJXQPDF_ClipPathData::Entry* entry : clip->paths.FromBottom()) {
    const auto points = entry->path.GetPoints();
    record->points[index++].assign(points.begin(), points.end());
  }
  return true;
}

// ---- Dragging ----

std::vector<const CJXQPDF_ClipPathData::Entry*> CJXQPDF_ClipPathEditor::Paths() const {
  if (!working_) return {};
  return working_->paths.FromBottom();
}

bool CJXQPDF_ClipPathEditor::ChangeSelectedPath(
    base::FunctionRef<void(std::vector<CJXQ_PathPoint>&)> change) {
  if (current_path_ < 0 || current_path_ >= CountPaths()) return false;
  changed_ = true;
  CJXQPDF_Path path = Paths()[current_path_]->path;
  change(path.GetModify().mutable_points());
  working_.ReplacePath(static_cast<size_t>(current_path_), path);
  return true;
}

bool CJXQPDF_ClipPathEditor::TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, Phase phase,
                                       bool snaps) {
  if (!editors::IsPointEditingOn()) return false;
  if (!handle || !handle->IsValid() || phase == Phase::Cancel || !active_ || point_mode_) {
    ResetDrag(handle);
    return false;
  }
  if (phase == Phase::Press) {
    ResetDrag(handle);
    press_point_ = press_origin_ = point;
    if (alignment_) alignment_->Reset();
    return true;
  }
  if (phase == Phase::Drag) {  // only the guides follow
    // Each step passes on only its own travel, while press_origin_ stays for the release. Pressed
    // at x = 100 and dragged to 104 and 110, the guides get 4 and then 6, and a release at 110
    // moves the path by 10.
    const CJXQ_PointF travel = point - press_point_.value_or(point);
    press_point_ = point;
    CJXQ_FloatRect rect = working_.GetClipBox();
    if (rect.IsEmpty()) rect = handle->GetObjectRect();
    if (alignment_ && snaps) {
      alignment_->SnapMove(page, *handle, GetViewScale(), travel.x, travel.y, rect);
    } else if (alignment_) {
      alignment_->PostGuides(*handle, GetViewScale(), travel.x, travel.y, rect);
    }
    return true;
  }
  const bool was_pressed = press_point_.has_value();
  ResetDrag(handle);
  const CJXQ_PointF travel = point - press_origin_;
  if (!was_pressed || travel == CJXQ_PointF()) return true;
  const auto move = [&](std::vector<CJXQ_PathPoint>& points) {
    for (CJXQ_PathPoint& each : points) {
      each.x += travel.x;
      each.y += travel.y;
    }
  };
  if (ChangeSelectedPath(move)) RepaintHandle(*handle);
  return true;
}

bool CJXQPDF_ClipPathEditor::TrackControlPoint(Handle* handle, CJXQ_PointF point, int index, Phase phase) {
  if (!editors::IsPointEditingOn()) return false;
  if (!handle || !handle->IsValid() || phase == Phase::Cancel || !active_ || !point_mode_) {
    ResetDrag(handle);
    return false;
  }
  if (phase != Phase::Release) {
    press_point_ = point;
    return true;
  }
  // The point goes to the place of the last press or drag step, not to that of the release: after
  // a drag to (50, 60), a release at (51, 60) puts it at (50, 60).
  const std::optional<CJXQ_PointF> target = press_point_;
  ResetDrag(handle);
  const auto move = [&](std::vector<CJXQ_PathPoint>& points) {
    if (index < 0 || index >= static_cast<int>(points.size())) return;
    points[index].x = target->x;
    points[index].y = target->y;
  };
  if (target && ChangeSelectedPath(move)) RepaintHandle(*handle);
  return true;
}

// ---- Under the pointer ----

bool CJXQPDF_ClipPathEditor::HitMoveArea(Handle* handle, CJXQ_PointF point) {
  if (!handle || !handle->IsValid() || !IsEditing(handle) || point_mode_) return false;
  if (handle->page->GetSDKDocument().GetEditTool() != 0) return false;
  const auto paths = Paths();
  const auto hit = std::ranges::find_if(
      paths, [&](const auto* entry) { return entry->path.PointInFill(point, pdf::FillRule::EvenOdd); });
  if (hit == paths.end()) return false;
  current_path_ = static_cast<int>(hit - paths.begin());
  return true;
}

std::optional<int> CJXQPDF_ClipPathEditor::HitControlPoint(Handle* handle, CJXQ_PointF point) {
  if (!handle || !handle->IsValid() || !point_mode_) return std::nullopt;
  int index = 0;
  for (const CJXQPDF_ClipPathData::Entry* entry : Paths()) {
    const auto hit = editors::HitPathPoint(entry->path.GetPoints(), {}, point, GetViewScale());
    // The returned number only tells the point within its path, so the path is noted here for
    // TrackControlPoint to change.
    if (hit) current_path_ = index;
    if (hit) return hit;
    ++index;
  }
  return std::nullopt;
}

std::optional<int> CJXQPDF_ClipPathEditor::HitGrip(Handle* handle, CJXQ_PointF point) {
  IJXQPDF_EditorBase* const editor = GetManager() ? GetManager()->GetEditorOf(handle) : nullptr;
  // The qualified name calls the version of the base class even if the object's editor overrides
  // it.
  return editor ? editor->IJXQPDF_EditorBase::HitGrip(handle, point) : std::nullopt;
}

// ---- Undo ----

void CJXQPDF_ClipPathEditor::SetWorkingClip(const CJXQPDF_ClipPath& clip) {
  const Handle* const handle = Edited();
  working_ = clip;
  changed_ = true;
  if (working_ && handle && handle->GetParentFormObject()) working_.Transform(handle->GetFormMatrix());
}

bool CJXQPDF_ClipPathEditor::SetObjectClip(Handle* handle, const CJXQPDF_ClipPath& clip) {
  CJXQPDF_PageObject* const object = handle ? handle->GetPageObject() : nullptr;
  if (!object) return false;
  SetClip(*handle, *object, clip);
  return true;
}

void CJXQPDF_ClipPathChangeUndoAction::Set(CJXQPDF_EditHandle& handle, const State& state) const {
  Apply(handle, [&] {
    // During editing the object's clip path is off, and Finish will overwrite it, so a state set
    // there would be lost.
    if (editor().IsEditing(&handle)) {
      editor().SetWorkingClip(state.clip);
      return;
    }
    // The form is first bound to the stream that belongs to this state, since RecordChange may
    // have given it another one.
    if (state.form && handle.form && handle.form->GetSourceStream() != state.form)
      pdf::RebindForm(*handle.form, *state.form);
    editor().SetObjectClip(&handle, state.clip);
    editor().InvalidateArea(handle.page, handle.GetBoundingRect());
  });
}
