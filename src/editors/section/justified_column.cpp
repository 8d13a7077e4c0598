#include "editors/section/justified_column.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace editors {
namespace {

struct Letter {
  float baseline, begin, end;
};

// The letters of one size, line by line.
std::vector<Letter> LettersOf(const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright, float font_size) {
  constexpr float kSameSize = 0.02f, kPerThousand = 0.001f;
  std::vector<Letter> letters;
  for (const auto& object : page.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text || !text->GetFont()) continue;
    const CJXQ_Matrix matrix = text->GetTextMatrix() * to_upright;
    if (std::abs(matrix.d * text->GetFontSize() - font_size) > kSameSize * font_size) continue;
    for (const pdf::TextItem& item : text->GetItems()) {
      if (item.IsKerning() || std::u16string_view(text->GetFont()->UnicodeFromCharCode(item.code)) == u" ")
        continue;
      const float advance = static_cast<float>(text->GetFont()->GetCharAdvance(item.code)) * kPerThousand;
      const float begin = matrix.Transform({item.position, 0}).x;
      letters.push_back({matrix.f, begin, begin + advance * text->GetFontSize() * matrix.a});
    }
  }
  constexpr float kSameLine = 0.1f;  // in units of the page
  std::ranges::sort(letters, std::greater(), &Letter::baseline);
  for (auto line = letters.begin(); line != letters.end();) {
    const auto end = std::find_if(line, letters.end(), [&](const Letter& letter) {
      return letter.baseline < line->baseline - kSameLine;
    });
    const float baseline = line->baseline;
    std::for_each(line, end, [&](Letter& letter) { letter.baseline = baseline; });
    std::sort(line, end, [](const Letter& a, const Letter& b) { return a.begin < b.begin; });
    line = end;
  }
  return letters;
}

struct Line {
  float baseline, begin, end;
  std::vector<float> blanks;  // in font sizes

  // Nothing for a line without several blanks.
  std::optional<float> UsualBlank() const {
    constexpr size_t kFewest = 2;
    if (blanks.size() < kFewest) return std::nullopt;
    std::vector<float> sorted = blanks;
    std::ranges::sort(sorted);
    return sorted[(sorted.size() - 1) / 2];
  }
};

// Blanks may be characters, or only room between two letters. Wide ones part the texts of two columns, and so
// does any before a word that begins where the column does.
std::vector<Line> LinesOf(std::span<const Letter> letters, float font_size, float column) {
  constexpr float kNarrowest = 0.15f, kWidest = 2, kSameBegin = 0.1f;  // in font sizes
  std::vector<Line> lines;
  for (const Letter& letter : letters) {
    const float blank = lines.empty() ? 0 : (letter.begin - lines.back().end) / font_size;
    const bool begins_column = blank > kNarrowest && std::abs(letter.begin - column) < kSameBegin * font_size;
    if (lines.empty() || letter.baseline != lines.back().baseline || blank > kWidest || begins_column) {
      lines.push_back({letter.baseline, letter.begin, letter.end, {}});
      continue;
    }
    if (blank > kNarrowest) lines.back().blanks.push_back(blank);
    lines.back().end = letter.end;
  }
  return lines;
}

}  // namespace

std::optional<JustifiedColumn> FindJustifiedColumn(const TextBoxBlock& block, float edge,
                                                   const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright) {
  constexpr size_t kFewestLines = 3;
  // In font sizes.
  constexpr float kSameEnd = 0.1f, kMostIndent = 4;
  constexpr float kLeastDifference = 0.03f;  // between the blanks of two lines
  const float size = block.lines[0].average_font_size, begin = block.rect.left;
  std::vector<float> stretched, natural;
  for (const Line& line : LinesOf(LettersOf(page, to_upright, size), size, begin)) {
    const bool is_own = line.baseline < block.rect.top && line.baseline > block.rect.bottom;
    const std::optional<float> blank = line.UsualBlank();
    if (is_own || !blank || line.begin < begin - kMostIndent * size ||
        line.begin > begin + kMostIndent * size)
      continue;
    if (line.end > edge + kSameEnd * size) return std::nullopt;
    (line.end < edge - kSameEnd * size ? natural : stretched).push_back(*blank);
  }
  if (stretched.size() < kFewestLines) return std::nullopt;
  const auto [least, most] = std::ranges::minmax(stretched);
  if (most - least < kLeastDifference) return std::nullopt;
  return JustifiedColumn{natural.empty() ? least : std::ranges::min(natural)};
}

}  // namespace editors
