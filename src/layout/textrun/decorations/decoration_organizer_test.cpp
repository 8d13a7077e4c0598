/*
 * Draws small pages, runs the organizer on a line built from them, and compares a short text that
 * describes the result. Decorate builds the line from a page with graphics and text in separate
 * leaves, checks that the tree is sound and no graphic is lost, and names each mark with the text
 * along it. The later tests build lines of their own where stacked rows, a lone rule or mixed
 * directions matter.
 */
#include "layout/textrun/decorations/decoration_organizer.h"

#include "layout/elements/tree/tree_walk.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;
using test::TestPage;

// A mark with underline values gets their kind in front of its code, as in "dotted udli". The
// names in `kKinds` must stand in the order of the enum, as its value is the index.
std::string NameOf(const CJXQDFLR_StructureElement& mark) {
  std::string name;
  if (const UnderlineValues* values = mark.FindAttr(attr::kUnderlineValues)) {
    constexpr const char* kKinds[] = {"double ", "dotted ", "wavy "};
    name = kKinds[static_cast<int>(values->kind)];
  }
  return name + LettersOf(static_cast<Code>(mark.GetAttr(attr::kDecoration)));
}

// All graphics stand beside the text at first. Returns the marks, each with the text elements that lie along
// it, and then the runs: "udli(TWO) ONE TWO THREE".
std::string Decorate(TestPage& page, BlockOrientation orientation = {}) {
  ElementList texts;
  StructureList children;
  for (CJXQDFLR_ContentElement* element : page.Elements()) {
    if (element->IsText()) {
      texts.push_back(element);
    } else {
      children.push_back(&NewLeaf(page.context(), StructureType::kDecoration, {element},
                                  ContentsKind::kContent, orientation));
    }
  }
  // All text goes into one leaf behind the graphics, so every break in the result was made by the
  // organizer.
  children.push_back(
      &NewLeaf(page.context(), StructureType::kSpan, texts, ContentsKind::kTextRun, orientation));
  CJXQDFLR_StructureElement& line =
      NewGroup(page.context(), StructureType::kLine, children, ContentsKind::kFlow, orientation);
  // All children but the one leaf of text.
  const size_t graphics = children.size() - 1;
  // The line needs an owner: DemoteInvisibleDecorations returns early without one, and the case of
  // white on white would fail.
  NewGroup(page.context(), StructureType::kSection, {&line}, ContentsKind::kFlow, orientation);
  {
    // The scope ends the edit before the tree is checked and read.
    LineEdit edit(line);
    CJXQDFLR_TextRun_DecorationOrganizer::Process(edit);
  }
  EXPECT_EQ(CheckTree(line), std::nullopt);
  const ElementList after = GetContentElementsDeep(line);
  // Marks may be fused or moved, but each graphic must still be there once.
  EXPECT_EQ(std::ranges::count_if(after, [](const auto* element) { return !element->IsText(); }), graphics);

  std::string text;
  const ReadingFrame frame(orientation);
  for (const CJXQDFLR_StructureElement* mark : LeadingChildren(line)) {
    text += NameOf(*mark) + "(";
    for (const CJXQDFLR_ContentElement* element : after) {
      // Allows 2 at either end. An underline from 34 to 52 reaches from 32 to 54 and so takes in
      // TWO, but neither ONE, which ends at 28, nor THREE, which starts at 58.
      const bool lies_along = frame.Along(BoxOf(*mark)).Inflated(2, 2).Contains(frame.Along(BoxOf(*element)));
      if (element->IsText() && lies_along) text += GetElementText(*element).UTF8Encode();
    }
    text += ") ";
  }
  // Keeps what follows the marks. Without any brace rfind gives npos, and adding 1 wraps it to 0,
  // so the whole description is kept.
  return text + TestLine::Describe(line).substr(TestLine::Describe(line).rfind('}') + 1);
}

// Each letter is 6 wide: ONE from 10, TWO from 34, THREE from 58 to 88.
TEST(DecorationOrganizer, MarksLieOnTheirWords) {
  // The text stands at y = 50, and the height of a stroke decides its kind: 48 is under the word,
  // 52.5 goes through it and 58 lies over it. In the results "|" parts the children of the line
  // and "#" is a drawing that stayed among them. Strokes from 95 on lie behind THREE, so their
  // mark has no text in its brackets.
  const struct {
    const char* what;
    const char *below, *above;  // painted before the text and after it
    const char* line;
  } cases[] = {
      {"nothing", "", "", "ONE TWO THREE"},
      {"an underline", "", "0.6 w 34 48 m 52 48 l S", "udli(TWO) ONETWOTHREE"},
      {"two of them", "", "0.4 w 34 48.5 m 52 48.5 l S 34 47 m 52 47 l S", "double udli(TWO) ONETWOTHREE"},
      {"a dashed one", "", "0.6 w [2 2] 0 d 34 48 m 52 48 l S", "dotted udli(TWO) ONETWOTHREE"},
      {"struck out", "", "0.6 w 34 52.5 m 52 52.5 l S", "lith(TWO) ONETWOTHREE"},
      {"a line over it", "", "0.6 w 34 58 m 52 58 l S", "ovne(TWO) ONETWOTHREE"},
      {"a ground", "1 1 0 rg 34 47 18 12 re f", "", "bckg(TWO) ONETWOTHREE"},
      {"a highlight", "", "1 1 0 rg 34 47 18 12 re f", "hilt(TWO) ONETWOTHREE"},
      {"a ground in two pieces", "1 1 0 rg 34 47 6 12 re f 40 47 12 12 re f", "", "bckg(TWO) ONETWOTHREE"},
      {"white on white", "", "1 G 0.6 w 34 48 m 52 48 l S", "sold(TWO) ONETWOTHREE"},
      {"four strokes around a word", "",
       "0.5 w 33 47 m 53 47 l S 33 59 m 53 59 l S 33 47 m 33 59 l S 53 47 m 53 59 l S",
       "sold(TWO) ONE|TWO|THREE"},
      {"dots that lead on", "", "1 w [1 2] 0 d 95 50 m 150 50 l S", "ONE TWO THREE|#"},
      {"a dash beside it", "", "0.6 w 95 53.5 m 101 53.5 l S", "ONE TWO THREE|#"},
      {"a blank drawn a little high", "", "0.6 w 95 52.5 m 150 52.5 l S", "udli() ONE TWO THREE"},
      {"a stroke in a gap", "", "0.6 w 29 48 m 33 48 l S", "ONE|#|TWO THREE"},
  };
  for (const auto& c : cases) {
    // Both editions must give the same result.
    for (const Edition edition : {Edition::Full, Edition::Lite}) {
      TestPage page(200, 200, edition);
      page.Draw(c.below);
      page.Text("ONE TWO THREE", {.x = 10, .y = 50});
      page.Draw(c.above);
      EXPECT_EQ(Decorate(page), c.line) << c.what;
    }
  }
}

// What is there and cannot be seen does not stand among the words.
TEST(DecorationOrganizer, WhiteTextUnderWhitePaintGoesWithIt) {
  // The fill from 33 to 53 is painted after TWO and covers it. The word is still found along the
  // mark, but is gone from between ONE and THREE.
  TestPage page;
  page.Text("ONE", {.x = 10, .y = 50});
  page.Text("TWO", {.x = 34, .y = 50, .color = 0xFFFFFF});
  page.Draw("1 g 33 46 20 14 re f");
  page.Text("THREE", {.x = 58, .y = 50});
  EXPECT_EQ(Decorate(page), "hilt(TWO) ONETHREE");
}

// The bar at 53 is about as high over the baseline of "v =" as the stroke that strikes out a word
// in the cases above, yet it lies between a and b. Other marks would pass; only a strike is ruled
// out.
TEST(DecorationOrganizer, BarsOfFractionsStrikeNothingOut) {
  TestPage page;
  page.Text("v =", {.x = 10, .y = 50});
  page.Text("a", {.x = 40, .y = 57});
  page.Text("b", {.x = 40, .y = 42});
  page.Draw("0.5 w 38 53 m 48 53 l S");
  EXPECT_EQ(Decorate(page).find("lith"), std::string::npos);
}

// The second row lies just 1 below the first and is stacked with it. Rows of only underscores or
// only dots become a mark, shown in braces. A mixed row or one of letters leaves the stack as it
// was.
TEST(DecorationOrganizer, UnderlinesTypedBelowTextAreNoText) {
  const struct {
    const char *typed, *line;
  } cases[] = {{"___", "{___}ONE"}, {"...", "{...}ONE"}, {"_._", "(ONE/_._)"}, {"TWO", "(ONE/TWO)"}};
  for (const auto& c : cases) {
    TestLine line;
    line.page().Text("ONE", {.x = 10, .y = 50});
    line.page().Text(c.typed, {.x = 10, .y = 49});
    StructureList rows;
    for (const size_t i : {0, 1}) {
      rows.push_back(&NewLeaf(line.page().context(), StructureType::kSpan, {&line.page().Element(i)},
                              ContentsKind::kTextRun));
    }
    CJXQDFLR_StructureElement& stack =
        NewGroup(line.page().context(), StructureType::kSpan, rows, ContentsKind::kStacked);
    StoreChildren(*line, StructureList{&stack});
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_DecorationOrganizer::Process), c.line);
  }
}

// It is as high as a line of text, so that the lines around it keep their distance.
TEST(DecorationOrganizer, ARuleAloneInItsLineIsAnUnderline) {
  // The stroke is only 0.5 thick, but its box must come out about 12 high, from 2.2 below the
  // stroke to 9.8 above it.
  TestLine line;
  line.page().Line({10, 50}, {90, 50}, 0.5f);
  line.After(CJXQDFLR_TextRun_DecorationOrganizer::Process);
  const CJXQDFLR_StructureElement& rule = *Children(*line)[0];
  EXPECT_TRUE(HasCode(rule, attr::kDecoration, Decoration::kUnderline));
  EXPECT_NEAR(BoxOf(rule).bottom, 47.8f, 0.1f);
  EXPECT_NEAR(BoxOf(rule).top, 59.8f, 0.1f);
  EXPECT_NEAR(BoxOf(rule).Height(), 1.1499f * kDefaultFontSize, 1e-4f);
}

// Text of another direction in the gap of a run cuts it there, not at some letter.
TEST(DecorationOrganizer, FullStopWithinHebrewText) {
  TestLine line(Edition::Full, {BlockRotation::kUpright, WritingDirection::kRightToLeft});
  // The letters leave a gap between 70 and 40, and the full stop at 55 stands in it.
  for (const float x : {90, 80, 70, 40, 30}) line.page().Ideographs(u"א", {.x = x, .y = 50});
  line.page().Text(".", {.x = 55, .y = 50});
  ElementList letters = line.page().Elements();
  // Drawn last, so it is the last element of the page.
  CJXQDFLR_ContentElement* full_stop = letters.back();
  letters.pop_back();
  line.SetRuns({letters, {full_stop}});
  // Gives the full stop the default orientation, while the line around it runs from right to left.
  ApplyBlockOrientation(*Children(*line)[1], {});
  // Read from the right, the three letters at 90, 80 and 70 come first, then the stop, then those
  // at 40 and 30.
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_DecorationOrganizer::Process), "אאא|.|אא");
}

}  // namespace
}  // namespace layout
