// Handles the pointer: presses, drags, and hovering.

#include "editors/manager/edit_manager.h"
#include "editors/manager/page_hit.h"
#include "editors/manager/page_session.h"
#include "editors/section/controller/text_of_cell.h"
#include "pdf/interaction/pointer_event.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

using editors::Band;
using editors::DragKind;
using editors::EditScope;
using editors::HitOn;
using editors::Kind;
using editors::NoRefresh;
using editors::PageHit;
using editors::Part;
using editors::Phase;
using editors::TableZone;
namespace handle_flag = editors::handle_flag;

namespace {

using Handle = CJXQPDF_EditHandle;

// A null handle and a handle without an owner both give false.
bool IsContentOfTable(const Handle* handle) {
  const Handle* const owner = handle ? handle->GetOwner() : nullptr;
  return owner && owner->IsTableHandle();
}

// A table maps to itself and content of a cell to the table that owns it; null and everything else
// give null. The press handlers begin a selection rectangle only where this finds a table.
Handle* TableOf(Handle* handle) {
  if (!handle || handle->IsTableHandle()) return handle;
  return IsContentOfTable(handle) ? handle->GetOwner() : nullptr;
}

// Compares edge by edge and stops at the first that differs. The tolerance is tiny: from 16
// upwards, neighbouring float values already lie further apart than 1e-6, so there any change at
// all counts. An edge that is not a number also counts as different, because both comparisons
// fail.
bool DiffersByMuch(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kSameEdge = 1e-6f;
  const auto differ = [](float x, float y) { return !(x - y < kSameEdge && y - x < kSameEdge); };
  return differ(a.left, b.left) || differ(a.right, b.right) || differ(a.bottom, b.bottom) ||
         differ(a.top, b.top);
}

bool IsControlHeld(pdf::EventFlags flags) { return CJXQ_SystemHandler::IsCtrlKeyDown(flags); }
bool IsShiftHeld(pdf::EventFlags flags) { return CJXQ_SystemHandler::IsShiftKeyDown(flags); }

// A page may begin with a white rectangle.
bool IsGroundOfPage(const Handle* handle) {
  // Both sides must exceed the share, and the position is not looked at. On a page of 600 by 800,
  // a path of 590 by 790 is the ground, while one of 590 by 700 is not, since 700 is below 720.
  constexpr float kMost = 0.9f;
  if (!handle || !handle->IsPathHandle()) return false;
  const CJXQ_FloatRect rect = handle->GetObjectRect(), page = handle->GetPDFPage()->GetBBox();
  return rect.Width() > kMost * page.Width() && rect.Height() > kMost * page.Height();
}

// Whether a press on the frame of the text is for the text, although the handle lies there: a panel behind
// it, or a table.
bool GivesWayTo(const Handle* text, const Handle& handle) {
  // A text never gives way to another text, nor to anything on another page.
  if (!text || !text->IsTextHandle() || text->page != handle.page || handle.IsTextHandle()) return false;
  // The box is built from the rectangle that is not expanded, together with the rotation, so a
  // turned text is compared by the area it covers on the page.
  const editors::TurnedBox box(text->GetObjectRect(/*expand=*/false), text->GetRotation(),
                               *text->GetPDFPage());
  // A table gives way without any test of overlap; other objects must overlap the text.
  return handle.IsTableHandle() || handle.GetBoundingRect().Overlaps(box.OnPage());
}

// The tool belongs to the document, so a change made through one page holds for its other pages
// too.
int ToolOf(const CPDFSDK_ViewPage& page) { return page.GetSDKDocument().GetEditTool(); }

}  // namespace

// ---- What lies under the pointer ----

// Whether the tool for paths ignores what is under the pointer. It accepts only paths, and the grips of the
// edited one.
bool CJXQPDF_EditManager::IsPointerBlocked(const CPDFSDK_ViewPage& page, const Handle* handle,
                                           CJXQ_PointF point) const {
  // With any other tool nothing is blocked, so callers can ask without checking the tool first.
  if (!editors::IsPathTool(page)) return false;
  Handle* const focus = GetFocusHandle();
  // The grips are tested before the handle under the pointer, because a grip can lie over another
  // object or over empty page, and both would be refused below.
  if (focus && focus->IsPathHandle()) {
    const Part part = HitOn(*this, focus, point, /*over_other=*/true).part;
    if (part == Part::ResizeGrip || part == Part::RotateGrip) return false;
  }
  // Empty page is blocked as well: with this tool a press there starts no selection rectangle and
  // leaves the focus alone.
  return !handle || !handle->IsPathHandle();
}

// Prefers the frame and the borders of a table to the contents of its cells.
CJXQPDF_EditManager::Handle* CJXQPDF_EditManager::HitHandleForTool(CPDFSDK_ViewPage& page,
                                                                   CJXQ_PointF point) const {
  Handle* const table = registry_.HitTestTables(&page, point);
  IJXQPDF_EditorBase* const tables = GetEditorOf(table);
  if (tables && (tables->HitTableBorder(table, point) || tables->HitMoveArea(table, point))) return table;
  Handle* const handle = registry_.HitTest(&page, point);
  // The table is the fallback, so a point in a cell where no other handle is hit still finds the
  // table.
  return handle ? handle : table;
}

// ---- What a press starts ----

bool CJXQPDF_EditManager::BeginTableZone(Handle& handle, IJXQPDF_EditorBase& editor, CJXQ_PointF point) {
  // The caller discards the result: a press on a zone counts as started even if the editor inserts
  // or selects nothing.
  const PageHit hit = HitOn(*this, &handle, point);
  switch (hit.zone) {
    case TableZone::BottomTab:
      return editor.InsertTableLine(&handle, point, /*rows=*/true, /*first=*/true);
    case TableZone::RightTab:
      return editor.InsertTableLine(&handle, point, /*rows=*/false, /*first=*/false);
    case TableZone::RowStart:
    case TableZone::RowEnd:
      // Set before the line is inserted, and only for the row and column ends; the two tabs insert
      // a line without setting it.
      is_table_line_pressed_ = true;
      return editor.InsertTableLine(&handle, point, /*rows=*/true, hit.zone == TableZone::RowStart);
    case TableZone::ColumnStart:
    case TableZone::ColumnEnd:
      is_table_line_pressed_ = true;
      return editor.InsertTableLine(&handle, point, /*rows=*/false, hit.zone == TableZone::ColumnStart);
    case TableZone::RowHeader:
    case TableZone::ColumnHeader:
      return true;  // the selection rectangle that begins now selects the row or column
    case TableZone::RowSelector:
    case TableZone::ColumnSelector:
      return editor.SelectTableZone(&handle, hit.zone, hit.index, /*extend=*/false);
  }
  return false;
}

// Finds the part of the handle that was hit, sets the kind of drag and tells the editor of the
// press. The result steers the callers: PressFocus passes a press that has not started on to what
// lies under the pointer, and PressHandle answers one on a table by placing the caret. With
// neither field set, the press is not for this handle.
CJXQPDF_EditManager::Started CJXQPDF_EditManager::BeginTracking(CPDFSDK_ViewPage& page, Handle& handle,
                                                                pdf::EventFlags flags, CJXQ_PointF point,
                                                                bool notify, Handle* other) {
  PageHit hit = HitOn(*this, &handle, point, /*over_other=*/other && other != &handle);
  IJXQPDF_EditorBase* const editor = GetEditorOf(&handle);
  // The end of a click beside a text leads here once more, as a press for typing: the button is up, and
  // nothing is dragged.
  const bool was_click = notify && !button_down_;
  // Returning nothing as started makes PressHandle place the caret in the table, instead of taking
  // hold of the border that was clicked.
  if (was_click && handle.IsTableHandle()) return {};
  // The point may lie on the frame or a grip, or beside the text altogether. Treated as inside, it
  // reaches the editor as an ordinary press, and with the button up no move begins.
  if (was_click) hit.part = Part::Inside;
  if (!hit || !editor) return {};
  // The grips of the selected object cover another's text, but its frame and cells don't.
  const bool gives_way =
      hit.part == Part::Frame || hit.part == Part::TableBorder || hit.part == Part::TableCell;
  // Giving up here lets PressFocus return false, so the press goes on to the other handle, whose
  // line of text is under the point.
  if (other && other != &handle && gives_way && GetEditorOf(other)->HitLine(other, point) > 0) return {};
  // Without the right to modify, the press still selects and marks the handle, but no drag kind is
  // set, so later movements change nothing.
  const bool may_drag = MayModify();
  // Track reads both values on each later movement, and FinishTracking resets them.
  const auto drag = [&](DragKind kind) {
    drag_ = kind;
    drag_index_ = hit.index;
  };
  switch (hit.part) {
    case Part::None:
      return {};
    case Part::ResizeGrip:
      SetFlagBits(handle.flags, handle_flag::kActive);
      if (!may_drag) break;
      drag(DragKind::Resize);
      editor->BeginTrack(&handle);
      editor->TrackResize(&handle, point, hit.index, Phase::Press, /*keep_ratio=*/false);
      editor->SetEditing(&handle, false);
      break;
    case Part::ControlPoint:
      if (!may_drag) break;
      drag(DragKind::ControlPoint);
      editor->BeginTrack(&handle);
      editor->TrackControlPoint(&handle, point, hit.index, Phase::Press);
      break;
    case Part::Frame: {
      // A click with Shift will select from the caret of a text in use, but only once the button comes up.
      const bool keeps_caret = IsShiftHeld(flags) && !handle.Has(handle_flag::kActive);
      SetFlagBits(handle.flags, handle_flag::kActive);
      // The secondary button doesn't set button_down_, so a press with it selects by the frame
      // without beginning a move.
      if (button_down_ && may_drag) drag(DragKind::Move);
      editor->TrackMove(&page, &handle, point, Phase::Press, /*snaps=*/true);
      editor->BeginTrack(&handle);
      // The keys are withheld, so Shift on the frame isn't taken for a selection of text at the
      // moment of the press.
      if (notify && !keeps_caret) editor->OnPointerDownInObject(&handle, /*flags=*/0, point);
      editor->SetEditing(&handle, false);
      break;
    }
    case Part::RotateGrip:
      SetFlagBits(handle.flags, handle_flag::kActive);
      // Handled but not started: PressFocus neither drops the focus nor keeps the press, which
      // then goes on to what lies below.
      if (!editor->CanRotate()) return {.handled = true};
      if (!may_drag) break;
      drag(DragKind::Rotate);
      editor->TrackRotate(&handle, point, handle.GetBoundingRect(), Phase::Press, /*free=*/false);
      editor->SetEditing(&handle, false);
      break;
    case Part::TableBorder:
      if (!may_drag) break;
      // Track needs this border for every later step, as the pointer may leave it while dragging.
      table_border_ = hit.border;
      drag(DragKind::TableBorder);
      editor->TrackTableBorder(&handle, point, table_border_, Phase::Press, false);
      editor->ResetTableSelection(&handle);
      break;
    case Part::TableZone:
      ClearFlagBits(handle.flags, handle_flag::kActive);  // only a part of the table is selected now
      BeginTableZone(handle, *editor, point);
      break;
    case Part::TableCell:
      ClearFlagBits(handle.flags, handle_flag::kActive);
      editor->ResetTableSelection(&handle);
      editor->SelectTableCell(&handle, hit.cell);
      band_ = Band::Cells;
      break;
    case Part::Inside: {
      ClearFlagBits(handle.flags, handle_flag::kActive);
      bool has_text_input = editor->HasTextInput();
      if (handle.IsMixedHandle()) {
        // A selection can be dragged by the frames of its members, and by any part of a member that is not
        // text.
        bool is_held = false;
        // One member that holds the point is enough, so the search ends with the first.
        for (const auto& member : static_cast<CJXQPDF_MixedEditHandle&>(handle).GetMembers()) {
          IJXQPDF_EditorBase* const of_member = GetEditorOf(member.get());
          if (!of_member) continue;
          is_held = of_member->HitMoveArea(member.get(), point) ||
                    (of_member->HitTestObject(member.get(), point) && !of_member->HasTextInput());
          if (is_held) break;
        }
        // The point is over the text of a member or in a gap between members. The selection
        // declines the press, so that the object below can take it.
        if (!is_held && has_text_input) return {};
        // From here the flag only decides whether a move may begin. A held member clears it, even
        // if the selection as a whole takes text; otherwise it is set and no move begins.
        has_text_input = !is_held;
      }
      // A text counts as started by the press alone. Other objects start only through the move
      // below, so a table whose editor takes text stays not started, and PressHandle then places
      // the caret in it.
      bool started = handle.IsTextHandle();
      if (!has_text_input && button_down_) {
        started = true;
        if (may_drag) drag(DragKind::Move);
        editor->TrackMove(&page, &handle, point, Phase::Press, /*snaps=*/true);
      }
      editor->BeginTrack(&handle);
      if (notify) editor->OnPointerDownInObject(&handle, flags, point);
      return {.handled = true, .started = started};
    }
  }
  return {.handled = true, .started = true};
}

bool CJXQPDF_EditManager::MakeTextAt(CPDFSDK_ViewPage& page, CJXQ_PointF point) {
  // The old focus goes first, and then the new texts left on the page, so that the text made here
  // is the only new one. This happens even if no text can be made afterwards.
  DropFocus(&page, /*keep_hover=*/false);
  registry_.DiscardNewTextHandles(&page);
  IJXQPDF_EditorBase* const editor = GetEditorByKind(Kind::Text);
  const auto text = editor && MayModify() ? editor->CreateTextBlockAt(page, point) : nullptr;
  if (!text) return false;
  // The mark lets DiscardNewTextHandles find this text later, and keeps FocusHandleAt from adding
  // it to a selection.
  SetFlagBits(text->flags, handle_flag::kNewText);
  // One above the highest layer in use, so the new text lies on top: with 7 as the highest, it
  // gets 8.
  text->SetLayer(layer_order_.HighestLayer(&page) + 1);
  // The focus is set only once the handle has been added; if that fails, the page is left without
  // a focus.
  if (!layer_order_.AddAndSort(text)) return false;
  SetFocusHandle(text.get());
  return true;
}

// Settles the press in a fixed order: the tool, then Ctrl and Shift, then the focus, and last the
// handle under the pointer or a selection rectangle. Each step either ends the press or leaves it
// to the next.
bool CJXQPDF_EditManager::OnPointerDown(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point) {
  // An answer given here ends the event before any state has changed. Past this line the page is
  // dereferenced, so a null page must not get through.
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  OpenPage(*page);
  session_->OpenStampAt(*page, point);
  // Ends a press whose release never arrived. It must run before the fields below are set, since
  // it clears button_down_ and ends the selection rectangle on the page of the previous press.
  FinishTracking(page, point, flags);
  caret_.HideCaret(*this);
  press_page_ = last_page_ = page;
  press_point_ = last_point_ = point;
  button_down_ = true;

  Handle* under = registry_.HitTest(page, point);
  if (IsPointerBlocked(*page, under, point) || ToolOf(*page) == editors::tool::kSwallow) return true;
  const bool adds = IsControlHeld(flags);
  // Ends a text tool that PressHandle switched on for a table. If the press lands in the table
  // again, PressHandle switches it on anew, so typing there goes on from one click to the next.
  if (!was_tool_changed_ && ToolOf(*page) == editors::tool::kText && !adds) {
    page->GetSDKDocument().SetEditTool(editors::tool::kNone);
    // The press must still count as held after the change of tool, because BeginTracking begins no
    // move without it.
    button_down_ = true;
    Handle* const focus = GetFocusHandle();
    if (IJXQPDF_EditorBase* const editor = GetEditorOf(focus)) editor->DeselectHandle(focus, false);
    SetFocusHandle(nullptr);
  }
  // With this tool, a press that meets neither words nor any part of the focus makes a new text.
  // The inside of an empty box to tick doesn't count as words, even within a table.
  if (ToolOf(*page) == editors::tool::kText && !adds) {
    // A box to tick may stand between the words of a row.
    const bool is_on_words = ((under && (under->IsTextHandle() || under->IsTableHandle())) ||
                              registry_.HitTestTables(page, point)) &&
                             !editors::IsInEmptyTickBox(*page->PageViewGetPDFPage(), point);
    Handle* const focus = GetFocusHandle();
    const bool is_on_focus = focus && focus->page == page && HitOn(*this, focus, point);
    if (!is_on_words && !is_on_focus) return MakeTextAt(*page, point);
  }

  if (!editors::IsPathTool(*page)) {
    if (adds) return FocusHandleAt(*page, point);
    if (IsShiftHeld(flags) && IsGroundOfPage(under)) under = nullptr;  // nobody means to add that
    // Shift adds to the selection, with three exceptions: on a resize grip it keeps the ratio of
    // the drag, in the focused text it selects letters, and on the frame of that text it is meant
    // for the text rather than a panel or table there.
    if (IsShiftHeld(flags) && under) {
      Handle* const focus = GetFocusHandle();
      const auto is_on = [&](Part part, Handle* handle) {
        return HitOn(*this, handle, point, /*over_other=*/true).part == part;
      };
      if (!is_on(Part::ResizeGrip, under) && !is_on(Part::ResizeGrip, focus) &&
          !(under == focus && under->IsTextHandle()) &&
          !(GivesWayTo(focus, *under) && is_on(Part::Frame, focus)))
        return FocusHandleAt(*page, point);
    }
  }
  CJXQ_FloatRect text_rect;
  std::shared_ptr<Handle> text;
  if (Handle* const focus = GetFocusHandle()) {
    // A focus on another page can't take this press, so it is dropped there and the press goes on
    // as if there had been none.
    if (focus->page != page) {
      DropFocus(focus->page, /*keep_hover=*/false);
    } else {
      if (focus->IsTextHandle()) {
        // The text and its area are remembered now, because the calls that follow may drop the
        // focus and change the size of the text.
        text = focus->shared_from_this();
        text_rect = focus->GetBoundingRect();
      }
      if (PressFocus(*page, focus, under, flags, point)) return true;
    }
  }
  // Neither the focus nor another object took the press, so it begins a selection rectangle on the
  // page.
  if (!under) {
    BeginBand(point);
    return true;
  }
  DeselectAllOnPage(page);
  if (text) {
    CJXQ_FloatRect area = text->GetBoundingRect();
    if (DiffersByMuch(area, text_rect)) {
      // Both the old and the new area need repainting. If the text shrinks from 100–200 to
      // 100–180, the strip between 180 and 200 would otherwise keep stale letters.
      area.UnionNonEmpty(text_rect);
      InvalidateArea(text->page, area);
    }
  }
  return PressHandle(*page, *under, flags, point, /*primary=*/true);
}

// Returns whether the focus has handled the press.
bool CJXQPDF_EditManager::PressFocus(CPDFSDK_ViewPage& page, Handle* focus, Handle* under,
                                     pdf::EventFlags flags, CJXQ_PointF point) {
  // Dropping the focus may release the last other reference, and the handle is still used after
  // that.
  const auto keep = focus->shared_from_this();
  const auto* const selection =
      focus->IsMixedHandle() ? static_cast<const CJXQPDF_MixedEditHandle*>(focus) : nullptr;
  // A member of the selection is no rival to it; otherwise text within a member could take the
  // press away from the whole selection.
  Handle* const other = selection && selection->HasMember(under) ? nullptr : under;
  const Started started = BeginTracking(page, *focus, flags, point, /*notify=*/true, other);
  if (!started.handled && !under) {
    Handle* const table = TableOf(focus);
    // The hover stays if the pointer is still within the table that had the focus.
    DropFocus(&page, /*keep_hover=*/table && table->HitTest(point).inside);
  }
  if (!started.started) return false;
  UpdateCursor(page, focus, point, flags);
  if (TableOf(focus)) BeginBand(point);
  RefreshPageFrames(&page);
  return true;
}

// Selects a handle and gives it the focus. A secondary press passes primary as false: the editor
// isn't told of a press in the object, and neither the tool nor the selection rectangle is
// touched.
bool CJXQPDF_EditManager::PressHandle(CPDFSDK_ViewPage& page, Handle& handle, pdf::EventFlags flags,
                                      CJXQ_PointF point, bool primary) {
  const auto keep = handle.shared_from_this();
  if (handle.Has(handle_flag::kNewText)) {
    SetFocusHandle(nullptr);
    return true;
  }
  // Must follow the check above, which has already dealt with the case that the pressed handle is
  // itself a new text.
  registry_.DiscardNewTextHandles(&page);
  IJXQPDF_EditorBase* const editor = GetEditorOf(&handle);
  if (!editor || !CanEditHandle(&handle)) return true;
  // The function limits the guard to this one call, so refreshing works again for the steps after
  // it.
  const bool is_selected = [&] {
    const NoRefresh no_refresh(*this);
    return editor->SelectHandle(&handle, true);
  }();
  // OnPointerDown has already set button_down_, so a refused selection has to end the press, or
  // later movements would count as a drag.
  if (!is_selected) {
    FinishTracking(&page, point, flags);
    SetFocusHandle(nullptr);
    return false;
  }
  const Started started = BeginTracking(page, handle, flags, point, /*notify=*/primary);
  UpdateCursor(page, &handle, point, flags);
  // The caret is hidden while the focus changes hands and shown once the handle has it.
  editor->SetCaretVisible(&handle, false);
  SetFocusHandle(&handle);
  editor->SetCaretVisible(&handle, true);
  if (!primary) return true;
  if (!started.started && handle.IsTableHandle()) {
    // Read before the tool is set, since afterwards it would be true in every case.
    const bool was_text_tool = ToolOf(page) == editors::tool::kText;
    page.GetSDKDocument().SetEditTool(editors::tool::kText);
    // The user has not chosen this tool. It ends with the next press outside of the table.
    was_tool_changed_ = was_text_tool;
    editor->PlaceCaretInTable(&handle, point);
  }
  if (TableOf(&handle)) BeginBand(point);
  return true;
}

// ---- Following the pointer ----

void CJXQPDF_EditManager::Track(CPDFSDK_ViewPage& page, CJXQ_PointF point, pdf::EventFlags flags,
                                Phase phase) {
  // Sends one step of the current drag to the editor of the focus, for both movement and release.
  // Without a focus or an editor nothing happens.
  Handle* const focus = GetFocusHandle();
  IJXQPDF_EditorBase* const editor = GetEditorOf(focus);
  if (!editor) return;
  switch (drag_) {
    // Selecting text has no drag kind: OnPointerMove sends that to the editor itself.
    case DragKind::None:
      break;
    case DragKind::Move:
      editor->TrackMove(&page, focus, point, phase, /*snaps=*/true);
      break;
    case DragKind::Rotate:
      editor->TrackRotate(focus, point, focus->GetBoundingRect(), phase, /*free=*/false);
      break;
    case DragKind::Resize:
      // Points of another page have other coordinates.
      if (phase == Phase::Drag && &page != focus->page) break;
      // The ratio is kept only while dragging with Shift; the release passes false whatever the
      // keys are.
      editor->TrackResize(focus, point, drag_index_, phase, phase == Phase::Drag && IsShiftHeld(flags));
      break;
    case DragKind::ControlPoint:
      editor->TrackControlPoint(focus, point, drag_index_, phase);
      break;
    case DragKind::TableBorder:
      editor->TrackTableBorder(focus, point, table_border_, phase, false);
      break;
  }
}

bool CJXQPDF_EditManager::OnPointerMove(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point) {
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  OpenPage(*page);
  last_page_ = page;
  last_point_ = point;
  keeps_boxes_ = !button_down_;
  if (const Handle* const hover = GetHoverHandle(); hover && hover->page != page)
    ClearHover(/*refresh=*/true);
  // While a selection rectangle takes the movement, neither the focus nor the hover sees it.
  if (TrackBand(*page, point, flags)) return true;

  const auto keep = focus_.lock();
  Handle* const focus = keep.get();
  if (IJXQPDF_EditorBase* const editor = GetEditorOf(focus)) {
    if (button_down_) {
      if (drag_ == DragKind::None) {
        // A text is selected as far as its last letter by a pointer that leaves it in one leap.
        if (editor->HitTestObject(focus, point) || (focus->IsTextHandle() && page == focus->page))
          editor->OnPointerDragInObject(focus, point, flags, /*moving=*/false, /*pressed=*/true);
      } else {
        Track(*page, point, flags, Phase::Drag);
        // The object is being moved over a page that is not its own, and that page has to be
        // repainted too.
        if (drag_ == DragKind::Move && page != focus->page) InvalidateArea(page, {});
      }
    }
    if (page == focus->page) {
      UpdateCursor(*page, focus, point, flags);
    } else if (!SetToolCursor(*page)) {
      SetCursor(0);
    }
    // While the button is down no part is looked up, so a grip that the pointer passes over during
    // a drag has no effect below.
    const Part part = button_down_ ? Part::None : HitOn(*this, focus, point, /*over_other=*/true).part;
    const bool is_on_grip = part == Part::RotateGrip || (part == Part::ResizeGrip && !focus->IsTableHandle());
    const bool is_dragging = button_down_ && drag_ != DragKind::None && drag_ != DragKind::ControlPoint;
    // During a drag, or over a grip of the focus, nothing beneath may light up. Dragging a control
    // point and the resize grips of a table are left out, so hovering goes on there.
    if (is_dragging || (page == focus->page && is_on_grip)) {
      ClearHover(/*refresh=*/false);
      return true;
    }
  }
  Hover(*page, flags, point);
  return true;
}

void CJXQPDF_EditManager::Hover(CPDFSDK_ViewPage& page, pdf::EventFlags flags, CJXQ_PointF point) {
  Handle* const handle = registry_.HitTest(&page, point);
  if (IsPointerBlocked(page, handle, point)) {
    ClearHover(/*refresh=*/false);
    SetToolCursor(page);
    return;
  }
  Handle* const focus = GetFocusHandle();
  const bool inserts_text = ToolOf(page) == editors::tool::kText;
  const bool takes_text =
      handle && (handle->IsTextHandle() || handle->IsTableHandle() || IsContentOfTable(handle));
  // The text tool ignores images and paths unless the focus is content of a table.
  if (handle && (!inserts_text || takes_text || IsContentOfTable(focus))) {
    // Only a change of handle redraws the frames; movement within the same one just updates the
    // cursor.
    if (handle != GetHoverHandle()) {
      ClearHover(/*refresh=*/false);
      // A weak reference, so hovering doesn't keep a removed object alive.
      hover_ = handle->weak_from_this();
      if (handle != focus) SetFlagBits(handle->flags, handle_flag::kHover);
      if (handle->IsImageHandle() && handle != focus) PostHoverFrame(page, handle->GetObjectRect());
      RefreshPageFrames(&page);
    }
    // With a selection on this page, the cursor is chosen for the whole selection rather than the
    // single object.
    const bool is_selection = multi_selection_->IsValid() && multi_selection_->page == &page;
    UpdateCursor(page, is_selection ? multi_selection_.get() : handle, point, flags);
    return;
  }
  // Asked before the hover is cleared, since afterwards nothing would show that a frame has to go.
  if (GetHoverHandle()) RefreshPageFrames(&page);
  ClearHover(/*refresh=*/false);
  constexpr int kTextInsertionCursor = 231;
  IJXQPDF_EditorBase* const editor = GetEditorOf(focus);
  if (inserts_text && was_tool_changed_) {
    if (!editor || !editor->HitTestObject(focus, point)) SetCursor(kTextInsertionCursor);
  } else if (!SetToolCursor(page) && !focus) {
    SetCursor(0);
  }
}

// ---- The end of a press ----

bool CJXQPDF_EditManager::FinishTracking(CPDFSDK_ViewPage* page, CJXQ_PointF point, pdf::EventFlags flags) {
  // Cleared before the page is checked, so a release without a page still ends the press.
  button_down_ = false;
  if (!page) return false;
  const auto keep = focus_.lock();
  if (keep && GetEditorOf(keep.get())) {
    Track(*page, point, flags, Phase::Release);
    // Read before the reset, as drag_ is already None by the time the cursor is updated.
    const bool was_dragged = drag_ != DragKind::None;
    drag_ = DragKind::None;
    if (was_dragged) UpdateCursor(*page, GetFocusHandle(), point, flags);
  }
  // Repeated outside of the block for a press whose focus has gone or has no editor.
  drag_ = DragKind::None;
  drag_index_ = -1;
  PostTrackingEnded();
  // The rectangle belongs to the page of the press, even if the button comes up over another.
  EndBand(press_page_);
  return true;
}

// Returns what is typed into after the click that ends now:
//   a handle  the text that is level with it, or the table whose border it has hit
//   null      none, since all texts near it lie behind a border: the focus is dropped
//   nothing   it was a drag, or what the press has done stays
std::optional<CJXQPDF_EditManager::Handle*> CJXQPDF_EditManager::FindClicked(CPDFSDK_ViewPage& page,
                                                                             CJXQ_PointF release) const {
  constexpr float kReach = 10;
  // A release on another page, or too far from the press, ends a drag and not a click.
  if (&page != press_page_ || !pdf::IsClick(press_point_, release, GetViewScale())) return {};
  Handle* const focus = GetFocusHandle();
  if (drag_ == DragKind::TableBorder) return focus;
  const bool is_on_frame = drag_ != DragKind::None && focus && focus->IsTextHandle();
  // The search goes on only for a click on the frame or a grip of the focused text, on empty page,
  // or on the ground of the page.
  if (!is_on_frame && band_ != Band::Page && !IsGroundOfPage(focus)) return {};

  // The frame and the grips of a text reach over those around: the one that is level with the click is meant.
  const CPDFSDK_Annot* const field = page.GetAnnotAtPoint(press_point_);
  std::optional<Handle*> nearest;
  float least = kReach;
  for (const auto& handle : registry_.GetPageHandles(&page)) {
    if (!handle->IsTextHandle() || handle->IsRemoved() || handle->GetOwner() || !CanEditHandle(handle.get()))
      continue;
    const editors::TurnedBox text(handle->GetObjectRect(/*expand=*/false), handle->GetRotation(),
                                  *page.PageViewGetPDFPage());
    // Moves the press into the text's own coordinates, where its box is upright, so a turned text
    // is measured along its own lines.
    const CJXQ_PointF at = text.FromPage().Transform(press_point_);
    // The gap along the line, and 0 within the box. For a text from 100 to 200, a press at 207
    // gives max(-107, 7, 0) = 7 and is in reach, while one at 215 gives 15 and is not.
    const float distance = std::max({text.Rect().left - at.x, at.x - text.Rect().right, 0.0f});
    if (at.y < text.Rect().bottom || at.y > text.Rect().top || distance > least) continue;
    // Null records that a text is level with the click. It stays if all such texts prove to be cut
    // off, but never replaces one already found.
    if (!nearest) nearest = nullptr;
    if ((field && !field->GetRect().Overlaps(text.OnPage())) ||
        editors::HasBoxBetween(*page.PageViewGetPDFPage(), text, press_point_))
      continue;
    nearest = handle.get();
    // Later texts must be at least as near; of two at the same distance, the later in the list
    // wins.
    least = distance;
  }
  return nearest;
}

bool CJXQPDF_EditManager::OnPointerUp(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point) {
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  // Must come before the tracking is cancelled, because the answer depends on drag_ and on the
  // rectangle of the press.
  if (const std::optional<Handle*> clicked = FindClicked(*page, point)) {
    CancelTracking();
    if (*clicked != GetFocusHandle()) {
      DropFocus(page, /*keep_hover=*/true);
      flags = 0;  // no caret is there from which Shift could select
    }
    // Uses the point of the press, the same one by which the text was chosen, and not that of the
    // release.
    if (*clicked) PressHandle(*page, **clicked, flags, press_point_, /*primary=*/true);
  }
  const bool finished = FinishTracking(page, point, flags);
  RefreshPageFrames(page);
  return finished;
}

bool CJXQPDF_EditManager::OnSecondaryUp(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point) {
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  const bool finished = FinishTracking(page, point, flags);
  Handle* const focus = GetFocusHandle();
  IJXQPDF_EditorBase* const editor = GetEditorOf(focus);
  // The order matters: the last call does the reset, so it runs only when the click misses both
  // the selected cells and the move area. The frames are redrawn only if it reports success.
  if (editor && focus->IsTableHandle() && !editor->HasTableSelectionAt(focus, point) &&
      !editor->HitMoveAreaAt(focus, point) && editor->ResetTableSelection(focus))
    RefreshPageFrames(page);
  return finished;
}

// Selects what the context menu will be for. It leaves button_down_ alone, so the tracking begun
// by PressHandle starts no move.
bool CJXQPDF_EditManager::OnSecondaryDown(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point) {
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  OpenPage(*page);
  PostTrackingEnded();
  caret_.HideCaret(*this);
  press_page_ = last_page_ = page;
  press_point_ = last_point_ = point;
  if (const auto keep = focus_.lock(); keep && keep->IsValid()) {
    const bool is_here = keep->page == page;
    const bool is_in_selection = keep->IsMixedHandle() && keep->HitTest(point).inside;
    if (is_here && (is_in_selection || HitOn(*this, keep.get(), point)))
      return true;  // the context menu will be for the selection
    // A focused table on this page isn't dropped here, though the press has missed its parts; the
    // steps below decide by what is under the pointer.
    if (!is_here || !keep->IsTableHandle()) DropFocus(keep->page, /*keep_hover=*/false);
  }
  // The context menu is for the table even if the pointer is over the contents of a cell.
  Handle* const table = registry_.HitTestTables(page, point);
  Handle* const under = table ? table : registry_.HitTest(page, point);
  if (IsPointerBlocked(*page, under, point)) return true;
  if (!under) {
    DropFocus(page, /*keep_hover=*/false);
    return true;
  }
  DeselectAllOnPage(page);
  return PressHandle(*page, *under, flags, point, /*primary=*/false);
}

bool CJXQPDF_EditManager::OnDoubleClick(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point) {
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  OpenPage(*page);
  Handle* const under = registry_.HitTest(page, point);
  if (IsPointerBlocked(*page, under, point)) return true;
  if (!under || under->IsTableHandle()) {
    // The tool is set first, so that the press that follows is made with it. That press opens an
    // EditScope of its own inside this one.
    page->GetSDKDocument().SetEditTool(editors::tool::kText);
    return OnPointerDown(page, flags, point);
  }
  // The double click goes to the focus, which the first press of the pair has had the chance to
  // set, and not to the handle just found.
  Handle* const focus = GetFocusHandle();
  IJXQPDF_EditorBase* const editor = GetEditorOf(focus);
  return editor && editor->OnDoubleClick(focus, flags, point);
}

bool CJXQPDF_EditManager::OnPointer(CPDFSDK_ViewPage& page, const pdf::PointerEvent& event) {
  // Works because all these handlers take the same arguments; a new one needs the same signature
  // to be called this way.
  const auto tell = [&](auto operation) { return (this->*operation)(&page, event.keys, event.point); };
  switch (event.kind) {
    case pdf::PointerKind::Move:
      return tell(&CJXQPDF_EditManager::OnPointerMove);
    case pdf::PointerKind::LeftDown:
      return tell(&CJXQPDF_EditManager::OnPointerDown);
    case pdf::PointerKind::LeftUp:
      return tell(&CJXQPDF_EditManager::OnPointerUp);
    case pdf::PointerKind::LeftDoubleClick:
      return tell(&CJXQPDF_EditManager::OnDoubleClick);
    case pdf::PointerKind::LeftTripleClick:
      return tell(&CJXQPDF_EditManager::OnTripleClick);
    case pdf::PointerKind::RightDown:
      return tell(&CJXQPDF_EditManager::OnSecondaryDown);
    case pdf::PointerKind::RightUp:
      return tell(&CJXQPDF_EditManager::OnSecondaryUp);
    default:
      return false;
  }
}

bool CJXQPDF_EditManager::OnTripleClick(CPDFSDK_ViewPage* page, pdf::EventFlags flags, CJXQ_PointF point) {
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  Handle* const focus = GetFocusHandle();
  IJXQPDF_EditorBase* const editor = GetEditorOf(focus);
  return editor && editor->OnTripleClick(focus, flags, point);
}

// Rotates the focus by a given angle without the pointer. The first active call sends Press and
// then Drag, further ones only Drag, and an inactive call sends Release. Two active calls and an
// inactive one thus give Press, Drag, Drag, Release.
bool CJXQPDF_EditManager::OnRotateByAngle(CPDFSDK_ViewPage* page, float degrees, bool active) {
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  const auto keep = focus_.lock();
  Handle* const focus = keep.get();
  IJXQPDF_EditorBase* const editor = GetEditorOf(focus);
  if (!editor || !MayModify()) return false;
  // Taken before the rotation, so that the area the object is about to leave is the one repainted
  // below.
  const CJXQ_FloatRect rect = focus->GetBoundingRect();
  if (active && drag_ != DragKind::Rotate) editor->TrackRotate(focus, {}, rect, Phase::Press, /*free=*/false);
  drag_ = active ? DragKind::Rotate : DragKind::None;
  editor->TrackRotateAngle(focus, degrees, rect, active ? Phase::Drag : Phase::Release, /*free=*/false);
  if (!active) {
    PostTrackingEnded();
    return true;
  }
  if (focus->page == page) InvalidateArea(page, rect);
  ClearHover(/*refresh=*/false);
  return true;
}

bool CJXQPDF_EditManager::CanEditAtPoint(CPDFSDK_ViewPage* page, CJXQ_PointF point) {
  if (AnswerAtOnce(page) || ToolOf(*page) != editors::tool::kNone) return false;
  const EditScope scope(*this);
  OpenPage(*page);
  Handle* const handle = registry_.HitTest(page, point);
  const PageHit hit = HitOn(*this, handle, point);
  // Off the inside, only the parts that resize, move or rotate the object count; borders, cells
  // and zones of a table don't.
  if (hit.part != Part::Inside)
    return hit.part == Part::ResizeGrip || hit.part == Part::Frame || hit.part == Part::RotateGrip;
  // Inside an object that takes text, a press is for its letters; in others it takes hold of the
  // object itself.
  return !GetEditorOf(handle)->HasTextInput();
}

// ---- Adding to the selection, and taking away from it ----

bool CJXQPDF_EditManager::FocusHandleAt(CPDFSDK_ViewPage& page, CJXQ_PointF point) {
  // A selection that is no longer valid is emptied and tied to this page before anything is added.
  if (!multi_selection_->IsValid()) {
    multi_selection_->Reset();
    multi_selection_->SetPage(&page);
  }
  // Taken before any member changes, since the selection may already be the focus: setting it
  // again has to be forced when its kind has changed.
  const pdf::SelectionKind kind_before = GetSelectionKind();
  const auto toggle = [&](Handle* handle) {
    if (IJXQPDF_EditorBase* const editor = GetEditorOf(handle)) {
      editor->SelectHandle(handle, false);
      editor->SetEditing(handle, false);
    }
    multi_selection_->ToggleMember(handle);
  };
  // A single focus becomes the first member. With one object focused, Ctrl on a second selects
  // both, while Ctrl on the same one adds it here and takes it out again below, which leaves
  // nothing selected.
  if (const auto focus = focus_.lock(); focus && focus != multi_selection_) {
    if (focus->page != &page) return false;
    // Content of a cell can't be a member by itself; the table that owns it stands in for it, here
    // and for the clicked handle below.
    Handle* const whole = IsContentOfTable(focus.get()) ? focus->GetOwner() : focus.get();
    if (IJXQPDF_EditorBase* const editor = GetEditorOf(whole); editor && whole->IsTableHandle())
      editor->ResetTableSelection(whole);
    if (IJXQPDF_EditorBase* const editor = GetEditorOf(focus.get())) editor->SetEditing(focus.get(), false);
    SetFocusHandle(nullptr);
    if (!whole->Has(handle_flag::kNewText)) toggle(whole);
  }
  Handle* handle = HitHandleForTool(page, point);
  if (ToolOf(page) != editors::tool::kNone && !editors::IsPathTool(page)) {
    page.GetSDKDocument().SetEditTool(editors::tool::kNone);
    SetFocusHandle(nullptr);
  }
  if (editors::IsPathTool(page) && (!handle || !handle->IsPathHandle())) return false;
  if (handle) {
    if (!CanEditHandle(handle)) return false;
    if (IsContentOfTable(handle)) handle = handle->GetOwner();
    toggle(handle);
    if (GetHoverHandle() == handle) ClearHover(/*refresh=*/false);
  }
  // The last member has been taken out. A click on empty page toggles nothing, so an existing
  // selection survives it.
  if (multi_selection_->IsEmpty()) {
    SetFocusHandle(nullptr);
    multi_selection_->Reset();
  } else {
    SetFocusHandle(multi_selection_.get(), /*force=*/GetSelectionKind() != kind_before);
    RefreshPageFrames(&page);
  }
  return true;
}
