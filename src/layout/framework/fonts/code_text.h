#pragma once

// The text that a character code stands for, and what the font itself can tell of it.

#include <string_view>

#include "base/wide_string.h"
#include "pdf/font/fonts/fwd.h"

namespace layout {

// The code of a kerning, and the answer where there is no code. Four-byte codes may be negative too.
inline constexpr int kNoCharCode = -1;
constexpr bool IsInvalidCharCode(int code) { return code == kNoCharCode; }

struct CodeText {
  CJXQ_WideString text;
  char32_t code_point = 0;  // the one that stands for it
  int source = 0;           // not 0 when it comes from a picture of the glyph
};

// Returns whether it is a control or a private character.
constexpr bool IsNonTextCode(char32_t c) {
  constexpr char32_t kFirstPrivatePlane = 0xF0000;
  return c <= 30 || (c >= 127 && c <= 159) || (c >= 0xD800 && c <= 0xF8FF) || (c >= 0xFFF0 && c < 0xFFFF) ||
         c >= kFirstPrivatePlane;
}

// A code without usable text is given this character plus its own low 16 bits: never empty, the same for the
// same code, and the code can be read back.
inline constexpr char32_t kFirstPrivateCodePoint = 0x100000;
CJXQ_WideString PrivateCodeText(int code);

// The one character that stands for a glyph's text: "ff" and "fl" give their ligatures, a space before a
// letter gives the letter, other texts their first character. 0 for no text.
char32_t SingleCodePointOfText(std::u16string_view text);

struct FontText {
  CJXQ_WideString text;

  bool IsUsable() const;  // not empty, and nothing in it IsNonTextCode
};
FontText GetCodeTextFromFont(const CJXQPDF_Font& font, int code);

// Returns whether it is the standard font "Symbol", whose two forms of phi are exchanged.
bool IsSymbolWithoutToUnicode(const CJXQPDF_Font& font);

// Returns whether the font's codes cannot be found from Unicode.
bool HasNoWayFromUnicode(const CJXQPDF_Font& font);

}  // namespace layout
