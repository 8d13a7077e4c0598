// What scripts ask of the document's form.

#include <algorithm>

#include "base/scope_exit.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/document.h"
#include "scripting/forms/field.h"
#include "scripting/forms/form_access.h"
#include "scripting/forms/host_paths.h"

using scripting::Arguments;
using scripting::ScriptError;

namespace {

// Of a widget on a page that nobody has opened.
void TakeOffPage(CJXQPDF_Document& document, const CJXQPDF_Dictionary& widget) {
  CJXQPDF_Dictionary* const page = document.GetPage(scripting::FindPageOfWidget(document, widget));
  CJXQPDF_Array* const annotations = page ? page->GetArrayFor("Annots") : nullptr;
  for (size_t i = annotations ? annotations->size() : 0; i-- > 0;) {
    if (annotations->GetDirectObjectAt(i) == &widget) annotations->RemoveAt(i);
  }
  if (!annotations) return;
  annotations->MarkChanged();
  page->MarkChanged();
}

}  // namespace

CJXQ_WideString scripting::ToPdfPath(std::u16string_view path) {
  CJXQ_WideString result;
  if (!path.starts_with(u'/')) result += u'/';
  for (const char16_t c : path) {
    if (c != u':') result += c == u'\\' ? u'/' : c;
  }
  return result;
}

void CJS_Document::CalculateNow(const Arguments&) {
  RequirePermission(scripting::kMayModify | scripting::kMayAnnotate | scripting::kMayFillForms);
  scripting::FormOf(GetRuntime()).RunCalculateScripts(nullptr);
}

CJS_ScriptValue CJS_Document::GetField(const Arguments& arguments) {
  if (arguments.size() == 0) throw ScriptError();
  auto& field = GetRuntime().NewObjectOfClass<CJS_Field>(scripting::kFieldClass);
  const bool is_there = field.BindToFieldName(arguments[0].ToWideString()) && field.HasFields();
  return is_there ? field.GetScriptObject() : CJS_ScriptValue();
}

CJXQ_WideString CJS_Document::GetNthFieldName(const Arguments& arguments) {
  const int index = arguments.size() == 0 ? -1 : arguments[0].ToInt();
  const CJXQPDF_FormField* const field =
      scripting::FormOf(GetRuntime()).GetInterForm().InterFormGetField(index);
  if (!field) throw ScriptError();
  return field->FormFieldGetFullName();
}

// The field keeps its value; its widgets go.
void CJS_Document::RemoveField(const Arguments& arguments) {
  RequirePermission(scripting::kMayModify | scripting::kMayAnnotate);
  const CJXQ_WideString name = arguments.size() == 0 ? CJXQ_WideString() : arguments[0].ToWideString();
  if (name.empty()) return;
  CPDFSDK_FormFillDoc& document = scripting::DocumentOf(GetRuntime());
  for (const CJXQPDF_FormField* const field : scripting::CollectFormFields(document, name)) {
    for (const CJXQPDF_FormControl* const control : field->GetControls()) {
      if (CPDFSDK_Widget* const widget = scripting::FormOf(GetRuntime()).GetWidget(control)) {
        CPDFSDK_ViewPage& view = widget->GetPageView();
        CJXQ_FloatRect area = widget->GetRect();
        area.Inflate(1, 1);
        view.PageViewRemoveAnnotWrapper(*widget->GetPDFAnnot());
        view.Repaint(area);
      } else {
        TakeOffPage(document.GetPDFDocument(), control->GetWidget());
      }
      document.SetChanged();
    }
  }
}

void CJS_Document::ResetForm(const Arguments& arguments) {
  RequirePermission(scripting::kMayModify | scripting::kMayAnnotate | scripting::kMayFillForms);
  CPDFSDK_FormFillDoc& document = scripting::DocumentOf(GetRuntime());
  CJXQPDF_InterForm& form = scripting::FormOf(GetRuntime()).GetInterForm();
  if (arguments.size() == 0) {
    form.InterFormResetFields({}, pdf::Notify::Yes);
    document.SetChanged();
    return;
  }
  std::vector<CJS_ScriptValue> names = arguments[0].ToArray();
  if (arguments[0].IsString()) names = {arguments[0]};
  std::vector<CJXQPDF_FormField*> fields;
  for (const CJS_ScriptValue& name : names) {
    std::ranges::copy(scripting::CollectFormFields(document, name.ToWideString()),
                      std::back_inserter(fields));
  }
  if (fields.empty()) return;
  form.InterFormResetFields({fields, /*all_but_these=*/false}, pdf::Notify::Yes);
  document.SetChanged();
}

void CJS_Document::SubmitForm(const Arguments& arguments) {
  if (arguments.size() == 0) throw ScriptError();
  const CJS_ScriptValue first = arguments[0];
  const bool has_keys = first.GetType() == scripting::JSValueKind::Object;
  const auto option = [&](const char16_t* key, int index) {
    return has_keys ? first.GetProperty(key) : arguments[index];
  };
  const CJXQ_WideString url =
      has_keys || first.IsString() ? option(u"cURL", 0).ToWideString() : CJXQ_WideString();
  const CJS_ScriptValue fdf = option(u"bFDF", 1), chosen = option(u"aFields", 3);
  const bool as_fdf = fdf.IsUndefined() || fdf.ToBool();
  const bool with_empty = option(u"bEmpty", 2).ToBool();
  const std::vector<CJS_ScriptValue> names = chosen.IsString() ? std::vector{chosen} : chosen.ToArray();

  CPDFSDK_InterForm& form = scripting::FormOf(GetRuntime());
  std::vector<CJXQPDF_FormField*> fields;
  if (names.empty()) fields = form.GetInterForm().GetFields();
  for (const CJS_ScriptValue& name : names) {
    std::ranges::copy(scripting::CollectFormFields(scripting::DocumentOf(GetRuntime()), name.ToWideString()),
                      std::back_inserter(fields));
  }
  const auto is_left_out = [&](const CJXQPDF_FormField* field) {
    return !with_empty && field->FormFieldGetValue().empty();
  };
  // Fields that the script has named are asked for a value only if they would go along without one.
  if (!names.empty()) std::erase_if(fields, is_left_out);
  if (form.GetInterForm().InterFormFindMissingRequiredField({fields, /*all_but_these=*/false})) return;
  if (names.empty()) std::erase_if(fields, is_left_out);

  const base::ScopeExit unblock([&] { GetRuntime().SetBlocking(false); });
  GetRuntime().SetBlocking(true);
  form.SubmitFields(url, fields, /*all_but_these=*/false,
                    as_fdf ? CPDFSDK_InterForm::SubmitAs::Fdf : CPDFSDK_InterForm::SubmitAs::UrlEncoded);
}
