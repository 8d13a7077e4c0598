#pragma once

#include <optional>
#include <vector>

#include "pdf/text/accented_letters.h"
#include "pdf/text/glyph_table.h"
#include "pdf/text/merge/placed_objects.h"

namespace pdf {

// The first or last character of an object, marks aside.
struct BoundaryChar {
  const GlyphFacts* glyph = nullptr;
  float position = 0;  // along the writing direction, in text space
};

// A text object with what the gap rules ask of it.
struct MeasuredText {
  // Returns nothing for an object without characters.
  // `accented` may be null.
  static std::optional<MeasuredText> Of(const PlacedText& text, GlyphTable& glyphs,
                                        const AccentedLetters::OfObject* accented);

  bool IsOnlyMarks() const { return first.glyph->is_mark; }

  const CJXQPDF_TextObject* object = nullptr;
  const AccentedLetters::OfObject* accented = nullptr;
  CJXQ_Matrix form_matrix;
  CJXQ_Matrix to_page;
  CJXQ_FloatRect box;  // on the page
  BoundaryChar first, last;
  bool is_vertical = false;
  int space_width = 0;    // of its font, in thousandths of the font size; 0 if it has none
  float row_spacing = 0;  // if it is one of many letters that were painted one by one, and spaced out
  // Some producers write right-to-left text as it is read, and step backwards after each glyph. Then these
  // are the characters' item indexes from left to right; else there are none.
  std::vector<int> visual_order;
};

}  // namespace pdf
