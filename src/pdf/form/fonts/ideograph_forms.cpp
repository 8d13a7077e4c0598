/*
 * Works out in which national form a font or a whole document draws its ideographs, and gives the
 * answer as a charset. Two kinds of evidence count: the character collection that a composite font
 * declares, and the characters in ToUnicode maps. A single font's collection comes first; for a
 * document the pooled letters of its loaded fonts do, and a collection only fills in when they
 * don't tell. The document's answer is kept in a service object beside the number of fonts it was
 * computed from, and is read and written under the document's mutex.
 */
#include "pdf/form/fonts/ideograph_forms.h"

#include <algorithm>

#include "base/code_page.h"
#include "base/text/unicode_properties.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/page/page.h"

namespace pdf {
namespace {

// Different letters of fonts that tell a language.
struct TellingLetters {
  int kana = 0, hangul = 0;
  std::u16string ideographs;

  void Add(const CJXQPDF_Font& font) {
    const CJXQPDF_ToUnicodeMap* const texts = font.GetToUnicodeMap();
    if (!texts) return;
    for (const uint32_t code : texts->GetCodes()) {
      const CJXQ_WideString text = texts->Lookup(code);
      // Skips ligatures and characters beyond U+FFFF, which take two units.
      if (text.size() != 1) continue;
      if (base::InRange(text[0], 0x3041, 0x30FA)) ++kana;
      if (base::InRange(text[0], 0xAC00, 0xD7A3)) ++hangul;
      if (base::InRange(text[0], 0x4E00, 0x9FFF)) ideographs += text[0];
    }
  }
};

// Returns for each ideograph whether the code page has it, with both bytes from `least` on.
std::vector<bool> FindInCodePage(int code_page, std::u16string_view ideographs, uint8_t least = 0) {
  const CJXQ_ByteString bytes = CodePageEncode(code_page, ideographs);
  std::vector<bool> found;
  // An unknown ideograph takes one byte, "?", and a known one two, so the step varies: known,
  // unknown, known are five bytes but three results.
  for (size_t i = 0; i < bytes.size(); ++i) {
    const bool is_known = bytes[i] != '?' && i + 1 < bytes.size();
    found.push_back(is_known && static_cast<uint8_t>(bytes[i]) >= least &&
                    static_cast<uint8_t>(bytes[i + 1]) >= least);
    if (is_known) ++i;
  }
  // The caller indexes all three results by ideograph, so each must have exactly that length.
  found.resize(ideographs.size());
  return found;
}

// Japanese and Korean texts have far more of their own letters than a Chinese one that names something
// foreign. Otherwise ideographs tell that only one of the three charsets has.
FontCharset CharsetOf(const TellingLetters& letters) {
  constexpr int kIdeographsForEach = 10;
  constexpr uint8_t kFirstOfGb2312 = 0xA1;  // the code page has more
  const std::u16string& ideographs = letters.ideographs;
  const int own = std::max(letters.kana, letters.hangul);
  // 3 kana among 30 ideographs make a text Japanese, but among 31 the code pages decide. Without
  // the test for 0, a font with no letters at all would pass as Korean.
  if (own > 0 && own * kIdeographsForEach >= std::ssize(ideographs))
    return letters.kana > letters.hangul ? FontCharset::kShiftJis : FontCharset::kHangul;

  const std::vector<bool> mainland = FindInCodePage(base::kGbkCodePage, ideographs, kFirstOfGb2312);
  const std::vector<bool> taiwan = FindInCodePage(base::kBig5CodePage, ideographs);
  const std::vector<bool> japan = FindInCodePage(base::kShiftJisCodePage, ideographs);
  std::pair<int, FontCharset> counts[] = {
      {0, FontCharset::kGb2312}, {0, FontCharset::kBig5}, {0, FontCharset::kShiftJis}};
  for (size_t i = 0; i < ideographs.size(); ++i) {
    // An ideograph that two or three charsets share, or that none has, says nothing and isn't
    // counted.
    if (mainland[i] + taiwan[i] + japan[i] == 1) ++counts[mainland[i] ? 0 : taiwan[i] ? 1 : 2].first;
  }
  const auto& [count, charset] = *std::ranges::max_element(counts, {}, &std::pair<int, FontCharset>::first);
  return count > 0 ? charset : FontCharset::kDefault;
}

FontCharset CharsetOfCollection(const CJXQPDF_Font& font) {
  const CJXQPDF_CIDFont* const composite = font.AsCIDFont();
  switch (composite ? composite->GetCharset() : CIDCharset::kUnknown) {
    case CIDCharset::kGB1:
      return FontCharset::kGb2312;
    case CIDCharset::kCNS1:
      return FontCharset::kBig5;
    case CIDCharset::kJapan1:
      return FontCharset::kShiftJis;
    case CIDCharset::kKorea1:
      return FontCharset::kHangul;
    default:
      return FontCharset::kDefault;
  }
}

// Loads the fonts of the first pages: headers are added to documents that nobody has looked at.
void LoadFontsOfPages(CJXQPDF_Document& document) {
  constexpr int kMostPages = 3;
  for (int i = 0; i < std::min(document.GetPageCount(), kMostPages); ++i) {
    CJXQPDF_Object* const resources = CJXQPDF_Page::GetInheritableAttr(document.GetPage(i), "Resources");
    CJXQPDF_Dictionary* const page = resources ? resources->GetDict() : nullptr;
    CJXQPDF_Dictionary* const fonts = page ? page->GetDictFor("Font") : nullptr;
    if (!fonts) continue;
    for (const auto& [name, value] : *fonts) {
      // The result is dropped: the caller reads the fonts back through GetLoadedFonts().
      if (CJXQPDF_Dictionary* const dictionary = fonts->GetDictFor(name))
        document.GetDocPageData().GetFont(dictionary);
    }
  }
}

struct DocumentForms {
  // -1 equals no real count, so the first call computes and may load pages.
  int font_count = -1;
  FontCharset charset = FontCharset::kDefault;
};

}  // namespace

FontCharset IdeographFormsOf(const CJXQPDF_Font& font) {
  const FontCharset collection = CharsetOfCollection(font);
  if (collection != FontCharset::kDefault) return collection;
  TellingLetters letters;
  letters.Add(font);
  return CharsetOf(letters);
}

FontCharset IdeographFormsOf(CJXQPDF_Document& document) {
  const std::scoped_lock lock(document.GetMutex());
  auto& known = document.GetService<DocumentForms>();
  CJXQPDF_DocPageData& resources = document.GetDocPageData();
  // The answer holds until the number of fonts changes; then all loaded fonts are read again.
  if (known.font_count == resources.CountFonts()) return known.charset;
  const auto is_of_document = [](const std::shared_ptr<CJXQPDF_Font>& font) {
    return font->IsEmbedded() && !font->UsesGlyphIdCodes();  // such ones show what has been typed
  };
  const bool is_first = known.font_count < 0;
  if (is_first && std::ranges::none_of(resources.GetLoadedFonts(), is_of_document))
    LoadFontsOfPages(document);

  TellingLetters letters;
  FontCharset collection = FontCharset::kDefault;
  for (const std::shared_ptr<CJXQPDF_Font>& font : resources.GetLoadedFonts()) {
    if (font->UsesGlyphIdCodes()) continue;
    letters.Add(*font);
    if (collection == FontCharset::kDefault) collection = CharsetOfCollection(*font);
  }
  // The fonts are counted anew here because LoadFontsOfPages() may have added some since the check
  // above.
  known = {.font_count = resources.CountFonts(), .charset = CharsetOf(letters)};
  if (known.charset == FontCharset::kDefault) known.charset = collection;
  return known.charset;
}

}  // namespace pdf
