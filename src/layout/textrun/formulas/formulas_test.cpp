/*
 * Draws small lines of text, signs and bars on a test page, arranges the drawn objects as runs of
 * a line, applies the formula passes and checks the resulting tree. SetRunsOf gives the usual
 * arrangement, and StackRuns adds the stacks that some passes expect to find. Other tests build
 * the runs by hand where the grouping itself matters. Page coordinates grow upwards, so of two
 * texts the one with the larger y is the upper row, and the expected strings show the order in
 * which the parts are read.
 */
#include "layout/elements/text/span_text.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/textrun/formulas/formula_organizer.h"
#include "layout/textrun/formulas/formula_passes.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

size_t CountFormulas(const CJXQDFLR_StructureElement& line) {
  return CollectDescendants(line, StructureType::kFormula).size();
}

// Every object is a run of its own; a bar is a decoration.
void SetRunsOf(TestLine& line) {
  std::vector<ElementList> runs;
  ElementList bars;
  for (CJXQDFLR_ContentElement* element : line.page().Elements()) {
    if (element->IsText()) {
      runs.push_back({element});
    } else {
      // Bars are kept out of the runs and end up together in a single decoration, however many
      // there are.
      bars.push_back(element);
    }
  }
  line.SetRuns(runs);
  // Sorting puts the runs in reading order whatever the order of drawing, which StackRuns needs
  // because it compares neighbours.
  line.After([](LineEdit& edit) { edit.Sort(); });
  if (bars.empty()) return;
  CJXQDFLR_StructureElement& bar = NewLeaf(line.page().context(), StructureType::kDecoration, bars);
  LineEdit(*line).decorations.push_back(&bar);
}

// Runs above each other make a stack.
void StackRuns(LineEdit& edit) {
  StructureList runs;
  // The children are taken out first, so the list can be rebuilt while they are walked through.
  for (CJXQDFLR_StructureElement* run : std::exchange(edit.children, {})) {
    // A run is compared with the last entry alone, which may be a stack already; a third run above
    // the same place would then give a stack within a stack. Boxes that merely touch share no
    // length and stay apart.
    if (runs.empty() || !edit.Along(*runs.back()).Intersection(edit.Along(*run)).HasLength()) {
      runs.push_back(run);
      continue;
    }
    StructureList rows{runs.back(), run};
    // The rows are ordered across the line, since the run that came first along it may be the
    // lower one.
    SortElementsByOrientation(rows, edit.frame, kHead);
    runs.back() = &NewGroup(edit.context(), StructureType::kSpan, rows, ContentsKind::kStacked,
                            edit.element.GetOrientation());
  }
  edit.children = std::move(runs);
}

TEST(Formulas, AreToldFromText) {
  const struct {
    const char* what;
    void (*draw)(test::TestPage&);
    size_t formulas;
  } cases[] = {
      {"a fraction",
       [](test::TestPage& page) {
         page.Text("so", {.x = 20, .y = 96});
         page.Text("a+b", {.x = 60, .y = 104});
         page.Text("c-d", {.x = 60, .y = 88});
         // The bar at 99.5 runs between the baselines 104 and 88 and spans 58 to 80, so it covers
         // both rows but not the word at 20.
         page.Line({58, 99.5f}, {80, 99.5f}, 0.5f);
       },
       1},
      {"an underline",
       [](test::TestPage& page) {
         page.Text("so", {.x = 20, .y = 96});
         page.Text("a+b", {.x = 60, .y = 96});
         // The bar has text above it and nothing below, which sets an underline apart from a
         // fraction.
         page.Line({58, 93.5f}, {80, 93.5f}, 0.5f);
       },
       0},
      {"a sum with a limit",
       [](test::TestPage& page) {
         page.Ideographs(u"∑", {.x = 60, .y = 96, .size = 16});
         // The limit starts at the same x as the sign and so shares length with it, while the
         // words at 90 stand clear.
         page.Text("i=1", {.x = 60, .y = 86, .size = 6});
         page.Text("and then", {.x = 90, .y = 96});
       },
       1},
      {"a sum alone",
       [](test::TestPage& page) {
         // With nothing above or below it the sign has no companions, and a sign by itself makes
         // no formula.
         page.Ideographs(u"∑", {.x = 60, .y = 96, .size = 16});
         page.Text("and then", {.x = 90, .y = 96});
       },
       0},
      {"plain text",
       [](test::TestPage& page) {
         page.Text("one", {.x = 20, .y = 96});
         page.Text("two", {.x = 50, .y = 96});
       },
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestLine line;
    c.draw(line.page());
    SetRunsOf(line);
    // The count is taken before the pass and compared afterwards, so content that is lost or
    // doubled on the way is noticed even where the number of formulas is right.
    const size_t content = GetContentElementsDeep(*line).size();
    line.After(CJXQDFLR_TextRun_FormulaOrganizer::Process);
    EXPECT_EQ(CountFormulas(*line), c.formulas);
    EXPECT_EQ(GetContentElementsDeep(*line).size(), content);
  }
}

TEST(Formulas, HoldTheLimitsOfAnIntegralThatStandAboveEachOther) {
  TestLine line;
  line.page().Ideographs(u"∫", {.x = 60, .y = 96, .size = 16});
  // Both limits start at 77, beside the sign and not over it. They overlap each other, so
  // StackRuns makes them a pair before the organizer sees them.
  line.page().Text("b", {.x = 77, .y = 108, .size = 6});
  line.page().Text("a", {.x = 77, .y = 90, .size = 6});
  line.page().Text("and then", {.x = 100, .y = 96});
  SetRunsOf(line);
  line.After(StackRuns);
  line.After(CJXQDFLR_TextRun_FormulaOrganizer::Process);
  const StructureList formulas = CollectDescendants(*line, StructureType::kFormula);
  ASSERT_EQ(formulas.size(), 1u);
  // The sign and its two limits make three; the words behind them must stay outside.
  EXPECT_EQ(Content(*formulas[0]).size(), 3u);
}

TEST(Formulas, EquationsBelowEachOtherAreReadOneAfterTheOther) {
  TestLine line;
  for (const auto& [text, x] : {std::pair("x", 60.0f), {"+", 70}, {"y", 80}, {"=", 90}, {"7", 100}})
    line.page().Text(text, {.x = x, .y = 108});
  for (const auto& [text, x] : {std::pair("z", 60.0f), {"-", 70}, {"w", 80}, {"=", 90}, {"3", 100}})
    line.page().Text(text, {.x = x, .y = 92});
  SetRunsOf(line);
  // The characters of both rows share their x positions, so this makes five stacks of two, such as
  // x over z.
  line.After(StackRuns);
  line.After(CJXQDFLR_TextRun_FormulaOrganizer::Process);
  const StructureList formulas = CollectDescendants(*line, StructureType::kFormula);
  ASSERT_EQ(formulas.size(), 1u);
  // Reading stack by stack would give "xz+-yw==73" instead.
  EXPECT_EQ(TextOf(*formulas[0]).UTF8Encode(), "x+y=7z-w=3");
}

// Beside brackets the bar is no decoration. The parts of a long fraction do not mix.
TEST(Formulas, FractionsInBracketsAreReadRowByRow) {
  TestLine line;
  // The parts of the two rows start at 62 and 84 above and at 60 and 72 below. Ordered by x alone
  // they would be read as "da+be+f+c".
  line.page().Text("(", {.x = 50, .y = 96});
  line.page().Text("a+b", {.x = 62, .y = 104});
  line.page().Text("+c", {.x = 84, .y = 104});
  line.page().Text("d", {.x = 60, .y = 88});
  line.page().Text("e+f", {.x = 72, .y = 88});
  line.page().Text(")", {.x = 104, .y = 96});
  line.page().Line({58, 99.5f}, {100, 99.5f}, 0.5f);
  std::vector<ElementList> runs;
  for (CJXQDFLR_ContentElement* element : line.page().Elements()) runs.push_back({element});
  line.SetRuns(runs);
  line.After([](LineEdit& edit) {
    // The bar was drawn last and is still the last child here, so its type has to be set before
    // the sort moves it.
    edit.children.back()->SetType(StructureType::kFigure);
    edit.Sort();
  });
  line.After(CJXQDFLR_TextRun_FormulaOrganizer::Process);
  const StructureList formulas = CollectDescendants(*line, StructureType::kFormula);
  ASSERT_EQ(formulas.size(), 1u);
  // The brackets do not appear in the text of the formula.
  EXPECT_EQ(TextOf(*formulas[0]).UTF8Encode(), "a+b+cde+f");
}

// Each letter stands above another one, and would be read with it.
TEST(Formulas, LiteFractionsAreTwoRunsAboveEachOther) {
  for (const bool is_in_brackets : {false, true}) {
    TestLine line(Edition::Lite);
    line.page().Text("so", {.x = 20, .y = 96});
    line.page().Text("a", {.x = 62, .y = 104});
    line.page().Text("b", {.x = 82, .y = 104});
    line.page().Text("c", {.x = 62, .y = 88});
    line.page().Text("d", {.x = 82, .y = 88});
    line.page().Line({58, 99.5f}, {94, 99.5f}, 0.5f);
    SetRunsOf(line);
    if (is_in_brackets) {
      // Moves the bar from the decorations to the children, where it stands when there are
      // brackets, so both places are covered by the same expectations.
      line.After([](LineEdit& edit) { edit.children.push_back(std::exchange(edit.decorations, {})[0]); });
    }
    line.After(CJXQDFLR_TextRun_FormulaOrganizer::StackFractions);
    const auto stack = std::ranges::find(Children(*line), ContentsKind::kStacked,
                                         &CJXQDFLR_StructureElement::GetContentsKind);
    ASSERT_NE(stack, Children(*line).end());
    ASSERT_EQ(Children(**stack).size(), 2);
    // The columns are a over c and b over d; the stack must hold the rows "ab" and "cd".
    EXPECT_EQ(TextOf(*Children(**stack)[0]).UTF8Encode(), "ab");
    EXPECT_EQ(TextOf(*Children(**stack)[1]).UTF8Encode(), "cd");
  }
}

// Signs that stand right above each other may be one run when the bar is looked at.
TEST(Formulas, ARunMayHoldPartsOfBothRowsOfAFraction) {
  TestLine line;
  for (const float y : {104.0f, 88.0f}) {
    line.page().Text("a", {.x = 60, .y = y});
    line.page().Text("-", {.x = 70, .y = y});
  }
  line.page().Line({58, 99.5f}, {80, 99.5f}, 0.5f);
  const auto element = [&](int i) { return &line.page().Element(i); };
  // Elements 0 and 1 are the upper row, 2 and 3 the lower one. The third run holds the minus signs
  // of both rows, so its own box spans the bar.
  line.SetRuns({{element(0)}, {element(2)}, {element(1), element(3)}, {element(4)}});
  line.After([](LineEdit& edit) { edit.children.back()->SetType(StructureType::kFigure); });
  line.After(CJXQDFLR_TextRun_FormulaOrganizer::Process);
  const StructureList formulas = CollectDescendants(*line, StructureType::kFormula);
  ASSERT_EQ(formulas.size(), 1u);
  EXPECT_EQ(TextOf(*formulas[0]).UTF8Encode(), "a-a-");
}

// Such as the cases behind a brace.
TEST(Formulas, RowsWithoutABarAreReadOneAfterTheOther) {
  TestLine line;
  for (const float y : {104.0f, 88.0f}) {
    line.page().Text("1", {.x = 60, .y = y});
    line.page().Text("if", {.x = 80, .y = y});
  }
  const auto element = [&](int i) { return &line.page().Element(i); };
  line.SetRuns({{element(0), element(1)}, {element(2), element(3)}});
  line.After([](LineEdit& edit) {
    const StructureList rows = std::exchange(edit.children, {});
    // The rows are wrapped into a stacked formula by hand, which tests FlattenFormulas without the
    // passes that come before it.
    edit.children.push_back(&NewGroup(edit.context(), StructureType::kFormula, rows, ContentsKind::kStacked,
                                      edit.element.GetOrientation()));
    FlattenFormulas(edit);
  });
  // Read by columns this would be "11ifif".
  EXPECT_EQ(TextOf(*Children(*line)[0]).UTF8Encode(), "1if1if");
}

TEST(Formulas, LinesWithoutTextAreOneDrawing) {
  TestLine line(Edition::Full, {BlockRotation::kUpright, WritingDirection::kRightToLeft});
  line.page().Line({20, 50}, {40, 50});
  line.page().Line({60, 50}, {80, 60});
  line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
  line.After(CJXQDFLR_TextRun_FormulaOrganizer::Process);
  ASSERT_EQ(Children(*line).size(), 1);
  EXPECT_TRUE(Children(*line)[0]->Is(StructureType::kDecoration));
  // The line was set up as running from right to left, but without text it is expected to end with
  // the default orientation.
  EXPECT_EQ(line->GetOrientation(), BlockOrientation());
}

}  // namespace
}  // namespace layout
