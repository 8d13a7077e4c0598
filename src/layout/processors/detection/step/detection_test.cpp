/*
 * Runs the detection step over small drawn pages and compares the tree it leaves with a short
 * text. TreeWith puts all elements of a page into one section, gives the step a service that
 * returns listed boxes, or none, drives it to its end and prints the tree with the element count
 * of each leaf. Several tests share the drawing helpers, so one more element in a helper changes
 * the counts expected in all of them. The last two tests check the picture for the model without
 * running the step.
 */
#include <gtest/gtest.h>

#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/detection/step/detection_processor.h"
#include "layout/processors/detection/step/listed_detections.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using Element = CJXQDFLR_StructureElement;
using Box = CJXQDFLR_DetectedBox;

// Asks for a pause at each chance, so the step has to carry its state from one Continue to the
// next.
struct AlwaysPause final : IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
};

// Sorted, because regrouping may change the order of the text but not its characters.
std::u16string SortedText(const Element& element) {
  std::u16string text(TextOf(element));
  std::ranges::sort(text);
  return text;
}

// Such as "Page(Div(Figure 'fige' Div))", once the step has run on a page that was one group.
std::string TreeWith(TestPage& page, CJXQDF_Detection_Module* service) {
  const ModelModules models{.detection = service};
  page.options.models = &models;
  CJXQDFLR_RecognizeContext& context = page.context();
  Element& group = NewLeaf(context, StructureType::kSection, page.Elements());
  Element& root = NewGroup(context, StructureType::kRoot, {&group});
  context.result_root = &root;
  const std::u16string before = SortedText(root);

  CJXQDFLR_DetectionProcessor step;
  step.Start(ContextRef(&context));
  AlwaysPause pause;
  while (step.Continue(&pause) == kToBeContinued) {
  }
  EXPECT_EQ(CheckTree(root), std::nullopt);
  // No character may get lost or doubled while elements move into regions.
  EXPECT_EQ(SortedText(root), before);
  // Takes itself as an argument, since a lambda has no name to recurse by. A leaf ends in its
  // element count, as in "Figure fige 2"; a group puts its children in brackets.
  const auto shape = [](auto& self, const Element& element) -> std::string {
    std::string all(TagOf(element.GetType()));
    const Decoration kind = element.GetAttr(attr::kDecoration);
    if (kind != Decoration::kNone) all += ' ' + LettersOf(static_cast<Code>(kind));
    if (Children(element).empty()) return all + ' ' + std::to_string(Content(element).size());
    std::string inner;
    for (const Element* child : Children(element)) inner += (inner.empty() ? "" : ", ") + self(self, *child);
    return all + '(' + inner + ')';
  };
  return shape(shape, root);
}

std::string TreeWith(TestPage& page, std::vector<Box> boxes) {
  ListedDetections service(std::move(boxes));
  return TreeWith(page, &service);
}

// Eight elements: five lines of text, two overlapping boxes and a line below them.
void DrawPage(TestPage& page) {
  for (int i = 0; i < 5; ++i) page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
  page.Box({100, 300, 300, 420}, {.fill = 0x336699});
  page.Box({120, 280, 320, 400}, {.fill = 0xCC9966});
  page.Text("Beneath it", {.x = 60, .y = 200});
}

// Services for the lite edition number what they find in another way.
std::string TreeWith(TestPage& page, Box found, Edition edition) {
  constexpr int kLiteNumbers[] = {Box::kStamp,     Box::kQrCode,   Box::kFormula,         Box::kAxisChart,
                                  Box::kFlowChart, Box::kPieChart, Box::kChemicalFormula, Box::kBarCode};
  // The position in the list is the number sent: a formula becomes 2, a bar code 7. A label that
  // is not listed would become 8, the length of the list.
  if (edition == Edition::Lite)
    found.label = static_cast<int>(std::ranges::find(kLiteNumbers, found.label) - kLiteNumbers);
  return TreeWith(page, {found});
}

// Rectangles are left, right, bottom, top. The second drawing sticks out of the figure's box by 15
// units to the right and below, and is still taken, which leaves 6 of 8 elements. A score of 0.5,
// an edge that is not a number, an unknown label and a box over blank paper each leave the page as
// it was.
TEST(Detection, FiguresLeaveTheText) {
  const struct {
    const char* what;
    std::vector<Box> found;
    std::string_view tree;
  } cases[] = {
      {"nothing found", {}, "Page(Sect 8)"},
      {"a figure, a few units off",
       {{{96, 305, 295, 426}, 0.9f, Box::kFigure}},
       "Page(Sect(Figure fige 2, Div 6))"},
      {"not sure enough", {{{96, 305, 295, 426}, 0.5f, Box::kFigure}}, "Page(Sect 8)"},
      {"no box, and an unknown label",
       {{{kNaN, 305, 295, 426}, 0.9f, Box::kFigure}, {{96, 305, 295, 426}, 0.9f, 99}},
       "Page(Sect 8)"},
      {"nothing in it", {{{400, 500, 295, 426}, 0.9f, Box::kFigure}}, "Page(Sect 8)"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    TestPage page(595, 842);
    DrawPage(page);
    EXPECT_EQ(TreeWith(page, each.found), each.tree);
  }
}

// Draws 17 elements: five bars, a letter below each, five numbers on the left and two axes. The
// letters stand at y - 10 and the top number at y + 120, so the chart reaches beyond its axes
// below and to the left.
void DrawBarChartAt(TestPage& page, float y) {
  for (int i = 0; i < 5; ++i) {
    const float x = 165.0f + 38 * i;
    page.Box({x, x + 20, y, y + 30.0f + 22 * i}, {.fill = 0x3366CC});
    page.Text(std::string(1, static_cast<char>('A' + i)), {.x = x + 7, .y = y - 10, .size = 7});
    page.Text(std::to_string(10 * i), {.x = 136, .y = y + 30.0f * i, .size = 7});
  }
  page.Line({150, y}, {150, y + 150});
  page.Line({150, y}, {350, y});
}
void DrawBarChart(TestPage& page) { DrawBarChartAt(page, 400); }

// With no service, the numbers by the axis have to give the chart away. The first two scales rise
// evenly, by 500 and by 5 %, and give 12 elements: five numbers, five bars and two axes. Uneven
// steps such as 12, 17, 31, numbers that fall on the way up, and years with a word beside each
// must leave the page whole.
TEST(Detection, ChartsAreFoundByTheirNumbersWithoutAService) {
  const struct {
    const char* what;
    std::array<const char*, 5> numbers;  // from the bottom
    const char* beside;
    std::string_view tree;
  } cases[] = {
      {"bars", {"0", "500", "1,000", "1,500", "2,000"}, "", "Page(Sect(Figure axct 12, Div 5))"},
      {"shares", {"-5.0 %", "0.0 %", "5.0 %", "10.0 %", "15.0 %"}, "", "Page(Sect(Figure axct 12, Div 5))"},
      {"amounts", {"12", "17", "31", "32", "56"}, "", "Page(Sect 17)"},
      {"numbered rows", {"5", "4", "3", "2", "1"}, "", "Page(Sect 17)"},
      {"years of a table", {"2018", "2019", "2020", "2021", "2022"}, "none", "Page(Sect 22)"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    TestPage page(595, 842);
    for (int i = 0; i < 5; ++i) {
      page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
      // Longer numbers begin further left, "0" at 135.8 and "1,000" at 119, so that all end near
      // 140, short of the axis at 150.
      page.Text(
          each.numbers[i],
          {.x = 140 - 4.2f * std::string_view(each.numbers[i]).size(), .y = 400.0f + 30 * i, .size = 7});
      page.Box({165.0f + 38 * i, 185.0f + 38 * i, 402, 430.0f + 22 * i}, {.fill = 0x3366CC});
      if (*each.beside) page.Text(each.beside, {.x = 190, .y = 400.0f + 30 * i, .size = 7});
    }
    page.Line({150, 402}, {150, 550});
    page.Line({150, 402}, {350, 402});
    EXPECT_EQ(TreeWith(page, nullptr), each.tree);
  }
}

// Each digit is a text of its own. The last ones, 2 to 8, are no scale.
TEST(Detection, NumbersOfChartsMayBePaintedDigitByDigit) {
  // Joined up, the scale reads 0.2, 0.4, 0.6, 0.8, 1.0 from the bottom. The chart is 15 digits and
  // points, five bars and two axes: 22.
  TestPage page(595, 842);
  for (int i = 0; i < 5; ++i) {
    page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
    const float y = 400.0f + 30 * i;
    const std::string last(1, "24680"[i]);
    // The pieces are set by the widths of Helvetica at size 7: 0.556 * 7 is about 3.9 for a digit,
    // 0.278 * 7 about 1.95 for the point.
    page.Text(i < 4 ? "0" : "1", {.x = 130, .y = y, .size = 7, .font = "Helvetica"});
    page.Text(".", {.x = 133.9f, .y = y, .size = 7, .font = "Helvetica"});
    page.Text(last, {.x = 135.85f, .y = y, .size = 7, .font = "Helvetica"});
    page.Box({165.0f + 38 * i, 185.0f + 38 * i, 402, 430.0f + 22 * i}, {.fill = 0x3366CC});
  }
  page.Line({150, 402}, {150, 550});
  page.Line({150, 402}, {350, 402});
  EXPECT_EQ(TreeWith(page, nullptr), "Page(Sect(Figure axct 22, Div 5))");
}

// The values run across here, 0 to 40 in steps of 50 units, and no axis is drawn. Only the height
// of the bars differs between the cases: at 14 units they make a chart of 15 elements, at 2.5 all
// 20 elements stay where they are.
TEST(Detection, ChartsOfLyingBarsAreFoundByTheNumbersBelow) {
  const struct {
    const char* what;
    float height;  // of a bar
    std::string_view tree;
  } cases[] = {{"bars with their names", 14, "Page(Sect(Figure axct 15, Div 5))"},
               {"boxes to tick", 2.5f, "Page(Sect 20)"}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    TestPage page(595, 842);
    for (int i = 0; i < 5; ++i) {
      // Bars follow each other at one and a half heights: 21 units for the high ones, 3.75 for the
      // flat ones.
      const float y = 402 + 1.5f * each.height * i;
      page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
      page.Text("Harbour", {.x = 117, .y = y + 4, .size = 7});
      page.Text(std::to_string(10 * i), {.x = 150 + 50.0f * i, .y = 390, .size = 7});
      page.Box({152, 200 + 35.0f * i, y, y + each.height}, {.fill = 0x3366CC});
    }
    EXPECT_EQ(TreeWith(page, nullptr), each.tree);
  }
}

// Eleven elements: four boxes, a word in each and three connectors. The connectors end exactly on
// the edges, such as the one from 180, where the left box ends, to 210, where the right one
// begins.
void DrawFlowChart(TestPage& page) {
  for (int i = 0; i < 4; ++i) {
    const float x = 120.0f + 90 * (i % 2), y = 400.0f + 70 * (i / 2);
    page.Box({x, x + 60, y, y + 40}, {.fill = std::nullopt, .stroke = 0});
    page.Text("step", {.x = x + 15, .y = y + 15, .size = 8});
  }
  page.Line({180, 420}, {210, 420});
  page.Line({180, 490}, {210, 490});
  page.Line({150, 440}, {150, 470});
}

// Four elements. The bar is 3 units above y, the numerator stands above it, the denominator below
// it, and "x =" on y itself.
void DrawFraction(TestPage& page, float y) {
  page.Text("x =", {.x = 200, .y = y});
  page.Text("a + b", {.x = 225, .y = y + 8});
  page.Line({224, y + 3}, {256, y + 3}, 0.5f);
  page.Text("c", {.x = 237, .y = y - 7});
}

// Each kind of region takes its content, and no word of the text around it. The lite edition knows no notes.
TEST(Detection, EachKindTakesItsContent) {
  // The page has 8 lines of running text, so Div 8 means that the region took all that was drawn
  // and no more. Higher counts show what has to stay out: the rule above the notes and the
  // signature under the stamp make 9, the three lines below the flow chart 11, and the four lines
  // that mention references 12.
  const struct {
    const char* what;
    void (*draw)(TestPage&);
    Box found;
    std::string_view tree;
  } cases[] = {
      {"bars with their labels",
       DrawBarChart,
       {{130, 352, 385, 552}, 0.9f, Box::kAxisChart},
       "Page(Sect(Figure axct 17, Div 8))"},
      {"boxes with their words",
       DrawFlowChart,
       {{118, 272, 398, 512}, 0.9f, Box::kFlowChart},
       "Page(Sect(Figure flwt 11, Div 8))"},
      {"a fraction",
       [](TestPage& page) { DrawFraction(page, 450); },
       {{196, 260, 440, 468}, 0.9f, Box::kFormula},
       "Page(Sect(Figure foml 4, Div 8))"},
      {"two charts in one box, each with its own labels",
       [](TestPage& page) {
         // One box spans both charts. The letters of this one stand at 390 and the numbers of the
         // lower one end at 270, and each has to go to its own chart.
         DrawBarChartAt(page, 400);
         DrawBarChartAt(page, 150);
       },
       {{130, 385, 135, 552}, 0.9f, Box::kAxisChart},
       "Page(Sect(Figure axct 17, Figure axct 17, Div 8))"},
      {"notes whose mark is a small asterisk",
       [](TestPage& page) {
         page.Line({60, 120}, {160, 120}, 0.5f);
         // The mark is a text of its own, which makes 3 elements with the two lines. The rule at
         // 120 lies above the box, which ends at 118.
         page.Text("*", {.x = 62, .y = 116.4f, .size = 3});
         page.Text("The first note, in small type", {.x = 66, .y = 108, .size = 8});
         page.Text("and how it goes on", {.x = 60, .y = 98, .size = 8});
       },
       {{55, 240, 92, 118}, 0.9f, Box::kFootnote},
       "Page(Sect(Decoration ftnt 3, Div 9))"},
      {"notes below a short rule",
       [](TestPage& page) {
         page.Line({60, 120}, {160, 120}, 0.5f);
         page.Text("1 The first note, in small type", {.x = 60, .y = 108, .size = 8});
         page.Text("and how it goes on", {.x = 60, .y = 98, .size = 8});
       },
       {{55, 240, 92, 118}, 0.9f, Box::kFootnote},
       "Page(Sect(Decoration ftnt 2, Div 9))"},
      {"numbered references",
       [](TestPage& page) {
         page.Text("References", {.x = 60, .y = 560});
         for (int i = 0; i < 8; ++i)
           page.Text("[" + std::to_string(i + 1) + "] A. Author: The title of a long paper, 2001",
                     {.x = 60, .y = 545.0f - 12 * i});
       },
       {{55, 400, 450, 570}, 0.9f, Box::kReferences},
       "Page(Sect(Decoration bibl 9, Div 8))"},
      {"references below text that names them",
       [](TestPage& page) {
         for (int i = 0; i < 4; ++i)
           page.Text("This text is for reference only, as one says", {.x = 60, .y = 650.0f - 12 * i});
         // The box ends at 555, below this heading at 560, yet the heading has to come along with
         // its eight entries.
         page.Text("7 References", {.x = 60, .y = 560});
         for (int i = 0; i < 8; ++i)
           page.Text("[" + std::to_string(i + 1) + "] A. Author: The title of a long paper, 2001",
                     {.x = 60, .y = 545.0f - 12 * i});
       },
       {{55, 400, 450, 555}, 0.9f, Box::kReferences},
       "Page(Sect(Decoration bibl 9, Div 12))"},
      {"a high chart close above text of its size",
       [](TestPage& page) {
         DrawFlowChart(page);
         // Far below the other boxes, but tied to them by the line from 140 to 400, which makes 13
         // elements. The text below has the size of the words in the boxes and starts right under
         // the box found, so neither its size nor a wide gap sets it apart.
         page.Box({120, 180, 100, 140}, {.fill = std::nullopt, .stroke = 0});
         page.Line({150, 140}, {150, 400});
         for (int i = 0; i < 3; ++i)
           page.Text("Text of the size of the words in the boxes", {.x = 120, .y = 92.5f - 9 * i, .size = 8});
       },
       {{118, 272, 98, 512}, 0.9f, Box::kFlowChart},
       "Page(Sect(Figure flwt 13, Div 11))"},
      {"a red stamp over a signature",
       [](TestPage& page) {
         page.Text("Jane Doe", {.x = 210, .y = 445});
         page.Image({200, 260, 420, 480}, 0xCC1111);
       },
       {{198, 262, 418, 482}, 0.9f, Box::kStamp},
       "Page(Sect(Figure stmp 1, Div 9))"},
      {"bars of a code",
       [](TestPage& page) {
         // The bars are by turns 1.5 and 2.5 units wide.
         for (int i = 0; i < 30; ++i) page.Box({200.0f + 4 * i, 201.5f + 4 * i + i % 2, 400, 440});
       },
       {{198, 322, 398, 442}, 0.9f, Box::kBarCode},
       "Page(Sect(Figure bcod 30, Div 8))"},
  };
  for (const auto& each : cases) {
    for (const Edition edition : kEditions) {
      const bool is_note = each.found.label == Box::kFootnote || each.found.label == Box::kReferences;
      if (is_note && edition == Edition::Lite) continue;
      SCOPED_TRACE(testing::Message() << each.what << (edition == Edition::Full ? ", full" : ", lite"));
      TestPage page(595, 842, edition);
      // Without it the lite edition would leave the letters and numbers of a chart in the text,
      // and the editions could not share one expected tree.
      page.options.restore_charts = true;
      for (int i = 0; i < 8; ++i)
        page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
      each.draw(page);
      EXPECT_EQ(TreeWith(page, each.found, edition), each.tree);
    }
  }
}

// Squares of 9 units on a grid of 10, from (200, 400): 6 by 6 of them measure 59 by 59 units, 12
// by 3 measure 119 by 29.
void DrawSquares(TestPage& page, int columns, int rows) {
  for (int i = 0; i < columns * rows; ++i) {
    const float x = 200.0f + 10 * (i % columns), y = 400.0f + 10 * (i / columns);
    page.Box({x, x + 9, y, y + 9}, {.fill = 0});
  }
}

TEST(Detection, EditionsDifferInWhatTheyAccept) {
  // Both editions get the same drawing and the same box. An edition that turns the box down leaves
  // everything in the section: 44 is 36 squares and the 8 lines of text, 12 is four boxes and
  // those lines.
  const struct {
    const char* what;
    void (*draw)(TestPage&);
    Box found;
    PerEdition<std::string_view> tree;
  } cases[] = {
      {"a square code in a box that is too large",
       [](TestPage& page) { DrawSquares(page, 6, 6); },
       {{190, 290, 390, 490}, 0.9f, Box::kQrCode},
       {.full = "Page(Sect(Figure qcod 36, Div 8))", .lite = "Page(Sect 44)"}},
      {"a flat code that fills its box",
       [](TestPage& page) { DrawSquares(page, 12, 3); },
       {{199, 320, 399, 430}, 0.9f, Box::kQrCode},
       {.full = "Page(Sect 44)", .lite = "Page(Sect(Figure qcod 36, Div 8))"}},
      {"a stamp in black",
       [](TestPage& page) {
         page.Box({200, 300, 400, 440}, {.fill = std::nullopt, .stroke = 0, .line_width = 3});
         page.Text("APPROVED", {.x = 202, .y = 413, .size = 20});
       },
       {{199, 301, 399, 441}, 0.9f, Box::kStamp},
       {.full = "Page(Sect 10)", .lite = "Page(Sect(Figure stmp 2, Div 8))"}},
      {"a picture that reaches into a bar chart",
       [](TestPage& page) {
         // The picture begins 12 units inside the box, which ends at 352. The full edition leaves
         // it out and takes the 17 elements of the chart; the lite one takes only 8 of the 18
         // drawn.
         DrawBarChart(page);
         page.Image({340, 420, 420, 500}, 0x3366CC);
       },
       {{130, 352, 385, 552}, 0.9f, Box::kAxisChart},
       {.full = "Page(Sect(Figure axct 17, Div 9))", .lite = "Page(Sect(Figure axct 8, Div 18))"}},
      {"two pies in one box, one of them in part",
       [](TestPage& page) {
         // Each pie is two halves side by side. The box ends at 290, so the last half, from 280 to
         // 310, is in it for a third of its width. The full edition leaves that half out and makes
         // one figure of 3; the lite one completes the pie and makes two.
         for (const float x : {150.0f, 250.0f}) {
           page.Box({x, x + 30, 400, 460}, {.fill = 0x3366CC});
           page.Box({x + 30, x + 60, 400, 460}, {.fill = 0xCC6633});
         }
       },
       {{145, 290, 395, 465}, 0.9f, Box::kPieChart},
       {.full = "Page(Sect(Figure pict 3, Div 9))",
        .lite = "Page(Sect(Figure pict 2, Figure pict 2, Div 8))"}},
      {"a pie that is not quite sure",
       [](TestPage& page) {
         // The score of 0.6 is enough for the full edition and too low for the lite one.
         page.Box({150, 180, 400, 460}, {.fill = 0x3366CC});
         page.Box({180, 210, 400, 460}, {.fill = 0xCC6633});
       },
       {{145, 215, 395, 465}, 0.6f, Box::kPieChart},
       {.full = "Page(Sect(Figure pict 2, Div 8))", .lite = "Page(Sect 10)"}},
      {"boxes without connectors",
       [](TestPage& page) {
         for (int i = 0; i < 4; ++i) {
           const float x = 120.0f + 65 * (i % 2), y = 400.0f + 45 * (i / 2);
           page.Box({x, x + 60, y, y + 40}, {.fill = 0x99CCFF});
         }
       },
       {{118, 248, 398, 488}, 0.9f, Box::kFlowChart},
       {.full = "Page(Sect 12)", .lite = "Page(Sect(Figure flwt 4, Div 8))"}},
      {"a short bar between two formulas",
       [](TestPage& page) {
         // The bar at 448 lies between the denominator at 463 and the numerator at 428. The full
         // edition makes one formula of all 9 elements; the lite one makes two of 4 and leaves the
         // bar in the text.
         DrawFraction(page, 470);
         page.Line({205, 448}, {215, 448}, 0.5f);
         DrawFraction(page, 420);
       },
       {{196, 260, 408, 490}, 0.9f, Box::kFormula},
       {.full = "Page(Sect(Figure foml 9, Div 8))",
        .lite = "Page(Sect(Figure foml 4, Figure foml 4, Div 9))"}},
  };
  for (const auto& each : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(testing::Message() << each.what << (edition == Edition::Full ? ", full" : ", lite"));
      TestPage page(595, 842, edition);
      for (int i = 0; i < 8; ++i)
        page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
      each.draw(page);
      EXPECT_EQ(TreeWith(page, each.found, edition), each.tree[edition]);
    }
  }
}

// The box holds only the plot. In the lite edition the chart gets its labels and its title, but not its
// caption; the full one goes by the box, unless it has cut a chart.
TEST(Detection, LiteChartsCollectTheTextAroundThem) {
  // There are 27 elements: 8 lines of text, 17 of the chart, a title and a caption. The full
  // edition takes just the five bars and two axes, 7 in all; the lite one takes 18 and leaves the
  // caption with the text.
  for (const Edition edition : kEditions) {
    TestPage page(595, 842, edition);
    page.options.restore_charts = true;
    for (int i = 0; i < 8; ++i)
      page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
    DrawBarChart(page);
    page.Text("Harvest in tons", {.x = 220, .y = 553, .size = 7});
    page.Text("Fig. 3: How much was brought in", {.x = 190, .y = 372, .size = 7});
    EXPECT_EQ(
        TreeWith(page, {{148, 352, 398, 552}, 0.9f, Box::kAxisChart}, edition),
        edition == Edition::Full ? "Page(Sect(Figure axct 7, Div 20))" : "Page(Sect(Figure axct 18, Div 9))");
  }
}

// A flat chart in a column: its labels are smaller than the text that goes on below.
TEST(Detection, LiteChartsLeaveTheTextBelowThem) {
  // The labels at 390 lie below the box, which ends at 398, and still belong to the 14 elements of
  // the chart. The column starts only 20 units further down and has to stay whole.
  TestPage page(595, 842, Edition::Lite);
  page.options.restore_charts = true;
  for (int i = 0; i < 6; ++i) {
    const float x = 160.0f + 50 * i;
    page.Box({x, x + 30, 400, 430.0f + 9 * i}, {.fill = 0x3366CC});
    page.Text("May", {.x = x + 5, .y = 390, .size = 7});
  }
  page.Line({150, 400}, {150, 490});
  page.Line({150, 400}, {450, 400});
  for (int i = 0; i < 9; ++i)
    page.Text("The text of the column, which goes on below it", {.x = 150, .y = 370.0f - 12 * i});
  EXPECT_EQ(TreeWith(page, {{148, 452, 398, 492}, 0.9f, Box::kAxisChart}, Edition::Lite),
            "Page(Sect(Figure axct 14, Div 9))");
}

// In the lite edition labels are taken only for callers who want charts restored.
TEST(Detection, OptionsSayHowMuchIsDone) {
  // Each page has 25 elements, 17 of them in the chart. Level 0 ends the step at once. At level 3
  // the full edition finds nothing, while the lite one works as at 1 and 2. With no service the
  // full edition still finds the chart by its numbers, and the lite one stops.
  const struct {
    const char* what;
    int level;
    bool restores_charts, has_service;
    PerEdition<std::string_view> tree;
  } cases[] = {
      {"off", 0, true, true, {.full = "Page(Sect 25)", .lite = "Page(Sect 25)"}},
      {"everything is looked at",
       1,
       true,
       true,
       {.full = "Page(Sect(Figure axct 17, Div 8))", .lite = "Page(Sect(Figure axct 17, Div 8))"}},
      {"after the analyses",
       2,
       true,
       true,
       {.full = "Page(Sect(Figure axct 17, Div 8))", .lite = "Page(Sect(Figure axct 17, Div 8))"}},
      {"charts are not restored",
       2,
       false,
       true,
       {.full = "Page(Sect(Figure axct 17, Div 8))", .lite = "Page(Sect(Figure axct 7, Div 18))"}},
      {"an unknown level",
       3,
       true,
       true,
       {.full = "Page(Sect 25)", .lite = "Page(Sect(Figure axct 17, Div 8))"}},
      {"no service", 2, true, false, {.full = "Page(Sect(Figure axct 17, Div 8))", .lite = "Page(Sect 25)"}},
  };
  for (const auto& each : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(testing::Message() << each.what << (edition == Edition::Full ? ", full" : ", lite"));
      TestPage page(595, 842, edition);
      page.options.detection_model = each.level;
      page.options.restore_charts = each.restores_charts;
      for (int i = 0; i < 8; ++i)
        page.Text("A line of running text above all", {.x = 60, .y = 780.0f - 14 * i});
      DrawBarChart(page);
      const Box found{{130, 352, 385, 552}, 0.9f, Box::kAxisChart};
      EXPECT_EQ(each.has_service ? TreeWith(page, found, edition) : TreeWith(page, nullptr),
                each.tree[edition]);
    }
  }
}

// Boxes come back within a unit, also from a picture whose blanks are closed up.
TEST(Detection, BoxesComeBackFromThePicture) {
  TestPage page(595, 842);
  DrawPage(page);
  for (const bool closes_blanks : {false, true}) {
    const std::optional<PagePicture> picture = PrepareModelInput(
        page.Elements(), {.longest_side = 1000, .keeps_scale = false, .closes_blanks = closes_blanks});
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->rescaler.has_value(), closes_blanks);
    // The first box is a drawing, the second the block of text above, whose lines stand at 780 to
    // 724. Between them is a blank of some 300 units, which is what gets closed up.
    for (const CJXQDFLR_Rect& box : {CJXQDFLR_Rect{100, 300, 300, 420}, CJXQDFLR_Rect{60, 200, 730, 785}}) {
      const CJXQDFLR_Rect back = picture->ToPage(picture->ToPicture(box));
      for (const Side side : base::kSides) EXPECT_NEAR(back.Edge(side), box.Edge(side), 1.01f);
    }
    // One that ends in the blank below the text does not reach the figures.
    EXPECT_GT(picture->ToPage(picture->ToPicture({60, 200, 600, 785})).bottom, 430);
  }
}

// The path has a point far above what it paints.
TEST(Detection, BlanksAreClosedWhereOnlyTheBoxOfAPathReaches) {
  TestPage page(595, 842);
  page.Text("A line of running text above all", {.x = 60, .y = 600});
  // The first part is a mere point at (150, 800), the second a rectangle from 100 to 140. So the
  // path's box covers the blank below the text at 600, though nothing is painted there.
  page.Path("150 800 m 150 800 l h 100 100 m 200 100 l 200 140 l 100 140 l h", {.fill = 0x336699});
  const std::optional<PagePicture> picture =
      PrepareModelInput(page.Elements(), {.longest_side = 500, .keeps_scale = false, .closes_blanks = true});
  ASSERT_TRUE(picture);
  ASSERT_TRUE(picture->rescaler);
  // Two units inside the rectangle on each side, which leaves room for rounding to whole pixels.
  // Both ends must show the fill, 0x336699 with full alpha in front.
  const ModelDetection bar = picture->ToPicture({102, 198, 102, 138});
  for (const float y : {bar.y0, bar.y1}) {
    EXPECT_EQ(picture->bitmap.GetPixel(static_cast<int>(bar.x0), static_cast<int>(y)), 0xFF336699);
  }
}

}  // namespace
}  // namespace layout
