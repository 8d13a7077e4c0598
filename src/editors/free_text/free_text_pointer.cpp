// The mouse: a press takes hold of a note's text, frame, line or grip, or begins a new note.

#include <algorithm>
#include <cmath>

#include "editors/free_text/free_text_controller.h"
#include "editors/section/controller/frame_drawing.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

using Controller = CJXQPDF_FreetextEditCtrl;
using BaseController = CJXQPDF_PageSectionEditCtrl;
using editors::NoteHit;
using editors::NotePart;
using editors::note_tool::kCallout;
using editors::note_tool::kTextBox;
using editors::note_tool::kTypewriter;
namespace section_flag = editors::section_flag;

namespace {

// The cursors that applications know by number.
namespace note_cursor {
constexpr int kArrow = 0, kText = 208, kMove = -22, kNewNote = 230, kNewText = 231;
constexpr int kKneeAcross = -9, kKneeAlong = -7;
constexpr std::array kResize = {250, 249, 248, 247};  // by grip, and the same on the other side
}  // namespace note_cursor

// Looked for in the flags of each press and move. It sets touch_, which gives the grips a wider
// reach in HitTestHandles.
constexpr pdf::EventFlags kTouch = 0x400;
// These are places in the list of ComputeHandleRects, which starts at the lower left corner and
// runs along the bottom, up the right side and back.
constexpr int kRightGrip = 3, kLeftGrip = 7;  // text on the bare page has only these

// Measures to the piece between the two ends, not to the endless line. From (0, 0) to (10, 0), the
// point (13, 4) gives a part of 1.3, which is cut to 1; the nearest point is then (10, 0) and the
// distance 5.
float DistanceToLine(CJXQ_PointF point, CJXQ_PointF from, CJXQ_PointF to) {
  const CJXQ_PointF along = to - from, off = point - from;
  const float length = along.x * along.x + along.y * along.y;
  // The length is still squared here, which is what the division needs. It is zero if both ends
  // coincide, and the distance is then that to the single point.
  const float part = length > 0 ? std::clamp((off.x * along.x + off.y * along.y) / length, 0.0f, 1.0f) : 0;
  const CJXQ_PointF nearest = from + along * part;
  return std::hypot(point.x - nearest.x, point.y - nearest.y);
}

bool IsOnCalloutLine(const CJXQPDF_Annot& annot, CJXQ_PointF point) {
  constexpr float kReach = 1.5f;
  const std::vector<CJXQ_PointF> line = AnnotGetCalloutLine(annot);
  // Starting at the second point means that an empty line, as notes without a callout have, is
  // never hit.
  for (size_t i = 1; i < line.size(); ++i) {
    if (DistanceToLine(point, line[i - 1], line[i]) <= kReach) return true;
  }
  return false;
}

// Its author may have locked it (ISO 32000-1, table 165).
bool CanBeEdited(const CJXQPDF_Annot& annot) {
  constexpr int kReadOnly = 0x40, kLocked = 0x80, kLockedContents = 0x200;
  // One of these flags is enough: 0x84 may be printed but is locked, so 0x80 remains and the note
  // is refused.
  constexpr int kRefused =
      pdf::kAnnotInvisible | pdf::kAnnotHidden | pdf::kAnnotNoView | kReadOnly | kLocked | kLockedContents;
  return (AnnotGetFlags(annot) & kRefused) == 0;
}

}  // namespace

// Depends on the scale of the view, so it has to be asked anew for each page and not kept.
float Controller::Reach(const Page& page) const {
  return editors::HandleSizes(editors::ViewScale(page)).grab;
}

// ---- What lies under the pointer? ----

bool Controller::IsOnNote(CPDFSDK_Annot& annot, Point point) {
  if (!annot.GetPDFAnnot() || annot.GetType() != "FreeText" || !CanBeEdited(*annot.GetPDFAnnot()))
    return false;
  // An open editor may be ahead of the annotation, which is written only when an event has ended,
  // so the editor is asked first.
  if (Note* const note = FindEditor(&annot)) return HitNote(*note, point).part != NotePart::Nothing;
  // Without an editor the annotation's own entries must do. None is opened here, since this also
  // runs for each note while the pointer merely hovers.
  CJXQ_FloatRect box = AnnotGetInnerRect(*annot.GetPDFAnnot());
  const editors::Margin margin = editors::kFrameMargin + Reach(annot.GetPageView());
  box.Inflate(margin.x, margin.y);
  return box.ContainsPoint(point.x, point.y) || IsOnCalloutLine(*annot.GetPDFAnnot(), point);
}

CPDFSDK_Annot* Controller::FindNoteAt(Page& page, Point point) {
  const auto& annots = page.GetAnnots();
  // Searched from the end, so that the later one of two overlapping notes is found.
  const auto found = std::find_if(annots.rbegin(), annots.rend(),
                                  [&](const auto& annot) { return IsOnNote(*annot, point); });
  return found == annots.rend() ? nullptr : found->get();
}

// Gives each editable note of the page an editor. The result only says that there was a page, not
// that any note was found.
bool Controller::ConvertPageTextBoxes(Page* page) {
  if (!page) return false;
  for (const auto& annot : page->GetAnnots()) {
    const CJXQPDF_Annot* const note = annot->GetPDFAnnot();
    if (note && annot->GetType() == "FreeText" && CanBeEdited(*note)) OpenAnnotEditor(*annot);
  }
  return true;
}

// More than a test: the note that is hit gets an editor if it has none. OnButtonDown relies on
// this for presses with the control key.
Controller::Section* Controller::HitTestSections(Page* page, Point point) {
  CPDFSDK_Annot* const annot = page ? FindNoteAt(*page, point) : nullptr;
  return annot ? OpenAnnotEditor(*annot) : nullptr;
}

void Controller::ComputeHandleRects(const Rect& rect) {
  constexpr float kHalfGrip = 3.29175f, kOutside = 3;
  const Note* const note = GetFocusNote();
  // Divided by the scale to keep the grips equally large on the screen: at a scale of 2, half a
  // grip is about 1.65 units of the page.
  const float half = kHalfGrip / GrabScale();
  const auto around = [half](Point centre) {
    return Rect{centre.x - half, centre.x + half, centre.y - half, centre.y + half};
  };
  // Emptied before the early return below, or a note without a line would inherit the grips of the
  // callout that had the focus before.
  line_grips_ = {};
  Rect frame = rect.Normalized();
  const bool is_callout = note && note->IsCallout();
  // A callout has its grips right on the box; other notes have them 3 units outside.
  if (!is_callout) frame.Inflate(kOutside, kOutside);
  const Point middle = frame.Center();
  const Point places[] = {{frame.left, frame.bottom}, {middle.x, frame.bottom}, {frame.right, frame.bottom},
                          {frame.right, middle.y},    {frame.right, frame.top}, {middle.x, frame.top},
                          {frame.left, frame.top},    {frame.left, middle.y}};
  for (int i = 0; i < editors::kHandleCount; ++i) {
    // A grip that does not exist leaves an empty rectangle instead of a gap, so that the numbers
    // of the others stay the same.
    const bool exists = !note || !note->IsTypewriter() || i == kRightGrip || i == kLeftGrip;
    handle_rects_[i] = exists ? around(places[i]) : Rect{};
  }
  if (!is_callout || AnnotGetCalloutLine(note->GetPDFAnnot()).empty()) return;
  const CalloutGeometry geometry = note->GetCalloutGeometry();
  line_grips_ = {around(geometry.knee), around(geometry.arrow)};
}

int Controller::HitTestHandles(Point point) {
  // The reach for touch follows the scale, about 3.59 units at a scale of 2, while that of the
  // mouse stays at one unit.
  constexpr float kTouchReach = 7.182f, kReach = 1;
  const float reach = touch_ ? kTouchReach / GrabScale() : kReach;
  const auto is_hit = [&](Rect grip) {
    // This must come before the inflating, which would give an empty rectangle an extent and make
    // a missing grip hittable.
    if (grip.IsEmpty()) return false;
    grip.Inflate(reach, reach);
    return grip.ContainsPoint(point.x, point.y);
  };
  // The grips of the line win where they overlap those of the box. The first is the knee and the
  // second the arrow, in the order in which ComputeHandleRects stores them.
  for (int i = 0; i < 2; ++i) {
    if (is_hit(line_grips_[i])) return editors::kKneeGrip + i;
  }
  const auto hit = std::ranges::find_if(handle_rects_, is_hit);
  return hit == handle_rects_.end() ? editors::kNoHandle : static_cast<int>(hit - handle_rects_.begin());
}

// Tests from the most particular part to the least: grip, text, frame, line. The box and the grips
// lie upright and need the point turned back, whereas the turned box and the callout line take it
// as it is on the page.
NoteHit Controller::HitNote(Note& note, Point point) {
  if (note.IsDeleted() || !note.GetPDFPage()) return {};
  const Point upright = UprightPoint(note, point);
  if (&note == focus_) {
    // The rectangles are shared by all notes, so they are worked out again for this one before
    // they are tested.
    ComputeHandleRects(note.GetRect());
    const int grip = HitTestHandles(upright);
    const bool is_in_text = text_editing_ && note.GetRect().ContainsPoint(upright.x, upright.y);
    // While somebody types, a press within the box is meant for the text, even where a grip of the
    // box reaches into it. The grips of the line still count there.
    if (grip >= 0 && (!is_in_text || grip >= editors::kKneeGrip)) return {NotePart::Grip, grip};
  }
  if (note.GetRect().ContainsPoint(upright.x, upright.y)) return {NotePart::Text};
  const editors::Margin margin = editors::kFrameMargin + Reach(*note.GetPageView());
  if (note.GetTurnedBox().Holds(point, margin)) return {NotePart::Frame};
  return {IsOnCalloutLine(note.GetPDFAnnot(), point) ? NotePart::Line : NotePart::Nothing};
}

// ---- The press ----

void Controller::PressNote(Note& note, const NoteHit& hit, Flags flags, Point point) {
  FocusNote(note);
  const Point upright = UprightPoint(note, point);
  // Any part but the text selects the note as a box and ends the typing; the left button may then
  // drag it. A right press on the text takes neither branch, so text_editing_ stays as it was.
  if (hit.part != NotePart::Text) {
    text_editing_ = false;
    note.EndComposition(/*clear_composing=*/true);
    note.SetFlag(section_flag::kBoxSelected, true);
    note.SetFocus(false);
    if (left_button_ && MayEdit()) BeginDrag(note, hit, upright);
  } else if (left_button_) {
    text_editing_ = true;
    note.SetFlag(section_flag::kBoxSelected, false);
    note.OnLButtonDown(upright, flags);
    note.SetFocus(true);
    SetCursor(note_cursor::kText);
  }
  hover_rect_ = note.GetRect();
  note.Repaint();
}

bool Controller::OnButtonDown(Page* page, Flags flags, Point point, bool left_button) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const std::lock_guard lock(GetLock());
  // These outlast the press: moves and the release read them to tell a drag from a click and to
  // know where it began.
  left_button_ = left_button;
  touch_ = (flags & kTouch) != 0;
  down_point_ = point;
  SetCurrentPageView(page);
  if (flags & pdf::kCtrlKey) {
    HitTestSections(page, point);  // so that there is an editor to be marked
    return BaseController::OnButtonDown(page, flags, point, left_button);
  }
  if (multi_select_) {
    // Without an answer the press was not meant for the selection. The mode ends then, and the
    // press goes on as an ordinary one.
    if (const std::optional<bool> answer = PressSelection(page, point)) return *answer;
    SetMultiSelectMode(page, false);
  }
  // The note in focus comes before all others, so that its grips can be taken even where another
  // note lies over them.
  if (Note* const note = GetFocusNote(); note && note->GetPageView() == page) {
    const NoteHit hit = HitNote(*note, point);
    if (hit.part != NotePart::Nothing) {
      PressNote(*note, hit, flags, point);
      return true;
    }
  }
  CPDFSDK_FormFillDoc& document = page->GetSDKDocument();
  // This can lead back to KillFocus() through the handler, so focus_ is looked at only afterwards.
  document.KillFocusAnnot();
  if (focus_) LeaveNote();
  current_page_ = page;

  if (auto* const note = static_cast<Note*>(HitTestSections(page, point))) {
    // An editor without text has hardly any extent. The whole box is where somebody wants to type then.
    const bool is_empty =
        note->GetTotalWords() <= 0 && AnnotGetInnerRect(note->GetPDFAnnot()).ContainsPoint(point.x, point.y);
    PressNote(*note, is_empty ? NoteHit{NotePart::Text} : HitNote(*note, point), flags, point);
    return true;
  }
  const int tool = document.GetEditTool();
  const Rect& page_box = page->PageViewGetPDFPage()->GetBBox();
  // From here on a press can only begin a new note, which takes the left button, permission to
  // edit and a point on the page.
  if (!left_button || !MayEdit() || !page_box.ContainsPoint(point.x, point.y)) return false;
  // Typewriter text begins with the press. Boxes and callouts wait for the release, as the drag is
  // still to give their extent.
  if (tool == kTypewriter) return CreateAndFocusSectionAt(page, point);
  if (tool != kTextBox && tool != kCallout) return false;
  is_creating_ = true;
  band_ = {};
  anchor_ = point;
  return true;
}

bool Controller::OnLButtonDblClk(Page* page, Flags flags, Point point) {
  const std::lock_guard lock(GetLock());
  Note* const note = GetFocusNote();
  if (!note || note->GetPageView() != page || !note->GetTurnedBox().Holds(point)) return false;
  if (text_editing_) return BaseController::OnLButtonDblClk(page, flags, point);
  // The release after the first click has cleared this, and without it PressNote would not begin
  // the typing.
  left_button_ = true;
  PressNote(*note, {NotePart::Text}, flags, point);
  return true;
}

// ---- Moving, and the release ----

bool Controller::OnMouseMove(Page* page, Flags flags, Point point) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const std::lock_guard lock(GetLock());
  touch_ = (flags & kTouch) != 0;
  if (multi_select_) return BaseController::OnMouseMove(page, flags, point);
  if (is_creating_) {
    if (page != current_page_) return false;
    const Rect before = band_;
    anchor_ = point;
    if (page->GetSDKDocument().GetEditTool() == kCallout) {
      ShowNewCallout(*page);
      return true;
    }
    // Normalized, so that one may draw in any direction: a press at (100, 50) and a move to (40,
    // 80) give 40 to 100 across and 50 to 80 upwards.
    band_ = Rect{down_point_.x, point.x, down_point_.y, point.y}.Normalized();
    Rect area = band_;
    // The former band is repainted as well, or a shrinking one would leave its old edge behind. An
    // empty one is left out because it would stretch the area towards the origin.
    area.Union(before.IsEmpty() ? band_ : before);
    RepaintPageArea(page, area, 0);
    return true;
  }
  if (Note* const note = GetFocusNote(); note && note->GetPageView() == page) {
    // The drag works in the upright frame of the note, so the point is turned back before StepDrag
    // gets it.
    const Point upright = UprightPoint(*note, point);
    if (note_drag_) {
      StepDrag(upright);
      return true;
    }
    if (text_editing_ && left_button_) {
      note->OnMouseMove(SelectionEnd(*note, point), flags, /*is_dragging_box=*/false,
                        /*is_button_down=*/true);
      note->Repaint();
      return true;
    }
  }
  SetHoverCursor(*page, point);
  return true;
}

bool Controller::OnLButtonUp(Page* page, Flags flags, Point point) {
  if (!page) return true;
  const std::lock_guard lock(GetLock());
  if (multi_select_) {
    const bool used = BaseController::OnLButtonUp(page, flags, point);
    // The base class has finished with the marked notes by now, so each can write its changes into
    // its annotation.
    for (Section* const section : CollectMarkedSections(page))
      section->StoreChanges(Section::ChangedBy::Event);
    return used;
  }
  left_button_ = false;
  if (Note* const note = GetFocusNote(); note && note_drag_) {
    // Who fills in a form clicks close beside the last answer to write the next one.
    constexpr float kOnFrame = 3;
    Rect frame = note->GetRect().Normalized();
    frame.Inflate(kOnFrame, kOnFrame);
    const Point pressed = UprightPoint(*note, down_point_);
    // With the typewriter a click in the margin begins new text instead of ending a drag. If the
    // box ends at 200, the frame reaches to 203: a click at 205 begins the next text, one at 202
    // does not.
    const bool begins_next = IsClick(page, point) && page->GetSDKDocument().GetEditTool() == kTypewriter &&
                             !note->IsCallout() && !frame.ContainsPoint(pressed.x, pressed.y);
    // Ending at the pressed point keeps the small shake of a click from moving the old note.
    FinishDrag(begins_next ? pressed : UprightPoint(*note, point));
    if (begins_next) {
      LeaveNote();
      CreateAndFocusSectionAt(page, down_point_);
    }
  } else if (std::exchange(is_creating_, false) && page == current_page_) {
    const bool is_click = IsClick(page, point);
    // A click may have drawn a tiny band. Emptied, it makes the new note begin at the pressed
    // point further down.
    if (is_click) band_ = {};
    // A click gives no distance for the callout's box, so one is derived from the page's rotation,
    // whose quarter turns are kept within 0 to 3.
    anchor_ = is_click ? pdf::OffsetCalloutAnchor(down_point_, page->PageViewGetPDFPage()->GetRotation() & 3)
                       : point;
    // A box over the pressed point would hide what the callout is to show, so the anchor is moved
    // away as for a click.
    if (NewCalloutBox(*page).ContainsPoint(down_point_.x, down_point_.y))
      anchor_ = pdf::OffsetCalloutAnchor(down_point_, page->PageViewGetPDFPage()->GetRotation() & 3);
    HideDrag();
    CreateAndFocusSectionAt(page, band_.IsEmpty() ? down_point_ : point);
  }
  // Cleared last, since the choice of the starting point above still reads the band.
  band_ = {};
  anchor_ = {-1, -1};
  return true;
}

// ---- Cursors ----

void Controller::SetGripCursor(const Note& note, int grip) {
  if (grip == editors::kTipGrip) return SetCursor(note_cursor::kMove);
  const float view_angle = 360 - note.GetPageView()->PageViewGetRotationDegrees();
  if (grip == editors::kKneeGrip) {
    const CalloutGeometry geometry = note.GetCalloutGeometry();
    const bool is_beside =
        geometry.knee.x < geometry.text_box.left || geometry.knee.x > geometry.text_box.right;
    // Half turns do not matter: with an unturned view, a note at 180 degrees leaves 0 and counts
    // as upright, while one at 90 leaves 90 and counts as turned.
    const bool is_turned = std::abs(std::remainder(note.GetAngle() + view_angle, 180.0f)) > 45;
    // Beside an upright box the knee gets kKneeAcross, above or below it kKneeAlong. A quarter
    // turn swaps the two.
    return SetCursor(is_beside == is_turned ? note_cursor::kKneeAlong : note_cursor::kKneeAcross);
  }
  const int shown = editors::RotateHandleIndex(note.GetAngle(), view_angle, grip);
  // Opposite grips are four apart and share a cursor: 1 and 5 both give 249.
  SetCursor(note_cursor::kResize[static_cast<size_t>(shown) % note_cursor::kResize.size()]);
}

// Asks in the same order as a press does, the note in focus first, so that the cursor tells what a
// press would take hold of.
void Controller::SetHoverCursor(Page& page, Point point) {
  if (Note* const note = GetFocusNote(); note && note->GetPageView() == &page) {
    const NoteHit hit = HitNote(*note, point);
    if (hit.part == NotePart::Grip) return SetGripCursor(*note, hit.grip);
    if (hit.part != NotePart::Nothing)
      return SetCursor(hit.part == NotePart::Text ? note_cursor::kText : note_cursor::kMove);
  }
  if (const CPDFSDK_Annot* const annot = FindNoteAt(page, point)) {
    // FindNoteAt also accepts the margin and the callout line, so the box is tested again: only
    // within it does a press begin typing.
    const CJXQ_FloatRect box = AnnotGetInnerRect(*annot->GetPDFAnnot());
    if (box.ContainsPoint(point.x, point.y)) return SetCursor(note_cursor::kText);
    // In fill-in mode the cursor stays as it was here, and the return keeps the tool's cursor from
    // replacing it.
    if (!page.GetSDKDocument().IsFillInMode()) SetCursor(note_cursor::kMove);
    return;
  }
  const int tool = page.GetSDKDocument().GetEditTool();
  const bool is_on_page = page.PageViewGetPDFPage()->GetBBox().ContainsPoint(point.x, point.y);
  constexpr int kPageTextTool = 4;
  // The page text tool is tested before the range, so it keeps its own cursor whatever the numbers
  // of the other tools are.
  SetCursor(!is_on_page                               ? note_cursor::kArrow
            : tool == kPageTextTool                   ? note_cursor::kNewText
            : tool >= kTextBox && tool <= kTypewriter ? note_cursor::kNewNote
                                                      : note_cursor::kArrow);
}
