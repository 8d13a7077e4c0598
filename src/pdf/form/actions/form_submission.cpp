// A form's data on their way out.

#include <algorithm>

#include "base/ascii.h"
#include "base/markup.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/fdf_document.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

namespace {

// Whoever gets the form need not learn where it lies on the user's disk.
CJXQ_WideString FileNameOf(std::u16string_view path) {
  // Both kinds of slash count, whatever the platform: /letters/form.pdf and C:\letters\form.pdf
  // both give form.pdf. A bare name is returned whole.
  const size_t slash = path.find_last_of(u"/\\");
  return CJXQ_WideString(slash == path.npos ? path : path.substr(slash + 1));
}

// As browsers send forms.
void AppendUrlEncoded(std::string& text, std::string_view utf8) {
  constexpr std::string_view kPlain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._*";
  for (const char c : utf8) {
    // Bytes outside the list are written as % and two digits, among them &, =, + and each byte of
    // a longer UTF-8 sequence, so Ł, bytes C5 81, becomes %C5%81.
    if (kPlain.find(c) != kPlain.npos) {
      text += c;
    } else if (c == ' ') {
      text += '+';
    } else {
      // The cast keeps a negative char from being shifted with its sign, which would give an index
      // below 0.
      text += {'%', base::kUpperHexDigits[static_cast<uint8_t>(c) >> 4], base::kUpperHexDigits[c & 0xF]};
    }
  }
}

// Lists may have several; a field without any has an empty one.
std::vector<std::string> ValuesOf(const CJXQPDF_Dictionary& field) {
  const CJXQPDF_Array* const list = field.GetArrayFor("V");
  if (!list) return {field.GetUnicodeTextFor("V").UTF8Encode()};
  std::vector<std::string> values;
  for (size_t i = 0; i < list->size(); ++i) {
    if (const CJXQPDF_Object* const value = list->GetDirectObjectAt(i))
      values.push_back(value->GetUnicodeText().UTF8Encode());
  }
  return values;
}

// ISO 19444-1: each part of a field's name has an element of its own.
std::string ToXfdf(const CJXQPDF_FDFDocument& fdf, std::u16string_view document_name) {
  struct Field {
    std::vector<std::string> path, values;
  };
  std::vector<Field> fields;
  // /FDF, /Fields and a dictionary at each index must all be there. SubmitFields passes only a
  // document that it has just exported.
  const CJXQPDF_Array& data = *fdf.GetRoot()->GetDictFor("FDF")->GetArrayFor("Fields");
  for (size_t i = 0; i < data.size(); ++i) {
    const CJXQPDF_Dictionary& entry = *data.GetDictObjectAt(i);
    Field& field = fields.emplace_back();
    const std::string name(entry.GetUnicodeTextFor("T").UTF8Encode());
    // The name home.town gives home and town. The <= lets an empty name or a trailing dot yield an
    // empty part, so that no path is without parts.
    for (size_t begin = 0; begin <= name.size();) {
      const size_t end = std::min(name.find('.', begin), name.size());
      field.path.push_back(name.substr(begin, end - begin));
      begin = end + 1;
    }
    // ValuesOf would give one empty value for a missing /V; here the field gets an element without
    // any value.
    if (entry.KeyExist("V")) field.values = ValuesOf(entry);
  }
  // Sorting puts fields with the same beginning next to each other, so that a group needs only one
  // element. Fields with equal names keep their order.
  std::ranges::stable_sort(fields, {}, &Field::path);

  std::string text =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
      "<xfdf xmlns=\"http://ns.adobe.com/xfdf/\" xml:space=\"preserve\"><fields>";
  std::vector<std::string> open;
  const auto close_until = [&](size_t depth) {
    for (; open.size() > depth; open.pop_back()) text += "</field>";
  };
  for (const Field& field : fields) {
    // Closes elements down to the part that both names share. From home.list to home.town, only
    // list is closed, and town is opened inside the same home. An equal name closes nothing, and
    // its values join the open element.
    close_until(std::ranges::mismatch(open, field.path).in1 - open.begin());
    while (open.size() < field.path.size()) {
      open.push_back(field.path[open.size()]);
      text.append("<field name=\"").append(EscapeMarkup(open.back())).append("\">");
    }
    for (const std::string& value : field.values)
      text.append("<value>").append(EscapeMarkup(value)).append("</value>");
  }
  close_until(0);
  const std::string href = EscapeMarkup(CJXQ_WideString(document_name).UTF8Encode());
  return text.append("</fields><f href=\"").append(href).append("\"/></xfdf>\n");
}

}  // namespace

std::optional<std::string> CPDFSDK_InterForm::FDFToURLEncodedData(std::string_view data) {
  const auto fdf = CJXQPDF_FDFDocument::ParseFDFMemory(base::AsBytes(data));
  // Data that cannot be parsed come back unchanged, while FDF without a list of fields gives no
  // result.
  if (!fdf) return std::string(data);
  const CJXQPDF_Dictionary* const root = fdf->GetRoot()->GetDictFor("FDF");
  const CJXQPDF_Array* const fields = root ? root->GetArrayFor("Fields") : nullptr;
  if (!fields) return std::nullopt;
  std::string text;
  for (size_t i = 0; i < fields->size(); ++i) {
    const CJXQPDF_Dictionary* const field = fields->GetDictObjectAt(i);
    if (!field) continue;
    const std::vector<std::string> values = ValuesOf(*field);
    for (size_t j = 0; j < values.size(); ++j) {
      // Each value repeats the name, as in home.list=x&home.list=z.
      if (j > 0) text += '&';
      AppendUrlEncoded(text, field->GetUnicodeTextFor("T").UTF8Encode());
      text += '=';
      AppendUrlEncoded(text, values[j]);
    }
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
  // The URL-encoded form is made by reading the written FDF back, XFDF from the document itself;
  // plain FDF goes out as written.
  const std::optional<std::string> data = format == SubmitAs::UrlEncoded ? FDFToURLEncodedData(text)
                                          : format == SubmitAs::Xfdf     ? ToXfdf(*fdf, name)
                                                                         : text;
  return data && Send(base::AsBytes(*data), url);
}

// Whole files and form data both go out through here, so this is where the host is asked. True
// means handed to the host, not that the data arrived.
bool CPDFSDK_InterForm::Send(base::ByteSpan data, std::u16string_view url) {
  pdf::FormHost& host = document_.GetEnvironment().GetHost();
  if (!host.Permits(pdf::OutsideAccess::Post, url)) return false;
  host.SubmitForm(data, url);
  return true;
}
