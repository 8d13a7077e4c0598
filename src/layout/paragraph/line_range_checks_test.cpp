#include <gtest/gtest.h>

#include "layout/paragraph/text_block_state.h"
#include "testing/test_block.h"

namespace layout {
namespace {

using test::TestBlock;

// All that a block is asked about a range, in the order of the ranges that recognisers look at.
TEST(TextBlockState, RemembersAnswersForLongerRanges) {
  // One block serves all 15 ranges, so an answer kept from one range must not spoil that for a
  // later, longer one.
  TestBlock block;
  block.Type({"one", "two", "three", "four", "five"});
  block->lines[1]->has_no_content = true;
  block->lines[2]->labels.emplace_back();
  block->lines[3]->has_no_text = true;
  block->lines[4]->upright_box = block->lines[3]->upright_box;

  const auto answers = [&](CJXQDFLR_IntRange range) {
    const CJXQDFLR_TextBlockProcessorState& state = *block;
    return std::vector<bool>{state.NoEmptyLineBeforeLast(range), state.MarkersOnlyOnFirstLine(range),
                             state.AllLinesHaveText(range), state.LinesDoNotOverlap(range)};
  };
  for (int begin = 0; begin < 5; ++begin) {
    for (int end = begin + 1; end <= 5; ++end) {
      const auto holds = [&](int line) { return begin <= line && line < end; };
      const std::vector<bool> expected = {!(holds(1) && holds(2)), !(begin < 2 && holds(2)), !holds(3),
                                          !(holds(3) && holds(4))};
      EXPECT_EQ(answers({begin, end}), expected) << begin << "-" << end;
    }
  }
}

TEST(TextBlockState, JudgesWeights) {
  // A full stop above is no break by itself, as the first case shows, but it tips a small
  // difference of weight: 500 goes on after "a" and not after ".". With 700 the weight alone is
  // enough to break.
  const struct {
    const char* what;
    int weight;
    char16_t end_above;
    bool is_continuous;
  } cases[] = {{"the same", 400, u'.', true},
               {"nearly", 500, u'a', true},
               {"nearly, after a sentence", 500, u'.', false},
               {"far apart", 700, u'a', false}};
  for (const auto& c : cases) {
    TestBlock block;
    block.Type({"above", "line"});
    block->lines[0]->text.back() = c.end_above;
    block->lines[1]->font_weight_range = CJXQDFLR_IntRange::At(c.weight);
    block->lines[1]->same_style_as_previous = false;
    EXPECT_EQ(block->FontWeightContinuous({0, 2}), c.is_continuous) << c.what;
  }
}

// The width of the lines matters as much as their words. "and others" does not read on, because
// "and" would have fitted on the short line above it, so the break there was made on purpose.
TEST(TextBlockState, KnowsWhereASentenceGoesOn) {
  const struct {
    const char* what;
    // The braces below initialise this member directly, so its array lives as long as `cases`. A
    // list copied out of a case would not keep the array alive.
    std::initializer_list<std::string_view> lines;
    int line;
    bool reads_on;  // from the line above it
  } cases[] = {
      {"a small letter",
       {"These words fill their line, so that the next one had to", "stand below them."},
       1,
       true},
      {"a small letter that had room",
       {"This line is as long as the block is wide, or a bit more", "here are some words more", "and others"},
       2,
       false},
      {"a name in running text",
       {"All of this was written by an old friend of the boatmen,",
        "whom they know since the days when she came here with old", "Johanna Miller."},
       2,
       true},
      {"a name in a list",
       {"Members of the rowing club who were elected last December", "Johanna Miller"},
       1,
       false},
      {"text below a numbered heading",
       {"2.1 The rules for everybody who wants to become a member",
        "Members pay once a year, and nobody who still owes us any", "money may leave."},
       1,
       false},
      {"a name below a title that ends with a full stop",
       {"Mr. Clark is the head of the society for the history of the",
        "Institute of Boats, whom the members of all societies know", "since the days when she came."},
       1,
       true},
      {"a heading with a number in brackets",
       {"(1) What the head of the society for the history of boats has",
        "Institutes of other lands, whom all members know, have done", "the same since she came."},
       1,
       false},
      {"a new paragraph below a remark in brackets",
       {"All the boats of the harbour are for hire (but not at night)",
        "   When they come back, somebody looks whether they are still", "as they were."},
       1,
       false},
      {"text in capitals",
       {"ALL THOSE WHO WANT TO HELP US ARE ASKED TO COME TO THE OLD", "HARBOUR ON SUNDAY."},
       1,
       true},
      {"the rest of a bracket",
       {"They all came in time (but for the boats of the company", "Miller & Sons) and left."},
       1,
       true},
      {"a lone quotation mark", {"They said: “We came when all the boats had gone.", "”"}, 1, true},
      {"a label of few words, which fill their column", {"Name of the old", "harbour"}, 1, true},
      {"things below each other, one with a number", {"Paint 6000", "turpentine"}, 1, false},
      {"small things below each other", {"apples and pears", "cherries"}, 1, false},
      {"a small letter that had room, in a line where a sentence ends",
       {"This line is as long as the block is wide, or a bit more", "Rooms for", "all of us. They are"},
       2,
       true},
      {"text that a picture makes narrower",
       {"Everybody was glad to see", "the boats. The old people", "told us what the members", "bring",
        "home. And then all of us went out to look at the old lake"},
       2,
       true},
      {"a formula in the middle, which ends where the line above does",
       {"It is worth what all of us", "have paid for the boats of", "            a = b + c or d",
        "Take the largest one that you can find. To know how much it", "weighs, ask Miller & Sons."},
       3,
       false},
      {"another number",
       {"Telephone of the office and of all the others 555 0120", "fax 555 0121"},
       1,
       false},
  };
  for (const auto& c : cases) {
    TestBlock block;
    block.Type(c.lines);
    EXPECT_EQ(block->ReadsOn(c.line), c.reads_on) << c.what;
  }
}

TEST(TextBlockState, KnowsWordsThatLookLikeLabels) {
  const struct {
    const char* what;
    std::initializer_list<std::string_view> lines;
    bool is_word;  // the first of the second line
  } cases[] = {
      {"a Roman number in a sentence",
       {"1. Il maestro ha facolta di dimettersi, e incarica un amico",
        "di convocare una riunione del consiglio"},
       true},
      {"one that had room above",
       {"Tutte le barche del porto di Genova", "di convocare una riunione del consiglio, e di altro"},
       false},
  };
  for (const auto& c : cases) {
    TestBlock block(Edition::Lite);
    block.Type(c.lines);
    // Without a label on the line, a false answer below would prove nothing about telling words
    // from labels. "di" has to be taken for a label first; the room on the line above then
    // decides.
    ASSERT_TRUE(block->lines[1]->HasLabels()) << c.what;
    EXPECT_EQ(block->HasLabelInText(1), c.is_word) << c.what;
  }
}

// There is more white above low characters. The boxes of this font end at the ink.
TEST(TextBlockState, JudgesSpacingByBaselines) {
  TestBlock block;
  block.page().AddFont("Typewriter",
                       "<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/Courier>>");
  block.Type({"All the", "boats left", "before all", "the other ones", "==="},
             {.x = 50, .y = 700, .font = "Typewriter"});
  EXPECT_FALSE(block->SpacingConsistent({0, 5}));
  // Baselines exactly 12 apart, from 700 down to 652, replace the uneven ink boxes as evidence.
  // The same range is asked before and after, so the second answer must follow the new attributes.
  for (int i = 0; i < 5; ++i) {
    const float y = 700.0f - 12 * static_cast<float>(i);
    block->lines[i]->element->SetAttr(attr::kBaseline, {50, 110, y, y});
  }
  EXPECT_TRUE(block->SpacingConsistent({0, 5}));
}

TEST(TextBlockState, JudgesSpacing) {
  TestBlock block;
  float y = block.Type({"lines that stand", "close together,"});
  y = block.Type({"and one that does", "not"}, {.x = 50, .y = y - 20});
  EXPECT_TRUE(block->SpacingConsistent({0, 2}));
  EXPECT_FALSE(block->SpacingConsistent({0, 3}));
  EXPECT_FALSE(block->SpacingConsistent({1, 3}));
  // The first line has no line before it and a single line has no gaps, so both answers are NaN.
  // That needs isnan, since NaN equals nothing, not even itself.
  EXPECT_TRUE(std::isnan(block->LineGapBefore(0)));
  EXPECT_TRUE(std::isnan(block->MeanLineGap({2, 3})));
}

TEST(ParagraphRecord, ScoresByEvidenceAndSize) {
  // The vector parameter makes {6} one level of value 6, not six levels. Raising the level from 0
  // to 6 triples 0.54 to 1.62, and a second level of 6 halves that to 0.81.
  const auto score = [](std::vector<int> levels, int lines, int block) {
    return CombineEvidenceScore(levels, lines, block);
  };
  EXPECT_FLOAT_EQ(score({0}, 1, 1), 0.54f);
  EXPECT_FLOAT_EQ(score({6}, 1, 1), 1.62f);
  EXPECT_FLOAT_EQ(score({6, 6}, 1, 1), 0.81f);
  EXPECT_FLOAT_EQ(score({0}, 1, 10), 0.3f * 1.0008f);
}

}  // namespace
}  // namespace layout
