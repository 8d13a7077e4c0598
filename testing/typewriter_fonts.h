#pragma once

#include "pdf/edit/text/provider.h"

namespace test {

// Letters are half an em wide and all else a whole one. Lines are an em high, a fifth of it below the
// baseline.
struct TypewriterFonts : IJXQPDF_VariableText_Provider {
  int GetCharWidth(int, char32_t c, uint32_t) override { return c < 0x3000 ? 500 : 1000; }
  pdf::GlyphBox GetCharBBox(int, char32_t, uint32_t) override { return {}; }
  int GetFontAscent(int) override { return 800; }
  int GetFontDescent(int) override { return -200; }
  int GetFaceAscender(int) override { return 800; }
  int GetFaceDescender(int) override { return -200; }
  int GetWordFontIndex(char32_t c, pdf::FontCharset, int) override { return c < 0x3000 ? 0 : 1; }
  int GetDefaultFontIndex() override { return 0; }
  bool IsLatinWord(char32_t) override { return true; }
  bool HasNoUnicodeMap(int) override { return false; }
  bool IsCharSupported(int, char32_t, uint32_t) override { return true; }
};

}  // namespace test
