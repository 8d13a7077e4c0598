#include <gtest/gtest.h>

#include <regex>

#include "graphics/bitmap/bitmap.h"
#include "layout/elements/document_outline.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/detected_headings/heading_blocks.h"
#include "layout/processors/detected_headings/heading_rules.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

// A model that is there, but never has an answer: then the rules decide alone.
class SilentModel final : public CJXQDF_MachineLearning_Module {
 public:
  std::optional<ModelVerdict> Predict(std::span<const float>) override { return {}; }
};

// The text has 90 characters. In Courier at size 9 each is 5.4 wide, which makes a line of 486,
// from 50 to 536 on a page of 595. Longer or larger text would run off the page.
constexpr std::string_view kText =
    "Some words of a paragraph that fills the whole width of the page, and goes on for a while.";

// Returns where the next line would stand.
float WriteParagraph(test::TestPage& page, float y) {
  // Each line begins one character later than the one above, so that no two are alike; equal lines
  // could be taken for columns. Six steps of 13 mean that the result lies 78 below the given y.
  for (int i = 0; i < 6; ++i, y -= 13) page.Text(kText.substr(i), {.x = 50, .y = y, .size = 9});
  return y;
}

// Both lambdas move the same y downwards, so the order of the calls is the order on the page:
// text, heading, text, heading, text.
void DrawReport(test::TestPage& page) {
  float y = 780;
  const auto paragraph = [&] {
    for (int i = 0; i < 6; ++i, y -= 13) {
      page.Text(kText, {.x = 50, .y = y, .size = 9, .font = "Courier"});
    }
    y -= 20;
  };
  const auto heading = [&](std::string_view text) {
    // Centres the text on 297, about half the page width. A Courier character at size 15 is 9
    // wide, so half of it is 4.5: the 19 characters of the first heading start at 297 - 85.5 =
    // 211.5.
    page.Text(
        text,
        {.x = 297 - 4.5f * static_cast<float>(text.size()), .y = y, .size = 15, .font = "Courier-Bold"});
    y -= 30;
  };
  paragraph();
  heading("Results of the year");
  paragraph();
  heading("What comes next");
  paragraph();
}

// "H1 Results of the year", one for each heading after the first, which the document's title may be.
std::string HeadingsIn(const CJXQDFLR_StructureElement& root) {
  std::string found;
  // Goes level by level, so the result is sorted by level first and only within a level by place
  // in the tree. Expected strings with several levels must follow that order. Level 0 is the plain
  // heading type.
  for (int level = 0; level <= 6; ++level) {
    const auto type = static_cast<StructureType>(static_cast<int>(StructureType::kHeading) + level);
    for (const CJXQDFLR_StructureElement* heading : CollectDescendants(root, type)) {
      if (!found.empty()) found += ", ";
      found += TagOf(type);
      found += ' ';
      // The texts are joined with nothing between them, which is why the expected strings have no
      // spaces between words.
      for (const CJXQDFLR_ContentElement* element : GetContentElementsDeep(*heading)) {
        found += element->GetText().UTF8Encode();
      }
    }
  }
  return found;
}

TEST(DetectedHeadings, AreFoundByTheirLook) {
  SilentModel model;
  const ModelModules models{.machine_learning = &model};
  struct Case {
    const char* what;
    bool has_model, has_bookmarks;
    const char* headings;
    bool follows_form = false;
  };
  // The same report is drawn each time; only its surroundings change. Bookmarks that were already
  // read suppress the headings altogether, while a silent model must leave the outcome of the
  // rules as it is.
  const Case cases[] = {
      {"without a model", false, false, "H1 Resultsoftheyear, H1 Whatcomesnext"},
      {"with one that never answers", true, false, "H1 Resultsoftheyear, H1 Whatcomesnext"},
      {"in a document with bookmarks", true, true, ""},
      {"behind a form whose rows end with their numbers", false, false,
       "H1 Resultsoftheyear, H1 Whatcomesnext", true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(595, 842);
    DrawReport(page);
    DocumentMemory memory = DocumentMemory::WithAllStores();
    // One empty entry is enough to stand for bookmarks. Both flags are set so that the outline
    // counts as finished before the page is recognized.
    if (c.has_bookmarks) {
      memory.outline->entries.emplace_back();
      memory.outline->is_read = memory.outline->is_frozen = true;
    }
    // The form is recognized first and shares its memory with the report, so whatever it leaves
    // there could affect the later page. Its rows end in 47 and 48, and the headings must come out
    // as without it.
    if (c.follows_form) {
      test::TestPage form(595, 842);
      form.pdf.AddPage("");
      form.options.memory = &memory;
      form.Text("Amount of your return .................... 47", {.x = 50, .y = 767, .size = 9});
      form.Text("Applicable rate .......................... 48", {.x = 50, .y = 754, .size = 9});
      form.Recognize();
    }
    page.options.memory = &memory;
    page.options.record_headings = true;
    if (c.has_model) page.options.models = &models;
    const auto result = page.Recognize();
    EXPECT_EQ(HeadingsIn(*result.root), c.headings);
    EXPECT_EQ(CheckTree(*result.root), std::nullopt);
    // Recording is asked for in each case, yet the outline receives the two headings only where a
    // model is present and headings are expected. Without a model it stays empty, although the
    // tree has them.
    EXPECT_EQ(memory.outline->headings.size(), c.has_model && *c.headings ? 2 : 0);
  }
}

TEST(PlainHeadings, StandOverRunningText) {
  // Each row changes the words, the font or the size of one line between two paragraphs. Several
  // rows differ from a neighbour in a single trait, such as bold, larger and neither, so a failure
  // points to the rule behind it.
  const struct {
    const char* what;
    std::string_view line, below;
    float size;
    const char* font;
    bool is_heading;
    std::string_view above = {};
    float x = 50;
  } cases[] = {
      {"bold", "Results of the year", kText, 9, "Courier-Bold", true},
      {"larger", "Results of the year", kText, 12, "Courier", true},
      {"neither", "Results of the year", kText, 9, "Courier", false},
      {"a caption", "Exhibit 4: Results", kText, 9, "Courier-Bold", false},
      {"a sentence", "Results were good.", kText, 9, "Courier-Bold", false},
      {"words that go on below", "Results of the year", "were better than those of all the years before", 9,
       "Courier-Bold", false},
      {"a row of titles", "Results       Year", kText, 9, "Courier-Bold", false},
      {"a date", "April 7, 2010", kText, 9, "Courier-Bold", false},
      {"a label", "Open questions:", kText, 9, "Courier-Bold", true},
      {"a number of two levels", "2.1 Results", kText, 9, "Courier", true},
      {"a time", "10.30 Lunch", kText, 9, "Courier", false},
      {"capitals behind a Roman number", "II. RESULTS", kText, 9, "Courier", true},
      {"much larger, above another line", "Results", "See below", 12, "Courier", true},
      {"words with a date", "Extraordinary meeting of the board 25/11/2023", kText, 9, "Courier-Bold", true},
      {"a day", "Tuesday, 18.07.2023", kText, 9, "Courier-Bold", true},
      {"a telephone number", "Call 0555 123456", kText, 9, "Courier-Bold", false},
      {"the same behind a short word", "Tel. 0555 123456", kText, 9, "Courier-Bold", false},
      {"the name of a file", "results_3.xlsx", kText, 9, "Courier-Bold", false},
      {"that of a program", "main.c", kText, 9, "Courier-Bold", false},
      {"the number of the page", "Page 2", kText, 9, "Courier-Bold", false},
      {"a sentence that goes on below",
       "Please send all forms and papers to the office of the harbour in this town:", kText, 9,
       "Courier-Bold", false},
      {"a note", "(Amount in words)", kText, 12, "Courier", false},
      {"the end of an address", "Old Town", kText, 9, "Courier-Bold", false, "Clark Limited"},
      {"a label of a drawing", "World", kText, 9, "Courier-Bold", false, {}, 360},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(595, 842);
    float y = 780;
    // Draws six lines, the first of them given, and leaves y 26 below the last. After the first
    // call the last line is at 715 and y at 689, where the line under test goes.
    const auto paragraph = [&](std::string_view first) {
      page.Text(first, {.x = 50, .y = y, .size = 9});
      // The assignment inside the argument lowers y before the line is drawn, so the first of
      // these stands 13 below the line above.
      for (int i = 0; i < 5; ++i) page.Text(kText, {.x = 50, .y = y -= 13, .size = 9});
      y -= 26;
    };
    paragraph(kText);
    if (!c.above.empty()) {
      page.Text(c.above, {.x = c.x, .y = y, .size = c.size, .font = c.font});
      y -= 13;
    }
    page.Text(c.line, {.x = c.x, .y = y, .size = c.size, .font = c.font});
    // With a line above, both neighbours are 13 away, so the three sit as close as running lines.
    // Otherwise the line under test stands 22 above the text.
    y -= c.above.empty() ? 22 : 13;
    paragraph(c.below);
    // Any heading on the page counts, so the surrounding text must not give rise to one itself.
    EXPECT_EQ(!HeadingsIn(*page.Recognize().root).empty(), c.is_heading);
  }
}

TEST(PlainHeadings, DependOnTheLineBelowThem) {
  struct Line {
    std::string_view text;
    float size = 9;
    const char* font = "Courier";
  };
  // The distances are the same for all rows: the text above ends at 715, the two lines stand at
  // 680 and 650, and the text below starts at 600. What decides is therefore the words, the size
  // and the font of the pair.
  const struct {
    const char* what;
    Line line, below;
    bool is_heading;
  } cases[] = {
      {"above a remark", {"Summer sale", 12}, {"in all shops"}, true},
      {"above another line of the title", {"Rules of the house", 20}, {"For all guests", 20}, true},
      {"above the rest of a label", {"Sign", 20}, {"Here", 20}, false},
      {"a label in large type", {"Prices:", 12}, {"in all shops"}, true},
      {"the number of an invoice", {"Invoice #052273", 12}, {"in all shops"}, true},
      {"above a street, in type for titles", {"Clark Limited", 16}, {"High Street 12"}, true},
      {"above a street", {"Clark Limited", 12}, {"High Street 12"}, false},
      {"above a street that is shortened", {"Ann Clark", 12}, {"High Str. 12"}, false},
      {"a signature", {"Ann Clark", 12}, {"signed by: Ann Clark"}, false},
      {"above a larger year", {"SUMMER", 14}, {"1999", 18}, false},
      {"a town behind its postcode", {"12345 Hillside", 12}, {"in all shops"}, false},
      {"a foot behind its page number", {"206 Courts and prisons", 12}, {"in all shops"}, false},
      {"an amount", {"Amount due: 571.04 $", 12}, {"in all shops"}, false},
      {"an amount with a remark", {"Amount due: 571.04 $ at once", 12}, {"in all shops"}, false},
      {"the second of two entries", {"Place: Town hall"}, {"Guests:", 9, "Courier-Bold"}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(595, 842);
    for (float top : {780.0f, 600.0f}) {
      for (const int begin : {0, 3, 1, 5, 2, 4}) {  // lines that are all alike would be columns
        page.Text(kText.substr(begin), {.x = 50, .y = top, .size = 9});
        top -= 13;
      }
    }
    page.Text(c.line.text, {.x = 50, .y = 680, .size = c.line.size, .font = c.line.font});
    page.Text(c.below.text, {.x = 50, .y = 650, .size = c.below.size, .font = c.below.font});
    EXPECT_EQ(!HeadingsIn(*page.Recognize().root).empty(), c.is_heading);
  }
}

// The page ends with the table.
TEST(PlainHeadings, MayStandOverTables) {
  // The first four rows are pairs that differ only in the table: the same line is a heading above
  // it and none without it. The last three keep the table but move the line, close the gap above
  // it or shrink it.
  const struct {
    std::string_view line;
    const char* font;
    bool has_table, is_heading;
    float x = 50, gap_above = 35, size = 9;
  } cases[] = {
      {"2.1Results", "Courier", true, true},
      {"2.1Results", "Courier", false, false},
      {"Results", "Courier-Bold", true, true},
      {"Results", "Courier-Bold", false, false},
      {"the head of a column", "Courier-Bold", true, false, 220},
      {"the sum of what is above", "Courier-Bold", true, false, 50, 13},
      {"Agreed on in a meeting", "Courier-Bold", true, false, 50, 35, 7},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line);
    test::TestPage page(595, 842);
    for (int i = 0; i < 6; ++i) {
      // The lines are stacked upwards from the gap. With 35 the text ends at 715, well clear of
      // the line at 680; with 13 the line follows at the usual distance and reads as part of the
      // paragraph.
      page.Text(kText.substr(i), {.x = 50, .y = 680 + c.gap_above + 13 * i, .size = 9});
    }
    page.Text(c.line, {.x = c.x, .y = 680, .size = c.size, .font = c.font});
    // Four rules each way, from 660 down to 570 and from 50 to 350, make a grid of three by three.
    // The inner loop fills cells only for the first three values, as the fourth rule closes the
    // last column. The line under test stands 20 above the top rule.
    for (int i = 0; c.has_table && i < 4; ++i) {
      page.Line({50, 660.0f - 30 * i}, {350, 660.0f - 30 * i});
      page.Line({50.0f + 100 * i, 570}, {50.0f + 100 * i, 660});
      for (int row = 0; i < 3 && row < 3; ++row) {
        page.Text("12", {.x = 60.0f + 100 * i, .y = 640.0f - 30 * row, .size = 9});
      }
    }
    EXPECT_EQ(!HeadingsIn(*page.Recognize().root).empty(), c.is_heading);
  }
}

// What stands below the last heading is too short to be text.
TEST(PlainHeadings, AreAllThatLookAlike) {
  const struct {
    const char* what;
    std::string_view above, line;
    bool is_heading;
  } cases[] = {
      {"a label like two others", "More is told below.", "Times:", true},
      {"the first row of a table", "Table 2: Courses", "Times:", false},
      {"a greeting", "More is told below.", "Welcome!", false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(595, 842);
    float y = 780;
    // A section takes 22 + 6 * 13 + 26 = 126, so the three labels stand at 780, 654 and 528, and
    // what follows starts at 402.
    const auto section = [&](std::string_view heading, int lines) {
      page.Text(heading, {.x = 50, .y = y, .size = 9, .font = "Courier-Bold"});
      y -= 22;
      for (int i = 0; i < lines; ++i, y -= 13) page.Text(kText.substr(i), {.x = 50, .y = y, .size = 9});
      y -= 26;
    };
    // These three labels over real text set the look that the last line is compared with.
    for (const std::string_view heading : {"Aims:", "Places:", "Costs:"}) section(heading, 6);
    page.Text(c.above, {.x = 50, .y = y, .size = 9});
    y -= 30;
    page.Text(c.line, {.x = 50, .y = y, .size = 9, .font = "Courier-Bold"});
    page.Text("From nine to five", {.x = 50, .y = y - 22, .size = 9});
    // Looks at the end of the list, where the lowest heading of the deepest level found stands.
    // This works because the lines under test are single words, as HeadingsIn drops the spaces.
    EXPECT_EQ(HeadingsIn(*page.Recognize().root).ends_with(c.line), c.is_heading);
  }
}

// None of them stands over running text. The first one on a page may be a running head.
TEST(PlainHeadings, AreSeveralOverShortLines) {
  // Each line is followed 20 below by a few words, and the next pair starts 60 lower. Two numbered
  // labels support each other, one alone does not, and three labels whose indents step from 50 to
  // 120 and 190 share no edge.
  const struct {
    const char* what;
    std::vector<std::string_view> lines;
    bool are_headings;
    float step = 0;  // of their indents
  } cases[] = {
      {"two questions", {"Question 1:", "Question 2:"}, true},
      {"one label", {"Question 1:"}, false},
      {"labels of a drawing", {"Record", "Compile", "Execute"}, false, 70},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(595, 842);
    WriteParagraph(page, 780);
    float x = 50, y = 680;
    for (const std::string_view line : c.lines) {
      page.Text(line, {.x = x, .y = y, .size = 9, .font = "Courier-Bold"});
      page.Text("See the figure", {.x = x, .y = y - 20, .size = 9});
      x += c.step;
      y -= 60;
    }
    EXPECT_EQ(!HeadingsIn(*page.Recognize().root).empty(), c.are_headings);
  }
}

// Each page ends with a heading, "Results", over text.
TEST(PlainHeadings, LeaveOtherLinesOfTheirLook) {
  struct Line {
    std::string_view text;
    float size = 9;
    const char* font = "Courier";
    float x = 50;
  };
  const Line result{"Results", 9, "Courier-Bold"};
  const struct {
    const char* what;
    // The inner vector holds the pieces of one row, which share a baseline and differ in x. In the
    // heading of mixed fonts a character is 6.3 wide, so pieces at 50, 94 and 106 are about one
    // space apart and read as one line.
    std::vector<std::vector<Line>> rows;
    // The default means that nothing but the closing heading is found, which is what the rows
    // without this value expect.
    std::string_view headings = "Results";
  } cases[] = {
      {"a date above a bold heading", {{{"Spring 1993", 10}}}},
      {"a chapter above it", {{{"3- Findings", 10}}}, "3-Findings, Results"},
      {"part of a heading in another font",
       {{{"Part C", 10.5f, "Courier-Bold"},
         {"-", 10.5f, "Courier", 94},
         {"Taxes", 10.5f, "Courier-Bold", 106}},
        {{"Total of line 61"}, {"12", 9, "Courier", 400}}},
       "PartC-Taxes, Results"},
      {"a bold title behind a plain number",
       {{{"8."}, {"Places", 9, "Courier-Bold", 68}}, {{kText}}},
       "8.Places, Results"},
      {"plain text behind a bold number",
       {{{"8.", 9, "Courier-Bold"}, {"Places", 9, "Courier", 68}}, {{kText}}}},
      {"the head of a table without rules",
       {{{"Number", 9, "Courier-Bold"}, {"Name", 9, "Courier-Bold", 90}, {"Town", 9, "Courier-Bold", 120}},
        {{"Seven"}, {"Ann", 9, "Courier", 90}, {"York", 9, "Courier", 120}}}},
      {"a title whose words stand over columns by chance",
       {{{"Many", 14, "Courier-Bold"}, {"Old", 14, "Courier-Bold", 100}, {"Boats", 14, "Courier-Bold", 140}},
        {{"Seven"}, {"Ann", 9, "Courier", 100}, {"York", 9, "Courier", 140}}},
       "ManyOldBoats, Results"},
      {"the number of the page", {{{"Page 2", 14, "Courier-Bold"}}}},
      {"the number of a form, which alone is large", {{{"Form"}, {"1234", 20, "Courier-Bold", 78}}}},
      {"the number of a chapter", {{{"Part"}, {"12", 20, "Courier-Bold", 78}}}, "Part12, Results"},
      {"letters and numbers in a form",
       {{{"1234567", 12}}, {{"89012345", 12}}, {{"3456789", 12}}, {{"ANN CLARK", 12}}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(595, 842);
    float y = 780;
    const auto paragraph = [&] { y = WriteParagraph(page, y) - 26; };
    paragraph();
    // All pieces are drawn at the same y, which moves only after the last of them.
    const auto row = [&](const std::vector<Line>& texts) {
      for (const Line& text : texts)
        page.Text(text.text, {.x = text.x, .y = y, .size = text.size, .font = text.font});
      y -= 26;
    };
    for (const auto& texts : c.rows) row(texts);
    // The known heading is drawn last, directly over text, so it is there in each case for the
    // other lines to be compared with.
    row({result});
    paragraph();
    const std::string found = HeadingsIn(*page.Recognize().root);
    // Strips the level tags, so the test is about which lines are headings and not about how deep
    // they are. The order by level still shows: a line that got a deeper level than "Results"
    // would come after it.
    EXPECT_EQ(std::regex_replace(found, std::regex("H[1-6] "), ""), c.headings);
  }
}

TEST(PlainHeadings, AreNoAddresses) {
  // The third line keeps the rule in bounds: a capital with a full stop in front is a numbering
  // here, not part of an address. The line stands at the top of the page, 30 above the text, with
  // nothing over it.
  for (const auto& [line, is_heading] : {std::pair{"P.O. Box 245 - Hillside", false},
                                         {"Hillside, CA 24563", false},
                                         {"A. Places of the fair", true}}) {
    SCOPED_TRACE(line);
    test::TestPage page(595, 842);
    page.Text(line, {.x = 200, .y = 780, .size = 9, .font = "Courier-Bold"});
    WriteParagraph(page, 750);
    EXPECT_EQ(!HeadingsIn(*page.Recognize().root).empty(), is_heading);
  }
}

// As in a programme: one pair of bold lines may be an address, several are not.
TEST(PlainHeadings, MayHaveDatesBelow) {
  for (const int concerts : {1, 3}) {
    SCOPED_TRACE(concerts);
    test::TestPage page(595, 842);
    float y = 780;
    // Leaves 20 between the last line of a paragraph and the name below it, while the second bold
    // line is 13 under the first, like the next line of the same block.
    const auto paragraph = [&] { y = WriteParagraph(page, y) - 20; };
    paragraph();
    for (int i = 0; i < concerts; ++i) {
      page.Text("Mary Miller", {.x = 50, .y = y, .size = 9, .font = "Courier-Bold"});
      page.Text("Friday evening", {.x = 50, .y = y - 13, .size = 9, .font = "Courier-Bold"});
      y -= 32;
      paragraph();
    }
    // Only the name is looked for, so the test does not settle whether the evening is a heading of
    // its own or part of the same one.
    EXPECT_EQ(HeadingsIn(*page.Recognize().root).find("MaryMiller") != std::string::npos, concerts > 1);
  }
}

// Between the title of a document and its first text.
TEST(PlainHeadings, AreNeitherAuthorsNorDates) {
  // Several rows come in pairs that differ in little: "Abstract" below makes the line above a
  // name, "Abstraction" does not; commas part names in one row and plain nouns in another; a year
  // with a word is a title, a full date is not.
  const struct {
    std::string_view line, below;
    bool is_heading;
  } cases[] = {
      {"Anna Miller and Robert Fox", "miller@example.org", false},
      {"Joey J. Miller, Foxbury", "12 Kennel Lane", false},
      {"Boats and their crews", "miller@example.org", true},
      {"A History in Pictures", "miller@example.org", true},
      {"Mail: miller@example.de", "Foxbury", false},
      {"Visit www.example.org", "Foxbury", false},
      {"Anna Miller, Robert Fox and Ann Hall", "Foxbury", false},
      {"Boats, Crews and Harbours", "Foxbury", true},
      {"Anna Miller", "Abstract", false},
      {"Anna Miller", "Abstraction", true},
      {"14 May 2021", "Foxbury", false},
      {"Budget 2021", "Foxbury", true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line);
    test::TestPage page(595, 842);
    const auto centred = [&](std::string_view text, float y, float size, const char* font) {
      // Half a Courier character is 0.3 of the size. The title has 20 characters at size 20, so it
      // starts at 297 - 120 = 177.
      page.Text(
          text,
          {.x = 297 - 0.3f * size * static_cast<float>(text.size()), .y = y, .size = size, .font = font});
    };
    centred("Life in the harbours", 780, 20, "Courier-Bold");
    centred(c.line, 740, 14, "Courier");
    centred(c.below, 715, 9, "Courier");
    WriteParagraph(page, 660);
    WriteParagraph(page, 560);
    // A comma shows that there is a second heading, as HeadingsIn puts one between entries and the
    // title has none of its own. Commas in the line under test appear only if it is a heading
    // itself.
    EXPECT_EQ(HeadingsIn(*page.Recognize().root).find(',') != std::string::npos, c.is_heading)
        << HeadingsIn(*page.Recognize().root);
  }
}

TEST(PlainHeadings, AreNoAuthorsWhereNoCharactersPartTheWords) {
  test::TestPage page(595, 842);
  page.Text("Life in the harbours", {.x = 50, .y = 780, .size = 20, .font = "Courier-Bold"});
  // The words are parted by shifts alone. In a TJ array a negative number moves to the right by
  // thousandths of the size, so -600 at size 14 gives 8.4, the width of one Courier character. The
  // words look spaced, but no space character is in the text.
  page.Draw("BT /Courier 14 Tf 50 740 Td [(Anna) -600 (Miller,) -600 (Robert) -600 (Fox)] TJ ET");
  WriteParagraph(page, 690);
  WriteParagraph(page, 590);
  EXPECT_EQ(HeadingsIn(*page.Recognize().root), "H1 Lifeintheharbours");
}

TEST(PlainHeadings, AreNoNamesOfAxes) {
  test::TestPage page(595, 842);
  WriteParagraph(page, 780);
  // Two strokes form the axes, from the corner at 100, 500 to the right and upwards. The bars
  // added below are 25 wide, 50 apart and of heights 60, 106, 152, 83, 129 and 60.
  std::string chart = "100 500 m 400 500 l S 100 500 m 100 650 l S ";
  for (int i = 0; i < 6; ++i) {
    chart += std::to_string(115 + 50 * i) + " 500 25 " + std::to_string(60 + 23 * (i * 2 % 5)) + " re f ";
    page.Text(std::to_string(2010 + i), {.x = 118.0f + 50 * static_cast<float>(i), .y = 488, .size = 8});
  }
  page.Draw(chart);
  // Stands below the years and near the middle of the axis: 18 characters of 5.4 reach from 196 to
  // about 293, while the axis runs from 100 to 400.
  page.Text("Years of the boats", {.x = 196, .y = 472, .size = 9, .font = "Courier-Bold"});
  WriteParagraph(page, 440);
  page.Text("Years of the boats", {.x = 50, .y = 340, .size = 9, .font = "Courier-Bold"});
  WriteParagraph(page, 326);
  // The same words in the same type are drawn twice, so an exact match proves that only one was
  // taken. The second, at 340 over running text, shows that the words alone do not rule out a
  // heading.
  EXPECT_EQ(HeadingsIn(*page.Recognize().root), "H5 Yearsoftheboats");
}

TEST(PlainHeadings, MayHaveTwoLines) {
  test::TestPage page(595, 842);
  float y = 780;
  const auto paragraph = [&] { y = WriteParagraph(page, y) - 26; };
  paragraph();
  for (const std::string_view line : {"Rules of the house and of its garden", "For all guests"}) {
    // The 5.4 is the width of a Courier character at size 9, so both lines are centred on 297
    // although their lengths differ.
    const float width = 5.4f * static_cast<float>(line.size());
    page.Text(line, {.x = 297 - width / 2, .y = y, .size = 9, .font = "Courier-Bold"});
    y -= 15;
  }
  y -= 10;
  paragraph();
  const std::string headings = HeadingsIn(*page.Recognize().root);
  // Both lines must be found, but it is left open whether they form one heading or two.
  EXPECT_NE(headings.find("Rulesofthehouse"), headings.npos) << headings;
  EXPECT_NE(headings.find("Forallguests"), headings.npos) << headings;
}

TEST(PlainHeadings, MayEndTheirLinesByTheirSense) {
  // The lines of each title stay separate headings of the same level, whether centred or flush.
  // The last row has the same layout as the flush title and differs in its words, which name a
  // place.
  const struct {
    std::vector<std::string_view> lines;
    float size;
    bool is_centred;
    std::string_view headings;
  } cases[] = {
      {{"Rules for the boats", "of the society"}, 9, true, "H1 Rulesfortheboats, H1 ofthesociety"},
      {{"Rules for the boats", "of the society"}, 9, false, "H1 Rulesfortheboats, H1 ofthesociety"},
      {{"REQUEST FOR THE PAYMENT", "OF A PART OF THE COSTS", "OF THE JOURNEY"},
       11,
       true,
       "H1 REQUESTFORTHEPAYMENT, H1 OFAPARTOFTHECOSTS, H1 OFTHEJOURNEY"},
      {{"Foxbury Rowing Club", "Old Mill, Elmwood"}, 9, false, ""},  // the head of a letter
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lines.front());
    DocumentMemory memory = DocumentMemory::WithAllStores();
    test::TestPage page(595, 842);
    page.options.memory = &memory;
    float y = 780;
    for (const std::string_view line : c.lines) {
      const float width = 0.6f * c.size * static_cast<float>(line.size());
      page.Text(line,
                {.x = c.is_centred ? 297 - width / 2 : 50, .y = y, .size = c.size, .font = "Courier-Bold"});
      // The lines are set 1.25 of their size apart, 13.75 for size 11, as close as lines of one
      // block.
      y -= 1.25f * c.size;
    }
    WriteParagraph(page, y - 25);
    // The first paragraph ends 90 below y, so the second one starts 35 under it and stays apart.
    WriteParagraph(page, y - 125);
    EXPECT_EQ(HeadingsIn(*page.Recognize().root), c.headings);
  }
}

TEST(DocumentHeading, IsNoParagraphWithABoldWord) {
  test::TestPage page(595, 842);
  float y = 780;
  for (int paragraph = 0; paragraph < 3; ++paragraph, y -= 14) {
    for (int i = 0; i < 4; ++i, y -= 13) page.Text(kText, {.x = 50, .y = y, .size = 9});
    // The bold word opens the last line of a paragraph and plain words follow on the same
    // baseline. The line is short and starts in bold, yet it must stay text. The next paragraph
    // begins 27 lower.
    page.Text("Nothing", {.x = 50, .y = y, .size = 9, .font = "Helvetica-Bold"});
    page.Text("else was said.", {.x = 90, .y = y, .size = 9});
    y -= 13;
  }
  EXPECT_EQ(HeadingsIn(*page.Recognize().root), "");
}

TEST(PlainHeadings, DoNotRunUpTheMargin) {
  test::TestPage page(595, 842);
  // In size and weight this would do for a heading, being twice as large as the text and bold. It
  // is turned by 90 degrees and runs upwards to the left of the paragraphs, which is what must
  // rule it out.
  page.Text("Write nothing on this form",
            {.x = 30, .y = 300, .size = 18, .angle = 90, .font = "Courier-Bold"});
  for (const float y : {700, 600, 500, 400}) WriteParagraph(page, y);
  EXPECT_EQ(HeadingsIn(*page.Recognize().root), "");
}

TEST(PlainHeadings, AreNoRunningHeads) {
  for (const bool has_rule : {false, true}) {
    test::TestPage page(595, 842);
    page.Text("Results of the year", {.x = 50, .y = 790, .size = 10.5f});
    // A row of 90 underscores is as wide as the full text line, 486, and draws a rule between the
    // line at 790 and the text at 764. The rule is the only difference: with it the line is a
    // running head, without it a heading.
    if (has_rule) page.Text(std::string(90, '_'), {.x = 50, .y = 780, .size = 9});
    float y = 764;
    for (const int begin : {0, 3, 1, 5, 2, 4}) {  // lines that are all alike would be columns
      page.Text(kText.substr(begin), {.x = 50, .y = y, .size = 9});
      y -= 13;
    }
    EXPECT_EQ(HeadingsIn(*page.Recognize().root).empty(), has_rule);
  }
}

TEST(PlainHeadings, AreNoMarkingsOfThePage) {
  for (const bool is_at_foot : {false, true}) {
    test::TestPage page(595, 842);
    page.Text("Confidential", {.x = 260, .y = 790, .size = 10, .font = "Courier-Bold"});
    WriteParagraph(page, 750);
    WriteParagraph(page, 650);
    // The word is repeated in the same type and at the same x near the lower edge. This alone
    // turns the upper one from a heading into a marking, which must hold for both copies.
    if (is_at_foot) page.Text("Confidential", {.x = 260, .y = 25, .size = 10, .font = "Courier-Bold"});
    EXPECT_EQ(HeadingsIn(*page.Recognize().root).empty(), is_at_foot);
  }
}

// In a magazine, above an article that began on the page before.
TEST(PlainHeadings, OpenNoTextThatGoesOn) {
  for (const bool goes_on : {false, true}) {
    test::TestPage page(595, 842);
    page.pdf.AddPage("");
    page.Text("News", {.x = 50, .y = 780, .size = 15});
    for (int i = 0; i < 6; ++i) {
      // Skipping five characters drops "Some ", so the first line begins with a small letter, in
      // the middle of a sentence. Position and size stay the same.
      page.Text(kText.substr(goes_on ? i + 5 : i),
                {.x = 50, .y = 750.0f - 13 * static_cast<float>(i), .size = 9});
    }
    EXPECT_EQ(HeadingsIn(*page.Recognize().root).empty(), goes_on);
  }
}

// Keeps what it is told of each line that the rules leave open.
class ToldLines final : public CJXQDF_MachineLearning_Module {
 public:
  std::optional<ModelVerdict> Predict(std::span<const float> features) override {
    // Copies the values, since the span does not own them and may not outlive the call.
    lines.emplace_back(features.begin(), features.end());
    return {};
  }
  std::vector<std::vector<float>> lines;
};

// People take such a title for bold. Models were trained with what is printed.
TEST(DetectedHeadings, AreOnlyPartlyBoldToTheModelBehindAPlainNumber) {
  ToldLines model;
  const ModelModules models{.machine_learning = &model};
  test::TestPage page(595, 842);
  const float y = WriteParagraph(page, 780) - 13;
  page.Text("8.", {.x = 50, .y = y, .size = 9});
  page.Text("Places", {.x = 68, .y = y, .size = 9, .font = "Courier-Bold"});
  WriteParagraph(page, y - 22);
  DocumentMemory memory = DocumentMemory::WithAllStores();
  page.options.memory = &memory;
  page.options.models = &models;
  page.Recognize();

  // Positions in the features handed to the model. They must follow any change in the order of
  // that list, or the test reads other values.
  constexpr size_t kAllBold = 2, kSomeBold = 3, kLetters = 12;
  const auto title =
      std::ranges::find_if(model.lines, [](const auto& line) { return line.at(kLetters) == 6; });
  ASSERT_NE(title, model.lines.end());
  EXPECT_EQ(title->at(kAllBold), 0);
  EXPECT_EQ(title->at(kSomeBold), 1);
}

TEST(DetectedHeadings, AreNoneByTheirText) {
  // The first rule that applies gives the answer, so an expected "code" also says that the date,
  // page and formula rules were silent, and an empty string that all five were.
  const auto objection = [](std::u16string_view text) {
    return ContainsDateText(text)           ? "date"
           : ContainsPageMarker(text)       ? "page"
           : LooksLikeNumberOrFormula(text) ? "formula"
           : LooksLikeCode(text)            ? "code"
           : IsPercentageNoLabel(text)      ? "percentage"
                                            : "";
  };
  // Near misses stand beside the hits: page characters without a number, an equals sign with no
  // value behind it, and the word for percentage in place of the sign. A date with words in front
  // is no objection, while a page marker amid words is one.
  const struct {
    std::u16string_view text;
    std::string_view objection;
  } cases[] = {
      {u"2023-05-01", "date"},
      {u"2023年12月1日", "date"},
      {u"Report of 2023年5月1日", ""},
      {u"see 第12页 for more", "page"},
      {u"第页", ""},
      {u"12.5", "formula"},
      {u"1+2=3", "formula"},
      {u"x = 5", "code"},
      {u"int count = 3", "code"},
      {u"a.b.c=d", "code"},
      {u"The answer = 3", ""},
      {u"x =", ""},
      {u"1.5% of all", "percentage"},
      {u"1.5 Percentage of all", ""},
      {u"Introduction", ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(objection(c.text), c.objection) << CJXQ_WideString(c.text).UTF8Encode();
}

TEST(DetectedHeadings, HaveLevelsThatAgreeFromPageToPage) {
  // The outline outlives both calls of the lambda and carries what the first page taught over to
  // the second. With a fresh one for each page the last expectation would lose its ground.
  test::TestTree tree;
  CJXQDFLR_OutlineData outline;
  struct Line {
    std::u16string_view text;
    float size;
    HeadingAlignment alignment = HeadingAlignment::kFlush;
  };
  const auto levels_of = [&](std::initializer_list<Line> page) {
    std::vector<std::unique_ptr<HeadingCandidate>> lines;
    std::vector<HeadingCandidate*> headings;
    for (const Line& line : page) {
      // The vector of owners keeps the candidates alive, while the second one holds the plain
      // pointers that the function takes. Only size, alignment and numbering are filled in, so the
      // levels rest on these.
      headings.push_back(
          lines.emplace_back(std::make_unique<HeadingCandidate>(tree.Leaf(StructureType::kLine))).get());
      headings.back()->size = line.size;
      headings.back()->alignment = line.alignment;
      headings.back()->numbering = ParseListLabel(line.text);
    }
    AssignHeadingLevels(headings, outline);
    std::string levels;
    for (const HeadingCandidate* heading : headings) levels += std::to_string(heading->level);
    return levels;
  };
  const std::string first = levels_of({{u"The weather", 22, HeadingAlignment::kCentred},
                                       {u"1. Rain", 14},
                                       {u"1.1 In spring", 12},
                                       {u"1.2 In summer", 12}});
  EXPECT_EQ(first, "1233");
  // The page has no title, yet its first heading gets level 2, as "1. Rain" did on the page
  // before. The deeper numbers follow with 3 and 4.
  EXPECT_EQ(levels_of({{u"2. Snow", 14}, {u"2.1 In winter", 12}, {u"2.1.1 In January", 11}}), "234");
}

TEST(DetectedHeadings, GetAParagraphOfTheirOwn) {
  using enum StructureType;
  // Both shapes hold the same four lines and the heading is the second. In the list it sits in a
  // nested item, so it must be lifted out of two lists.
  for (const bool is_list : {false, true}) {
    SCOPED_TRACE(is_list);
    test::TestTree tree;
    StructureList lines;
    for (float y = 40; y > 0; y -= 10) lines.push_back(&tree.Leaf(kLine, {&tree.Box({0, 50, y, y + 8})}));
    auto& block =
        is_list
            ? tree.Group(kList,
                         {&tree.Group(kListItem,
                                      {lines[0], &tree.Group(kList, {&tree.Group(kListItem, {lines[1]})})}),
                          &tree.Group(kListItem, {lines[2], lines[3]})})
            : tree.Group(kParagraph, lines);
    auto& root = tree.Root({&tree.Group(kSection, {&block})});
    HeadingCandidate heading(*lines[1]);
    // The value that CountLinesOfBlock would give for either shape. It is set by hand because the
    // candidate is made here without the collecting step.
    heading.line_count = 4;
    heading.is_heading = true;
    SeparateHeading(heading);

    std::string shape;
    for (const CJXQDFLR_StructureElement* child : Children(*Children(root)[0])) {
      EXPECT_TRUE(child->Is(kParagraph));
      shape += std::to_string(Children(*child).size());
    }
    // Each digit is the number of children of one paragraph. A plain paragraph falls into the
    // lines before, the heading and the two after; the list is dissolved into one paragraph for
    // each line.
    EXPECT_EQ(shape, is_list ? "1111" : "112");
    // Compares the pointers in order, so the lines must be the same elements as before, none lost,
    // doubled or moved.
    EXPECT_EQ(CollectDescendants(root, kLine), lines);
    EXPECT_EQ(CheckTree(root), std::nullopt);
  }
}

// Says that each line is as bold as it is told.
class ToldLook final : public CJXQDF_Siamese_Module {
 public:
  std::optional<Comparison> Compare(const CJXQ_DIBitmap& a, const CJXQ_DIBitmap& b) override {
    // Checks the pictures as they arrive: they must not be empty in width and may be at most 32
    // high.
    EXPECT_GT(std::min(a.width(), b.width()), 0);
    EXPECT_LE(std::max(a.height(), b.height()), 32);
    ++asked;
    return Comparison{.label = label};
  }
  int label = 0, asked = 0;
};

TEST(DetectedHeadings, MayBeBoldOnlyToTheEye) {
  using enum StructureType;
  // With one font the two pieces of the first line look alike and one question is enough; with two
  // fonts the model must be asked twice.
  for (const int fonts : {1, 2}) {  // each of the heading's is compared
    for (const int label : {0, 1, 2}) {
      // Puts both values into one number: 21 stands for two fonts and label 1.
      SCOPED_TRACE(fonts * 10 + label);
      test::TestPage page(300, 300);
      page.Text("Results of", {.x = 50, .y = 200});
      page.Text("the year", {.x = 120, .y = 200, .font = fonts == 2 ? "Times-Roman" : "Courier"});
      page.Text("were better than those before", {.x = 50, .y = 186});
      const ElementList texts = page.Elements();
      StructureList lines;
      // Relies on the elements coming in the order in which they were drawn: the first two share
      // the baseline at 200 and form the heading, the third is the line below.
      for (const ElementList& line : {ElementList{texts[0], texts[1]}, ElementList{texts[2]}}) {
        auto& span = NewLeaf(page.context(), kSpan, line, ContentsKind::kTextRun);
        lines.push_back(&NewGroup(page.context(), kLine, {&span}, ContentsKind::kFlow));
      }
      auto& paragraph = NewGroup(page.context(), kParagraph, lines, ContentsKind::kFlow);
      auto& section = NewGroup(page.context(), kSection, {&paragraph}, ContentsKind::kFlow);
      page.context().result_root = &NewGroup(page.context(), kRoot, {&section});

      ToldLook look;
      look.label = label;
      const ModelModules models{.siamese = &look};
      page.context().options.models = &models;
      // The candidates must be collected first, since the models only complete what is already
      // there. The section is passed alone, as a page with a single one.
      const HeadingCandidates candidates = CollectHeadingCandidates({&section});
      CompleteByModels(page.context(), candidates);
      EXPECT_EQ(look.asked, fonts);
      // Of the three labels only 2 makes the line bold. With two fonts both answers are the same
      // here, so mixed answers are not covered.
      EXPECT_EQ(candidates.Find(lines[0])->all_bold, label == 2);
      EXPECT_FALSE(candidates.Find(lines[1])->all_bold);
    }
  }
}

}  // namespace
}  // namespace layout
