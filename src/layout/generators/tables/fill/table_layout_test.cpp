/*
 * Draws small tables as pictures of '.' and '#' and checks what the layout tests conclude from
 * their rules. A test gives outlines and loose rules; DrawnTable paints them, extracts the ruling
 * lines from the region and keeps the result in `lines`. The tests then ask about a frame within a
 * cell, a header band at the top, and two rules that meet in a corner.
 */
#include "layout/generators/tables/fill/table_layout.h"

#include <gtest/gtest.h>

#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

// A picture with the outlines of some boxes, one pixel wide, and with rules.
struct DrawnTable : test::TestMarks {
  DrawnTable(int width, int height, std::vector<PixelRect> outlines, std::vector<PixelRect> rules,
             TableKind kind = TableKind::kRuled)
      : TestMarks(Draw(width, height, outlines, rules), {}, kind),
        is_ruled(ExtractRulingLines(region, {.accept_single_lines = true})),
        lines(region) {}

  static test::PictureRows Draw(int width, int height, const std::vector<PixelRect>& outlines,
                                std::vector<PixelRect> rules) {
    // The far sides lie at x + w - 1 and y + h - 1: an outline of 30 by 30 at (15, 15) has them at
    // 44.
    for (const auto& [x, y, w, h] : outlines)
      rules.insert(rules.end(), {{x, y, w, 1}, {x, y + h - 1, w, 1}, {x, y, 1, h}, {x + w - 1, y, 1, h}});
    test::PictureRows rows(height, std::string(width, '.'));
    for (const PixelRect& rule : rules) {
      // A rule must lie within the picture: the row index is not checked, and replace would
      // lengthen a row if the rule ran past its end.
      for (int y = rule.y; y < rule.Rows().end; ++y) rows[y].replace(rule.x, rule.width, rule.width, '#');
    }
    return rows;
  }

  // Must stay declared before `lines`, so that the extraction runs before `lines` is built from
  // the region.
  bool is_ruled;
  CJXQDFLR_BorderInfoData lines;
};

TEST(TableLayout, FindsFramesInsideCells) {
  const PixelRect frame{0, 0, 60, 60};
  const DrawnTable nested(60, 60, {frame, {15, 15, 30, 30}}, {});
  EXPECT_TRUE(HasPlainLargeCell(nested.lines));
  const DrawnTable divided(60, 60, {frame}, {{0, 30, 60, 1}, {30, 0, 1, 60}});
  EXPECT_FALSE(HasPlainLargeCell(divided.lines));
  // The upper and lower rule of the nested frame above, at y = 15 and 44, without its sides.
  const DrawnTable open(60, 60, {frame}, {{15, 15, 30, 1}, {15, 44, 30, 1}});
  EXPECT_FALSE(HasPlainLargeCell(open.lines)) << "two rules make no frame";
}

TEST(TableLayout, FindsHeaderBands) {
  struct Case {
    const char* what;
    std::vector<PixelRect> rules;
    std::optional<CJXQDFLR_IntRange> band;
  };
  // Columns 21 high cover the rows 0 to 20 and so end on the rule at y = 20. The second case has
  // the same shape, but its band is 30 deep.
  const Case cases[] = {
      {"columns end at the rule", {{0, 20, 60, 1}, {20, 0, 1, 21}, {40, 0, 1, 21}}, CJXQDFLR_IntRange{0, 20}},
      {"too far down", {{0, 30, 60, 1}, {20, 0, 1, 31}, {40, 0, 1, 31}}, std::nullopt},
      {"one column goes on", {{0, 20, 60, 1}, {20, 0, 1, 21}, {40, 0, 1, 80}}, std::nullopt},
      {"no columns", {{0, 20, 60, 1}}, std::nullopt},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const DrawnTable table(60, 100, {{0, 0, 60, 100}}, c.rules);
    ASSERT_TRUE(table.is_ruled);
    EXPECT_EQ(TestVerticalsEndAtRule(table.lines, {0, 0, 59, 99}), c.band);
  }
}

TEST(TableLayout, TellsAPairOfRulesFromATable) {
  // The corner rules share the pixel (10, 10). The others each begin 10 pixels away from it.
  const std::vector<PixelRect> corner = {{10, 10, 40, 1}, {10, 10, 1, 40}},
                               apart = {{20, 10, 40, 1}, {10, 20, 1, 40}};
  for (const TableKind kind : {TableKind::kHalfRuled, TableKind::kRuled}) {
    const DrawnTable table(60, 60, {}, corner, kind);
    EXPECT_EQ(HasCornerRulePair(table.lines, {0, 0, 59, 59}, false), kind == TableKind::kHalfRuled);
  }
  const DrawnTable table(70, 70, {}, apart, TableKind::kHalfRuled);
  EXPECT_FALSE(HasCornerRulePair(table.lines, {0, 0, 69, 69}, false));
}

}  // namespace
}  // namespace layout
