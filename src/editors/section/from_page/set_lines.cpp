/*
 * Translates lines of placed words into the records from which the edit engine sets them again in
 * the same spot. MeasureLine has to come first, since FixPlaces takes the height of a word against
 * the middle of that box, and turns the gaps between words into extra advances. AppendLines then
 * copies the fixed words into the content with breaks behind them, and stores the indent against
 * the shared plate and the distance to the line above. SetInnerSpacing comes last, because it
 * reads those stored distances. Heights grow upwards, so the bottom of a line is less than its
 * top.
 */
#include "editors/section/from_page/set_lines.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>

#include "base/numbers.h"
#include "editors/section/lone_lines.h"
#include "editors/section/word_runs.h"
#include "pdf/edit/text/drop_cap.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/form/fonts/widget_font_map.h"

namespace editors {
namespace {

using Words = std::vector<CJXQPVT_Word>;

// The height on which most words stand. Raised and lowered ones do not make their line another one.
float BaselineOf(const Words& words) {
  constexpr float kSame = 0.1f;
  float baseline = 0;
  size_t most = 0;
  std::map<int, size_t> counts;  // by tenths of a unit
  for (const CJXQPVT_Word& word : words) {
    if (!HasOwnGlyph(word)) continue;
    // Heights of 700.02 and 700.04 both count under 7000. The result is the height of an actual
    // word, not the rounded one, and at a tie the height that got there first stays. It is 0 if no
    // word has a glyph.
    const size_t count = ++counts[base::RoundToInt(word.y / kSame)];
    if (count <= most) continue;
    most = count;
    baseline = word.y;
  }
  return baseline;
}

// How far the next word would be set behind this one.
float NaturalWidth(const CJXQPDF_VariableText& text, const Words& words, size_t index) {
  CJXQPVT_Word measured = words[index];
  const bool has_parts =
      index + 1 < words.size() && (words[index + 1].continues_cluster || !HasOwnGlyph(words[index + 1]));
  // Only the copy loses its spacing, the word in the line keeps it.
  if (has_parts) measured.props.char_space = 0;
  return text.GetWordWidth(measured);
}

// The spacing that all lines of a paragraph have, or 0. Only the first line of a text has none by nature.
float CommonSpacing(const std::vector<float>& spacings, bool is_first_paragraph) {
  constexpr float kSame = 0.005f;
  if (spacings.empty()) return 0;
  if (spacings.size() == 1) return spacings[0];
  // Nothing stands above the first line of a text, so its 0 must not spoil the comparison: 0, 0.2
  // and 0.204 give 0.202 in the first paragraph, but 0 in a later one.
  const std::span<const float> compared = std::span(spacings).subspan(is_first_paragraph ? 1 : 0);
  const bool is_uniform =
      std::ranges::all_of(compared, [&](float spacing) { return std::abs(spacing - compared[0]) <= kSame; });
  if (!is_uniform) return 0;
  // The mean, lest differences add up from line to line.
  return std::accumulate(compared.begin(), compared.end(), 0.0f) / static_cast<float>(compared.size());
}

float HeightOfEmptyLine(CJXQPDF_PageSectionEdit& section) {
  const CJXQPDF_VariableText& text = section.GetEdit().GetVariableText();
  const int font = section.GetFontMap()->DefaultFontIndex();
  return text.GetFontAscent(font, text.GetFontSize()) - text.GetFontDescent(font, text.GetFontSize());
}

// The empty paragraphs of a note share the gap above the line behind them.
void AppendEmptyParagraphs(int count, float gap, float height_of_one, SectionContent& content) {
  const float height = height_of_one * static_cast<float>(count);
  for (int i = 0; i < count; ++i) {
    AppendBreakLike(content.words, pdf::kLineEnd);
    AppendBreakLike(content.words, pdf::kParagraphEnd);
    // Two paragraphs, each 12 high, in a gap of 30 get 30 / 24 - 1 = 0.25, so each takes up 15.
    content.lines.push_back({.spacing = height > 0 ? gap / height - 1 : 0});
  }
}

}  // namespace

LineBox MeasureLine(const CJXQPDF_PageSectionEdit& section, const Words& words) {
  LineBox box;
  std::vector<pdf::FirstLetter> letters;
  for (const CJXQPVT_Word& word : words) letters.push_back({word.font_size, -word.y, word.character == u' '});
  for (CJXQPVT_Word word : std::span(words).subspan(pdf::FindTextBesideDropCap(letters))) {
    if (!HasOwnGlyph(word)) continue;
    // The loop runs over copies. A raised or lowered word is measured like a normal one here, lest
    // it changes the height of its line.
    word.props.script_kind = pdf::ScriptKind::Normal;
    const auto [ascent, descent] = section.GetWordAscentDescent(word);
    box.ascent = std::max(box.ascent, ascent);
    box.descent = std::min(box.descent, descent);
  }
  box.top = BaselineOf(words) + box.ascent;
  return box;
}

LineExtent FixPlaces(const CJXQPDF_VariableText& text, const LineBox& box,
                     CJXQPDF_Text_Layout::Paragraph direction, Words& words) {
  constexpr float kOffTheBaseline = 1e-6f;  // 0 would be the line's baseline
  std::vector<size_t> drawn;
  for (size_t i = 0; i < words.size(); ++i) {
    CJXQPVT_WordProps& props = words[i].props;
    // With a baseline of 703, an ascent of 9 and a descent of -3, the top is 712 and the middle
    // 706. A word on the baseline gets 3, and one raised to 706 would get 0, hence the next line.
    props.baseline_offset = box.top - box.Height() / 2 - words[i].y;
    if (std::abs(props.baseline_offset) < kOffTheBaseline) props.baseline_offset = kOffTheBaseline;
    // Words without a glyph keep this 0, as the loop below passes over them.
    props.extra_advance = 0;
    if (HasOwnGlyph(words[i])) drawn.push_back(i);
  }
  if (drawn.empty()) return {};
  for (size_t i = 0; i + 1 < drawn.size(); ++i) {
    CJXQPVT_Word &word = words[drawn[i]], &next = words[drawn[i + 1]];
    const float end = word.x + NaturalWidth(text, words, drawn[i]);
    // The gap belongs to the blanks, lest it goes with the letter that is deleted.
    const bool is_far = word.character != u' ' && next.character == u' ' && next.x - end > word.font_size;
    // Moving the blank hands the gap on to the next round, so the loop must run forwards. If a
    // letter ends at 106 and its blank stands at 130, the blank goes to 106. Being 3 wide, with
    // the next letter at 133, it then gets an extra advance of 133 - 109 = 24.
    if (is_far) next.x = end;
    word.props.extra_advance = next.x - end;
  }

  // A last blank without a glyph, or a small one that joins two lines, gets its width for the day when text
  // follows it on its line.
  CJXQPVT_Word& last = words[drawn.back()];
  const float last_width = NaturalWidth(text, words, drawn.back());
  if (last.character == u' ') {
    const float size_before = drawn.size() > 1 ? words[drawn[drawn.size() - 2]].font_size : 0;
    const float growth = last.font_size > 0 ? std::max(size_before / last.font_size, 1.0f) : 1;
    // A written blank of size 4 behind a letter of size 12 has a growth of 3: if it is 1 wide, it
    // gets 2 more.
    last.props.extra_advance =
        last.props.char_code == pdf::kNoCharCode ? last.width * growth : last_width * (growth - 1);
  }
  // Blanks at the end of a line hang over, also those that a font names tabs.
  const auto is_text = [](const CJXQPVT_Word& word) {
    return word.character != u' ' && word.character != u'\t';
  };
  const auto first = std::ranges::find_if(words, HasOwnGlyph);
  const auto text_begin = std::ranges::find_if(words, is_text);
  // A line of nothing but blanks has no width. `first` is valid, since some word with a glyph was
  // found above.
  if (text_begin == words.end()) return {first->x, first->x};
  if (RunsToTheLeft(words, direction)) return {text_begin->x, last.x + last_width};
  const auto behind_text = std::find_if(words.rbegin(), words.rend(), is_text).base();
  // The text ends where the first blank behind it begins. A far blank has already been moved up to
  // its letter, so it doesn't widen the line.
  return {first->x, behind_text == words.end() ? last.x + last_width : behind_text->x};
}

void AppendBreakLike(Words& words, std::u16string_view end) {
  CJXQPVT_Word look;
  if (!words.empty()) look.props = words.back().props;
  look.props.style_flags = 0;
  pdf::AppendBreak(words, end, look);
}

void AppendLines(CJXQPDF_PageSectionEdit& section, const std::vector<SetLine>& lines, const LineExtent& plate,
                 SectionContent& content) {
  constexpr float kLeastIndent = 0.1f;
  std::vector<float> spacings;
  for (size_t i = 0; i < lines.size(); ++i) {
    const SetLine& line = lines[i];
    CJXQPVT_SecProps& paragraph = content.paragraphs[line.paragraph];
    CJXQPVT_LineProps props;
    const float indent = line.Room().start - plate.start;
    if (StartsLeft(paragraph) && indent > kLeastIndent) props.indent = indent;
    // Negative where the boxes overlap. A gap of 3 above a box 12 high gives a spacing of 0.25.
    const float gap = i > 0 ? lines[i - 1].box.Bottom() - line.box.top : 0;
    if (line.box.Height() > 0) props.spacing = gap / line.box.Height();
    if (line.empty_before > 0) {
      AppendEmptyParagraphs(line.empty_before, gap, HeightOfEmptyLine(section), content);
      // The empty paragraphs have taken up the whole gap, which would otherwise count twice.
      props.spacing = 0;
    }
    ApplyLineAlignment(paragraph.alignment, line.Room(), plate, props);
    content.lines.push_back(props);
    spacings.push_back(props.spacing);

    content.words.insert(content.words.end(), line.words.begin(), line.words.end());
    AppendBreakLike(content.words, pdf::kLineEnd);
    const bool ends = i + 1 == lines.size() || lines[i + 1].paragraph != line.paragraph;
    if (!ends) continue;
    // Each line gets its line end, but the last paragraph no paragraph end, which would open
    // another one behind the text.
    if (i + 1 < lines.size()) AppendBreakLike(content.words, pdf::kParagraphEnd);
    paragraph.line_spacing = CommonSpacing(spacings, line.paragraph == 0);
    spacings.clear();
  }
}

void SetInnerSpacing(const std::vector<SetLine>& lines, const CJXQPDF_Page& page,
                     const CJXQ_Matrix& to_upright, SectionContent& content) {
  constexpr float kUsual = 1.2f, kWidest = 1.6f;  // from line to line, in font sizes
  constexpr float kNone = std::numeric_limits<float>::max();
  const auto size_of = [&](size_t i) {
    // Needs at least one word in the line.
    return std::ranges::max_element(lines[i].words, {}, &CJXQPVT_Word::font_size)->font_size;
  };
  const auto height_of = [&](size_t i) {  // in font sizes
    return size_of(i) > 0 ? lines[i].box.Height() / size_of(i) : 1;
  };
  // The boxes of some fonts are much higher than their lines.
  const auto usual_spacing_of = [&](size_t i) {
    const float height = height_of(i);
    const bool is_high = height > kUsual;
    const float distance =
        UsualDistanceOnPage(page, to_upright, size_of(i), is_high ? Telling::AllLines : Telling::RunningText);
    if (!is_high) return (distance > 0 ? distance : kUsual) / height - 1;
    // A high box may only be drawn closer, never pushed apart: with a height of 1.5, a distance of
    // 1.2 gives -0.2, and one of 1.8 gives 0.
    return distance > 0 ? std::min(distance / height - 1, 0.0f) : 0;
  };
  float closest = kNone, within = kNone;
  for (size_t i = 1; i < lines.size(); ++i) {
    const float spacing = content.lines[i].spacing;
    const float distance = (1 + spacing) * height_of(i);
    const bool is_double_spaced = distance > kWidest && distance <= kDoubleSpaced &&
                                  !HasCloserLines(page, to_upright, size_of(i), distance);
    // Larger distances are taken for gaps between paragraphs, unless the page has no closer lines
    // that speak against double spacing. A spacing of 0.25 on a height of 1.2 makes 1.5 and
    // counts.
    if (distance <= kWidest || is_double_spaced) closest = std::min(closest, spacing);
    if (lines[i].paragraph == lines[i - 1].paragraph) within = std::min(within, spacing);
  }
  for (size_t i = 0; i < lines.size(); ++i) {
    const size_t paragraph = lines[i].paragraph;
    const bool is_single = (i == 0 || lines[i - 1].paragraph != paragraph) &&
                           (i + 1 == lines.size() || lines[i + 1].paragraph != paragraph);
    if (!is_single) continue;
    // The closest lines of the text come first, then those within a paragraph however far apart,
    // and the page is asked only when neither exists.
    content.paragraphs[paragraph].inner_spacing = closest < kNone  ? closest
                                                  : within < kNone ? within
                                                                   : usual_spacing_of(i);
  }
}

}  // namespace editors
