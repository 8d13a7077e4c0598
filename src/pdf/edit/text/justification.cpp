// Lines stretched to the width of the text.

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <vector>

#include "base/text/unicode_classes.h"
#include "pdf/edit/text/typesetting.h"

using pdf::TextAlignment;

// Justification is added before a word is scaled.
void CTypeset::SetJustifySpace(int index, float width) {
  constexpr float kPerCent = 0.01f;
  CJXQPVT_WordInfo& word = section_.words[index];
  const int scale = text_.rich_text_ ? std::abs(word.props->horz_scale) : text_.horz_scale_;
  word.justify_space = scale != 0 ? width / (static_cast<float>(scale) * kPerCent) : 0;
}

// Where only some paragraphs are justified, nobody may see the edges of the box.
float CTypeset::JustifiedWidth() const {
  const bool fills_box = text_.alignment_ == TextAlignment::JustifySpaces;
  return fills_box ? text_.GetPlateRect().Width() : text_.GetInnerContentRect().Width();
}

// Only words with properties take part. The last line of a section keeps its width.
void CTypeset::JustifyLine(TextAlignment alignment, int line_index) {
  constexpr float kMarkedGap = 1;  // of words that carry their own space
  const CJXQPVT_LineInfo& line = section_.lines[line_index];
  const auto next_in_line = [&](int i) {
    const CJXQPVT_WordInfo* const next = i < line.end_word ? section_.WordAt(i + 1) : nullptr;
    return next && next->props ? next : nullptr;
  };

  const int text_end = section_.TextEndOf(line);
  float natural_width = 0;
  std::vector<int> shown, gaps;
  for (int i = std::max(line.begin_word, 0); i <= text_end; ++i) {
    const CJXQPVT_WordInfo& word = section_.words[i];
    if (!word.props || word.IsHidden()) continue;
    const float width = text_.GetWordWidth(section_, i, /*with_justification=*/false);
    SetJustifySpace(i, 0);
    if (i == line.begin_word && word.character == u' ' && line.word_count > 1) {
      SetJustifySpace(i, -width);  // a blank at the head of a line takes no room
      continue;
    }
    natural_width += width;
    shown.push_back(i);
    const CJXQPVT_WordInfo* const next = next_in_line(i);
    const bool is_gap =
        word.character == u' ' || word.props->extra_space + word.props->extra_advance > kMarkedGap;
    if (next && is_gap && next->character != u' ') gaps.push_back(i);
  }
  if (line_index + 1 == section_.LineCount()) return;

  const float indent =
      line_index < std::ssize(section_.line_props) ? section_.line_props[line_index].indent : 0;
  const float free = JustifiedWidth() - natural_width - indent;
  if (alignment == TextAlignment::JustifySpaces) {
    for (const int i : gaps) SetJustifySpace(i, free / static_cast<float>(gaps.size()));
  } else if (alignment == TextAlignment::Distribute && shown.size() > 1) {
    for (const int i : shown) SetJustifySpace(i, free / static_cast<float>(shown.size() - 1));
  }
}

// ---- Text that a page had justified ----
// Whoever set the page may have broken and stretched its lines by other rules, so they stay as they are.
// Lines whose words have changed are filled anew, with blanks of one width.

bool CTypeset::WasJustified() const {
  return SecProps() && SecProps()->on_page.blank_width > 0 && !section_.line_props.empty();
}

bool CTypeset::FillsLines() const {
  const bool is_from_right = SecProps() && SecProps()->on_page.is_from_right;
  return Alignment() == (is_from_right ? TextAlignment::Right : TextAlignment::JustifySpaces);
}

int CTypeset::EndOfPageLine(int begin, float start) const {
  constexpr float kSameWidth = 0.05f;
  const std::vector<CJXQPVT_WordInfo>& words = section_.words;
  const auto width_on_page = [&](int i) { return words[i].props ? words[i].props->on_page.line_width : 0; };
  const float width = width_on_page(begin);
  if (!WasJustified() || !FillsLines() || width <= 0) return 0;
  const int count = section_.WordCount();
  float pen = 0, text_end = 0;
  int i = begin;
  for (; i < count; ++i) {
    if (words[i].HasNoOwnGlyph() || section_.IsSecondHalf(i)) continue;
    const float advance = text_.GetWordWidth(section_, i, /*with_justification=*/false);
    if (words[i].character != u' ') {
      if (advance > 0 && std::abs(text_end - width) < kSameWidth) break;
      text_end = pen + advance;
      if (text_end > width + kSameWidth) return 0;
    }
    pen += advance;
  }
  if (std::abs(text_end - width) >= kSameWidth || start + width > PlateWidth() - beside_.right + kSameWidth)
    return 0;
  if (i == count) return i;
  if (words[begin].props->on_page.began_last_line) return 0;
  const bool is_between_ideographs = base::IsCjk(words[i - 1].character) && base::IsCjk(words[i].character) &&
                                     !SecProps()->keeps_korean_words;
  const bool ends_word = width_on_page(i) > 0 || words[i - 1].character == u' ' ||
                         section_.IsLineEndHyphen(i - 1) || is_between_ideographs;
  return ends_word && !HasRoomFor(i, start + width) ? i : 0;
}

// Whether the word that begins there would fit behind a text that ends at `end`.
bool CTypeset::HasRoomFor(int index, float end) const {
  const float room = LineRoom();
  end += SecProps()->on_page.blank_width * LetterSizeBefore(index);
  for (int i = index; end <= room && i < section_.WordCount() && section_.words[i].character != u' '; ++i) {
    if (!section_.words[i].HasNoOwnGlyph())
      end += text_.GetWordWidth(section_, i, /*with_justification=*/false);
  }
  return end <= room;
}

bool CTypeset::IsElastic(int index) const {
  const CJXQPVT_WordInfo& word = section_.words[index];
  return WasJustified() && word.character == u' ' && word.props && index > 0 &&
         !word.props->HasStyle(pdf::word_style::kFixedWidth);
}

// Blanks themselves may be of any size.
float CTypeset::LetterSizeBefore(int index) const {
  while (index > 0 && section_.words[index].character == u' ') --index;
  const CJXQPVT_WordInfo& letter = section_.words[index];
  return letter.props ? letter.props->font_size : text_.font_size_;
}

// For finding out how many words fit into a line.
float CTypeset::LeastWidth(int index) const {
  if (!IsElastic(index)) return text_.GetWordWidth(section_, index);
  const CJXQPVT_Justification& on_page = SecProps()->on_page;
  return LetterSizeBefore(index) * (FillsLines() ? on_page.least_blank_width : on_page.blank_width);
}

// Such text has few blanks, or none: its lines are filled between all letters.
bool CTypeset::HasMostlyIdeographs(int begin, int last) const {
  int ideographs = 0, letters = 0;
  for (int i = begin; i <= last; ++i) {
    if (section_.words[i].HasNoOwnGlyph() || section_.IsSecondHalf(i)) continue;
    letters += section_.words[i].character != u' ';
    ideographs += base::IsCjk(section_.CodePointAt(i));
  }
  return ideographs * 2 > letters;
}

// Returns how much each letter but the last has got.
float CTypeset::SpreadLetters(int begin, int last, float room) {
  std::vector<int> letters;
  for (int i = begin; i < last; ++i)
    if (!section_.words[i].HasNoOwnGlyph() && !section_.IsSecondHalf(i)) letters.push_back(i);
  const float share = letters.empty() ? 0 : room / static_cast<float>(letters.size());
  for (const int i : letters) SetJustifySpace(i, share);
  return share;
}

float CTypeset::FitBlanks(int line_index, bool is_last) {
  constexpr float kWidestBlank = 2;  // in font sizes; a line that would need wider ones ends early
  const CJXQPVT_Justification& on_page = SecProps()->on_page;
  const CJXQPVT_LineInfo& line = section_.lines[line_index];
  const int text_end = section_.TextEndOf(line);
  float end = section_.line_props[line_index].indent + beside_.left, sizes = 0;
  std::vector<int> gaps;
  for (int i = line.begin_word; i <= text_end; ++i) {
    if (section_.words[i].HasNoOwnGlyph()) continue;
    if (i > line.begin_word && IsElastic(i)) {
      gaps.push_back(i);
      sizes += LetterSizeBefore(i);
    } else {
      end += text_.GetWordWidth(section_, i, /*with_justification=*/false);
    }
  }
  const bool may_stretch = FillsLines() && !is_last;
  if (may_stretch && HasMostlyIdeographs(line.begin_word, text_end)) {
    const float rest = LineRoom() - end - on_page.blank_width * sizes;
    if (rest >= 0 && rest <= kWidestBlank * LetterSizeBefore(text_end)) {
      const float share = SpreadLetters(line.begin_word, text_end, rest);
      for (const int i : gaps) {
        const float width = text_.GetWordWidth(section_, i, /*with_justification=*/false);
        SetJustifySpace(i, on_page.blank_width * LetterSizeBefore(i) - width + share);
      }
      return LineRoom();
    }
  }
  if (gaps.empty()) return end;
  float blank = std::max((LineRoom() - end) / sizes, on_page.least_blank_width);
  const bool stretches = may_stretch && blank <= kWidestBlank;
  if (!stretches) blank = std::min(blank, on_page.blank_width);
  for (const int i : gaps) {
    const float width = text_.GetWordWidth(section_, i, /*with_justification=*/false);
    SetJustifySpace(i, blank * LetterSizeBefore(i) - width);
  }
  return end + blank * sizes;
}

// ---- Gaps before amounts and columns ----

bool CTypeset::IsGap(int index) const {
  const CJXQPVT_WordInfo& word = section_.words[index];
  return !WasJustified() && word.character == u' ' && word.props && word.props->on_page.IsGap();
}

float CTypeset::BeginOfGaps() const {
  const bool is_part_of_row = !section_.line_props.empty() && section_.line_props[0].gaps_begin >= 0;
  return is_part_of_row ? section_.line_props[0].gaps_begin : FirstIndent();
}

// Where blanks lead to a gap, they are part of it. Returns the gap if they begin there, else -1.
int CTypeset::GapBehindBlanks(int first) const {
  if (first > 0 && section_.words[first - 1].character == u' ') return -1;
  int last = first;
  while (last < section_.WordCount() && section_.words[last].character == u' ') ++last;
  return last > first && IsGap(last - 1) ? last - 1 : -1;
}

// The last blank gets what the others leave. They stay as they are on the page while there is room, else they
// are as wide as in any text.
void CTypeset::SetGapWidth(int first, int gap, float width) {
  constexpr float kRounded = 0.01f;
  const auto page_width_of = [&](int i) {
    return text_.GetWordWidth(section_, i, /*with_justification=*/false);
  };
  float page_width = 0;
  for (int i = first; i < gap; ++i) page_width += page_width_of(i);
  const bool has_room = page_width < width + kRounded;
  const float most = width / static_cast<float>(gap - first + 1);
  for (int i = first; i < gap; ++i) {
    const float usual_width = page_width_of(i) - section_.words[i].props->extra_advance;
    const float given = has_room ? page_width_of(i) : std::min(usual_width, most);
    SetJustifySpace(i, given - page_width_of(i));
    width -= given;
  }
  CJXQPVT_WordProps props = *section_.words[gap].props;
  props.extra_advance += width - page_width_of(gap);
  section_.words[gap].props = text_.Share(props);
}

int CTypeset::FindLastGap() const {
  int last = section_.WordCount() - 1;
  while (last >= 0 && !IsGap(last)) --last;
  return last;
}

int CTypeset::FindAmount() const {
  constexpr int kLongest = 12;  // with its currency
  const int count = section_.WordCount(), gap = FindLastGap();
  const auto is_letter = [](const CJXQPVT_WordInfo& word) {
    return base::MajorClassOf(word.character) == base::MajorClass::Letter;
  };
  const bool is_amount = gap >= 0 && count - gap - 1 <= kLongest &&
                         (section_.words[gap].props->on_page.next_end > 0 ||
                          std::none_of(section_.words.begin() + gap, section_.words.end(), is_letter));
  if (!is_amount) return count;
  int first_blank = gap;
  while (first_blank > 0 && section_.words[first_blank - 1].character == u' ') --first_blank;
  return first_blank;
}

// Prices may be smaller than the names of their goods, and then stand closer to them. Dots begin right behind
// the text, or behind the blank that the page has there.
float CTypeset::LeastGap(int gap) const {
  constexpr float kLeast = 0.5f;  // in font sizes
  const auto is_dot = [](const CJXQPVT_WordInfo& word) {
    return word.props && word.props->HasStyle(pdf::word_style::kLeader) && !word.IsHidden();
  };
  if (std::any_of(section_.words.begin() + gap, section_.words.end(), is_dot)) {
    const CJXQPVT_WordProps& blank = *section_.words[gap].props;
    return blank.char_code == pdf::kNoCharCode
               ? 0
               : text_.GetWordWidth(section_, gap, /*with_justification=*/false) - blank.extra_advance;
  }
  const float size = section_.words[gap].props->font_size;
  const bool has_next = gap + 1 < section_.WordCount() && section_.words[gap + 1].props;
  return kLeast * (has_next ? std::min(size, section_.words[gap + 1].props->font_size) : size);
}

// Before the text falls into lines, so that amounts stay in theirs while there is room. Columns keep their
// place, unless an amount follows or stands there.
void CTypeset::CloseGaps() {
  const int last_gap = FindLastGap();
  if (last_gap < 0) return;
  const bool keeps_columns =
      section_.words[last_gap].props->on_page.next_begin > 0 && FindAmount() == section_.WordCount();
  float pen = FirstIndent() - BeginOfGaps();
  for (int i = 0; i <= last_gap; ++i) {
    const int gap = GapBehindBlanks(i);
    if (gap < 0) {
      pen += text_.GetWordWidth(section_, i);
      continue;
    }
    const float next_begin = section_.words[gap].props->on_page.next_begin;
    const float column = keeps_columns && next_begin > 0 ? next_begin - pen : 0;
    const float width = std::max(LeastGap(gap), column);
    SetGapWidth(i, gap, width);
    pen += width;
    i = gap;
  }
}

// Brings amounts to where they ended on the page, and columns to where they began. A text that has outgrown
// its gap moves the next ones on as far as it must, and where the line ends, those before it back.
void CTypeset::OpenGaps() {
  if (FindLastGap() < 0) return;
  struct Cell {
    int first_blank, gap;
    float width = 0, begin = 0;
  };
  const float start = BeginOfGaps();
  for (CJXQPVT_LineInfo& line : section_.lines) {
    std::vector<Cell> cells;
    float pen = line.width;
    for (int i = line.begin_word; i <= section_.TextEndOf(line); ++i) {
      const float width = text_.GetWordWidth(section_, i);
      pen -= width;
      if (const int gap = GapBehindBlanks(i); gap >= 0) {
        cells.push_back({i, gap});
      } else if (!cells.empty() && i > cells.back().gap) {
        cells.back().width += width;
      }
    }
    if (cells.empty()) continue;
    for (int i = line.begin_word; i < cells[0].first_blank; ++i) pen += text_.GetWordWidth(section_, i);

    float end = pen, last = std::max(PlateWidth(), line.width);
    for (Cell& cell : cells) {
      const pdf::WordOnPage& gap = section_.words[cell.gap].props->on_page;
      const float place = gap.next_begin > 0 ? start + gap.next_begin : start + gap.next_end - cell.width;
      cell.begin = std::max(place, end + LeastGap(cell.gap));
      end = cell.begin + cell.width;
      if (&cell == &cells.back() && gap.next_end > 0) last = std::max(start + gap.next_end, line.width);
    }
    for (Cell& cell : cells | std::views::reverse) {
      cell.begin = std::min(cell.begin, last - cell.width);
      last = cell.begin - LeastGap(cell.gap);
    }
    for (const Cell& cell : cells) {
      SetGapWidth(cell.first_blank, cell.gap, cell.begin - pen);
      pen = cell.begin + cell.width;
    }
    line.width = pen;
  }
}

bool CJXQPDF_VariableText::JustifySection(TextAlignment alignment, int index) {
  CSection* const section = SectionAt(index);
  if (!section) return false;
  if (section->info.sec_props) section->info.sec_props->alignment = alignment;
  CTypeset(*this, index).SetLines(/*justify=*/true);
  return true;
}
