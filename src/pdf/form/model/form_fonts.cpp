/*
 * Finds fonts for form text among the form's shared resources and adds those that are lacking. A
 * request by code page is turned into a charset, then matched against the fonts already listed, by
 * charset and then by name, before a new font is made and stored under a free key. Searches walk
 * the "Font" dictionary under "DR" and load candidates until one is accepted. Storing needs an
 * "AcroForm" dictionary in the document root, which InterFormInitDictionary creates, so that has
 * to run first in a document without a form.
 */
#include "pdf/form/model/form_fonts.h"

#include <algorithm>
#include <array>
#include <vector>

#include "pdf/core/objects/document.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/faces/look_alikes.h"
#include "pdf/font/faces/system_fonts.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/writing/system_font_writer.h"

using pdf::FontCharset;
using FontPtr = std::shared_ptr<CJXQPDF_Font>;

namespace {

// New keys have this length unless they are taken: "Helvetica" becomes "Helv".
constexpr int kKeyLength = 4;

const CJXQPDF_Dictionary* FontsOf(const CJXQPDF_Dictionary* form) {
  const CJXQPDF_Dictionary* const resources = form ? form->GetDictFor("DR") : nullptr;
  return resources ? resources->GetDictFor("Font") : nullptr;
}

// Calls `visit` with the key and dictionary of each font, until it returns true.
template <class Visit>
void VisitFonts(const CJXQPDF_Dictionary* fonts, Visit visit) {
  // Callers may pass null for a form without fonts; then nothing is visited.
  if (!fonts) return;
  for (const auto& [key, value] : *fonts) {
    const CJXQPDF_Object* const direct = value->GetDirect();
    CJXQPDF_Dictionary* const font = direct ? direct->AsDictionary() : nullptr;
    // Entries that do not call themselves fonts are skipped. The walk runs over the live
    // dictionary, so `visit` must not add or remove entries.
    if (font && font->GetConstStringFor("Type") == "Font" && visit(CJXQ_ByteString(key), *font)) return;
  }
}

template <class Accept>
pdf::KeyedFont FindFont(CJXQPDF_Document& document, const CJXQPDF_Dictionary* fonts, Accept accept) {
  pdf::KeyedFont found;
  VisitFonts(fonts, [&](const CJXQ_ByteString& key, CJXQPDF_Dictionary& dictionary) {
    const FontPtr font = document.LoadFont(&dictionary);
    // A font that cannot be loaded is passed over like one that is not accepted. If none fits, the
    // result has a null font.
    if (!font || !accept(*font)) return false;
    found = {font, key};
    return true;
  });
  return found;
}

CJXQ_ByteString WithoutBlanks(std::string_view name) {
  CJXQ_ByteString text(name);
  text.Remove(' ');
  return text;
}

}  // namespace

FontCharset CharsetFromSystemCodePage(int code_page) {
  // The second numbers are cast as they are, so FontCharset must use the same ones: 932 gives 128.
  // Code pages that are not listed, 1252 among them, count as kAnsi.
  constexpr std::pair<int, int> kCharsets[] = {
      {874, 222},  {932, 128},  {936, 134},  {949, 129},  {950, 136},  {1250, 238}, {1251, 204},
      {1253, 161}, {1254, 162}, {1255, 177}, {1256, 178}, {1257, 186}, {1258, 163}, {1361, 130}};
  for (const auto& [known, charset] : kCharsets) {
    if (known == code_page) return static_cast<FontCharset>(charset);
  }
  return FontCharset::kAnsi;
}

// ---- Adding ----

CJXQ_WideString FormFontPickSystemFace(FontCharset charset) {
  // This name is returned without a look at the installed fonts, because FormFontAddSystemFont
  // uses a standard font for it.
  if (charset == FontCharset::kAnsi) return u"Helvetica";
  std::vector<std::u16string_view> wanted;
  if (charset == FontCharset::kShiftJis) wanted.push_back(u"MS Mincho");
  if (charset == FontCharset::kGb2312) wanted.push_back(u"SimSun");
  if (charset == FontCharset::kBig5) wanted.push_back(u"MingLiU");
  wanted.insert(wanted.end(), {u"Arial Unicode MS", u"Microsoft Sans Serif", u""});

  const std::optional<char32_t> character = pdf::TypicalCharacterOf(charset);
  // Names are the outer loop, so a preferred name wins wherever it stands among the installed
  // faces.
  for (const std::u16string_view name : wanted) {
    const CJXQ_WideString key = NormalizeFaceKey(name, false);
    for (const pdf::InstalledFace& face : pdf::InstalledFaces()) {
      // An empty key admits a face of any name, as a last resort. It must still be an sfnt and
      // have the typical character of the charset, if one is known.
      const bool is_wanted = key.empty() || std::ranges::count(face.family_keys, key) > 0;
      if (is_wanted && face.is_sfnt && (!character || face.Covers(*character))) return face.family;
    }
  }
  return {};
}

FontPtr FormFontAddStandardFont(CJXQPDF_Document& document, std::string_view name) {
  // The symbols of this font have an encoding of their own, which WinAnsi would replace with
  // letters.
  if (name == "ZapfDingbats") return document.AddStandardFont(name, nullptr);
  return document.AddStandardFont(name, PredefinedEncodingTable(pdf::BaseEncoding::kWinAnsi));
}

FontPtr FormFontAddSystemFont(CJXQPDF_Document& document, FontCharset charset) {
  const CJXQ_WideString face = FormFontPickSystemFace(charset);
  // Null tells the caller that no installed face suits the charset; nothing has been added to the
  // document then.
  if (face.empty()) return nullptr;
  if (charset == FontCharset::kAnsi) return FormFontAddStandardFont(document, "Helvetica");
  return AddWindowsFont(document, {.face_name = face, .charset = charset}, /*vertical=*/false,
                        /*use_name_table=*/true);
}

// Returns a key that is free among the resources of `type`. With a positive `least_length` the
// base is first cut or filled to that length; otherwise it is used whole.
CJXQ_ByteString FormFontMakeResourceName(const CJXQPDF_Dictionary* resources, std::string_view type,
                                         int least_length, std::string_view base) {
  if (base.empty()) {
    base = type == "ExtGState" ? "GS" : type == "ColorSpace" ? "CS" : type == "Font" ? "ZiTi" : "Res";
  }
  CJXQ_ByteString key(base);
  size_t next = base.size();
  if (least_length > 0) {
    next = least_length;
    // A short base is filled with digits that tell their place: "Ab" with length 4 becomes "Ab23".
    key.resize(std::min(next, base.size()));
    while (key.size() < next) key += static_cast<char>('0' + key.size() % 10);
  }
  const CJXQPDF_Dictionary* const taken = resources ? resources->GetDictFor(type) : nullptr;
  CJXQ_ByteString suffix;
  for (int counter = 0; taken && taken->KeyExist(key + suffix);) {
    // While the base has letters left, every second one is added before numbers are tried. If
    // "Helv" is taken, "Helve", "Helvei" and "Helveia" follow, then "Helveia0" and "Helveia1".
    if (next < base.size()) {
      key += base[next];
      next += 2;
    } else {
      suffix = std::to_string(counter++);
    }
  }
  return key + suffix;
}

// ---- Finding ----

FontPtr FormFontGetByKey(CJXQPDF_Document& document, const CJXQPDF_Dictionary* form, std::string_view key) {
  const CJXQPDF_Dictionary* const fonts = FontsOf(form);
  CJXQPDF_Dictionary* const font = fonts ? fonts->GetDictObjectFor(key) : nullptr;
  // The same test as in VisitFonts, so a key leads to a font here only if the searches would
  // consider it too.
  return font && font->GetConstStringFor("Type") == "Font" ? document.LoadFont(font) : nullptr;
}

std::optional<CJXQ_ByteString> FormFontFindByObject(const CJXQPDF_Dictionary* form,
                                                    const CJXQPDF_Font& font) {
  std::optional<CJXQ_ByteString> found;
  VisitFonts(FontsOf(form), [&](const CJXQ_ByteString& key, const CJXQPDF_Dictionary& dictionary) {
    // Compares addresses, not contents: an equal font in another dictionary is not found.
    if (&dictionary == font.GetFontDict()) found = key;
    return found.has_value();
  });
  return found;
}

pdf::KeyedFont FormFontFindByBaseName(CJXQPDF_Document& document, const CJXQPDF_Dictionary* form,
                                      std::string_view base_name) {
  // Blanks are dropped on both sides, so "Arial Unicode MS" finds "ArialUnicodeMS".
  const CJXQ_ByteString wanted = WithoutBlanks(base_name);
  return FindFont(document, FontsOf(form),
                  [&](const CJXQPDF_Font& font) { return WithoutBlanks(font.GetBaseFont()) == wanted; });
}

pdf::KeyedFont FormFontFindByCharset(CJXQPDF_Document& document, const CJXQPDF_Dictionary* form,
                                     FontCharset charset) {
  return FindFont(document, FontsOf(form), [charset](const CJXQPDF_Font& font) {
    const CJXQ_SubstFont* const substitute = font.GetFace().GetSubstFont();
    // A font without a substitute face has no charset to compare and is not accepted.
    return substitute && substitute->charset == charset;
  });
}

pdf::KeyedFont FormFontFindByFace(CJXQPDF_Document& document, const CJXQPDF_Dictionary* fonts,
                                  const pdf::FaceName& face) {
  return FindFont(document, fonts, [&face](const CJXQPDF_Font& font) {
    const pdf::FaceName own = pdf::ParseFaceName(CJXQ_WideString::FromLocal(font.GetBaseFont()));
    // Family, bold and italic must all agree, so the bold face of a family does not stand in for
    // the regular one.
    return own.family == face.family && own.bold == face.bold && own.italic == face.italic;
  });
}

// ---- Keeping ----

CJXQ_ByteString FormFontAddToResources(CJXQPDF_Document& document, const CJXQPDF_Font& font,
                                       std::string_view base) {
  CJXQPDF_Dictionary* const form =
      document.GetRoot() ? document.GetRoot()->GetDictObjectFor("AcroForm") : nullptr;
  if (!form) return {};
  // A font that is already listed keeps its key, so adding it twice makes no second entry. An
  // empty result means that there is no form or no place to store the font.
  if (const std::optional<CJXQ_ByteString> key = FormFontFindByObject(form, font)) return *key;
  CJXQPDF_Dictionary* const resources = form->GetOrCreateDictFor("DR");
  CJXQPDF_Dictionary* const fonts = resources ? resources->GetOrCreateDictFor("Font") : nullptr;
  if (!fonts) return {};
  const CJXQ_ByteString key =
      FormFontMakeResourceName(resources, "Font", kKeyLength,
                               WithoutBlanks(base.empty() ? std::string_view(font.GetBaseFont()) : base));
  fonts->SetFor(key, font.GetFontDict()->ReferenceOrClone(&document));
  fonts->MarkChanged();
  form->MarkChanged();
  return key;
}

pdf::KeyedFont FormFontGetForSystemCodePage(CJXQPDF_Document& document, int code_page) {
  // This may add a font for the code page itself, so it comes before the searches, which can then
  // find that font.
  const CJXQPDF_Dictionary* const form = InterFormInitDictionary(document, code_page);
  const FontCharset charset = CharsetFromSystemCodePage(code_page);
  if (pdf::KeyedFont found = FormFontFindByCharset(document, form, charset); found.font) return found;
  const CJXQ_ByteString face = CJXQ_ByteString::FromUnicode(FormFontPickSystemFace(charset));
  if (face.empty()) return {};
  // The charset search misses fonts without a substitute face. Looking for the name as well avoids
  // adding the same face again on a later call.
  if (pdf::KeyedFont found = FormFontFindByBaseName(document, form, face); found.font) return found;
  const FontPtr font = FormFontAddSystemFont(document, charset);
  if (!font) return {};
  return {font, FormFontAddToResources(document, *font)};
}

CJXQPDF_Dictionary* InterFormInitDictionary(CJXQPDF_Document& document, int code_page) {
  CJXQPDF_Dictionary* const root = document.GetRoot();
  // The form must be in the root before fonts are added, because FormFontAddToResources looks for
  // it there.
  CJXQPDF_Dictionary* const form = root ? root->GetOrCreateDictFor("AcroForm", &document) : nullptr;
  if (!form) return nullptr;

  CJXQ_ByteString appearance;
  if (!form->KeyExist("DR")) {
    FontPtr font = FormFontAddStandardFont(document, "Helvetica");
    CJXQ_ByteString key = font ? FormFontAddToResources(document, *font) : CJXQ_ByteString();
    if (const FontCharset charset = CharsetFromSystemCodePage(code_page); charset != FontCharset::kAnsi) {
      // This replaces Helvetica as the font of the default appearance; Helvetica stays in the
      // resources. If no font can be made for the charset, the appearance names none.
      font = FormFontAddSystemFont(document, charset);
      if (font) key = FormFontAddToResources(document, *font);
    }
    // Size 0 lets the text be sized to fit its field. With "Helv" as the key, "DA" becomes "/Helv
    // 0 Tf 0 g", in black.
    if (font) appearance = "/" + PdfNameEncode(key) + " 0 Tf ";
  }
  // An existing "DA" is left as it is. If "DR" was already there, no font has been chosen above,
  // and the new entry sets just the colour.
  if (!form->KeyExist("DA")) {
    form->SetStringFor("DA", appearance + "0 g");
    form->MarkChanged();
  }
  return form;
}
