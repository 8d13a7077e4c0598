// Handles keys. Their codes are in pdf/form/controls/keys.h; letters have those of capitals.

#include "pdf/form/controls/keys.h"

#include <algorithm>

#include "base/utf8.h"
#include "editors/manager/edit_manager.h"
#include "editors/objects/scanned_page.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using editors::EditScope;
using editors::Phase;
using Neighbour = EditHandleRegistry::Neighbour;
namespace key = pdf::key;

namespace {

bool HoldsControl(pdf::EventFlags flags) { return CJXQ_SystemHandler::IsCtrlKeyDown(flags); }
// Alt is excluded because Windows reports AltGr as Ctrl plus Alt. OnChar uses this test as well,
// so characters typed with AltGr still get into a text.
bool IsSelectAll(pdf::EventFlags flags) {
  return HoldsControl(flags) && !CJXQ_SystemHandler::IsAltKeyDown(flags);
}
bool IsPlainPaste(pdf::EventFlags flags) {
  return HoldsControl(flags) && CJXQ_SystemHandler::IsShiftKeyDown(flags);
}

// Returns the arrow key for the same direction on a turned page.
int TurnArrowKey(int arrow, float page_rotation) {
  // Rounds to the nearest quarter turn and counts backwards. At 90 degrees this gives 3, so Up, at
  // offset 1 from kLeft, becomes (1 + 3) % 4 = 0, which is Left. The four arrow codes must follow
  // each other as left, up, right, down.
  const int quarters = (4 - static_cast<int>(page_rotation / 90 + 0.5f) % 4) % 4;
  return key::kLeft + (arrow - key::kLeft + quarters) % 4;
}

// Goes on with a text that was written to its page since the last key.
void GoOnWith(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& text) {
  // If BeginTrack refuses, the text is left as it is, without editing or a caret.
  if (!text.Has(editors::handle_flag::kWrittenBack) || !editor.BeginTrack(&text)) return;
  editor.SetEditing(&text, true);
  editor.SetCaretVisible(&text, true);
}

}  // namespace

// Routes a key by the focus: a valid one on this page gets it through OnKeyInText or
// OnKeyOnObject. Without such a focus few keys do something, and a key without a meaning still
// returns true.
bool CJXQPDF_EditManager::OnKeyDown(CPDFSDK_ViewPage* page, int key_code, pdf::EventFlags flags) {
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  if (clip_editing_) return false;
  const EditScope scope(*this);
  OpenPage(*page);
  // The lock keeps the handle alive until the key is done, even if the key deletes the object or
  // clears the focus. The methods called below take the handle by reference and rely on this.
  const auto focus = focus_.lock();
  const IJXQPDF_EditorBase* const editor = GetEditorOf(focus.get());
  if (editor && focus->IsValid() && focus->page == page) {
    // A text or a table that was selected by its frame is moved or deleted by keys as a whole.
    const bool is_text =
        !focus->Has(editors::handle_flag::kActive) && editor->HasTextInput() && !focus->IsMixedHandle();
    return is_text ? OnKeyInText(*page, *focus, key_code, flags)
                   : OnKeyOnObject(*page, *focus, key_code, flags);
  }
  if (key_code == key::kEscape) {
    CancelTracking();
    SetFocusHandle(nullptr);
  } else if (key_code == 'A' && IsSelectAll(flags)) {
    return SelectAllOnPage(page);
  } else if (key_code == 'V') {
    return PasteOnPage(*page, flags);
  }
  return true;
}

bool CJXQPDF_EditManager::PasteOnPage(CPDFSDK_ViewPage& page, pdf::EventFlags flags) {
  if (!MayModify()) return false;
  // Pastes where the pointer was last pressed if that was on this page, otherwise at the centre of
  // the page.
  const CJXQ_PointF at = &page == press_page_ ? press_point_ : page.PageViewGetPDFPage()->GetBBox().Center();
  return clipboard_->Paste(page, at, IsPlainPaste(flags));
}

// ---- In a text ----

bool CJXQPDF_EditManager::OnKeyInText(CPDFSDK_ViewPage& page, Handle& focus, int key_code,
                                      pdf::EventFlags flags) {
  // OnKeyDown has found an editor for this focus, so the result is dereferenced without a test.
  IJXQPDF_EditorBase& editor = *GetEditorOf(&focus);
  // Set only if the text is the content of a table cell. Such a text isn't resumed by GoOnWith.
  Handle* const table = focus.GetOwner() && focus.GetOwner()->IsTableHandle() ? focus.GetOwner() : nullptr;
  if (!table && focus.IsTextHandle()) GoOnWith(editor, focus);
  // Some keys have another meaning in the cells of a table.
  IJXQPDF_EditorBase* const tables = GetEditorOf(table);
  // In a cell, Backspace, Delete and the arrows go to the editor of the table. Home, End and
  // select all stay with the editor of the text itself.
  IJXQPDF_EditorBase& cell_editor = tables ? *tables : editor;
  // Returns whether the key had an effect that needs a repaint; false makes the whole method
  // return false.
  const auto handle_key = [&] {
    switch (key_code) {
      case key::kBackSpace:
        return MayModify() && cell_editor.OnBackDelete(&focus);
      case key::kEscape:
        CancelTracking();
        SetFocusHandle(nullptr);
        return true;
      case key::kEnd:
        return editor.OnEndKey(&focus, flags);
      case key::kHome:
        return editor.OnHomeKey(&focus, flags);
      case key::kLeft:
      case key::kUp:
      case key::kRight:
      case key::kDown:
        return cell_editor.OnArrowKey(&focus, key_code, flags);
      case key::kDelete:
        return MayModify() && cell_editor.DeleteObject(&focus);
      case 'A':
        return !IsSelectAll(flags) || editor.SelectAll(&focus);
      case 'C':
        return HoldsControl(flags) && MayCopy() && clipboard_->Copy(focus);
      case 'X':
        return HoldsControl(flags) && MayCopy() && MayModify() && clipboard_->Cut(focus);
      case 'V': {
        if (!HoldsControl(flags) || !MayModify()) return false;
        // A table isn't pasted into the cell of another table. That case, like content that can't
        // become text or a last press on another page, ends in PasteOnPage, which makes the
        // content an object of its own.
        const bool goes_into_text = focus.IsTextHandle() && &page == press_page_ &&
                                    clipboard_->CanPasteIntoText() && !(table && clipboard_->HoldsTable());
        return goes_into_text ? clipboard_->PasteIntoText(focus, IsPlainPaste(flags))
                              : PasteOnPage(page, flags);
      }
      default:
        return false;
    }
  };
  if (!handle_key()) return false;
  // The rectangle is read after the key was handled, so it has the new size of the text. After
  // Escape the focus is gone, but OnKeyDown still holds this handle.
  InvalidateArea(focus.page, focus.GetBoundingRect());
  return true;
}

bool CJXQPDF_EditManager::OnText(CPDFSDK_ViewPage* page, std::u16string_view text, bool composing,
                                 int cursor) {
  // An empty text passes only as a composition, since an input method can empty what it has
  // composed so far.
  if (!page || (text.empty() && !composing)) return false;
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  const auto focus = focus_.lock();
  if (!focus || focus->page != page || drag_ != editors::DragKind::None || !MayModify()) return false;
  Handle* const owner = focus->GetOwner();
  // The text of a table cell is edited through its owner, the table.
  IJXQPDF_EditorBase* const editor = GetEditorOf(owner ? owner : focus.get());
  if (!editor) return false;
  if (!owner && focus->IsTextHandle()) GoOnWith(*editor, *focus);
  // Taken before the edit and united with the rectangle after it, so that what the text covered
  // before is repainted too.
  CJXQ_FloatRect area = focus->GetBoundingRect();
  const bool breaks_line = !owner && !text.empty() && (text.front() == u'\r' || text.front() == u'\n');
  const bool done = composing ? editor->SetCompositionText(focus.get(), text, cursor)
                              : editor->InsertText(focus.get(), text);
  // Who has typed into a text that was selected by its frame goes on there.
  if (done && focus->IsTextHandle() && focus->Has(editors::handle_flag::kActive)) {
    ClearFlagBits(focus->flags, editors::handle_flag::kActive);
    editor->SetEditing(focus.get(), true);
  }
  // Other typing asks for no repaint here. A line break in a text of its own does, and so does
  // each change of a composition.
  if (composing || (done && breaks_line)) {
    area.UnionNonEmpty(focus->GetBoundingRect());
    InvalidateArea(page, area);
  }
  return done;
}

bool CJXQPDF_EditManager::OnChar(CPDFSDK_ViewPage& page, char32_t character, pdf::EventFlags flags) {
  // Control characters are dropped because OnKeyDown handles their keys: Backspace, for example,
  // arrives as 8, which is below the space. Return and Tab are kept as text.
  const bool is_text = character >= U' ' || character == U'\r' || character == U'\t';
  if (!is_text || character == 0x7F || IsSelectAll(flags)) return false;
  std::u16string text;
  // A character above 0xFFFF becomes two UTF-16 units, so the text may be longer than one.
  base::AppendUtf16CodePoint(text, character);
  return OnText(&page, text);
}

bool CJXQPDF_EditManager::OnTextWithFont(CPDFSDK_ViewPage* page, std::u16string_view font,
                                         std::u16string_view text) {
  if (font.empty() || text.empty()) return false;
  if (const std::optional<bool> answer = AnswerAtOnce(page)) return *answer;
  const EditScope scope(*this);
  const auto focus = focus_.lock();
  Handle* const owner = focus ? focus->GetOwner() : nullptr;
  IJXQPDF_EditorBase* const editor = GetEditorOf(owner ? owner : focus.get());
  // The focus has no test of its own, so this relies on GetEditorOf returning null for a null
  // handle.
  if (!editor || drag_ != editors::DragKind::None || !MayModify()) return false;
  CJXQ_FloatRect area = focus->GetBoundingRect();
  if (!editor->InsertTextWithFont(focus.get(), font, text)) return false;
  // Unlike OnText, this repaints after each successful insertion, over the old and the new extent.
  area.UnionNonEmpty(focus->GetBoundingRect());
  InvalidateArea(focus->page, area);
  return true;
}

// ---- On an object ----

bool CJXQPDF_EditManager::OnKeyOnObject(CPDFSDK_ViewPage& page, Handle& focus, int key_code,
                                        pdf::EventFlags flags) {
  // During a drag only Escape works, so that no other key changes the object while it is being
  // tracked.
  if (drag_ != editors::DragKind::None && key_code != key::kEscape) return false;
  IJXQPDF_EditorBase& editor = *GetEditorOf(&focus);
  // Checked ahead of the switch because deleting and cutting would both take the object off the
  // page.
  if ((key_code == key::kDelete || key_code == 'X') && editors::RefusesScannedPage(editor, focus))
    return false;
  switch (key_code) {
    case key::kBackSpace:
      // Backspace means something only to a table. For other objects it does nothing but still
      // counts as handled.
      if (focus.IsTableHandle() && MayModify()) editor.OnBackDelete(&focus);
      break;
    case key::kTab:
      FocusNeighbour(page, focus,
                     CJXQ_SystemHandler::IsShiftKeyDown(flags) ? Neighbour::Previous : Neighbour::Next);
      break;
    case key::kEscape:
      CancelTracking();
      // While control points are edited, Escape cancels the drag but leaves the object selected.
      if (!editor.IsControlPointMode()) SetFocusHandle(nullptr);
      break;
    case key::kEnd:
      FocusNeighbour(page, focus, Neighbour::Last);
      break;
    case key::kHome:
      FocusNeighbour(page, focus, Neighbour::First);
      break;
    case key::kLeft:
    case key::kUp:
    case key::kRight:
    case key::kDown:
      // The arrow is turned first, so that the object moves in the direction seen on the screen.
      if (MayModify()) MoveByOne(page, focus, TurnArrowKey(key_code, page.PageViewGetRotationDegrees()));
      break;
    case key::kDelete:
      return MayModify() && editor.DeleteObject(&focus, true);
    case 'A': {
      // With objects of one kind selected, that kind is passed on; a mixed selection has no single
      // kind to pass.
      const auto kind = focus.IsMixedHandle() ? std::nullopt : std::optional(focus.kind);
      return !IsSelectAll(flags) || SelectAllOnPage(&page, kind);
    }
    case 'C':
      if (MayCopy()) clipboard_->Copy(focus);
      break;
    case 'X':
      if (MayCopy() && MayModify()) clipboard_->Cut(focus);
      break;
    case 'V':
      PasteOnPage(page, flags);
      break;
    default:
      break;
  }
  // A copy, cut or move that isn't permitted also ends here and counts as handled.
  return true;
}

// Plays a complete drag by one unit of the page, so a key takes the same path as the pointer. Drag
// and Release pass the same point, measured from the press at the origin; y grows upwards.
// Snapping is off so that the step stays one unit long.
void CJXQPDF_EditManager::MoveByOne(CPDFSDK_ViewPage& page, Handle& focus, int arrow) {
  IJXQPDF_EditorBase& editor = *GetEditorOf(&focus);
  const CJXQ_PointF by = arrow == key::kLeft    ? CJXQ_PointF{-1, 0}
                         : arrow == key::kUp    ? CJXQ_PointF{0, 1}
                         : arrow == key::kRight ? CJXQ_PointF{1, 0}
                                                : CJXQ_PointF{0, -1};
  last_page_ = &page;  // Release drops the object on this page
  editor.TrackMove(&page, &focus, {}, Phase::Press, /*snaps=*/false);
  editor.TrackMove(&page, &focus, by, Phase::Drag, /*snaps=*/false);
  editor.TrackMove(&page, &focus, by, Phase::Release, /*snaps=*/false);
}

void CJXQPDF_EditManager::FocusNeighbour(CPDFSDK_ViewPage& page, Handle& focus, Neighbour which) {
  Handle* const next = registry_.GetTabNeighbour(&page, &focus, which);
  IJXQPDF_EditorBase* const editor = GetEditorOf(next);
  // Tested before anything is deselected, so without a neighbour the current object stays
  // selected.
  if (!editor) return;
  GetEditorOf(&focus)->DeselectHandle(&focus, false);
  editor->ScrollIntoView(next, next->GetBoundingRect(), /*notify=*/false);
  editor->SelectHandle(next, true);
  SetFocusHandle(next);
  // With this flag OnKeyDown treats a text as an object, so the next Tab moves on instead of going
  // into the text.
  SetFlagBits(next->flags, editors::handle_flag::kActive);
  editor->SetEditing(next, false);
}
