// The actions that concern whole fields: hide, reset, print.

#include "pdf/annot/annotation_entries.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/filler/field_filler.h"
#include "pdf/form/filler/form_filler.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace {

// With this bit of "Flags", the listed fields are left out and all others are meant.
constexpr int kAllButThese = 1;
// As numbers 4, 32 and 256. If several are set, DoSubmitFormAction lets the whole file win, then
// XFDF, then HTML; without them it sends FDF.
constexpr int kAsHtml = 1 << 2, kAsXfdf = 1 << 5, kWholeFile = 1 << 8;  // ISO 32000-1, table 237

}  // namespace

// Strings are names and dictionaries are reduced to their full names, so both find fields in the
// same way. Doubles stay: (home)(home.zip) gives home.zip twice.
std::vector<CJXQPDF_FormField*> CPDFSDK_InterForm::GetFieldsFromObjects(
    const std::vector<CJXQPDF_Object*>& objects) const {
  std::vector<CJXQPDF_FormField*> fields;
  for (const CJXQPDF_Object* const object : objects) {
    const CJXQ_WideString name =
        object->IsString() ? object->GetUnicodeText() : FieldDictGetFullName(object->AsDictionary());
    // An empty name picks nothing: [(home.zip)()] means home.zip alone.
    if (name.empty()) continue;
    // The name of a group stands for all fields below it (ISO 32000-1, 12.7.5.2).
    std::vector<CJXQPDF_FormField*> named = form_->GetFieldsUnder(name);
    // This counts on GetFieldsUnder listing any field that GetFieldByName finds; resizing an empty
    // list would put a null pointer in it.
    if (form_->GetFieldByName(name)) named.resize(1);  // the field itself, which comes first
    std::ranges::copy(named, std::back_inserter(fields));
  }
  return fields;
}

// True if the named fields have any widget at all, even one that was already in the wanted state.
bool CPDFSDK_InterForm::DoHideAction(const CJXQPDF_Dictionary& action) {
  constexpr int kAllHidden = pdf::kAnnotInvisible | pdf::kAnnotHidden | pdf::kAnnotNoView;
  const bool hides = action.GetBooleanForOr("H", true);
  CFFL_IFormFiller& form_filler = document_.GetEnvironment().FormFillGetOrCreateFormFiller();
  bool has_widgets = false;
  for (const CJXQPDF_FormField* const field : GetFieldsFromObjects(ActionGetFieldList(&action))) {
    for (const CJXQPDF_FormControl* const control : field->GetControls()) {
      CJXQPDF_Dictionary& dictionary = control->GetWidget();
      // All three bits go first, so that showing also undoes the other ways to be unseen. An /F of
      // 4 becomes 6 when hidden and 4 again when shown.
      const int flags = dictionary.GetIntegerFor("F") & ~kAllHidden;
      dictionary.SetIntegerFor("F", flags | (hides ? pdf::kAnnotHidden : 0));
      dictionary.MarkChanged();
      has_widgets = true;
      CPDFSDK_Widget* const widget = GetWidget(control);
      if (!widget) continue;  // nobody has opened its page
      if (CFFL_FormFiller* const filler = form_filler.FindFiller(*widget))
        filler->ShowWindow(widget->GetPageView(), !hides);
      widget->GetPageView().RepaintPageObject(*widget);
    }
  }
  return has_widgets;
}

void CPDFSDK_InterForm::DoNamedAction(const CJXQPDF_Dictionary& action) {
  if (action.GetConstStringFor("N") == "Print") RequestHostPrint();
}

void CPDFSDK_InterForm::RequestHostPrint() {
  pdf::FormHost& host = document_.GetEnvironment().GetHost();
  // The host is asked first, with the document's path; if it refuses, nothing is printed and the
  // caller is not told.
  if (host.Permits(pdf::OutsideAccess::Print, host.GetDocumentPath()))
    host.Print({.shows_dialog = true, .can_cancel = true});
}

bool CPDFSDK_InterForm::DoResetFormAction(const CJXQPDF_Dictionary& action) {
  const pdf::EventScope scope;
  // Without /Fields all are reset and /Flags has no say. A list that finds nothing is passed on as
  // an empty one instead, whereas DoSubmitFormAction takes that to mean all fields.
  if (!action.KeyExist("Fields")) return form_->InterFormResetFields({}, pdf::Notify::Yes);
  const std::vector<CJXQPDF_FormField*> fields = GetFieldsFromObjects(ActionGetFieldList(&action));
  // With [(b)] and Flags 1, a form of a, b and sum has a and sum reset while b keeps its value.
  const bool all_but_these = (action.GetIntegerFor("Flags") & kAllButThese) != 0;
  return form_->InterFormResetFields({fields, all_but_these}, pdf::Notify::Yes);
}

void CPDFSDK_InterForm::AskForMissingValue(const CJXQPDF_FormField& field) {
  // The alternate name is the one meant for people; the full name, such as home.zip, steps in if
  // there is none.
  const CJXQ_WideString label = field.FormFieldGetAlternateName();
  const CJXQ_WideString name = label.empty() ? field.FormFieldGetFullName() : label;
  document_.GetEnvironment().GetHost().Alert(
      CJXQ_WideString(u"This form cannot be sent before the field \"") + name + u"\" is filled in.", u"",
      pdf::MessageButtons::Ok, pdf::MessageIcon::Warning);
  const std::vector<CPDFSDK_Widget*> widgets = GetFieldWidgets(field);
  if (!widgets.empty()) document_.FormFillEnvSetFocusAnnot(widgets[0]);
}

bool CPDFSDK_InterForm::DoSubmitFormAction(const CJXQPDF_Dictionary& action) {
  const CJXQ_WideString url = ActionGetFilePath(&action);
  if (url.empty()) return false;
  const std::vector<CJXQPDF_FormField*> fields = GetFieldsFromObjects(ActionGetFieldList(&action));
  // Leaving an empty list out of all fields means all fields, so a missing /Fields, or one that
  // finds nothing, sends the whole form.
  const bool all_but_these = fields.empty() || (action.GetIntegerFor("Flags") & kAllButThese) != 0;
  // Looks only among the fields to be sent, and before the format is chosen, so that a whole file
  // is held back too.
  if (const CJXQPDF_FormField* const missing =
          form_->InterFormFindMissingRequiredField({fields, all_but_these})) {
    AskForMissingValue(*missing);
    return false;
  }
  const int flags = action.GetIntegerFor("Flags");
  if ((flags & kWholeFile) != 0) {
    // Only the application can save the document; a receiver that waits for it has no use for data alone.
    pdf::FormHost& host = document_.GetEnvironment().GetHost();
    if (const std::optional<base::Bytes> file = host.WriteDocument()) return Send(*file, url);
    host.Alert(
        u"This form is to be sent as a PDF file, which cannot be done from here. Please save the document "
        u"and send it yourself.",
        u"", pdf::MessageButtons::Ok, pdf::MessageIcon::Warning);
    return false;
  }
  return SubmitFields(url, fields, all_but_these,
                      (flags & kAsXfdf) != 0   ? SubmitAs::Xfdf
                      : (flags & kAsHtml) != 0 ? SubmitAs::UrlEncoded
                                               : SubmitAs::Fdf);
}
