/*
 * Draws small pages and pixel patterns, runs a finder or splitter on them and compares the outcome
 * with what is expected, for splits mostly as the texts of the layers. In the case tables an empty
 * list of layers means that the split must refuse. TextsOfLayers also checks that the layers share
 * out the section's content with nothing lost or doubled. Some tests call ExtractRulingLines first
 * or set the rulings by hand. On pages y grows upwards, while pixel rows count from the top.
 */
#include <gmock/gmock.h>

#include <functional>

#include "layout/generators/tables/cuts/blank_bands.h"
#include "layout/generators/tables/cuts/blank_ranges.h"
#include "layout/generators/tables/cuts/loose_parts.h"
#include "layout/generators/tables/cuts/nested_table.h"
#include "layout/generators/tables/cuts/section_cut.h"
#include "layout/generators/tables/cuts/top_rule.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PageTable;
using test::TestPage;
using testing::ElementsAre;
using testing::IsEmpty;

// The texts of each layer that the section was split into. Each element must be in one of them.
std::vector<std::string> TextsOfLayers(const TableRegion& region) {
  // A layer of drawings alone gives an empty text, while a section that was not split gives no
  // entry at all.
  std::vector<std::string> texts;
  ElementList shared;
  for (const LayerRef& layer : region.recipe().layers) {
    texts.emplace_back();
    for (CJXQDFLR_ContentElement* element : layer->elements) {
      if (element->IsText())
        texts.back() += (texts.back().empty() ? "" : " ") + element->GetText().UTF8Encode();
      shared.push_back(element);
    }
  }
  if (!texts.empty()) {
    EXPECT_THAT(shared, testing::UnorderedElementsAreArray(Content(region.section())));
  }
  return texts;
}

TEST(BlankBands, PartTablesThatShareARegion) {
  const std::vector<std::string_view> grid = {"+----+----+", "| a  | b  |", "+----+----+", "| c  | d  |",
                                              "+----+----+"};
  std::vector<std::string_view> stacked = grid;
  stacked.insert(stacked.end(), {"", "", ""});
  stacked.insert(stacked.end(), {"+----+----+", "| e  | f  |", "+----+----+", "| g  | h  |", "+----+----+"});
  for (const Edition edition : kEditions) {
    for (const TableKind kind : {TableKind::kRuled, TableKind::kHalfRuled}) {
      test::TestTable one(grid, {.edition = edition}, kind), two(stacked, {.edition = edition}, kind);
      // The rules must be found first, as FindGapBands works on the region's rulings.
      ASSERT_TRUE(ExtractRulingLines(one.region) && ExtractRulingLines(two.region));
      EXPECT_FALSE(FindGapBands(one.region));
      EXPECT_FALSE(SplitAtGapBand(one.region));

      ASSERT_TRUE(FindGapBands(two.region));
      // Bands between rows are in x, those between columns in y.
      EXPECT_EQ(two.region.gap_bands.x.size(), 1u);
      EXPECT_THAT(two.region.gap_bands.y, IsEmpty());
      ASSERT_TRUE(SplitAtGapBand(two.region));
      EXPECT_THAT(TextsOfLayers(two.region), ElementsAre("a b c d", "e f g h"));
    }
  }
}

// The shading of a head ends with a full rule, and behind a blank another part begins with one.
TEST(BlankBands, HalfRuledTablesPartBesideShading) {
  const std::string rule(40, '#'), blank(40, '.');
  for (const bool is_shaded : {true, false}) {
    // Both kinds of foot fill the whole width, but in the shaded one only the last of the 40
    // characters is a '#'.
    const std::string foot_of_head = is_shaded ? std::string(39, '*') + "#" : rule;
    test::TestMarks table({foot_of_head, blank, blank, rule}, {}, TableKind::kHalfRuled);
    // Rules in rows 0 and 3, set by hand, leave the two blank rows between them as the possible
    // band.
    table.region.rulings.positions.x = {0, 3};
    EXPECT_EQ(FindGapBands(table.region), is_shaded);
    EXPECT_EQ(table.region.gap_split_pending, is_shaded);
  }
}

TEST(SplitGap, IsWideOrHasLongRulesOnBothSides) {
  const struct {
    const char* what;
    // The gap is the free height between the edges of the two rules; rule_end is where the second
    // one stops, both starting at 20.
    float gap, rule_end;
    bool is_gap;
  } cases[] = {
      {"wide", 20, 60, true},
      {"narrow, between long rules", 3, 380, true},
      {"narrow, above a short one", 3, 150, false},
      {"hardly any", 0.3f, 380, false},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      page.Box({20, 380, 210, 380}, {.fill = 0xDDE8F0});
      page.Line({20, 210}, {380, 210});
      // The upper rule's lower edge is at 209.5. For a gap of 20 the second rule runs at 189 with
      // its upper edge at 189.5, which leaves exactly 20.
      const float y = 209 - c.gap;
      page.Line({20, y}, {c.rule_end, y});
      // Shading above the first rule and below the second leaves the strip between them as the gap
      // to judge.
      page.Box({20, 380, 20, y - 0.5f}, {.fill = 0xDDE8F0});
      const std::optional<SplitGap> gap = FindSplitGap(PageTable(page).region);
      ASSERT_EQ(gap.has_value(), c.is_gap);
      if (gap) {
        EXPECT_EQ(gap->axis, Axis::X);
        EXPECT_NEAR(gap->range.hi, 209.5f, 0.01f);
      }
    }
  }
}

TEST(BlankRanges, TextAcrossAGutterIsCutAndNothingElse) {
  const struct {
    const char* what;
    Axis axis;
    bool has_picture;
    std::vector<std::string> layers;
  } cases[] = {
      {"text across a gutter", Axis::Y, false, {"left whole", "right title"}},
      {"a picture too", Axis::Y, true, {}},
      {"text across a gap between rows", Axis::X, false, {}},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      page.Text("left", {.x = 20, .y = 200});
      page.Text("right", {.x = 300, .y = 200});
      page.Text("whole title", {.x = 164, .y = 300});  // its blank is at 197
      // The picture spans 150 to 250 and so lies across 197. It cannot be cut, and that refuses
      // the whole split.
      if (c.has_picture) page.Image({150, 250, 50, 100});
      PageTable drawn(page);
      // Copied before the call, to check that a refusal leaves the same elements in the same
      // order.
      const ElementList before(Content(drawn.section).begin(), Content(drawn.section).end());
      // The middles are 197, in the blank of "whole title", and 302, which runs through the height
      // of that text.
      const CJXQDFLR_FloatRange range =
          c.axis == Axis::Y ? CJXQDFLR_FloatRange{190, 204} : CJXQDFLR_FloatRange{301, 303};
      EXPECT_EQ(SplitAtRange(drawn.region, {c.axis, range}), !c.layers.empty());
      EXPECT_THAT(TextsOfLayers(drawn.region), testing::ElementsAreArray(c.layers));
      if (c.layers.empty()) {
        EXPECT_THAT(Content(drawn.section), testing::ElementsAreArray(before));
      }
    }
  }
}

TEST(BlankRanges, ASmallRegionIsNoTable) {
  TestPage page(400, 400);
  page.Text("word", {.x = 20, .y = 300});
  page.Text("word", {.x = 20, .y = 20});
  PageTable drawn(page);
  // The range lies free between the words, with its middle at 150, so the elements would sort
  // without leftovers. It is the region, no wider than a word, that causes the refusal.
  EXPECT_FALSE(SplitAtRange(drawn.region, {Axis::X, {100, 200}}));
  EXPECT_THAT(TextsOfLayers(drawn.region), IsEmpty());
}

// ---- Parts that do not belong to a table

// A grid from 100 to 300 each way, with words in it.
void DrawGrid(TestPage& page) {
  for (const float at : {100, 200, 300}) {
    page.Line({100, at}, {300, at});
    page.Line({at, 100}, {at, 300});
  }
  // Drawn last, in the lower left cell; the test of text in a drawing takes it as elements.back().
  page.Text("in", {.x = 120, .y = 150});
}

TEST(LooseParts, LeaveTheTable) {
  const struct {
    const char* what;
    std::function<void(TestPage&)> draw;
    std::function<bool(TableRegion&)> split;
    std::vector<std::string> layers;
  } cases[] = {
      {"a rule that sticks out",
       [](TestPage& page) {
         page.Line({40, 200}, {99, 200});
         page.Text("in", {.x = 220, .y = 150});
       },
       [](TableRegion& region) {
         // The region runs from 40 to 300 in 52 columns of 5 units each, so the frame, at 100,
         // begins at column 12. The columns before it hold just the rule that sticks out.
         region.rulings.positions = {{0, 20, 40}, {12, 32, 52}};
         return RunNestedRuledTable(region);
       },
       {"", "in in"}},
      {"a word below",
       [](TestPage& page) { page.Text("out", {.x = 120, .y = 50}); },
       [](TableRegion& region) { return SplitOffOutsideElements(region); },
       {"in", "out"}},
      {"a title, where a line's number begins a little before the rules",
       [](TestPage& page) {
         page.Text("11", {.x = 91, .y = 130});
         page.Text("out", {.x = 120, .y = 350});
       },
       [](TableRegion& region) {
         std::vector<int>& columns = region.rulings.positions.y;
         // Even without the first column line, the number that begins at 91 must stay with the
         // grid.
         columns.erase(columns.begin());
         return SplitOffOutsideElements(region);
       },
       {"out", "in 11"}},
      {"words on both sides",
       [](TestPage& page) {
         page.Text("out", {.x = 50, .y = 150});
         page.Text("out", {.x = 350, .y = 150});
       },
       [](TableRegion& region) { return SplitOffOutsideElements(region); },
       {}},
      {"a block along the top",
       [](TestPage& page) { page.Text("out", {.x = 120, .y = 350}); },
       [](TableRegion& region) {
         return SplitAtDetectedBlock(region, {0, 0, region.width(), 5});
       },
       {"out", "in"}},
      {"a block that ends nowhere",
       [](TestPage& page) { page.Text("out", {.x = 120, .y = 350}); },
       [](TableRegion& region) {
         // Starts at row 2, so two rows are left over above it, unlike the block before, which
         // begins at the edge.
         return SplitAtDetectedBlock(region, {0, 2, region.width(), 5});
       },
       {}},
      {"a gap between rows",
       [](TestPage& page) { page.Text("out", {.x = 120, .y = 350}); },
       [](TableRegion& region) {
         // The band from 310 to 340 lies between the frame's top at 300 and the word at 350.
         return SplitSectionIntoLayers(region, {.axis = Axis::X, .line = {100, 300, 310, 340}});
       },
       {"out", "in"}},
      {"a small drawing over the frame",
       [](TestPage& page) { page.Path("290 290 m 320 310 l 310 330 l h", {.fill = 0x336699}); },
       [](TableRegion& region) {
         const PixelRect box = *region.PixelBox(*region.elements.back());
         return SplitOffStraddlingElements(region, {.boxes = {box}}) == StraddlerSplit::kDone;
       },
       {"", "in"}},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      DrawGrid(page);
      c.draw(page);
      PageTable drawn(page);
      // Runs before the split, as some cases change or replace the rulings it found.
      ExtractRulingLines(drawn.region);
      EXPECT_EQ(c.split(drawn.region), !c.layers.empty());
      EXPECT_THAT(TextsOfLayers(drawn.region), testing::ElementsAreArray(c.layers));
    }
  }
}

// What looks like a table with a drawing over it has text in the drawing.
TEST(LooseParts, TextInADrawingOverTheFrameRefusesTheTable) {
  TestPage page(400, 400);
  DrawGrid(page);
  PageTable drawn(page);
  // The box is that of the word itself, so the supposed drawing holds text.
  const PixelRect text = *drawn.region.PixelBox(*drawn.region.elements.back());
  EXPECT_EQ(SplitOffStraddlingElements(drawn.region, {.boxes = {text}}), StraddlerSplit::kGiveUp);
}

//   ==========================
//      --------------------
//       a        b      c
TEST(TopRule, IsDoubledAndReachesFurther) {
  const struct {
    const char* what;
    // The ends of the second rule; the top one runs from 20 to 380.
    float second_begin, second_end;
    OpenSides open;
    bool is_doubled;
  } cases[] = {
      {"a shorter one below", 40, 360, {}, true},
      {"one as long", 20, 380, {}, false},
      {"one as long, but the sides are open", 20, 380, {.left = true}, true},
      {"half a rule", 40, 200, {}, false},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      page.Line({20, 380}, {380, 380});
      page.Line({c.second_begin, 360}, {c.second_end, 360});
      // Closes the table below the text, far from the pair of rules at the top.
      page.Line({40, 100}, {360, 100});
      page.Text("text", {.x = 100, .y = 200});
      PageTable drawn(page, TableKind::kHalfRuled);
      const std::optional<SectionCut> cut = HasRuleBelowTopLines(drawn.region, c.open);
      ASSERT_EQ(cut.has_value(), c.is_doubled);
      if (cut) {
        // The upper rule parts alone; the second one stays with the table.
        EXPECT_EQ(cut->first.size(), 1u);
      }
    }
  }
}

}  // namespace
}  // namespace layout
