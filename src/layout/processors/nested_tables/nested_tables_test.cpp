/*
 * Draws small pages, runs the recognition over them and checks which tables come out, above all
 * where the content of a cell is to be cut into further cells and where it is not. Two tests draw
 * a ruled grid of two by two cells and compare the whole table, written as one string by a helper.
 * The other two draw frames that could pass for tables and check that the frame itself is not
 * taken for one.
 */
#include <gtest/gtest.h>

#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_walk.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using Element = CJXQDFLR_StructureElement;

// Such as "[A][B 1x2] / [C]": the cells of each row, with how many rows and columns they span if not one.
std::string TableOf(const Element& table) {
  // Children other than rows are passed over, and a span is written only if it isn't 1x1. A cell
  // over one row and two columns ends in " 1x2".
  std::string text;
  for (const Element* row : Children(table)) {
    if (!row->Is(StructureType::kTableRow)) continue;
    if (!text.empty()) text += " / ";
    for (const Element* cell : Children(*row)) {
      const CellSpan span = cell->GetAttr(attr::kRowColSpan);
      text += '[' + std::string(TextOf(*cell).UTF8Encode());
      if (span.rows.Length() != 1 || span.columns.Length() != 1) {
        text += ' ' + std::to_string(span.rows.Length()) + 'x' + std::to_string(span.columns.Length());
      }
      text += ']';
    }
  }
  return text;
}

void DrawGrid(TestPage& page, std::initializer_list<float> xs, std::initializer_list<float> ys) {
  // The rules run from the first to the last value of the other list, so both lists must be
  // non-empty and in order.
  for (const float x : xs) page.Line({x, *ys.begin()}, {x, *(ys.end() - 1)});
  for (const float y : ys) page.Line({*xs.begin(), y}, {*(xs.end() - 1), y});
}

class NestedTables : public ::testing::TestWithParam<Edition> {};

// Two columns without a rule between them, in one cell of a ruled table.
TEST_P(NestedTables, ColumnsInACellBecomeCells) {
  TestPage page(595, 842, GetParam());
  DrawGrid(page, {60, 200, 540}, {500, 600, 700});
  page.Text("Name", {.x = 70, .y = 650});
  page.Text("Town", {.x = 70, .y = 550});
  page.Text("Somewhere", {.x = 210, .y = 550});
  // Both blocks start at the same height in the upper right cell, x 200 to 540 and y 600 to 700,
  // so only the gap between them tells where to cut.
  page.Typewriter({"to be or", "not to", "be that", "is the", "question"}, {.x = 210, .y = 685});
  page.Typewriter({"whether it", "is nobler", "in the mind", "to suffer", "slings"}, {.x = 400, .y = 685});
  const Element& root = *page.Recognize().root;
  EXPECT_EQ(CheckTree(root), std::nullopt);
  const StructureList tables = CollectDescendants(root, StructureType::kTable);
  ASSERT_EQ(tables.size(), 1u);
  // The cut adds a column to the whole table: the upper row gets three cells, and "Somewhere",
  // which is not cut itself, now spans two columns.
  EXPECT_EQ(TableOf(*tables[0]),
            "[Name][tobeornottobethatisthequestion][whetheritisnoblerinthemindtosufferslings] / "
            "[Town][Somewhere 1x2]");
}

// Two rows of words, each in a frame of its own, below the text of a cell.
TEST_P(NestedTables, TagsInACellAreNoCells) {
  TestPage page(595, 842, GetParam());
  DrawGrid(page, {60, 200, 540}, {500, 600, 700});
  page.Text("Name", {.x = 70, .y = 650});
  page.Text("Town", {.x = 70, .y = 550});
  page.Text("Somewhere", {.x = 210, .y = 550});
  page.Text("boats and sails", {.x = 210, .y = 680});
  const auto tag = [&](std::string_view text, float x, float y) {
    // Six points a letter and ten more put "rope" at 210 to 244 and "lantern" at 210 to 262. The
    // gaps, 244 to 250 above and 262 to 268 below, don't meet, so no straight cut passes both
    // rows.
    page.Box({x, x + 6 * static_cast<float>(text.size()) + 10, y, y + 12}, {.fill = 0xE3F2FD});
    page.Text(text, {.x = x + 5, .y = y + 3, .size = 8});
  };
  tag("rope", 210, 655);
  tag("anchor", 250, 655);
  tag("lantern", 210, 639);
  tag("map", 268, 639);
  const StructureList tables = CollectDescendants(*page.Recognize().root, StructureType::kTable);
  ASSERT_EQ(tables.size(), 1u);
  EXPECT_EQ(TableOf(*tables[0]), "[Name][boatsandsailsropeanchorlanternmap] / [Town][Somewhere]");
}

// A title stands above two texts, on a ground with a frame of thin fills.
TEST(NestedTables, AFramedNoteIsNone) {
  TestPage page(595, 842);
  page.Box({50, 530, 400, 520}, {.fill = 0xFFF3CD});
  for (const CJXQDFLR_Rect& side :
       {CJXQDFLR_Rect{50, 51, 400, 520}, {529, 530, 400, 520}, {50, 530, 400, 401}, {50, 530, 519, 520}}) {
    page.Box(side, {.fill = 0xE6A600});
  }
  page.Text("What has changed", {.x = 65, .y = 490, .size = 14, .font = "Helvetica"});
  page.Line({65, 480}, {515, 480});
  page.Text("A second door for the boats", {.x = 65, .y = 450, .size = 10, .font = "Helvetica"});
  page.Text("and a lamp above it", {.x = 65, .y = 437, .size = 10, .font = "Helvetica"});
  page.Text("12 hours", {.x = 420, .y = 450, .size = 10, .font = "Helvetica"});
  for (int line = 0; line < 8; ++line) {
    page.Text("some words of text that run on above the note, as they do on many pages",
              {.x = 50, .y = 760 - 14 * static_cast<float>(line), .size = 11, .font = "Helvetica"});
  }
  // Nested tables are asked for too, so one found inside the frame would also fail the test.
  EXPECT_TRUE(CollectDescendants(*page.Recognize().root, StructureType::kTable, Nested::kToo).empty());
}

// Text and a table without rules stand beside each other in a frame.
TEST(NestedTables, AFrameAroundATableIsNone) {
  TestPage page(595, 842);
  page.Box({50, 530, 100, 700}, {.fill = std::nullopt, .stroke = 0, .line_width = 0.6f});
  page.Text("What stands above the frame runs on from one side to the other, as this line does.",
            {.x = 50, .y = 740, .size = 10, .font = "Helvetica"});
  for (int line = 0; line < 30; ++line) {
    page.Text("this text has nothing to do with what",
              {.x = 60, .y = 685 - 12 * static_cast<float>(line), .size = 10, .font = "Helvetica"});
  }
  for (int row = 0; row < 40; ++row) {
    for (int column = 0; column < 3; ++column) {
      page.Text(std::to_string(10 + 37 * (row + 5) * (column + 3) % 800),
                {.x = 280 + 60 * static_cast<float>(column),
                 .y = 685 - 13.5f * static_cast<float>(row),
                 .size = 9,
                 .font = "Helvetica"});
    }
  }
  const StructureList tables =
      CollectDescendants(*page.Recognize().root, StructureType::kTable, Nested::kToo);
  ASSERT_EQ(tables.size(), 1u);
  // The numbers start at x = 280, the text at 60 and the frame at 50, so a left edge beyond 200
  // shows that the table holds neither text nor frame.
  EXPECT_GT(BoxOf(*tables[0]).left, 200);
}

// The edition reaches the tests made with TEST_P, which run once for each value. Those made with
// TEST run once, without it.
INSTANTIATE_TEST_SUITE_P(Editions, NestedTables, ::testing::Values(Edition::Full, Edition::Lite));

}  // namespace
}  // namespace layout
