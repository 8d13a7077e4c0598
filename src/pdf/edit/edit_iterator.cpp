/*
 * Turns positions between the coordinates of the variable text and those of the edit engine. The
 * getters fetch a record from text_ and move it into edit coordinates. The setters take a copy,
 * move it back and hand it on, so a record that was read can be changed and set again without a
 * shift. Where the text has no record, the empty result passes through.
 */
#include "pdf/edit/edit_iterator.h"

#include "pdf/edit/edit.h"

namespace {

template <class Record>
void MoveRecordTo(Record& record, CJXQ_PointF point) {
  record.x = point.x;
  record.y = point.y;
}

}  // namespace

CJXQ_Edit_Iterator::CJXQ_Edit_Iterator(CJXQ_Edit& edit)
    : edit_(edit), text_(edit.GetVariableText().GetIterator()) {}

std::optional<CJXQPVT_Word> CJXQ_Edit_Iterator::GetWord() const {
  std::optional<CJXQPVT_Word> word = text_.GetWord();
  if (word) MoveRecordTo(*word, edit_.TextToEditPoint({word->x, word->y}));
  return word;
}

std::optional<CJXQPVT_Line> CJXQ_Edit_Iterator::GetLine() const {
  std::optional<CJXQPVT_Line> line = text_.GetLine();
  if (line) MoveRecordTo(*line, edit_.TextToEditPoint({line->x, line->y}));
  return line;
}

std::optional<CJXQPVT_Section> CJXQ_Edit_Iterator::GetSection() const {
  std::optional<CJXQPVT_Section> section = text_.GetSection();
  if (section) section->rect = edit_.TextToEditRect(section->rect);
  return section;
}

// The iterator of the text changes a word's properties and its position by calls of their own.
bool CJXQ_Edit_Iterator::SetWord(CJXQPVT_Word word) {
  MoveRecordTo(word, edit_.EditToTextPoint({word.x, word.y}));
  return text_.SetWord(word) && text_.SetWordY(word);
}

bool CJXQ_Edit_Iterator::SetLine(CJXQPVT_Line line) {
  MoveRecordTo(line, edit_.EditToTextPoint({line.x, line.y}));
  return text_.SetLineY(line);
}

bool CJXQ_Edit_Iterator::SetSection(CJXQPVT_Section section) {
  // A section's rectangle only has to be shifted here, so the edit's origin in text coordinates
  // serves as the offset and the size stays.
  const CJXQ_PointF origin = edit_.EditToTextPoint({});
  section.rect.Translate(origin.x, origin.y);
  return text_.SetSection(section) && text_.SetSectionRect(section);
}
