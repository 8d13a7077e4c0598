/*
 * Paints whole pages, runs the full recognition for each edition, and compares the order in which
 * the resulting tree is walked with the order of reading.
 */
#include "layout/processors/reading_order.h"

#include <gmock/gmock.h>

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_page.h"

namespace layout {
namespace {

TEST(ReadingOrder, CellsFollowTheDirectionOfTheText) {
  // Columns of the cells as the tree lists them, for two rows of three. Hebrew text is expected to
  // reverse each row, while the numbers still count from the left.
  const std::pair<const char16_t*, std::vector<int>> cases[] = {{u"תאריך", {2, 1, 0, 2, 1, 0}},
                                                                {u"dates", {0, 1, 2, 0, 1, 2}}};
  for (const Edition edition : kEditions) {
    for (const auto& [text, columns] : cases) {
      test::TestPage page(400, 100, edition);
      // Four upright and three level lines make three columns and two rows; each text below starts
      // inside one of the six cells.
      for (const float x : {20.f, 140.f, 260.f, 380.f}) page.Line({x, 20}, {x, 80});
      for (const float y : {20.f, 50.f, 80.f}) page.Line({20, y}, {380, y});
      for (const float x : {30.f, 150.f, 270.f}) {
        for (const float y : {30.f, 60.f}) page.Ideographs(text, {.x = x, .y = y});
      }
      std::vector<int> found;
      for (const auto* cell : CollectDescendants(*page.Recognize().root, StructureType::kTableCell)) {
        found.push_back(cell->GetAttr(attr::kRowColSpan).columns.begin);
      }
      EXPECT_EQ(found, columns);
    }
  }
}

// Two tables, whose titles were painted last.
TEST(ReadingOrder, TitlesStandBeforeTheirTables) {
  for (const Edition edition : kEditions) {
    test::TestPage page(600, 800, edition);
    const auto write = [&](const char* text, float x, float y) {
      page.Text(text, {.x = x, .y = y, .size = 12, .font = "Helvetica"});
    };
    for (const float top : {700.f, 400.f}) {
      for (float x = 50; x <= 550; x += 100) page.Line({x, top}, {x, top - 120});
      for (float y = top; y >= top - 120; y -= 20) page.Line({50, y}, {550, y});
      // Six rows, from top - 14 to top - 114, and five columns, from 54 to 454, give 30 cells for
      // each table.
      for (float y = top - 14; y > top - 120; y -= 20) {
        for (float x = 54; x < 550; x += 100) write("cell", x, y);
      }
    }
    // Painted after both tables, and just above their top lines, so the order of painting alone
    // would put the titles last.
    for (const float top : {700.f, 400.f}) write("Title", 51, top + 2);
    std::string read;
    ForEachContentElement(*page.Recognize().root, [&](const CJXQDFLR_ContentElement& content) {
      // One letter stands for each text: "T" for a title, "c" for a cell.
      if (content.IsText()) read += content.GetText().UTF8Encode()[0];
    });
    const std::string table = "T" + std::string(30, 'c');
    EXPECT_EQ(read, table + table);
  }
}

// "Name: ______ Date: ______"
TEST(ReadingOrder, TypedBlanksStandBehindTheirLabels) {
  // The expected text has no spaces, though the painted one does. If the blanks led their line,
  // both would come before "Name:".
  const std::string blank(20, '_'), text = "Name:" + blank + "Date:" + blank;
  for (const Edition edition : kEditions) {
    test::TestPage page(500, 500, edition);
    page.Text("Name: " + blank + " Date: " + blank, {.x = 50, .y = 300, .font = "Helvetica"});
    std::string read;
    ForEachContentElement(*page.Recognize().root, [&](const CJXQDFLR_ContentElement& content) {
      if (content.IsText()) read += content.GetText().UTF8Encode();
    });
    EXPECT_EQ(read, text);
  }
}

}  // namespace
}  // namespace layout
