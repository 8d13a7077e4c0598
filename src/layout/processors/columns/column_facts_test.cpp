/*
 * Small trees with known boxes, numbers and modes pin down the limits of the questions that the
 * column passes ask, and of the grid helpers for column tables. In the tree tests the state is
 * changed step by step and the same question asked again, so the order of the statements matters:
 * each expectation holds only for what has been set up to then. The grid tests need no tree and
 * work on plain ranges.
 */
#include "layout/processors/columns/column_facts.h"

#include <gtest/gtest.h>

#include "layout/processors/column_tables/grid_table.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using enum StructureType;
constexpr auto kLeftToRight = WritingDirection::kLeftToRight;

TEST(ColumnFacts, ChildrenFollowEachOtherOrOverlap) {
  struct Case {
    std::vector<CJXQDFLR_Rect> children;
    bool overlap_along_lines, overlap_across;
  };
  // A box gives left, right, bottom and top. Touching is allowed: 10 to 20 and 20 to 30 follow
  // each other. A child without extent in the direction asked about counts as overlapping, and so
  // does one that comes later in the list but lies before its neighbour.
  const Case cases[] = {
      {{{10, 20, 0, 50}, {20, 30, 0, 50}}, false, true},
      {{{10, 20, 0, 50}, {20, 30, 0, 50}, {20, 20, 0, 50}}, true, true},
      {{{0, 30, 60, 90}, {0, 30, 0, 60}}, true, false},
      {{{0, 30, 60, 90}, {0, 30, 20, 20}}, true, true},   // a child without height
      {{{20, 30, 60, 90}, {0, 10, 0, 50}}, true, false},  // the second one lies further left
  };
  for (const Case& c : cases) {
    test::TestTree tree;
    StructureList children;
    for (const CJXQDFLR_Rect& box : c.children) children.push_back(&tree.Leaf(kLine, {&tree.Box(box)}));
    const auto& group = tree.Group(kGroup, std::move(children));
    EXPECT_EQ(ChildrenOverlapAlongInline(group, kLeftToRight), c.overlap_along_lines);
    EXPECT_EQ(ChildrenOverlapAlongBlock(group, kLeftToRight), c.overlap_across);
  }
}

TEST(ColumnFacts, ThinStripsPartWhatTheyStandBetween) {
  // The limit lies between these two widths: a strip from 100 to 103.5 still parts its neighbours,
  // one to 103.6 does not.
  for (const auto& [thickness, is_separator] : {std::pair(3.5f, true), std::pair(3.6f, false)}) {
    test::TestTree tree;
    auto& strip = tree.Leaf(kDecoration, {&tree.Box({100, 100 + thickness, 0, 500})});
    auto& columns = tree.Group(kGroup, {&tree.Leaf(kLine), &strip});
    // Only the line gets a column number. The strip stays without one, and is no separator until
    // the group itself is marked as cut into columns.
    NumberColumns({Children(columns).front()});
    EXPECT_FALSE(IsSeparatorBlock(strip, kLeftToRight));
    columns.SetAttr(attr::kLRMode, LRMode::kColumn);
    EXPECT_EQ(IsSeparatorBlock(strip, kLeftToRight), is_separator);
    // On a vertical page, or between rows, it would have to be low.
    EXPECT_FALSE(IsSeparatorBlock(strip, WritingDirection::kVerticalRightToLeft));
  }
}

TEST(ColumnFacts, AGroupMayHoldOneBlockOnItsGround) {
  for (const Edition edition : kEditions) {
    CJXQDFLR_RecognizeOptions options;
    options.version = edition;
    test::TestTree tree(options);
    auto& block = tree.Leaf(kTable);
    auto& ground = tree.Leaf(kFigure);
    ground.SetAttr(attr::kPlacement, Placement::kBackground);
    auto& group = tree.Group(kGroup, {&ground, &block});
    NumberRows({&group});
    EXPECT_EQ(GetCellSoleBlock(group), nullptr);
    block.SetAttr(attr::kLRMode, LRMode::kColumn);
    // A block in column mode is enough for the full edition only. Once the group is a background,
    // as below, both editions accept it.
    EXPECT_EQ(GetCellSoleBlock(group), edition == Edition::Full ? &block : nullptr);
    group.SetAttr(attr::kLRMode, LRMode::kBackground);
    EXPECT_EQ(GetCellSoleBlock(group), &block);
    ground.RemoveAttr(attr::kPlacement);
    EXPECT_EQ(GetCellSoleBlock(group), nullptr);
  }
}

TEST(GridTable, ASpanCoversWholeRowsOrNone) {
  struct Case {
    CJXQDFLR_FloatRange span;
    CJXQDFLR_IntRange columns, rows;  // rows count from the top
    CJXQDFLR_FloatRange extent;
  };
  const Case cases[] = {
      {{0, 30}, {0, 3}, {0, 3}, {1, 30}},
      {{1, 20}, {0, 2}, {1, 3}, {1, 20}},
      {{5, 30}, {1, 3}, {0, 2}, {11, 30}},
      {{12, 29}, {}, {}, {}},
  };
  // The four edges leave the gaps 1 to 10, 11 to 20 and 21 to 30. The span 5 to 30 cuts into the
  // first, so it covers only the gaps 1 and 2, which are the rows 0 and 1 from the top.
  const std::initializer_list<CJXQDFLR_FloatRange> edges{{0, 1}, {10, 11}, {20, 21}, {30, 31}};
  for (const Case& c : cases) {
    EXPECT_EQ(CoveredGapIndexRange({edges, true}, c.span), c.columns);
    EXPECT_EQ(CoveredGapIndexRange({edges, false}, c.span), c.rows);
    EXPECT_TRUE(SpanOfCoveredGaps({edges, false}, c.span).NearlyEqual(c.extent));
  }
  EXPECT_EQ(CoveredGapIndexRange({{{0, 1}}, true}, {0, 30}), CJXQDFLR_IntRange());
}

TEST(GridTable, LinesMatchWhereBothCouldBe) {
  const auto line = [](CJXQDFLR_FloatRange band, CJXQDFLR_FloatRange position, int flags) {
    CJXQDFLR_CPGridLine made;
    made.band = band;
    made.position = position;
    made.flags = flags;
    return made;
  };
  using enum CJXQDFLR_CPGridLine::Flag;
  // The two bands share 8 to 10, so a line with the band 9 to 15 could be either. The last
  // argument then chooses between the first and the second, unless a position decides.
  const std::vector<CJXQDFLR_CPGridLine> lines{line({0, 10}, {5, 5}, 0), line({8, 20}, {12, 13}, 0)};
  EXPECT_EQ(FindMatchingGridLine(lines, line({9, 15}, {}, kPartlyInvisible), false), &lines[0]);
  EXPECT_EQ(FindMatchingGridLine(lines, line({9, 15}, {}, kPartlyInvisible), true), &lines[1]);
  EXPECT_EQ(FindMatchingGridLine(lines, line({9, 15}, {12, 14}, kHasSegments), false), &lines[1]);
  EXPECT_EQ(FindMatchingGridLine(lines, line({9, 15}, {}, 0), false), nullptr);
  EXPECT_EQ(FindMatchingGridLine(lines, line({21, 30}, {}, kPartlyInvisible), false), nullptr);
}

}  // namespace
}  // namespace layout
