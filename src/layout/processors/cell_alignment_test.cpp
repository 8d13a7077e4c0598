/*
 * Checks the step that notes the alignment of cells, once through the recognition of a drawn page
 * in each of the editions, and once alone on a tree built by hand.
 */
#include "layout/processors/cell_alignment.h"

#include <gmock/gmock.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// Wraps one text of the page as a line, since a cell without lines gets no alignment.
CJXQDFLR_StructureElement& Line(test::TestPage& page, size_t text) {
  return NewLeaf(page.context(), StructureType::kLine, {&page.Element(text)}, ContentsKind::kTextRun);
}

TEST(CellAlignment, TellsWhereTheLinesOfACellStand) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 100, edition);
    page.Box({20, 380, 20, 80}, {.fill = std::nullopt, .stroke = 0});
    // The box from 20 to 380 falls into four cells, each 90 wide; the last one, from 290 to 380,
    // stays without text.
    for (const float x : {110.f, 200.f, 290.f}) page.Line({x, 20}, {x, 80});
    page.Text("word", {.x = 24, .y = 70});   // at the top left
    page.Text("word", {.x = 143, .y = 53});  // in the middle, with a second line
    page.Text("word", {.x = 143, .y = 41});
    page.Text("word", {.x = 264, .y = 23});  // at the bottom right
    const StructureList cells = CollectDescendants(*page.Recognize().root, StructureType::kTableCell);
    ASSERT_EQ(cells.size(), 4u);

    using Alignment = std::pair<LineAlignment, BlockAlignment>;
    std::vector<Alignment> found;
    for (const CJXQDFLR_StructureElement* cell : cells) {
      found.emplace_back(cell->GetAttr(attr::kLineAlignment), cell->GetAttr(attr::kBlockAlignment));
    }
    // Both values are zero here, which is what the test expects of a cell without lines, as the
    // last one is.
    const Alignment none;
    if (edition == Edition::Full) {
      EXPECT_THAT(found, testing::Each(none));
    } else {
      EXPECT_THAT(found, testing::ElementsAre(Alignment{LineAlignment::kStart, BlockAlignment::kBefore},
                                              Alignment{LineAlignment::kCentre, BlockAlignment::kCentre},
                                              Alignment{LineAlignment::kEnd, BlockAlignment::kAfter}, none));
    }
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
  // The figure stands before `first` in its row, so AlignTable returns there and does not come to
  // that cell, although it has a line. The second table gets a call of its own and is aligned.
  context.result_root =
      &NewGroup(context, StructureType::kRoot,
                {table({&NewGroup(context, StructureType::kFigure, {}), first}), table({next})});
  CJXQDFLR_TableDataCellAlignProcessor step;
  step.Start(ContextRef(&context));
  // Run does not use the callback, so null will do.
  step.Continue(nullptr);
  EXPECT_FALSE(first->HasAttr(attr::kLineAlignment));
  EXPECT_TRUE(next->HasAttr(attr::kLineAlignment));
}

}  // namespace
}  // namespace layout
