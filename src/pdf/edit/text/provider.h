#pragma once

// What variable text asks of its fonts, which it knows by their index in somebody's font map. Metrics are in
// 1/1000 em. For an index without a font the results are 0 and false.

#include <string_view>
#include <vector>

#include "pdf/font/fonts/font_types.h"

class IJXQPDF_VariableText_Provider {
 public:
  virtual ~IJXQPDF_VariableText_Provider() = default;

  // `code` may be kNoCharCode: then it is the font's own code for the character.
  virtual int GetCharWidth(int font_index, char32_t character, uint32_t code) = 0;
  virtual pdf::GlyphBox GetCharBBox(int font_index, char32_t character, uint32_t code) = 0;
  // How wide each letter of an Arabic word is once they are joined; what another letter's glyph draws too has
  // no width. Empty if the font shows letters that stand alone.
  virtual std::vector<int> GetJoinedWidths(int /*font_index*/, std::u16string_view /*letters*/) { return {}; }

  virtual int GetFontAscent(int font_index) = 0;
  virtual int GetFontDescent(int font_index) = 0;
  virtual int GetFaceAscender(int font_index) = 0;
  virtual int GetFaceDescender(int font_index) = 0;

  // The font that shows the character, preferably that of `font_index`; -1 if there is none.
  virtual int GetWordFontIndex(char32_t character, pdf::FontCharset charset, int font_index) = 0;
  virtual int GetDefaultFontIndex() = 0;

  virtual bool IsLatinWord(char32_t character) = 0;  // a letter or hyphen
  virtual bool HasNoUnicodeMap(int font_index) = 0;  // of a composite font
  // Returns whether the code shows the character; with kNoCharCode, whether any does.
  virtual bool IsCharSupported(int font_index, char32_t character, uint32_t code) = 0;

  // Returns how many times as large letters are as the font size tells. Those that stand in for larger ones
  // are embedded so.
  virtual float GetLetterSize(int /*font_index*/) { return 1; }
};
