/*
 * Tests the steps that tidy a region's rulings after extraction, and the measure of text against
 * rules. Most cases draw a small picture in characters, extract the lines, run one step and
 * compare line positions, the picture or both. The order of calls matters: steps that work on
 * lines need ExtractRulingLines first, and those that work on cells need RebuildSegments as well.
 */
#include <gmock/gmock.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/edge_frame.h"
#include "layout/generators/tables/grid/ruling_frame.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/grid/ruling_spacing.h"
#include "layout/generators/tables/grid/thin_cells.h"
#include "layout/generators/tables/mark_checks.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PictureRows;
using test::RowsOf;

TEST(RulingUpkeep, AFrameThatIsRuledOnTwoSidesIsClosed) {
  test::TestMarks marks({"#####", "..T..", "#####"});
  ExtractRulingLines(marks.region, {.accept_single_lines = true});
  CompleteMissingFrameAxis(marks.region);
  // The picture starts with rows 0 and 2 but no column. CompleteMissingFrameAxis has to list
  // columns 0 and 4 and draw them too.
  EXPECT_EQ(RowsOf(marks.region.picture()), (PictureRows{"#####", "#.T.#", "#####"}));
  EXPECT_EQ(marks.region.rulings.columns(), (std::vector{0, 4}));
}

TEST(RulingUpkeep, ABlockIsNoCrowdOfRulings) {
  test::TestMarks marks({"##########",  //
                         "#...####.#",  //
                         "#...####.#",  //
                         "#...####.#",  //
                         "#........#",  //
                         "##########"});
  ExtractRulingLines(marks.region);
  // Columns 0 and 9 are the frame; 4 to 7 are the block, in which each pixel column counts as a
  // line.
  ASSERT_EQ(marks.region.rulings.columns().size(), 6u);
  // The rectangle takes in row 0 as well, but the expected picture keeps that row ruled: the block
  // turns into graphic pixels while the frame it touches stays.
  EraseRulingMarksInRect(marks.region, {4, 0, 4, 4});
  EXPECT_EQ(RowsOf(marks.region.picture()), (PictureRows{"##########",  //
                                                         "#...GGGG.#",  //
                                                         "#...GGGG.#",  //
                                                         "#...GGGG.#",  //
                                                         "#........#",  //
                                                         "##########"}));
  EXPECT_EQ(marks.region.rulings.columns(), (std::vector{0, 9}));
  EXPECT_EQ(marks.region.rulings.rows(), (std::vector{0, 5}));
}

TEST(RulingUpkeep, AThickRuleIsOneLine) {
  const PictureRows thick = {"##########",  //
                             "#...#....#",  //
                             "#...#....#",  //
                             "##########",  //
                             "##########",  //
                             "#...#....#",  //
                             "#...#....#",  //
                             "#...#....#",  //
                             "##########"};
  test::TestMarks marks(thick);
  ExtractRulingLines(marks.region);
  // The merge finds cells without extent through the segments, so these have to be built first.
  RebuildSegments(marks.region);
  ASSERT_EQ(marks.region.rulings.rows(), (std::vector{0, 3, 4, 8}));
  EXPECT_TRUE(MergeAdjacentSeparators(marks.region));
  // Rows 3 and 4 are neighbours. The first line of such a pair goes, so 4 stays; a pair that
  // begins at row 0 would lose its second line instead.
  EXPECT_EQ(marks.region.rulings.rows(), (std::vector{0, 4, 8}));
  EXPECT_EQ(marks.region.segments.rows(), 3);
}

TEST(RulingUpkeep, RulesEndAtAThickFrame) {
  test::TestMarks marks({"############",  //
                         "#G...#....G#",  //
                         "#G...#....G#",  //
                         "#G########G#",  //
                         "#G...#....G#",  //
                         "#G########G#",  //
                         "#GGGGGGGGGG#",  //
                         "############"});
  ExtractRulingLines(marks.region);
  DropInnerEdgesOfFrame(marks.region);
  RebuildSegments(marks.region);
  // Rows 5 and 7 lie two apart, and rows 5 and 6 are rule and graphic pixels from side to side, so
  // row 5 goes. Three rows remain, too few for a test of the upper edge.
  EXPECT_EQ(marks.region.rulings.rows(), (std::vector{0, 3, 7}));
  EXPECT_EQ(marks.region.rulings.columns(), (std::vector{0, 5, 11}));
}

// Fills that come out two pixels thick count as areas at first.
TEST(RulingUpkeep, ThinBarsAlongTheEdgesAreAFrame) {
  for (const bool has_inner_bars : {false, true}) {
    SCOPED_TRACE(has_inner_bars);
    test::TestPage page(140, 140);
    const test::PathStyle grey{.fill = 0x808080};
    // Each of the four bars stops short of one corner, which a neighbouring bar fills, so together
    // they close the frame.
    page.Box({20, 117, 20, 24}, grey);
    page.Box({23, 120, 116, 120}, grey);
    page.Box({20, 24, 23, 120}, grey);
    page.Box({116, 120, 20, 117}, grey);
    if (has_inner_bars) {
      page.Box({30, 110, 41, 45}, grey);
      page.Box({30, 110, 81, 85}, grey);
    }
    page.Text("word", {.x = 60, .y = 60, .size = 5});
    CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    const RecipeRef recipe = MakeSectionRecipe(section);
    LayerList candidates;
    Attempt attempt(section, *recipe, candidates);
    TableRegion region(attempt, TableKind::kRuled);
    ASSERT_TRUE(region.EnsurePrepared());
    // With inner bars the promotion has to refuse, and graphic pixels remain. Without them the
    // bars become an outline and no graphic pixel may be left.
    EXPECT_EQ(PromoteEdgeFramePaths(region), !has_inner_bars);
    EXPECT_EQ(IsRectOutlineSet(region.picture()), !has_inner_bars);
    EXPECT_EQ(region.picture().Any<IsGraphicPixel>(region.picture().Bounds()), has_inner_bars);
  }
}

TEST(RulingUpkeep, TellsContentFromRules) {
  test::TestTable table({"+----------+", "| ######## |", "| ######## |", "+----------+"});
  const std::optional<ElementCoverage> coverage = MeasureElementCoverage(table.region);
  ASSERT_TRUE(coverage);
  EXPECT_EQ(coverage->count, 0) << "a picture without recognised text is no content";

  test::TestTable text({"+----------+", "| one  two |", "+----------+"});
  // The two words are two of six elements; the other four carry no text.
  EXPECT_FLOAT_EQ(MeasureElementCoverage(text.region)->count, 2 / 6.0f);
}

}  // namespace
}  // namespace layout
