/*
 * Steps from gap to gap through a paragraph, finds the lines of its words, and changes the text. A
 * place names the word before a gap, and word -1 is the head of its line. Insert shifts the ranges
 * of the lines and Erase does not; both clear typeset_at, as the lines are exact again only after
 * the next typesetting. GetDisplayOrder reads the layout that UpdateReadingOrder has filled.
 */
#include "pdf/edit/text/section.h"

#include <iterator>

#include "base/text/unicode_classes.h"

char32_t CSection::CodePointAt(int index) const {
  const CJXQPVT_WordInfo* const word = WordAt(index);
  if (!word) return 0;
  const char16_t unit = word->character;
  if (!base::IsSurrogate(unit)) [[likely]]
    return unit;
  const CJXQPVT_WordInfo* const next = WordAt(index + 1);
  if (base::IsHighSurrogate(unit) && next && base::IsLowSurrogate(next->character)) {
    return base::CombineSurrogates(unit, next->character);
  }
  // A low half behind its high half gives 0, so a pair counts once; a lone half comes back as it
  // is.
  return IsSecondHalf(index) ? 0 : unit;
}

bool CSection::IsLineEndHyphen(int index) const {
  const CJXQPVT_WordInfo* const word = WordAt(index);
  return word && word->props && word->props->HasStyle(pdf::word_style::kLineEndHyphen) &&
         base::MajorClassOf(CodePointAt(index + 1)) == base::MajorClass::Letter;
}

int CSection::LineOfWord(int word) const {
  // The search needs end_word to rise from line to line. An empty line spans -1 to -1, so without
  // the check of word >= 0 it would seem to hold word -1.
  const auto line = std::ranges::lower_bound(lines, word, {}, &CJXQPVT_LineInfo::end_word);
  return line != lines.end() && word >= 0 && line->Contains(word) ? static_cast<int>(line - lines.begin())
                                                                  : -1;
}

CJXQPVT_WordPlace CSection::NextPlace(const CJXQPVT_WordPlace& place, bool skip_clusters) const {
  const int section = place.section;
  if (place.line < 0) return {section, 0, -1};
  if (lines.empty()) return {section, place.line, std::min(place.word + 1, WordCount() - 1)};
  const CJXQPVT_LineInfo* const line = LineAt(place.line);
  if (!line) return EndPlace(section);

  // With lines of words 0 to 4 and 5 to 9, word 4 leads to the head of the second line, word -1,
  // and from there max(0, 5) gives word 5.
  if (place.word >= line->end_word) {
    return place.line + 1 < LineCount() ? CJXQPVT_WordPlace{section, place.line + 1, -1} : place;
  }
  int word = std::max(place.word + 1, line->begin_word);
  while (skip_clusters && word < line->end_word && StaysWithPrevious(word + 1)) ++word;
  return {section, place.line, word};
}

CJXQPVT_WordPlace CSection::PreviousPlace(const CJXQPVT_WordPlace& place, bool skip_clusters) const {
  const int section = place.section;
  if (place.line < 0) return {section, 0, -1};
  const CJXQPVT_LineInfo* const line = LineAt(place.line);
  if (!line) return EndPlace(section);

  if (place.word < line->begin_word) {
    if (place.line == 0) return place;
    return {section, place.line - 1, lines[place.line - 1].end_word};
  }
  int word = place.word;
  while (skip_clusters && word > line->begin_word && StaysWithPrevious(word)) --word;
  // The first word of a line leads to the line's head; only the step after that reaches the line
  // above.
  return {section, place.line, word <= line->begin_word ? -1 : std::min(word - 1, line->end_word)};
}

int CSection::TextEndOf(const CJXQPVT_LineInfo& line) const {
  int end = line.end_word;
  while (end > line.begin_word && words[end].character == u' ') --end;
  return end;
}

void CSection::GetDisplayOrder(const CJXQPVT_LineInfo& line, std::vector<int>& order) const {
  layout.GetDisplayOrder(std::max(line.begin_word, 0), std::max(line.word_count, 0),
                         line.end_word - TextEndOf(line), order);
}

void CSection::UpdateReadingOrder() {
  layout.Clear();
  if (!info.has_right_to_left || !info.reorder_enabled) return;
  // One unit for each word, so that indices in the layout are indices in words.
  std::u16string text(words.size(), u'\0');
  std::ranges::transform(words, text.begin(), &CJXQPVT_WordInfo::character);
  layout.Reorder(text, info.direction);
}

CJXQPVT_WordPlace CSection::Insert(const CJXQPVT_WordPlace& place, std::vector<CJXQPVT_WordInfo> added) {
  // The head of a later line has word -1 too and would put the text at the section's start, so it
  // must be resolved first, as PutText does with AdjustLineHeader.
  const int first = std::clamp(place.word + 1, 0, WordCount());
  const int count = static_cast<int>(added.size());
  for (const CJXQPVT_WordInfo& word : added) {
    if (IsRightToLeftChar(word.character)) info.has_right_to_left = true;
  }
  words.insert(words.begin() + first, std::make_move_iterator(added.begin()),
               std::make_move_iterator(added.end()));

  // Until the next typesetting, places on these lines must still lead somewhere.
  for (int i = std::max(place.line, 0); i < LineCount() && count > 0; ++i) {
    CJXQPVT_LineInfo& line = lines[i];
    if (i == place.line) {
      line.word_count += count;
      if (line.begin_word < 0) line.begin_word = 0;
    } else {
      line.begin_word += count;
    }
    line.end_word += count;
  }
  MarkChanged();
  return {place.section, place.line, first + count - 1};
}

void CSection::Erase(int from, int to) {
  const int first = std::clamp(from + 1, 0, WordCount());
  const int end = std::clamp(to + 1, first, WordCount());
  words.erase(words.begin() + first, words.begin() + end);
  MarkChanged();
}

void CSection::PushDown(int line, float distance) {
  // Only this line records the push, though all below move with it.
  lines[line].pushed += distance;
  for (int k = line; k < LineCount(); ++k) {
    lines[k].y += distance;
    for (int i = std::max(lines[k].begin_word, 0); i <= lines[k].end_word; ++i) words[i].y += distance;
  }
  rect.bottom += distance;
}
