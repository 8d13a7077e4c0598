#include "layout/processors/cell_alignment.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_edit.h"
#include "testing/test_page.h"

namespace layout {
namespace {

CJXQDFLR_StructureElement& Line(test::TestPage& page, size_t text) {
  return NewLeaf(page.context(), StructureType::kLine, {&page.Element(text)}, ContentsKind::kTextRun);
}

TEST(CellAlignment, TellsWhereTheLinesOfACellStand) {
  struct Case {
    const char* what;
    std::vector<CJXQ_PointF> lines;  // "word" is 24 wide and some 7 high
    LineAlignment along;
    BlockAlignment across;
  };
  // The cell is 100 by 60, with its corner at (50, 50).
  const Case cases[] = {
      {"top left", {{52, 100}}, LineAlignment::kStart, BlockAlignment::kBefore},
      {"bottom right", {{124, 52}}, LineAlignment::kEnd, BlockAlignment::kAfter},
      {"two lines in the middle", {{88, 83}, {88, 71}}, LineAlignment::kCentre, BlockAlignment::kCentre},
      {"no lines", {}, LineAlignment::kNone, BlockAlignment::kNone},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(200, 200, Edition::Lite);
    for (const CJXQ_PointF place : c.lines) page.Text("word", {.x = place.x, .y = place.y});
    StructureList lines;
    for (size_t i = 0; i < c.lines.size(); ++i) lines.push_back(&Line(page, i));
    CJXQDFLR_RecognizeContext& context = page.context();
    CJXQDFLR_StructureElement& cell = NewGroup(context, StructureType::kTableCell, lines);
    cell.SetRect({50, 150, 50, 110});
    CJXQDFLR_StructureElement& row = NewGroup(context, StructureType::kTableRow, {&cell});
    context.result_root =
        &NewGroup(context, StructureType::kRoot, {&NewGroup(context, StructureType::kTable, {&row})});

    CJXQDFLR_TableDataCellAlignProcessor step;
    step.Start(ContextRef(&context));
    EXPECT_EQ(step.Continue(nullptr), kFinished);
    EXPECT_EQ(cell.GetAttr(attr::kLineAlignment), c.along);
    EXPECT_EQ(cell.GetAttr(attr::kBlockAlignment), c.across);
  }
}

// A row that holds something else ends the walk of its table only.
TEST(CellAlignment, GoesOnWithTheNextTable) {
  test::TestPage page(200, 200, Edition::Lite);
  for (int i = 0; i < 3; ++i) page.Text("word", {.x = 52, .y = 52.f + 40 * i});
  CJXQDFLR_RecognizeContext& context = page.context();
  const auto cell = [&](size_t text) {
    return &NewGroup(context, StructureType::kTableCell, {&Line(page, text)});
  };
  const auto table = [&](StructureList children) {
    return &NewGroup(context, StructureType::kTable,
                     {&NewGroup(context, StructureType::kTableRow, children)});
  };
  CJXQDFLR_StructureElement *first = cell(0), *next = cell(1);
  context.result_root =
      &NewGroup(context, StructureType::kRoot,
                {table({&NewGroup(context, StructureType::kFigure, {}), first}), table({next})});
  CJXQDFLR_TableDataCellAlignProcessor step;
  step.Start(ContextRef(&context));
  step.Continue(nullptr);
  EXPECT_FALSE(first->HasAttr(attr::kLineAlignment));
  EXPECT_TRUE(next->HasAttr(attr::kLineAlignment));
}

}  // namespace
}  // namespace layout
