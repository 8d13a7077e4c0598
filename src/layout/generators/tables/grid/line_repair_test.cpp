/*
 * Checks the repair of rulings on pictures drawn as text, in which # is a ruling, G an area, T
 * text and a dot nothing. The tests of whole regions extract the lines first, since the stages
 * work from the region's lists, then run a stage and look at the picture or the insets. Two tests
 * need no region and ask DrawGridSegment and IsGapFillable directly about a bitmap.
 */
#include "layout/generators/tables/grid/line_repair.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/grid/axis_completion.h"
#include "layout/generators/tables/grid/corner_closing.h"
#include "layout/generators/tables/grid/grid_completion.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PictureRows;
using test::RowsOf;

// What a stage makes of a picture.
struct MendedPicture {
  const char* what;
  void (*stage)(TableRegion&);
  PictureRows before, after;
};

void ExpectMended(std::span<const MendedPicture> cases) {
  for (const Edition edition : kEditions) {
    for (const MendedPicture& c : cases) {
      SCOPED_TRACE(c.what);
      // Built anew for each case and edition, because a stage changes the picture in place.
      test::TestMarks marks(c.before, {.edition = edition});
      ExtractRulingLines(marks.region, {.accept_single_lines = true});
      c.stage(marks.region);
      // Comparing the whole picture also shows that the stage has touched nothing else.
      EXPECT_EQ(RowsOf(marks.region.picture()), c.after);
    }
  }
}

// These two give stages with further parameters the single signature that MendedPicture holds.
void CompleteRows(TableRegion& region) { CompleteAxisLines(region, Axis::X, {}); }
void CloseAllCorners(TableRegion& region) { CloseCorners(region); }

TEST(LineRepair, ClosesWhatBrokeOff) {
  // In the first case the open pixel at column 3 has rulings on all four sides and is filled; the
  // one at column 10 has arms only above and to the left and stays open. The row of dots is filled
  // from column 0 to 18, from its first dot to its last. In the last case the corner at column 7,
  // row 4 could go on 3 pixels down or 12 to the right, and goes down.
  const MendedPicture cases[] = {
      {"three arms meet at a crossing, and two at another",
       CloseCrossings,
       {"...#......#....",  //
        "...#......#....",  //
        "...#......#....",  //
        "###.######.....",  //
        "...#...........",  //
        "...#..........."},
       {"...#......#....",  //
        "...#......#....",  //
        "...#......#....",  //
        "##########.....",  //
        "...#...........",  //
        "...#..........."}},
      {"a row of dots is a ruling, one of dashes is not",
       CompleteRows,
       {"#.#.#.#.#.#.#.#.#.#.",  //
        "....................",  //
        "....................",  //
        "###..###..###..###.."},
       {"###################.",  //
        "....................",  //
        "....................",  //
        "###..###..###..###.."}},
      {"a gap closes along an area's edge, and not through the text of a cell",
       CompleteRows,
       {"GGGGGGGGGGGG",  //
        "####....####",  //
        "............",  //
        "............",  //
        "####.TT.####"},
       {"GGGGGGGGGGGG",  //
        "############",  //
        "............",  //
        "............",  //
        "####.TT.####"}},
      {"where many columns end, a row is missing",
       CompleteRows,
       {"#.#.#.#.#.#",  //
        "#.#.#.#.#.#",  //
        "#.#.#.#.#.#",  //
        "#.#.#.#.#.#",  //
        "...........",  //
        "...........",  //
        "...........",  //
        "###########"},
       {"###########",  //
        "#.#.#.#.#.#",  //
        "#.#.#.#.#.#",  //
        "###########",  //
        "...........",  //
        "...........",  //
        "...........",  //
        "###########"}},
      {"a corner of lines goes on the shorter way; the box in a cell is a drawing",
       CloseAllCorners,
       {"#####################",  //
        "#......#............#",  //
        "#......#.....#####..#",  //
        "#......#.....#...#..#",  //
        "########.....#...#..#",  //
        "#............#####..#",  //
        "#...................#",  //
        "#...................#",  //
        "#####################"},
       {"#####################",  //
        "#......#............#",  //
        "#......#.....#####..#",  //
        "#......#.....#...#..#",  //
        "########.....#...#..#",  //
        "#......#.....#####..#",  //
        "#......#............#",  //
        "#......#............#",  //
        "#####################"}},
  };
  ExpectMended(cases);
}

TEST(LineRepair, FindsASecondFrameInsideTheEdges) {
  struct Case {
    const char* what;
    PictureRows picture;
    // Sides that a case does not name expect 0, such as the bottom, where the line is on the last
    // row itself.
    PerSide<int> insets;
  };
  // Both pictures have lines at column 2, column 12 of 14 and row 2. In the second, column 4 runs
  // over the full height, which turns the top inset of 2 into 0; no row runs over the full width,
  // so the left one stays.
  const Case cases[] = {
      {"a frame two pixels inside at the top and left, one at the right",
       {"..............",  //
        "..............",  //
        "..###########.",  //
        "..#.........#.",  //
        "..#.........#.",  //
        "..#.........#.",  //
        "..#.........#.",  //
        "..###########."},
       {.left = 2, .right = 1, .top = 2}},
      {"a line that reaches the edges shows that nothing is missing there",
       {"....#.........",  //
        "....#.........",  //
        "..###########.",  //
        "..#.#.......#.",  //
        "..#.#.......#.",  //
        "..#.#.......#.",  //
        "..#.#.......#.",  //
        "..###########."},
       {.left = 2, .right = 1, .top = 0}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestMarks marks(c.picture);
    ASSERT_TRUE(ExtractRulingLines(marks.region));
    // The limits of kPartial matter here. The top line has a run of 11 in 14, just above the floor
    // of ten. The left one has only 6 in 8, and passes because that is more than a quarter in one
    // run and more than 40 percent in ink.
    FindFrameInsets(marks.region, Rulings::kPartial);
    EXPECT_EQ(marks.region.frame_insets, c.insets);
  }
}

TEST(LineRepair, DrawsNoSegmentThroughTextOrBesideARule) {
  struct Case {
    const char* what;
    PictureRows picture;  // the segment would run along its middle row
    bool is_drawn;
  };
  // Cases come in pairs with opposite results. An area on both sides of the row stops the segment,
  // one that begins in the row does not; a rule of two pixels beside it is tolerated, one of three
  // is not.
  const Case cases[] = {
      {"a free row", {"TTTTTTTT", "........", "#......#", "........", "TTTTTTTT"}, true},
      {"through a line of text", {"..TT....", "..TT....", "#.TT.T.#", "..TT.T..", "........"}, false},
      {"through an area", {"........", ".GGGGGG.", "#GGGGGG#", ".GGGGGG.", "........"}, false},
      {"along an area's edge", {"........", "........", "#GGGGGG#", ".GGGGGG.", "........"}, true},
      {"beside a short rule", {"........", "..##....", "#......#", "........", "........"}, true},
      {"beside a longer one", {"........", "..###...", "#......#", "........", "........"}, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const LayerBitmap bitmap = test::KeyPicture(c.picture);
    // Columns 0 to 6 of the middle row; column 7 is a ruling in every picture already.
    const PixelRect segment{0, 2, 7, 1};
    EXPECT_EQ(DrawGridSegment(*bitmap, segment, AreaCheck::kMustNotBeCut), c.is_drawn);
    // The return value and the picture have to agree: after a refusal the row must still have a
    // gap.
    EXPECT_EQ(KeyBitmap(*bitmap).AllMatch<IsRulePixel>(segment), c.is_drawn);
  }
}

// A large grid, in which small stretches have lost their pixels.
TEST(GridCompletion, CompletesNearlyFullLines) {
  struct Case {
    const char* what;
    std::vector<PixelRect> lost;
    char found_there;
    PerEdition<bool> is_mended;
  };
  const Case cases[] = {
      {"of the left edge", {{0, 60, 1, 6}}, '.', kBothEditions},
      {"every other pixel of the top edge", {}, '.', kBothEditions},
      {"where an inner column begins", {{30, 1, 1, 2}}, '.', kBothEditions},
      {"the same, but there is text", {{30, 1, 1, 2}}, 'T', {false, false}},
      {"single pixels of an inner column",
       {{30, 20, 1, 1}, {30, 70, 1, 1}, {30, 150, 1, 1}},
       '.',
       kBothEditions},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      std::vector<PixelRect> lost = c.lost;
      // An empty `lost` stands for the odd columns of the top row, 1 to 99, so 50 single pixels.
      // The condition asks the case and not the copy, which is no longer empty after the first
      // step.
      for (int x = 1; c.lost.empty() && x < 100; x += 2) lost.push_back({x, 0, 1, 1});
      PictureRows picture(201, std::string(101, '.'));
      for (const int row : {0, 50, 100, 200}) picture[row].assign(101, '#');
      // The grid has rows at 0, 50, 100 and 200 and columns at 0, 30 and 100. The losses are cut
      // out only after both are drawn, or a column would cover them again.
      for (std::string& row : picture) row[0] = row[30] = row[100] = '#';
      for (const PixelRect& box : lost) {
        // Only the first column of a box is overwritten, so each box in the cases has to be one
        // pixel wide.
        for (int y = box.y; y < box.Rows().end; ++y) picture[y][box.x] = c.found_there;
      }
      test::TestMarks marks(picture, {.edition = edition});
      ASSERT_TRUE(ExtractRulingLines(marks.region));
      CompleteGrid(marks.region, Rulings::kComplete);
      for (const PixelRect& box : lost) {
        // For the case with text this expects that the stretch is not ruled throughout.
        EXPECT_EQ(marks.region.picture().AllMatch<IsRulePixel>(box), c.is_mended[edition]);
      }
    }
  }
}

// A heading over several columns may be so low that these lack a single pixel.
TEST(GridCompletion, LeavesALowHeadingOpen) {
  const LayerBitmap picture = test::KeyPicture({"#########",  //
                                                "#.......#",  //
                                                "#########",  //
                                                "#########",  //
                                                "#...#...#"});
  const auto is_fillable = [&](std::vector<int> rows) {
    // The gap is the single pixel at row 1 that column 4 lacks. The picture stays the same in all
    // three checks; only the rows taken for lines differ.
    return IsGapFillable(*picture, Axis::Y, 4, {1, 2}, rows);
  };
  EXPECT_FALSE(is_fillable({0, 2}));
  EXPECT_FALSE(is_fillable({0, 3})) << "the second row of a thick line stands for it as well";
  // With the next line at row 4 the gap is just a small part of the way between two lines and no
  // longer the whole height of a heading.
  EXPECT_TRUE(is_fillable({0, 4}));
}

}  // namespace
}  // namespace layout
