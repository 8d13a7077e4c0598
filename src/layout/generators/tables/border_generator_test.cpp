/*
 * Draws pages of rules, boxes and text and checks which of them are recognized as tables, and with
 * which cells. The helpers at the top write one table as page content in several manners of
 * drawing, and CellsOf turns the resulting tree into one string for each cell, which the tests
 * compare or count. Several tests draw things that only resemble tables and expect no cell at all.
 * The last one runs the generator through a row of its own, to see that a late refusal takes
 * everything back.
 */
#include "layout/generators/tables/border_generator.h"

#include <gmock/gmock.h>

#include <sstream>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/generator_rows.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// ---- A table between two paragraphs:
//
//   +--------+--------------+
//   | Region | Sales        |
//   |        +-------+------+
//   |        | 2021  | 2022 |
//   +--------+-------+------+
//   | North  | 12    | 15   |
//   +--------+-------+------+

// With a blank after each.
std::string Write(const auto&... parts) {
  // The blank after the last part matters as well: CellsOf appends the text of a cell straight to
  // it, so 0, 0, 2, 1 and Region become "0 0 2 1 Region".
  std::ostringstream text;
  ((text << parts << ' '), ...);
  return text.str();
}

// Two ends of a rule, in the units of the page content before a matrix is applied. Fill needs the
// second end not to lie left of or below the first, or its width or height could turn negative.
struct Line {
  float x0, y0, x1, y1;
};
// Four rules across, then four upright ones. The second begins only at x = 150, which leaves
// Region two rows high, and the seventh stops at y = 230, which leaves Sales two columns wide.
constexpr Line kLines[] = {{50, 250, 350, 250},  {150, 230, 350, 230}, {50, 210, 350, 210},
                           {50, 190, 350, 190},  {50, 190, 50, 250},   {150, 190, 150, 250},
                           {250, 190, 250, 230}, {350, 190, 350, 250}};

// The pair of q and Q keeps the width and the dashes to this one line. The style has to come
// before the path, as PDF allows no change of the graphics state between building a path and
// painting it.
std::string Stroke(const Line& line, std::string_view style) {
  return Write("q 0.5 w", style, line.x0, line.y0, "m", line.x1, line.y1, "l S Q");
}
// Grows the line by 0.25 on every side, so a rule without height becomes a bar 0.5 thick, like the
// stroke. The top rule becomes a rectangle at 49.75, 249.75 that is 300.5 wide and 0.5 high.
std::string Fill(const Line& line) {
  constexpr float kHalf = 0.25f;
  return Write(line.x0 - kHalf, line.y0 - kHalf, line.x1 - line.x0 + 2 * kHalf, line.y1 - line.y0 + 2 * kHalf,
               "re f");
}
std::string Chain(const Line& line) {
  constexpr int kLinks = 20;
  const float dx = (line.x1 - line.x0) / kLinks, dy = (line.y1 - line.y0) / kLinks;
  std::string links;
  for (int i = 0; i < kLinks; ++i) {
    const float x = line.x0 + dx * i, y = line.y0 + dy * i;
    links += Fill({x, y, x + dx, y + dy});
  }
  return links;
}

std::string TableDrawnAs(std::string (*draw)(const Line&)) {
  std::string content;
  for (const Line& line : kLines) content += draw(line);
  // Write sets a blank after the opening parenthesis too, so each string on the page begins with
  // one. The texts expected of the cells are without it.
  const auto text = [&](float x, float y, std::string_view words) {
    content += Write("BT /Courier 10 Tf", x, y, "Td (") + std::string(words) + ") Tj ET ";
  };
  text(55, 226, "Region");
  text(155, 236, "Sales");
  text(155, 216, "2021");
  text(255, 216, "2022");
  text(55, 196, "North");
  text(155, 196, "12");
  text(255, 196, "15");
  // Two lines above the table, whose top is at 250, and two below its foot at 190. The table has
  // to be parted from running text, and these words may not turn up in a cell.
  for (const float y : {290.0f, 278.0f, 160.0f, 148.0f}) text(50, y, "some words of text around the table");
  return content;
}

// "row column rows columns text" of each cell.
std::vector<std::string> CellsOf(const CJXQDFLR_StructureElement& root) {
  std::vector<std::string> cells;
  // The search covers the whole tree, so the cells of several tables end up in one list. Tests
  // that allow more than one table therefore count the tables separately.
  for (const CJXQDFLR_StructureElement* cell : CollectDescendants(root, StructureType::kTableCell)) {
    const CellSpan span = cell->GetAttr(attr::kRowColSpan);
    std::string text;
    for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*cell)) {
      // The elements of a cell are joined with nothing between them, so a cell with several pieces
      // of text reads as one run of letters.
      text += element->GetText().UTF8Encode().c_str();
    }
    cells.push_back(Write(span.rows.begin, span.columns.begin, span.rows.Length(), span.columns.Length()) +
                    text);
  }
  return cells;
}

TEST(BorderGenerator, OneTableComesOutTheSameHoweverItIsDrawn) {
  // Each way must give the same cells. Fills and chains have no stroke from which a line width
  // could be read, and dashes of 3 with gaps of 2 leave a rule in pieces.
  const struct {
    const char* what;
    std::string (*draw)(const Line&);
  } ways[] = {
      {"strokes", [](const Line& line) { return Stroke(line, ""); }},
      {"thin fills", Fill},
      {"chains of hairlines", Chain},
      {"dashes", [](const Line& line) { return Stroke(line, "[3 2] 0 d"); }},
  };
  // The matrix also scales the rules: 0.5 becomes 0.25 on the small page and 1.5 on the large one.
  // The turned page has its sides swapped, and its matrix takes x, y to 320 - y, x, so the corner
  // at 50, 250 lands on 70, 50.
  const struct {
    const char* what;
    float width, height;
    std::string_view matrix;
  } places[] = {
      {"as it is", 400, 320, "1 0 0 1 0 0 cm"},
      {"turned", 320, 400, "0 1 -1 0 320 0 cm"},
      {"half as large", 200, 160, "0.5 0 0 0.5 0 0 cm"},
      {"three times as large", 1200, 960, "3 0 0 3 0 0 cm"},
  };
  for (const Edition edition : kEditions) {
    for (const auto& way : ways) {
      for (const auto& place : places) {
        SCOPED_TRACE(Write(way.what, place.what));
        test::TestPage page(place.width, place.height, edition);
        page.AddFont("Courier", "<< /Type /Font /Subtype /Type1 /BaseFont /Courier >>");
        // The matrix goes in front of the whole content, so that rules and words are moved alike
        // and stay in the same place relative to each other.
        page.Draw(Write(place.matrix, TableDrawnAs(way.draw)));
        EXPECT_THAT(CellsOf(*page.Recognize().root),
                    testing::ElementsAre("0 0 2 1 Region", "0 1 1 2 Sales", "1 1 1 1 2021", "1 2 1 1 2022",
                                         "2 0 1 1 North", "2 1 1 1 12", "2 2 1 1 15"));
      }
    }
  }
}

// The gaps between such frames fall now on a pixel of their own, now not.
TEST(BorderGenerator, AFrameForEachCellMakesOneTable) {
  // The left edges follow from the widths and the gap: 60 + 45 + 2.5 is 107.5, and 107.5 + 45 +
  // 2.5 is 155. A change to one of these numbers needs the others changed too.
  constexpr float kLefts[] = {60, 107.5f, 155}, kWidths[] = {45, 45, 80}, kHeight = 18, kGap = 2.5f;
  for (const Edition edition : kEditions) {
    for (const float top : {760.0f, 760.45f, 761.0f, 761.5f, 762.0f}) {
      SCOPED_TRACE(top);
      test::TestPage page(595, 842, edition);
      for (int row = 0; row < 4; ++row) {
        // The rows are 20.5 apart, which is the height and the gap. With the top at 760 the first
        // frame ends at 742 and the second at 721.5.
        const float bottom = top - kHeight - (kHeight + kGap) * static_cast<float>(row);
        for (int column = 0; column < 3; ++column) {
          const float left = kLefts[column];
          page.Box({left, left + kWidths[column], bottom, bottom + kHeight},
                   {.fill = std::nullopt, .stroke = 0, .line_width = 0.75f});
          page.Text("word", {.x = left + 4, .y = bottom + 5, .size = 9});
        }
      }
      const auto cells = CellsOf(*page.Recognize().root);
      EXPECT_EQ(cells.size(), 12);
      // The last cell must be in row 3 and column 2. If a gap had been taken for a row or column
      // of its own, the numbers would be higher.
      EXPECT_EQ(std::ranges::count(cells, "3 2 1 1 word"), 1);
    }
  }
}

// The page ends in the middle of the last row, which has no rules below it.
TEST(BorderGenerator, FramesOfCellsMayGoOnOnTheNextPage) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 300, edition);
    // Draws the left side, the top and the right side, and nothing at y = 20, where both sides
    // stop.
    const auto open_box = [&](float left, float right, float top) {
      page.Line({left, 20}, {left, top});
      page.Line({left, top}, {right, top});
      page.Line({right, top}, {right, 20});
    };
    // An outer frame around both columns, 2 away from the boxes on the left, at the right and on
    // top, and open at the foot as well.
    open_box(48, 252, 202);
    for (const float left : {50.0f, 151.0f}) {
      // Boxes 30 high at steps of 32 leave gaps of 2. The open boxes follow in the same rhythm, as
      // their top at 72 is 2 below the last closed box, which ends at 74.
      for (const float bottom : {170.0f, 138.0f, 106.0f, 74.0f}) {
        page.Box({left, left + 99, bottom, bottom + 30},
                 {.fill = std::nullopt, .stroke = 0, .line_width = 1});
        page.Text("word", {.x = left + 4, .y = bottom + 10, .size = 10});
      }
      open_box(left, left + 99, 72);
      page.Text("last", {.x = left + 4, .y = 50, .size = 10});
    }
    const auto cells = CellsOf(*page.Recognize().root);
    // Two columns of four closed boxes and an open one. The open ones must count as the fifth row,
    // which has the number 4.
    EXPECT_EQ(cells.size(), 10);
    EXPECT_EQ(std::ranges::count(cells, "4 1 1 1 last"), 1);
  }
}

// Notices have such frames too, but their rows are all tall.
TEST(BorderGenerator, AFrameForEachNoticeMakesNone) {
  constexpr std::string_view kText =
      "the office is open each day but Friday, when its clerks count all that was sold in the week";
  constexpr int kLines = 5;
  // A notice is 12 * 5 + 8 = 68 high, against 18 for the framed cells in the test above, while the
  // gap of 3 is much like the one there. The height of the rows and their several lines are what
  // differ.
  constexpr float kLeft = 60, kWidth = 240, kGap = 3, kHeight = 12 * kLines + 8;
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    for (int i = 0; i < 4; ++i) {
      const float left = kLeft + (kWidth + kGap) * static_cast<float>(i % 2);
      const float top = 760 - (kHeight + kGap) * static_cast<float>(i / 2);
      page.Box({left, left + kWidth, top - kHeight, top},
               {.fill = std::nullopt, .stroke = 0, .line_width = 0.75f});
      for (int line = 0; line < kLines; ++line) {
        // Each line begins at another place in the text, so that the lines of a notice differ. The
        // furthest start is 7 * 4 + 5 * 3 = 43, from where 26 letters are still to be had.
        page.Text(kText.substr(7 * line + 5 * i, 26),
                  {.x = left + 6, .y = top - 13 - 12.0f * static_cast<float>(line), .size = 9});
      }
    }
    EXPECT_THAT(CellsOf(*page.Recognize().root), testing::IsEmpty());
  }
}

TEST(BorderGenerator, ADoubleRuleBelowTheTitlesPartsNoTable) {
  for (const Edition edition : kEditions) {
    for (const bool has_column_line : {true, false}) {
      SCOPED_TRACE(has_column_line);
      test::TestPage page(595, 842, edition);
      // The title row ends at 686 and the next begins at 684, which makes the double rule. Further
      // down the foot of one row is the top of the next, at 670 and at 656, so those rules are
      // drawn twice in one place.
      constexpr float kTops[] = {700, 684, 670, 656}, kBottoms[] = {686, 670, 656, 642};
      for (int row = 0; row < 4; ++row) {
        for (const float y : {kTops[row], kBottoms[row]}) page.Line({60, y}, {200, y}, 0.4f);
        for (const float x : {60, 130, 200}) {
          // The sides at 60 and 200 are drawn in both cases. Without the line at 130 only the
          // texts show where the second column begins, and the cells expected are still the same.
          if (x != 130 || has_column_line) page.Line({x, kBottoms[row]}, {x, kTops[row]}, 0.4f);
        }
        page.Text(row == 0 ? "Town" : "York", {.x = 66, .y = kBottoms[row] + 4, .size = 9});
        page.Text(row == 0 ? "Boats" : "1234", {.x = 136, .y = kBottoms[row] + 4, .size = 9});
      }
      EXPECT_THAT(CellsOf(*page.Recognize().root),
                  testing::ElementsAre("0 0 1 1 Town", "0 1 1 1 Boats", "1 0 1 1 York", "1 1 1 1 1234",
                                       "2 0 1 1 York", "2 1 1 1 1234", "3 0 1 1 York", "3 1 1 1 1234"));
    }
  }
}

// Such a frame may also be a rectangle cut out of another.
TEST(BorderGenerator, AFilledFrameForEachCellMakesOneTable) {
  for (const Edition edition : kEditions) {
    for (const int gap : {2, 3, 4}) {
      SCOPED_TRACE(gap);
      test::TestPage page(595, 842, edition);
      for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 3; ++column) {
          const int x = 70 + column * (80 + gap), y = 680 - row * (18 + gap);
          std::ostringstream frame;
          // The operator f* fills by the even-odd rule, so the inner rectangle of 78 by 16 stays
          // empty and a frame 1 thick is left of the outer one of 80 by 18.
          frame << x << ' ' << y << " 80 18 re " << x + 1 << ' ' << y + 1 << " 78 16 re f*";
          page.Draw(frame.str());
          page.Text("word", {.x = static_cast<float>(x + 4), .y = static_cast<float>(y + 6), .size = 9});
        }
      }
      EXPECT_EQ(CellsOf(*page.Recognize().root).size(), 12);
    }
  }
}

// The rules leave out the first column. One lies off the middle between its texts, where a comma reaches
// down.
TEST(BorderGenerator, RowsOfNumbersEndAtTheirRules) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 700, edition);
    const auto height = [](int row) { return 663.4f - 15.31f * static_cast<float>(row); };
    page.Line({30.2f, height(0)}, {564.1f, height(0)}, 0.73f);
    // These begin at 117.7, beside the upright at 118.2, so the first column has only the top
    // rule, drawn just before from 30.2.
    for (int row = 1; row < 6; ++row) page.Line({117.7f, height(row)}, {564.1f, height(row)}, 0.73f);
    page.Line({118.2f, 510.4f}, {118.2f, 663.9f}, 0.73f);
    // The sides run from 464 to 679, past the top rule at 663.4 and far below the last text, so
    // they do not end where the rules across do.
    for (const float x : {30.7f, 563.6f}) page.Line({x, 464}, {x, 679}, 0.73f);
    for (int row = 0; row < 6; ++row) {
      // The baseline lies 10.35 below the upper rule of its row and 4.96 above the lower one, as
      // the rows are 15.31 high.
      const float y = height(row) - 10.35f;
      page.Text(row == 2 ? "Treatment of dry skin, per place" : "Removal of warts",
                {.x = 121.5f, .y = y, .size = 7.3f, .font = "Helvetica"});
      page.Text("12.00", {.x = 539.7f, .y = y, .size = 7.3f, .font = "Helvetica"});
    }
    EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kTableRow).size(), 7);
  }
}

// The rules stop short of the frame on all sides, so it is a border of neither.
TEST(BorderGenerator, TwoTablesInOneFrameStayTwo) {
  for (const Edition edition : kEditions) {
    for (const float distance : {2.0f, 4.0f, 6.0f, 22.0f}) {
      SCOPED_TRACE(distance);
      test::TestPage page(595, 842, edition);
      // The rules of the tables reach from 80.1 to 480 and from 700.7 down to 508.7, so the frame
      // keeps the same distance from them on all four sides.
      page.Box({80.1f - distance, 480 + distance, 508.7f - distance, 700.7f + distance},
               {.fill = std::nullopt, .stroke = 0, .line_width = 0.75f});
      // The first table ends at 600.7 and the second begins at 588.7. The 12 between them are less
      // than a row of 20, so the space could be taken for one more row.
      for (const auto& [top, rows] : {std::pair{700.7f, 5}, std::pair{588.7f, 4}}) {
        for (int row = 0; row <= rows; ++row) {
          const float y = top - 20 * static_cast<float>(row);
          page.Line({80.1f, y}, {480, y}, 0.5f);
          // The last rule only closes the table and has no row of text below it, which is why the
          // loop runs one step further than the rows.
          if (row == rows) continue;
          for (const float x : {85.0f, 218.0f, 352.0f}) {
            page.Text(std::to_string(static_cast<int>(x * y)), {.x = x, .y = y - 15, .size = 9});
          }
        }
      }
      const auto root = page.Recognize().root;
      EXPECT_EQ(CollectDescendants(*root, StructureType::kTable).size(), 2);
      // Three columns in five and four rows make 27 cells. Counting them too shows that the space
      // between the tables has not become a row of either.
      EXPECT_EQ(CellsOf(*root).size(), 3 * (5 + 4));
    }
  }
}

// A caption and a heading that happen to stand in the columns of the tables.
TEST(BorderGenerator, TextBetweenTwoTablesIsNoRow) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    // The first table goes from 720 to 660 and the second from 600 to 520, with the same four
    // uprights in both. That invites joining them across the 60 between.
    for (const auto& [top, rows] : {std::pair{720, 3}, std::pair{600, 4}}) {
      const auto foot = static_cast<float>(top - 20 * rows);
      for (const float x : {80.0f, 220.0f, 300.0f, 480.0f})
        page.Line({x, foot}, {x, static_cast<float>(top)}, 0.5f);
      for (int y = top; y >= top - 20 * rows; y -= 20) {
        page.Line({80, static_cast<float>(y)}, {480, static_cast<float>(y)}, 0.5f);
        // A number stands 6 above the rule of its step, in the row that ends there, and above the
        // top rule there is no row.
        if (y == top) continue;
        for (const int x : {85, 225, 305})
          page.Text(std::to_string(x * y), {.x = static_cast<float>(x), .y = y + 6.0f, .size = 9});
      }
    }
    // Begins at 225, where the second column has its numbers, and the next line at 82 lies in the
    // first column. Both fall between 660 and 600, outside either table.
    page.Text("Figure 6", {.x = 225, .y = 646, .size = 9});
    page.Text("Response", {.x = 82, .y = 620, .size = 9});
    EXPECT_EQ(CollectDescendants(*page.Recognize().root, StructureType::kTable).size(), 2);
  }
}

TEST(BorderGenerator, DrawingsWithRulesAreNoTables) {
  // Each case has rules or boxes that could pass for part of a grid. One shared loop draws them on
  // a page of 300 by 300, and no cell at all may come out.
  const struct {
    const char* what;
    void (*draw)(test::TestPage&);
  } cases[] = {
      {"a framed picture",
       [](test::TestPage& page) {
         page.Image({60, 240, 60, 240}, 0x336699);
         page.Box({50, 250, 50, 250}, {.fill = std::nullopt, .stroke = 0});
       }},
      {"a title above text in a box",
       [](test::TestPage& page) {
         page.Box({50, 250, 100, 240}, {.fill = std::nullopt, .stroke = 0});
         // Runs from side to side of the box and so divides it in two, like the rule under the
         // titles of a table.
         page.Line({50, 215}, {250, 215}, 0.5f);
         page.Text("Opening hours", {.x = 60, .y = 224});
         page.Text("We are there for you on", {.x = 60, .y = 200});
         page.Text("all days but Monday.", {.x = 60, .y = 186});
       }},
      {"underlined text",
       [](test::TestPage& page) {
         for (float y = 60; y < 240; y += 20) {
           // The rules are evenly spaced and equally long, as in a table, but no upright joins
           // them and each lies 2 below the words it belongs to.
           page.Text("an underlined line of text", {.x = 50, .y = y});
           page.Line({50, y - 2}, {206, y - 2}, 0.5f);
         }
       }},
      {"boxes to tick",
       [](test::TestPage& page) {
         for (float y = 60; y < 240; y += 20) {
           page.Box({50, 60, y, y + 10}, {.fill = std::nullopt, .stroke = 0});
           page.Text("tick this if it applies", {.x = 70, .y = y + 2});
         }
       }},
      {"a bar chart",
       [](test::TestPage& page) {
         // Lines at even steps and an upright at the left look like the rules of rows. The filled
         // bars rise from the lowest of them to 100, 120, 140 or 160.
         for (float y = 60; y < 240; y += 30) page.Line({50, y}, {250, y}, 0.5f);
         page.Line({50, 60}, {50, 240});
         for (int i = 0; i < 6; ++i) {
           const float x = 60 + 30.0f * static_cast<float>(i);
           page.Box({x, x + 20, 60, 100 + 20 * static_cast<float>(i % 4)}, {.fill = 0x336699});
           page.Text("Q" + std::to_string(i), {.x = x, .y = 45});
         }
       }},
      {"piano music",
       [](test::TestPage& page) {
         for (const float top : {200.0f, 136.0f}) {
           for (float y = top - 24; y <= top; y += 6) page.Line({50, y}, {250, y}, 0.5f);
           for (int i = 0; i < 8; ++i) {
             // The term i * 5 % 8 gives 0, 5, 2, 7, 4, 1, 6, 3, so each of the eight heights
             // occurs once and the notes form no row.
             const float x = 62 + 24.0f * static_cast<float>(i), y = top - 3 * static_cast<float>(i * 5 % 8);
             page.Text("o", {.x = x, .y = y - 3});
             page.Line({x + 5, y}, {x + 5, y + 18}, 0.5f);
           }
           // A beam over the first two notes: their stems stand at 62 + 5 = 67 and 86 + 5 = 91.
           page.Box({67, 91, top + 15, top + 18});
         }
         // The bar lines go through both staves and, with the staff lines, make a full grid of
         // crossing rules. Only what stands in it tells it from a table.
         for (const float x : {50.0f, 150.0f, 250.0f}) page.Line({x, 112}, {x, 200}, 0.5f);
       }},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(300, 300, edition);
      c.draw(page);
      EXPECT_THAT(CellsOf(*page.Recognize().root), testing::IsEmpty());
    }
  }
}

// Boxes with running text would be none.
TEST(BorderGenerator, ARowOfATableWithOneColumnMayHaveSeveralLines) {
  for (const Edition edition : kEditions) {
    test::TestPage page(300, 300, edition);
    page.Box({50, 250, 60, 240}, {.fill = std::nullopt, .stroke = 0});
    // Six rules cut the box into seven rows. The one between 200 and 140 is 60 high instead of 20
    // and holds the lines at 186, 168 and 150, which must stay in one cell.
    for (const float y : {220.0f, 200.0f, 140.0f, 120.0f, 100.0f, 80.0f}) page.Line({50, y}, {250, y}, 0.5f);
    for (const float y : {226.0f, 206.0f, 186.0f, 168.0f, 150.0f, 126.0f, 106.0f, 86.0f, 66.0f}) {
      page.Text("Boats for hire", {.x = 60, .y = y});
    }
    EXPECT_EQ(CellsOf(*page.Recognize().root).size(), 7);
  }
}

void DrawFramedLines(test::TestPage& page, const std::vector<std::string_view>& left,
                     const std::vector<std::string_view>& right, float right_x) {
  page.Box({70, 420, 620, 720}, {.fill = std::nullopt, .stroke = 0});
  for (size_t i = 0; i < left.size(); ++i) {
    const float y = 700 - 14 * static_cast<float>(i);
    page.Text(left[i], {.x = 80, .y = y});
    if (i < right.size()) page.Text(right[i], {.x = right_x, .y = y});
  }
}

TEST(BorderGenerator, TextInAFrameIsNoTable) {
  // All four share the same frame and differ only in their text. The glossary and the contents
  // stand in two clear columns, so neat alignment within a frame must not be enough to make a
  // table.
  const struct {
    const char* what;
    std::vector<std::string_view> left, right;
    float right_x;
  } cases[] = {
      {"a paragraph",
       {"The measurements in this report were taken before the valve",
        "had been replaced, and all values are means of five runs on",
        "different days. Readers who need the raw data should write to",
        "the office, which keeps them for ten years in its archive."},
       {},
       0},
      {"a glossary",
       {"Anchor", "Bow", "Cabin", "Deck"},
       {"holds the ship in its place while the sea is calm",
        "the front part of any ship, where the anchor hangs", "a room for one or more people below the deck",
        "the floor of a ship, made of wood or of steel"},
       160},
      {"a list",
       {"1. Close the valve and wait", "2. Open the lid with the key", "3. Take out the filter"},
       {},
       0},
      {"contents",
       {"Introduction ............................................",
        "Methods and data ......................................",
        "Results of the first year ............................",
        "Discussion ............................................."},
       {"1", "5", "12", "31"},
       380},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(500, 800, edition);
      DrawFramedLines(page, c.left, c.right, c.right_x);
      EXPECT_THAT(CellsOf(*page.Recognize().root), testing::IsEmpty());
    }
  }
}

TEST(BorderGenerator, ThreeRulesMakeATableWithoutItsCaptionAndSource) {
  for (const Edition edition : kEditions) {
    test::TestPage page(500, 800, edition);
    // The titles at 703 lie between the first two rules and the four rows from 687 to 639 between
    // the last two. The caption at 735 and the source at 612 are outside, and no upright marks the
    // columns.
    for (const float y : {718.0f, 698.0f, 628.0f}) page.Line({70, y}, {400, y});
    page.Text("Table 3: Results by region", {.x = 80, .y = 735});
    page.Text("Source: own data", {.x = 80, .y = 612});
    const std::array<std::array<const char*, 4>, 5> rows{{{"Region", "2020", "2021", "2022"},
                                                          {"North", "12", "15", "18"},
                                                          {"South", "9", "11", "10"},
                                                          {"East", "7", "8", "12"},
                                                          {"West", "21", "25", "24"}}};
    // Filled in the loop that draws the texts, so what is expected can't drift from what is on the
    // page. The order is row by row, as CellsOf must give it.
    std::vector<std::string> cells;
    for (size_t row = 0; row < rows.size(); ++row) {
      for (size_t column = 0; column < 4; ++column) {
        const float x = std::array{80.0f, 180.0f, 260.0f, 340.0f}[column];
        page.Text(rows[row][column], {.x = x, .y = 703 - 16 * static_cast<float>(row)});
        cells.push_back(Write(row, column, 1, 1) + rows[row][column]);
      }
    }
    EXPECT_THAT(CellsOf(*page.Recognize().root), testing::ElementsAreArray(cells));
  }
}

// Old rules under the shading of a cell leave the table, and stay in the tree.
TEST(BorderGenerator, HiddenRulesAreSetAside) {
  for (const bool has_text_around : {false, true}) {
    test::TestPage page(300, 300);
    if (has_text_around) {
      for (const float y : {270.0f, 258.0f}) page.Text("some words above the table", {.x = 50, .y = y});
    }
    page.Line({60, 110}, {140, 110}, 0.5f);  // hidden
    // Painted after the rule at 110 and over all of its length, from 60 to 140, so that nothing of
    // the rule is to be seen. Drawn the other way round, the rule would be visible.
    page.Box({50, 150, 100, 150}, {.fill = 0xDDDDDD});
    page.Box({50, 250, 100, 200}, {.fill = std::nullopt, .stroke = 0});
    page.Line({50, 150}, {250, 150});
    page.Line({150, 100}, {150, 200});
    for (const float x : {60.0f, 160.0f}) {
      for (const float y : {120.0f, 170.0f}) page.Text("cell", {.x = x, .y = y});
    }
    const size_t drawn = page.Elements().size();
    const CJXQDFLR_StructureElement& root = *page.Recognize().root;
    EXPECT_EQ(CellsOf(root).size(), 4u);
    // No element may get lost: the tree has to hold as many as were drawn, the hidden rule
    // included.
    EXPECT_EQ(CollectContentIndexRangesDeep(root).TotalLength(), static_cast<int>(drawn));
    const CJXQDFLR_StructureElement* const artifacts = FindArtifactGroup(root.GetRecognizeContext());
    ASSERT_TRUE(artifacts);
    ASSERT_EQ(GetContentElementsDeep(*artifacts).size(), 1u);
    // The one element in the group must be the hidden rule, which is known by its height of 110.
    EXPECT_NEAR(BoxOf(*artifacts).Center().y, 110, 1e-3);
  }
}

// Lets the generator do all its work and then reports a failure, so the caller has a finished
// table to take back. The check makes sure that there was something to undo.
bool RunAndRefuse(Attempt& attempt) {
  EXPECT_TRUE(CJXQDFLR_BorderGenerator::Run(attempt));
  return false;
}

TEST(BorderGenerator, ARefusalAtTheLastMomentLeavesTheSectionAsItWas) {
  for (const Edition edition : kEditions) {
    test::TestPage page(300, 300, edition);
    page.Box({50, 250, 100, 200}, {.fill = std::nullopt, .stroke = 0});
    page.Line({50, 150}, {250, 150});
    page.Line({150, 100}, {150, 200});
    page.Text("runs across the cells", {.x = 90, .y = 170});  // is cut
    CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    const RecipeRef recipe = MakeSectionRecipe(section);
    LayerList candidates;
    Attempt attempt(section, *recipe, candidates);
    // Copies, taken before the run, of what building a table may change. The text was drawn last,
    // so back() is the element that the rule at x = 150 would cut, and its range of characters
    // would show a cut that was left in place.
    const ElementList before(Content(section).begin(), Content(section).end());
    const CJXQDFLR_IntRange range = before.back()->GetCharIntRange();
    const CJXQDFLR_Rect grid = recipe->canvas->grid.rect;

    // The only row, and always worth a try, so that no other generator can take the section after
    // the refusal and change it.
    const GeneratorRow rows[] = {{"test", LRMode::kBordered, InFullEdition::kAlways, InLiteEdition::kAlways,
                                  [](const Attempt&) { return Worth::kTry; }, RunAndRefuse}};
    CJXQDFLR_RecipeGenerator::Run(attempt, rows);
    // The order of the elements counts here too, not just which ones there are. The checks that
    // follow cover the uncut text, the grid and the type of the section.
    EXPECT_EQ(ElementList(Content(section).begin(), Content(section).end()), before);
    EXPECT_EQ(before.back()->GetCharIntRange(), range);
    EXPECT_EQ(recipe->canvas->grid.rect, grid);
    EXPECT_EQ(recipe->type, StructureType::kGroup);
  }
}

}  // namespace
}  // namespace layout
