/*
 * Tells, for two neighbouring rows of which one has a single cell, whether that cell is a text of
 * its own or belongs to the text in the other row. The constructor measures the least step between
 * rows that both have several cells, and StandForThemselves holds the pair's own step against it.
 * Pairs that are far enough apart are then judged by the first word of the lower line: whether it
 * would have fitted on the upper line, and whether its capital means anything in that column.
 */
#include "layout/processors/column_tables/lone_texts.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

std::vector<MeasuredWord> FindWords(const CJXQDFLR_StructureElement& line) {
  ElementList content = GetContentElementsDeep(line);
  std::ranges::stable_sort(content, ElementLeftLess);
  return MeasuredWords(MeasuredChars(content), BoxOf(line).Height());
}

bool BeginsLarge(const MeasuredWord& word) {
  return GetCharClass(word.first.code_point) == base::CharClass::UpperLetter;
}

// Uses the vertical offset of the first text whose matrix neither turns nor slants it. A line
// without such a text falls back to the bottom of its box.
float BaselineOf(const CJXQDFLR_StructureElement& line) {
  for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(line)) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) continue;
    const CJXQ_Matrix matrix = text->GetMatrix();
    if (matrix.b == 0 && matrix.c == 0) return matrix.f;
  }
  return BoxOf(line).bottom;
}

float StepBetween(const CJXQDFLR_StructureElement& upper, const CJXQDFLR_StructureElement& lower) {
  return BaselineOf(upper) - BaselineOf(lower);
}

}  // namespace

// Measures from the last line of the upper cell to the first line of the lower one in the same
// column. Where no such pair exists the step keeps its huge starting value, and StandForThemselves
// then refuses every pair.
LoneTexts::LoneTexts(const TableRows& rows) : rows_(rows) {
  for (size_t i = 1; i < rows.size(); ++i) {
    if (rows[i - 1].cells.size() < 2 || rows[i].cells.size() < 2) continue;
    for (const auto& [column, cell] : rows[i].cells) {
      const auto above = rows[i - 1].cells.find(column);
      if (above != rows[i - 1].cells.end())
        row_step_ = std::min(row_step_, StepBetween(*above->second.back(), *cell.front()));
    }
  }
}

// The first word is passed over, since a capital there says nothing about the rest. The test for
// empty lines must come first, as begin() + 1 needs a word to step over.
bool LoneTexts::HasCapitalsWithinLines(int column) const {
  return std::ranges::any_of(rows_, [&](const TableRow& row) {
    const auto cell = row.cells.find(column);
    return cell != row.cells.end() && std::ranges::any_of(cell->second, [](const auto* line) {
             const std::vector<MeasuredWord> words = FindWords(*line);
             return !words.empty() && std::any_of(words.begin() + 1, words.end(), BeginsLarge);
           });
  });
}

bool LoneTexts::StandForThemselves(const TableRow& upper, const TableRow& lower) const {
  constexpr float kBlank = 0.25f, kSameStep = 0.9f;
  // Exactly one of the two rows must have a single cell; two single ones are refused just as two
  // full ones are.
  if ((upper.cells.size() == 1) == (lower.cells.size() == 1)) return false;
  const int column = (upper.cells.size() == 1 ? upper : lower).cells.begin()->first;
  const auto above = upper.cells.find(column), below = lower.cells.find(column);
  if (above == upper.cells.end() || below == lower.cells.end()) return false;
  const CJXQDFLR_StructureElement &line = *above->second.back(), &next = *below->second.front();
  // Lines of one text are closer than rows are.
  if (StepBetween(line, next) < kSameStep * row_step_) return false;

  const std::vector<MeasuredWord> words = FindWords(next);
  if (words.empty()) return false;
  CJXQDFLR_FloatRange room;
  for (const TableRow& row : rows_) {
    const auto cell = row.cells.find(column);
    if (cell != row.cells.end()) room.Union(BoxOf(cell->second).Horizontal());
  }
  const CJXQDFLR_Rect box = BoxOf(line);
  const bool has_room = box.Width() + kBlank * box.Height() + words.front().box.Width() <= room.Length();
  // Without room, a capital still marks a beginning, but only in a column that has no capitals
  // inside its lines, as names or titles would bring.
  return has_room || (BeginsLarge(words.front()) && !HasCapitalsWithinLines(column));
}

}  // namespace layout
