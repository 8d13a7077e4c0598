/*
 * Searches the other lines of a page for signs that the column of a block is justified. The
 * letters in the block's font size are gathered from the text objects and sorted into rows, then
 * joined to lines that remember the widths of their blanks. Lines of the block itself, lines that
 * begin too far from its left edge and lines with fewer than two blanks are dropped. The ends and
 * blanks of the rest decide, and also give the width of a blank that nobody has stretched. All
 * places are in the axes of the block, so `to_upright` must fit its rectangle.
 */
#include "editors/section/justified_column.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "base/text/unicode_classes.h"
#include "editors/section/page_content.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace editors {
namespace {

struct Letter {
  float baseline, begin, end;
  bool is_punctuation;
};

// The letters of one size, line by line.
std::vector<Letter> LettersOf(const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright, float font_size) {
  constexpr float kSameSize = 0.02f, kPerThousand = 0.001f;
  std::vector<Letter> letters;
  for (const PlacedObject& placed : ContentOf(page)) {
    const CJXQPDF_TextObject* const text = placed.object->AsText();
    if (!text || !text->GetFont()) continue;
    const CJXQ_Matrix matrix = text->GetTextMatrix() * placed.forms.ToPage() * to_upright;
    // Compares the size as it appears on the page, with all scaling: for 12, anything from 11.76
    // to 12.24 passes.
    if (std::abs(matrix.d * text->GetFontSize() - font_size) > kSameSize * font_size) continue;
    for (const pdf::TextItem& item : text->GetItems()) {
      if (item.IsKerning()) continue;
      const auto unicode = text->GetFont()->UnicodeFromCharCode(item.code);
      const std::u16string_view character = unicode;
      // Written blanks are left out, so that they show up as room between letters, just like those
      // that a producer never wrote.
      if (character == u" ") continue;
      const float advance = static_cast<float>(text->GetFont()->GetCharAdvance(item.code)) * kPerThousand;
      const float begin = matrix.Transform({item.position, 0}).x;
      letters.push_back({.baseline = matrix.f,
                         .begin = begin,
                         .end = begin + advance * text->GetFontSize() * matrix.a,
                         .is_punctuation = !character.empty() && base::MajorClassOf(character.back()) ==
                                                                     base::MajorClass::Punctuation});
    }
  }
  constexpr float kSameLine = 0.1f;  // in units of the page
  std::ranges::sort(letters, std::greater(), &Letter::baseline);
  for (auto line = letters.begin(); line != letters.end();) {
    const auto end = std::find_if(line, letters.end(), [&](const Letter& letter) {
      return letter.baseline < line->baseline - kSameLine;
    });
    const float baseline = line->baseline;
    // LinesOf compares baselines for equality, so letters that differ by a hair must get the very
    // same one. The topmost letter of the row gives it.
    std::for_each(line, end, [&](Letter& letter) { letter.baseline = baseline; });
    std::sort(line, end, [](const Letter& a, const Letter& b) { return a.begin < b.begin; });
    line = end;
  }
  return letters;
}

struct Line {
  float baseline, begin, end;
  float body_end;             // without a last full stop, comma or hyphen, which may hang over the edge
  std::vector<float> blanks;  // in font sizes

  // Nothing for a line without several blanks.
  std::optional<float> UsualBlank() const {
    constexpr size_t kFewest = 2;
    if (blanks.size() < kFewest) return std::nullopt;
    std::vector<float> sorted = blanks;
    std::ranges::sort(sorted);
    // The lower one of the two middle values: 0.25, 0.3, 0.35 and 0.6 give 0.3. Of two blanks it
    // is the narrower, so a wide one behind a bullet doesn't count.
    return sorted[(sorted.size() - 1) / 2];
  }
};

// Blanks may be characters, or only room between two letters. Wide ones part the texts of two columns, and so
// does any before a word that begins where the column does.
std::vector<Line> LinesOf(std::span<const Letter> letters, float font_size, float column) {
  constexpr float kNarrowest = 0.15f, kWidest = 2, kSameBegin = 0.1f;  // in font sizes
  std::vector<Line> lines;
  for (const Letter& letter : letters) {
    // Means nothing when the letter stands on another baseline, but then a new line begins anyway.
    const float blank = lines.empty() ? 0 : (letter.begin - lines.back().end) / font_size;
    const bool begins_column = blank > kNarrowest && std::abs(letter.begin - column) < kSameBegin * font_size;
    if (lines.empty() || letter.baseline != lines.back().baseline || blank > kWidest || begins_column) {
      lines.push_back({letter.baseline, letter.begin, letter.end, letter.end, {}});
      continue;
    }
    if (blank > kNarrowest) lines.back().blanks.push_back(blank);
    lines.back().end = letter.end;
    // If a full stop reaches from 297 to 300, the line ends at 300 and its body at 297.
    lines.back().body_end = letter.is_punctuation ? letter.begin : letter.end;
  }
  return lines;
}

// With several blanks, around the block.
std::vector<Line> OtherLinesOf(const TextBoxBlock& block, const CJXQPDF_Page& page,
                               const CJXQ_Matrix& to_upright) {
  constexpr float kMostIndent = 4;  // in font sizes
  const float size = block.lines[0].average_font_size, begin = block.rect.left;
  std::vector<Line> lines = LinesOf(LettersOf(page, to_upright, size), size, begin);
  std::erase_if(lines, [&](const Line& line) {
    const bool is_own = line.baseline < block.rect.top && line.baseline > block.rect.bottom;
    // Dropping lines without a usual blank is what lets the code below read that value unchecked.
    return is_own || !line.UsualBlank() || line.begin < begin - kMostIndent * size ||
           line.begin > begin + kMostIndent * size;
  });
  return lines;
}

// Whether several lines have blanks of this width, in font sizes.
bool HaveBlanks(std::span<const Line> lines, float width) {
  constexpr std::ptrdiff_t kFewestLines = 2;
  constexpr float kSame = 0.02f;  // in font sizes
  return std::ranges::count_if(lines, [&](const Line& line) {
           return std::abs(*line.UsualBlank() - width) < kSame;
         }) >= kFewestLines;
}

}  // namespace

std::optional<JustifiedColumn> FindJustifiedColumn(const TextBoxBlock& block, float edge, float unstretched,
                                                   const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright) {
  constexpr size_t kFewestLines = 3;
  // In font sizes.
  constexpr float kSameEnd = 0.1f;
  constexpr float kLeastDifference = 0.03f;  // between the blanks of two lines
  const float size = block.lines[0].average_font_size;
  const std::vector<Line> others = OtherLinesOf(block, page, to_upright);
  // Comes before the look at the edge, so here it doesn't matter where the other lines end.
  if (unstretched > 0 && HaveBlanks(others, unstretched)) return JustifiedColumn{unstretched};
  std::vector<float> stretched, natural;
  for (const Line& line : others) {
    // A line whose text runs past the edge shows that the edge isn't that of the column. With a
    // size of 10 and an edge at 300, a body may reach 301, and lines that end before 299 count as
    // natural.
    if (line.body_end > edge + kSameEnd * size) return std::nullopt;
    (line.end < edge - kSameEnd * size ? natural : stretched).push_back(*line.UsualBlank());
  }
  if (stretched.size() < kFewestLines) return std::nullopt;
  const auto [least, most] = std::ranges::minmax(stretched);
  // Blanks that are alike in all lines may just have the width of their font, with ends that agree
  // by chance.
  if (most - least < kLeastDifference) return std::nullopt;
  // Stretching only widens, so the narrowest blank is nearest to the font's own. Short lines tell
  // it better: stretched ones of 0.28, 0.35 and 0.41 with a natural one of 0.25 give 0.25, and
  // without it 0.28.
  return JustifiedColumn{natural.empty() ? least : std::ranges::min(natural)};
}

}  // namespace editors
