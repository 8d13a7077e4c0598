#include "pdf/font/fonts/readable_text.h"

#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/wingdings.h"

namespace pdf {

namespace {

// Returns 0 for any other font, and for codes without a sign.
char16_t SignOfSymbolFont(const CJXQPDF_Font& font, char16_t unit) {
  constexpr char16_t kFirst = 0xF020, kLast = 0xF0FF;  // where Windows maps the codes of symbol fonts
  if (unit < kFirst || unit > kLast) return 0;
  const std::u16string family = ParseFaceName(CJXQ_WideString::FromLatin1(font.GetBaseFont())).family;
  const uint32_t code = unit & 0xFF;
  if (family == u"wingdings") return WingdingsLookAlike(code);
  return family == u"symbol" ? (*PredefinedEncodingTable(BaseEncoding::kSymbolWithoutPrivateUse))[code]
                             : u'\0';
}

}  // namespace

CJXQ_WideString ReadableTextOf(const CJXQPDF_Font& font, uint32_t code) {
  CJXQ_WideString text = font.UnicodeFromCharCode(code);
  if (text.size() != 1) return text;
  if (text[0] == u'\t') text[0] = u' ';
  if (const char16_t sign = SignOfSymbolFont(font, text[0])) text[0] = sign;
  return text;
}

}  // namespace pdf
