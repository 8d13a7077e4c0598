/*
 * Types short texts into a test block and checks the features its lines then carry: indents, label
 * widths, ranges, style comparisons and the flags drawn from them. Expected lengths count
 * characters at 6 units each, the advance that goes with a font size of 10. The parameterised
 * tests run once for each entry of kEditions, while the last two use a default block. The tests
 * read lines the block has already prepared, except for the one on lines that run against the
 * block, which builds its own and has to call ComputeFeatures itself.
 */
#include "layout/paragraph/lines/statistic_line.h"

#include <gmock/gmock.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/paragraph/lines/line_content.h"
#include "testing/test_block.h"

namespace layout {
namespace {

using test::TestBlock;
using testing::FloatNear;

class StatisticLineTest : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, StatisticLineTest, testing::ValuesIn(kEditions));

TEST_P(StatisticLineTest, MeasuresLine) {
  TestBlock block(GetParam());
  block.Type({"    Chapter one starts here,", "goes on for a while    and", "ends.  "});
  const CJXQDFLR_StatisticLine &first = *block->lines[0], &second = *block->lines[1],
                               &last = *block->lines[2];

  // Four typed blanks at 6 units each give the indent of 24.
  EXPECT_NEAR(first.start_indent, 24, 1);
  EXPECT_NEAR(first.end_indent, 0, 1);
  // The widest line has 28 characters and "ends." has 5, which leaves 23; the two blanks typed
  // behind it do not count as text.
  EXPECT_NEAR(last.end_indent, 23 * 6, 2);
  EXPECT_NEAR(first.first_token_length, 7 * 6, 1);
  EXPECT_FLOAT_EQ(first.font_size, 10);

  // The same line in three forms: without blanks, with the gap of four blanks reduced to one, and
  // cut off at that gap, which also splits the line into two parts.
  EXPECT_EQ(second.text, u"goesonforawhileand");
  EXPECT_EQ(second.run_text, u"goes on for a while and");
  EXPECT_EQ(second.first_part_text, u"goes on for a while");
  EXPECT_EQ(second.part_ranges.Count(), 2);
  EXPECT_FALSE(second.ends_with_sentence_mark);
  EXPECT_TRUE(last.ends_with_sentence_mark);
  EXPECT_TRUE(last.latin_only);
}

TEST_P(StatisticLineTest, ComparesStyleWithLineAbove) {
  TestBlock block(GetParam());
  float y = 700;
  for (const test::TextStyle& style :
       {test::TextStyle{}, {}, {.font = "Courier-Bold"}, {.color = 0xFF0000}}) {
    test::TextStyle placed = style;
    placed.x = 50;
    placed.y = y;
    // Type hands back the y at which the next line is placed.
    y = block.Type({"some text"}, placed);
  }
  std::vector<std::string> same;
  for (const auto& line : block->lines) {
    same.push_back(std::string(line->same_style_as_previous ? "style " : "") +
                   (line->same_color_as_previous ? "colour" : ""));
  }
  // The first line has nothing above it and still reports both as equal. The last one returns to
  // the default font below Courier-Bold and adds a colour, so it differs in both.
  EXPECT_THAT(same, testing::ElementsAre("style colour", "style colour", "colour", ""));
}

// The same text on a page turned by its content, and read from left to right on it.
TEST_P(StatisticLineTest, DoesNotDependOnDirection) {
  const std::initializer_list<std::string_view> kText = {"  (2a) A label and", "a gap      in a line."};
  TestBlock upright(GetParam()),
      turned(GetParam(), {BlockRotation::kThreeQuarterTurns, WritingDirection::kLeftToRight});
  upright.Type(kText, {.x = 100, .y = 400});
  turned.Type(kText, {.x = 400, .y = 100, .angle = 90});
  for (int i = 0; i < 2; ++i) {
    const CJXQDFLR_StatisticLine &a = *upright->lines[i], &b = *turned->lines[i];
    EXPECT_EQ(a.run_text, b.run_text);
    EXPECT_NEAR(a.start_indent, b.start_indent, 0.01);
    EXPECT_NEAR(a.end_indent, b.end_indent, 0.01);
    EXPECT_NEAR(a.line_height, b.line_height, 0.01);
    EXPECT_NEAR(a.first_token_length, b.first_token_length, 0.01);
    // The width can be NaN, which equals nothing, not even itself, so a plain comparison would
    // fail where both lines agree.
    EXPECT_THAT(b.lead_label_width, testing::NanSensitiveFloatNear(a.lead_label_width, 0.01f));
    EXPECT_EQ(a.ink_ranges.Count(), b.ink_ranges.Count());
    EXPECT_NEAR(a.coarse_ranges.TotalGap(), b.coarse_ranges.TotalGap(), 0.01);
  }
  // "(2a)" is four characters of 6 units; the tolerance is one character.
  EXPECT_NEAR(upright->lines[0]->lead_label_width, 24, 6);
  EXPECT_NEAR(upright->LineGapBefore(1), turned->LineGapBefore(1), 0.01);
  EXPECT_NEAR(upright->CentreDistance(1), turned->CentreDistance(1), 0.01);
}

// Latin lines of a block that is read from the right: at their own side, and flush with the others.
TEST_P(StatisticLineTest, MeasuresLinesThatRunAgainstTheBlock) {
  TestBlock block(GetParam(), {BlockRotation::kUpright, WritingDirection::kRightToLeft});
  block.Type({"the widest line of all of them", "four five", "                three and four"});
  // The last line has 16 blanks and 14 characters, as many as the 30 of the widest line, so it is
  // flush on the right while the second is flush on the left. Both must report a start indent of
  // 0.
  for (const int i : {1, 2}) {
    CJXQDFLR_StructureElement& element = *block->lines[i]->element;
    // The element gets the default orientation before the line is built on it, so that its
    // features are measured in that direction.
    ApplyBlockOrientation(element, {});
    CJXQDFLR_StatisticLine line(&element);
    line.ComputeFeatures(*block);
    EXPECT_NEAR(line.start_indent, 0, 1) << i;
    EXPECT_NEAR(line.first_token_length, (i == 1 ? 4 : 5) * 6, 1) << i;
  }
}

TEST_P(StatisticLineTest, FindsRepeatedBeginnings) {
  const struct {
    std::string_view above, line;
    bool repeats;
  } cases[] = {
      {"Step 1: stir", "Step 2: mix", true},
      {"Step", "Step", false},  // too short to tell
      {"A line of text with some words", "A line of text with more words", true},
      {"Another line that has its own w", "All that follows here is unlike", false},
      {"The same words", "Other words yet", false},
  };
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.Type({c.above, c.line});
    EXPECT_EQ(block->lines[1]->repeats_previous_line, c.repeats) << c.line;
  }
}

TEST_P(StatisticLineTest, TellsSpacedLettersFromWords) {
  const struct {
    std::string_view text;
    bool are_spaced;
  } cases[] = {{"T   I   T   L   E", true}, {"T   I   T         L   E", false}, {"three words here", false}};
  for (const auto& c : cases) {
    TestBlock block(GetParam());
    block.Type({c.text});
    EXPECT_EQ(block->lines[0]->is_spaced_letters, c.are_spaced) << c.text;
  }
}

TEST(StatisticLine, ReadsPageReferencesInPartOfLine) {
  const struct {
    std::string_view text;
    bool is_reference;
  } cases[] = {{"12-14", true}, {"Index", true}, {"A3", true},
               {"A3.1", true},  {"B.12", false}, {"12a", false}};
  for (const auto& c : cases) {
    TestBlock block;
    block.Type({"Title", "title      " + std::string(c.text)});
    // Back() is the part behind the wide gap, so the word "title" plays no part in the verdict.
    const CJXQDFLR_StatisticLine& line = *block->lines[1];
    EXPECT_EQ(line.IsPageReferenceText(line.coarse_ranges.Back()), c.is_reference) << c.text;
  }
}

TEST(StatisticLine, LeadingTextEndsAtLeaderOrGap) {
  const struct {
    const char *text, *leading;
  } cases[] = {
      {"Title ..... 12", "Title"}, {"a___b", "a"}, {"Title          12", "Title"}, {"no number", "nonumber"}};
  // The result is taken from the text without blanks, hence "nonumber" where neither a leader nor
  // a gap ends it.
  for (const auto& c : cases) {
    TestBlock block;
    block.Type({c.text});
    EXPECT_EQ(block->lines[0]->ExtractLeadingText().UTF8Encode(), c.leading);
  }
}

}  // namespace
}  // namespace layout
