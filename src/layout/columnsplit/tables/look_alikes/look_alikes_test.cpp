/*
 * Draws small regions as lines of characters, builds a borderless table from each and compares the
 * name of the rule that refuses it with the expected one. LookAlikeIn does the whole round: it
 * prepares the region, builds the table, sets its kind and listens through an observer while
 * RejectTable or RejectBox runs. The first test covers tables made from text, the second covers
 * boxes, where the same drawing is tried with two kinds.
 */
#include "layout/columnsplit/tables/look_alikes/look_alikes.h"

#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/framework/observer.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;

// Each report overwrites the one before, so what remains after a refusal is the rule decided last.
class LastRule : public RecognitionObserver {
 public:
  void RuleDecided(std::string_view rule) override { name = rule; }
  std::string name;
};

struct Drawing {
  const char* what;
  const char* refused_as;  // null for a table
  std::vector<std::string_view> lines;
  test::PaintingOrder order = test::PaintingOrder::kLineByLine;
};

// What the drawing is taken for, if not for a table.
std::string LookAlikeIn(const Drawing& drawing, TextTable::Kind kind = TextTable::Kind::kFromText) {
  test::TestRegion drawn(drawing.lines, {.order = drawing.order});
  ColumnContext& region = Prepared(drawn.section());
  // The table is built over the full height of the region, so every line of a drawing is a
  // possible row.
  std::optional<TextTable> table = BuildBorderlessTable(region, Along(region.box, Axis::Y));
  // This differs from every expected answer, so a drawing that yields no table at all fails its
  // case instead of passing as an accepted table.
  if (!table) return "no columns";
  // The kind is set by hand because the builder does not know of the box that a case pretends to
  // have; it selects the function below and, in RejectBox, whether the drawing may confirm the
  // table.
  table->kind = kind;
  LastRule last;
  // Set only now, so that rules decided while the table was being built are not recorded.
  drawn.context().options.observer = &last;
  const bool is_refused =
      kind == TextTable::Kind::kFromText ? RejectTable(region, *table) : RejectBox(region, *table);
  // `last` is destroyed before `drawn`, so the pointer must not stay behind in its options.
  drawn.context().options.observer = nullptr;
  // An accepted table gives an empty string, whatever rule was reported last.
  return is_refused ? last.name : "";
}

TEST(LookAlikes, AreToldFromTables) {
  const Drawing drawings[] = {
      {"numbers",
       "",
       {"Region     2019     2020     2021", "North      1200     1300     1450",
        "South      820      790      910", "West       415      401      388"}},
      {"amounts before whole numbers",
       "",
       {"Bolt          12.5          340", "Nut           $1,270        344",
        "Washer        129 %         348", "Screw         -13.1         352"}},
      {"a name and a number in each row",
       "",
       {"Bolt                340", "Nut                 127", "Washer              512",
        "Screw               96"}},
      {"contents",
       "contents, no table",
       {"1   Introduction ............   3", "2   Methods .................   15",
        "3   Results .................   27", "4   Discussion ..............   41"}},
      {"contents with authors",
       "contents, no table",
       {"Harbours        Bell          5", "Islands         Moore         12",
        "Bridges         Low           27", "Roads           Hill          41"}},
      {"a form",
       "form, no table",
       {"Name:       Anna Bell      Born:      1971", "Street:     Low Road       Town:      Leeds",
        "Phone:      555 1234       Mail:      none"}},
      {"bullets",
       "list, no table",
       {"*       apples and pears from the garden", "*       bread that was baked this morning",
        "*       cheese of the mountain farmers", "*       dates and figs for the winter"}},
      {"options",
       "options, no table",
       {"A. twelve     B. fifteen     C. twenty", "A. red        B. green       C. blue"}},
      {"articles",
       "articles side by side, no table",
       {"The council met on Monday     Rain is expected in the",
        "to talk about the bridge      north for the whole week",
        "that was closed in spring     while the south will have",
        "after two heavy storms and    some sun on Thursday and",
        "has not been opened again     Friday before it turns",
        "since then for any cars       colder at the weekend"},
       test::PaintingOrder::kColumnByColumn},
      {"text with blanks to fill in",
       "running text, no table",
       {"The tenant  ____________  pays the rent of  ____________  every month", "",
        "and leaves  ____________  if the owner is  ____________  or so"}},
      {"an upright rule",
       "upright rule, another table",
       {"Region     2019  |  2020     2021", "North      1200  |  1300     1450",
        "South      820   |  790      910", "West       415   |  401      388"}},
  };
  for (const Drawing& drawing : drawings) {
    SCOPED_TRACE(drawing.what);
    // The names must equal those in the rule lists of look_alikes.cpp word for word, so renaming a
    // rule there means changing its drawing here.
    EXPECT_EQ(LookAlikeIn(drawing), drawing.refused_as);
  }
}

TEST(LookAlikes, InDoubtfulBoxesNeedFullRowsAndNoRulesAround) {
  const std::vector<std::string_view> rows = {
      "Region     2019     2020     2021", "North      1200     1300     1450",
      "South      820      790      910", "West       415      401      388",
      "East       510      502      499"};
  std::vector<std::string_view> ruled = rows, gappy = rows;
  ruled.insert(ruled.begin(), "---------------------------------");
  ruled.push_back("---------------------------------");
  // The last row keeps its name and its last number but loses the two in between.
  gappy.back() = "East                         499";
  const Drawing drawings[] = {
      {"full rows", "", rows},
      {"between rules", "page header, no table", ruled},
      {"a last row with blanks", "page header, no table", gappy},
  };
  for (const Drawing& drawing : drawings) {
    SCOPED_TRACE(drawing.what);
    EXPECT_EQ(LookAlikeIn(drawing, TextTable::Kind::kDetectedUnsure), drawing.refused_as);
    // The same three drawings are all accepted as kDetected, which shows that the refusals above
    // hang on the kind and not on the text alone.
    EXPECT_EQ(LookAlikeIn(drawing, TextTable::Kind::kDetected), "");
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
