/*
 * Recognizes a ruled table of two rows and three columns in each of the editions and compares the
 * order of its cells with the direction of its text.
 */
#include "layout/processors/cell_order.h"

#include <gmock/gmock.h>

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_page.h"

namespace layout {
namespace {

TEST(CellOrder, FollowsTheDirectionOfTheText) {
  // The first column of each cell in tree order, row after row: a Hebrew row begins with column 2,
  // at the right, and an English one with column 0.
  const std::pair<const char16_t*, std::vector<int>> cases[] = {{u"תאריך", {2, 1, 0, 2, 1, 0}},
                                                                {u"dates", {0, 1, 2, 0, 1, 2}}};
  for (const Edition edition : kEditions) {
    for (const auto& [text, columns] : cases) {
      test::TestPage page(400, 100, edition);
      for (const float x : {20.f, 140.f, 260.f, 380.f}) page.Line({x, 20}, {x, 80});
      for (const float y : {20.f, 50.f, 80.f}) page.Line({20, y}, {380, y});
      for (const float x : {30.f, 150.f, 270.f}) {
        for (const float y : {30.f, 60.f}) page.Ideographs(text, {.x = x, .y = y});
      }
      std::vector<int> found;
      for (const auto* cell : CollectDescendants(*page.Recognize().root, StructureType::kTableCell)) {
        found.push_back(cell->GetAttr(attr::kRowColSpan).columns.begin);
      }
      EXPECT_EQ(found, columns);
    }
  }
}

}  // namespace
}  // namespace layout
