#include "pdf/font/fonts/readable_text.h"

#include <algorithm>
#include <string_view>

#include "base/text/presentation_forms.h"
#include "base/text/unicode_properties.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/font/fonts/wingdings.h"

namespace pdf {

namespace {

// The bullets that word processors keep from Symbol and Wingdings when another font takes their place.
char16_t SignOfBullet(char16_t unit) {
  switch (unit) {
    case 0xF0A7:
      return u'▪';
    case 0xF0B7:
      return u'•';
    case 0xF0D8:
      return u'➢';
    case 0xF0E8:
      return u'➔';
    default:
      return 0;
  }
}

// The sign that a private character shows, or 0 if it's unknown.
char16_t SignOfPrivateCharacter(const CJXQPDF_Font& font, char16_t unit) {
  constexpr char16_t kFirst = 0xF020, kLast = 0xF0FF;  // where Windows maps the codes of symbol fonts
  if (unit < kFirst || unit > kLast) return 0;
  const std::u16string family = ParseFaceName(CJXQ_WideString::FromLatin1(font.GetBaseFont())).family;
  const uint32_t code = unit & 0xFF;
  if (family == u"wingdings") return WingdingsLookAlike(code);
  if (family != u"symbol") return SignOfBullet(unit);
  constexpr uint32_t kArrowExtender = 0xBE;  // of long arrows; word processors have it as a bullet
  return code == kArrowExtender ? u'⎯'
                                : (*PredefinedEncodingTable(BaseEncoding::kSymbolWithoutPrivateUse))[code];
}

// TeX's fonts for the sign of the euro have it as the letter e.
bool IsEuroOfTex(const CJXQPDF_Font& font, char16_t unit) {
  constexpr std::string_view kNames[] = {"feymr10", "feybr10", "feymo10", "feybo10"};
  const std::string_view name = font.GetBaseFont();
  return unit == u'e' && std::ranges::any_of(kNames, [&](auto end) { return name.ends_with(end); });
}

// Maps of fonts that number their glyphs may call any sign a tab.
bool HasInk(const CJXQPDF_Font& font, uint32_t code) {
  if (const CJXQPDF_Type3Font* type3 = font.AsType3Font()) {
    const std::optional<CJXQ_FloatRect> ink = type3->MeasureGlyphInkBox(code);
    return ink && !ink->Normalized().IsEmpty();
  }
  const GlyphBox box = font.GetCharBox(code);
  return box.left != box.right && box.top != box.bottom;
}

}  // namespace

CJXQ_WideString ReadableTextOf(const CJXQPDF_Font& font, uint32_t code) {
  CJXQ_WideString text = font.UnicodeFromCharCode(code);
  if (text.size() != 1) return text;
  if (text[0] == u'\t' && font.GetToUnicodeMap() && !HasInk(font, code)) text[0] = u' ';
  if (IsEuroOfTex(font, text[0])) text[0] = u'€';
  if (base::IsInPlaceOfIdeograph(text[0])) text[0] = DecomposeUnicodeChar(text[0])[0];
  if (const char16_t sign = SignOfPrivateCharacter(font, text[0])) text[0] = sign;
  return text;
}

}  // namespace pdf
