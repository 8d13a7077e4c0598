/*
 * Draws tables as rows of characters and checks, for each edition, whether rulings frame the whole
 * section and whether groups of rulings stand apart in it. The first test lets DetectFramedSection
 * extract the rulings itself, while the second has to extract them before it asks for groups. It
 * then reads the gap bands that the call leaves in the region.
 */
#include "layout/generators/tables/frame/framed_section.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/frame/ruling_groups.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using Drawing = std::vector<std::string_view>;

TEST(FramedSection, RulingsMayLeaveANarrowMargin) {
  // The open side fails for want of a ruling at the bottom, the remark because the grid ends well
  // before the right edge, and the three rules because no line runs upright.
  const struct {
    const char* what;
    Drawing drawing;
    bool is_framed;
  } cases[] = {
      {"a grid", {"+----+----+", "| a  | b  |", "+----+----+"}, true},
      {"an open side", {"+----+----+", "| a  | b  |", "|    |    |"}, false},
      {"text beside it", {"+----+----+", "| a  | b  |  a remark", "+----+----+"}, false},
      {"three rules", {"-----------", "  a    b   ", "-----------", "  c    d   ", "-----------"}, false},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestTable table(c.drawing, {.edition = edition});
      EXPECT_EQ(DetectFramedSection(table.region, table.region.picture()), c.is_framed);
    }
  }
}

TEST(RulingGroups, APageMayHoldTwoTables) {
  const struct {
    const char* what;
    Drawing drawing;
    bool apart;
    // How many gaps are recorded to split at. Text between two tables leaves them apart but gives
    // no band, so no split is pending then.
    PerAxis<size_t> bands;
  } cases[] = {
      {"one grid",
       {"+----+----+", "| a  | b  |", "+----+----+", "| c  | d  |", "+----+----+"},
       false,
       {0, 0}},
      {"one below the other",
       {"+----+----+", "| a  | b  |", "+----+----+", "           ", "+----+----+", "| c  | d  |",
        "+----+----+"},
       true,
       {1, 0}},
      {"with text between them",
       {"+----+----+", "| a  | b  |", "+----+----+", "   text    ", "+----+----+", "| c  | d  |",
        "+----+----+"},
       true,
       {0, 0}},
      {"columns of text between upright rules",
       {"|    |    |", "| a  | b  |", "| c  | d  |", "| e  | f  |", "|    |    |"},
       false,
       {0, 0}},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestTable table(c.drawing, {.edition = edition});
      ExtractRulingLines(table.region);
      EXPECT_EQ(DetectSeparateRulingGroups(table.region), c.apart);
      EXPECT_EQ(table.region.gap_bands.x.size(), c.bands.x);
      EXPECT_EQ(table.region.gap_bands.y.size(), c.bands.y);
      EXPECT_EQ(table.region.gap_split_pending, c.bands.x + c.bands.y > 0);
    }
  }
}

}  // namespace
}  // namespace layout
