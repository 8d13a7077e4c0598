/*
 * Checks on drawn test pages which elements end up as rulings of a grid of four cells and which
 * stay content. The first test adds one extra element per case and runs the whole collection; the
 * second sets up a false column by hand and calls only the refinement.
 */
#include "layout/generators/tables/cells/ruling_elements.h"

#include <gmock/gmock.h>

#include "layout/elements/element_access.h"
#include "layout/elements/path_element.h"
#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// Two rows of two cells, 100 by 60 each.
void DrawFourCells(test::TestPage& page) {
  for (const float y : {20.f, 80.f, 140.f}) page.Line({20, y}, {220, y});
  for (const float x : {20.f, 120.f, 220.f}) page.Line({x, 20}, {x, 140});
}

TEST(RulingElements, AreThoseThatDrawALine) {
  struct Case {
    const char* what;
    void (*draw)(test::TestPage& page);
    bool is_ruling;
  };
  const Case cases[] = {
      {"a second stroke over the middle line",
       [](test::TestPage& page) {
         page.Line({20, 80}, {120, 80});
       },
       true},
      {"a bar over it",
       [](test::TestPage& page) {
         // It is 60 wide and 5 high and lies across the line at 80, which it covers in part.
         page.Box({40, 100, 78, 83});
       },
       false},
      {"a box to tick",
       [](test::TestPage& page) {
         // 9 by 9 falls into the range of 5.775 to 10.5 that passes for a box to tick.
         page.Box({30, 39, 30, 39}, {.fill = std::nullopt, .stroke = 0});
       },
       false},
      {"text", [](test::TestPage& page) { page.Text("word", {.x = 30, .y = 30}); }, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestPage page(240, 160, Edition::Lite);
    DrawFourCells(page);
    c.draw(page);
    test::PageTable table(page);
    TableRegion& region = table.region;
    ASSERT_TRUE(ExtractRulingLines(region));
    // Drawn last, so it stands last. It has to be fetched before the collection moves elements out
    // of the region.
    CJXQDFLR_ContentElement* extra = region.elements.back();
    const ElementList rulings = CollectRulingElements(region);
    if (c.is_ruling) {
      EXPECT_THAT(rulings, Contains(extra));
      EXPECT_THAT(region.elements, IsEmpty());
    } else {
      EXPECT_THAT(rulings, Not(Contains(extra)));
      EXPECT_THAT(region.elements, ElementsAre(extra));
    }
    // Six grid lines and the extra element, shared out between the two lists.
    EXPECT_EQ(rulings.size() + region.elements.size(), 7u);
    const CJXQDFLR_PathElement* const path = AsPathElement(extra);
    EXPECT_EQ(path && path->GetPathFlag(), c.is_ruling);
  }
}

// Full stops that happen to stand below each other look like a dotted rule.
TEST(RulingElements, AColumnOfFullStopsLeavesTheGrid) {
  test::TestPage page(240, 160);
  DrawFourCells(page);
  for (const float y : {30.f, 50.f, 100.f}) page.Text(".", {.x = 70, .y = y});
  test::PageTable table(page);
  TableRegion& region = table.region;
  ASSERT_TRUE(ExtractRulingLines(region));
  RebuildSegments(region);
  ASSERT_EQ(region.rulings.columns().size(), 3u);

  const int place = region.PixelBox(*region.elements.back())->x;
  region.rulings.AddLinePosition(Axis::Y, place, region.width(), /*sort_again=*/true);
  RebuildSegments(region);
  // Four columns are set by hand, the column of dots being one of them, and the segment grid must
  // match them with its 3 rows and 4 columns.
  region.rulings.positions.y = {0, place, region.width() / 2, region.width() - 1};
  region.segments = SegmentGrid(3, 4);
  const ElementList stops(region.elements.end() - 3, region.elements.end());
  region.line_members.lines.y[place] = stops;
  // Nine elements go in, six lines and three full stops, so six have to remain.
  ElementList rulings = region.elements;
  EXPECT_EQ(RefineLineMembers(region, rulings, {}), stops);
  EXPECT_EQ(rulings.size(), 6u);
  EXPECT_THAT(region.rulings.columns(), Not(Contains(place)));
  EXPECT_EQ(region.segments.columns(), 3);
}

}  // namespace
}  // namespace layout
