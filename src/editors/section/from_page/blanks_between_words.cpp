// Gaps that stand for blanks: many producers write none, but set the next word farther away.

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "editors/section/from_page/block_lines.h"
#include "editors/section/text_converter.h"
#include "editors/section/typing_properties.h"
#include "editors/section/word_order.h"
#include "editors/section/word_runs.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/text_metrics.h"

namespace word_style = pdf::word_style;
using Converter = CJXQPDF_SectionTextConverter;

namespace {

constexpr float kShareOfSpace = 0.8f;  // of a gap that stands for a blank

// In thousandths of the font size. Subsets often have none.
std::optional<int> SpaceOfFont(CPWL_FontMap& fonts, int font_index) {
  const uint32_t code = fonts.GetCharCodeInFont(font_index, ' ');
  const pdf::FontPtr font = fonts.GetFontByIndex(font_index);
  if (!font || code == pdf::kNoCharCode) return std::nullopt;
  return font->GetCharAdvance(code);
}

// The rest of a ligature or of a surrogate pair has no width.
const CJXQPVT_Word& LastGlyph(const Converter::Words& words) {
  const auto glyph = std::find_if(words.rbegin(), words.rend(), editors::HasOwnGlyph);
  return glyph == words.rend() ? words.back() : *glyph;
}

// How far a word stands from the one before it.
struct LetterGap {
  size_t before;  // this word
  float width;    // this and the next are in thousandths of the font size
  int next_advance, space;
  bool in_leader;  // whose dots stand apart in any text
};

std::vector<LetterGap> MeasureGaps(const Converter::Words& words, CPWL_FontMap& fonts) {
  std::vector<LetterGap> gaps;
  const CJXQPVT_Word* last = nullptr;
  for (size_t i = 0; i < words.size(); ++i) {
    const CJXQPVT_Word& next = words[i];
    if (!editors::HasOwnGlyph(next)) continue;
    const CJXQPVT_Word* const word = last;
    const bool is_within = word && next.x + next.width < word->x + word->width;  // a mark, or an accent
    if (!is_within) last = &next;
    if (!word || word->character == u' ' || next.character == u' ' || next.continues_cluster) continue;
    const float scale = std::abs(static_cast<float>(word->props.horz_scale)) * editors::kPerCent;
    const float unit = scale * word->font_size * editors::kEm;
    if (unit <= 0) continue;
    // An accent that is drawn before its letter stands above the middle of it.
    const float begin = i + 1 < words.size() ? std::min(next.x, words[i + 1].x) : next.x;
    const float width = begin - (word->x + word->width + scale * word->props.char_space);
    gaps.push_back({i, width / unit, base::RoundToInt(next.width / unit),
                    SpaceOfFont(fonts, word->font_index).value_or(0),
                    word->character == u'.' && next.character == u'.'});
  }
  return gaps;
}

// Returns those of the gaps that part words. Where most letters stand apart, they are only spaced out, and
// words stand farther apart.
std::vector<LetterGap> FindWordGaps(std::vector<LetterGap> all, size_t word_count) {
  const auto wider_than = [&](float letter_gap) {
    std::vector<LetterGap> gaps;
    std::ranges::copy_if(all, std::back_inserter(gaps), [&](const LetterGap& gap) {
      return pdf::IsWordGap(gap.width - letter_gap, gap.space, gap.next_advance);
    });
    return gaps;
  };
  std::vector<LetterGap> gaps = wider_than(0);
  const size_t dots = std::ranges::count_if(gaps, &LetterGap::in_leader);
  const bool are_spaced_out = (gaps.size() - dots) * 2 > word_count - dots;
  if (!are_spaced_out) return gaps;
  constexpr float kWidest = 1500;  // farther apart stand single numbers, as on a scale from 1 to 5
  const auto middle = all.begin() + std::ssize(all) / 2;
  std::ranges::nth_element(all, middle, {}, &LetterGap::width);
  const float letter_gap = middle->width;
  std::ranges::sort(all, {}, &LetterGap::before);
  return letter_gap < kWidest ? wider_than(letter_gap) : gaps;
}

}  // namespace

// On the page.
float Converter::SpaceWidth(const CJXQPVT_Word& word) {
  const std::optional<int> space = SpaceOfFont(fonts_, word.font_index);
  return (space ? static_cast<float>(*space) * editors::kEm : editors::kUsualBlank) * word.font_size;
}

bool Converter::NeedsSpaceBetween(const CJXQ_FloatRect& previous, const CJXQ_FloatRect& current,
                                  const CJXQPVT_Word& last) {
  if (previous.IsEmpty() || current.IsEmpty() || last.character == 0) return false;
  return current.left - previous.right > kShareOfSpace * SpaceWidth(last);
}

// Without a code nothing is drawn: the gap itself is the blank.
CJXQPVT_Word Converter::SpaceBehind(const CJXQPVT_Word& last, float size) {
  CJXQPVT_Word word = last;
  CJXQPVT_WordProps& props = word.props;
  word.x +=
      word.width + std::abs(static_cast<float>(props.horz_scale)) * editors::kPerCent * props.char_space;
  word.character = word.code_point = u' ';
  word.font_size = props.font_size = size;
  props.char_code = fonts_.GetCharCodeInFont(word.font_index, ' ');
  props.script_kind = pdf::ScriptKind::Normal;
  props.script_scale = 1;
  props.style_flags = 0;
  props.char_space = props.extra_space = props.extra_advance = 0;
  props.on_page = {.glyph = glyphs_.Add()};
  word.continues_cluster = false;
  word.glyph_offset_x = word.glyph_offset_y = 0;
  word.width = SpaceWidth(word);
  return word;
}

void Converter::AppendSpaceWord(Words& words, float size) {
  const CJXQPVT_Word last = LastGlyph(words);
  if (size <= 0) size = last.font_size <= 8 ? last.font_size / 2 : last.font_size < 16 ? 4 : 8;
  words.push_back(SpaceBehind(last, size));
}

void Converter::JoinToNextLine(Words& words, CJXQPDF_Text_Layout::Paragraph direction, bool parts_scripts) {
  constexpr std::u16string_view kHyphens = u"-/\u00AD\u2010\u2013\u2014";
  const size_t count = words.size();
  const bool runs_left = editors::RunsToTheLeft(words, direction);
  const CJXQPVT_Word last = runs_left ? words.front() : LastGlyph(words);
  const char16_t before = count < 2 ? u' ' : words[runs_left ? 1 : count - 2].character;
  const bool parts_word = kHyphens.find(last.character) != kHyphens.npos && before != u' ';
  const bool has_blank = last.character == u' ' || last.character == u'\t';
  if (parts_word || has_blank || (!parts_scripts && !HasBlanksBetweenWords(last.code_point))) return;
  if (!runs_left) return AppendSpaceWord(words, 0);
  CJXQPVT_Word space = SpaceBehind(last, last.font_size);
  space.x = last.x - space.width;
  words.insert(words.begin(), space);
}

// Some producers leave gaps instead of writing blanks.
void Converter::FillGaps(Words& words) {
  const std::vector<LetterGap> gaps = FindWordGaps(MeasureGaps(words, fonts_), words.size());
  if (gaps.empty()) return;

  Words filled;
  auto gap = gaps.begin();
  CJXQPVT_Word before;
  for (size_t i = 0; i < words.size(); ++i) {
    if (gap != gaps.end() && gap->before == i) {
      ++gap;
      uint32_t marks = before.props.style_flags & words[i].props.style_flags &
                       (word_style::kUnderline | word_style::kStrikeOut | word_style::kHighlight);
      // Cells of a table may have grounds of their own.
      if (before.props.highlight_color != words[i].props.highlight_color) marks &= ~word_style::kHighlight;
      filled.push_back(SpaceBehind(before, before.font_size));
      filled.back().props.style_flags = marks;           // lines go on below it
      filled.back().props.char_code = pdf::kNoCharCode;  // the page keeps its gap: others may have text there
    }
    filled.push_back(words[i]);
    if (editors::HasOwnGlyph(words[i])) before = words[i];
  }
  words = std::move(filled);
}
