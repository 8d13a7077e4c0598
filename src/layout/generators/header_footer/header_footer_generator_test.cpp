/*
 * Draws small pages, runs the generator or one of its helpers on them, and compares what was set
 * apart with what was expected. The local FindBands wraps a page in a root section, runs the
 * generator and turns its layers into two strings, so most cases are just drawings with a pair of
 * texts. DrawBody supplies the running text against which a head or foot has to stand out. The
 * parameterized tests expect the same result in both editions, while the last three look at a
 * merged drawing, at detected numbers and at the text of page numbers.
 */
#include "layout/generators/header_footer/header_footer_generator.h"

#include <gmock/gmock.h>

#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/detected_box.h"
#include "layout/generators/header_footer/band_refinement.h"
#include "layout/generators/header_footer/detected_page_numbers.h"
#include "layout/generators/header_footer/page_numbers.h"
#include "layout/generators/header_footer/painted_first.h"
#include "layout/generators/header_footer/thumbnail_rows.h"
#include "layout/generators/tables/table_region.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// Coordinates grow upwards from the lower edge, so text at 790 is near the head of the page and
// text at 50 near its foot.
constexpr float kWidth = 595, kHeight = 842;

// An empty string means that no such band was set apart. A band without text is given by its
// number of elements instead, so that it differs from a missing one.
struct Bands {
  std::string header, footer;

  bool operator==(const Bands&) const = default;
};

// Lets a failed comparison print both texts instead of raw bytes.
std::ostream& operator<<(std::ostream& out, const Bands& bands) {
  return out << "\"" << bands.header << "\", \"" << bands.footer << "\"";
}

// What the generator sets apart when it is tried on the whole page. Every element must be in one layer.
Bands FindBands(TestPage& page) {
  CJXQDFLR_RecognizeContext& context = page.context();
  CJXQDFLR_StructureElement& section = NewLeaf(context, StructureType::kRoot, page.Elements());
  context.result_root = &section;
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  Bands bands;
  // When the generator declines, both strings stay empty, which is what the cases with nothing to
  // find expect.
  if (!CJXQDFLR_HeaderFooterGenerator::Run(attempt)) return bands;
  size_t count = 0;
  for (const LayerRef& layer : recipe->layers) {
    count += layer->elements.size();
    std::string text = TextOf(layer->elements).UTF8Encode();
    // A band of 72 strokes reads "72 graphics". If there is text, graphics in the same band do not
    // show: a number with its rule still reads "12".
    if (text.empty()) text = std::to_string(layer->elements.size()) + " graphics";
    if (HasCode(layer->attributes, attr::kDecoration, Decoration::kHeader)) bands.header = text;
    if (HasCode(layer->attributes, attr::kDecoration, Decoration::kFooter)) bands.footer = text;
  }
  // The sizes of the layers are added up and compared with the whole section, which would show an
  // element that was lost or put in two layers.
  EXPECT_EQ(count, GetContentElementsDeep(section).size());
  return bands;
}

// The lower limit is not itself used. By default the lines run from 740 in steps of 14 down to
// 110, 46 in all, so the next line of the text would stand at 96. Bands in the tests are placed
// with regard to these two ends.
void DrawBody(TestPage& page, float top = 740, float bottom = 100) {
  for (float y = top; y > bottom; y -= 14) {
    page.Text("The quick brown fox jumps over the lazy dog, and goes on to do it again.", {.x = 72, .y = y});
  }
}

// The parameter is the edition, and it reaches the code through the TestPage.
class HeaderFooterTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(, HeaderFooterTest, testing::ValuesIn(kEditions),
                         [](const auto& info) { return info.param == Edition::Full ? "Full" : "Lite"; });

TEST_P(HeaderFooterTest, SetsBandsApart) {
  struct Case {
    const char* what;
    void (*draw)(TestPage&);
    Bands expected;
  };
  // Many cases come in pairs that differ in one feature, so that the feature and not the whole
  // drawing decides. An expected value of {} means that the page must be left whole.
  const Case cases[] = {
      {"nothing but text", [](TestPage&) {}, {}},
      {"a page number", [](TestPage& page) { page.Text("- 5 -", {.x = 285, .y = 50}); }, {"", "- 5 -"}},
      {"a page number at the head", [](TestPage& page) { page.Text("3", {.x = 500, .y = 790}); }, {"3", ""}},
      {"a numbered title at the head",
       [](TestPage& page) { page.Text("3 Results", {.x = 72, .y = 790}); },
       {}},
      {"a header over a rule, and a page number",
       [](TestPage& page) {
         page.Text("Annual report", {.x = 72, .y = 790});
         page.Line({72, 784}, {504, 784});
         page.Text("12", {.x = 290, .y = 50});
       },
       {"Annual report", "12"}},
      {"a header over a rule",
       [](TestPage& page) {
         page.Text("Annual report", {.x = 72, .y = 790});
         page.Line({72, 784}, {504, 784});
       },
       {"Annual report", ""}},
      {"sections, the first and the last of which stand at the edges of the page",
       [](TestPage& page) {
         // Both ends look like a ruled head and foot. The third rule, at 417 in the middle of the
         // text, shows that rules part the sections of this page.
         page.Text("Foxes", {.x = 72, .y = 790});
         page.Text("End of the report", {.x = 72, .y = 50});
         for (const float y : {784.0f, 417.0f, 64.0f}) page.Line({72, y}, {504, y});
       },
       {}},
      {"a title over a rule",
       [](TestPage& page) {
         // The same place and rule as for the accepted header, but in type of size 20.
         page.Text("Where foxes jump", {.x = 72, .y = 790, .size = 20});
         page.Line({72, 784}, {504, 784});
       },
       {}},
      {"the caption of a table over a rule",
       [](TestPage& page) {
         // Place, rule and size are those of the accepted header, so the wording alone must
         // prevent it.
         page.Text("Table 3", {.x = 72, .y = 790});
         page.Line({72, 784}, {504, 784});
       },
       {}},
      {"a caption with another label",
       [](TestPage& page) {
         page.Text("TABLE IV. Foxes", {.x = 72, .y = 790});
         page.Line({72, 784}, {504, 784});
       },
       {}},
      {"the end of a paragraph over a rule",
       [](TestPage& page) {
         // Two lines, 14 apart like those of the body, of which the second is short. The last line
         // alone would pass for a header over a rule.
         page.Text("They jump whenever a dog lies down for the day, as the last page has told",
                   {.x = 72, .y = 804});
         page.Text("us at length.", {.x = 72, .y = 790});
         page.Line({72, 784}, {504, 784});
       },
       {}},
      {"a letterhead over a rule",
       [](TestPage& page) {
         // Five lines from 820 down to 780 are more than a running head would have, though the
         // rule below them is in order.
         for (int i = 0; i < 5; ++i) page.Text("12 Kennel Lane", {.x = 72, .y = 820.0f - 10 * i, .size = 8});
         page.Line({72, 772}, {504, 772});
       },
       {}},
      {"the head of a table with three columns",
       [](TestPage& page) {
         // Row 0 holds the headings at 804, and five rows of numbers follow from 793 down to 749.
         // The rule at 799 thus lies between the rows of a table, not between a header and the
         // body.
         for (int row = 0; row < 6; ++row) {
           for (const float x : {72.f, 230.f, 400.f})
             page.Text(row ? "1984" : "Foxes", {.x = x, .y = 804.0f - 11 * row});
         }
         page.Line({72, 799}, {504, 799});
       },
       {}},
      {"rules over the two columns of a page",
       [](TestPage& page) {
         // Two rules with a gap of 20 between them, one for each column, must not be taken for a
         // single rule across the page.
         page.Text("Annual report", {.x = 72, .y = 790});
         page.Line({72, 784}, {278, 784});
         page.Line({298, 784}, {504, 784});
       },
       {}},
      {"the title of a form between two rules",
       [](TestPage& page) {
         // The upper rule at 815 is the outermost thing and is searched behind. The title of size
         // 15 found there stays with the body, so the header is that one rule and reads "1
         // graphics".
         page.Line({72, 815}, {504, 815});
         page.Text("Form 1508", {.x = 72, .y = 796, .size = 8});
         page.Text("Office of foxes", {.x = 200, .y = 804, .size = 7});
         page.Text("Leave to jump", {.x = 200, .y = 788, .size = 15});
         page.Line({72, 782}, {504, 782});
       },
       {"1 graphics", ""}},
      {"a page number with a rule below it",
       [](TestPage& page) {
         // The rule lies on the outer side of the number. A footer made of the rule alone would
         // read "1 graphics", so "12" shows that the search went on behind it.
         page.Text("12", {.x = 290, .y = 50});
         page.Line({72, 40}, {504, 40});
       },
       {"", "12"}},
      {"a plain line alone in the margin, and a page number",
       [](TestPage& page) {
         // The line has neither a rule nor a number of its own. The page number at the foot is
         // what makes it a header, as the next case shows by leaving that out.
         page.Text("Annual report", {.x = 72, .y = 800});
         page.Text("12", {.x = 290, .y = 50});
       },
       {"Annual report", "12"}},
      {"the same line without a number",
       [](TestPage& page) { page.Text("Annual report", {.x = 72, .y = 800}); },
       {}},
      {"a line near the text, and a page number",
       [](TestPage& page) {
         // Only 28 above the first line of the body, twice its line step, while the accepted line
         // stands 60 above. The number at the foot does not help it.
         page.Text("Dear foxes", {.x = 72, .y = 768});
         page.Text("12", {.x = 290, .y = 50});
       },
       {"", "12"}},
      {"a plain line alone in the lower margin, and a page number at the head",
       [](TestPage& page) {
         // The mirror image: a number at the head supports a plain line at the foot.
         page.Text("12", {.x = 490, .y = 800});
         page.Text("Society for the study of foxes", {.x = 72, .y = 40});
       },
       {"12", "Society for the study of foxes"}},
      {"the same line without a number",
       [](TestPage& page) { page.Text("Society for the study of foxes", {.x = 72, .y = 40}); },
       {}},
      {"a title and a page number in the margin",
       [](TestPage& page) {
         // Both stand on one baseline and make one header. Their texts are joined without a space,
         // hence "Annual report12".
         page.Text("Annual report", {.x = 72, .y = 800});
         page.Text("12", {.x = 490, .y = 800});
       },
       {"Annual report12", ""}},
      {"a page number close between two rules",
       [](TestPage& page) {
         // The number has a rule 12 above its baseline and another 5 below it, so it must be found
         // although rules hem it in on both sides.
         page.Line({72, 62}, {504, 62});
         page.Text("12", {.x = 290, .y = 50});
         page.Line({72, 45}, {504, 45});
       },
       {"", "12"}},
      {"a title and a page number below a rule",
       [](TestPage& page) {
         // The rule is above the line, not between it and the body. Here the number confirms the
         // header; in the next case it is missing, and just the rule is set apart.
         page.Line({72, 804}, {504, 804});
         page.Text("Annual report", {.x = 72, .y = 790});
         page.Text("12", {.x = 490, .y = 790});
       },
       {"Annual report12", ""}},
      {"a heading below a rule",
       [](TestPage& page) {
         page.Line({72, 804}, {504, 804});
         page.Text("Annual report", {.x = 72, .y = 790});
       },
       {"1 graphics", ""}},
      {"the sum of a column of amounts",
       [](TestPage& page) {
         // The loop draws 120 at 100, 86 and 72, and the sum of 360 follows at 58 in the same step
         // and column. Alone in the last row, it looks like a page number.
         for (float y = 100; y > 60; y -= 14) page.Text("120", {.x = 486, .y = y});
         page.Text("360", {.x = 486, .y = 58});
       },
       {}},
      {"a large title",
       [](TestPage& page) { page.Text("How the fox jumped", {.x = 72, .y = 780, .size = 28}); },
       {}},
      {"a table that begins the page",
       [](TestPage& page) {
         // Four horizontal and four vertical rules make a grid of three by three cells. Its
         // uppermost rule must not be cut off as an outer rule of a header.
         for (const float y : {812.f, 796.f, 780.f, 764.f}) page.Line({72, y}, {504, y});
         for (const float x : {72.f, 216.f, 360.f, 504.f}) page.Line({x, 764}, {x, 812});
         for (const float y : {800.f, 784.f, 768.f}) {
           for (const float x : {80.f, 224.f, 368.f}) page.Text("cell", {.x = x, .y = y, .size = 8});
         }
       },
       {}},
      {"a frame around the page",
       [](TestPage& page) {
         // A stroked outline without a fill, which has lines near both edges of the page and sides
         // that run along the whole body.
         page.Box({60, 520, 60, 800}, {.fill = std::nullopt, .stroke = 0});
       },
       {}},
      {"a red masthead",
       [](TestPage& page) {
         // Both the size and the colour set this apart from a plain header over a rule.
         page.Text("CITY COUNCIL", {.x = 72, .y = 790, .size = 30, .color = 0xFF0000});
         page.Line({72, 780}, {504, 780}, 2, 0xFF0000);
       },
       {}},
      {"an ornament of grey strokes",
       [](TestPage& page) {
         // From 72 to 504 in steps of 6 there are 72 strokes, each 3 wide with a gap of 3. They
         // hold no text, so the footer is given by their number.
         for (float x = 72; x < 504; x += 6) page.Box({x, x + 3, 50, 58}, {.fill = 0xC0C0C0});
       },
       {"", "72 graphics"}},
      {"the same in black",
       [](TestPage& page) {
         // The shapes are the same, so the grey is what made the footer in the case before.
         for (float x = 72; x < 504; x += 6) page.Box({x, x + 3, 50, 58});
       },
       {}},
      {"a last line that ends the text",
       [](TestPage& page) { page.Text("and so on.", {.x = 72, .y = 72}); },
       {}},
      {"answers to choose from",
       [](TestPage& page) {
         // The last line ends in a number and stands alone at the foot, but it carries on the row
         // of answers above it.
         page.Text("A 12  B 13  C 14", {.x = 72, .y = 72});
         page.Text("D 15", {.x = 72, .y = 50});
       },
       {}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(kWidth, kHeight, GetParam());
    // The body is painted first, so the order of painting gives the bands drawn afterwards no
    // support. That sign has a test of its own below.
    DrawBody(page);
    c.draw(page);
    EXPECT_EQ(FindBands(page), c.expected);
  }
}

// Two columns whose last baseline is at 72.
TEST_P(HeaderFooterTest, TakesAPageNumberCloseUnderTheGutter) {
  // The number at 66 is 6 below the last baseline, and the index at 70.5 just 1.5 below it.
  // Neither leaves room for a blank row, so the drop itself has to tell them apart.
  const struct {
    const char* what;
    float x, y;
    const char* footer;
  } cases[] = {
      {"under the gutter", 293, 66, "12"},
      {"an index in the last line", 293, 70.5f, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(kWidth, kHeight, GetParam());
    // Baselines run from 780 to 72 inclusive, 60 in each column. The number at 293 falls in the
    // space before the second column, which begins at 312.
    for (float y = 780; y >= 72; y -= 12) {
      page.Text("The fox jumps over a lazy dog, and so it", {.x = 44, .y = y, .size = 10});
      page.Text("goes on to do it again and again, all of", {.x = 312, .y = y, .size = 10});
    }
    page.Text("12", {.x = c.x, .y = c.y, .size = 9});
    EXPECT_EQ(FindBands(page), (Bands{"", c.footer}));
  }
}

// Close to the text and as wide as that: only when it was painted tells.
TEST_P(HeaderFooterTest, TakesWhatWasPaintedBeforeTheText) {
  constexpr const char* kFoot = "Society for the study of foxes, 12 Kennel Lane, Foxbury, and its friends";
  struct Line {
    const char* text;
    float y;
    float size = 12, x = 72;
  };
  // A line with y of 0 stands for the whole body. The head at 754 is one line step above the body,
  // so its place does not tell it from a first line of the text.
  const Line foot{kFoot, 86}, head{"Annual report", 754}, body{"", 0};
  // The order of the lines is the order of painting. The first two cases have the same two parts
  // and differ in that alone. In others one side is refused while the foot is still expected,
  // which shows that the sides are judged separately.
  const struct {
    const char* what;
    std::vector<Line> lines;
    Bands expected;
  } cases[] = {
      {"a foot before the text", {foot, body}, {"", kFoot}},
      {"the last line of the text", {body, foot}, {}},
      {"a head and a foot before it", {head, foot, body}, {"Annual report", kFoot}},
      {"the first line of the text after the foot", {foot, head, body}, {"", kFoot}},
      {"a title of three lines", {head, {"for 2021", 768}, {"Foxes", 782}, foot, body}, {"", kFoot}},
      {"large text at the foot", {{"Foxbury", 86, 24}, body}, {}},
      {"a publisher in type that is large for the page", {{"Foxbury Press", 86, 16}, body}, {}},
      {"a page number in such type", {{"Page 3", 86, 16}, body}, {"", "Page 3"}},
      {"labels in two rows",
       {{"Name", 768},
        {"Race", 768, 12, 200},
        {"Age", 768, 12, 300},
        {"Den", 754},
        {"Born", 754, 12, 200},
        {"Died", 754, 12, 300},
        foot,
        body},
       {"", kFoot}},
      {"a note", {{"* without dogs", 86}, body}, {}},
      {"a numbered note", {{"1", 90, 7}, {"without dogs", 86, 12, 78}, body}, {}},
      {"a numbered note of two lines above the foot",
       {head, {"1", 94, 7}, {"without dogs", 90, 12, 78}, {"and cats", 76}, {kFoot, 40}, body},
       {"Annual report", kFoot}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(kWidth, kHeight, GetParam());
    for (const Line& line : c.lines) {
      // The body is drawn where its mark stands in the list, so lines before the mark are painted
      // before the text and lines after it later.
      if (line.y > 0) {
        page.Text(line.text, {.x = line.x, .y = line.y, .size = line.size});
      } else {
        DrawBody(page);
      }
    }
    EXPECT_EQ(FindBands(page), c.expected);
  }
}

TEST_P(HeaderFooterTest, LeavesTheFrameOfThePageWhole) {
  TestPage page(kWidth, kHeight, GetParam());
  // Four thin boxes, 0.5 thick, make up the frame. Like the line of text they are painted before
  // the body, but taking the lower one into the footer would break the frame apart.
  for (const float y : {40.0f, 780.0f}) page.Box({40, 550, y, y + 0.5f});
  for (const float x : {40.0f, 549.5f}) page.Box({x, x + 0.5f, 40, 780.5f});
  page.Text("Annual report", {.x = 72, .y = 60});
  DrawBody(page);
  const PaintedBands bands = FindBandsPaintedFirst(page.Elements(), page.context().GetPageRect());
  // Asserted rather than expected, because the next line reads the first element.
  ASSERT_EQ(bands.footer.size(), 1u);
  EXPECT_TRUE(bands.footer.front()->IsText());
}

// Further down it is that of the page's title, unless it was painted between head and foot.
TEST_P(HeaderFooterTest, TakesTheRuleOfTheHead) {
  const struct {
    float rule;
    bool is_before_foot, is_of_head;
  } cases[] = {{796, false, true}, {765, false, false}, {765, true, true}};
  // The header counts 2 elements with its rule and 1 without. A rule at 796 lies 4 below the
  // baseline of the head and belongs to it in either case. One at 765 lies 35 below, and there the
  // order of painting decides.
  for (const auto& c : cases) {
    TestPage page(kWidth, kHeight, GetParam());
    page.Text("Annual report", {.x = 72, .y = 800});
    if (c.is_before_foot) page.Line({72, c.rule}, {540, c.rule});
    page.Text("Page 1 of 2", {.x = 72, .y = 40});
    if (!c.is_before_foot) page.Line({72, c.rule}, {540, c.rule});
    DrawBody(page);
    const PaintedBands bands = FindBandsPaintedFirst(page.Elements(), page.context().GetPageRect());
    EXPECT_EQ(bands.header.size(), c.is_of_head ? 2u : 1u) << c.rule;
  }
}

// Rules close above the foot belong to it, lines to fill in do not.
TEST_P(HeaderFooterTest, LeavesLinesToFillIn) {
  for (const float step : {3.0f, 12.0f}) {
    SCOPED_TRACE(step);
    TestPage page(kWidth, kHeight, GetParam());
    // With a step of 3 the rules stand at 62, 65 and 68 and join the foot, which gives 4 elements.
    // With a step of 12 they stand at 62, 74 and 86, far enough apart to write on, and just the
    // text is left.
    for (int i = 0; i < 3; ++i) page.Line({72, 62 + step * i}, {540, 62 + step * i});
    page.Text("Annual report", {.x = 72, .y = 40});
    DrawBody(page);
    const PaintedBands bands = FindBandsPaintedFirst(page.Elements(), page.context().GetPageRect());
    EXPECT_EQ(bands.footer.size(), step < 12 ? 4u : 1u);
  }
}

// The rows of the picture run into each other.
TEST_P(HeaderFooterTest, TakesANumberedFootBesidePictures) {
  const struct {
    const char* what;
    std::vector<std::pair<float, const char*>> line;
    bool has_rule;
    const char* footer;
  } cases[] = {
      {"a number", {{290, "12"}}, false, "12"},
      {"a labelled number", {{270, "Page 1 of 3"}}, false, "Page 1 of 3"},
      {"a name and a number", {{270, "Foxbury"}, {490, "12"}}, false, "Foxbury12"},
      {"a name", {{270, "Foxbury"}}, false, ""},
      {"the last cell of a table", {{290, "12"}}, true, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(kWidth, kHeight, GetParam());
    DrawBody(page, 740, 80);
    // The two pictures reach from 20 to 74, past the line at 50 on both sides, and the body ends
    // at 82. No blank row can then part the line from what is above it, so its text and place must
    // do.
    for (const float x : {72.f, 150.f}) page.Image({x, x + 60, 20, 74});
    for (const auto& [x, text] : c.line) page.Text(text, {.x = x, .y = 50});
    // A rule above the number, from 240 to 340, makes it a cell of a table. The number itself is
    // the same as in the first case.
    if (c.has_rule) page.Line({240, 64}, {340, 64});
    EXPECT_EQ(FindBands(page), (Bands{"", c.footer}));
  }
}

TEST_P(HeaderFooterTest, TakesWhatTheDocumentHasAttachedToAnEdge) {
  for (const bool is_apart : {true, false}) {
    TestPage page(kWidth, kHeight, GetParam());
    page.Draw("/Artifact <</Type /Pagination /Attached [/Top]>> BDC");
    page.Text("Annual report", {.x = 72, .y = 754});
    page.Draw("EMC");
    // Starting at 768 puts a line of the body at 754 too, on the very baseline of the tagged text.
    // The tag alone is then not enough, and no header is expected.
    DrawBody(page, is_apart ? 740 : 768);
    EXPECT_EQ(FindBands(page), (Bands{is_apart ? "Annual report" : "", ""}));
  }
}

// A logo in vectors has been lifted off the page as a drawing of its own.
TEST(HeaderFooterGenerator, BringsADenseDrawingBackIntoItsBand) {
  constexpr size_t kStrokes = 1000;
  TestPage page(kWidth, kHeight);
  for (size_t i = 0; i < kStrokes; ++i) {
    // Forty strokes to a row give 25 rows, in a patch about 12 wide and 7 high just above the rule
    // at 784.
    const float x = 480 + 0.3f * static_cast<float>(i % 40), y = 788 + 0.3f * static_cast<float>(i / 40);
    page.Box({x, x + 0.2f, y, y + 0.2f});
  }
  DrawBody(page);
  page.Text("Annual report", {.x = 72, .y = 790});
  page.Line({72, 784}, {504, 784});

  CJXQDFLR_RecognizeContext& context = page.context();
  const ElementList all = page.Elements();
  // The strokes were drawn first, so they are the first 1000 elements and the list can be cut
  // there. They become a figure beside the section, which holds the rest and is the one the
  // generator is tried on.
  const auto text = all.begin() + kStrokes;
  CJXQDFLR_StructureElement& logo = NewLeaf(context, StructureType::kFigure, ElementList(all.begin(), text));
  CJXQDFLR_StructureElement& section = NewLeaf(context, StructureType::kGroup, ElementList(text, all.end()));
  CJXQDFLR_StructureElement& root = NewGroup(context, StructureType::kRoot, {&logo, &section});
  context.result_root = &root;
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  ASSERT_TRUE(CJXQDFLR_HeaderFooterGenerator::Run(attempt));
  // The header holds the text, its rule and the strokes of the logo, which were no part of the
  // section before the run.
  EXPECT_EQ(recipe->layers.front()->elements.size(), kStrokes + 2);
  // The section now owns the elements of the whole page, and the next check shows that the emptied
  // figure is gone from the root.
  EXPECT_EQ(GetContentElementsDeep(section).size(), all.size());
  EXPECT_EQ(StructureList(Children(root).begin(), Children(root).end()), StructureList{&section});
  EXPECT_EQ(CheckTree(root), std::nullopt);
}

// A page number in a plain running head, as a detection step would name it.
TEST(DetectedPageNumbers, MakeAPlainLineAHeader) {
  TestPage page(kWidth, kHeight);
  DrawBody(page);
  page.Text("Annual report", {.x = 72, .y = 790});
  page.Text("12", {.x = 480, .y = 790});
  CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kRoot, page.Elements());
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  TableRegion region(attempt, TableKind::kRuled);
  ASSERT_TRUE(region.PreCheck({.plain = true}));
  // The search is built by hand here, with the margin and the limit of rows chosen by the test, so
  // that RefineBand can be tried without the other steps.
  BandSearch search{.section = section,
                    .picture = {region.picture(), region.grid(), region.offset()},
                    .contents = region.elements};
  constexpr int kMargin = 16, kMaxRows = 4;
  search.row_bands = CollectOccupiedRows(region.picture(), kMargin).value();
  RefineBand(search, BandSide::kHeader, kMaxRows);
  // Without detected numbers the line is refused. The later success can thus come from nothing but
  // the rows of page numbers.
  EXPECT_TRUE(search.header_rows.IsNull());

  // The second box runs from 590 to 602, past the right edge of a page 595 wide, and must yield no
  // rows. The first surrounds the number that was drawn at 480.
  const CJXQDFLR_Rect number{480, 492, 789, 798}, off_page{590, 602, 789, 798};
  EXPECT_TRUE(CollectPageNumberRows(search, {&off_page, 1}).IsEmpty());
  // A table is listed as well, in the middle of the page, so the running head has to be picked out
  // from among other detections.
  GetDetectionItems(page.context()) = {{{72, 480, 400, 410}, 1, CJXQDFLR_DetectedBox::kTable},
                                       {number, 1, CJXQDFLR_DetectedBox::kRunningHead}};
  search.page_number_rows = CollectPageNumberRows(search, DetectedPageNumbers(page.context()));
  RefineBand(search, BandSide::kHeader, kMaxRows);
  // The same call as before now accepts the first band of rows, because the detected number lies
  // in it.
  EXPECT_EQ(search.header_rows, search.row_bands.Front());
}

TEST(PageNumberText, TellsPageNumbersFromOtherNumbers) {
  // Near misses stand beside accepted forms: "xiv" passes but "xiv." does not, "5)" passes but
  // "5/10)" does not. Two numbers with a small gap pass, those with a wide one do not.
  const struct {
    const char16_t* text;
    bool expected;
  } cases[] = {
      {u"5", true},          {u"- 5 -", true},   {u"第5页", true},         {u"Page 5", true},
      {u"5/10", true},       {u"5 of 10", true}, {u"xiv", true},           {u"5)", true},
      {u"3 - 4 -", true},    {u"", false},       {u"123456", false},       {u"xiv.", false},
      {u"12.3", false},      {u"12,345", false}, {u"$ 350", false},        {u"5/10)", false},
      {u"Chapter 5", false}, {u"1    2", true},  {u"1          2", false},
  };
  for (const auto& c : cases) {
    // The text is converted for the message, as one row out of many would otherwise be hard to
    // identify.
    EXPECT_EQ(IsPageNumberText(c.text), c.expected) << CJXQ_WideString(c.text).UTF8Encode();
  }
}

}  // namespace
}  // namespace layout
