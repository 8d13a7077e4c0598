/*
 * Draws small tables as lines of text, cuts the first line off as a row of its own and asks about
 * the region left below. CutOffFirstLine splits the section into head, rule and body, and gives
 * the context of the last of these. From it the tests ask for the blanks between the keys, whether
 * a band holds values, and whether the head's cells stay apart. One test turns the head into a
 * real table in between, as its answer depends on the cells. All run for each edition, and one
 * expects the editions to differ.
 */
#include "layout/columnsplit/tables/header_keys.h"

#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;

// Cuts the first line off, and the rule below it if there is one. Returns what is left below.
enum class RuleIs : uint8_t { kApart, kPartOfBody };
ColumnContext& CutOffFirstLine(test::TestRegion& drawing, RuleIs rule = RuleIs::kApart) {
  CJXQDFLR_StructureElement& section = drawing.section();
  ColumnContext& whole = Prepared(section);
  // Read before the elements are taken out of the section. Height grows upwards, so text with its
  // centre above the lower edge of the first line is the head.
  const float foot = whole.lines.front().extent.lo;
  ElementList head, rules, body;
  for (CJXQDFLR_ContentElement* element : TakeContentElements(section)) {
    (!element->IsText() ? rules : element->GetBBox().Center().y > foot ? head : body).push_back(element);
  }
  StructureList rows;
  // Skips empty content, so the rows are numbered without a hole: with no rule the body is row 1,
  // with one it is row 2. The span is half open, {1, 2} for row 1.
  const auto add_row = [&](StructureType type, const ElementList& content) {
    if (content.empty()) return;
    const int row = static_cast<int>(rows.size());
    rows.push_back(&NewLeaf(drawing.context(), type, content));
    rows.back()->SetAttr(attr::kRowColSpan, {.rows = {row, row + 1}});
  };
  // The rule moves into the body, and the emptied list then adds no row. Without the clearing it
  // would go into two leaves.
  if (rule == RuleIs::kPartOfBody) {
    body.insert(body.end(), rules.begin(), rules.end());
    rules.clear();
  }
  add_row(StructureType::kGroup, head);
  add_row(StructureType::kDecoration, rules);
  add_row(StructureType::kGroup, body);
  StoreChildren(section, rows);
  section.SetAttr(attr::kLRMode, LRMode::kColumn);
  ColumnContext& below = Prepared(*rows.back());
  return below;
}

TEST(HeaderKeys, StandOverTheColumnsBelow) {
  struct Case {
    const char* what;
    int gutters;
    std::vector<std::string_view> drawing;
  };
  const Case cases[] = {
      {"a head",
       2,
       {"Region     first     second", "---------------------------", "North      12        15",
        "South      7         181", "West       31        24"}},
      {"a row like the others",
       0,
       {"Region     first     second", "North      12        15", "South      7         181",
        "West       31        24"}},
      {"a plain line of text",
       0,
       {"What we sold in both years.", "---------------------------", "North      12        15",
        "South      7         181", "West       31        24"}},
      {"a head over plain text",
       0,
       {"Region     first     second", "---------------------------", "What we sold in both years,",
        "and in which of the regions", "it was sold, is told below."}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(std::string(c.what) + (edition == Edition::Lite ? ", lite" : ""));
      test::TestRegion drawing(c.drawing, {.edition = edition});
      ColumnContext& below = CutOffFirstLine(drawing);
      const CJXQDFLR_RangeList gutters = GetBlanksBetweenKeys(below);
      EXPECT_EQ(gutters.Count(), c.gutters);

      const CJXQDFLR_FloatRange values = below.lines.front().extent;
      EXPECT_EQ(IsHeaderKeyBand(below, values), c.gutters > 0);
      // With the left edge at 20, "Region" ends at 20 + 6 * 6 = 56 and "first" begins at 20 + 11 *
      // 6 = 86, so 56 to 80 lies in the blank. "North" takes 20 to 50, below the first key.
      const CJXQDFLR_FloatRange first_column{20, 50}, first_gutter{56, 80};  // six units for a sign
      EXPECT_EQ(IsInHeaderKeyRange(below, values, first_gutter), c.gutters > 0);
      EXPECT_FALSE(IsInHeaderKeyRange(below, values, first_column));
    }
  }
}

TEST(HeaderKeys, TellWhetherTheHeadHasCellsOfItsOwn) {
  struct Case {
    const char* what;
    bool is_table, are_apart;
    std::vector<std::string_view> drawing;
  };
  // In the last case the long number takes signs 11 to 27, below both "first" (11 to 15) and
  // "second" (21 to 26), so two keys stand over one column.
  const Case cases[] = {
      {"a table",
       true,
       true,
       {"Region     first     second", "---------------------------", "North      12        15",
        "South      7         181", "West       31        24"}},
      {"a plain row",
       false,
       false,
       {"Region     first     second", "---------------------------", "North      12        15",
        "South      7         181", "West       31        24"}},
      {"a table with two cells over one column",
       true,
       false,
       {"Region     first     second     third", "-------------------------------------",
        "North      12        15         20", "South      7         181        3",
        "West       31313131313131313    24"}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(std::string(c.what) + (edition == Edition::Lite ? ", lite" : ""));
      test::TestRegion drawing(c.drawing, {.edition = edition});
      ColumnContext& below = CutOffFirstLine(drawing);
      if (c.is_table) {
        CJXQDFLR_StructureElement& head = *Children(drawing.section()).front();
        StructureList cells;
        // The number of cells made so far is the column of the next one, so three texts get
        // columns 0, 1 and 2.
        for (CJXQDFLR_ContentElement* text : TakeContentElements(head)) {
          const int column = static_cast<int>(cells.size());
          cells.push_back(&NewLeaf(drawing.context(), StructureType::kTableCell, {text}));
          cells.back()->SetAttr(attr::kRowColSpan, {.rows = {0, 1}, .columns = {column, column + 1}});
        }
        head.SetType(StructureType::kTable);
        StoreChildren(head, cells);
      }
      // The blanks are found in all cases, so a no below comes from the cells and not from a
      // missing head.
      EXPECT_FALSE(GetBlanksBetweenKeys(below).IsEmpty());
      EXPECT_EQ(AreKeyCellGapsHeaderGaps(below), c.are_apart);
    }
  }
}

TEST(HeaderKeys, MayStandOnTheUpperEdgeOfWhatFollows) {
  for (const Edition edition : kEditions) {
    for (const std::string_view rule : {"-----------------------------", "----------"}) {
      SCOPED_TRACE(rule);
      test::TestRegion drawing({" table      first     second", rule, " North      12        15",
                                " South      7         181", " West       31        24"},
                               {.edition = edition});
      // The long rule reaches on under the other keys. The short one has 10 signs and ends before
      // "first", which begins at sign 12.
      const bool is_head = edition == Edition::Full && rule.size() > 20;
      EXPECT_EQ(GetBlanksBetweenKeys(CutOffFirstLine(drawing, RuleIs::kPartOfBody)).Count(), is_head ? 2 : 0);
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
