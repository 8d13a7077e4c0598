#include "pdf/text/letter_spacing.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "base/text/unicode_classes.h"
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
  bool is_word = true;  // only letters
};

bool AreAlike(const SpacedRow& row, const SpacedRow& other) {
  constexpr float kSameSpacing = 0.03f;  // of the font size
  const CJXQPDF_TextObject &first = *row.letters[0], &second = *other.letters[0];
  return first.GetFont() == second.GetFont() && first.GetFontSize() == second.GetFontSize() &&
         std::abs(row.narrowest - other.narrowest) < kSameSpacing * first.GetFontSize();
}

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
  std::vector<SpacedRow> rows;
  SpacedRow row;
  const auto finish = [&] {
    if (std::ssize(row.letters) >= kFewestSpacedLetters && row.narrowest > 0) rows.push_back(std::move(row));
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
      row.is_word &=
          base::MajorClassOf(glyphs[text.object->GetItems()[0].code].text[0]) == base::MajorClass::Letter;
    }
    if (gap) row.narrowest = std::min(row.narrowest, *gap);
    previous = &text;
  }
  finish();

  std::unordered_map<const CJXQPDF_TextObject*, float> found;
  for (const SpacedRow& spaced : rows) {
    // A word on a line of its own is spaced out as other lines are.
    const auto shows_how = [&](const SpacedRow& other) {
      return other.has_blanks && AreAlike(other, spaced);
    };
    const bool has_blanks = spaced.has_blanks || (spaced.is_word && std::ranges::any_of(rows, shows_how));
    if (spaced.narrowest > GreatestLetterSpacing(has_blanks) * spaced.letters[0]->GetFontSize()) continue;
    for (const CJXQPDF_TextObject* const letter : spaced.letters) found[letter] = spaced.narrowest;
  }
  return found;
}

}  // namespace pdf
