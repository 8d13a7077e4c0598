/*
 * Rebuilds blocks of columns as a table in the structure tree. BuildTableOfBlock starts from a
 * single block: it asks whether the block may be a table at all, has columns and rows found, lets
 * CompleteGrid check and fill the grid, and hands it to BuildTableOfBlocks, which also takes
 * several blocks at once. BuildTableOfBlocks makes all its refusals before it changes the tree;
 * from then on it goes through to the end. It does not complete the grid itself, so the spans and
 * the empty cells must be there before.
 */
#include "layout/processors/column_tables/block_tables.h"

#include <algorithm>
#include <unordered_set>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/column_tables/table_gate.h"

namespace layout {
namespace {

using enum StructureType;
using GridCellList = std::vector<CJXQDFLR_CPGridCell>;

// ---- What may be a table

bool IsSetOfColumns(CJXQDFLR_StructureElement& block) {
  if (GetColumnWritingMode(block) != WritingDirection::kLeftToRight) return false;
  return block.Is(kColumnSet) || (block.Is(kGroup) && HasCode(block, attr::kLRMode, LRMode::kColumn) &&
                                  ChildrenAllLackRowSpan(block) &&
                                  !ChildrenOverlapAlongInline(block, WritingDirection::kLeftToRight));
}

bool HasTextInTwoColumns(const CJXQDFLR_StructureElement& block) {
  const auto has_text = [](CJXQDFLR_StructureElement* column) {
    return column->Is(kSection) || !CollectDescendants(*column, kSection).empty();
  };
  return std::ranges::count_if(Children(block), has_text) >= 2;
}

bool MayBeGridOfText(CJXQDFLR_StructureElement& block) {
  if (!IsSetOfColumns(block)) return false;
  const float line_height = AverageLineThickness(block);
  const ColumnSetFacts facts{block, WritingDirection::kLeftToRight, *block.GetRecognizeContext().result_root,
                             line_height};
  return HasMeasurableColumns(block, facts.direction) && HasOnlyColumnContent(block, line_height) &&
         IsOutsideTableOrFigure(block) && ColumnProportionsLookTabular(facts, Proportions::kRelaxed) &&
         ColumnsShareVerticalBand(block) && HasTextInTwoColumns(block);
}

// ---- The grid as a whole

// Most columns have text that begins, or ends, at one or two places.
bool ColumnsAreAligned(const GridCellList& cells, int column_count) {
  constexpr float kInLine = 0.55f * kDefaultFontSize;
  std::vector<CJXQDFLR_RangeList> starts(column_count), ends(column_count);
  for (const CJXQDFLR_CPGridCell& cell : cells) {
    // Spans must have been assigned. A cell over several columns counts with both its edges in the
    // first of them.
    if (!cell.columns.HasLength() || cell.columns.begin >= column_count) return false;
    for (const CJXQDFLR_StructureElement* element : cell.elements) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      starts[cell.columns.begin].InsertRange(CJXQDFLR_FloatRange::At(box.left));
      ends[cell.columns.begin].InsertRange(CJXQDFLR_FloatRange::At(box.right));
    }
  }
  int aligned = 0, tight = 0;
  for (int column = 0; column < column_count; ++column) {
    CJXQDFLR_RangeList& edges = starts[column];
    edges.MergeCloserThan(kInLine);
    // With three or more places on the left, the right edges get their chance. `edges` refers to
    // the entry in `starts`, which is overwritten and not needed again.
    if (edges.Count() > 2) {
      edges = ends[column];
      edges.MergeCloserThan(kInLine);
    }
    // A column without elements has no places and counts as aligned.
    aligned += edges.Count() <= 2;
    tight += edges.Count() == 1 && edges.At(0).Length() < kInLine;
  }
  // Of three columns two must be aligned, as 2 is more than 1.98; of four, three. Of two, both
  // must be, unless one is tight.
  return (column_count == 2 && tight > 0) ||
         static_cast<float>(aligned) > 0.66f * static_cast<float>(column_count);
}

// False when two cells overlap.
bool FillEmptyCells(GridCellList& cells, const GridEdges& edges) {
  constexpr int64_t kMaxCells = 1 << 16;
  const int rows = edges.rows.GapCount(), columns = edges.columns.GapCount();
  // Multiplied in 64 bits, before anything is allocated; a grid of 256 by 256 still passes.
  if (int64_t{rows} * columns > kMaxCells) return false;
  std::vector<char> is_taken(static_cast<size_t>(rows) * columns);
  for (const CJXQDFLR_CPGridCell& cell : cells) {
    for (int row = cell.rows.begin; row < cell.rows.end; ++row) {
      for (int column = cell.columns.begin; column < cell.columns.end; ++column) {
        // The old value tells whether another cell has the place already. Nothing has been added
        // to the cells at this point.
        if (std::exchange(is_taken[row * columns + column], true)) return false;
      }
    }
  }
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      if (is_taken[row * columns + column]) continue;
      CJXQDFLR_CPGridCell& cell = cells.emplace_back();
      cell.source = CellSource::kNothing;
      cell.rect = CJXQDFLR_Rect::FromRanges(Axis::X, edges.columns.GapAt(column), edges.rows.GapAt(row));
      cell.rows = CJXQDFLR_IntRange::At(row);
      cell.columns = CJXQDFLR_IntRange::At(column);
    }
  }
  return true;
}

StructureList ElementsOf(const CJXQDFLR_CPGridCell& cell) {
  if (!cell.elements.empty()) return cell.elements;
  return cell.element ? StructureList{cell.element} : StructureList{};
}

// Each piece of content must at least meet the rectangle of its cell; one that does not makes the
// whole grid fail. Cells with the source kCell are not checked.
bool CellContentsFitCells(const GridCellList& cells) {
  return std::ranges::all_of(cells, [](const CJXQDFLR_CPGridCell& cell) {
    if (cell.source == CellSource::kCell) return true;
    return std::ranges::all_of(ElementsOf(cell), [&](const CJXQDFLR_StructureElement* element) {
      return std::ranges::all_of(GetContentElementsDeep(*element), [&](const auto* content) {
        const CJXQDFLR_Rect box = BoxOf(*content);
        return box.IsNull() || cell.rect.Intersects(box);  // blanks have no place
      });
    });
  });
}

// The lines of text of a cell become text blocks.
void GroupCellLines(CJXQDFLR_RecognizeContext& context, GridCellList& cells) {
  for (CJXQDFLR_CPGridCell& cell : cells) {
    if (cell.elements.empty()) continue;
    // Sorted first, since only neighbours of one type form a run: line, line, figure, line become
    // a text block, the figure and another text block.
    SortElementsByOrientation(cell.elements, ReadingFrame(), kHead);
    StructureList grouped;
    for (StructureList& run : SplitWhere(cell.elements, [](const auto*above, const auto*below) {
           return above->GetType() != below->GetType();
         })) {
      if (run.front()->Is(kLine)) {
        NumberRows(run);
        grouped.push_back(&NewGroup(context, kSection, std::move(run), ContentsKind::kFlow));
      } else {
        grouped.insert(grouped.end(), run.begin(), run.end());
      }
    }
    cell.elements = std::move(grouped);
  }
}

// ---- What the blocks hold besides the cells

struct BlockLeftovers {
  StructureList discarded;    // groups whose children have found a place
  StructureList backgrounds;  // stay behind the table
  StructureList others;       // stay above or below it
};

bool IsBackground(const CJXQDFLR_StructureElement& element) {
  return element.Is(kFigure) && HasCode(element, attr::kPlacement, Placement::kBackground);
}

// Nothing when a part with content would be lost.
std::optional<BlockLeftovers> CollectLeftovers(const TextBlocks& blocks, const BlockGrid& grid) {
  std::unordered_set<const CJXQDFLR_StructureElement*> placed;
  for (const CJXQDFLR_CPGridCell& cell : grid.cells) {
    const StructureList elements = ElementsOf(cell);
    placed.insert(elements.begin(), elements.end());
  }
  for (const CJXQDFLR_CPRule& rule : grid.rules) placed.insert(rule.element);

  const bool is_alone = blocks.size() == 1;
  BlockLeftovers rest;
  for (const TextBlock& block : blocks) {
    // The walk is made for what the lambda does: it stops at what has a place and notes what it
    // passes on the way there.
    CollectTopmostStructureElementsIf(*block.inner, [&](CJXQDFLR_StructureElement& element) {
      if (placed.contains(&element)) return true;
      if (!is_alone || &element != block.inner)
        (IsBackground(element) ? rest.backgrounds : rest.discarded).push_back(&element);
      return false;
    });
    const CJXQDFLR_StructureElement* inner = block.inner;
    while (inner != block.outer && inner->GetOwner()) {
      CJXQDFLR_StructureElement& around = *inner->GetOwner();
      for (CJXQDFLR_StructureElement* sibling : Children(around)) {
        if (sibling == inner || placed.contains(sibling)) continue;
        // A background at another height does not lie behind the inner element and is stacked like
        // the other parts.
        const bool lies_behind =
            IsBackground(*sibling) && BoxOf(*sibling).Vertical().Intersects(BoxOf(*inner).Vertical());
        (lies_behind ? rest.backgrounds : rest.others).push_back(sibling);
      }
      // ReplaceBlocks reuses the outer element of a single block, so it must outlive the rest.
      if (!is_alone || &around != block.outer) rest.discarded.push_back(&around);
      inner = &around;
    }
  }
  // An element without children here is not a group whose contents have found a place but content
  // of its own, such as a line that no cell took, so the blocks stay as they are.
  if (std::ranges::any_of(rest.discarded, [](const auto* element) { return Children(*element).empty(); }))
    return std::nullopt;
  return rest;
}

// ---- The table in its place

// Puts a new group among `beside`, for what is still to come.
CJXQDFLR_StructureElement& PutBeside(CJXQDFLR_StructureElement& holder, StructureList beside,
                                     ContentsKind kind) {
  // The holder keeps its place in the tree; the returned group is empty and last among its
  // children.
  CJXQDFLR_StructureElement& inner = NewStructure(holder.GetRecognizeContext(), kGroup);
  beside.push_back(&inner);
  holder.SetType(kGroup);
  holder.GetContents().SetStructureChildren(std::move(beside), kind);
  return inner;
}

void NumberStack(CJXQDFLR_StructureElement& stack) {
  if (HasCode(stack, attr::kLRMode, LRMode::kColumn))
    NumberRows(StructureList(Children(stack).begin(), Children(stack).end()));
}

// One group in the place of the first block; the other blocks are gone.
CJXQDFLR_StructureElement& ReplaceBlocks(const TextBlocks& blocks) {
  if (blocks.size() == 1) {
    // Only emptied, so the block keeps its place in its parent.
    TakeChildren(*blocks.front().outer);
    return *blocks.front().outer;
  }
  CJXQDFLR_StructureElement& parent = *blocks.front().outer->GetOwner();
  // The blocks are all that the group holds, so the group itself can take the table.
  if (parent.Is(kGroup) && Children(parent).size() == blocks.size()) {
    TakeChildren(parent);
    return parent;
  }
  CJXQDFLR_StructureElement& group = NewStructure(parent.GetRecognizeContext(), kGroup);
  {
    ChildEdit edit(parent);
    edit.Replace(*blocks.front().outer, {&group});
    for (const TextBlock& block : blocks) edit.Remove(*block.outer);
  }
  NumberStack(parent);
  return group;
}

}  // namespace

// The order counts: the alignment and the filling both go by the spans. After a false the cells
// may already have been changed.
bool CompleteGrid(BlockGrid& grid) {
  return AssignCellGridSpans(grid.cells, grid.edges) &&
         ColumnsAreAligned(grid.cells, grid.edges.columns.GapCount()) &&
         FillEmptyCells(grid.cells, grid.edges);
}

bool BuildTableOfBlocks(const TextBlocks& blocks, BlockGrid grid, ColumnWork& work) {
  if (blocks.size() > 1 && !blocks.front().outer->GetOwner()) return false;
  std::optional<BlockLeftovers> rest = CollectLeftovers(blocks, grid);
  if (!rest || !CellContentsFitCells(grid.cells)) return false;
  ResolveCellBorders(grid.cells);
  // Not earlier: CollectLeftovers looks for the cells' elements in the tree and would take lines
  // wrapped in new blocks for lost ones.
  GroupCellLines(blocks.front().outer->GetRecognizeContext(), grid.cells);

  CJXQDFLR_StructureElement* table = &ReplaceBlocks(blocks);
  // With both others and backgrounds, the stack holds a composed group, and that holds the table.
  if (!rest->others.empty()) {
    CJXQDFLR_StructureElement& stack = *table;
    table = &PutBeside(stack, rest->others, ContentsKind::kStacked);
    stack.SetAttr(attr::kLRMode, LRMode::kColumn);
  }
  if (!rest->backgrounds.empty()) {
    table->SetAttr(attr::kPlacement, Placement::kUnordered);
    table = &PutBeside(*table, rest->backgrounds, ContentsKind::kComposed);
  }
  BuildGridTableStructure(grid.cells, grid.rules, grid.edges, *table);
  // The cells' elements hung below these groups, so the groups go only after the table has been
  // built.
  DestroyDetachedElements(rest->discarded);
  if (CJXQDFLR_StructureElement* const around = table->GetOwner(); around && !rest->others.empty()) {
    // PutBeside put the table last, whatever its height on the page. Now that it is filled,
    // sorting moves it between the parts above and below. With backgrounds the stack is two owners
    // up.
    CJXQDFLR_StructureElement& stack = rest->backgrounds.empty() ? *around : *around->GetOwner();
    StructureList parts = TakeChildren(stack);
    SortElementsByOrientation(parts, ReadingFrame(), kHead);
    StoreChildren(stack, std::move(parts));
    NumberStack(stack);
  }
  work.marks[table] |= kTableOfColumns;
  return true;
}

bool BuildTableOfBlock(CJXQDFLR_StructureElement& block, ColumnWork& work) {
  if (!MayBeGridOfText(block)) return false;
  const TextBlocks blocks{{&block, &block}};
  const std::optional<CJXQDFLR_RangeList> columns = FindColumnSeparators(blocks);
  if (!columns) return false;
  BlockGrid grid;
  grid.edges.columns = *columns;
  // Only the columns are known so far; FindRowsOfText gets the grid to add the rest.
  return FindRowsOfText(blocks, grid) && CompleteGrid(grid) &&
         BuildTableOfBlocks(blocks, std::move(grid), work);
}

}  // namespace layout
