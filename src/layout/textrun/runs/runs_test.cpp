/*
 * Checks the passes that cut a line into runs or give the runs baselines. A test draws objects on
 * the page of a TestLine, hands one pass to After and compares the text that comes back, in which
 * | parts the runs, # stands for a picture or a drawn line and braces hold decorations. Tests that
 * depend on a certain division set the runs by hand first. Positions are chosen so that the rule
 * under test decides, at 0.6 of the font size per character.
 */
#include "layout/elements/text_element.h"
#include "layout/textrun/runs/baseline_organizer.h"
#include "layout/textrun/runs/height_organizer.h"
#include "layout/textrun/runs/hyphen_organizer.h"
#include "layout/textrun/runs/interval_organizer.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;
using test::TextStyle;

TEST(RangeOrganizer, WideGapsAndPicturesEndRuns) {
  TestLine line;
  line.page().Text("Name:", {.x = 10, .y = 50});
  line.page().Text("Smith", {.x = 44, .y = 50});  // 4 further on, where the run is some 8 high
  // "Smith" ends near 74, so the gap here is about 36 against a limit of 0.6 × 8 = 4.8, while the
  // 4 before "Smith" stays below it.
  line.page().Text("Born:", {.x = 110, .y = 50});
  // Ends at 150, and the next text begins at 152. A gap of 2 would not end a run, so the cut
  // behind the picture comes from its not being text.
  line.page().Image({142, 150, 50, 57});
  line.page().Text("1970", {.x = 152, .y = 50});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_IntervalOrganizer::Process), "Name:Smith|Born:|#|1970");
}

struct Piece {
  std::string_view text;
  float size = 10;
  float raised = 0;
};

// Pieces with objects of their own, one behind the other.
std::string AfterHeights(std::initializer_list<Piece> pieces) {
  TestLine line;
  float x = 10;
  for (const auto& [text, size, raised] : pieces) {
    line.page().Text(text, {.x = x, .y = 50 + raised, .size = size});
    // Counts characters and not bytes: "x²+y²" has 5 characters in 7 bytes. "HIDE" at size 10
    // moves x on by 24, so the pieces leave no gap that could matter.
    x += 0.6f * size * static_cast<float>(CJXQ_WideString::FromUTF8(text).size());
  }
  return line.After(CJXQDFLR_TextRun_HeightOrganizer::Process);
}

TEST(HeightOrganizer, EachRunHasOneSize) {
  // The raised characters share one text object, so that case also shows that an object is cut
  // inside. In the bracket case the pieces have one font size, so a check of font sizes alone
  // would not pass it.
  const struct {
    const char* what;
    std::initializer_list<Piece> pieces;
    const char* runs;
  } cases[] = {
      {"one size", {{"HIDE"}, {"BOLD"}}, "HIDEBOLD"},
      {"a footnote mark", {{"HIDE"}, {"1", 5, 4}, {"BOLD"}}, "HIDE|1|BOLD"},
      {"raised characters of the font", {{"x²+y²"}}, "x|²|+y|²"},
      {"a bracket goes with what it encloses",
       {{"HIDE"}, {"("}, {"BOLD"}, {")"}, {"HIDE"}},
       "HIDE|(BOLD)|HIDE"},
      {"a dash at half height", {{"HIDE"}, {"-"}, {"BOLD"}}, "HIDE-BOLD"},
  };
  for (const auto& c : cases) EXPECT_EQ(AfterHeights(c.pieces), c.runs) << c.what;
}

// In vertical lines as well, although the columns of both would count as one row.
TEST(HeightOrganizer, SmallDotsOfVerticalTextStandApart) {
  TestLine line(Edition::Full, {BlockRotation::kUpright, WritingDirection::kVerticalRightToLeft});
  line.page().Ideographs(u"中", {.x = 50, .y = 200, .size = 20});
  line.page().Ideographs(u"・", {.x = 55, .y = 188, .size = 10});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_HeightOrganizer::Process), "中|・");
}

TEST(HeightOrganizer, UnderlinedWordsStandApart) {
  TestLine line;
  line.page().Text("some pages here", {.x = 10, .y = 50});
  // Lies under "pages" alone: five characters of 6 bring that word to 40, and five more end it at
  // 70.
  line.page().Line({40, 48}, {70, 48});
  const auto underline = [](LineEdit& edit) {
    const int items[] = {1};
    // Item 0 is the text and item 1 the drawn line, so the cut before item 1 leaves the drawn line
    // as runs[1].
    const StructureList runs = edit.CutAt(*edit.children[0], items);
    runs[1]->SetType(StructureType::kDecoration);
    runs[1]->SetAttr(attr::kDecoration, Decoration::kUnderline);
    // The run moves from the children to the decorations. Without the erase the line would hold it
    // twice.
    std::erase(edit.children, runs[1]);
    edit.decorations = {runs[1]};
  };
  // Only prepares the line, so its string is dropped. The pass below starts from the decoration
  // made here.
  line.After(underline);
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_HeightOrganizer::Process), "{#}some|pages|here");
}

// The baseline falls by 12 from "upper" to "lower" and by 1 from there to "words". The first step
// begins a new row, the second does not.
TEST(BaselineOrganizer, RunsStayInOneRow) {
  TestLine line;
  line.page().Text("upper", {.x = 10, .y = 60});
  line.page().Text("lower", {.x = 40, .y = 48});
  line.page().Text("words", {.x = 70, .y = 47});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_BaselineOrganizer::CutAtRowChanges), "upper|lowerwords");
}

// The same line in each direction: text of size 20 with a raised character of size 8.
TEST(BaselineOrganizer, MeasuresBaselinesAndShifts) {
  const struct {
    BlockRotation rotation;
    float angle;
    CJXQ_PointF up;
  } cases[] = {
      {BlockRotation::kUpright, 0, {0, 1}},
      {BlockRotation::kQuarterTurn, -90, {1, 0}},
      {BlockRotation::kHalfTurn, 180, {0, -1}},
      {BlockRotation::kThreeQuarterTurns, 90, {-1, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.angle);
    TestLine line(Edition::Full, {c.rotation, WritingDirection::kLeftToRight});
    const auto draw = [&](std::string_view text, float along, float raised, float size) {
      // Up turned clockwise by a quarter. For up {1, 0} this is {0, -1}: the text runs down the
      // page, and the "2", 48 along and 9 raised, is drawn at 209, 152.
      const CJXQ_PointF right{c.up.y, -c.up.x};
      line.page().Text(text, {.x = 200 + along * right.x + raised * c.up.x,
                              .y = 200 + along * right.y + raised * c.up.y,
                              .size = size,
                              .angle = c.angle});
    };
    draw("BODY", 0, 0, 20);
    // "BODY" takes 4 × 0.6 × 20 = 48, so the small character begins where it ends.
    draw("2", 48, 9, 8);
    line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
    line.After(CJXQDFLR_TextRun_BaselineOrganizer::SetBaselines);

    const StructureSpan runs = Children(*line);
    EXPECT_NEAR(runs[1]->GetAttr(attr::kBaselineShift) - runs[0]->GetAttr(attr::kBaselineShift), 9, 0.05);
    EXPECT_NEAR(runs[0]->GetAttr(attr::kBaselineShift), 0, 1.5);  // small characters count for little
    const CJXQDFLR_Rect* baseline = runs[0]->FindAttr(attr::kBaseline);
    // Leaves the test when there is no baseline, since the next line reads through the pointer.
    ASSERT_TRUE(baseline);
    // In text turned by a quarter the baseline is upright and its place is an x, otherwise it is a
    // y. "BODY" is not raised, so the place is 200 in both cases.
    EXPECT_NEAR(c.up.x != 0 ? baseline->left : baseline->bottom, 200, 0.05);
  }
}

// Or else the plain text beside a fraction with a long numerator would count as lowered.
TEST(BaselineOrganizer, FractionsDoNotMoveTheBaseline) {
  TestLine line;
  line.page().Text("so", {.x = 20, .y = 96});
  // The baselines 104 and 88 lie evenly about the 96 of "so". A mean by characters would give (18
  // × 104 + 88) / 19, about 103, and "so" would seem to lie 7 too low.
  line.page().Text("the sum of squares", {.x = 60, .y = 104});
  line.page().Text("n", {.x = 100, .y = 88});
  line.page().Line({58, 99.5f}, {170, 99.5f}, 0.5f);
  const auto element = [&](int i) { return &line.page().Element(i); };
  line.SetRuns({{element(0)}, {element(1), element(2), element(3)}});
  // The type must be set before SetBaselines runs, as it is what marks the second run as a
  // formula.
  line.After([](LineEdit& edit) { edit.children.back()->SetType(StructureType::kFormula); });
  line.After(CJXQDFLR_TextRun_BaselineOrganizer::SetBaselines);
  EXPECT_NEAR(Children(*line)[0]->GetAttr(attr::kBaselineShift), 0, 0.05);
}

TEST(HyphenOrganizer, WordThatGoesOnInTheNextLine) {
  // The hyphen stays in its run after a digit, before a digit and in a web address. Three equal
  // letters before it still count as a word, four do not.
  const struct {
    const char *line, *next, *organized;
  } cases[] = {
      {"an exam-", "ple", "an exam|-"}, {"1999-", "ple", "1999-"},
      {"an exam-", "12", "an exam-"},   {"so aaaa-", "ple", "so aaaa-"},
      {"aaa-", "ple", "aaa|-"},         {"see www.example.org/a-", "page", "see www.example.org/a-"},
  };
  for (const auto& c : cases) {
    TestLine line;
    line.page().Text(c.line, {.x = 10, .y = 62});
    line.page().Text(c.next, {.x = 10, .y = 50});
    line.SetRuns({{&line.page().Element(0)}});
    CJXQDFLR_StructureElement& next = NewGroup(line.page().context(), StructureType::kLine,
                                               {&NewLeaf(line.page().context(), StructureType::kSpan,
                                                         {&line.page().Element(1)}, ContentsKind::kTextRun)},
                                               ContentsKind::kFlow);
    {
      // The edit ends with this block, before the line is read below.
      LineEdit edit(*line, {.next = &next});
      CJXQDFLR_TextRun_HyphenOrganizer::Process(edit);
    }
    EXPECT_EQ(TestLine::Describe(*line), c.organized);
    // Also fails when a run that was left whole has been given the type of a hyphen.
    EXPECT_EQ(Children(*line).back()->Is(StructureType::kHyphen), Children(*line).size() == 2);
  }
}

}  // namespace
}  // namespace layout
