#include "pdf/font/fonts/wingdings.h"

#include <string_view>

#include "base/ascii.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/fonts/pdf_font.h"

namespace pdf {
namespace {

// The table has one UTF-16 unit per code from 0x20 to 0xFF. A character that needs two units would
// shift all that follow it.
constexpr uint32_t kFirstSign = 0x20;
// clang-format off
constexpr std::u16string_view kLookAlikes =
    u" ✏✂✁••••☎✆✉✉••••"  // 0x20
    u"••••••⋈⌨••••••✇✍"  // 0x30
    u"✍✌•••☜☞☝☟•☺☺☹•☠⚐"  // 0x40
    u"⚑✈☼•❄✞✞✝✠✡☪☯•☸♈♉"  // 0x50
    u"♊♋♌♍♎♏♐♑♒♓&&●❍■□"  // 0x60
    u"□❑❒♦⧫◆❖◆☒⌂⌘❀✿❝❞ "  // 0x70
    u"○➀➁➂➃➄➅➆➇➈➉●➊➋➌➍"  // 0x80
    u"➎➏➐➑➒➓❦❦❦❦❦❦❦❦·•"  // 0x90
    u"▪○○○◉◎❍▪◻✦✦★✶✴✹✵"  // 0xA0
    u"⊞⊕✧⌑◇✪✰◷◷◷◷◷◷◷◷◷"  // 0xB0
    u"◷◷◷↲↳↰↱⬑⬏⬐⬎❖❖❦❦❦"  // 0xC0
    u"❦❦❦❦❦⌫⌦◄➢▲▼◄➲▲▼←"  // 0xD0
    u"→↑↓↖↗↙↘⬅➔⬆⬇⬉⬈⬋⬊⇦"  // 0xE0
    u"⇨⇧⇩⬄⇳⬁⬀⬃⬂▭▫✗✓☒☑❖";  // 0xF0
// clang-format on
static_assert(kFirstSign + kLookAlikes.size() == 0x100);

}  // namespace

char16_t WingdingsLookAlike(uint32_t code) {
  // Code 0x4A gives entry 42, the smiling face. The first test keeps the unsigned subtraction from
  // wrapping round.
  return code >= kFirstSign && code - kFirstSign < kLookAlikes.size() ? kLookAlikes[code - kFirstSign] : 0;
}

bool HasPicturesForLetters(const CJXQPDF_Font& font) {
  const std::u16string key = ParseFaceName(CJXQ_WideString::FromLatin1(font.GetBaseFont())).key;
  // "dings" covers Wingdings and Webdings but does not occur in "dingbats", hence two tests.
  return base::Contains(key, u"dings") || base::Contains(key, u"dingbats");
}

bool HasSignsForLetters(const CJXQPDF_Font& font) {
  // The family must equal "symbol", so a longer name that merely contains the word does not count.
  return HasPicturesForLetters(font) ||
         ParseFaceName(CJXQ_WideString::FromLatin1(font.GetBaseFont())).family == u"symbol";
}

}  // namespace pdf
