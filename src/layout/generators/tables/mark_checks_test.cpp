/*
 * Checks on tiny pictures and hand-made line lists how table marks are changed and questioned.
 * Most picture tests draw rows of characters with KeyPicture, where '#' is a ruling, 'T' text, 'G'
 * an area, '.' a blank, and '+' and '*' are mixtures; they then compare a function's answer, or
 * the rows that RowsOf reads back. The GridLines tests work on line positions, segments and
 * records instead. Tests share no state, but steps inside one often build on what earlier steps
 * left, so their order matters.
 */
#include "layout/generators/tables/mark_checks.h"

#include <gmock/gmock.h>

#include "layout/elements/ink/element_shapes.h"
#include "layout/generators/tables/grid_checks.h"
#include "testing/test_picture.h"

namespace layout {
namespace {

using test::KeyPicture;
using test::PictureRows;
using test::RowsOf;

TEST(RulingMarks, MoveBetweenChannelsAndComeOffOneByOne) {
  const LayerBitmap bitmap = KeyPicture({"#T.G"});
  const KeyBitmap picture = *bitmap;
  const PixelRect beyond{-5, -5, 20, 20};  // is clipped
  MarkRectRuling(picture, beyond);
  EXPECT_EQ(RowsOf(picture), PictureRows{"#+#*"});
  LightenRectRuling(picture, beyond);
  EXPECT_EQ(RowsOf(picture), PictureRows{"#T.G"}) << "where two rules were, one stays";
  // A pixel counts as unmarked here when it has neither ruling nor area, so the text pixel gets a
  // ruling too. That is why T ends as '*' after the next call, while G stays a plain area.
  MarkRectRuling(picture, beyond, MarkWhere::kOnlyUnmarked);
  TurnRulingIntoArea(picture, beyond);
  EXPECT_EQ(RowsOf(picture), PictureRows{"G*GG"});
  TurnAreaIntoRuling(picture, {0, 0, 1, 1});
  EXPECT_EQ(RowsOf(picture), PictureRows{"#*GG"});
}

TEST(RulingMarks, ACornerLeavesTheTwoEdgesThatItJoins) {
  const struct {
    int corner;
    PictureRows edges;
  } cases[] = {
      {kTopLeft, {"###", "#..", "#.."}},     {kBottomLeft, {"#..", "#..", "###"}},
      {kBottomRight, {"..#", "..#", "###"}}, {kTopRight, {"###", "..#", "..#"}},
      {kNoCorner, {"###", "###", "###"}},
  };
  for (const auto& c : cases) {
    const LayerBitmap bitmap = KeyPicture({"###", "###", "###"});
    DrawCornerEdges(*bitmap, {0, 0, 3, 3}, c.corner);
    EXPECT_EQ(RowsOf(*bitmap), c.edges);
    DrawCornerEdges(*bitmap, {1, 1, 3, 3}, c.corner);
    EXPECT_EQ(RowsOf(*bitmap), c.edges) << "a box that sticks out changes nothing";
  }
}

TEST(RulingMarks, OutlinesMayLackTheirCorners) {
  const LayerBitmap bitmap = KeyPicture({".###.",  //
                                         "#.T.#",  //
                                         "#...#",  //
                                         ".###."});
  const KeyBitmap picture = *bitmap;
  EXPECT_TRUE(IsRectOutlineSet(picture));
  EXPECT_FALSE(IsRectOutlineSet(picture, {0, 0, 5, 3}));
  EXPECT_FALSE(IsRectOutlineSet(picture, {0, 0, 6, 4})) << "beyond the picture nothing is ruled";
  EXPECT_TRUE(IsFilledRectInBitmap(picture, picture.Bounds()));
  // The part before the band is row 0, ".###.", and its blank ends fail a test that the whole
  // outline passes.
  EXPECT_FALSE(IsSideRegionOutlineRuled(picture, {1, 3}, Side::Top)) << "here the corners count";
  EXPECT_TRUE(IsBlankRectInBitmap(picture, {1, 2, 3, 1}));
  EXPECT_FALSE(IsBlankRectInBitmap(picture, {1, 1, 3, 1}));
}

TEST(RulingMarks, FindsTheBlankBandBetweenTwoTables) {
  const LayerBitmap bitmap = KeyPicture({"#####",  //
                                         "#.T.#",  //
                                         "#####",  //
                                         ".....",  //
                                         ".....",  //
                                         "#####",  //
                                         "#...#",  //
                                         "#####"});
  const std::vector<int> rows{0, 2, 5, 7};
  // Rows 0 and 2 are full, but the text in row 1 rules out their gap. Rows 2 and 5 enclose the
  // blank rows 3 and 4; the range is half-open, so it ends at 5.
  EXPECT_EQ(FindBlankBandBetweenFullLines(*bitmap, Axis::X, rows), (CJXQDFLR_IntRange{3, 5}));
  EXPECT_FALSE(FindBlankBandBetweenFullLines(*bitmap, Axis::Y, std::vector<int>{0, 4}));
}

TEST(RulingMarks, CellsNeedMostOfTheirEdges) {
  // The limit lies between 8 and 9 missing pixels: 13 of 21 ruled are 62 percent and pass, 12 are
  // 57 percent and don't.
  const struct {
    const char* what;
    int missing;  // of the 21 pixels at the left of a cell
    bool at_edge, lenient, passes;
  } cases[] = {
      {"a gap", 8, false, false, true},
      {"more than two fifths", 9, false, false, false},
      {"lenient only at the picture's edge", 9, false, true, false},
      {"at the picture's edge", 21, true, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const LayerBitmap bitmap = CreateLayerBitmap(40, 40);
    const KeyBitmap picture = *bitmap;
    const PixelRect cell{c.at_edge ? 0 : 5, 5, 20, 20};
    for (const PixelRect& edge : {PixelRect{cell.x, 5, 21, 1}, PixelRect{cell.x, 25, 21, 1},
                                  PixelRect{cell.x + 20, 5, 1, 21}, PixelRect{cell.x, 5, 1, 21}}) {
      picture.Mark(edge, kKeyRule);
    }
    // Clearing has to follow the marking. It starts at the upper corner, so the top line loses one
    // pixel of its 21 as well, too few to matter.
    picture.Set({cell.x, 5, 1, c.missing}, kKeyBlank);
    EXPECT_EQ(CheckCellEdgesRuled(picture, cell, c.lenient), c.passes);
  }
}

TEST(RulingMarks, HeaderGapsGoOnThroughTheRows) {
  const PictureRows with_columns = {"TT...TT",  //
                                    "#######",  //
                                    "T....TT",  //
                                    "#######",  //
                                    "#.....#",  //
                                    "#######"};
  PictureRows crossed = with_columns;
  crossed[2] = "TTTTTTT";
  const std::vector<int> rows{1, 3, 5};
  const PixelRect box{0, 3, 7, 3};
  // The head's blank in columns 2 to 4 goes on in row 2, where columns 1 to 4 are blank, and in
  // row 4. True would mean that a gap stops.
  EXPECT_FALSE(CheckHeaderColumnGaps(*KeyPicture(with_columns), rows, box, 14));
  EXPECT_TRUE(CheckHeaderColumnGaps(*KeyPicture(crossed), rows, box, 14));
  EXPECT_TRUE(CheckHeaderColumnGaps(*KeyPicture(with_columns), rows, box, 0)) << "too high for a header";
}

TEST(RulingMarks, TheFirstRuledPixelThatNoRegionHasTaken) {
  const LayerBitmap bitmap = KeyPicture({"TG..",  //
                                         "..##",  //
                                         "#..."});
  const LayerBitmap marks = CreateBitmapLike(*bitmap);
  const KeyBitmap picture = *bitmap, taken = *marks;
  // T and G in row 0 are no rulings, so the search ends at the first '#' of row 1.
  EXPECT_EQ(FindFirstUnmarkedLightPixel(picture, taken), (PixelPoint{2, 1}));
  taken.Set({0, 1, 4, 1}, kKeyBlank | Argb{1} << 16);
  EXPECT_EQ(FindFirstUnmarkedLightPixel(picture, taken), (PixelPoint{0, 2}));
  taken.Set({0, 2, 1, 1}, kKeyBlank | Argb{1} << 16);
  EXPECT_EQ(FindFirstUnmarkedLightPixel(picture, taken), std::nullopt);
}

// ---- Lines

TEST(GridLines, UnusedOnesLeaveTheGrid) {
  BitmapLineSet positions{{0, 5, 9}, {0, 4, 8}};
  SegmentGrid segments(3, 3);
  for (const int row : {0, 2}) segments.SetDrawn(Axis::X, row, 0);
  for (const int column : {0, 2}) segments.SetDrawn(Axis::Y, 0, column);
  segments.SetDrawn(Axis::Y, 1, 2);  // leaves from a line that nobody drew
  PruneUnusedGridLines(positions, segments);
  EXPECT_EQ(positions, (BitmapLineSet{{0, 9}, {0, 8}}));
  EXPECT_EQ(segments.rows(), 2);
  EXPECT_EQ(segments.columns(), 2);
  EXPECT_TRUE(segments.IsDrawn(Axis::Y, 0, 1));
}

TEST(GridLines, RecordsOverlapOnlyForMoreThanTheirEnds) {
  const std::vector<RulingRecord> records{{3, {0, 10}, 0}, {4, {9, 20}, 0}, {5, {5, 8}, 0}};
  EXPECT_FALSE(RulingRecordsOverlap(records, 3, 4));
  EXPECT_TRUE(RulingRecordsOverlap(records, 3, 5));
  EXPECT_FALSE(RulingRecordsOverlap(records, 3, 6)) << "there is no such record";
}

TEST(GridLines, APieceCoversARangeOnlyAsAWholeAndNearby) {
  std::map<int, CJXQDFLR_IntRangeSet> lines;
  lines[5].InsertRange({0, 10});
  lines[6].InsertRange({12, 20});
  EXPECT_TRUE(IsRangeCoveredNearPosition(4, {2, 10}, lines));
  EXPECT_TRUE(IsRangeCoveredNearPosition(7, {12, 13}, lines));
  EXPECT_FALSE(IsRangeCoveredNearPosition(7, {2, 10}, lines)) << "two pixels away";
  EXPECT_FALSE(IsRangeCoveredNearPosition(5, {8, 14}, lines)) << "two pieces with a gap";
}

TEST(GridLines, ARecordOfAKnownLineAddsItsSegments) {
  RulingGrid rulings;
  EXPECT_TRUE(rulings.MergeLineIntoAxisBucket(Axis::X, {7, {0, 3}, 0}, 10, true));
  // False tells that row 7 was known already; the stretch still joins its record, which then has
  // two segments.
  EXPECT_FALSE(rulings.MergeLineIntoAxisBucket(Axis::X, {7, {5, 8}, 0}, 10, true));
  EXPECT_EQ(rulings.records.x[0].segments.Count(), 2);
  EXPECT_FALSE(rulings.AddLinePosition(Axis::X, 10, 10, true)) << "below the last row";
  EXPECT_TRUE(rulings.AddLinePosition(Axis::X, 2, 10, true));
  EXPECT_EQ(rulings.rows(), (std::vector{2, 7}));
}

TEST(GridLines, TheMostFrequentGapIsTheSmallestOfSeveral) {
  CJXQDFLR_RangeList ranges;
  for (const CJXQDFLR_FloatRange range : {CJXQDFLR_FloatRange{0, 2}, {4, 6}, {9, 10}})
    ranges.InsertRange(range);
  // The gaps are 4 - 2 = 2 and 9 - 6 = 3, once each, so the smaller wins.
  EXPECT_EQ(MostFrequentGap(ranges), 2);
  EXPECT_EQ(MostFrequentGap({}), 0);
}

}  // namespace
}  // namespace layout
