#include "editors/section/room_beside.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

namespace editors {

// Of a striped table only the row may be known: then all texts between its sides are of the column.
bool IsRow(const editors::DrawnTable& table) {
  return table.rect.Height() < table.cell.Height() + editors::kRuleReach;
}

// How close the texts of a column come to the rules at its sides. Those that only stand in a wide column tell
// nothing.
float MarginOfColumn(const editors::Surroundings& around, const editors::DrawnTable& table, float widest,
                     float usual) {
  constexpr float kTouching = 0.5f;
  float margin = widest;
  const auto measure = [&](const CJXQ_FloatRect& text) {
    const float room = std::min(text.left - table.cell.left, table.cell.right - text.right);
    if (room >= kTouching) margin = std::min(margin, room);
  };
  const bool is_row = IsRow(table);
  measure(around.text);
  for (const CJXQ_FloatRect& text : std::span(around.rects).first(around.text_count)) {
    if (is_row || (text.bottom > table.rect.bottom && text.top < table.rect.top)) measure(text);
  }
  return margin < widest ? margin : usual;
}

// Whether a number stands in the middle of a narrow cell, rather than behind a usual padding.
static bool IsCentredNumber(const CJXQ_FloatRect& cell, const CJXQ_FloatRect& line) {
  constexpr float kSame = 1, kWidestPadding = 0.67f;  // the latter in heights of the line
  const float before = line.left - cell.left, behind = cell.right - line.right;
  return std::abs(before - behind) < kSame && before > kWidestPadding * line.Height() &&
         before + behind > line.Width();
}

// Whether a line stands in the middle of something. Many programs centre it with a blank behind its last
// word.
static bool HasMiddleAt(float x, const CJXQ_FloatRect& line) {
  constexpr float kSame = 1.5f, kBlank = 0.25f;  // the latter in heights of the line
  const float offset = x - line.Center().x;
  return offset > -kSame && offset < kSame + kBlank * line.Height() / 2;
}

// Whether two lines only share their middle.
static bool AreCentred(const CJXQ_FloatRect& line, const CJXQ_FloatRect& other) {
  constexpr float kSameInk = 1.5f;
  return HasMiddleAt(other.Center().x, line) && std::abs(other.left - line.left) > kSameInk &&
         std::abs(other.Center().x - line.Center().x) < std::abs(other.right - line.right);
}

// How a single line stands in the room that its cell has. `column` holds the texts above and below it there.
pdf::TextAlignment AlignmentIn(float begin, float end, const CJXQ_FloatRect& cell, const CJXQ_FloatRect& line,
                               std::span<const CJXQ_FloatRect> column) {
  constexpr float kSame = 1, kSameInk = 1.5f;
  constexpr int kFewestInColumn = 2;
  const float before = line.left - begin, behind = end - line.right;
  const bool is_in_middle = std::abs(before - behind) < kSame;
  // Long lines stand in the middle by chance, and numbers are too short for their margins to tell.
  int begin_there = 0, are_centred = 0;
  for (const CJXQ_FloatRect& other : column) {
    const bool begins = std::abs(other.left - line.left) < kSameInk;
    const bool is_centred = HasMiddleAt(other.Center().x, line);
    begin_there += begins && !is_centred;
    are_centred += is_centred && !begins;
  }
  if (is_in_middle && begin_there != are_centred && std::max(begin_there, are_centred) >= kFewestInColumn)
    return begin_there > are_centred ? pdf::TextAlignment::Left : pdf::TextAlignment::Centre;
  if (IsCentredNumber(cell, line)) return pdf::TextAlignment::Centre;
  if (before < line.Height()) return pdf::TextAlignment::Left;
  const auto is_centred_with = [&](const CJXQ_FloatRect& other) { return AreCentred(line, other); };
  if (begin_there == 0 && std::ranges::count_if(column, is_centred_with) >= kFewestInColumn)
    return pdf::TextAlignment::Centre;
  if (is_in_middle) return pdf::TextAlignment::Centre;
  return behind < kSame ? pdf::TextAlignment::Right : pdf::TextAlignment::Left;
}

// How wide a line can be that is aligned as the text is.
float WidthBetween(float begin, float end, const CJXQ_FloatRect& text, pdf::TextAlignment alignment) {
  const float centre = text.Center().x;
  return alignment == pdf::TextAlignment::Centre  ? 2 * std::min(centre - begin, end - centre)
         : alignment == pdf::TextAlignment::Right ? text.right - begin
                                                  : end - text.left;
}

constexpr float kSeveralLines = 1.7f;  // is higher than a line by so much
constexpr float kSameMargin = 1.5f;    // margins are those of texts, by their ink

std::span<const CJXQ_FloatRect> TextsOf(const editors::Surroundings& around) {
  return std::span(around.rects).first(around.text_count);
}

// Two justified paragraphs tell where the column of a line ends; infinite without them.
float EndOfColumn(const CJXQ_FloatRect& line, const editors::Surroundings& around) {
  std::vector<float> ends;
  for (const CJXQ_FloatRect& other : TextsOf(around)) {
    if (std::abs(other.left - line.left) < kSameMargin && other.right > line.right &&
        other.Height() > kSeveralLines * line.Height())
      ends.push_back(other.right);
  }
  std::ranges::sort(ends, std::greater());
  const bool is_justified = ends.size() > 1 && ends[0] - ends[1] < kSameMargin;
  return is_justified ? ends[0] : std::numeric_limits<float>::infinity();
}

static bool StandsFurtherIn(const editors::Margins& margins, const CJXQ_FloatRect& line) {
  return line.left - margins.left > line.Height();
}

// The next texts above and below that share some of the width, unless they are far away. Those of the same
// place and width tell nothing about their alignment, such as the same word in a column.
static std::vector<CJXQ_FloatRect> NextTexts(const CJXQ_FloatRect& line,
                                             std::span<const CJXQ_FloatRect> texts) {
  constexpr float kFarthest = 10;  // in heights of the line
  std::optional<CJXQ_FloatRect> above, below;
  for (const CJXQ_FloatRect& text : texts) {
    if (text.right <= line.left || text.left >= line.right) continue;
    if (std::abs(text.left - line.left) < kSameMargin && std::abs(text.right - line.right) < kSameMargin)
      continue;
    if (text.Center().y > line.top && (!above || text.bottom < above->bottom)) above = text;
    if (text.Center().y < line.bottom && (!below || text.top > below->top)) below = text;
  }
  std::vector<CJXQ_FloatRect> next;
  if (above && above->bottom - line.top < kFarthest * line.Height()) next.push_back(*above);
  if (below && line.bottom - below->top < kFarthest * line.Height()) next.push_back(*below);
  return next;
}

// A title in the middle of the page, of its text, or of what stands above or below it, rather than a line
// that begins at the left.
bool IsCentredBetween(const editors::Margins& margins, const CJXQ_FloatRect& page, const CJXQ_FloatRect& line,
                      const editors::Surroundings& around) {
  // Long lines, and those at the margin, stand nearly in the middle by chance.
  constexpr float kLong = 0.85f;  // of the width between the margins
  const bool has_to_be_exact =
      !StandsFurtherIn(margins, line) || line.Width() > kLong * (margins.right - margins.left);
  const auto is_apart = [&](float x) {
    return has_to_be_exact && std::abs(x - line.Center().x) > kSameMargin;
  };
  const auto is_centred_with = [&](const CJXQ_FloatRect& next) {
    return AreCentred(line, next) && !is_apart(next.Center().x);
  };
  const auto is_middle = [&](float x) { return HasMiddleAt(x, line) && !is_apart(x); };
  return (StandsFurtherIn(margins, line) &&
          (is_middle(std::midpoint(margins.left, margins.right)) || is_middle(page.Center().x))) ||
         std::ranges::any_of(NextTexts(line, TextsOf(around)), is_centred_with);
}

// Where the letters of a page end. Blanks at the ends of lines hang over.
float EndOfLetters(const CJXQPDF_Page& page, const CJXQ_Matrix& from_page) {
  float last = from_page.TransformRect(page.GetBBox()).left;
  for (const editors::PlacedObject& placed : editors::ContentOf(page)) {
    const CJXQPDF_TextObject* const text = placed.object->AsText();
    if (!text || !text->GetFont() || !editors::HaveInk({placed.object})) continue;
    float end = from_page.TransformRect(placed.GetShownBox()).right;
    const CJXQ_Matrix to_row = text->GetTextMatrix() * placed.forms.ToPage() * from_page;
    for (const pdf::TextItem& item : std::views::reverse(text->GetItems())) {
      if (item.IsKerning()) continue;
      if (std::u16string_view(text->GetFont()->UnicodeFromCharCode(item.code)) != u" ") break;
      end = std::min(end, to_row.Transform({item.position, 0}).x);
    }
    last = std::max(last, end);
  }
  return last;
}

// A date or an amount at the right margin, or a label above or below others that end there, rather than the
// longest line of a column. The margin is where the texts end that come closest to the edge of the page.
// The boxes of texts may reach further than their letters.
bool EndsAtMargin(const editors::Margins& margins, const CJXQ_FloatRect& page, const CJXQ_FloatRect& line,
                  float end_of_letters, const editors::Surroundings& around) {
  const std::span<const CJXQ_FloatRect> texts = TextsOf(around);
  const auto only_begins_there = [&](const CJXQ_FloatRect& other) {
    return std::abs(other.left - line.left) < kSameMargin && std::abs(other.right - line.right) > kSameMargin;
  };
  if (!StandsFurtherIn(margins, line) || std::ranges::any_of(texts, only_begins_there)) return false;
  const float margin = page.right - (margins.left - page.left);
  float last = 0;
  for (const CJXQ_FloatRect& other : texts) last = std::max(last, other.right);
  last = std::min(last, end_of_letters);
  const bool is_last = std::abs(last - line.right) < line.Height() && last < line.right + kSameMargin;
  const auto only_ends_there = [&](const CJXQ_FloatRect& next) {
    // A justified paragraph may begin further in than it goes on.
    constexpr float kNarrowestColumn = 12,
                    kMostIndent = 0.25f;  // heights of a line, and widths of the column
    const bool is_paragraph =
        next.Height() > kSeveralLines * line.Height() && next.Width() > kNarrowestColumn * line.Height();
    return std::abs(next.right - line.right) < kSameMargin &&
           std::abs(next.left - line.left) > (is_paragraph ? kMostIndent * next.Width() : kSameMargin);
  };
  // Where lines are ragged, the right margin is as wide as the left one. A blank may stand before it.
  constexpr float kBlank = 0.25f;  // in heights of the line
  return line.right > margins.right - kSameMargin || is_last ||
         std::abs(line.right + kBlank * line.Height() - margin) < kSameMargin ||
         std::ranges::any_of(NextTexts(line, texts), only_ends_there);
}

// Whether the cell of a line only ends at white grounds on the paper, as behind the labels of a form.
// `neighbours` has what is no text in drawing order.
bool EndsUnseen(const editors::DrawnTable& table, const CJXQ_FloatRect& line,
                std::span<const Neighbour> neighbours, const CJXQ_Matrix& from_page) {
  const auto lies_on_paper = [&](size_t ground) {
    return std::ranges::none_of(neighbours.first(ground), [&](const Neighbour& below) {
      return !below.is_text && below.has_ink && !below.IsWhiteGround() &&
             below.on_page.Overlaps(neighbours[ground].on_page);
    });
  };
  const auto is_unseen = [&](size_t i) {
    return from_page.TransformRect(neighbours[i].on_page).right < line.left ||
           (neighbours[i].IsWhiteGround() && lies_on_paper(i));
  };
  return table.rect.Width() < table.cell.Width() + editors::kRuleReach &&
         std::ranges::all_of(table.paths, is_unseen);
}

// Whether two grounds of one row touch behind the text.
bool RunsOverGrounds(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> grounds) {
  return std::ranges::any_of(grounds, [&](const CJXQ_FloatRect& ground) {
    return ground.right > text.left + kSameMargin && ground.right < text.right - kSameMargin &&
           std::ranges::any_of(grounds, [&](const CJXQ_FloatRect& next) {
             return std::abs(next.left - ground.right) < editors::kRuleReach &&
                    std::abs(next.top - ground.top) < editors::kSameHeight;
           });
  });
}

// A ground that changes its colour may be drawn as thin strips that touch. Returns those that touch others on
// both sides; the outer ones still end the ground.
std::vector<CJXQ_FloatRect> StripsAmong(std::vector<CJXQ_FloatRect> thin) {
  constexpr float kTouching = 0.1f;
  std::ranges::sort(thin, {}, &CJXQ_FloatRect::left);
  const auto touch = [](const CJXQ_FloatRect& strip, const CJXQ_FloatRect& next) {
    return std::abs(strip.right - next.left) < kTouching && std::abs(strip.top - next.top) < kTouching &&
           std::abs(strip.bottom - next.bottom) < kTouching;
  };
  std::vector<CJXQ_FloatRect> strips;
  for (size_t i = 1; i + 1 < thin.size(); ++i) {
    if (touch(thin[i - 1], thin[i]) && touch(thin[i], thin[i + 1])) strips.push_back(thin[i]);
  }
  return strips;
}

}  // namespace editors
