/*
 * Connects the form model with the widgets on the pages in use. Before a value changes, keystroke
 * and validate scripts may refuse it; afterwards the document is marked as changed, the XFA field
 * is synced, the calculate scripts run, and the field is drawn again. A map from widget
 * dictionaries to widgets tells which controls have one now; the others get their appearance
 * straight from the model. A script may remove the very field that is being handled, so the
 * handlers look it up once more by its dictionary before they draw it.
 */
#include "pdf/form/widgets/sdk_form.h"

#include "pdf/core/objects/document.h"
#include "pdf/form/appearance/drawn_frame.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/filler/form_filler.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using pdf::FieldType;

// form_ is built before widgets_, which the callback searches. The callback must therefore not run
// before the body of this constructor, where the fields are loaded.
CPDFSDK_InterForm::CPDFSDK_InterForm(CPDFSDK_FormFillDoc& document)
    : document_(document),
      form_(std::make_unique<CJXQPDF_InterForm>(
          document.GetPDFDocument(), [this](CJXQPDF_FormControl& control) { RenewAppearance(control); })) {
  form_->InterFormSetNotify(this);
  if (form_->GetFormDict()) form_->InterFormLoadFields();  // else each page brings its own
}

CPDFSDK_InterForm::~CPDFSDK_InterForm() = default;

// ---- Widgets ----

void CPDFSDK_InterForm::AddControlMapping(const CJXQPDF_FormControl& control, CPDFSDK_Widget& widget) {
  // A later widget for the same dictionary takes the place of the earlier one.
  widgets_[&control.GetWidget()] = &widget;
}

// The entry goes only if it still points to this widget. One that has been replaced must not take
// its successor's entry with it.
void CPDFSDK_InterForm::RemoveControlMapping(const CPDFSDK_Widget& widget) {
  const auto found = widgets_.find(widget.GetAnnotDict());
  if (found != widgets_.end() && found->second == &widget) widgets_.erase(found);
}

// Null for a null control, and also for one whose page has no widgets at present.
CPDFSDK_Widget* CPDFSDK_InterForm::GetWidget(const CJXQPDF_FormControl* control) const {
  const auto found = control ? widgets_.find(&control->GetWidget()) : widgets_.end();
  return found == widgets_.end() ? nullptr : found->second;
}

std::vector<CPDFSDK_Widget*> CPDFSDK_InterForm::GetFieldWidgets(const CJXQPDF_FormField& field) const {
  std::vector<CPDFSDK_Widget*> widgets;
  for (const CJXQPDF_FormControl* const control : field.GetControls()) {
    if (CPDFSDK_Widget* const widget = GetWidget(control)) widgets.push_back(widget);
  }
  return widgets;
}

// The name may be that of a group: the widgets of each field below it are gathered, field by
// field.
std::vector<CPDFSDK_Widget*> CPDFSDK_InterForm::GetWidgetsByName(std::u16string_view full_name) const {
  std::vector<CPDFSDK_Widget*> widgets;
  for (int i = 0; i < form_->InterFormCountFields(full_name); ++i) {
    std::ranges::copy(GetFieldWidgets(*form_->InterFormGetField(i, full_name)), std::back_inserter(widgets));
  }
  return widgets;
}

// Either way no text is passed, which stands for the field's own value.
void CPDFSDK_InterForm::RenewAppearance(CJXQPDF_FormControl& control) {
  if (CPDFSDK_Widget* const widget = GetWidget(&control)) {
    widget->RegenerateAppearance();
  } else {
    pdf::RegenerateAppearance(control, {}, pdf::MixedXfaPlacement(document_, control.GetField()));
  }
}

// Widgets on pages that nobody has opened show the text as well.
void CPDFSDK_InterForm::ResetFieldAppearances(CJXQPDF_FormField& field,
                                              std::optional<std::u16string_view> text, bool value_changed) {
  for (CJXQPDF_FormControl* const control : field.GetControls()) {
    if (CPDFSDK_Widget* const widget = GetWidget(control)) {
      widget->RegenerateAppearance(text, value_changed);
    } else {
      pdf::RegenerateAppearance(*control, text, pdf::MixedXfaPlacement(document_, field));
    }
  }
}

void CPDFSDK_InterForm::InvalidateField(const CJXQPDF_FormField& field) {
  CPDFDoc_Environment& environment = document_.GetEnvironment();
  for (CPDFSDK_Widget* const widget : GetFieldWidgets(field)) {
    const CJXQ_IntRect box =
        environment.FormFillGetOrCreateFormFiller().GetViewBBox(widget->GetPageView(), *widget);
    environment.FormFillEnvRepaintRect(widget->SDKPageObjectGetPage(), CJXQ_FloatRect::FromIntRect(box));
  }
}

// ---- Highlights ----

void CPDFSDK_InterForm::SetColor(Colors& colors, uint32_t color, FieldType type) {
  // Unknown overwrites all eight slots, and with them colours that were set for single types
  // before.
  if (type == FieldType::Unknown) {
    colors.fill(color);
  } else {
    colors.at(static_cast<size_t>(type)) = color;
  }
}

uint32_t CPDFSDK_InterForm::GetHighlightColor(FieldType type) const {
  // Unknown reads slot 1. After a call for all types that is the common colour, until a colour is
  // set for type 1 alone.
  return colors_[type == FieldType::Unknown ? 1 : static_cast<size_t>(type)];
}

uint32_t CPDFSDK_InterForm::GetRequiredHighlightColor(FieldType type) const {
  return required_colors_[type == FieldType::Unknown ? 1 : static_cast<size_t>(type)];
}

// ---- What the fields report ----

// A form may leave all values to the readers of the file. They draw them in its own font, which may lack
// letters of the new one. So all are drawn here, but for those that only their format can show.
void CPDFSDK_InterForm::DrawValuesLeftToReaders(const CJXQPDF_FormField& changing) {
  // The exchange sets the flag before the other conditions are looked at, so this is decided once,
  // at the first change, even if nothing is drawn then.
  if (std::exchange(has_drawn_values_, true) || !form_->InterFormNeedsAppearances() ||
      document_.IsMixedForm())
    return;
  for (const CJXQPDF_FormField* const field : form_->GetFields()) {
    const CJXQPDF_Dictionary* const actions = field->FormFieldGetAdditionalAction();
    // The changing field is left out because it is drawn after its change. An "F" action is a
    // format script, which does not run here, so its field would show the bare value.
    if (field == &changing || (actions && actions->KeyExist("F"))) continue;
    for (CJXQPDF_FormControl* const control : field->GetControls()) {
      if (pdf::ShowsValue(*control)) continue;
      pdf::KeepDrawnFrames(*field);
      RenewAppearance(*control);
    }
  }
}

void CPDFSDK_InterForm::OnValueChanging(const CJXQPDF_FormField& field) {
  DrawValuesLeftToReaders(field);
  document_.GetEnvironment().FormFillGetOrCreateFormFiller().RememberValue(field);
}

bool CPDFSDK_InterForm::BeforeValueChange(CJXQPDF_FormField& field, std::u16string_view value) {
  // Types without a typed value pass unasked. The keystroke script goes first, and if it refuses,
  // the validate script does not run.
  return !pdf::HasTypedValue(field.FormFieldGetPublicType()) ||
         (RunKeystrokeScript(field, value) && RunValidateScript(field, value));
}

bool CPDFSDK_InterForm::BeforeSelectionChange(CJXQPDF_FormField& list, std::u16string_view value) {
  return RunKeystrokeScript(list, value) && RunValidateScript(list, value);
}

void CPDFSDK_InterForm::SyncToXfa(const CJXQPDF_FormField& field) {
  if (field.FormFieldGetPublicType() == FieldType::PushButton) return;
  if (pdf::XfaWidget* const xfa = pdf::MixedXfaField(document_, field)) xfa->TakeValueOf(field);
}

void CPDFSDK_InterForm::AfterValueChange(CJXQPDF_FormField& field, int /*cause*/) {
  document_.SetChanged();
  SyncToXfa(field);
  if (!pdf::HasTypedValue(field.FormFieldGetPublicType())) return;

  // Taken before the scripts run. Should one of them remove the field, the reference may no longer
  // be read, but its address can still be compared with what the form finds for this dictionary.
  const CJXQPDF_Dictionary* const dictionary = &field.GetDict();
  RunCalculateScripts(&field);
  if (form_->InterFormGetFieldByDict(dictionary) == &field) ShowValue(field);  // else a script has removed it
}

// Without a format script the text is nullopt, and the widgets draw the value itself. The format
// script can remove the field too, hence the second lookup after it.
void CPDFSDK_InterForm::ShowValue(CJXQPDF_FormField& field) {
  const CJXQPDF_Dictionary* const dictionary = &field.GetDict();
  const FormattedText shown = RunFormatScript(field);
  if (form_->InterFormGetFieldByDict(dictionary) != &field) return;
  ResetFieldAppearances(field,
                        shown.is_formatted ? std::optional<std::u16string_view>(shown.text) : std::nullopt,
                        /*value_changed=*/true);
  InvalidateField(field);

  const std::vector<CPDFSDK_Widget*> widgets = GetFieldWidgets(field);
  // The host is told the page and the index of the first widget only. Without a widget there is
  // neither, so it is not told at all.
  if (widgets.empty()) return;
  const CPDFSDK_ViewPage& view = widgets.front()->GetPageView();
  document_.GetEnvironment().GetHost().OnFieldValueChanged(view.PageViewGetPageIndex(),
                                                           view.PageViewGetAnnotIndex(widgets.front()));
}

// Other values come back along with this one, so calculating again could overwrite them. A text
// field or combo box still runs its format script through ShowValue, which repaints it as well. A
// list box is drawn without a format, and buttons are only repainted.
void CPDFSDK_InterForm::ShowRestoredValue(CJXQPDF_FormField& field) {
  const pdf::EventScope scope;
  document_.SetChanged();
  SyncToXfa(field);
  if (field.FormFieldGetPublicType() == FieldType::ListBox) {
    ResetFieldAppearances(field, std::nullopt, /*value_changed=*/true);
  } else if (pdf::HasTypedValue(field.FormFieldGetPublicType())) {
    return ShowValue(field);
  }
  InvalidateField(field);
}

// The same course as for a typed value, but no format script runs, and the host gets no report.
void CPDFSDK_InterForm::AfterSelectionChange(CJXQPDF_FormField& list) {
  document_.SetChanged();
  SyncToXfa(list);
  const CJXQPDF_Dictionary* const dictionary = &list.GetDict();
  RunCalculateScripts(&list);
  if (form_->InterFormGetFieldByDict(dictionary) != &list) return;
  ResetFieldAppearances(list, std::nullopt, /*value_changed=*/true);
  InvalidateField(list);
}

void CPDFSDK_InterForm::AfterCheckedStatusChange(CJXQPDF_FormField& buttons, const std::vector<bool>&) {
  document_.SetChanged();
  SyncToXfa(buttons);
  const CJXQPDF_Dictionary* const dictionary = &buttons.GetDict();
  RunCalculateScripts(&buttons);
  if (form_->InterFormGetFieldByDict(dictionary) != &buttons) return;
  // What is shown for want of a stored appearance stands for the state before.
  for (CPDFSDK_Widget* const widget : GetFieldWidgets(buttons)) {
    // A widget whose stored appearance is valid only needs the repaint below.
    if (!widget->IsWidgetAppearanceValid()) widget->RegenerateAppearance();
  }
  InvalidateField(buttons);
}

void CPDFSDK_InterForm::AfterFormReset(CJXQPDF_InterForm& /*form*/) {
  document_.SetChanged();
  // A reset has no single field as its source, so the scripts are given null. An import comes
  // through here too, by way of AfterFormImportData.
  RunCalculateScripts(nullptr);
}
