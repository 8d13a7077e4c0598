// Pictures of text, "text{999-99-9999}", and of what a zero or a missing value looks like: "null{'n/a'}".

#include <algorithm>

#include "base/ascii.h"
#include "xfa/locale/picture.h"
#include "xfa/locale/picture_parts.h"

namespace {

// What the section says; a picture without braces is its own body. Behind the first brace all is body.
std::u16string BodyOfSection(CJXQ_WideView picture, CJXQ_WideView keyword, IJXQ_LocaleMgr& locales) {
  std::u16string body;
  bool in_braces = false;
  for (size_t i = 0; i < picture.size();) {
    if (picture[i] == '\'') {
      // Quotes stay on, because ReadSymbols needs them later to tell literals from mask letters.
      body += xfa::TakeQuoted(picture, i);
    } else if (in_braces || xfa::IsConstantCharacter(picture[i])) {
      // Constants in front of the section land here too and become part of the body. A quoted "}"
      // has already gone through the branch above.
      if (picture[i] != '}') body += picture[i];
      ++i;
    } else if (xfa::PeekWord(picture, i) == keyword) {
      in_braces = xfa::TakeSectionHead(picture, i, locales).has_braces;
    } else {
      // Steps over names that are not the keyword. The word is empty on "(" or "{", and without
      // the minimum of one the loop would stand still.
      i += std::max<size_t>(xfa::PeekWord(picture, i).size(), 1);
    }
  }
  // If no section was opened, what was collected is dropped and the picture is used as written:
  // "999-99" is its own body.
  return in_braces ? body : std::u16string(picture);
}

bool AcceptsCharacter(char16_t symbol, char16_t c) {
  if (symbol == 'A') return base::IsAsciiLetter(c);
  if (symbol == '9') return base::IsAsciiDigit(c);
  if (symbol == 'O' || symbol == '0') return base::IsAsciiLetterOrDigit(c);
  return symbol == 'X';
}

// Must list the same letters as AcceptsCharacter. One missing here would be written out as a
// constant.
bool IsTextSymbol(char16_t kind) { return CJXQ_WideView(u"AXO09").find(kind) != CJXQ_WideView::npos; }

std::u16string TextOf(const xfa::PictureSymbol& symbol) {
  return symbol.kind == xfa::PictureSymbol::kLiteral ? symbol.text : std::u16string(1, symbol.kind);
}

// Mask letters have no meaning here: outside quotes, too, a character stands for itself.
std::u16string WriteConstants(CJXQ_WideView picture, CJXQ_WideView keyword, IJXQ_LocaleMgr& locales) {
  std::u16string text;
  for (const xfa::PictureSymbol& symbol : xfa::ReadSymbols(BodyOfSection(picture, keyword, locales), {}))
    text += TextOf(symbol);
  return text;
}

}  // namespace

std::optional<CJXQ_WideString> CJXQ_FormatString::FormatTextValue(CJXQ_WideView value,
                                                                  CJXQ_WideView picture) const {
  if (value.empty() || picture.empty()) return std::nullopt;
  CJXQ_WideString text;
  // Nothing is counted as repeated, so one symbol stands for one character. With "999-99-9999",
  // 123456789 fills three places, gets a dash, fills two, gets a dash and fills four.
  for (const xfa::PictureSymbol& symbol : xfa::ReadSymbols(BodyOfSection(picture, u"text", locales_), {})) {
    if (!IsTextSymbol(symbol.kind)) {
      text += TextOf(symbol);
      continue;
    }
    // The value ran out before the mask did, or its next character is of the wrong kind.
    if (value.empty() || !AcceptsCharacter(symbol.kind, value[0])) return std::nullopt;
    text += value[0];
    value.remove_prefix(1);
  }
  // Characters left over mean that the value is longer than the mask.
  if (!value.empty()) return std::nullopt;
  return text;
}

std::optional<CJXQ_WideString> CJXQ_FormatString::ParseTextValue(CJXQ_WideView text,
                                                                 CJXQ_WideView picture) const {
  if (text.empty() || picture.empty()) return std::nullopt;
  const std::vector<xfa::PictureSymbol> symbols =
      xfa::ReadSymbols(BodyOfSection(picture, u"text", locales_), {});
  if (symbols.empty()) return std::nullopt;
  CJXQ_WideString value;
  for (const xfa::PictureSymbol& symbol : symbols) {
    // Symbols are left but no text, even if they are just constants: "123" does not fit "999-".
    if (text.empty()) return std::nullopt;
    if (!IsTextSymbol(symbol.kind)) {
      const std::u16string constant = TextOf(symbol);
      if (!text.starts_with(constant)) return std::nullopt;
      // Constants are checked and dropped, so the dashes of "123-45-6789" do not reach the value.
      text.remove_prefix(constant.size());
    } else if (AcceptsCharacter(symbol.kind, text[0])) {
      value += text[0];
      text.remove_prefix(1);
    }
  }
  if (!text.empty()) return std::nullopt;
  return value;
}

bool CJXQ_FormatString::MatchZeroText(CJXQ_WideView text, CJXQ_WideView picture) const {
  // The whole text must be equal, including case and blanks.
  return text == WriteConstants(picture, u"zero", locales_);
}

bool CJXQ_FormatString::MatchNullText(CJXQ_WideView text, CJXQ_WideView picture) const {
  return text == WriteConstants(picture, u"null", locales_);
}

CJXQ_WideString CJXQ_FormatString::WriteZeroText(CJXQ_WideView picture) const {
  return WriteConstants(picture, u"zero", locales_);
}

CJXQ_WideString CJXQ_FormatString::WriteNullText(CJXQ_WideView picture) const {
  return WriteConstants(picture, u"null", locales_);
}
