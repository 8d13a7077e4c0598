#pragma once

// Laid-out text as it is put out, on the screen or as content: in runs of one font and size on one line.

#include <optional>
#include <string_view>
#include <vector>

#include "base/ascii.h"
#include "graphics/raster/path_data.h"
#include "pdf/edit/font_map.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/interaction/spell_checker.h"

namespace pdf {

// Text of one look, which runs from left to right.
struct TextRun {
  int font_index = -1;
  float font_size = 0;
  int horz_scale = 100;  // per cent
  float char_space = 0;
  CJXQ_PointF origin;
  std::vector<uint32_t> codes;                   // in the font
  std::optional<uint32_t> color = std::nullopt;  // 0xRRGGBB; nothing: that of the whole text
};

struct TextRunOptions {
  CJXQ_PointF offset{};                                   // is added to all positions
  std::optional<CJXQPVT_WordRange> range = std::nullopt;  // nothing: the whole text
  bool word_by_word = false;                              // each word has a place of its own, as in a comb
};

// Makes runs of one look: of the words' own properties only font, size and colour count. What no font can
// show is left out.
std::vector<TextRun> GetTextRuns(CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts,
                                 const TextRunOptions& options = {});

// Returns whether the text is a single line, in a field for one or for several.
bool HasOneLine(const CJXQPDF_VariableText& text);

// Returns how far the text of a field has to move up for its letters, with their accents, to stand in its
// plate. `offset` is how far it is moved already for its alignment. A single line may use the `border` around
// the plate too.
float GetShiftForLetters(CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts, VerticalAlignment alignment,
                         float offset, float border);

// ---- What lies behind and below text ----

// A box around each word of the range.
std::vector<CJXQ_FloatRect> GetSelectionRects(CJXQPDF_VariableText& text, const CJXQPVT_WordRange& range,
                                              CJXQ_PointF offset);

// Returns whether the character belongs to a word that can be checked.
constexpr bool IsSpelled(char16_t unit) {
  return unit == u'-' || base::IsAsciiLetter(unit) || (unit >= 0xC0 && unit <= 0x2AF);
}

// Returns zigzag lines under the words that the checker rejects.
CJXQ_PathData GetSpellingMarks(CJXQPDF_VariableText& text, SpellChecker& checker,
                               const CJXQPVT_WordRange& range, CJXQ_PointF offset);

// ---- Plain text without layout ----

struct TextSize {
  float width = 0, height = 0;
};
// Returns the largest size at which every glyph of the font fits a cell of a comb; 0 if that cannot be told.
float CombFontSize(const CJXQPDF_Font* font, const CJXQ_FloatRect& rect, int cells);
TextSize TextExtent(std::string_view codes, const CJXQPDF_Font& font, float font_size);

}  // namespace pdf
