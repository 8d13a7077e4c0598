/*
 * Turns the rows and columns seen in a region into cell grids, with one finder for each
 * arrangement. A typical finder closes the gaps between lines that fail a test, adds the figures
 * to the rows, checks that counts or gaps still agree, and hands rows and columns to GridOf.
 * FindWrappedFigures instead gathers separators gap by gap and calls MakeGrid itself, so it can
 * return several grids. A check that fails ends the search with an empty result.
 */
#include "layout/columnsplit/relations/grids/grid_finders.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/grids/figure_ranges.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

using Ranges = CJXQDFLR_RangeList;

// ---- A grid from its rows and columns

// The sides of a grid, thin as a hair.
void AddSides(std::vector<CJXQDFLR_FloatRange>& separators, const CJXQDFLR_FloatRange& extent) {
  // The sides lie just clear of the content: for an extent from 10 to 50 they stand at 9.99 and
  // 50.01.
  constexpr float kOutside = 0.01f;
  RangeListNarrowOrAppend(separators, CJXQDFLR_FloatRange::At(extent.lo - kOutside));
  RangeListNarrowOrAppend(separators, CJXQDFLR_FloatRange::At(extent.hi + kOutside));
}

void SortSeparators(std::vector<CJXQDFLR_FloatRange>& separators, bool forward) {
  if (forward) {
    std::ranges::stable_sort(separators, {}, &CJXQDFLR_FloatRange::lo);
  } else {
    // Lists of rows down the page are not forward and take this order, while columns are sorted by
    // their lower end.
    SortRangesWithComparator(separators);
  }
}

// Three ranges give four separators, two sides and the two gaps between. The sides go in first, so
// the sort is what brings them to the ends. No ranges give no separators, which MakeGrid answers
// with no grid.
std::vector<CJXQDFLR_FloatRange> SeparatorsOf(const Ranges& ranges) {
  std::vector<CJXQDFLR_FloatRange> separators;
  if (ranges.IsEmpty()) return separators;
  AddSides(separators, ranges.Extent());
  for (const RangeGap& gap : Gaps(ranges)) separators.push_back(gap.range);
  SortSeparators(separators, ranges.forward);
  return separators;
}

std::vector<CellGrid> MakeGrid(std::vector<CJXQDFLR_FloatRange> rows,
                               std::vector<CJXQDFLR_FloatRange> columns) {
  if (rows.empty() || columns.empty()) return {};
  CellGrid grid;
  // Four separators enclose three rows. The size must be read here, before the next line moves
  // `rows` away.
  grid.rows.resize(rows.size() - 1);
  grid.row_separators = std::move(rows);
  grid.column_separators = std::move(columns);
  if (!CellGridFillUncovered(grid)) return {};
  return {std::move(grid)};
}

std::vector<CellGrid> GridOf(const Ranges& rows, const Ranges& columns) {
  return MakeGrid(SeparatorsOf(rows), SeparatorsOf(columns));
}

// ---- Rows

// Closes all gaps that fail; empty when fewer than two ranges are left.
template <class Test>
Ranges KeepGaps(Ranges ranges, Test test) {
  // Indexes are gathered first and merged in one go, because a merge during the walk would shift
  // the gaps still to come.
  std::vector<int> closed;
  for (const RangeGap& gap : Gaps(ranges)) {
    if (!test(gap)) closed.push_back(gap.index);
  }
  RangeListMergeByIndexSet(ranges, std::move(closed));
  // A single range left over is no division, so it becomes an empty list of the same direction.
  // Callers therefore need to test only for emptiness.
  return ranges.Count() >= 2 ? ranges : Ranges(ranges.forward);
}

Ranges LinesWithLargeGaps(const ColumnContext& region) {
  return KeepGaps(region.text_extents.y,
                  [&](const RangeGap& gap) { return IsTextLargeGapRelation(region, gap.range); });
}

// The first and second, third and fourth range and so on as one.
Ranges Paired(Ranges ranges) {
  std::vector<int> gaps;
  // Closing every second gap makes the pairs: six ranges lose gaps 0, 2 and 4 and become three. Of
  // five ranges the last stays alone, which PairRulesWithRows counts on.
  for (int i = 0; i < ranges.GapCount(); i += 2) gaps.push_back(i);
  RangeListMergeByIndexSet(ranges, std::move(gaps));
  return ranges;
}

// The figures below each other; empty for fewer than two.
Ranges FigureRows(const ColumnContext& region) {
  Ranges figures(false);
  const auto found = FiguresOver(region, GapContextRangesForAxis(region, Axis::Y).Extent(), Axis::Y);
  // A lone figure gives the same empty list as none, so one test in the finders covers both.
  if (found && found->Count() >= 2) figures.AddAll(*found);
  return figures;
}

// Expects rows to which the figures were added already. A figure standing apart from the text then
// adds a row and one across a gap joins two, and either shows in the count or in gaps that no
// longer meet.
bool AreGapsInLine(const Ranges& rows, const Ranges& figures) {
  if (rows.Count() != figures.Count()) return false;
  for (int i = 0; i < rows.GapCount(); ++i) {
    if (!RangesOverlap(rows.GapAt(i), figures.GapAt(i))) return false;
  }
  return true;
}

bool IsThinRule(const ColumnContext& region, const ColumnBlock& band) {
  // With a unit of 10, a band without text or graphics is a rule when it is at most 5 high and at
  // least 5 wide, which keeps out dots.
  const float thin = GetContextMinUnit(region) / 2;
  return band.text_profile.IsEmpty() && band.graphic_profile.IsEmpty() && band.extent.Length() <= thin &&
         band.cross_extent.Length() >= thin;
}

// The lines, parted only where a thin rule runs between them.
Ranges LinesBetweenRules(const ColumnContext& region) {
  const Ranges& bands = GapContextRangesForAxis(region, Axis::Y);
  // Each rule parts one gap only, as the search for the next gap starts behind the rule used last.
  // This needs the gaps to be tested in order, as KeepGaps does.
  int last_rule = -1;
  return KeepGaps(region.text_extents.y, [&](const RangeGap& gap) {
    const CJXQDFLR_IntRange over = IndicesOver(bands, gap.range);
    for (int i = std::max(last_rule + 1, over.begin); i < over.end; ++i) {
      const ColumnBlock* band = FindSingleBlockOverlapping(region, bands.At(i), Axis::Y);
      if (band && IsThinRule(region, *band)) {
        last_rule = i;
        return true;
      }
    }
    return false;
  });
}

// Rules and rows by turns become rows with their rules. False unless so many are left.
bool PairRulesWithRows(const ColumnContext& region, Ranges& rows, int count) {
  const float thin = 0.5f * region.base_unit;
  const auto is_thin = [&](int i) { return thin > rows.At(i).Length(); };
  if (rows.IsEmpty()) return false;
  for (int i = 1; i < rows.Count(); ++i) {
    // Two thin or two thick neighbours break the turns, and pairing would then join the wrong
    // ranges.
    if (is_thin(i) == is_thin(i - 1)) return false;
  }
  rows = Paired(std::move(rows));
  // Three rows with a rule above each and one below make seven ranges and, once paired, four. The
  // last is the closing rule alone, and merging index 2 with the next puts it into the third row.
  if (rows.Count() == count + 1) {  // with a rule below the last row
    const ColumnBlock* band = FindSingleBlockOverlapping(region, rows.Back(), Axis::Y);
    if (!band || !IsThinRule(region, *band)) return false;
    rows.MergeWithNext(count - 1);
  }
  return rows.Count() == count;
}

// ---- Columns

// All content, and the texts of the lines.
Ranges ContentColumns(const ColumnContext& region, bool by_phrases = false) {
  const CJXQDFLR_FloatRange rows = GapContextRangesForAxis(region, Axis::Y).Extent();
  Ranges columns;
  // Blocks and texts go into one list, so a gutter is left only where both keep it free.
  columns.AddAll(BuildOverlappingBlockProfile(region, rows, Axis::Y));
  columns.AddAll(by_phrases ? CollectSpanPhraseSegments(region, rows) : BuildLineRangesInSpan(region, rows));
  return columns;
}

// Each a figure with the text beside it; empty when these do not come by turns.
enum class Symbols : uint8_t { kCount, kAreText };
Ranges FigureTextColumns(const ColumnContext& region, Symbols symbols) {
  std::optional<Ranges> figures =
      FiguresOver(region, GapContextRangesForAxis(region, Axis::X).Extent(), Axis::X);
  const Ranges& texts = region.text_extents.x;
  // Symbols within text would break the turns of figure and text, so kAreText takes them out
  // first. With kCount they stay as figures. If a figure range has no single block, the list is
  // only partly thinned and the search is given up.
  if (!figures || figures->IsEmpty() || texts.IsEmpty() ||
      (symbols == Symbols::kAreText && !DropInlineGraphicsRanges(region, *figures))) {
    return {};
  }
  for (const CJXQDFLR_FloatRange& text : texts) {
    // A text that meets or touches a figure would merge with it below, and the range could then no
    // longer be told to be one or the other.
    if (RangeListAnyOverlaps(*figures, text, Touching::Counts)) return {};
  }
  Ranges columns = *figures;
  columns.AddAll(texts);
  // Only gaps between a figure and a text stay. Figure, text, text, figure, text becomes four
  // ranges as the two texts join, and pairing makes two columns of them.
  columns = KeepGaps(std::move(columns), [&](const RangeGap& gap) {
    return !(figures->ContainsRange(gap.before) && figures->ContainsRange(gap.after)) &&
           !(texts.ContainsRange(gap.before) && texts.ContainsRange(gap.after));
  });
  // An odd count leaves a figure or a text without its partner. An empty list counts as even and
  // stays empty.
  return columns.Count() % 2 == 0 ? Paired(std::move(columns)) : Ranges();
}

}  // namespace

// ---- The finders

//   # logo    News             # logo    Sports
//   ---------------            ---------------
std::vector<CellGrid> FindFiguresUnderRules(const ColumnContext& region) {
  const Ranges figures = FigureRows(region);
  if (figures.IsEmpty()) return {};
  Ranges rows = LinesBetweenRules(region);
  const int count = rows.Count();
  if (count == 0) return {};
  // A figure beside a text joins its row, while a rule between two rows becomes a range of its
  // own.
  rows.AddAll(figures);
  // Rows and rules should come to about twice the rows. For three rows 5, 6 or 7 ranges pass,
  // depending on whether a rule stands above the first and below the last.
  if (std::abs(rows.Count() - 2 * count) > 1 || !PairRulesWithRows(region, rows, count)) return {};
  const Ranges columns = ContentColumns(region);
  return columns.Count() >= 2 ? GridOf(rows, columns) : std::vector<CellGrid>();
}

//   [picture]   [picture]   [picture]
//     Anna        Ben         Carla
//
//   [picture]   [picture]   [picture]
//     Dora        Emil        Fay
std::vector<CellGrid> FindCaptionedFigures(const ColumnContext& region) {
  Ranges figures = FigureRows(region);
  if (figures.IsEmpty()) return {};
  // Symbols inside a line are not pictures with captions and would spoil the comparison of counts
  // below.
  DropRangesInsideOneLine(region, figures);
  // Gaps between a figure and a text stay.
  Ranges rows = KeepGaps(region.text_extents.y, [&](const RangeGap& gap) {
    return figures.ContainsRange(gap.before) != figures.ContainsRange(gap.after) ||
           IsTextLargeGapRelation(region, gap.range);
  });
  if (rows.IsEmpty()) return {};
  rows.AddAll(figures);
  if (rows.Count() % 2 != 0) return {};
  rows = Paired(std::move(rows));
  // Two rows of pictures with captions give four ranges and, paired, two, as many as there are
  // figures. Any other number means that some pair lacks a picture or has too many.
  if (rows.Count() < 2 || rows.Count() != figures.Count()) return {};
  return GridOf(rows, BuildOverlappingBlockProfile(region, region.box.Vertical(), Axis::Y));
}

//   [picture]  Oak, which grows    [picture]  Ash, which
//              in most forests                likes rivers
std::vector<CellGrid> FindFiguresInCells(const ColumnContext& region) {
  const Ranges figures = FigureRows(region);
  if (figures.IsEmpty()) return {};
  Ranges rows = region.text_extents.y;
  // More lines than figures suggests texts of several lines, so only the large gaps are kept then.
  // Otherwise each gap between lines stays.
  if (figures.Count() < rows.Count()) rows = LinesWithLargeGaps(region);
  if (rows.IsEmpty()) return {};
  rows.AddAll(figures);
  // A row that has no figure of its own goes with the one before.
  for (int i = 0; i < rows.Count() && rows.Count() > std::max(figures.Count(), 1);) {
    if (i < figures.Count() && RangesOverlap(rows.At(i), figures.At(i))) {
      ++i;
    } else {
      rows.MergeWithNext(std::max(i - 1, 0));
    }
  }
  if (!AreGapsInLine(rows, figures)) return {};
  const Ranges columns = FigureTextColumns(region, Symbols::kAreText);
  // One column of a figure with its text is enough here, unlike in FindFiguresWithTitles.
  return columns.IsEmpty() ? std::vector<CellGrid>() : GridOf(rows, columns);
}

std::vector<CellGrid> FindFiguresWithTitles(const ColumnContext& region) {
  Ranges rows = KeepGaps(region.text_extents.y,
                         [&](const RangeGap& gap) { return IsTextFontSizeDiffRelation(region, gap.range); });
  // The kept gaps are those where the type size changes, so titles and texts must come by turns
  // and in an even number to be paired.
  if (rows.IsEmpty() || rows.Count() % 2 != 0) return {};
  rows = Paired(std::move(rows));  // a title and what follows it
  const Ranges figures = FigureRows(region);
  if (rows.Count() < 2 || figures.IsEmpty()) return {};
  rows.AddAll(figures);
  if (!AreGapsInLine(rows, figures)) return {};
  const Ranges columns = FigureTextColumns(region, Symbols::kCount);
  return columns.Count() >= 2 ? GridOf(rows, columns) : std::vector<CellGrid>();
}

std::vector<CellGrid> FindFiguresInOneColumn(const ColumnContext& region) {
  const Ranges figures = FigureRows(region);
  if (figures.IsEmpty()) return {};
  Ranges rows = LinesWithLargeGaps(region);
  if (rows.IsEmpty()) return {};
  rows.AddAll(figures);
  if (!AreGapsInLine(rows, figures)) return {};
  const Ranges columns = ContentColumns(region);
  // Exactly one column is asked for; with more, the other finders have their say.
  return columns.Count() == 1 ? GridOf(rows, columns) : std::vector<CellGrid>();
}

//   Name           Born
//   Anna Berg      1990
//
//   Street         Town
//   Elm Road 2     Oxford
std::vector<CellGrid> FindLabelsWithDetails(const ColumnContext& region) {
  // In the drawing only the middle one of three gaps is wide, so each label line joins its detail
  // line and two rows are left.
  const Ranges rows = KeepGaps(region.text_extents.y,
                               [&](const RangeGap& gap) { return IsLargeGapRelation(region, gap.range); });
  if (rows.IsEmpty()) return {};
  const Ranges columns = ContentColumns(region);
  return columns.Count() >= 2 ? GridOf(rows, columns) : std::vector<CellGrid>();
}

std::vector<CellGrid> FindTextsWithMarks(const ColumnContext& region) {
  const Ranges figures = FigureRows(region);
  if (figures.IsEmpty()) return {};
  Ranges rows = LinesWithLargeGaps(region);
  if (rows.IsEmpty()) return {};
  const int count = rows.Count();
  rows.AddAll(figures);
  // Marks must not change the number of rows: one that stands apart would raise it, and one that
  // reaches across a gap would lower it.
  if (rows.Count() != count) return {};
  const Ranges columns = ContentColumns(region, /*by_phrases=*/true);
  return columns.Count() >= 2 ? GridOf(rows, columns) : std::vector<CellGrid>();
}

//   [picture]   [picture]   [picture]
//   [picture]   [picture]   [picture]     Several such grids may stand below each other.
std::vector<CellGrid> FindWrappedFigures(const ColumnContext& region) {
  const float unit = GetContextMinUnit(region);
  const float tolerance = std::max(0.65f * unit, 5.0f);
  const Ranges& bands = GapContextRangesForAxis(region, Axis::Y);
  const Ranges figures = FigureRows(region);

  // What the two figures beside a gap have in common, if they are built alike.
  const auto columns_at = [&](const RangeGap& gap) -> Ranges {
    const float above = gap.before.Length(), below = gap.after.Length();
    // With a unit of 10, both figures must be at least 12 high and may differ by 6.5, so heights
    // of 80 and 86 pass and 80 and 87 do not.
    if (bands.FindContainingGap(gap.range) < 0 || 1.2f * unit > std::min(above, below) ||
        std::fabs(above - below) > tolerance) {
      return {};
    }
    const ColumnBlock* upper = FindSingleBlockOverlapping(region, gap.before, Axis::Y);
    const ColumnBlock* lower = FindSingleBlockOverlapping(region, gap.after, Axis::Y);
    if (!upper || !lower) return {};
    const Ranges upper_parts = GraphicsAndRulesOf(*upper), lower_parts = GraphicsAndRulesOf(*lower);
    // The parts must match in number and place and also cover the whole block up to half a unit,
    // so a row with other content beside its figures is refused.
    if (upper_parts.Count() < 2 ||
        !RangeListsCorrespond(upper_parts, lower_parts, Counts::kMustBeEqual, 0.85f, Unmatched::kRefused) ||
        !RangeListCoversAll(upper_parts, upper->profile, 0.5f * unit) ||
        !RangeListCoversAll(lower_parts, lower->profile, 0.5f * unit)) {
      return {};
    }
    return UniteRangeLists(upper_parts, lower_parts);
  };

  std::vector<CellGrid> grids;
  const Gaps gaps(figures);
  // Both loops move the same index. The inner one takes a run of gaps that fit, and the gap that
  // ends the run is skipped by the outer one. If gaps 0, 1 and 3 fit but 2 does not, the result is
  // a grid of three rows and one of two.
  for (int i = 0; i < gaps.Count(); ++i) {
    std::vector<CJXQDFLR_FloatRange> rows, columns;
    CJXQDFLR_FloatRange down, across;
    for (; i < gaps.Count(); ++i) {
      const RangeGap gap = gaps.At(i);
      const Ranges parts = columns_at(gap);
      if (parts.Count() < 2) break;
      RangeListNarrowOrAppend(rows, gap.range);
      // Gutters of later rows narrow those found before, so that a separator stays clear of the
      // figures in the whole run.
      for (const RangeGap& gutter : Gaps(parts)) RangeListNarrowOrAppend(columns, gutter.range);
      across.Union(parts.Extent());
      down.Union(gap.before.United(gap.after));
    }
    if (rows.empty() || columns.empty()) continue;
    AddSides(rows, down);
    AddSides(columns, across);
    // Two separators are no more than the two sides, which would leave a single row or column.
    if (rows.size() <= 2 || columns.size() <= 2) continue;
    SortSeparators(columns, /*forward=*/true);
    SortSeparators(rows, /*forward=*/false);
    for (CellGrid& grid : MakeGrid(std::move(rows), std::move(columns))) grids.push_back(std::move(grid));
  }
  return grids;
}

}  // namespace layout::ColumnSplit
