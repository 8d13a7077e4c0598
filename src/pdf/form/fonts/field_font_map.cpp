/*
 * Decides which font the text of one widget or free text is written in, and which fonts its
 * document offers before others are added. UpdateDefaultFont runs on construction, and again
 * whenever a caller has changed the annotation. It takes the name from the default appearance and
 * tries the resources, then the standard names, then, where there is no form, the font now shown.
 * The result becomes the first entry of the list that the base class keeps. The map holds
 * references to the document and the annotation, so both must outlive it.
 */
#include "pdf/form/fonts/field_font_map.h"

#include <algorithm>

#include "pdf/core/objects/document.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/model/default_appearance.h"
#include "pdf/form/model/field_type.h"
#include "pdf/form/model/form_fonts.h"

using pdf::FontCharset;
using pdf::FontPtr;

namespace {

// Null resources, a missing font dictionary and an unknown name all give null, so callers need not
// check their resources first.
CJXQPDF_Dictionary* FontIn(const CJXQPDF_Dictionary* resources, std::string_view name) {
  const CJXQPDF_Dictionary* const fonts = resources ? resources->GetDictFor("Font") : nullptr;
  return fonts ? fonts->GetDictObjectFor(name) : nullptr;
}

CJXQ_ByteString DefaultAppearanceOf(const CJXQPDF_Dictionary& annotation, const CJXQPDF_Dictionary* form) {
  const CJXQPDF_Object* const own = GetFieldAttrInherited(&annotation, "DA");
  CJXQ_ByteString text = own ? own->GetString() : CJXQ_ByteString();
  // An empty string counts as none, so the form's default steps in for it too.
  if (text.empty() && form) text = form->GetStringFor("DA");
  return text;
}

// The names that forms use for the standard fonts, also where they forget to list them.
std::string_view StandardFontOfKey(std::string_view key) {
  constexpr std::pair<std::string_view, std::string_view> kFonts[] = {
      {"Helv", "Helvetica"},        {"HeBo", "Helvetica-Bold"}, {"HeOb", "Helvetica-Oblique"},
      {"Cour", "Courier"},          {"CoBo", "Courier-Bold"},   {"CoOb", "Courier-Oblique"},
      {"TiRo", "Times-Roman"},      {"TiBo", "Times-Bold"},     {"TiIt", "Times-Italic"},
      {"TiBI", "Times-BoldItalic"}, {"Symb", "Symbol"},         {"ZaDb", "ZapfDingbats"}};
  for (const auto& [known, font] : kFonts) {
    if (known == key) return font;
  }
  // UpdateDefaultFont passes this empty name on to StandardFont for a key that the table lacks.
  return {};
}

FontCharset CharsetOf(const CJXQPDF_Font& font) {
  const CJXQ_SubstFont* const substitute = font.GetFace().GetSubstFont();
  if (substitute) return substitute->charset;
  // Without its first letter the word is found in "Wingdings" and "wingdings" alike.
  const bool has_pictures = font.GetBaseFont().find("ingdings") != std::string::npos;
  return has_pictures ? FontCharset::kSymbol : FontCharset::kAnsi;
}

}  // namespace

CBA_FontMap::CBA_FontMap(CJXQPDF_Document& document, const CJXQPDF_Dictionary& annotation,
                         pdf::FontAccess access)
    : CPWL_FontMap(document, access), document_(document), annotation_(annotation) {
  // Must come after both references are set, since it reads the annotation and the form through
  // them.
  UpdateDefaultFont();
}

// The other methods tell a free text from a widget by this null, though a widget in a document
// without a form gives null as well.
const CJXQPDF_Dictionary* CBA_FontMap::FormDict() const {
  const bool is_widget = annotation_.GetConstStringFor("Subtype") == "Widget";
  return is_widget && document_.GetRoot() ? document_.GetRoot()->GetDictFor("AcroForm") : nullptr;
}

const CJXQPDF_Dictionary* CBA_FontMap::AppearanceResources() const {
  const CJXQPDF_Dictionary* const appearances = annotation_.GetDictFor("AP");
  // A widget with several states has a dictionary here instead of a stream, and then counts as
  // having no resources.
  const CJXQPDF_Stream* const normal = appearances ? appearances->GetStreamFor("N") : nullptr;
  return normal ? normal->GetDict()->GetDictFor("Resources") : nullptr;
}

FontPtr CBA_FontMap::FindDefaultFont(const CJXQ_ByteString& name) const {
  if (name.empty()) return nullptr;
  const CJXQPDF_Dictionary* const form = FormDict();
  const CJXQPDF_Object* const page_resources =
      GetFieldAttrInherited(annotation_.GetDictFor("P"), "Resources");
  // The nearest place wins: the annotation's own fonts, those of its appearance, the form's, then
  // the page's. A font that fails to load does not end the search, so a later place can still
  // supply the name.
  const CJXQPDF_Dictionary* const places[] = {annotation_.GetDictFor("DR"), AppearanceResources(),
                                              form ? form->GetDictFor("DR") : nullptr,
                                              pdf::As<CJXQPDF_Dictionary>(page_resources)};
  for (const CJXQPDF_Dictionary* const place : places) {
    CJXQPDF_Dictionary* const dictionary = FontIn(place, name);
    if (FontPtr font = dictionary ? document_.LoadFont(dictionary) : nullptr) return font;
  }
  return nullptr;
}

// Some files state the box of all letters as ascent and descent, which would set the lines far apart.
pdf::FontExtent CBA_FontMap::GetFontExtent(int index) {
  constexpr float kFar = 1.4f;  // most files state up to 1.3 times the height of the font's own lines
  const pdf::FontExtent stated = CPWL_FontMap::GetFontExtent(index);
  const FontPtr font = GetFontByIndex(index);
  if (!font || !font->HasFontFile()) return stated;
  const CJXQ_Font& face = font->GetFace();
  const pdf::FontExtent own{face.FontUnitsToGlyphSpace(face.GetFaceAscender()),
                            face.FontUnitsToGlyphSpace(face.GetFaceDescender())};
  const int height = own.ascent - own.descent;
  // For own lines of 1150 the limit is 1.4 * 1150 = 1610: a stated 1500 and -500 make 2000 and are
  // too far, while 1100 and -300 make 1400 and stay.
  const bool is_far = static_cast<float>(stated.ascent - stated.descent) > kFar * static_cast<float>(height);
  // A face that reports no height would make all stated lines seem far, so own values below one em
  // are not taken.
  return is_far && height >= pdf::kGlyphUnitsPerEm ? own : stated;
}

void CBA_FontMap::UpdateDefaultFont() {
  const CJXQ_ByteString name =
      CJXQPDF_DAString(DefaultAppearanceOf(annotation_, FormDict())).DAStringGetFont().key;
  FontPtr font = FindDefaultFont(name);
  if (!font) font = StandardFont(StandardFontOfKey(name));
  if (!font && !name.empty() && !FormDict()) {
    // The text may have changed since it was shown so, and a subset may lack its letters.
    const int shown = FindFormFontIndex(pdf::ParseFaceName(CJXQ_WideString::FromLocal(name)));
    std::u16string text = annotation_.GetUnicodeTextFor("Contents");
    // Subsets often lack a glyph for the space, which would rule out a font that has all the
    // letters.
    std::erase_if(text, [](char16_t unit) { return unit <= u' '; });
    if (CoversText(shown, text)) font = GetFontByIndex(shown);
  }
  const FontCharset charset = font ? CharsetOf(*font) : FontCharset::kDefault;
  if (font) SetFirstEntry(font, charset, name);
  // Such a font writes Latin text itself. Others, and the case of no font at all (kDefault), need
  // Helvetica beside or instead of them.
  if (charset == FontCharset::kAnsi) return;
  const FontPtr latin = StandardFont("Helvetica");
  if (font) {
    AddEntry(latin, FontCharset::kAnsi);
  } else {
    SetFirstEntry(latin, FontCharset::kAnsi);
  }
}

FontPtr CBA_FontMap::StandardFont(std::string_view name) const {
  // Adding writes the font into the document; a map that may only read takes a stock font, which
  // leaves the document as it was.
  return MayAdd() ? FormFontAddStandardFont(document_, name) : GetStockStandardFont(name);
}

int CBA_FontMap::FindFormFontIndex(const pdf::FaceName& face) {
  const CJXQPDF_Dictionary* const form = FormDict();
  // A widget searches the form's fonts, a free text those of its present appearance.
  const CJXQPDF_Dictionary* const resources = form ? form->GetDictFor("DR") : AppearanceResources();
  const pdf::KeyedFont found =
      FormFontFindByFace(document_, resources ? resources->GetDictFor("Font") : nullptr, face);
  // Finding a font also enters it in the list, under the key that the resources give it.
  return found.font ? AddEntry(found.font, CharsetOf(*found.font), found.key) : -1;
}

FontPtr CBA_FontMap::FindResourceFontByCharset(FontCharset charset) {
  return FormFontFindByCharset(document_, FormDict(), charset).font;
}
