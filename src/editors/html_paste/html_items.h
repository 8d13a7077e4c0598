#pragma once

// What is read from pasted HTML. Colours are 0xAARRGGBB, lengths are points.

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/axis.h"
#include "base/geometry.h"
#include "editors/section/text_format.h"
#include "pdf/font/fonts/font_types.h"

// The program that has written the HTML. Each has habits of its own.
enum class HtmlSourceKind : uint8_t {
  Word = 0,
  Excel = 1,
  PowerPoint = 2,
  PowerPoint15 = 3,
  ZxjDocument = 4,
  WebPage = 5,
  SelfGenerated = 6,
  Unknown = 7,
};

enum class HtmlTextTransform : uint8_t {
  None = 0,
  Uppercase = 1,
  Lowercase = 2,
  Capitalize = 3,
  FullWidth = 4
};

enum class HtmlHAlign : uint8_t { Left = 0x08, Centre = 0x10, Right = 0x20 };
enum class HtmlVAlign : uint8_t { Top = 0x01, Middle = 0x02, Bottom = 0x04 };
enum class HtmlParaAlign : uint8_t { Left = 0, Centre = 1, Right = 2, Justify = 3 };

// Text in one style; without text it is the style that an element hands to its children. A line feed breaks
// the line.
struct HtmlRun {
  std::u16string font_family{DefaultFontName()};
  std::optional<pdf::FontCharset> charset = std::nullopt;
  uint32_t color = 0xFF000000;
  std::optional<uint32_t> highlight_color = std::nullopt;
  float font_size = 12;
  bool bold = false, italic = false, underline = false, line_through = false;
  bool superscript = false, subscript = false;
  float kerning = 0;
  HtmlTextTransform text_transform = HtmlTextTransform::None;
  bool is_label = false;  // the bullet or number of an item, which no text has
  std::u16string text = {};

  bool operator==(const HtmlRun&) const = default;
};

struct HtmlImage {
  bool is_embedded = false;  // `source` is base64 data from a "data:" address; else it is an address
  float width = 0, height = 0;
  std::string source = {};
  std::string alt_text = {};
};

struct HtmlBorder {
  uint32_t color = 0xFF000000;
  bool is_solid = true;
  float width = 0.5f;
  bool is_set = false;  // to be shown

  bool operator==(const HtmlBorder&) const = default;
};

struct HtmlDiagonal {
  HtmlBorder line;
  bool rises = false;  // from the lower left corner
};

struct HtmlCell {
  CJXQ_FloatRect rect = {};  // its size, at the origin, until the table has been laid out; a share of the
                             // page's width is negative
  int row = -1, column = -1;
  int row_span = 1, col_span = 1;
  std::optional<uint32_t> background = {};
  base::PerSide<HtmlBorder> borders = {};
  std::optional<HtmlDiagonal> diagonal = {};
  HtmlParaAlign para_align = HtmlParaAlign::Left;
  HtmlHAlign h_align = HtmlHAlign::Left;
  HtmlVAlign v_align = HtmlVAlign::Middle;
  std::vector<HtmlRun> text_items = {};  // in reading order, as are the images
  std::vector<HtmlImage> images = {};
};

struct HtmlTable {
  CJXQ_FloatRect bounds;
  std::vector<std::vector<HtmlCell>> rows;
  std::vector<float> column_widths, row_heights;  // that the HTML states; 0 where it does not
};

// What a page is made of, in the order of the document.
using HtmlPasteItem = std::variant<HtmlRun, HtmlImage, HtmlTable>;
