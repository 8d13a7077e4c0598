// Tells the application what to paint over a table: its frame, its controls, and guides for hidden borders.

#include "editors/manager/edit_manager.h"
#include "editors/table/table_controls.h"
#include "editors/table/table_editor.h"
#include "pdf/sdk/page_view.h"

using base::Side;
using editors::TableControls;
using editors::TableZone;
using pdf::TableControl;

namespace {

// Returns guides for borders that both adjacent cells hide. They end at the borders that cross them.
std::vector<pdf::EditGuideLine> CollectGuideSegments(const CJXQPDF_TableEditHandle& table) {
  std::vector<pdf::EditGuideLine> guides;
  table.ForEachCell([&](const TableCellPtr& cell) {
    const CJXQ_FloatRect& rect = cell->GetRect();
    for (const Side side : base::kSides) {
      // There is no neighbour at the outer edge of the table, and then the cell's own side decides
      // alone.
      const TableCellPtr beside = table.CellBeside(*cell, side);
      if (cell->sides[side].IsPresent() || (beside && beside->sides[base::Opposite(side)].IsPresent()))
        continue;
      // A border is centred on the edge of the cell, so half its width reaches inside. With a top
      // edge at 140 and a border 1 wide, the guide starts at 139.5. A hidden crossing border takes
      // nothing off.
      const auto inset = [&](Side across) {
        return cell->sides[across].IsPresent() ? cell->sides[across].width / 2 : 0;
      };
      const float at = base::EdgeOf(rect, side);
      // Left and right sides have a fixed x, so their guides are upright; the others have a fixed
      // y.
      if (base::AxisOf(side) == base::Axis::X) {
        guides.push_back(
            {.from = {at, rect.top - inset(Side::Top)}, .to = {at, rect.bottom + inset(Side::Bottom)}});
      } else {
        guides.push_back(
            {.from = {rect.left + inset(Side::Left), at}, .to = {rect.right - inset(Side::Right), at}});
      }
    }
  });
  return guides;
}

// Gathers what drawing and hovering have in common. Both callers then add to the record before
// they post it.
pdf::TableOverlayRecord MakeOverlay(const CJXQPDF_TableEditHandle& table, const TableControls& controls) {
  pdf::TableOverlayRecord record;
  record.frame = table.GetObjectRect();
  record.hidden_borders = CollectGuideSegments(table);
  record.page_index = table.page->PageViewGetPageIndex();
  record.rotation = table.GetRotation();
  // Without controls the overlay is just the frame and the guides.
  if (!controls) return record;
  record.move_grip = controls.grips().MoveGrip(controls.has_markers());
  record.resize_grip = controls.grips().ResizeGrip(controls.has_markers());
  // Markers and tabs exclude each other: a table that has markers gets no tabs at its bottom and
  // right.
  if (controls.has_markers()) return record;
  record.bottom_tab = controls.grips().BottomTab();
  record.right_tab = controls.grips().RightTab();
  return record;
}

struct HoveredControl {
  TableControl control = TableControl::None;
  TableZone zone = {};
  TableCellPtr cell = nullptr;  // for a zone
};

// The first hit wins, so where areas overlap the frame comes before the resize grip, and both
// before the zones in the order of their list. Without a hit the result has neither control nor
// cell.
HoveredControl FindHovered(const TableControls& controls, CJXQ_PointF point) {
  if (controls.HitsFrame(point)) return {.control = TableControl::Frame};
  if (controls.HitsResizeGrip(point)) return {.control = TableControl::ResizeGrip};
  constexpr std::pair<TableZone, TableControl> kZones[] = {
      {TableZone::BottomTab, TableControl::BottomTab},
      {TableZone::RightTab, TableControl::RightTab},
      {TableZone::RowStart, TableControl::RowAbove},
      {TableZone::RowEnd, TableControl::RowBelow},
      {TableZone::ColumnStart, TableControl::ColumnLeft},
      {TableZone::ColumnEnd, TableControl::ColumnRight},
      {TableZone::RowSelector, TableControl::RowSelector},
      {TableZone::ColumnSelector, TableControl::ColumnSelector}};
  for (const auto& [zone, control] : kZones) {
    // A zone counts as hit just when it yields a cell, so a result with one of these controls has
    // a cell with it. The insertion line relies on that.
    if (TableCellPtr cell = controls.HitZone(point, zone)) return {control, zone, std::move(cell)};
  }
  return {};
}

// Returns the markers at both edges of the row and the column of a cell, on the sides of the table that are
// closer to the pointer.
void AddMarkers(const editors::TableGrips& grips, const CJXQ_FloatRect& cell, CJXQ_PointF pointer,
                TableControl hovered, pdf::TableOverlayRecord& record) {
  // Compares in the orientation that is shown, so left and top mean what the user sees on a turned
  // page too. A pointer exactly at the centre goes to the left and the top.
  const CJXQ_PointF shown = grips.ToShown(pointer), centre = grips.ShownTable().Center();
  const Side for_rows = shown.x <= centre.x ? Side::Left : Side::Right;
  const Side for_columns = shown.y >= centre.y ? Side::Top : Side::Bottom;
  record.row_markers[0] = grips.InsertMarker(cell, Side::Top, for_rows, hovered == TableControl::RowAbove);
  record.row_markers[1] = grips.InsertMarker(cell, Side::Bottom, for_rows, hovered == TableControl::RowBelow);
  record.column_markers[0] =
      grips.InsertMarker(cell, Side::Left, for_columns, hovered == TableControl::ColumnLeft);
  record.column_markers[1] =
      grips.InsertMarker(cell, Side::Right, for_columns, hovered == TableControl::ColumnRight);
  record.row_bar = grips.RowSelector(cell);
  record.column_bar = grips.ColumnSelector(cell);
}

}  // namespace

bool CJXQPDF_TableEditor::DrawHandle(CPDFSDK_ViewPage* page, Handle* handle) {
  const Table* const table = AsTableHandle(handle);
  // The pointer turns into the result: false for a handle that is no table, true for a removed
  // table, which is thereby handled with nothing to paint.
  if (!table || table->IsRemoved()) return table;
  if (table->page != page || table->GetObjectRect().IsEmpty()) return false;
  const TableControls controls(*table, DrawnScale());
  pdf::TableOverlayRecord record = MakeOverlay(*table, controls);
  const CJXQ_PointF pointer = GetManager()->GetLastPointerPoint();
  // The pointer position belongs to the page it was last on, so the page is compared before the
  // position is tested against the frame.
  if (GetManager()->IsPointerDown() && GetManager()->GetLastPointerPage() == page &&
      controls.HitsFrame(pointer))
    record.frame_margin = 0;
  // Marks the selected rows or columns on the bar. This needs a band selection that still spans
  // the table from edge to edge; otherwise the record stays as it was.
  if (controls && controls.has_markers() && table->HasSelection()) {
    const auto bounds = table->SelectionBounds();
    const CJXQ_FloatRect selected =
        table->grid.GetRect(bounds.first_row, bounds.first_column, bounds.row_count, bounds.column_count);
    const editors::Band band = GetManager()->GetBand();
    const bool has_rows = bounds.column_count == table->GetColumnCount();
    const bool has_columns = bounds.row_count == table->GetRowCount();
    // On a table that is shown lying, what looks like a row is a column of the grid, so the two
    // tests swap. With two rows and three columns, selecting the last column gives bounds of two
    // rows by one column, and the bar for rows is the one to mark.
    const bool is_lying = TableControls::IsLying(*table);
    if (band == editors::Band::Rows && (is_lying ? has_columns : has_rows)) {
      record.row_bar = controls.grips().RowSelector(selected);
    } else if (band == editors::Band::Columns && (is_lying ? has_rows : has_columns)) {
      record.column_bar = controls.grips().ColumnSelector(selected);
    }
  }
  PostTable(std::move(record), /*is_edited=*/true);
  return true;
}

void CJXQPDF_TableEditor::AddSelectionFrames(Handle& handle, std::vector<pdf::EditFrameRecord>& frames) {
  const Table* const table = AsTableHandle(&handle);
  if (!table) return;
  // The colour tells which set of controls the table has, so the controls are computed here just
  // for that question.
  const uint32_t color = TableControls(*table, DrawnScale()).has_markers() ? editors::color::kSelectedCell
                                                                           : editors::color::kHoverFill;
  for (const CJXQ_FloatRect& rect : table->SelectedCellRects()) {
    frames.push_back(editors::MakeFrameRecord(*table->page, rect, {}, color));
    frames.back().is_selection = true;
  }
}

bool CJXQPDF_TableEditor::ShowTableHover(Handle* handle) {
  const Table* const table = AsTableHandle(handle);
  if (!table || table->IsRemoved() || table->GetObjectRect().IsEmpty()) return false;
  // A table that belongs to a mixed selection in focus gets no hover of its own.
  const Handle* const focus = GetFocusHandle();
  if (focus && focus->IsMixedHandle() &&
      static_cast<const CJXQPDF_MixedEditHandle*>(focus)->HasMember(handle))
    return false;
  const TableControls controls(*table, DrawnScale());
  pdf::TableOverlayRecord record = MakeOverlay(*table, controls);
  record.frame_margin = 0;
  const CJXQ_PointF pointer = GetManager()->GetLastPointerPoint();
  // Coordinates from another page would hit controls at random, so then the plain overlay is
  // posted.
  if (controls && GetManager()->GetLastPointerPage() == table->page) {
    const editors::TableGrips& grips = controls.grips();
    const std::optional<editors::TableBorderHit> border =
        controls.has_markers() ? HitTableBorder(handle, pointer) : std::nullopt;
    // A border between cells takes precedence over the other controls. It is looked for just on
    // tables with markers.
    HoveredControl hovered =
        border ? HoveredControl{.control = TableControl::CellBorder} : FindHovered(controls, pointer);
    record.under_pointer = hovered.control;
    // A zone brings its own cell, as the pointer may lie outside the table there. Elsewhere the
    // cell below the pointer is used, and there may be none.
    const TableCellPtr cell = hovered.cell ? hovered.cell : table->CellAtPoint(pointer);
    if (cell && controls.has_markers()) AddMarkers(grips, cell->GetRect(), pointer, hovered.control, record);
    if (border) {
      // The direction is an index into the list of sides. Even ones are upright borders with a
      // fixed x, and the line is drawn through the full height or width of the frame, not just
      // along the cell.
      const bool is_upright = border->direction % 2 == 0;
      const CJXQ_FloatRect rect = table->CellRect(border->first, border->second, /*whole=*/true);
      const float at = base::EdgeOf(rect, base::kSides[static_cast<size_t>(border->direction)]);
      record.insertion_line.push_back(
          is_upright ? pdf::EditGuideLine{.from = {at, record.frame.bottom}, .to = {at, record.frame.top}}
                     : pdf::EditGuideLine{.from = {record.frame.left, at}, .to = {record.frame.right, at}});
    } else if (hovered.control >= TableControl::RowAbove && hovered.control <= TableControl::ColumnRight) {
      // The condition compares enumerators, so the four insertion controls must stay next to each
      // other in their enumeration. They come from a zone, hence the cell is set here.
      const Side edge = controls.MarkerAt(pointer, hovered.zone).edge;
      record.insertion_line.push_back(grips.InsertionLine(cell->GetRect(), edge));
    }
  }
  // Posted as not edited, unlike the overlay of the drawn table, so the receiver can tell a mere
  // hover from it.
  PostTable(std::move(record), /*is_edited=*/false);
  return true;
}
