#pragma once

// What stands between two text objects: nothing, a space, or the end of a line.

#include <cstdint>
#include <optional>

#include "base/axis.h"
#include "pdf/text/glyph_table.h"
#include "pdf/text/merge/placed_objects.h"

namespace pdf {

enum class GapInsert : uint8_t { None = 0, Space = 1, LineBreak = 2, Hyphen = 3 };

// The first or last character of an object, marks aside.
struct BoundaryChar {
  const GlyphFacts* glyph = nullptr;
  float position = 0;  // along the writing direction, in text space
};

// A text object with what the rules ask of it.
struct MeasuredText {
  // Nothing for an object without characters.
  static std::optional<MeasuredText> Of(const PlacedText& text, GlyphTable& glyphs);

  bool IsOnlyMarks() const { return first.glyph->is_mark; }

  const CJXQPDF_TextObject* object = nullptr;
  CJXQ_Matrix form_matrix;
  CJXQ_Matrix to_page;
  CJXQ_FloatRect box;  // on the page
  BoundaryChar first, last;
  bool is_vertical = false;
};

struct TextGap {
  const MeasuredText& previous;
  const MeasuredText& next;
  CJXQ_FloatRect line_box;  // around the line so far
  std::optional<base::Axis> page_flow;
  bool follows_join_hyphen = false;
};

// By the geometry of the two objects.
GapInsert DecideGapByGeometry(const TextGap& gap);
// Never a space; a new line also wherever the two are not `on_one_line`.
GapInsert DecideGapByLines(const TextGap& gap, bool on_one_line);

// Along which axis most lines of the page run; nothing if that is not clear.
std::optional<base::Axis> DetectPageFlowDirection(const CJXQPDF_Page& page);

}  // namespace pdf
