/*
 * Checks what the reading flow reports about small pages, drawn as text or painted as strokes. The
 * text tests run once for each edition in kEditions, hand the drawn section to Prepared and then
 * ask for its notches or gaps. The corner mark test builds its page by hand, from one path that is
 * cut up and hung under a root.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/flow/corner_marks.h"
#include "layout/columnsplit/flow/notches.h"
#include "layout/columnsplit/flow/reading_flow.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::PaintingOrder;
using test::Prepared;
using test::TestRegion;

TEST(ReadingFlow, NotchesLieWhereLinesMakeRoom) {
  struct Case {
    const char* what;
    // Sums of Notch::Sides: 9 is kEnd with kBelow, 5 is kEnd with kAbove, 6 is kStart with kAbove.
    // A bare 1 or 2 names the edge alone. Between full lines the lite edition first finds a 9 and
    // a 5, and merging them leaves 9 & 5 = 1.
    std::vector<int> full, lite;  // the sides of each notch
    std::vector<std::string_view> drawing;
  };
  const Case cases[] = {
      {"below on the right", {9}, {9}, {"The quick brown fox jumps", "over the", "lazy dog"}},
      {"above on the right", {1}, {5}, {"over the", "lazy dog", "The quick brown fox jumps"}},
      {"above on the left",
       {2},
       {6},
       {"            over the dogs", "            lazy dog too", "The quick brown fox jumps"}},
      {"between full lines",
       {1},
       {1},
       {"The quick brown fox jumps", "over the", "lazy dog", "and then runs on and away"}},
      {"nearly even lines",
       {},
       {},
       {"The quick brown fox jumps", "over the lazy dogs, then", "runs on over the meadows"}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(static_cast<int>(edition));
      TestRegion drawn(c.drawing, {.edition = edition});
      std::vector<int> sides;
      for (const Notch& notch : FindNotches(Prepared(drawn.section()))) {
        sides.push_back(notch.sides);
        for (const CJXQDFLR_ContentElement* element : drawn.elements()) {
          // A notch may touch the drawn elements, but must not cover part of one.
          EXPECT_FALSE(notch.box.Intersection(BoxOf(*element, Measure::kFontClipped)).HasArea());
        }
      }
      EXPECT_EQ(sides, edition == Edition::Full ? c.full : c.lite);
    }
  }
}

// Two articles side by side; the right one makes room for a picture.
TEST(ReadingFlow, KnowsWhichBlanksATextRunsPast) {
  for (const Edition edition : kEditions) {
    SCOPED_TRACE(static_cast<int>(edition));
    TestRegion drawn({"The left article   The right article", "goes on and on     has a picture",
                      "down the page      #################", "without a stop     #################",
                      "as far as here     then it goes on"},
                     {.edition = edition, .order = PaintingOrder::kColumnByColumn});
    ColumnContext& region = Prepared(drawn.section());
    const CJXQDFLR_Rect above = BoxOf(region, drawn.Text("has a picture"));
    const CJXQDFLR_Rect below = BoxOf(region, drawn.Text("then it goes on"));
    // One unit inside the blank at both ends, so that the range touches neither line.
    const CJXQDFLR_FloatRange gap{below.top + 1, above.bottom - 1};
    EXPECT_TRUE(IsGapInFlow(region, gap, above.Horizontal()));
    // The excluded stretch is the very one asked about, so a text that runs over all of it no
    // longer counts.
    EXPECT_FALSE(IsGapInFlow(region, gap, above.Horizontal(), above.Horizontal()));
    // From the top of this line upwards stands "The right article", so the range is no blank.
    EXPECT_FALSE(IsGapInFlow(region, {above.top, 800}, above.Horizontal()));

    // Written between two lines of the left article, the right one parts them.
    const auto index = [&](std::string_view text) { return PageObjectOf(drawn.Text(text)); };
    EXPECT_FALSE(IsGapInReadingFlow(region, index("goes on and on")));
  }
}

TEST(CornerMarks, FrameThePage) {
  // Two strokes meet at each of four corners: (20, 780), (180, 780), (20, 20) and (180, 20).
  constexpr std::string_view kStrokes =
      "10 780 m 20 780 l 20 780 m 20 790 l 180 780 m 190 780 l 180 780 m 180 790 l "
      "10 20 m 20 20 l 20 10 m 20 20 l 180 20 m 190 20 l 180 10 m 180 20 l";
  // The additional stroke lies level with the foot marks, between the corners. With it no range
  // may be found, not even at the head.
  for (const std::string_view more : {"", " 90 20 m 100 20 l"}) {
    test::TestPage page(200, 800);
    page.Path(std::string(kStrokes) + std::string(more), {.fill = std::nullopt, .stroke = 0});
    ElementList strokes = page.Elements();
    for (int i = 1; i < (more.empty() ? 8 : 9); ++i) {
      strokes.push_back(&ElementCast<CJXQDFLR_PathElement>(strokes.back())->SplitOffTail(i));
    }
    auto& section = NewLeaf(page.context(), StructureType::kSection, strokes);
    page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&section});
    const CJXQDFLR_RangeList& heads_and_feet = CornerMarkRanges(GetOrCreateColumnContext(section), Axis::Y);
    ASSERT_EQ(heads_and_feet.Count(), more.empty() ? 2 : 0);
    // The head comes first: its marks start at 780, while those at the foot end at 20. The left
    // operand keeps At(0) from being read when the list is empty.
    EXPECT_TRUE(!more.empty() || heads_and_feet.At(0).lo > 770);
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
