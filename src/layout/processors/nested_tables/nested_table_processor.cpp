/*
 * Finds ruled tables and frames whose cells hold rows and columns of their own, and rebuilds each
 * as one table with a finer grid. The candidates are gathered first, then ProcessTable takes them
 * one by one. It cuts the cells against the old grid, adds the new positions to the lines, and
 * looks up a place for the pieces and for the cells that stay. It can give up until all have a
 * place, as the tree is still unchanged; after that RebuildTable replaces the table's children.
 */
#include "layout/processors/nested_tables/nested_table_processor.h"

#include <algorithm>
#include <set>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/nested_tables/cell_regions.h"
#include "layout/processors/separate/row_numbers.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// ---- Which tables

// A page or a cell that is nothing but a table bears the note for it.
LRMode ModeOf(const Element& table) {
  const Element* owner = table.GetOwner();
  return table.HasAttr(attr::kLRMode) || !owner ? table.GetAttr(attr::kLRMode)
                                                : owner->GetAttr(attr::kLRMode);
}

bool IsRuledTable(const Element& table) {
  const LRMode mode = ModeOf(table);
  return mode == LRMode::kBordered || mode == LRMode::kHalfTable || mode == LRMode::kBackgroundHalfTable;
}

// A frame around all of a page is no table.
bool IsPageFillingFrame(const Element& frame) {
  constexpr float kMostOfPage = 0.85f;
  const Element* parent = frame.GetOwner();
  if (!parent || !(parent->Is(StructureType::kRoot) || parent->Is(StructureType::kDocument))) return false;
  // The frame itself is counted, so a count of one means that nothing but decorations and
  // artifacts stands beside it.
  const auto others = std::ranges::count_if(Children(*parent), [](const Element* child) {
    return !child->Is(StructureType::kDecoration) && !child->Is(StructureType::kArtifacts);
  });
  const CJXQDFLR_Rect box = BoxOf(frame), page = frame.GetRecognizeContext().GetPageRect();
  // On a page of 600 by 800 the frame must be at least 510 wide and 680 high. One of full width
  // and half the height can still be a table.
  return others <= 1 && box.Width() >= kMostOfPage * page.Width() &&
         box.Height() >= kMostOfPage * page.Height();
}

bool HasSingleContent(const Element& frame) {
  int groups = 0;
  // The number of groups is compared after all_of has run, which && guarantees. An empty frame
  // passes all_of but has no group and is refused, as are two groups.
  return std::ranges::all_of(Children(frame),
                             [&](const Element* child) {
                               groups += child->Is(StructureType::kGroup);
                               return child->Is(StructureType::kGroup) || child->Is(StructureType::kRulings);
                             }) &&
         groups == 1;
}

void CollectNestTableCandidates(Element& element, StructureList& tables) {
  // A frame around a table and other things is no table itself.
  const bool is_frame = element.Is(StructureType::kFrame) && HasSingleContent(element) &&
                        !IsPageFillingFrame(element) &&
                        CollectDescendants(element, StructureType::kTable).empty();
  // The search ends here whether or not the table is taken, so no candidate lies inside another
  // and rebuilding one cannot dissolve the next.
  if (element.Is(StructureType::kTable) || is_frame) {
    if (IsRuledTable(element)) tables.push_back(&element);
    return;
  }
  for (Element* child : Children(element)) {
    if (!child->Is(StructureType::kArtifacts) && !child->Is(StructureType::kFigure)) {
      CollectNestTableCandidates(*child, tables);
    }
  }
}

// ---- Building them anew

void AppendAll(StructureList& list, const StructureList& more) {
  list.insert(list.end(), more.begin(), more.end());
}

// Gives figures behind the content to the region that they lie in. Returns those that lie in none.
StructureList AssignFiguresToRegions(const StructureList& figures, NestTableRegions& regions) {
  StructureList left;
  for (Element* figure : figures) {
    // The first region around the whole figure takes it. A figure that reaches across two regions
    // fits in neither and is returned.
    const auto region = std::ranges::find_if(
        regions, [&](const CJXQDFLR_NestTableRegion& each) { return each.rect.Contains(BoxOf(*figure)); });
    (region == regions.end() ? left : region->elements).push_back(figure);
  }
  return left;
}

// Either region or element is set, not both. The span stays empty until the lines of all cuts are
// known.
struct NewCell {
  CJXQDFLR_NestTableRegion* region;  // null for a cell that stays
  Element* element;
  CellSpan span;
};

// Boxes below each other are no table, nor is a title above texts that stand side by side:
//
//   +-------------------------+
//   |   News from the harbour |
//   | Some text     | Photo   |
//   +-------------------------+
bool HasRowsWithColumns(std::span<const NewCell> cells) {
  constexpr size_t kFewestRows = 2;
  std::set<int> rows;
  // In the drawing, the title and the text begin in column 0 and are skipped; the photo adds its
  // row, which makes one row and gives false. The end of a span is excluded: rows 0 to 2 add 0 and
  // 1.
  for (const NewCell& cell : cells) {
    if (cell.span.columns.begin == 0) continue;
    for (int row = cell.span.rows.begin; row < cell.span.rows.end; ++row) rows.insert(row);
  }
  return rows.size() >= kFewestRows;
}

Element& BuildCell(CJXQDFLR_RecognizeContext& context, CJXQDFLR_NestTableRegion& region) {
  // The elements are moved out of the region, so its list must not be used afterwards. An empty
  // region gets a cell too, or the grid would have a hole.
  Element& cell =
      region.elements.empty()
          ? NewLeaf(context, StructureType::kTableCell, {}, ContentsKind::kTextRun)
          : NewGroup(context, StructureType::kTableCell, std::move(region.elements), ContentsKind::kFlow);
  cell.CopyAttrsFrom(region.attributes);
  cell.SetRect(region.rect);
  cell.SetAttr(attr::kBorderStyle, region.borders.styles);
  cell.SetAttr(attr::kBorderColor, region.borders.colors);
  cell.SetAttr(attr::kBorderThickness, region.borders.widths);
  return cell;
}

// Returns the elements that held the cells before.
StructureList RebuildTable(Element& table, std::vector<NewCell>& plan, std::span<const CutCell> cuts) {
  CJXQDFLR_RecognizeContext& context = table.GetRecognizeContext();
  const bool was_frame = table.Is(StructureType::kFrame);
  StructureList rulings, others, dissolved;
  for (Element* child : TakeChildren(table)) {
    // Rows and the parts around them are dissolved because new rows take their place. In a frame
    // that goes for all children except rulings; in a table, other children are kept and put after
    // the rows.
    const bool holds_cells = child->Is(StructureType::kTableRow) || child->Is(StructureType::kTableHead) ||
                             child->Is(StructureType::kTableBody) || child->Is(StructureType::kTableFoot) ||
                             was_frame;
    (child->Is(StructureType::kRulings) ? rulings : holds_cells ? dissolved : others).push_back(child);
  }
  StructureList cells;
  for (NewCell& planned : plan) {
    Element& cell = planned.region ? BuildCell(context, *planned.region) : *planned.element;
    cell.SetAttr(attr::kRowColSpan, planned.span);
    cells.push_back(&cell);
  }
  for (const CutCell& cut : cuts) {
    for (Element* rule : cut.rules) {
      // The rules lay inside cells that were cut. Their content moves to new leaves right below
      // the table, beside the rulings it had before.
      rulings.push_back(&NewLeaf(context, StructureType::kRulings, DetachContentElementsDeep(*rule)));
    }
  }
  // The plan lists the cells that stay before the new pieces, so they are put in order of columns
  // before they are dealt out to rows. Columns 0 to 1 come before 0 to 2.
  std::ranges::stable_sort(cells, {}, [](const Element* cell) {
    const CJXQDFLR_IntRange columns = cell->GetAttr(attr::kRowColSpan).columns;
    return std::pair(columns.begin, columns.end);
  });
  StructureList children = rulings;
  for (StructureList& row : TakeRows(cells, CountRows(cells))) {
    children.push_back(
        &NewGroup(context, StructureType::kTableRow, std::move(row), ContentsKind::kSideBySide));
  }
  AppendAll(children, others);
  table.SetType(StructureType::kTable);
  table.GetContents().SetStructureChildren(std::move(children), ContentsKind::kStacked);
  return dissolved;
}

void ProcessTable(Element& table) {
  const std::vector<PlacedCell> cells = CollectTableCells(table);
  std::optional<TableLines> lines = BuildGridLines(cells);
  if (!lines) return;
  std::vector<CutCell> cuts;
  std::vector<NewCell> plan;
  for (const PlacedCell& cell : cells) {
    // The lines do not change during this loop, so cutting one cell has no influence on how the
    // next is cut.
    if (std::optional<CutCell> cut = SplitCellContent(cell, {cells, *lines})) {
      cuts.push_back(std::move(*cut));
    } else {
      plan.push_back({nullptr, cell.element, {}});
    }
  }
  if (cuts.empty()) return;

  StructureList left_over;
  for (CutCell& cut : cuts) {
    for (const Axis axis : {Axis::X, Axis::Y}) {
      for (const float position : cut.positions[axis])
        (*lines)[axis].InsertRange(CJXQDFLR_FloatRange::At(position));
    }
    // The plan points into the regions, so this waits until cuts has stopped growing.
    for (CJXQDFLR_NestTableRegion& region : cut.regions) plan.push_back({&region, nullptr, {}});
  }
  // Cells that stay need a new span too. With lines at 0, 100 and 200, a cut at 60 moves a cell at
  // 100 to 200 from column 1 to column 2, and an uncut cell at 0 to 100 now covers two columns.
  for (NewCell& planned : plan) {
    const std::optional<CellSpan> span =
        FindSpan(planned.region ? planned.region->rect : BoxOf(*planned.element), *lines);
    if (!span) return;  // a cell without a place would vanish
    planned.span = *span;
  }
  if (table.Is(StructureType::kFrame) && !HasRowsWithColumns(plan)) return;
  // The figures must be handed out before RebuildTable, because BuildCell moves the elements of
  // the regions into the new cells.
  for (CutCell& cut : cuts) AppendAll(left_over, AssignFiguresToRegions(cut.backgrounds, cut.regions));
  const StructureList dissolved = RebuildTable(table, plan, cuts);
  // Figures that fit no region go next to the table, at the end of its owner's children.
  if (!left_over.empty() && table.GetOwner()) {
    ChildEdit siblings(*table.GetOwner());
    AppendAll(siblings.items, left_over);
  }
  // The old holders are retired last, when the new table has taken over the cells and contents
  // that were below them.
  for (Element* element : dissolved) Retire(*element);
}

}  // namespace

Status CJXQDFLR_NestTableProcessor::Run(IJXQDFLR_CallBack* callback) {
  Element* root = context().result_root;
  if (!root) return kFinished;
  // All candidates are collected before the first is rebuilt, so the search does not meet tables
  // made here. The list and the cursor are kept in the state, not in locals, so they outlast a
  // single call.
  return RunStages(state_->cursor,
                   {[&] { CollectNestTableCandidates(*root, state_->tables); },
                    [&] {
                      return ForEachItem(state_->cursor, state_->tables,
                                         [](Element* table) { ProcessTable(*table); });
                    }},
                   callback);
}

}  // namespace layout
