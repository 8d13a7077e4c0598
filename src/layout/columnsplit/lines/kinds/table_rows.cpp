/*
 * Works out whether a run of lines can be rows of a table, and what share of them agrees. The
 * texts of all lines are joined into columns, and edges that several lines share are sought; the
 * line with the most texts on such edges becomes the model row. Columns that look like running
 * text side by side are then refused, and last each line is compared with the model row. The steps
 * hand on their results through lines_, rows_ and best_, so their order is fixed. Outcomes are
 * kept in the context, refusals included, until they are forgotten.
 */
#include "layout/columnsplit/lines/kinds/table_rows.h"

#include <map>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

// The position of an edge here is also its index among the edge lists in BuildColumnModel.
constexpr Align kEdges[] = {Align::Starts, Align::Ends, Align::Centres};

float EdgeOf(const CJXQDFLR_FloatRange& text, Align edge) {
  return edge == Align::Starts ? text.lo : edge == Align::Ends ? text.hi : text.Center();
}

CJXQDFLR_RangeList TextsOf(const ColumnContext& context, const ColumnTextLine& line,
                           const CJXQDFLR_NBTBLineParse::Span& span) {
  const CJXQDFLR_RangeList& phrases = GetLinePhraseSegments(context, line);
  return span ? RangesMeeting(phrases, *span) : phrases;
}

struct KnownTableRows {
  std::map<std::tuple<int, size_t, float, float>, TableRows> by_lines;  // and span
};

}  // namespace

bool CJXQDFLR_NBTBLineParse::Evaluate(std::span<const ColumnTextLine> lines, const Span& span) {
  // Everything from an earlier call is dropped first, so one object can judge several runs of
  // lines.
  lines_.clear();
  best_.Clear();
  rows_ = {};
  // The order matters: CheckColumns reads the lines and columns that BuildColumnModel stores. On
  // failure the columns are cleared again, so that a refused model does not get out.
  if ((span && !span->IsValid()) || !BuildColumnModel(lines, span) || !CheckColumns()) {
    best_.Clear();
    rows_ = {};
    return false;
  }
  const auto matches = [&](const ColumnTextLine& line) { return LineMatchesBestRow(line, span); };
  // BuildColumnModel has refused fewer than two lines, so the divisor is not zero. If four of five
  // lines match, the share is 0.8; a low share is still a success here, and weighing it is left to
  // the caller.
  rows_.share = static_cast<float>(std::ranges::count_if(lines, matches)) / static_cast<float>(lines.size());
  return true;
}

// ---- Columns

bool CJXQDFLR_NBTBLineParse::BuildColumnModel(std::span<const ColumnTextLine> lines, const Span& span) {
  constexpr int kManyEdges = 256;
  if (lines.size() < 2 || !context_.job().budget.Spend(std::ssize(lines))) return false;
  CJXQDFLR_RangeList edges[std::size(kEdges)];
  CJXQDFLR_RangeList columns;
  for (const ColumnTextLine& line : lines) {
    const Row& row = lines_.emplace_back(&line, TextsOf(context_, line, span));
    columns.AddAll(row.texts);
    for (size_t i = 0; i < std::size(kEdges); ++i) {
      for (const CJXQDFLR_FloatRange& text : row.texts) {
        // An edge is stored as a range without length, which later grows into a cluster when near
        // ones are merged.
        edges[i].InsertRange(CJXQDFLR_FloatRange::At(EdgeOf(text, kEdges[i])));
      }
      // Merging early keeps the list short when there are many lines; otherwise it waits for
      // RefineEdgeClusters.
      if (edges[i].Count() > kManyEdges) edges[i].MergeCloserThan(0.25f * GetContextMinUnit(context_));
    }
  }

  // This counts lines, not texts: a line with two texts in one column adds 1. It needs the
  // finished columns, so it cannot be done in the loop above.
  std::vector<int> rows_by_column(columns.Count());
  for (const Row& row : lines_) {
    for (int i = 0; i < columns.Count(); ++i) {
      rows_by_column[i] += RangeListAnyOverlaps(row.texts, columns.At(i), Touching::DoesNotCount);
    }
  }
  for (size_t i = 0; i < std::size(kEdges); ++i) {
    edges[i] = RefineEdgeClusters(std::move(edges[i]), kEdges[i], columns, rows_by_column);
  }

  const Row* best = nullptr;
  for (Row& row : lines_) {
    row.aligned = std::ranges::count_if(row.texts.Stored(), [&](const CJXQDFLR_FloatRange& text) {
      // One shared edge of any kind is enough, so a column may be aligned at its left, right or
      // centre.
      for (size_t i = 0; i < std::size(kEdges); ++i) {
        if (edges[i].ContainsRange(CJXQDFLR_FloatRange::At(EdgeOf(text, kEdges[i])))) return true;
      }
      return false;
    });
    // Aligned texts count first and the number of texts breaks a tie: 3 aligned of 4 beats 3 of 3.
    // Among equals the earliest line stays.
    if (!best || std::pair(row.aligned, row.texts.Count()) > std::pair(best->aligned, best->texts.Count())) {
      best = &row;
    }
  }
  // The best row must cover most of the columns, not just its own texts. With four columns the bar
  // is 2.64, so three aligned texts pass and two do not.
  if (best->aligned < 0.66f * std::max(best->texts.Count(), columns.Count())) return false;
  best_ = best->texts;
  rows_.columns = std::move(columns);
  return true;
}

// Edges that several lines share, each with one text.
CJXQDFLR_RangeList CJXQDFLR_NBTBLineParse::RefineEdgeClusters(CJXQDFLR_RangeList edges, Align edge,
                                                              const CJXQDFLR_RangeList& columns,
                                                              std::span<const int> rows_by_column) const {
  const float near = 0.25f * GetContextMinUnit(context_);
  RangeListCloseGapsBelow(edges, near);

  std::vector<int> support(edges.Count());
  for (const Row& row : lines_) {
    int cluster = 0, hits = 0;
    const auto leave_cluster = [&] {
      // A line supports a cluster only with exactly one text in it. Two texts of one line at
      // nearly the same edge say nothing about a column.
      support[cluster++] += hits == 1;
      hits = 0;
    };
    for (const CJXQDFLR_FloatRange& text : row.texts) {
      const float value = EdgeOf(text, edge);
      for (; cluster < edges.Count() && value >= edges.At(cluster).lo; leave_cluster()) {
        if (value > edges.At(cluster).hi) continue;
        ++hits;
        if (edges.At(cluster).hi > text.hi) break;
      }
    }
  }

  CJXQDFLR_RangeList shared;
  for (int i = 0; i < edges.Count(); ++i) {
    // A cluster may be a mere point on the border of its column, so it is widened towards the side
    // where the text lies before the column is looked up.
    const CJXQDFLR_FloatRange probe =
        edges.At(i).Inflated(edge == Align::Ends ? near : 0, edge == Align::Starts ? near : 0);
    const int column = RangeListFindOverlapping(columns, probe);
    const int rows = column < 0 ? static_cast<int>(lines_.size()) : rows_by_column[column];
    // Half of the lines written in that column must share the edge, and never fewer than two. A
    // column with 7 lines needs 4, since 3.5 is rounded up; one with 3 lines needs 2.
    if (support[i] >= std::max(2.0f, std::round(0.5f * rows))) shared.Append(edges.At(i));
  }
  return shared;
}

// ---- What looks like a table and is text in columns

float CJXQDFLR_NBTBLineParse::GetColumnWidthLimit(float most) const {
  constexpr float kWidePage = 688.8f;  // points
  CJXQDFLR_Rect page = context_.frame.Turn(GetContextPageRect(context_));
  // Without a usable page the box of the context stands in for it.
  if (!page.HasArea()) page = context_.box;
  const float unit = GetContextMinUnit(context_), length = page.Width();
  // The share stays level at 206.64 from a width of 688.8 up to about 1033, and then grows again.
  // A page 600 wide gives 180; with a unit of 10 and most at 16, the cap lowers that to 160.
  const float share = length > kWidePage ? std::max(0.2f * length, 0.3f * kWidePage) : 0.3f * length;
  return std::min(std::max(share, 6 * unit), most * unit);
}

bool CJXQDFLR_NBTBLineParse::CheckColumns() const {
  constexpr int kFewColumns = 4;
  const CJXQDFLR_RangeList& columns = rows_.columns;
  if (columns.Count() < 2) return false;
  // These tests are for two to four columns; more columns go straight on to the search for prose.
  if (columns.Count() <= kFewColumns) {
    const float narrowest = columns.ExtremeLength(Extreme::kSmallest);
    // Columns both nearly equal and wide are taken as text set side by side. Widths of 200 and 220
    // count as nearly equal, since 0.85 * 220 is 187.
    if (narrowest > 0.85f * columns.ExtremeLength(Extreme::kLargest) && narrowest > GetColumnWidthLimit(16)) {
      return false;
    }
    const float narrow = GetCappedSizeTolerance(GetContextMinUnit(context_), 4.5f);
    if (narrowest <= narrow && !AreNarrowColumnsWrittenOn(narrow)) return false;
  }
  return HasNoProseRows();
}

// A column of bullets, or a strip of marks, belongs to a table only if it was written with the text beside
// it.
bool CJXQDFLR_NBTBLineParse::AreNarrowColumnsWrittenOn(float narrow) const {
  for (const RangeGap& gap : Gaps(rows_.columns)) {
    // Only gaps beside a narrow column are of interest.
    if (gap.before.Length() > narrow && gap.after.Length() > narrow) continue;
    for (const Row& row : lines_) {
      const int space = IndexOfGapHolding(row.line->item_ranges, gap.range);
      // Lines without a gap at this place do not count against the column. A single line whose two
      // sides are not joined there refuses the whole table.
      if (space >= 0 && !AreRangesJoinedByKnownGap(context_, row.line->items[space].index_range,
                                                   row.line->items[space + 1].index_range)) {
        return false;
      }
    }
  }
  return true;
}

bool CJXQDFLR_NBTBLineParse::HasNoProseRows() const {
  const float wide = GetColumnWidthLimit(14);
  constexpr PerEdition<float> kEven{.full = 0.66f, .lite = 0.85f};
  CJXQDFLR_RangeList visited;
  for (const Row& row : lines_) {
    const float shortest = row.texts.ExtremeLength(Extreme::kSmallest);
    // Only rows with at least two wide texts of similar length are suspects. Lengths of 140 and
    // 200 give 0.7, which is looked at in the full edition but passed over in the lite one. Lines
    // already covered by an examined text are skipped.
    if (visited.ContainsRange(row.line->extent) || row.texts.Count() < 2 || shortest < wide ||
        shortest < kEven[context_.edition()] * row.texts.ExtremeLength(Extreme::kLargest)) {
      continue;
    }
    for (int i = 0; i < row.texts.Count(); ++i) {
      if (SharesColumn(row, i)) continue;
      const LineSegment text = TextAround(row, i);
      visited.InsertRange(text.extent);
      // Prose in one column is enough to refuse the table.
      if (IsProseInColumn(text)) return false;
    }
  }
  return true;
}

// With another text of the row, so that the gap between them lies within the column.
bool CJXQDFLR_NBTBLineParse::SharesColumn(const Row& row, int text) const {
  const auto is_inside = [&](int gap) { return rows_.columns.ContainsRange(row.texts.GapAt(gap)); };
  return is_inside(text - 1) || is_inside(text);
}

// A text of a row with what reads on from it in the lines around.
LineSegment CJXQDFLR_NBTBLineParse::TextAround(const Row& row, int text) const {
  constexpr int kLines = 2;
  LineSegment whole;
  for (const Neighbour direction : {Neighbour::kBefore, Neighbour::kAfter}) {
    // The walk is held to kLines each way, as a few lines suffice to show a sentence. Both results
    // are united into one area.
    if (const std::optional<LineSegment> segment = FindLineSegmentSpan(
            context_, *row.line, row.texts.At(text), direction, IndexJoin::kFlow, kLines)) {
      whole.extent.Union(segment->extent);
      whole.cross_extent.Union(segment->cross_extent);
    }
  }
  return whole;
}

// It stays within a column, and has sentences.
bool CJXQDFLR_NBTBLineParse::IsProseInColumn(const LineSegment& text) const {
  // Text that spreads beyond a single column is not held to be prose of that column, whatever
  // punctuation it has.
  return rows_.columns.ContainsRange(text.cross_extent) &&
         std::ranges::any_of(
             CollectLinesOverlappingSpan(context_, text.extent), [&](const ColumnTextLine& line) {
               return IsCjkClosingOrSeparatorText(CollectLineItemsInSpan(line, text.cross_extent));
             });
}

// ---- Comparing lines

bool CJXQDFLR_NBTBLineParse::LineMatchesBestRow(const ColumnTextLine& line, const Span& span) const {
  const CJXQDFLR_RangeList texts = TextsOf(context_, line, span);
  // A line may have fewer texts than the model row but not more, and the model row needs at least
  // two.
  if (texts.IsEmpty() || best_.Count() < std::max(texts.Count(), 2)) return false;

  const float tolerance = 0.2f * line.font_size;
  int crossed = 0;
  for (const RangeGap& gap : Gaps(best_)) crossed += RangeNearList(gap.range, texts, tolerance);
  // About a third of the model row's gaps may be crossed, which allows for a merged cell. Of three
  // gaps one may be crossed, since 1 is below 1.02; of two none may.
  if (crossed > 0.34f * best_.GapCount()) return false;

  const float ratio = RangeListMatchRatio(texts, best_, tolerance, Align::Any);
  // If not all texts match, no gap may be crossed, and more than three texts must match. Four of
  // five pass with 0.8, but three of four do not, since 3 is not above 3.
  if (ratio + kEpsilon <= 1 &&
      (crossed > 0 || ratio + kEpsilon <= 0.75f || ratio * static_cast<float>(texts.Count()) <= 3)) {
    return false;
  }
  // Where the line breaks beside the row's texts, its own texts must belong together.
  for (const RangeGap& gap : Gaps(line.item_ranges)) {
    if ((span && !span->Contains(gap.range)) || RangeNearList(gap.range, best_, tolerance)) continue;
    const LineItem &left = line.items[gap.index], &right = line.items[gap.index + 1];
    // Either kind of evidence will do: a known join between the two sides, or profiles that
    // correspond.
    if (!AreRangesJoinedByKnownGap(context_, left.index_range, right.index_range) &&
        !RangeListsCorrespond(left.profile, right.profile, Counts::kMayDiffer, 0.7f, Unmatched::kAllowed)) {
      return false;
    }
  }
  return true;
}

TableRows ReadTableRows(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                        const CJXQDFLR_NBTBLineParse::Span& span) {
  // This must come before the key is made, since an empty run has no first line.
  if (lines.size() < 2 || (span && !span->IsValid())) return {};
  // The first index and the count stand for the run, which holds only for lines that follow each
  // other in the context.
  const std::tuple key(lines.front().index, lines.size(), span ? span->lo : 0, span ? span->hi : 0);
  const auto& known = context.Keep<KnownTableRows>().by_lines;
  if (const auto entry = known.find(key); entry != known.end()) return entry->second;
  CJXQDFLR_NBTBLineParse parse(context);
  parse.Evaluate(lines, span);
  // The result is stored whether or not Evaluate succeeded, so a refused run is not worked through
  // again, not even one refused for lack of budget.
  return context.Keep<KnownTableRows>().by_lines[key] = parse.Rows();
}

// The keys hold positions and not texts, so rows kept from before would be returned for other
// lines if the context's lines changed without this call.
void ForgetTableRows(ColumnContext& context) { context.Forget<KnownTableRows>(); }

}  // namespace layout::ColumnSplit
