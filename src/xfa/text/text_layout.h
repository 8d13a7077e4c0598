#pragma once

// Text broken into lines of a given width. Lengths are points, y grows downwards from the top of the text.

#include <map>
#include <memory>
#include <tuple>

#include "pdf/edit/edit_provider.h"
#include "xfa/text/shown_text.h"

namespace xfa {

struct TextPiece {  // of one look, on one line
  CJXQ_WideString text;
  float x = 0, width = 0;
  int font_index = -1;  // in the font map
  CharLook look;
};

struct TextLineBox {
  float top = 0, height = 0;
  float baseline = 0;
  std::vector<TextPiece> pieces;
  bool ends_paragraph = false;  // or stands before a forced line end
};

struct TextBox {
  float width = 0, height = 0;
  std::vector<TextLineBox> lines;
};

class TextLayout {
 public:
  // The font map is borrowed, and gets the fonts that the texts name.
  explicit TextLayout(IJXQ_Edit_FontMap& fonts) : fonts_(fonts), provider_(fonts) {}

  // Without a width, lines end only where the text says so.
  TextBox Layout(const ShownText& text, std::optional<float> width);

 private:
  int FontFor(const CharLook& look);
  void LayoutParagraph(const TextParagraph& paragraph, std::optional<float> width, TextBox& box);

  IJXQ_Edit_FontMap& fonts_;
  CJXQ_Edit_Provider provider_;
  std::map<std::tuple<CJXQ_WideString, bool, bool>, int> known_fonts_;
};

}  // namespace xfa
