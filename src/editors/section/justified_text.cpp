#include "editors/section/justified_text.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <utility>

#include "base/text/unicode_classes.h"
#include "editors/section/typing_properties.h"
#include "editors/section/word_runs.h"

namespace editors {
namespace {

struct Blank {
  CJXQPVT_Word* word;
  float width;      // this and the next are in font sizes
  float own_width;  // by its font
  bool changes_font;
};

// Returns 0 for none.
float Median(std::vector<float> values) {
  if (values.empty()) return 0;
  const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
  std::ranges::nth_element(values, middle);
  return *middle;
}

// Between the letters of a line's words.
float LetterSpacingOf(const std::vector<CJXQPVT_Word>& words) {
  std::vector<float> spacings;
  for (size_t i = 0; i + 1 < words.size(); ++i) {
    if (words[i].character != u' ' && words[i + 1].character != u' ')
      spacings.push_back(words[i].props.extra_advance);
  }
  return std::max(Median(std::move(spacings)), 0.0f);
}

// Some producers stretch the blanks themselves, others set the room before them.
float RoomBeforeBlank(const CJXQPVT_Word& letter, float letter_spacing) {
  return std::max(letter.props.extra_advance - letter_spacing, 0.0f);
}

// In font sizes. A blank that the page does not write has the width of its font, and any size.
float OwnWidthOf(const CJXQPVT_Word& blank, float letter_size) {
  const bool is_written = blank.props.char_code != pdf::kNoCharCode;
  return blank.width / (is_written ? letter_size : blank.props.font_size);
}

// Those between two letters. Several in a row share their room.
std::vector<Blank> BlanksOf(const LineOnPage& line) {
  std::vector<Blank> blanks;
  std::vector<CJXQPVT_Word*> row;
  const CJXQPVT_Word* letter = nullptr;
  const float letter_spacing = LetterSpacingOf(*line.words);
  for (CJXQPVT_Word& word : *line.words) {
    if (!HasOwnGlyph(word)) continue;
    if (word.character == u' ') {
      if (letter) row.push_back(&word);
      continue;
    }
    for (CJXQPVT_Word* const blank : row) {
      const float room = word.x - row[0]->x + RoomBeforeBlank(*letter, letter_spacing);
      const float size = std::max(letter->props.font_size, word.props.font_size);  // one may be an index
      blanks.push_back({.word = blank,
                        .width = room / static_cast<float>(row.size()) / size,
                        .own_width = OwnWidthOf(*blank, size),
                        .changes_font = letter->props.font_index != word.props.font_index});
    }
    row.clear();
    if (word.props.font_size > 0) letter = &word;
  }
  return blanks;
}

// Of two blanks, the one behind a bullet or number is the wider.
float UsualWidth(const std::vector<Blank>& blanks) {
  if (blanks.size() == 2) return std::min(blanks[0].width, blanks[1].width);
  std::vector<float> widths;
  for (const Blank& blank : blanks) widths.push_back(blank.width);
  return Median(std::move(widths));
}

constexpr float kWideBlank = 1.8f;  // against the usual one

// Such as the rows of a form. The first blank may stand behind a bullet or number, and one in the first line
// behind the term that a paragraph explains, which has a font of its own.
bool HaveColumnGap(std::span<const LineOnPage> lines) {
  return std::ranges::any_of(lines, [&](const LineOnPage& line) {
    const std::vector<Blank> blanks = BlanksOf(line);
    const float most = kWideBlank * UsualWidth(blanks);
    return std::ranges::any_of(blanks | std::views::drop(1), [&](const Blank& blank) {
      return blank.width > most && !(blank.changes_font && &line == lines.data());
    });
  });
}

// Whether nearly all blanks are as wide.
bool IsEven(const LineOnPage& line) {
  constexpr float kSame = 0.02f;      // in font sizes
  constexpr float kSameShare = 0.1f;  // of wide ones, which also have the kerning of their letters
  constexpr std::ptrdiff_t kFewest = 3, kBlanksPerOther = 4;
  const std::vector<Blank> blanks = BlanksOf(line);
  const float usual = UsualWidth(blanks), most = std::max(kSame, kSameShare * usual);
  const std::ptrdiff_t others =
      std::ranges::count_if(blanks, [&](const Blank& blank) { return std::abs(blank.width - usual) > most; });
  return std::ssize(blanks) >= kFewest && others * kBlanksPerOther <= std::ssize(blanks);
}

// Returns how wide the blanks are by their font where all full lines have stretched or squeezed them evenly,
// else 0.
float UnstretchedBlankOf(std::span<const LineOnPage> lines) {
  constexpr float kLeastStretch = 0.05f;  // in font sizes
  const auto own_width_of = [](const std::vector<Blank>& blanks) {
    std::vector<float> widths;
    for (const Blank& blank : blanks) widths.push_back(blank.own_width);
    return Median(std::move(widths));
  };
  float own_width = 0;
  for (const LineOnPage& line : lines) {
    if (line.ends_paragraph) continue;
    const std::vector<Blank> blanks = BlanksOf(line);
    if (!IsEven(line) || std::abs(UsualWidth(blanks) - own_width_of(blanks)) < kLeastStretch) return 0;
    own_width = own_width_of(blanks);
  }
  return own_width;
}

float FontSizeOf(const LineOnPage& line) {
  std::vector<float> sizes;
  for (const CJXQPVT_Word& word : *line.words)
    if (word.character != u' ') sizes.push_back(word.props.font_size);
  return Median(std::move(sizes));
}

// Whether ideographs fill lines up to one edge. Where all letters stand on a grid, ragged lines do so, too.
bool AreFilledIdeographs(std::span<const LineOnPage> lines) {
  constexpr size_t kFewestLines = 3;
  constexpr float kSameEnd = 0.03f, kSameStep = 0.03f;  // in font sizes
  std::vector<float> ends;
  size_t ideographs = 0, letters = 0, off_grid = 0;
  for (const LineOnPage& line : lines) {
    if (line.ends_paragraph) continue;
    std::vector<float> steps;
    for (size_t i = 0; i + 1 < line.words->size(); ++i) {
      const CJXQPVT_Word& word = (*line.words)[i];
      if (word.font_size > 0) steps.push_back(((*line.words)[i + 1].x - word.x) / word.font_size);
      ideographs += base::IsCjk(word.code_point);
      ++letters;
    }
    const float usual = Median(steps);
    off_grid += std::ranges::any_of(steps, [&](float step) { return std::abs(step - usual) > kSameStep; });
    ends.push_back(line.room.end);
  }
  if (ends.size() < kFewestLines || off_grid < kFewestLines || ideographs * 2 <= letters) return false;
  const auto [least, most] = std::ranges::minmax(ends);
  return most - least < kSameEnd * FontSizeOf(lines[0]);
}

// Nothing if the lines are not justified.
std::optional<CJXQPVT_Justification> FindJustification(
    std::span<const LineOnPage> lines, float right, bool is_known,
    base::FunctionRef<std::optional<JustifiedColumn>(float end, float unstretched)> find_column) {
  constexpr size_t kFewestLines = 2, kFewestBlanks = 2;
  constexpr size_t kLinesPerShort = 4;
  // In font sizes.
  constexpr float kSameEnd = 0.1f;
  constexpr float kLeastDifference = 0.03f;  // between the blanks of two lines
  constexpr float kTight = 0.75f;            // of a blank's usual width
  std::vector<float> ends;
  for (const LineOnPage& line : lines)
    if (!line.ends_paragraph) ends.push_back(line.room.end);
  // Two lines, or a list of which only one item goes on in a second line.
  const bool has_single_end = ends.size() == 1;
  const bool is_pair = has_single_end && lines.size() == 2;
  if (ends.size() < kFewestLines && !has_single_end && !is_known) return std::nullopt;
  const float usual_end = ends.empty() ? right : Median(ends);
  const bool is_list = has_single_end && !is_pair;
  if (is_list && !is_known && usual_end < right - kSameEnd * FontSizeOf(lines.front())) return std::nullopt;

  std::vector<float> stretched;
  float natural = 0;       // in the last line of a paragraph
  size_t short_lines = 0;  // such as those before a long word
  for (const LineOnPage& line : lines) {
    const bool is_short = line.room.end < usual_end - kSameEnd * FontSizeOf(line);
    short_lines += is_short && !line.ends_paragraph;
    const std::vector<Blank> blanks = BlanksOf(line);
    if (blanks.size() < kFewestBlanks) continue;
    if (is_short) {
      natural = std::max(UsualWidth(blanks), is_list ? natural : 0);
    } else {
      stretched.push_back(UsualWidth(blanks));
    }
  }
  const bool are_filled = AreFilledIdeographs(lines);
  if (stretched.empty() && !are_filled) return std::nullopt;
  if (stretched.empty()) stretched.push_back(natural > 0 ? natural : kUsualBlank);
  const auto [least, most] = std::ranges::minmax(stretched);
  // The last line tells how wide the blanks are that nobody has stretched. Two lines may end alike by chance.
  const bool has_rows = HaveColumnGap(lines);
  const bool are_squeezed = !has_rows && !is_list && natural - most >= kLeastDifference &&
                            IsEven(lines.front()) && IsEven(lines.back());
  const bool are_wider = natural > 0 && most - natural >= kLeastDifference && (is_pair || !has_rows);
  const bool differ_from_last = are_wider || are_squeezed;
  const auto goes_on = std::ranges::find(lines, false, &LineOnPage::ends_paragraph);
  const auto is_wider = [&](const Blank& blank) { return blank.width - natural >= kLeastDifference; };
  const bool tells = has_single_end &&
                     (IsEven(*goes_on) || (!has_rows && std::ranges::all_of(BlanksOf(*goes_on), is_wider)));
  const bool are_stretched =
      has_single_end ? differ_from_last && tells : differ_from_last || most - least >= kLeastDifference;
  const bool are_full = short_lines * kLinesPerShort <= ends.size();
  if (!(are_full && are_stretched) && !are_filled && !is_known) {
    // The blanks of a few lines may be alike by chance, or a last line may have none that tells.
    const std::optional<JustifiedColumn> column = are_full && !ends.empty() && !has_rows
                                                      ? find_column(usual_end, UnstretchedBlankOf(lines))
                                                      : std::nullopt;
    if (!column) return std::nullopt;
    if (natural <= 0) natural = column->blank_width;
  }
  // A short line may be one with gaps, such as a row of a table.
  if (!are_squeezed) natural = natural > 0 ? std::min(natural, most) : least;
  if (natural <= 0) return std::nullopt;
  return CJXQPVT_Justification{.blank_width = natural,
                               .least_blank_width = std::clamp(least, kTight * natural, natural),
                               .right_indent = std::max(right - usual_end, 0.0f)};
}

// Blanks much wider than the others, as behind the number of a list, are not there to fill the line.
// Where a line has mostly such gaps, `natural` tells them apart: how wide blanks are that nobody has
// stretched. It is 0 for full lines. `indent` is how much further right the next line of the paragraph
// begins, which shows where the text behind a label does.
void MarkFixedBlanks(const LineOnPage& line, float natural, float indent) {
  constexpr float kWideBehindLabel = 1.25f;  // against the usual one
  constexpr float kSameBegin = 0.1f;         // in font sizes
  constexpr std::ptrdiff_t kLongestLabel = 6;
  const std::vector<Blank> blanks = BlanksOf(line);
  const float usual = natural > 0 ? std::min(UsualWidth(blanks), natural) : UsualWidth(blanks);
  for (const Blank& blank : blanks) {
    const bool is_behind_label =
        blank.word == blanks[0].word && blank.word - line.words->data() <= kLongestLabel;
    const auto next = std::find_if(line.words->begin() + (blank.word - line.words->data()), line.words->end(),
                                   [](const CJXQPVT_Word& word) { return word.character != u' '; });
    const bool begins_text =
        is_behind_label && indent > 0 &&
        std::abs(next->x - line.words->front().x - indent) < kSameBegin * FontSizeOf(line);
    if (begins_text || blank.width > usual * (is_behind_label ? kWideBehindLabel : kWideBlank))
      blank.word->props.style_flags |= pdf::word_style::kFixedWidth;
  }
}

// Returns the word with which a line begins.
size_t FirstReadOf(const std::vector<CJXQPVT_Word>& words, bool runs_left) {
  using enum CJXQPDF_Text_Layout::Paragraph;
  return CJXQPDF_Text_Layout::GetReadingOrder(TextOf(words), runs_left ? RightToLeft : LeftToRight)[0];
}

// The room between two words belongs to their blank, which other lines stretch otherwise. The letter before
// could also come to stand at the edge. Behind the last one, blanks hang over.
void GiveRoomToBlanks(std::vector<CJXQPVT_Word>& words) {
  const auto text_end = std::find_if(words.rbegin(), words.rend(), [](const CJXQPVT_Word& word) {
    return HasOwnGlyph(word) && word.character != u' ';
  });
  const size_t end = static_cast<size_t>(words.rend() - text_end);
  const float letter_spacing = LetterSpacingOf(words);
  for (size_t i = 0; i + 1 < end; ++i) {
    if (words[i].character == u' ' || words[i + 1].character != u' ') continue;
    const float room = RoomBeforeBlank(words[i], letter_spacing);
    words[i].props.extra_advance -= room;
    words[i + 1].props.extra_advance += room;
  }
}

}  // namespace

void KeepJustified(
    std::span<const LineOnPage> lines, float right, bool is_known, bool runs_left,
    base::FunctionRef<std::optional<JustifiedColumn>(float end, float unstretched)> find_column,
    std::vector<CJXQPVT_SecProps>& paragraphs) {
  std::optional<CJXQPVT_Justification> found = FindJustification(lines, right, is_known, find_column);
  if (!found) return;
  found->is_from_right = runs_left;
  for (size_t i = 0; i < lines.size(); ++i) {
    const LineOnPage& line = lines[i];
    pdf::WordOnPage& first = (*line.words)[FirstReadOf(*line.words, runs_left)].props.on_page;
    first.line_width = line.extent.end - line.extent.start;
    first.began_last_line = line.ends_paragraph;
    const bool is_full = line.room.end > right - found->right_indent - FontSizeOf(line);
    const bool has_next = !runs_left && !line.ends_paragraph && i + 1 < lines.size();
    MarkFixedBlanks(line, is_full ? 0 : found->blank_width,
                    has_next ? lines[i + 1].extent.start - line.extent.start : 0);
    GiveRoomToBlanks(*line.words);
  }
  for (CJXQPVT_SecProps& paragraph : paragraphs) {
    if (!runs_left) paragraph.alignment = pdf::TextAlignment::JustifySpaces;
    paragraph.on_page = *found;
  }
}

}  // namespace editors
