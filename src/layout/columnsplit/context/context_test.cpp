/*
 * Draws small pages, prepares a region over their elements and checks what the functions of the
 * column context answer about it. Most tests start with RegionOf, which hands back a region that
 * is already prepared, so strips, lines and sizes can be asked for at once. The tests of range
 * lists need no page and run on bare numbers. Where a direction or an edition could change the
 * result, the same checks are repeated for each. Some tests write into the region after
 * preparation, to set up a state that is hard to draw.
 */
#include <gtest/gtest.h>

#include <functional>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/inline_gap_checks.h"
#include "layout/columnsplit/context/merged_gaps.h"
#include "layout/columnsplit/context/preparation.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/observer.h"
#include "testing/column_region.h"
#include "testing/test_page.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;
using test::TestPage;

ColumnContext& RegionOf(TestPage& page, ElementList elements) {
  ColumnContext& region = Prepared(NewLeaf(page.context(), StructureType::kGroup, std::move(elements)));
  return region;
}
ColumnContext& RegionOf(TestPage& page) { return RegionOf(page, page.Elements()); }

// Rounds the ends to whole numbers and keeps the walking order of the list, so a backward list of
// 0-3 and 5-9 reads "5-9 0-3 ".
std::string Show(const CJXQDFLR_RangeList& ranges) {
  std::string text;
  for (const CJXQDFLR_FloatRange& range : ranges) {
    text += std::to_string(std::lround(range.lo)) + "-" + std::to_string(std::lround(range.hi)) + " ";
  }
  return text;
}

TEST(Strips, FindsAndMergesInWalkingOrder) {
  for (const bool forward : {true, false}) {
    SCOPED_TRACE(forward);
    CJXQDFLR_RangeList ranges({{0, 1}, {2, 3}, {5, 6}, {8, 9}}, forward);
    std::vector<std::string> items{"a", "b", "c", "d"};

    // Index ranges are half-open: 1 and 2 are meant, which are 2-3 and 5-6 in either direction.
    // The latter only meets the range at 5, and so drops out in the next check.
    EXPECT_EQ(IndicesOver(ranges, {2.5f, 5}), (CJXQDFLR_IntRange{1, 3}));
    EXPECT_EQ(IndicesOver(ranges, {2.5f, 5}, Touching::DoesNotCount).Length(), 1);
    EXPECT_FALSE(IndicesOver(ranges, {3.5f, 4}).HasLength());

    // Gap 0 lies between items 0 and 1, gap 2 between items 2 and 3. The gaps come unsorted, and 7
    // is beyond the last one and changes nothing. Backward, gap 0 parts 8-9 from 5-6, so the first
    // merged range is 5-9.
    MergeAcross(ranges, items, std::array{2, 0, 7},
                [](std::string& into, const std::string& from) { into += from; });
    EXPECT_EQ(items, (std::vector<std::string>{"ab", "cd"}));
    EXPECT_EQ(Show(ranges), forward ? "0-3 5-9 " : "5-9 0-3 ");
  }
}

TEST(Strips, TellsWhichGapsHaveNoCounterpart) {
  struct Case {
    const char* what;
    bool unmatched;
    CJXQDFLR_RangeList ranges, others;
  };
  const Case cases[] = {
      {"the same gutter", false, {{0, 40}, {50, 90}}, {{0, 38}, {52, 90}}},
      {"text runs across it", true, {{0, 40}, {50, 90}}, {{0, 90}}},
      {"the gutters only touch", true, {{0, 40}, {50, 90}}, {{0, 50}, {60, 90}}},
      {"a narrow gap is none", false, {{0, 40}, {44, 90}}, {{0, 90}}},
      {"between two specks", false, {{0, 2}, {50, 52}}, {{0, 90}}},
      {"the others end before it", false, {{0, 40}, {50, 90}}, {{0, 30}}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    for (const bool forward : {true, false}) {
      // The cases are const and shared by both directions, so each pass turns its own copies. Both
      // lists must run the same way.
      CJXQDFLR_RangeList ranges = c.ranges, others = c.others;
      ranges.forward = others.forward = forward;
      // With these limits the gap of 10 from 40 to 50 counts as one, while that of 4 from 40 to 44
      // does not. A counterpart has to overlap the gap: 50 to 60 merely meets it at 50.
      EXPECT_EQ(HasUnmatchedGap(ranges, others, 5, 10, 1), c.unmatched);
    }
  }
}

// Two columns of three lines, read along the lines or down the page.
void DrawColumns(TestPage& page) {
  // Each column is drawn to its end before the next begins, so the order of drawing differs from
  // the order along the lines.
  for (const float x : {10.0f, 110.0f}) {
    for (const float y : {100.0f, 86.0f, 72.0f}) page.Text("ten  signs", {.x = x, .y = y});
  }
}

TEST(ColumnContext, DividesARegionIntoColumnsAndBands) {
  for (const Edition edition : kEditions) {
    TestPage page(200, 200, edition);
    DrawColumns(page);
    ColumnContext& region = RegionOf(page);

    const ColumnStrips& columns = GapContextStrips(region, Axis::X);
    ASSERT_EQ(columns.Count(), 2);
    EXPECT_LT(columns.items[0].extent.hi, columns.items[1].extent.lo);
    // A profile keeps the blanks inside a strip: three lines in a column give three ranges, and
    // below, two columns in a band give two.
    EXPECT_EQ(columns.items[0].profile.Count(), 3);

    const ColumnStrips& bands = GapContextStrips(region, Axis::Y);
    ASSERT_EQ(bands.Count(), 3);
    EXPECT_GT(bands.items[0].extent.lo, bands.items[1].extent.hi) << "the highest is the first";
    EXPECT_EQ(bands.items[0].profile.Count(), 2);
    // Six texts make three lines, because a line runs through both columns.
    EXPECT_EQ(region.lines.size(), 3);
    EXPECT_NEAR(region.base_unit, 10, 0.5);
  }
}

TEST(ColumnContext, ReadsVerticalTextAsIfItWereHorizontal) {
  TestPage page;
  for (const float x : {150.0f, 130.0f, 110.0f}) {
    for (const float y : {190.0f, 90.0f}) page.Ideographs(u"日本語文章", {.x = x, .y = y, .size = 12}, true);
  }
  ColumnContext& region = RegionOf(page);
  EXPECT_EQ(region.lines.size(), 3);
  const ColumnStrips& bands = GapContextStrips(region, Axis::Y);
  ASSERT_EQ(bands.Count(), 3);
  // Boxes of the region are in its turned frame. Back returns them to page coordinates, the only
  // ones that can be compared with the x the text was drawn at.
  EXPECT_NEAR(region.frame.Back(BoxOf(region, bands.items[0].elements)).Center().x, 150, 12)
      << "the first line is on the right";
  // The pieces that start at 190 and 90 follow each other along a vertical line, so in the turned
  // frame they stand in two columns.
  EXPECT_EQ(GapContextStrips(region, Axis::X).Count(), 2);
}

TEST(ColumnContext, MeansWeighCharacters) {
  for (const Edition edition : kEditions) {
    TestPage page(400, 200, edition);
    for (const float y : {100.0f, 80.0f, 60.0f}) page.Text("ten--signs", {.x = 10, .y = y, .size = 10});
    // Thirty characters of size 10 and about thirty of size 14 average near 12. A mean over the
    // four elements would be (3 * 10 + 14) / 4 = 11, which the last check would refuse.
    page.Text("thirty signs are three times 10", {.x = 10, .y = 30, .size = 14});
    ColumnContext& region = RegionOf(page);
    float chars = 0, sum = 0;
    for (const CJXQDFLR_ContentElement* element : region.elements) {
      const int count = GetElementSourceInfo(region, *element);
      chars += count;
      sum += count * GetElementCachedValue(region, *element);
    }
    EXPECT_NEAR(region.base_unit, sum / chars, 1e-3);
    EXPECT_NEAR(region.base_unit, 12, 0.6);
  }
}

// A column counts as the first of its row only if the columns that hold it are first in theirs, too.
TEST(InlineGapChecks, TellWhichColumnBeginsItsRow) {
  TestPage page;
  DrawColumns(page);
  ColumnContext& region = RegionOf(page);
  // No span has been set on the region so far, so the fallback is what comes back.
  EXPECT_TRUE(IsLeadingSpanCell(region, /*fallback=*/true));
  EXPECT_FALSE(IsLeadingSpanCell(region, /*fallback=*/false)) << "is no column";

  CJXQDFLR_StructureElement& outer = NewGroup(page.context(), StructureType::kGroup, {&region.region});
  for (CJXQDFLR_StructureElement* section : {&outer, &region.region}) {
    section->SetAttr(attr::kColumnWritingMode, WritingMode::kLeftToRight);
  }
  // The region is first in its own section in both passes; only the place of the section around it
  // changes. With that one in column 1 the answer must turn to no.
  for (const int column : {0, 1}) {
    region.region.SetAttr(attr::kRowColSpan, {.columns = {0, 1}});
    outer.SetAttr(attr::kRowColSpan, {.columns = {column, column + 1}});
    EXPECT_EQ(IsLeadingSpanCell(region, /*fallback=*/true), column == 0);
  }
  // The outer section still spans column 1 from the last pass of the loop.
  region.region.SetAttr(attr::kRowColSpan, {.columns = {1, 2}});
  EXPECT_FALSE(IsLeadingSpanCell(region, /*fallback=*/true));
}

TEST(IndexJoins, TellWhatWasWrittenInOneGo) {
  struct Case {
    const char* what;
    CJXQDFLR_IntRange a, b;
    bool joined;
  };
  const Case cases[] = {
      {"touching", {2, 5}, {5, 9}, true},
      {"touching, the other way round", {5, 9}, {2, 5}, true},
      {"one object shared", {2, 5}, {4, 9}, true},
      {"two shared", {2, 8}, {6, 9}, false},
      {"only a picture between", {2, 5}, {7, 9}, true},
      {"text between", {2, 5}, {12, 14}, false},
      {"empty", {5, 5}, {5, 9}, false},
      {"without objects", {}, {5, 9}, false},
  };
  TestPage page;
  page.Text("text");
  ColumnContext& region = RegionOf(page);
  // Replaces what preparation found with known numbers: objects 5, 6, 10 and 11 are not text. From
  // {2, 5} to {7, 9} only 5 and 6 are skipped, which joins them; on the way to {12, 14} lie the
  // text objects 7 to 9.
  region.text_indices = {{0, 5}, {7, 10}, {12, 20}};
  for (const Case& c : cases) {
    EXPECT_EQ(AreRangesJoinedByKnownGap(region, c.a, c.b), c.joined) << c.what;
  }
  EXPECT_TRUE(AreAllJoinedByKnownGaps(region, {{0, 5}, {7, 10}}));
  EXPECT_FALSE(AreAllJoinedByKnownGaps(region, {{0, 5}, {12, 14}}));
  // With no ranges there is nothing that could be joined, so the answer is no rather than yes.
  EXPECT_FALSE(AreAllJoinedByKnownGaps(region, {}));
}

TEST(ElementFacts, FindTheSizeOfMostCharacters) {
  struct Case {
    const char* what;
    std::vector<std::pair<float, int>> sizes;  // with their characters
    float dominant;
  };
  // In the first case 10 and 10.4 are close enough to be one group of 90 in 100 characters, with
  // the mean (500 + 416) / 90 = 10.18. In the last, steps of 0.8 link all three, but the group is
  // 1.6 wide, and zero stands for no dominant size.
  const Case cases[] = {
      {"two thirds", {{10, 50}, {10.4f, 40}, {14, 10}}, 10.18f},
      {"half and half", {{10, 5}, {14, 5}}, 0},
      {"linked by small steps, but too wide a range", {{10, 5}, {10.8f, 5}, {11.6f, 5}}, 0},
  };
  for (const Case& c : cases) {
    TestPage page(2000, 400);
    float y = 10;
    for (const auto& [size, count] : c.sizes) {
      page.Text(std::string(count, 'x'), {.x = 10, .y = y, .size = size});
      y += 40;
    }
    ColumnContext& region = RegionOf(page);
    EXPECT_NEAR(ComputeDominantElementSize(region, region.elements), c.dominant, 0.1) << c.what;
  }
}

TEST(SharedElements, JoinedListsKeepTheirOrderAndCopiesStayAsTheyWere) {
  TestPage page(200, 200);
  page.Text("one", {.x = 10, .y = 50});
  page.Text("two", {.x = 10, .y = 80});
  const ElementList texts = page.Elements();
  ASSERT_EQ(texts.size(), 2u);

  SharedElements joined;
  ElementList expected;
  for (int i = 0; i < 1000; ++i) {  // deeper than the lists are left unwritten
    SharedElements more;
    // The comparison serves as index: every third element is "two", the others are "one", so a
    // list joined in the wrong order would differ from the expected one.
    more.push_back(texts[i % 3 == 0]);
    expected.push_back(texts[i % 3 == 0]);
    joined.Append(more);
  }
  SharedElements copy = joined;
  copy.push_back(texts[0]);
  SharedElements twice = joined;
  twice.Append(joined);
  // Checked only after the copies have grown, which shows that appending to a copy leaves the list
  // it came from alone.
  EXPECT_EQ(joined.WrittenOut(), expected);
  EXPECT_EQ(copy.size(), 1001u);
  EXPECT_EQ(twice.WrittenOut().size(), 2000u);
}

TEST(ElementRuns, CoverWhatTheElementsCover) {
  TestPage page;
  page.Box({0, 100, 0, 50});
  page.Box({0, 50, 50, 100});
  page.Box({20, 40, 60, 90});  // inside the second
  ColumnContext& region = RegionOf(page);
  // The first two boxes cover 5000 and 2500 of the 10000 that surround them. The third adds
  // nothing, as covered ground counts once.
  EXPECT_NEAR(ComputeRunCoverageRatio(region, region.elements), 0.75, 0.02);

  const ElementRuns runs = GroupElementsIntoRuns(region, region.elements, Axis::Y);
  EXPECT_GT(runs.runs.front().span.lo, runs.runs.back().span.hi) << "from the top down";
  // Along this axis the boxes begin or end at 0, 50, 60, 90 and 100.
  EXPECT_LE(runs.contents.size(), 5) << "one for each change";
  EXPECT_EQ(runs.members.size(), 3);
}

// Dashes that were typed belong to the text, unless they part it like a rule.
TEST(Preparation, TakesShortTypedRulesForText) {
  for (const Edition edition : kEditions) {
    for (const bool is_long : {false, true}) {
      SCOPED_TRACE(is_long);
      TestPage page(300, 200, edition);
      page.Text("A sum, with words", {.x = 10, .y = 100});
      page.Text(is_long ? "____________________" : "__", {.x = 10, .y = 70});
      ColumnContext& region = RegionOf(page);
      EXPECT_EQ(GetElementCacheEntry(region, *region.elements.back()),
                is_long ? ElementClass::kRule : ElementClass::kContent);
      // As a rule the dashes make no line, which leaves the sentence alone; as text they are a
      // second line.
      EXPECT_EQ(region.lines.size(), is_long ? 1 : 2);
    }
  }
}

enum class Riddle : uint8_t { kIsEven };

bool IsEven(const ColumnContext& region, const Answers<Riddle>& answers) {
  // The question depends on its own opposite. The inner call, made while the outer is still open,
  // gets no for an answer, and the outer turns that into yes.
  return AskOnce(region, answers, Riddle::kIsEven, [&] { return !IsEven(region, answers); });
}

TEST(AskOnce, AnswersNoInACircleAndTellsTheObserver) {
  struct Circles : RecognitionObserver {
    void QuestionReachedItself(std::string_view rule) override { rules.emplace_back(rule); }
    std::vector<std::string> rules;
  } circles;
  TestPage page;
  page.options.observer = &circles;
  DrawColumns(page);
  const ColumnContext& region = RegionOf(page);
  // Preparing the region may already have reported circles of its own, which must not be counted
  // here.
  circles.rules.clear();

  const Answers<Riddle> answers;
  EXPECT_TRUE(IsEven(region, answers)) << "not even, for as long as it was being asked";
  EXPECT_EQ(circles.rules, std::vector<std::string>{"IsEven"});
  EXPECT_TRUE(IsEven(region, answers));
  EXPECT_EQ(circles.rules.size(), 1) << "an answer that is known is no circle";
}

TEST(Preparation, StartsAnewAfterAReset) {
  TestPage page;
  DrawColumns(page);
  ColumnContext& region = RegionOf(page);
  ASSERT_EQ(GapContextStrips(region, Axis::X).Count(), 2);
  // Set by hand, to see below that neither the reset nor the new preparation wipes the result of
  // the split.
  region.split_result.kind = SplitKind::kGap;

  ResetColumnContext(region);
  EXPECT_EQ(GapContextStrips(region, Axis::X).Count(), 2) << "sections inside still ask";
  ColumnContextPrepare(region);
  const ColumnStrips& columns = GapContextStrips(region, Axis::X);
  ASSERT_EQ(columns.Count(), 2);
  // Three and not six: preparing again replaces the elements of a strip instead of adding to them.
  EXPECT_EQ(columns.items[0].elements.size(), 3);
  EXPECT_EQ(region.split_result.kind, SplitKind::kGap);
}

}  // namespace
}  // namespace layout::ColumnSplit
