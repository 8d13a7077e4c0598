/*
 * Joins a text, a button and a list into one control that grows while its list is open. A press on
 * the button toggles the popup through SetPopup, which resizes the control; RepositionChildren
 * then divides the new area by `open_`, `opens_upward_` and `closed_rect_`. Keys go to the text or
 * move the list's hot item. A choice from the list, by pointer or by key, runs through
 * ChooseAndReport, which applies it, reports it and takes it back if it is refused. After that
 * report the control may be gone, so callers must not touch it when told so.
 */
#include "pdf/form/controls/combo_box.h"

#include <algorithm>

#include "pdf/form/controls/keys.h"
#include "pdf/form/controls/painter.h"
#include "pdf/form/controls/scroll_bar.h"

// ---- The buttons of popups ----

CPWL_CreateParams pdf::PopupButton::ParamsFrom(const CPWL_CreateParams& parent) {
  CPWL_CreateParams params = parent;
  // Replaces the parent's style as a whole, so none of its other flags reach the button.
  params.style = PWL_STYLE_CHILD | PWL_STYLE_BORDER | PWL_STYLE_BACKGROUND | PWL_STYLE_VISIBLE;
  params.background = ColorFromRgb(0xDCDCDC);
  params.border_style = CPWL_BorderStyle::Beveled;
  params.border_width = 1;
  params.border_color = GrayColor(0);
  params.cursor = cursor::kArrow;
  return params;
}

bool pdf::PopupButton::OnPointer(const PointerEvent& event) {
  if (event.kind == PointerKind::LeftDown) {
    // Captured first, because the parent may move this button while it handles the press; the
    // release still arrives here.
    SetCapture();
    GetParentWindow()->OnButtonPressed(*this);
    return true;
  }
  if (event.kind != PointerKind::LeftUp) return CPWL_Wnd::OnPointer(event);
  ReleaseCapture();
  return true;
}

namespace {

class CPWL_CBButton final : public pdf::PopupButton {
 public:
  const char* GetClassName() const override { return "CPWL_CBButton"; }

 protected:
  void Draw(pdf::Canvas& canvas) override {
    constexpr float kLeastWidth = 6, kLeastHeight = 3;
    const CJXQ_FloatRect rect = GetWindowRect();
    if (canvas.IsScreen()) {
      CJXQ_FloatRect face = rect;
      face.Inflate(0, -0.75f);
      const bool is_pressed = GetAppearanceState() == pdf::ControlState::Pressed;
      canvas.FillRect(face, pdf::ColorFromRgb(is_pressed ? 0xE6E6E6 : 0xF2F2F2));
    } else {
      CPWL_Wnd::Draw(canvas);
    }
    // The arrow is 6 wide and 3 high and is left out where it would fill the button.
    if (rect.Width() <= kLeastWidth || rect.Height() <= kLeastHeight) return;
    const CJXQ_PointF centre = rect.Center();
    // y grows upward: with -1.5 the tip lies below the base and the arrow points down; while the
    // list is open it points up.
    const float tip = GetParentWindow()->IsPopupShown() ? 1.5f : -1.5f;
    CJXQ_PathData arrow;
    arrow.MoveTo(centre.x - 3, centre.y - tip);
    arrow.LineTo(centre.x, centre.y + tip);
    arrow.LineTo(centre.x + 3, centre.y - tip);
    if (canvas.IsScreen()) {
      canvas.Stroke(arrow, pdf::ColorFromRgb(0x666666), {.width = 0.75f});
    } else {
      canvas.Fill(arrow, pdf::GrayColor(0));
    }
  }
};

class CPWL_CBListBox final : public CPWL_ListBox {
 public:
  bool OnPointer(const PointerEvent& event) override {
    if (event.kind == PointerKind::Wheel) return ScrollByWheel(event.wheel);
    if (event.kind != PointerKind::LeftUp) return CPWL_ListBox::OnPointer(event);
    CPWL_Wnd::OnPointer(event);
    // EndPress comes first so that the press ends even if the pointer has left the list. Letting
    // go out there chooses nothing.
    if (!EndPress() || !HitTestClient(event.point)) return true;
    // Choose returns true when the control may be gone, hence the negation. Nothing of this object
    // may be used afterwards.
    return !static_cast<CPWL_ComboBox*>(GetParentWindow())->Choose(/*key_down=*/false, event.keys);
  }
};

}  // namespace

// ---- Life ----

void CPWL_ComboBox::OnCreate(CPWL_CreateParams& params) { params.style &= ~(PWL_STYLE_VSCROLL | 0x10000000); }

void CPWL_ComboBox::CreateChildren(const CPWL_CreateParams& params) {
  constexpr float kListFontSize = 12;
  const bool has_auto_size = HasFlag(PWL_STYLE_AUTOFONTSIZE);

  CPWL_CreateParams edit = params;
  // Places are given by RepositionChildren once all three children exist.
  edit.rect = {};
  edit.style = PWL_STYLE_CHILD | PWL_STYLE_BORDER | PWL_STYLE_VISIBLE | pdf::edit_style::kUndo |
               pdf::edit_style::kAutoScroll | pdf::edit_style::kMiddle;
  if (has_auto_size) edit.style |= PWL_STYLE_AUTOFONTSIZE;
  // Without kEditable the text changes only through the list, so typing is blocked in the edit
  // itself too.
  if (!IsEditable() || IsReadOnly()) {
    edit.style |= PWL_STYLE_READONLY;
  } else {
    edit.style |= params.style & pdf::edit_style::kSpelling;
  }
  edit.border_style = CPWL_BorderStyle::Solid;
  edit.border_width = 0;
  edit.text_placement.left = static_cast<float>(params.border_width);
  edit_ = AddChild(std::make_unique<CPWL_Edit>(), edit);

  button_ = AddChild(std::make_unique<CPWL_CBButton>(), pdf::PopupButton::ParamsFrom(params));

  CPWL_CreateParams list = params;
  list.rect = {};
  // PWL_STYLE_VISIBLE is missing on purpose: the list stays hidden until RepositionChildren runs
  // with `open_` set.
  list.style = PWL_STYLE_CHILD | PWL_STYLE_BORDER | PWL_STYLE_BACKGROUND | PWL_STYLE_VSCROLL;
  list.border_style = CPWL_BorderStyle::Solid;
  list.border_width = 1;
  list.cursor = pdf::cursor::kArrow;
  // The size cannot be fitted to the field here, so the list gets a fixed one.
  if (has_auto_size) list.font_size = kListFontSize;
  if (list.border_color.type == DAColorType::None) list.border_color = pdf::GrayColor(0);
  if (list.background.type == DAColorType::None) list.background = pdf::GrayColor(1);
  list_ = AddChild(std::make_unique<CPWL_CBListBox>(), list);
}

void CPWL_ComboBox::SetFillerNotify(IPWL_Filler_Notify* filler) {
  filler_ = filler;
  edit_->SetFillerNotify(filler);
  list_->SetFillerNotify(filler);
}

void CPWL_ComboBox::RepositionChildren() {
  constexpr float kButtonWidth = 10, kGap = 1;
  if (!edit_ || !button_ || !list_) return;
  CJXQ_FloatRect strip = GetClientRect(), popup = GetWindowRect();
  if (open_) {
    // While open, the window holds both parts. A field from 100 to 120 with border 1 and a list of
    // 60 below spans 40 to 120: the strip becomes 101 to 119, the popup 40 to 100.
    const float height = closed_rect_.Height() - 2 * static_cast<float>(GetBorderWidth());
    if (opens_upward_) {
      strip.top = strip.bottom + height;
      popup.bottom += closed_rect_.Height();
    } else {
      strip.bottom = strip.top - height;
      popup.top -= closed_rect_.Height();
    }
  }
  CJXQ_FloatRect button = strip, text = strip;
  // In a field narrower than the button, both parts stop at the left edge instead of crossing it.
  button.left = std::max(strip.right - kButtonWidth, strip.left);
  text.right = std::max(button.left - kGap, strip.left);
  button_->Move(button, /*reposition=*/true, /*repaint=*/false);
  edit_->Move(text, /*reposition=*/true, /*repaint=*/false);
  if (open_) {
    list_->Move(popup, /*reposition=*/true, /*repaint=*/false);
    // Shows the list alone and leaves its children's visibility to it, whereas hiding below takes
    // the children along.
    list_->SetOwnVisible(true);
    list_->ScrollIntoView(selected_);
  } else {
    list_->SetVisible(false);
  }
}

// ---- The list ----

int CPWL_ComboBox::GetFirstHotItem() const {
  const int selected = list_->GetSelectedIndex();
  return selected >= 0 ? selected : shown_;
}

// Opens or closes the list. Nothing happens if it is in that state already or has no content, and
// opening also needs a filler and attached data to find a place.
void CPWL_ComboBox::SetPopup(bool open) {
  constexpr int kFewItems = 3;
  constexpr float kLeastHeight = 0.0001f;
  if (!list_ || open == open_) return;
  CJXQ_ListCtrl& options = list_->GetList();
  if (options.GetContentHeight() <= kLeastHeight) return;
  if (!open) {
    // Must come before Move, which lays out the children by this flag.
    open_ = false;
    options.SetHotItem(GetFirstHotItem());
    Move(closed_rect_, /*reposition=*/true, /*repaint=*/true);
    if (list_->GetVScrollBar()) list_->GetVScrollBar()->press_strip = {};
    return;
  }
  if (!filler_ || !GetAttachedData()) return;
  const float frame = 2 * static_cast<float>(list_->GetBorderWidth());
  // Ask for room for three options at least if there are more: with 10 options of height 14 and
  // border 1 that is 3 * 14 + 2 = 44. Shorter lists set no minimum.
  const float least =
      options.GetItemCount() > kFewItems ? kFewItems * options.GetFirstItemHeight() + frame : 0;
  const pdf::PopupPlace place =
      filler_->PlacePopup(*GetAttachedData(), least, options.GetContentHeight() + frame, /*width=*/0);
  if (place.height > kLeastHeight) {
    open_ = true;
    opens_upward_ = place.opens_upward;
    // The closed place is kept before the window grows. Both the layout and the later closing
    // start from it.
    CJXQ_FloatRect rect = closed_rect_ = GetWindowRect();
    place.opens_upward ? rect.top += place.height : rect.bottom -= place.height;
    Move(rect, /*reposition=*/true, /*repaint=*/true);
  }
  options.SetHotItem(GetFirstHotItem());
  // An edit that takes no typing has no use for the keys, so the list gets them. SetFocus follows
  // the same rule.
  if (!edit_ || edit_->IsReadOnly()) list_->SetFocus();
  if (CPWL_ScrollBar* const bar = list_->GetVScrollBar(); bar && button_) {
    const CJXQ_FloatRect button = button_->GetClientRect(), area = bar->GetClientRect();
    bar->press_strip = {std::min(button.left, area.left), std::max(button.right, area.right)};
  }
}

void CPWL_ComboBox::SetSelect(int index) {
  list_->SelectItem(index);
  edit_->SetText(list_->GetCurrentText());
  selected_ = index;
}

// Puts the list's current text in place of the whole text. `changed_` is set only if the index
// differs; after typing it is -1, so any option then counts as a change.
void CPWL_ComboBox::CopyListTextToEdit() {
  edit_->SelectAll();
  edit_->ReplaceSelection(list_->GetCurrentText());
  edit_->SelectAll();
  if (list_->GetSelectedIndex() == selected_) return;
  selected_ = list_->GetSelectedIndex();
  changed_ = true;
}

void CPWL_ComboBox::SelectEditTextIfEditable() {
  if (IsEditable()) edit_->SelectAll();
}

// Index and text are taken before `choose` runs, since the report comes after the choice has been
// applied and may refuse it.
bool CPWL_ComboBox::ChooseAndReport(const std::function<void()>& choose, bool key_down, Flags flags) {
  const int index = selected_;
  const CJXQ_WideString text = GetText();
  choose();
  const pdf::KeyStrokeVerdict verdict = list_->NotifySelectionChanged(key_down, flags);
  // On exit the control may be gone, so no member is touched on this way out.
  if (verdict.exit || !verdict.refused) return verdict.exit;
  SetSelect(index);
  // An index of -1 stands for no option, so typed text has to be put back by itself.
  if (index < 0) SetEditText(text);
  return false;
}

bool CPWL_ComboBox::Choose(bool key_down, Flags flags) {
  const auto choose = [&] {
    // The text is copied and the focus moved to the edit before the list closes.
    CopyListTextToEdit();
    SelectEditTextIfEditable();
    edit_->SetFocus();
    SetPopup(false);
    has_moved_ = false;
  };
  return ChooseAndReport(choose, key_down, flags);
}

// ---- Keys and focus ----

void CPWL_ComboBox::SetFocus() {
  if (open_ && list_ && (!edit_ || edit_->IsReadOnly())) {
    list_->SetFocus();
  } else if (edit_) {
    edit_->SetFocus();
  }
}

void CPWL_ComboBox::KillFocus() {
  if (list_) list_->GetList().EndTypeAhead();
  // Closed before the base class lets go of the focus, so a control without focus leaves no popup
  // open.
  SetPopup(false);
  CPWL_Wnd::KillFocus();
}

bool CPWL_ComboBox::SetCompositionText(std::u16string_view text, int caret) {
  if (!IsEditable() || !edit_) return false;
  // Text being composed no longer stands for an option.
  selected_ = -1;
  return edit_->SetCompositionText(text, caret);
}

// Compares the texts rather than the keys, so moving the insertion point does not undo the choice
// of an option.
void CPWL_ComboBox::NoteTyping(const CJXQ_WideString& before) {
  if (!edit_ || edit_->GetText() == before) return;
  selected_ = -1;
  has_moved_ = false;
}

bool CPWL_ComboBox::OnKeyDown(int key, Flags flags) {
  if (!edit_ || !list_) return false;
  CJXQ_ListCtrl& options = list_->GetList();
  switch (key) {
    case pdf::key::kEnter: {
      // The hot item, which the arrow keys move, goes before the selected one.
      const int target = options.GetHotIndex() >= 0 ? options.GetHotIndex() : options.GetSelectedIndex();
      if (!options.IsValidIndex(target)) return true;
      if (!open_ && !has_moved_) return true;  // what was typed stays
      options.SelectItem(target);
      Choose(/*key_down=*/true, flags);  // after which the control may be gone
      return true;
    }
    case pdf::key::kUp:
    case pdf::key::kDown:
      if (IsReadOnly()) return true;
      // The first arrow key starts from the current option and then moves on by one.
      if (options.GetHotIndex() < 0) options.SetHotItem(GetFirstHotItem());
      key == pdf::key::kUp ? options.HotPrevious() : options.HotNext();
      // In an open list the arrows only move the hot item, and Enter takes it over. In a closed
      // one each step is a choice and is reported at once.
      if (open_) {
        changed_ = has_moved_ = true;
        return true;
      }
      ChooseAndReport(
          [&] {
            options.SelectItem(options.GetHotIndex());
            CopyListTextToEdit();
          },
          /*key_down=*/true, flags);  // after which the control may be gone
      return true;
    default:
      break;
  }
  const bool is_command = IsCtrlKeyDown(flags) && !IsAltKeyDown(flags);
  // Without typing, copying and selecting all are the only keys that reach the edit.
  if (!IsEditable() && !(is_command && (key == 'C' || key == 'A'))) return false;
  const CJXQ_WideString before = edit_->GetText();
  const bool is_used = edit_->OnKeyDown(key, flags);
  NoteTyping(before);
  return is_used;
}

bool CPWL_ComboBox::OnChar(char32_t character, Flags flags) {
  if (!edit_ || !list_) return false;
  if (IsEditable()) {
    const CJXQ_WideString before = edit_->GetText();
    const bool is_used = edit_->OnChar(character, flags);
    NoteTyping(before);
    return is_used;
  }
  if (IsReadOnly() || !list_->GetList().TypeAhead(character, IsShiftKeyDown(flags), IsCtrlKeyDown(flags)))
    return false;
  // The list has handled the character already, but `selected_` and the edit's text change only in
  // the copying, so the state saved for a refusal is still the old one.
  return ChooseAndReport([&] { CopyListTextToEdit(); }, /*key_down=*/true, flags);
}
