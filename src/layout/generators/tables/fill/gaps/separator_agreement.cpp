/*
 * Tests whether the gaps of single rows bear out the columns found for a whole table, and judges
 * how a first row and a first column fit the rest. The main check turns the gaps of the united
 * rows into separators, counts the rows that show each one alone, confirms the credible ones and
 * only then closes row gaps without support. Counting must come before confirming, which reads the
 * counts and the rivals. The other checks depend neither on this one nor on each other.
 */
#include "layout/generators/tables/fill/gaps/separator_agreement.h"

#include "base/numbers.h"
#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/row_pairs.h"

namespace layout {
namespace {

// A gap between two columns, and the rows that have it.
struct Separator {
  float centre, width;
  int rows = 0, first_row = -1, last_row = -1;  // in whose gap it is the only one
  CJXQDFLR_IntRange rivals = {};                // with which it shares a gap elsewhere, itself included
  bool is_strong = false, is_confirmed = false;
};

std::vector<Separator> FindSeparators(const CJXQDFLR_RangeList& columns, float size) {
  std::vector<Separator> separators;
  for (const RangeGap& gap : Gaps(columns)) {
    if (gap.Width() > 0.5f * size) separators.push_back({gap.range.Center(), gap.Width()});
  }
  return separators;
}

void CountRows(std::vector<Separator>& separators, const std::vector<CJXQDFLR_RangeList>& rows) {
  for (int row = 0; row < std::ssize(rows); ++row) {
    for (const RangeGap& gap : Gaps(rows[row])) {
      CJXQDFLR_IntRange inside;
      for (int i = 0; i < std::ssize(separators); ++i) {
        // Take centres 30, 50 and 80 and a row gap of 20-60: separators 0 and 1 become rivals and
        // neither gains a row, as the gap does not tell which of them it shows.
        if (gap.range.ContainsValue(separators[i].centre)) inside.AddIndex(i);
      }
      if (inside.IsNull()) continue;
      if (inside.Length() > 1) {
        for (int i = inside.begin; i < inside.end; ++i) separators[i].rivals.Union(inside);
        continue;
      }
      Separator& only = separators[inside.begin];
      if (only.rows++ == 0) only.first_row = row;
      only.last_row = row;
    }
  }
}

void ConfirmSeparators(std::vector<Separator>& separators, size_t row_count, float size) {
  const float nearly_all = 0.9f * static_cast<float>(row_count);
  const auto is_widest_rival = [&](int index) {
    int widest = -1;
    float width = 0;
    for (int i = separators[index].rivals.begin; i < separators[index].rivals.end; ++i) {
      // Those confirmed earlier are passed over, so the result depends on the order of the loop
      // below. Of equally wide ones the first wins.
      if (separators[i].is_confirmed || !(separators[i].width > width)) continue;
      widest = i;
      width = separators[i].width;
    }
    return widest == index;
  };
  for (int i = 0; i < std::ssize(separators); ++i) {
    Separator& separator = separators[i];
    const auto rows = static_cast<size_t>(separator.rows);
    // Without a row both ends are -1, so the distance is 0 and its cast to size_t below cannot
    // wrap.
    const int distance = separator.last_row - separator.first_row;
    separator.is_strong = static_cast<float>(rows) > nearly_all;
    // For 20 rows, more than 18 make it strong. Two rows confirm it if they are the first and the
    // last (19 > 18), seven if they lie more than 10 apart. One without rivals is confirmed as
    // well, even when no row was counted for it.
    separator.is_confirmed = separator.is_strong ||
                             (rows >= 2 && static_cast<float>(distance) > nearly_all) ||
                             (3 * rows > row_count && 2 * static_cast<size_t>(distance) > row_count) ||
                             separator.rivals.IsNull() ||
                             (separator.first_row == 0 && separator.width > 2 * size) || is_widest_rival(i);
  }
}

template <class Test>
std::vector<float> CentresWhere(const std::vector<Separator>& separators, Test test) {
  std::vector<float> centres;
  for (const Separator& separator : separators) {
    if (separator.is_confirmed && test(separator)) centres.push_back(separator.centre);
  }
  return centres;
}

auto CountIn(const CJXQDFLR_FloatRange& gap, const std::vector<float>& centres) {
  return std::ranges::count_if(centres, [&](float centre) { return gap.ContainsValue(centre); });
}

void CloseUnexplainedGaps(CJXQDFLR_RangeList& row, const std::vector<float>& centres, float size) {
  for (int i = 0; i < row.GapCount();) {
    const CJXQDFLR_FloatRange gap = row.GapAt(i);
    // With a size of 10, a gap of 4 closes, one of 15 closes unless it holds a confirmed centre,
    // and one of 25 stays.
    if (gap.Length() < 0.5f * size || (gap.Length() < 2 * size && CountIn(gap, centres) == 0)) {
      row.MergeWithNext(i);
    } else {
      ++i;
    }
  }
}

// Lets a piece that oversteps a column's edge by a hair still count as inside it.
CJXQDFLR_FloatRange ShrunkABit(const CJXQDFLR_FloatRange& range) { return range.Deflate(0.1f, 0.1f); }

}  // namespace

bool ReconcileRowGapsWithSeparators(const CJXQDFLR_RangeList& columns, std::vector<CJXQDFLR_RangeList>& rows,
                                    float size) {
  constexpr size_t kMany = 6;
  if (rows.empty()) return true;
  std::vector<Separator> separators = FindSeparators(columns, size);
  CountRows(separators, rows);
  ConfirmSeparators(separators, rows.size(), size);

  const std::vector<float> confirmed = CentresWhere(separators, [](const Separator&) { return true; });
  const std::vector<float> strong = CentresWhere(separators, [](const Separator& s) { return s.is_strong; });
  const std::vector<float> wide =
      CentresWhere(separators, [size](const Separator& s) { return s.width > size; });
  // Takes the last centre minus the first, so it needs them in rising order. In a table 100 wide,
  // centres 20 and 80 are spread out, as 60 > 50.
  const auto spread_out = [half = 0.5f * columns.Extent().Length()](const std::vector<float>& centres) {
    return centres.size() >= 2 && centres.back() - centres.front() > half;
  };
  // The returns from here to the end of the first-row test accept the columns before a row is
  // changed, so the caller keeps its rows with their gaps open.
  if (strong.size() == 1 && separators.size() == 1 && separators.front().width > size) return true;
  if (spread_out(strong) || wide.size() >= kMany || spread_out(wide)) return true;
  if (rows.size() > 2) {
    const Gaps gaps(rows.front());
    // A first row with no gap as wide as the size passes too.
    if (std::ranges::all_of(gaps, [&](const RangeGap& gap) {
          return gap.Width() < size || CountIn(gap.range, confirmed) == 1;
        })) {
      return true;
    }
  }

  for (CJXQDFLR_RangeList& row : rows) CloseUnexplainedGaps(row, confirmed, size);
  if (std::ranges::all_of(rows, [&](const auto& row) { return row.GapCount() == std::ssize(confirmed); }))
    return true;
  if (rows.size() > 3 && rows.front().Count() == 2 && rows.back().Count() == 2 &&
      std::ranges::all_of(rows, [](const auto& row) { return row.Count() <= 2; })) {
    return true;
  }
  // Two rows clash only when each is misaligned against the other; one direction that fits is
  // enough.
  return AllPairsPass(rows.size(), [&](size_t i, size_t k) {
    return !AreRangeListsMisaligned(rows[i], rows[k], size) ||
           !AreRangeListsMisaligned(rows[k], rows[i], size);
  });
}

bool IsFirstListSparse(std::span<const CJXQDFLR_RangeList> lists, float size) {
  constexpr float kDense = 0.4f;  // pieces for each character of the width
  if (lists.size() < 2 || lists.front().IsEmpty()) return false;
  float widest = 0;
  for (const CJXQDFLR_RangeList& list : lists) {
    if (!list.IsEmpty()) widest = std::max(widest, list.Extent().Length());
  }
  // A widest list of 210 and a size of 10 allow 9 pieces (8.4 rounded up). The size must not be
  // zero.
  return lists.front().Count() <= base::CeilToInt(widest * kDense / size);
}

bool HasDominantContentInWidestColumn(const CJXQDFLR_RangeList& content, const CJXQDFLR_RangeList& others,
                                      const CJXQDFLR_RangeList& columns, float size) {
  constexpr int kManyColumns = 5;
  if (content.IsEmpty()) return false;
  if (columns.IsEmpty() || columns.Count() >= kManyColumns) return true;
  const int index = columns.ExtremeLengthIndex(Extreme::kLargest);
  const CJXQDFLR_FloatRange column = columns.At(std::max(index, 0));
  if (2 * size > column.Length()) return true;

  CJXQDFLR_RangeList others_inside;
  for (const CJXQDFLR_FloatRange& piece : others) {
    if (column.Contains(ShrunkABit(piece))) others_inside.InsertRange(piece);
  }
  if (others_inside.Count() < 3) return true;

  // Pieces that begin after the previous column count too, so content that hangs out to the left
  // of the widest column is not lost.
  const float start = index > 0 ? columns.At(index - 1).hi : content.LeadingEdgeAt(0);
  CJXQDFLR_RangeList inside;
  for (const CJXQDFLR_FloatRange& piece : content) {
    const CJXQDFLR_FloatRange shrunk = ShrunkABit(piece);
    if (column.Contains(shrunk)) {
      inside.InsertRange(shrunk);
    } else if (column.hi > piece.hi && (start < piece.lo || FloatNearlyEqual(piece.lo, start))) {
      inside.InsertRange(piece);
    }
  }
  return inside.TotalLength() >= 2 * others_inside.TotalLength();
}

bool CheckFirstColumnPlacement(const CJXQDFLR_RangeList& header, std::span<const CJXQDFLR_RangeList> rows,
                               const CJXQDFLR_RangeList& body, const CJXQDFLR_RangeList& columns,
                               float size) {
  if (header.IsEmpty() || body.IsEmpty() || columns.IsEmpty()) return false;
  const CJXQDFLR_FloatRange whole = header.Extent(), column = columns.Front();
  // For a header 0-100, a column 60-98 and a size of 10, the column reaches the end (2 < 10) but
  // also fits before itself (38 <= 60), which makes up for it.
  const bool reaches_end = whole.hi - column.hi < size, fits_before = column.Length() <= column.lo - whole.lo;
  const bool is_centred = std::fabs(column.Center() - whole.Center()) < 0.5f * size;
  if (!is_centred) return !(column.Length() > 0.5f * header.TotalLength()) && (!reaches_end || fits_before);
  return !(body.Extent().Length() > 0.67f * whole.Length()) && rows.size() != 1 &&
         (!reaches_end || fits_before);
}

}  // namespace layout
