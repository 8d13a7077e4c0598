// Fonts of the resource cache that the editors find by name.

#include "pdf/core/objects/document.h"
#include "pdf/font/faces/standard_names.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/simple_font.h"
#include "pdf/page/cache/document_resource_cache.h"

namespace {

// A null `encoding` accepts any encoding. The kind is tested first, so AsSimpleFont is reached
// only for Type 1 fonts.
bool IsPlainFont(const CJXQPDF_Font& font, std::string_view name, const pdf::EncodingTable* encoding) {
  return font.GetKind() == FontKind::kType1 && font.GetBaseFont() == name && !font.IsEmbedded() &&
         !font.GetFontDict()->KeyExist("Widths") &&
         (!encoding || font.AsSimpleFont()->EncodingTableEquals(*encoding));
}

// Appearances that were only made to be shown have fonts with numbers of their own.
bool IsStored(CJXQPDF_Document& document, const CJXQPDF_Font& font) {
  const CJXQPDF_Dictionary* const dictionary = font.GetFontDict();
  // Compares addresses, since the number alone may belong to another object of the document.
  return document.GetIndirectObject(dictionary->GetObjNum()) == dictionary;
}

CJXQ_WideString NameOf(const CJXQPDF_Font& font, CJXQPDF_DocPageData::FontName which_name) {
  if (which_name == CJXQPDF_DocPageData::FontName::Display) return font.GetDisplayFontName();
  return CJXQ_WideString::FromLocal(font.GetBaseFont());
}

}  // namespace

std::shared_ptr<CJXQPDF_Font> CJXQPDF_DocPageData::GetStandardFont(std::string_view name,
                                                                   const pdf::EncodingTable* encoding) {
  if (name.empty()) return nullptr;
  // Held over both the search and the addition, so that two threads cannot add the same font
  // twice.
  const std::scoped_lock lock(document_.GetMutex());
  for (const std::shared_ptr<CJXQPDF_Font>& font : GetLoadedFonts()) {
    // A font whose dictionary is not in the document cannot be referred to by number, so it is
    // passed over.
    if (IsPlainFont(*font, name, encoding) && IsStored(document_, *font)) return font;
  }

  // As an indirect object the dictionary gets its number, by which IsStored recognises the font at
  // the next request.
  CJXQPDF_Dictionary* dictionary = document_.AddIndirectObject(NewPdfDictionary());
  dictionary->SetNameFor("Type", "Font");
  dictionary->SetNameFor("Subtype", "Type1");
  dictionary->SetNameFor("BaseFont", name);
  if (encoding) dictionary->SetFor("Encoding", EncodingObjectForUnicodes(*encoding));
  std::shared_ptr<CJXQPDF_Font> font = CreatePdfFont(&document_, dictionary);
  // GetFont would keep the font for good only if it had the family marker; registering keeps it in
  // any case.
  if (font) RegisterFont(font);
  return font;
}

std::vector<std::shared_ptr<CJXQPDF_Font>> CJXQPDF_DocPageData::GetFontList(std::u16string_view name,
                                                                            FontName which_name) {
  std::vector<std::shared_ptr<CJXQPDF_Font>> fonts = GetLoadedFonts();
  // Works on a copy of the list, so the cache loses nothing.
  std::erase_if(fonts, [&](const std::shared_ptr<CJXQPDF_Font>& font) {
    return !font->HasFamilyMarker() || !IsStored(document_, *font) ||
           (!name.empty() && NameOf(*font, which_name) != name);
  });
  return fonts;
}

std::shared_ptr<CJXQPDF_Font> CJXQPDF_Document::AddStandardFont(std::string_view name,
                                                                const pdf::EncodingTable* encoding) {
  // Brings other names of a standard font to one spelling, so they share a font. An unknown name
  // gives null and adds nothing.
  const std::optional<pdf::StandardFont> font = StandardFontIndex(name);
  return font ? GetDocPageData().GetStandardFont(pdf::StandardFontName(*font), encoding) : nullptr;
}
