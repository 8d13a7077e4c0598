// Visits each set of columns, and turns it into a table where its rows line up.

#include <algorithm>

#include "layout/framework/verdicts.h"
#include "layout/processors/column_tables/block_tables.h"
#include "layout/processors/column_tables/column_table_rebuild.h"
#include "layout/processors/column_tables/row_grid.h"
#include "layout/processors/column_tables/table_gate.h"
#include "layout/processors/columns/column_passes.h"

namespace layout {
namespace {

// Returns the table that the set has become, or that now lies in it; null when its columns are no table.
CJXQDFLR_StructureElement* BuildColumnTable(CJXQDFLR_StructureElement& set, ColumnWork& work) {
  const WritingDirection direction = GetColumnWritingMode(set);
  const CJXQDFLR_StructureElement& page = *set.GetRecognizeContext().result_root;
  const float line_height = AverageLineThickness(set);
  CJXQDFLR_StructureElement* table = nullptr;
  if (IsTableLikeColumnSet({set, direction, page, line_height})) {
    if (const std::optional<RowGrid> grid = RecognizeRowGrid(set, line_height))
      table = BuildTableFromGrid(set, *grid, line_height);
  }
  if (!table) {
    if (const std::optional<SplitColumns> narrow = SplitWideTableColumnSet(set, page, line_height))
      table = BuildTableFromGrid(*narrow->set, narrow->grid, line_height);
  }
  if (table) work.marks[table] |= kTableOfColumns;
  return table;
}

// A quotation that is set into a column, and the text beside it, are no cells.
bool HasColumnOfSeveralLines(const CJXQDFLR_StructureElement& set) {
  constexpr size_t kFewLines = 2;
  return std::ranges::any_of(Children(set), [](CJXQDFLR_StructureElement* column) {
    return CollectTopmostLineLikeElements(*column, kDefaultFontSize).size() > kFewLines;
  });
}

}  // namespace

Visit StepFindColumnTables(CJXQDFLR_StructureElement& element, ColumnWork& work) {
  if (work.HasMark(element, kKeptAsItIs)) return Visit::kSkip;
  const CJXQDFLR_RecognizeContext& context = element.GetRecognizeContext();
  NoteSubject(context, element);
  if (IsTextWithNotes(element) || AreListsSideBySide(element) || AreTextsPaintedAcross(element))
    return Visit::kDescend;
  if (element.Is(StructureType::kColumnSet) && BuildColumnTable(element, work)) {
    NoteDecision(context, "columns whose lines stand in rows");
    return Visit::kSkip;
  }
  if (BuildTableOfBlock(element, work)) {
    NoteDecision(context, "columns whose text makes a grid");
    return Visit::kDescend;
  }
  const WritingDirection direction = GetColumnWritingMode(element);
  if (element.Is(StructureType::kColumnSet) && !context.options.reduced_analysis &&
      !context.options.cut_single_lines && HasMeasurableColumns(element, direction) &&
      IsNestedColumnSet(element, direction) && !HasColumnOfSeveralLines(element)) {
    NoteDecision(context, "columns within columns");
    ResplitNestedColumnSet(element, direction, /*by_rows=*/false);
  }
  return Visit::kDescend;
}

}  // namespace layout
