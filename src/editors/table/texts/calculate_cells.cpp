/*
 * Splits the selected cells into rows or columns, reads the amounts in each group and writes one
 * result per group just behind the selection. All reading and calculating is done before the table
 * is touched, so a selection without numbers leaves it unchanged. Then a line is inserted if the
 * next one cannot take all results, the texts are written, and the rows grow to fit them. The
 * numbers are calculated with a point and get a decimal comma only at the end.
 */
#include "editors/table/texts/calculate_cells.h"

#include <algorithm>
#include <map>
#include <span>

#include "editors/table/lines/table_operations.h"
#include "editors/table/model/table_axis.h"
#include "editors/table/table_change.h"
#include "editors/table/texts/number_text.h"
#include "editors/text/text_editor.h"
#include "pdf/page/solid_ground.h"

using CalcOperator = CJXQPDF_TableCellCalcOperator;
using base::Axis;

// Lines may be one paragraph, such as those of two prices.
static std::u16string TextInLines(std::span<const CJXQPVT_Word> words) {
  std::u16string text;
  for (size_t i = 0; i < words.size(); ++i) {
    const CJXQPVT_WordPlace &place = words[i].place, &last = words[i > 0 ? i - 1 : 0].place;
    if (place.line != last.line || place.section != last.section) text += u'\n';
    text += words[i].character;
  }
  return text;
}

CalcOperator::CellNumbers CalcOperator::CollectCellNumbers(const CJXQPDF_TableEditor::Cells& cells) const {
  CellNumbers found;
  std::vector<editors::Amount> amounts;
  for (const TableCellPtr& cell : cells) {
    const size_t before = amounts.size();
    for (const auto& content : cell->GetContents()) {
      std::vector<CJXQPVT_Word> letters;
      editor_.GetContentText(*content, &letters);
      std::ranges::move(editors::FindAmounts(TextInLines(letters)), std::back_inserter(amounts));
    }
    if (amounts.size() > before) ++found.cell_count;
  }
  // The sign is chosen from all amounts of the group, so they are collected before the first is
  // converted. "5.185" beside "973,28" is 5185, but beside "973.28" it is a little more than 5.
  const char16_t decimal_sign = editors::FindDecimalSign(amounts);
  found.have_decimal_commas = decimal_sign == u',';
  for (const editors::Amount& amount : amounts) {
    if (auto number = editors::FindNumber(amount.number, decimal_sign))
      found.numbers.push_back(std::move(*number));
  }
  return found;
}

bool CalcOperator::SetCellText(CJXQPDF_TableEditHandle& table, CJXQPDF_TableDataCell& cell,
                               std::string_view text) {
  std::optional<CJXQPVT_WordProps> style = editor_.GetNeighbourTextStyle(table, cell);
  // The others may be white on badges of their own. On a picture they tell best what is seen there.
  if (style && cell.background == -1 && pdf::GroundUnder(cell.GetRect(), *table.GetPDFPage()))
    style->fill_color = pdf::BlackOrWhiteOn(table.GroundOf(cell));
  const auto handle =
      editor_.CreateCellText(table, cell, cell.GetContentRect().Center(), style ? &*style : nullptr);
  // Widening each char by itself is enough, as the results consist of ASCII digits, signs and
  // separators.
  return handle &&
         editor_.GetTextEditor()->InsertText(handle.get(), std::u16string(text.begin(), text.end()));
}

bool CalcOperator::CalculateCells(CJXQPDF_TableEditHandle* table, int kind) {
  const CJXQPDF_TableEditor::Cells cells = editor_.GetSelectedCells(table);
  if (cells.size() < 2) return false;
  // Each group is a row or a column. Their results are written into one column or row.
  const bool groups_are_rows = kind % 2 != 0;
  const TableAxis groups(*table, groups_are_rows ? Axis::Y : Axis::X), targets = groups.Across();
  // The start values lie at the opposite ends, so that the first cell replaces them.
  int first_selected = targets.Count(), last_selected = 0;
  std::map<int, CJXQPDF_TableEditor::Cells> cells_of_group;
  for (const TableCellPtr& cell : cells) {
    first_selected = std::min(first_selected, targets.First(*cell));
    last_selected = std::max(last_selected, targets.Last(*cell));
    // A merged cell that spans several groups counts only in its first one.
    cells_of_group[groups.First(*cell)].push_back(cell);
  }
  // With the selection only one line wide in this direction, each group would have a single cell.
  // There is nothing to calculate, which is not a failure.
  if (first_selected == last_selected) return true;

  std::map<int, std::string> results;
  for (const auto& [group, group_cells] : cells_of_group) {
    const CellNumbers found = CollectCellNumbers(group_cells);
    std::string result = kind == 1 || kind == 2   ? editors::SumNumbers(found.numbers)
                         : kind == 3 || kind == 4 ? editors::AverageNumbers(found.numbers, found.cell_count)
                         : kind == 5 || kind == 6 ? editors::MaxNumber(found.numbers)
                         : kind == 7 || kind == 8 ? editors::MinNumber(found.numbers)
                                                  : std::string();
    // This is the last step of the calculation, as the aggregates know only the point: "1097.85"
    // becomes "1097,85".
    if (found.have_decimal_commas) std::ranges::replace(result, '.', ',');
    if (!result.empty()) results[group] = result;
  }
  if (results.empty()) return false;

  TableChange change(editor_, table);
  if (!change) return false;
  const auto cell_at = [&](int group, int target) {
    return groups_are_rows ? table->CellAt(group, target) : table->CellAt(target, group);
  };
  // The next cell must exist, be empty and span the same rows or columns as the last selected one,
  // so that a result lines up with its group. A single cell that fails this gets a new line
  // inserted for all results.
  const auto is_free = [&](const auto& result) {
    const TableCellPtr target = cell_at(result.first, last_selected + 1);
    const TableCellPtr source = cell_at(result.first, last_selected);
    return target && source && target->CountLiveContentObjects() == 0 &&
           groups.Span(*target) == groups.Span(*source);
  };
  if (!std::ranges::all_of(results, is_free)) {
    groups_are_rows ? editor_.lines().AddColumn(*table, last_selected, /*before=*/false)
                    : editor_.lines().AddRow(*table, last_selected, /*before=*/false);
  }
  CJXQPDF_TableEditor::Cells written;
  for (const auto& [group, result] : results) {
    // Looked up again, as a line may have been inserted. The new one follows the selection, so its
    // index is the same in both cases.
    const TableCellPtr cell = cell_at(group, last_selected + 1);
    if (!cell) continue;
    SetCellText(*table, *cell, result);
    written.push_back(cell);
  }
  // Rows grow only once all results are in place, since their height depends on the texts.
  for (const TableCellPtr& cell : written)
    editor_.lines().GrowRowToContent(*table, cell->row, editors::Undoable::Yes);
  return change.Done(written);
}
