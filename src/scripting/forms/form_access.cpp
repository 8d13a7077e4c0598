/*
 * Leads from a script's runtime to the environment, the document and its form, finds the page that
 * shows a widget, and repaints a field after a change. The first three functions build on each
 * other. RefreshFieldWidgets can run a format script, so its caller must expect that the field may
 * be gone afterwards.
 */
#include "scripting/forms/form_access.h"

#include <optional>

#include "pdf/core/objects/document.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/runtime.h"

namespace scripting {
namespace {

// Compares addresses and not contents, as two widgets may hold the same entries. A null page, or
// one without Annots, shows nothing.
bool ShowsWidget(const CJXQPDF_Dictionary* page, const CJXQPDF_Dictionary& widget) {
  const CJXQPDF_Array* const annotations = page ? page->GetArrayFor("Annots") : nullptr;
  for (size_t i = 0; annotations && i < annotations->size(); ++i) {
    if (annotations->GetDirectObjectAt(i) == &widget) return true;
  }
  return false;
}

}  // namespace

CPDFDoc_Environment& EnvironmentOf(const CJS_Runtime& runtime) {
  // The cast is unchecked; it holds because MakeFormScripts refuses any other kind of environment.
  return static_cast<CPDFDoc_Environment&>(runtime.GetEnvironment());
}
CPDFSDK_FormFillDoc& DocumentOf(const CJS_Runtime& runtime) {
  return EnvironmentOf(runtime).EnvGetSDKDocument();
}
CPDFSDK_InterForm& FormOf(const CJS_Runtime& runtime) {
  return DocumentOf(runtime).FormFillGetOrCreateInterForm();
}

int FindPageOfWidget(CJXQPDF_Document& document, const CJXQPDF_Dictionary& widget) {
  const CJXQPDF_Dictionary* const page = widget.GetDictFor("P");
  const int index = page && page->GetObjNum() != 0 ? document.GetPageIndex(page->GetObjNum()) : -1;
  // The widget's P entry is only a hint: it counts if that page lists the widget, and otherwise
  // all pages are searched.
  if (index >= 0 && ShowsWidget(page, widget)) return index;
  for (int i = 0; i < document.GetPageCount(); ++i) {
    if (ShowsWidget(document.GetPage(i), widget)) return i;
  }
  return -1;
}

void RefreshFieldWidgets(CPDFSDK_FormFillDoc& document, CJXQPDF_FormField& field, bool regenerate) {
  CPDFSDK_InterForm& form = document.FormFillGetOrCreateInterForm();
  document.SetChanged();
  if (regenerate) {
    // Only types with a typed value have their format run; the others pass nullopt below, as there
    // is no formatted text to show.
    const CPDFSDK_InterForm::FormattedText shown = pdf::HasTypedValue(field.FormFieldGetPublicType())
                                                       ? form.RunFormatScript(field)
                                                       : CPDFSDK_InterForm::FormattedText();
    if (!form.GetInterForm().InterFormContainsField(&field)) return;  // its format has removed it
    form.ResetFieldAppearances(
        field, shown.is_formatted ? std::optional<std::u16string_view>(shown.text) : std::nullopt,
        /*value_changed=*/false);
  }
  form.InvalidateField(field);
}

}  // namespace scripting
