/*
 * Checks the order in which mixed lines are read, mostly by comparing the text of the runs, joined
 * by bars, with what is expected. The cases run from one line through the organizer's separate
 * steps to a whole page that is recognised. Several tests set the runs by hand, so that the result
 * does not depend on how the page's text would have been grouped.
 */
#include "layout/textrun/bidi/bidi_organizer.h"

#include "layout/elements/tree/tree_walk.h"
#include "testing/script_font.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

// Runs the first and the last step with nothing in between. Only the text after the last one is
// returned, since the line is not in its final order before.
std::string Organized(TestLine& line) {
  line.After(CJXQDFLR_TextRun_BidiOrganizer::Process);
  return line.After(CJXQDFLR_TextRun_BidiOrganizer::MergeRightToLeftLines);
}

// All is painted from left to right, as most programs do. The same words in turned lines.
TEST(BidiOrganizer, PutsALineIntoTheOrderInWhichItIsRead) {
  // The Hebrew is written here as it is painted, from the left, and so backwards; the expected
  // text has it in reading order. Half is enough to turn a line: 3 Hebrew letters of 6 do, 3 of 8
  // do not. Words count as well: two Hebrew words against one Latin word of 14 letters still win.
  const struct {
    const char* what;
    const char16_t* painted;
    const char* read;
  } cases[] = {
      {"a word in English text", u"one two םולש three", "onetwo|שלום|three"},
      {"Hebrew text", u"one 12 םלוע םולש", "שלוםעולם|one12"},
      {"a number within it", u"םלוע 12 םולש", "שלום|12|עולם"},
      {"half of it, and the words before count again", u"abc גבא", "אבג|abc"},
      {"not quite half of it", u"abcde גבא", "abcde|אבג"},
      {"brackets", u"םולש (דחא) םינש", "שנים|)|אחד|(|שלום"},
      {"most words, but fewer characters", u"םולש abcdefghijklmn - דחא", "אחד|-|abcdefghijklmn|שלום"},
      {"dots that lead to a number", u"דחא two םולש . . . . 3", "אחד|two|שלום|. . . . 3"},
      {"the same behind Hebrew words only", u"דחאםולש . . . . 3", "שלוםאחד|. . . . 3"},
      {"no such text", u"one two", "one two"},
  };
  // The half turn repeats each case with the text painted at 180 degrees, and the result must be
  // the same.
  const struct {
    BlockOrientation orientation;
    float angle;
  } turns[] = {{{}, 0}, {{BlockRotation::kHalfTurn, WritingDirection::kLeftToRight}, 180}};
  for (const auto& c : cases) {
    for (const auto& turn : turns) {
      SCOPED_TRACE(std::string(c.what) + " " + std::to_string(turn.angle));
      TestLine line(Edition::Full, turn.orientation);
      line.page().Ideographs(c.painted, {.x = 200, .y = 300, .size = 8, .angle = turn.angle});
      EXPECT_EQ(Organized(line), c.read);
    }
  }
}

// The moves of -600 open gaps of 0.6 * 10 = 6 units without any blank character. The Latin text
// must still count as three words against two Hebrew ones; taken as one word it would be
// outnumbered, and the line would be read from the right.
TEST(BidiOrganizer, WordsCountWithoutBlanksToo) {
  TestLine line;
  line.page().AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
  line.page().Draw("BT /F 10 Tf 10 50 Td [(abcd) -600 (efgh) -600 (ijkl)] TJ ET");
  line.page().Ideographs(u"דחא םולש", {.x = 110, .y = 50, .size = 8});
  EXPECT_EQ(Organized(line), "abcdefghijkl|שלוםאחד");
}

// The direction given to the line at the start does not bind it: without any Hebrew of its own it
// is turned back, and its orientation must say so too.
TEST(BidiOrganizer, LatinLineInAHebrewBlockIsReadFromTheLeft) {
  TestLine line(Edition::Full, {BlockRotation::kUpright, WritingDirection::kRightToLeft});
  line.page().Text("page", {.x = 10, .y = 50});
  line.page().Text("12", {.x = 60, .y = 50});
  EXPECT_EQ(Organized(line), "page12");
  EXPECT_EQ(line->GetOrientation().GetWritingDirection(), WritingDirection::kLeftToRight);
}

// The two Latin words differ only in their distance. With the second at 125 they form a phrase and
// keep their order; at 165 each stands alone and follows the Hebrew line, so the right one comes
// first.
TEST(BidiOrganizer, NeighbouringLatinRunsWithinHebrewTextAreReadFromTheLeft) {
  const struct {
    const char* what;
    float second_word;
    const char* read;
  } cases[] = {{"words", 125, "שלוםאחד|one|two|שניםשלום"},
               {"what stands apart", 165, "שלוםאחד|two|one|שניםשלום"}};
  for (const auto& c : cases) {
    TestLine line;
    line.page().Ideographs(u"םולש םינש", {.x = 10, .y = 50, .size = 8});
    line.page().Text("one", {.x = 100, .y = 50});
    line.page().Text("two", {.x = c.second_word, .y = 50});
    line.page().Ideographs(u"דחא םולש", {.x = 200, .y = 50, .size = 8});
    std::vector<ElementList> runs;
    for (size_t i = 0; i < 4; ++i) runs.push_back({&line.page().Element(i)});
    line.SetRuns(runs);
    EXPECT_EQ(Organized(line), c.read) << c.what;
  }
}

// Passes in between join neighbours, and the line is not sorted as it is read before the end.
TEST(BidiOrganizer, JoinedWordsKeepTheirOwnDirection) {
  TestLine line;
  line.page().Ideographs(u"םולש םינש", {.x = 10, .y = 50, .size = 8});
  line.page().Text("super", {.x = 100, .y = 50});
  line.page().Text("cookie", {.x = 133, .y = 50});
  line.page().Ideographs(u"דחא םולש", {.x = 200, .y = 50, .size = 8});
  std::vector<ElementList> runs;
  for (size_t i = 0; i < 4; ++i) runs.push_back({&line.page().Element(i)});
  line.SetRuns(runs);
  line.After(CJXQDFLR_TextRun_BidiOrganizer::Process);
  // Stands in for the passes between the two steps: it sorts by position and joins neighbours of
  // equal orientation. The two Latin runs must therefore share one orientation that differs from
  // the Hebrew around them, or the word would not come out whole.
  EXPECT_EQ(line.After([](LineEdit& edit) {
    edit.Sort();
    edit.JoinNeighbours(
        [](const auto& a, const auto& b) { return a.GetOrientation() == b.GetOrientation(); });
  }),
            "שלוםאחד|supercookie|שניםשלום");
}

// Links, headings and lists look for whole words.
TEST(BidiOrganizer, PiecesOfAnAddressAreOneRunAgain) {
  // At 142 the second piece follows closely and the address is one run again. At 165 the gap keeps
  // the pieces apart, and they are read from the right like the rest of the line.
  const struct {
    const char* what;
    float second_piece;
    const char* read;
  } cases[] = {{"one address", 142, "שניםשלוםאחד|test@test.com"},
               {"what stands apart", 165, "שניםשלוםאחד|st.com|test@te"}};
  for (const auto& c : cases) {
    TestLine line;
    line.page().Text("test@te", {.x = 100, .y = 50});
    line.page().Text("st.com", {.x = c.second_piece, .y = 50});
    line.page().Ideographs(u"דחא םולש םינש", {.x = 220, .y = 50, .size = 8});
    std::vector<ElementList> runs;
    for (size_t i = 0; i < 3; ++i) runs.push_back({&line.page().Element(i)});
    line.SetRuns(runs);
    line.After(CJXQDFLR_TextRun_BidiOrganizer::Process);
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_BidiOrganizer::RestoreRuns), c.read) << c.what;
  }
}

// The entry is the same both times; only the other text on the page differs. With Hebrew there,
// the number at the right end comes first and the five dots become runs of their own. With Latin
// there, the line is read from the left, although it started as right-to-left.
TEST(BidiOrganizer, LatinEntryOfHebrewContentsIsReadFromTheRight) {
  const std::pair<const char16_t*, const char*> cases[] = {{u"דחא םולש", "6.2|Notes|.|.|.|.|.|4"},
                                                           {u"other text", "4|.....|Notes|6.2"}};
  for (const auto& [rest, read] : cases) {
    TestLine line(Edition::Full, {BlockRotation::kUpright, WritingDirection::kRightToLeft});
    const std::pair<const char*, float> parts[] = {{"4", 10}, {".....", 50}, {"Notes", 120}, {"6.2", 200}};
    for (const auto& [text, x] : parts) line.page().Text(text, {.x = x, .y = 50});
    line.page().Ideographs(rest, {.x = 10, .y = 100, .size = 8});
    std::vector<ElementList> runs;
    for (size_t i = 0; i < std::size(parts); ++i) runs.push_back({&line.page().Element(i)});
    line.SetRuns(runs);
    // The root makes the text outside the line reachable, since the runs set above hold only the
    // four parts of the entry.
    line.page().context().result_root = &NewLeaf(line.page().context(), StructureType::kSpan,
                                                 line.page().Elements(), ContentsKind::kTextRun, {});
    EXPECT_EQ(Organized(line), read);
  }
}

// Here the direction has to come from the paragraph, as the last line has no Hebrew letter.
TEST(BidiOrganizer, LatinEndOfAHebrewParagraphIsReadFromTheRight) {
  constexpr float kSize = 8;
  test::TestPage page(400, 300);
  float y = 250;
  for (const std::u16string_view line : {u"השורות הראשונות של הפסקה הזאת", u"ארוכות כמו כל האחרות בעמודים"}) {
    // The letters are reversed because they are painted from the left. Each line starts at 350
    // less 8 for each character, so all end at the same right edge; the 15 characters of the last
    // one start at 230.
    page.Ideographs(std::u16string(line.rbegin(), line.rend()),
                    {.x = 350 - kSize * line.size(), .y = y, .size = kSize});
    y -= 12;
  }
  page.Ideographs(u"Transport Layer", {.x = 350 - kSize * 15, .y = y, .size = kSize});
  const StructureList lines = CollectDescendants(*page.Recognize().root, StructureType::kLine);
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_EQ(lines.back()->GetOrientation().GetWritingDirection(), WritingDirection::kRightToLeft);
}

// The line starts out the same in both rounds, and the direction of the section around it makes
// the difference. Only in a section that runs from left to right is the Mongolian word cut from
// the Latin letters.
TEST(BidiOrganizer, MongolianRunsOfAVerticalLine) {
  for (const WritingDirection direction :
       {WritingDirection::kVerticalLeftToRight, WritingDirection::kVerticalRightToLeft}) {
    TestLine line(Edition::Full, {BlockRotation::kUpright, WritingDirection::kVerticalRightToLeft});
    // Only three letters of the font stand for Mongolian ones, so "monab" holds both scripts in a
    // single text element.
    test::AddScriptFont(line.page(), "Mongolian", {{'m', u"ᠮ"}, {'o', u"ᠣ"}, {'n', u"ᠩ"}});
    line.page().Text("monab", {.x = 50, .y = 300, .angle = -90, .font = "Mongolian"});
    NewGroup(line.page().context(), StructureType::kSection, {&*line}, ContentsKind::kFlow,
             {BlockRotation::kUpright, direction});
    const bool is_mongolian = direction == WritingDirection::kVerticalLeftToRight;
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_BidiOrganizer::Process), is_mongolian ? "ᠮᠣᠩ|ab" : "ᠮᠣᠩab");
    EXPECT_EQ(Children(*line)[0]->GetOrientation().GetWritingDirection(), direction);
    EXPECT_EQ(line->GetOrientation().GetWritingDirection(), direction);  // half of the runs are enough
  }
}

}  // namespace
}  // namespace layout
