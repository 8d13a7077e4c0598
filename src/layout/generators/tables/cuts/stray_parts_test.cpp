/*
 * Checks the finders of cuts and stray content on small pictures drawn as strings. The pictures go
 * through ExtractRulingLines before a finder is called, because the finders read the rulings from
 * the region. Limits are tried from both sides where possible, and two of the tests run over
 * kEditions, since a limit can depend on the edition.
 */
#include <gmock/gmock.h>

#include "layout/generators/tables/cuts/band_scans.h"
#include "layout/generators/tables/cuts/captions.h"
#include "layout/generators/tables/cuts/repeated_headers.h"
#include "layout/generators/tables/cuts/stray_content.h"
#include "layout/generators/tables/cuts/wide_gaps.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "testing/test_table.h"

namespace layout {
namespace {

using test::PictureRows;

// One string is one row of pixels, so the expected bands can be read off the row numbers.
struct StrayMarks : test::TestMarks {
  explicit StrayMarks(const PictureRows& rows, Edition edition = Edition::Full)
      : TestMarks(rows, {.edition = edition}, TableKind::kHalfRuled) {
    ExtractRulingLines(region, {.accept_single_lines = true});
  }
};

// The word must open the text, so stable3 fails, but it may be repeated. The number must follow it
// and not be 0; text after the number does no harm.
TEST(Captions, HaveAWordAndANumber) {
  const std::pair<std::u16string_view, bool> cases[] = {
      {u"table3sales", true}, {u"表格表格2", true}, {u"tab.5", true}, {u"table", false},
      {u"tablea", false},     {u"table0", false},   {u"图7", true},   {u"stable3", false},
  };
  for (const auto& [text, has_number] : cases) EXPECT_EQ(HasCaptionNumber(text), has_number);
}

// The caption of the second table stands between the rules of both. Other text there does not part them, nor
// does a caption that is the first row's heading.
TEST(Captions, PartTwoTablesAboveEachOther) {
  struct Case {
    std::string_view first, between;
    bool is_cut;
  };
  constexpr std::string_view kRule = "------------------------";
  // The third case puts a caption into the first table's own row, which must not part the two
  // tables.
  for (const Case& c : {Case{"2021     112      98", "Table 2 Sales", true},
                        Case{"2021     112      98", "Sales of the year", false},
                        Case{"Table 1 Sales", "Sales of the year", false}}) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.between);
      test::TestTable table({kRule, c.first, kRule, "", c.between, "", kRule, "2022     120     101", kRule},
                            {.edition = edition}, TableKind::kHalfRuled);
      ASSERT_TRUE(ExtractRulingLines(table.region, {.accept_single_lines = true}));
      const std::vector<int> rules = table.region.rulings.rows();
      ASSERT_EQ(rules.size(), 4u);
      const std::optional<SectionCut> cut = FindCaptionSplit(table.region);
      ASSERT_EQ(cut.has_value(), c.is_cut);
      if (!cut) continue;
      // rules[1] closes the first table and rules[2] opens the second. The band is half-open, so
      // its end may equal rules[2].
      EXPECT_GT(cut->band.begin, rules[1]);
      EXPECT_LE(cut->band.end, rules[2]);
    }
  }
}

TEST(DoubleRules, PartTwoTablesOfDifferentWidth) {
  const auto stacked = [](int upper, int lower) {
    const auto rule = [](int length) { return std::string(length, '#') + std::string(30 - length, '.'); };
    const std::string text = "TT..TTT...TTT.................", blank(30, '.');
    // Rules fall on rows 0, 2, 4 and 6 and the blank on row 3, hence the band {3, 4} below.
    return PictureRows{rule(upper), text, rule(upper), blank, rule(lower), text, rule(lower)};
  };
  for (const Edition edition : kEditions) {
    StrayMarks two(stacked(30, 20), edition), close(stacked(30, 29), edition),
        alike(stacked(30, 30), edition);
    const std::optional<SectionCut> cut = FindDoubleRuleSplit(two.region);
    ASSERT_TRUE(cut);
    EXPECT_EQ(cut->band, (CJXQDFLR_IntRange{3, 4}));
    // A difference of one pixel in width is enough for Edition::Lite alone.
    EXPECT_EQ(FindDoubleRuleSplit(close.region).has_value(), edition == Edition::Lite);
    EXPECT_FALSE(FindDoubleRuleSplit(alike.region));
  }
}

// Without columns, one gap must be far wider than all others, and rules must end the tables on both sides.
TEST(WideGaps, PartTwoTablesWithRowsAlone) {
  const auto stacked = [](int gap) {
    const std::string rule(20, '#'), text = "TTTTTTTTTTTTTTTTTTTT", blank(20, '.');
    PictureRows rows{rule, text, blank, blank, text, text, text, text, text, text, rule};
    rows.insert(rows.end(), gap, blank);
    rows.insert(rows.end(), {rule, text, text, text, text, rule});
    return rows;
  };
  // The upper block fills rows 0 to 10 and has a blank of 2 rows inside, so the gap must exceed 5
  // * 2 = 10 rows: 12 passes and gives 11 to 23, while 10 just fails.
  StrayMarks wide(stacked(12)), narrow(stacked(10));
  const std::optional<SectionCut> cut = FindGapSplit(wide.region);
  ASSERT_TRUE(cut);
  EXPECT_EQ(cut->axis, Axis::X);
  EXPECT_EQ(cut->band, (CJXQDFLR_IntRange{11, 23}));
  EXPECT_FALSE(FindGapSplit(narrow.region));
}

// Neither shading from side to side nor the rules themselves are content.
TEST(BandScans, ABandIsDistinctByItsGaps) {
  const BitmapLineSet lines{{0, 2, 4, 6}, {}};
  struct Case {
    const char* middle;
    bool is_distinct;
  };
  for (const Case& c : {Case{"TTTTTTTTTT", true}, Case{"TT....TTTT", false}, Case{"GGGGGGGGGG", true}}) {
    StrayMarks marks(
        {"##########", "TT....TTTT", "##########", c.middle, "##########", "TTT...TTTT", "##########"});
    EXPECT_EQ(IsMiddleBandDistinct(marks.region.picture(), lines, 2, 4), c.is_distinct) << c.middle;
    EXPECT_FALSE(IsMiddleBandDistinct(marks.region.picture(), lines, 4, 6));
  }
}

TEST(StrayContent, ARuleApartFromTheGridOverhangs) {
  test::TestTable table({"+-----+-----+", "| a   | b   |", "+-----+-----+", "", "-------------"}, {},
                        TableKind::kHalfRuled);
  TableRegion& region = table.region;
  ASSERT_TRUE(ExtractRulingLines(region));
  EXPECT_FALSE(DetectOverhangingRulings(region));
  // Now the frame ends at the grid's lower border and the rule lies wholly outside, so the two
  // share nothing. Two rows remain, the least that the check accepts.
  region.rulings.positions.x.pop_back();
  EXPECT_TRUE(DetectOverhangingRulings(region));
  EXPECT_FALSE(IsOuterStripFree(region));  // the rule is as long as the table is wide
}

}  // namespace
}  // namespace layout
