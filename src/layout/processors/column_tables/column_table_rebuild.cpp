// Cells that hold columns or stacks of their own are cut along these, so that the table is one plain grid:
//
//   [ a | [b | c] ]      [ a | b | c ]
//   [ d |    e    ]  ->  [ d |   e   ]
//
// The grid is worked out from the boxes first. The tree changes only when every part has found its place.

#include "layout/processors/column_tables/column_table_rebuild.h"

#include <algorithm>
#include <deque>

#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

using enum StructureType;
using GridCells = std::vector<CJXQDFLR_CPGridCell>;

struct GridPlan {
  GridCells cells;
  std::vector<CJXQDFLR_CPRule> rules;
  StructureList dissolved;  // groups whose children have become cells or rules

  void AddRule(CJXQDFLR_StructureElement& element) {
    rules.emplace_back();
    rules.back().element = &element;
  }
};

// The part of `outer` that has `inner` on that side.
CJXQDFLR_Rect CellSideBand(CJXQDFLR_Rect outer, const CJXQDFLR_Rect& inner, Side side) {
  base::EdgeOf(outer, side) = inner.Edge(Opposite(side));
  return outer;
}

// Where the parts of a cell begin and end, in the order in which they are read.
struct SplitSides {
  SplitSides(WritingDirection direction, bool by_rows)
      : start(ColumnFrame(direction).SideOf(by_rows ? kHead : kLineStart)), end(Opposite(start)) {}

  Axis axis() const { return AxisOf(start); }

  Side start, end;
};

// One cell for each part of the group, with the separators beside it as borders. Separators become rules, and
// what is blank before, behind or between them an empty cell.
GridCells SplitIntoGridCells(const CJXQDFLR_Rect& box, const CJXQDFLR_StructureElement& group,
                             WritingDirection direction, const SplitSides& sides, GridPlan& plan) {
  const StructureSpan children = Children(group);
  std::vector<char> is_separator;
  for (const auto* child : children) is_separator.push_back(IsSeparatorBlock(*child, direction));

  GridCells cells;
  const auto add_band = [&](const CJXQDFLR_Rect& band, CJXQDFLR_StructureElement* before,
                            CJXQDFLR_StructureElement* behind) {
    if (!band.HasArea()) return;
    CJXQDFLR_CPGridCell& cell = cells.emplace_back();
    cell.source = CellSource::kNothing;
    cell.rect = band;
    cell.borders[sides.start].element = before;
    cell.borders[sides.end].element = behind;
  };
  for (size_t index = 0; index < children.size(); ++index) {
    CJXQDFLR_StructureElement* const child = children[index];
    CJXQDFLR_StructureElement* const before =
        index > 0 && is_separator[index - 1] ? children[index - 1] : nullptr;
    CJXQDFLR_StructureElement* const behind =
        index + 1 < children.size() && is_separator[index + 1] ? children[index + 1] : nullptr;
    if (!is_separator[index]) {
      CJXQDFLR_CPGridCell& cell = cells.emplace_back();
      cell.element = child;
      cell.borders[sides.start].element = before;
      cell.borders[sides.end].element = behind;
      continue;
    }
    plan.AddRule(*child);
    if (child->Is(kRulings)) continue;
    const CJXQDFLR_Rect ahead = CellSideBand(box, BoxOf(*child), sides.end);
    if (before) add_band(CellSideBand(box, BoxOf(*before), sides.start).Intersection(ahead), before, child);
    if (index == 0) add_band(ahead, nullptr, child);
    if (index + 1 == children.size()) add_band(CellSideBand(box, BoxOf(*child), sides.start), child, nullptr);
  }
  return cells;
}

// Stretches the cells along the axis until they meet halfway and fill the extent.
void TileExtentAmongCells(const CJXQDFLR_FloatRange& extent, GridCells& cells, const SplitSides& sides) {
  const Axis axis = sides.axis();
  const bool ascends = sides.start == LowSide(axis);
  for (size_t index = 0; index + 1 < cells.size(); ++index) {
    float& end = base::EdgeOf(cells[index].rect, sides.end);
    float& next_start = base::EdgeOf(cells[index + 1].rect, sides.start);
    end = next_start = (end + next_start) / 2;
  }
  if (cells.empty()) return;
  CJXQDFLR_Rect &lowest = ascends ? cells.front().rect : cells.back().rect,
                &highest = ascends ? cells.back().rect : cells.front().rect;
  float &low = base::EdgeOf(lowest, LowSide(axis)), &high = base::EdgeOf(highest, HighSide(axis));
  low = std::min(low, extent.lo);
  high = std::max(high, extent.hi);
}

// The parts of a cell as cells that fill it.
GridCells SplitGridCell(const CJXQDFLR_CPGridCell& cell, WritingDirection direction, const SplitSides& sides,
                        GridPlan& plan) {
  const Axis along = sides.axis(), across = Other(along);
  GridCells parts = SplitIntoGridCells(cell.rect, *cell.element, direction, sides, plan);
  plan.dissolved.push_back(cell.element);
  for (CJXQDFLR_CPGridCell& part : parts) {
    if (part.element) part.rect = BoxOf(*part.element);
    for (const Side side : base::kSides) {
      if (const auto* rule = part.borders[side].element) part.rect.Union(BoxOf(*rule));
    }
  }
  TileExtentAmongCells(Along(cell.rect, along), parts, sides);
  for (CJXQDFLR_CPGridCell& part : parts) {
    part.rect = CJXQDFLR_Rect::FromRanges(along, Along(part.rect, along),
                                          Along(part.rect, across).United(Along(cell.rect, across)));
  }
  ResolveCellBorders(parts);
  return parts;
}

// The parts of a cell have its borders around them.
void HandDownBorders(CJXQDFLR_CPGridCell cell, const SplitSides& sides, GridCells& parts) {
  if (parts.empty()) return;
  ReadCellBorderAttrs(cell);
  const Axis across = Other(sides.axis());
  for (CJXQDFLR_CPGridCell& part : parts) {
    for (const Side side : {LowSide(across), HighSide(across)}) part.borders[side] = cell.borders[side];
  }
  parts.front().borders[sides.start] = cell.borders[sides.start];
  parts.back().borders[sides.end] = cell.borders[sides.end];
}

// Whether the parts of a group are stacked, and more than separators.
bool IsStackOfParts(CJXQDFLR_StructureElement& group) {
  const WritingDirection direction = GetColumnWritingMode(group);
  return ChildrenAllLackColumnSpan(group) && !ChildrenOverlapAlongBlock(group, direction) &&
         !std::ranges::all_of(Children(group),
                              [&](const auto* child) { return IsSeparatorBlock(*child, direction); });
}

bool HasNestedColumnContent(CJXQDFLR_StructureElement& table, const ColumnWork& work) {
  if (!IsOpenColumnTable(table, work)) return false;
  StructureList queue{&table};
  for (size_t next = 0; next < queue.size(); ++next) {
    CJXQDFLR_StructureElement& at = *queue[next];
    if (Children(at).empty() || (at.Is(kGroup) && !IsStackOfParts(at))) continue;
    for (CJXQDFLR_StructureElement* child : Children(at)) {
      if (child->Is(kColumnSet) || IsOpenColumnTable(*child, work)) return true;
      if (!child->Is(kTable) && !child->Is(kFrame)) queue.push_back(child);
    }
  }
  return false;
}

// Cuts the cells, the first of which is the whole table, until nothing in them can be cut.
class TableSplitter {
 public:
  TableSplitter(CJXQDFLR_StructureElement& table, const ColumnWork& work) : work_(work) {
    open_.emplace_back();
    open_.back().element = &table;
    open_.back().rect = BoxOf(table);
  }

  GridPlan SplitAll() {
    for (; !open_.empty(); open_.pop_front()) {
      if (!SplitFurther(open_.front())) Keep(open_.front());
    }
    return std::move(plan_);
  }

 private:
  bool SplitFurther(const CJXQDFLR_CPGridCell& cell) {
    if (!cell.element || Children(*cell.element).empty()) return false;
    CJXQDFLR_StructureElement& element = *cell.element;
    switch (element.GetType()) {
      case kColumnSet:
        return Split(cell, GetColumnWritingMode(element), /*by_rows=*/false);
      case kGroup:
        return IsStackOfParts(element) && Split(cell, GetColumnWritingMode(element), /*by_rows=*/true);
      case kTable:
        return IsOpenColumnTable(element, work_) &&
               Split(cell, WritingDirection::kLeftToRight, /*by_rows=*/true);
      case kTableRow:
        return Split(cell, WritingDirection::kLeftToRight, /*by_rows=*/false);
      case kTableHeaderCell:
      case kTableCell:
        if (!HasSingleNonRuleChild(element)) return false;
        open_.push_back(Unwrap(cell));
        return true;
      default:
        return false;
    }
  }

  bool Split(const CJXQDFLR_CPGridCell& cell, WritingDirection direction, bool by_rows) {
    const SplitSides sides(direction, by_rows);
    GridCells parts = SplitGridCell(cell, direction, sides, plan_);
    HandDownBorders(cell, sides, parts);
    open_.insert(open_.end(), parts.begin(), parts.end());
    return true;
  }

  // What a cell holds, in its place.
  CJXQDFLR_CPGridCell Unwrap(CJXQDFLR_CPGridCell cell) {
    ReadCellBorderAttrs(cell);
    plan_.dissolved.push_back(cell.element);
    for (CJXQDFLR_StructureElement* child : Children(*plan_.dissolved.back())) {
      if (child->Is(kRulings)) {
        plan_.AddRule(*child);
      } else {
        cell.element = child;
      }
    }
    cell.rect.Union(BoxOf(*cell.element));
    return cell;
  }

  void Keep(CJXQDFLR_CPGridCell cell) {
    if (cell.element && (cell.element->Is(kTableCell) || cell.element->Is(kTableHeaderCell))) {
      ReadCellBorderAttrs(cell);
      cell.source = CellSource::kCell;
    }
    plan_.cells.push_back(std::move(cell));
  }

  const ColumnWork& work_;
  std::deque<CJXQDFLR_CPGridCell> open_;
  GridPlan plan_;
};

void BuildTable(GridPlan plan, CJXQDFLR_StructureElement& table) {
  const GridEdges edges = CollectCellEdgeRanges(plan.cells);
  if (plan.cells.empty() || !AssignCellGridSpans(plan.cells, edges)) return;
  for (CJXQDFLR_StructureElement* element : plan.dissolved) {
    TakeChildren(*element);
    if (element != &table) Retire(*element);
  }
  BuildGridTableStructure(plan.cells, plan.rules, edges, table);
}

}  // namespace

bool IsOpenColumnTable(const CJXQDFLR_StructureElement& element, const ColumnWork& work) {
  return element.Is(kTable) && HasCode(element, attr::kDecoration, Decoration::kColumnTable) &&
         !work.HasMark(element, kTableOfColumns | kParallelTable);
}

bool HasSingleNonRuleChild(const CJXQDFLR_StructureElement& element) {
  return std::ranges::count_if(Children(element), [](const auto* child) { return !child->Is(kRulings); }) ==
         1;
}

void ResplitNestedColumnSet(CJXQDFLR_StructureElement& set, WritingDirection direction, bool by_rows) {
  CJXQDFLR_CPGridCell whole;
  whole.element = &set;
  whole.rect = BoxOf(set);
  GridPlan plan;
  plan.cells = SplitGridCell(whole, direction, SplitSides(direction, by_rows), plan);
  BuildTable(std::move(plan), set);
}

Visit StepRebuildColumnTables(CJXQDFLR_StructureElement& element, ColumnWork& work) {
  if (HasNestedColumnContent(element, work)) BuildTable(TableSplitter(element, work).SplitAll(), element);
  return Visit::kDescend;
}

}  // namespace layout
