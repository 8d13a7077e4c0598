/*
 * Aligns the contents of table cells, sets their paddings, and finds the rectangle in which a text
 * in a cell is broken. The public setters open a TableChange and go through the selected cells one
 * by one; contents are moved by the table editor, and lines() enlarges rows and columns that have
 * become too small. The alignment of a cell holds a horizontal and a vertical part, and each align
 * method replaces its own part and leaves the other. Coordinates grow upwards, so a greater height
 * means a lower bottom.
 */
#include "editors/table/cells/cell_format.h"

#include <algorithm>
#include <bit>

#include "editors/manager/grips.h"
#include "editors/section/section_edit.h"
#include "editors/table/cells/content_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_change.h"
#include "editors/text/text_editor.h"

using FormatOperator = CJXQPDF_TableCellFormatOperator;
using base::Side;
using editors::kTolerance;
namespace cell_alignment = editors::cell_alignment;

// ---- Alignment ----

bool FormatOperator::SetTableCellAlignment(CJXQPDF_TableEditHandle* table, int alignment) {
  const auto horizontal = static_cast<unsigned>(alignment & cell_alignment::kHorizontal);
  const auto vertical = static_cast<unsigned>(alignment & cell_alignment::kVertical);
  // Rejects bits outside both masks and two bits of the same direction, such as left and right
  // together. A direction without a bit is left as it is.
  const bool is_known = alignment == static_cast<int>(horizontal | vertical) &&
                        std::popcount(horizontal) < 2 && std::popcount(vertical) < 2;
  TableChange change(editor_, table);
  if (!change) return false;
  for (const TableCellPtr& cell : editor_.GetSelectedCells(table)) {
    // Measured before the alignment for the comparison below: the row grows if the value falls
    // from -2 to -14, but not if it stays at -2.
    const float overflow = TableOperationContext::GetOverflow(*cell);
    if (is_known && horizontal)
      AlignCellHorizontally(*cell, alignment & cell_alignment::kHorizontal, Undoable::Yes);
    if (is_known && vertical)
      AlignCellVertically(*cell, alignment & cell_alignment::kVertical, Undoable::Yes);
    // Lines that stood out of the margins are broken at them now. What has always reached over its row may go
    // on doing so.
    if (TableOperationContext::GetOverflow(*cell) < overflow - kTolerance)
      editor_.lines().GrowRowToContent(*table, cell->LastRow(), Undoable::Yes);
  }
  return change.Done();
}

// Looks up the two directions separately, so they may come from different cells. If the first cell
// has only a vertical bit and the second has both, the vertical one is from the first and the
// horizontal one from the second. The result is 0, not empty, if the handle is no table.
std::optional<int> FormatOperator::GetSelectionAlignment(CJXQPDF_EditHandle* handle) const {
  const CJXQPDF_TableEditHandle* const table = CJXQPDF_TableEditor::AsTableHandle(handle);
  const auto first_with = [&](int bits) {
    if (!table) return 0;
    for (const SelectedTableCell& cell : table->selection.GetCells()) {
      if (cell.alignment & bits) return cell.alignment & bits;
    }
    return 0;
  };
  return first_with(cell_alignment::kHorizontal) | first_with(cell_alignment::kVertical);
}

// Aligns the paragraphs of a text that has no neighbours in its line, and lets it use the full width. All
// other contents are moved together.
void FormatOperator::AlignCellHorizontally(Cell& cell, int alignment, Undoable undoable) {
  constexpr float kSameLine = 0.1f;  // of the smaller height
  cell.alignment = (cell.alignment & ~cell_alignment::kHorizontal) | alignment;
  const CJXQ_FloatRect area = cell.GetContentRect();
  const editors::NoRefresh no_refresh(editor_);
  const Cell::Handles contents = cell.GetContents();
  // With drawings in the cell, everything moves by the same distance and no paragraph is aligned
  // anew, so that texts and drawings keep their places to each other.
  if (cell.HasDrawings()) {
    const float across = editors::ShiftForAlignment(cell.GetContentBounds(), area, alignment).x;
    editor_.MoveHandlesBy(contents, {across, 0}, undoable);
    return;
  }
  Cell::Handles block;
  CJXQ_FloatRect block_rect;
  Cell::Handles lone_texts;
  for (const auto& content : contents) {
    const CJXQ_FloatRect rect = content->GetBoundingRect(/*with_owner=*/false);
    // A text 12 high has a picture 100 high as its neighbour once they share 1.2 of their height.
    const bool has_neighbour = std::ranges::any_of(contents, [&](const auto& other) {
      return other != content &&
             rect.VerticalOverlapAtLeast(other->GetBoundingRect(/*with_owner=*/false), kSameLine);
    });
    CJXQPDF_TextEditor& text_editor = *editor_.GetTextEditor(content.get());
    const bool is_text = content->IsTextHandle() && text_editor.SelectHandle(content.get(), false);
    if (is_text && !has_neighbour && editors::IsUprightText(*content)) {
      lone_texts.push_back(content);
      continue;
    }
    // A text with neighbours keeps its present width, as it would run into them at the full one.
    // Its paragraphs are aligned within that width, and its box then moves with the block.
    if (is_text && editors::IsUprightText(*content)) {
      editors::AlignParagraphs(*content, alignment, undoable);
      editors::SetTextWidth(text_editor, *content, rect.left, rect.right, undoable);
    }
    block.push_back(content);
    // Measured again, because the alignment above may have changed the box.
    block_rect.UnionNonEmpty(content->GetBoundingRect(/*with_owner=*/false));
  }
  // In an area from 0 to 200, a block from 50 to 110 moves by 90 to stand at the right.
  const float by = block.empty() ? 0 : editors::ShiftForAlignment(block_rect, area, alignment).x;
  editor_.MoveHandlesBy(block, {by, 0}, undoable);
  // These texts wait until the loop is over: breaking their lines anew can change their heights,
  // and with them the neighbours found for later contents.
  for (const auto& text : lone_texts) {
    editors::AlignParagraphs(*text, alignment, undoable);
    editors::SetTextWidth(*editor_.GetTextEditor(text.get()), *text, area.left, area.right, undoable);
  }
}

// Stores the alignment in the cell even if the contents are too high to be moved.
void FormatOperator::AlignCellVertically(Cell& cell, int alignment, Undoable undoable) {
  cell.alignment = (cell.alignment & ~cell_alignment::kVertical) | alignment;
  const CJXQ_FloatRect bounds = cell.GetContentBounds();
  CJXQ_FloatRect area = cell.GetContentRect();
  // Contents that do not fit between the paddings are aligned in the whole cell instead. With 40
  // between the paddings and 48 in the cell, contents 45 high still move, but those 50 high stay
  // where they are.
  if (bounds.Height() - area.Height() >= kTolerance) area = cell.GetInnerRect();
  if (bounds.Height() - area.Height() >= kTolerance) return;  // there is no other place for it
  editor_.MoveHandlesBy(cell.GetContents(), {0, editors::ShiftForAlignment(bounds, area, alignment).y},
                        undoable);
}

// Starts from the present box of the text, narrows the content area by what stands beside it, and
// then extends the box to that area on the sides that the alignment leaves free. Without a section
// or a cell, the box is returned unchanged.
CJXQ_FloatRect FormatOperator::GetTextPlacementRect(const CJXQPDF_TableEditHandle& table,
                                                    CJXQPDF_EditHandle& text) const {
  CJXQ_FloatRect rect = text.GetObjectRect(false);
  CJXQPDF_PageSectionEdit* const section = editors::SectionOf(text);
  const TableCellPtr cell = table.CellOf(text);
  if (!section || !cell) return rect;
  CJXQ_FloatRect area = cell->GetContentRect();
  for (const auto& other : cell->GetContents()) {
    if (other.get() == &text || !editors::StandsBeside(*other, text)) continue;
    const CJXQ_FloatRect beside = other->GetBoundingRect(/*with_owner=*/false);
    // A neighbour that does not begin beyond the right edge of the text counts as standing to its
    // left. For a text from 60 to 120 in an area from 0 to 200, pictures at 0 to 50 and 150 to 200
    // leave 50 to 150.
    if (beside.left >= rect.right) {
      area.right = std::min(area.right, beside.left);
    } else {
      area.left = std::max(area.left, beside.right);
    }
  }
  constexpr int kCentred = 1, kToTheRight = 2, kJustified = 3;
  const int alignment = section->GetCurrentAlignment();
  // The full lines of a justified text say how wide it is.
  const auto lines = section->GetSectionLineProps(0);
  const CJXQ_FloatRect inner = cell->GetInnerRect();
  // Such a text keeps the width it is laid out with, provided that its box lies within the cell on
  // both sides.
  if (alignment == kJustified && lines && lines->size() > 1 && rect.left > inner.left &&
      rect.right < inner.right)
    return section->GetEdit().GetPlateRect();
  switch (alignment) {
    case kCentred: {
      // The middle of a text may be another than that between its paddings.
      const float middle = rect.Center().x, half = std::max(middle - area.left, area.right - middle);
      const bool keeps_middle = !text.IsEmpty() && middle - half > inner.left && middle + half < inner.right;
      rect.left = keeps_middle ? middle - half : area.left;
      rect.right = keeps_middle ? middle + half : area.right;
      break;
    }
    case kToTheRight:
      rect.left = area.left;
      // The right edge of the text stays where it is, as its lines end there, unless it stands out
      // of the area.
      if (rect.right - area.right >= kTolerance) rect.right = area.right;
      break;
    default:
      rect.right = area.right;
      // The same for the left edge, where the lines begin.
      if (area.left - rect.left >= kTolerance) rect.left = area.left;
  }
  return rect;
}

// ---- Paddings ----

void FormatOperator::SetCellPadding(CJXQPDF_TableEditHandle& table, Cell& cell, const Padding& padding,
                                    Undoable undoable) {
  for (const Side side : base::kSides) cell.SetPadding(side, padding[side]);
  // Read back from the cell, since a negative value in `padding` leaves the old one in force.
  const Padding& kept = cell.padding;
  const float across = kept.left + kept.right, down = kept.top + kept.bottom;
  // Reserves space for the present contents, even if the cell must grow.
  CJXQ_FloatRect area = cell.GetInnerRect();
  const CJXQ_FloatRect old_bounds = cell.GetContentBounds();
  // If a cell 100 wide gets paddings of 8 on both sides around contents of 90, the area becomes
  // 106 wide. The contents are placed in it first, and the column is widened by the missing 6
  // afterwards.
  area.right = std::max(area.right, area.left + old_bounds.Width() + across);
  area.bottom = std::min(area.bottom, area.top - old_bounds.Height() - down);
  editor_.PlaceCellContent(
      cell, {area.left + kept.left, area.right - kept.right, area.bottom + kept.bottom, area.top - kept.top},
      undoable);

  // Measured again, because texts may have been broken differently when they were placed.
  const CJXQ_FloatRect bounds = cell.GetContentBounds();
  const int row = cell.row, column = cell.column;
  const float too_wide = bounds.Width() + across - cell.GetInnerRect().Width();
  if (too_wide >= kTolerance) editor_.lines().ResizeColumn(table, column, Side::Right, too_wide, undoable);
  const float too_high = bounds.Height() + down - cell.GetInnerRect().Height();
  // The amount is negative because the bottom edge has to move down.
  if (too_high >= kTolerance) editor_.lines().ResizeRow(table, row, Side::Bottom, -too_high, undoable);
  // The contents may need less space than was reserved.
  if (too_wide < kTolerance && too_high < kTolerance && area != cell.GetInnerRect())
    editor_.PlaceCellContent(cell, cell.GetContentRect(), undoable);
}

bool FormatOperator::SetTableCellPadding(CJXQPDF_TableEditHandle* table, const Padding& padding) {
  const CJXQPDF_TableEditor::Cells cells = editor_.GetSelectedCells(table);
  // Without a selection, no TableChange is begun.
  if (cells.empty()) return false;
  TableChange change(editor_, table);
  if (!change) return false;
  for (const TableCellPtr& cell : cells) SetCellPadding(*table, *cell, padding, change.GetUndoable());
  return change.Done();
}

// Gives the paddings of the first selected cell, and no value if the handle is no table or nothing
// is selected.
std::optional<FormatOperator::Padding> FormatOperator::GetSelectionPadding(CJXQPDF_EditHandle* handle) const {
  const CJXQPDF_TableEditHandle* const table = CJXQPDF_TableEditor::AsTableHandle(handle);
  const CJXQPDF_TableEditor::Cells cells = table ? table->SelectedCells() : CJXQPDF_TableEditor::Cells();
  if (cells.empty()) return {};
  return cells.front()->padding;
}
