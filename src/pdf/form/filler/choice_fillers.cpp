/*
 * Carries choices between combo or list boxes and their widgets. MakeWindow fills a control from
 * the widget, HasUnsavedChange compares the two and StoreData writes the choice back. KeepState
 * and RestoreKeptState hold what the user has chosen but not yet stored, so that it can be put
 * into another control. ChoiceFiller lets its base class handle each event first and then calls
 * CommitOnSelect, which commits at once if the field asks for it.
 */
#include "pdf/form/filler/choice_fillers.h"

#include <algorithm>

#include "pdf/form/controls/combo_box.h"
#include "pdf/form/model/form_field.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using pdf::EventFlags;
using pdf::Trigger;

// Scripts may have a list made anew between two letters of a name.
CPWL_Wnd* pdf::ChoiceFiller::RebuildWindow(CPDFSDK_ViewPage& view, bool keep_typed_value) {
  const CJXQ_ListCtrl* const old = FindOptions(view);
  // Copied before the rebuild, because `old` points into the window that is about to be replaced
  // and must not be used after it.
  const CJXQ_ListCtrl::Typed typed = old ? old->GetTyped() : CJXQ_ListCtrl::Typed();
  CPWL_Wnd* const window = TypedFieldFiller::RebuildWindow(view, keep_typed_value);
  // The options are looked up anew, since the new window has a list of its own or may have none.
  if (CJXQ_ListCtrl* const options = FindOptions(view)) options->GoOnTyping(typed);
  return window;
}

// ---- Commit on selection ----

void pdf::ChoiceFiller::CommitOnSelect(CPDFSDK_ViewPage& view, EventFlags flags) {
  const CPWL_Wnd* const window = IsGone() || view.IsGone() || !IsValid() ? nullptr : FindWindow(&view);
  // While the popup is open the user is still choosing, so nothing is committed. The test for a
  // change keeps events that choose nothing from committing again.
  if (!window || window->IsPopupShown() || !HasFieldFlag(field_flag::kCommitOnSelection) ||
      !HasUnsavedChange(view))
    return;
  // The commit may end the filler or the page view, so both are checked once more before anything
  // is rebuilt.
  CommitValue(view, flags);
  // The user may go on choosing, from what scripts have made of the choice.
  if (!IsGone() && !view.IsGone() && HasUnsavedChange(view)) RebuildWindow(view, /*keep_typed_value=*/false);
}

bool pdf::ChoiceFiller::OnPointer(CPDFSDK_ViewPage& view, const PointerEvent& event) {
  const EventScope scope;
  const bool is_used = TypedFieldFiller::OnPointer(view, event);
  // The choice is settled on release; committing on a press or a move would store options merely
  // passed on the way.
  if (event.kind == PointerKind::LeftUp) CommitOnSelect(view, event.keys);
  return is_used;
}

bool pdf::ChoiceFiller::OnKeyDown(int key, EventFlags flags) {
  const EventScope scope;
  const bool is_used = TypedFieldFiller::OnKeyDown(key, flags);
  // Any key may have moved the choice, for example an arrow; CommitOnSelect finds out whether one
  // did.
  if (CPDFSDK_ViewPage* const view = IsGone() ? nullptr : GetCurrentPageView()) CommitOnSelect(*view, flags);
  return is_used;
}

bool pdf::ChoiceFiller::OnChar(char32_t character, EventFlags flags) {
  const EventScope scope;
  const bool is_used = TypedFieldFiller::OnChar(character, flags);
  const bool is_typed = HasFieldFlag(field_flag::kEditable);
  // In an editable field letters are text, not a choice, and committing here would store a
  // half-typed word. Otherwise a letter can lead to an option, which counts as a selection.
  CPDFSDK_ViewPage* const view = IsGone() || is_typed ? nullptr : GetCurrentPageView();
  if (view) CommitOnSelect(*view, flags);
  return is_used;
}

// ---- Combo boxes ----

CPWL_ComboBox* CFFL_ComboBox::Find(const CPDFSDK_ViewPage& view) const {
  return static_cast<CPWL_ComboBox*>(FindWindow(&view));
}

CJXQ_ListCtrl* CFFL_ComboBox::FindOptions(const CPDFSDK_ViewPage& view) const {
  CPWL_ComboBox* const combo = Find(view);
  // Null both without a window and without a list box in it, so callers need a single test.
  return combo && combo->GetListBox() ? &combo->GetListBox()->GetList() : nullptr;
}

CPWL_CreateParams CFFL_ComboBox::BuildCreateParams() {
  CPWL_CreateParams params = ChoiceFiller::BuildCreateParams();
  // The control must agree with the field here: HasUnsavedChange and StoreData ask the field's
  // flag, not the control, whether text may be typed.
  if (HasFieldFlag(pdf::field_flag::kEditable)) params.style |= CPWL_ComboBox::kEditable;
  return params;
}

std::unique_ptr<CPWL_Wnd> CFFL_ComboBox::MakeWindow(const CPWL_CreateParams& params,
                                                    CPDFSDK_ViewPage& /*view*/) {
  auto combo = std::make_unique<CPWL_ComboBox>();
  combo->Create(params);
  combo->SetFillerNotify(&GetEnvironment().FormFillGetOrCreateFormFiller());
  const CPDFSDK_Widget& widget = GetWidget();
  const int count = widget.CountOptions();
  for (int i = 0; i < count; ++i) combo->AddItem(widget.GetOptionLabel(i));
  const int selected = widget.GetSelectedIndex(0);
  combo->SetSelect(selected);
  // Without a selected option the value may be text typed earlier, so it is shown as it stands,
  // and the list is pointed to the option found for that value.
  if (selected < 0) {
    combo->SetEditText(widget.GetValue());
    if (const CJXQPDF_FormField* const field = widget.GetFormField())
      combo->SetShownOption(field->FormFieldFindOptionValue(widget.GetValue()));
  }
  return combo;
}

void CFFL_ComboBox::FillActionRecord(CPDFSDK_ViewPage& view, Trigger trigger, CPDFSDK_FieldActionData& data) {
  CPWL_ComboBox* const combo = Find(view);
  // During a keystroke or a validation the new value exists only in the control; other triggers
  // get the stored one.
  if ((trigger != Trigger::KeyStroke && trigger != Trigger::Validate) || !combo) {
    data.value = GetWidget().GetValue();
    return;
  }
  data.value = combo->GetText();
  if (trigger == Trigger::Validate) return;
  // Reached for keystrokes only, as a validation needs no more than the text.
  data.field_full = HasNoRoom(*combo->GetEdit(), data);
  const CJXQPDF_FormField* const field = GetWidget().GetFormField();
  // The export value goes with a selected option; typed text has none and leaves this empty.
  data.change_ex = field && combo->GetSelect() >= 0 ? field->FormFieldGetOptionExportValue(combo->GetSelect())
                                                    : CJXQ_WideString();
  // Must follow the line above, which would otherwise fill change_ex again. A full field takes no
  // change at all.
  if (data.field_full) data.change = data.change_ex = {};
}

void CFFL_ComboBox::KeepState(CPDFSDK_ViewPage& view) {
  const CPWL_ComboBox* const combo = Find(view);
  if (!combo) return;
  const CJXQ_Edit::IndexRange selection = combo->GetEdit()->GetSel();
  // Both index and text are kept, because an index of -1 says nothing about what was typed.
  kept_ = {combo->GetSelect(), selection.begin, selection.end, combo->GetText()};
}

void CFFL_ComboBox::RestoreKeptState(CPDFSDK_ViewPage& view) {
  CPWL_ComboBox* const combo = Find(view);
  if (!combo) return;
  // A selected option brings its own label. Typed text is put back before its selection, whose
  // positions count in that text.
  if (kept_.index >= 0) {
    combo->SetSelect(kept_.index);
  } else {
    combo->SetEditText(kept_.text);
    combo->GetEdit()->SetSel(kept_.selection_start, kept_.selection_end);
  }
}

bool CFFL_ComboBox::HasUnsavedChange(CPDFSDK_ViewPage& view) {
  const CPWL_ComboBox* const combo = Find(view);
  if (!combo) return false;
  // Where an option is selected, or nothing else is possible, the indexes decide. Text is compared
  // only if it was typed: with no option selected, "abc" differs from a stored "ab".
  if (!HasFieldFlag(pdf::field_flag::kEditable) || combo->GetSelect() >= 0)
    return combo->GetSelect() != GetWidget().GetSelectedIndex(0);
  return combo->GetText() != GetWidget().GetValue();
}

void CFFL_ComboBox::StoreData(CPDFSDK_ViewPage& view, bool /*page_closes*/) {
  const CPWL_ComboBox* const combo = Find(view);
  if (!combo) return;
  CPDFSDK_Widget& widget = GetWidget();
  const int option = combo->GetSelect();
  // In an editable box the option counts only while the text still equals its label. If "Red" was
  // chosen and then changed to "Reds", the text is stored as the value. A box that is not editable
  // and has no option selected leaves the widget as it is.
  if (option >= 0 &&
      (!HasFieldFlag(pdf::field_flag::kEditable) || combo->GetText() == widget.GetOptionLabel(option))) {
    widget.SetOptionSelected(option, true, pdf::Notify::No);
  } else if (HasFieldFlag(pdf::field_flag::kEditable)) {
    widget.SetValue(combo->GetText(), pdf::Notify::No);
  }
  NotifyHostDataChanged();
}

// ---- List boxes ----

CPWL_ListBox* CFFL_ListBox::Find(const CPDFSDK_ViewPage& view) const {
  return static_cast<CPWL_ListBox*>(FindWindow(&view));
}

CJXQ_ListCtrl* CFFL_ListBox::FindOptions(const CPDFSDK_ViewPage& view) const {
  CPWL_ListBox* const list = Find(view);
  return list ? &list->GetList() : nullptr;
}

CPWL_CreateParams CFFL_ListBox::BuildCreateParams() {
  constexpr float kUsualSize = 12;
  CPWL_CreateParams params = ChoiceFiller::BuildCreateParams();
  params.style |= PWL_STYLE_VSCROLL;
  if (HasFieldFlag(pdf::field_flag::kMultiSelect)) params.style |= CPWL_ListBox::kMultipleSelection;
  // A list gets a fixed size of 12 in place of an automatic one.
  if ((params.style & PWL_STYLE_AUTOFONTSIZE) != 0) params.font_size = kUsualSize;
  params.focus_handler = nullptr;
  return params;
}

std::unique_ptr<CPWL_Wnd> CFFL_ListBox::MakeWindow(const CPWL_CreateParams& params,
                                                   CPDFSDK_ViewPage& /*view*/) {
  auto list = std::make_unique<CPWL_ListBox>();
  list->Create(params);
  list->SetFillerNotify(&GetEnvironment().FormFillGetOrCreateFormFiller());
  const CPDFSDK_Widget& widget = GetWidget();
  const int count = widget.CountOptions();
  for (int i = 0; i < count; ++i) list->AddItem(widget.GetOptionLabel(i));
  if (const CJXQPDF_FormField* const field = widget.GetFormField()) {
    const std::vector<int> selection = field->GetSelection();
    for (const int option : selection) list->SelectItem(option);
    // The caret goes to the first option of the field's own order, which need not be the topmost.
    if (!selection.empty()) list->SetCaretIndex(selection.front());
  }
  // Comes last, so that selecting options and placing the caret do not decide which part of the
  // list shows.
  list->ScrollItemToTop(widget.GetTopVisibleIndex());
  return list;
}

std::vector<int> CFFL_ListBox::ShownSelection(const CPDFSDK_ViewPage& view) const {
  std::vector<int> selection;
  const CPWL_ListBox* const list = Find(view);
  // Runs upwards, so the result is in ascending order, on which HasUnsavedChange relies. Without a
  // list it is empty.
  for (int i = 0; list && i < list->GetItemCount(); ++i) {
    if (list->IsSelected(i)) selection.push_back(i);
  }
  return selection;
}

void CFFL_ListBox::FillActionRecord(CPDFSDK_ViewPage& view, Trigger trigger, CPDFSDK_FieldActionData& data) {
  // Several options do not fit into one value, so it is emptied whatever the trigger.
  if (HasFieldFlag(pdf::field_flag::kMultiSelect)) {
    data.value = {};
  } else if (trigger == Trigger::Validate) {
    // A validation is about the new choice, so it reads the control, while the focus triggers
    // below report the stored one. With other triggers, or with nothing selected on a focus
    // change, data.value stays as it came.
    if (const CPWL_ListBox* const list = Find(view)) data.value = list->GetCurrentText();
  } else if (trigger == Trigger::GetFocus || trigger == Trigger::LoseFocus) {
    if (const int option = GetWidget().GetSelectedIndex(0); option >= 0)
      data.value = GetWidget().GetOptionLabel(option);
  }
}

void CFFL_ListBox::KeepState(CPDFSDK_ViewPage& view) { kept_ = ShownSelection(view); }

void CFFL_ListBox::RestoreKeptState(CPDFSDK_ViewPage& view) {
  CPWL_ListBox* const list = Find(view);
  if (!list) return;
  // A new control starts with the stored selection. Without clearing it, options the user had
  // deselected would come back.
  list->GetList().ClearSelection();
  for (const int option : kept_) list->SelectItem(option);
}

bool CFFL_ListBox::HasUnsavedChange(CPDFSDK_ViewPage& view) {
  const CJXQPDF_FormField* const field = GetWidget().GetFormField();
  if (!field || !Find(view)) return false;
  std::vector<int> stored = field->GetSelection();
  // The field may hold its selection in another order: a stored 3, 1 must equal a shown 1, 3.
  std::ranges::sort(stored);
  return ShownSelection(view) != stored;
}

void CFFL_ListBox::StoreData(CPDFSDK_ViewPage& view, bool /*page_closes*/) {
  const CPWL_ListBox* const list = Find(view);
  CJXQPDF_FormField* const field = GetWidget().GetFormField();
  if (!list || !field) return;
  // Read before anything is stored, so that the effects of storing cannot change it.
  const int top = list->GetList().GetTopIndex();
  field->SetSelection(ShownSelection(view), pdf::Notify::No);
  GetWidget().SyncToXFAWidget();
  GetWidget().SetTopIndex(top);
  // Follows the selection and the top index, so the new appearance can show both.
  GetWidget().ResetFieldAppearances(/*value_changed=*/true);
  NotifyHostDataChanged();
}
