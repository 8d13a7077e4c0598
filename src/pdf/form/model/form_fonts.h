#pragma once

// The fonts of a form's default resources, "DR", which default appearances name by their keys.

#include <memory>
#include <optional>
#include <string_view>

#include "base/byte_string.h"
#include "base/code_page.h"
#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/font/fonts/font_types.h"

class CJXQPDF_Font;

namespace pdf {

struct FaceName;

struct KeyedFont {
  std::shared_ptr<CJXQPDF_Font> font;  // null if there is none
  CJXQ_ByteString key;
};

}  // namespace pdf

// Forms get a font for the characters of the system's code page. Ours is Unicode, which asks for none.
pdf::FontCharset CharsetFromSystemCodePage(int code_page = base::kSystemCodePage);

// ---- Adding fonts to a document ----

// The installed family that serves a charset best; empty without one.
CJXQ_WideString FormFontPickSystemFace(pdf::FontCharset charset);
std::shared_ptr<CJXQPDF_Font> FormFontAddStandardFont(CJXQPDF_Document& document, std::string_view name);
std::shared_ptr<CJXQPDF_Font> FormFontAddSystemFont(CJXQPDF_Document& document, pdf::FontCharset charset);

// A key that the resources of this type lack: the first letters of `base`, and more where they are taken.
CJXQ_ByteString FormFontMakeResourceName(const CJXQPDF_Dictionary* resources, std::string_view type,
                                         int least_length, std::string_view base);

// ---- Finding them. The form dictionary may be null. ----

std::shared_ptr<CJXQPDF_Font> FormFontGetByKey(CJXQPDF_Document& document, const CJXQPDF_Dictionary* form,
                                               std::string_view key);
std::optional<CJXQ_ByteString> FormFontFindByObject(const CJXQPDF_Dictionary* form, const CJXQPDF_Font& font);
pdf::KeyedFont FormFontFindByBaseName(CJXQPDF_Document& document, const CJXQPDF_Dictionary* form,
                                      std::string_view base_name);
pdf::KeyedFont FormFontFindByCharset(CJXQPDF_Document& document, const CJXQPDF_Dictionary* form,
                                     pdf::FontCharset charset);
// Compares family, weight and slope with those of `fonts`, a dictionary of resources that may be null.
pdf::KeyedFont FormFontFindByFace(CJXQPDF_Document& document, const CJXQPDF_Dictionary* fonts,
                                  const pdf::FaceName& face);

// ---- Keeping them ----

// Returns the key under which "DR" now has the font. `base` may be empty.
CJXQ_ByteString FormFontAddToResources(CJXQPDF_Document& document, const CJXQPDF_Font& font,
                                       std::string_view base = {});
pdf::KeyedFont FormFontGetForSystemCodePage(CJXQPDF_Document& document,
                                            int code_page = base::kSystemCodePage);

// The document's "AcroForm", made if it is missing, with fonts and a default appearance.
CJXQPDF_Dictionary* InterFormInitDictionary(CJXQPDF_Document& document,
                                            int code_page = base::kSystemCodePage);
