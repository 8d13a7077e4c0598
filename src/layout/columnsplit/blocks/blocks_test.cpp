/*
 * Checks how a column is cut into blocks and how blocks are joined, compared and looked up. Six
 * tests draw a small page, turn it into a region with Prepared and read its blocks through
 * GapContextVectorForAxis: Axis::Y gives bands, one above the other, and Axis::X gives columns
 * side by side. The other two build ColumnBlock values by hand, because the functions they call
 * take blocks and no region. A block's extent lies on its own axis and its profiles on the other
 * one, which is why the text profile of a column counts lines.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/blocks/band_joins.h"
#include "layout/columnsplit/blocks/block_merge.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/neighbour_joins.h"
#include "layout/columnsplit/context/column_context.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::PaintingOrder;
using test::Prepared;
using test::TestPage;
using test::TestRegion;

// ---- The bands of a column

TEST(ColumnBands, FollowTheLinesOfText) {
  struct Case {
    const char* what;
    int bands;
    void (*draw)(TestPage&);
  };
  // Text and rule stand at the same heights in the first two cases, 106, 103 and 94, yet the
  // counts are 1 and 2. A rule alone must therefore neither join nor part the lines. In the third
  // case the label overlaps both rows in height, and the last words must still count as two.
  const Case cases[] = {
      {"a fraction in a line", 1,
       [](TestPage& page) {
         page.Text("(", {.x = 10, .y = 98, .size = 24});
         page.Text("a+b", {.x = 40, .y = 106, .size = 8});
         page.Line({40, 103}, {56, 103});
         page.Text("2", {.x = 45, .y = 94, .size = 8});
       }},
      {"two lines with a rule between", 2,
       [](TestPage& page) {
         page.Text("above", {.x = 10, .y = 106, .size = 8});
         page.Line({10, 103}, {50, 103});
         page.Text("below", {.x = 10, .y = 94, .size = 8});
       }},
      {"the last short words of two rows beside a label", 2,
       [](TestPage& page) {
         page.Text("Label", {.x = 10, .y = 100, .size = 10});
         page.Text("words of the upper row", {.x = 50, .y = 104, .size = 7});
         page.Text("a", {.x = 150, .y = 104, .size = 7});
         page.Text("words of the lower row", {.x = 50, .y = 96, .size = 7});
         page.Text("in", {.x = 150, .y = 96, .size = 7});
       }},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(200, 200, edition);
      c.draw(page);
      ColumnContext& region = Prepared(page);
      // The last column is the rightmost one. In the third case that is the pair of short words at
      // x = 150, away from the label that could bridge the rows.
      const ColumnBlock& last = GapContextVectorForAxis(region, Axis::X).back();
      EXPECT_EQ(last.text_profile.Count(), c.bands);
    }
  }
}

// ---- Joining blocks

TEST(MergeColumnBlockInto, JoinsMeasuresKindsAndPieces) {
  TestRegion drawing({"ten signs  ten  signs", "ten signs  ten  signs"});
  ColumnContext& region = Prepared(drawing.section());
  const std::vector<ColumnBlock>& bands = GapContextVectorForAxis(region, Axis::Y);
  ASSERT_EQ(bands.size(), 2);
  // Copies, so that the made-up sizes and kinds set below do not reach the blocks kept by the
  // region.
  ColumnBlock upper = bands[0], lower = bands[1];
  upper.font_size = 12;
  upper.char_count = 10;
  lower.font_size = 8;
  lower.char_count = 30;
  upper.kinds.Set(BlockKind::kSeparateHeader, true);
  upper.kinds.Set(BlockKind::kFormula, true);
  // Just the lower block is divided. The merge has to supply pieces for the upper one too, as the
  // checks on sub_blocks show.
  DivideBlock(region, lower);

  ColumnBlock both;
  MergeColumnBlockInto(region, both, upper);
  EXPECT_EQ(both.extent, upper.extent) << "an empty block becomes a copy";
  // Merging an empty block into a filled one must change nothing, or the sums below would be off.
  MergeColumnBlockInto(region, both, ColumnBlock());
  MergeColumnBlockInto(region, both, lower);
  // The mean is weighted by the characters: (12 * 10 + 8 * 30) / 40 = 9, where a plain mean would
  // give 10.
  EXPECT_FLOAT_EQ(both.font_size, 9);
  EXPECT_EQ(both.char_count, 40);
  EXPECT_EQ(both.extent, upper.extent.United(lower.extent));
  // One block with a formula makes the whole a formula block, whereas a header stays a header only
  // if both blocks are headers.
  EXPECT_TRUE(both.kinds.IsYes(BlockKind::kFormula));
  EXPECT_FALSE(both.kinds.IsYes(BlockKind::kSeparateHeader)) << "both must be one";
  ASSERT_EQ(both.sub_blocks.size(), both.profile.Count()) << "one of the two had pieces";
  // The first piece holds the first column of both lines, one element from each.
  EXPECT_EQ(both.sub_blocks[0].elements.size(), 2);
  EXPECT_EQ(both.elements.size(), upper.elements.size() + lower.elements.size());
}

// ---- Questions about two blocks

ColumnBlock BlockWith(CJXQDFLR_RangeList lines, float font_size) {
  // Sets just the profiles and the font size; the extent and the element lists stay as ColumnBlock
  // creates them.
  ColumnBlock block;
  block.profile = block.text_profile = std::move(lines);
  block.font_size = font_size;
  return block;
}

TEST(AreBlocksLineAligned, ComparesTheirLines) {
  const CJXQDFLR_RangeList three = {{0, 10}, {20, 30}, {40, 50}};
  struct Case {
    const char* what;
    bool aligned;
    ColumnBlock a, b;
    LineAlignment how;
  };
  // Half a line off means that {5, 15} shares 5 of its 10 with {0, 10}, a share of 0.5 against the
  // 0.55 passed below. {12, 18} counts as a line of its own, but {15, 16}, a tenth of the font
  // size, is too thin to be one. In the last case the profiles are equal, so the sizes 10 and 21
  // alone decide.
  const Case cases[] = {
      {"the same lines", true, BlockWith(three, 10), BlockWith(three, 10), {}},
      {"half a line off", false, BlockWith(three, 10), BlockWith({{5, 15}, {25, 35}, {45, 55}}, 10), {}},
      {"fewer lines", true, BlockWith({{20, 30}}, 10), BlockWith(three, 10), {}},
      {"as many are asked for", false, BlockWith({{20, 30}}, 10), BlockWith(three, 10), {.same_count = true}},
      {"a line of its own", false, BlockWith({{12, 18}, {20, 30}}, 10), BlockWith(three, 10), {}},
      {"which may be",
       true,
       BlockWith({{12, 18}, {20, 30}}, 10),
       BlockWith(three, 10),
       {.allow_unmatched = true}},
      {"a rule is no line", true, BlockWith({{15, 16}, {20, 30}}, 10), BlockWith(three, 10), {}},
      {"one is blank", false, BlockWith({}, 10), BlockWith(three, 10), {}},
      {"both are", true, BlockWith({}, 10), BlockWith({}, 10), {}},
      {"other sizes", false, BlockWith(three, 10), BlockWith(three, 21), {.check_sizes = true}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(AreBlocksLineAligned(c.a, c.b, 0.55f, c.how), c.aligned);
    // The answer must not depend on which block comes first, even where one has fewer lines.
    EXPECT_EQ(AreBlocksLineAligned(c.b, c.a, 0.55f, c.how), c.aligned);
  }
}

// The same words are drawn at the same places twice, so nothing but the painting order can change
// the answer. The query is expected to hold for text painted column by column and to fail for text
// painted line by line.
TEST(BlockQueries, TellColumnsFromRowsByThePaintingOrder) {
  for (const PaintingOrder order : {PaintingOrder::kLineByLine, PaintingOrder::kColumnByColumn}) {
    TestRegion drawing({"one    two", "three  four"}, {.order = order});
    ColumnContext& region = Prepared(drawing.section());
    const std::vector<ColumnBlock>& bands = GapContextVectorForAxis(region, Axis::Y);
    const CJXQDFLR_FloatRange gutter = GapContextRangesForAxis(region, Axis::X).GapAt(0);
    EXPECT_EQ(IsRowWiseReadingAcrossSpan(region, bands[0], bands[1], gutter),
              order == PaintingOrder::kColumnByColumn);
  }
}

TEST(BlockQueries, MeasureAGapWhereTheTextIs) {
  // The gutter is wider beside the short lines.
  TestRegion drawing({
      "short        next",
      "long line    next",
  });
  ColumnContext& region = Prepared(drawing.section());
  // The gap that both lines leave free, so its width is set by the longer line.
  const CJXQDFLR_FloatRange gutter = GapContextRangesForAxis(region, Axis::X).GapAt(0);
  const auto width_at = [&](const ColumnTextLine& line) {
    return GetNeighbourGapInSpan(region, gutter, line.extent, Axis::X).Length();
  };
  EXPECT_NEAR(width_at(region.lines[1]), gutter.Length(), 0.1f);
  // "short" has 5 characters and "long line" 9, so its gap starts 4 characters earlier and is 4 *
  // 6 = 24 wider.
  EXPECT_NEAR(width_at(region.lines[0]), gutter.Length() + 4 * 6, 2);
}

TEST(BlockQueries, FindWhatStandsBeside) {
  TestRegion drawing({"one  two  three  four"});
  ColumnContext& region = Prepared(drawing.section());
  // Kept as a reference, because the checks below compare addresses: the queries must return
  // pointers to the region's own blocks.
  const std::vector<ColumnBlock>& columns = GapContextVectorForAxis(region, Axis::X);
  ASSERT_EQ(columns.size(), 4);
  // Spans the second and third column, so the block before it is the first and the block after it
  // the fourth.
  const CJXQDFLR_FloatRange middle = columns[1].extent.United(columns[2].extent);
  EXPECT_EQ(FindAdjacentBlock(region, middle, Axis::X, Neighbour::kBefore), &columns[0]);
  EXPECT_EQ(FindAdjacentBlock(region, middle, Axis::X, Neighbour::kAfter), &columns[3]);
  EXPECT_EQ(FindBlockBesideProbe(region, middle, Axis::X, Neighbour::kAfter), nullptr)
      << "no block holds both";
  EXPECT_EQ(FindBlockBesideBlock(region, columns[3], Neighbour::kAfter), nullptr);
  // Two blocks overlap the span, and with more than one the query gives none.
  EXPECT_EQ(FindSingleBlockOverlapping(region, middle, Axis::X), nullptr);
  const auto any = [](const ColumnBlock&) { return true; };
  // This search runs inside the span: kAfter yields its first block and kBefore its last. The
  // predicate accepts every block, so none is passed over.
  EXPECT_EQ(FindBlockFromGapSide(region, middle, Axis::X, Neighbour::kAfter, any), &columns[1]);
  EXPECT_EQ(FindBlockFromGapSide(region, middle, Axis::X, Neighbour::kBefore, any), &columns[2]);
}

TEST(BlockQueries, CollectWhatPiecesCover) {
  ColumnBlock block;
  for (const CJXQDFLR_FloatRange& extent : {CJXQDFLR_FloatRange{0, 10}, {20, 30}, {40, 50}}) {
    ColumnBlock& piece = block.sub_blocks.emplace_back();
    // The text of each piece lies 100 above its extent, so a result such as {120, 130} tells that
    // the piece {20, 30} was taken.
    piece.extent = extent;
    piece.text_profile.InsertRange({extent.lo + 100, extent.hi + 100});
  }
  struct Case {
    const char* what;
    CJXQDFLR_FloatRange probe;
    std::vector<CJXQDFLR_FloatRange> over, at;
  };
  // The first query collects every piece that the probe overlaps, the second a single one. For
  // {33, 36}, in the blank between 30 and 40, that is the piece before it; ahead of all pieces it
  // is the first, and behind all there is none.
  const Case cases[] = {
      {"in a piece", {22, 25}, {{120, 130}}, {{120, 130}}},
      {"over two", {25, 45}, {{120, 130}, {140, 150}}, {{120, 130}}},
      {"in a blank", {33, 36}, {}, {{120, 130}}},
      {"before all", {-9, -5}, {}, {{100, 110}}},
      {"behind all", {60, 70}, {}, {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    ProfileQuery over, at;
    over.probe = at.probe = c.probe;
    // A query that names no kind of content is refused, even where pieces lie under the probe.
    EXPECT_FALSE(CollectSubBlockProfilesInSpan(block, over));
    EXPECT_FALSE(CollectSubBlockProfilesAt(block, at));
    over.text = at.text = true;
    // True even where nothing is covered, as for a probe behind all pieces, so a caller has to
    // look at covered to learn whether something was found.
    EXPECT_TRUE(CollectSubBlockProfilesInSpan(block, over));
    EXPECT_TRUE(CollectSubBlockProfilesAt(block, at));
    EXPECT_EQ(std::vector(over.covered.begin(), over.covered.end()), c.over);
    EXPECT_EQ(std::vector(at.covered.begin(), at.covered.end()), c.at);
  }
}

// ---- Lines across two columns

TEST(NeighbourColumns, NoteSmallPiecesInALineThatRunsAcross) {
  TestPage page;
  page.Text("x", {.x = 10, .y = 100});
  // Smaller and raised by 7, yet it must stay in the line of its neighbours: the test requires
  // exactly one line.
  page.Text("2", {.x = 18, .y = 107, .size = 5});
  page.Text("y", {.x = 30, .y = 100});
  ColumnContext& region = Prepared(page);
  const auto columns = GapContextVectorForAxis(region, Axis::X);
  ASSERT_GE(columns.size(), 2);
  ASSERT_EQ(region.lines.size(), 1);
  const std::span<const CJXQDFLR_Rect> groups = InLinePieceGroups(region, region.box.Vertical());
  ASSERT_EQ(groups.size(), 1) << "neighbouring groups are united";
  // The united group has to reach over the full width of the region, not just over the small sign.
  EXPECT_TRUE(groups[0].Horizontal().Contains(region.box.Horizontal()));
}

}  // namespace
}  // namespace layout::ColumnSplit
