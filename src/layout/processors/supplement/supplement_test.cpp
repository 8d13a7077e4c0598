/*
 * Checks three of the line passes, each called directly on a small line built with TestLine. A
 * test draws texts, rules or boxes on the page, groups elements into runs, calls the pass and
 * compares the resulting tree or attribute. No other pass runs before it, so values such as the
 * baseline shift or the white paths are supplied by the test itself.
 */
#include "layout/processors/supplement/supplement.h"

#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

struct Drawn {
  std::string_view text;
  float x;
};

// All texts but the last stand in one run.
std::string AfterReorganizing(const std::vector<Drawn>& texts) {
  TestLine line;
  for (const auto& [text, x] : texts) line.page().Text(text, {.x = x, .y = 50});
  const ElementList elements = line.page().Elements();
  // The last text gets a run of its own, which puts the "|" into the expected strings. Braces
  // there enclose a row that has become a mark, and marks come before the words.
  line.SetRuns({{elements.begin(), elements.end() - 1}, {elements.back()}});
  Supplement supplement{*line};
  ReorganizeLineDecorations(supplement, *line);
  EXPECT_EQ(CheckTree(*line), std::nullopt);
  return TestLine::Describe(*line);
}

TEST(ReorganizeLineDecorations, RowsTypedBelowWordsBecomeUnderlines) {
  // Rows at 10 and 39 join into one of eight characters although "x" stands at 37. With the second
  // row at 45 and "a" at 37 they remain two marks.
  const struct {
    const char* what;
    std::vector<Drawn> texts;
    const char* line;
  } cases[] = {
      {"a blank to fill in", {{"Name", 10}, {"__________", 40}, {"here", 110}}, "{__________}Name|here"},
      {"a small gap", {{"____", 10}, {"x", 37}, {"____", 39}, {"here", 120}}, "{________}x|here"},
      {"a word between them", {{"____", 10}, {"a", 37}, {"____", 45}, {"here", 120}}, "{____}{____}a|here"},
      {"an ellipsis", {{"so", 10}, {"...", 22}, {"more", 60}}, "so...|more"},
      {"dots in wide cells", {{"Name", 10}, {"..........", 40}, {"here", 110}}, "{..........}Name|here"},
      {"dots far apart", {{"Name", 10}, {". . . . .", 40}, {"here", 110}}, "Name. . . . .|here"},
      {"dots and dashes", {{"Name", 10}, {"..__..__", 40}, {"here", 110}}, "Name..__..__|here"},
      {"letters among them", {{"Name", 10}, {"....x....", 40}, {"here", 110}}, "Name....x....|here"},
  };
  for (const auto& c : cases) EXPECT_EQ(AfterReorganizing(c.texts), c.line) << c.what;
}

TEST(ReorganizeLineDecorations, TypedUnderlinesHaveTheColorOfTheirText) {
  for (const Edition edition : kEditions) {
    TestLine line(edition);
    line.page().Text("Name", {.x = 10, .y = 50});
    line.page().Text("__________", {.x = 40, .y = 50});
    const ElementList elements = line.page().Elements();
    line.SetRuns({{elements[0]}, {elements[1]}});
    Supplement supplement{*line};
    ReorganizeLineDecorations(supplement, *line);
    const StructureSpan marks = LeadingChildren(*line);
    ASSERT_EQ(marks.size(), 1);
    // The text was drawn without naming a color, so opaque black is expected in both editions.
    EXPECT_EQ(marks[0]->GetAttr(attr::kColor), 0xFF000000);
  }
}

// A rule below a word, and white boxes over it.
TEST(MarkCoveredDecorations, RulesPaintedOverDecorateNothing) {
  // The rule runs from x = 10 to 40 at height 48. The boxes give left, right, bottom and top, so
  // the first spans 0 to 25 and the second 25 to 60. Together they hide the whole rule, while the
  // first alone leaves 25 to 40 in sight.
  const struct {
    const char* what;
    bool is_painted_later;
    std::vector<CJXQDFLR_Rect> covers;
    Decoration decoration;
  } cases[] = {
      {"in two halves", true, {{0, 25, 40, 60}, {25, 60, 40, 60}}, Decoration::kSolid},
      {"only one half", true, {{0, 25, 40, 60}}, Decoration::kUnderline},
      {"painted before", false, {{0, 60, 40, 60}}, Decoration::kUnderline},
  };
  for (const auto& c : cases) {
    TestLine line;
    const auto draw_rule = [&] { line.page().Line({10, 48}, {40, 48}); };
    if (c.is_painted_later) draw_rule();
    for (const CJXQDFLR_Rect& cover : c.covers) line.page().Box(cover, {.fill = 0xFFFFFF});
    if (!c.is_painted_later) draw_rule();
    line.page().Text("some", {.x = 10, .y = 50});
    ElementList elements = line.page().Elements();
    line.SetRuns({{elements.back()}});
    elements.pop_back();
    // The text was drawn last and is already removed, so the rule is now either the first element
    // or the last, depending on when it was drawn.
    const auto rule = c.is_painted_later ? elements.begin() : elements.end() - 1;
    CJXQDFLR_StructureElement& mark = NewLeaf(line.page().context(), StructureType::kDecoration, {*rule});
    mark.SetAttr(attr::kDecoration, Decoration::kUnderline);
    line->GetContents().SetLeadingChildren({&mark});
    // Only the boxes may remain, since they are passed on as the white paths. The mark was made
    // from the rule before this, because erasing invalidates the iterator.
    elements.erase(rule);
    Supplement supplement{.section = *line, .white_paths = elements};
    MarkCoveredDecorations(supplement, *line);
    EXPECT_EQ(mark.GetAttr(attr::kDecoration), c.decoration) << c.what;
  }
}

TEST(ClassifyLineScripts, RaisedAndLoweredSpansAreTold) {
  // With a line height of 10, a span of size 5 raised by 3.5 is a superscript and one raised by
  // 1.5 is not. Lowering by 1 is enough for "2" but not for a comma. kNaN leaves the line height
  // unset.
  const struct {
    const char* text;
    float size, shift, line_height;
    Script script;
  } cases[] = {
      {"¹", 10, 0, kNaN, Script::kSuperscript},  // Unicode has it raised
      {"2", 5, 3, kNaN, Script::kNone},          // the line's height is not known
      {"2", 5, 3.5f, 10, Script::kSuperscript}, {"x", 5, 1.5f, 10, Script::kNone},
      {"2", 5, -1, 10, Script::kSubscript},     {",", 5, -1, 10, Script::kNone},
      {"WIDE", 10, 4, 7, Script::kNone},   // as high as the line: just another row
      {"=", 10, 1.9f, 10, Script::kNone},  // flat as it is, it stands with the letters
      {"=", 5, 3.5f, 10, Script::kSuperscript},
  };
  for (const auto& c : cases) {
    TestLine line;
    line.page().Text("some", {.x = 10, .y = 50});
    line.page().Text(c.text, {.x = 35, .y = 50 + c.shift, .size = c.size});
    line.page().Text("words", {.x = 62, .y = 50});
    const ElementList elements = line.page().Elements();
    line.SetRuns({{elements[0]}, {elements[1]}, {elements[2]}});
    CJXQDFLR_StructureElement& span = *MainChildren(*line)[1];
    // The text was drawn at 50 plus the shift, so the attribute agrees with the geometry.
    span.SetAttr(attr::kBaselineShift, c.shift);
    if (!std::isnan(c.line_height)) span.SetAttr(attr::kLineHeight, c.line_height);
    Supplement supplement{*line};
    ClassifyLineScripts(supplement, *line);
    EXPECT_EQ(span.GetAttr(attr::kScriptValue), c.script) << c.text << " shifted by " << c.shift;
  }
}

TEST(ClassifyLineScripts, ScannedWordsThatStandUnevenlyAreNotLowered) {
  TestLine line;
  for (const auto& [text, x, y] :
       {std::tuple("some", 10.0f, 50.3f), {"more", 35.0f, 49.4f}, {"word", 62.0f, 50.0f}})
    line.page().Text(text, {.x = x, .y = y, .font = "Helvetica"});
  const ElementList elements = line.page().Elements();
  line.SetRuns({{elements[0]}, {elements[1]}, {elements[2]}});
  const StructureSpan words = MainChildren(*line);
  // Measured from 50, the first word is raised by 0.3 and the second lowered by 0.6, so they stand
  // 0.9 apart. In a line of height 10 that must not count as a subscript.
  words[0]->SetAttr(attr::kBaselineShift, 0.3f);
  words[1]->SetAttr(attr::kBaselineShift, -0.6f);
  words[1]->SetAttr(attr::kLineHeight, 10.0f);
  Supplement supplement{*line};
  ClassifyLineScripts(supplement, *line);
  EXPECT_EQ(words[1]->GetAttr(attr::kScriptValue), Script::kNone);
}

// "y" reaches as far down as its index, and a power may stand above that.
TEST(ClassifyLineScripts, IndicesBehindLowLettersAndBelowPowers) {
  TestLine line;
  line.page().Text("y", {.x = 10, .y = 50, .font = "Helvetica"});
  line.page().Text("i", {.x = 15.2f, .y = 48.4f, .size = 6, .font = "Helvetica"});
  line.page().Text("x", {.x = 25, .y = 50, .font = "Helvetica"});
  line.page().Text("2", {.x = 30, .y = 54, .size = 6, .font = "Helvetica"});
  line.page().Text("j", {.x = 30, .y = 48.4f, .size = 6, .font = "Helvetica"});
  const ElementList elements = line.page().Elements();
  line.SetRuns({{elements[0]}, {elements[1]}, {elements[2]}, {elements[3]}, {elements[4]}});
  // Wrapping joins "2" and "j", which both start at x = 30, into one stacked span. The line's
  // children are then y, i, x and, at index 3, the stack.
  line.After([](LineEdit& edit) {
    edit.Wrap({edit.children[3], edit.children[4]}, StructureType::kSpan, ContentsKind::kStacked);
  });
  const StructureSpan children = MainChildren(*line);
  // "i" stands at 48.4, which is 1.6 below the baseline of 50. The test sets neither attribute on
  // the two spans in the stack, yet one must come out raised and the other lowered.
  children[1]->SetAttr(attr::kBaselineShift, -1.6f);
  children[1]->SetAttr(attr::kLineHeight, 10.0f);
  Supplement supplement{*line};
  ClassifyLineScripts(supplement, *line);
  EXPECT_EQ(children[1]->GetAttr(attr::kScriptValue), Script::kSubscript);
  EXPECT_EQ(Children(*children[3])[0]->GetAttr(attr::kScriptValue), Script::kSuperscript);
  EXPECT_EQ(Children(*children[3])[1]->GetAttr(attr::kScriptValue), Script::kSubscript);
}

}  // namespace
}  // namespace layout
