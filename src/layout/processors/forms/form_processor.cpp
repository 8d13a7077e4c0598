/*
 * Runs the recognisers of form fields as stages over the cells of tables and the lines outside
 * them. The first stage gathers tables and lines into the state, next to the cursor, and the later
 * stages read them from there. Nothing is done unless the caller asks for form fields and there is
 * a result tree.
 */
#include "layout/processors/forms/form_processor.h"

#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/forms/form_field.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Relies on the order of StructureType: a type added between kTable and kFrame counts as part of a
// table.
bool IsPartOfTable(StructureType type) {
  return type >= StructureType::kTable && type <= StructureType::kFrame;
}

void CollectLines(const Element& element, StructureList& lines) {
  for (Element* child : Children(element)) {
    if (child->Is(StructureType::kLine)) {
      lines.push_back(child);
    } else if (!IsPartOfTable(child->GetType())) {
      // Tables are not entered, so in_cells_and_lines does not visit a line both through its cell
      // and by itself.
      CollectLines(*child, lines);
    }
  }
}

}  // namespace

Status CJXQDFLR_FormProcessor::Run(IJXQDFLR_CallBack* callback) {
  if (!context().options.find_form_fields || !context().result_root) return kFinished;
  const auto in_cells = [&](auto recognize) {
    for (const Element* table : state_->tables) ForEachTableCell(*table, recognize);
  };
  const auto in_cells_and_lines = [&](auto recognize) {
    in_cells(recognize);
    for (Element* line : state_->lines) recognize(*line);
  };
  return RunStages(state_->cursor,
                   {[&] {
                      const Element& root = *context().result_root;
                      state_->tables = CollectDescendants(root, StructureType::kTable);
                      CollectLines(root, state_->lines);
                    },
                    [&] {
                      in_cells(MarkEmptyCellTextBox);
                      // Sizing passes over cells that are not yet marked as text boxes, so marking
                      // comes first.
                      for (const Element* table : state_->tables) SizeEmptyCellTextBoxes(*table);
                    },
                    [&] { in_cells_and_lines(MarkUnderlineTextBoxes); },
                    [&] { in_cells_and_lines(RecognizeLineFieldsIn); },
                    [&] { in_cells_and_lines(MarkCheckBoxGlyphs); }, [&] { in_cells(MarkCheckBoxFrames); },
                    [&] {
                      MarkCheckBoxFigures(*context().result_root, state_->lines);
                      for (const Element* table : state_->tables) MarkCheckBoxesInCells(*table);
                    }},
                   callback);
}

}  // namespace layout
