// Running text in columns, and pages of articles, that look like a table: see candidate.h.

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/flow/flow_parser.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/spaces/edge_measures.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/tables/look_alikes/candidate.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// Compared with >, so two of three texts are enough (0.67) and three of five are not (0.6).
constexpr float kMostOfThem = 0.65f;

// ---- Running text

// The texts over a stretch begin at one place in common.
bool DoTextsStartInLine(const Candidate& table, const CJXQDFLR_FloatRange& span,
                        const CJXQDFLR_FloatRange& band) {
  return AreLineEdgesAligned(table.context, span, band, ClipToPhraseSegments, Align::Starts);
}

// Whether the text has commas or full stops, in a few wide columns.
bool ReadsAsProse(const Candidate& table) {
  // Columns less than three quarters of a unit apart are joined first, so a table of several
  // columns can end up here as one. For one column closing or separating signs are enough; of two,
  // one must end its sentences, or have those signs and begin at one place.
  const CJXQDFLR_RangeList columns = WithoutGapsBelow(table.table.columns, 0.75f * table.unit);
  if (columns.Count() == 1) {
    return table.ShareOfTexts(columns.Front(), IsCjkClosingOrSeparatorText) > kMostOfThem;
  }
  if (columns.Count() != 2) return false;
  return std::ranges::any_of(columns, [&](const CJXQDFLR_FloatRange& column) {
    return table.ShareOfTexts(column, EndsWithSentenceEndChar) > kMostOfThem ||
           (table.ShareOfTexts(column, IsCjkClosingOrSeparatorText) > kMostOfThem &&
            DoTextsStartInLine(table, column, table.table.extent));
  });
}

// Lines that run through where the table has its columns.
bool IsProseAcrossColumns(const Candidate& table) {
  if (table.ColumnCount() < 2) return false;
  const std::span<const ColumnTextLine> lines =
      CollectLinesOverlappingSpan(table.context, table.table.extent);
  // The first three lines stand for all. Without such signs the test goes on only if the columns
  // fill over 0.9 of their reach or if the widest gap is below a unit, as with words of running
  // text.
  const bool has_stops =
      std::ranges::any_of(lines.first(std::min<size_t>(lines.size(), 3)), [&](const ColumnTextLine& line) {
        return IsCjkClosingOrSeparatorText(CollectLineItemsInSpan(line, table.width));
      });
  const CJXQDFLR_RangeList& columns = table.table.columns;
  if (!has_stops && !(columns.CoverageRatio() > 0.9f) &&
      !(columns.ExtremeGap(Extreme::kLargest) < table.unit)) {
    return false;
  }
  // Asked before the signs are weighed, so aligned blocks keep the table even where it reads as
  // prose.
  if (AreBlocksAlignedInBand(table.context, table.table.extent, table.width)) return false;
  if (has_stops && ReadsAsProse(table)) return true;

  // A line runs through when it is one phrase over all columns. Four such lines are enough in a
  // table of any length; in a short one it takes over 0.65 of the lines, so 2 of 3 will do.
  // Without lines the answer is no, since 0 > 0 fails.
  const auto through = std::ranges::count_if(lines, [&](const ColumnTextLine& line) {
    const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(table.context, line);
    return phrases.Count() == 1 && phrases.Front().Contains(table.inside);
  });
  return through > 3 || static_cast<float>(through) > kMostOfThem * static_cast<float>(lines.size());
}

// A paragraph before or after a small table.
bool HasManyPlainLines(const Candidate& table) {
  constexpr int kLeastRows = 22, kLongRun = 19;
  // The number of rows is checked first, since first() and last() must not ask for more rows than
  // the span has. Of 22 rows, those with several phrases must all be among the three at one end.
  if (table.ColumnCount() > 3 || table.RowCount() < kLeastRows) return false;
  const auto is_plain = [](const TextTableRow& row) { return row.phrases.Count() == 1; };
  return std::ranges::all_of(table.rows.first(kLongRun), is_plain) ||
         std::ranges::all_of(table.rows.last(kLongRun), is_plain);
}

// Underlined blanks in running text: with these its phrases reach over all columns.
//
//   The tenant ________ pays the rent of ______ by the first of the month.
bool IsTextWithBlanks(const Candidate& table, const TextTableRow& row) {
  if (row.phrases.Count() < 2 || !row.rule || !LineHasRObjSucInlineGap(table.context, *row.line)) {
    return false;
  }
  CJXQDFLR_RangeList phrases = row.phrases;
  // The pieces of the rule that match no phrase are the blanks, and each closes the gap it lies
  // in. A merge shifts the indexes after it, so the gap is looked up anew in the changed list. In
  // the example two blanks join three phrases into one.
  for (const CJXQDFLR_FloatRange& blank : RangeListKeepUnmatched(row.rule->profile, row.phrases)) {
    phrases.MergeWithNext(IndexOfGapHolding(phrases, blank));
  }
  return phrases.Count() == 1 && phrases.Front().Contains(table.inside);
}
bool HasMergedPhraseRows(const Candidate& table) {
  const std::vector<TextTableRow>& rows = GetContextCommonANAData(table.context).rows;
  const int first = table.table.first_row, last = table.table.last_row;
  // Rows are taken from the context by index, so a table without valid row numbers has to stop
  // here, or the span would be out of bounds. The last row is included, hence the + 1 below.
  if (first < 0 || last < first || last >= std::ssize(rows)) return false;
  return std::ranges::count_if(std::span(rows).subspan(first, last - first + 1),
                               [&](const TextTableRow& row) { return IsTextWithBlanks(table, row); }) > 1;
}

// Every line is underlined from its start to its end.
bool HasBlockWideRows(const Candidate& table) {
  const float tolerance = std::min(table.unit, 10.0f);
  return table.ColumnCount() < 5 && table.table.columns.ExtremeGap(Extreme::kLargest) <= tolerance &&
         table.rows.size() >= 2 && std::ranges::all_of(table.rows, [&](const TextTableRow& row) {
           return row.rule && row.rule->profile.Count() == 1 &&
                  std::fabs(row.phrase_extent.Length() - row.rule->profile_extent.Length()) <= tolerance;
         });
}

// ---- Articles side by side

bool IsProseColumnInSpan(const Candidate& table, const CJXQDFLR_FloatRange& band,
                         const CJXQDFLR_FloatRange& column) {
  // The two ranges have one type, so a swap compiles. CollectLinePartsInSpan and
  // DoTextsStartInLine take the column first, ApplyToLinesInSpan takes the band first.
  const std::vector<LineItem> texts = CollectLinePartsInSpan(table.context, column, band);
  if (texts.empty()) return false;
  const auto reads_as_prose = [&] {
    // From strong signs to weak ones: most texts end a sentence; most have closing or separating
    // signs, two of the first five among them; two look like labels; or a few sentence ends are
    // backed by the lines. In each case the texts must also begin in line.
    const float sentence_ends = ShareOfItemsMatching(texts, EndsWithSentenceEndChar);
    if (sentence_ends > kMostOfThem) return true;
    const std::span first = std::span(texts).first(std::min<size_t>(texts.size(), 5));
    if (CountLineItemsMatching(first, IsCjkClosingOrSeparatorText) >= 2 &&
        ShareOfItemsMatching(texts, IsCjkClosingOrSeparatorText) > kMostOfThem) {
      return true;
    }
    const auto is_label = [&](std::u16string_view text) {
      return MatchesFieldLabelText(text, table.context.edition());
    };
    return CountLineItemsMatching(texts, is_label) > 1 ||
           (sentence_ends > kEpsilon && ApplyToLinesInSpan(table.context, band, column).IsValid());
  };
  return reads_as_prose() && DoTextsStartInLine(table, column, band);
}

// Whether a column holds prose, or a paragraph at least.
bool IsGapBridgedByText(const Candidate& table, const CJXQDFLR_FloatRange& band,
                        const CJXQDFLR_FloatRange& column) {
  if (IsProseColumnInSpan(table, band, column)) return true;
  return IsParagraphAcrossGap(table.context, CollectLinesOverlappingSpan(table.context, band), column);
}

bool HasClosingTextInSpan(const Candidate& table, const CJXQDFLR_FloatRange& band,
                          const CJXQDFLR_FloatRange& column) {
  return ApplyToLinesInSpan(table.context, band, column).IsValid() &&
         CountLineItemsMatching(CollectLinePartsInSpan(table.context, column, band),
                                IsCjkClosingOrSeparatorText) > 0;
}

// Whether most columns of the table are narrow, as those of numbers are.
bool HasNarrowColumns(const Candidate& table) {
  // For a unit of 8 a column under 28 is narrow, and for one of 10 the limit stays at 30. Half is
  // rounded up, so 3 of 5 columns must be narrow.
  const float narrow = std::min(3.5f * table.unit, 30.0f);
  const auto count = std::ranges::count_if(
      table.table.columns, [&](const CJXQDFLR_FloatRange& column) { return column.Length() < narrow; });
  return table.ColumnCount() >= 5 && count >= std::ceil(0.5f * table.ColumnCount());
}

// Whether the columns that stand beside each other over `band` are wide and even enough for articles.
// `open_gaps` are the gaps between them that no line crosses.
bool ArticleColumnsVerdict(const Candidate& table, const CJXQDFLR_FloatRange& band,
                           const CJXQDFLR_RangeList& columns, int open_gaps) {
  // Goes from plain measures to questions about the text, and the first yes ends it. For a unit of
  // 10, columns that differ by less than 25 must be over 100 wide, or over 85 if the band holds
  // the whole table; those that differ by less than 45 must be over 160. For small units the fixed
  // numbers take over: at 5 the first limit is 60, not 50.
  const float unit = table.unit;
  const float narrowest = columns.ExtremeLength(Extreme::kSmallest);
  const float widest = columns.ExtremeLength(Extreme::kLargest);
  const bool is_even = widest - narrowest < 2.5f * unit;
  const bool holds_table = band.Contains(table.table.extent);
  // The more even they are, the narrower they may be.
  if (is_even && narrowest > std::max(10 * unit, 60.0f)) return true;
  if (widest - narrowest < 4.5f * unit && narrowest > std::max(16 * unit, 100.0f)) return true;
  if (is_even && holds_table && narrowest > std::max(8.5f * unit, 60.0f)) return true;

  const bool are_wide = narrowest > std::max(11 * unit, 60.0f);
  if (holds_table && are_wide) return true;
  // Columns that are wide in a band that holds the table have passed above. Here just one of the
  // two is true, so a column has to hold prose as well. Many narrow columns rule this out before
  // the text is looked at.
  if ((holds_table || are_wide) && !HasNarrowColumns(table) &&
      std::ranges::any_of(columns, [&](const CJXQDFLR_FloatRange& column) {
        return IsGapBridgedByText(table, band, column);
      })) {
    return true;
  }

  const bool are_all_open = open_gaps == columns.GapCount();
  if (columns.GapCount() < 3 && holds_table) {
    int in_line = 0, mostly_in_line = 0;
    for (const CJXQDFLR_FloatRange& column : columns) {
      // Adding kEpsilon lets a full share count as 1 even when rounding leaves it a little below.
      // Two columns must both begin fully in line. Otherwise three quarters are enough for each
      // column, but all gaps must be open and the narrowest column over 65 for a unit of 10.
      const float share =
          LineEdgeAlignRatio(table.context, column, band, Align::Starts, 0.25f * unit).Share() + kEpsilon;
      in_line += share >= 1;
      mostly_in_line += share >= 0.75f;
    }
    if (columns.GapCount() == 1 && in_line == 2) return true;
    if (are_all_open && mostly_in_line == columns.Count() && narrowest > std::max(6.5f * unit, 63.0f)) {
      return true;
    }
  }
  return are_all_open && widest > std::max(6 * unit, 50.0f) &&
         std::ranges::any_of(columns, [&](const CJXQDFLR_FloatRange& column) {
           return HasClosingTextInSpan(table, band, column);
         });
}

// Joins lines wherever the gap between them passes, and gives the longest stretch.
template <class Test>
CJXQDFLR_FloatRange LongestJoined(CJXQDFLR_RangeList lines, Test joins) {
  std::vector<int> joined;
  // The indexes are collected first and merged in one go, since a merge during the walk would
  // shift the gaps still to come. The list is a copy, so the caller's lines stay as they are.
  for (const RangeGap& gap : Gaps(lines)) {
    if (joins(gap.range)) joined.push_back(gap.index);
  }
  RangeListMergeByIndexSet(lines, std::move(joined));
  return RangeListExtremeRange(lines, Extreme::kLargest);
}

// The columns were written one after the other, with gaps that no line crosses.
bool IsArticleColumnsByGaps(const Candidate& table) {
  const ColumnContext& context = table.context;
  const CJXQDFLR_FloatRange band =
      LongestJoined(RangesMeeting(context.text_extents[Axis::Y], table.table.extent),
                    [&](const CJXQDFLR_FloatRange& gap) { return WereWrittenAsGroup(context, gap); });
  // The stretch must be at least 0.66 as high as the table is wide, so 198 for a width of 300. A
  // few rows side by side fall short of that.
  if (!(band.Length() >= 0.66f * table.width.Length())) return false;
  if (CollectLinesOverlappingSpan(context, band).empty()) return true;

  const CJXQDFLR_RangeList columns = BuildLineRangesInSpan(context, band);
  if (columns.GapCount() == 0) return false;
  int open_gaps = 0;
  for (const RangeGap& gap : Gaps(columns)) {
    open_gaps += IsGapCleanAcrossLines(context, band, gap.range) ||
                 CollectLineGapsAtProbe(context, gap.range, gap.before.United(gap.after), band).size() == 1;
  }
  // Rounded down, so one open gap is enough for up to three gaps, and four need two. The verdict
  // gets the number too, as some of its answers need all gaps open.
  return open_gaps >= std::max(1, static_cast<int>(0.66f * columns.GapCount())) &&
         ArticleColumnsVerdict(table, band, columns, open_gaps);
}

// The page's reading flow runs down the columns.
bool IsArticleColumnsByFlow(const Candidate& table) {
  const ColumnContext& context = table.context;
  const ColumnContext* section = GetPageSectionContext(context);
  CJXQDFLR_RObjIdxFlowParser* flow = section ? GetOrCreateRObjIdxFlowParser(context) : nullptr;
  if (!flow) return false;
  flow->EnsureFlowBuilt();
  // The flow lies in the frame of the page's section.
  const bool is_turned = context.frame.orientation() != section->frame.orientation();
  // In a region that is turned against its section, a place goes back from the section's frame
  // first and then into the region's own. Without that the flow's lines would be compared along
  // the wrong axis.
  const auto place_of = [&](const FlowItem& item) {
    const CJXQDFLR_Rect place = CJXQDFLR_Rect::FromRanges(Axis::X, item.cross_extent, item.extent);
    return is_turned ? context.frame.Turn(section->frame.Back(place)) : place;
  };
  const auto is_beside = [&](const CJXQDFLR_Rect& place) {
    return RangesOverlap(place.Vertical(), table.table.extent, Touching::DoesNotCount);
  };

  const CJXQDFLR_RangeList lines = RangesMeeting(context.text_extents[Axis::Y], table.table.extent);
  const auto half = static_cast<int>(std::ceil(0.5f * lines.Count()));
  const CJXQDFLR_FloatRange region =
      Along(context.box, Axis::X).Inflated(1.2f * table.unit, 1.2f * table.unit);
  CJXQDFLR_RangeList flowing_lines, columns, texts;
  for (const FlowText& text : flow->texts()) {
    const CJXQDFLR_Rect place = place_of(text);
    if (!text.extent.IsValid() || std::ssize(text.lines) < half || !is_beside(place) ||
        !region.Contains(place.Horizontal()) || std::ranges::count_if(text.lines, [&](const FlowItem& line) {
                                                  return is_beside(place_of(line));
                                                }) < half) {
      continue;
    }
    for (const FlowItem& line : text.lines) {
      flowing_lines.InsertRange(place_of(line).Vertical());
      columns.InsertRange(place_of(line).Horizontal());
    }
    // The whole text as one range also covers the blanks between its lines; by these ranges the
    // lines are joined into the band further down.
    texts.InsertRange(place.Vertical());
  }
  if (flowing_lines.IsEmpty() || columns.Count() < 2 ||
      RangeListKeepOverlapping(lines, flowing_lines).Count() < 0.66f * lines.Count() ||
      columns.Extent().Length() < 0.85f * table.width.Length() ||
      columns.TotalLength() < 0.85f * table.table.columns.TotalLength()) {
    return false;
  }
  const CJXQDFLR_FloatRange band =
      LongestJoined(lines, [&](const CJXQDFLR_FloatRange& gap) { return texts.ContainsRange(gap); });
  // The flow stands in for the test of the gaps, so all of them count as open here.
  return ArticleColumnsVerdict(table, band, columns, columns.GapCount());
}

// A narrow column that was written from top to bottom beside a wide one, such as line numbers.
bool HasShortItemColumn(const Candidate& table) {
  const float unit = table.unit;
  const CJXQDFLR_RangeList columns = WithoutGapsBelow(table.table.columns, std::min(unit, 10.0f));
  if (columns.Count() != 2) return false;
  const bool first_is_narrow = columns.At(0).Length() <= columns.At(1).Length();
  const CJXQDFLR_FloatRange narrow = columns.At(first_is_narrow ? 0 : 1);
  const CJXQDFLR_FloatRange wide = columns.At(first_is_narrow ? 1 : 0);
  if (narrow.Length() > std::min(1.75f * unit, 20.0f) || wide.Length() < std::max(10 * unit, 100.0f)) {
    return false;
  }

  const std::span<const LineItem> items = table.TextsOver(narrow);
  if (items.size() < 4) return false;
  int count = 0;
  CJXQDFLR_RangeList rows;
  // Follows the items from the first one on, as long as each is short and its index range is
  // joined to that of the one before. The loop ends at the first that fails, so all earlier items
  // were counted and items[count - 1] is the one before.
  for (const LineItem& item : items) {
    if (item.extent.Length() > std::min(1.25f * unit, 15.0f) ||
        (count > 0 &&
         !AreRangesJoinedByKnownGap(table.context, items[count - 1].index_range, item.index_range))) {
      break;
    }
    rows.AddAll(item.profile);
    ++count;
  }
  // Of 20 items the first 15 must be in the run, and they must fill more than four separate rows.
  // The run must also cover 0.65 of the height of all items and at least 40.
  if (rows.Count() <= 4 || count < std::max(3, static_cast<int>(0.75f * items.size()))) return false;
  const CJXQDFLR_FloatRange written = rows.Extent();
  const CJXQDFLR_FloatRange all = items.front().profile.Extent().United(items.back().profile.Extent());
  return all.Contains(written) && written.Length() >= std::max(0.65f * all.Length(), 40.0f);
}

}  // namespace

bool IsTextAcrossColumns(const Candidate& table) {
  return IsProseAcrossColumns(table) || HasManyPlainLines(table) || HasMergedPhraseRows(table) ||
         HasBlockWideRows(table);
}

bool IsArticlePage(const Candidate& table) {
  return IsArticleColumnsByGaps(table) || IsArticleColumnsByFlow(table) || HasShortItemColumn(table);
}

}  // namespace layout::ColumnSplit
