/*
 * Runs the two regrouping passes on small lines and checks which graphics end up in one child.
 * GroupGraphics gives each element a child of its own before a pass changes the line. In the
 * expected strings a bar parts the children and each # is one graphic, so "##" is one merged mark
 * and "#|#" is two.
 */
#include "layout/textrun/marks/artifact_organizer.h"

#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

// Each element stands by itself, as the line recogniser leaves them.
void GroupGraphics(TestLine& line, const ElementList& elements) {
  std::vector<ElementList> runs;
  for (CJXQDFLR_ContentElement* element : elements) runs.push_back({element});
  line.SetRuns(runs);
  // The passes pick their marks by type, so graphics must have theirs before a pass runs.
  for (CJXQDFLR_StructureElement* child : Children(*line)) {
    const CJXQDFLR_ContentElement& element = *Content(*child)[0];
    if (!element.IsText())
      child->SetType(element.IsPath() ? StructureType::kDecoration : StructureType::kFigure);
  }
}

// Strokes at 12 to 15 and 16 to 21 are 1 apart and merge. From 27 to 70 the gap is 43, too wide,
// although one text element spans both.
TEST(ArtifactOrganizer, StrokesOfOneUnderlineAreOneMark) {
  const struct {
    const char* what;
    std::vector<CJXQDFLR_FloatRange> strokes;  // along the text, which reaches from 10 to 88
    float y;
    const char* line;
  } cases[] = {
      {"letter by letter", {{12, 15}, {16, 21}, {22, 27}}, 48, "SOME LONG WORD|###"},
      {"under two words far apart", {{12, 27}, {70, 87}}, 48, "SOME LONG WORD|#|#"},
      {"above the text", {{12, 15}, {16, 21}}, 58, "SOME LONG WORD|##"},
      {"through the text, where the decorations judge", {{12, 15}, {16, 21}}, 53.5, "SOME LONG WORD|#|#"},
  };
  for (const auto& c : cases) {
    TestLine line;
    line.page().Text("SOME LONG WORD", {.x = 10, .y = 50});
    for (const CJXQDFLR_FloatRange& stroke : c.strokes) {
      line.page().Box({stroke.lo, stroke.hi, c.y, c.y + 0.5f});
    }
    GroupGraphics(line, line.page().Elements());
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_ArtifactOrganizer::Process), c.line) << c.what;
  }
}

TEST(ArtifactOrganizer, PiecesOfOneObjectAreOneMark) {
  TestLine line;
  line.page().Text("WORD", {.x = 10, .y = 50});
  line.page().Image({60, 70, 50, 60});
  // The image is listed twice, so two children share one page object and are joined by that. With
  // no path among the pieces the mark stays a figure.
  GroupGraphics(line, {&line.page().Element(0), &line.page().Element(1), &line.page().Element(1)});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_ArtifactOrganizer::Process), "WORD|##");
  EXPECT_TRUE(Children(*line)[1]->Is(StructureType::kFigure));
}

TEST(ArtifactOrganizer, MarksBetweenWordsAreOneForEachGap) {
  TestLine line;
  for (const float x : {10, 13}) line.page().Box({x, x + 1, 52, 53});
  line.page().Text("TITLE", {.x = 20, .y = 50});
  for (const float x : {60, 63, 66}) line.page().Box({x, x + 1, 50, 51});
  line.page().Text("12", {.x = 80, .y = 50});
  GroupGraphics(line, line.page().Elements());
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_ArtifactOrganizer::RegroupGapMarks), "##|TITLE|###|12");
}

}  // namespace
}  // namespace layout
