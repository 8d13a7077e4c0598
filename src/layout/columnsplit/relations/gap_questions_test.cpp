/*
 * Draws small regions as text, prepares them and asks one question about each gap between their
 * bands. AnswersOf does this work for the table of cases and for the grid test, and puts each
 * question twice to cover the remembered answers. The remaining test passes ranges that are not
 * gaps themselves, to see how they are matched to one.
 */
#include "layout/columnsplit/relations/gap_questions.h"

#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/relations/grids/grid_layouts.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::PaintingOrder;
using test::Prepared;
using Question = bool(const ColumnContext& context, const CJXQDFLR_FloatRange& gap);

struct QuestionCase {
  const char* what;
  Question* question;
  // Needs one entry for each gap that the prepared region has. Blank lines in a drawing widen a
  // gap but add none.
  std::vector<bool> answers;  // for the gaps between bands, from the top down
  PaintingOrder order;
  std::vector<std::string_view> drawing;
};

std::vector<bool> AnswersOf(const QuestionCase& c, Edition edition) {
  test::TestRegion drawn(c.drawing, {.edition = edition, .order = c.order});
  ColumnContext& region = Prepared(drawn.section());
  // A copy, so both rounds ask about the same gaps whatever the questions do to the region.
  const CJXQDFLR_RangeList bands = GapContextRangesForAxis(region, Axis::Y);
  std::vector<bool> answers;
  for (int i = 0; i < bands.GapCount(); ++i) answers.push_back(c.question(region, bands.GapAt(i)));
  for (int i = 0; i < bands.GapCount(); ++i) {  // the second time it is remembered
    EXPECT_EQ(c.question(region, bands.GapAt(i)), answers[i]) << c.what;
  }
  return answers;
}

TEST(GapQuestions, TellWhatAGapParts) {
  constexpr auto kByLine = PaintingOrder::kLineByLine, kByColumn = PaintingOrder::kColumnByColumn;
  // The order of painting matters to the questions about writing: the same drawing painted in
  // another order may be answered differently. The first case has four lines of text and so three
  // gaps, of which only the middle one holds the blank lines.
  const QuestionCase cases[] = {
      {"one blank line among single-spaced ones",
       IsLargeGapRelation,
       {false, true, false},
       kByLine,
       {"A first paragraph", "of two lines only.", "", "", "A second one with", "two lines of its own."}},
      {"equal gaps, however many",
       IsLargeGapRelation,
       {false, false, false},
       kByLine,
       {"One line and", "another line", "and a third and", "the last one."}},
      {"a sentence goes on",
       WereWrittenAsGroup,
       {true},
       kByLine,
       {"A sentence that begins on the first", "line and ends here. Another follows"}},
      {"columns that were written one after the other",
       WereWrittenAsGroup,
       {true, true},
       kByColumn,
       {"The left column   The right column", "reads on here     has lines too",
        "and it ends now   and ends here"}},
  };
  for (const QuestionCase& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      EXPECT_EQ(AnswersOf(c, edition), c.answers) << static_cast<int>(edition);
    }
  }
}

TEST(GapQuestions, ANarrowerPlaceInsideAGapAsksAboutIt) {
  test::TestRegion drawn({"A first paragraph", "", "", "", "A second one"});
  ColumnContext& region = Prepared(drawn.section());
  const CJXQDFLR_FloatRange gap = GapContextRangesForAxis(region, Axis::Y).GapAt(0);
  // Three fifths of the gap is still held by it, so the question is answered for the whole gap.
  // The range 100 units further down lies in no gap, and there the answer must be no.
  EXPECT_TRUE(IsLargeGapRelation(region, gap.Subrange(0.6f)));
  EXPECT_FALSE(IsLargeGapRelation(region, {gap.hi + 100, gap.hi + 110}));
}

// The wide gaps lie between rows of cells, each of which was written by itself.
TEST(GridLayouts, RowsOfLabelsWithDetails) {
  // Each card is a label above its detail, in two columns, with blank lines before the next card.
  const std::vector<std::string_view> cards = {"Name           Born", "Anna Berg      1990", "", "", "",
                                               "Street         Town", "Elm Road 2     Bath", "", "", "",
                                               "Phone          Fax",  "5550 1234      5559"};
  // The blank lines are as many as between the cards, so the width of the gap alone must not make
  // a grid.
  const std::vector<std::string_view> prose = {"A single column of text", "that has no cells",  "", "", "",
                                               "and goes on after a gap", "with two more lines"};
  // One yes among the gaps is enough, since the narrow gaps between a label and its detail need
  // not count as gaps of the grid.
  const auto has_grid = [](const std::vector<std::string_view>& drawing, Edition edition) {
    const QuestionCase all{"", IsGridLayoutGap, {}, PaintingOrder::kColumnByColumn, drawing};
    const std::vector<bool> answers = AnswersOf(all, edition);
    return std::ranges::find(answers, true) != answers.end();
  };
  EXPECT_TRUE(has_grid(cards, Edition::Full));
  EXPECT_FALSE(has_grid(cards, Edition::Lite)) << "knows only grids of pictures";
  EXPECT_FALSE(has_grid(prose, Edition::Full));
}

}  // namespace
}  // namespace layout::ColumnSplit
