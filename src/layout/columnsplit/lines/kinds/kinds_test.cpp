/*
 * Checks the questions about lines and labels on small regions drawn as text, where blanks in the
 * strings stand for blanks on the page. Most tests are tables of cases run through one loop, many
 * of them for both editions, whose answers may differ. Prepared turns a TestRegion's section into
 * the ColumnContext that the questions take. Several answers are kept with the region or its
 * lines, so the order of questions within one region can matter, and the loops draw a new page for
 * each case.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/contents_lines.h"
#include "layout/columnsplit/lines/kinds/item_columns.h"
#include "layout/columnsplit/lines/kinds/labels.h"
#include "layout/columnsplit/lines/kinds/list_lines.h"
#include "layout/columnsplit/lines/kinds/option_lines.h"
#include "layout/columnsplit/lines/kinds/spaced_phrases.h"
#include "layout/columnsplit/lines/kinds/table_rows.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;
using test::TestPage;
using test::TestRegion;
using Drawing = std::vector<std::string_view>;

// One sign for each line: 'x' where the question is answered yes.
std::string Ask(const Drawing& drawing, Edition edition,
                bool question(const ColumnContext&, const ColumnTextLine&)) {
  // A new page for each call, so no answers kept for one edition or question reach the next.
  TestRegion page(drawing, {.edition = edition});
  ColumnContext& region = Prepared(page.section());
  std::string answers;
  for (ColumnTextLine& line : region.lines) answers += question(region, line) ? 'x' : '.';
  return answers;
}

// ---- Labels

TEST(Labels, AreReadInTheirShapes) {
  // `label` is the bare label without its brackets or points; "" means that the pattern must find
  // none.
  struct Case {
    LabelPattern* pattern;
    std::u16string_view text;
    const char* label;
  };
  // The cases come mostly in pairs on either side of a limit: "12." is read and "1234." is not,
  // "1.12" is read and "1.123" is not. "Apple" gives "A" with no mark behind it, while "Pear"
  // gives nothing.
  const Case cases[] = {
      {ReadMarkedLabel, u"A.Pear", "A"},
      {ReadMarkedLabel, u"(12)Pear", "12"},
      {ReadMarkedLabel, u"Apple", "A"},
      {ReadMarkedLabel, u"Pear", ""},
      {ReadBracketedLetter, u"(B)Pear", "B"},
      {ReadBracketedLetter, u"(BC)Pear", ""},
      {ReadClosedLabel, u"12.Pear", "12"},
      {ReadClosedLabel, u"1234.Pear", ""},
      {ReadSubsectionNumber, u"1.12Pear", "12"},
      {ReadSubsectionNumber, u"1.123Pear", ""},
      {ReadChapterNumber, u"第三章概述", "三"},
      {ReadChapterNumber, u"第三节概述", ""},
      {ReadBullet, u"■Pear", "■"},
      {ReadBullet, u"", ""},
  };
  for (const Case& c : cases) {
    const std::optional<Label> label = c.pattern(c.text);
    EXPECT_EQ(label ? label->text.UTF8Encode() : "", c.label) << CJXQ_WideString(c.text).UTF8Encode();
  }
}

// "9" and "10" check that numbers are compared by value and not by character. A single label has
// nothing to count on from. "一" and "二" are the case where the editions part, while "十" and "十一"
// hold in both.
TEST(Labels, CountOn) {
  struct Case {
    std::vector<std::u16string_view> labels;
    bool full, lite;
  };
  const Case cases[] = {
      {{u"A", u"B", u"C"}, true, true}, {{u"1", u"3"}, false, false},  {{u"9", u"10"}, true, true},
      {{u"十", u"十一"}, true, true},   {{u"一", u"二"}, true, false}, {{u"A"}, false, false},
  };
  for (const Case& c : cases) {
    std::vector<TextSegment> segments;
    // Only the text is set, so the result can't rest on where the segments stand.
    for (const std::u16string_view label : c.labels) segments.emplace_back().text = label;
    EXPECT_EQ(AreLabelsConsecutive(segments, Edition::Full), c.full) << segments[0].text.UTF8Encode();
    EXPECT_EQ(AreLabelsConsecutive(segments, Edition::Lite), c.lite) << segments[0].text.UTF8Encode();
  }
}

// The last part decides when the parts before it agree, and one step down counts as well as one
// up. "2.9" and "2.10" follow as 9 and 10 do; equal markers don't follow, nor do "2.9" and "10",
// which have a different number of parts.
TEST(ListMarkers, FollowEachOther) {
  struct Case {
    std::u16string_view a, b;
    bool follow;
  };
  const Case cases[] = {
      {u"3.2", u"3.3", true},   {u"3.3", u"3.2", true}, {u"3.2", u"4.3", false}, {u"2.9", u"2.10", true},
      {u"(二)", u"(三)", true}, {u"12", u"12", false},  {u"2.9", u"10", false},  {u".", u"1", false},
  };
  for (const Case& c : cases) EXPECT_EQ(MarkersFollow(c.a, c.b), c.follow);
}

// In "a longer item" the third row begins with "mates", which has no label, yet the gutter must
// run past it. In "numbers across" the left labels read 1, 3, 5 and so form no list. The "figures"
// look like numbers of sections, but their last part stays 5.
TEST(RegionLists, HaveGuttersWhereTheyStandSideBySide) {
  struct Case {
    const char* what;
    Drawing drawing;
    size_t gutters;
  };
  const Case cases[] = {
      {"one list", {"1. boats", "2. crews", "3. sails"}, 0},
      {"two", {"1. boats     4. nets", "2. crews     5. ropes", "3. sails     6. tar"}, 1},
      {"two items each", {"1. boats     1. nets", "2. crews     2. ropes"}, 1},
      {"numbers of sections",
       {"3.1. boats     3.4. nets", "3.2. crews     3.5. ropes", "3.3. sails     3.6. tar"},
       1},
      {"a longer item", {"* boats      * nets", "* crews or   * ropes", "  mates      * tar", "* sails"}, 1},
      {"numbers across", {"1. boats     2. nets", "3. crews     4. ropes", "5. sails     6. tar"}, 0},
      {"an inner list",
       {"1.  boats", "    a) nets", "    b) ropes", "    c) tar", "2.  crews", "3.  sails"},
       0},
      {"figures", {"1.5 boats    1.5 nets", "2.5 crews    2.5 ropes", "3.5 sails    3.5 tar"}, 0},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      TestRegion page(c.drawing, {.edition = edition});
      EXPECT_EQ(ListsIn(Prepared(page.section())).gutters.size(), c.gutters) << c.what;
    }
  }
}

// ---- Lines

TEST(LineKinds, AreToldFromTheLinesAround) {
  // `full` and `lite` need one sign for each line of the drawing, in the same order.
  struct Case {
    const char* what;
    bool (*question)(const ColumnContext&, const ColumnTextLine&);
    Drawing drawing;
    std::string full, lite;
  };
  // The cases with two texts before a number have nearly the same layout, and the numbers decide:
  // 12 and 7 fall, 1, 2, 3 count the rows, 5 and 12 rise with a jump and pass as pages. A new case
  // with pages needs such a jump, as 5 and 6 in two rows would count as row numbers. Ticks before
  // a number and five options on a line are where the editions differ.
  const Case cases[] = {
      {"a numbered list",
       IsListLine,
       {"1. we begin with this", "2. and go on with that", "3. until it ends", "Then comes other text"},
       "xxx.",
       "xxx."},
      {"numbers that don't count on", IsListLine, {"1. we begin", "5. we end", "9. we rest"}, "...", "..."},
      {"bullets", IsListLine, {"> we begin", "> we go on", "and something else"}, "xx.", "xx."},
      {"labels that run down the columns",
       IsListLine,
       {"A. north        C. south", "B. east         D. west"},
       "xx",
       "xx"},
      {"options on a line",
       IsOptionLine,
       {"Which is right?", "A. north    B. south    C. east    D. west", "Give your reasons."},
       ".x.",
       ".x."},
      {"options in two columns",
       IsOptionLine,
       {"A. north        C. south", "B. east         D. west"},
       "xx",
       "xx"},
      {"five options", IsOptionLine, {"A. pear    B. plum    C. fig    D. kiwi    E. lime"}, "x", "."},
      {"a table of words", IsOptionLine, {"pear    north    12", "plum    south    14"}, "..", ".."},
      {"entries with leaders",
       IsContentsLine,
       {"Introduction ......................... 5", "How it was built ..................... 12",
        "This is the first sentence of the text."},
       "xx.",
       "xx."},
      {"entries with a wide blank",
       IsContentsLine,
       {"Introduction                           5", "How it was built                       12"},
       "xx",
       "xx"},
      {"two texts before a number that falls",
       IsContentsLine,
       {"Anna Berg      Pilot        12", "Per Dahl       Clerk        7"},
       "..",
       ".."},
      {"two texts before a number that counts the rows",
       IsContentsLine,
       {"Anna Berg      Pilot        1", "Per Dahl       Clerk        2", "Ida Moe        Guard        3"},
       "...",
       "..."},
      {"title, author and page",
       IsContentsLine,
       {"Harbours       Bell         5", "Islands        Moore        12"},
       "xx",
       "xx"},
      {"title, author and Roman page",
       IsContentsLine,
       {"Harbours       Bell         v", "Islands        Moore        xii"},
       "xx",
       "xx"},
      {"ticks before a number", IsContentsLine, {"*      *      212", "*      *      430"}, "..", "xx"},
      {"the first text may be a label",
       IsContentsLine,
       {"Chapter 1      Harbours     12", "Chapter 2      Ships        15"},
       "xx",
       "xx"},
      {"two entries side by side are none",
       IsContentsLine,
       {"Preface ............. 5        Results ............ 45"},
       ".",
       "."},
  };
  for (const Case& c : cases) {
    // The checks below are shared by all cases, so a failure would not tell which one it was.
    SCOPED_TRACE(c.what);
    EXPECT_EQ(Ask(c.drawing, Edition::Full, c.question), c.full);
    EXPECT_EQ(Ask(c.drawing, Edition::Lite, c.question), c.lite);
  }
}

// Each half is double itself, so the line is no entry either.
TEST(ContentsLine, MayHoldFourEntries) {
  TestRegion page({"One .........  5     Two .........  6     Three .......  7     Four ........  8"});
  ColumnContext& region = Prepared(page.section());
  EXPECT_FALSE(IsContentsLine(region, region.lines[0]));
  // Has to follow the question above, which fills the flag. The first cut leaves two entries in
  // either half, and a half passes by being double itself.
  EXPECT_TRUE(region.lines[0].contents.two_entries);
}

// Nobody has asked about the entry before.
TEST(ContentsLine, MayBeTheNumberBelowAnEntry) {
  TestRegion page({"Introduction ......................... 5", "12", "This is the first sentence."});
  ColumnContext& region = Prepared(page.section());
  // The second line is asked first on purpose: its answer must not depend on one already kept for
  // the line above.
  EXPECT_TRUE(IsContentsLine(region, region.lines[1]));
  // Above this line stands the bare number, which has no leaders and so can't make an entry of
  // what follows.
  EXPECT_FALSE(IsContentsLine(region, region.lines[2]));
}

// `share` is the expected share of lines that are rows, and `columns` the number of columns found.
// "one line" repeats the first row of "three columns": without a second row to share its columns
// with, it is no table. "columns of text" has a blank in each line too, but sentences on both
// sides.
TEST(TableRows, ShareColumns) {
  struct Case {
    const char* what;
    Drawing drawing;
    float share;
    int columns;
  };
  const Case cases[] = {
      {"three columns",
       {"pear       12       north", "plum       14       south", "fig        17       west"},
       1,
       3},
      {"columns of text",
       {"The first column has sentences,         while the second has others, which",
        "which go on in the next line. It        speak of something else. They too go",
        "ends here, with a full stop.            on, and end, with a full stop."},
       0,
       0},
      {"text", {"This is a line of text", "and this is another one", "of the same paragraph"}, 0, 0},
      {"one line", {"pear       12       north"}, 0, 0},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      TestRegion page(c.drawing, {.edition = edition});
      ColumnContext& region = Prepared(page.section());
      const TableRows rows = ReadTableRows(region, region.lines);
      // Exact comparison works because 0 and 1 are held exactly by a float; a case with a share
      // such as 1/3 would need a tolerance.
      EXPECT_EQ(rows.share, c.share);
      EXPECT_EQ(rows.columns.Count(), c.columns);
    }
  }
}

TEST(SpacedPhrases, AreShortAndFarApart) {
  // The blanks are at least eight signs wide in both drawings, so their width can't tell the two
  // apart. What differs is the texts: three short names on a line against two long stretches of
  // sentences.
  const Drawing names = {"Ann Lee        Bo Ek        Cy Fox", "Di Gray        Ed Hu        Flo Ives"};
  const Drawing columns = {"The first column has long lines,        while the second has others, which",
                           "which go on in the next one. It         speak of something else. They too go",
                           "ends here, with a full stop.            on, and end, with a full stop."};
  for (const Edition edition : kEditions) {
    EXPECT_EQ(Ask(names, edition, IsDispersePhraseLine), "xx");
    EXPECT_EQ(Ask(columns, edition, IsDispersePhraseLine), "...");
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
