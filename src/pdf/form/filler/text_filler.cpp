/*
 * Lets the user edit text in a field: builds an edit control from the field's flags and value,
 * passes characters to it, and stores the result. TypedFieldFiller holds what does not depend on
 * the kind of field, such as fonts, starting again after Enter or Escape, and replacing the
 * control while it is in use. CFFL_TextField adds the styles, contents and storing of text fields.
 * Until StoreData runs, the typed text exists only in the control, so anything needed from it must
 * be read before the control is dropped. Scripts can remove the widget or the page during a
 * commit, which is why IsGone is asked before either is touched again.
 */
#include "pdf/form/filler/text_filler.h"

#include "pdf/form/controls/edit.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/interaction/change.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using pdf::EventFlags;
using pdf::Trigger;

namespace edit_style = pdf::edit_style;

namespace {

// Files break lines with CR, LF or both; the control with both.
std::u16string WithPlainBreaks(std::u16string_view text) {
  // Both of the other forms become a single LF, so texts from file and control can be compared.
  // "a\r\nb\rc" gives "a\nb\nc": the CR before an LF is skipped, a lone CR is replaced.
  std::u16string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n') continue;
    plain += text[i] == u'\r' ? u'\n' : text[i];
  }
  return plain;
}

}  // namespace

// ---- Text in a field ----

pdf::TypedFieldFiller::TypedFieldFiller(CPDFDoc_Environment& environment, CPDFSDK_Widget& widget)
    : CFFL_FormFiller(environment, widget), fonts_(environment.EnvGetPDFDocument(), *widget.GetAnnotDict()) {
  fonts_.SetSystemHandler(environment.GetSystemHandler());
}

// With several flags combined, one of them being set is enough.
bool pdf::TypedFieldFiller::HasFieldFlag(int flag) const { return (GetWidget().GetFieldFlags() & flag) != 0; }

// The parameters carry the addresses of this filler and of its font map, so the filler has to
// outlive the controls made with them.
CPWL_CreateParams pdf::TypedFieldFiller::BuildCreateParams() {
  CPWL_CreateParams params = CFFL_FormFiller::BuildCreateParams();
  fonts_.UpdateDefaultFont();  // the field may have got another since it was last clicked
  params.font_map = &fonts_;
  params.focus_handler = this;
  if (!HasFieldFlag(field_flag::kDoNotSpellCheck | field_flag::kPassword))
    params.style |= edit_style::kSpelling;
  return params;
}

// Replaces the control of a view by a new one, either with what was typed or with the field's
// present value. Focus, look, selection and text belong to the old control and are therefore read
// before DropWindow. Returns null if no new control can be made.
CPWL_Wnd* pdf::TypedFieldFiller::RebuildWindow(CPDFSDK_ViewPage& view, bool keep_typed_value) {
  CPWL_Wnd* const old = FindWindow(&view);
  const bool had_focus = old && old->IsOnKeyboardPath(old);
  const ControlState state = old ? old->GetAppearanceState() : ControlState::Normal;
  const CPWL_Edit* const old_edit = GetEditWindow(view);
  const CJXQ_Edit::IndexRange selection = old_edit ? old_edit->GetSel() : CJXQ_Edit::IndexRange();
  const int old_count = GetEditCharCount(view);
  const std::u16string old_text = WithPlainBreaks(GetEditText(view));
  if (keep_typed_value) KeepState(view);
  DropWindow(view);
  CPWL_Wnd* const window = GetWindow(view);
  if (!window) return nullptr;
  if (keep_typed_value) RestoreKeptState(view);
  window->SetAppearanceState(state);
  if (had_focus) window->SetFocus();
  if (keep_typed_value || !old_edit) return window;
  // The caret stays between the same letters, and what was selected is still to be typed over.
  const std::u16string text = WithPlainBreaks(GetEditText(view));
  // If the text behind a position is unchanged, the position moves with it: in "1234" with the
  // caret at 2, a script's "1,234" still ends in "34", so the caret goes to 5 - 4 + 2 = 3.
  // Otherwise the number stays. A caret at the very start stays there, unless the old text was
  // empty: then "No. " puts it at 4, ready for typing on.
  const auto follow = [&](int place) {
    if (place <= 0 && old_count > 0) return place;
    const bool is_same_behind = text.ends_with(old_text.substr(std::min<size_t>(place, old_text.size())));
    return is_same_behind ? GetEditCharCount(view) - old_count + place : place;
  };
  SetEditSelection(follow(selection.begin), follow(selection.end));
  return window;
}

// Drops the control without storing it. Whether anything was lost has to be found out first, as
// the comparison needs the control. The answer tells the caller whether Escape had an effect.
bool pdf::TypedFieldFiller::GiveUp(CPDFSDK_ViewPage& view) {
  const bool had_change = HasUnsavedChange(view);
  InvalidateAndDrop(view, /*drop=*/true);
  return had_change;
}

// Escape is handled here and never reaches the control. The edit begins again before the character
// is passed on, so that there is a control to receive it.
bool pdf::TypedFieldFiller::OnChar(char32_t character, EventFlags flags) {
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  if (character == pdf::key::kEscape && view) return GiveUp(*view);
  // Enter or Escape has ended the edit, but the field still has the focus.
  if (!IsValid() && (character >= ' ' || character == pdf::key::kBackSpace)) BeginAgain(flags);
  return CFFL_FormFiller::OnChar(character, flags);
}

bool pdf::TypedFieldFiller::OnKeyDown(int key, EventFlags flags) {
  // Alt rules pasting out, because AltGr arrives as Ctrl and Alt together on Windows and may be
  // typing a character.
  const bool pastes = key == 'V' && (flags & kCtrlKey) != 0 && (flags & kAltKey) == 0;
  if (!IsValid() && pastes) BeginAgain(flags);
  return CFFL_FormFiller::OnKeyDown(key, flags);
}

// Opens the control again with the caret behind the last character, so typing goes on where the
// text ends instead of replacing it.
bool pdf::TypedFieldFiller::BeginAgain(EventFlags flags) {
  if (!TakeFocus(flags)) return false;
  const int end = GetEditCharCount(*GetCurrentPageView());
  SetEditSelection(end, end);
  return true;
}

// Carries out a key stroke after its script has had its say. Selection and change come from the
// record, not from the control, since the script may have altered them, as when it turns "a" into
// "A".
void pdf::TypedFieldFiller::ApplyActionRecord(CPDFSDK_ViewPage& view, Trigger trigger,
                                              const CPDFSDK_FieldActionData& data) {
  CPWL_Edit* const edit = GetEditWindow(view);
  if (trigger != Trigger::KeyStroke || !edit) return;
  if (!edit->IsFocused()) edit->SetFocus();
  edit->SetSel(data.selection_start, data.selection_end);
  edit->ReplaceSelection(data.change);
}

// Only pure insertion can lack room. Deleting has an empty change, and typing over a selection
// frees space first.
bool pdf::TypedFieldFiller::HasNoRoom(const CPWL_EditCtrl& edit, const CPDFSDK_FieldActionData& data) {
  const bool inserts = !data.change.IsEmpty() && data.selection_start == data.selection_end;
  return inserts && edit.GetEdit().IsTextFull();
}

void pdf::TypedFieldFiller::OnSetFocus(CPWL_Wnd& control) {
  const auto* const edit = dynamic_cast<const CPWL_Edit*>(&control);
  if (!edit) return;
  // The host learns that a password field has the focus, but gets an empty text instead of the
  // contents.
  const bool is_secret = edit->HasFlag(edit_style::kPassword);
  GetEnvironment().GetHost().OnTextFocus(is_secret ? CJXQ_WideString() : edit->GetText());
}

void pdf::TypedFieldFiller::OnKillFocus(CPWL_Wnd& /*control*/) {
  if (UndoRecorder* const recorder = GetEnvironment().GetHost().GetUndoRecorder()) recorder->OnEditingEnded();
}

// Recognises a date field by the format script it calls. A text limited to 1 to 10 characters
// doesn't count, while one without a limit or with 11 and more does.
bool pdf::IsDateField(const CPDFSDK_Widget& widget) {
  constexpr int kLongestShortText = 10;
  const int most = widget.GetMaxLen();
  if (widget.GetFieldType() != FieldType::Text || (most > 0 && most <= kLongestShortText)) return false;
  return ActionGetJavaScript(widget.GetAAction(Trigger::Format)).Find(u"AFDate_FormatEx") >= 0;
}

// ---- Text fields ----

CPWL_CreateParams CFFL_TextField::BuildCreateParams() {
  CPWL_CreateParams params = TypedFieldFiller::BuildCreateParams();
  // A field that may scroll gets a scroll bar if it has several lines and moves along with the
  // caret if it has one. With the flag set it gets neither.
  const bool scrolls = !HasFieldFlag(pdf::field_flag::kDoNotScroll);
  params.style |= edit_style::kUndo;
  const bool has_lines = HasFieldFlag(pdf::field_flag::kMultiLine);
  if (has_lines) {
    params.style |= edit_style::kMultiLine | edit_style::kWrap;
    if (scrolls) params.style |= PWL_STYLE_VSCROLL;
  } else if (scrolls) {
    params.style |= edit_style::kAutoScroll;
  }
  if (const CJXQPDF_FormField* const field = GetWidget().GetFormField())
    params.text_placement = pdf::MixedXfaPlacement(GetWidget().GetPageView().GetSDKDocument(), *field);
  const pdf::VerticalAlignment vertical = params.text_placement.GetVertical(has_lines);
  if (vertical == pdf::VerticalAlignment::Middle) params.style |= edit_style::kMiddle;
  if (vertical == pdf::VerticalAlignment::Bottom) params.style |= edit_style::kBottom;
  if (HasFieldFlag(pdf::field_flag::kPassword)) params.style |= edit_style::kPassword;
  if (HasFieldFlag(pdf::field_flag::kComb)) params.style |= edit_style::kComb;
  switch (GetWidget().GetAlignment()) {
    case 1:
      params.style |= edit_style::kCentre;
      break;
    case 2:
      params.style |= edit_style::kRight;
      break;
    default:
      break;
  }
  return params;
}

// Builds the control in a fixed order: helpers first, then Create, which brings the style flags
// that the following steps ask for, then the limits, and the contents last.
std::unique_ptr<CPWL_Wnd> CFFL_TextField::MakeWindow(const CPWL_CreateParams& params,
                                                     CPDFSDK_ViewPage& /*view*/) {
  auto edit = std::make_unique<CPWL_Edit>();
  edit->SetFillerNotify(&GetEnvironment().FormFillGetOrCreateFormFiller());
  edit->SetUndoRecorder(GetEnvironment().GetHost().GetUndoRecorder());
  edit->Create(params);
  if (const int most = GetWidget().GetMaxLen(); most > 0) {
    // In a comb the maximum length is the number of cells that share the width. In other fields it
    // only limits the typing.
    if (edit->HasFlag(edit_style::kComb)) {
      edit->SetCombCells(most);
    } else {
      edit->SetCharLimit(most);
    }
  }
  const CJXQ_WideString value = GetWidget().GetTextToEdit();
  const CJXQPDF_FormControl* const control = GetWidget().GetFormControl();
  // Without a form control, or if the field yields no rich text, the plain value is shown.
  if (const auto rich = control ? pdf::RichFieldText::Of(*control, GetFonts(), value) : std::nullopt) {
    edit->SetRichText(*rich);
  } else {
    edit->SetText(value);
  }
  // Without scripts nobody would bring the picked date into the field's format.
  if (pdf::IsDateField(GetWidget()) && !edit->IsReadOnly() && GetEnvironment().GetJSRuntime()) {
    edit->CreateDateEdit();
    edit->SetChildrenFirst(true);
  }
  return edit;
}

// Enter ends the edit of a single line, and begins it again.
bool CFFL_TextField::OnChar(char32_t character, EventFlags flags) {
  CPDFSDK_ViewPage* const view = GetCurrentPageView();
  const bool is_end = character == pdf::key::kEnter && !HasFieldFlag(pdf::field_flag::kMultiLine);
  if (!is_end || !view) return TypedFieldFiller::OnChar(character, flags);
  if (!IsValid()) return BeginAgain(flags);
  const pdf::EventScope scope;
  CommitValue(*view, flags);
  // The scripts run by the commit may have removed the widget or the page. Only if both are still
  // there is the control dropped, which leaves the field focused but without an edit until the
  // next character.
  if (!IsGone() && !view->IsGone()) InvalidateAndDrop(*view, /*drop=*/true);
  return true;
}

// Tells a script what the value is. During a key stroke or validation that is the text in the
// control, which is not stored yet. For other triggers, or without a control, it is the value of
// the field.
void CFFL_TextField::FillActionRecord(CPDFSDK_ViewPage& view, Trigger trigger,
                                      CPDFSDK_FieldActionData& data) {
  CPWL_Edit* const edit = GetEditWindow(view);
  if ((trigger != Trigger::KeyStroke && trigger != Trigger::Validate) || !edit) {
    data.value = GetWidget().GetValue();
    return;
  }
  data.value = edit->GetText();
  if (trigger == Trigger::Validate) return;
  data.field_full = HasNoRoom(*edit, data);
  // The script still runs for a full field, but sees that nothing would be inserted.
  if (data.field_full) data.change = data.change_ex = {};
}

// Puts text, style and selection aside while RebuildWindow exchanges the control. RestoreKeptState
// is its counterpart.
void CFFL_TextField::KeepState(CPDFSDK_ViewPage& view) {
  CPWL_Edit* const edit = GetEditWindow(view);
  if (!edit) return;
  const CJXQ_Edit::IndexRange selection = edit->GetSel();
  kept_ = {selection.begin, selection.end, edit->GetText(), edit->GetRichText()};
}

void CFFL_TextField::RestoreKeptState(CPDFSDK_ViewPage& view) {
  CPWL_Edit* const edit = GetEditWindow(view);
  if (!edit) return;
  if (edit->GetText() != kept_.text && kept_.rich_text) {
    edit->SetRichText(*kept_.rich_text, /*undo=*/true);
  } else if (edit->GetText() != kept_.text) {
    edit->SelectAll();
    edit->ReplaceSelection(kept_.text);
  }
  // The selection comes last, because replacing the text moves it.
  edit->SetSel(kept_.selection_start, kept_.selection_end);
}

// Line breaks are levelled on both sides. Otherwise a file's "one\rtwo" would differ from the
// control's "one\r\ntwo", and a mere click would count as a change.
bool CFFL_TextField::HasUnsavedChange(CPDFSDK_ViewPage& view) {
  const CPWL_Edit* const edit = GetEditWindow(view);
  return edit && WithPlainBreaks(edit->GetText()) != WithPlainBreaks(GetWidget().GetTextToEdit());
}

// A text that was changed and put back may have left its field higher than before.
bool CFFL_TextField::NeedsQuietSave(CPDFSDK_ViewPage& view) {
  const CPWL_Edit* const edit = GetEditWindow(view);
  // Growth alone isn't enough: a long text can be too high from the start, and nobody may have
  // typed.
  return edit && edit->HasGrown() && edit->IsModified();
}

// Writes the control's text into the field. The former value is read before that, as it can't be
// recovered once overwritten.
void CFFL_TextField::StoreData(CPDFSDK_ViewPage& view, bool /*page_closes*/) {
  CPWL_Edit* const edit = GetEditWindow(view);
  if (!edit || !GetWidget().GetFormField()) return;
  const CJXQ_WideString former = GetWidget().GetFormField()->FormFieldGetValue();
  if (const auto rich = edit->GetRichText()) {
    GetWidget().SetRichText(edit->GetText(), rich->GetText());
  } else {
    GetWidget().SetValue(edit->GetText(), pdf::Notify::No);
  }
  // An XFA form below the field may have no use for the text. Its own value then returns.
  const CJXQPDF_FormField* const field = IsGone() ? nullptr : GetWidget().GetFormField();
  pdf::XfaWidget* const xfa =
      field ? pdf::MixedXfaField(GetWidget().GetPageView().GetSDKDocument(), *field) : nullptr;
  if (xfa && !xfa->GetValue(*field, /*as_shown=*/false)) {
    // Undoes the storing above. The appearance was made for the refused text and has to be made
    // again for the former one.
    GetWidget().SetValue(former, pdf::Notify::No);
    GetWidget().ResetAppearance();
    xfa->TellInvalid();
  }
  // Storing or the message about the invalid value may have cost the widget its life, so this is
  // asked once more.
  if (!IsGone()) NotifyHostDataChanged();
}
