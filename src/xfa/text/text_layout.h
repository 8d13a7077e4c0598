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

// Where a character stands, which may be half of one. Those that are read from the right end on their left.
struct CharacterPlace {
  size_t line = 0;
  float start = 0, end = 0;
};

// The programs that make forms move letters together (kerning). A line that we find to be wider than its box
// by so much of it was meant to stand there.
inline constexpr float kMostOverhang = 0.02f;

class TextLayout {
 public:
  // The font map is borrowed, and gets the fonts that the texts name.
  explicit TextLayout(IJXQ_Edit_FontMap& fonts) : fonts_(fonts), provider_(fonts) {}

  // Without a width, lines end only where the text says so.
  // `characters` get their places in the order of the text, which is not that of the pieces where it is read
  // from the right. Line ends have none.
  TextBox Layout(const ShownText& text, std::optional<float> width,
                 std::vector<CharacterPlace>* characters = nullptr);

 private:
  // The fonts of one face: those in the form's resources are the author's, but need not have all characters.
  struct FaceFonts {
    int in_form = -1;
    int installed = -1;
  };
  const FaceFonts& FontsFor(const CharLook& look);
  int FindFormFont(const CharLook& look);
  int FontThatShows(char32_t character, const FaceFonts& fonts);
  void LayoutParagraph(const TextParagraph& paragraph, std::optional<float> width, TextBox& box,
                       std::vector<CharacterPlace>* characters);

  IJXQ_Edit_FontMap& fonts_;
  CJXQ_Edit_Provider provider_;
  std::map<std::tuple<CJXQ_WideString, bool, bool>, FaceFonts> known_fonts_;
};

}  // namespace xfa
