#include "pdf/form/controls/edit.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/controls/date_edit.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/controls/scroll_bar.h"
#include "pdf/interaction/change.h"
#include "pdf/interaction/system_handler.h"

namespace edit_style = pdf::edit_style;

// One step that the edit engine can undo, on the application's stack.
class CPWL_Edit_UndoAction final : public IJXQPDF_EditUndoRedo {
 public:
  explicit CPWL_Edit_UndoAction(std::weak_ptr<CPWL_Edit*> edit) : edit_(std::move(edit)) {}

  bool Undo() override {
    if (IsCovered()) return false;
    (*edit_.lock())->Undo();
    return true;
  }

  bool Redo() override {
    if (std::exchange(is_new_, false)) return true;  // it has just been done
    if (IsCovered()) return false;
    (*edit_.lock())->Redo();
    return true;
  }

  bool IsCovered() const override {
    const auto edit = edit_.lock();
    return !edit || !(*edit)->IsFocused();
  }

 private:
  const std::weak_ptr<CPWL_Edit*> edit_;
  bool is_new_ = true;
};

namespace {

// What the clipboard has on several lines.
std::u16string OnOneLine(std::u16string_view text) {
  constexpr std::u16string_view kLineEnds = u"\r\n";
  std::u16string line;
  for (size_t begin = text.find_first_not_of(kLineEnds); begin != text.npos;) {
    const size_t end = std::min(text.find_first_of(kLineEnds, begin), text.size());
    if (!line.empty() && line.back() != u' ') line += u' ';
    line += text.substr(begin, end - begin);
    begin = text.find_first_not_of(kLineEnds, end);
  }
  return line;
}

}  // namespace

// ---- Life ----

void CPWL_Edit::OnCreated() {
  CPWL_EditCtrl::OnCreated();
  if (CPWL_ScrollBar* const bar = GetVScrollBar()) {
    bar->RemoveFlag(PWL_STYLE_AUTOTRANSPARENT);
    bar->SetTransparency(UINT8_MAX);
  }
  ApplyStyle();
  narrow_rect_ = CPWL_Wnd::GetWindowRect();
  self_ = std::make_shared<CPWL_Edit*>(this);
  GetEdit().SetOprNotify(this);
  GetEdit().EnableOprNotify(true);
}

void CPWL_Edit::ApplyStyle() {
  using pdf::VerticalAlignment;
  CJXQ_Edit& edit = GetEdit();
  edit.SetAlignment(HasFlag(edit_style::kRight)    ? pdf::TextAlignment::Right
                    : HasFlag(edit_style::kCentre) ? pdf::TextAlignment::Centre
                                                   : pdf::TextAlignment::Left);
  edit.SetVerticalAlignment(HasFlag(edit_style::kBottom)   ? VerticalAlignment::Bottom
                            : HasFlag(edit_style::kMiddle) ? VerticalAlignment::Middle
                                                           : VerticalAlignment::Top);
  if (HasFlag(edit_style::kPassword)) edit.SetPasswordChar(u'*');
  edit.SetMultiLine(HasFlag(edit_style::kMultiLine));
  edit.SetAutoReturn(HasFlag(edit_style::kWrap));
  edit.SetAutoFontSize(HasFlag(PWL_STYLE_AUTOFONTSIZE));
  edit.EnableScroll(HasFlag(edit_style::kAutoScroll));
  SetScrollLock(HasFlag(edit_style::kAutoScroll));
  edit.EnableUndo(HasFlag(edit_style::kUndo));
  if (HasFlag(edit_style::kOverflow)) {
    edit.EnableOverflow(true);
    SetGrowthLock(true);
  }
  if (HasFlag(edit_style::kSpelling) && GetSystemHandler())
    spelling_ = GetSystemHandler()->GetHost().GetSpellChecker();
}

void CPWL_Edit::OnDestroy() {
  self_.reset();
  GetEdit().SetOprNotify(nullptr);
  date_edit_ = nullptr;
  CPWL_EditCtrl::OnDestroy();
}

void CPWL_Edit::SetCombCells(int count) {
  if (!HasFlag(edit_style::kComb) || count <= 0) return;
  CJXQ_Edit& edit = GetEdit();
  edit.SetCharArray(count);
  edit.EnableOverflow(true);
  SetGrowthLock(true);
  if (HasFlag(PWL_STYLE_AUTOFONTSIZE) && GetFontMap()) {
    const pdf::FontPtr font = GetFontMap()->GetFontByIndex(0);
    if (const float size = pdf::CombFontSize(font.get(), GetClientRect(), count); size > 0) {
      edit.SetAutoFontSize(false);
      edit.SetFontSize(size);
    }
  }
  edit.Paint();
}

void CPWL_Edit::CreateDateEdit() {
  if (date_edit_) return;
  CPWL_CreateParams params = GetCreationParams();
  params.style = PWL_STYLE_CHILD | PWL_STYLE_BACKGROUND | PWL_STYLE_VISIBLE;
  params.background = pdf::GrayColor(1);
  params.border_width = 0;
  auto date_edit = std::make_unique<CPWL_DateEdit>();
  date_edit->SetFillerNotify(filler_);
  date_edit_ = AddChild(std::move(date_edit), params);
}

// ---- Keys ----

pdf::KeyStrokeVerdict CPWL_Edit::AskFiller(std::u16string change, CJXQ_Edit::IndexRange selection,
                                           Flags flags) {
  if (!filler_) return {};
  CPDFSDK_FieldActionData data;
  data.change = std::move(change);
  data.key_down = true;
  data.selection_start = selection.begin;
  data.selection_end = selection.end;
  return filler_->OnKeyStroke(GetAttachedData(), std::move(data), flags);
}

bool CPWL_Edit::OnChar(char32_t character, Flags flags) {
  constexpr char32_t kFirstCharacter = 8;
  const bool is_command = IsCtrlKeyDown(flags) && !IsAltKeyDown(flags) && character < ' ';
  const bool changes_text =
      !is_command && character != '\n' && character != pdf::key::kEscape && !IsReadOnly();
  if (!changes_text) return CPWL_EditCtrl::OnChar(character, flags);
  if (character < kFirstCharacter) return true;

  ClearComposition();
  CJXQ_Edit::IndexRange selection = GetSel();
  std::u16string change;
  if (character == pdf::key::kBackSpace) {
    if (selection.begin == selection.end) selection.begin = std::max(selection.begin - 1, 0);
  } else if (character != '\r') {
    base::AppendUtf16CodePoint(change, character);
  }
  const pdf::KeyStrokeVerdict verdict = AskFiller(std::move(change), selection, flags);
  if (verdict.exit) return false;
  return !verdict.apply || CPWL_EditCtrl::OnChar(character, flags);
}

bool CPWL_Edit::OnKeyDown(int key, Flags flags) {
  if (key == pdf::key::kDelete && !IsReadOnly()) {
    CJXQ_Edit::IndexRange selection = GetSel();
    if (selection.begin == selection.end) ++selection.end;
    const pdf::KeyStrokeVerdict verdict = AskFiller({}, selection, flags);
    if (!verdict.apply || verdict.exit) return false;
  }
  return CPWL_EditCtrl::OnKeyDown(key, flags);
}

// ---- Text ----

void CPWL_Edit::SetRichText(const pdf::RichFieldText& text, bool undo) {
  rich_text_ = text;
  rich_text_->Put(GetEdit(), undo);
}

std::optional<pdf::RichFieldText> CPWL_Edit::GetRichText() {
  return rich_text_ ? std::optional(rich_text_->Read(GetEdit())) : std::nullopt;
}

void CPWL_Edit::ClearAll() {
  GetEdit().SelectAll();
  GetEdit().Clear();
}

void CPWL_Edit::ReplaceSelection(std::u16string_view text) {
  CJXQ_Edit& edit = GetEdit();
  edit.BeginGroupUndo();
  if (edit.IsSelected()) edit.Clear();
  if (!text.empty()) edit.InsertText(text);
  edit.EndGroupUndo();
}

void CPWL_Edit::CopyText() {
  if (MayCopy() && GetEdit().IsSelected() && GetSystemHandler()) {
    GetSystemHandler()->SetPageObjectText(GetEdit().GetSelText());
  }
}

void CPWL_Edit::CutText() {
  if (!MayCopy() || IsReadOnly() || !GetEdit().IsSelected() || !GetSystemHandler()) return;
  // What no clipboard takes would be lost.
  if (GetSystemHandler()->SetPageObjectText(GetEdit().GetSelText())) Clear();
}

void CPWL_Edit::PasteText() {
  if (IsReadOnly() || !GetSystemHandler()) return;
  std::u16string text = GetSystemHandler()->GetPageObjectText();
  if (!IsMultiLine()) text = OnOneLine(text);
  if (text.empty()) return;
  const pdf::KeyStrokeVerdict verdict = AskFiller(text, GetSel(), 0);
  if (verdict.apply && !verdict.exit) ReplaceSelection(text);
}

void CPWL_Edit::OnAddUndo(IJXQ_Edit_UndoItem& /*item*/) {
  if (recorder_ && self_) recorder_->Record(std::make_unique<CPWL_Edit_UndoAction>(self_));
}

// ---- Mouse ----

bool CPWL_Edit::IsInText(CJXQ_PointF point) const {
  return HasFlag(edit_style::kOverflow) || HitTestClient(point);
}

bool CPWL_Edit::OnPointer(const PointerEvent& event) {
  // The button and the calendar lie over the text.
  const bool is_on_date = date_edit_ && date_edit_->TakesPoint(event.point);
  switch (event.kind) {
    case PointerKind::LeftDown:
      if (is_on_date) return date_edit_->OnPointer(event);
      CPWL_Wnd::OnPointer(event);
      if (IsInText(event.point)) PlaceCaretAt(event.point, event.keys);
      return true;
    case PointerKind::LeftUp:
      if (date_edit_ && !IsPressed() && date_edit_->OnPointer(event)) return true;
      break;
    case PointerKind::LeftDoubleClick:
      CPWL_Wnd::OnPointer(event);
      if (IsInText(event.point)) SelectAll();
      return true;
    case PointerKind::RightDown:  // its menu may paste there
      if (!IsFocused() && IsInText(event.point))
        GetEdit().OnMouseDown({event.point.x, event.point.y - GetLetterShift()});
      break;
    case PointerKind::RightUp:
      return ShowMenu(event);
    case PointerKind::Move:
      if (is_on_date && !IsPressed()) return date_edit_->OnPointer(event);
      break;
    case PointerKind::Wheel:
      if (date_edit_ && date_edit_->OnPointer(event)) return true;
      if (IsMultiLine()) {
        CJXQ_PointF position = GetEdit().GetScrollPos();
        position.y += event.wheel > 0 ? GetFontSize() : -GetFontSize();
        GetEdit().SetScrollPos(position);
      }
      return true;
    default:
      break;
  }
  return CPWL_EditCtrl::OnPointer(event);
}

void CPWL_Edit::OnSetFocus() {
  SetTextScaleReference(-1);
  GetEdit().Paint();
  RefreshCaret();
  if (GetFocusHandler() && !IsReadOnly()) GetFocusHandler()->OnSetFocus(*this);
}

void CPWL_Edit::OnKillFocus() {
  SetVScrollNeeded(false);
  GetEdit().SelectNone();
  if (GetCaret()) GetCaret()->SetCaret(false, {}, {});
  if (GetFocusHandler() && !IsReadOnly()) GetFocusHandler()->OnKillFocus(*this);
  if (date_edit_) date_edit_->SetPopup(false);
  ShrinkBack();
}

// ---- Places ----

CJXQ_FloatRect CPWL_Edit::GetWindowRect() const {
  CJXQ_FloatRect rect = CPWL_Wnd::GetWindowRect();
  if (date_edit_ && date_edit_->IsOpen()) rect.Union(date_edit_->GetFocusRect());
  return rect;
}

CJXQ_FloatRect CPWL_Edit::GetFocusRect() const {
  CJXQ_FloatRect rect = CPWL_Wnd::GetFocusRect();
  if (date_edit_ && date_edit_->IsOpen()) rect.Union(date_edit_->GetFocusRect());
  return rect;
}

CJXQ_FloatRect CPWL_Edit::GetClientRect() const {
  const CJXQ_FloatRect window = CPWL_Wnd::GetWindowRect();
  const auto frame = static_cast<float>(GetBorderWidth() + GetInnerFrameWidth());
  CJXQ_FloatRect client = window;
  client.Inflate(-frame, -frame);
  if (GetVScrollBar()) client.right -= GetVScrollBar()->GetBarWidth();
  client.Normalize();
  return window.ContainsRect(client) ? client : CJXQ_FloatRect{};
}

bool CPWL_Edit::IsEditScrollBarShown() const {
  if (GetParentWindow()) return false;
  if (date_edit_) return date_edit_->IsEditScrollBarShown();
  return GetVScrollBar() && GetVScrollBar()->IsVisible();
}

void CPWL_Edit::SetVScrollNeeded(bool needed) {
  CPWL_ScrollBar* const bar = GetVScrollBar();
  if (!bar || bar->IsVisible() == needed) return;
  bar->SetVisible(needed);
  CJXQ_FloatRect rect = narrow_rect_;
  if (needed) {
    rect = narrow_rect_ = CPWL_Wnd::GetWindowRect();
    rect.right += CPWL_ScrollBar::kWidth;
  }
  Move(rect, /*reposition=*/true, /*repaint=*/true);
}

void CPWL_Edit::RepositionChildren() {
  if (CPWL_ScrollBar* const bar = GetVScrollBar()) {
    const CJXQ_FloatRect& text = narrow_rect_;
    bar->Move({text.right, text.right + CPWL_ScrollBar::kWidth, text.bottom, text.top}, /*reposition=*/true,
              /*repaint=*/false);
  }
  CPWL_EditCtrl::RepositionChildren();
}
