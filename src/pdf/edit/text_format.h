#pragma once

// How text looks, as toolbars show it and set it.

#include <cstdint>
#include <string>

namespace pdf {

// One property of words or paragraphs. Its value stands in the record that goes with it.
enum class TextProperty : uint8_t {
  // CJXQPVT_SecProps
  kLineSpacing = 0,
  kSectionIndent = 1,
  kAlignment = 2,
  // CJXQPVT_WordProps
  kFont = 3,
  kFontAndStyle = 4,  // also all style bits
  kFontOfWords = 5,   // asked of a whole text
  kFontSize = 6,
  kEnlarge = 7,  // by font_size
  kReduce = 8,
  kColor = 9,
  kOpacity = 10,  // the top byte of fill_color
  kScript = 11,
  kUnderline = 12,
  kStrikeOut = 13,
  kHighlight = 14,
  kCharSpace = 15,
  kExtraAdvance = 16,
  kHorzScale = 17,
  kBold = 18,
  kItalic = 19,
};

// Bits of CJXQPDF_SectionTextFormat::mask: which fields count.
namespace text_format {
constexpr uint32_t kWholeText = 0x1;
constexpr uint32_t kFont = 0x2;
constexpr uint32_t kFontSize = 0x4;
constexpr uint32_t kCharSpace = 0x8;
constexpr uint32_t kLineSpacing = 0x10;
constexpr uint32_t kHorzScale = 0x20;
constexpr uint32_t kColor = 0x40;
constexpr uint32_t kScript = 0x80;
constexpr uint32_t kBold = 0x100;
constexpr uint32_t kItalic = 0x200;
constexpr uint32_t kUnderline = 0x400;
constexpr uint32_t kStrikeOut = 0x800;
constexpr uint32_t kIndent = 0x1000;
constexpr uint32_t kFirstLine = 0x2000;
constexpr uint32_t kAlignment = 0x4000;
constexpr uint32_t kHighlight = 0x8000;
constexpr uint32_t kOpacity = 0x10000;
constexpr uint32_t kExtraAdvance = 0x20000;
constexpr uint32_t kFamilyName = 0x80000;
constexpr uint32_t kClearSubstitution = 0x100000;
constexpr uint32_t kListKind = 0x200000;
}  // namespace text_format

}  // namespace pdf

struct CJXQPDF_SectionTextFormat {
  // All but the mask.
  void Reset() { *this = {.mask = mask}; }

  uint32_t mask = 0;
  std::u16string font_name = u"\u5B8B\u4F53";
  int font_index = -1;
  int size_mode = 0;  // 0: set; 1: enlarge by the size; others: reduce by it
  float font_size = 12;
  float char_space = 0;
  float line_spacing = 1;
  float horz_scale = 100;  // per cent
  uint32_t color = 0;      // RGB
  int script_kind = 0;     // 1: raised; 2: lowered
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool strike_out = false;
  int indent_mode = 0;      // 1: set; 2: add; 4 and 5: a step more and less; others: subtract
  int first_line_mode = 1;  // 2: add; others: set
  float left_indent = 0;
  float first_line_indent = 0;  // in steps
  int alignment = 0;
  int alpha = 255;
  float extra_advance = 0;
  uint32_t highlight_color = 0;  // RGB
  bool highlighted = false;
  int list_kind = 0;
  int list_start = 0;  // the number of the first item, from 0
  std::u16string family_name = u" ";
};
