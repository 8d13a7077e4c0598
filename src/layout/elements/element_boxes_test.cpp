/*
 * Checks the choice of elements by extent, gap, centre and painting index on small lists whose
 * boxes overlap, touch or are missing.
 */
#include "layout/elements/element_boxes.h"

#include <gmock/gmock.h>

#include "testing/test_tree.h"

namespace layout {
namespace {

using testing::ElementsAre;

TEST(ElementBoxes, ElementsAreSortedOutByTheirPlace) {
  test::TestTree tree;
  auto &left = tree.Box({0, 10, 0, 5}), &across = tree.Box({5, 25, 0, 5}), &right = tree.Box({20, 30, 0, 5});
  auto& nowhere = tree.Box({});
  const ElementList all{&left, &across, &nowhere, &right};
  // The outer boxes end at 10 and start at 20. They only touch the range, which does not count as
  // intersecting it.
  EXPECT_THAT(CollectElementsInExtent(all, {10, 20}, Axis::X), ElementsAre(&across));

  // The box from 5 to 25 is never wholly inside, but its centre at 15 is, which makes the
  // difference between one and two taken.
  for (const auto& [centres, taken_count] : {std::pair(Centres::kDoNotCount, 1), {Centres::kCount, 2}}) {
    ElementList rest = all;
    const ElementList taken = SplitElementsAtGap(rest, {10, 30.004f}, Axis::X, centres);
    EXPECT_EQ(taken.size(), taken_count);
    EXPECT_EQ(taken.back(), &right);
    EXPECT_EQ(rest.size() + taken.size(), all.size());
  }
  // The centres are 5, 15 and 25: the first range holds only one of them, the second all, the
  // third none.
  EXPECT_FALSE(ElementCentreSpanUnsplit(all, {0, 10}, Axis::X));
  EXPECT_TRUE(ElementCentreSpanUnsplit(all, {0, 26}, Axis::X));
  EXPECT_TRUE(ElementCentreSpanUnsplit(all, {50, 60}, Axis::X));
  EXPECT_TRUE(AnyElementInUnionBox(ElementList{&across}, left, right));
  EXPECT_FALSE(AnyElementInUnionBox(ElementList{&right}, left, left));

  const ReadingFrame from_right(BlockOrientation(BlockRotation::kUpright, WritingDirection::kRightToLeft));
  // Both directions run against the coordinates here, from right to left and from the top down, so
  // both lists are walked backward.
  EXPECT_TRUE(
      BuildProjectionRangeList(all, from_right, kLineStart).Equals(CJXQDFLR_RangeList({{0, 30}}, false)));
  EXPECT_TRUE(BuildProjectionRangeList(all, from_right, kHead).Equals(CJXQDFLR_RangeList({{0, 5}}, false)));
}

TEST(ElementBoxes, ElementsAreFoundByTheirPlaceInPaintingOrder) {
  test::TestTree tree;
  ElementList painted;
  for (int i = 0; i < 6; ++i) painted.push_back(&tree.Box());
  // The boxes have the indices 0 to 5 in the order they were made. Between 0 and 4 lie 1, 2 and 3,
  // of which 2 is excluded.
  EXPECT_THAT(CollectElementsBetweenIndices(painted, ElementList{painted[2]}, 0, 4),
              ElementsAre(painted[1], painted[3]));
  EXPECT_THAT(CollectElementsBetweenIndices(painted, {}, 2, 3), ElementsAre());
  EXPECT_EQ(ElementIndexRange(ElementList{painted[5], painted[2]}), (CJXQDFLR_IntRange{2, 6}));
}

}  // namespace
}  // namespace layout
