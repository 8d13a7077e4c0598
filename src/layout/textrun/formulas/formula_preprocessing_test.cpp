// Formulas that a detection service has seen in a line.

#include <functional>

#include "layout/textrun/formulas/formula_preprocessing_organizer.h"
#include "layout/textrun/formulas/formula_runs.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

// The children of the line, formulas in angle brackets.
std::string DescribeFormulas(const CJXQDFLR_StructureElement& line) {
  // Children are separated by "|", so the expected strings show where one run ends and the next
  // begins.
  std::string text;
  for (const CJXQDFLR_StructureElement* child : Children(line)) {
    const std::string own = TestLine::Describe(*child);
    text += (text.empty() ? "" : "|") + (child->Is(StructureType::kFormula) ? "<" + own + ">" : own);
  }
  return text;
}

// Separators and spaces are ignored, so the count stays the same however characters are regrouped,
// and changes if one is lost or doubled.
size_t CountInk(const CJXQDFLR_StructureElement& line) {
  return std::ranges::count_if(TestLine::Describe(line), [](char c) { return c != '|' && c != ' '; });
}

// Each word is a run; those in angle brackets are formulas. Characters are six units wide.
struct Word {
  // The start along the line. On a page that runs up it is used as the y coordinate.
  float x;
  std::string text;
};
struct Options {
  WritingDirection direction = WritingDirection::kLeftToRight;
  bool runs_up = false;  // the page
  // Sets restore_charts, which keeps the organizer from splitting text off the formulas.
  bool keep_whole = true;
};

// Draws the words, tags the bracketed ones as formulas, runs the organizer and describes the
// result. It also checks in each case that no character has gone missing and that the rotation is
// kept.
std::string AfterPreprocessing(const std::vector<Word>& words, const Options& options = {}) {
  const BlockRotation rotation =
      options.runs_up ? BlockRotation::kThreeQuarterTurns : BlockRotation::kUpright;
  TestLine line(Edition::Full, {rotation, options.direction});
  // Looks at the first character, so a word must not be empty.
  const auto is_formula = [](const Word& word) { return word.text.front() == '<'; };
  for (const Word& word : words) {
    // "<12>" is drawn as "12"; the brackets only tell the helper what to tag.
    const std::string text = is_formula(word) ? word.text.substr(1, word.text.size() - 2) : word.text;
    if (options.runs_up) {
      line.page().Text(text, {.x = 100, .y = word.x, .angle = 90});
    } else {
      line.page().Text(text, {.x = word.x, .y = 100});
    }
  }
  std::vector<ElementList> runs;
  for (CJXQDFLR_ContentElement* element : line.page().Elements()) runs.push_back({element});
  line.SetRuns(runs);
  // Types are assigned by index, so the runs have to be in the order of the words, one for each.
  for (size_t i = 0; i < words.size(); ++i) {
    if (is_formula(words[i])) Children(*line)[i]->SetType(StructureType::kFormula);
  }
  // Counted before the organizer runs, for comparison with the count after it.
  const size_t ink = CountInk(*line);
  line.page().context().options.restore_charts = options.keep_whole;
  line.After(CJXQDFLR_TextRun_PreprocessingFormulaOrganizer::Process);
  EXPECT_EQ(CountInk(*line), ink);
  EXPECT_EQ(line->GetOrientation().GetRotation(), rotation);
  return DescribeFormulas(*line);
}

TEST(FormulaPreprocessing, FormulasTakeInWhatBelongsToThem) {
  // With six units to a character, the distances follow from the positions. "<12>" at 150 ends at
  // 162, so a word at 163 is 1 away and one at 170 is 8 away. "some more words" covers 20 to 110,
  // so a formula at 106 overlaps only its last "s", which starts at 104. Between "<34>", which
  // ends at 175, and "<56>" at 185 there are 10 units, too many to join.
  const struct {
    const char* what;
    std::vector<Word> words;
    std::string_view line;
  } cases[] = {
      {"no formula", {{20, "12"}, {33, "+"}}, "12|+"},
      {"signs take letters along",
       {{20, "some more words"}, {150, "<12>"}, {163, "=ab5"}},
       "some more words|<12=ab5>"},
      {"but not three",
       {{20, "some more words"}, {150, "<12>"}, {163, "=abc+"}},
       "some more words|<12=>|abc+"},
      {"signs before it", {{20, "some more words"}, {140, "a+"}, {153, "<12>"}}, "some more words|a|<+12>"},
      {"signs far away", {{20, "some more words"}, {150, "<12>"}, {170, "+"}}, "some more words|<12>|+"},
      {"characters under it", {{20, "some more words"}, {106, "<12>"}}, "some more word|<s12>"},
      {"formulas that nearly touch",
       {{20, "some more words"}, {150, "<12>"}, {163, "<34>"}, {185, "<56>"}},
       "some more words|<1234>|<56>"},
      {"a line that is mostly formula", {{20, "so"}, {50, "<1234567890123>"}}, "<so1234567890123>"},
  };
  for (const auto& c : cases) {
    // The description is printed with a failure, since the line number is the same for all cases.
    EXPECT_EQ(AfterPreprocessing(c.words), c.line) << c.what;
  }
}

// The same words must give the same result upright, running up and written from right to left. In
// the last case the positions are unchanged, so the expected order shows that the line is read
// from left to right afterwards.
TEST(FormulaPreprocessing, ReadsFormulasAlongTheLine) {
  const std::vector<Word> words{
      {20, "some more words"}, {140, "a+"}, {153, "<12>"}, {166, "+b"}, {200, "so"}};
  // Only the signs that touch "12" are taken in. The letters on their far sides, "a" and "b",
  // become runs of their own.
  EXPECT_EQ(AfterPreprocessing(words), "some more words|a|<+12+>|b|so");
  EXPECT_EQ(AfterPreprocessing(words, {.runs_up = true}), "some more words|a|<+12+>|b|so");
  EXPECT_EQ(AfterPreprocessing(words, {.direction = WritingDirection::kRightToLeft}),
            "some more words|a|<+12+>|b|so");
}

TEST(FormulaPreprocessing, TextComesOutOfFormulas) {
  // Without keep_whole the formula is divided: the bracketed sum remains one, and the words on
  // both sides return to the line as text.
  EXPECT_EQ(AfterPreprocessing({{20, "some more words"}, {150, "<for (a+b) and>"}}, {.keep_whole = false}),
            "some more words|for|<(a+b)>|and");
}

// The runs in the content of a page; formulas in angle brackets.
std::string RunsOf(const std::function<void(test::TestPage&)>& draw) {
  // Calls BuildCandidateRuns directly on the elements of a page, without a line or an organizer
  // around it.
  test::TestPage page(200, 200);
  draw(page);
  std::string text;
  for (FormulaRun& run : BuildCandidateRuns(page.Elements(), ReadingFrame())) {
    // Painting order makes the output follow the order of the drawing calls, whatever order the
    // elements have within a run.
    SortInPaintingOrder(run.elements);
    std::string own;
    for (const CJXQDFLR_ContentElement* element : run.elements)
      own += element->IsText() ? element->GetText().UTF8Encode() : "#";
    // Nothing separates the runs, so two text runs in a row look like one. The test settles what
    // is a formula, not where text is divided.
    text += run.is_formula ? "<" + own + ">" : own;
  }
  return text;
}

// The cases come in pairs that differ in one point: brackets around a sum make a formula but those
// around a list do not, and a raised letter makes one after a Greek letter but not after a Latin
// one.
TEST(FormulaPreprocessing, TellsFormulasFromText) {
  const struct {
    const char* what;
    std::function<void(test::TestPage&)> draw;
    std::string_view runs;
  } cases[] = {
      {"plain text", [](test::TestPage& page) { page.Text("abc", {.x = 20, .y = 100}); }, "abc"},
      {"brackets", [](test::TestPage& page) { page.Text("so (a+b) is", {.x = 20, .y = 100}); },
       "so<(a+b)>is"},
      {"a list in brackets", [](test::TestPage& page) { page.Text("so (a,b) is", {.x = 20, .y = 100}); },
       "so(a,b)is"},
      {"a fraction",
       [](test::TestPage& page) {
         // The bar at 103 runs from 58 to 68, a little wider than the letters, which start at 60.
         // One of them stands above it at 107 and the other below it at 93.
         page.Text("words", {.x = 20, .y = 100});
         page.Text("a", {.x = 60, .y = 107});
         page.Line({58, 103}, {68, 103});
         page.Text("b", {.x = 60, .y = 93});
       },
       "words<a#b>"},
      {"a Greek letter with an exponent",
       [](test::TestPage& page) {
         // The exponent is smaller and is raised by 5 units against the base line of the letter
         // before it.
         page.Text("words", {.x = 20, .y = 100});
         page.Ideographs(u"α", {.x = 60, .y = 100});
         page.Ideographs(u"n", {.x = 71, .y = 105, .size = 6});
       },
       "words<αn>"},
      {"a Latin letter with an exponent",
       [](test::TestPage& page) {
         // Again a small raised letter follows, here 6 units up, so the script of the base letter
         // is what mainly sets this case apart from the one before.
         page.Text("words", {.x = 20, .y = 100});
         page.Text("x", {.x = 60, .y = 100});
         page.Text("n", {.x = 67, .y = 106, .size = 6});
       },
       "wordsxn"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(RunsOf(c.draw), c.runs) << c.what;
  }
}

}  // namespace
}  // namespace layout
