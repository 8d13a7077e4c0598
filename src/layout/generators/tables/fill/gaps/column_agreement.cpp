/*
 * Judges whether the rows of a table, given as lists of the ranges they cover, share one division
 * into columns. The five tests stand side by side, share no state and leave their input unchanged.
 * They lean on two questions: whether uniting lists keeps the number of ranges, and whether
 * IsDivisionCompatible holds, often asked in both directions. The order of `rows` matters, since
 * the first row is set apart from the rest, and two tests also hold the last one against it.
 */
#include "layout/generators/tables/fill/gaps/column_agreement.h"

#include "base/numbers.h"
#include "layout/basics/range_algebra.h"
#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/row_pairs.h"

namespace layout {
namespace {

// Rounds up, so a share of 0.33 is 3 of 9 rows but 4 of 10.
int ShareOf(float share, size_t count) { return base::CeilToInt(share * static_cast<float>(count)); }

// Works on a copy, so the rows of the caller keep their ranges.
CJXQDFLR_RangeList Together(CJXQDFLR_RangeList list, const CJXQDFLR_RangeList& other) {
  list.AddAll(other);
  return list;
}

// For 30 to 60 this gives 40 to 50.
CJXQDFLR_FloatRange MiddleThird(const CJXQDFLR_FloatRange& range) {
  return {(2 * range.lo + range.hi) / 3, (2 * range.hi + range.lo) / 3};
}

// A piece that is less than half a character wide belongs to the wider one right behind it.
void JoinSlivers(CJXQDFLR_RangeList& row, float size) {
  const float half = 0.5f * size;
  for (int i = 0; i < row.GapCount();) {
    // With a size of 10, the pieces 0 to 3 and 6 to 20 become 0 to 20. A sliver after the last
    // wide piece stays, as only the piece behind it could take it in.
    if (row.GapAt(i).Length() <= half && row.At(i).Length() < half && row.At(i + 1).Length() > half) {
      row.MergeWithNext(i);
    } else {
      ++i;
    }
  }
}

// How far a row reaches into the table, from the side that it leaves free.
class Reach {
 public:
  explicit Reach(const CJXQDFLR_FloatRange& whole) : whole_(whole) {}
  float operator()(const CJXQDFLR_RangeList& row) const {
    const CJXQDFLR_FloatRange extent = row.Extent();
    // In a table from 0 to 100, a row from 30 to 90 reaches 70: the smaller of 70 from the right
    // edge and 90 from the left.
    return std::min(whole_.hi - extent.lo, extent.hi - whole_.lo);
  }

 private:
  const CJXQDFLR_FloatRange whole_;
};

}  // namespace

bool RowsFollowFirstRowDivision(const CJXQDFLR_RangeList& whole, RangeLists rows,
                                const std::vector<bool>& is_complete) {
  constexpr float kNearlyAll = 0.9f, kThird = 0.33f, kTwoThirds = 0.66f;
  if (whole.IsEmpty() || rows.empty()) return false;
  const CJXQDFLR_RangeList& first = rows.front();
  const int count = first.Count();
  // The first row can only be the model if it has at least half as many pieces as the whole table
  // and, below, nine tenths of its width.
  if (count < 2 || 2 * count < whole.Count()) return false;
  const float width = first.Extent().Length();
  if (width < kNearlyAll * whole.Extent().Length()) return false;

  CJXQDFLR_RangeList bridged;
  CopyRangesBridgingGaps(first, 2 * first.GapAt(0).Length() + first.At(0).Length(), bridged);
  // A first row that falls into few wide groups is no model. Six pieces that leave two or three
  // gaps after bridging are turned down; with fewer than four pieces this cannot happen.
  if (bridged.GapCount() >= 2 && bridged.GapCount() <= count / 2) return false;

  int in_a_row = 0;
  for (const CJXQDFLR_RangeList& row : rows.subspan(1)) {
    if (in_a_row == 2) return true;
    // An empty row neither adds to the run nor ends it, and must not reach the division by Count()
    // below.
    if (row.IsEmpty()) continue;
    const float extent = row.Extent().Length();
    // Alike means at most one piece more or less, no new piece or bridge when laid over the first
    // row, and little extra width. With a first row of 100, four pieces may span 130, as 130 is
    // below 32.5 + 100, but not 140.
    const bool is_like_first = std::abs(count - row.Count()) <= 1 &&
                               !(extent > extent / static_cast<float>(row.Count()) + width) &&
                               Together(first, row).Count() == count;
    in_a_row = is_like_first ? in_a_row + 1 : 0;
  }

  const auto needed = static_cast<size_t>(ShareOf(kThird, rows.size()));
  const auto complete = static_cast<size_t>(std::ranges::count(is_complete, true));
  // Short tables need more proof. Of 9 rows, either all flags are set or at least 7, one more than
  // 0.66 of them rounded up; with 5 rows or fewer only all will do.
  if (needed <= 3 && complete != is_complete.size() &&
      !(rows.size() > 5 && complete > static_cast<size_t>(ShareOf(kTwoThirds, rows.size())))) {
    return false;
  }
  // The size is compared first, so that the iterator stays within the flags.
  return needed <= is_complete.size() &&
         std::all_of(is_complete.begin(), is_complete.begin() + needed, std::identity{});
}

bool RowsMatchFirstAndLastRowColumns(const CJXQDFLR_RangeList& whole, RangeLists rows) {
  if (rows.size() <= 2) return false;
  const CJXQDFLR_RangeList &first = rows.front(), &last = rows.back();
  if (first.Count() >= whole.Count() || last.Count() != first.Count() || !IsDivisionCompatible(first, last))
    return false;
  const CJXQDFLR_RangeList both = Together(first, last);
  // Laid over each other, the two rows must keep their number of pieces: a gap of one that is
  // filled by the other would lower it.
  if (both.Count() != first.Count() || !IsDivisionCompatible(both, first) ||
      !IsDivisionCompatible(both, last)) {
    return false;
  }
  return std::ranges::all_of(first, [&](const CJXQDFLR_FloatRange& column) {
    // Each later row needs a piece whose middle third meets that of the column, so an empty row
    // fails the test.
    return std::ranges::all_of(rows.subspan(1), [&](const CJXQDFLR_RangeList& row) {
      return std::ranges::any_of(row, [&](const CJXQDFLR_FloatRange& piece) {
        return MiddleThird(piece).Intersects(MiddleThird(column));
      });
    });
  });
}

bool InnerRowsUnionMatchesDivision(const CJXQDFLR_RangeList& whole, RangeLists rows) {
  // Meant for a first row with fewer pieces than the table; the other rows together must then
  // yield the full division.
  if (rows.size() <= 2 || rows.front().Count() >= whole.Count()) return false;
  const CJXQDFLR_RangeList others = UnionOf(rows.subspan(1));
  return others.Count() == whole.Count() && IsDivisionCompatible(whole, others) &&
         IsDivisionCompatible(others, whole);
}

bool RowsShareDivisionAfterMerge(RangeLists rows, const std::vector<bool>& is_complete, float size) {
  if (rows.size() < 3 || rows.front().Count() < 2) return false;
  const size_t half = rows.size() / 2;
  // The later half settles it alone if it has more than three rows and all are complete, which
  // takes at least 7 rows: half is 3, and rows 3 to 6 are checked.
  if (rows.size() - half > 3 && is_complete.size() >= rows.size() &&
      std::all_of(is_complete.begin() + half, is_complete.begin() + rows.size(), std::identity{})) {
    return true;
  }
  std::vector<CJXQDFLR_RangeList> others(rows.begin() + 1, rows.end());
  for (CJXQDFLR_RangeList& row : others) JoinSlivers(row, size);
  const auto undivided = static_cast<size_t>(
      std::ranges::count_if(others, [](const CJXQDFLR_RangeList& row) { return row.Count() == 1; }));
  // Of 7 rows, three undivided ones among the last six are too many.
  if (undivided >= 1 && undivided >= half) return false;
  return AllPairsPass(others.size(), [&](size_t i, size_t k) {
    return others[i].Count() == others[k].Count() && IsDivisionCompatible(others[i], others[k]) &&
           IsDivisionCompatible(others[k], others[i]);
  });
}

bool AreRowListsColumnConsistent(const CJXQDFLR_RangeList& whole, RangeLists rows,
                                 std::span<const int> counts) {
  constexpr float kAlike = 0.67f, kMost = 0.66f, kMostOfTable = 0.8f, kSame = 0.05f;
  if (rows.size() <= 2 || counts.empty() || whole.IsEmpty()) return false;
  const int columns = whole.Count(), first_count = counts.front();
  // Either the first row has every column, or all rows have the same count.
  const bool has_counts =
      first_count == columns || std::ranges::all_of(counts, [&](int count) { return count == first_count; });
  if (columns < 4 && rows.size() < counts.size()) return false;
  if (columns <= 4) {
    const auto widths = std::ranges::minmax(whole.Stored(), {}, &CJXQDFLR_FloatRange::Length);
    // With few columns these must also be of similar width: 30 beside 40 passes, as 0.67 of 40 is
    // 26.8, but 25 does not.
    if (!has_counts || widths.min.Length() < kAlike * widths.max.Length()) return false;
  }
  if (first_count <= 1) return false;

  const CJXQDFLR_RangeList &first = rows.front(), &last = rows.back();
  const CJXQDFLR_FloatRange table = whole.Extent(), top = first.Extent();
  const float width = table.Length();
  // A centred first row that leaves much free at the right looks like a title. With a width of 100
  // and a count of 4, more than 12.5 is too much.
  if (Middle(table, 0.2f).ContainsValue(top.Center()) &&
      table.hi - top.hi > 0.5f * width / static_cast<float>(first_count)) {
    return false;
  }
  if (counts.size() < 3) return false;

  const Reach reach(table);
  const float first_reach = reach(first);
  // For a count of 6 this is 4, so a row with 5 still passes if its reach is within a twentieth of
  // that of the first row.
  const int most = base::CeilToInt(kMost * static_cast<float>(first_count));
  const auto is_like_first = [&](const CJXQDFLR_RangeList& row, int count) {
    return IsDivisionCompatible(first, row) &&
           (count == first_count ||
            (std::fabs(first_reach - reach(row)) < kSame * first_reach && count > most));
  };
  // If the last row differs, the first must reach over 0.8 of the table, and either the second row
  // is like it or enough rows are well filled: at least three, and at least half of all.
  if (!is_like_first(last, counts.back())) {
    if (first_reach < kMostOfTable * width) return false;
    if (!is_like_first(rows[1], counts[1])) {
      const float half = 0.5f * whole.TotalLength();
      const auto full = std::ranges::count_if(
          rows.subspan(1), [half](const CJXQDFLR_RangeList& row) { return row.TotalLength() > half; });
      if (full < 3 || full < ShareOf(0.5f, rows.size())) return false;
    }
  }

  const auto is_explained = [](const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b) {
    if (IsDivisionCompatible(a, b)) return true;
    const CJXQDFLR_RangeList both = Together(a, b);
    return IsDivisionCompatible(both, a) || IsDivisionCompatible(both, b);
  };
  // Each pair must fit directly or through its union, in both directions, so one row that fits no
  // other fails the table.
  return AllPairsPass(rows.size(), [&](size_t i, size_t k) {
    return is_explained(rows[i], rows[k]) && is_explained(rows[k], rows[i]);
  });
}

}  // namespace layout
