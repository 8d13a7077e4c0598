/*
 * Answers yes-or-no questions about a gap through a table of rules and remembers the answers for
 * each region. AskAboutGap picks the row of the question, says no if the edition lacks the rule,
 * and hands the range to the KnownAnswers kept with the context. There the range is matched to one
 * gap, and the test of the row runs once for that gap. The tests can ask further questions while
 * they run, so the store has to cope with calls that come back into it. The functions at the end
 * serve the tests themselves.
 */
#include "layout/columnsplit/relations/gap_questions.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "layout/basics/range_places.h"
#include "layout/basics/range_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/relations/question_checks.h"
#include "layout/columnsplit/tables/found_tables.h"
#include "layout/columnsplit/tables/header_keys.h"
#include "layout/framework/verdicts.h"

namespace layout::ColumnSplit {
namespace {

// Selects the list of ranges whose gaps a question is about, and thus what the index of an answer
// means.
enum class Between : uint8_t { kBands, kLines, kColumns };

// Ties a question to its gaps and its test. The name in the rule is what gets noted when the
// answer is yes.
struct QuestionRow {
  GapQuestion question;
  Between between;
  Rule<GapQuestionTest> rule;
};

// In the order of GapQuestion.
constexpr QuestionRow kQuestions[] = {
    {GapQuestion::kFontSizeDiff, Between::kBands, {"the bands differ in font size", IsFontSizeDiff}},
    {GapQuestion::kLargeGap, Between::kBands, {"a wide gap between bands", IsLargeGap}},
    {GapQuestion::kValueCoverFOGap, Between::kBands, {"columns cover the values beyond", IsValueCover}},
    {GapQuestion::kGBValueAligned, Between::kBands, {"drawn columns go on", IsValueAligned}},
    {GapQuestion::kMergeableGap, Between::kBands, {"the bands read on", IsMergeable}},
    {GapQuestion::kDelmGap, Between::kBands, {"the gap parts sections", PartsSections}},
    {GapQuestion::kBorderTBGap, Between::kBands, {"a ruled table ends", IsTableEdge, kFullOnly}},
    {GapQuestion::kHeadingGap, Between::kBands, {"a heading stands there", IsBesideHeading, kFullOnly}},
    {GapQuestion::kText2ExclusiveFigure,
     Between::kBands,
     {"text beside a figure of its own", IsFigureEdge, kFullOnly}},
    {GapQuestion::kSimilarFont, Between::kLines, {"the lines share a font", IsSimilarFont}},
    {GapQuestion::kSameColorText, Between::kLines, {"the lines share a colour", IsSameColor}},
    {GapQuestion::kGroupRObjIdx, Between::kLines, {"the lines were written as one text", IsObjectGroup}},
    {GapQuestion::kRGapAligned, Between::kLines, {"the blanks of the lines line up", AreBlanksAligned}},
    {GapQuestion::kTextFontSizeDiff,
     Between::kLines,
     {"the lines differ in font size", IsTextFontSizeDiff, kFullOnly}},
    {GapQuestion::kTextLargeGap, Between::kLines, {"a wide gap between lines", IsTextLargeGap, kFullOnly}},
    {GapQuestion::kAttchFOGap,
     Between::kColumns,
     {"a strip at the edge of the page", IsEdgeFloat, kFullOnly}},
};
// Rows are found by the value of the question, without a search, so a question added or moved in
// the enum but not here must stop the build.
static_assert([] {
  for (size_t i = 0; i < std::size(kQuestions); ++i) {
    if (static_cast<size_t>(kQuestions[i].question) != i) return false;
  }
  return true;
}());

const CJXQDFLR_RangeList& RangesAround(const ColumnContext& context, Between between) {
  if (between == Between::kLines) return context.text_extents.y;
  return GapContextRangesForAxis(context, between == Between::kBands ? Axis::Y : Axis::X);
}

// The answers of a region. Gaps are those that it had when a question was first asked.
class KnownAnswers {
 public:
  bool Ask(const ColumnContext& context, const QuestionRow& row, const CJXQDFLR_FloatRange& range) {
    // The answers get their size before a test runs and no later Ask resizes them, so this
    // reference stays good while a test asks other questions of the same object.
    Answered& known = questions_[static_cast<size_t>(row.question)];
    if (!known.is_begun) {
      known.is_begun = true;
      // A copy, so that the indices of the answers keep their meaning if the ranges of the context
      // change later.
      known.ranges = RangesAround(context, row.between);
      known.answers.resize(known.ranges.GapCount());
    }
    const int gap = GapNear(known.ranges, range);
    if (gap < 0) return false;
    if (!known.answers[gap]) {
      known.answers[gap] = false;  // questions ask each other in circles
      // The test sees the whole remembered gap, not the range that was passed in. The answer
      // therefore holds for every range that is matched to this gap.
      if (row.rule.ask(context, known.ranges.GapAt(gap))) {
        known.answers[gap] = true;
        NoteDecision(context.job(), row.rule.name);
      }
    }
    return *known.answers[gap];
  }

  // Whole records are replaced, with their ranges, so answers this object already had about lines
  // are lost, even where the other has not begun. Bands and columns stay out, since two contexts
  // with the same lines may still divide differently.
  void TakeAnswersAboutLines(const KnownAnswers& other) {
    for (const QuestionRow& row : kQuestions) {
      const auto index = static_cast<size_t>(row.question);
      if (row.between == Between::kLines) questions_[index] = other.questions_[index];
    }
  }

 private:
  struct Answered {
    bool is_begun = false;
    CJXQDFLR_RangeList ranges;
    // One entry for each gap in `ranges`; an empty one has not been asked about yet.
    std::vector<std::optional<bool>> answers;
  };
  std::array<Answered, std::size(kQuestions)> questions_;
};

}  // namespace

bool AskAboutGap(const ColumnContext& context, GapQuestion question, const CJXQDFLR_FloatRange& gap) {
  const QuestionRow& row = kQuestions[static_cast<size_t>(question)];
  return row.rule.editions[context.edition()] && context.Keep<KnownAnswers>().Ask(context, row, gap);
}

void TakeAnswersAboutLines(const ColumnContext& context, const ColumnContext& from) {
  context.Keep<KnownAnswers>().TakeAnswersAboutLines(from.Keep<KnownAnswers>());
}

bool IsGapInsideTableRows(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                          const CJXQDFLR_FloatRange& gap) {
  if (IsInHeaderKeyRange(context, band, gap)) return true;
  // The inner cells are looked up in the context of the anchor, not in this one; if it has no
  // context, the answer is no.
  const ColumnContext* anchor = LookupColumnContext(&GetRegionAnchor(context));
  return anchor && std::ranges::any_of(InnerTableCellsOver(*anchor, band), [&](const auto& cell) {
           return RangesOverlap(gap, cell, Touching::DoesNotCount);
         });
}

// ---- What the tests share

int GapNear(const CJXQDFLR_RangeList& ranges, const CJXQDFLR_FloatRange& range) {
  // A range need not lie wholly inside a gap, but it must point to a single one. With ranges 0 to
  // 10, 14 to 20 and 40 to 50, the range 12 to 16 gives gap 0, while 12 to 25 reaches into two
  // gaps and gives -1.
  const int around = IndexOfGapHolding(ranges, range);
  if (around >= 0) return around;
  const int first = RangeListFindOverlappingGap(ranges, range);
  return first == RangeListFindOverlappingGap(ranges, range, /*first=*/false) ? first : -1;
}

// Returns the index of the line before the gap, or -1. The check makes sure that the line after
// it, at the index plus one, exists in `lines` too, so callers can read both.
int LineAbove(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const CJXQDFLR_RangeList& lines = context.text_extents.y;
  const int above = IndexOfGapHolding(lines, gap);
  return above + 1 < std::ssize(context.lines) ? above : -1;
}

}  // namespace layout::ColumnSplit
