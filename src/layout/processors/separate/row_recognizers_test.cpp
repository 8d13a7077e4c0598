// Table rows and lines, built from children that know their row.

#include <gtest/gtest.h>

#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/separate/line_recognizer.h"
#include "layout/processors/separate/table_row_recognizer.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using Rows = CJXQDFLR_IntRange;
using Grid = std::vector<std::vector<int>>;  // the children in each row, by their number

// Builds one parent with numbered children and reads back which child ended up in which row. A
// child has a single element, so the line recogniser has nothing to cut and its pointer still
// identifies it afterwards. Add the children first: Parent uses the list as it stands at that
// moment.
class RowsOfTree {
 public:
  CJXQDFLR_StructureElement& Child(StructureType type, Rows rows, Rows columns = {}) {
    // Boxes 9 wide at x 0, 10, 20 and so on: they do not overlap and run from left to right in the
    // order of creation.
    const float x = 10.0f * static_cast<float>(children_.size());
    children_.push_back(&tree.Leaf(type, {&tree.Box({x, x + 9, 0, 9})}));
    // Without rows the attribute is left off entirely, which is how a child ends up outside the
    // rows.
    if (rows != Rows{}) children_.back()->SetAttr(attr::kRowColSpan, {.rows = rows, .columns = columns});
    return *children_.back();
  }
  CJXQDFLR_StructureElement& Parent(StructureType type) {
    CJXQDFLR_StructureElement& parent = tree.Group(type, children_);
    tree.Root({&parent});
    return parent;
  }
  Grid GridOf(const CJXQDFLR_StructureElement& parent, StructureType row_type) {
    Grid grid;
    for (const CJXQDFLR_StructureElement* row : Children(parent)) {
      if (!row->Is(row_type)) continue;
      grid.emplace_back();
      for (const CJXQDFLR_StructureElement* child : Children(*row)) {
        grid.back().push_back(static_cast<int>(std::ranges::find(children_, child) - children_.begin()));
      }
    }
    EXPECT_EQ(CheckTree(*tree.context().result_root), std::nullopt);
    return grid;
  }

  test::TestTree tree;

 private:
  StructureList children_;
};

TEST(LineRecognizer, NumbersRowsWithoutGapsAndMakesALineOfEach) {
  struct Case {
    std::vector<Rows> rows;
    Grid lines;
  };
  // In the fourth case the first row, -2, is shifted by 2 to 0; 0 plus 2 is then two past row 0,
  // so the shift drops to 1 and it lands on 1. The fifth has a child that lies in no row. In the
  // last, the row count is capped, and both children start in row 0.
  const Case cases[] = {
      {{{0, 1}, {1, 2}, {0, 1}}, {{0, 2}, {1}}}, {{{3, 4}, {3, 4}, {7, 8}}, {{0, 1}, {2}}},
      {{{1, 2}, {2, 3}}, {{}, {0}, {1}}},        {{{-2, -1}, {0, 1}}, {{0}, {1}}},
      {{{0, kNoIndex}, {0, 1}}, {{1}}},          {{{0, 1}, {0, 2'000'000'000}}, {{0, 1}}},
  };
  for (const Case& each : cases) {
    RowsOfTree test;
    for (const Rows rows : each.rows) test.Child(StructureType::kSpan, rows);
    CJXQDFLR_StructureElement& section = test.Parent(StructureType::kSection);
    EXPECT_TRUE(CJXQDFLR_LineRecognizer(test.tree.context()).Recognize(section));
    Grid lines = test.GridOf(section, StructureType::kLine);
    // The huge range can leave empty lines after the first, which are cut off before comparing.
    // Too few lines would still fail.
    lines.resize(std::min(lines.size(), each.lines.size()));
    EXPECT_EQ(lines, each.lines);
    EXPECT_EQ(GetContentElementsDeep(*test.tree.context().result_root).size(), each.rows.size());
    EXPECT_FALSE(CJXQDFLR_LineRecognizer(test.tree.context()).Recognize(section)) << "a second time";
  }
}

TEST(LineRecognizer, WhatHasNoRowStandsBesideTheSectionInTheSameCell) {
  RowsOfTree test;
  test.Child(StructureType::kSpan, {0, 1});
  CJXQDFLR_StructureElement& ground = test.Child(StructureType::kFigure, {});
  CJXQDFLR_StructureElement& section = test.Parent(StructureType::kSection);
  section.SetAttr(attr::kRowColSpan, {.rows = {4, 5}});
  section.SetAttr(attr::kLRMode, LRMode::kSection);
  EXPECT_TRUE(CJXQDFLR_LineRecognizer(test.tree.context()).Recognize(section));

  const CJXQDFLR_StructureElement& wrapper = *Children(*test.tree.context().result_root)[0];
  EXPECT_EQ(StructureList(Children(wrapper).begin(), Children(wrapper).end()),
            (StructureList{&section, &ground}));
  // The wrapper takes the section's place in its cell and with it the row span, while the mode is
  // on both.
  EXPECT_EQ(wrapper.GetAttr(attr::kRowColSpan).rows, (Rows{4, 5}));
  EXPECT_FALSE(section.HasAttr(attr::kRowColSpan));
  EXPECT_TRUE(HasCode(wrapper, attr::kLRMode, LRMode::kSection) &&
              HasCode(section, attr::kLRMode, LRMode::kSection));
  EXPECT_EQ(test.GridOf(section, StructureType::kLine), (Grid{{0}}));
}

TEST(LineRecognizer, TextAndGraphicsOfOnePieceAreToldApart) {
  test::TestPage page;
  page.Text("before", {.x = 10, .y = 50});
  page.Image({60, 70, 50, 60});
  page.Text("after", {.x = 80, .y = 50});
  // The three elements sit in one leaf, at x 10, 60 and 80, so the cut gives three pieces whose
  // order in the line follows x.
  CJXQDFLR_StructureElement& child = NewLeaf(page.context(), StructureType::kSpan, page.Elements());
  child.SetAttr(attr::kRowColSpan, {.rows = {0, 1}});
  CJXQDFLR_StructureElement& section =
      NewGroup(page.context(), StructureType::kSection, {&child}, ContentsKind::kFlow);
  EXPECT_TRUE(CJXQDFLR_LineRecognizer(page.context()).Recognize(section));
  std::vector<StructureType> types;
  for (const CJXQDFLR_StructureElement* piece : Children(*Children(section)[0]))
    types.push_back(piece->GetType());
  EXPECT_EQ(types, (std::vector{StructureType::kSpan, StructureType::kFigure, StructureType::kSpan}));
}

TEST(TableRowRecognizer, PutsEachCellIntoItsFirstRowInTheOrderOfColumns) {
  struct Case {
    std::vector<std::pair<Rows, Rows>> cells;  // rows and columns
    Grid rows;
  };
  // The cell with the range 1 to 3 appears in row 1 only. In the second case the boxes run 0, 1, 2
  // from left to right but the columns say 1, 2, 0, so the columns decide. A row that no cell
  // names is still made, as in the third.
  const Case cases[] = {
      {{{{0, 1}, {0, 1}}, {{1, 3}, {0, 1}}, {{2, 3}, {1, 2}}}, {{0}, {1}, {2}}},
      {{{{0, 1}, {2, 3}}, {{0, 1}, {0, 1}}, {{0, 1}, {1, 2}}}, {{1, 2, 0}}},
      {{{{0, 1}, {0, 1}}, {{2, 3}, {0, 1}}}, {{0}, {}, {1}}},
      {{{{0, 1}, {0, 1}}, {{0, kNoIndex}, {1, 2}}}, {{0}}},
  };
  for (const Case& each : cases) {
    RowsOfTree test;
    for (const auto& [rows, columns] : each.cells) test.Child(StructureType::kTableCell, rows, columns);
    CJXQDFLR_StructureElement& table = test.Parent(StructureType::kTable);
    EXPECT_TRUE(CJXQDFLR_TableRowRecognizer(test.tree.context()).Recognize(table));
    EXPECT_EQ(test.GridOf(table, StructureType::kTableRow), each.rows);
    // Unlike with lines, a cell without a row stays inside the table.
    EXPECT_EQ(GetContentElementsDeep(table).size(), each.cells.size());
  }
}

TEST(TableRowRecognizer, AGroundAsLargeAsTheTableIsLinkedToIt) {
  // The ground covers the cell's box exactly at 100 and half of it at 50. It ends up beside the
  // table both times, but the link is set only for the full match.
  for (const float width : {100.0f, 50.0f}) {
    test::TestTree tree;
    auto& cell = tree.Leaf(StructureType::kTableCell, {&tree.Box({0, 100, 0, 100})});
    cell.SetAttr(attr::kRowColSpan, {.rows = {0, 1}, .columns = {0, 1}});
    auto& ground = tree.Leaf(StructureType::kFigure, {&tree.Box({0, width, 0, 100})});
    ground.SetAttr(attr::kPlacement, Placement::kBackground);
    auto& table = tree.Group(StructureType::kTable, {&cell, &ground});
    auto& root = tree.Root({&table});
    EXPECT_TRUE(CJXQDFLR_TableRowRecognizer(tree.context()).Recognize(table));
    EXPECT_EQ(table.GetAttr(attr::kBackgroundRef).Get(), width == 100 ? &ground : nullptr);
    EXPECT_EQ(Children(root)[0]->GetContents().Count(), 2) << "table and ground in a group of their own";
    EXPECT_EQ(CheckTree(root), std::nullopt);
  }
}

}  // namespace
}  // namespace layout
