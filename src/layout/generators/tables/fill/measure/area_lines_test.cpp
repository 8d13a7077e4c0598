/*
 * Draws small pages with known coordinates, reads them back as tables and compares the rows,
 * extents and sizes measured in their cells. FramedTable supplies a ruled frame for the tests of
 * text lines, and TextsOf turns measured rows into strings that are easy to compare. The test of
 * touching shapes builds its row content by hand, to control which rows each shape covers. The
 * last two tests need no table: one checks the tolerance of BelongsTo on bare rectangles, the
 * other builds bands straight from elements.
 */
#include <gmock/gmock.h>

#include "layout/basics/typical_size.h"
#include "layout/elements/text/span_text.h"
#include "layout/generators/tables/fill/measure/element_lines.h"
#include "layout/generators/tables/fill/measure/wrapped_labels.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/read_fill.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::ElementsAre;

struct PlacedText {
  const char* text;
  float x, y;
};

// A frame of three columns, 100 wide each and 200 high, with text in it. `text` goes by its left column.
struct FramedTable {
  // The comma expression draws before the table is made from the page. It relies on the page being
  // declared first among the members, since they are initialized in that order.
  FramedTable(const std::vector<PlacedText>& texts, Edition edition, float scale = 1)
      : page(400 * scale, 300 * scale, edition), table((Draw(texts, scale), page)), fill(table.region) {}
  void Draw(const std::vector<PlacedText>& texts, float scale) {
    page.Box({50 * scale, 350 * scale, 50 * scale, 250 * scale}, {.fill = std::nullopt, .stroke = 0});
    // These two lines split the frame from 50 to 350 into columns that meet at 150 and 250.
    for (const float x : {150.0f, 250.0f}) page.Line({x * scale, 50 * scale}, {x * scale, 250 * scale});
    for (const auto& [text, x, y] : texts)
      page.Text(text, {.x = x * scale, .y = y * scale, .size = 10 * scale});
  }
  Area All() { return fill.All(); }

  test::TestPage page;
  test::PageTable table;
  test::ReadFill fill;
};

std::vector<std::string> TextsOf(const TextRows& rows) {
  std::vector<std::string> texts;
  // Element texts are strung together without a blank, which is why expected rows read like
  // "Bolt12".
  for (const TableGridBand& row : rows) texts.push_back(TextOf(row.elements).UTF8Encode());
  return texts;
}

TEST(AreaLines, AWrappedLabelIsOneRow) {
  struct Case {
    const char* what;
    std::vector<PlacedText> texts;
    std::vector<std::string> rows;
  };
  // Label lines are 24 apart. In the first case a lone value at 188 lies midway between 200 and
  // 176, and the three become one row. In the second, 7 and 8 stand level with the label lines and
  // keep them apart. In the third, the lines around the value are 52 apart, too far to be one
  // label.
  const Case cases[] = {
      {"one value between the lines of its label",
       {{"Profit before", 60, 200}, {"income taxes", 60, 176}, {"1204", 160, 188}, {"Sum", 60, 152}},
       {"Profit beforeincome taxes1204", "Sum"}},
      {"values beside the lines",
       {{"North", 60, 200}, {"South", 60, 176}, {"12", 160, 188}, {"7", 260, 200}, {"8", 260, 176}},
       {"North7", "12", "South8"}},
      {"a gap as wide as two rows",
       {{"North", 60, 200}, {"South", 60, 176}, {"West", 60, 152}, {"East", 60, 100}, {"12", 160, 126}},
       {"North", "South", "West", "12", "East"}},
  };
  for (const Edition edition : kEditions) {
    // Scaling by 3 enlarges positions and font size alike, so the same rows must come out on a
    // larger page.
    for (const float scale : {1.0f, 3.0f}) {
      for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        FramedTable table(c.texts, edition, scale);
        EXPECT_EQ(TextsOf(table.All().Text()), c.rows);
      }
    }
  }
}

// Each cell knows only its own text, also of a text that runs over several cells.
TEST(AreaLines, ACellHoldsTheCharactersInIt) {
  FramedTable table({{"Sales in all of the regions", 60, 200}, {"12", 160, 180}, {"....", 260, 180}},
                    Edition::Full);
  const std::vector<Area> columns = table.All().Columns();
  ASSERT_EQ(columns.size(), 3u);
  EXPECT_EQ(columns[0].Text().size(), 1u);
  // The long text starts in the first column and runs past 150, so its remainder is one line here
  // and "12" the other.
  EXPECT_EQ(columns[1].Text().size(), 2u);
  EXPECT_EQ(columns[1].Content(Axis::Y).Count(), 2);
  for (const Area& column : columns) {
    // Characters cut by a border may stick out by up to half a character size, hence the 5 units
    // at the sides for a font of size 10.
    const CJXQDFLR_Rect cell = column.PageBox()->Inflated(5, 0);
    EXPECT_TRUE(cell.Horizontal().Contains(column.Content(Axis::X).Extent()));
  }
  ASSERT_TRUE(columns[1].Characters());
  EXPECT_NEAR(columns[1].Characters()->width, 5, 1.5f);
  // Leader dots count as covered space but give no sizes, so a cell with nothing else has no
  // character size.
  EXPECT_FALSE(columns[2].Alone().At({}).Characters());
}

// A line without a usual size does not hide those above it.
TEST(AreaLines, LeadersMakeALineOfTheirOwn) {
  FramedTable table({{"Name", 60, 200}, {"........", 60, 180}, {"Place", 60, 160}}, Edition::Full);
  const TextRows& rows = table.All().Text();
  EXPECT_EQ(TextsOf(rows), (std::vector<std::string>{"Name", "........", "Place"}));
  EXPECT_EQ(rows[1].char_height, 0);
  EXPECT_GT(rows[0].char_height, 4);
  EXPECT_THAT((std::vector{rows[0].key, rows[1].key, rows[2].key}), ElementsAre(1, 2, 3));
}

// What touches in a row is one thing, and lies in a cell as a whole or not at all.
TEST(AreaContent, TouchingShapesStayTogether) {
  test::TestPage page(400, 300);
  page.Box({50, 350, 50, 250}, {.fill = std::nullopt, .stroke = 0});
  page.Line({150, 50}, {150, 250});
  // This shape ends at 149, just inside the column border at 150, and the next one begins there
  // and reaches 175.
  page.Box({110, 149, 100, 120});
  page.Box({149, 175, 100, 120});
  test::PageTable table(page);
  ASSERT_TRUE(ExtractRulingLines(table.region));
  const CJXQDFLR_BorderInfoData lines(table.region);
  const ElementSpan elements = Content(table.section);
  const auto columns_in_first_cell = [&](CJXQDFLR_IntRange rows, CJXQDFLR_IntRange next_rows) {
    const RowContent content({{elements[2], rows}, {elements[3], next_rows}});
    return Area(lines, content, lines.TableBox()).Columns().at(0).Content(Axis::X).Count();
  };
  // In shared rows the two unite to 110 to 175. That is 25 beyond the border, against a tolerance
  // of 3.25, a twentieth of 65, so neither counts.
  EXPECT_EQ(columns_in_first_cell({10, 14}, {10, 14}), 0);
  // In separate rows the first shape is judged alone and fits, while the second has just one of
  // its 26 units in the column.
  EXPECT_EQ(columns_in_first_cell({10, 14}, {14, 18}), 1);
  EXPECT_EQ(columns_in_first_cell({10, 14}, {12, 18}), 1) << "alone in the first rows";
}

TEST(BelongsTo, LettersGoByTheirMiddleAndHairlinesStayOutside) {
  const CJXQDFLR_Rect cell{0, 100, 0, 20};
  struct Case {
    const char* what;
    CJXQDFLR_Rect box;
    bool belongs;
  };
  // The wide boxes show the twentieth at work: from -4 to 100 the margin is 5.2 and the shrunken
  // box starts at 1.2, inside the cell. From -8 it is 5.4, and the start at -2.6 is outside.
  const Case cases[] = {
      {"inside", {10, 20, 5, 15}, true},
      {"a letter with its middle inside", {97, 101, 5, 15}, true},
      {"a letter with its middle outside", {99, 103, 5, 15}, false},
      {"a hairline on the edge", {0, 0.2f, 0, 20}, true},
      {"a hairline that straddles it", {-0.1f, 0.1f, 0, 20}, false},
      {"a wide box that sticks out by a twentieth", {-4, 100, 5, 15}, true},
      {"by more", {-8, 100, 5, 15}, false},
      {"nothing", {}, false},
  };
  for (const Case& c : cases) EXPECT_EQ(BelongsTo(cell, c.box), c.belongs) << c.what;
}

// The lines of two elements that overlap by a hair stay apart, unless all are texts.
TEST(ElementLines, ComeFromTheTop) {
  test::TestPage page(200, 200);
  page.Typewriter({"Name   Price", "Bolt      12"}, {.x = 20, .y = 100});
  const ElementList elements = page.Elements();
  const std::vector<TableGridBand> rows = BuildRowBandsFromElements(elements);
  EXPECT_EQ(TextsOf(rows), (std::vector<std::string>{"NamePrice", "Bolt12"}));
  EXPECT_EQ(TextsOf(BuildRowBandsFromTextElements(elements)), TextsOf(rows));
  // Both lines begin at the same x, so their extents must start together.
  EXPECT_NEAR(rows[0].cross_extents.Extent().lo, rows[1].cross_extents.Extent().lo, 0.5f);
  // Of both lines only what stands on the left.
  const std::vector<TableGridBand> part = BuildRowBandsInRect(rows, {0, 50, 0, 200}, 10);
  EXPECT_EQ(TextsOf(part), (std::vector<std::string>{"Name", "Bolt"}));
}

}  // namespace
}  // namespace layout
