#pragma once

// Fields that a form has as ink, to be filled in by hand: empty cells, lines to write on, blanks that the
// text announces, boxes to tick. Each is marked with its kind and, where it is known, its place and the
// height of a line of text in it.
//
// Functions that take `lines` look at the lines below an element: a cell, or a line itself.

#include <optional>

#include "base/function_ref.h"
#include "layout/elements/element_access.h"

namespace layout {

// A side that is shorter than this leaves no room for a field.
inline constexpr float kLeastFieldSide = std::numeric_limits<float>::epsilon();

inline bool IsField(const CJXQDFLR_StructureElement& element, FormType type) {
  return HasCode(element, attr::kFormType, type);
}
// `box` is in page space.
void SetFieldBox(CJXQDFLR_StructureElement& field, const CJXQDFLR_Rect& box);
void MarkTextBox(CJXQDFLR_StructureElement& field, const CJXQDFLR_Rect& box, float line_height);

// The cells in the rows of a table itself, without those of its head, body or foot.
void ForEachTableCell(const CJXQDFLR_StructureElement& table,
                      base::FunctionRef<void(CJXQDFLR_StructureElement&)> visit);
StructureList CollectLineElements(CJXQDFLR_StructureElement& element);
// Returns what the borders of a cell leave; null when that is nothing.
CJXQDFLR_Rect InsetByBorderThickness(const CJXQDFLR_StructureElement& cell);

// ---- The kinds of fields

void MarkEmptyCellTextBox(CJXQDFLR_StructureElement& cell);
// Must be called once all empty cells of the table are marked.
void SizeEmptyCellTextBoxes(const CJXQDFLR_StructureElement& table);
void MarkUnderlineTextBoxes(CJXQDFLR_StructureElement& lines);
// Finds fields after a colon, before the signs for year, month and day, and between brackets.
void RecognizeLineFieldsIn(CJXQDFLR_StructureElement& lines);
void MarkCheckBoxGlyphs(CJXQDFLR_StructureElement& lines);
// Marks small squares that stand apart from the line behind them.
void MarkCheckBoxFigures(const CJXQDFLR_StructureElement& root, const StructureList& lines);
// Finds those in the cells of a table, before an answer or alone in their cell.
void MarkCheckBoxesInCells(const CJXQDFLR_StructureElement& table);
// Marks small frames beside the lines of a cell.
void MarkCheckBoxFrames(CJXQDFLR_StructureElement& cell);

// ---- Cutting fields out of text

struct FieldCharacter {
  CJXQDFLR_ContentElement* text;
  int index;
};
// Gives each of the characters, which stand in this order in the span, a span of its own. Those are answered
// in the same order; a character that cannot be cut out has none.
std::vector<CJXQDFLR_StructureElement*> CutOutCharacters(CJXQDFLR_StructureElement& span,
                                                         std::span<const FieldCharacter> characters);

}  // namespace layout
