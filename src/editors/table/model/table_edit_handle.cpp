/*
 * Holds the cells of a table, answers questions about their places, and keeps their rectangles,
 * sides and contents in step with the grid. Rows are sorted by row and cells by column, and a cell
 * is stored once, at its top left unit; CellAt and CellCovering search by this order. A row wholly
 * covered by cells from above has no entry, so an index into rows is not a row of the grid. The
 * grid is the source of the geometry: after it changes, RecomputeGeometry must run before
 * rectangles, sides or the selection are used.
 */
#include "editors/table/model/table_edit_handle.h"

#include <algorithm>
#include <limits>

#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/solid_ground.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"

using base::Axis;
using base::Side;

CJXQPDF_TableEditHandle::~CJXQPDF_TableEditHandle() {
  // Without changes the originals stay as they are; after changes the present drawing becomes
  // final and replaced originals are given up.
  if (modified_) drawing.Keep(*this);
}

void CJXQPDF_TableEditHandle::SetLayer(int new_layer) {
  ForEachCell([&](const CellPtr& cell) {
    for (const auto& content : cell->contents) {
      // Contents keep their distance to the table: if it goes from layer 2 to 5, a content on 3
      // goes to 6. The table's own layer is set last because the difference needs the old one.
      if (const auto handle = content.lock()) handle->SetLayer(handle->layer + new_layer - layer);
    }
  });
  layer = new_layer;
}

void CJXQPDF_TableEditHandle::SetPage(CPDFSDK_ViewPage* new_page) {
  page = new_page;
  ForEachCell([&](const CellPtr& cell) {
    for (const auto& content : cell->contents) {
      if (const auto handle = content.lock()) handle->SetPage(new_page);
    }
  });
}

float CJXQPDF_TableEditHandle::GetRotation() const {
  return page ? static_cast<float>(page->PageViewGetRotationDegrees()) : 0;
}

CJXQ_FloatRect CJXQPDF_TableEditHandle::GetObjectRect(bool) const { return rect_; }

int CJXQPDF_TableEditHandle::GetHighestObjectIndex() const {
  // GetObjectIndex looks at the contents only if nothing is drawn, so they are added here, as they
  // may lie above the rulings.
  int highest = GetObjectIndex(/*lowest=*/false);
  ForEachCell([&](const CellPtr& cell) {
    highest = std::max(highest, cell->GetContentObjectRange(/*lowest=*/false));
  });
  return highest;
}

int CJXQPDF_TableEditHandle::GetObjectIndex(bool lowest) const {
  const CJXQPDF_Page* const pdf_page = GetPDFPage();
  if (!pdf_page) return -1;
  int place = -1;
  const auto add = [&](int index) {
    if (index >= 0) place = place < 0 ? index : lowest ? std::min(place, index) : std::max(place, index);
  };
  const std::vector<CJXQPDF_PageObject*> drawn = drawing.GetObjects();
  // The rulings and fills decide the place of the table; contents stand in only for a table
  // without them. The result is -1 if nothing is found.
  if (!drawn.empty()) {
    const std::set<const CJXQPDF_PageObject*> sought(drawn.begin(), drawn.end());
    const auto& objects = pdf_page->GetObjects();
    for (size_t i = 0; i < objects.size(); ++i) {
      if (sought.contains(objects[i].get())) add(static_cast<int>(i));
    }
  } else {
    ForEachCell([&](const CellPtr& cell) { add(cell->GetContentObjectRange(lowest)); });
  }
  return place;
}

void CJXQPDF_TableEditHandle::DestroyPageObject() {
  ForEachCell([](const CellPtr& cell) {
    for (const auto& content : cell->contents) {
      if (const auto handle = content.lock()) handle->DestroyPageObject();
    }
  });
  drawing.SetRemoved(*this, true);
  // The contents are reached through the rows, so these are emptied last.
  rows.clear();
  grid = {};
}

// ---- Structure ----

bool CJXQPDF_TableEditHandle::AddCell(CellPtr cell) {
  if (!cell) return false;
  const auto row_of = [](const Row& row) { return row.front()->row; };
  // Empty rows go first, since row_of reads the first cell of a row.
  std::erase_if(rows, [](const Row& row) { return row.empty(); });
  auto row = std::ranges::lower_bound(rows, cell->row, {}, row_of);
  if (row == rows.end() || row_of(*row) != cell->row) {
    rows.insert(row, Row{std::move(cell)});
    return true;
  }
  const auto place = std::ranges::lower_bound(*row, cell->column, {}, &Cell::column);
  // A place that is taken is refused, and the cell there stays. Only the top left units are
  // compared, not what the spans cover; IsWhole tells whether cells overlap.
  if (place != row->end() && (*place)->column == cell->column) return false;
  row->insert(place, std::move(cell));
  return true;
}

bool CJXQPDF_TableEditHandle::RemoveCell(const Cell& cell) {
  for (auto row = rows.begin(); row != rows.end(); ++row) {
    if (std::erase_if(*row, [&](const CellPtr& present) { return present.get() == &cell; }) == 0) continue;
    if (row->empty()) rows.erase(row);
    return true;
  }
  return false;
}

int CJXQPDF_TableEditHandle::CellCount() const {
  size_t count = 0;
  for (const Row& row : rows) count += row.size();
  return static_cast<int>(count);
}

void CJXQPDF_TableEditHandle::ForEachCell(const std::function<void(const CellPtr&)>& visit) const {
  for (const Row& row : rows) {
    for (const CellPtr& cell : row) visit(cell);
  }
}

bool CJXQPDF_TableEditHandle::IsWhole() const {
  // Counts how many cells cover each unit; all counts must be 1, so gaps and overlaps both fail.
  // In a grid of 2 by 2 with one cell across row 0 and a single one at row 1, column 0, the counts
  // are 1, 1, 1, 0 and the table is not whole.
  std::vector<int> covered(static_cast<size_t>(GetRowCount()) * GetColumnCount());
  bool is_inside = true;
  ForEachCell([&](const CellPtr& cell) {
    // Cells that reach out of the grid must be skipped before counting, or the index could run
    // past the counters.
    if (!grid.Has(cell->row, cell->column) || !grid.Has(cell->LastRow(), cell->LastColumn())) {
      is_inside = false;
      return;
    }
    for (int row = cell->row; row <= cell->LastRow(); ++row) {
      for (int column = cell->column; column <= cell->LastColumn(); ++column)
        ++covered[static_cast<size_t>(row) * GetColumnCount() + column];
    }
  });
  return is_inside && std::ranges::all_of(covered, [](int cells) { return cells == 1; });
}

// ---- Looking up ----

CJXQPDF_TableEditHandle::CellPtr CJXQPDF_TableEditHandle::CellAt(int row, int column) const {
  // Finds a cell only by its top left unit; CellCovering also finds it by the others. The search
  // may end at a later row, so the row is compared again at the end.
  const auto found = std::ranges::lower_bound(
      rows, row, {}, [](const Row& cells) { return cells.empty() ? -1 : cells.front()->row; });
  if (found == rows.end()) return nullptr;
  const auto cell = std::ranges::lower_bound(*found, column, {}, &Cell::column);
  return cell != found->end() && (*cell)->row == row && (*cell)->column == column ? *cell : nullptr;
}

CJXQPDF_TableEditHandle::CellPtr CJXQPDF_TableEditHandle::CellCovering(int row, int column) const {
  if (!grid.Has(row, column)) return nullptr;
  const auto row_of = [](const Row& cells) { return cells.empty() ? -1 : cells.front()->row; };
  // The cell usually starts in this row, else in one above.
  for (auto cells = std::ranges::upper_bound(rows, row, {}, row_of); cells != rows.begin();) {
    --cells;
    // In a row only the last cell that starts at or before the column can cover it. For a cell at
    // row 1 that spans 3 rows, a query for row 3 tries the cells starting in rows 3 and 2, then
    // finds it in row 1.
    const auto next = std::ranges::upper_bound(*cells, column, {}, &Cell::column);
    if (next != cells->begin() && (*std::prev(next))->Covers(row, column)) return *std::prev(next);
  }
  return nullptr;
}

CJXQPDF_TableEditHandle::CellPtr CJXQPDF_TableEditHandle::CellAtPoint(CJXQ_PointF point) const {
  for (const Row& cells : rows) {
    for (const CellPtr& cell : cells) {
      if (cell->GetRect().ContainsPoint(point.x, point.y)) return cell;
    }
  }
  return nullptr;
}

CJXQPDF_TableEditHandle::CellPtr CJXQPDF_TableEditHandle::CellOf(const CJXQPDF_EditHandle& content) const {
  // The stored row and column mean something only within the table that owns the content, hence
  // the test.
  return content.GetOwner() == this ? CellAt(content.cell_row, content.cell_column) : nullptr;
}

int CJXQPDF_TableEditHandle::RowIndexOfRow(int index) const {
  // Translates an index in rows to a row of the grid: with rows starting at 0 and 2, index 1 gives
  // 2. Indices out of range give -1, which NextRowStart and PrevRowStart rely on at the ends.
  return index < 0 || index >= std::ssize(rows) || rows[index].empty() ? -1 : rows[index].front()->row;
}

int CJXQPDF_TableEditHandle::NextColumnStart(int column) const {
  int next = -1;
  ForEachCell([&](const CellPtr& cell) {
    if (cell->column > column && (next < 0 || cell->column < next)) next = cell->column;
  });
  return next;
}

int CJXQPDF_TableEditHandle::NextRowStart(int row) const {
  // The row must be one in which a cell starts; for others, as for the last one, the result is -1.
  for (int i = 0; i < std::ssize(rows); ++i) {
    if (RowIndexOfRow(i) == row) return RowIndexOfRow(i + 1);
  }
  return -1;
}

int CJXQPDF_TableEditHandle::LastRowIndex() const {
  return std::max(RowIndexOfRow(static_cast<int>(rows.size()) - 1), 0);
}

int CJXQPDF_TableEditHandle::MaxLastColumn() const {
  // This is the largest column in which a cell starts; spans are not added.
  int last = 0;
  ForEachCell([&](const CellPtr& cell) { last = std::max(last, cell->column); });
  return last;
}

int CJXQPDF_TableEditHandle::IsColumnStart(int column) const {
  // Returns the column itself or -1, not a truth value: column 0 is a valid start, so callers have
  // to test for a negative result.
  return column >= 0 && NextColumnStart(column - 1) == column ? column : -1;
}

int CJXQPDF_TableEditHandle::PrevColumnStart(int column) const {
  int previous = -1;
  ForEachCell([&](const CellPtr& cell) {
    if (cell->column < column) previous = std::max(previous, cell->column);
  });
  return previous;
}

int CJXQPDF_TableEditHandle::PrevRowStart(int row) const {
  for (int i = 0; i < std::ssize(rows); ++i) {
    if (RowIndexOfRow(i) == row) return RowIndexOfRow(i - 1);
  }
  return -1;
}

int CJXQPDF_TableEditHandle::LastColumnOfSpan(int column, bool exact) const {
  if (exact) return column;
  // With starts at 0 and 2 in 5 columns, column 0 lasts to 1 and column 2 to 4.
  const int next = NextColumnStart(column);
  return (next < 0 ? GetColumnCount() : next) - 1;
}

int CJXQPDF_TableEditHandle::LastRowOfSpan(int row, bool exact) const {
  if (exact) return row;
  const int next = NextRowStart(row);
  return (next < 0 ? GetRowCount() : next) - 1;
}

CJXQPDF_TableEditHandle::CellPtr CJXQPDF_TableEditHandle::CellBefore(const Cell& cell) const {
  CellPtr before;
  for (const Row& row : rows) {
    for (const CellPtr& present : row) {
      // The result is null both for the first cell and, after the loop, for one that is not in the
      // table.
      if (present.get() == &cell) return before;
      before = present;
    }
  }
  return nullptr;
}

CJXQPDF_TableEditHandle::CellPtr CJXQPDF_TableEditHandle::CellAfter(const Cell& cell) const {
  bool is_next = false;
  for (const Row& row : rows) {
    for (const CellPtr& present : row) {
      if (is_next) return present;
      is_next = present.get() == &cell;
    }
  }
  return nullptr;
}

CJXQPDF_TableEditHandle::CellPtr CJXQPDF_TableEditHandle::CellBeside(const Cell& cell, Side side) const {
  // Left and right neighbours are looked up at the first row of the cell, upper and lower ones at
  // its first column. Where several cells lie along a side, only the one at that unit is returned;
  // beyond the grid the result is null.
  switch (side) {
    case Side::Left:
      return CellCovering(cell.row, cell.column - 1);
    case Side::Right:
      return CellCovering(cell.row, cell.LastColumn() + 1);
    case Side::Top:
      return CellCovering(cell.row - 1, cell.column);
    case Side::Bottom:
      return CellCovering(cell.LastRow() + 1, cell.column);
  }
  return nullptr;
}

// ---- Geometry ----

CJXQ_FloatRect CJXQPDF_TableEditHandle::CellRect(int row, int column, bool whole) const {
  const CellPtr cell = CellAt(row, column);
  if (!cell) return {};
  return whole ? cell->GetRect() : cell->GetInnerRect();
}

CJXQ_FloatRect CJXQPDF_TableEditHandle::BandRect(Axis axis, int line, bool exact) const {
  const bool is_column = axis == Axis::X;
  int narrowest = std::numeric_limits<int>::max();
  CJXQ_FloatRect rect;
  ForEachCell([&](const CellPtr& cell) {
    const int first = is_column ? cell->column : cell->row;
    const int span = is_column ? cell->column_span : cell->row_span;
    // With exact, the cells that start in the line count, whatever their span. Otherwise those
    // that cover it count, and of these only the narrowest: if a cell of span 3 is followed by one
    // of span 1, the rectangle is reset and holds only the second.
    if (exact ? first != line : first > line || line >= first + span) return;
    if (!exact && span < narrowest) rect = {};
    if (exact || span <= narrowest) rect.UnionNonEmpty(cell->GetRect());
    narrowest = std::min(narrowest, span);
  });
  return rect;
}

CJXQ_FloatRect CJXQPDF_TableEditHandle::ColumnRect(int column, bool exact) const {
  return BandRect(Axis::X, column, exact);
}
CJXQ_FloatRect CJXQPDF_TableEditHandle::RowRect(int row, bool exact) const {
  return BandRect(Axis::Y, row, exact);
}

float CJXQPDF_TableEditHandle::RowContentBottom(int row) const {
  int end = -1, smallest_span = 0;
  ForEachCell([&](const CellPtr& cell) {
    // The narrowest cell over the row tells at which row the band ends; of equal ones the first
    // wins. The lowest content is then sought among the cells that cover the row and end there
    // too, so a cell merged further down does not count.
    if (cell->row > row || cell->LastRow() < row || (end >= 0 && cell->row_span >= smallest_span)) return;
    smallest_span = cell->row_span;
    end = cell->LastRow();
  });
  if (end < 0) return RowRect(row, false).top;
  CJXQ_FloatRect bounds;
  ForEachCell([&](const CellPtr& cell) {
    if (cell->row <= row && cell->LastRow() == end) bounds.UnionNonEmpty(cell->GetContentBounds());
  });
  return bounds.bottom;
}

void CJXQPDF_TableEditHandle::RecomputeGeometry() {
  rect_ = {};
  const std::weak_ptr<CJXQPDF_EditHandle> self = weak_from_this();
  ForEachCell([&](const CellPtr& cell) {
    const CJXQ_FloatRect rect = grid.GetRect(cell->row, cell->column, cell->row_span, cell->column_span);
    // An empty rectangle from the grid leaves the cell the one it had.
    if (!rect.IsEmpty()) cell->SetRect(rect);
    if (grid.Has(cell->row, cell->column) && grid.Has(cell->LastRow(), cell->LastColumn())) {
      for (const Side side : base::kSides) {
        const bool is_last_row = side == Side::Bottom, is_last_column = side == Side::Right;
        const int first_row = is_last_row ? cell->LastRow() : cell->row;
        const int first_column = is_last_column ? cell->LastColumn() : cell->column;
        const bool runs_down = base::AxisOf(side) == Axis::X;
        // Width, colour and style come from the first unit along the side, but the side is shown
        // only if it is shown in all units. For a cell across 3 columns whose bottom is shown in
        // the first and third only, the result is not shown.
        TableBorderSide border = grid.At(first_row, first_column).sides[side];
        for (int i = 1; i < (runs_down ? cell->row_span : cell->column_span); ++i) {
          const int row = first_row + (runs_down ? i : 0), column = first_column + (runs_down ? 0 : i);
          border.shown = border.shown && grid.At(row, column).sides[side].shown;
        }
        cell->sides[side] = border;
      }
    }
    for (const auto& content : cell->contents) {
      // Removed contents that still live learn their place as well, so CellOf finds the cell of
      // one that Undo restores.
      if (const auto handle = content.lock()) {
        handle->owner = self;
        handle->cell_row = cell->row;
        handle->cell_column = cell->column;
      }
    }
    rect_.UnionNonEmpty(cell->GetOuterRect());
  });
  // Reselect clears the selection before it reads the places, so it needs a copy.
  Reselect(TableCellSelection(selection));
}

// ---- Selection ----

void CJXQPDF_TableEditHandle::SelectCellsInRect(const CJXQ_FloatRect& rect) {
  selection.Clear();
  ForEachCell([&](const CellPtr& cell) {
    if (cell->GetRect().Overlaps(rect)) SelectCell(cell);
  });
}

void CJXQPDF_TableEditHandle::SelectRowOrColumn(int index, bool is_row, bool clear_first) {
  if (clear_first) selection.Clear();
  ForEachCell([&](const CellPtr& cell) {
    // Covering is enough, so a merged cell is selected with any of the rows or columns it spans.
    if (is_row ? cell->row <= index && index <= cell->LastRow()
               : cell->column <= index && index <= cell->LastColumn())
      SelectCell(cell);
  });
}

std::vector<CJXQPDF_TableEditHandle::CellPtr> CJXQPDF_TableEditHandle::SelectedCells() const {
  std::vector<CellPtr> cells;
  for (const SelectedTableCell& selected : selection.GetCells()) {
    // Places at which no cell starts any more are left out.
    if (CellPtr cell = CellAt(selected.row, selected.column)) cells.push_back(std::move(cell));
  }
  return cells;
}

bool CJXQPDF_TableEditHandle::SelectionContainsPoint(CJXQ_PointF point) const {
  return std::ranges::any_of(selection.GetCells(), [&](const SelectedTableCell& cell) {
    return cell.rect.ContainsPoint(point.x, point.y);
  });
}

bool CJXQPDF_TableEditHandle::IsSelectionRectangular() const {
  const TableCellSelection::Bounds bounds = selection.GetBounds();
  // Compares the units with the bounding box: three single cells in an L make 3 units in a box of
  // 2 by 2 = 4, so the result is false. An empty selection is not rectangular either.
  int units = 0;
  for (const SelectedTableCell& cell : selection.GetCells()) units += cell.row_span * cell.column_span;
  return units > 0 && units == bounds.row_count * bounds.column_count;
}

void CJXQPDF_TableEditHandle::Reselect(const TableCellSelection& places) {
  selection.Clear();
  for (const SelectedTableCell& place : places.GetCells()) SelectCellAt(place.row, place.column);
}

std::vector<CJXQPDF_PageObject*> CJXQPDF_TableEditHandle::GetObjects() const {
  std::vector<CJXQPDF_PageObject*> objects = drawing.GetObjects();
  objects.insert(objects.end(), drawing.GetCompanions().begin(), drawing.GetCompanions().end());
  ForEachCell([&](const CellPtr& cell) {
    for (const auto& content : cell->GetContents()) {
      const std::vector<CJXQPDF_PageObject*> own = content->GetObjects();
      objects.insert(objects.end(), own.begin(), own.end());
    }
  });
  return objects;
}

void CJXQPDF_TableEditHandle::MoveBy(CJXQ_PointF by) {
  // The grid moves first, since RecomputeGeometry at the end takes the rectangles of the cells
  // from it.
  for (float& x : grid.xs) x += by.x;
  for (float& y : grid.ys) y += by.y;
  drawing.MoveBy(*this, by);
  std::set<const CJXQPDF_FormObject*> moved_forms;  // several contents may lie in one
  ForEachCell([&](const CellPtr& cell) {
    for (const auto& content : cell->contents) {
      const auto handle = content.lock();
      // Of the contents that share a form, only the first is told to move; for the others the
      // insertion fails, and the form is not moved twice.
      if (handle && (!handle->form || moved_forms.insert(handle->form).second)) handle->MoveBy(by);
    }
  });
  RecomputeGeometry();
}

std::set<CJXQPDF_PageObject*> CJXQPDF_TableEditHandle::CollectPageObjects() const {
  std::set<CJXQPDF_PageObject*> objects;
  const auto add_contents = [&](const CellPtr& cell) {
    for (const auto& content : cell->GetContents()) {
      if (const auto* const table = dynamic_cast<const CJXQPDF_TableEditHandle*>(content.get())) {
        // A nested table collects its contents by its own selection, if it has one.
        objects.merge(table->CollectPageObjects());
      } else if (const auto* const text = dynamic_cast<const CJXQPDF_TextEditHandle*>(content.get())) {
        for (const TextBoxLine& line : text->GetTextBoxRecord().lines) {
          for (const auto& object : line.objects) objects.insert(object->object);
          for (const MergePathRect& decoration : line.decorations) objects.insert(decoration.path);
        }
      } else if (CJXQPDF_PageObject* const object = content->GetPageObject()) {
        objects.insert(object);
      }
    }
  };
  // A selection limits the contents, but not the rulings and fills, which are added in full below.
  if (HasSelection()) {
    std::ranges::for_each(SelectedCells(), add_contents);
  } else {
    ForEachCell(add_contents);
  }
  for (CJXQPDF_PageObject* const object : drawing.GetObjects()) objects.insert(object);
  objects.erase(nullptr);
  return objects;
}

CJXQ_FloatRect CJXQPDF_TableEditHandle::CellContentRect(int row, int column) const {
  const CellPtr cell = CellAt(row, column);
  return cell ? cell->GetContentBounds() : CJXQ_FloatRect{};
}

pdf::Argb CJXQPDF_TableEditHandle::GroundOf(const Cell& cell) const {
  // The sources are tried in order: the cell's own background, the ground that the page has under
  // the cell, the colour of letters in the table, and last white. Only the first works without a
  // page, so a cell without a background needs a table that has one.
  if (cell.background >= 0) return pdf::kOpaqueBlack | static_cast<pdf::Argb>(cell.background);
  const CJXQPDF_Page& pdf_page = *GetPDFPage();
  if (const auto ground = pdf::GroundUnder(cell.GetRect(), pdf_page)) return *ground;
  const CJXQ_FloatRect table = GetObjectRect();
  // The first suitable text in the page's list of objects decides. It must lie wholly in the
  // table, with no ground found under it; its colour then picks black or white.
  for (const auto& object : pdf_page.GetObjects()) {
    const CJXQ_FloatRect& box = object->GetPaintedBox();
    if (!object->IsText() || !object->color_state || !table.ContainsRect(box) ||
        pdf::GroundUnder(box, pdf_page))
      continue;
    // Those on an opaque ground of their own, as in a dark head, say nothing of a pale logo over the page.
    const CJXQ_PointF centre = box.Center();
    const CellPtr around = CellAtPoint(centre);
    // Only a filled path with full alpha over the centre of the text counts, and only in a cell
    // that has a background.
    const auto hides_picture = [&](const CJXQPDF_PageObject* drawn) {
      return drawn && drawn->IsPath() && drawn->AsPath()->IsFilled() &&
             drawn->general_state.GetFillAlpha() == 1 &&
             drawn->GetPaintedBox().ContainsPoint(centre.x, centre.y);
    };
    if (around && around->background >= 0 && std::ranges::any_of(drawing.GetObjects(), hides_picture))
      continue;
    const std::optional<pdf::Rgb8> letters = object->color_state->fill_color.GetRGB();
    if (letters) return pdf::BlackOrWhiteOn(letters->AsRgbWord());
  }
  return pdf::kOpaqueWhite;
}

std::set<int> CJXQPDF_TableEditHandle::SelectedColumnStarts() const {
  std::set<int> selected = selection.CollectRowsAndColumns().columns;
  // Columns in which no cell starts, such as those lying wholly inside merged cells, are dropped.
  std::erase_if(selected, [&](int column) { return IsColumnStart(column) < 0; });
  return selected;
}

std::set<int> CJXQPDF_TableEditHandle::SelectedRowStarts() const {
  std::set<int> starts, selected = selection.CollectRowsAndColumns().rows;
  ForEachCell([&](const CellPtr& cell) { starts.insert(cell->row); });
  // Rows in which no cell starts are dropped likewise.
  std::erase_if(selected, [&](int row) { return !starts.contains(row); });
  return selected;
}
