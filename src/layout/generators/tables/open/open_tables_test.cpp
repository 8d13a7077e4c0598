/*
 * Draws tables that have only some of their rules, column lines or grounds onto test pages, runs
 * the recognition over them and compares the table cells it finds with those a reader would see.
 * DrawOpenTable paints a table from a DrawnTable, WantedCells turns the same description into a
 * list of strings, and ReadCells writes the recognized cells in the same form, so the two lists
 * can be compared directly. The later tests paint pages of their own and list the wanted cells
 * while they draw. Some tests expect no cell at all, as their pages only resemble tables. Pages
 * are measured in points with y growing upwards, so rows follow each other with falling y.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/model_modules.h"
#include "layout/framework/recognize_context.h"
#include "layout/job/page_context.h"
#include "layout/processors/detection/step/listed_detections.h"
#include "layout/processors/event_report.h"
#include "testing/test_page.h"

// Whole pages with a table whose lines are not all drawn.

namespace layout {
namespace {

// The type size goes for the text inside and around a drawn table. kLineStep is the distance
// between two lines of one cell, while DrawnTable::pitch is the distance between rows of single
// lines; a case with a pitch near 10.5 leaves hardly any room between rows.
constexpr float kTableLeft = 60, kTableTop = 700, kTypeSize = 9, kLineStep = 10.5f;

// The first column stands at the left; the others have room for a number each. Rows and columns count from 0.
struct DrawnTable {
  // Goes into the trace of a failed check, so it should tell the cases apart.
  const char* what = "";
  // "" is an empty cell. Texts may have several lines, and the last one of a row may run on.
  std::vector<std::vector<std::string>> rows;
  // The number of rows is a valid entry too and means the foot of the table: with five rows, {0,
  // 5} gives one rule above the first row and one below the last.
  std::vector<int> rules = {};         // the rows that have a rule above them
  // The number of columns stands for the right side, so with three columns {0, 3} draws the two
  // sides and no line between.
  std::vector<int> columns = {};       // the columns that have a line on their left
  std::vector<int> shaded = {};        // the rows that have a grey ground
  // Also places the text, as a first baseline lies half a pitch and 3 points below the top of its
  // row.
  float pitch = 14;                    // points from one row of single lines to the next
  // Matched by text and not by place, so a text listed here is centred in whichever row it occurs,
  // and WantedCells expects its cell to cover several columns.
  std::vector<std::string> wide = {};  // the texts that stand in the middle of all columns
  // The two side lines ignore this and begin at the top of the table.
  int first_ruled = 0;                 // the row in which the inner column lines begin
  // Cuts the side lines too: with 0, column lines reach from the top of the table or from
  // first_ruled down to the foot of row 0.
  int last_ruled = -1;                 // the row in which all column lines end; -1: the last one
  std::vector<int> apart = {};         // the rows with some white above them
};

// Gives the left edge of a column, or the right edge of the table when given the number of
// columns. Column 0 begins at 60, column 1 at 170 and column 2 at 240, so the labels have 110
// points and the other columns 70 each.
float ColumnPlace(int column) {
  return column == 0 ? kTableLeft : kTableLeft + 40 + 70 * static_cast<float>(column);
}

// Paints grounds first, then rules and column lines, then texts, so that a ground covers neither
// lines nor text. The height of a row follows from its longest cell, and therefore the row edges
// are worked out before anything is painted.
void DrawOpenTable(test::TestPage& page, const DrawnTable& table) {
  // The first row decides how many columns there are and how far rules and grounds reach. It must
  // exist and have its full number of cells, with "" for the empty ones; later rows may be
  // shorter.
  const int count = static_cast<int>(table.rows[0].size());
  const float right = ColumnPlace(count);
  // Holds the upper edge of each row and, behind them, the foot of the table, so it ends with one
  // entry more than there are rows.
  std::vector<float> tops{kTableTop};
  for (const std::vector<std::string>& row : table.rows) {
    // The cell with the most line breaks sets the height. With a pitch of 14, a row that holds a
    // text of three lines is 14 + 2 * 10.5 = 35 points high.
    std::ptrdiff_t more_lines = 0;
    for (const std::string& text : row) more_lines = std::max(more_lines, std::ranges::count(text, '\n'));
    // The size of tops is the number of the next row here, so the white is added at the foot of
    // the row before the one named. With {4, 6} and a pitch of 14, rows 3 and 5 become 21 points
    // high, and rows 4 and 6 stand apart from what is above them.
    const bool is_apart = std::ranges::find(table.apart, std::ssize(tops)) != table.apart.end();
    tops.push_back(tops.back() - table.pitch * (is_apart ? 1.5f : 1.0f) -
                   kLineStep * static_cast<float>(more_lines));
  }
  const float foot = tops.back();
  // Accepts the number of rows as well and then gives the foot, which rules at the end, grounds of
  // the last row and last_ruled rely on.
  const auto row_top = [&](int row) { return tops[row]; };
  for (const int row : table.shaded)
    page.Box({kTableLeft, right, row_top(row + 1), row_top(row)}, {.fill = 0xDDDDDD});
  for (const int row : table.rules) page.Line({kTableLeft, row_top(row)}, {right, row_top(row)}, 0.5f);
  for (const int column : table.columns) {
    // Only inner lines may begin lower, as a frame often goes around titles that have no lines
    // between them.
    const bool is_side = column == 0 || column == count;
    page.Line({ColumnPlace(column), table.last_ruled < 0 ? foot : row_top(table.last_ruled + 1)},
              {ColumnPlace(column), row_top(is_side ? 0 : table.first_ruled)}, 0.5f);
  }
  for (int row = 0; row < std::ssize(table.rows); ++row) {
    for (int column = 0; column < std::ssize(table.rows[row]); ++column) {
      const std::string& text = table.rows[row][column];
      if (text.empty()) continue;
      // The whole text of the cell is compared, before it is split into lines.
      const bool is_wide = std::ranges::find(table.wide, text) != table.wide.end();
      // An estimate of half the width, taking 0.44 of the type size for a character. "Year ended"
      // has ten characters, so half is 19.8; above four columns the middle is at 220 and the text
      // begins at 200.2. It is close enough to look centred, but not exact.
      const float half = 0.22f * kTypeSize * static_cast<float>(text.size());
      const float x = is_wide ? (kTableLeft + right) / 2 - half : ColumnPlace(column) + 5;
      // With a pitch of 14 the first baseline lies 10 points below the top of the row and, in a
      // row of single lines, 4 above its foot.
      float y = row_top(row) - 0.5f * table.pitch - 3;
      // An empty line draws nothing but still moves y down. That is how "\n\n12.7" gets its number
      // beside the third line of a label in the same row.
      std::istringstream stream(text);
      for (std::string line; std::getline(stream, line); y -= kLineStep) {
        if (!line.empty()) page.Text(line, {.x = x, .y = y, .size = kTypeSize, .font = "Helvetica"});
      }
    }
  }
  // Gives the table neighbours that are plain text, 40 points above its top and 30 below its foot.
  // They are not among the wanted cells, so a table that swallows one of them fails the
  // comparison.
  for (const float y : {kTableTop + 40, foot - 30}) {
    page.Text("What stands above and below a table runs on from one side to the other, as this line does.",
              {.x = kTableLeft, .y = y, .size = kTypeSize, .font = "Helvetica"});
  }
}

// "row column text", with a "+" where the cell covers several columns.
std::vector<std::string> ReadCells(test::TestPage& page) {
  // Cells of several tables come in one list, and the numbers of rows and columns start again at 0
  // with each table.
  std::vector<std::string> cells;
  for (const CJXQDFLR_StructureElement* cell :
       CollectDescendants(*page.Recognize().root, StructureType::kTableCell)) {
    std::string text;
    // The pieces of a cell are put together with nothing between them, whether they come from one
    // line or from several. WantedCells drops blanks and line breaks to match this.
    for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*cell)) {
      if (!element->IsText()) continue;
      const std::string part(element->GetText().UTF8Encode());
      if (!part.starts_with("..")) text += part;  // what leads to a number is no part of the text
    }
    // Empty cells are left out on both sides of the comparison. A blank place in a table is
    // therefore seen only through the row and column numbers of the cells around it.
    if (text.empty()) continue;
    const CellSpan span = cell->GetAttr(attr::kRowColSpan);
    std::ostringstream line;
    // Writes the first row and the first column of the span. The "+" tells of more than one
    // column, but not of how many, and a span over several rows leaves no mark.
    line << span.rows.begin << " " << span.columns.begin << (span.columns.Length() > 1 ? "+ " : " ") << text;
    cells.push_back(line.str());
  }
  return cells;
}

// Goes through the rows from the top and through each row from the left, the order in which
// ReadCells is expected to list the cells. It looks at the texts and at wide only; rules, lines
// and grounds have no influence on what is wanted.
std::vector<std::string> WantedCells(const DrawnTable& table) {
  std::vector<std::string> cells;
  for (size_t row = 0; row < table.rows.size(); ++row) {
    for (size_t column = 0; column < table.rows[row].size(); ++column) {
      // Drops the dots that lead to a number, as ReadCells does. Without such dots find gives
      // npos, and substr then keeps the whole text.
      std::string text = table.rows[row][column].substr(0, table.rows[row][column].find(" .."));
      if (text.empty()) continue;
      // Must come before the blanks are erased, because the texts in wide still have theirs.
      const bool is_wide = std::ranges::find(table.wide, text) != table.wide.end();
      // "Wages\nand rent" becomes "Wagesandrent", the form in which ReadCells joins the pieces.
      std::erase_if(text, [](char c) { return c == ' ' || c == '\n'; });
      cells.push_back(std::to_string(row) + " " + std::to_string(column) + (is_wide ? "+ " : " ") + text);
    }
  }
  return cells;
}

// Builds a table too long to write out: 64 rows of 10 points fill the page from 700 down to 60,
// and the text below it still fits at 30. The lines stand at both sides and behind the labels, so
// nothing but white parts the last three columns.
DrawnTable LongList() {
  DrawnTable table{.what = "a rule below each of many rows, and one column line",
                   .rows = {},
                   .columns = {0, 1, 4},
                   .pitch = 10};
  for (int row = 0; row < 64; ++row) {
    // Runs from 1234 to 7345 and so has four digits in all rows. Row 0 reads "Item 1234", "1234",
    // "71234" and "2034".
    const std::string number = std::to_string(1234 + 97 * row);
    table.rows.push_back({"Item " + number, number, "7" + number, "20" + number.substr(2)});
    table.rules.push_back(row);
  }
  // Closes the last row at the foot; the loop has only set the rules above the rows.
  table.rules.push_back(64);
  return table;
}

// Runs one check over many kinds of tables. A new kind needs only another entry in the list,
// because the drawing and the wanted cells both come from it.
TEST(OpenTables, HaveTheCellsThatAReaderSees) {
  // Shared by the cases near the end that differ in which rows are shaded, so that nothing but the
  // grounds can change the result.
  const std::vector<std::vector<std::string>> stock = {{"Item", "Price", "Stock"},
                                                       {"Bolt", "12.5", "340"},
                                                       {"Nut", "12.7", "344"},
                                                       {"Screw", "13.1", "352"},
                                                       {"Nail", "13.3", "356"}};
  // Row and column numbers in the lists count from 0, and a rule with the number of rows lies at
  // the foot. A text that should cover several columns must be in wide, or it is drawn at the left
  // of its column and wanted without a "+". For the table with titles, their units and a grid
  // below, rules {2, 3, 4, 5, 6} and first_ruled 2 leave the first two rows without any line. The
  // fields must be named in the order in which DrawnTable declares them.
  const std::vector<DrawnTable> cases = {
      {.what = "lines that name the rows below them",
       .rows = {{"Item", "2024", "2023"},
                {"Assets", "", ""},
                {"Revenue", "12.50", "340.00"},
                {"Net profit", "12.50", "34.00"},
                {"Liabilities", "", ""},
                {"Taxes", "712.50", "140.00"}},
       .rules = {0, 1, 6}},
      {.what = "a title and a total in a frame",
       .rows = {{"Prices of all the offices", "", "", ""},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Washer", "12.9", "348", "1997"},
                {"Screw", "13.1", "352", "1996"},
                {"Rivet", "13.3", "356", "1995"},
                {"Hinge", "13.5", "360", "1994"},
                {"Hook", "13.7", "364", "1993"},
                {"Chain", "13.9", "368", "1992"},
                {"Total", "125.5", "3400", ""}},
       .rules = {0, 1, 9, 10},
       .columns = {0, 4},
       .wide = {"Prices of all the offices"}},
      {.what = "a title across a grid that has no lines between rows",
       .rows = {{"Prices of all the offices", "", "", ""},
                {"Item", "Price", "Stock", "Year"},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Washer", "12.9", "348", "1997"},
                {"Screw", "13.1", "352", "1996"},
                {"Rivet", "13.3", "356", "1995"},
                {"Total", "51.5", "1740", ""}},
       .rules = {0, 1, 2, 7, 8},
       .columns = {0, 1, 2, 3, 4},
       .wide = {"Prices of all the offices"},
       .first_ruled = 1},
      {.what = "a title in one row with those of the columns, whose lines begin below it",
       .rows = {{"Prices of all the offices", "", ""},
                {"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"}},
       .rules = {0, 2, 3, 4},
       .columns = {0, 1, 2, 3},
       .pitch = 11,
       .wide = {"Prices of all the offices"},
       .first_ruled = 1},
      {.what = "a grid without any line between rows",
       .rows = {{"Town", "Boats", "Crew"},
                {"York", "969", "795"},
                {"Bath", "1936", "2225"},
                {"Leeds", "2261", "1961"},
                {"Hull", "2627", "3536"}},
       .rules = {0, 5},
       .columns = {0, 1, 2, 3}},
      {.what = "an invoice with a single position",
       .rows = {{"Item", "Number", "Price", "Sum"}, {"Bolt, short", "4", "12.50", "50.00"}},
       .rules = {1, 2}},
      {.what = "the sums of an invoice below its last rule",
       .rows = {{"Item", "Number", "Price", "Amount"},
                {"Bolt", "4", "12.50", "50.00"},
                {"Nut", "2", "10.00", "20.00"},
                {"", "", "Net", "70.00"},
                {"", "", "Total", "84.00"}},
       .rules = {1, 3}},
      {.what = "sums between the columns, and a rule below the titles only",
       .rows = {{"Item", "Number", "Price", "Amount"},
                {"Bolt", "            4", "12.50", "50.00"},
                {"Nut", "            2", "10.00", "20.00"},
                {"Screw", "            3", "10.00", "30.00"},
                {"", "Tax", "", "20.00"},
                {"", "Sum", "", "92.00"}},
       .rules = {1}},
      {.what = "the sums of an invoice, each above a rule",
       .rows = {{"Item", "Number", "Price", "Amount"},
                {"Bolt", "4", "12.50", "50.00"},
                {"Nut", "2", "10.00", "20.00"},
                {"", "", "Net", "70.00"},
                {"", "", "Total", "84.00"}},
       .rules = {1, 2, 3, 4, 5}},
      {.what = "errors close below the numbers that they belong to",
       .rows = {{"", "(1)", "(2)"},
                {"Age", "2.706", "0.170"},
                {"", "(0.969)", "(0.190)"},
                {"Income", "2.792", "2.703"},
                {"", "(0.499)", "(0.641)"}},
       .rules = {0, 1, 5},
       .pitch = 11},
      {.what = "a line beside the labels crosses the only rule",
       .rows = {{"Town", "2021", "2022", "2023"},
                {"York", "9.62", "3.80", "4.91"},
                {"Bath", "63.8", "4.65", "63.2"},
                {"Hull", "55.4", "1.87", "75.8"}},
       .rules = {1},
       .columns = {1}},
      {.what = "titles at the left, numbers at the right",
       .rows = {{"Year", "Guests"},
                {"            2010", "          4327"},
                {"            2011", "          1629"},
                {"            2012", "          5435"}},
       .rules = {1, 4}},
      {.what = "texts that run on, and no rule but the one below the titles",
       .rows = {{"No", "Rule", "Small", "Large"},
                {"6.1", "Keep all keys\nin one safe\nplace.", "yes", "yes"},
                {"6.2", "Lock the door\nat night.", "no", "yes"},
                {"6.3", "Never leave a\nlamp burning.", "yes", "no"}},
       .rules = {1}},
      {.what = "addresses side by side",
       .rows = {{"Miller\n14 Mill Lane\nLeeds", "Carter\n2 High Street\nYork", "Baker\n7 Low Street\nHull"}},
       .rules = {0, 1},
       .columns = {0, 1, 2, 3}},
      {.what = "a unit in two lines, and rules around the body",
       .rows = {{"Town", "Cod", "Sole"},
                {"Unit", "tons", "thousand\ncrates"},
                {"York", "24.3", "580.7"},
                {"Bath", "214.8", "56.9"},
                {"Leeds", "479.6", "88.2"},
                {"Hull", "59.3", "312.8"},
                {"Total", "778.0", "1038.6"}},
       .rules = {0, 1, 2, 6, 7}},
      {.what = "titles of three lines",
       .rows = {{"Town", "Fresh\ncatch\n(tons)", "Frozen\ncatch\n(tons)", "Boats\nsold\nhere"},
                {"York", "24.3", "580.7", "12"},
                {"Bath", "214.8", "56.9", "14"},
                {"Hull", "59.3", "312.8", "16"}},
       .rules = {0, 1, 4}},
      {.what = "numbers beside the last of three lines",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolts", "12.5", "340"},
                {"Nuts first\nof all the big boxes\nhere", "\n\n12.7", "\n\n344"},
                {"Nails", "13.5", "341"},
                {"Pins in his\nown great bags or\nbox", "\n\n12.9", "\n\n348"}},
       .rules = {0, 1, 5},
       .pitch = 18},
      {.what = "a line that names a group, closer to the one above by its letters",
       .rows = {{"Item", "2024", "2023"},
                {"Revenue", "916.44", "434.81"},
                {"Taxes", "569.93", "954.63"},
                {"Wages", "794.73", "138.01"},
                {"Costs", "", ""},
                {"Rent", "710.30", "426.43"},
                {"Fuel", "950.62", "167.96"}},
       .rules = {0, 1, 7},
       .pitch = 13},
      {.what = "a rule after every second of rows close together",
       .rows = {{"Item", "Town", "Price"},
                {"Wages", "Oslo", "12.5"},
                {"Rent", "Bern", "12.7"},
                {"Paying", "Rome", "12.9"},
                {"Fuel", "Kiel", "13.1"}},
       .rules = {0, 1, 3, 5},
       .columns = {0, 1, 2, 3},
       .pitch = 12},
      {.what = "a rule after each row, whose cells all have two lines",
       .rows = {{"Item", "Town", "Price"},
                {"Wages\nand rent", "Oslo\nport", "12.5\nper day"},
                {"Fuel\nand oil", "Kiel\nport", "13.1\nper day"}},
       .rules = {0, 1, 2, 3},
       .columns = {0, 1, 2, 3},
       .pitch = 13.5f},
      {.what = "a rule after each row, and cells that go on without any room above them",
       .rows = {{"Item", "Left wing", "Right wing"},
                {"Name", "House of\nthe Ferry", "House at\nthe Mill"},
                {"Hours on\ndays without\na market", "From nine\nto twelve\nand to five",
                 "From ten\nto four, in\nsummer six"},
                {"Open", "Yes", "No"}},
       .rules = {0, 1, 2, 3, 4},
       .columns = {0, 1, 2, 3},
       .pitch = 12},
      {.what = "a rule after each row, and cells that are full of text",
       .rows = {{"Item", "Left wing", "Right wing"},
                {"Boats may come and\nleave on all days", "In all of May,\nJune and July",
                 "All the days of\neach new year"},
                {"Boats must have an\nowner and a name", "Nothing to say\nabout this one",
                 "In the book of\nthe harbour"}},
       .rules = {0, 1, 2, 3},
       .columns = {0, 1, 2, 3},
       .pitch = 12},
      {.what = "rules between groups of rows, and cells without a number",
       .rows = {{"Item", "Price", "Stock", "Year"},
                {"Bolt", "12.5", "", "1999"},
                {"Nut", "", "344", "1998"},
                {"Screw", "13.1", "352", ""},
                {"Nail", "13.3", "", "1995"},
                {"Hook", "", "360", "1994"}},
       .rules = {0, 1, 4, 6},
       .columns = {0, 1, 2, 3, 4}},
      {.what = "a rule below each row, of which one has no room left",
       .rows = {{"Item", "Price", "Stock", "Year"},
                {"Bolt", "12.5", "340", "1999"},
                {"Bolts, nuts, more hooks", "12.7 per dozen", "344 in each box", "1998 or before"},
                {"Screw", "13.1", "352", "1996"},
                {"Nail", "13.3", "356", "1995"}},
       .rules = {1, 2, 3, 4, 5}},
      {.what = "groups of rows and a total that stand apart",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Washer", "12.9", "348"},
                {"Screw", "13.1", "352"},
                {"Rivet", "13.3", "356"},
                {"Total", "64.5", "1740"}},
       .rules = {0, 1, 7},
       .apart = {4, 6}},
      {.what = "stripes of one line and of three",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nuts\nin all\nsizes", "12.7", "344"},
                {"Washer", "12.9", "348"},
                {"Screw", "13.1", "352"}},
       .shaded = {1, 3}},
      {.what = "groups of rows, each below a shaded title",
       .rows = {{"All the bolts", "", ""},
                {"Short", "12.5", "340"},
                {"Long", "12.7", "344"},
                {"All the nuts", "", ""},
                {"Short", "12.9", "348"},
                {"Long", "13.1", "352"},
                {"Wide", "13.3", "356"},
                {"Thin", "13.5", "360"},
                {"All the nails", "", ""},
                {"Short", "13.7", "364"},
                {"Long", "13.9", "368"},
                {"Wide", "14.1", "372"}},
       .shaded = {0, 3, 8},
       .wide = {"All the bolts", "All the nuts", "All the nails"}},
      {.what = "titles between the rows, in the middle",
       .rows = {{"Item", "Town", "Street", "Price"},
                {"All the men", "", "", ""},
                {"Bolt", "Oslo", "High", "12.5"},
                {"Screw", "Bern", "Low", "12.7"},
                {"Hinge", "Rome", "Mill", "12.9"},
                {"All the women", "", "", ""},
                {"Nut", "Oslo", "Long", "13.1"},
                {"Pin", "Kiel", "Park", "13.3"}},
       .rules = {0, 1, 8},
       .wide = {"All the men", "All the women"}},
      {.what = "a text in the middle that goes on",
       .rows = {{"Item", "Made of", "Price"},
                {"Bolt", "steel", "12.5"},
                {"Screw", "iron and\ntin", "12.7"},
                {"Hinge", "copper", "12.9"},
                {"Nut", "brass", "13.1"}},
       .rules = {0, 1, 5},
       .pitch = 18},
      {.what = "dots that lead to the first of several numbers",
       .rows = {{"Offence", "2024", "2023"},
                {"Robbery .......................", "1037", "2031"},
                {"Burglary ......................", "1237", "2331"},
                {"Fraud .........................", "1437", "2631"},
                {"Arson .........................", "1637", "2931"},
                {"Theft .........................", "1837", "3231"},
                {"Assault .......................", "2037", "3531"}},
       .rules = {0, 1, 7}},
      {.what = "a rule after every second row",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Washer", "12.9", "348"},
                {"Screw", "13.1", "352"}},
       .rules = {0, 1, 3, 5},
       .columns = {0, 1, 2, 3}},
      {.what = "words of all heights, and no line between two columns",
       .rows = {{"Item", "Town", "Street", "Price"},
                {"Saw", "Plug", "Élan", "Spring"},
                {"Plug", "Saw", "Spring", "Oslo"},
                {"Plug", "Oslo", "Saw", "Paying"},
                {"Screw", "Élan", "page", "Cost"}},
       .rules = {0, 1, 2, 3, 4, 5},
       .columns = {0, 1, 3, 4}},
      {.what = "titles that read like the captions of tables",
       .rows = {{"Table 4", "Table 6", "Table 8"},
                {"Size 42", "12.5", "340"},
                {"Size 44", "12.7", "344"},
                {"Size 46", "12.9", "348"}},
       .rules = {0, 1, 4}},
      {.what = "a title of several words above those of the columns",
       .rows = {{"Total results of all the little units in it", "", "", ""},
                {"Region", "North", "South", "West"},
                {"Ohio", "12.5", "340", "1999"},
                {"Utah", "12.7", "344", "1998"},
                {"Iowa", "12.9", "348", "1997"},
                {"Texas", "13.1", "352", "1996"}},
       .rules = {0, 2, 6},
       .wide = {"Total results of all the little units in it"}},
      {.what = "stripes between white titles and a white row",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Washer", "12.9", "348"},
                {"Screw", "13.1", "352"}},
       .shaded = {1, 3},
       .pitch = 15},
      {.what = "a calendar whose last week is short",
       .rows = {{"Mon", "Tue", "Wed", "Thu", "Fri"},
                {"4", "5", "6", "7", "8"},
                {"11", "12", "13", "14", "15"},
                {"18", "19", "20", "21", "22"},
                {"25", "26", "27", "28", "29"},
                {"30", "31", "", "", ""}},
       .shaded = {0, 2, 4}},
      {.what = "stripes close together, and a white last row",
       .rows = {{"Item", "Price", "Stock"},
                {"Revenue", "12.5", "340"},
                {"Net profit", "12.7", "344"},
                {"Taxes", "12.9", "348"},
                {"Wages", "13.1", "352"}},
       .shaded = {1, 3},
       .pitch = 11.25f},
      {.what = "stripes that begin with the titles",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Washer", "12.9", "348"},
                {"Screw", "13.1", "352"},
                {"Hinge", "13.3", "356"}},
       .shaded = {0, 2, 4},
       .pitch = 13.5f},
      {.what = "two columns that stand closer than a line is high",
       .rows = {{"Item", "2024"},
                {"Bolt", "1234"},
                {"Nut", "1237"},
                {"Hinge", "1240"},
                {"Washers and copper pins", "1243"}},
       .rules = {0, 1, 5}},
      {.what = "only the titles are shaded",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Washer", "12.9", "348"}},
       .shaded = {0}},
      {.what = "shaded titles and a rule at the foot",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Washer", "12.9", "348"}},
       .rules = {4},
       .shaded = {0}},
      {.what = "shaded titles, their units, and a grid that begins below them",
       .rows = {{"Item", "Weight", "Price", "Length"},
                {"", "kg", "EUR", "m"},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Washer", "12.9", "348", "1997"},
                {"Screw", "13.1", "352", "1996"}},
       .rules = {2, 3, 4, 5, 6},
       .columns = {1, 2, 3},
       .shaded = {0},
       .pitch = 15,
       .first_ruled = 2},
      {.what = "shaded titles above a grid that begins below them",
       .rows = {{"Item", "Weight", "Price"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Washer", "12.9", "348"},
                {"Screw", "13.1", "352"}},
       .rules = {1, 2, 3, 4, 5},
       .columns = {1, 2},
       .shaded = {0},
       .pitch = 17,
       .first_ruled = 1},
      {.what = "shaded titles and a shaded total around a grid of two columns",
       .rows = {{"Item", "Stock"}, {"Bolt", "340"}, {"Nut", "344"}, {"Screw", "352"}, {"Total", "1036"}},
       .rules = {1, 2, 3, 4},
       .columns = {1},
       .shaded = {0, 4},
       .pitch = 17,
       .first_ruled = 1,
       .last_ruled = 3},
      {.what = "titles above the first of the rules below each row",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Screw", "13.1", "352"}},
       .rules = {1, 2, 3, 4},
       .pitch = 22},
      {.what = "rules only between the rows",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Screw", "13.1", "352"}},
       .rules = {1, 2, 3}},
      {.what = "one rule below the titles, and one at the end",
       .rows = {{"Year ended", "", "", ""},
                {"Item", "2024", "2023", "2022"},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Screw", "13.1", "352", "1996"}},
       .rules = {2, 5},
       .wide = {"Year ended"}},
      {.what = "whole numbers, as in printed contents",
       .rows = {{"Country", "People"},
                {"Norway", "8398"},
                {"Sweden", "2973"},
                {"Finland", "5517"},
                {"Latvia", "2170"}},
       .rules = {0, 1, 2, 3, 4, 5}},
      {.what = "column lines that begin below the titles",
       .rows = {{"Item", "2024", "2023", "2022"},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Screw", "13.1", "352", "1996"}},
       .rules = {0, 1, 4},
       .columns = {1, 2, 3},
       .first_ruled = 1},
      {.what = "column lines in the head only",
       .rows = {{"Item", "2024", "2023", "2022"},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Screw", "13.1", "352", "1996"}},
       .rules = {0, 1, 4},
       .columns = {1, 2, 3},
       .last_ruled = 0},
      {.what = "a long title between the rows of a frame without column lines",
       .rows = {{"Item", "2024", "2023", "2022"},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Parts that were made in other countries", "", "", ""},
                {"Screw", "13.1", "352", "1996"},
                {"Nail", "13.3", "356", "1995"}},
       .rules = {0, 1, 2, 3, 4, 5, 6},
       .columns = {0, 4},
       .pitch = 18,
       .wide = {"Parts that were made in other countries"}},
      {.what = "column lines between titles without a rule above them",
       .rows = {{"Item", "2024", "2023", "2022"},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Screw", "13.1", "352", "1996"}},
       .rules = {1, 2, 3, 4},
       .columns = {1, 2, 3},
       .last_ruled = 0},
      {.what = "a rule below the titles only, and rows with numbers as in a list",
       .rows = {{"No", "Item", "Price", "Stock"},
                {"1", "Bolt", "12.5", "340"},
                {"2", "Nut", "12.7", "344"},
                {"3", "Screw", "13.1", "352"},
                {"4", "Nail", "13.3", "356"}},
       .rules = {1}},
      {.what = "the same word behind each number, and a rule below the titles only",
       .rows = {{"Item", "Stock"},
                {"Bolt", "34 pcs"},
                {"Nut", "57 pcs"},
                {"Screw", "12 pcs"},
                {"Nail", "98 pcs"}},
       .rules = {1}},
      {.what = "a title for the last column only",
       .rows = {{"", "", "Price"}, {"Bolt", "M8", "12.5"}, {"Nut", "M8", "12.7"}, {"Screw", "M10", "13.1"}},
       .rules = {0, 1, 4}},
      {.what = "a unit for one of the columns",
       .rows = {{"Item", "Price", "Weight", "Stock"},
                {"", "", "kg", ""},
                {"Bolt", "12.5", "340", "1999"},
                {"Nut", "12.7", "344", "1998"},
                {"Screw", "13.1", "352", "1996"}},
       .rules = {0, 1, 2, 5}},
      {.what = "a rule above the sum only",
       .rows = {{"Item", "Price", "Stock"},
                {"Bolt", "12.5", "352"},
                {"Nut", "12.7", "344"},
                {"Screw", "13.1", "340"},
                {"Total", "38.3", "1036"}},
       .rules = {4},
       .pitch = 18},
      {.what = "sentences of some lines in all columns, and room between the rows",
       .rows = {{"Old", "New"},
                {"The boats lie\nin the harbour\nall winter.", "Each farm\nsends a cart."},
                {"We save time\non all days.", "It takes some\nweeks to learn\nall of it."}},
       .rules = {0, 1, 3},
       .pitch = 18},
      {.what = "the same without any room",
       .rows = {{"Old", "New"},
                {"The boats lie\nin the harbour\nall winter.", "Each farm\nsends only\none cart."},
                {"We save time\non all days.", "It takes some\nweeks to learn\nall of it."}},
       .rules = {0, 1, 3},
       .pitch = 10.5f},
      {.what = "one shaded row among others", .rows = stock, .rules = {0, 1, 5}, .shaded = {2}},
      {.what = "shaded titles, and a shaded last row", .rows = stock, .shaded = {0, 4}},
      {.what = "stripes that begin with the second row", .rows = stock, .shaded = {2, 4}},
      {.what = "titles of two lines above stripes",
       .rows = {{"Item\nname", "Price\nin EUR", "Stock\nin May"},
                {"Bolt", "12.5", "340"},
                {"Nut", "12.7", "344"},
                {"Screw", "13.1", "352"},
                {"Nail", "13.3", "356"}},
       .shaded = {1, 3}},
      LongList(),
  };
  // Each table must give the same cells in each edition, so there is one list of wanted cells for
  // both loops.
  for (const Edition edition : kEditions) {
    for (const DrawnTable& table : cases) {
      SCOPED_TRACE(table.what);
      // A new page of A4 size for each table and edition keeps what was drawn for one case out of
      // the next.
      test::TestPage page(595, 842, edition);
      DrawOpenTable(page, table);
      // Compares number, order and text of the cells at once. A row split in two shifts the
      // numbers of all rows after it, so one wrong cut may show up as many differences; the first
      // one tells where it is.
      EXPECT_EQ(ReadCells(page), WantedCells(table));
    }
  }
}

// What stands above the rule of a page may look like titles too.
TEST(OpenTables, ColumnsOfTextBelowARuleAreNone) {
  // Three short texts stand side by side above a rule, much like the titles of three columns. The
  // lines below share their baselines across the columns as the rows of a table would, yet each
  // column is a text that reads on downwards.
  const char* const heads[] = {"The Harbour News", "May 2024", "Page 7"};
  const char* const lines[] = {"the boats came back at noon", "with more fish than in all",
                               "the weeks before, and those", "who had waited went home"};
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    page.Line({60, 700}, {480, 700}, 0.5f);
    // The columns begin at 62, 204 and 346, all under the one rule from 60 to 480.
    for (int column = 0; column < 3; ++column) {
      const float x = 62 + 142 * static_cast<float>(column);
      // The baseline lies 5 points above the rule, as close as the titles of a real table.
      page.Text(heads[column], {.x = x, .y = 705, .size = 10, .font = "Helvetica"});
      for (int line = 0; line < 4; ++line)
        page.Text(lines[line],
                  {.x = x, .y = 686 - 12 * static_cast<float>(line), .size = 10, .font = "Helvetica"});
    }
    EXPECT_THAT(ReadCells(page), testing::IsEmpty());
  }
}

// A caption may look like titles above the first rule, but the titles have rules of their own.
// An invoice says how to pay above its items.
TEST(OpenTables, BeginBelowAShadedBoxWithoutColumns) {
  // The rows of the box have a single text each, and those of the items have three, which is all
  // that parts them: the rows follow each other at the same pitch without a rule.
  const std::vector<std::vector<std::string>> box = {{"Payment"}, {"Bank of Foxbury"}, {"Account 1234"}},
                                              items = {{"Item", "Price", "Stock"},
                                                       {"Bolt", "12.5", "340"},
                                                       {"Nut", "12.7", "344"},
                                                       {"Washer", "12.9", "348"}};
  // The numbers are those after the box is put in front: row 0 is then "Payment" and row 3 the
  // titles "Item", "Price" and "Stock".
  DrawnTable drawn{.rows = items, .shaded = {0, 3}};
  // Has to be taken before the rows of the box are inserted. That way the titles of the items are
  // row 0 in the wanted cells, and no text of the box is among them.
  const std::vector<std::string> wanted = WantedCells(drawn);
  drawn.rows.insert(drawn.rows.begin(), box.begin(), box.end());
  // DrawOpenTable takes the number of columns from the first row. With "Payment" alone the grounds
  // would end at 170; with three cells they reach to 310, below all columns of the items.
  drawn.rows[0].resize(items[0].size());
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    DrawOpenTable(page, drawn);
    EXPECT_EQ(ReadCells(page), wanted);
  }
}

// The caption is in two pieces that stand over the two columns, 6 points above the first rule, so
// it has the look of a row of titles. The real titles lie between the rules at 700 and 686, and
// the table must begin with them.
TEST(OpenTables, CaptionsStayOutside) {
  const DrawnTable table = {
      .rows = {{"Item", "Price"}, {"Bolt", "12.5"}, {"Nut", "12.7"}, {"Washer", "12.9"}, {"Screw", "13.1"}},
      .rules = {0, 1, 5}};
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    DrawOpenTable(page, table);
    page.Text("Table A-1.", {.x = kTableLeft, .y = kTableTop + 6, .size = kTypeSize, .font = "Helvetica"});
    page.Text("Prices",
              {.x = ColumnPlace(1) + 15, .y = kTableTop + 6, .size = kTypeSize, .font = "Helvetica"});
    // The wanted cells come from the table alone, so a caption taken in as row 0 would fail both
    // by its texts and by the shifted row numbers.
    EXPECT_EQ(ReadCells(page), WantedCells(table));
  }
}

// Each cell has a ground of its own and there is no line, so only the white between the boxes
// shows rows and columns.
TEST(OpenTables, ShadedCellsMayStandApart) {
  const std::vector<std::vector<std::string>> rows = {
      {"Item", "Price", "Stock"}, {"Bolt", "12.5", "340"}, {"Nut", "12.7", "344"},
      {"Screw", "13.1", "352"},   {"Nail", "13.3", "356"},
  };
  for (const Edition edition : kEditions) {
    // The white is the same between columns and between rows. With 4 points the boxes begin at
    // 60.1, 140.1 and 220.1, and a row begins 20 points below the one before.
    for (const float gap : {1.0f, 2.0f, 4.0f}) {
      SCOPED_TRACE(gap);
      test::TestPage page(595, 842, edition);
      // Edges off the whole points keep the test from resting on round coordinates.
      float top = 700.8f;
      for (const std::vector<std::string>& row : rows) {
        float left = 60.1f;
        for (const std::string& text : row) {
          page.Box({left, left + 76, top - 16, top}, {.fill = 0xCCE6FF});
          page.Text(text, {.x = left + 4, .y = top - 11, .size = 10, .font = "Helvetica"});
          left += 76 + gap;
        }
        top -= 16 + gap;
      }
      // WantedCells reads only the rows here; the empty name and the empty list of rules just fill
      // the places before and after them.
      EXPECT_EQ(ReadCells(page), WantedCells({"", rows, {}}));
    }
  }
}

// Some programs fill the borders of all cells as one path, few or hundreds of them.
TEST(OpenTables, BordersMayBeOnePath) {
  constexpr float kWidth = 80, kHeight = 18, kThin = 0.5f;
  for (const Edition edition : kEditions) {
    // A cell adds four thin rectangles, so three rows give 48 of them in the path and twelve rows
    // give 192.
    for (const int count : {3, 12}) {
      SCOPED_TRACE(count);
      test::TestPage page(595, 842, edition);
      std::vector<std::vector<std::string>> rows;
      // Collects the operators of the page content: "x y width height re" adds a rectangle to the
      // current path without painting it.
      std::ostringstream borders;
      for (int row = 0; row < count; ++row) {
        rows.emplace_back();
        const float top = 700 - kHeight * static_cast<float>(row), foot = top - kHeight;
        for (int column = 0; column < 4; ++column) {
          const float left = 60 + kWidth * static_cast<float>(column);
          // The foot of a row is the top of the next, and the right side of a cell the left side
          // of its neighbour. Borders inside the table are thus in the path twice, at the same
          // place, and must still count as one line.
          for (const float y : {top, foot})
            borders << left << " " << y << " " << kWidth << " " << kThin << " re ";
          for (const float x : {left, left + kWidth})
            borders << x << " " << foot << " " << kThin << " " << kHeight << " re ";
          rows.back().push_back(std::to_string(97 * row + column) + (column == 0 ? " bolts" : ""));
          page.Text(rows.back().back(), {.x = left + 5, .y = foot + 5, .size = 9, .font = "Helvetica"});
        }
      }
      // The single "f" at the end fills all rectangles together. One for each rectangle would make
      // many small paths, which is not what this test is about.
      page.Draw(borders.str() + "f");
      EXPECT_EQ(ReadCells(page), WantedCells({"", rows, {}}));
    }
  }
}

// The wide blanks of a justified line are no columns when all other rows are text that runs on.
TEST(OpenTables, ListingsBetweenRulesAreNone) {
  // Three lines of plain text between two listings. They fill the space from the rule at 670 to
  // the one at 614 and have no gap that could part columns.
  const char* const prose[] = {"A list head is defined before its first use, and points",
                               "at the first of all nodes. In the next listing a pointer",
                               "to it is passed on, together with the size of the array."};
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    const auto write = [&](const char* text, float x, float y) {
      page.Text(text, {.x = x, .y = y, .size = 10, .font = "Helvetica"});
    };
    // The rules enclose, from the top, the first caption, its code, the prose, the second caption
    // and its code, so they look like rules between the rows of one table.
    for (const float y : {700.0f, 686.0f, 670.0f, 614.0f, 600.0f, 572.0f}) page.Line({60, y}, {310, y}, 0.5f);
    write("Listing 18", 60, 690);
    write("LIST_HEAD(counters, flow_node);", 60, 675);
    for (int i = 0; i < 3; ++i) write(prose[i], 60, 655 - 12 * static_cast<float>(i));
    write("Listing 19", 60, 604);
    // These two lines are the only ones with a second piece, which begins at 215 in both. Taken
    // alone they look like two columns, but nothing else between the rules agrees with them.
    write("counter_hash =", 60, 589);
    write("hashinit(kMaxFlows,", 215, 589);
    write("kTemporary,", 60, 577);
    write("&flow_mask);", 215, 577);
    EXPECT_THAT(ReadCells(page), testing::IsEmpty());
  }
}

// Rows of one color that touch are one ground: below titles it holds a table, below nothing a list.
TEST(OpenTables, GroundsTellWhatBelongsTogether) {
  // Describes a page of two columns by the ground of each row. The rows here are lines of text,
  // and several of them may make one row of the table.
  struct Case {
    const char* what;
    std::vector<std::vector<std::string>> rows;
    std::vector<unsigned> colors;  // 0 where the ground above goes on
    // Written out by hand, since lines that share a ground join into one cell and a note below the
    // table is left out. An empty list means that the page has no table, and it also moves the
    // second column close to the first.
    std::vector<std::string> cells;
    bool has_rules = false;  // below the rows of the body
  };
  // Stands for a row without a box. Unlike 0, which lets the ground above go on, it ends that
  // ground.
  constexpr unsigned kNoGround = 0xFFFFFF;
  // In the first case the two zeros stretch the ground of "Latin" over three lines, so its sample
  // is one cell, "1 1 Allhumanbeings...". In the cases with "These signs stand for sums of money."
  // an empty line parts the note from the table, and the note is wanted in no cell. In the last
  // case the numbers start again at "0 0 Code", because the heading between the grounds parts two
  // tables.
  const Case cases[] = {
      {"text that wraps in its cell",
       {{"Script", "Sample"},
        {"Latin", "All human beings"},
        {"", "are born free and"},
        {"", "equal in rights."}},
       {0xA6AFB4, 0xDCE5EB, 0, 0},
       {"0 0 Script", "0 1 Sample", "1 0 Latin", "1 1 Allhumanbeingsarebornfreeandequalinrights."}},
      {"an odd number of rows in two colors",
       {{"Code", "Sign"}, {"U+20A8", "Rs"}, {"U+20AC", "E"}, {"U+20B9", "R"}},
       {0xA6AFB4, 0xDCE5EB, 0xEDF2F5, 0xDCE5EB},
       {"0 0 Code", "0 1 Sign", "1 0 U+20A8", "1 1 Rs", "2 0 U+20AC", "2 1 E", "3 0 U+20B9", "3 1 R"}},
      {"a list whose lines were shaded one by one",
       {{"-", "Planning"},
        {"-", "Talking"},
        {"-", "Knowledge of the budget"},
        {"-", "Building"},
        {"-", "Data"}},
       {0xDACDED, 0xDACDED, 0xDACDED, 0xDACDED, 0xDACDED},
       {}},
      {"two rows below the titles, the first one shaded",
       {{"Code", "Sign"},
        {"U+20A8", "Rs"},
        {"U+20AC", "E"},
        {"", ""},
        {"These signs stand for sums of money.", ""}},
       {0x333333, 0xEBEBEB, kNoGround, kNoGround, kNoGround},
       {"0 0 Code", "0 1 Sign", "1 0 U+20A8", "1 1 Rs", "2 0 U+20AC", "2 1 E"}},
      {"the same with a rule below each of them",
       {{"Code", "Sign"},
        {"U+20A8", "Rs"},
        {"U+20AC", "E"},
        {"", ""},
        {"These signs stand for sums of money.", ""}},
       {0x333333, 0xEBEBEB, kNoGround, kNoGround, kNoGround},
       {"0 0 Code", "0 1 Sign", "1 0 U+20A8", "1 1 Rs", "2 0 U+20AC", "2 1 E"},
       true},
      {"striped tables with a heading between them",
       {{"Code", "Sign"},
        {"U+20A8", "Rs"},
        {"U+20AC", "E"},
        {"U+20B9", "R"},
        {"Countries", ""},
        {"Code", "Land"},
        {"NO", "Norway"},
        {"SE", "Sweden"},
        {"FI", "Finland"}},
       {0x333333, 0xEBEBEB, kNoGround, 0xEBEBEB, kNoGround, 0x333333, 0xEBEBEB, kNoGround, 0xEBEBEB},
       {"0 0 Code", "0 1 Sign", "1 0 U+20A8", "1 1 Rs", "2 0 U+20AC", "2 1 E", "3 0 U+20B9", "3 1 R",
        "0 0 Code", "0 1 Land", "1 0 NO", "1 1 Norway", "2 0 SE", "2 1 Sweden", "3 0 FI", "3 1 Finland"}},
  };
  constexpr float kRow = 18;
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestPage page(595, 842, edition);
      float top = 700;
      for (size_t row = 0; row < c.rows.size(); ++row, top -= kRow) {
        // Finds the first row below that does not carry this ground on. For "Latin" in row 1, with
        // zeros in rows 2 and 3, end becomes 4 and the box is 3 * 18 = 54 points high.
        size_t end = row + 1;
        while (end < c.rows.size() && c.colors[end] == 0) ++end;
        const float foot = top - kRow * static_cast<float>(end - row);
        // Rows marked 0 draw nothing themselves, as the box of the row above already lies below
        // them.
        if (c.colors[row] != 0 && c.colors[row] != kNoGround)
          page.Box({60, 400, foot, top}, {.fill = c.colors[row]});
        // Leaves out the titles, the empty line and the note, as the last two have no second text.
        // In the one case with rules they lie below rows 1 and 2.
        if (c.has_rules && row > 0 && !c.rows[row][1].empty()) page.Line({60, foot}, {400, foot}, 0.5f);
        for (size_t column = 0; column < 2; ++column) {
          // In a list the text begins 18 points behind its dash, as it does behind a bullet. In a
          // table the second column stands well apart, at 200.
          const float x = column == 0 ? 66 : c.cells.empty() ? 84 : 200;
          if (!c.rows[row][column].empty())
            page.Text(c.rows[row][column], {.x = x, .y = top - 12, .size = 10, .font = "Helvetica"});
        }
      }
      EXPECT_EQ(ReadCells(page), c.cells);
    }
  }
}

// Both lines of titles lie between the first two rules, with no rule between them, so they are one
// row with two lines in each cell. The body has four rows without any line in between.
TEST(OpenTables, TitlesInTwoLanguagesAreOneRow) {
  const std::u16string_view chinese[] = {u"\u540D\u79F0", u"\u6570\u91CF", u"\u4EF7\u683C"};
  const char* const english[] = {"Name", "Stock", "Price"};
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    // The titles stand at 689 and 677, between 700 and 672. The four rows at 662, 648, 634 and 620
    // lie above the last rule.
    for (const float y : {700.0f, 672.0f, 616.0f}) page.Line({60, y}, {310, y}, 0.5f);
    for (int column = 0; column < 3; ++column) {
      const float x = 65 + 90 * static_cast<float>(column);
      page.Ideographs(chinese[column], {.x = x, .y = 689, .size = 9});
      page.Text(english[column], {.x = x, .y = 677, .size = 9, .font = "Helvetica"});
      for (const float y : {662.0f, 648.0f, 634.0f, 620.0f})
        page.Text(column == 0 ? "Bolt" : "1234", {.x = x, .y = y, .size = 9, .font = "Helvetica"});
    }
    const std::vector<std::string> cells = ReadCells(page);
    // Three titles and four rows of three cells. The ASSERT stops the test here if the number
    // differs, so the fixed places read below exist.
    ASSERT_EQ(cells.size(), 15u);
    EXPECT_EQ(cells[0], "0 0 \u540D\u79F0Name");
    // The last cell proves the count of rows: had the two languages become two rows, it would be
    // in row 5.
    EXPECT_EQ(cells[14], "4 2 1234");
  }
}

// The character for "one" is no rule, and units below the titles go for their own columns only.
TEST(OpenTables, HaveChineseTitlesWithoutAnyLine) {
  // The second row holds the unit of each number column and nothing for the labels. It is a row of
  // its own here, unlike a title that runs on into a second line.
  const std::u16string_view head[][4] = {{u"项目", u"二零一九年", u"二零二零年", u"二零二一年"},
                                         {u"", u"（千元）", u"（千元）", u"（千元）"}};
  // Nothing is drawn but text, so the place of the table comes from a detection that is given to
  // the page. Its numbers are left, right, bottom and top, and it covers the baselines from 700
  // down to 616.
  ListedDetections service(
      {{.rect = {55, 430, 612, 712}, .confidence = 1, .label = CJXQDFLR_DetectedBox::kTable}});
  // The page only gets pointers to the models, and these point to the service. Both are declared
  // before the page and therefore live longer than it does.
  const ModelModules models{.detection = &service};
  test::TestPage page(595, 842);
  page.options.models = &models;
  for (int column = 0; column < 4; ++column) {
    const float x = 60 + 90 * static_cast<float>(column);
    page.Ideographs(head[0][column], {.x = x, .y = 700, .size = 9});
    if (column > 0) page.Ideographs(head[1][column], {.x = x, .y = 686, .size = 9});
    for (int row = 2; row < 7; ++row) {
      page.Text(column == 0 ? "Bolt" : "1234",
                {.x = x, .y = 700 - 14 * static_cast<float>(row), .size = 9, .font = "Helvetica"});
    }
  }
  const std::vector<std::string> cells = ReadCells(page);
  // Four titles, three units and five rows of four cells: 4 + 3 + 20 = 27.
  ASSERT_EQ(cells.size(), 27u);
  EXPECT_EQ(cells[1], "0 1 二零一九年");
  // The units have nothing above the labels, so the fifth cell of the list is already the one in
  // column 1.
  EXPECT_EQ(cells[4], "1 1 （千元）");
}

// No title stands over the labels, so the body tells the columns.
TEST(OpenTables, HaveTitlesOverTheirColumnsWithoutAnyLine) {
  // Covers the titles and the five rows below them. As no line or ground is drawn, this detection
  // is the only sign of a table besides the text itself.
  ListedDetections service(
      {{.rect = {58, 382, 604, 711}, .confidence = 1, .label = CJXQDFLR_DetectedBox::kTable}});
  const ModelModules models{.detection = &service};
  test::TestPage page(595, 842);
  page.options.models = &models;
  const auto write = [&](std::string_view text, float x, float y) {
    page.Text(text, {.x = x, .y = y, .size = 10, .font = "Helvetica"});
  };
  for (const float x : {240.0f, 330.0f}) {
    write("Year ended", x, 700);
    // The year stands 28 points further right than the words above it and belongs to the same
    // title. The numbers are set in by 34, so neither line of the title begins where its column of
    // numbers does.
    write(x < 300 ? "2018" : "2019", x + 28, 688);
    for (int row = 0; row < 5; ++row) write("310", x + 34, 672 - 16 * static_cast<float>(row));
  }
  for (int row = 0; row < 5; ++row) write("Bolts", 60, 672 - 16 * static_cast<float>(row));
  const std::vector<std::string> cells = ReadCells(page);
  // Two titles and five rows of three cells give 17. A title row cut in two would give 19.
  ASSERT_EQ(cells.size(), 17u);
  // The place above the labels is empty and not listed, so the first title must already be in
  // column 1. Column 0 here would mean that the labels had been lost as a column.
  EXPECT_EQ(cells[0], "0 1 Yearended2018");
  EXPECT_EQ(cells[1], "0 2 Yearended2019");
}

// Checks what the caller hears while a page is processed, not the cells. The table has neither
// lines nor grounds, and its texts are words, so no numbers help to find it.
TEST(OpenTables, TheCallerIsToldOfOneThatWasDetected) {
  // Keeps the flags of the latest report; 0 means that none came.
  struct : IJXQDFLR_CallBack {
    void ReportEventFlags(int flags) override { reported = flags; }
    int reported = 0;
  } callback;
  // Reaches from 712 down to 632, around the baselines of the five rows but clear of the lines of
  // text at 740 and 600 that DrawOpenTable adds.
  ListedDetections service(
      {{.rect = {55, 430, 632, 712}, .confidence = 1, .label = CJXQDFLR_DetectedBox::kTable}});
  const ModelModules models{.detection = &service};
  test::TestPage page(595, 842);
  page.options.models = &models;
  DrawOpenTable(page, {.rows = {{"Town", "Boats", "Crew"},
                                {"York", "good", "few"},
                                {"Hull", "bad", "many"},
                                {"Bath", "good", "many"},
                                {"Leeds", "none", "few"}}});
  // Runs the job by hand instead of through Recognize, because the callback is handed to Continue.
  // Start takes none, so a report can come only while the job is being continued.
  const auto job = CreatePageContext();
  Status status = job->Start(&page.page(), &page.options);
  while (status == kToBeContinued) status = job->Continue(&callback);
  // Compares the whole value, so another flag beside this one would fail the test as well.
  EXPECT_EQ(callback.reported, event_flag::kBorderlessTable);
}

// The first column holds a question and its explanation, and the other three are empty boxes to be
// filled in. With nothing beside the text, only the rules tell that its lines belong together.
TEST(OpenTables, AQuestionBesideEmptyBoxesIsOneRow) {
  constexpr float kFirst = 60, kLast = 555, kStep = 11.5f;
  // Each question takes its first lines from here, so a question may have at most five.
  const std::vector<std::string> text{
      "The boat must have a number as given", "in the notes of the harbour office unless",
      "it was built in this year or you ask for", "a place for the summer only, and not",
      "for the whole year with the winter."};
  test::TestPage page(595, 842);
  std::vector<std::string> wanted;
  float y = 690;
  page.Line({kFirst, y}, {kLast, y}, 1);
  // The numbers are the lines below each question. A row is 19 + 11.5 * lines high, so 42, 76.5,
  // 42 and 65 points.
  for (int row = 0; const int lines : {2, 5, 2, 4}) {
    std::string question = std::to_string(row + 1) + "  Question";
    // The question begins at 60 in bold, while the lines below it are set in to 74. Neither the
    // change of font nor the indent may split the cell.
    page.Text(question, {.x = kFirst, .y = y - 13, .size = 9.5f, .font = "Helvetica-Bold"});
    for (int i = 0; i < lines; ++i) {
      page.Text(text[i],
                {.x = 74, .y = y - 13 - kStep * static_cast<float>(i + 1), .size = 9, .font = "Helvetica"});
      question += text[i];
    }
    std::erase(question, ' ');
    // There is one cell for each row, always in column 0, since the empty boxes are not listed.
    // The first one reads "0 0 1QuestionTheboatmusthave..." and so on.
    wanted.push_back(std::to_string(row++) + " 0 " + question);
    y -= 19 + kStep * static_cast<float>(lines);
    page.Line({kFirst, y}, {kLast, y}, 0.6f);
  }
  // Drawn last because y has only now reached the foot of the last row.
  for (const float x : {240.0f, 345.0f, 450.0f}) page.Line({x, 690}, {x, y}, 0.6f);
  EXPECT_EQ(ReadCells(page), wanted);
}

// A rule stands above each total, under the numbers only.
TEST(OpenTables, HaveARowForEachLineOfNumbersInAFrame) {
  // The blanks before a name are a sign to the drawing below to set it in; they are not drawn.
  // Many places are empty, and "Metal" and "Wood" stand alone in their rows, so a row cannot be
  // known by being full.
  const std::vector<std::vector<std::string>> rows{
      {"Item", "Price", "Stock", "Year"}, {"Metal", "", "", ""},         {"  Bolt", "12.5", "", "1999"},
      {"  Nut", "12.9", "344", "1998"},   {"  Total", "25.4", "", ""},   {"Wood", "", "", ""},
      {"  Plank", "13.3", "350", "1995"}, {"  Pole", "", "360", "1994"}, {"  Total", "13.3", "", ""}};
  const std::vector<float> columns{60, 200, 300, 400, 500};
  test::TestPage page(595, 842);
  std::vector<std::string> wanted;
  float y = 700;
  // The column lines run through all nine rows, from 700 down to 700 - 9 * 13 = 583.
  for (const float x : columns) page.Line({x, y}, {x, y - 13 * static_cast<float>(rows.size())}, 0.5f);
  for (int row = 0; row < std::ssize(rows); ++row, y -= 13) {
    if (row < 2) page.Line({60, y}, {500, y}, 0.5f);
    // Begins at 200 and so leaves the labels open. Between such rules lie several rows, and the
    // lines of numbers have to part them.
    if (rows[row][0] == "  Total") page.Line({200, y}, {500, y}, 0.5f);
    for (int column = 0; column < 4; ++column) {
      std::string text = rows[row][column];
      if (text.empty()) continue;
      // Has to be asked before the blanks are erased, as they are what marks the indent.
      const float indent = text.starts_with(' ') ? 12 : 4;
      std::erase(text, ' ');
      page.Text(text, {.x = columns[column] + indent, .y = y - 10, .size = 9, .font = "Helvetica"});
      wanted.push_back(std::to_string(row) + " " + std::to_string(column) + " " + text);
    }
  }
  page.Line({60, y}, {500, y}, 0.5f);
  EXPECT_EQ(ReadCells(page), wanted);
}

// A program in two columns, in which some lines begin close to their numbers.
TEST(OpenTables, KeepTheNumbersOfLinesApart) {
  test::TestPage page(595, 842);
  const auto type = [&](std::string_view text, float x, float y) {
    page.Text(text, {.x = x, .y = y, .size = 8, .font = "Times-Roman"});
  };
  // The title stands alone between the rules at 716 and 702 and is wanted as a cell over several
  // columns. The program below it has four: number and text, twice.
  std::vector<std::string> wanted{"0 0+ Algorithm1:Tree"};
  type("Algorithm 1: Tree", 58, 706);
  for (const float y : {716, 702, 622}) page.Line({50, y}, {545, y}, 1);
  for (int row = 1; row <= 8; ++row) {
    // The eight rows run from 690.5 down to 624, just above the last rule at 622.
    const float y = 700 - 9.5f * static_cast<float>(row);
    // Holds for rows 4 and 8, where the text begins 11.7 points after the start of the number
    // instead of 28. Two digits of this font at size 8 are 8 points wide, which leaves a gap of
    // only 3.7.
    const bool is_head = row % 4 == 0;
    for (int half = 0; half < 2; ++half) {
      // The left half counts 11 to 18 and the right one 31 to 38, so a number that lands in the
      // wrong half is easy to see.
      const std::string number = std::to_string(10 + 20 * half + row), cell = std::to_string(row) + " ";
      const float left = half == 0 ? 62 : 321;
      type(number, left, y);
      type(is_head ? "upon event do" : "call push (m, id)", left + (is_head ? 11.7f : 28), y);
      // The left half fills columns 0 and 1 and the right half columns 2 and 3. The order of the
      // list is by row, with both halves in each.
      wanted.push_back(cell + std::to_string(2 * half) + " " + number);
      wanted.push_back(cell + std::to_string(2 * half + 1) + (is_head ? " uponeventdo" : " callpush(m,id)"));
    }
  }
  EXPECT_EQ(ReadCells(page), wanted);
}

// Rules lie between the rows, and no line parts the two columns. The row "View" is much higher
// than the others and has a picture in its second column, which must neither end the table nor
// split the row.
TEST(OpenTables, GoOnThroughARowWithAPicture) {
  test::TestPage page(595, 842);
  const auto type = [&](std::string_view text, float x, float y) {
    page.Text(text, {.x = x, .y = y, .size = 10, .font = "Helvetica"});
  };
  float y = 700;
  std::vector<std::string> wanted;
  page.Line({60, y}, {500, y}, 0.5f);
  for (int row = 0;
       const std::string_view label : {"Name", "Type", "Speed", "View", "Window", "Data", "End"}) {
    // Drawn before y is moved for the picture, so the label stays at the top of its row, beside
    // the picture and not beside the text below it.
    type(label, 65, y - 13);
    wanted.push_back(std::to_string(row) + " 0 " + std::string(label));
    if (label == "View") {
      // The picture ends 120 points below the rule above. Moving y down by 118 puts the text at
      // 131, under the picture, and makes the row 118 + 19 = 137 points high.
      page.Image({220, 420, y - 120, y - 6});
      y -= 118;
    }
    type("what the label says", 220, y - 13);
    wanted.push_back(std::to_string(row++) + " 1 whatthelabelsays");
    y -= 19;
    page.Line({60, y}, {500, y}, 0.5f);
  }
  EXPECT_EQ(ReadCells(page), wanted);
}

// Neither rule, ground nor detection is given. The first column counts 1, 2, 3, and a text between
// the numbers reaches from there over the next column.
TEST(OpenTables, OfNumbersNeedNoLine) {
  const DrawnTable table{.rows = {{"No", "Item", "Stock"},
                                  {"1", "Bolt", "34 pcs"},
                                  {"The largest boxes in the north", "", ""},
                                  {"2", "Nut", "57 pcs"},
                                  {"3", "Screw", "12 pcs"}}};
  test::TestPage page(595, 842);
  DrawOpenTable(page, table);
  std::vector<std::string> wanted = WantedCells(table);
  // Rows 0 and 1 have three cells each, so this is the one of row 2, and "2 0 The..." becomes "2
  // 0+ The...". The text is not put in wide instead, because DrawOpenTable would then centre it
  // and not begin it at the left.
  wanted[6].insert(3, "+");  // it reaches over the next column
  EXPECT_EQ(ReadCells(page), wanted);
}

// The frame is painted row by row, as pictures. It must not join the shaded rows, as no rule parts the head
// from the others.
TEST(OpenTables, AThickFrameLeavesShadedRowsApart) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    const std::vector<std::string> titles = {"Question", "never", "once", "often"};
    std::vector<std::string> wanted;
    // Six edges for five rows. The head is 44 points high and the other rows 22.
    constexpr std::array kTops{700.0f, 656.0f, 634.0f, 612.0f, 590.0f, 568.0f};
    constexpr std::array kColumns{100.0f, 320.0f, 390.0f, 460.0f, 530.0f};
    // The frame has the same grey as the ground of the head, and it touches the grounds on all
    // sides. This piece is the top; the sides follow row by row, and the foot comes after the
    // loop.
    page.Image({94, 536, 700, 704}, 0x999999);
    for (int row = 0; row < 5; ++row) {
      const float top = kTops[row], bottom = kTops[row + 1];
      for (const float side : {94.0f, 530.0f}) page.Image({side, side + 6, bottom, top}, 0x999999);
      for (int column = 0; column < 4; ++column) {
        // Grounds lie below rows 0, 2 and 4, one box for each cell. The rows between them are
        // white, and only the frame at the sides links one shaded row to the next.
        if (row % 2 == 0) {
          page.Box({kColumns[column], kColumns[column + 1], bottom, top},
                   {.fill = row == 0 ? 0x999999u : 0xE5E5E5u});
        }
        const std::string text = row == 0 ? titles[column] : std::to_string(10 * row + column);
        page.Text(text, {.x = kColumns[column] + 8, .y = bottom + 7, .size = 10, .font = "Helvetica"});
        wanted.push_back(std::to_string(row) + " " + std::to_string(column) + " " + text);
      }
      // Rules begin above row 2. Between the head and row 1 there is only the change from grey to
      // white.
      if (row > 1) page.Line({100, top}, {530, top}, 0.4f);
    }
    page.Image({94, 536, 564, 568}, 0x999999);
    for (int column = 1; column < 4; ++column)
      page.Line({kColumns[column], 568}, {kColumns[column], 700}, 0.4f);
    EXPECT_EQ(ReadCells(page), wanted);
  }
}

// The first amount and the sum have a sign at the left side of their column, and rules leave out the labels.
TEST(OpenTables, StatementsHaveRulesInTheirColumns) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    // The first title is empty, so the labels form a column that nothing names.
    const std::vector<std::vector<std::string>> rows = {
        {"", "2024", "2023"},           {"Salaries", "461,562", "573,517"}, {"Rent", "35,301", "34,900"},
        {"Travel", "18,512", "16,170"}, {"Postage", "28,152", "27,604"},    {"Total", "543,527", "652,191"}};
    std::vector<std::string> wanted;
    for (int row = 0; row < 6; ++row) {
      const float y = 700 - 14 * static_cast<float>(row);
      for (int column = 0; column < 3; ++column) {
        const std::string& text = rows[row][column];
        if (text.empty()) continue;
        // The first amounts and the totals have the sign, 28 points to the left of the number.
        // This is a wide gap within a cell, and the sign must not become a column of its own.
        const bool has_sign = column > 0 && (row == 1 || row == 5);
        const float x = column == 0 ? 80 : 200 + 100 * static_cast<float>(column);
        if (has_sign) page.Text("$", {.x = x - 28, .y = y, .size = 10, .font = "Helvetica"});
        page.Text(text, {.x = x, .y = y, .size = 10, .font = "Helvetica"});
        // The sign and its amount are one cell, so the wanted text is "$461,562".
        wanted.push_back(std::to_string(row) + " " + std::to_string(column) + (has_sign ? " $" : " ") + text);
        // One short rule for each number column, below the titles and above the totals. They reach
        // from 270 to 345 and from 370 to 445, so 25 points stay white between them, and the
        // labels have no rule at all.
        if (column > 0 && (row == 0 || row == 4)) page.Line({x - 30, y - 3}, {x + 45, y - 3}, 0.5f);
      }
    }
    // The only rule over the full width lies 3 points below the baseline of the totals.
    page.Line({80, 627}, {445, 627}, 0.5f);
    EXPECT_EQ(ReadCells(page), wanted);
  }
}

// Used by the tests from here on for text of one size; x is its left end and y its baseline. The
// color matters only on dark grounds.
void Write(test::TestPage& page, std::string_view text, float x, float y, uint32_t color = 0) {
  page.Text(text, {.x = x, .y = y, .size = 9, .font = "Helvetica", .color = color});
}

// Spreadsheets shade cell by cell, and leave out the lines between shaded cells. A merged cell is shaded in
// pieces, too.
TEST(OpenTables, HaveColumnsBetweenShadedCells) {
  for (const Edition edition : kEditions) {
    for (const bool is_merged : {false, true}) {
      test::TestPage page(595, 842, edition);
      // Row 2, from 668 to 652, is black and made of two boxes that meet at 200. Both are there in
      // the merged case as well, so the boxes alone do not tell whether there are one or two
      // cells.
      for (const CJXQDFLR_FloatRange& cell : {CJXQDFLR_FloatRange{60, 200}, {200, 280}})
        page.Box({cell.lo, cell.hi, 652, 668}, {.fill = 0x000000});
      for (const float y : {700, 684, 668, 652, 636}) page.Line({60, y}, {280, y}, 0.5f);
      for (const float x : {60, 280}) page.Line({x, 636}, {x, 700}, 0.5f);
      // The column line stops at 668 and goes on at 652. Inside the shaded row, only the edge
      // between the boxes marks the column.
      page.Line({200, 668}, {200, 700}, 0.5f);
      page.Line({200, 636}, {200, 652}, 0.5f);
      for (const float y : {689, 673, 641}) {
        Write(page, "Bolt", 64, y);
        Write(page, "340", 240, y);
      }
      // The long text runs across 200 and thus shows that the two boxes are one cell. "Sum" ends
      // before it, and a number follows in the second column.
      Write(page, is_merged ? "The sum of all rows that stand above" : "Sum", 64, 657, 0xFFFFFF);
      if (!is_merged) Write(page, "680", 240, 657, 0xFFFFFF);
      const std::vector<std::string> cells = ReadCells(page);
      // Four rows of two cells, or one less when the shaded row is merged.
      ASSERT_EQ(cells.size(), is_merged ? 7u : 8u);
      // Rows 0 and 1 fill the first four places, so this is the first cell of the shaded row.
      EXPECT_EQ(cells[4], is_merged ? "2 0+ Thesumofallrowsthatstandabove" : "2 0 Sum");
    }
  }
}

// A grid of two rows and three columns stands above a box that goes on under its last column only.
// The labels of the totals lie outside of all lines, to the left of that box.
TEST(OpenTables, HaveLabelsBesideBoxedTotals) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    for (const float y : {700, 684, 668}) page.Line({60, y}, {360, y}, 0.5f);
    // The rules of the totals go from 280 to 360, while the three above them have the full width
    // from 60.
    for (const float y : {652, 636, 620}) page.Line({280, y}, {360, y}, 0.5f);
    for (const float x : {60, 200}) page.Line({x, 668}, {x, 700}, 0.5f);
    for (const float x : {280, 360}) page.Line({x, 620}, {x, 700}, 0.5f);
    for (const float y : {689, 673}) {
      Write(page, "Bolt", 64, y);
      Write(page, "4", 240, y);
      Write(page, "12.50", 330, y);
    }
    // At 260 the labels lie under the second column, close to the box, and no line parts them from
    // the empty space below the first column.
    for (float y = 657; const std::string_view label : {"Net", "Tax", "Sum"}) {
      Write(page, label, 260, y);
      Write(page, "50.00", 330, y);
      y -= 16;
    }
    // A label therefore has one cell over columns 0 and 1, written "0+", and the total stays in
    // column 2 below the prices.
    EXPECT_THAT(ReadCells(page), testing::ElementsAre("0 0 Bolt", "0 1 4", "0 2 12.50", "1 0 Bolt", "1 1 4",
                                                      "1 2 12.50", "2 0+ Net", "2 2 50.00", "3 0+ Tax",
                                                      "3 2 50.00", "4 0+ Sum", "4 2 50.00"));
  }
}

// "7  HARBOUR" names the rows below it, which have more columns.
TEST(OpenTables, GoOnBelowNumberedTitlesOfGroups) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    // Filled while drawing. The rows are counted through all groups, which is how the test demands
    // one table instead of four.
    std::vector<std::string> wanted;
    float y = 700;
    int place = 0;
    for (const int rows : {1, 2, 6, 2}) {
      page.Box({60, 400, y - 16, y}, {.fill = 0xFFEEDD});
      // Row 0 is the shaded title, so a group of six has seven rows. In all there are 4 titles and
      // 11 rows below them.
      for (int row = 0; row <= rows; ++row, y -= 16) {
        std::vector<std::string> cells = {"Fri", "19:00", "Singers"};
        // The number and the name stand where the first two columns of the rows below do, so a
        // title looks like a row with its last cell empty.
        if (row == 0) cells = {std::to_string(rows), "HARBOUR"};
        for (size_t column = 0; column < cells.size(); ++column) {
          Write(page, cells[column], 66 + 50 * static_cast<float>(column), y - 11);
          wanted.push_back(std::to_string(place) + " " + std::to_string(column) + " " + cells[column]);
        }
        // There are rules below the rows of a group but none below its title, where the end of the
        // ground has to do.
        if (row > 0) page.Line({60, y - 16}, {400, y - 16}, 0.5f);
        ++place;
      }
    }
    EXPECT_EQ(ReadCells(page), wanted);
  }
}

// Only the titles of groups have rules around them.
TEST(OpenTables, HaveColumnsBetweenTitlesOfGroups) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    std::vector<std::string> wanted;
    float y = 700;
    for (int row = 0; row < 9; ++row, y -= 16) {
      const std::string place = std::to_string(row);
      // Rows 0, 3 and 6 are titles. The two rows below each have no rule between them, so the
      // white between "Boat" and "12.5" is all that shows two columns.
      if (row % 3 == 0) {
        for (const float edge : {y, y - 16}) page.Line({60, edge}, {280, edge}, 0.5f);
        Write(page, "Harbour data", 140, y - 11);
        wanted.push_back(place + " 0 Harbourdata");
      } else {
        Write(page, "Boat", 150, y - 11);
        Write(page, "12.5", 250, y - 11);
        wanted.insert(wanted.end(), {place + " 0 Boat", place + " 1 12.5"});
      }
    }
    // After the loop y is 700 - 9 * 16 = 556, the foot from which the side lines go up.
    page.Line({60, y}, {280, y}, 0.5f);
    for (const float x : {60, 280}) page.Line({x, y}, {x, 700}, 0.5f);
    std::vector<std::string> cells = ReadCells(page);
    for (std::string& cell : cells)
      std::erase(cell, '+');  // a title may lie across both columns, or above one
    EXPECT_EQ(cells, wanted);
  }
}

// The titles reach over the columns, or a group has a single row. The last one may begin with a unit.
TEST(OpenTables, GoOnBelowShadedTitlesOfGroups) {
  const struct {
    // Distances from x = 66, where the text of the first column begins. The columns differ in
    // width, down to 30 points in the first case, which the long title there has to cross.
    std::vector<float> columns;
    // The end of the shaded ground, counted from the same place.
    float right;
    std::string_view title;
    // The number of rows below each title. With {1, 1, 1, 1, 1} titles and rows simply take turns,
    // so no group has two rows that could confirm its columns.
    std::vector<int> groups;
    bool has_unit;
  } cases[] = {
      {{0, 36, 66}, 94, "Workshops,houses", {1, 4, 3}, false},
      {{0, 46, 84, 134, 188}, 225, "Forests", {1, 1, 1, 1, 1}, false},
      {{0, 86, 134}, 225, "Forests", {2, 4}, true},
  };
  for (const auto& c : cases) {
    for (const Edition edition : kEditions) {
      test::TestPage page(595, 842, edition);
      std::vector<std::string> wanted;
      float y = 700;
      int place = 0;
      // Draws a text and notes its wanted cell in one step. It uses y and place as they are at the
      // call, so both have to be moved together, and before the first cell of a row is written.
      const auto write = [&](std::string_view text, size_t column, std::string_view span = "") {
        Write(page, text, 66 + c.columns[column], y - 10);
        wanted.push_back(std::to_string(place) + " " + std::to_string(column) + std::string(span) + " " +
                         std::string(text));
      };
      for (const int rows : c.groups) {
        page.Box({60, 66 + c.right, y - 14, y}, {.fill = 0xDDDDDD});
        // The "+" is wanted even where the title is short, since its ground covers the whole row
        // and nothing else stands in it.
        write(c.title, 0, "+");
        if (c.has_unit && &rows == &c.groups.back()) {
          y -= 14;
          ++place;
          write("(tonnes)", 0);
        }
        for (int row = 0; row < rows; ++row) {
          y -= 14;
          ++place;
          // Column 0 gets the name, odd columns "9014" and even ones "3455". The title has used
          // the current row, so y and place move on before these cells are written, and once more
          // behind the group.
          for (size_t column = 0; column < c.columns.size(); ++column)
            write(column == 0 ? "Timber" : column % 2 == 1 ? "9014" : "3455", column);
        }
        y -= 14;
        ++place;
      }
      EXPECT_EQ(ReadCells(page), wanted) << c.title;
    }
  }
}

// The shaded title and the note belong to the table below, whose head leaves out the names of the rows.
TEST(OpenTables, EndAboveTheNoteOfTheNextTable) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    float y = 700;
    // Puts the texts at steps of 70 points and then moves down by one row. The rows of both tables
    // thus follow each other at 14 points, without any white where the second table begins.
    const auto write = [&](const std::vector<std::string>& cells) {
      for (size_t i = 0; i < cells.size(); ++i)
        Write(page, cells[i], 66 + 70 * static_cast<float>(i), y - 10);
      y -= 14;
    };
    for (const std::string title : {"Books lent", "Before the move"}) {
      page.Box({60, 340, y - 14, y}, {.fill = 0xDDDDDD});
      write({title});
      if (title != "Books lent") write({"(old rooms)"});
      write({"", "2021", "2022", "2023"});
      for (const std::string row : {"Novels", "Travel", "Cooking"}) write({row, "649", "273", "771"});
    }
    // Only the note is looked at: no cell may contain it, whether alone or joined to another text.
    // How the other rows are cut into cells is left open here.
    for (const std::string& cell : ReadCells(page)) EXPECT_EQ(cell.find("(oldrooms)"), cell.npos) << cell;
  }
}

// The label and the text of an item are no columns.
TEST(OpenTables, BeginBelowAListCloseAboveTheirShadedRows) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    std::vector<std::string> wanted;
    for (int item = 0; item < 2; ++item) {
      // The items stand at 716 and 704, the second one only 4 points above the first ground. Their
      // number and text begin at 72 and 90, both above the first column of the table.
      const float y = 716 - 12 * static_cast<float>(item);
      Write(page, std::to_string(item + 1) + ".", 72, y);
      Write(page, "Warm coats", 90, y);
    }
    for (int row = 0; row < 3; ++row) {
      const float top = 700 - 15 * static_cast<float>(row);
      // The rows are 15 points apart and their grounds 14.5 high, which leaves a thin white line
      // between them. The first one is darker than the other two, as a row of titles would be.
      page.Box({60, 510, top - 14.5f, top}, {.fill = row == 0 ? 0x4472C4u : 0xD9E2F3u});
      for (int column = 0; column < 3; ++column) {
        Write(page, "Lark", 66 + 150 * static_cast<float>(column), top - 10);
        // Row 0 is the first shaded row, so an item taken into the table would shift all the
        // numbers.
        wanted.push_back(std::to_string(row) + " " + std::to_string(column) + " Lark");
      }
    }
    EXPECT_EQ(ReadCells(page), wanted);
  }
}

// Each year stands over two columns, as its rule shows, or the column lines between the years.
TEST(OpenTables, HaveTitlesOfGroupsOverSeveralColumns) {
  for (const bool is_underlined : {true, false}) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(is_underlined);
      test::TestPage page(595, 842, edition);
      // The years cover columns 1 and 2, and 3 and 4. The place above the labels is empty and so
      // not listed.
      std::vector<std::string> wanted{"0 1+ 2021", "0 3+ 2022"};
      // Column 0 begins at 66 and the others at 185, 260, 335 and 410.
      const auto x_of = [](int column) { return column == 0 ? 66 : 110 + 75 * static_cast<float>(column); };
      for (const int column : {1, 3}) {
        Write(page, column == 1 ? "2021" : "2022", x_of(column) + 35, 710);
        // The two rules reach from 177 to 300 and from 327 to 450, each over its own pair of
        // columns, with white between them.
        if (is_underlined) page.Line({x_of(column) - 8, 705}, {x_of(column) + 115, 705}, 0.5f);
      }
      for (int row = 1; row < 6; ++row) {
        for (int column = 0; column < 5; ++column) {
          // Row 1 holds the second line of titles, "Region" and then "Men" and "Women" by turns.
          // The rows below have "North" and numbers such as 23 for row 2, column 1.
          const std::string text = row == 1      ? (column == 0       ? "Region"
                                                    : column % 2 == 1 ? "Men"
                                                                      : "Women")
                                   : column == 0 ? "North"
                                                 : std::to_string(11 * row + column);
          Write(page, text, x_of(column), 710 - 20 * static_cast<float>(row));
          wanted.push_back(std::to_string(row) + " " + std::to_string(column) + " " + text);
        }
      }
      if (!is_underlined) {
        for (const float y : {723.0f, 683.0f, 603.0f}) page.Line({60, y}, {490, y}, 0.5f);
        // Begins at 170, so there is no line between the two rows of titles above the labels.
        page.Line({170, 703}, {490, 703}, 0.5f);
        for (const float x : {170.0f, 325.0f}) page.Line({x, 603}, {x, 723}, 0.5f);
        // Without that line "Region" lies in a cell that reaches over both rows of titles and
        // counts from row 0. The two years were entered first, so its place in the list is 2.
        wanted[2] = "0 0 Region";
      }
      // The order is left open because "Region" changes its row between the two forms while its
      // place in the wanted list stays.
      EXPECT_THAT(ReadCells(page), testing::UnorderedElementsAreArray(wanted));
    }
  }
}

// A frame with a dark title looks like a table with a shaded head. The bullets at 66 and the texts
// at 82 even form two straight columns, but they are a list.
TEST(OpenTables, AreNoListsInAFrame) {
  for (const Edition edition : kEditions) {
    test::TestPage page(595, 842, edition);
    page.Box({60, 260, 580, 700}, {.fill = 0xEEDDEE, .stroke = 0x882288});
    page.Box({60, 260, 680, 700}, {.fill = 0x882288, .stroke = 0x882288});
    Write(page, "Visits of the director", 90, 687, 0xFFFFFF);
    for (const float y : {664, 628}) {
      Write(page, "\u2022", 66, y);
      Write(page, "The office was shown to", 82, y);
      Write(page, "people from the north", 82, y - 12);
    }
    EXPECT_THAT(ReadCells(page), testing::IsEmpty());
  }
}

// The second line closes the gap behind "Ferienwohnung", which would share a cell with the first price.
TEST(OpenTables, AreNoLinesThatCloseAGapOfOthers) {
  test::TestPage page(300, 600);
  const auto write = [&](std::string_view text, float x, float y, float size = 11) {
    page.Text(text, {.x = x, .y = y, .size = size, .font = "Helvetica"});
  };
  // A name and three prices on one baseline, with wide gaps between them as in a row of four
  // columns.
  write("Ferienwohnung", 29, 225);
  write("49,-", 133, 225);
  write("47,-", 190, 225);
  write("43,-", 245, 225);
  // Begins below the name and runs on past 133, where the first price stands. Read as a row of the
  // same table, it would leave no white between the first two columns.
  write("Preise pro Nacht ohne Essen", 29, 212);
  // A larger heading with a price of its own at 241, close to the last price above. The two lines
  // with prices are not enough for a table.
  write("Winter", 29, 186, 14);
  write("160,-", 241, 186);
  EXPECT_THAT(ReadCells(page), testing::IsEmpty());
}

TEST(OpenTables, AreNoBordersOfOrnaments) {
  constexpr float kSide = 20, kFirst = 20, kLast = 560;
  for (const Edition edition : kEditions) {
    test::TestPage page(600, 600, edition);
    // A dark square with a white one inside, so there are nested edges that could pass for the
    // lines of a cell.
    const auto tile = [&](float x, float y) {
      page.Box({x, x + kSide, y, y + kSide}, {.fill = 0x000080, .stroke = 0});
      page.Box({x + 5, x + 15, y + 5, y + 15}, {.fill = 0xFFFFFF});
    };
    // The tiles stand side by side from 20 to 560, 28 along each edge of the page, and so form
    // straight rows and columns around it.
    for (float place = kFirst; place <= kLast; place += kSide) {
      for (const float edge : {kFirst, kLast}) {
        tile(place, edge);
        // Leaves out the corners, which the tiles of the lower and upper edges have already
        // filled.
        if (place > kFirst && place < kLast) tile(edge, place);
      }
    }
    // Two paragraphs inside the border. The frame of tiles must not turn them into the content of
    // cells.
    for (const float y : {500, 488, 476, 440, 428})
      Write(page, "What stands on this page runs on from one side to the other, as this line does.", 80, y);
    EXPECT_THAT(ReadCells(page), testing::IsEmpty());
  }
}

TEST(OpenTables, OfNumbersStandBesideAColumnOfText) {
  // The left column of text runs past the table at the same line step, so its lines share their
  // baselines with the rows. They must not become a first column of the table.
  test::TestPage page(595, 842);
  const auto write = [&](std::string_view text, float x, int line) {
    page.Text(text, {.x = x, .y = 780 - 11 * static_cast<float>(line), .size = 9, .font = "Helvetica"});
  };
  const std::string_view text[] = {
      "The house by the water was built long ago, and", "people who lived there first went far away in",
      "spring, before anybody else knew of their plans", "or had time to ask whom they would leave it to"};
  for (int line = 0; line < 60; ++line) {
    write(text[line % 4], 60, line);
    if (line < 20 || line > 27) write(text[(line + 2) % 4], 310, line);
  }
  for (int line = 22; line < 26; ++line) {
    write(line == 22 ? "Item" : "Bolt", 310, line);
    write(line == 22 ? "Price" : "12.50", 400, line);
    write(line == 22 ? "Stock" : "340", 470, line);
  }
  // Four rows of three cells and nothing from either column of text; the numbers begin at 0 with
  // "Item", not with the prose beside it.
  EXPECT_THAT(ReadCells(page),
              testing::ElementsAre("0 0 Item", "0 1 Price", "0 2 Stock", "1 0 Bolt", "1 1 12.50", "1 2 340",
                                   "2 0 Bolt", "2 1 12.50", "2 2 340", "3 0 Bolt", "3 1 12.50", "3 2 340"));
}

}  // namespace
}  // namespace layout
