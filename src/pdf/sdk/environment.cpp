#include "pdf/sdk/environment.h"

#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/actions/action_handler.h"
#include "pdf/form/filler/form_filler.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/form/handlers/handler_registry.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/sdk/xfa_document.h"
#include "pdf/sdk/xfa_page.h"

CPDFDoc_Environment::CPDFDoc_Environment(CJXQPDF_Document& document, CPDFXFA_Document* xfa_document,
                                         pdf::FormHost& host)
    : FormEnvironment(host),
      system_handler_(host),
      turns_(std::make_unique<pdf::PageTurns>(*this)),
      document_(std::make_unique<CPDFSDK_FormFillDoc>(*this, document, xfa_document)) {}

CPDFDoc_Environment::~CPDFDoc_Environment() { DetachDocument(); }

CJXQPDF_Document& CPDFDoc_Environment::EnvGetPDFDocument() const { return document_->GetPDFDocument(); }

CPDFSDK_AnnotHandlerMgr& CPDFDoc_Environment::GetAnnotHandlerMgr() {
  if (!handlers_) handlers_ = std::make_unique<CPDFSDK_AnnotHandlerMgr>(*this);
  return *handlers_;
}

CPDFSDK_ActionHandler& CPDFDoc_Environment::EnvGetActionHandler() {
  if (!actions_) actions_ = std::make_unique<CPDFSDK_ActionHandler>(*document_);
  return *actions_;
}

CFFL_IFormFiller& CPDFDoc_Environment::FormFillGetOrCreateFormFiller() {
  if (!filler_) filler_ = std::make_unique<CFFL_IFormFiller>(*this);
  return *filler_;
}

void CPDFDoc_Environment::SetPageEditor(pdf::PageEditorKind kind, std::unique_ptr<pdf::PageEditor> editor) {
  editors_[static_cast<size_t>(kind)] = std::move(editor);
}

void CPDFDoc_Environment::FormFillEnvRepaintRects(IJXQ_Page* page, std::span<const CJXQ_FloatRect> rects) {
  for (const CJXQ_FloatRect& rect : rects) FormFillEnvRepaintRect(page, rect);
}

pdf::ScriptRuntime* CPDFDoc_Environment::GetJSRuntime() {
  const std::scoped_lock lock(mutex_);
  if (!std::exchange(has_asked_for_scripts_, true)) scripts_ = GetHost().MakeScriptRuntime(*this);
  return scripts_.get();
}

pdf::XfaFormSettings* CPDFDoc_Environment::GetXfaFormSettings() {
  const CPDFSDK_InterForm* const form = document_->GetInterFormIfMade();
  if (!form) return nullptr;
  xfa_settings_.highlight_argb =
      uint32_t{form->GetHighlightAlpha()} << 24 | form->GetHighlightColor(pdf::FieldType::Unknown);
  return &xfa_settings_;
}

void CPDFDoc_Environment::DetachDocument() {
  const std::scoped_lock lock(mutex_);
  const pdf::EventScope scope;
  document_->RemoveAllPageViews();
  turns_->EndUndo();
}

// ---- For the layers that change annotations ----

void CPDFDoc_Environment::OnAnnotInserted(IJXQ_Page& page, CJXQPDF_Annot& annot, int position) {
  SetChanged(true);
  CPDFSDK_ViewPage* const view = document_->GetPageViewIfAny(&page);
  if (!view || !view->GetAnnotList()) return;
  view->PageViewCreateAnnotWrapper(view->GetAnnotList()->Find(&annot.GetDict()), /*tell_handler=*/false,
                                   position);
}

void CPDFDoc_Environment::OnAnnotRemoved(IJXQ_Page& page, CJXQPDF_Annot& annot) {
  SetChanged(true);
  if (CPDFSDK_ViewPage* const view = document_->GetPageViewIfAny(&page)) view->ForgetAnnot(annot);
}

void CPDFDoc_Environment::AddField(CJXQPDF_Dictionary& widget) {
  CJXQPDF_InterForm& form = document_->FormFillGetOrCreateInterForm().GetInterForm();
  const CJXQPDF_Array* const fields =
      form.GetFormDict() ? form.GetFormDict()->GetArrayFor("Fields") : nullptr;
  const bool is_listed = widget.KeyExist("Parent") || (fields && fields->Contains(&widget, /*resolve=*/true));
  if (!is_listed) form.InterFormAddToFieldsArray(widget);
  form.InterFormRegisterFieldDict(widget);
}

void CPDFDoc_Environment::ReloadFields() {
  const pdf::EventScope scope;
  if (const CPDFSDK_InterForm* const form = document_->GetInterFormIfMade())
    form->GetInterForm().InterFormReload();
}

bool CPDFDoc_Environment::RegenerateWidgetAppearance(CJXQPDF_Dictionary& widget, bool shows_value) {
  const pdf::EventScope scope;
  CPDFSDK_InterForm& form = document_->FormFillGetOrCreateInterForm();
  CJXQPDF_FormControl* const control = form.GetInterForm().InterFormGetControlByDict(&widget);
  if (!control) return false;
  CPDFSDK_InterForm::FormattedText shown;
  if (shows_value) shown = form.RunFormatScript(control->GetField());
  if (form.GetInterForm().InterFormGetControlByDict(&widget) != control) return false;
  form.ResetFieldAppearances(
      control->GetField(), shown.is_formatted ? std::optional<std::u16string_view>(shown.text) : std::nullopt,
      /*value_changed=*/false);
  form.InvalidateField(control->GetField());
  return true;
}

void CPDFDoc_Environment::SetFieldValue(std::u16string_view full_name, std::u16string_view value,
                                        std::u16string_view shown) {
  const pdf::EventScope scope;
  CJXQPDF_FormField* const field =
      document_->FormFillGetOrCreateInterForm().GetInterForm().GetFieldByName(full_name);
  if (!field) return;
  if (field->IsCheckable()) {
    field->FormFieldSetCheckValue(value, pdf::Notify::Yes);
  } else {
    field->FormFieldSetValue(field->IsChoice() ? value : shown, pdf::Notify::Yes);
  }
}

void CPDFDoc_Environment::SetFieldUse(std::u16string_view full_name, std::u16string_view mark,
                                      pdf::FieldUse use) {
  const pdf::EventScope scope;
  CPDFSDK_InterForm& form = document_->FormFillGetOrCreateInterForm();
  CJXQPDF_FormField* const field = form.GetInterForm().GetFieldByName(full_name);
  if (!field) return;
  bool is_changed = field->HasFlag(pdf::field_flag::kReadOnly) == use.is_open;
  field->SetReadOnly(!use.is_open);
  for (const CJXQPDF_FormControl* const control : field->GetControls()) {
    if (!mark.empty() && control->FormControlGetExportValue() != mark) continue;
    CJXQPDF_Dictionary& widget = control->GetWidget();
    const int old_flags = widget.GetIntegerFor("F");
    int flags = old_flags & ~(pdf::kAnnotInvisible | pdf::kAnnotHidden | pdf::kAnnotNoView);
    if (use.is_in_print) {
      flags |= pdf::kAnnotPrint | (use.is_on_screen ? 0 : pdf::kAnnotNoView);
    } else {
      flags = use.is_on_screen ? flags & ~pdf::kAnnotPrint : flags | pdf::kAnnotHidden;
    }
    if (flags == old_flags) continue;
    widget.SetIntegerFor("F", flags);
    widget.MarkChanged();
    is_changed = true;
  }
  if (!is_changed) return;
  SetChanged(true);
  form.InvalidateField(*field);
}

bool CPDFDoc_Environment::FocusField(std::u16string_view full_name) {
  const std::vector<CPDFSDK_Widget*> widgets =
      document_->FormFillGetOrCreateInterForm().GetWidgetsByName(full_name);
  if (widgets.empty()) return false;
  CPDFSDK_Widget& widget = *widgets.front();
  if (document_->GetFocusAnnot() == &widget) return true;
  if (!document_->FormFillEnvSetFocusAnnot(&widget)) return false;
  // What is typed next replaces a single line, as after Tab.
  if (widget.GetFieldType() == pdf::FieldType::Text &&
      (widget.GetFieldFlags() & pdf::field_flag::kMultiLine) == 0)
    GetAnnotHandlerMgr().GetHandlerByAnnot(&widget)->SetSelection(widget, 0, -1);
  return true;
}

// ---- XFA ----

void CPDFDoc_Environment::AddXfaWidget(CPDFXFA_Page& page, IXFA_Widget& widget) {
  if (CPDFSDK_ViewPage* const view = document_->GetPageViewIfAny(&page)) view->AddXFAWidgetAnnot(widget);
}

void CPDFDoc_Environment::RemoveXfaWidget(CPDFXFA_Page& page, IXFA_Widget& widget) {
  CPDFSDK_ViewPage* const view = document_->GetPageViewIfAny(&page);
  CPDFSDK_Annot* const annot = view ? view->FindXFAWidgetAnnot(&widget) : nullptr;
  if (annot) view->DeleteXFAWidgetAnnot(*annot);
}

bool CPDFDoc_Environment::FocusXfaWidget(IXFA_Widget* widget) {
  if (!widget) return document_->KillFocusAnnot();
  CPDFSDK_Annot* annot = nullptr;
  document_->ForEachPageView([&](const CPDFSDK_ViewPage& view) {
    if (!annot) annot = view.FindXFAWidgetAnnot(widget);
  });
  return annot && document_->FormFillEnvSetFocusAnnot(annot);
}

// ---- Making one ----

std::shared_ptr<CPDFDoc_Environment> CreateFormFillEnvironment(CJXQPDF_Document& document,
                                                               pdf::FormHost& host) {
  return std::make_shared<CPDFDoc_Environment>(document, nullptr, host);
}

std::shared_ptr<CPDFDoc_Environment> CreateFormFillEnvironment(CPDFXFA_Document& document,
                                                               pdf::FormHost& host) {
  const bool has_form = document.GetDocumentType() != pdf::XfaFormType::None;
  auto environment =
      std::make_shared<CPDFDoc_Environment>(document.GetPDFDocument(), has_form ? &document : nullptr, host);
  document.AttachSDKDocument(environment);
  return environment;
}
