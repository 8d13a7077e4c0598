/*
 * Checks the analyses of a text block one by one, on small blocks typed as strings. TestBlock
 * turns the strings into lines with boxes and indents, and tests that need surroundings then add
 * figures, rules or sections around the block's element. The analysis runs last, on the finished
 * setup, and its answer or its change to the lines is compared. Several tests loop over the
 * editions, since the same layout must give the same answer in each.
 */
#include <gtest/gtest.h>

#include "layout/paragraph/background_box.h"
#include "layout/paragraph/block_kinds.h"
#include "layout/paragraph/indent_clusters.h"
#include "layout/paragraph/line_indents.h"
#include "layout/paragraph/numbers_in_text.h"
#include "layout/paragraph/reference_entries.h"
#include "testing/test_block.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using test::TestBlock;

// The element belongs to the block's context but is not yet in the tree. It has to be put into a
// group or on the page before an analysis can meet it among the siblings.
CJXQDFLR_StructureElement& BoxOnPageOf(TestBlock& block, StructureType type, const CJXQDFLR_Rect& box) {
  CJXQDFLR_RecognizeContext& context = *block->context;
  return NewLeaf(context, type, {&context.New<test::BoxElement>(context, box, 0)});
}

// Makes the page of the block with other elements.
void PutOnPage(TestBlock& block, StructureList elements) {
  // The elements become the children of a new root in the order given. The block's own element
  // must be among them, or it has no siblings there.
  block->context->result_root = &NewGroup(*block->context, StructureType::kRoot, std::move(elements));
}

TEST(ReferenceEntries, MarksThatBeginAnEntry) {
  using enum ReferenceMark;
  // Many rows differ from a match in one detail: a closing bracket that is absent, four digits
  // before the dot instead of two, a small letter after the number. The wide rows show that
  // full-width digits and brackets count like the narrow ones.
  const struct {
    ReferenceMark mark;
    std::u16string_view text;
    bool matches;
  } cases[] = {{kBracketedKey, u"[12] Knuth, D.", true},     {kBracketedKey, u" 【 3 】作者", true},
               {kBracketedKey, u"[Knu97] Knuth, D.", true},  {kBracketedKey, u"[see page 3] Knuth", false},
               {kBracketedKey, u"[12 Knuth, D.", false},     {kNumberAndDot, u"12. Knuth, D.", true},
               {kNumberAndDot, u"１２．作者", true},         {kNumberAndDot, u"1997. Knuth, D.", false},
               {kNumberAndDot, u"0.5 is half", false},       {kNumberBeforeName, u"12 Knuth, D.", true},
               {kNumberBeforeName, u"12 more words", false}, {kAlphabetical, u"Knuth, D.", true},
               {kAlphabetical, u"––– Another work", true},   {kAlphabetical, u"and others", false},
               {kWideGap, u"[12] Knuth, D.", false}};
  // The distance from the start of the array is printed on failure, and gives the index of the
  // row.
  for (const auto& c : cases) EXPECT_EQ(MatchesReferencePattern(c.text, c.mark), c.matches) << &c - cases;
  // A line of a crafted page has no end.
  EXPECT_FALSE(MatchesReferencePattern(u"[" + std::u16string(1'000'000, u'1'), kBracketedKey));
  // A blank and a colon behind the word are allowed, further words are not.
  EXPECT_TRUE(IsReferencesHeading(u"References :"));
  EXPECT_FALSE(IsReferencesHeading(u"References to others"));
}

// Returns the entries as half-open ranges of line indices. The region is marked as a bibliography
// and the line starts are clustered before the entries are looked for.
std::vector<CJXQDFLR_IntRange> EntriesOf(std::initializer_list<std::string_view> lines) {
  TestBlock block;
  block.Type(lines);
  block->region_kind = RegionKind::kBibliography;
  ClusterLineStarts(*block);
  DetectReferenceEntries(*block);
  return block->preset_list_ranges;
}

TEST(ReferenceEntries, GoOnInIndentedLines) {
  using Ranges = std::vector<CJXQDFLR_IntRange>;
  EXPECT_EQ(
      EntriesOf({"References", "[1] Adams, A title that is long,", "    1999.", "[2] Brown, Another one."}),
      (Ranges{{1, 3}, {3, 4}}));
  // Without any numbers, the names at the margin begin the entries and the indented lines continue
  // them.
  EXPECT_EQ(EntriesOf({"Adams, A title that is long,", "    1999.", "Brown, Another one.", "    2001."}),
            (Ranges{{0, 2}, {2, 4}}));
  EXPECT_EQ(EntriesOf({"Running text that has", "    no order", "and no authors."}), Ranges{});
}

TEST(NumbersInText, AreNoLabels) {
  // In the first two cases the notes run from 2 to 3, so the 12 or 08 between them belongs to the
  // sentence; in the third, 11, 12 and 13 follow each other. In the last two, a short line or a
  // full stop above lets the number stand as a label.
  const struct {
    const char* what;
    std::initializer_list<std::string_view> lines;
    bool is_label;  // the number at the head of the second line
  } cases[] = {
      {"a date in a note", {"2. The bridge was opened on", "12. August.", "3. The new road."}, false},
      {"a year in a note", {"2 The road was built in the", "08 season.", "3 The bridge."}, false},
      {"the next item", {"11. The road and the bridge", "12. The old mill.", "13. A barn."}, true},
      {"room above", {"The items of this", "12. August.", "All that the town had seen."}, true},
      {"a sentence is over", {"The road, then the bridge.", "12. August.", "That is all."}, true},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestBlock block(edition);
      block.Type(c.lines);
      // The number must be a label at first, or its absence afterwards would prove nothing.
      ASSERT_TRUE(block->lines[1]->HasLabels());
      UnlabelNumbersInText(*block);
      EXPECT_EQ(block->lines[1]->HasLabels(), c.is_label);
    }
  }
}

// A figure at the start of the lines from the third on, or at their end. It may reach up to the line above.
TEST(LineIndents, TextFlowsAroundFigures) {
  for (const Edition edition : kEditions) {
    // Four layouts: the figure at the start or at the end of the lines, each time just level with
    // the third line or reaching 2 points higher.
    for (const auto& [at_start, reach] : {std::pair{true, 0.0f}, {true, 2}, {false, 0}, {false, 2}}) {
      TestBlock block(edition);
      const float y = block.Type({"two lines over the full width", "of the block, from side to side"});
      // The second call goes on at the height where the first ended, so the block has six lines,
      // with the narrow ones at indices 2 to 5.
      block.Type({"and four lines that", "begin or end beside", "a picture, so that", "none is indented..."},
                 {.x = at_start ? 122.0f : 50, .y = y});
      CJXQDFLR_StatisticLine &wide = *block->lines[1], &narrow = *block->lines[3];
      const CJXQDFLR_FloatRange text = block->frame.Along(narrow.bbox), all = block->frame.Along(wide.bbox);
      // The figure fills the space that the narrow lines leave beside the wide ones, up to 2
      // points from the text.
      const CJXQDFLR_Rect figure{at_start ? all.lo : text.hi + 2, at_start ? text.lo - 2 : all.hi,
                                 block->lines[5]->bbox.bottom, block->lines[2]->bbox.top + reach};
      PutOnPage(block, {&BoxOnPageOf(block, StructureType::kFrame, figure), block->element});
      float& indent = at_start ? narrow.start_indent : narrow.end_indent;
      // This is a reference into the line, so the same name shows the indent before and after the
      // adjustment. It must be large first, or the final zero would say nothing.
      EXPECT_GT(indent, 60);
      ASSERT_TRUE(CollectObstacleRects(*block));
      AdjustIndentsBesideObstacles(*block);
      EXPECT_NEAR(indent, 0, 1) << at_start << reach;
    }
  }
}

TEST(LineIndents, BracketsBringTheirOwnBlank) {
  TestBlock block;
  block.Type({"    (a bracket)", " (at the edge", "    no bracket"});
  // The indents are copied before the call, which changes the lines in place.
  const float height = block->lines[0]->line_height, indent = block->lines[0]->start_indent;
  const float indent_of_word = block->lines[2]->start_indent;
  TrimBracketIndents(*block);
  EXPECT_FLOAT_EQ(block->lines[0]->start_indent, indent - 0.2f * height);
  // One blank is less than the amount taken off, and the indent stops at 0 instead of going
  // negative.
  EXPECT_FLOAT_EQ(block->lines[1]->start_indent, 0);
  EXPECT_FLOAT_EQ(block->lines[2]->start_indent, indent_of_word);
}

TEST(BlockKinds, ContentsWithSectionLinesHaveColumns) {
  // Both words stand in the column of the numbers, but only "iv" can be read as one. The other
  // must make the whole detection fail, not just its line.
  for (const std::string_view last : {"    iv", "  none"}) {
    TestBlock block;
    std::string last_line = "The end                    " + std::string(last);
    float y =
        block.Type({"Chapter                         1", "Chapter                         2", "Part Two",
                    "Chapter                         3", "Chapter                         4",
                    "Chapter                         5", "Chapter                         6",
                    "Chapter                         7", "Chapter                         8"});
    block.Type({last_line}, {.x = 50, .y = y});
    // Line texts are held in lower case and without blanks, hence "parttwo". With this line left
    // out, 9 of the 10 lines are entries, which is enough lines and still leaves a gap among them.
    for (const auto& line : block->lines) line->is_contents_entry = line->text != u"parttwo";
    const auto columns = DetectLeaderColumns(*block);
    ASSERT_EQ(columns.has_value(), last == "    iv") << last;
    if (columns) {
      EXPECT_EQ(columns->Count(), 2);
    }
  }
}

TEST(BlockKinds, ListingsStandBetweenRules) {
  for (const Edition edition : kEditions) {
    for (const bool is_numbered : {true, false}) {
      TestBlock block(edition);
      // Three digits are the most before the colon, so "1234:" spoils the listing though the rules
      // around it are the same.
      block.Type({"1: x = 1", is_numbered ? "12: x = 2" : "1234: x = 2"});
      const CJXQDFLR_Rect box = BoxOf(*block->element);
      // The new group is not kept in a variable, since it is reached as the owner of the block's
      // element. The order of its children matters: one rule directly before the block and one
      // directly behind it.
      NewGroup(
          *block->context, StructureType::kGroup,
          {&BoxOnPageOf(block, StructureType::kDecoration, {box.left, box.right, box.top + 2, box.top + 3}),
           block->element,
           &BoxOnPageOf(block, StructureType::kDecoration,
                        {box.left, box.right, box.bottom - 3, box.bottom - 2})});
      EXPECT_EQ(DetectAlgorithmListing(*block), is_numbered);
    }
  }
}

TEST(BlockKinds, TheTitleOfTheContentsIsASectionBefore) {
  for (const std::string_view title : {"Table of Contents", "Contents of a box"}) {
    TestBlock block;
    block.Type({title, "Chapter 1"});
    // Both lines are fetched while they are still children of the same element, before the
    // sections below take them over.
    CJXQDFLR_StructureElement& second = *Children(*block->element)[1];
    CJXQDFLR_StructureElement& first = *Children(*block->element)[0];
    CJXQDFLR_StructureElement& before = NewGroup(*block->context, StructureType::kSection, {&first});
    block->element = &NewGroup(*block->context, StructureType::kSection, {&second});
    // The old rectangle still covered the title, which would then not lie before the block.
    block->block_rect = BoxOf(*block->element);
    // The title's section sits one level deeper than the block's, so the search has to go down
    // into a group to find it.
    PutOnPage(block, {&NewGroup(*block->context, StructureType::kGroup, {&before}), block->element});
    EXPECT_EQ(DetectContentsHeading(*block), title == "Table of Contents");
  }
}

TEST(BackgroundBox, HoldsTheBlockAndIsNoPageGround) {
  for (const Edition edition : kEditions) {
    TestBlock block(edition);
    block.Type({"Some text", "on a panel"});
    const CJXQDFLR_Rect around = BoxOf(*block->element).Inflated(5, 5);
    const auto panel = [&](const CJXQDFLR_Rect& box) {
      CJXQDFLR_StructureElement& element = BoxOnPageOf(block, StructureType::kFigure, box);
      element.SetAttr(attr::kPlacement, Placement::kBackground);
      return &element;
    };
    // The first panel covers nearly the whole page and the second lies away from the text, so
    // neither may be found; the third reaches 5 points beyond the block on each side.
    CJXQDFLR_StructureElement *page = panel({1, 799, 1, 799}), *far = panel({50, 150, 100, 140}),
                              *near = panel(around);
    PutOnPage(block, {page, far, block->element});
    EXPECT_EQ(FindBackgroundElement(*block), nullptr);
    PutOnPage(block, {far, near, block->element});
    EXPECT_EQ(FindBackgroundElement(*block), near);
    // A cell of a coloured table is no panel of its own.
    PutOnPage(block, {panel(around.Inflated(40, 40)), near, block->element});
    EXPECT_NE(FindBackgroundElement(*block), near);
  }
}

}  // namespace
}  // namespace layout
