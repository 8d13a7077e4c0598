/*
 * Checks how a line is picked among shading edges, and what becomes of proposed lines once
 * CommitSeparators has run. The first test fills the edge tally by hand; the others extract the
 * ruling lines of a small drawn table before they propose anything, and then read the separators
 * back from fill.lines.
 */
#include "layout/generators/tables/fill/separator_placement.h"

#include <gtest/gtest.h>

#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

TEST(SeparatorPlacement, PrefersEdgesBetweenTwoAreas) {
  struct Edge {
    int line, count;
    bool between = true;
  };
  struct Case {
    const char* what;
    std::vector<Edge> edges;
    CJXQDFLR_IntRange window;
    std::optional<float> line;
  };
  // In the first case 5 edges do not exceed 1.25 times 4, cut to 5, so the centre wins; in the
  // second, 6 do. In the window of 10 to 17 neither 13 nor its neighbours have an edge, so the
  // most frequent line, 10, is left.
  const Case cases[] = {
      {"the middle one of three", {{10, 4}, {11, 4}, {12, 5}}, {10, 13}, 11},
      {"unless another has many more", {{10, 4}, {11, 4}, {12, 6}}, {10, 13}, 12},
      {"the upper one of the two in the middle", {{11, 1}, {12, 1}}, {10, 14}, 11},
      {"an edge of one area only counts if there is no other", {{11, 9, false}, {13, 1}}, {10, 14}, 13},
      {"far from the middle", {{10, 1, false}}, {10, 17}, 10},
      {"outside", {{20, 1}}, {10, 17}, std::nullopt},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestMarks table({"####", "#..#", "####"});
    Fill fill(table.region);
    for (const Edge& edge : c.edges) {
      // The sum is line times count, so the mean place equals the line number and can be compared
      // with it directly.
      fill.fill_edges[kRowLines][edge.line] = {
          .begins = true, .ends = edge.between, .count = edge.count, .sum = double(edge.line) * edge.count};
    }
    EXPECT_EQ(PickRulingPixelLine(fill, kRowLines, c.window), c.line);
  }
}

TEST(Proposals, CutNoText) {
  const struct {
    std::string_view row;  // below a row with a wide gap
    size_t columns;
  } cases[] = {{"| seven  nine      |", 2},
               {"| seven eight nine |", 1},
               {"| other (       ) |", 1},
               {"| 1234   5678      |", 2}};
  for (const auto& c : cases) {
    test::TestTable table({"+------------------+", "| yes    no        |", "+------------------+", c.row,
                           "+------------------+"});
    ASSERT_TRUE(ExtractRulingLines(table.region));
    Fill fill(table.region);
    ASSERT_TRUE(BuildElementRowMap(fill));
    fill.fill_box = fill.lines.TableBox();
    const CJXQDFLR_Rect word = BoxOf(table.Text("no"));
    // The place lies just left of "no", in the gap of the upper row. Whether it may stand depends
    // on the row below.
    Propose(fill, kColumnLines, word.left - 6, fill.fill_box.Rows(), "between the answers");
    CommitSeparators(fill);
    // Separators include both sides of the frame, hence one less for the number of columns.
    EXPECT_EQ(fill.lines.Separators(kColumnLines).size() - 1, c.columns) << c.row;
  }
}

// A proposal for a line that is known at another place is dropped; one beside a line at the same place means
// that line. Places on the page may be negative.
TEST(Proposals, BecomeLinesWhereTheyFit) {
  test::TestMarks table({"##########", "#........#", "#........#", "#........#", "#........#", "#........#",
                         "#........#", "##########"});
  // The page box is 10 wide and 8 high, like the picture, so a pixel is one unit and pixel row n
  // reaches from -12 - n down to -13 - n.
  table.region.SetPicture(CropBitmap(table.region.picture(), table.region.picture().Bounds()),
                          {{-20, -10, -20, -12}, 1}, {});
  ASSERT_TRUE(ExtractRulingLines(table.region));
  Fill fill(table.region);
  // Row 3 is given a place that falls into pixel row 4, so the proposal at -16.45 lands beside the
  // line that it means.
  fill.lines.SetLineCoordinate(kRowLines, 3, -16.45f);
  Propose(fill, kRowLines, -16.45f, {0, 10}, "beside");
  Propose(fill, kRowLines, -18.5f, {0, 10}, "new");
  Propose(fill, kRowLines, -30, {0, 10}, "outside");
  CommitSeparators(fill);
  EXPECT_EQ(fill.lines.Separators(kRowLines), (std::vector<int>{0, 3, 6, 7}));
  EXPECT_TRUE(fill.proposals[kRowLines].empty());
  EXPECT_FLOAT_EQ(fill.lines.GetCellEdgeValues({0, 0, 9, 3})->bottom, -16.45f);

  // Both -18.5 and -18.2 fall into pixel row 6; the line there keeps its first place.
  Propose(fill, kRowLines, -18.2f, {0, 10}, "elsewhere on the same line");
  CommitSeparators(fill);
  EXPECT_FLOAT_EQ(*fill.lines.PagePosition(kRowLines, 6), -18.5f);

  EXPECT_TRUE(IsStripUnfinished(fill, kColumnLines, {2, 0, 4, 5}));
  // The finished box ends before column 7. The strip from 2 to 6 lies within it, the one from 2 to
  // 8 does not.
  Finish(fill, kColumnLines, PixelRect{1, 0, 6, 6});
  EXPECT_FALSE(IsStripUnfinished(fill, kColumnLines, {2, 0, 4, 5}));
  EXPECT_TRUE(IsStripUnfinished(fill, kColumnLines, {2, 0, 6, 5})) << "it reaches further";
}

}  // namespace
}  // namespace layout
