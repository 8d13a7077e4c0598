/*
 * Checks which lines of a region come out as tables when detected boxes are given along with the
 * text. A test draws a page, prepares its region, puts boxes into the job's detection items and
 * compares the line ranges that DetectBorderlessTables returns. The boxes are placed by line
 * index, so a change in the drawn text shifts both the boxes and the expected ranges. The items
 * must be set before the tables are asked for, since the job keeps its filtered list once that has
 * entries.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/tables/detected/candidate_boxes.h"
#include "layout/columnsplit/tables/found_tables.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/detected_box.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;

using DetectedBox = CJXQDFLR_DetectedBox;

// Over the lines from `first` to `last`, larger on all sides by `more`.
DetectedBox BoxAround(const ColumnContext& region, int first, int last, float more = 0,
                      int label = DetectedBox::kRuledTable) {
  // The height comes from the two lines, the width is that of the whole region. A negative `more`
  // shrinks the box, so that it cuts into its outer lines.
  const CJXQDFLR_FloatRange rows = region.lines[first].extent.United(region.lines[last].extent);
  return {CJXQDFLR_Rect::FromRanges(Axis::Y, rows, Along(region.box, Axis::X)).Inflated(more, more), 1,
          label};
}

// "2-6 9-12": the first and the last line of each table.
std::string TablesIn(ColumnContext& region) {
  std::string found;
  for (const TextTable& table : DetectBorderlessTables(region)) {
    if (!found.empty()) found += ' ';
    found += std::to_string(table.first_row) + "-" + std::to_string(table.last_row);
  }
  return found;
}

// The four blank strings make no lines, which leaves 11 of the 15: 0 and 1 are text, 2 is the
// head, 3 to 8 are the rows, 9 and 10 are text again. Hence the table "2-8".
const std::vector<std::string_view> kPage = {"The population of the islands has grown in the last years, as",
                                             "the table below shows for each of its regions.",
                                             "",
                                             "",
                                             "Region              2019           2020           2021",
                                             "North               1200           1300           1450",
                                             "South               820            790            910",
                                             "West                415            401            388",
                                             "East                510            502            499",
                                             "Centre              311            322            333",
                                             "Islands             93             97             104",
                                             "",
                                             "",
                                             "Most of those who came had lived on the islands before, and",
                                             "went back when the new harbour had been opened there."};

TEST(DetectedTables, HaveTheirRowsWhateverTheBox) {
  struct Case {
    const char* what;
    int first, last;
    float more = 0;
    int label = DetectedBox::kRuledTable;
    const char* tables = "2-8";
  };
  const Case cases[] = {
      {"exact", 2, 8},
      {"10 units too large", 2, 8, 10},
      {"10 units too small", 2, 8, -10},
      {"without the head", 3, 8},
      {"the last rows missing", 2, 6},
      {"with the text above", 1, 8},
      {"with the text below", 2, 9},
      {"less sure", 2, 8, 0, DetectedBox::kTable},
      {"a figure", 2, 8, 0, DetectedBox::kFigure, ""},
      {"text alone", 0, 1, 0, DetectedBox::kRuledTable, ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // Every case needs a page of its own: the filtered boxes and the marks of refusal stay with
    // the job and would carry over to the next case.
    test::TestRegion drawing(kPage);
    ColumnContext& region = Prepared(drawing.section());
    ASSERT_EQ(region.lines.size(), 11);
    GetDetectionItems(region.job()) = {BoxAround(region, c.first, c.last, c.more, c.label)};
    EXPECT_EQ(TablesIn(region), c.tables);
  }
}

TEST(DetectedTables, AreNotDisturbedByBoxesThatAreNone) {
  test::TestRegion drawing(kPage);
  ColumnContext& region = Prepared(drawing.section());
  const DetectedBox good = BoxAround(region, 2, 8);
  const float infinity = std::numeric_limits<float>::infinity();
  // The good box comes last, so the others are met before it. A confidence of 0.56 equals the
  // limit and fails, as the comparison is strict; the label -7 is neither of the two that are let
  // through.
  GetDetectionItems(region.job()) = {{{}, 1, DetectedBox::kRuledTable},
                                     {{0, kNaN, 0, 800}, 1, DetectedBox::kRuledTable},
                                     {{-infinity, infinity, -infinity, infinity}, 1, DetectedBox::kTable},
                                     {{300, 200, 100, 50}, 1, DetectedBox::kRuledTable},
                                     {{50, 50, 700, 700}, 1, DetectedBox::kRuledTable},
                                     {good.rect, 0.56f, DetectedBox::kTable},  // not sure enough
                                     {good.rect, 1, -7},
                                     good};
  EXPECT_EQ(TablesIn(region), "2-8");
}

TEST(DetectedTables, GoOnBelowTheNameOfAGroup) {
  std::vector<std::string_view> lines(kPage.begin() + 4, kPage.begin() + 11);
  lines.insert(lines.end(), {"Abroad:", "Azores              57             61             64",
                             "Madeira             12             15             18"});
  test::TestRegion drawing(lines);
  ColumnContext& region = Prepared(drawing.section());
  ASSERT_EQ(region.lines.size(), 10);
  GetDetectionItems(region.job()) = {BoxAround(region, 0, 6)};
  EXPECT_EQ(TablesIn(region), "0-9");
}

// What a first table was judged by must not weigh on the next one.
TEST(DetectedTables, ComeOutAsTheyWouldAlone) {
  std::vector<std::string_view> both = kPage;
  both.insert(both.end(),
              {"", "", "Year       Rain       Sun", "1990       120        88", "1991       130        75",
               "1992       99         91", "1993       101        83"});
  std::string alone;
  // The pass without the first table has to run first, since it sets `alone`, with which the other
  // pass compares its result.
  for (const bool with_first : {false, true}) {
    test::TestRegion drawing(both);
    ColumnContext& region = Prepared(drawing.section());
    ASSERT_EQ(region.lines.size(), 16);
    if (with_first) GetDetectionItems(region.job()).push_back(BoxAround(region, 2, 8));
    GetDetectionItems(region.job()).push_back(BoxAround(region, 11, 15));
    if (!with_first) {
      alone = TablesIn(region);
      EXPECT_EQ(alone, "11-15");
    } else {
      EXPECT_EQ(TablesIn(region), "2-8 " + alone);
    }
  }
}

// Stripes reach to the end of a table, also past rows that look like the beginning of something else.
TEST(DetectedTables, FollowTheirStripes) {
  // Row 6 is set in 12 points among rows of 10: this is the row that looks like a new beginning.
  constexpr int kRows = 10, kLargeRow = 6;
  constexpr float kPitch = 14, kTop = 300;
  for (const bool has_stripes : {false, true}) {
    SCOPED_TRACE(has_stripes);
    test::TestPage page(400, 400);
    // Stripes start at rows 0, 4 and 8 and are two rows high. The first reaches from 310 down to
    // 282 and so lies behind the baselines at 300 and 286; the last one covers rows 8 and 9.
    for (int row = 0; has_stripes && row < kRows; row += 4) {
      const float top = kTop - static_cast<float>(row) * kPitch + 10;
      page.Box({40, 330, top - 2 * kPitch, top}, {.fill = 0xCCDDEE});
    }
    for (int row = 0; row < kRows; ++row) {
      for (const float column : {50.0f, 200.0f}) {
        page.Text("1234567", {.x = column,
                              .y = kTop - static_cast<float>(row) * kPitch,
                              .size = row == kLargeRow ? 12.0f : 10.0f});
      }
    }
    auto& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    page.context().result_root = &NewGroup(page.context(), StructureType::kRoot, {&section});
    ColumnContext& region = Prepared(section);
    ASSERT_EQ(region.lines.size(), kRows);
    // The box ends at row 4, two rows before the large one. Without stripes the table gains row 5
    // and stops there; with them it has to reach row 9.
    GetDetectionItems(page.context()) = {BoxAround(region, 0, 4)};
    EXPECT_EQ(TablesIn(region), has_stripes ? "0-9" : "0-5");
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
