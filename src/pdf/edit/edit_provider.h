#pragma once

#include <array>
#include <unordered_map>
#include <vector>

#include "pdf/edit/font_map.h"
#include "pdf/edit/text/provider.h"

// Measures variable text with the fonts of a font map.
class CJXQ_Edit_Provider final : public IJXQPDF_VariableText_Provider {
 public:
  explicit CJXQ_Edit_Provider(IJXQ_Edit_FontMap& fonts) : fonts_(fonts) {}

  IJXQ_Edit_FontMap& GetFontMap() const { return fonts_; }

  int GetCharWidth(int font_index, char32_t character, uint32_t code) override;
  pdf::GlyphBox GetCharBBox(int font_index, char32_t character, uint32_t code) override;
  std::vector<int> GetJoinedWidths(int font_index, std::u16string_view letters) override;
  int GetFontAscent(int font_index) override;
  int GetFontDescent(int font_index) override;
  int GetFaceAscender(int font_index) override;
  int GetFaceDescender(int font_index) override;
  int GetWordFontIndex(char32_t character, pdf::FontCharset charset, int font_index) override;
  int GetDefaultFontIndex() override { return fonts_.DefaultFontIndex(); }
  bool IsLatinWord(char32_t character) override;
  bool HasNoUnicodeMap(int font_index) override;
  bool IsCharSupported(int font_index, char32_t character, uint32_t code) override;
  float GetLetterSize(int font_index) override;

 private:
  // A text asks for the same few characters again and again. Its lines stay as high as they are, though fonts
  // grow taller.
  struct KnownFont {
    pdf::FontPtr font;
    pdf::FontExtent extent;
    std::unordered_map<char32_t, int> widths;
  };
  KnownFont& Known(int font_index);

  IJXQ_Edit_FontMap& fonts_;
  std::vector<KnownFont> known_;
  KnownFont missing_;
};
