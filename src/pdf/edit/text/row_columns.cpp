// Rows with several texts beside each other, of which one has outgrown its column: it wraps there, and the
// others stay where they are.

#include <algorithm>
#include <limits>
#include <utility>

#include "base/text/unicode_classes.h"
#include "pdf/edit/text/row_text.h"
#include "pdf/edit/text/typesetting.h"
#include "pdf/edit/text/variable_text.h"

// Where they stand on the page, and how wide they are now.
std::vector<CTypeset::RowText> CTypeset::FindRowTexts() const {
  using base::MajorClass;
  using pdf::word_style::kListLabel;
  std::vector<RowText> texts = {{.left = FirstIndent()}};
  float word_width = 0;
  bool has_letters = false;
  const auto finish = [&](int end) {
    RowText& text = texts.back();
    text.end = end;
    if (!has_letters) text.widest_word = text.width;  // the parts of a number stay together
    if (text.keeps_end) text.left = text.right - text.width;
    text.right = text.left + text.width;
    has_letters = false;
    word_width = 0;
  };
  float blanks = 0;
  for (int i = 0; i < section_.WordCount(); ++i) {
    const CJXQPVT_WordInfo& word = section_.words[i];
    if (const int gap = GapBehindBlanks(i); gap >= 0) {
      finish(gap + 1);
      const pdf::WordOnPage& on_page = section_.words[gap].props->on_page;
      const bool keeps_end = on_page.next_end > 0;
      const float place = BeginOfGaps() + (keeps_end ? on_page.next_end : on_page.next_begin);
      texts.push_back({.begin = gap + 1, .left = place, .right = place, .keeps_end = keeps_end});
      blanks = 0;
      i = gap;
      continue;
    }
    if (word.HasNoOwnGlyph()) continue;
    const float width = text_.GetWordWidth(section_, i);
    if (word.character == u' ') {
      blanks += width;
      word_width = 0;
      continue;
    }
    RowText& text = texts.back();
    has_letters |= base::MajorClassOf(section_.CodePointAt(i)) == MajorClass::Letter;
    text.is_typed |= word.props && word.props->on_page.glyph == 0 && !word.props->HasStyle(kListLabel);
    text.width += std::exchange(blanks, 0) + width;
    word_width += width;
    text.widest_word = std::max(text.widest_word, word_width);
  }
  finish(section_.WordCount());
  return texts;
}

// Whether a text that has outgrown its room by a little can go on in its line: what it moves on stands in
// line with no other rows, and the line has room.
bool CTypeset::CanMoveOthers(const std::vector<RowText>& texts, size_t grown) const {
  constexpr float kLittle = 3;  // in font sizes
  if (texts[grown].keeps_end) return false;
  float end = texts[grown].right;
  for (size_t i = grown + 1; i < texts.size(); ++i) {
    const RowText& text = texts[i];
    const int gap = text.begin - 1;
    const CJXQPVT_WordProps& props = *section_.words[gap].props;
    const float distance = end + LeastGap(gap) - text.left;
    if (distance <= 0) return true;
    if (!props.on_page.is_before_lone_text || distance > kLittle * props.font_size) return false;
    end = text.right + distance;
  }
  return end <= LineRoom();
}

std::vector<CTypeset::RowText> CTypeset::FindRowColumns() const {
  constexpr float kRounded = 0.1f;
  // More text would make a tall narrow column, which pushes everything below it far down.
  constexpr float kMostFullLines = 3, kNarrow = 12;  // the latter in font sizes
  // Numbers to choose from stand closer, and make room for what is typed between them.
  constexpr float kLeastRoom = 5;  // in font sizes
  const bool was_one_line = SecProps() && SecProps()->inner_spacing && !section_.line_props.empty();
  const bool starts_left =
      Alignment() != pdf::TextAlignment::Centre && Alignment() != pdf::TextAlignment::Right;
  const auto is_leader = [](const CJXQPVT_WordInfo& word) {
    return word.props && word.props->HasStyle(pdf::word_style::kLeader);
  };
  if (!was_one_line || !starts_left || !text_.auto_return_ || section_.info.has_right_to_left ||
      !text_.rooms_for_pictures_.empty() || FindLastGap() < 0 ||
      std::ranges::any_of(section_.words, is_leader))
    return {};
  std::vector<RowText> texts = FindRowTexts();
  // The price behind a text goes on with its last words.
  if (texts.size() < 2 || (texts.size() == 2 && FindAmount() < section_.WordCount())) return {};
  std::vector<RowText> columns = texts;
  float least_width = texts[0].left;
  for (const RowText& text : texts)
    least_width += text.width + (text.begin > 0 ? LeastGap(text.begin - 1) : 0);
  bool wraps = false;
  for (size_t i = 0; i < texts.size(); ++i) {
    const RowText& text = texts[i];
    const bool is_last = i + 1 == texts.size();
    const float least = text.keeps_end && i > 0 ? texts[i - 1].right + LeastGap(text.begin - 1) : text.left;
    const float most = text.keeps_end ? text.right
                       : is_last      ? LineRoom()
                                      : texts[i + 1].left - LeastGap(text.end - 1);
    RowText& column = columns[i];
    if (text.is_typed && (text.left < least - kRounded || text.right > most + kRounded)) {
      // Before a text that ends the row, the others move back while there is room.
      if (is_last && text.keeps_end && least_width <= LineRoom()) return {};
      const float room = most - least;
      const float size = section_.words[text.begin].props->font_size;
      const bool is_too_full = room < kNarrow * size && text.width > kMostFullLines * room;
      if (room < kLeastRoom * size || text.widest_word > room || is_too_full) return {};
      wraps |= (!is_last || text.keeps_end) && !CanMoveOthers(texts, i);
      column.left = least;
      column.right = most;
    } else {  // one line, whatever the rounding
      column.keeps_end = false;
      column.right = std::numeric_limits<float>::max();
    }
  }
  for (int i = 0; i < std::min(FindTextOfItem(), texts[0].end); ++i)
    columns[0].hang += text_.GetWordWidth(section_, i);
  // At the foot of the page there is no room for another line, even if it draws closer.
  constexpr float kTwoLines = 1.5f;  // in font sizes
  const bool has_room =
      section_.rect.top + kTwoLines * section_.words[texts[0].begin].props->font_size < text_.depth_;
  return wraps && has_room ? columns : std::vector<RowText>();
}

// The blanks between texts that stand on one line may be underlined, to write on.
void CTypeset::OpenColumnGaps() {
  for (int k = 0; k + 1 < section_.LineCount(); ++k) {
    const CJXQPVT_LineInfo &line = section_.lines[k], &next = section_.lines[k + 1];
    const int first_blank = section_.TextEndOf(line) + 1;
    const bool is_one_line = section_.IsAtTop(k) && next.is_beside && first_blank <= line.end_word;
    if (is_one_line && *next.column > line.width)
      SetGapWidth(first_blank, line.end_word, *next.column - line.width);
  }
}

// ---- Lines beside each other ----

int CSection::LowestLine() const {
  if (!HasColumns()) return LastLine();
  return static_cast<int>(std::ranges::max_element(lines, {}, &CJXQPVT_LineInfo::y) - lines.begin());
}

int CSection::CountRows() const {
  int most = 0, count = 0;
  for (const CJXQPVT_LineInfo& line : lines) most = std::max(most, count = line.is_beside ? 1 : count + 1);
  return most;
}

int CJXQPDF_VariableText::CountRows() const {
  int count = 0;
  for (const auto& section : sections_) count += std::max(section->CountRows(), 1);
  return count;
}

int CSection::FindLine(CJXQ_PointF inner) const {
  int found = 0;
  for (int i = 1; i < LineCount(); ++i)
    if (lines[i].is_beside && lines[i].x <= inner.x) found = i;
  while (!IsAtBottom(found) && inner.y > lines[found].y - lines[found].descent) ++found;
  return found;
}
