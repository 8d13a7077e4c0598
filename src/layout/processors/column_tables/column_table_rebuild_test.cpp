/*
 * Checks that columns nested in a table of columns become cells of one plain grid, and when the
 * tree has to stay as it was. Small trees are built by hand from boxes, given as left, right,
 * bottom and top, and rebuilt. The result is then read back as a string of the columns that each
 * cell covers.
 */
#include "layout/processors/column_tables/column_table_rebuild.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_walk.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using enum StructureType;

// Each row in brackets, a cell as the columns that it covers.
std::string DrawGrid(const CJXQDFLR_StructureElement& table) {
  std::string drawn;
  for (const CJXQDFLR_StructureElement* row : Children(table)) {
    if (!row->Is(kTableRow)) continue;
    drawn += '[';
    for (const CJXQDFLR_StructureElement* cell : Children(*row)) {
      const CellSpan span = cell->GetAttr(attr::kRowColSpan);
      // The end is exclusive: a cell over columns 1 and 2 has the span 1 to 3 and is drawn as 12.
      for (int column = span.columns.begin; column < span.columns.end; ++column)
        drawn += std::to_string(column);
      drawn += cell == Children(*row).back() ? ']' : ' ';
    }
  }
  return drawn;
}

// A table of columns with two rows and two columns, whose upper right cell holds two columns and a rule
// between them.
struct TableWithInnerColumns {
  explicit TableWithInnerColumns(const CJXQDFLR_Rect& first_cell = {0, 100, 50, 100}) {
    auto& rule = tree.Leaf(kDecoration, {&tree.Box({154, 155, 50, 100})});
    rule.SetAttr(attr::kDecoration, Decoration::kColumnSeparator);
    auto& columns = tree.Group(kColumnSet, {&Text({110, 150, 50, 100}), &rule, &Text({160, 200, 50, 100})});
    table = &tree.Group(kTable, {&Row({&Text(first_cell), &columns}),
                                 &Row({&Text({0, 100, 0, 40}), &Text({110, 200, 0, 40})})});
    // Without this code IsOpenColumnTable is false, and the step would leave the table alone.
    table->SetAttr(attr::kDecoration, Decoration::kColumnTable);
    tree.Root({table});
  }

  CJXQDFLR_StructureElement& Text(const CJXQDFLR_Rect& box) {
    return tree.Group(kSection, {&tree.Leaf(kLine, {&tree.Box(box)})});
  }
  CJXQDFLR_StructureElement& Row(const StructureList& contents) {
    StructureList cells;
    // One content to a cell, so that HasSingleNonRuleChild holds and the splitter can unwrap the
    // cell to reach the columns in it.
    for (CJXQDFLR_StructureElement* content : contents) cells.push_back(&tree.Group(kTableCell, {content}));
    return tree.Group(kTableRow, std::move(cells));
  }

  test::TestTree tree;
  CJXQDFLR_StructureElement* table;
};

TEST(ColumnTables, InnerColumnsBecomeColumnsOfTheTable) {
  TableWithInnerColumns test;
  ColumnWork work;
  StepRebuildColumnTables(*test.table, work);
  EXPECT_EQ(DrawGrid(*test.table), "[0 1 2][0 12]");
  // Five texts and the rule between the inner columns.
  EXPECT_EQ(GetContentElementsDeep(*test.table).size(), 6u);
  EXPECT_EQ(CheckTree(*test.tree.context().result_root), std::nullopt);
  // The rule is the border between the two.
  const CJXQDFLR_StructureElement* row = Children(*test.table)[1];
  EXPECT_EQ(Children(*row)[1]->GetAttr(attr::kBorderThickness).right, 1);
}

TEST(ColumnTables, StayAsTheyAreWhenAPartHasNoPlace) {
  // With an empty box the first cell finds no place in the grid. BuildTable then returns before it
  // takes any children out of their groups, so the column set is still there.
  TableWithInnerColumns test(CJXQDFLR_Rect{});
  ColumnWork work;
  StepRebuildColumnTables(*test.table, work);
  EXPECT_EQ(CollectDescendants(*test.table, kColumnSet).size(), 1u);
  EXPECT_EQ(CheckTree(*test.tree.context().result_root), std::nullopt);
}

TEST(ColumnTables, TablesThatAnotherPassHasMadeAreLeftAlone) {
  TableWithInnerColumns test;
  ColumnWork work;
  // The mark makes IsOpenColumnTable false, so the search for nested columns ends at the table
  // itself.
  work.marks[test.table] = kTableOfColumns;
  StepRebuildColumnTables(*test.table, work);
  EXPECT_EQ(CollectDescendants(*test.table, kColumnSet).size(), 1u);
}

TEST(ColumnTables, ASetOfColumnsBecomesOneRow) {
  test::TestTree tree;
  const auto text = [&](const CJXQDFLR_Rect& box) {
    return &tree.Group(kSection, {&tree.Leaf(kLine, {&tree.Box(box)})});
  };
  auto& set =
      tree.Group(kColumnSet, {text({0, 90, 0, 100}), text({110, 190, 50, 100}), text({210, 300, 0, 100})});
  tree.Root({&set});
  ResplitNestedColumnSet(set, WritingDirection::kLeftToRight, /*by_rows=*/false);
  EXPECT_EQ(DrawGrid(set), "[0 1 2]");
  // Neighbours meet halfway: (90 + 110) / 2 = 100 and (190 + 210) / 2 = 200. In height the cell
  // fills the whole set, 0 to 100, though its text begins at 50.
  EXPECT_EQ(Children(*Children(set)[0])[1]->GetFixedRect(), (CJXQDFLR_Rect{100, 200, 0, 100}));
}

}  // namespace
}  // namespace layout
