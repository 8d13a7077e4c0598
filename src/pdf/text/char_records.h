#pragma once

// What a text page knows of its characters.

#include <cstdint>
#include <vector>

#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/page/fwd.h"

struct TextPageOptions {
  bool text_only = false;         // no character records: only the page text can be asked for
  bool sort_line_objects = true;  // the objects of a line by their position
  bool keep_hyphens = false;      // else one at the end of a line becomes a marker
  bool compact_mode = true;       // no runs of spaces, no blank objects
};

namespace pdf {

enum class CharFlag : uint8_t {
  Normal = 0,
  Generated = 1,     // a space or line break that the page does not draw
  NoUnicode = 2,     // the code stands in for it
  HyphenMarker = 3,  // a hyphen that only parts a word at the end of a line
  Piece = 4,         // of an "ActualText" or a ligature; also all right-to-left text
};

// A hyphen marker in its record, and in the page text.
inline constexpr char16_t kHyphenMarkerUnicode = 2;
inline constexpr char16_t kHyphenMarkerText = 0xFFFE;

inline constexpr int kNoIndex = -1;

}  // namespace pdf

// One UTF-16 unit of a character. Positions are in the page's user space.
struct PageCharRecord {
  bool IsGenerated() const { return flag == pdf::CharFlag::Generated; }
  bool IsSameGlyph(const PageCharRecord& other) const {
    return !IsGenerated() && !other.IsGenerated() && text_object == other.text_object &&
           item_index == other.item_index;
  }

  const CJXQPDF_TextObject* text_object = nullptr;  // null for what is generated between objects
  uint32_t code = pdf::kNoCharCode;
  char16_t unicode = 0;
  pdf::CharFlag flag = pdf::CharFlag::Normal;
  CJXQ_PointF origin{};
  CJXQ_FloatRect box{};            // a point for generated characters
  CJXQ_Matrix matrix;              // from text space; for generated characters, from their form
  int text_index = pdf::kNoIndex;  // control characters have no text
  int item_index = 0;
  int item_marker = 0;  // the flag of the item's adjustment
};

struct PageCharInfo {
  char16_t unicode = 0;
  uint16_t code = 0;
  pdf::CharFlag flag = pdf::CharFlag::Normal;
  float font_size = 0;  // 0 without a text object
  CJXQ_PointF origin;
  CJXQ_FloatRect box;
  const CJXQPDF_TextObject* text_object = nullptr;
  CJXQ_Matrix matrix;
};

namespace pdf {

struct PageCharacters {
  CJXQ_WideString text;
  std::vector<PageCharRecord> records;
  std::vector<int> record_of_text;  // by position in `text`
};

// A range of character indexes.
struct CharRange {
  int End() const { return start + count; }
  bool operator==(const CharRange&) const = default;

  int start = 0;
  int count = 0;
};

// A piece of a selection: what it covers of one line.
struct SelectionRect {
  CJXQ_FloatRect rect;            // around the glyphs
  CJXQ_Quad quad;                 // turned like the text, and as high as the whole line
  std::vector<int> char_indexes;  // only from GetRectsWithCharIndexes
};

}  // namespace pdf
