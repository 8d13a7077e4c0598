/*
 * Holds what the kinds of fields have in common: writing the attributes of a field, walking cells
 * and lines, and cutting single characters out of a span. MarkTextBox sets the kind and the line
 * height and leaves the place to SetFieldBox, which turns page space into user space, so callers
 * hand over page space boxes. A null box from InsetByBorderThickness makes SizeEmptyCellTextBoxes
 * leave that cell without a place.
 */
#include "layout/processors/forms/form_field.h"

#include "layout/elements/text/span_text.h"
#include "layout/elements/text/text_cuts.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

using Element = CJXQDFLR_StructureElement;

void SetFieldBox(Element& field, const CJXQDFLR_Rect& box) {
  const CJXQ_Matrix to_user_space = field.GetRecognizeContext().GetDisplayMatrix().InverseOrIdentity();
  const auto [left, right, bottom, top] = box.Transformed(to_user_space);
  // The attribute is filled as left, bottom, right, top, but a CJXQDFLR_Rect runs left, right,
  // bottom, top; a mix-up would still compile.
  field.SetAttr(attr::kFormBBox, {left, bottom, right, top});
}

void MarkTextBox(Element& field, const CJXQDFLR_Rect& box, float line_height) {
  field.SetAttr(attr::kFormType, FormType::kTextBox);
  field.SetAttr(attr::kFormLineHeight, line_height);
  SetFieldBox(field, box);
}

void ForEachTableCell(const Element& table, base::FunctionRef<void(Element&)> visit) {
  for (Element* row : Children(table)) {
    if (!row->Is(StructureType::kTableRow)) continue;
    for (Element* cell : Children(*row)) {
      if (cell->Is(StructureType::kTableCell)) visit(*cell);
    }
  }
}

StructureList CollectLineElements(Element& element) {
  StructureList lines = element.Is(StructureType::kLine) ? StructureList{&element}
                                                         : CollectDescendants(element, StructureType::kLine);
  std::erase_if(lines, [](const Element* line) { return line->IsLeaf(); });
  return lines;
}

CJXQDFLR_Rect InsetByBorderThickness(const Element& cell) {
  CJXQDFLR_Rect box = BoxOf(cell);
  if (const PerSide<float>* borders = cell.FindAttr(attr::kBorderThickness)) {
    box = {box.left + borders->left, box.right - borders->right, box.bottom + borders->bottom,
           box.top - borders->top};
  }
  return box.Width() >= kLeastFieldSide && box.Height() >= kLeastFieldSide ? box : CJXQDFLR_Rect{};
}

std::vector<Element*> CutOutCharacters(Element& span, std::span<const FieldCharacter> characters) {
  const SpanText text(span);
  std::vector<SpanPiece> pieces;
  size_t start = 0, next = 0;
  for (size_t i = 0; i < text.origins.size() && next < characters.size(); ++i) {
    // For characters 1 and 4 of a span of six, the pieces get the lengths 1, 1, 2, 1, 1. One that
    // is not found holds up all behind it, since `next` moves only on a match.
    if (text.origins[i] != SpanText::Origin{characters[next].text, characters[next].index}) continue;
    pieces.push_back({i - start});
    pieces.push_back({1});
    start = i + 1;
    ++next;
  }
  pieces.push_back({text.origins.size() - start});
  // Cutting makes new text elements, which are known by what they cover.
  std::vector<CJXQDFLR_Rect> boxes;
  // Must be read before CutSpan, while the old text elements still stand for the characters.
  for (const FieldCharacter& character : characters) {
    boxes.push_back(AsTextElement(character.text)->GetCharBBox(character.index));
  }
  // Entries start as null and stay so where no piece matches.
  std::vector<Element*> fields(characters.size());
  next = 0;
  for (Element* piece : CutSpan(span, pieces)) {
    const ElementSpan content = Content(*piece);
    const auto is_here = [&](size_t i) {
      return content.size() == 1 &&
             content[0]->GetCharIntRange() == CJXQDFLR_IntRange::At(characters[i].index) &&
             BoxOf(*content[0]) == boxes[i];
    };
    for (size_t i = next; i < characters.size(); ++i) {
      if (!is_here(i)) continue;
      fields[i] = piece;
      next = i + 1;
      break;
    }
  }
  return fields;
}

}  // namespace layout
