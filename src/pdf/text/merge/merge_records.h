#pragma once

// What the merges make of a page: records of text objects, lines of those, blocks of lines.
//
// Boxes are "upright": measured on the page turned about its centre until the text runs left to right.

#include <cstdint>
#include <memory>
#include <set>
#include <vector>

#include "base/geometry.h"
#include "pdf/font/fonts/fwd.h"
#include "pdf/page/fwd.h"

namespace pdf {

// The bits of a merge's mode.
namespace merge_mode {
inline constexpr uint32_t kKeepForms = 0x01;    // text stays in its forms, instead of being lifted out
inline constexpr uint32_t kJoinObjects = 0x02;  // neighbours of one line become one text object
inline constexpr uint32_t kLines = 0x08;
inline constexpr uint32_t kBlocks = 0x10;       // and lines
inline constexpr uint32_t kSimpleLines = 0x20;  // by boxes alone, one block for each direction
// Like kKeepForms; paths neither separate nor decorate, blocks are not cut into paragraphs, and the content
// order is remembered.
inline constexpr uint32_t kReading = 0x40;
inline constexpr uint32_t kTables = 0x80;              // no other text; only the section merge knows them
inline constexpr uint32_t kHeadersAndFooters = 0x100;  // are lifted too
inline constexpr uint32_t kParagraphs = 0x200;         // with kReading: blocks are cut all the same
}  // namespace merge_mode

enum class BlockAlignment : uint8_t { Left = 0, Centred = 1, Right = 2, Justified = 3 };
enum class Decoration : uint8_t { None = 0, Underline = 1, Strikeout = 2, Highlight = 4 };

struct TextLineStyle {
  int font_size = 0;  // the whole part
  bool bold = false;  // all of the line
  bool italic = false;
};

}  // namespace pdf

struct TextObjAttr {
  CJXQPDF_TextObject* object = nullptr;   // null once it has been joined into its neighbour
  CJXQ_FloatRect box;                     // by advances, ascent and descent
  CJXQ_FloatRect ink_box;                 // by the glyphs' outlines
  CJXQ_Matrix upright_matrix;             // from text space to where the glyphs stand upright
  CJXQ_Matrix parent_matrix;              // of the forms around an object that stays in them
  std::vector<CJXQ_PointF> char_origins;  // one for each item; not collected when forms are kept
  float angle = 0;                        // of the writing direction, 0 to 360 degrees
  float font_size = 0;                    // on the page
  int writing_mode = 1;                   // the section merge's code
  bool vertical = false;
  float rise = 0;                                  // of a scanned word whose boxes were levelled
  bool attached = false;                           // a superscript or subscript of the text before it
  std::vector<CJXQPDF_TextObject*> reprints = {};  // that draw the same at the same place
};

namespace pdf {
using TextGroup = std::vector<std::shared_ptr<TextObjAttr>>;
}

struct MergePathRect {
  pdf::Decoration kind = pdf::Decoration::None;  // until a line claims it
  CJXQ_FloatRect rect;                           // upright by the path's own angle
  CJXQPDF_PathObject* path = nullptr;
  CJXQPDF_FormObject* form = nullptr;  // that holds it, if any
};

struct TextBoxLine {
  CJXQ_FloatRect rect;
  CJXQ_FloatRect ink_rect;  // only of the rows that OrderGroup forms
  pdf::TextGroup objects;
  float average_font_size = 0;
  pdf::BlockAlignment alignment = pdf::BlockAlignment::Left;  // of its block
  pdf::TextLineStyle style;                                   // only from the similarity merge
  std::vector<MergePathRect> decorations;
  std::set<const CJXQPDF_Font*> fonts;
};

struct TextBoxBlock {
  void AppendLine(TextBoxLine line);            // and grow around it
  void SetAlignment(pdf::BlockAlignment kind);  // of its lines too

  CJXQ_FloatRect rect;
  std::vector<TextBoxLine> lines;
  pdf::BlockAlignment alignment = pdf::BlockAlignment::Left;
  int flags = 0;  // this and the indices are the section merge's
  std::set<int> line_indices;
};
