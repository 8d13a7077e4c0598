// Whole texts with all their properties, as pages are opened with them.

#include <algorithm>

#include "base/text/unicode_records.h"
#include "pdf/edit/edit.h"
#include "pdf/edit/text/text_breaks.h"

namespace {

pdf::NewWord WithShape(const CJXQPVT_Word& word, pdf::FontCharset charset) {
  return {.character = word.character == u'\t' ? u' ' : word.character,
          .charset = charset,
          .props = &word.props,
          .continues_cluster = word.continues_cluster,
          .glyph_offset_x = word.glyph_offset_x,
          .glyph_offset_y = word.glyph_offset_y,
          .shaped = word.shaped,
          .shares_previous_metrics = word.shares_previous_metrics};
}

// The direction of a text that stands on a page. In one that is mostly Hebrew or Arabic a line that begins
// with an English word runs to the left too.
CJXQPDF_Text_Layout::Paragraph DirectionOf(const std::vector<CJXQPVT_Word>& words) {
  std::vector<std::u16string> lines;
  bool ended = true;
  for (const CJXQPVT_Word& word : words) {
    if (word.place.word >= 0) return CJXQPDF_Text_Layout::Paragraph::ByFirstLetter;
    const bool ends = pdf::IsHalfBreak(word);
    if (!ends && ended) lines.emplace_back();
    if (!ends) lines.back() += word.character;
    ended = ends;
  }
  return CJXQPDF_Text_Layout::DirectionOf(lines, /*turns_brackets=*/false);
}

// Words of an edit engine know how they were read. Those of a page are only seen, from left to right.
void SortIntoReadingOrder(std::vector<const CJXQPVT_Word*>& line, CJXQPDF_Text_Layout::Paragraph direction) {
  const auto index_in_text = [](const CJXQPVT_Word* word) { return word->place.word; };
  if (std::ranges::all_of(
          line, [](int index) { return index >= 0; }, index_in_text)) {
    std::ranges::stable_sort(line, {}, index_in_text);
    return;
  }
  std::u16string text;
  for (const CJXQPVT_Word* const word : line) text += word->character;
  const std::vector<const CJXQPVT_Word*> displayed = line;
  std::ranges::transform(CJXQPDF_Text_Layout::GetReadingOrder(text, direction), line.begin(),
                         [&](int index) { return displayed[index]; });
}

}  // namespace

void CJXQ_Edit::SetRichContent(const std::vector<CJXQPVT_Word>& words,
                               const std::vector<CJXQPVT_SecProps>& sections,
                               const std::vector<CJXQPVT_LineProps>& lines,
                               std::optional<CJXQPDF_Text_Layout::Paragraph> known_direction) {
  if (!IsReady()) return;
  DeleteAll();
  text_.ClearAllLineProps();
  text_.SetRichText(true);
  text_.SetMultiLine(true);
  if (!sections.empty()) text_.SetSecProps(0, sections[0]);

  const CJXQPDF_Text_Layout::Paragraph direction = known_direction ? *known_direction : DirectionOf(words);
  Place place{0, 0, -1};
  size_t next_section = 1, next_line = 0;
  std::vector<const CJXQPVT_Word*> line;
  const auto finish_line = [&] {
    SortIntoReadingOrder(line, direction);
    std::vector<pdf::NewWord> added;
    for (const CJXQPVT_Word* const word : line) {
      added.push_back(WithShape(*word, CharsetOf(word->character, Charset::kDefault)));
    }
    place = text_.InsertWords(place, added);
    line.clear();
  };
  for (size_t i = 0; i < words.size(); ++i) {
    const CJXQPVT_Word& word = words[i];
    if (pdf::IsBreakAt(words, i, pdf::kLineEnd)) {
      finish_line();
      if (next_line < lines.size()) text_.AddLineProps({place.section, 0, -1}, lines[next_line++]);
      ++i;
    } else if (pdf::IsBreakAt(words, i, pdf::kParagraphEnd)) {
      finish_line();
      if (next_section < sections.size()) {
        place = text_.InsertSection(place, {.section = &sections[next_section++], .words = &word.props});
      }
      ++i;
    } else {
      if (!line.empty() && line.back()->place.line != word.place.line) finish_line();
      line.push_back(&word);
    }
  }
  finish_line();
  text_.SetReorderAll(true, direction);
  MoveCaretTo(place);
  Collapse();
  Paint();
  Report(&IJXQ_Edit_OprNotify::OnSetText, caret_, old_caret_);
}

void CJXQ_Edit::AppendRichWords(const std::vector<CJXQPVT_Word>& words, const CJXQPVT_SecProps& section,
                                const CJXQPVT_LineProps& line, bool replace_all, bool paint) {
  if (!IsReady()) return;
  if (replace_all) {
    DeleteAll();
    text_.SetRichText(true);
    text_.SetMultiLine(true);
    text_.ClearAllLineProps();
  }
  undo_.Reset();
  const Place end = text_.GetSectionEndPlace({0, 0, -1});
  text_.SetSecProps(end.section, section);
  text_.AddLineProps(end, line);
  std::vector<pdf::NewWord> added;
  for (const CJXQPVT_Word& word : words) {
    added.push_back({.character = word.character,
                     .charset = CharsetOf(word.character, Charset::kDefault),
                     .props = &word.props});
  }
  text_.InsertWords(end, added);
  if (!paint) return;
  Paint();
  Report(&IJXQ_Edit_OprNotify::OnSetText, caret_, old_caret_);
}
