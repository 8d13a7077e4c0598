#include "layout/columnsplit/tables/table_search.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/tables/look_alikes/look_alikes.h"
#include "layout/elements/content_element.h"

namespace layout::ColumnSplit {
namespace {

struct SearchedLine {
  explicit SearchedLine(const TextTableRow& row) : row(row), phrases(row.phrases) {
    // Spaces of a typewriter are as wide as its letters.
    constexpr float kSpaces = 1.8f, kTypedLetter = 0.6f;
    phrases.MergeCloserThan(kSpaces * std::min(row.line->char_width, kTypedLetter * row.line->font_size));
  }

  const TextTableRow& row;
  CJXQDFLR_RangeList phrases;
};
using TableLines = std::span<const SearchedLine>;

constexpr int kFewestGaps = 2, kFewestLines = 3;

// Where columns have lines at different heights, several were taken for one.
bool IsDivided(const SearchedLine& line) {
  constexpr float kOneLine = 1.8f;
  return line.phrases.Count() > kFewestGaps &&
         line.row.extent.Length() <= kOneLine * line.row.line->font_size;
}
float DistanceAbove(const SearchedLine& line) {
  return line.row.previous ? line.row.previous->extent.lo - line.row.extent.hi : 0;
}

// Its text is larger than that of the line above.
bool IsHeading(const SearchedLine& line) {
  constexpr float kLarger = 1.1f;
  const TextTableRow* const above = line.row.previous;
  return above && line.row.line->font_size > kLarger * above->line->font_size;
}

// Lines that stand below each other, and the blanks that all of them leave.
struct LineRun {
  LineRun(int index, const SearchedLine& line) : first(index), last(index) {
    for (const RangeGap& gap : Gaps(line.phrases)) gaps.InsertRange(gap.range);
  }

  // Whether the next line goes on in the same columns, which it may narrow.
  bool Takes(const SearchedLine& line, float unit) {
    constexpr float kMostDistance = 3, kNarrowest = 0.35f;
    if (DistanceAbove(line) > kMostDistance * unit || IsHeading(line)) return false;
    CJXQDFLR_RangeList left = IntervalListSplitByGaps(gaps, line.phrases);
    left.RemoveShorterThan(kNarrowest * unit);
    if (left.Count() < (line.phrases.Count() > 1 ? kFewestGaps : gaps.Count())) return false;
    gaps = left;
    return true;
  }

  // The fewer lines agree, the wider their blanks must be: those between words may lie below each other too.
  bool IsClear(TableLines lines, float unit) const {
    const auto divided = std::ranges::count_if(lines.subspan(first, last + 1 - first), IsDivided);
    CJXQDFLR_RangeList clear = gaps;
    clear.RemoveShorterThan(static_cast<float>(kFewestLines) * unit / static_cast<float>(divided));
    return clear.Count() >= kFewestGaps;
  }

  int first, last;
  CJXQDFLR_RangeList gaps;
  bool is_clear = false;
};

// Wrapped text stands below its column, or close to the line above it. All else, such as a note, belongs to
// the table only if that goes on below.
std::vector<LineRun> FindRuns(TableLines lines, float unit) {
  constexpr float kWrapped = 0.6f, kWrappedInColumn = 1.5f;
  std::vector<LineRun> runs;
  bool is_open = false;
  for (int i = 0; i < std::ssize(lines); ++i) {
    if (is_open && runs.back().Takes(lines[i], unit)) {
      const bool stands_in_column = lines[i].phrases.Extent().lo > runs.back().gaps.At(0).lo;
      const bool is_wrapped =
          runs.back().last == i - 1 &&
          DistanceAbove(lines[i]) <= (stands_in_column ? kWrappedInColumn : kWrapped) * unit;
      if (lines[i].phrases.Count() > 1 || is_wrapped) runs.back().last = i;
      continue;
    }
    is_open = IsDivided(lines[i]);
    if (is_open) runs.emplace_back(i, lines[i]);
  }
  return runs;
}

// A line of the same text between two runs heads a group of rows.
bool AreOneTable(TableLines lines, const LineRun& upper, const LineRun& lower, float unit) {
  constexpr float kNear = 2.0f;
  const int between = lower.first - upper.last - 1;
  if (between > 1) return false;
  for (int i = upper.last + 1; i <= lower.first; ++i) {
    if (DistanceAbove(lines[i]) > kNear * unit) return false;
  }
  return !IsHeading(lines[upper.last + 1]) &&
         (between == 0 || IntersectIntervalLists(upper.gaps, lower.gaps).Count() >= kFewestGaps);
}

// Most lines were painted before the next one began. Columns of text are painted one after the other.
bool ArePaintedAsRows(TableLines lines) {
  int pairs = 0, apart = 0;
  CJXQDFLR_IntRange previous;
  for (const SearchedLine& line : lines) {
    if (!IsDivided(line)) continue;
    const CJXQDFLR_IntRange painted = line.row.line->index_set.Extent();
    if (previous.IsValid()) {
      ++pairs;
      apart += !previous.Intersects(painted);
    }
    previous = painted;
  }
  return pairs + 1 >= kFewestLines && 3 * apart >= 2 * pairs;
}

// Two columns or more that lines fill from side to side, one below the other.
bool HasColumnsOfRunningText(TableLines lines, const CJXQDFLR_RangeList& columns, float unit) {
  constexpr float kNarrowest = 8, kFull = 0.7f;
  int text_columns = 0;
  for (const CJXQDFLR_FloatRange column : columns) {
    if (column.Length() < kNarrowest * unit) continue;
    const auto full = std::ranges::count_if(lines, [&](const SearchedLine& line) {
      const CJXQDFLR_FloatRange text = IntervalListClipTo(line.phrases, column).Extent().Intersection(column);
      return text.Length() >= kFull * column.Length();
    });
    text_columns += full >= kFewestLines && 2 * full >= std::ssize(lines);
  }
  return text_columns >= 2;
}

std::vector<CJXQDFLR_FloatRange> HeightsOfUprightRules(const ColumnContext& context, float unit) {
  std::vector<CJXQDFLR_FloatRange> heights;
  for (const CJXQDFLR_ContentElement* element : context.elements) {
    const CJXQDFLR_Rect box = element->IsPath() ? BoxOf(context, *element) : CJXQDFLR_Rect();
    if (box.Height() > 0.5f * unit && box.Width() < 0.25f * box.Height()) heights.push_back(box.Vertical());
  }
  return heights;
}

}  // namespace

std::vector<TableBox> SearchTextForTables(ColumnContext& context) {
  std::vector<TableBox> boxes;
  if (context.edition() == Edition::Lite || !IsContextHorizontal(context)) return boxes;
  const float unit = GetContextMinUnit(context);
  const std::vector<TextTableRow>& rows = GetContextCommonANAData(context).rows;
  const std::vector<SearchedLine> all(rows.begin(), rows.end());
  const TableLines lines = all;
  std::vector<LineRun> runs;
  for (LineRun& run : FindRuns(lines, unit)) {
    run.is_clear = run.IsClear(lines, unit);
    if (!runs.empty() && AreOneTable(lines, runs.back(), run, unit)) {
      runs.back().last = run.last;
      runs.back().gaps = run.gaps;
      runs.back().is_clear |= run.is_clear;
    } else {
      runs.push_back(run);
    }
  }
  // A table that has some is found by its rules.
  const std::vector<CJXQDFLR_FloatRange> upright_rules = HeightsOfUprightRules(context, unit);
  for (const LineRun& run : runs) {
    const TableLines inside = lines.subspan(run.first, run.last + 1 - run.first);
    const CJXQDFLR_FloatRange band = inside.front().row.extent.United(inside.back().row.extent);
    const auto meets_band = [&](const CJXQDFLR_FloatRange& height) { return height.Intersects(band); };
    if (!run.is_clear || !ArePaintedAsRows(inside) || std::ranges::count_if(upright_rules, meets_band) > 1)
      continue;
    const std::optional<TextTable> table = BuildBorderlessTable(context, band);
    if (table && table->columns.Count() > kFewestGaps &&
        !HasColumnsOfRunningText(inside, table->columns, unit) && !RejectTable(context, *table)) {
      boxes.push_back({.box = CJXQDFLR_Rect::FromRanges(Axis::X, Along(context.box, Axis::X), band)});
    }
  }
  return boxes;
}

}  // namespace layout::ColumnSplit
