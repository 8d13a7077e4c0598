/*
 * Finds the gaps between columns at which the lines of text on both sides show a break or a lone
 * blank. One function picks gaps that are wide or backed by a reference, cuts the region into
 * strips at their centres and compares the heights of the rows in neighbouring strips. The other
 * takes candidates already sorted by column gap and keeps those whose neighbouring blanks are
 * narrow. Both build the rows anew for each strip, since a line of the whole region may run
 * through several strips.
 */
#include "layout/generators/tables/fill/gaps/breaking_gaps.h"

#include "layout/basics/range_queries.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/measure/char_size.h"
#include "layout/generators/tables/fill/measure/element_lines.h"

namespace layout {
namespace {

std::vector<TableGridBand> RowsBetween(const GapRegion& region, float left, float right) {
  return BuildRowBandsInRect(region.rows, {left, right, region.box.bottom, region.box.top}, region.size);
}

// Text adds the extents that the probe collects, other elements their whole box if it belongs to
// the region. Rows that miss the region in height or width are passed over first.
CJXQDFLR_RangeList RowsCoveredIn(const GapRegion& region) {
  const TextMetricsProbe probe(region.size);
  CJXQDFLR_RangeList covered;
  for (const TableGridBand& row : region.rows) {
    if (!row.extent.Intersects(region.box.Vertical()) ||
        !row.cross_extents.Extent().Intersects(region.box.Horizontal())) {
      continue;
    }
    for (const CJXQDFLR_ContentElement* const element : row.elements) {
      if (const CJXQDFLR_TextElement* const text = AsTextElement(element)) {
        probe.CollectExtents(*text, region.box, Axis::Y, covered);
      } else if (const CJXQDFLR_Rect box = BoxOf(*element); BelongsTo(region.box, box)) {
        covered.InsertRange(box.Vertical());
      }
    }
  }
  return covered;
}

// Picks the gaps that part columns. Those from half a character up only need a wide one in the reference;
// below that, the lines must begin or end at the gap.
class ColumnGapChoice {
 public:
  ColumnGapChoice(const GapRegion& region, const CJXQDFLR_RangeList& reference)
      : region_(region), reference_(reference), size_(region.character) {}

  // The less the width says by itself, the more proof is asked for. With a character of 10 and a
  // padded width that does not pass at once, a gap of 7 needs a reference gap of at least 10 that
  // shares 5 with it, while a gap of 4 needs a confirming gap with text lined up at its edges. The
  // answer depends on what was added before, through IsTaken, so each gap must be added before the
  // next is asked about.
  bool IsColumnGap(const RangeGap& gap) const {
    if (gap.Padded(size_) > size_) return true;
    if (gap.Width() > 0.5f * size_) return GoesOn(gap);
    return std::ranges::any_of(GapsMeeting(reference_, gap.range), [&](const RangeGap& other) {
      return MayConfirm(other, gap) && !IsTaken(other, gap.Width()) && HasTextAtEdges(other, gap);
    });
  }
  void Add(const RangeGap& gap) { chosen_.InsertRange(gap.range); }
  const CJXQDFLR_RangeList& chosen() const { return chosen_; }

 private:
  bool GoesOn(const RangeGap& gap) const {
    for (const RangeGap& other : GapsMeeting(reference_, gap.range)) {
      // The first reference gap that is wide enough decides; if it is taken, later ones are not
      // tried.
      if (other.Width() >= size_ && other.range.Intersection(gap.range).Length() >= 0.5f * size_)
        return !IsTaken(other, gap.Width());
    }
    return false;
  }

  bool IsTiny(const RangeGap& gap) const { return gap.Width() <= 0.25f * size_; }

  // A tiny gap needs twice the padded width in the reference and must lie within the other gap,
  // give or take a tenth of a character. A larger one may stick out once the other gap is two
  // characters wide.
  bool MayConfirm(const RangeGap& other, const RangeGap& gap) const {
    const float margin = 0.1f * size_;
    const bool may_stick_out = !IsTiny(gap) && other.Width() >= 2 * size_;
    return other.Padded(size_) >= (IsTiny(gap) ? 2 * size_ : size_) &&
           (may_stick_out || other.range.Inflated(margin, margin).Contains(gap.range));
  }

  // A wider gap was chosen at the same place.
  bool IsTaken(const RangeGap& other, float width) const {
    const CJXQDFLR_IntRange near = RangeListIndexRangeOverlapping(chosen_, other.range);
    for (int i = near.begin; i < near.end; ++i) {
      // Strictly wider, so two gaps of equal width may both be chosen under one reference gap.
      if (chosen_.At(i).Length() > width && chosen_.At(i).Intersects(other.range)) return true;
    }
    return false;
  }

  bool HasTextAtEdges(const RangeGap& other, const RangeGap& gap) const {
    const auto is_aligned = [&](const CJXQDFLR_FloatRange& column, TextEnd end) {
      return AreBandsAlignedInColumn(region_.rows, column, size_, end);
    };
    const bool before = is_aligned(gap.before.United(other.before), TextEnd::kEnd);
    // A tiny gap needs text that ends at its left and text that starts at its right; for the
    // others one side is enough. The left side is returned where it settles this, else the right
    // side decides.
    if (before != IsTiny(gap)) return before;
    return is_aligned(gap.after.United(other.after), TextEnd::kStart);
  }

  // Region and reference are not copied, so both must outlive this object.
  const GapRegion& region_;
  const CJXQDFLR_RangeList& reference_;
  const float size_;
  CJXQDFLR_RangeList chosen_;
};

// Compares by index: the two sides agree only if they have as many ranges and each pair still
// meets when cut to its Subrange. Three ranges beside two are a break wherever they lie.
bool RowsBreak(const CJXQDFLR_RangeList& left, const CJXQDFLR_RangeList& right) {
  constexpr float kThird = 0.67f;
  if (left.Count() != right.Count()) return true;
  for (int i = 0; i < left.Count(); ++i) {
    const CJXQDFLR_FloatRange a = left.At(i), b = right.At(i);
    if (!a.Intersects(b) || !a.Subrange(kThird).Intersects(b.Subrange(kThird))) return true;
  }
  return false;
}

CJXQDFLR_RangeList HeightsOf(std::span<const TableGridBand> rows) {
  CJXQDFLR_RangeList heights;
  for (const TableGridBand& row : rows) heights.InsertRange(row.along_extents.Extent());
  return heights;
}

// ---- Gaps that stand alone

bool IsIsolated(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_RangeList& words, float character) {
  // Only the first blank that the gap meets is judged, as the body returns in its first round.
  for (const RangeGap& blank : GapsMeeting(words, gap)) {
    const int i = blank.index;
    // A blank at either end lacks a neighbour to compare with, so it does not count as isolated.
    if (i == 0 || i + 1 == words.GapCount()) return false;
    // With a character of 6, a gap of 8 needs neighbours below 6, but a gap of 4 needs them below
    // 4.
    const float narrow = std::min(gap.Length(), character);
    return blank.before.HasLength() && blank.after.HasLength() && words.GapAt(i - 1).Length() < narrow &&
           words.GapAt(i + 1).Length() < narrow;
  }
  return false;
}

// One entry that is empty or out of place fails the whole set. The index is tested before the
// look-up, since a gap below GapCount() also has a column at gap + 1.
bool LieBesideTheirGaps(const CJXQDFLR_RangeList& columns, const GapCandidates& candidates) {
  return std::ranges::all_of(candidates, [&](const auto& entry) {
    const auto& [gap, ranges] = entry;
    if (ranges.empty() || gap < 0 || gap >= columns.GapCount()) return false;
    const CJXQDFLR_FloatRange both = columns.At(gap).United(columns.At(gap + 1));
    return std::ranges::all_of(ranges,
                               [&](const CJXQDFLR_FloatRange& range) { return both.Contains(range); });
  });
}

}  // namespace

CJXQDFLR_RangeList CollectRowBreakingColumnGaps(const GapRegion& region, const CJXQDFLR_RangeList& columns,
                                                const CJXQDFLR_RangeList& reference) {
  CJXQDFLR_RangeList breaking;
  if (columns.IsEmpty() || reference.IsEmpty()) return breaking;
  const CJXQDFLR_RangeList covered = RowsCoveredIn(region);
  // A single stretch lower than two characters is too little to show rows that break.
  if (covered.Count() == 1 && covered.Front().Length() < 2 * region.character) return breaking;

  ColumnGapChoice choice(region, reference);
  for (const RangeGap& gap : Gaps(columns)) {
    if (choice.IsColumnGap(gap)) choice.Add(gap);
  }
  const CJXQDFLR_RangeList& gaps = choice.chosen();
  std::optional<CJXQDFLR_RangeList> previous;
  for (int i = 0; i <= gaps.Count() && !gaps.IsEmpty(); ++i) {
    // Gaps centred at 30 and 60 in a box from 0 to 100 give the strips 0 to 30, 30 to 60 and 60 to
    // 100, one more than there are gaps.
    const float left = i == 0 ? region.box.left : gaps.At(i - 1).Center(),
                right = i == gaps.Count() ? region.box.right : gaps.At(i).Center();
    const std::vector<TableGridBand> rows = RowsBetween(region, left, right);
    // `previous` is kept over a strip without rows, so the next one is compared across it.
    if (rows.empty()) continue;
    CJXQDFLR_RangeList heights = HeightsOf(rows);
    if (previous) {
      if (heights.IsEmpty()) continue;
      if (RowsBreak(*previous, heights)) breaking.InsertRange(gaps.At(i - 1));
    }
    previous = std::move(heights);
  }
  return breaking;
}

std::optional<CJXQDFLR_RangeList> CollectIsolatedCandidateGaps(const GapRegion& region,
                                                               const CJXQDFLR_RangeList& taken,
                                                               const CJXQDFLR_RangeList& columns,
                                                               const GapCandidates& candidates) {
  // std::nullopt says that the input does not fit, an empty list that no candidate stood alone.
  // Empty candidates must be turned away here, before begin() and rbegin() are read.
  if (taken.IsEmpty() || candidates.empty() || columns.GapCount() < std::ssize(candidates) ||
      !LieBesideTheirGaps(columns, candidates)) {
    return std::nullopt;
  }
  // The middle of a gap, as far as it is taken.
  const auto middle_of = [&](int gap) {
    const CJXQDFLR_FloatRange range = columns.GapAt(gap);
    for (const CJXQDFLR_FloatRange& each : taken) {
      // For a gap from 40 to 60 and a taken range from 50 to 70 this is 55; with nothing taken it
      // would be 50.
      if (each.Intersection(range).HasLength()) return each.Intersection(range).Center();
    }
    return range.Center();
  };
  const int first = candidates.begin()->first, last = candidates.rbegin()->first;
  CJXQDFLR_RangeList isolated;
  for (const auto& [gap, ranges] : candidates) {
    // A lone candidate has no rival to be told from, so it is not reported.
    if (ranges.size() < 2) continue;
    // Cutting at the middles of the neighbouring gaps keeps both columns beside this gap in the
    // strip. `first` is the smallest key, so gap - 1 cannot fall below zero for the others.
    const float left = gap == first ? region.box.left : middle_of(gap - 1),
                right = gap == last || gap + 1 == columns.GapCount() ? region.box.right : middle_of(gap + 1);
    const std::vector<TableGridBand> rows = RowsBetween(region, left, right);
    if (rows.empty()) continue;
    const CJXQDFLR_RangeList words = UniteExtents(rows);
    for (const CJXQDFLR_FloatRange& range : ranges) {
      if (!RangeListAnyOverlaps(taken, range, Touching::DoesNotCount) &&
          range.Length() >= std::max(region.character, region.size) &&
          IsIsolated(range, words, region.character)) {
        isolated.InsertRange(range);
      }
    }
  }
  return isolated;
}

}  // namespace layout
