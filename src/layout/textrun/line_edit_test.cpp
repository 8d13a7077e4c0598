/*
 * Draws a few words, changes them through LineEdit and compares the line that results, written as
 * one string, with the expected one. In these strings a bar stands between children, braces
 * enclose decorations, and parentheses a group with a slash between its rows. One test goes
 * through the operations that cut, join and wrap, the other measures and sorts the same words in
 * three directions.
 */
#include "layout/textrun/line_edit.h"

#include "layout/elements/text/span_text.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

// Each word becomes one content element, and the blanks between them are no part of the text.
void DrawWords(TestLine& line) { line.page().Typewriter({"one  two  three  four"}, {.x = 10, .y = 50}); }

TEST(LineEdit, EveryChangeKeepsAllContent) {
  const struct {
    const char* what;
    void (*change)(LineEdit&);
    const char* line;
  } cases[] = {
      {"at elements",
       [](LineEdit& line) {
         // Of these only 1 and 3 cut: 0 and 9 are outside the four elements, and the second 1
         // repeats the first.
         const int items[] = {0, 1, 1, 3, 9};
         EXPECT_EQ(line.CutAt(*line.children[0], items).size(), 3u);
       },
       "one|twothree|four"},
      {"at characters",
       [](LineEdit& line) {
         // The 15 characters fall into pieces of 1, 5, 3 and 6.
         const size_t places[] = {1, 6, 9};
         line.Cut(*line.children[0], places);
       },
       "o|netwo|thr|eefour"},
      {"between elements",
       [](LineEdit& line) {
         // The first cut comes from the count, before "three"; counting then starts anew, so that
         // "four" is parted by its text alone.
         line.CutBetween(*line.children[0], [](ElementSpan before, const auto& next) {
           return before.size() == 2 || next.GetText() == u"four";
         });
       },
       "onetwo|three|four"},
      {"joined again",
       [](LineEdit& line) {
         // After the cuts each word is a child. Only the pair "three" and "four" fails the test,
         // so the first three are fused.
         const int items[] = {1, 2, 3};
         line.CutAt(*line.children[0], items);
         line.JoinNeighbours([&](const auto& a, const auto& b) {
           return line.Along(b).Length() > 0 && TextOf(a) != u"three";
         });
       },
       "onetwothree|four"},
      {"wrapped and marked",
       [](LineEdit& line) {
         const int items[] = {1, 2, 3};
         const StructureList runs = line.CutAt(*line.children[0], items);
         line.Wrap({runs[1], runs[2]}, StructureType::kFormula, ContentsKind::kStacked);
         // Erased from one list before it enters the other, as an element may stand in only one of
         // them.
         std::erase(line.children, runs[3]);
         line.decorations.push_back(runs[3]);
       },
       "{four}one|(two/three)"},
      {"nothing left to mark", [](LineEdit& line) { std::swap(line.children, line.decorations); },
       "onetwothreefour"},
  };
  for (const auto& c : cases) {
    TestLine line;
    DrawWords(line);
    EXPECT_EQ(line.After(c.change), c.line) << c.what;
  }
}

// The same words in lines that run in other directions.
TEST(LineEdit, MeasuresInTheDirectionOfTheLine) {
  const struct {
    BlockOrientation orientation;
    float angle;
  } cases[] = {
      {{}, 0},
      {{BlockRotation::kQuarterTurn, WritingDirection::kLeftToRight}, -90},
      {{BlockRotation::kHalfTurn, WritingDirection::kLeftToRight}, 180},
  };
  for (const auto& c : cases) {
    TestLine line(Edition::Full, c.orientation);
    line.page().Typewriter({"aaa  bbb"}, {.x = 200, .y = 200, .angle = c.angle});
    // "bbb" is listed first on purpose: places must come from the boxes, not from the order of the
    // list, and Sort has something to do.
    line.SetRuns({{&line.page().Element(1)}, {&line.page().Element(0)}});
    EXPECT_EQ(line.After([](LineEdit& edit) {
      EXPECT_TRUE(edit.IsAfter(*edit.children[0], *edit.children[1]));
      EXPECT_NEAR(edit.Gap(*edit.children[1], *edit.children[0]), 12, 1.5);  // two characters
      EXPECT_TRUE(edit.SameRow(*edit.children[0], *edit.children[1], 1));
      edit.Sort();
    }),
              "aaa|bbb")
        << c.angle;
  }
}

}  // namespace
}  // namespace layout
