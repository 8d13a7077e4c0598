/*
 * Takes back and repeats changes to sections: deleting, pasting, typing, moving, turning and
 * adding them. Items for whole sections find theirs by number through ChangeSections, which runs a
 * lambda on the sections and returns those it changed; Show then sets the marks or the focus to
 * match. Typing is left to the section's own edit engine, which goes one step back or forward.
 * RememberOpening comes before a change and ForgetUndoneChanges after it, because the latter
 * compares the section with its opening state and clears the modified mark if nothing differs.
 */
#include "editors/section/controller/section_undo.h"

#include <algorithm>
#include <cmath>

#include "editors/section/controller/change_sections.h"
#include "editors/section/controller/section_controller.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

using editors::SectionId;
namespace section_flag = editors::section_flag;

namespace {

using Section = CJXQPDF_PageSectionEdit;
using Sections = std::vector<Section*>;

// A section of plain page text has no annotation, and then there is no date to set.
void StampAnnot(Section& section) {
  CPDFSDK_Annot* annot = section.GetAnnot();
  if (annot) annot->SDKAnnotSetModifiedDate(section.GetEnvironment()->GetHost().GetLocalTime());
}

void ReportAnnot(const Section& section, pdf::AnnotationEvent event) {
  CPDFSDK_Annot* annot = section.GetAnnot();
  if (!annot) return;
  CPDFSDK_ViewPage& page = *section.GetPageView();
  section.GetEnvironment()->GetHost().OnAnnotationChanged(page.PageViewGetPageIndex(),
                                                          page.PageViewGetAnnotIndex(annot), event);
}

// ForgetUndoneChanges has to come last, since it tests IsDeleted(). After a deletion the section
// stays modified; after a restoration it can count as untouched again, if nothing else differs
// from its opening state.
void SetDeleted(Section& section, bool deleted) {
  section.RememberOpening();
  if (deleted) {
    section.MarkDeleted();
  } else {
    section.RestoreAnnot();
  }
  section.SetFlag(section_flag::kDeleted, deleted);
  if (!deleted) section.SetFlag(section_flag::kBoxSelected, false);
  StampAnnot(section);
  section.ForgetUndoneChanges();
}

// A field in use stays so: what was typed into it can only be done again there.
bool IsFieldInUse(const CPDFSDK_ViewPage& page) {
  CPDFSDK_Annot* const focus = page.GetSDKDocument().GetFocusAnnot();
  return focus && focus->AsWidget();
}

// Shows what has become of sections that are all on one page.
bool Show(CJXQPDF_PageSectionEditCtrl& controller, const Sections& changed, bool as_group, Section* focus) {
  // Empty if the sections have been closed meanwhile. The callers pass this false on to the host.
  if (changed.empty()) return false;
  CPDFSDK_ViewPage* const page = changed.front()->GetPageView();
  if (as_group) {
    controller.SetMultiSelectMode(page, true);
    for (Section* section : changed) section->SetFlag(section_flag::kMarked, true);
    // Comes after the marks are set, when the group is complete.
    controller.UpdateSelectionRect(page);
  } else if (controller.IsMultiSelect()) {
    controller.SetMultiSelectMode(page, false);
  }
  // A null focus is passed on as well, so bringing back a deleted section takes the focus from
  // whichever section had it.
  if (!as_group && !IsFieldInUse(*page)) controller.SetFocusEdit(page, focus);
  editors::ShowChangedSection(controller, *changed.front());
  return true;
}

}  // namespace

// Sections 4, 7 and 9 are deleted as 9, 7, 4 and come back as 4, 7, 9.
editors::SectionIds SectionChangeUndoAction::GetInOrder(bool to_delete) const {
  return to_delete ? editors::SectionIds(sections_.rbegin(), sections_.rend()) : sections_;
}

bool CSectionDeleteUndoAction::Apply(bool deleted) const {
  const std::lock_guard lock(controller_.GetLock());
  const Sections changed = editors::ChangeSections(controller_, GetInOrder(deleted),
                                                   [&](Section& section) { SetDeleted(section, deleted); });
  return Show(controller_, changed, as_group_, /*focus=*/nullptr);
}

bool CSectionPasteUndoAction::Apply(bool pasted) const {
  const std::lock_guard lock(controller_.GetLock());
  // Undoing a paste is a deletion, hence the negated argument: the last pasted section goes first.
  const Sections changed = editors::ChangeSections(controller_, GetInOrder(!pasted), [&](Section& section) {
    if (pasted) {
      section.RestoreAnnot();
    } else {
      section.MarkDeleted();
    }
    section.SetFlag(section_flag::kDeleted, !pasted);
    // A paste that is repeated leaves the section selected as a box; taking it back clears that.
    section.SetFlag(section_flag::kBoxSelected, pasted);
    // The count may be negative, and then 0 is reported.
    section.CountEdit(pasted ? editors::EditCount::Inserted : editors::EditCount::Deleted,
                      std::max(section.GetTotalWords(), 0));
    ReportAnnot(section, pasted ? pdf::AnnotationEvent::Added : pdf::AnnotationEvent::Removed);
  });
  return Show(controller_, changed, /*as_group=*/false, /*focus=*/nullptr);
}

// A plate that was moved away and back may differ in its last digits. That of free lines may end anywhere
// behind them: sections that are opened again for an undo item measure anew.
void CJXQPDF_PageSectionEdit::ForgetUndoneChanges() {
  // In page units: edges at 100 and 100.0004 are the same, 100 and 100.002 are not.
  constexpr float kSame = 0.001f;
  const auto is_same = [](float a, float b) { return std::fabs(a - b) < kSame; };
  const CJXQ_FloatRect plate = edit_.GetPlateRect();
  // The page has nothing of a text that was pasted.
  const bool is_new = !GetAnnot() && GetReplacedObjects().empty() && edit_.GetTotalWords() > 0;
  // As many lines as sections in the engine means that no line was wrapped. The right edge then
  // has no effect on the text and is left out of the comparison.
  const bool is_short = has_free_lines_ && CountLines() == edit_.GetSectionCount();
  // The modified mark goes only if everything agrees: no step left to undo, no other place chosen
  // among the page's objects, and the same angle and plate. HasChanged can then be false, and the
  // page keeps its own objects.
  if (opening_ && !is_new && !IsDeleted() && !edit_.CanUndo() && object_position_ == 0 &&
      is_same(angle_, opening_->angle) && is_same(plate.left, opening_->plate.left) &&
      (is_short || is_same(plate.right, opening_->plate.right)) &&
      is_same(plate.bottom, opening_->plate.bottom) && is_same(plate.top, opening_->plate.top)) {
    ClearModified();
  }
}

// Much coarser than ForgetUndoneChanges: a shift of 0.4 is not a move, one of 0.6 is. The right
// and bottom edges are not compared, as typing alone can change them. Without an opening state the
// answer is false.
bool CJXQPDF_PageSectionEdit::WasMoved() const {
  constexpr float kRounded = 0.5f;
  const CJXQ_FloatRect plate = edit_.GetPlateRect();
  return opening_ && (std::fabs(angle_ - opening_->angle) > kRounded ||
                      std::fabs(plate.left - opening_->plate.left) > kRounded ||
                      std::fabs(plate.top - opening_->plate.top) > kRounded ||
                      GetAlignmentAt({0, 0, 0}) != opening_->alignment);
}

// ---- Typing ----

CSectionEditUndoAction::CSectionEditUndoAction(Section& section)
    : controller_(section.GetController()),
      section_(section.GetId()),
      pushes_(section.BeginPushes()),
      deletion_(*section.GetController(), {section.GetId()}, /*as_group=*/false) {
  // ForgetUndoneChanges can clear the mark only if there is an opening state to compare with.
  section.RememberOpening();
}

// Undo and redo share this path; the two member pointers say which test and which step of the
// engine to call. False means that nothing was stepped: the section is gone, or the engine has no
// such step.
bool CSectionEditUndoAction::Apply(bool (CJXQ_Edit::*can)() const, bool (CJXQ_Edit::*step)()) {
  Section* const section = controller_ ? controller_->FindSection(section_) : nullptr;
  if (!section || !section->GetPDFPage()) return false;
  const std::lock_guard lock(controller_->GetLock());
  CPDFSDK_ViewPage* const page = section->GetPageView();
  // A note in use would stay behind when the text takes it along.
  if (!section->GetAnnot()) page->GetSDKDocument().LeaveNote();
  if (controller_->IsMultiSelect()) {
    controller_->SetMultiSelectMode(page, false);
    RepaintPageArea(page, {}, 0);
  }
  // Kept for the repaint, since the step may change the size or the place of the box.
  const CJXQ_FloatRect before = section->GetRect();
  const float angle_before = section->GetAngle();
  bool stepped = false;
  editors::ChangeSections(*controller_, std::span(&section_, 1), [&](Section& changed) {
    CJXQ_Edit& edit = changed.GetEdit();
    changed.EndComposition(/*clear_composing=*/true);  // the steps know nothing of it
    if (!(edit.*can)()) return;
    stepped = (edit.*step)();
    edit.Paint();
    // Marks the change first. ForgetUndoneChanges then takes the mark away if this step led back
    // to the opening state.
    changed.NotifyChanged();
    changed.ForgetUndoneChanges();
  });
  if (!stepped) return false;
  // What the typing pushed aside goes back on undo and is pushed again on redo. Comparing the
  // member pointer tells the two apart.
  section->RepeatPushes(*pushes_, /*back=*/step == &CJXQ_Edit::Undo);
  if (!IsFieldInUse(*page)) controller_->SetFocusEdit(page, section);
  const CJXQ_FloatRect after = section->GetRect();
  constexpr float kSameAngle = 1e-6f;
  // Two separate repaints if the boxes lie apart or are turned differently. A union of a box at
  // the top of the page and one at the bottom would cover everything between them.
  if (std::fabs(section->GetAngle() - angle_before) > kSameAngle || !before.Overlaps(after)) {
    RepaintPageArea(page, before, angle_before);
    RepaintPageArea(page, after, section->GetAngle());
  } else {
    CJXQ_FloatRect both = before;
    both.UnionNonEmpty(after);
    RepaintPageArea(page, both, section->GetAngle());
  }
  editors::ShowChangedSection(*controller_, *section);
  return true;
}

bool CSectionEditUndoAction::Undo() {
  if (!Apply(&CJXQ_Edit::CanUndo, &CJXQ_Edit::Undo)) return false;
  was_undone_ = true;
  const Section* section = controller_->FindSection(section_);
  const CPDFSDK_Annot* annot = section ? section->GetAnnot() : nullptr;
  // Applies to typewriter notes alone. The deletion item's Redo deletes the note, and is_deleted_
  // records whether that worked.
  if (annot && annot->GetPDFAnnot() && AnnotIsFreeTextTypewriter(*annot->GetPDFAnnot()) &&
      section->HasFlag(section_flag::kEmpty)) {
    is_deleted_ = deletion_.Redo();
  }
  return true;
}

bool CSectionEditUndoAction::Redo() {
  if (!was_undone_) return true;  // the text is as it was typed
  // The note must be back before the engine repeats its step. The exchange clears the mark, so a
  // later redo does not restore it twice.
  if (std::exchange(is_deleted_, false)) deletion_.Undo();
  return Apply(&CJXQ_Edit::CanRedo, &CJXQ_Edit::Redo);
}

// ---- Moving and turning ----

bool CSectionMoveUndoAction::Apply(const Plates& plates) const {
  const std::lock_guard lock(controller_.GetLock());
  std::vector<SectionId> ids;
  for (const editors::SectionPlate& plate : plates) ids.push_back(plate.section);
  const Sections changed = editors::ChangeSections(controller_, ids, [&](Section& section) {
    // Looked up by number, not by position, because sections that were closed are left out. The
    // search finds an entry, since the numbers come from this same list.
    const auto plate = std::ranges::find(plates, section.GetId(), &editors::SectionPlate::section);
    const CJXQ_FloatRect old_rect = section.GetRect();
    section.RememberOpening();
    section.NotifyChanged();
    section.SetPlateRect(plate->plate, /*refresh=*/true);
    section.ForgetUndoneChanges();
    // Two repaints, one for the place it leaves and one for the place it takes.
    RepaintPageArea(section.GetPageView(), old_rect, section.GetAngle());
    RepaintPageArea(section.GetPageView(), section.GetRect(), section.GetAngle());
    ReportAnnot(section, pdf::AnnotationEvent::Moved);
  });
  return Show(controller_, changed, as_group_, changed.empty() ? nullptr : changed.front());
}

bool CSectionRotateUndoAction::Redo() {
  const std::lock_guard lock(controller_.GetLock());
  // Filled anew by each redo, so that Undo returns to the places found this time.
  before_.clear();
  // A rectangle without width or height has its centre at centre_, which makes the matrix turn
  // about that point.
  const CJXQ_Matrix turn =
      MakeRectCenterRotationMatrix({centre_.x, centre_.x, centre_.y, centre_.y}, degrees_);
  const Sections changed = editors::ChangeSections(controller_, sections_, [&](Section& section) {
    const CJXQ_FloatRect plate = section.GetEdit().GetPlateRect();
    const CJXQ_FloatRect& page_box = section.GetPDFPage()->GetBBox();
    // Keeps the angle below a full turn: 350 plus 20 gives 10. The sign stays, so 10 minus 30
    // gives -20.
    const float angle = std::fmod(section.GetAngle() + degrees_, 360.0f);
    before_.push_back({plate, section.GetAngle()});
    // Where the box lies on the page once it is turned, in the axes that the section has then.
    const CJXQ_Matrix moved = MakeRectCenterRotationMatrix(page_box, section.GetAngle()) * turn *
                              MakeRectCenterRotationMatrix(page_box, angle, /*reverse=*/true);
    section.RememberOpening();
    section.NotifyChanged();
    section.SetAngle(angle);
    // Not undoable in the engine, because this item already takes the turn back itself.
    section.TransformTextBox(moved.TransformRect(plate), turn, editors::Undoable::No);
    section.SetAngle(angle);
  });
  return Show(controller_, changed, as_group_, changed.empty() ? nullptr : changed.front());
}

// Plate and angle are put back from what Redo stored rather than calculated, so repeated turns add
// no rounding errors.
bool CSectionRotateUndoAction::Undo() {
  const std::lock_guard lock(controller_.GetLock());
  const CJXQ_Matrix turn_back =
      MakeRectCenterRotationMatrix({centre_.x, centre_.x, centre_.y, centre_.y}, degrees_,
                                   /*reverse=*/true);
  size_t index = 0;
  const Sections changed = editors::ChangeSections(controller_, sections_, [&](Section& section) {
    if (index >= before_.size()) return;
    // Places are used in the order in which Redo stored them.
    const Place& place = before_[index++];
    section.NotifyChanged();
    section.SetAngle(place.angle);
    section.TransformTextBox(place.plate, turn_back, editors::Undoable::No);
    section.SetAngle(place.angle);
    section.ForgetUndoneChanges();
  });
  return Show(controller_, changed, as_group_, changed.empty() ? nullptr : changed.front());
}

// ---- Notes ----

bool CSectionAddUndoAction::Apply(bool added) const {
  // The constructor passes exactly one section, so front() is there.
  Section* const section = controller_.FindSection(sections_.front());
  if (!section) return false;
  CPDFSDK_FormFillDoc& document = section->GetPageView()->GetSDKDocument();
  // Set before the early return below, so the first Redo also tells the controller that the tool
  // is gone.
  has_tool_back_ = !added;
  if (added && !section->IsDeleted()) return true;  // it was just made
  if (added) {
    document.ResetEditTool();
    section->SetFlag(section_flag::kDeleted | section_flag::kEmpty, false);
    section->RestoreAnnot();
    // As when it was made: one without text waits for some, and goes when it is left.
    if (IsFieldInUse(*section->GetPageView())) {
      section->Vanish();
    } else {
      controller_.FocusAnnotSection(section->GetPageView(), section->GetAnnot());
    }
  } else {
    document.SetEditTool(tool_);
    section->SetFlag(section_flag::kDeleted, true);
    section->MarkDeleted();
  }
  RepaintPageArea(section->GetPageView(), {}, 0);
  return true;
}

// Leaves marks and focus as they are, unlike CSectionDeleteUndoAction, and repaints the page once
// for the whole batch.
bool CFreeTextBatchDeleteUndoAction::Apply(bool deleted) const {
  const Sections changed = editors::ChangeSections(controller_, GetInOrder(deleted),
                                                   [&](Section& section) { SetDeleted(section, deleted); });
  if (changed.empty()) return false;
  RepaintPageArea(changed.front()->GetPageView(), {}, 0);
  return true;
}
