/*
 * Draws text on a test line or page, organizes it, and compares the outcome. Runs are written out
 * with "|" between them, and a stack as its rows in brackets with "/" between them. The tests on
 * whole pages look instead at whether text is lost or held twice.
 */
#include "layout/textrun/overlap/overlap_organizer.h"

#include <set>

#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/recognize_context.h"
#include "layout/textrun/bidi/bidi_organizer.h"
#include "testing/test_line.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestLine;

// Text is of size 10 unless a case says otherwise.
struct Drawn {
  std::string_view text;
  float x, y;
  float size = 10;
};

// SOME begins at 10 in the first three cases; with WORDS at 35 both make one run, with WORDS at 60
// they make two. The digits of the fraction share their x and become a stack, while A and B, at
// different heights but also at different x, do not. X is printed over the middle of a word, which
// is cut on both sides of it.
TEST(OverlapOrganizer, RunsAreBuiltAnew) {
  const struct {
    const char* what;
    std::initializer_list<Drawn> texts;
    const char* line;
  } cases[] = {
      {"words of one line", {{"SOME", 10, 50}, {"WORDS", 35, 50}}, "SOMEWORDS"},
      {"painted in another order", {{"WORDS", 35, 50}, {"SOME", 10, 50}}, "SOMEWORDS"},
      {"far apart", {{"SOME", 10, 50}, {"WORDS", 60, 50}}, "SOME|WORDS"},
      {"a fraction", {{"AB", 10, 50}, {"1", 30, 56}, {"2", 30, 44}, {"CD", 42, 50}}, "AB|(1/2)|CD"},
      {"rows that take turns", {{"A", 10, 56}, {"B", 16, 44}}, "A|B"},
      {"a label printed over a word", {{"WORDS", 10, 50}, {"X", 22, 50}}, "WO|XR|DS"},
  };
  for (const auto& c : cases) {
    TestLine line;
    for (const auto& [text, x, y, size] : c.texts) line.page().Text(text, {.x = x, .y = y, .size = size});
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_OverlapOrganizer::Process), c.line) << c.what;
    // The second time there is nothing left to do.
    const StructureList runs(Children(*line).begin(), Children(*line).end());
    line.After(CJXQDFLR_TextRun_OverlapOrganizer::Process);
    // Compares the elements themselves, not their text: each run and stack must be found again
    // rather than built a second time.
    EXPECT_TRUE(std::ranges::equal(Children(*line), runs)) << c.what;
  }
}

TEST(OverlapOrganizer, HebrewTextPaintedFromTheLeftHasARunForEachText) {
  TestLine line;
  line.page().Ideographs(u"one םלוע םולש", {.x = 200, .y = 300, .size = 8});
  // Must run first, as the organizer expects text painted against its direction to be cut into
  // characters already. It then joins those that come from the same text.
  line.After(CJXQDFLR_TextRun_BidiOrganizer::Process);
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_OverlapOrganizer::Process), "שלוםעולם|one");
}

// The label makes one line of all.
TEST(OverlapOrganizer, RowsBesideALabelStayWhole) {
  const struct {
    const char* what;
    std::string upper, lower;
    float distance;  // of the baselines, in font sizes
  } cases[] = {
      {"set widely", "At any time", "exchange or sell", 1.2f},
      {"brackets and descenders reach into the other row", "(jumping [quickly]", "{any type} of gap", 0.9f},
      {"the lower one is short", "of Estimated", "Tax", 1},
  };
  for (const auto& c : cases) {
    // The label keeps its size of 10, so the rows are tried both smaller than it and equal to it.
    for (const float size : {7.0f, 10.0f}) {
      TestLine line;
      // Puts the rows at equal distances from the label's baseline at 50: a distance of 1.2 at
      // size 10 gives 56 and 44.
      const float offset = c.distance / 2 * size;
      line.page().Text("Assets", {.x = 10, .y = 50, .size = 10});
      line.page().Text(c.upper, {.x = 60, .y = 50 + offset, .size = size});
      // A second text in the upper row, placed by an estimated 0.6 of the size for each character.
      // After the 11 characters of "At any time" at size 10 it begins at 62 + 66 = 128.
      line.page().Text(
          "in it",
          {.x = 62 + 0.6f * size * static_cast<float>(c.upper.size()), .y = 50 + offset, .size = size});
      line.page().Text(c.lower, {.x = 60, .y = 50 - offset, .size = size});
      EXPECT_EQ(line.After(CJXQDFLR_TextRun_OverlapOrganizer::Process),
                "Assets|(" + c.upper + "in it/" + c.lower + ")")
          << c.what;
    }
  }
}

TEST(OverlapOrganizer, LoweredSignsBelongToTheRowAboveThem) {
  TestLine line;
  line.page().Text("the first point", {.x = 10, .y = 60});
  line.page().Text("of this value n", {.x = 10, .y = 50});
  // Stands 3 below the baseline of its row and between its two texts. It must be read there, and
  // not become a third row.
  line.page().Text("0", {.x = 101, .y = 47, .size = 5});
  line.page().Text("is taken", {.x = 106, .y = 50});
  // Painted last, but belongs to the upper row, which here consists of two texts with a gap
  // between them.
  line.page().Text("from the others", {.x = 101, .y = 60});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_OverlapOrganizer::Process),
            "(the first pointfrom the others/of this value n0is taken)");
}

// In vertical text the reading stands to the right.
TEST(OverlapOrganizer, ReadingsAndTheirWordsStayWhole) {
  for (const bool is_vertical : {false, true}) {
    const BlockOrientation vertical(BlockRotation::kUpright, WritingDirection::kVerticalRightToLeft);
    TestLine line(Edition::Full, is_vertical ? vertical : BlockOrientation());
    const auto write = [&](std::u16string_view text, float along, float beside, float size) {
      // Vertical text advances downwards, so `along` is subtracted from y: 22.5 along and 7.5
      // beside give x = 57.5 and y = 277.5.
      const test::TextStyle style{
          .x = 50 + (is_vertical ? beside : along), .y = 300 + (is_vertical ? -along : beside), .size = size};
      line.page().Ideographs(text, style, is_vertical);
    };
    write(u"私は日本の文", 0, 0, 10);
    // Three characters of size 5 from 22.5 to 37.5 lie within the third and fourth of the word's
    // characters, at 20 to 40. Just these two are cut out to stand with the reading.
    write(u"にほん", 22.5f, is_vertical ? 7.5f : 9, 5);
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_OverlapOrganizer::Process), "私は|(にほん/日本)|の文");
  }
}

// The lines of the right column stand between those of the left one.
TEST(OverlapOrganizer, StacksOfRowsThatReachIntoEachOtherShareNoWord) {
  test::TestPage page(500, 300);
  for (int row = 0; row < 13; ++row) {
    // The columns differ by 7 in height, half the row distance of 14, so their rows alternate.
    for (const auto& [x, y] : {std::pair(40.0f, 240.0f), {280.0f, 233.0f}}) {
      page.Text("a line of the column",
                {.x = x, .y = y - 14 * static_cast<float>(row), .size = 12, .font = "Courier"});
    }
  }
  // An element that is reached a second time is not inserted again, which shows that two runs hold
  // it.
  std::set<const CJXQDFLR_ContentElement*> texts;
  for (const CJXQDFLR_ContentElement* text : GetContentElementsDeep(*page.Recognize().root))
    EXPECT_TRUE(texts.insert(text).second) << text->GetText().UTF8Encode();
}

// The large number's row would lose all of its words to the long lines.
TEST(OverlapOrganizer, ARowMayLoseItsWordsToAnotherStack) {
  test::TestPage page(612, 792);
  std::string painted, kept;
  const auto paint = [&](const std::string& text, float x, float y, float size, std::string_view font) {
    page.Text(text, {.x = x, .y = y, .size = size, .font = font});
    painted += text;
  };
  paint("A ZEBU", 70, 673.5f, 12, "Helvetica");
  paint("12,90", 411, 658.7f, 31.2f, "Helvetica-Bold");
  paint("the lazy dog jumps over quick brown foxes while nine zebus graze on the meadow b", 109, 679.3f, 12,
        "Helvetica");
  paint("the lazy dog jumps over quick brown foxes while nine zebus graze on the meadow", 91, 665.5f, 12,
        "Helvetica");
  for (const CJXQDFLR_ContentElement* text : GetContentElementsDeep(*page.Recognize().root))
    kept += text->GetText().UTF8Encode();
  // Sorted letters without blanks do not depend on order or on where text was cut, but a lost or
  // doubled character still shows.
  for (std::string* text : {&painted, &kept}) {
    std::erase(*text, ' ');
    std::ranges::sort(*text);
  }
  EXPECT_EQ(kept, painted);
}

TEST(OverlapOrganizer, TextPrintedTwiceKeepsAllCharacters) {
  TestLine line;
  for (const float shift : {0.0f, 0.3f}) line.page().Text("BOLD TEXT", {.x = 10 + shift, .y = 50});
  std::string text = line.After(CJXQDFLR_TextRun_OverlapOrganizer::Process);
  // Drops blanks and the signs between runs, so that the 8 letters must appear twice, 16 in all,
  // however they are divided.
  std::erase_if(text, [](char c) { return c < 'A' || c > 'Z'; });
  std::ranges::sort(text);
  EXPECT_EQ(text, "BBDDEELLOOTTTTXX");
}

TEST(OverlapOrganizer, RunsOfOtherDirectionsDoNotMix) {
  TestLine line;
  line.page().Text("SOME", {.x = 10, .y = 50});
  line.page().Text("WORDS", {.x = 37, .y = 50});
  // Direction belongs to a run, so the texts need one each before the second can be turned. They
  // stand nearly as close as in the first test, where they make one run.
  line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
  ApplyBlockOrientation(*Children(*line)[1], {BlockRotation::kUpright, WritingDirection::kRightToLeft});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_OverlapOrganizer::Process), "SOME|WORDS");
}

}  // namespace
}  // namespace layout
