#include "pdf/form/controls/edit_control.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "pdf/form/controls/keys.h"
#include "pdf/form/controls/scroll_bar.h"
#include "pdf/interaction/system_handler.h"
#include "pdf/sdk/page_view.h"

namespace {

constexpr float kEditTolerance = 0.0001f;

}  // namespace

// ---- Life ----

void CPWL_EditCtrl::CreateChildren(const CPWL_CreateParams& params) {
  if (IsReadOnly()) return;
  CPWL_CreateParams caret = params;
  caret.rect = {};
  caret.style = PWL_STYLE_CHILD | PWL_STYLE_NOREFRESHCLIP;
  caret.border_width = 0;
  caret_ = AddChild(std::make_unique<CPWL_Caret>(), caret);
}

void CPWL_EditCtrl::OnCreated() {
  SetTextScaleReference(GetCreationParams().text_scale_reference);
  if (GetCreationParams().font_size > 0) edit_.SetFontSize(GetCreationParams().font_size);
  edit_.SetFontMap(GetFontMap());
  edit_.SetPlateRect(GetTextArea());
  edit_.SetNotify(this);
  edit_.Initialize();
  initial_ = CPWL_Wnd::GetWindowRect();
}

void CPWL_EditCtrl::OnDestroy() {
  edit_.SetNotify(nullptr);
  caret_ = nullptr;
}

void CPWL_EditCtrl::RepositionChildren() {
  CPWL_Wnd::RepositionChildren();
  if (const CJXQ_FloatRect area = GetTextArea(); area != edit_.GetPlateRect())
    edit_.SetPlateRect(area, /*paint=*/true);
}

CJXQ_FloatRect CPWL_EditCtrl::GetTextArea() const {
  if (HasFlag(pdf::edit_style::kComb)) return GetClientRect();
  return GetCreationParams().text_placement.ApplyTo(GetClientRect(), GetWindowRect(),
                                                    HasFlag(pdf::edit_style::kMultiLine));
}

// ---- Keys ----

bool CPWL_EditCtrl::OnKeyDown(int key, Flags flags) {
  const bool is_used = CPWL_Wnd::OnKeyDown(key, flags);
  const bool shift = IsShiftKeyDown(flags), ctrl = IsCtrlKeyDown(flags);
  if (ctrl && !IsAltKeyDown(flags)) {
    switch (key) {
      case 'A':
        SelectAll();
        return true;
      case 'C':
        CopyText();
        return true;
      case 'V':
        PasteText();
        return true;
      case 'X':
        CutText();
        return true;
      case 'Z':
        shift ? Redo() : Undo();
        return true;
      default:
        break;
    }
  }
  switch (key) {
    case pdf::key::kEnd:
      edit_.MoveEnd(shift, ctrl);
      return true;
    case pdf::key::kHome:
      edit_.MoveHome(shift, ctrl);
      return true;
    case pdf::key::kLeft:
      edit_.MoveLeft(shift);
      return true;
    case pdf::key::kUp:
      edit_.MoveUp(shift);
      return true;
    case pdf::key::kRight:
      edit_.MoveRight(shift);
      return true;
    case pdf::key::kDown:
      edit_.MoveDown(shift);
      return true;
    case pdf::key::kInsert:
      if (shift) PasteText();
      return true;
    case pdf::key::kDelete:
      if (!edit_.IsSelected()) {
        Delete();
      } else if (shift) {
        CutText();
      } else {
        Clear();
      }
      return true;
    default:
      return is_used;  // keys with a character come again as that
  }
}

bool CPWL_EditCtrl::OnChar(char32_t character, Flags flags) {
  ClearComposition();
  CPWL_Wnd::OnChar(character, flags);
  const bool is_command = IsCtrlKeyDown(flags) && !IsAltKeyDown(flags);
  if (character == '\n' || character == pdf::key::kEscape || (is_command && character < ' ')) return false;
  if (IsReadOnly()) return true;
  if (character == pdf::key::kBackSpace) {
    edit_.IsSelected() ? Clear() : DeleteBackward();
    return true;
  }
  edit_.BeginGroupUndo();
  Clear();
  character == '\r' ? InsertReturn() : InsertWord(character);
  edit_.EndGroupUndo();
  return true;
}

// ---- Input methods ----

void CPWL_EditCtrl::ReplaceComposition(std::u16string_view text) {
  const bool records = edit_.IsUndoEnabled();
  edit_.EnableUndo(false);
  if (composing_ && composition_begin_ < composition_end_) {
    edit_.SetSelByIndex(composition_begin_, composition_end_);
    edit_.Clear();
  }
  composition_begin_ = edit_.GetCaretIndex();
  if (!text.empty()) edit_.InsertText(text);
  composition_end_ = edit_.GetCaretIndex();
  edit_.EnableUndo(records);
}

bool CPWL_EditCtrl::SetCompositionText(std::u16string_view text, int caret) {
  if (IsReadOnly()) return false;
  if (!composing_) Clear();
  ReplaceComposition(text);
  composing_ = true;
  edit_.SetCaretByIndex(composition_begin_ + caret);
  return composition_end_ > composition_begin_;
}

bool CPWL_EditCtrl::ClearComposition() {
  if (composing_) ReplaceComposition({});
  composing_ = false;
  composition_begin_ = composition_end_ = 0;
  return true;
}

// ---- Mouse ----

void CPWL_EditCtrl::PlaceCaretAt(CJXQ_PointF point, Flags flags) {
  if (pressed_) InvalidateRect();
  pressed_ = point;
  SetCapture();
  point.y -= GetLetterShift();
  edit_.OnMouseDown(point, IsShiftKeyDown(flags), IsCtrlKeyDown(flags));
}

void CPWL_EditCtrl::SelectTo(CJXQ_PointF point) {
  point = pdf::SelectionEnd(*pressed_, point, GetWindowMatrix().GetXUnit());
  edit_.OnMouseMove({point.x, point.y - GetLetterShift()});
}

bool CPWL_EditCtrl::OnPointer(const PointerEvent& event) {
  if (event.kind == PointerKind::LeftUp) ClearComposition();
  const bool is_used = CPWL_Wnd::OnPointer(event);
  switch (event.kind) {
    case PointerKind::LeftDown:
      if (HitTestClient(event.point)) PlaceCaretAt(event.point, event.keys);
      return true;
    case PointerKind::LeftUp:
      if (!pressed_) return true;
      if (HitTestClient(event.point) && !IsFocused()) SetFocus();
      ReleaseCapture();
      pressed_.reset();
      return true;
    case PointerKind::Move:
      if (pressed_) SelectTo(event.point);
      return true;
    default:
      return is_used;
  }
}

void CPWL_EditCtrl::SetCursor() {
  if (!IsCreated() || !GetSystemHandler()) return;
  const CJXQ_Matrix matrix = GetWindowMatrix();
  const bool is_vertical = std::abs(matrix.b) > std::abs(matrix.a);
  GetSystemHandler()->SetCursor(is_vertical ? pdf::cursor::kVerticalText : pdf::cursor::kText);
}

// ---- Changes ----

void CPWL_EditCtrl::InsertText(std::u16string_view text) {
  if (!IsReadOnly()) edit_.InsertText(text);
}

void CPWL_EditCtrl::InsertWord(char32_t character) {
  if (!IsReadOnly() && !IsPlateFull()) edit_.InsertWord(character);
}

void CPWL_EditCtrl::InsertReturn() {
  if (!IsReadOnly() && !IsPlateFull()) edit_.InsertReturn();
}

void CPWL_EditCtrl::Delete() {
  if (!IsReadOnly()) edit_.Delete();
}

void CPWL_EditCtrl::DeleteBackward() {
  if (!IsReadOnly()) edit_.Backspace();
}

void CPWL_EditCtrl::Clear() {
  if (!IsReadOnly() && edit_.IsSelected()) edit_.Clear();
}

void CPWL_EditCtrl::Undo() {
  if (!IsReadOnly()) edit_.Undo();
}

void CPWL_EditCtrl::Redo() {
  if (!IsReadOnly()) edit_.Redo();
}

// ---- Where the text lies ----

float CPWL_EditCtrl::GetLetterShift() {
  IJXQ_Edit_FontMap* const fonts = edit_.GetFontMap();
  return fonts ? pdf::GetShiftForLetters(edit_.GetVariableText(), *fonts, edit_.GetVerticalAlignment(),
                                         edit_.TextToEditPoint({}).y, GetBorderAround())
               : 0;
}

// The text of a combo box lies within the border of that.
float CPWL_EditCtrl::GetBorderAround() const {
  const CPWL_Wnd* const parent = GetParentWindow();
  return static_cast<float>(parent ? parent->GetBorderWidth() : GetBorderWidth());
}

bool CPWL_EditCtrl::Grows() const {
  return IsMultiLine() && GetAppearanceState() == pdf::ControlState::Pressed && edit_.GetTotalWords() > 0;
}

float CPWL_EditCtrl::GetPageBottom() const {
  const pdf::AttachedWidget* const attached = GetAttachedData();
  const CJXQPDF_Page* const page =
      attached && attached->view ? attached->view->PageViewGetPDFPage() : nullptr;
  if (!page) return -std::numeric_limits<float>::infinity();
  const CJXQ_Matrix to_page = GetWindowMatrix() * attached->view->view_matrix.InverseOrIdentity();
  return to_page.InverseOrIdentity().TransformRect(page->GetBBox()).bottom;
}

void CPWL_EditCtrl::OnContentRect(const CJXQ_FloatRect& content) {
  if (!IsCreated() || !Grows()) return;
  CJXQ_FloatRect rect = CPWL_Wnd::GetWindowRect();
  const auto frame = static_cast<float>(GetBorderWidth() + GetInnerFrameWidth());
  const float wanted = std::min(content.bottom - frame, initial_.bottom);
  const float bottom = std::max(wanted, std::min(GetPageBottom(), initial_.bottom));
  is_at_page_edge_ = wanted < bottom - kEditTolerance;
  edit_.EnableScroll(is_at_page_edge_);
  if (std::abs(bottom - rect.bottom) < kEditTolerance) return;
  rect.bottom = bottom;
  has_grown_ = bottom != initial_.bottom;
  Move(rect, /*reposition=*/true, /*repaint=*/true);
}

void CPWL_EditCtrl::ShrinkBack() {
  if (std::exchange(has_grown_, false)) Move(initial_, /*reposition=*/true, /*repaint=*/true);
}

void CPWL_EditCtrl::OnHorzScrollRange(const pdf::ScrollRange& range) {
  if (GetAppearanceState() == pdf::ControlState::Pressed) return;
  SetHScrollNeeded(!range.is_empty && range.content_end - range.content_begin >
                                          range.plate_end - range.plate_begin + kEditTolerance);
}

void CPWL_EditCtrl::OnVertScrollRange(const pdf::ScrollRange& range) {
  const float plate = range.plate_end - range.plate_begin, content = range.content_end - range.content_begin;
  if (GetVScrollBar()) {
    GetVScrollBar()->SetScrollInfo(
        {range.content_begin, range.content_end, plate, range.big_step, range.small_step});
  }
  if (GetAppearanceState() == pdf::ControlState::Pressed) {
    SetVScrollNeeded((is_at_page_edge_ || !Grows()) && content > plate + kEditTolerance);
  } else {
    SetVScrollNeededIdle(!range.is_empty && content > plate + GetFontSize() / 3 + kEditTolerance);
  }
}

void CPWL_EditCtrl::OnVertScrollPos(float y) {
  if (GetVScrollBar()) GetVScrollBar()->SetScrollPosition(y);
}

// The letters are drawn lifted.
void CPWL_EditCtrl::OnInvalidateRect(const CJXQ_FloatRect& rect) {
  CJXQ_FloatRect area = rect;
  area.Translate(0, GetLetterShift());
  area.Union(rect);
  InvalidateRect(&area);
}

// ---- What the caret shows ----

void CPWL_EditCtrl::OnCaret(bool is_visible, CJXQ_PointF head, CJXQ_PointF foot,
                            const CJXQPVT_WordPlace& /*place*/) {
  if (!caret_) return;
  const CJXQ_PointF lift{0, GetLetterShift()};
  caret_->SetCaret(is_visible && IsFocused() && !edit_.IsSelected(), head + lift, foot + lift);
  const pdf::AttachedWidget* const attached = GetAttachedData();
  if (!caret_->TakeMoved() || !attached || !attached->view || !GetSystemHandler()) return;
  const CJXQ_Matrix to_page = GetWindowMatrix() * attached->view->view_matrix.InverseOrIdentity();
  const CJXQ_FloatRect on_page = to_page.TransformRect(caret_->GetCaretRect());
  pdf::HostEntries& host = GetSystemHandler()->GetHost();
  host.OnCaretMoved(*attached->view->page, on_page);
  // A field that is being left still places its caret.
  if (GetAppearanceState() == pdf::ControlState::Pressed)
    host.HostShowRect(attached->view->PageViewGetPageIndex(), on_page);
}

void CPWL_EditCtrl::RefreshCaret() {
  const CJXQ_Edit::CaretLine line = edit_.GetCaretLine();
  OnCaret(/*is_visible=*/true, line.head, line.foot, edit_.GetCaretWordPlace());
}

CJXQ_FloatRect CPWL_EditCtrl::GetCaretRect() {
  const auto [head, foot] = edit_.GetCaretLine();
  return CJXQ_FloatRect{foot.x, head.x, foot.y, head.y}.Normalized();
}

pdf::FontPtr CPWL_EditCtrl::GetCaretFont() {
  if (!GetFontMap()) return nullptr;
  const std::optional<CJXQPVT_Word> word = edit_.GetCaretWord();
  return GetFontMap()->GetFontByIndex(word ? word->font_index : GetFontMap()->DefaultFontIndex());
}
