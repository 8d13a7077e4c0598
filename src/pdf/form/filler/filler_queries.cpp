// What others ask of the control that a widget is edited in, and do to it.

#include <algorithm>

#include "pdf/core/objects/object.h"
#include "pdf/form/controls/buttons.h"
#include "pdf/form/controls/combo_box.h"
#include "pdf/form/controls/scroll_bar.h"
#include "pdf/form/filler/field_filler.h"
#include "pdf/form/model/field_type.h"
#include "pdf/sdk/page_view.h"

using pdf::FieldType;

namespace {

// The control of the view as that of a field of this type; null for others.
template <class Control>
Control* ControlOf(const CFFL_FormFiller& filler, const CPDFSDK_ViewPage* view, FieldType type) {
  CPWL_Wnd* const window = filler.GetWidget().GetFieldType() == type ? filler.FindWindow(view) : nullptr;
  return static_cast<Control*>(window);
}

CPWL_ComboBox* ComboInUse(const CFFL_FormFiller& filler) {
  if (!filler.IsValid()) return nullptr;
  return ControlOf<CPWL_ComboBox>(filler, filler.GetCurrentPageView(), FieldType::ComboBox);
}

// The vertical scroll bar of a text or list, or of a combo box's list.
CPWL_ScrollBar* ScrollBarOf(const CFFL_FormFiller& filler, const CPDFSDK_ViewPage& view) {
  if (const auto* const combo = ControlOf<CPWL_ComboBox>(filler, &view, FieldType::ComboBox))
    return combo->GetListBox() ? combo->GetListBox()->GetVScrollBar() : nullptr;
  const CPWL_Wnd* const window = filler.FindWindow(&view);
  return window ? window->GetVScrollBar() : nullptr;
}

}  // namespace

// ---- The text ----

CPWL_Edit* CFFL_FormFiller::GetEditWindow(const CPDFSDK_ViewPage& view) const {
  if (const auto* const combo = ControlOf<CPWL_ComboBox>(*this, &view, FieldType::ComboBox))
    return combo->GetEdit();
  return ControlOf<CPWL_Edit>(*this, &view, FieldType::Text);
}

int CFFL_FormFiller::GetEditCharCount(const CPDFSDK_ViewPage& view) const {
  const CPWL_Edit* const edit = GetEditWindow(view);
  return edit ? std::max(edit->GetEdit().GetTotalWords(), 0) : 0;
}

float CFFL_FormFiller::GetEditFontSize(const CPDFSDK_ViewPage& view) const {
  const CPWL_Edit* const edit = GetEditWindow(view);
  return edit ? edit->GetFontSize() : 0;
}

CJXQ_WideString CFFL_FormFiller::GetEditText(const CPDFSDK_ViewPage& view) const {
  const CPWL_Edit* const edit = GetEditWindow(view);
  return edit ? edit->GetText() : CJXQ_WideString();
}

bool CFFL_FormFiller::ClearEditText(const CPDFSDK_ViewPage& view) {
  CPWL_Edit* const edit = GetEditWindow(view);
  if (!edit) return false;
  edit->SelectAll();
  edit->Clear();
  return true;
}

bool CFFL_FormFiller::GetEditSelection(const CPDFSDK_ViewPage& view, int& start, int& end) const {
  const CPWL_Edit* const edit = GetEditWindow(view);
  if (!edit) return false;
  const bool is_selected = edit->GetEdit().IsSelected();
  start = is_selected ? edit->GetSel().begin : -1;
  end = is_selected ? edit->GetSel().end : -1;
  return true;
}

bool CFFL_FormFiller::HasEditSelection() const {
  const CPDFSDK_ViewPage* const view = GetCurrentPageView();
  int start = 0, end = 0;
  return valid_ && view && GetEditSelection(*view, start, end) && start < end;
}

void CFFL_FormFiller::SetEditSelection(int start, int end) {
  const CPDFSDK_ViewPage* const view = GetCurrentPageView();
  if (CPWL_Edit* const edit = valid_ && view ? GetEditWindow(*view) : nullptr) edit->SetSel(start, end);
}

void CFFL_FormFiller::InsertTextToEdit(std::u16string_view text) {
  const CPDFSDK_ViewPage* const view = GetCurrentPageView();
  if (CPWL_Edit* const edit = valid_ && view ? GetEditWindow(*view) : nullptr) edit->InsertText(text);
}

bool CFFL_FormFiller::SetFocusTextSize(CPDFSDK_ViewPage& view, int font_index, float size) {
  CPWL_Edit* const edit = GetEditWindow(view);
  return edit && edit->QueryItem(font_index, size);
}

// Back to what the file gives as the default. Radio buttons are released at once.
bool CFFL_FormFiller::ResetToDefault() {
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  if (!valid_ || !view || !FindWindow(view)) return false;
  const pdf::EventScope scope;
  if (auto* const radio = ControlOf<CPWL_RadioButton>(*this, view, FieldType::RadioButton)) {
    radio->SetCheck(false);
    CommitValue(*view, 0);
    if (IsGone()) return true;
  }
  if (CPWL_Edit* const edit = GetEditWindow(*view)) {
    const CJXQPDF_Object* const value = GetFieldAttrInherited(widget_.GetAnnotDict(), "DV");
    edit->SetText(value ? value->GetUnicodeText() : CJXQ_WideString());
  }
  return true;
}

// ---- The caret ----

bool CFFL_FormFiller::GetCaretBox(CPDFSDK_ViewPage& view, CJXQ_FloatRect& rect) const {
  const CPWL_Edit* const edit = GetEditWindow(view);
  if (!edit || !edit->GetCaret()) return false;
  rect = edit->GetCaret()->GetCaretRect();
  return true;
}

// Only the part that lies within the field's border.
bool CFFL_FormFiller::GetCaretLine(CPDFSDK_ViewPage& view, std::vector<CJXQ_PointF>& points) const {
  constexpr float kBorder = 0.75187969f;
  const CPWL_Edit* const edit = GetEditWindow(view);
  if (!edit || !edit->GetCaret()) return false;
  const CJXQ_PointF head = WindowToPagePoint(edit->GetCaret()->GetHead());
  const CJXQ_PointF foot = WindowToPagePoint(edit->GetCaret()->GetFoot());
  const CJXQ_FloatRect field = FloatRectDeflatedCopy(widget_.GetRect(), kBorder);
  const auto clamp = [&](CJXQ_PointF p) {
    return CJXQ_PointF{std::clamp(p.x, field.left, std::max(field.left, field.right)),
                       std::clamp(p.y, field.bottom, std::max(field.bottom, field.top))};
  };
  points = {clamp(head), clamp(foot)};
  return true;
}

bool CFFL_FormFiller::GetEditCaretRect(CPDFSDK_ViewPage& view, CJXQ_FloatRect& rect) const {
  CPWL_Edit* const edit = GetEditWindow(view);
  if (!edit) return false;
  rect = WindowToPageRect(edit->GetCaretRect());
  return true;
}

// ---- Scroll bars and lists ----

bool CFFL_FormFiller::IsOverScrollBar(CPDFSDK_ViewPage& view, CJXQ_PointF point) const {
  const CPWL_ScrollBar* const bar = ScrollBarOf(*this, view);
  return bar && bar->HitTestWindow(PageToWindowPoint(point));
}

bool CFFL_FormFiller::GetScrollThumbRect(CPDFSDK_ViewPage& view, CJXQ_FloatRect& rect) const {
  const CPWL_ScrollBar* const bar = ScrollBarOf(*this, view);
  if (!bar || !bar->IsVisible() || !bar->GetThumb()) return false;
  rect = WindowToPageRect(bar->GetThumb()->GetWindowRect());
  return true;
}

CPWL_Wnd* CFFL_FormFiller::GetWindowAtPoint(CPDFSDK_ViewPage& view, CJXQ_PointF point) const {
  const auto* const combo = ControlOf<CPWL_ComboBox>(*this, &view, FieldType::ComboBox);
  if (combo) {
    const CJXQ_PointF inside = PageToWindowPoint(point);
    for (CPWL_Wnd* const child :
         {static_cast<CPWL_Wnd*>(combo->GetEdit()), static_cast<CPWL_Wnd*>(combo->GetListBox())}) {
      if (child && child->HitTestWindow(inside)) return child;
    }
  }
  return FindWindow(&view);
}

bool CFFL_FormFiller::ComboBoxQuery(const CPDFSDK_ViewPage& view) const {
  const CPWL_Wnd* const window = FindWindow(&view);
  return window && window->IsPopupShown();
}

bool CFFL_FormFiller::TextFieldQuery(const CPDFSDK_ViewPage& view) const {
  const CPWL_Wnd* const window = FindWindow(&view);
  return window && window->IsEditScrollBarShown();
}

bool CFFL_FormFiller::ListBoxQuery(const CPDFSDK_ViewPage& view) const {
  const CPWL_Wnd* const window = FindWindow(&view);
  return window && window->IsListScrollBarShown();
}

int CFFL_FormFiller::GetComboCurSel() const {
  const CPWL_ComboBox* const combo = ComboInUse(*this);
  return combo ? combo->GetSelect() : -1;
}

std::vector<int> CFFL_FormFiller::GetComboSelectedIndices() const {
  const int selected = GetComboCurSel();
  return selected < 0 ? std::vector<int>() : std::vector{selected};
}

void CFFL_FormFiller::SetComboCurSel(int index) {
  if (CPWL_ComboBox* const combo = ComboInUse(*this)) combo->SetSelect(index);
}

bool CFFL_FormFiller::IsCheckBoxChecked() const {
  const auto* const box = ControlOf<CPWL_CheckBox>(*this, GetCurrentPageView(), FieldType::CheckBox);
  return valid_ && box && box->IsChecked();
}

void CFFL_FormFiller::SetCheckBoxChecked(bool checked) {
  auto* const box = ControlOf<CPWL_CheckBox>(*this, GetCurrentPageView(), FieldType::CheckBox);
  if (valid_ && box) box->SetCheck(checked);
}
