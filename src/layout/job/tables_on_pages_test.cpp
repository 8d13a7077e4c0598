// Whole pages with a table, drawn in the ways that programs and people draw them.

#include <gmock/gmock.h>

#include <functional>
#include <numbers>
#include <sstream>

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::PathStyle;
using test::TestPage;

// One space goes between text contents, so a cell reads the same whether its words were kept
// together or came one by one. A full stop that is a content of its own gets a space too, hence
// "work ." in an expected string below.
std::string TextOf(const CJXQDFLR_StructureElement& element) {
  std::string text;
  ForEachContentElement(element, [&](const CJXQDFLR_ContentElement& content) {
    if (content.IsText()) text += (text.empty() ? "" : " ") + content.GetText().UTF8Encode();
  });
  return text;
}

// The rows of all tables, such as "a | b / c | d", with the spans of larger cells: "total (1x2)".
void AddTables(const CJXQDFLR_StructureElement& element, std::string& rows) {
  if (element.IsLeaf()) return;
  // Only the sign is read: -1 says that this parent has given no cell yet. Each call has its own,
  // so the first cell under a parent follows " / " and the others " | ", also where one table ends
  // and the next begins.
  int row = -1;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    // Whatever is no cell is searched further down. A cell is not, so a table inside a cell would
    // show only as part of that cell's text.
    if (!child->Is(StructureType::kTableCell)) {
      AddTables(*child, rows);
      continue;
    }
    const CellSpan span = child->GetAttr(attr::kRowColSpan);
    // While rows is empty the exchange is skipped, so the very first cell gets no separator, and
    // the line below sets row in its place. Cells a and b, then c under the next parent, give "a |
    // b / c".
    if (!rows.empty()) rows += std::exchange(row, span.rows.begin) < 0 ? " / " : " | ";
    row = span.rows.begin;
    rows += TextOf(*child);
    // Rows come first: a title across three columns ends in "(1x3)".
    if (span.rows.Length() > 1 || span.columns.Length() > 1) {
      rows += " (" + std::to_string(span.rows.Length()) + "x" + std::to_string(span.columns.Length()) + ")";
    }
  }
}

// Empty `rows` mean that no table may be found on the page, as AddTables writes nothing without a
// cell.
struct PageCase {
  const char* what;
  std::function<void(TestPage&)> draw;
  const char* rows;
};

// Each case has a page of its own in each edition, and both editions must give the same string. A
// failed expectation does not end the loop, so one run reports all failing cases, named by the
// traces.
void Check(std::initializer_list<PageCase> cases) {
  for (const Edition edition : kEditions) {
    for (const PageCase& c : cases) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(edition == Edition::Full ? "full" : "lite");
      TestPage page(400, 400, edition);
      c.draw(page);
      std::string rows;
      AddTables(*page.Recognize().root, rows);
      EXPECT_EQ(rows, c.rows);
    }
  }
}

using Rows = std::vector<std::vector<std::string_view>>;

// y grows upwards: row r reaches from 350 - 20r down to 330 - 20r, and column c from 50 + 90c to
// 140 + 90c. Three columns end at 320 and eight rows at 190, well within a page of 400 by 400.
constexpr float kLeft = 50, kTop = 350, kWide = 90, kHigh = 20;

void Write(TestPage& page, const Rows& rows) {
  for (size_t row = 0; row < rows.size(); ++row) {
    for (size_t column = 0; column < rows[row].size(); ++column) {
      // An empty string leaves the cell without any object. A row may also be shorter than the
      // others, or even {}, and the columns it lacks stay blank.
      if (rows[row][column].empty()) continue;
      // The text starts 6 points inside the column, with its baseline 7 above the bottom of the
      // row. "2022" in row 0 and column 2 goes to x 236 and y 337.
      page.Text(rows[row][column], {.x = kLeft + 6 + kWide * static_cast<float>(column),
                                    .y = kTop - 13 - kHigh * static_cast<float>(row),
                                    .font = "Helvetica"});
    }
  }
}

// Lines between all cells, from end to end.
void Rule(TestPage& page, int rows, int columns, float width = 0.75f) {
  const float right = kLeft + kWide * columns, bottom = kTop - kHigh * rows;
  // There is one line more than there are rows or columns: four by three cells take 5 horizontal
  // and 4 vertical lines.
  for (int i = 0; i <= rows; ++i) page.Line({kLeft, kTop - kHigh * i}, {right, kTop - kHigh * i}, width);
  for (int i = 0; i <= columns; ++i) page.Line({kLeft + kWide * i, kTop}, {kLeft + kWide * i, bottom}, width);
}

// Titles and a total in boxes, with nothing between their columns in the rows of the body.
void RuleTitlesAndTotal(TestPage& page, int rows, int columns, bool has_sides, int columns_of_total = 1) {
  const float right = kLeft + kWide * columns, bottom = kTop - kHigh * rows;
  // With four rows these lie at 350, 330, 290 and 270. The two rows of the body share one box of
  // 40 points, and only their text can tell them apart. Below three rows some of the lines would
  // coincide.
  for (const int i : {0, 1, rows - 1, rows}) page.Line({kLeft, kTop - kHigh * i}, {right, kTop - kHigh * i});
  for (int i = 0; i <= columns; ++i) {
    const float x = kLeft + kWide * i;
    // The remainder is 0 just for the first and the last line, which are the sides. The other
    // lines exist only in the first and the last row.
    if (has_sides && i % columns == 0) {
      page.Line({x, kTop}, {x, bottom});
    } else {
      page.Line({x, kTop}, {x, kTop - kHigh});
      if (i == 0 || i >= columns_of_total) page.Line({x, bottom + kHigh}, {x, bottom});
    }
  }
}

void RuleCellByCell(TestPage& page, int rows, int columns, float width) {
  // The loops go one past the last row and column for the closing edges, and the conditions keep
  // pieces from sticking out there. Four by three cells give 15 horizontal and 16 vertical pieces
  // that meet end to end.
  for (int row = 0; row <= rows; ++row) {
    for (int column = 0; column <= columns; ++column) {
      const float x = kLeft + kWide * column, y = kTop - kHigh * row;
      if (column < columns) page.Line({x, y}, {x + kWide, y}, width);
      if (row < rows) page.Line({x, y}, {x, y - kHigh}, width);
    }
  }
}

const Rows kNumbers = {
    {"Item", "2021", "2022"}, {"Bolts", "12", "15"}, {"Nuts", "7", "9"}, {"Wood", "31", "33"}};

TEST(TablesOnPages, AreGoneOnceSomethingLiesOverThem) {
  // What is drawn later lies on top, so the cover must follow the table. It reaches from 47 to 323
  // and from 267 to 353, 3 points beyond the outer rules, and leaves none of them to be seen.
  const auto cover = [](TestPage& page, auto&& draw_cover) {
    Write(page, kNumbers);
    Rule(page, 4, 3);
    draw_cover(page, CJXQDFLR_Rect{kLeft - 3, kLeft + 3 * kWide + 3, kTop - 4 * kHigh - 3, kTop + 3});
    // Drawn after the cover and therefore visible. These lines stand where the rows were and must
    // not pass for a table either.
    page.Typewriter({"This list has been withdrawn by the office,", "and is replaced by a new one that may",
                     "take until the end of the year; nobody", "knows more than that as of today."},
                    {.x = kLeft, .y = kTop - 12, .font = "Helvetica"});
  };
  Check({
      {"a white box",
       [&](auto& page) { cover(page, [](auto& p, auto box) { p.Box(box, {.fill = 0xFFFFFF}); }); }, ""},
      {"a picture", [&](auto& page) { cover(page, [](auto& p, auto box) { p.Image(box, 0xFFFFFF); }); }, ""},
  });
}

// Words that had no room beside the one above go on with it, and so does the title of a column; amounts and
// the entries of a form stand for themselves.
TEST(TablesOnPages, KeepTextInNarrowCellsWhole) {
  constexpr float kNarrow = 60;
  // The number is how many paragraphs the cell must hold: a phrase broken into three lines is 1,
  // two amounts below each other are 2.
  const std::pair<std::vector<std::string_view>, size_t> cases[] = {
      {{"Insurance", "deducted", "last year"}, 1},
      {{"Above", "5kg"}, 1},
      {{"250,000", "298,680"}, 2},
      {{"a Totals", "b Totals"}, 2},
  };
  for (const Edition edition : kEditions) {
    for (const auto& [lines, paragraphs] : cases) {
      TestPage page(400, 400, edition);
      for (int column = 0; column < 3; ++column) {
        const float left = kLeft + kNarrow * static_cast<float>(column);
        // The upper box, from 310 to 350, has room for three lines at 340, 328 and 316. Three
        // columns of two boxes make the six cells that are asserted below.
        page.Box({left, left + kNarrow, kTop - 40, kTop}, {.fill = std::nullopt, .stroke = 0});
        page.Box({left, left + kNarrow, kTop - 60, kTop - 40}, {.fill = std::nullopt, .stroke = 0});
        page.Text("12", {.x = left + 25, .y = kTop - 53, .font = "Helvetica"});
        float y = kTop - 10;
        for (const std::string_view line : lines) {
          // Centres the line, taking 5 points for each letter: "Insurance" counts as 45 and starts
          // 7.5 from the left. This is rough, since the letters of Helvetica differ in width.
          const float width = 5 * static_cast<float>(line.size());
          page.Text(line, {.x = left + (kNarrow - width) / 2, .y = y, .font = "Helvetica"});
          y -= 12;
        }
      }
      const CJXQDFLR_StructureElement& root = *page.Recognize().root;
      const StructureList cells = CollectDescendants(root, StructureType::kTableCell);
      // Ends the test if the grid was not found, because front() below needs a cell and the count
      // of paragraphs would mean nothing.
      ASSERT_EQ(cells.size(), 6u) << lines.front();
      EXPECT_EQ(CollectDescendants(*cells.front(), StructureType::kParagraph).size(), paragraphs)
          << lines.front();
    }
  }
}

// As a scan that was laid down carelessly. What is found lies where the page shows it.
TEST(TablesOnPages, AreFoundOnPagesAskew) {
  for (const Edition edition : kEditions) {
    for (const float angle : {-4.0f, 1.5f, 3.0f, 5.0f}) {
      SCOPED_TRACE(angle);
      CJXQ_Matrix turn;
      turn.RotateAt(angle * std::numbers::pi_v<float> / 180, 200, 200, /*prepend=*/true);
      TestPage page(400, 400, edition);
      for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 3; ++column) {
          // Each word is placed alone: its start is turned by the matrix and its letters by the
          // same angle, so that it fits the rules, which are turned by the matrix as a whole.
          const CJXQ_PointF place = turn.Transform({kLeft + 6 + kWide * column, kTop - 13 - kHigh * row});
          page.Text(kNumbers[row][column], {.x = place.x, .y = place.y, .angle = angle, .font = "Helvetica"});
        }
      }
      std::ostringstream rules;
      // The operator cm applies the matrix to all that follows, so the rectangles can be given as
      // on a level page. An re starts at the lower left corner, hence the row + 1 below.
      rules << turn.a << ' ' << turn.b << ' ' << turn.c << ' ' << turn.d << ' ' << turn.e << ' ' << turn.f
            << " cm ";
      for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 3; ++column) {
          rules << kLeft + kWide * column << ' ' << kTop - kHigh * (row + 1) << ' ' << kWide << ' ' << kHigh
                << " re S ";
        }
      }
      page.Draw(rules.str());
      const CJXQDFLR_StructureElement& root = *page.Recognize().root;
      std::string rows;
      AddTables(root, rows);
      EXPECT_EQ(rows, "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33");
      // Which upper corner is the higher one depends on the direction of the turn. At each of
      // these angles it lies at least 3 points above 350, so a box given for the level page would
      // miss the tolerance of 1.
      const CJXQ_PointF corner = turn.Transform({kLeft, kTop}),
                        opposite = turn.Transform({kLeft + 3 * kWide, kTop});
      EXPECT_NEAR(BoxOf(root).top, std::max(corner.y, opposite.y), 1);
    }
  }
}

// Tables below text that is wider than they are.
TEST(TablesOnPages, NeedNeitherRulesNorMuchRoom) {
  struct Case {
    const char* what;
    // title_lefts places row 0 and lefts the rows below, so a title and its numbers can begin
    // apart and still end together, as "Workshops" from 100.6 and "1970" from 128.4 do.
    std::vector<float> title_lefts, lefts;
    Rows rows;
    const char* cells;
  };
  const Case cases[] = {
      {"columns 7 points apart",
       {50, 86, 115},
       {50, 86, 115},
       {{"Bolts", "1912", "4015"},
        {"Nuts", "2703", "1964"},
        {"Wood", "3188", "7033"},
        {"Glass", "4410", "2051"},
        {"Salt", "1207", "3360"}},
       "Bolts | 1912 | 4015 / Nuts | 2703 | 1964 / Wood | 3188 | 7033 / Glass | 4410 | 2051 / "
       "Salt | 1207 | 3360"},
      {"numbers that end where their titles end",
       {50, 100.6f, 165.6f},
       {50, 128.4f, 173.4f},
       {{"Schools", "Workshops", "Gardens"},
        {"Sugar", "1970", "229.94"},
        {"Nuts", "1943", "510.83"},
        {"Cement", "2009", "401.20"},
        {"Glass", "1974", "670.04"}},
       "Schools | Workshops | Gardens / Sugar | 1970 | 229.94 / Nuts | 1943 | 510.83 / "
       "Cement | 2009 | 401.20 / Glass | 1974 | 670.04"},
      {"running text with blanks below each other",
       {50, 86, 115},
       {50, 86, 115},
       {{"There", "were", "many who came"},
        {"down", "to the", "houses by the"},
        {"water", "once", "and then went"},
        {"back", "with", "all the others."}},
       ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // Only the full edition has to manage this; the other tests here ask both.
    TestPage page(400, 400, Edition::Full);
    page.Typewriter({"The list below names all that was sold in the town during",
                     "these years, and for how much.", "Nobody knows more than that."},
                    {.x = 50, .y = 350, .font = "Helvetica"});
    for (size_t row = 0; row < c.rows.size(); ++row) {
      for (size_t column = 0; column < c.lefts.size(); ++column) {
        // Baselines go down from 290 in steps of 14. The entries are indexed by lefts with no look
        // at the length of the row, so each row needs as many of them as there are lefts.
        page.Text(c.rows[row][column], {.x = (row == 0 ? c.title_lefts : c.lefts)[column],
                                        .y = 290 - 14 * static_cast<float>(row),
                                        .font = "Helvetica"});
      }
    }
    std::string cells;
    AddTables(*page.Recognize().root, cells);
    // For the running text this is empty: blanks that line up over four lines do not make columns.
    EXPECT_EQ(cells, c.cells);
  }
}

TEST(TablesOnPages, AreNoBoxesJoinedByALine) {
  Check({{"two boxes",
          [](TestPage& page) {
            for (const float left : {50.0f, 131.0f}) {
              page.Box({left, left + 43, 300, 318}, {.fill = std::nullopt, .stroke = 0, .line_width = 0.4f});
              page.Text("Engine", {.x = left + 5, .y = 306, .font = "Helvetica"});
            }
            // The boxes end at 93 and begin at 131, so the line stops 2 points short of both, at
            // half their height. Two framed words and a connecting line must not become a row of
            // two cells.
            page.Line({95, 309}, {129, 309}, 0.4f);
          },
          ""}});
}

TEST(TablesOnPages, KeepTheirCells) {
  Check({
      {"a word that sticks out of its cell",
       [](auto& page) {
         // The long entry has 84 points up to the next line, and its neighbour is empty so that it
         // can run on without meeting other text. It must neither be cut at the line nor fill the
         // second cell.
         Write(page, {{"Item", "2021", "2022"}, {"Quantity of new parts", "", "15"}, {"Nuts", "7", "9"}});
         Rule(page, 3, 3);
       },
       "Item | 2021 | 2022 / Quantity of new parts |  | 15 / Nuts | 7 | 9"},
      {"a shaded head and units, above rows with rules",
       [](auto& page) {
         page.Box({kLeft, kLeft + 3 * kWide, kTop - kHigh, kTop}, {.fill = 0xD8D8D8});
         Write(page, {{"Papa", "Romeo", "Delta"},
                      {"", "EUR m", "EUR m"},
                      {"kilo", "64.19", "20.53"},
                      {"golf", "14.77", "10.21"},
                      {"hotel", "34.06", "99.30"},
                      {"india", "3.50", "2.25"},
                      {"lima", "18.00", "47.10"},
                      {"oscar", "20.15", "36.80"}});
         // The first rule lies at 310. The units between 330 and 310 have the edge of the shade
         // above them and no lines between their columns, yet they must come out as a row with an
         // empty first cell.
         for (int i = 2; i <= 8; ++i)
           page.Line({kLeft, kTop - kHigh * i}, {kLeft + 3 * kWide, kTop - kHigh * i}, 0.5f);
         for (int i = 1; i < 3; ++i)
           page.Line({kLeft + kWide * i, kTop - 2 * kHigh}, {kLeft + kWide * i, kTop - 8 * kHigh}, 0.5f);
       },
       "Papa | Romeo | Delta /  | EUR m | EUR m / kilo | 64.19 | 20.53 / golf | 14.77 | 10.21 / "
       "hotel | 34.06 | 99.30 / india | 3.50 | 2.25 / lima | 18.00 | 47.10 / oscar | 20.15 | 36.80"},
      {"thick borders, drawn cell by cell",
       [](auto& page) {
         Write(page, kNumbers);
         RuleCellByCell(page, 4, 3, 4.5f);
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"cells drawn as boxes with thick sides",
       [](auto& page) {
         Write(page, kNumbers);
         for (int row = 0; row < 4; ++row) {
           for (int column = 0; column < 3; ++column) {
             // Neighbours share their edges, so each inner side is stroked twice, once for either
             // box.
             const float left = kLeft + kWide * column, top = kTop - kHigh * row;
             page.Box({left, left + kWide, top - kHigh, top},
                      {.fill = std::nullopt, .stroke = 0, .line_width = 3.5f});
           }
         }
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"borders thicker than any rule",
       [](auto& page) {
         Write(page, kNumbers);
         // Half of the 7 points reach into each cell. The text starts 6 from the edge and so
         // clears the rule by 2.5.
         Rule(page, 4, 3, 7);
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"cells of two lines, shaded line by line and margin by margin",
       [](auto& page) {
         for (int line = 0; line < 4; ++line) {
           for (int column = 0; column < 3; ++column) {
             const float left = kLeft + kWide * column, right = left + kWide, top = kTop - kHigh * line;
             // Three boxes for each cell and line: column 0 is cut at 50, 55.5, 134.5 and 140.
             // None of the inner edges is a border. The rules lie two lines apart, so "some" and
             // "more" belong to one cell although their shades meet between them.
             const float xs[] = {left, left + 5.5f, right - 5.5f, right};
             for (int i = 0; i < 3; ++i) page.Box({xs[i], xs[i + 1], top - kHigh, top}, {.fill = 0xC6D9F1});
           }
         }
         Write(page, {{"one", "some", "5"}, {"", "more", ""}, {"two", "other", "6"}, {"", "words", ""}});
         for (int i = 0; i <= 2; ++i)
           page.Line({kLeft, kTop - 2 * kHigh * i}, {kLeft + 3 * kWide, kTop - 2 * kHigh * i}, 0.5f);
         for (int i = 0; i <= 3; ++i)
           page.Line({kLeft + kWide * i, kTop}, {kLeft + kWide * i, kTop - 4 * kHigh}, 0.5f);
       },
       "one | some more | 5 / two | other words | 6"},
      {"new rules on cells that were shaded over old ones",
       [](auto& page) {
         // These old lines stand in the middle of the columns, at 95, 185 and 275. The shades are
         // painted over them, and only then come the text and the new rules. If hidden lines
         // counted, each column would fall into two.
         for (int i = 0; i < 3; ++i)
           page.Line({kLeft + kWide * (i + 0.5f), kTop}, {kLeft + kWide * (i + 0.5f), kTop - 4 * kHigh});
         for (int row = 0; row < 4; ++row) {
           for (int column = 0; column < 3; ++column) {
             const float left = kLeft + kWide * column, top = kTop - kHigh * row;
             page.Box({left, left + kWide, top - kHigh, top}, {.fill = 0xDDDDDD});
           }
         }
         Write(page, kNumbers);
         Rule(page, 4, 3);
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"a double frame, and a double rule below the head",
       [](auto& page) {
         Write(page, kNumbers);
         Rule(page, 4, 3, 0.5f);
         // The second rule lies at 326.5, and the strip of 3.5 points between the two must not
         // become a row. The same holds for the 4 points between the grid and the outer frame.
         page.Line({kLeft, kTop - kHigh - 3.5f}, {kLeft + 3 * kWide, kTop - kHigh - 3.5f}, 0.5f);
         page.Box({kLeft - 4, kLeft + 3 * kWide + 4, kTop - 4 * kHigh - 4, kTop + 4},
                  {.fill = std::nullopt, .stroke = 0, .line_width = 0.5f});
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"titles without lines between them, above a double rule",
       [](auto& page) {
         Write(page, kNumbers);
         // The box of the titles ends at 332 and the grid begins at 330, so the two form the
         // double rule. The verticals start at 330, and the three titles have only their places to
         // part them.
         const float right = kLeft + 3 * kWide, head = kTop - kHigh + 2;
         page.Box({kLeft, right, head, kTop}, {.fill = std::nullopt, .stroke = 0, .line_width = 0.4f});
         for (int i = 1; i <= 4; ++i) page.Line({kLeft, kTop - kHigh * i}, {right, kTop - kHigh * i}, 0.4f);
         for (int i = 0; i <= 3; ++i)
           page.Line({kLeft + kWide * i, kTop - 4 * kHigh}, {kLeft + kWide * i, kTop - kHigh}, 0.4f);
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"sums below a rule that was drawn cell by cell",
       [](auto& page) {
         page.Typewriter({"We charge you for these items:"}, {.x = kLeft, .y = kTop + 12});
         page.Box({kLeft, kLeft + 3 * kWide, kTop - kHigh, kTop}, {.fill = 0xE4E4E4});
         // The rule is three filled boxes 1 point high, end to end at 270. The rows for the tax
         // and the total lie below it without any lines, and must still join the table.
         for (int i = 0; i < 3; ++i)
           page.Box({kLeft + kWide * i, kLeft + kWide * (i + 1), kTop - 4 * kHigh - 1, kTop - 4 * kHigh},
                    {.fill = 0});
         Write(page, {{"Item", "Hours", "Price"},
                      {"Bolts", "12", "1.50"},
                      {"Nuts", "7", "9.00"},
                      {"Wood", "31", "33.00"},
                      {"", "Tax", "4.35"},
                      {"", "Total", "47.85"}});
         // This sentence and the one above the head are text around the table, so neither may
         // appear in the cells.
         page.Typewriter({"Please pay within ten days from now."}, {.x = kLeft, .y = kTop - 7 * kHigh - 10});
       },
       "Item | Hours | Price / Bolts | 12 | 1.50 / Nuts | 7 | 9.00 / Wood | 31 | 33.00 /  | Tax | 4.35 /  | "
       "Total | 47.85"},
      {"a frame around each cell, and none around the table",
       [](auto& page) {
         Write(page, kNumbers);
         for (int row = 0; row < 4; ++row) {
           for (int column = 0; column < 3; ++column) {
             const float left = kLeft + kWide * column, top = kTop - kHigh * row;
             // Each frame stays 0.75 inside its cell. One ends at 139.25 and the next begins at
             // 140.75, so neighbours share no line, and the gap of 1.5 must not count as a column.
             page.Box({left + 0.75f, left + kWide - 0.75f, top - kHigh + 0.75f, top - 0.75f},
                      {.fill = std::nullopt, .stroke = 0, .line_width = 0.75f});
           }
         }
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"rules only between a shaded head and a shaded total",
       [](auto& page) {
         for (const int row : {0, 7})
           page.Box({kLeft, kLeft + 3 * kWide, kTop - kHigh * (row + 1), kTop - kHigh * row},
                    {.fill = 0xD8D8D8});
         Write(page, {{"Papa", "Romeo", "Delta"},
                      {"kilo", "64.19", "20.53"},
                      {"golf", "14.77", "10.21"},
                      {"hotel", "34.06", "99.30"},
                      {"india", "3.50", "2.25"},
                      {"lima", "18.00", "47.10"},
                      {"oscar", "20.15", "36.80"},
                      {"Total", "154.67", "216.19"}});
         // Rules lie at 310 to 230 only. The borders at 330 and 210 are just the edges of the
         // shades, and no line at all parts the columns.
         for (int i = 2; i <= 6; ++i)
           page.Line({kLeft, kTop - kHigh * i}, {kLeft + 3 * kWide, kTop - kHigh * i}, 0.5f);
       },
       "Papa | Romeo | Delta / kilo | 64.19 | 20.53 / golf | 14.77 | 10.21 / hotel | 34.06 | 99.30 / "
       "india | 3.50 | 2.25 / lima | 18.00 | 47.10 / oscar | 20.15 | 36.80 / Total | 154.67 | 216.19"},
      {"two tables with the same head, and a heading between them",
       [](auto& page) {
         constexpr float kTall = 30, kLine = 11;
         for (const float down : {0.0f, 180.0f}) {
           // The first table covers 370 to 250 and the second 190 to 70, with the heading at 220
           // in between. The shift moves the text of the second by 2 points but not its boxes, so
           // the columns of the two do not match exactly.
           const float top = kTop + 20 - down, shift = down > 0 ? 2 : 0;
           const auto write = [&](std::string_view text, int column, float y) {
             page.Text(text,
                       {.x = kLeft + 6 + kWide * column + shift, .y = y, .size = 9, .font = "Helvetica"});
           };
           for (int i = 0; i < 3; ++i)
             page.Box({kLeft + kWide * i, kLeft + kWide * (i + 1), top - kTall, top}, {.fill = 0x99BBFF});
           for (int i = 1; i <= 4; ++i)
             page.Line({kLeft, top - kTall * i}, {kLeft + 3 * kWide, top - kTall * i}, 0.5f);
           const char* const rows[][3] = {{"Error", "Type", "Text"},
                                          {"S10", "form", "A field was"},
                                          {"S11", "form", "Such a page"},
                                          {"S12", "form", "All of this"}};
           for (int row = 0; row < 4; ++row) {
             for (int column = 0; column < 3; ++column)
               write(rows[row][column], column, top - kTall * row - kLine);
             if (row > 0) write("not there", 2, top - kTall * row - 2 * kLine);
           }
         }
         page.Text("Other errors", {.x = kLeft + 12, .y = kTop - 130, .size = 10, .font = "Helvetica"});
       },
       "Error | Type | Text / S10 | form | A field was not there / S11 | form | Such a page not there / "
       "S12 | form | All of this not there / Error | Type | Text / S10 | form | A field was not there / "
       "S11 | form | Such a page not there / S12 | form | All of this not there"},
      {"a justified text in a narrow cell",
       [](auto& page) {
         constexpr float kRow = 34, kLine = 11;
         const float right = kLeft + 280, values = kLeft + 84;
         page.Box({kLeft, right, kTop - kRow, kTop}, {.fill = 0x99BBFF});
         // The wide blanks imitate justified lines. They lie above each other in the first column,
         // where they could pass for a gap between columns, but the three lines have to stay one
         // cell.
         const std::vector<std::string_view> labels[] = {
             {"Kind"}, {"Names"}, {"Loss      of", "letters   of", "value"}};
         const std::vector<std::string_view> texts[] = {
             {"Examples"},
             {"The full name of a person, the town where they", "were born, and their work."},
             {"If any letter is lost that may be of some value,", "the office writes to the person."}};
         for (int row = 0; row < 3; ++row) {
           // The third label line has its baseline at 249, just 1 point above the rule at 248, and
           // still belongs to the row over that rule.
           const float top = kTop - kRow * row;
           page.Line({kLeft, top - kRow}, {right, top - kRow}, 0.5f);
           for (size_t i = 0; i < labels[row].size(); ++i)
             page.Typewriter({labels[row][i]}, {.x = kLeft + 5, .y = top - kLine * (i + 1), .size = 9});
           for (size_t i = 0; i < texts[row].size(); ++i)
             page.Text(texts[row][i],
                       {.x = values + 5, .y = top - kLine * (i + 1), .size = 8, .font = "Helvetica"});
         }
       },
       "Kind | Examples / Names | The full name of a person, the town where they were born, and their work . "
       "/ "
       "Loss of letters of value | If any letter is lost that may be of some value, the office writes to the "
       "person ."},
      {"titles and a total in boxes, in a frame",
       [](auto& page) {
         Write(page, kNumbers);
         RuleTitlesAndTotal(page, 4, 3, /*has_sides=*/true);
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"titles and a total in boxes, without a frame",
       [](auto& page) {
         Write(page, kNumbers);
         // Without sides, nothing is drawn to the left or right of the body, so its outer columns
         // are bounded by text alone.
         RuleTitlesAndTotal(page, 4, 3, /*has_sides=*/false);
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"a total that lies across two columns",
       [](auto& page) {
         Write(page,
               {{"Item", "2021", "2022"}, {"Bolts", "12", "15"}, {"Nuts", "7", "9"}, {"Total", "", "24"}});
         RuleTitlesAndTotal(page, 4, 3, /*has_sides=*/true, /*columns_of_total=*/2);
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Total (1x2) | 24"},
      {"a title between boxes, with a blank where their columns meet",
       [](auto& page) {
         Write(page, {{"Item", "2021", "2022"}, {}, {"Wood", "31", "33"}});
         const float middle = kLeft + 2 * kWide, y = kTop - 13 - kHigh;
         // The columns meet at 230. "Second" starts at 193 and, by the widths of Helvetica, ends
         // near 227, while "half" starts at 232, so the blank falls on the border. The row has
         // only its outer sides, and the two words must stay one cell across all three columns.
         page.Text("Second", {.x = middle - 37, .y = y, .size = 10, .font = "Helvetica"});
         page.Text("half", {.x = middle + 2, .y = y, .size = 10, .font = "Helvetica"});
         RuleTitlesAndTotal(page, 3, 3, /*has_sides=*/true);
       },
       "Item | 2021 | 2022 / Second half (1x3) / Wood | 31 | 33"},
      {"the names of the rows outside the grid",
       [](auto& page) {
         Write(page, {{"", "2021", "2022"}, {"Bolts", "12", "15"}, {"Nuts", "", ""}, {"Wood", "31", "33"}});
         const float left = kLeft + kWide, right = kLeft + 3 * kWide;
         // The grid begins at 140, so "Bolts", "Nuts" and "Wood" stand to the left of its first
         // line. They must become cells of their rows, also for "Nuts", whose two cells in the
         // grid are empty. The blank corner gets no cell.
         for (int i = 0; i <= 4; ++i) page.Line({left, kTop - kHigh * i}, {right, kTop - kHigh * i});
         for (int i = 1; i <= 3; ++i)
           page.Line({kLeft + kWide * i, kTop}, {kLeft + kWide * i, kTop - 4 * kHigh});
       },
       "2021 | 2022 / Bolts | 12 | 15 / Nuts |  |  / Wood | 31 | 33"},
      {"a corner without a frame, nor a rule below it",
       [](auto& page) {
         Write(page, {{"", "2021", "2022"}, {"Bolts", "12", "15"}, {"Nuts", "7", "9"}, {"Wood", "31", "33"}});
         const float right = kLeft + 3 * kWide;
         // The upper two lines start at 140 and the left side starts at 330, so the corner is open
         // above, below and to the left. The first row is therefore expected with two cells only.
         for (int i = 0; i <= 4; ++i)
           page.Line({i < 2 ? kLeft + kWide : kLeft, kTop - kHigh * i}, {right, kTop - kHigh * i});
         for (int i = 0; i <= 3; ++i)
           page.Line({kLeft + kWide * i, i == 0 ? kTop - kHigh : kTop},
                     {kLeft + kWide * i, kTop - 4 * kHigh});
       },
       "2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"a title in a darker shade than the head below it",
       [](auto& page) {
         const float right = kLeft + 3 * kWide, bottom = kTop - 5 * kHigh;
         page.Box({kLeft, right, kTop - kHigh, kTop}, {.fill = 0x99BBFF});
         page.Box({kLeft, right, kTop - 2 * kHigh, kTop - kHigh}, {.fill = 0xD8D8D8});
         Write(page, {{"Stores"},
                      {"Item", "2021", "2022"},
                      {"Bolts", "12", "15"},
                      {"Nuts", "7", "9"},
                      {"Wood", "31", "33"}});
         // The rules lie at 290 and 270. The borders above them, at 330 and 310, are seen only as
         // changes of shade, and the title has to span the three columns that the rows below it
         // show.
         for (int i = 3; i < 5; ++i) page.Line({kLeft, kTop - kHigh * i}, {right, kTop - kHigh * i});
         page.Box({kLeft, right, bottom, kTop}, {.fill = std::nullopt, .stroke = 0, .line_width = 1.5f});
       },
       "Stores (1x3) / Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"a shaded head without lines between its titles",
       [](auto& page) {
         const float right = kLeft + 3 * kWide;
         page.Box({kLeft, right, kTop - kHigh, kTop}, {.fill = 0x99BBFF});
         Write(page, kNumbers);
         for (int i = 1; i <= 4; ++i) page.Line({kLeft, kTop - kHigh * i}, {right, kTop - kHigh * i});
         // The lines between the columns begin at 330, below the shade, so the titles have to take
         // their columns from the body.
         for (int i = 0; i <= 3; ++i)
           page.Line({kLeft + kWide * i, kTop - kHigh}, {kLeft + kWide * i, kTop - 4 * kHigh});
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
      {"a shaded head of two lines without lines between its titles, above the name of a group",
       [](auto& page) {
         const float right = kLeft + 3 * kWide;
         page.Box({kLeft, right, kTop - kHigh, kTop}, {.fill = 0x99BBFF});
         page.Box({kLeft, right, kTop - 2 * kHigh, kTop - kHigh}, {.fill = 0xD8D8D8});
         Write(page, {{"Item", "", "2022"}, {"", "Cotton"}, {"Bolts", "12", "15"}, {"Nuts", "7", "9"}});
         // Both words lie in the first row, with baselines at 341 and 333, in the place that Write
         // left blank. Two lines in one shaded band must not turn into two rows.
         page.Text("Price", {.x = kLeft + kWide + 6, .y = kTop - 9, .size = 8, .font = "Helvetica"});
         page.Text("net", {.x = kLeft + kWide + 6, .y = kTop - 17, .size = 8, .font = "Helvetica"});
         for (int i = 0; i <= 4; ++i) page.Line({kLeft, kTop - kHigh * i}, {right, kTop - kHigh * i});
         // i % 3 is not 0 for the two inner lines, which begin at 310, below both shades. The
         // sides begin at 350. "Cotton" thus has no line beside it and spans the row.
         for (int i = 0; i <= 3; ++i)
           page.Line({kLeft + kWide * i, i % 3 ? kTop - 2 * kHigh : kTop},
                     {kLeft + kWide * i, kTop - 4 * kHigh});
       },
       "Item | Price net | 2022 / Cotton (1x3) / Bolts | 12 | 15 / Nuts | 7 | 9"},
      {"titles painted cell by cell, with nothing but colour between them, in a thick frame",
       [](auto& page) {
         const float right = kLeft + 3 * kWide, bottom = kTop - 3 * kHigh;
         const PathStyle grey{.fill = 0x999999};
         for (int i = 0; i < 3; ++i)
           page.Box({kLeft + kWide * i, kLeft + kWide * (i + 1), kTop - kHigh, kTop}, grey);
         // The frame is four filled boxes in the grey of the titles, so at the top the two run
         // together and no edge shows where the first row begins. The middle title is empty, and
         // its cell must be kept all the same.
         page.Box({kLeft - 5, right + 5, kTop, kTop + 4}, grey);
         page.Box({kLeft - 5, right + 5, bottom - 4, bottom}, grey);
         page.Box({kLeft - 5, kLeft, bottom, kTop}, grey);
         page.Box({right, right + 5, bottom, kTop}, grey);
         Write(page, {{"never", "", "always"}, {"1", "2", "3"}, {"1", "2", "3"}});
         for (int i = 2; i <= 3; ++i) page.Line({kLeft, kTop - kHigh * i}, {right, kTop - kHigh * i}, 0.5f);
         for (int i = 1; i < 3; ++i)
           page.Line({kLeft + kWide * i, kTop - kHigh}, {kLeft + kWide * i, bottom}, 0.5f);
       },
       "never |  | always / 1 | 2 | 3 / 1 | 2 | 3"},
      {"titles above a box, which have no lines",
       [](auto& page) {
         Write(page, {{"2021", "2022"}, {"12", "15"}, {"7", "9"}});
         // The box begins at 330, and the titles have their baseline at 337, outside it. They
         // still count as the first row.
         for (int i = 1; i <= 3; ++i)
           page.Line({kLeft, kTop - kHigh * i}, {kLeft + 2 * kWide, kTop - kHigh * i});
         for (int i = 0; i <= 2; ++i)
           page.Line({kLeft + kWide * i, kTop - kHigh}, {kLeft + kWide * i, kTop - 3 * kHigh});
       },
       "2021 | 2022 / 12 | 15 / 7 | 9"},
      {"a band with a name that was painted over the lines between columns",
       [](auto& page) {
         // The grid has to be drawn before the band: the shade then hides the verticals between
         // 310 and 290, and the row shows as one cell. Drawn afterwards, the lines would part it
         // into three.
         Rule(page, 5, 3);
         page.Box({kLeft, kLeft + 3 * kWide, kTop - 3 * kHigh, kTop - 2 * kHigh}, {.fill = 0x99BBFF});
         Write(page, {{"Item", "2021", "2022"},
                      {"Bolts", "12", "15"},
                      {"Things made of wood"},
                      {"Beams", "7", "9"},
                      {"Poles", "31", "33"}});
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Things made of wood (1x3) / Beams | 7 | 9 / Poles | 31 | 33"},
      {"tags with a frame in a table without lines between columns",
       [](auto& page) {
         Write(page, {{"Item", "2021", "State"},
                      {"Bolts", "12", "new"},
                      {"Nuts", "7", "old"},
                      {"Wood", "31", "new"}});
         page.Box({kLeft, kLeft + 3 * kWide, kTop - 4 * kHigh, kTop},
                  {.fill = std::nullopt, .stroke = 0, .line_width = 1});
         for (int i = 1; i < 4; ++i)
           page.Line({kLeft, kTop - kHigh * i}, {kLeft + 3 * kWide, kTop - kHigh * i});
         // The first tag is framed from 232 to 270 and from 313 to 327, which leaves 3 points to
         // the rules at 330 and 310. Such a frame is decoration inside a cell and must add neither
         // a column nor a table of its own.
         for (int i = 1; i < 4; ++i)
           page.Box(
               {kLeft + 2 * kWide + 2, kLeft + 2 * kWide + 40, kTop - kHigh * i - 17, kTop - kHigh * i - 3},
               {.fill = std::nullopt, .stroke = 0, .line_width = 0.75f});
       },
       "Item | 2021 | State / Bolts | 12 | new / Nuts | 7 | old / Wood | 31 | new"},
      {"frames that are filled between two rectangles",
       [](auto& page) {
         Write(page, kNumbers);
         for (int row = 0; row < 4; ++row) {
           for (int column = 0; column < 3; ++column) {
             const float x = kLeft + kWide * column, y = kTop - kHigh * (row + 1);
             std::ostringstream path;
             // The operator f* fills by the even-odd rule, so only the ring between the two
             // rectangles is painted, 0.75 wide, and the inside of the cell stays bare. The inner
             // one is 1.5 smaller each way because it loses 0.75 on both sides.
             path << x << ' ' << y << ' ' << kWide << ' ' << kHigh << " re " << x + 0.75f << ' ' << y + 0.75f
                  << ' ' << kWide - 1.5f << ' ' << kHigh - 1.5f << " re f*";
             page.Draw(path.str());
           }
         }
       },
       "Item | 2021 | 2022 / Bolts | 12 | 15 / Nuts | 7 | 9 / Wood | 31 | 33"},
  });
}

// Forms are often painted by columns, all labels first.
TEST(FormsOnPages, LabelsAreReadWithTheirTexts) {
  const struct {
    std::string_view label;
    std::vector<std::string_view> text;
  } rows[] = {{"Name", {"Anna Berg, who has lived in this", "house for many years"}},
              {"Address", {"14 Mill Lane, behind the harbour", "and the old market"}},
              {"Office", {"Room 12"}},
              {"Hours", {"From ten to four, but not on days", "when the boats go out"}}};
  for (const Edition edition : kEditions) {
    test::TestPage page(500, 500, edition);
    // The first pass paints the four labels, the second their texts. Both step y down for each
    // line of text, drawn or not, so a label has the same baseline as the first line of its text:
    // 400, 364, 328 and 304.
    for (const bool is_label : {true, false}) {
      float y = 400;
      for (const auto& row : rows) {
        if (is_label) page.Text(row.label, {.x = 50, .y = y});
        for (const std::string_view line : row.text) {
          if (!is_label) page.Text(line, {.x = 170, .y = y});
          y -= 12;
        }
        y -= 12;
      }
    }
    std::string read;
    ForEachContentElement(*page.Recognize().root, [&](const CJXQDFLR_ContentElement& content) {
      // Contents are joined without a space, unlike in TextOf, since only their order matters.
      // Read as painted, the string would begin with "NameAddressOfficeHours".
      if (content.IsText()) read += content.GetText().UTF8Encode();
    });
    EXPECT_EQ(read,
              "NameAnnaBerg,whohaslivedinthishouseformanyyears"
              "Address14MillLane,behindtheharbourandtheoldmarketOfficeRoom12"
              "HoursFromtentofour,butnotondayswhentheboatsgoout");
  }
}

}  // namespace
}  // namespace layout
