#include "editors/table/model/table_selection.h"

#include <algorithm>
#include <map>

SelectedTableCell SelectedTableCell::Of(const CJXQPDF_TableDataCell& cell) {
  return {.row = cell.row,
          .column = cell.column,
          .row_span = cell.row_span,
          .column_span = cell.column_span,
          .rect = cell.GetRect(),
          .background = cell.background,
          .border_mask = cell.GetBorderMask(),
          .alignment = cell.alignment};
}

bool TableCellSelection::AddUnique(const CJXQPDF_TableDataCell& cell) {
  const auto is_there = [&](const SelectedTableCell& selected) {
    return selected.row == cell.row && selected.column == cell.column;
  };
  if (std::ranges::any_of(cells_, is_there)) return false;
  cells_.push_back(SelectedTableCell::Of(cell));
  return true;
}

std::vector<CJXQ_FloatRect> TableCellSelection::CollectCellRects() const {
  std::vector<CJXQ_FloatRect> rects;
  for (const SelectedTableCell& cell : cells_) {
    if (!cell.rect.IsEmpty()) rects.push_back(cell.rect);
  }
  return rects;
}

TableCellSelection::Lines TableCellSelection::CollectRowsAndColumns() const {
  Lines lines;
  for (const SelectedTableCell& cell : cells_) {
    for (int i = 0; i < cell.row_span; ++i) lines.rows.insert(cell.row + i);
    for (int i = 0; i < cell.column_span; ++i) lines.columns.insert(cell.column + i);
  }
  return lines;
}

TableCellSelection::Lines TableCellSelection::CollectLinesToChange() const {
  const auto collect = [this](int SelectedTableCell::*first, int SelectedTableCell::*span) {
    std::set<int> lines;
    for (const SelectedTableCell& cell : cells_) {
      const int begin = cell.*first, end = begin + cell.*span;
      const bool has_narrower = std::ranges::any_of(cells_, [&](const SelectedTableCell& other) {
        return other.*span < cell.*span && other.*first >= begin && other.*first + other.*span <= end;
      });
      for (int line = begin; line < end && !has_narrower; ++line) lines.insert(line);
    }
    return lines;
  };
  return {.rows = collect(&SelectedTableCell::row, &SelectedTableCell::row_span),
          .columns = collect(&SelectedTableCell::column, &SelectedTableCell::column_span)};
}

TableCellSelection::Lines TableCellSelection::CollectFullRowsAndColumns(int row_count,
                                                                        int column_count) const {
  std::map<int, std::set<int>> by_row, by_column;
  for (const SelectedTableCell& cell : cells_) {
    for (int row = cell.row; row < cell.row + cell.row_span; ++row) {
      for (int column = cell.column; column < cell.column + cell.column_span; ++column) {
        by_row[row].insert(column);
        by_column[column].insert(row);
      }
    }
  }
  Lines lines;
  for (const auto& [row, columns] : by_row) {
    if (std::ssize(columns) == column_count) lines.rows.insert(row);
  }
  for (const auto& [column, rows] : by_column) {
    if (std::ssize(rows) == row_count) lines.columns.insert(column);
  }
  return lines;
}

TableCellSelection::Bounds TableCellSelection::GetBounds() const {
  if (cells_.empty()) return {};
  const Lines lines = CollectRowsAndColumns();
  const auto length = [](const std::set<int>& indices) { return *indices.rbegin() - *indices.begin() + 1; };
  return {.first_row = *lines.rows.begin(),
          .row_count = length(lines.rows),
          .first_column = *lines.columns.begin(),
          .column_count = length(lines.columns)};
}
