#include "layout/generators/tables/grid/line_repair.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/grid/axis_completion.h"
#include "layout/generators/tables/grid/corner_closing.h"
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
      test::TestMarks marks(c.before, {.edition = edition});
      ExtractRulingLines(marks.region, {.accept_single_lines = true});
      c.stage(marks.region);
      EXPECT_EQ(RowsOf(marks.region.picture()), c.after);
    }
  }
}

void CompleteRows(TableRegion& region) { CompleteAxisLines(region, Axis::X, {}); }
void CloseAllCorners(TableRegion& region) { CloseCorners(region); }

TEST(LineRepair, ClosesWhatBrokeOff) {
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

}  // namespace
}  // namespace layout
