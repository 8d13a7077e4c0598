// Steps from place to place, and places as numbers.

#include <algorithm>

#include "pdf/edit/text/variable_text.h"

using Place = CJXQPVT_WordPlace;

Place CJXQPDF_VariableText::GetEndWordPlace() const {
  return IsValid() ? sections_.back()->EndPlace(GetSectionCount() - 1) : Place{};
}

// From the end of a section the step leads before the first word of the next, which is word -1. At
// the end of the text the place stays there, and a section out of range is brought to the nearer
// end of the text.
Place CJXQPDF_VariableText::GetNextWordPlace(const Place& place, bool skip_clusters) const {
  if (place.section < 0) return GetBeginWordPlace();
  const CSection* const section = SectionAt(place.section);
  if (!section) return GetEndWordPlace();
  if (place < section->EndPlace(place.section)) return section->NextPlace(place, skip_clusters);
  return place.section + 1 < GetSectionCount() ? Place{place.section + 1, 0, -1} : GetEndWordPlace();
}

// Mirrors GetNextWordPlace: from the beginning of a section it goes to the end of the one before.
Place CJXQPDF_VariableText::GetPrevWordPlace(const Place& place, bool skip_clusters) const {
  if (place.section < 0) return GetBeginWordPlace();
  const CSection* const section = SectionAt(place.section);
  if (!section) return GetEndWordPlace();
  if (place > GetSectionBeginPlace(place)) return section->PreviousPlace(place, skip_clusters);
  if (place.section == 0) return GetBeginWordPlace();
  return sections_[place.section - 1]->EndPlace(place.section - 1);
}

Place CJXQPDF_VariableText::GetLineEndPlace(const Place& place) const {
  const CSection* const section = SectionAt(place.section);
  const CJXQPVT_LineInfo* const line = section ? section->LineAt(place.line) : nullptr;
  return line ? Place{place.section, place.line, line->end_word} : place;
}

Place CJXQPDF_VariableText::GetSectionEndPlace(const Place& place) const {
  const CSection* const section = SectionAt(place.section);
  return section ? section->EndPlace(place.section) : place;
}

Place CJXQPDF_VariableText::AdjustLineHeader(const Place& place, bool prefer_previous) const {
  if (place.word >= 0 || place.line <= 0) return place;
  return prefer_previous ? GetPrevWordPlace(place) : GetNextWordPlace(place);
}

// The section is brought into range first, since the later steps look it up. The line is then
// derived anew from the word, because a new layout may have moved the word to another line.
void CJXQPDF_VariableText::UpdateWordPlace(Place& place) const {
  if (place.section < 0) place = GetBeginWordPlace();
  if (place.section >= GetSectionCount()) place = GetEndWordPlace();
  place = AdjustLineHeader(place, true);
  const CSection* const section = SectionAt(place.section);
  const int line = section ? section->LineOfWord(place.word) : -1;
  if (line >= 0) place.line = line;
}

int CJXQPDF_VariableText::WordPlaceToWordIndex(Place place) const {
  UpdateWordPlace(place);
  int index = 0;
  // A section counts one more than its words, for the place before its first. After a section of 3
  // words, word 0 of the next has index 4 + 0 + 1 = 5.
  for (int i = 0; i < std::min(place.section, GetSectionCount()); ++i) index += sections_[i]->WordCount() + 1;
  return index + place.word + 1;
}

Place CJXQPDF_VariableText::WordIndexToWordPlace(int index) const {
  int section_start = 0;
  for (int i = 0; i < GetSectionCount(); ++i) {
    const CSection& section = *sections_[i];
    // Undoes that count: for index 5, the section of 3 words is passed, and 5 - 4 - 1 gives word 0
    // of the next. A negative index ends up before the first word, one that is too large at the
    // end of the text.
    const int word = std::max(index - section_start, 0) - 1;
    if (word == section.WordCount() - 1) return section.EndPlace(i);
    if (word < section.WordCount()) return {i, std::max(section.LineOfWord(word), 0), word};
    section_start += section.WordCount() + 1;
  }
  return GetEndWordPlace();
}
