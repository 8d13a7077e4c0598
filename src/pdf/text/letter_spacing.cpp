#include "pdf/text/letter_spacing.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"
#include "pdf/text/glyph_table.h"

namespace pdf {

namespace {

// A row of texts with one character each.
struct SpacedRow {
  std::vector<const CJXQPDF_TextObject*> letters;
  float narrowest = std::numeric_limits<float>::max();
  bool has_blanks = false;
};

// From the end of one character to the start of the next, in the text space of the first; nothing if they do
// not stand on one line in one size.
std::optional<float> GapBetween(const PlacedText& first, const PlacedText& second, GlyphTable& glyphs) {
  constexpr float kSameLine = 0.05f;  // of the font size
  const float size = first.object->GetFontSize();
  if (size <= 0 || second.object->GetFontSize() != size ||
      second.object->GetFont() != first.object->GetFont())
    return std::nullopt;
  const CJXQ_PointF start = first.ToPage().InverseOrIdentity().Transform(second.Position());
  const float advance = ScaleToFontSize(glyphs[first.object->GetItems()[0].code].advance, size);
  if (std::abs(start.y) > kSameLine * size || start.x < 0) return std::nullopt;
  return start.x - advance;
}

}  // namespace

std::unordered_map<const CJXQPDF_TextObject*, float> FindSpacedOutLetters(std::span<const PlacedText> texts,
                                                                          GlyphTables& glyph_tables) {
  std::unordered_map<const CJXQPDF_TextObject*, float> found;
  SpacedRow row;
  const auto finish = [&] {
    if (std::ssize(row.letters) >= kFewestSpacedLetters && row.narrowest > 0 &&
        row.narrowest <= GreatestLetterSpacing(row.has_blanks) * row.letters[0]->GetFontSize()) {
      for (const CJXQPDF_TextObject* const letter : row.letters) found[letter] = row.narrowest;
    }
    row = {};
  };
  const PlacedText* previous = nullptr;
  for (const PlacedText& text : texts) {
    if (text.object->CountItems() != 1 || text.object->GetFont()->IsVerticalCIDFont()) {
      finish();
      previous = nullptr;
      continue;
    }
    GlyphTable& glyphs = glyph_tables.Of(*text.object->GetFont());
    const std::optional<float> gap = previous ? GapBetween(*previous, text, glyphs) : std::nullopt;
    if (!gap) finish();
    if (glyphs[text.object->GetItems()[0].code].text == u" ") {
      row.has_blanks = true;
    } else {
      row.letters.push_back(text.object);
    }
    if (gap) row.narrowest = std::min(row.narrowest, *gap);
    previous = &text;
  }
  finish();
  return found;
}

}  // namespace pdf
