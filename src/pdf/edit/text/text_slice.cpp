// Pieces of text taken out and put in, and text as plain characters.

#include "pdf/edit/text_slice.h"

#include <algorithm>

#include "pdf/edit/text/text_breaks.h"
#include "pdf/edit/text/variable_text.h"

using Place = CJXQPVT_WordPlace;

namespace {

constexpr char16_t kInsertedHyphen = 0xFFFE;  // stands where typesetting has cut a word

// Half-open: end is the index behind the last word, so equal values are an empty span.
struct WordSpan {
  int first, end;
};

// The words of a section that lie in a range.
WordSpan WordsIn(const CSection& section, int index, const Place& begin, const Place& end) {
  // A place names the word before its gap, so begin.word 2 and end.word 5 give words 3 to 5, as
  // {3, 6}. Sections between the two ends give all their words, and a range that runs backwards
  // within a section gives an empty span.
  const int first = std::clamp(index == begin.section ? begin.word + 1 : 0, 0, section.WordCount());
  const int last = index == end.section ? end.word + 1 : section.WordCount();
  return {first, std::clamp(last, first, section.WordCount())};
}

}  // namespace

Place pdf::TextSlice::EndFrom(const Place& begin) const {
  if (paragraphs.empty()) return begin;
  const int last = static_cast<int>(paragraphs.size()) - 1;
  const int count = static_cast<int>(paragraphs.back().words.size());
  // From {0, 0, 4}, a single paragraph of 3 words ends at word 7. With a second one of 2 words the
  // end is {1, 0, 1}, as that one has a section of its own.
  return last == 0 ? Place{begin.section, begin.line, begin.word + count}
                   : Place{begin.section + last, 0, count - 1};
}

int pdf::TextSlice::GetLength() const {
  // Each paragraph end counts as one, while GetText writes two units for it: paragraphs of 3 and 2
  // words have length 6.
  int length = std::max(static_cast<int>(paragraphs.size()) - 1, 0);
  for (const Paragraph& paragraph : paragraphs) length += static_cast<int>(paragraph.words.size());
  return length;
}

bool pdf::TextSlice::HasSameText(const TextSlice& other) const {
  return std::ranges::equal(paragraphs, other.paragraphs, [](const Paragraph& a, const Paragraph& b) {
    // Compares characters only; fonts, properties and looks may differ.
    return std::ranges::equal(a.words, b.words, {}, &CJXQPVT_WordInfo::character,
                              &CJXQPVT_WordInfo::character);
  });
}

pdf::TextSlice CJXQPDF_VariableText::CopyText(const CJXQPVT_WordRange& range) const {
  // A later line's head has word -1, which WordsIn would take for the start of the section.
  const Place begin = AdjustLineHeader(range.begin, true), end = AdjustLineHeader(range.end, true);
  pdf::TextSlice slice;
  for (int i = std::max(begin.section, 0); i <= std::min(end.section, GetSectionCount() - 1); ++i) {
    const CSection& section = *sections_[i];
    const auto [first, last] = WordsIn(section, i, begin, end);
    slice.paragraphs.push_back({.words = {section.words.begin() + first, section.words.begin() + last}});
    // The first paragraph joins the section where PutText puts it and needs no look; the others
    // become sections and do.
    if (slice.paragraphs.size() > 1) slice.paragraphs.back().look = GetSectionLook(i);
  }
  return slice;
}

pdf::TextSlice CJXQPDF_VariableText::TakeText(const CJXQPVT_WordRange& range) {
  pdf::TextSlice slice = CopyText(range);
  DeleteWords(range);
  return slice;
}

Place CJXQPDF_VariableText::PutText(const Place& place, const pdf::TextSlice& slice) {
  const Place at = AdjustLineHeader(place, true);
  CSection* const first = SectionAt(at.section);
  if (!first || slice.IsEmpty()) return place;
  if (slice.paragraphs.size() == 1) return first->Insert(at, slice.paragraphs[0].words);

  // Several paragraphs split the section. With 10 words, at.word 3 and paragraphs of 2 and 3
  // words, 4 words are kept and 6 go to rest; the first section then has 4 + 2 words and the new
  // one 3 + 6.
  const int kept = std::clamp(at.word + 1, 0, first->WordCount());
  std::vector<CJXQPVT_WordInfo> rest(std::make_move_iterator(first->words.begin() + kept),
                                     std::make_move_iterator(first->words.end()));
  // Takes out the emptied words that the move has left behind.
  first->Erase(kept - 1, first->WordCount() - 1);
  first->Insert({at.section, at.line, kept - 1}, slice.paragraphs[0].words);

  for (size_t i = 1; i < slice.paragraphs.size(); ++i) {
    const int index = at.section + static_cast<int>(i);
    AddSection(index, slice.paragraphs[i].look.info);
    sections_[index]->line_props = slice.paragraphs[i].look.line_props;
    sections_[index]->Insert({index, 0, -1}, slice.paragraphs[i].words);
  }
  // Worked out before rest goes in, as that Insert returns the place behind rest, and the caller
  // gets the one between the new text and the old.
  const Place end = slice.EndFrom(at);
  sections_[end.section]->Insert(end, std::move(rest));
  return end;
}

pdf::SectionLook CJXQPDF_VariableText::GetSectionLook(int index) const {
  const CSection* const section = SectionAt(index);
  return section ? pdf::SectionLook{section->info, section->line_props} : pdf::SectionLook{};
}

void CJXQPDF_VariableText::SetSectionLook(int index, const pdf::SectionLook& look) {
  CSection* const section = SectionAt(index);
  if (!section) return;
  section->info = look.info;
  section->line_props = look.line_props;
  section->MarkChanged();
}

pdf::TypesetState CJXQPDF_VariableText::GetTypesetState() const {
  pdf::TypesetState state;
  for (const auto& section : sections_) {
    std::vector<pdf::TypesetState::Run> runs;
    for (const CJXQPVT_WordInfo& word : section->words) {
      const float offset = word.BaselineOffset();
      // Equal neighbours share a run: offsets 0, 0, 3, 0 give runs of 2, 1 and 1 words.
      if (runs.empty() || runs.back().baseline_offset != offset) runs.push_back({offset, 0});
      ++runs.back().word_count;
    }
    state.sections.push_back({.runs = std::move(runs), .line_props = section->line_props});
    // A lone blank may have the height of text that was there before, so its line's height is kept
    // too. The check also ensures that lines[0] exists.
    if (!section->HasLoneBlank()) continue;
    state.sections.back().blank_ascent = section->lines[0].ascent;
    state.sections.back().blank_descent = section->lines[0].descent;
  }
  return state;
}

bool CJXQPDF_VariableText::SetTypesetState(const pdf::TypesetState& state) {
  const pdf::TypesetState present = GetTypesetState();
  const auto count_words = [](const pdf::TypesetState::Section& section) {
    int count = 0;
    for (const pdf::TypesetState::Run& run : section.runs) count += run.word_count;
    return count;
  };
  // The runs are walked by their word counts below, so each section must have as many words as in
  // state; how they fall into runs may differ. False also means that there was nothing to change.
  if (present == state ||
      !std::ranges::equal(present.sections, state.sections, {}, count_words, count_words)) {
    return false;
  }
  for (size_t i = 0; i < sections_.size(); ++i) {
    if (present.sections[i] == state.sections[i]) continue;
    CSection& section = *sections_[i];
    auto word = section.words.begin();
    for (const pdf::TypesetState::Run& run : state.sections[i].runs) {
      for (const auto end = word + run.word_count; word != end; ++word) {
        // Set on each word, even where the offset is right already, as the mark tells that the
        // offset holds.
        word->laid_out.line = CJXQPVT_WordInfo::kPutBack;
        if (word->BaselineOffset() == run.baseline_offset) continue;
        // A copy, as other words may share these properties.
        CJXQPVT_WordProps props = word->props ? *word->props : CJXQPVT_WordProps{};
        props.baseline_offset = run.baseline_offset;
        word->props = Share(props);
      }
    }
    section.line_props = state.sections[i].line_props;
    if (section.HasLoneBlank()) {
      section.lines[0].ascent = state.sections[i].blank_ascent;
      section.lines[0].descent = state.sections[i].blank_descent;
    }
    section.MarkChanged();
  }
  return true;
}

std::u16string CJXQPDF_VariableText::GetText(const CJXQPVT_WordRange& range, bool line_end_hyphens) const {
  const Place begin = AdjustLineHeader(range.begin, true), end = AdjustLineHeader(range.end, true);
  const Place text_end = GetEndWordPlace();
  std::u16string text;
  for (int i = std::max(begin.section, 0); i <= std::min(end.section, GetSectionCount() - 1); ++i) {
    if (i > begin.section) text += pdf::kParagraphEnd;
    const CSection& section = *sections_[i];
    const auto [first, last] = WordsIn(section, i, begin, end);
    for (int word = first; word < last; ++word) {
      const char16_t unit = section.words[word].character;
      if (section.words[word].IsHidden()) continue;
      // A hyphen at a line's end is left out, so "well-" and "known" on two lines give
      // "wellknown". The end of the range within the section counts as a line's end too, but a
      // hyphen that is the last word of the whole text stays.
      if (!line_end_hyphens && (unit == u'-' || unit == kInsertedHyphen)) {
        const bool ends_text = i == text_end.section && word == text_end.word;
        const int line = section.LineOfWord(word);
        const bool ends_line = word + 1 == last || (line >= 0 && section.lines[line].end_word == word);
        if (ends_line && !ends_text) continue;
      }
      text += unit;
    }
  }
  return text;
}

bool CJXQPDF_VariableText::HidesWord(const Place& place) const {
  const CSection* const section = SectionAt(place.section);
  const CJXQPVT_WordInfo* const word = section ? section->WordAt(place.word) : nullptr;
  return word && word->IsHidden();
}

char16_t CJXQPDF_VariableText::GetCharacter(const Place& place) const {
  const CSection* const section = SectionAt(place.section);
  const CJXQPVT_WordInfo* const word = section ? section->WordAt(place.word) : nullptr;
  // This is a single unit, so half of a surrogate pair comes back as such; 0 stands for no word,
  // as at a line's head.
  return word ? word->character : 0;
}
