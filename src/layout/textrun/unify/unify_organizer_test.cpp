/*
 * Runs the organizer on small lines and compares a short description of the result, in which a bar
 * stands between two runs. The kind of contents is checked apart from the text, because the same
 * letters can end up as one repeated character or as different ones squeezed together. The last
 * test covers a drawing that has recognised text, followed by real text at the same place.
 */
#include "layout/textrun/unify/unify_organizer.h"

#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

struct Print {
  const char* text;
  float x, y = 50;
  uint32_t color = 0;
};

TEST(UnifyOrganizer, WhatIsPrintedTwiceIsOneCharacter) {
  // Each case lists prints in painting order and the runs expected from them. Only a letter that
  // is covered leaves its run: a second L beside the first stays in "ALL", and an A moved by 5
  // counts as another A.
  const struct {
    const char* what;
    std::vector<Print> prints;
    const char* line;
  } cases[] = {
      {"ordinary text", {{"ALL ILL", 10}}, "ALL ILL"},
      {"for bold letters", {{"AB", 10}, {"B", 16.3f}, {"CD", 22}}, "A|BB|CD"},
      {"another letter on top", {{"AB", 10}, {"O", 16.3f}}, "A|BO"},
      {"two beside each other", {{"AL", 10}, {"L", 22}}, "ALL"},
      {"a shadow that is too far away", {{"A", 10}, {"A", 15}}, "AA"},
  };
  for (const auto& c : cases) {
    TestLine line;
    for (const Print& print : c.prints) line.page().Text(print.text, {.x = print.x, .y = print.y});
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_UnifyOrganizer::Process), c.line) << c.what;
    for (const CJXQDFLR_StructureElement* run : Children(*line)) {
      // "BO" is split off too, but B and O are different letters, so that run must not be of the
      // unified kind.
      const bool is_doubled = TestLine::Describe(*run) == "BB";
      EXPECT_EQ(run->GetContentsKind() == ContentsKind::kUnified, is_doubled) << c.what;
    }
  }
}

// White letters on a blue ground, and a copy in blue.
TEST(UnifyOrganizer, CopiesInTheColorOfTheGroundBelongToWhatTheyCover) {
  // The split is the same on both grounds, as X lies on C either way; only the kind of the middle
  // run differs.
  for (const uint32_t ground_color : {0x0000FF, 0xFFFFFF}) {
    TestLine line;
    line.page().Box({0, 100, 40, 70}, {.fill = ground_color});
    line.page().Text("ABCDE", {.x = 10, .y = 50, .color = 0x00FF00});
    line.page().Text("X", {.x = 23, .y = 50, .color = ground_color});
    CJXQDFLR_StructureElement& ground =
        NewLeaf(line.page().context(), StructureType::kDecoration, {&line.page().Element(0)});
    // The box, element 0, is left out of the run and reaches the organizer through the background
    // attribute alone.
    line.SetRuns({{&line.page().Element(1), &line.page().Element(2)}});
    line->SetAttr(attr::kBackgroundRef, &ground);
    const bool is_hidden = ground_color != 0xFFFFFF;  // white paper is no ground
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_UnifyOrganizer::Process), "AB|CX|DE");
    // A hidden X counts as a copy of C although the letters differ. A visible one makes two
    // letters squeezed together.
    EXPECT_EQ(Children(*line)[1]->GetContentsKind(),
              is_hidden ? ContentsKind::kUnified : ContentsKind::kContent);
  }
}

// A drawn word, in which "W0RD" was recognised, with the same word as text on top.
TEST(UnifyOrganizer, TextOverADrawingThatSaysTheSame) {
  for (const char* text : {"WORD", "WARD"}) {
    TestLine line;
    line.page().Box({10, 34, 50, 56});
    line.page().Text(text, {.x = 10, .y = 50});
    // Two runs at the same place: the drawing first, the text second.
    line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
    CJXQDFLR_StructureElement& drawing = *Children(*line)[0];
    drawing.SetType(StructureType::kActualText);
    drawing.GetPartList().Add({.box = {10, 34, 50, 56}, .line_box = {10, 34, 50, 56}, .text = u"W0RD"});
    // "W0RD" and "WORD" differ only by a zero for the letter O, which still counts as the same
    // word; an A in that place does not.
    const bool is_same = std::string_view(text) == "WORD";
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_UnifyOrganizer::Process), is_same ? "#WORD" : "#|WARD");
    // When the words agree, the drawing takes over the spelling of the text; otherwise it keeps
    // what was recognised.
    EXPECT_EQ(drawing.FindPartList()->CollectEntryTexts(), is_same ? u"WORD" : u"W0RD");
  }
}

}  // namespace
}  // namespace layout
