#pragma once

// Text of an element, laid out in lines and written as content.

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/writing/content_text.h"

class CPWL_FontMap;

namespace editors {

using Rgb = std::array<uint8_t, 3>;

struct TextStyle {
  std::u16string font_name = {};
  float size = 12;
  Rgb color = {};
  bool underline = false, bold = false, italic = false;
};

struct TextLine {
  struct Glyph {
    int font = 0;  // in the font map
    uint32_t code = 0;
    float x = 0, rise = 0, advance = 0;  // in points, from the start of the baseline
  };
  float Height() const { return high - low; }

  std::vector<Glyph> glyphs;
  float width = 0;
  float low = 0, high = 0;  // of the glyphs, from the baseline
};

class TextLook {
 public:
  // What no font can show is left out. Thai is shaped where the application has switched that on.
  TextLook(std::u16string_view text, const TextStyle& style, CPWL_FontMap& fonts);

  bool HasFont() const { return font_ >= 0; }
  bool IsShaped() const { return is_shaped_; }
  const std::vector<TextLine>& GetLines() const { return lines_; }
  float GetWidth() const;
  float GetHeightBelow(size_t line) const;  // of all lines behind it
  float GetLineHeight() const;              // as the font has it; at least its size
  // Returns 0.5 of the size for a text without characters.
  float GetMeanAdvance() const;

  // One text object; `start` is where the baseline of a line begins.
  template <class StartOf>
  void WriteText(pdf::ContentText& content, StartOf start) const {
    content.Operator("BT");
    WriteColor(content, "rg");
    for (size_t i = 0; i < lines_.size(); ++i) WriteLine(content, lines_[i], start(i));
    content.Operator("ET");
  }
  // Draws a line under each line of text, if the style asks for that; with the same `start`.
  template <class StartOf>
  void WriteUnderlines(pdf::ContentText& content, StartOf start) const {
    for (size_t i = 0; style_.underline && i < lines_.size(); ++i)
      WriteUnderline(content, start(i), lines_[i].width);
  }
  // Returns how far the text reaches below the baseline of the last line, with its underline.
  float GetDepth() const;
  // Slants the text.
  CJXQ_Matrix GetTextMatrix() const;
  // "Font" for the resources of the form that shows it.
  std::unique_ptr<CJXQPDF_Dictionary> MakeFontResources(CJXQPDF_Document& document) const;

 private:
  void LayOut(std::u16string_view line);
  void LayOutShaped(std::u16string_view line);
  void AddJoined(TextLine& line, int font, std::u16string_view letters);
  void Add(TextLine& line, TextLine::Glyph glyph);
  void WriteUnderline(pdf::ContentText& content, CJXQ_PointF baseline, float length) const;
  void WriteColor(pdf::ContentText& content, std::string_view operation) const;
  void WriteLine(pdf::ContentText& content, const TextLine& line, CJXQ_PointF start) const;

  const TextStyle style_;
  CPWL_FontMap& fonts_;
  int font_ = -1;
  bool is_shaped_ = false;
  std::vector<TextLine> lines_;
};

}  // namespace editors
