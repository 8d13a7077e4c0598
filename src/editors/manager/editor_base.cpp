/*
 * Holds what the editors of the various kinds of objects share: drawing the selection, deleting,
 * aligning, the geometry of drags and the recording of changes. A change goes through RecordUndo,
 * which marks the page as modified, makes the registry forget its boxes and passes the undo item
 * to the manager's recorder. Aligning takes the same path as a drag by the pointer, as it replays
 * one through TrackMove. The manager may be null; then there is no alignment helper and nothing is
 * recorded or grouped. TableBinding wraps a change so that leaving one table cell and entering
 * another are undone together with it.
 */
#include "editors/manager/editor_base.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "editors/manager/edit_manager.h"
#include "editors/objects/object_change.h"
#include "editors/undo/object_undo.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/page_view.h"

using editors::IsNearZero;
using editors::PageAlignment;
using editors::Phase;

namespace {

constexpr float kDegrees = 180 / std::numbers::pi_v<float>;

// Scanned text and images count as their plain kinds. Other kinds, such as tables, yield nothing,
// and MarkDirty then sets no flag on the page.
std::optional<pdf::EditedKind> EditedKindOf(editors::Kind kind) {
  switch (kind) {
    case editors::Kind::Text:
    case editors::Kind::ScannedText:
      return pdf::EditedKind::Text;
    case editors::Kind::Image:
    case editors::Kind::ScannedImage:
      return pdf::EditedKind::Image;
    case editors::Kind::Path:
      return pdf::EditedKind::Path;
    case editors::Kind::Shading:
      return pdf::EditedKind::Shading;
    default:
      return {};
  }
}

}  // namespace

IJXQPDF_EditorBase::IJXQPDF_EditorBase(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager)
    : CJXQPDF_EditDrawDevice(environment), manager_(manager) {
  // Exists only together with a manager, so code that uses alignment_ has to check manager_ first,
  // as AlignToPage does.
  if (manager) alignment_ = std::make_unique<CJXQPDF_EditAlignment>(environment, manager->GetRegistry());
}

IJXQPDF_EditorBase::~IJXQPDF_EditorBase() = default;

// ---- Showing ----

bool IJXQPDF_EditorBase::Draw(Handle*, CPDFSDK_ViewPage* page, const editors::Painting*, float scale) {
  if (!page) return false;
  // Kept for DrawHandle, which gets no scale of its own and draws the frame with the last one
  // stored here.
  StoreDrawnScale(scale);
  return true;
}

bool IJXQPDF_EditorBase::DrawTrackingOutline(CPDFSDK_ViewPage* page, Handle* handle, uint32_t color) {
  if (!page || !handle || !handle->IsValid()) return false;
  // Only the latest outline is posted. Having none yet isn't a failure, so the result is still
  // true.
  if (!outlines_.empty()) PostOutlines(*page, {&outlines_.back(), 1}, color);
  return true;
}

bool IJXQPDF_EditorBase::DrawHandle(CPDFSDK_ViewPage* page, Handle* handle) {
  if (!page || !handle) return false;
  // The frame takes its angle in the opposite sense to the handle: a rotation of 270 is passed as
  // 90.
  DrawSelectionFrame(page, DrawnScale(), handle->GetObjectRect(), 360 - handle->GetRotation());
  return true;
}

std::optional<editors::Outline> IJXQPDF_EditorBase::GetLastOutline(const Handle* handle) const {
  if (!handle || !handle->IsValid() || outlines_.empty()) return {};
  return outlines_.back();
}

// ---- Deleting, aligning ----

bool IJXQPDF_EditorBase::CanEdit(Handle* handle) const {
  if (!handle) return false;
  const CJXQPDF_PageObject* const object = handle->GetPageObject();
  const CJXQPDF_FormObject* const form = handle->GetParentFormObject();
  // An object inside a hidden form can't be edited even if it's visible itself. A handle without a
  // page object passes this part of the test.
  return (!object || object->IsVisible()) && (!form || form->IsVisible());
}

bool IJXQPDF_EditorBase::Delete(Handle* handle, bool mark, Undoable undoable, size_t* index) {
  using namespace editors::handle_flag;
  auto* const object = dynamic_cast<CJXQPDF_ObjectEditHandle*>(handle);
  if (!handle || !handle->IsValid() || !handle->GetPDFPage() || !(object && object->GetObjectList()))
    return false;
  // Taken before the object leaves the page, as this is the area that has to be painted again.
  const CJXQ_FloatRect area = handle->GetBoundingRect();
  // The place in the object list goes into the undo item, so that the object can return between
  // the same neighbours and not on top of them.
  const size_t place = object->TakeObjectOff().value_or(0);
  if (index) *index = place;
  SetEditDirtyFlags(*handle, mark ? kDeleted | kDeleteMark : kDeleted);
  // Without undo the caller also has to see to the modified mark, the focus and the repainting, as
  // all three are skipped here.
  if (undoable == Undoable::No) return true;
  RecordUndo(handle->page, std::make_unique<CJXQPDF_ObjDeleteUndoAction>(*this, *handle, place),
             handle->kind);
  // In a batch the focus may be the selection whose members are being deleted one by one, so it's
  // left alone. Otherwise the focus is cleared, as its object has gone.
  if (!IsBatchMode()) {
    const editors::NoRefresh no_refresh(*this);
    NotifyChanged(nullptr);
  }
  InvalidateArea(handle->page, area);
  return true;
}

bool IJXQPDF_EditorBase::AlignToPage(Handle* handle, PageAlignment alignment,
                                     editors::AlignmentReference to) {
  CJXQPDF_Page* const pdf_page = handle && handle->IsValid() ? handle->GetPDFPage() : nullptr;
  if (!pdf_page || to != editors::AlignmentReference::Page || !manager_) return false;
  // Starts as the old box and is joined with the new one below, so that both places are painted
  // again.
  CJXQ_FloatRect area = handle->GetObjectRect();
  CJXQ_PointF by;
  ApplyAlignDelta(alignment, pdf_page->GetBBox(), handle->GetBoundingRect(), by);
  manager_->SetLastPointerPage(handle->page);
  // Sticking to nearby objects would change the exact distance computed above, so it's off for as
  // long as the drag is replayed.
  alignment_->disabled = true;
  // A press at 0, 0, a drag to the offset and a release there: the editor's own tracking does the
  // move as it would for the pointer. The three phases have to come in this order.
  TrackMove(handle->page, handle, {}, Phase::Press, false);
  TrackMove(handle->page, handle, by, Phase::Drag, false);
  TrackMove(handle->page, handle, by, Phase::Release, false);
  alignment_->disabled = false;
  area.UnionNonEmpty(handle->GetObjectRect());
  InvalidateArea(handle->page, area);
  return true;
}

bool IJXQPDF_EditorBase::AlignByCommand(Handle* handle, int command, editors::AlignmentReference to) {
  constexpr int kCentre = 7, kMiddle = 8;
  // Centre works across the page and middle upwards. Any other command gives false and moves
  // nothing.
  if (command == kCentre) return AlignToPage(handle, PageAlignment::Centre, to);
  return command == kMiddle && AlignToPage(handle, PageAlignment::Middle, to);
}

// Adds to delta what brings rect into line with box, so a caller's earlier value is kept except on
// the axis that changes, where it is summed. With the top of rect at 90 and that of box at 200,
// delta.y grows by 110.
void IJXQPDF_EditorBase::ApplyAlignDelta(PageAlignment alignment, const CJXQ_FloatRect& box,
                                         const CJXQ_FloatRect& rect, CJXQ_PointF& delta) {
  const CJXQ_PointF off_centre = rect.Center() - box.Center();
  switch (alignment) {
    case PageAlignment::Top:
      delta.y -= rect.top - box.top;
      break;
    case PageAlignment::Middle:
      delta.y -= off_centre.y;
      break;
    case PageAlignment::Bottom:
      delta.y -= rect.bottom - box.bottom;
      break;
    case PageAlignment::Left:
      delta.x -= rect.left - box.left;
      break;
    case PageAlignment::Centre:
      delta.x -= off_centre.x;
      break;
    case PageAlignment::Right:
      delta.x -= rect.right - box.right;
      break;
    case PageAlignment::Both:
      delta = delta - off_centre;
      break;
  }
}

// ---- Geometry of drags ----

float IJXQPDF_EditorBase::AngleBetween(CJXQ_PointF point, CJXQ_PointF other, CJXQ_PointF centre) {
  // With x before y, the angle counts from straight up and grows to the right. About 70, 70 the
  // point 70, 112 has 0 degrees and 112, 70 has 90, so a drag from the first to the second gives
  // 90.
  const auto angle = [&](CJXQ_PointF at) { return std::atan2(at.x - centre.x, at.y - centre.y); };
  // Rounding errors must not turn 90 degrees into 89.
  const float degrees = (angle(point) - angle(other)) * kDegrees + editors::kTolerance;
  // A turn to the left comes out negative: -90 becomes 270. A tiny negative value plus 360 can
  // round to 360 itself, which the next line turns into 0, so results stay within 0 to 359.
  const float positive = degrees < 0 ? degrees + 360 : degrees;
  return std::trunc(positive >= 360 ? positive - 360 : positive);
}

int IJXQPDF_EditorBase::MatrixAngle(const CJXQPDF_PageObject& object) {
  const CJXQ_Matrix* const matrix = object.GetMatrix();
  // The direction of the object's x axis, rounded to whole degrees and counted to the left. Unlike
  // AngleBetween it can be negative: a = 0.8 and b = 0.6 give 37, b = -0.6 gives -37.
  return matrix ? static_cast<int>(std::round(std::atan2(matrix->b, matrix->a) * kDegrees)) : 0;
}

bool IJXQPDF_EditorBase::ConstrainAspect(const CJXQ_FloatRect& rect, int grip, CJXQ_PointF& point) {
  if (rect.IsEmpty()) return false;
  const float ratio = std::abs(rect.Width() / rect.Height());
  // The point is left as it is here, yet the result is true, so callers can't take true to mean
  // that the ratio was applied.
  if (IsNearZero(point.x) || IsNearZero(point.y) || IsNearZero(ratio)) return true;
  if (grip != 0 && grip != 2 && grip != 4 && grip != 6) return false;
  // The opposite corner stays where it is.
  const bool is_left = grip == 0 || grip == 6, is_bottom = grip == 0 || grip == 2;
  const CJXQ_PointF fixed = {is_left ? rect.right : rect.left, is_bottom ? rect.top : rect.bottom};
  CJXQ_PointF size = {std::abs(fixed.x - point.x), std::abs(fixed.y - point.y)};
  // The shorter distance from the fixed corner decides. In a rectangle of 40 by 20 the ratio is 2;
  // with the pointer 80 across and 20 up, the width becomes 20 * 2 = 40. With 20 across and 25 up,
  // the height becomes 20 / 2 = 10.
  if (size.x > size.y + editors::kTolerance) {
    size.x = size.y * ratio;
  } else {
    size.y = size.x / ratio;
  }
  const auto is_past = [](bool runs_down, float at, float limit) {
    return runs_down ? at > limit + editors::kTolerance : at < limit - editors::kTolerance;
  };
  // Mirrors only if the pointer has passed the fixed corner both ways. Past it in one direction
  // alone, the point stays on the grip's own side.
  const float mirrored =
      is_past(is_left, point.x, fixed.x) && is_past(is_bottom, point.y, fixed.y) ? -1.0f : 1.0f;
  point = {fixed.x + (is_left ? -size.x : size.x) * mirrored,
           fixed.y + (is_bottom ? -size.y : size.y) * mirrored};
  return true;
}

// ---- Recording ----

IJXQPDF_EditorBase::Handle* IJXQPDF_EditorBase::GetFocusHandle() const {
  return manager_ ? manager_->GetFocusHandle() : nullptr;
}

bool IJXQPDF_EditorBase::IsBatchMode() const {
  if (!manager_) return false;
  const Handle* const focus = manager_->GetFocusHandle();
  // Either an undo group is open or several things are selected. Delete then leaves the focus to
  // whoever runs the batch.
  return manager_->GetUndoRecorder().IsGroupOpen() || (focus && focus->IsMixedHandle());
}

void IJXQPDF_EditorBase::BeginUndoGroup() {
  if (manager_) manager_->GetUndoRecorder().OpenGroup();
}

void IJXQPDF_EditorBase::EndUndoGroup(bool reverse_undo, bool last_item_last) {
  if (manager_) manager_->GetUndoRecorder().CloseGroup(reverse_undo, last_item_last);
}

void IJXQPDF_EditorBase::NotifyChanged(Handle* handle) {
  // Null is a valid argument and clears the focus, which is how Delete uses it.
  if (manager_) manager_->SetFocusHandle(handle);
}

bool IJXQPDF_EditorBase::RecordUndo(CPDFSDK_ViewPage* page, std::unique_ptr<IJXQPDF_EditUndoRedo> item,
                                    editors::Kind kind, bool at_front) {
  if (!manager_) return false;
  // The page is marked even if item is null or the recorder refuses it, so false doesn't mean that
  // the page is unchanged.
  SetPageModified(page, true);
  MarkDirty(page, kind);
  return item && manager_->GetUndoRecorder().Record(std::move(item), at_front);
}

bool IJXQPDF_EditorBase::MarkDirty(CPDFSDK_ViewPage* page, editors::Kind kind) {
  CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!pdf_page) return false;
  // Boxes kept by the registry may be out of date after a change. They are forgotten for kinds
  // without a flag on the page too.
  if (manager_) manager_->GetRegistry().ForgetBoxes();
  if (const std::optional<pdf::EditedKind> edited = EditedKindOf(kind))
    pdf_page->SetKindEdited(*edited, true);
  return true;
}

bool IJXQPDF_EditorBase::SetPageModified(CPDFSDK_ViewPage* page, bool modified) {
  if (!page) return false;
  page_modified_[page] = modified;
  // The host hears of each change, not just the first, but isn't told when the mark is taken back.
  if (modified) GetEnvironment().GetHost().HostPageModified(page->PageViewGetPageIndex());
  return true;
}

bool IJXQPDF_EditorBase::GetPageModified(const CPDFSDK_ViewPage* page) const {
  const auto found = page_modified_.find(page);
  return found != page_modified_.end() && found->second;
}

// The map is keyed by the address of the view. An entry left behind could be taken for that of a
// later view at the same address.
void IJXQPDF_EditorBase::ForgetPage(const CPDFSDK_ViewPage* page) { page_modified_.erase(page); }

bool IJXQPDF_EditorBase::UpdateTableBindingFor(Handle* handle, Undoable undoable) {
  if (!handle || !manager_) return false;
  // The table is the one that contains the object now, the owner the one it belonged to until now.
  // Both may be the same, or either may be missing.
  Handle* const table = manager_->GetRegistry().FindTableContaining(handle->page, *handle);
  const std::shared_ptr<Handle> owner = handle->owner.lock();
  IJXQPDF_EditorBase* const table_editor = manager_->GetEditorByKind(editors::Kind::Table);
  // True here means that there is nothing to bind: no table before or now, an owner that isn't a
  // table, or no editor for tables.
  if ((!table && !owner) || (owner && !owner->IsTableHandle()) || !table_editor) return true;
  const auto record = [&](Handle& around, bool is_contained) {
    if (undoable == Undoable::Yes)
      RecordUndo(handle->page, table_editor->MakeTableBindUndo(around, *handle, is_contained), handle->kind);
  };
  if (owner) record(*owner, /*is_contained=*/false);  // while it still knows its cell
  table_editor->UpdateTableBinding(table, handle);
  // Recorded after the binding is updated, while the old owner's item above has to be made before
  // it.
  if (table) record(*table, /*is_contained=*/true);
  return true;
}

editors::TableBinding::TableBinding(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle,
                                    bool binds_to_table)
    : editor_(editor), handle_(handle), is_active_(binds_to_table && editor.GetManager()) {
  if (!is_active_) return;
  // The group opens before the first binding is recorded and closes in the destructor, so the
  // change made in between falls into the same undo step. The handle is held by reference and must
  // outlive this object.
  editor_.GetManager()->GetUndoRecorder().OpenGroup(EditUndoRecorder::Items::OfOneObject);
  editor_.UpdateTableBindingFor(&handle_, Undoable::Yes);
}

editors::TableBinding::~TableBinding() {
  // An inactive binding has opened no group, so closing one here could end somebody else's.
  if (!is_active_) return;
  editor_.UpdateTableBindingFor(&handle_, Undoable::Yes);
  editor_.EndUndoGroup(/*reverse_undo=*/true, /*last_item_last=*/false);
}

// ---- Reports for the application's scripts ----

void IJXQPDF_EditorBase::ReportScriptResult(std::string_view name, bool ok) const {
  ReportScriptEvent({{"funcname", std::string(name)}, {"result", ok ? "success" : "fail"}});
}

void IJXQPDF_EditorBase::ReportScriptEvent(const std::map<std::string, std::string>& report) const {
  // Reports go to the host only while they are switched on; otherwise they are dropped and not
  // kept for later.
  if (script_reports_) GetEnvironment().GetHost().OnScriptReport(report);
}
