/*
 * Draws small regions, prepares their context and asks Recognize about a place in the first band
 * of lines. HasAtWidestGap takes that place from the band's own profile, while the highlight and
 * dot tests give it in page coordinates. The answers are compared with the expected ones, and for
 * highlights so is what the band has stored.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;
using test::TestPage;
using test::TestRegion;

// Whether the first band has that at its widest gap.
bool HasAtWidestGap(CJXQDFLR_StructureElement& section, LocalQuestion question) {
  ColumnContext& region = Prepared(section);
  const ColumnBlock& band = GapContextVectorForAxis(region, Axis::Y).front();
  const CJXQDFLR_FloatRange gap = RangeListLargestGap(band.profile, Extreme::kLargest);
  const bool answer = Recognize(region, band, question, gap);
  // The second call has to give the same answer, whether it is worked out again or taken from what
  // the band keeps.
  EXPECT_EQ(Recognize(region, band, question, gap), answer) << "asking twice changes nothing";
  return answer;
}

TEST(LocalContents, AreFoundAtAGap) {
  struct Case {
    const char* what;
    LocalQuestion question;
    bool found;
    std::vector<std::string_view> drawing;
  };
  const Case cases[] = {
      {"the bars of a code", LocalQuestion::kBarCode, true, {"||||||||", "||||||||", "||||||||"}},
      {"too few bars", LocalQuestion::kBarCode, false, {"|||||", "|||||", "|||||"}},
      {"a bullet before its text", LocalQuestion::kIconBesideText, true, {"##  Open on Sundays"}},
      {"two texts", LocalQuestion::kIconBesideText, false, {"Open   on Sundays"}},
      {"a number behind its formula", LocalQuestion::kFormula, true, {"a + b = c + d          (12)"}},
      {"a number behind a text", LocalQuestion::kFormula, false, {"apples and pears       (12)"}},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      TestRegion page(c.drawing, {.edition = edition});
      EXPECT_EQ(HasAtWidestGap(page.section(), c.question), c.found);
    }
  }
}

TEST(LocalContents, HighlightsHaveOneColor) {
  for (const Edition edition : kEditions) {
    // The two boxes meet at x = 80, and the probe from 75 to 95 lies over that seam. With the same
    // fill on both sides there is one stored highlight; with the other fill the answer is no and
    // the list stays empty.
    for (const uint32_t second : {0xFFFF00u, 0x00FFFFu}) {
      TestPage page(200, 200, edition);
      page.Box({20, 80, 95, 111}, {.fill = 0xFFFF00});
      page.Box({80, 140, 95, 111}, {.fill = second});
      page.Text("marked text", {.x = 20, .y = 100});
      page.Text("on", {.x = 100, .y = 100});
      CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
      ColumnContext& region = Prepared(section);
      const ColumnBlock& band = GapContextVectorForAxis(region, Axis::Y).front();
      EXPECT_EQ(Recognize(region, band, LocalQuestion::kHighlight, {75, 95}), second == 0xFFFF00u);
      EXPECT_EQ(band.local_answers.highlights.size(), second == 0xFFFF00u ? 1 : 0);
    }
  }
}

// As in a list of skills, each with some dots of five filled.
TEST(LocalContents, DotsBehindATextRunOn) {
  for (const float gap : {4.0f, 15.0f}) {
    TestPage page(200, 200, Edition::Lite);
    page.Text("Reading", {.x = 20, .y = 100});
    for (int i = 0; i < 4; ++i) {
      // A gap of 4 puts the dots at 70, 80, 90 and 100, and the probe from 76 to 80 is exactly the
      // first blank. A gap of 15 puts them at 70, 91, 112 and 133, and that blank is too wide to
      // run on.
      const float x = 70 + i * (6 + gap);
      page.Box({x, x + 6, 100, 106}, {.fill = 0xFFB090});
    }
    ColumnContext& region = Prepared(page);
    const ColumnBlock& band = GapContextVectorForAxis(region, Axis::Y).front();
    EXPECT_EQ(Recognize(region, band, LocalQuestion::kFiguresRunOn, {76, 76 + gap}), gap < 10);
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
