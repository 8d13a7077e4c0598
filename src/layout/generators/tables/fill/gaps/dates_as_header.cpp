/*
 * Derives columns from the titles above a line of dates. The upper lines give the columns and
 * their gaps; each gap is narrowed to a part that the dates leave free, and these parts become the
 * separators. Then the dates are added to the columns, and gaps that no separator meets are
 * closed. A line that is not all dates, or fewer than two dates or columns, gives no result.
 */
#include "layout/generators/tables/fill/gaps/dates_as_header.h"

#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// The part of a gap that the dates leave free; of several before a date, the one nearest to the middle.
CJXQDFLR_FloatRange LeadAroundDates(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_RangeList& dates) {
  CJXQDFLR_RangeList free;
  float start = gap.lo;
  for (const CJXQDFLR_FloatRange& date : dates) {
    if (!date.Intersection(gap).HasLength()) continue;
    if (start < date.lo) free.InsertRange({start, date.lo});
    start = date.hi;
    if (start >= gap.hi) break;
  }
  if (free.Count() <= 1) return free.IsEmpty() ? gap : free.Front();
  CJXQDFLR_FloatRange nearest;
  float distance = gap.Length();
  for (const CJXQDFLR_FloatRange& piece : free) {
    // Compares sums of both ends, which doubles the distance between the middles. For a gap from 0
    // to 100 with dates at 20 to 30 and 60 to 70, the free pieces score 80 and 10, and 30 to 60
    // wins.
    const float from_middle = std::fabs((gap.lo + gap.hi) - (piece.lo + piece.hi));
    if (from_middle >= distance) continue;
    distance = from_middle;
    nearest = piece;
  }
  return nearest;
}

}  // namespace

std::optional<CJXQDFLR_RangeList> BuildColumnsFromDateRow(std::span<const TableGridBand> rows, float size) {
  if (rows.size() != 2 && rows.size() != 3) return std::nullopt;
  const TableGridBand& last = rows.back();
  const CJXQDFLR_RangeList dates = WithoutGapsBelow(last.cross_extents, 2 * size);
  const bool are_dates = std::ranges::all_of(dates, [&](const CJXQDFLR_FloatRange& date) {
    const auto text = CollectBandTextInRange(last, date);
    return text && IsYearMonthDayText(*text);
  });
  CJXQDFLR_RangeList columns = WithoutGapsBelow(UniteExtents(rows.first(rows.size() - 1)), 2 * size);
  if (dates.Count() < 2 || !are_dates || columns.Count() < 2) return std::nullopt;

  CJXQDFLR_RangeList separators;
  for (const RangeGap& gap : Gaps(columns)) separators.InsertRange(LeadAroundDates(gap.range, dates));
  // Separators that ran together would leave some gap without its own.
  if (separators.Count() != columns.GapCount()) return std::nullopt;
  columns.AddAll(dates);
  // The index moves on only past a gap that stays; after a merge the next gap has the same index.
  for (int i = 0; i < columns.GapCount();) {
    const CJXQDFLR_FloatRange gap = columns.GapAt(i);
    if (std::ranges::any_of(separators, [&](const auto& each) { return each.Intersects(gap); })) {
      ++i;
    } else {
      columns.MergeWithNext(i);
    }
  }
  return columns;
}

}  // namespace layout
