// A form's data on their way out.

#include "base/ascii.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/fdf_document.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

namespace {

// Whoever gets the form need not learn where it lies on the user's disk.
CJXQ_WideString FileNameOf(std::u16string_view path) {
  const size_t slash = path.find_last_of(u"/\\");
  return CJXQ_WideString(slash == path.npos ? path : path.substr(slash + 1));
}

// As browsers send forms.
void AppendUrlEncoded(std::string& text, std::string_view utf8) {
  constexpr std::string_view kPlain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._*";
  for (const char c : utf8) {
    if (kPlain.find(c) != kPlain.npos) {
      text += c;
    } else if (c == ' ') {
      text += '+';
    } else {
      text += {'%', base::kUpperHexDigits[static_cast<uint8_t>(c) >> 4], base::kUpperHexDigits[c & 0xF]};
    }
  }
}

}  // namespace

std::optional<std::string> CPDFSDK_InterForm::FDFToURLEncodedData(std::string_view data) {
  const auto fdf = CJXQPDF_FDFDocument::ParseFDFMemory(base::AsBytes(data));
  if (!fdf) return std::string(data);
  const CJXQPDF_Dictionary* const root = fdf->GetRoot()->GetDictFor("FDF");
  const CJXQPDF_Array* const fields = root ? root->GetArrayFor("Fields") : nullptr;
  if (!fields) return std::nullopt;
  std::string text;
  for (size_t i = 0; i < fields->size(); ++i) {
    const CJXQPDF_Dictionary* const field = fields->GetDictObjectAt(i);
    if (!field) continue;
    AppendUrlEncoded(text, field->GetUnicodeTextFor("T").UTF8Encode());
    text += '=';
    AppendUrlEncoded(text, field->GetUnicodeTextFor("V").UTF8Encode());
    if (i + 1 < fields->size()) text += '&';
  }
  return text;
}

std::optional<std::string> CPDFSDK_InterForm::ExportFormToFDFText() {
  const CJXQ_WideString name = FileNameOf(document_.GetEnvironment().GetHost().GetDocumentPath());
  const auto fdf = form_->InterFormExportFieldsToFdf(name, {}, /*simple_reference=*/false);
  std::string text;
  return fdf && fdf->WriteFDF(text) ? std::optional(std::move(text)) : std::nullopt;
}

bool CPDFSDK_InterForm::SubmitFields(std::u16string_view url, const std::vector<CJXQPDF_FormField*>& fields,
                                     bool all_but_these, SubmitAs format) {
  const CJXQ_WideString name = FileNameOf(document_.GetEnvironment().GetHost().GetDocumentPath());
  const auto fdf =
      form_->InterFormExportFieldsToFdf(name, {fields, all_but_these}, /*simple_reference=*/false);
  std::string text;
  if (!fdf || !fdf->WriteFDF(text)) return false;
  const std::optional<std::string> data = format == SubmitAs::UrlEncoded ? FDFToURLEncodedData(text) : text;
  pdf::FormHost& host = document_.GetEnvironment().GetHost();
  if (!data || !host.Permits(pdf::OutsideAccess::Post, url)) return false;
  host.SubmitForm(base::AsBytes(*data), url);
  return true;
}
