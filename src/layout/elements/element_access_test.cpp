/*
 * Checks sorting by edge for upright, vertical and levelled blocks, with a boxless element put
 * first in the input so that it has to move.
 */
#include "layout/elements/element_access.h"

#include <gmock/gmock.h>

#include "testing/test_tree.h"

namespace layout {
namespace {

using testing::ElementsAre;

TEST(ElementAccess, SortsAsTheBlockIsReadWithBoxlessElementsLast) {
  test::TestTree tree;
  auto *nowhere = &tree.Box({}), *top_left = &tree.Box({0, 1, 8, 9}), *bottom_right = &tree.Box({8, 9, 0, 1});
  const auto sorted = [&](const ReadingFrame& frame, LogicalEdge edge) {
    ElementList elements{nowhere, bottom_right, top_left};
    SortElementsByOrientation(elements, frame, edge);
    return elements;
  };
  const BlockOrientation vertical(BlockRotation::kUpright, WritingDirection::kVerticalRightToLeft);
  const BlockOrientation upside_down(BlockRotation::kHalfTurn, WritingDirection::kLeftToRight);

  EXPECT_THAT(sorted(ReadingFrame(), kHead), ElementsAre(top_left, bottom_right, nowhere));
  // Vertical lines follow each other from right to left, so the box with its right edge at 9 comes
  // before the one at 1.
  EXPECT_THAT(sorted(ReadingFrame(vertical), kHead), ElementsAre(bottom_right, top_left, nowhere));
  // Levelled boxes must not be turned a second time by the orientation.
  const ReadingFrame levelling(upside_down, ElementRectRotation{180, CJXQDFLR_Point{5, 5}});
  // The half turn about (5, 5) takes the left edges from 0 and 8 to 9 and 1, which reverses the
  // two.
  EXPECT_THAT(sorted(levelling, kLineStart), ElementsAre(bottom_right, top_left, nowhere));
}

}  // namespace
}  // namespace layout
