/*
 * Corrects the columns guessed from the first line of a table with the help of a later line that
 * has more of them. The two searches by a denser line check their input with HaveColumns and
 * choose the line with FindDenserRow, to which each passes its own test of a gap. One then adds
 * pieces beyond the ends of the first line, the other divides pieces within it. `bridged` is
 * changed in place while `raw` and `whole` are read, so `raw[k]` and `bridged[k]` must describe
 * the same line.
 */
#include "layout/generators/tables/fill/gaps/first_column.h"

#include "layout/basics/range_places.h"
#include "layout/basics/range_queries.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"

namespace layout {
namespace {

using List = CJXQDFLR_RangeList;
using Gap = CJXQDFLR_FloatRange;

enum class Beyond : bool { kStart, kEnd };

// Neighbouring gaps hand in the piece between them twice. This relies on the list keeping it once,
// so that two such gaps give three pieces.
void InsertAround(const RangeGap& gap, List& pieces) {
  pieces.InsertRange(gap.before);
  pieces.InsertRange(gap.after);
}

void NarrowGap(List& pieces, int gap, const Gap& narrowed) {
  pieces.SetAt(gap, {pieces.At(gap).lo, narrowed.lo});
  pieces.SetAt(gap + 1, {narrowed.hi, pieces.At(gap + 1).hi});
}

// The pieces of a line around its gaps beyond the first line. Of the chosen line, a gap must reach further
// out before the start, and of the others after the end.
List PiecesBeyond(const List& line, const Gap& first, Beyond side, float margin, bool is_chosen) {
  List pieces;
  for (const RangeGap& gap : Gaps(line)) {
    // With the first line starting at 100 and a margin of 5, a gap at 90..104 counts for the
    // chosen line, as 100 - 90 = 10, but not for another, whose centre 97 gives 3.
    const float distance = side == Beyond::kStart
                               ? first.lo - (is_chosen ? gap.range.lo : gap.range.Center())
                               : (is_chosen ? gap.range.Center() : gap.range.hi) - first.hi;
    if (distance > margin) InsertAround(gap, pieces);
  }
  return pieces;
}

// Narrows pieces of its own and touches the first line in the last step, so a refusal leaves
// `bridged` as it was.
bool ExtendFirstList(std::span<List> bridged, int index, float margin, Beyond side) {
  if (index <= 0 || index >= std::ssize(bridged)) return false;
  List& first = bridged.front();
  const Gap extent = first.Extent();
  List pieces = PiecesBeyond(bridged[index], extent, side, margin, /*is_chosen=*/true);
  if (pieces.GapCount() == 0) return false;
  for (int k = 1; k < std::ssize(bridged); ++k) {
    if (k == index) continue;
    const List others = PiecesBeyond(bridged[k], extent, side, margin, /*is_chosen=*/false);
    if (others.GapCount() == 0) continue;
    if (others.GapCount() != pieces.GapCount()) return false;
    for (int i = 0; i < pieces.GapCount(); ++i) {
      // Read anew for each line, because earlier ones may have narrowed it: 20..40 met by 25..50
      // leaves 25..40 for the next. No common part, or several, ends the attempt.
      const Gap gap = pieces.GapAt(i);
      List shared;
      for (const RangeGap& other : GapsMeeting(others, gap))
        shared.InsertRange(other.range.Intersection(gap));
      if (shared.Count() != 1) return false;
      NarrowGap(pieces, i, shared.Front());
    }
  }
  // The innermost new piece must overlap the outermost old one, or the new columns would not join
  // on to the first line.
  const bool reaches_first = side == Beyond::kStart ? pieces.Back().Intersects(first.Front())
                                                    : pieces.Front().Intersects(first.Back());
  if (reaches_first) first.AddAll(pieces);
  return reaches_first;
}

// ---- Which line has more columns than the first, and the same ones?

int CountMeeting(const List& list, const Gap& range) {
  const CJXQDFLR_IntRange near = RangeListIndexRangeOverlapping(list, range);
  int count = 0;
  for (int i = near.begin; i < near.end; ++i) count += list.At(i).Intersects(range);
  return count;
}

// The line is not broken up much more than its columns are.
bool HasFewPieces(const List& raw, const List& bridged) {
  const float pieces = static_cast<float>(raw.Count()) / static_cast<float>(bridged.Count());
  // Twelve raw pieces in four columns make 3 on average, so a column may hold min(4, 6) = 4. The
  // callers' line has more gaps than the first, so the divisor is not zero.
  const int most = std::min(static_cast<int>(1.5f * pieces), 2 * static_cast<int>(pieces));
  return std::ranges::none_of(bridged, [&](const Gap& column) { return CountMeeting(raw, column) > most; });
}

template <class Explains>
int FindDenserRow(std::span<const List> raw, std::span<const List> bridged, float margin, Explains explains) {
  const List& first = bridged.front();
  const float width = first.Extent().Length();
  for (int k = 1; k < std::ssize(bridged); ++k) {
    const List& line = bridged[k];
    const Gap extent = line.Extent();
    const auto gaps = static_cast<float>(line.GapCount()), pieces = static_cast<float>(line.Count());
    // Besides having more gaps, the line must be long enough: with 3 gaps and 4 pieces, at least
    // 3/4 of the first one's width, so 150 of 200. It must also reach every gap of the first.
    if (line.GapCount() <= first.GapCount() || width * gaps > extent.Length() * pieces ||
        !std::ranges::all_of(Gaps(first),
                             [&](const RangeGap& gap) { return gap.range.Intersects(extent); })) {
      continue;
    }
    const bool is_plain =
        raw[k].Count() == line.Count() && std::ranges::all_of(Gaps(first), [&](const RangeGap& gap) {
          return GapsMeeting(raw[k], gap.range).size() <= 1;
        });
    const auto is_explained = [&](const RangeGap& gap) {
      return std::ranges::any_of(GapsMeeting(first, gap.range),
                                 [&](const RangeGap& other) {
                                   return other.range.Intersection(gap.range).Length() > margin;
                                 }) ||
             explains(gap.range);
    };
    if (is_plain || (HasFewPieces(raw[k], line) && std::ranges::all_of(Gaps(line), is_explained))) return k;
  }
  return -1;
}

// The sizes are compared before front() is read. Two pieces give the first line a gap, without
// which there is nothing to compare.
bool HaveColumns(const List& whole, std::span<const List> raw, std::span<const List> bridged) {
  return !whole.IsEmpty() && !raw.empty() && raw.size() == bridged.size() && bridged.front().Count() >= 2;
}

// ---- Splitting

// Replaces a piece by what a gap in it leaves.
void SplitAt(List& pieces, int index, const Gap& gap) {
  const Gap piece = pieces.At(index);
  pieces.RemoveAt(index);
  pieces.InsertRange({piece.lo, gap.lo});
  pieces.InsertRange({gap.hi, piece.hi});
}

// Where a line runs across a gap of the first one, but leaves a gap at a known separator there.
void SplitBridgingPieces(const List& whole, std::span<const List> raw, std::span<List> bridged) {
  for (const RangeGap& gap : Gaps(bridged.front())) {
    List known;
    for (const RangeGap& separator : GapsMeeting(whole, gap.range)) {
      if (gap.range.Contains(separator.range)) known.InsertRange(separator.range);
    }
    // Starts after the first line, whose gaps are being walked through. For a gap 40..60 there and
    // a separator 45..50, a piece 10..90 with a raw blank at 48..52 becomes 10..48 and 52..90.
    for (size_t k = 1; k < bridged.size() && !known.IsEmpty(); ++k) {
      const int piece = IndexOfRangeHolding(bridged[k], gap.range);
      if (piece < 0) continue;
      Gap widest;
      for (const RangeGap& free : GapsMeeting(raw[k], gap.range)) {
        const bool is_known = gap.range.Contains(free.range) && CountMeeting(known, free.range) > 0;
        if (is_known && free.range.HasLength() && !(free.Width() <= widest.Length())) widest = free.range;
      }
      if (widest.HasLength()) SplitAt(bridged[k], piece, widest);
    }
  }
}

// The gaps that all lines but the first have in common with the chosen one. Nothing when the first line does
// not leave one of them free.
std::optional<List> NarrowByOthers(const List& first_raw, std::span<const List> bridged, int chosen) {
  List columns = bridged[chosen];
  for (int k = 1; k < std::ssize(bridged); ++k) {
    if (k == chosen) continue;
    for (const RangeGap& gap : Gaps(bridged[k])) {
      // When two gaps of one line lie in the same column gap, the first narrows it and the second
      // then shares nothing with it.
      for (const RangeGap& column_gap : GapsMeeting(columns, gap.range)) {
        const Gap shared = column_gap.range.Intersection(gap.range);
        if (!shared.HasLength()) continue;
        if (GapsMeeting(first_raw, shared).empty()) return std::nullopt;
        NarrowGap(columns, column_gap.index, shared);
      }
    }
  }
  return columns;
}

// Of the blanks of the first line in a gap of the others: the widest when it clearly is, else the middle one.
Gap ChooseCut(const List& first_raw, const Gap& gap) {
  constexpr float kClearlyWider = 1.5f;
  List blanks;
  for (const RangeGap& blank : GapsMeeting(first_raw, gap)) {
    const Gap shared = blank.range.Intersection(gap);
    if (shared.HasLength()) blanks.InsertRange(shared);
  }
  if (blanks.IsEmpty()) return {};
  // `middle` is the middle one by position, not by length. Blanks 4, 5 and 6 wide give the 5, as 6
  // is not over 7.5; with a 9 for the 6, the widest wins.
  const Gap widest = blanks.At(blanks.ExtremeLengthIndex(Extreme::kLargest)),
            middle = blanks.At(blanks.Count() / 2);
  return blanks.Count() <= 2 || widest.Length() > kClearlyWider * middle.Length() ? widest : middle;
}

// Where a known separator divides a piece of the first line.
std::optional<Gap> FindSplit(const Gap& piece, const List& columns, const List& first_raw,
                             const List& whole) {
  for (const RangeGap& gap : GapsMeeting(columns, piece)) {
    if (!piece.Contains(gap.range)) continue;
    // The first column gap with a blank of the first line decides. When that cut meets no
    // separator, the piece stays whole and later gaps are not tried.
    const Gap cut = ChooseCut(first_raw, gap.range);
    if (cut.IsEmpty()) continue;
    if (!cut.HasLength() || !piece.Contains(cut)) return std::nullopt;
    for (const RangeGap& separator : GapsMeeting(whole, cut)) {
      const Gap shared = separator.range.Intersection(cut);
      if (!shared.HasLength()) continue;
      // Just the part shared with the separator is cut out: 44..50 for a cut 40..50 and a
      // separator 44..60. Something must remain on both sides.
      return shared.lo > piece.lo && piece.hi > shared.hi ? std::optional(shared) : std::nullopt;
    }
    return std::nullopt;
  }
  return std::nullopt;
}

}  // namespace

bool ExtendFirstListDownward(std::span<List> bridged, int index, float margin) {
  return ExtendFirstList(bridged, index, margin, Beyond::kStart);
}
bool ExtendFirstListUpward(std::span<List> bridged, int index, float margin) {
  return ExtendFirstList(bridged, index, margin, Beyond::kEnd);
}

bool ExtendFirstListByDenserRow(const List& whole, std::span<const List> raw, std::span<List> bridged,
                                float margin) {
  if (!HaveColumns(whole, raw, bridged)) return false;
  // Must come before the search, which compares the divided lines. The divisions stay even when
  // false is returned.
  SplitBridgingPieces(whole, raw, bridged);
  const List& first = bridged.front();
  const Gap extent = first.Extent();
  // A gap is explained when one piece of the first line covers it, as a wide title does, or when
  // its centre lies beyond either end by more than the margin.
  const int row = FindDenserRow(raw, bridged, margin, [&](const Gap& gap) {
    return first.FindContainingGap(gap) >= 0 || gap.Center() - extent.hi > margin ||
           extent.lo - gap.Center() > margin;
  });
  if (row < 0) return false;
  // Both calls are made before the results are joined, since `||` between the calls would skip the
  // start once the end was extended.
  const bool after = ExtendFirstListUpward(bridged, row, margin),
             before = ExtendFirstListDownward(bridged, row, margin);
  return after || before;
}

bool SplitFirstListByDenserRow(const List& whole, std::span<const List> raw, std::span<List> bridged,
                               float margin) {
  if (!HaveColumns(whole, raw, bridged)) return false;
  List& first = bridged.front();
  const int chosen =
      FindDenserRow(raw, bridged, margin, [&](const Gap& gap) { return first.ContainsRange(gap); });
  if (chosen < 0 || raw.front().Count() < 2) return false;

  const List& row = bridged[chosen];
  const bool is_clear =
      raw[chosen].Count() == row.Count() && row.Extent().Length() * static_cast<float>(row.Count()) >
                                                static_cast<float>(row.GapCount()) * first.Extent().Length();
  // Another line confirms when both laid together keep the count: 0..10, 20..30 and 2..12, 22..28
  // still give two pieces, while a piece 8..22 would close the gap. After the last line there is
  // none to ask, so the chosen one must be clear by itself.
  const auto confirms = [&](const List& other) {
    if (other.Count() != row.Count()) return false;
    List both = row;
    both.AddAll(other);
    return both.Count() == row.Count();
  };
  if (!is_clear && std::ranges::none_of(bridged.subspan(chosen + 1), confirms)) return false;

  const std::optional<List> columns = NarrowByOthers(raw.front(), bridged, chosen);
  if (!columns || first.GapCount() >= columns->GapCount()) return false;
  // What is split off may be divided again; each split takes a gap of the columns.
  for (int i = 0; i < first.Count();) {
    // The index stays after a split: 0..90 cut at 28..32 leaves 0..28 to be looked at again, then
    // 32..90, which a gap at 58..62 may divide further.
    if (const std::optional<Gap> split = FindSplit(first.At(i), *columns, raw.front(), whole)) {
      SplitAt(first, i, *split);
    } else {
      ++i;
    }
  }
  // Also reached when no piece could be divided.
  return true;
}

}  // namespace layout
