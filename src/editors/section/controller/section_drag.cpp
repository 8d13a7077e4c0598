// Moving, resizing and turning sections. While the mouse button is down only a section's saved rectangle
// changes; what it ends as is one undo item.

#include <algorithm>
#include <cmath>

#include "editors/section/controller/change_sections.h"
#include "editors/section/controller/drag_geometry.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/controller/section_undo.h"
#include "editors/section/controller/text_of_cell.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/merge_geometry.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
using editors::kFrameMargin;
using editors::kNoHandle;
using editors::TurnedBox;
namespace section_flag = editors::section_flag;

namespace {

// Notes with a border are dragged by that, not by their text. Nothing for other sections.
std::optional<float> BorderAround(const CJXQPDF_PageSectionEdit& section) {
  // A section without an annotation, or with one of another kind, gives no value. That is not the
  // same as a border of width 0, which still counts as bordered.
  const CPDFSDK_Annot* sdk_annot = section.GetAnnot();
  const CJXQPDF_Annot* annot = sdk_annot ? sdk_annot->GetPDFAnnot() : nullptr;
  if (!annot || !(AnnotIsFreeText(*annot) || AnnotIsFreeTextCallout(*annot))) return {};
  return AnnotGetBorderWidth(*annot);
}

// A negative width shrinks the rectangle; RecordDrag uses that to take off the border that
// DragRectOf added.
CJXQ_FloatRect GrownBy(CJXQ_FloatRect rect, float width) {
  rect.Inflate(width, width);
  return rect;
}

// Where the section is being dragged to; before the first step, where it stands.
CJXQ_FloatRect DragRectOf(CJXQPDF_PageSectionEdit& section) {
  // An all-zero saved rectangle means that no drag has begun. It is filled at the first step and
  // must be cleared when the drag ends, or the next drag would start from the old place.
  if (section.GetSavedRect() == CJXQ_FloatRect{}) {
    const std::optional<float> border = BorderAround(section);
    section.SetSavedRect(border ? GrownBy(section.GetContentRect(), *border) : section.GetRect());
  }
  return section.GetSavedRect();
}

// The box is tested as it lies turned on the page and with the frame margin, so a frame that would
// stick out counts as outside even if the text still fits.
bool IsOutsidePage(const CJXQPDF_Page& page, const CJXQ_FloatRect& rect, float angle) {
  return !page.GetBBox().ContainsRect(TurnedBox(rect, angle, page).OnPage(kFrameMargin));
}

// A box that already sticks out may go anywhere.
bool LeavesPage(const CJXQPDF_Page& page, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to, float angle) {
  // Only the step from inside to outside is refused.
  return IsOutsidePage(page, to, angle) && !IsOutsidePage(page, from, angle);
}

// A view turned by 90 degrees gives 270. An unturned one gives 360, not 0, so compare the result
// only as an angle.
float ViewAngle(const CPDFSDK_ViewPage& page) { return 360 - page.PageViewGetRotationDegrees(); }

}  // namespace

// ---- Steps of a drag ----

void Controller::DragFocus(Page* page, Flags flags, Point point) {
  // The caller must make sure that a section has the focus; it is used here unchecked.
  Section& section = *focus_;
  const Point upright = UprightPoint(section, point);
  // The step is measured in the section's own axes, so that on a turned section the handles still
  // move its own edges and not those of the page.
  const Point by = upright - last_point_;
  const Rect rect = section.GetRect();
  const bool is_dragging_box = moving_ || IsResizing();
  if (!rotating_) section.OnMouseMove(SelectionEnd(section, point), flags, is_dragging_box, left_button_);

  const int handle = HitTestHandles(upright);
  // While resizing, the pointer need not stay over a handle, so either condition leads here. A
  // turn or a move in progress goes first, even when the pointer crosses a handle.
  if (!rotating_ && !moving_ && (IsResizing() || handle >= 0)) {
    // Without a grabbed handle this is mere hovering: the cursor changes and last_point_ stays as
    // it is.
    if (!left_button_ || !IsResizing()) {
      SetHandleCursor(editors::RotateHandleIndex(section.GetAngle(), ViewAngle(*page), handle));
      return;
    }
    ResizeSectionBy(section, by, /*repaint=*/true);
  } else if (rotating_ || IsOnRotateHandle(upright)) {
    // Without a turn in progress this call only sets the cursor. The branch leaves last_point_
    // alone, because the turn is measured from the point of the press and not from the previous
    // step.
    if (!section.HasFlag(section_flag::kEmpty)) RotateSectionPreview(section, upright, /*keep_angle=*/false);
    ReportDragOutline(page);
    hover_rect_ = rect;
    return;
  } else if (moving_) {
    MoveSectionBy(section, by, /*by_key=*/false, /*repaint=*/true);
  } else {
    // What remains is selecting text or plain hovering; no box changes, so no outline is reported.
    if (left_button_ && !hover_rect_.IsEmpty()) RepaintPageArea(page, hover_rect_, hover_angle_);
    return;
  }
  ReportDragOutline(page);
  last_point_ = upright;
  hover_rect_ = rect;
}

void Controller::DragSelection(Page* page, Point point) {
  const bool is_on_rotate_handle = IsOnRotateHandle(point);
  if (is_on_rotate_handle) {
    SetRotateCursor();
  } else if (HitSelectionBorder(page, point)) {
    SetMoveCursor();
  }
  const int handle = HitTestHandles(point);
  // The step functions read last_point_ as the previous position, so it may be advanced only after
  // they return.
  if (IsResizing()) {
    ResizeSelectionTo(page, point);
    last_point_ = point;
  } else if (moving_) {
    MoveSelectionTo(page, point);
    last_point_ = point;
  } else if (rotating_ && HasSections(page)) {
    SetRotateCursor();
    // Angle and frame are worked out anew from the press point and the unturned selection_rect_ at
    // each step, so rounding does not add up and last_point_ must not move here.
    rotate_angle_ = editors::TurnBetween(last_point_, point, selection_rect_.Center());
    drag_rect_ = editors::TurnedFrame(selection_rect_, rotate_angle_, page->PageViewGetPDFPage()->GetBBox());
  } else if (handle >= 0) {
    SetHandleCursor(handle);
  }
  hover_rect_ = selection_rect_;
  // The frame around several sections lies in the axes of the page, whatever the angles of its
  // members.
  hover_angle_ = 0;
  if (moving_ || rotating_ || IsResizing()) RepaintPageArea(page, {}, 0);
}

// Moves and resizes both end here. A refused step leaves the saved rectangle as it was, so the
// next one starts from the last accepted place.
bool Controller::DragSectionTo(Section& section, const Rect& from, const Rect& to, bool repaint) {
  if (LeavesPage(*section.GetPDFPage(), from, to, section.GetAngle())) return false;
  section.SetSavedRect(to);
  // Only the repaint gets normalized rectangles; the saved one keeps its edges as the step left
  // them.
  if (repaint) RepaintMove(section, from.Normalized(), to.Normalized());
  return true;
}

bool Controller::MoveSectionBy(Section& section, Point by, bool by_key, bool repaint) {
  if (!section.GetPDFPage()) return false;
  SetMoveCursor();
  // The cursor is set before this test, so a call without a move in progress still shows that the
  // section can be moved.
  if (!moving_) return false;
  Page* const page = section.GetPageView();
  const Rect from = DragRectOf(section);
  Rect to = from;
  // Snapping is for a single section in the sections mode. Members of a group take the plain step,
  // or each could snap to something else and the group would lose its shape.
  if (multi_select_ || GetActiveEditorKind(page) != static_cast<int>(pdf::EditMode::Sections)) {
    to.Translate(by.x, by.y);
  } else if (by_key) {
    ReportSnapGuides(page, by.x, by.y, to);
  } else {
    SnapMovedRect(page, by, to);
  }
  return DragSectionTo(section, from, to, repaint);
}

bool Controller::ResizeSectionBy(Section& section, Point by, bool repaint) {
  if (!section.GetPDFPage() || !IsResizing()) return false;
  // The handle's index is turned by the angles of section and view, so that the cursor fits the
  // edge as it is seen on screen.
  SetHandleCursor(
      editors::RotateHandleIndex(section.GetAngle(), ViewAngle(*section.GetPageView()), drag_handle_));
  const Rect from = DragRectOf(section);
  return DragSectionTo(section, from, editors::MoveHandleEdges(from, drag_handle_, by), repaint);
}

// The members follow the pointer in their own axes.
template <class MoveMember>
bool Controller::DragMarked(Page* page, Point point, const Rect& candidate, MoveMember move) {
  // The common frame takes the tested candidate first; the members then follow one by one.
  drag_rect_ = candidate;
  for (Section* section : CollectMarkedSections(page)) {
    if (section->GetPDFPage()) {
      // Both points are converted before they are subtracted. For a section turned by a quarter, a
      // step of 10 across the page becomes a step of 10 along its own vertical axis.
      move(*section, UprightPoint(*section, point) - UprightPoint(*section, last_point_));
    }
  }
  return true;
}

bool Controller::MoveSelectionTo(Page* page, Point point) {
  if (!HasSections(page)) return false;
  Rect candidate = drag_rect_;
  candidate.Translate(point.x - last_point_.x, point.y - last_point_.y);
  // A step that would take the common frame off the page moves no member. It still returns true,
  // as the selection did handle the pointer.
  if (LeavesPage(*page->PageViewGetPDFPage(), drag_rect_, candidate, 0)) return true;
  return DragMarked(page, point, candidate, [this](Section& section, Point by) {
    // Members are not repainted singly; DragSelection repaints once after the whole step.
    MoveSectionBy(section, by, /*by_key=*/false, /*repaint=*/false);
  });
}

bool Controller::ResizeSelectionTo(Page* page, Point point) {
  if (!HasSections(page) || !IsResizing()) return false;
  const Rect candidate = editors::MoveHandleEdges(drag_rect_, drag_handle_, point - last_point_);
  // Stricter than for a move: a candidate outside the page is refused even if the frame stuck out
  // before.
  if (IsOutsidePage(*page->PageViewGetPDFPage(), candidate, 0)) return true;
  return DragMarked(page, point, candidate,
                    [this](Section& section, Point by) { ResizeSectionBy(section, by, /*repaint=*/false); });
}

bool Controller::BeginRotate(Section* section, Point point) {
  if (!MayEdit()) return false;
  // A group is asked about first, so the section may be null while several are selected.
  if (multi_select_) {
    drag_rect_ = selection_rect_;
  } else if (!section) {
    return false;
  } else if (BorderAround(*section)) {
    drag_rect_ = section->GetContentRect();
  } else {
    // A rectangle left from another drag would otherwise pass for the preview of this turn.
    section->SetSavedRect({});
  }
  rotating_ = true;
  // This point stays the zero direction of the whole turn; later angles are measured from it about
  // the centre.
  last_point_ = point;
  SetRotateCursor();
  return true;
}

bool Controller::RotateSectionPreview(Section& section, Point point, bool keep_angle) {
  SetRotateCursor();
  if (!rotating_ || !section.GetPDFPage()) return false;
  const Rect rect = section.GetRect();
  // With keep_angle the caller has already set rotate_angle_ and the point is not read, which is
  // why OnRotateStep can pass an empty one.
  if (!keep_angle) rotate_angle_ = editors::TurnBetween(last_point_, point, rect.Center());
  // Only the saved rectangle shows the turn. The section keeps its own angle here, so the repaint
  // below adds rotate_angle_ to it.
  section.SetSavedRect(editors::TurnedFrame(rect, rotate_angle_, section.GetPDFPage()->GetBBox()));
  RepaintPageArea(section.GetPageView(), section.GetSavedRect(), section.GetAngle() + rotate_angle_);
  return true;
}

// ---- Their end ----

bool Controller::IsClick(const Page* page, Point release) const {
  // A release on another page than the current one is no click, however close the coordinates are.
  return page && page == current_page_ && pdf::IsClick(down_point_, release, editors::ViewScale(*page));
}

Controller::Point Controller::SelectionEnd(const Section& section, Point point) const {
  return pdf::SelectionEnd(UprightPoint(section, down_point_), UprightPoint(section, point),
                           editors::ViewScale(*section.GetPageView()));
}

bool Controller::IsBesideFocus(Point click) const {
  return editors::PageItem{.section = focus_, .rect = focus_->GetRect()}.IsBesideText(
      UprightPoint(*focus_, click));
}

// The frame and its handles lie over the texts around, and beside them.
bool Controller::MeansOtherText(Page* page, Point click) {
  // Unless the frame is being turned, resized or is selected as a box, the press was meant for the
  // focused text itself.
  if (!rotating_ && !IsResizing() && !focus_->HasFlag(section_flag::kBoxSelected)) return false;
  const auto [inside, beside, on_frame] = ReachOfClicks(*page);
  // A text directly under the click wins at once. Beside the focused line another text counts only
  // if its box lies between; elsewhere the wider reach decides.
  if (IsOnOtherText(page, click, inside)) return true;
  return IsBesideFocus(click)
             ? editors::HasBoxBetween(*page->PageViewGetPDFPage(), focus_->GetTurnedBox(), click)
             : IsOnOtherText(page, click, beside);
}

void Controller::EndDrag(Page* page, bool is_click) {
  if (is_click) {
    // For a click the traces of the drag go first. The Finish functions below then find no saved
    // rectangle and an angle of 0, reset their state and record no undo item.
    focus_->SetSavedRect({});
    rotate_angle_ = 0;
  }
  pdf::FormHost& host = environment_.GetHost();
  // This must come before the Finish functions, which clear the very flags that are tested here.
  if (moving_ || rotating_ || IsResizing()) host.HostEditNotify({.code = pdf::EditNotice::HideOutlines});
  if (IsResizing()) FinishResize(page);
  if (moving_) {
    host.HostEditNotify({.code = pdf::EditNotice::HideGuides});
    FinishMove(page);
    snaps_ = {};
  }
  if (rotating_) FinishRotate(page);
}

bool Controller::OnLButtonUp(Page* page, Flags flags, Point point) {
  // FinishMove, FinishResize and FinishRotate take the same lock again in this thread, so it has
  // to be recursive.
  const std::lock_guard lock(GetLock());
  // A selection of several texts is only dragged.
  const bool is_click_with_focus = focus_ && !multi_select_ && IsClick(page, point);
  // The place of the press decides, not that of the release, which may be a few units off.
  if (is_click_with_focus && MeansOtherText(page, down_point_)) {
    EndDrag(page, /*is_click=*/true);  // of the frame that lay over the other text
    LeaveFocus(page);
    // The repeated press below may give the focus to another section or to none, so focus_ has to
    // be tested again afterwards.
    focus_ = nullptr;
    OnButtonDown(page, flags, down_point_, /*left_button=*/true);  // which may begin another drag
  }
  // Who clicks beside a line wants to type there.
  const bool is_beside = is_click_with_focus && focus_ && focus_->HasFlag(section_flag::kBoxSelected) &&
                         IsBesideFocus(down_point_);
  EndDrag(page, is_beside);  // of this press, or of the one repeated above
  if (is_beside) {
    const Rect& rect = focus_->GetRect();
    const Point upright = UprightPoint(*focus_, down_point_);
    if (was_typing_) focus_->SetFocus(true);  // so that Shift selects from the caret
    // Only x is pulled into the box, so the click stays at the height of its line. In a box from
    // 50 to 200, a click at 40 counts as one at 50, the start of the line.
    FocusPressedSection(page, *focus_, flags, {std::clamp(upright.x, rect.left, rect.right), upright.y});
  }
  last_point_ = {-1, -1};
  left_button_ = false;
  if (focus_) RepaintSection(*focus_);
  return true;
}

// The sections that were dragged, with the boxes into which their text is set before and after.
bool Controller::RecordDrag(Page* page, DragEnd end) {
  std::vector<Section*> dragged;
  if (multi_select_) {
    dragged = CollectMarkedSections(page);
  } else if (focus_) {
    dragged = {focus_};
  }
  std::vector<editors::SectionPlate> before, after;
  for (Section* section : dragged) {
    Rect target = section->GetSavedRect();
    // A section without a saved rectangle was not dragged.
    if (target == Rect{}) continue;
    // Cleared before the comparisons, so that a section which ends where it began does not keep it
    // either.
    section->SetSavedRect({});
    const std::optional<float> border = BorderAround(*section);
    // Undoes the growth from DragRectOf. With a border of 2, content from 100 to 200 is dragged as
    // 98 to 202; moved by 10 that is 108 to 212, and without the border 110 to 210.
    if (border) target = GrownBy(target, -*border);
    const Rect old_rect = border && end == DragEnd::Move ? section->GetContentRect() : section->GetRect();
    if (target == old_rect) continue;
    const Rect plate = section->GetEdit().GetPlateRect();
    Rect new_plate = plate;
    if (end == DragEnd::Move) {
      if (FloatPointsNearlyEqual(target, old_rect)) continue;
      // Only shifted, so that the lines break where they did.
      new_plate.Translate(target.left - old_rect.left, target.top - old_rect.top);
    } else {
      // A resize gives the text a new width to break in. The plate is wider than the dragged
      // frame: a right edge of 200 from WithRoomFor becomes 205.
      constexpr float kRoomForLastWord = 5;
      new_plate = editors::WithRoomFor(target, section->GetEdit().GetFontSize());
      new_plate.right += kRoomForLastWord;
    }
    // Both lists grow together, so equal positions mean the same section. They hold ids and not
    // pointers, so the undo item does not depend on a section's address.
    before.push_back({section->GetId(), plate});
    after.push_back({section->GetId(), new_plate});
  }
  // A drag that changed nothing neither marks the page as modified nor leaves an undo item.
  if (before.empty()) return false;
  page_modified_ = true;
  return RecordSectionUndo(environment_, std::make_unique<CSectionMoveUndoAction>(
                                             *this, std::move(before), std::move(after), multi_select_));
}

bool Controller::FinishMove(Page* page) {
  const std::lock_guard lock(GetLock());
  moving_ = false;
  return RecordDrag(page, DragEnd::Move);
}

bool Controller::FinishResize(Page* page) {
  const std::lock_guard lock(GetLock());
  drag_handle_ = kNoHandle;
  return RecordDrag(page, DragEnd::Resize);
}

bool Controller::FinishRotate(Page* page) {
  const std::lock_guard lock(GetLock());
  rotating_ = false;
  drag_rect_ = {};
  // The preview's rectangle is not the result; the undo item is built from the angle and the
  // centre.
  if (focus_) focus_->SetSavedRect({});
  // Sections know their angle in whole degrees.
  const float degrees = std::fmod(std::round(rotate_angle_), 360.0f);
  // Reset even if nothing is recorded below, or the next turn would start with this angle.
  rotate_angle_ = rotate_step_total_ = 0;
  std::vector<Section*> turned;
  if (multi_select_) {
    turned = CollectMarkedSections(page);
  } else if (focus_) {
    turned = {focus_};
  }
  // A turn of 0.4 degrees rounds to 0, and 359.6 rounds to 360, which fmod makes 0; neither is
  // recorded.
  if (!page || degrees == 0 || turned.empty()) return false;
  // Several sections turn about the centre of their common frame, a single one about its own.
  const Rect centre = multi_select_ ? selection_rect_ : focus_->GetTurnedBox().OnPage();
  page_modified_ = true;
  const bool recorded = RecordSectionUndo(
      environment_, std::make_unique<CSectionRotateUndoAction>(*this, editors::IdsOf(turned), degrees,
                                                               centre.Center(), multi_select_));
  RepaintPageArea(page, {}, 0);
  return recorded;
}

Controller::RotateStep Controller::OnRotateStep(Page* page, float degrees, bool continues) {
  const std::lock_guard lock(GetLock());
  // The step counts as done even if there is nothing to turn.
  if (!focus_ || focus_->HasFlag(section_flag::kEmpty)) return {.done = true};
  if (!continues) {
    if (rotating_) FinishRotate(page);
    SetCursor(0);
    if (focus_) RepaintSection(*focus_);
    return {.done = true};
  }
  if (!rotating_) BeginRotate(focus_, {});
  // The state of the turn is copied out of the members and back again, so each step continues from
  // the one before.
  editors::SteppedTurn turn{.angle = rotate_angle_, .total = rotate_step_total_, .rests = rotate_snapped_};
  const auto rest = turn.Step(degrees, focus_->GetAngle());
  rotate_angle_ = turn.angle;
  rotate_step_total_ = turn.total;
  rotate_snapped_ = turn.rests;
  RotateSectionPreview(*focus_, {}, /*keep_angle=*/true);
  // Snapped is reported only for the step in which a rest begins, not for as long as it lasts.
  return {.done = true, .snapped = rest == editors::SteppedTurn::Rest::Begun};
}
