/*
 * Draws pages with lines, fills and text, runs the table steps on them and checks the recipe that
 * comes out. BuildFrame chains the steps, and the tests differ in what they draw. Covered are
 * borders with their styles, widths and colours, the radius of rounded corners, and a painted area
 * that must be refused.
 */
#include "layout/generators/tables/cells/single_cell.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

// Stops at the first step when no ruling lines come out, so a false result can come from there as
// well as from BuildSingleCellTable.
bool BuildFrame(TableRegion& region) {
  if (!ExtractRulingLines(region)) return false;
  RebuildSegments(region);
  return BuildSingleCellTable(region);
}

TEST(SingleCell, IsAFrameWithItsBorders) {
  struct Case {
    const char* what;
    void (*draw)(test::TestPage& page);
    PerSide<BorderStyle> styles;
    PerSide<float> widths;
  };
  using enum BorderStyle;
  const Case cases[] = {
      {"a stroked box",
       [](test::TestPage& page) {
         page.Box({20, 180, 20, 100}, {.fill = std::nullopt, .stroke = 0x0000FF, .line_width = 2});
       },
       {kSolid, kSolid, kSolid, kSolid},
       {2, 2, 2, 2}},
      {"four strokes, one of them dashed",
       [](test::TestPage& page) {
         for (const float x : {20.f, 180.f}) page.Line({x, 20}, {x, 100}, 1, 0x0000FF);
         page.Line({20, 100}, {180, 100}, 3, 0x0000FF);
         // Written as page operators to set a dash of 4 on and 2 off; 0 0 1 is the same blue as
         // that of the other three strokes.
         page.Draw("0 0 1 RG [4 2] 0 d 20 20 m 180 20 l S");
       },
       {kSolid, kDashed, kSolid, kSolid},
       {1, 1, 1, 3}},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(200, 120, edition);
      c.draw(page);
      page.Text("Please note", {.x = 40, .y = 60});
      test::PageTable table(page);
      ASSERT_TRUE(BuildFrame(table.region));
      const CJXQDFLR_SectRecipe& recipe = table.region.recipe();
      EXPECT_EQ(recipe.type, StructureType::kFrame);
      ASSERT_EQ(recipe.layers.size(), 2u);
      EXPECT_EQ(recipe.layers[0]->type, StructureType::kRulings);
      EXPECT_EQ(recipe.layers[1]->elements[0]->GetText().UTF8Encode(), "Please note");
      EXPECT_EQ(recipe.attributes.GetAttr(attr::kBorderStyle), c.styles);
      for (const Side side : base::kSides) {
        // Half a unit allows for measuring and still tells a width of 1 from one of 2 or 3.
        EXPECT_NEAR(recipe.attributes.GetAttr(attr::kBorderThickness)[side], c.widths[side], 0.5f);
        // The drawn 0x0000FF comes back with full alpha in front.
        EXPECT_EQ(recipe.attributes.GetAttr(attr::kBorderColor)[side], 0xFF0000FFu);
      }
      EXPECT_FALSE(recipe.attributes.HasAttr(attr::kRoundedCorner));
    }
  }
}

TEST(SingleCell, MayHaveRoundedCorners) {
  test::TestPage page(200, 120);
  const test::PathStyle line{.fill = std::nullopt, .stroke = 0};
  // The lines stop 8 short of each corner. The arcs below fill the rest with control points 4.4
  // from their ends, which is nearly a quarter circle of radius 8. That makes the eight parts
  // which DetectRoundedFrame demands.
  for (const float x : {20.f, 180.f}) page.Line({x, 28}, {x, 92});
  for (const float y : {20.f, 100.f}) page.Line({28, y}, {172, y});
  page.Path("20 28 m 20 23.6 23.6 20 28 20 c", line);
  page.Path("172 20 m 176.4 20 180 23.6 180 28 c", line);
  page.Path("180 92 m 180 96.4 176.4 100 172 100 c", line);
  page.Path("28 100 m 23.6 100 20 96.4 20 92 c", line);
  page.Text("word", {.x = 40, .y = 60});
  test::PageTable table(page);
  ASSERT_TRUE(BuildFrame(table.region));
  const AttributeMap& attributes = table.region.recipe().attributes;
  EXPECT_EQ(attributes.GetAttr(attr::kRoundedCorner), 1);
  EXPECT_NEAR(attributes.GetAttr(attr::kCornerRadius), 8, 1);
}

// All of it is painted: no paper shows, and so there is nothing that the lines would frame.
TEST(SingleCell, IsNoFilledArea) {
  test::TestPage page(200, 120);
  // The strips below are 3 wide and meet this box on each side without a gap, in the same colour.
  // Together they paint 20 to 180 by 20 to 100.
  page.Box({23, 177, 23, 97}, {.fill = 0x336699});
  for (const float y : {20.f, 97.f}) page.Box({20, 180, y, y + 3}, {.fill = 0x336699});
  for (const float x : {20.f, 177.f}) page.Box({x, x + 3, 20, 100}, {.fill = 0x336699});
  test::PageTable table(page);
  EXPECT_FALSE(BuildFrame(table.region));
}

}  // namespace
}  // namespace layout
