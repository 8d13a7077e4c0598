#include "layout/framework/fonts/code_text.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "base/utf8.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/glyph_names.h"
#include "pdf/font/fonts/readable_text.h"
#include "pdf/font/fonts/simple_font.h"
#include "pdf/font/fonts/type3_font.h"

namespace layout {
namespace {

// Bitmap fonts call the letter A "a65", which is also the name of a dingbat.
bool IsLetterNamedLikeDingbat(const CJXQPDF_SimpleFont& font, uint32_t code) {
  if (font.GetToUnicodeMap() || font.GetBaseEncoding() != pdf::BaseEncoding::kStandard) return false;
  const char* standard = GetEncodingGlyphName(pdf::BaseEncoding::kStandard, code);
  const char* own = font.GetCodeGlyphName(code);
  // For code 65 the standard name is "A" and the font's own "a65"; "A" is U+0041, which equals the
  // code, so the code can serve as text.
  return standard && own && std::string_view(standard) != own && IsZapfDingbatsGlyphName(own) &&
         GlyphNameToUnicode(standard) == code;
}

// Not where a symbolic Type 1 font leaves its encoding to the font program: the names of the glyphs say what
// they show, while an arrow's code may be that of an exclamation mark.
bool CodeIsItsOwnText(const CJXQPDF_Font& font, uint32_t code, std::u16string_view text) {
  if (font.GetKind() != FontKind::kType3) return text.empty() && font.GetKind() != FontKind::kTrueType;
  // A negative code becomes a very large unsigned number and fails the range test.
  return code < pdf::kByteCodeCount && IsLetterNamedLikeDingbat(*font.AsSimpleFont(), code);
}

// Bitmap fonts number their glyphs as they come, so the code of the space may be any letter's.
bool IsGlyphInPlaceOfSpace(const CJXQPDF_Font& font, uint32_t code, std::u16string_view text) {
  const CJXQPDF_Type3Font* type3 = font.AsType3Font();
  if (!type3 || type3->GetToUnicodeMap() || text.size() != 1 || !IsSpaceChar(text[0])) return false;
  const std::optional<CJXQ_FloatRect> ink = type3->MeasureGlyphInkBox(code);
  // A glyph without ink, or one that cannot be measured, remains a space.
  return ink && !ink->Normalized().IsEmpty();
}

bool HasIdentityEncoding(const CJXQPDF_Dictionary& font) {
  const std::string_view name = font.GetConstStringFor("Encoding");
  return !font.KeyExist("Encoding") || name == "Identity-H" || name == "Identity-V";
}

}  // namespace

CJXQ_WideString PrivateCodeText(int code) {
  const char16_t low_bits = static_cast<char16_t>(code);
  CJXQ_WideString text;
  // Code 0x41 becomes U+100041. kNoCharCode gives U+FFFF alone, outside that range.
  base::AppendUtf16CodePoint(text, IsInvalidCharCode(code) ? low_bits : kFirstPrivateCodePoint + low_bits);
  return text;
}

char32_t SingleCodePointOfText(std::u16string_view text) {
  if (text.empty()) return 0;
  if (text == u"ff") return U'ﬀ';
  if (text == u"fl") return U'ﬂ';
  // The blank is skipped only in front of a single UTF-16 unit.
  size_t index = text.size() == 2 && IsSpaceChar(text[0]) ? 1 : 0;
  return base::NextCodePoint(text, index);
}

bool FontText::IsUsable() const {
  for (size_t index = 0; index < text.size();) {
    // NextCodePoint moves the index on, past both halves of a surrogate pair.
    if (IsNonTextCode(base::NextCodePoint(text, index))) return false;
  }
  return !text.empty();
}

FontText GetCodeTextFromFont(const CJXQPDF_Font& font, int code) {
  constexpr char16_t kPhi = u'φ', kPhiSymbol = u'ϕ';
  CJXQ_WideString text = pdf::ReadableTextOf(font, code);
  if (CodeIsItsOwnText(font, code, text)) text.assign(1, static_cast<char16_t>(code));
  // Has to follow the line above: code 0 taken as its own text is a null character, which is
  // cleared here.
  if (text.starts_with(u'\0') || IsGlyphInPlaceOfSpace(font, code, text)) text.clear();
  if (text.size() == 1 && (text[0] == kPhi || text[0] == kPhiSymbol) && IsSymbolWithoutToUnicode(font)) {
    text[0] = text[0] == kPhi ? kPhiSymbol : kPhi;
  }
  return {std::move(text)};
}

bool IsSymbolWithoutToUnicode(const CJXQPDF_Font& font) {
  return font.IsStandardType1() && font.GetBaseFont() == "Symbol" &&
         !font.GetFontDict()->KeyExist("ToUnicode");
}

bool HasNoWayFromUnicode(const CJXQPDF_Font& font) {
  const CJXQPDF_CIDFont* cid_font = font.AsCIDFont();
  // Without an embedded program, only a CID font with a table from CIDs to Unicode counts.
  if (!font.IsEmbedded()) return cid_font && cid_font->HasCIDToUnicode();

  const CJXQPDF_Dictionary& dictionary = *font.GetFontDict();
  // Only a stream counts as a map here; a ToUnicode entry that is a mere name does not.
  if (dictionary.GetStreamFor("ToUnicode") || font.HasUnicodeMapping()) return false;
  if (cid_font) return cid_font->GetCharset() != CIDCharset::kUnknown || HasIdentityEncoding(dictionary);
  return font.GetKind() == FontKind::kTrueType && !dictionary.KeyExist("Encoding");
}

}  // namespace layout
