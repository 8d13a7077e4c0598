#pragma once

// Laid-out text as it is put out, on the screen or as content: in runs of one font and size on one line.

#include <optional>
#include <string_view>
#include <vector>

#include "graphics/raster/path_data.h"
#include "pdf/edit/font_map.h"
#include "pdf/edit/text/variable_text.h"

namespace pdf {

// From left to right.
struct TextRun {
  int font_index = -1;
  float font_size = 0;
  int horz_scale = 100;  // per cent
  float char_space = 0;
  CJXQ_PointF origin;
  std::vector<uint32_t> codes;  // in the font
};

struct TextRunOptions {
  CJXQ_PointF offset{};                                   // is added to all positions
  std::optional<CJXQPVT_WordRange> range = std::nullopt;  // nothing: the whole text
  bool word_by_word = false;                              // each word has a place of its own, as in a comb
};

// What no font can show is left out.
std::vector<TextRun> GetTextRuns(CJXQPDF_VariableText& text, IJXQ_Edit_FontMap& fonts,
                                 const TextRunOptions& options = {});

// ---- What lies behind and below text ----

// A box around each word of the range.
std::vector<CJXQ_FloatRect> GetSelectionRects(CJXQPDF_VariableText& text, const CJXQPVT_WordRange& range,
                                              CJXQ_PointF offset);

class SpellChecker {
 public:
  virtual ~SpellChecker() = default;
  virtual bool IsCorrect(std::u16string_view word) = 0;
};

// Zigzag lines under the words that the checker rejects.
CJXQ_PathData GetSpellingMarks(CJXQPDF_VariableText& text, SpellChecker& checker,
                               const CJXQPVT_WordRange& range, CJXQ_PointF offset);

// ---- Plain text without layout ----

struct TextSize {
  float width = 0, height = 0;
};
TextSize TextExtent(std::string_view codes, const CJXQPDF_Font& font, float font_size);
// Where a text of that size begins: at the left or in the centre, and halfway up.
CJXQ_PointF TextOrigin(const CJXQ_FloatRect& rect, const TextSize& size, bool centred);

}  // namespace pdf
