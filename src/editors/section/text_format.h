#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// SimSun, by its Chinese name.
constexpr std::u16string_view DefaultFontName() { return u"宋体"; }

// The attributes of text, as the text and table editors report and apply them.
struct CJXQPDF_SectionTextFormat {
  // All but the mask.
  void Reset() { *this = {.mask = mask}; }

  uint32_t mask = 0;  // which members hold, or are to be applied
  std::u16string font_name{DefaultFontName()};
  int font_index = -1;  // in the font map; -1: look it up by name
  int size_mode = 0;    // 0: set the size; 1: larger; else smaller
  float font_size = 12;
  float text_char_space = 0;
  float line_spacing = 1;
  float horz_scale = 100;  // per cent
  uint32_t color = 0;
  int script_type = 0;  // 1: raised; 2: lowered
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool line_through = false;
  int indent_mode = 0;
  int first_line_mode = 1;
  float left_indent = 0;
  float first_line_indent = 0;  // in units of 12 points
  int alignment = 0;
  int alpha = 255;
  float char_spacing = 0;
  uint32_t highlight_color = 0;
  bool highlighted = false;
  std::u16string family_name = u" ";
};
