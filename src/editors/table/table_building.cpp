// Converts tables that were recognised on a page, or pasted, into tables that can be edited.

#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>
#include <unordered_set>

#include "editors/manager/edit_manager.h"
#include "editors/table/model/cell_margins.h"
#include "editors/table/table_editor.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"

namespace {

std::vector<CJXQPDF_PageObject*> DrawnBy(const MergeSectionRecord& record) {
  std::vector<CJXQPDF_PageObject*> objects = record.ruling_objects;
  for (const auto& row : record.rows) {
    for (const MergeTableCell& cell : row)
      objects.insert(objects.end(), cell.background_objects.begin(), cell.background_objects.end());
  }
  return objects;
}

// Whether a path draws nothing outside of the table, so that it can be replaced by new rulings.
bool DrawsOnlyWithin(const CJXQPDF_PageObject& object, const CJXQ_FloatRect& page, CJXQ_FloatRect table) {
  constexpr float kMargin = 5;
  table.Inflate(kMargin, kMargin);
  // What counts is the visible part. For a table from 100 to 300, widened to 95 to 305, a path
  // from 50 to 400 passes if its clip box runs from 98 to 302.
  CJXQ_FloatRect shown = object.GetPaintedBox().Normalized();
  shown.Intersect(page);
  if (object.clip_path) {
    const CJXQ_FloatRect clip = object.clip_path.GetClipBox().Normalized();
    // An empty clip box is ignored; intersecting with it would make any path pass as invisible.
    if (!clip.IsEmpty()) shown.Intersect(clip);
  }
  return shown.IsEmpty() || table.ContainsRect(shown);
}

// Whether the text runs askew, as in a table that was turned by some degrees.
bool IsAskew(const TextBoxBlock& block) {
  constexpr float kQuarterTurn = 90, kTolerance = 1;
  // The remainder is taken to the nearest quarter turn: 89.5 degrees give -0.5 and count as
  // straight, 92 give 2 and count as askew. The block must have a first line with at least one
  // object.
  return std::abs(std::remainder(block.lines.front().objects.front()->angle, kQuarterTurn)) > kTolerance;
}

// Tells which sides of a cell lie on the edge of the table, in the order left, bottom, right, top.
// Merged cells count by their last row and column: in a table of 3 columns, a cell in column 1
// that spans 2 has an outer right side.
base::PerSide<bool> OuterSides(const CJXQPDF_TableEditHandle& table, const CJXQPDF_TableDataCell& cell) {
  return {cell.column == 0, cell.LastRow() == table.GetRowCount() - 1,
          cell.LastColumn() == table.GetColumnCount() - 1, cell.row == 0};
}

// A frame that is drawn right around the cells, which have no outer borders of their own, becomes these.
// Returns null if there is none.
CJXQPDF_PageObject* TakeFrame(const CJXQPDF_Page& page, CJXQPDF_TableEditHandle& table) {
  constexpr float kSamePlace = 1;
  TableBorderGrid& grid = table.grid;
  bool has_borders = false;
  // One outer border on any cell is enough to leave frames alone.
  table.ForEachCell([&](const TableCellPtr& cell) {
    const base::PerSide<bool> is_outer = OuterSides(table, *cell);
    for (const base::Side side : base::kSides)
      has_borders = has_borders || (is_outer[side] && cell->sides[side].IsPresent());
  });
  if (has_borders) return nullptr;
  for (const auto& object : page.GetObjects()) {
    const CJXQPDF_PathObject* const path = object->AsPath();
    // Only a path that is stroked and not filled can be a frame; a filled one might be a
    // background.
    if (!path || !path->stroke || path->IsFilled() || !path->stroke_style || !path->color_state) continue;
    const std::optional<CJXQ_FloatRect> frame = path->path->IsRectTransformed(&path->matrix);
    const std::optional<pdf::Rgb8> color = path->color_state->stroke_color.GetRGB();
    const auto is_at = [&](float edge, float place) { return std::abs(edge - place) < kSamePlace; };
    if (!frame || !color || !is_at(frame->left, grid.xs.front()) || !is_at(frame->right, grid.xs.back()) ||
        !is_at(frame->top, grid.ys.front()) || !is_at(frame->bottom, grid.ys.back()))
      continue;
    const float width = path->matrix.TransformDistance(path->stroke_style->line_width);
    const bool is_dashed = !path->stroke_style->dashes.empty();
    const TableBorderSide border = {.color = static_cast<int>(color->AsRgbWord()),
                                    .style = is_dashed ? TableBorderSide::kDashed : TableBorderSide::kSolid,
                                    .width = width,
                                    .shown = true};
    // The edges go to the outside of the line, because MoveOuterEdges later takes them back by
    // half the border width. A frame at 100 with a width of 2 gives 99 here and 100 there.
    grid.xs.front() = frame->left - width / 2;
    grid.xs.back() = frame->right + width / 2;
    grid.ys.front() = frame->top + width / 2;
    grid.ys.back() = frame->bottom - width / 2;
    table.ForEachCell([&](const TableCellPtr& cell) {
      const base::PerSide<bool> is_outer = OuterSides(table, *cell);
      for (const base::Side side : base::kSides) {
        if (is_outer[side]) cell->sides[side] = border;
      }
      table.CopyBordersToGrid(*cell);
    });
    // The caller adds the path to the originals, since the cells now have its line as their
    // border.
    return object.get();
  }
  return nullptr;
}

// The pictures and drawings in a cell. A path that lies in several rows and reaches far beyond this one, as
// where one path colours them all, belongs to the whole table.
std::vector<CJXQPDF_PageObject*> ObjectsIn(const MergeTableCell& cell, const MergeSectionRecord& record) {
  // A path may reach beyond the cell by less than half its height. For a cell from 100 to 120, one
  // from 95 to 125 stays with the cell, while one from 60 to 140 goes to the table if another row
  // lists it, too.
  const float most_beyond = 0.5f * cell.rect.Height();
  const auto belongs_to_table = [&](CJXQPDF_PageObject* object) {
    const CJXQ_FloatRect& box = object->GetPaintedBox();
    if (!object->IsPath() ||
        (box.bottom > cell.rect.bottom - most_beyond && box.top < cell.rect.top + most_beyond))
      return false;
    const auto holds_it = [object](const MergeTableCell& other) {
      return std::ranges::find(other.objects, object) != other.objects.end();
    };
    // Counts rows, not cells, so a path across several cells of a single row remains part of their
    // contents.
    return std::ranges::count_if(record.rows,
                                 [&](const auto& row) { return std::ranges::any_of(row, holds_it); }) > 1;
  };
  std::vector<CJXQPDF_PageObject*> objects = cell.objects;
  std::erase_if(objects, belongs_to_table);
  return objects;
}

// The drawings in the cells, and what underlines or marks their texts.
std::unordered_set<const CJXQPDF_PageObject*> ContentsOf(const MergeSectionRecord& record) {
  std::unordered_set<const CJXQPDF_PageObject*> contents;
  for (const auto& row : record.rows) {
    for (const MergeTableCell& cell : row) {
      for (const CJXQPDF_PageObject* const object : ObjectsIn(cell, record)) contents.insert(object);
      for (const TextBoxBlock& block : cell.blocks) {
        for (const TextBoxLine& line : block.lines)
          for (const MergePathRect& decoration : line.decorations) contents.insert(decoration.path);
      }
    }
  }
  return contents;
}

// Whether it draws a border of the cell, or a corner.
bool IsPieceOfBorder(const CJXQ_FloatRect& box, const CJXQ_FloatRect& cell) {
  constexpr float kThickest = 3, kNearlyAll = 0.9f;
  const bool is_at_side = box.left < cell.left + kThickest || box.right > cell.right - kThickest;
  const bool is_at_end = box.bottom < cell.bottom + kThickest || box.top > cell.top - kThickest;
  const bool is_thin = box.Width() < kThickest, is_flat = box.Height() < kThickest;
  return (is_thin && is_flat && is_at_side && is_at_end) ||
         (is_thin && is_at_side && box.Height() > kNearlyAll * cell.Height()) ||
         (is_flat && is_at_end && box.Width() > kNearlyAll * cell.Width());
}

// Returns the paths in the cells that belong neither to the contents nor to `originals`, and pictures such as
// the tick on a printed box.
std::vector<CJXQPDF_PageObject*> FindCompanions(const CJXQPDF_Page& page, const MergeSectionRecord& record,
                                                const std::vector<CJXQPDF_PageObject*>& originals) {
  constexpr float kReach = 2;
  std::unordered_set<const CJXQPDF_PageObject*> known = ContentsOf(record);
  known.insert(originals.begin(), originals.end());
  CJXQ_FloatRect around = record.rect;
  around.Inflate(kReach, kReach);
  const auto is_in_a_cell = [&record](const CJXQ_FloatRect& box) {
    return std::ranges::any_of(record.rows, [&](const auto& row) {
      return std::ranges::any_of(row,
                                 [&](const MergeTableCell& cell) { return cell.rect.ContainsRect(box); });
    });
  };
  std::vector<CJXQPDF_PageObject*> companions;
  for (const auto& object : page.GetObjects()) {
    const CJXQ_FloatRect& box = object->GetPaintedBox();
    // Paths count anywhere in the slightly enlarged table, even across cells, but a picture only
    // if it lies completely within one cell.
    if (!known.contains(object.get()) &&
        (object->IsPath() ? around.ContainsRect(box) : object->IsImage() && is_in_a_cell(box)))
      companions.push_back(object.get());
  }
  return companions;
}

// The colour of a cell may be painted in pieces, as around and behind each line of its text, and so may its
// borders. What the table has found of them is in `originals`, and gets the rest.
void TakePieces(const CJXQPDF_Page& page, const CJXQPDF_TableEditHandle& table,
                const MergeSectionRecord& record, std::vector<CJXQPDF_PageObject*>& originals) {
  constexpr float kReach = 1.5f;
  std::unordered_set<const CJXQPDF_PageObject*> known = ContentsOf(record);
  known.insert(originals.begin(), originals.end());
  // Finds the cell at a point. As the row lines descend, the search uses greater: with lines at
  // 700, 680 and 660, a y of 690 stops at 680, index 1, and gives row 0. A point outside yields -1
  // or the number of rows or columns, hence the check for null below.
  const auto cell_at = [&table](CJXQ_PointF point) {
    const auto &xs = table.grid.xs, &ys = table.grid.ys;
    const auto row = std::ranges::upper_bound(ys, point.y, std::greater()) - ys.begin() - 1;
    const auto column = std::ranges::upper_bound(xs, point.x) - xs.begin() - 1;
    return table.CellCovering(static_cast<int>(row), static_cast<int>(column));
  };
  for (const auto& object : page.GetObjects()) {
    const CJXQPDF_PathObject* const path = object->AsPath();
    // Only rectangles that are filled and not stroked can be pieces of a background or border.
    if (!path || path->stroke || !path->IsFilled() || !path->path.AsRect() || !path->color_state ||
        known.contains(path))
      continue;
    const CJXQ_FloatRect box = path->GetPaintedBox().Normalized();
    // Neighbours of one colour may share a piece.
    const float inset = std::min(kReach, box.Width() / 2), middle = box.Center().y;
    const TableCellPtr first = cell_at({box.left + inset, middle}),
                       last = cell_at({box.right - inset, middle});
    if (!first || !last) continue;
    CJXQ_FloatRect around = first->GetRect();
    around.UnionNonEmpty(last->GetRect());
    around.Inflate(kReach, kReach);
    if (!around.ContainsRect(box)) continue;
    const std::optional<pdf::Rgb8> color = path->color_state->fill_color.GetRGB();
    const int word = color ? static_cast<int>(color->AsRgbWord()) : -1;
    // The test of `color` keeps a path of unknown colour, whose word is -1, from matching a cell
    // whose background is -1.
    const bool is_ground = color && first->background == word && last->background == word;
    // A piece of background may span two cells if both have its colour, but a piece of border has
    // to lie in a single cell.
    if (is_ground || (first == last && IsPieceOfBorder(box, first->GetRect())))
      originals.push_back(object.get());
  }
}

// Outer borders are drawn within the cells, the others between them.
void MoveOuterEdges(CJXQPDF_TableEditHandle& table) {
  TableBorderGrid& grid = table.grid;
  // All cells along one side share a grid line, so the widest of their borders determines how far
  // it moves.
  base::PerSide<float> widest;
  table.ForEachCell([&](const TableCellPtr& cell) {
    const base::PerSide<bool> is_outer = OuterSides(table, *cell);
    for (const base::Side side : base::kSides) {
      if (is_outer[side] && cell->sides[side].IsPresent())
        widest[side] = std::max(widest[side], cell->sides[side].width);
    }
  });
  const auto move = [](float& edge, float next, float by) {
    // Moves an edge only if it stays short of the next line: by 1 in a column 10 wide, but not in
    // one 0.8 wide, which would turn inside out.
    if (std::abs(next - edge) > std::abs(by)) edge += by;
  };
  move(grid.xs.front(), grid.xs[1], widest.left / 2);
  move(grid.xs.back(), grid.xs[grid.xs.size() - 2], -widest.right / 2);
  move(grid.ys.front(), grid.ys[1], -widest.top / 2);
  move(grid.ys.back(), grid.ys[grid.ys.size() - 2], widest.bottom / 2);
}

}  // namespace

// Returns null if the table is turned, has text that runs askew, doesn't form a complete grid, or
// is drawn by objects that can't be replaced. These checks all precede the handover of page
// objects to table->drawing.
std::shared_ptr<CJXQPDF_TableEditHandle> CJXQPDF_TableEditor::BuildTableFromDescription(
    CPDFSDK_ViewPage& page, const MergeSectionRecord& record) const {
  const CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  if (!pdf_page || !editors::IsNearZero(record.angle)) return nullptr;
  // Objects in forms can't be replaced.
  std::vector<CJXQPDF_PageObject*> originals = DrawnBy(record);
  std::unordered_set<const CJXQPDF_PageObject*> on_page;
  for (const auto& object : pdf_page->GetObjects()) on_page.insert(object.get());
  // One object that isn't directly on the page, or that also draws outside the table, rules out
  // the whole table.
  for (const CJXQPDF_PageObject* const object : originals) {
    if (!on_page.contains(object) || !DrawsOnlyWithin(*object, pdf_page->GetBBox(), record.rect))
      return nullptr;
  }

  auto table = std::make_shared<Table>(&page);
  // The area that texts and drawings take up in each cell, from which ReadMargins works. Cells
  // without contents have no entry.
  std::unordered_map<TableCellPtr, CJXQ_FloatRect> contents;
  for (const auto& row : record.rows) {
    for (const MergeTableCell& description : row) {
      if (description.row < 0 || description.column < 0 || std::ranges::any_of(description.blocks, IsAskew))
        return nullptr;
      auto cell = std::make_shared<Cell>(description);
      cell->SetRect(description.rect);
      CJXQ_FloatRect content;
      for (const TextBoxBlock& block : description.blocks) content.UnionNonEmpty(block.rect);
      for (const CJXQPDF_PageObject* const object : ObjectsIn(description, record))
        content.UnionNonEmpty(object->GetPaintedBox().Normalized());
      // Must come before AddCell, as the pointer is moved away there.
      if (!content.IsEmpty()) contents.emplace(cell, content);
      if (!table->AddCell(std::move(cell))) return nullptr;
    }
  }
  if (!table->BuildGrid() || !table->IsWhole()) return nullptr;
  // The order matters from here on. TakeFrame compares paths with the grid lines as BuildGrid left
  // them, TakePieces looks up cells by these lines, and only then may MoveOuterEdges shift them.
  // The geometry is recalculated before the margins are read from it.
  if (CJXQPDF_PageObject* const frame = TakeFrame(*pdf_page, *table)) originals.push_back(frame);
  // Without any original there is nothing whose remaining pieces could be looked for.
  if (!originals.empty()) TakePieces(*pdf_page, *table, record, originals);
  MoveOuterEdges(*table);
  table->RecomputeGeometry();
  editors::ReadMargins(*table, contents);
  // Needs the complete originals, or their pieces would be taken for companions; and it must run
  // before they are moved into the drawing.
  std::vector<CJXQPDF_PageObject*> companions = FindCompanions(*pdf_page, record, originals);
  table->drawing.SetOriginals(*table, std::move(originals), std::move(companions));
  SetEditDirtyFlags(*table, editors::handle_flag::kWrittenBack);
  return table;
}

// Takes its own copy of the record because the text blocks are moved out of it. Does nothing, not
// even registering the table, if there is no text editor.
void CJXQPDF_TableEditor::FillTableFromDescription(const std::shared_ptr<Table>& table,
                                                   MergeSectionRecord record) {
  IJXQPDF_EditorBase* const text_editor =
      GetManager() ? GetManager()->GetEditorByKind(editors::Kind::Text) : nullptr;
  if (!text_editor) return;
  EditHandleRegistry& registry = GetManager()->GetRegistry();
  // Leads from page objects to their existing handles, so that drawings in the cells keep the
  // handles they have.
  std::unordered_map<const CJXQPDF_PageObject*, Handle*> handles;
  for (const auto& handle : registry.GetPageHandles(table->page)) {
    if (const CJXQPDF_PageObject* const object = handle->GetPageObject())
      handles.emplace(object, handle.get());
  }
  std::vector<TextBoxBlock> blocks;
  // The text editor takes the blocks without their cells. The first object of a block is still the
  // same in the handle made from it, and so leads back to the cell.
  std::unordered_map<const CJXQPDF_PageObject*, TableCellPtr> cells;  // by the first object of each block
  for (auto& row : record.rows) {
    for (MergeTableCell& description : row) {
      const TableCellPtr cell = table->CellAt(description.row, description.column);
      for (TextBoxBlock& block : description.blocks) {
        // Has to read the block before the next line moves it away.
        cells.emplace(block.lines.front().objects.front()->object, cell);
        blocks.push_back(std::move(block));
      }
      // ObjectsIn reads only rectangles and object lists, so it doesn't matter that the blocks are
      // gone already.
      for (const CJXQPDF_PageObject* const object : ObjectsIn(description, record)) {
        if (const auto found = handles.find(object); found != handles.end())
          AddContent(*table, *cell, *found->second);
      }
    }
  }
  for (const CJXQPDF_PageObject* const object : table->drawing.GetCompanions()) {
    // Companions are held by weak pointers, so the table doesn't keep them alive.
    if (const auto found = handles.find(object); found != handles.end())
      table->companions.push_back(found->second->weak_from_this());
  }
  // New handles are recognised by their position: with 12 handles present before the call, those
  // from index 12 on are the new texts. This relies on AddTextHandles appending them.
  const size_t first_new = registry.GetPageHandles(table->page).size();
  text_editor->AddTextHandles(*table->page, std::move(blocks));
  const EditHandleRegistry::Handles& present = registry.GetPageHandles(table->page);
  for (size_t i = first_new; i < present.size(); ++i) {
    const TextBoxBlock& block = static_cast<const CJXQPDF_TextEditHandle&>(*present[i]).GetTextBoxRecord();
    const auto found = cells.find(block.lines.front().objects.front()->object);
    // A text whose first object belongs to none of the blocks stays outside the table.
    if (found != cells.end()) AddContent(*table, *found->second, *present[i]);
  }
  // Comes last, as the loop above casts each handle from first_new on to a text handle, which the
  // table isn't.
  registry.AddHandle(table);
}
