#include "editors/form_fields/field_widget.h"

#include "pdf/core/objects/document.h"
#include "pdf/core/objects/part_changes.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

namespace editors {

FieldWidget::FieldWidget(const std::shared_ptr<CPDFDoc_Environment>& environment,
                         const CJXQPDF_Dictionary& widget, int page_turns)
    : environment_(environment), number_(widget.GetObjNum()), page_turns_(page_turns) {}

CJXQPDF_Document* FieldWidget::GetDocument() const {
  const std::shared_ptr<CPDFDoc_Environment> environment = environment_.lock();
  return environment ? &environment->EnvGetPDFDocument() : nullptr;
}

CJXQPDF_InterForm* FieldWidget::GetForm() const {
  const std::shared_ptr<CPDFDoc_Environment> environment = environment_.lock();
  if (!environment) return nullptr;
  CJXQPDF_InterForm& form = environment->EnvGetSDKDocument().FormFillGetOrCreateInterForm().GetInterForm();
  form.InterFormLoadFields();
  return &form;
}

CJXQPDF_Dictionary* FieldWidget::GetWidget() const {
  CJXQPDF_Document* const document = GetDocument();
  return document && number_ != 0 ? pdf::As<CJXQPDF_Dictionary>(document->GetIndirectObject(number_))
                                  : nullptr;
}

CJXQPDF_FormControl* FieldWidget::GetControl() const {
  const CJXQPDF_InterForm* const form = GetForm();
  const CJXQPDF_Dictionary* const widget = GetWidget();
  return form && widget ? form->InterFormGetControlByDict(widget) : nullptr;
}

CJXQPDF_FormField* FieldWidget::GetField() const {
  CJXQPDF_FormControl* const control = GetControl();
  return control ? &control->GetField() : nullptr;
}

CJXQPDF_Dictionary* FieldWidget::GetFieldDict() const {
  CJXQPDF_FormField* const field = GetField();
  return field && field->GetDict().KeyExist("FT") ? &field->GetDict() : nullptr;
}

int FieldWidget::GetFieldFlags() const {
  const CJXQPDF_FormField* const field = GetField();
  const CJXQPDF_Object* const flags = field ? GetFieldAttrInherited(&field->GetDict(), "Ff") : nullptr;
  return flags ? flags->GetInteger() : 0;
}

void FieldWidget::MarkChanged(CJXQPDF_Object& part) const {
  part.MarkChanged();
  if (const std::shared_ptr<CPDFDoc_Environment> environment = environment_.lock())
    environment->SetChanged(true);
}

void FieldWidget::RenewAppearance() const {
  const std::shared_ptr<CPDFDoc_Environment> environment = environment_.lock();
  CJXQPDF_Dictionary* const widget = GetWidget();
  if (!environment || !widget) return;
  environment->SetChanged(true);
  environment->RegenerateWidgetAppearance(*widget, /*shows_value=*/true);
}

CJXQPDF_Dictionary& PartForChange(CJXQPDF_Dictionary& holder, std::string_view key) {
  CJXQPDF_Dictionary* part = holder.GetDictFor(key);
  if (!part) part = holder.SetFor(key, NewPdfDictionary());
  pdf::MarkPartChanged(*part, holder);
  return *part;
}

}  // namespace editors
