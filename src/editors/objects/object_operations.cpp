// The operations that all editors share: moving, resizing, turning, mirroring, ordering, deleting and
// restoring an object.

#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/objects/object_change.h"
#include "editors/objects/placement.h"
#include "editors/objects/scanned_page.h"
#include "editors/objects/shared_resources.h"
#include "editors/undo/object_undo.h"
#include "editors/undo/selection_undo.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

using editors::ObjectChange;
using editors::ObjectState;

namespace {

// Moves the lower left corner of `from` to the origin, scales there, and then shifts it to the
// corner of `to`, so that the scaling can't displace that corner. From (10, 20)-(30, 60) onto
// (100, 100)-(140, 120) the factors are 2 and 0.5: the upper right corner goes to (20, 40), then
// (40, 20) and finally (140, 120).
CJXQ_Matrix ScaleOnto(const CJXQ_FloatRect& from, const CJXQ_FloatRect& to) {
  // A length of zero is not scaled, since that could not be undone.
  constexpr float kSmallestFactor = 1.1920929e-7f;
  // Dividing by a zero length gives infinity or NaN, and a new length of zero gives 0; all of
  // these become a factor of 1. A horizontal line thus keeps its zero height while its width is
  // scaled.
  const auto factor = [](float before, float after) {
    const float scale = after / before;
    return std::isfinite(scale) && std::abs(scale) >= kSmallestFactor ? scale : 1;
  };
  CJXQ_Matrix scale{1, 0, 0, 1, -from.left, -from.bottom};
  scale.Scale(factor(from.Width(), to.Width()), factor(from.Height(), to.Height()));
  scale.Translate(to.left, to.bottom);
  return scale;
}

}  // namespace

// ---- Place and shape ----

std::optional<CJXQ_PointF> IJXQPDF_EditorBase::MeasureOffset(Handle* handle, const CJXQ_FloatRect& target) {
  if (!handle || !handle->IsValid() || !handle->GetPageObject()) return std::nullopt;
  // Null for an object such as text; tested below together with the step, before anything is
  // changed.
  CJXQ_Matrix* const matrix = editors::MatrixForChange(*handle->GetPageObject());
  const CJXQ_FloatRect rect = handle->GetObjectRect();
  // The distance between the lower left corners; the size of the target plays no part. It is
  // measured on the page, while the matrix of an object in a form works in the space of that form.
  const auto step =
      editors::StepInObjectSpace(*handle, {1, 0, 0, 1, target.left - rect.left, target.bottom - rect.bottom});
  if (!matrix || !step || !std::isfinite(step->e) || !std::isfinite(step->f)) return std::nullopt;
  // The object is really moved here, not just measured. Its clip path is not, so the offset is
  // returned in the object's space for Move to apply to it.
  matrix->Translate(step->e, step->f);
  handle->GetPageObject()->RecalcBBox();
  editors::RefreshForm(*handle);
  return CJXQ_PointF{step->e, step->f};
}

// Brings the lower left corner of the object to that of the target. With Undoable::No it stops
// after the geometry, without a table binding or an undo item, so Resize and MoveToPage can use it
// as one step of their own change.
bool IJXQPDF_EditorBase::Move(Handle* handle, const CJXQ_FloatRect& target, bool bind_to_table,
                              Undoable undoable) {
  ObjectChange change(*this, handle, undoable);
  if (!change) return false;
  if (undoable == Undoable::Yes && editors::RefusesScannedPage(*this, *handle)) return false;
  // Has to come before GiveOwnForm, which may exchange the stream of the form: the state must hold
  // the earlier stream and box, or undoing could not return to them. Resize, Rotate and Flip keep
  // the same order.
  ObjectState before = ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);
  const std::optional<CJXQ_PointF> offset = MeasureOffset(handle, target);
  if (!offset) return false;
  CJXQPDF_PageObject& object = *handle->GetPageObject();
  if (object.clip_path) object.clip_path.Transform({1, 0, 0, 1, offset->x, offset->y});
  // MeasureOffset did both before the clip path had moved, so they are repeated with it in its new
  // place.
  object.RecalcBBox();
  editors::RefreshForm(*handle);
  if (undoable == Undoable::No) return true;
  {
    // The braces limit the binding to the recording of the undo item and end it before Finish.
    const editors::TableBinding binding(*this, *handle, bind_to_table);
    RecordUndo(handle->page,
               std::make_unique<editors::ExactUndo>(
                   *handle, std::move(before),
                   std::make_unique<CJXQPDF_ObjMoveUndoAction>(*this, *handle, change.OldRect(),
                                                               handle->GetObjectRect(), bind_to_table)),
               handle->kind);
  }
  // The item was recorded above, within the binding, so Finish receives none.
  return change.Finish(nullptr);
}

bool IJXQPDF_EditorBase::Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to,
                                bool bind_to_table, Undoable undoable) {
  ObjectChange change(*this, handle, undoable);
  // `from` must have an area, but is then just passed to the undo item; the scaling starts from
  // the present rectangle of the object.
  if (!change || from.IsEmpty() || !handle->GetPDFPage()) return false;
  if (undoable == Undoable::Yes && editors::RefusesScannedPage(*this, *handle)) return false;
  ObjectState before = ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);
  if (!editors::TransformOnPage(*handle, ScaleOnto(handle->GetObjectRect(), to))) return false;
  // Named with its class, the call runs this Move even where an editor overrides it.
  if (!IJXQPDF_EditorBase::Move(handle, to, /*bind_to_table=*/false,
                                Undoable::No)) {  // a stroke or clip may have shifted its corner
    // The scaling has already been applied, so the snapshot has to bring back the object and its
    // form.
    before.Restore(*handle);
    return false;
  }
  if (undoable == Undoable::No) return true;
  {
    const editors::TableBinding binding(*this, *handle, bind_to_table);
    RecordUndo(handle->page,
               std::make_unique<editors::ExactUndo>(
                   *handle, std::move(before),
                   std::make_unique<CJXQPDF_ObjResizeUndoAction>(*this, *handle, from, to, bind_to_table)),
               handle->kind);
  }
  return change.Finish(nullptr);
}

// The rectangle is in the space of the object's form.
bool IJXQPDF_EditorBase::Rotate(Handle* handle, float degrees, const CJXQ_FloatRect& centre,
                                const CJXQ_FloatRect&, bool bind_to_table, Undoable undoable) {
  ObjectChange change(*this, handle, undoable);
  if (!change || !handle->GetPDFPage()) return false;
  if (undoable == Undoable::Yes && editors::RefusesScannedPage(*this, *handle)) return false;
  ObjectState before = ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);
  // TransformOnPage expects a step in page space, so the centre is brought there first. The undo
  // item keeps it as it was given.
  const CJXQ_PointF pivot =
      handle->GetParentFormObject() ? handle->GetFormMatrix().Transform(centre.Center()) : centre.Center();
  // A rectangle without size, whose centre is the pivot itself.
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix({pivot.x, pivot.x, pivot.y, pivot.y}, degrees);
  if (!editors::TransformOnPage(*handle, turn)) return false;
  if (undoable == Undoable::No) return true;
  {
    const editors::TableBinding binding(*this, *handle, bind_to_table);
    RecordUndo(handle->page,
               std::make_unique<editors::ExactUndo>(*handle, std::move(before),
                                                    std::make_unique<CJXQPDF_ObjRotateUndoAction>(
                                                        *this, *handle, degrees, centre, bind_to_table)),
               handle->kind);
  }
  return change.Finish(nullptr);
}

bool IJXQPDF_EditorBase::Flip(Handle* handle, bool vertical, Undoable undoable) {
  ObjectChange change(*this, handle, undoable);
  if (!change || !handle->GetPDFPage() || !handle->GetPageObject()) return false;
  if (undoable == Undoable::Yes && editors::RefusesScannedPage(*this, *handle)) return false;
  ObjectState before = ObjectState::Of(*handle);
  editors::GiveOwnForm(*this, *handle);
  const CJXQ_PointF centre =
      handle->GetFormMatrix().Transform(handle->GetPageObject()->GetPaintedBox().Center());
  // Maps y to 2 * centre.y - y, or x likewise. With the centre at 50, a point at 30 goes to 70,
  // and the centre stays where it is.
  const CJXQ_Matrix mirror =
      vertical ? CJXQ_Matrix{1, 0, 0, -1, 0, 2 * centre.y} : CJXQ_Matrix{-1, 0, 0, 1, 2 * centre.x, 0};
  if (!editors::TransformOnPage(*handle, mirror)) return false;
  return editors::DoneExactly<CJXQPDF_ObjReverseUndoAction>(change, *this, *handle, undoable,
                                                            std::move(before), vertical);
}

// ---- Drawing order, deleting ----

bool IJXQPDF_EditorBase::ChangeLayer(Handle* handle, editors::LayerMove move) {
  if (!handle || !handle->IsValid() || handle->IsMixedHandle() || handle->IsTableHandle() || !GetManager())
    return false;
  EditHandleLayerOrder& order = GetManager()->GetLayerOrder();
  editors::GiveOwnForm(*this, *handle);
  const int before = handle->layer;
  bool changed = false;
  switch (move) {
    case editors::LayerMove::BringToFront:
      changed = order.BringToFront(*handle);
      break;
    case editors::LayerMove::SendToBack:
      changed = order.SendToBack(*handle);
      break;
    case editors::LayerMove::SendBackward:
      changed = order.SendBackward(*handle);
      break;
    case editors::LayerMove::BringForward:
      changed = order.BringForward(*handle);
      break;
  }
  // Without a new layer there is nothing to undo or repaint, even if the order reports a change.
  if (!changed || handle->layer == before) return false;
  RecordUndo(handle->page,
             std::make_unique<CJXQPDF_ObjLayerEditUndoAction>(*this, *handle, order, before, handle->layer),
             handle->kind);
  InvalidateArea(handle->page, handle->GetBoundingRect());
  return true;
}

bool IJXQPDF_EditorBase::DeleteObject(Handle* handle, bool) {
  return handle && !editors::RefusesScannedPage(*this, *handle) &&
         Delete(handle, /*mark=*/false, Undoable::Yes);
}

bool IJXQPDF_EditorBase::DeleteHandle(Handle* handle, bool flag) {
  if (!handle) return false;
  if (!handle->Has(editors::handle_flag::kActive)) return DeleteObject(handle, flag);
  // Measured while the object is still in place, since the handle may have none after Delete.
  const CJXQ_FloatRect area = handle->GetBoundingRect();
  const bool deleted = Delete(handle, /*mark=*/false, Undoable::Yes);
  InvalidateArea(handle->page, area);
  return deleted;
}

// An object of a form goes back into the form at `index`, and its handle is then sorted into the
// layer order. For an object directly on the page, `index` is not used and the layer decides.
bool IJXQPDF_EditorBase::RestoreObject(Handle* handle, size_t index, bool keep_layer) {
  if (!handle || !handle->IsValid()) return false;
  if (handle->GetParentFormObject()) {
    auto* const object = dynamic_cast<CJXQPDF_ObjectEditHandle*>(handle);
    if (!object) return false;
    object->PutObjectBack(index);
    // Comes after the object is back, because its painted box is compared with the box of the
    // form.
    editors::MakeRoomInForm(*handle);
    if (GetManager()) GetManager()->GetLayerOrder().AddAndSort(handle->shared_from_this());
  } else if (GetManager()) {
    GetManager()->GetLayerOrder().InsertAtLayer(handle->shared_from_this(), keep_layer);
  }
  // Cleared last, so that a failed restoration leaves the handle marked as deleted.
  ClearFlagBits(handle->flags, editors::handle_flag::kDeleted | editors::handle_flag::kDeleteMark);
  InvalidateArea(handle->page, handle->GetObjectRect());
  return true;
}

// The undo item removes the object from its own page.
IJXQPDF_EditorBase::HandlePtr IJXQPDF_EditorBase::MoveToPage(Handle* handle, const CJXQ_FloatRect& target,
                                                             CPDFSDK_ViewPage* page) {
  CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!pdf_page || !handle || !GetManager() || editors::RefusesScannedPage(*this, *handle)) return nullptr;
  // The editor of the handle need not be this one; it makes the copy, moves it and is given to the
  // undo item.
  IJXQPDF_EditorBase* const editor = GetManager()->GetEditorOf(handle);
  HandlePtr copy = editor ? editor->CreateEditHandle(handle) : nullptr;
  if (!copy) return nullptr;
  copy->SetPage(page);
  // Not undoable by itself: the item recorded below covers the whole transfer as one step.
  editor->Move(copy.get(), target, /*bind_to_table=*/false, Undoable::No);
  // The target page has its own resources, so the stream of the image needs an entry there.
  if (copy->IsImageHandle() && copy->GetPageObject()->GetSourceStream())
    AddPageResource(*pdf_page, *copy->GetPageObject()->GetSourceStream(), "XObject");
  GetManager()->GetLayerOrder().InsertAtLayer(copy, /*keep_layer=*/IsBatchMode());
  SetPageModified(handle->page, true);
  MarkDirty(handle->page, handle->kind);
  RecordUndo(page, std::make_unique<CJXQPDF_MoveObjCrossPageRedoUndo>(*editor, *handle, *copy), copy->kind);
  return copy;
}
