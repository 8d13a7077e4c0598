/*
 * Exercises the checks on frames, region shape, thick bars and detaching a section, on small pixel
 * pictures and on pages of 400 by 400. Many cases differ from their neighbour in one measure that
 * turns the answer. Some tests extract the rulings first, others set the positions by hand to keep
 * extraction out of the result. The last two also check that elements end up in the right list or
 * parent, with none lost.
 */
#include "layout/generators/tables/frame/frame_checks.h"

#include <gmock/gmock.h>

#include "layout/generators/tables/frame/region_shape_checks.h"
#include "layout/generators/tables/frame/section_detachment.h"
#include "layout/generators/tables/frame/thick_bars.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PageTable;
using test::PictureRows;
using test::TestPage;

// A side of 10 pixels may lack one, so the second case fails with two. The third has a gap that
// could close, but its fifth row is ruled from edge to edge. The last is 3 pixels high where 10
// are needed.
TEST(FrameTests, SmallGapsInTheFrameClose) {
  const struct {
    const char* what;
    PictureRows rows;
    bool closes;
  } cases[] = {
      {"a pixel is missing",
       {"####.#####", "#........#", "#........#", "#........#", "#........#", "#........#", "#........#",
        "#........#", "#........#", "##########"},
       true},
      {"two are",
       {"####..####", "#........#", "#........#", "#........#", "#........#", "#........#", "#........#",
        "#........#", "#........#", "##########"},
       false},
      {"a ruling runs through the inside",
       {"####.#####", "#........#", "#........#", "#........#", "##########", "#........#", "#........#",
        "#........#", "#........#", "##########"},
       false},
      {"too small", {"####.####", "#.......#", "#########"}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    test::TestMarks table(c.rows);
    TableRegion& region = table.region;
    // CloseFrameGaps compares the lengths of the rulings, so they have to be extracted before it.
    ExtractRulingLines(region, {.accept_single_lines = true});
    EXPECT_EQ(CloseFrameGaps(region), c.closes);
    EXPECT_EQ(region.picture().AllMatch<IsRulePixel>(region.picture().Line(Axis::X, 0)), c.closes);
  }
}

// The sides lie a little apart, so that the fine picture shows gaps where a reader sees a frame.
TEST(FrameTests, FourStraightSidesMakeAFrame) {
  const struct {
    const char* what;
    float bottom_end;
    bool is_complete;
  } cases[] = {{"whole", 380, true}, {"open at the bottom", 300, false}};
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      page.Line({20, 380}, {380, 380});
      // Ending at 300, the bottom covers 280 of 360 points, or 78 percent, where 95 are asked for.
      page.Line({20, 20}, {c.bottom_end, 20});
      page.Line({20, 20}, {20, 380});
      page.Line({380, 20}, {380, 380});
      page.Text("text", {.x = 100, .y = 200});
      EXPECT_EQ(HasCompleteFrame(PageTable(page).region), c.is_complete);
    }
  }
}

// A questionnaire has a box for each question, and a frame around them all.
TEST(FrameTests, AFrameAroundBoxesIsNoPartOfThem) {
  struct Box {
    float left, right, bottom, top;
  };
  // With the frame at 20 and 380, a line must keep between about 24 and 376 to stand apart. Boxes
  // 20 apart stay two stretches, while cells 3 apart, at 180 and 183, merge into one because that
  // is less than 4. The box that starts at 20 reaches the frame with its long lines.
  const struct {
    const char* what;
    std::vector<Box> boxes;
    bool is_around_boxes;
  } cases[] = {
      {"boxes below each other", {{35, 365, 40, 180}, {35, 365, 200, 360}}, true},
      {"boxes side by side", {{35, 180, 40, 360}, {200, 365, 40, 360}}, true},
      {"a single one", {{35, 365, 40, 360}}, false},
      {"cells below each other", {{35, 365, 40, 180}, {35, 365, 183, 360}}, false},
      {"one touches the frame", {{35, 365, 40, 180}, {20, 365, 200, 360}}, false},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      page.Box({20, 380, 20, 380}, {.fill = std::nullopt, .stroke = 0});
      for (const Box& box : c.boxes) {
        page.Box({box.left, box.right, box.bottom, box.top}, {.fill = std::nullopt, .stroke = 0});
        page.Text("text", {.x = box.left + 10, .y = box.bottom + 60});
      }
      EXPECT_EQ(IsFrameAroundBoxes(PageTable(page).region), c.is_around_boxes);
    }
  }
}

TEST(FrameTests, ColoredRowsMayBeOpenAtTheSides) {
  const struct {
    bool has_sides;
    bool is_open;
  } cases[] = {{false, true}, {true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.has_sides);
    TestPage page(400, 400);
    page.Box({20, 380, 20, 200}, {.fill = 0xDDE8F0});
    page.Box({20, 380, 200, 380}, {.fill = 0x88AACC});
    PageTable drawn(page);
    // Rulings on the first and last row alone leave the table open, and adding the first and last
    // column closes it.
    drawn.region.rulings.positions.x = {0, drawn.region.height() - 1};
    if (c.has_sides) drawn.region.rulings.positions.y = {0, drawn.region.width() - 1};
    EXPECT_EQ(IsOpenFramedFillTable(drawn.region), c.is_open);
  }
}

TEST(RegionShape, ALoneRuleBesideAFramedTableIsNoPartOfIt) {
  for (const bool is_framed : {true, false}) {
    SCOPED_TRACE(is_framed);
    TestPage page(400, 400);
    page.Line({20, 20}, {380, 20});
    if (is_framed) page.Box({20, 380, 30, 380}, {.fill = std::nullopt, .stroke = 0});
    page.Line({20, 200}, {380, 200});
    page.Line({200, 30}, {200, 380});
    PageTable drawn(page);
    // The grid ends two rows above the last line of the picture, so the rule at y = 20 lies beyond
    // it in both rounds. The box from 30 to 380 makes the difference.
    drawn.region.rulings.positions = {{0, drawn.region.height() - 3}, {0, drawn.region.width() - 1}};
    EXPECT_EQ(HasFramedInnerTable(drawn.region), is_framed);
  }
}

TEST(RegionShape, DrawingsOfBoxesHaveLooseEnds) {
  for (const float size : {16.0f, 30.0f}) {  // apart, and side by side
    SCOPED_TRACE(size);
    TestPage page(400, 400);
    for (float x = 20; x < 320; x += 30) {
      // A box starts at steps of 30, so a size of 16 leaves 14 between neighbours, and 30 makes
      // their edges meet.
      for (float y = 20; y < 320; y += 30) page.Box({x, x + size, y, y + size}, {.fill = {}, .stroke = 0});
      page.Line({x, 350}, {x + 20, 350});
      page.Line({x, 370}, {x + 20, 370});
    }
    PageTable drawn(page);
    ASSERT_TRUE(ExtractRulingLines(drawn.region));
    EXPECT_EQ(HasFewLooseEnds(drawn.region), size == 30);
  }
}

TEST(RegionShape, TwoRulesMakeNoRows) {
  const struct {
    const char* what;
    std::vector<int> rows, first_rows, columns;
    bool has_rows;
  } cases[] = {
      {"two rules", {10, 40}, {10, 40}, {}, false},
      {"three", {10, 25, 40}, {10, 25, 40}, {}, true},
      {"three, but one was added later", {10, 25, 40}, {10, 40}, {}, false},
      {"two of three lie closer than a letter", {10, 11, 40}, {10, 11, 40}, {}, false},
      {"two rules and a column", {10, 40}, {10, 40}, {20}, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Nothing is drawn, so the answer rests on the positions set here, the current ones and those
    // first extracted.
    test::TestMarks table(PictureRows(50, std::string(50, '.')));
    table.region.rulings.positions = {c.rows, c.columns};
    table.region.rulings.extracted_positions = {c.first_rows, c.columns};
    EXPECT_EQ(HasRowStructure(table.region), c.has_rows);
  }
}

// A heading on a dark bar, as wide as the table.
TEST(ThickBars, AreNoRulingsWhereTheFrameStandsWithoutThem) {
  for (const bool has_frame : {true, false}) {
    SCOPED_TRACE(has_frame);
    TestPage page(400, 400);
    page.Box({20, 380, 200, 205});
    if (has_frame) {
      // Four lines each way, 120 apart. The bar from 200 to 205 lies between the rules at 140 and
      // 260, so the four rows expected below do not include it.
      for (const float at : {20, 140, 260, 380}) {
        page.Line({20, at}, {380, at});
        page.Line({at, 20}, {at, 380});
      }
    }
    page.Text("text", {.x = 40, .y = 100});
    PageTable drawn(page);
    TableRegion& region = drawn.region;
    // A reference into the marks of the region, so that it shows what the call does to the bar.
    ElementMark& bar = region.marks.entries().front().marks.front();
    ASSERT_TRUE(bar.IsRule());
    // Two elements move from the region to `frame`. `count` therefore sums both lists, and the sum
    // must be the same after the call has dealt the elements out anew.
    ElementList frame = {region.elements.front(), region.elements.back()};
    region.elements.erase(region.elements.begin());
    region.elements.pop_back();
    const size_t count = region.elements.size() + frame.size();

    const std::optional<ElementList> rulings = RetryWithoutThickBars(region, frame);
    ASSERT_EQ(rulings.has_value(), has_frame);
    // After a failed try the bar has to be a rule as before.
    EXPECT_EQ(bar.IsRule(), !has_frame);
    if (!rulings) continue;
    EXPECT_EQ(rulings->size(), 8u);
    EXPECT_EQ(region.elements.size() + rulings->size(), count) << "nothing is lost";
    EXPECT_EQ(region.rulings.rows().size(), 4u);
  }
}

TEST(SectionDetachment, ContentIsSetAsideAndAGroupOfOneDissolves) {
  TestPage page(400, 400);
  page.Line({20, 20}, {380, 20});
  page.Line({20, 20}, {20, 380});
  PageTable drawn(page);
  CJXQDFLR_RecognizeContext& context = page.context();
  CJXQDFLR_StructureElement& other = NewLeaf(context, StructureType::kGroup, {&page.Element(0)});
  // The group has two children, the section and `other`. With the section gone it would hold one,
  // so `other` takes its place under the root and the group is retired.
  CJXQDFLR_StructureElement& group = NewGroup(context, StructureType::kGroup, {&drawn.section, &other});
  CJXQDFLR_StructureElement& root = *context.result_root;
  StoreChildren(root, StructureList{&group});
  const ElementList content = drawn.region.elements;

  ASSERT_TRUE(DetachSectionFromParent(drawn.region));
  ASSERT_EQ(Children(root).size(), 2u);
  // The content is kept under the root as artifacts, ahead of `other`.
  EXPECT_TRUE(Children(root)[0]->Is(StructureType::kArtifacts));
  EXPECT_THAT(Content(*Children(root)[0]), testing::ElementsAreArray(content));
  EXPECT_EQ(Children(root)[1], &other);
  EXPECT_TRUE(drawn.section.IsRetired() && group.IsRetired());
  EXPECT_FALSE(other.IsRetired());
}

}  // namespace
}  // namespace layout
