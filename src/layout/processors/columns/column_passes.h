#pragma once

// The passes of the column step. Each visits all groups of the page, level by level, and sees what those
// before it have left.

#include <optional>
#include <unordered_map>

#include "layout/processors/columns/filler_ratings.h"
#include "layout/steps/tree_passes.h"

namespace layout {

// What passes tell later ones about an element.
enum ColumnMark : uint8_t {
  kKeptAsItIs = 1,      // no table is looked for in it, or in anything below it
  kTableOfColumns = 4,  // a table made of columns, or what was joined with one
  kParallelTable = 8,
};

struct ColumnWork {
  bool HasMark(const CJXQDFLR_StructureElement& element, int any_of) const {
    const auto found = marks.find(&element);
    return found != marks.end() && (found->second & any_of);
  }

  TreeWalk walk;
  std::unordered_map<const CJXQDFLR_StructureElement*, uint8_t> marks;

  // ---- Of the pass that is under way

  // Sections whose parts overlap, each with the one part in which columns are looked for. It may be null.
  std::unordered_map<const CJXQDFLR_StructureElement*, const CJXQDFLR_StructureElement*> main_parts;
  FillerRatings ratings;
  StructureList false_sets;  // column sets that will be plain groups
};

// A group whose parts stand side by side becomes a set of columns, all on one level.
Visit StepBuildColumnSets(CJXQDFLR_StructureElement& element, ColumnWork& work);
// A set inside a column of another set becomes part of that one, if it fills the height of its neighbours.
Visit StepMergeNestedColumnSets(CJXQDFLR_StructureElement& element, ColumnWork& work);
// Stacks within a stack become one stack of numbered rows.
Visit StepFlattenRowStacks(CJXQDFLR_StructureElement& element, ColumnWork& work);
// Text blocks of one column that go on in each other become one.
Visit StepJoinContinuedSections(CJXQDFLR_StructureElement& element, ColumnWork& work);
// Sets that are no columns of text are found, and are plain groups once all have been judged.
Visit StepVerifyColumnSets(CJXQDFLR_StructureElement& element, ColumnWork& work);
// Rules and leaders between columns are told from columns.
Visit StepMarkSeparatorColumns(CJXQDFLR_StructureElement& element, ColumnWork& work);
// Columns whose lines stand in rows are a table without rules (column_tables/, as are the next two).
Visit StepFindColumnTables(CJXQDFLR_StructureElement& element, ColumnWork& work);
// The lite edition makes no tables of columns, but reads each label of a form before the text beside it.
Visit StepReadLabelsWithTheirTexts(CJXQDFLR_StructureElement& element, ColumnWork& work);
// Such a table and what stands above or below it, with the same columns, are one; and so are its rules.
Visit StepCombineNeighbourTables(CJXQDFLR_StructureElement& element, ColumnWork& work);
Visit StepAbsorbTableStrips(CJXQDFLR_StructureElement& element, ColumnWork& work);
// A table made of columns, with columns in its cells, becomes a plain grid.
Visit StepRebuildColumnTables(CJXQDFLR_StructureElement& element, ColumnWork& work);
// With the reduced analysis, sets within a set, a table or a frame are plain groups.
Visit StepDemoteNestedColumnSets(CJXQDFLR_StructureElement& element, ColumnWork& work);
// Columns of Arabic or Hebrew text are read from the right, and so are framed boxes on such a page.
Visit StepOrderColumns(CJXQDFLR_StructureElement& element, ColumnWork& work);
// Text that stands on its head begins at the lower right.
Visit StepTurnOverUpsideDownGroups(CJXQDFLR_StructureElement& element, ColumnWork& work);
// What only this step needed to know is forgotten.
Visit StepClearWorkAttributes(CJXQDFLR_StructureElement& element, ColumnWork& work);

}  // namespace layout
