/*
 * Checks which columns of text become tables and which stay running text or lists, and how lines
 * are joined into rows. Some tests draw columns as strings of letters, run the column processor
 * over them and compare the tables that come out, again as letters. Others paint real text on a
 * page and call a single stage, or the whole recognition. Where a test wraps page elements in
 * lines by their index, it has to do so in the order in which they were painted.
 */
#include <gtest/gtest.h>

#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/column_tables/row_grid.h"
#include "layout/processors/column_tables/stacked_blocks.h"
#include "layout/processors/column_tables/table_gate.h"
#include "layout/processors/columns/column_processor.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using enum StructureType;

// Columns whose lines are told from the top, one letter for each line of 10 units and a blank for none, in a
// page 500 units wide. Letters are painted in alphabetical order.
class ColumnsPage {
 public:
  CJXQDFLR_StructureElement& Columns(const std::vector<const char*>& texts, float top, float width,
                                     float gap) {
    // Keyed by letter, so that the loop below makes the lines in alphabetical order whatever
    // column they stand in. A letter may occur only once in a call, as a second one would replace
    // the first.
    std::map<char, std::pair<size_t, CJXQDFLR_Rect>> letters;
    for (size_t column = 0; column < texts.size(); ++column) {
      // With a width of 100 and a gap of 60, the second column begins at 160.
      const float left = static_cast<float>(column) * (width + gap);
      for (int line = 0; texts[column][line]; ++line) {
        // Lines are 10 high at a distance of 12, which leaves 2 clear between them: from a top of
        // 600 the second line covers 578 to 588.
        const float y = top - 12 * static_cast<float>(line);
        if (texts[column][line] != ' ')
          letters[texts[column][line]] = {column, {left, left + width, y - 10, y}};
      }
    }
    std::vector<StructureList> lines(texts.size());
    for (const auto& [letter, place] : letters) {
      CJXQDFLR_StructureElement& line = tree_.Leaf(kLine, {&tree_.Box(place.second)});
      // The letter travels in the outline level, from which Tables reads it back to draw the
      // result.
      line.SetOutlineLevel(letter);
      lines[place.first].push_back(&line);
    }
    StructureList columns;
    for (StructureList& column : lines) {
      // Lines arrive here in the order of their letters, which need not be their order down the
      // column.
      SortElementsByOrientation(column, ReadingFrame(), kHead);
      columns.push_back(&tree_.Group(kSection, std::move(column)));
    }
    NumberColumns(columns);
    return Piece(std::move(columns));
  }
  CJXQDFLR_StructureElement& Rule(float y, float width) {
    // A flat box half a unit high that hangs down from y and begins at the left edge, where the
    // first column begins too.
    return tree_.Leaf(kDecoration, {&tree_.Box({0, width, y - 0.5f, y})});
  }
  CJXQDFLR_StructureElement& Stack(StructureList parts) {
    NumberRows(parts);
    return Piece(std::move(parts));
  }

  // The tables after the step: rows in lines, cells between bars.
  std::string Tables(CJXQDFLR_StructureElement& content) {
    CJXQDFLR_StructureElement& root = tree_.Root({&content});
    // Taken before the run, to show below that no content was lost or added by the rebuilding.
    const size_t count = GetContentElementsDeep(root).size();
    CJXQDFLR_ColumnProcessor processor;
    processor.Start(tree_.context_ref());
    // The processor works in portions, and the tree is finished only when it stops asking to be
    // continued.
    while (processor.Continue(nullptr) == kToBeContinued) {
    }
    EXPECT_EQ(CheckTree(root), std::nullopt);
    EXPECT_EQ(GetContentElementsDeep(root).size(), count);
    std::string drawn;
    for (const CJXQDFLR_StructureElement* table : CollectDescendants(root, kTable)) {
      for (const CJXQDFLR_StructureElement* row : CollectDescendants(*table, kTableRow)) {
        for (const CJXQDFLR_StructureElement* cell : Children(*row)) {
          if (cell != Children(*row).front()) drawn += '|';
          // Lines in one cell are drawn without anything between them, so "bc" is a cell of two
          // lines.
          for (const auto* line : CollectDescendants(*cell, kLine))
            drawn += static_cast<char>(line->GetOutlineLevel());
        }
        drawn += '\n';
      }
      drawn += "=\n";
    }
    return drawn;
  }

 private:
  CJXQDFLR_StructureElement& Piece(StructureList parts) {
    CJXQDFLR_StructureElement& piece = tree_.Group(kGroup, std::move(parts));
    // Both a set of columns and a stack of such sets carry this mode, so that they can be nested
    // in each other.
    piece.SetAttr(attr::kLRMode, LRMode::kColumn);
    return piece;
  }

  test::TestTree tree_;
};

TEST(ColumnTables, LinesThatStandInRowsMakeOne) {
  struct Case {
    const char* what;
    std::vector<const char*> columns;
    float width, gap;
    const char* tables;
  };
  // What decides is how the letters fall. "adgjm", "behkn" and "cfilo" are painted across the
  // columns, a, b, c and then d, while "abcdefgh" and "ijklmnop" are painted one column after the
  // other. In "a dfhj" the second line is blank, so c has no partner on its left and joins b in
  // the first row. Two rows of two are too few for a table at this width and gap.
  const Case cases[] = {
      {"painted row by row", {"adgjm", "behkn", "cfilo"}, 100, 60, "a|b|c\nd|e|f\ng|h|i\nj|k|l\nm|n|o\n=\n"},
      {"a cell of two lines", {"a dfhj", "bcegik"}, 60, 200, "a|bc\nd|e\nf|g\nh|i\nj|k\n=\n"},
      {"running text", {"abcdefgh", "ijklmnop"}, 240, 20, ""},
      {"running text in three columns", {"ABCDEFGHIJKL", "MNOPQRSTUVWX", "abcdefghijkl"}, 140, 35, ""},
      {"few lines", {"ac", "bd"}, 240, 20, ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    ColumnsPage page;
    EXPECT_EQ(page.Tables(page.Columns(c.columns, 600, c.width, c.gap)), c.tables);
  }
}

TEST(ColumnTables, ListsSideBySideStayLists) {
  const struct {
    const char* what;
    std::array<std::vector<const char*>, 2> columns;
    // A title above the items does no harm, but markers in one column only, or on one line of each
    // column, are not enough.
    bool are_lists;
  } cases[] = {
      {"short ones", {{{"- Boats", "- Crews"}, {"- Nets", "- Ropes"}}}, true},
      {"with titles", {{{"Sea", "- Boats", "- Crews"}, {"Land", "- Nets", "- Ropes"}}}, true},
      {"a numbered first column", {{{"1. Boats", "2. Crews"}, {"17", "23"}}}, false},
      {"one item among other lines", {{{"- Boats", "Crews"}, {"- Nets", "Ropes"}}}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page;
    for (size_t column = 0; column < 2; ++column) {
      float y = 150;
      // The step down comes before the painting, so the first line stands at 138 and the second at
      // 126.
      for (const char* line : c.columns[column]) page.Text(line, {.x = 10 + 100.0f * column, .y = y -= 12});
    }
    StructureList columns;
    size_t index = 0;
    // Goes through columns and lines as the painting loop did, since index counts the elements in
    // that order.
    for (const auto& texts : c.columns) {
      StructureList lines;
      for (size_t i = 0; i < texts.size(); ++i)
        lines.push_back(&NewLeaf(page.context(), kLine, {&page.Element(index++)}));
      columns.push_back(&NewGroup(page.context(), kSection, std::move(lines)));
    }
    EXPECT_EQ(AreListsSideBySide(NewGroup(page.context(), kColumnSet, std::move(columns))), c.are_lists);
  }
}

TEST(ColumnTables, TextPaintedLineByLineAcrossColumnsIsNone) {
  // Up to the 20th line each row has three texts, which looks like a grid painted row by row. The
  // 12 lines after that belong to the last column alone.
  constexpr int kLines[] = {20, 20, 32};  // the last column goes on by itself
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    for (int line = 0; line < 32; ++line) {
      for (int column = 0; column < 3; ++column) {
        if (line >= kLines[column]) continue;
        page.Text(line % 2 ? "they lie behind the old wall," : "and the boats come home when",
                  {.x = 50 + 170 * static_cast<float>(column),
                   .y = 780 - 12 * static_cast<float>(line),
                   .font = "Helvetica"});
      }
    }
    const CJXQDFLR_StructureElement& root = *page.Recognize().root;
    EXPECT_TRUE(CollectDescendants(root, kTable).empty());
    // One paragraph for each column, so the lines were also joined downwards and not across.
    EXPECT_EQ(CollectDescendants(root, kParagraph).size(), 3u);
  }
}

TEST(ColumnTables, HeadBodyAndRulesAreOneTable) {
  ColumnsPage page;
  // The rules span exactly the three columns and the two gaps: 3 * 100 + 2 * 60 = 420.
  const auto width = 420.0f;
  // From the top: the heads cover 606 to 616, the middle rule lies at 602, and the five body lines
  // reach from 598 down to 540, above the last rule at 536. Heads and body are separate sets of
  // columns, and the test wants them as six rows of one table.
  auto& stack = page.Stack({&page.Rule(620, width), &page.Columns({"A", "B", "C"}, 616, 100, 60),
                            &page.Rule(602, width), &page.Columns({"adgjm", "behkn", "cfilo"}, 598, 100, 60),
                            &page.Rule(536, width)});
  EXPECT_EQ(page.Tables(stack), "A|B|C\na|b|c\nd|e|f\ng|h|i\nj|k|l\nm|n|o\n=\n");
}

// A row whose other cells are blank, and one painted after it.
TEST(ColumnTables, TheNextNumberOpensARow) {
  // 6.2.2 follows 6.2.1 and so keeps a row of its own. A number alone is not enough: 7.5 does not
  // follow 6.2.1, and its line is taken as the rest of the sentence above.
  const struct {
    const char *upper, *lower;
    size_t rows;
  } cases[] = {
      {"6.2.1 Locks are closed", "6.2.2 Doors are shut", 2},
      {"6.2.1 Locks are closed", "and doors are shut", 1},
      {"6.2.1 Locks are closed by", "7.5 or more guards", 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lower);
    test::TestPage page;
    page.Text(c.upper, {.x = 10, .y = 100});
    page.Text(c.lower, {.x = 10, .y = 80});
    page.Text("yes", {.x = 170, .y = 80});
    const auto line = [&](size_t index) {
      return StructureList{&NewLeaf(page.context(), kLine, {&page.Element(index)})};
    };
    // The upper row has text in column 0 only, which makes it a candidate for joining with the row
    // below.
    TableRows rows{{{98, 110}, {{0, line(0)}}}, {{78, 90}, {{0, line(1)}, {1, line(2)}}}};
    MergeContinuationRows(rows, {});
    EXPECT_EQ(rows.size(), c.rows);
  }
}

// Painted row by row.
TEST(ColumnTables, ALoneTextNamesTheRowsBelowOrGoesOn) {
  struct Row {
    const char *label, *number;
    float step;  // from the row above
  };
  // A count of 3 is a label of two lines with its number, 2 a label with its number, and 1 a name
  // that keeps its own row. "England" is joined because it follows at 12 where the other rows are
  // 18 apart. "Works" is joined at the common distance although it begins with a capital, as
  // "Public" in the line before has one too.
  const struct {
    const char* what;
    std::vector<Row> rows;
    std::vector<size_t> texts;  // of each row that results
  } cases[] = {
      {"names of groups",
       {{"Assets", "", 0},
        {"Revenue", "1", 15},
        {"Net profit", "2", 15},
        {"Debts", "", 15},
        {"Tax", "3", 15}},
       {1, 2, 2, 1, 2}},
      {"a label that goes on, at the distance of rows",
       {{"Interest and other", "", 0}, {"income", "1", 12}, {"Goods", "2", 12}, {"Rent", "3", 12}},
       {3, 2, 2}},
      {"a label that goes on, closer than rows are",
       {{"Bank of", "", 0}, {"England", "1", 12}, {"Insurance", "2", 18}, {"Rent", "3", 18}},
       {3, 2, 2}},
      {"capitals within lines tell nothing",
       {{"Ministry of Public", "", 0}, {"Works", "1", 12}, {"Court", "2", 12}, {"Army", "3", 12}},
       {3, 2, 2}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page;
    float y = 200;
    for (const Row& row : c.rows) {
      y -= row.step;
      page.Text(row.label, {.x = 10, .y = y});
      if (*row.number) page.Text(row.number, {.x = 170, .y = y});
    }
    TableRows rows;
    size_t index = 0;
    const auto next_line = [&] {
      return StructureList{&NewLeaf(page.context(), kLine, {&page.Element(index++)})};
    };
    for (const Row& row : c.rows) {
      // Only the cells are filled in, so the distances between rows can be told from the lines
      // alone.
      TableRow& cells = rows.emplace_back();
      cells.cells[0] = next_line();
      // The same condition as in the painting loop, or index would run ahead of the elements on
      // the page.
      if (*row.number) cells.cells[1] = next_line();
    }
    MergeContinuationRows(rows, {});
    std::vector<size_t> texts;
    for (const TableRow& row : rows) {
      size_t count = 0;
      for (const auto& [column, cell] : row.cells) count += cell.size();
      texts.push_back(count);
    }
    EXPECT_EQ(texts, c.texts);
  }
}

}  // namespace
}  // namespace layout
