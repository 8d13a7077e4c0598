/*
 * Checks how runs are split where text jumps back, and how emphasis dots are joined to the
 * characters they mark. In the expected lines "|" stands between runs, and braces enclose a dot
 * that has found its character.
 */
#include "layout/textrun/emphasis_organizer.h"
#include "layout/textrun/reposition_organizer.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

// Both "12" begin before "Total:" ends at 46. At 28 the jump is 18 and splits the text; at 45 it
// is only 1 and does not.
TEST(RepositionOrganizer, TextThatJumpsBackIsTwoTexts) {
  TestLine overlapping;
  overlapping.page().Text("Total:", {.x = 10, .y = 50});  // up to 46
  overlapping.page().Text("12", {.x = 28, .y = 50});
  EXPECT_EQ(overlapping.After(CJXQDFLR_TextRun_RepositionOrganizer::Process), "Total:|12");

  TestLine within_one_object;
  // Numbers in TJ move back by thousandths of the font size: "ab" ends at 22, and 1800 at size 10
  // moves 18 back, so "cd" begins at 4.
  within_one_object.page().Draw("BT /F 10 Tf 10 50 Td [(ab) 1800 (cd)] TJ ET");
  within_one_object.page().AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
  EXPECT_EQ(within_one_object.After(CJXQDFLR_TextRun_RepositionOrganizer::Process), "ab|cd");

  TestLine closely_set;
  closely_set.page().Text("Total:", {.x = 10, .y = 50});
  closely_set.page().Text("12", {.x = 45, .y = 50});
  EXPECT_EQ(closely_set.After(CJXQDFLR_TextRun_RepositionOrganizer::Process), "Total:12");
}

// The text covers 20 to 100, so a dot at 110 has no character beside it. A character takes one
// dot; a second at the same place stays a run.
TEST(EmOrganizer, DotsBelongToTheCharactersBesideThem) {
  const struct {
    const char* what;
    std::vector<std::pair<std::u16string_view, CJXQDFLR_Point>> dots;  // around text that begins at 20, 50
    const char* line;
  } cases[] = {
      {"below two characters", {{u"・", {20, 35}}, {u"・", {60, 35}}}, "{・}{・}重要な点"},
      {"in one object", {{u"・・", {40, 35}}}, "{・}{・}重要な点"},
      {"above the text", {{u"・", {20, 72}}}, "{・}重要な点"},
      {"beside it", {{u"・", {110, 35}}}, "重要な点|・"},
      {"full stops", {{u".", {20, 35}}}, "{.}重要な点"},
      {"the number of the next line", {{u"1.", {0, 35}}}, "重要な点|1."},
      {"two below one character", {{u"・", {20, 35}}, {u"・", {20, 35}}}, "{・}重要な点|・"},
  };
  for (const auto& c : cases) {
    TestLine line;
    line.page().Ideographs(u"重要な点", {.x = 20, .y = 50, .size = 20});
    std::vector<ElementList> runs;
    for (const auto& [text, place] : c.dots) {
      line.page().Ideographs(text, {.x = place.x, .y = place.y, .size = 20});
    }
    // Element 0 is the text and the dots follow it, hence one run more than there are dots.
    for (size_t i = 0; i <= c.dots.size(); ++i) runs.push_back({&line.page().Element(i)});
    line.SetRuns(runs);
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_EmOrganizer::Process), c.line) << c.what;
  }
}

}  // namespace
}  // namespace layout
