// A form's values as form data, for other programs and for submission.

#include "base/pause.h"
#include "pdf/core/navigation/file_specification.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/fdf_document.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"

namespace {

void SetDocumentPath(CJXQPDF_Dictionary& data, std::u16string_view path, bool simple_reference) {
  if (path.empty()) return;
  if (simple_reference) {
    data.SetStringFor("F", CJXQ_ByteString::FromUnicode(path));
    data.SetUnicodeTextFor("UF", path);
    return;
  }
  CJXQPDF_Dictionary& specification = *data.SetFor("F", NewPdfDictionary());
  specification.SetNameFor("Type", "Filespec");
  specification.SetStringFor("Desc", "");
  FileSpecSetFileName(specification, path);
}

bool IsExported(const CJXQPDF_FormField& field) {
  const pdf::FieldType type = field.FormFieldGetPublicType();
  if (type == pdf::FieldType::PushButton || type == pdf::FieldType::Signature) return false;
  if (field.HasFlag(pdf::field_flag::kNoExport)) return false;
  return !field.HasFlag(pdf::field_flag::kRequired) || !field.GetDict().GetStringFor("V").empty() ||
         field.IsPassword();
}

pdf::ObjectPtr ExportedValue(const CJXQPDF_FormField& field) {
  if (field.IsCheckable()) {
    const CJXQ_ByteString value = EncodePdfTextString(field.FormFieldGetCheckedExportValue());
    if (GetFieldAttrInherited(&field.GetDict(), "Opt")) return NewPdfString(value);
    return NewPdfName(value);
  }
  if (field.IsPassword()) return NewPdfStringFromText(field.FormFieldGetValue());
  const CJXQPDF_Object* const value = GetFieldAttrInherited(&field.GetDict(), "V");
  return value ? value->Clone(/*follow_references=*/true) : nullptr;
}

}  // namespace

std::unique_ptr<CJXQPDF_FDFDocument> CJXQPDF_InterForm::InterFormExportFieldsToFdf(
    std::u16string_view document_path, const pdf::FieldFilter& filter, bool simple_reference,
    IJXQ_Pause* pause) {
  std::unique_ptr<CJXQPDF_FDFDocument> result = CJXQPDF_FDFDocument::CreateNewFDF();
  CJXQPDF_Dictionary& data = *result->GetRoot()->GetDictFor("FDF");
  SetDocumentPath(data, document_path, simple_reference);
  CJXQPDF_Array& fields = *data.SetFor("Fields", NewPdfArray());
  for (const CJXQPDF_FormField* const field : Select(filter)) {
    if (base::ShouldPause(pause)) return nullptr;
    if (!IsExported(*field)) continue;
    CJXQPDF_Dictionary& entry = *fields.Add(NewPdfDictionary());
    entry.SetUnicodeTextFor("T", field->FormFieldGetFullName());
    if (pdf::ObjectPtr value = ExportedValue(*field)) entry.SetFor("V", std::move(value));
  }
  return result;
}
