/*
 * Checks how lines are formed, parted into phrases, followed downwards and recognised as names or
 * headings. The tests set text on a small page or draw it as rows of characters, let Prepared
 * build the context and then compare lines, pieces and object ranges. Several drawings are painted
 * both by columns and by rows, or asked line by line and in groups, because the order of painting
 * and of asking is what the walks depend on.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/line_checks.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/phrase_segments.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/elements/document_outline.h"
#include "layout/framework/document_memory.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::PaintingOrder;
using test::Prepared;
using test::TestPage;
using test::TestRegion;

// The texts of the line's pieces, parted by '|'.
std::string Show(const ColumnTextLine& line, const CJXQDFLR_RangeList& pieces) {
  // No blank is put in where a piece spans a gap, so "Name:x" means one piece and "Name:|x" two.
  std::string text;
  for (const CJXQDFLR_FloatRange& piece : pieces) {
    if (!text.empty()) text += '|';
    text += CollectLineItemsInSpan(line, piece).UTF8Encode();
  }
  return text;
}

// ---- What is one line?

TEST(ColumnTextLine, IsWhatWasPrintedAsOne) {
  struct Case {
    const char* what;
    size_t lines;
    std::u16string_view above;
    float size, distance;
  };
  // `distance` is measured up from the base line of a text of size 12. At 12.5 the small text is
  // only 0.5 farther up than that size and can belong to the line; at 18 it is 6 farther. The last
  // case is close too, but as large as the text below.
  const Case cases[] = {
      {"reading aids in hiragana", 1, u"かんじ", 4, 12.5f},
      {"and in Latin letters", 1, u"hanzi", 4, 12.5f},
      {"a line of numbers", 2, u"12345", 4, 12.5f},
      {"reading aids too far away", 2, u"かんじ", 4, 18},
      {"another line", 2, u"漢字", 12, 13},
  };
  for (const Edition edition : kEditions) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(200, 200, edition);
      page.Ideographs(c.above, {.x = 50, .y = 100 + c.distance, .size = c.size});
      page.Ideographs(u"漢字仮名交文", {.x = 50, .y = 100, .size = 12});
      ColumnContext& region = Prepared(page);
      EXPECT_EQ(region.lines.size(), c.lines);
      // The walks use one index for both lists, so their counts must agree.
      EXPECT_EQ(region.text_extents.y.Count(), c.lines);
    }
  }
}

TEST(ColumnTextLine, SkipsWhatHasNoPlace) {
  TestPage page;
  page.Text("first", {.x = 20, .y = 100});
  page.Text("last", {.x = 100, .y = 100});
  // A font size of 0 gives the text no height. It is placed between the other two, so it would
  // show up as a middle piece if it were kept.
  page.Draw("BT /F0 0 Tf 1 0 0 1 60 100 Tm (nothing) Tj ET");
  ColumnContext& region = Prepared(page);
  ASSERT_EQ(region.lines.size(), 1);
  EXPECT_EQ(Show(region.lines[0], region.lines[0].item_ranges), "first|last");
}

TEST(ColumnTextLine, IsFoundByBandsThatOverlapIt) {
  TestRegion drawing({"one", "two", "three", "four"});
  ColumnContext& region = Prepared(drawing.section());
  ASSERT_EQ(region.lines.size(), 4);
  // Lines are counted from the top while y grows upwards, so third.hi lies below second.lo and the
  // two bound the blank between the lines.
  const CJXQDFLR_FloatRange second = region.lines[1].extent, third = region.lines[2].extent;
  EXPECT_EQ(CollectLinesOverlappingSpan(region, second.United(third)).size(), 2);
  EXPECT_EQ(FindSingleLineOverlappingSpan(region, second), &region.lines[1]);
  EXPECT_EQ(FindSingleLineOverlappingSpan(region, {third.hi, second.lo}), nullptr) << "it only touches both";
  // A point on the edge finds its line, although a band with length that only touches the line
  // does not.
  EXPECT_EQ(FindSingleLineOverlappingSpan(region, {second.lo, second.lo}), &region.lines[1]) << "a point";
  EXPECT_TRUE(CollectLinesOverlappingSpan(region, {second.hi, third.lo}).empty()) << "inverted";
  EXPECT_EQ(FindLineAtPosition(region, {third.hi, second.lo}, Neighbour::kAfter), &region.lines[2]);
}

// ---- What is one phrase?

TEST(PhraseSegments, PartAtWideBlanksAndAtThoseThatLinesShare) {
  struct Case {
    const char* what;
    std::vector<std::string_view> drawing;
    const char* phrases;  // of the second line
  };
  // The sign and the longer text stand equally far from their label. What follows the gap decides,
  // not its width.
  const Case cases[] = {
      {"wide blanks", {"", "Name    Ann Lee    2021"}, "Name|Ann Lee|2021"},
      {"a label and its sign", {"", "Name:      x"}, "Name:x"},
      {"a label and its text", {"", "Name:      x and more"}, "Name:|x and more"},
      {"a dash goes on", {"", "word       — and more"}, "word— and more"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    TestRegion drawing(c.drawing);
    ColumnContext& region = Prepared(drawing.section());
    // The first row is drawn empty, so the text is in the last line.
    ColumnTextLine& line = region.lines.back();
    EXPECT_EQ(Show(line, GetLinePhraseSegments(region, line)), c.phrases);
  }
}

// ---- How do lines go on?

TEST(LineWalks, FollowAColumnThatWasWrittenAsOne) {
  const std::vector<std::string_view> drawing = {
      "apples and    north",
      "pears are     south",
      "ripe now      west ",
  };
  for (const Edition edition : kEditions) {
    // The left column is painted first, so a piece is followed by the one below it and not by the
    // one beside it.
    TestRegion columns(drawing, {edition, PaintingOrder::kColumnByColumn});
    ColumnContext& region = Prepared(columns.section());
    ASSERT_EQ(region.lines.size(), 3);
    ColumnTextLine& top = region.lines[0];
    const CJXQDFLR_FloatRange left = top.items[0].extent;
    const auto found = FindLineSegmentSpan(region, top, left, Neighbour::kAfter, IndexJoin::kKnownGap);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->extent, top.extent.United(region.lines[2].extent));
    EXPECT_LT(found->cross_extent.hi, top.items[1].extent.lo);
    // A count that cannot be reached gives no result at all, not the three lines found.
    EXPECT_FALSE(FindLineSegmentSpan(region, top, left, Neighbour::kAfter, IndexJoin::kKnownGap, 4))
        << "there are three lines only";
    EXPECT_FALSE(LineHasRObjSucInlineGap(region, top));

    // The same drawing painted by rows: now the items of a line follow each other.
    TestRegion rows(drawing, {edition, PaintingOrder::kLineByLine});
    ColumnContext& read_across = Prepared(rows.section());
    ColumnTextLine& row = read_across.lines[0];
    EXPECT_TRUE(LineHasRObjSucInlineGap(read_across, row));
    // Only the left item is passed in. The walk looks up the joined piece that overlaps it, which
    // here is the whole line.
    const auto whole =
        FindLineSegmentSpan(read_across, row, row.items[0].extent, Neighbour::kAfter, IndexJoin::kKnownGap);
    ASSERT_TRUE(whole);
    EXPECT_GE(whole->cross_extent.hi, row.cross_extent.hi) << "a line is one piece";
  }
}

TEST(LineWalks, JoinTheLinesOfOneText) {
  const std::vector<std::string_view> drawing = {"one two  three", "four", "five six  seven"};
  TestRegion text(drawing);
  ColumnContext& region = Prepared(text.section());
  const CJXQDFLR_FloatRange all = region.box.Vertical();
  // There are five objects, numbered 0 to 4: two in the first line, one in the second and two in
  // the third. The end of the range is exclusive.
  EXPECT_EQ(ApplyToLinesInSpan(region, all, region.box.Horizontal()), (CJXQDFLR_IntRange{0, 5}));
  // The left parts are objects 0, 2 and 3. Object 1, the right part of the first line, lies
  // between the first two.
  EXPECT_FALSE(ApplyToLinesInSpan(region, all, region.lines[0].items[0].extent).IsValid())
      << "what stands beside it was written in between";
  EXPECT_FALSE(ApplyToLinesInSpan(region, region.lines[0].extent, region.box.Horizontal()).IsValid())
      << "a single line is no text";

  TestRegion columns({"one    two", "three  four"}, {.order = PaintingOrder::kColumnByColumn});
  ColumnContext& parted = Prepared(columns.section());
  EXPECT_FALSE(ApplyToLinesInSpan(parted, parted.box.Vertical(), {0, 5}).IsValid()) << "nothing there";
  // By columns the left one has objects 0 and 1 and the right one 2 and 3, hence the range from 2
  // up to, but not including, 4.
  EXPECT_EQ(ApplyToLinesInSpan(parted, parted.box.Vertical(), parted.lines[0].items[1].extent),
            (CJXQDFLR_IntRange{2, 4}));
}

// Many lines are asked together, without following a paragraph from each of them.
TEST(LineWalks, FindTheParagraphThatRunsAcross) {
  struct Case {
    const char* description;
    std::vector<std::string_view> drawing;
    std::string paragraph;  // P: its lines, as each of them tells alone
  };
  // The second case has an indent and a short end but no closing full stop. In the third the short
  // "end" lacks one too, so the first paragraph fails while the one after it is still found.
  const Case cases[] = {
      {"set in, with a short end",
       {"some words that fill it", "  begin here and fill it", "go on and on to the end", "end.",
        "another line fills it"},
       " PPP "},
      {"no end of a sentence", {"  begin here and fill it", "go on and on to the end", "more"}, "   "},
      {"the second of two",
       {"  begin here and fill it", "end", "  begin once more, fill", "go on and on to the end", "end."},
       "  PPP"},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.description);
    TestRegion drawing(c.drawing);
    ColumnContext& region = Prepared(drawing.section());
    const std::span<const ColumnTextLine> lines = region.lines;
    std::string found;
    for (const ColumnTextLine& line : lines) {
      found += FindParagraphAcrossGap(region, line, region.box.Horizontal()).IsValid() ? 'P' : ' ';
    }
    EXPECT_EQ(found, c.paragraph);
    // Tries each run of neighbouring lines, 15 of them for a drawing of five, so that the skipping
    // also starts in the middle of a paragraph. The answer must be the same as asking the lines
    // one by one.
    for (size_t begin = 0; begin < lines.size(); ++begin) {
      for (size_t count = 1; count <= lines.size() - begin; ++count) {
        EXPECT_EQ(IsParagraphAcrossGap(region, lines.subspan(begin, count), region.box.Horizontal()),
                  found.substr(begin, count).find('P') != std::string::npos);
      }
    }
  }
}

// ---- Lines of a kind

TEST(LineTests, KnowNamesByTheirSurnames) {
  struct Case {
    bool are_names;
    std::vector<std::u16string_view> texts;
  };
  // One other word among four texts is tolerated, two are not.
  const Case cases[] = {
      {true, {u"张三", u"李四", u"王五"}},
      {true, {u"张三", u"李四", u"世界", u"王五"}},
      {false, {u"世界", u"李四", u"中国", u"王五"}},
      {false, {u"和平"}},
  };
  for (const Case& c : cases) {
    TestPage page(400, 100);
    float x = 20;
    for (const std::u16string_view text : c.texts) {
      page.Ideographs(text, {.x = x, .y = 50});
      // The wide step keeps the texts apart as separate items of one line.
      x += 80;
    }
    ColumnContext& region = Prepared(page);
    EXPECT_EQ(IsSurnameLine(region, region.lines[0]), c.are_names) << c.texts.size();
  }
}

TEST(LineTests, FindHeadingsOfTheOutlineSideBySide) {
  struct Case {
    const char* what;
    std::vector<const char16_t*> titles;
    std::string phrases;  // empty when the line has no headings
  };
  // The titles are in small letters and without blanks, yet they match "First part" on the page.
  // One title over both texts makes them a single phrase, while a surplus, a lacking or an empty
  // title means that the line has no headings.
  const Case cases[] = {
      {"a heading for each phrase", {u"firstpart", u"secondpart"}, "First part|Second part"},
      {"one heading for both", {u"firstpartsecondpart"}, "First partSecond part"},
      {"two for one phrase", {u"firstpart", u"first", u"secondpart"}, ""},
      {"none for one of them", {u"firstpart"}, ""},
      {"a heading without text", {u"", u"firstpart"}, ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    // Declared before the page, which keeps its address, so that it is destroyed after the page.
    DocumentMemory memory;
    memory.outline = std::make_shared<CJXQDFLR_OutlineData>();
    for (const char16_t* title : c.titles) memory.outline->entries.emplace_back().title = title;
    TestPage page;
    page.options.memory = &memory;
    page.Text("First part", {.x = 10, .y = 50});
    page.Text("Second part", {.x = 110, .y = 50});
    ColumnContext& region = Prepared(page);
    ColumnTextLine& line = region.lines[0];
    EXPECT_EQ(IsOutlineHeaderLine(line), !c.phrases.empty());
    if (!c.phrases.empty()) {
      EXPECT_EQ(Show(line, GetLinePhraseSegments(region, line)), c.phrases);
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
