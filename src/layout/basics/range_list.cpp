/*
 * Implements a list of ranges that is stored ascending and read forwards or backwards through
 * flipped indices. InsertRange and AddAll unite whatever meets, even if it only touches.
 * `is_apart_` records that the stored ranges ascend and neither overlap nor touch, which opens the
 * shortcuts in Extent, InsertRange and AddAll; SetAt clears it and AddAll's merge restores it.
 * Public indices count in walking order, but the two containment searches return stored ones.
 */
#include "layout/basics/range_list.h"

namespace layout {
namespace {

// Looks for the one of `count` ascending ranges that contains `range`: the last that begins no later.
template <class Range, class RangeAt>
int FindHolder(int count, const Range& range, RangeAt range_at) {
  if (count <= 0) return -1;
  // Among ranges that lie apart, no other can contain it. For lows 0, 10, 20, 30, 40 and the range
  // 25..27, `last` goes to 2 and stays there. If all begin later, it stays 0 and the Contains test
  // rejects it.
  int last = 0;
  // Each step only adds or not, so that a processor has nothing to guess.
  for (int left = count; left > 1; left -= left / 2) {
    const int middle = last + left / 2;
    last = range_at(middle).Low() <= range.Low() ? middle : last;
  }
  return range_at(last).Contains(range) ? last : -1;
}

template <class Value>
struct Champion {
  int index;
  Value length;
};

template <class Value, class RangeAt>
Champion<Value> FindExtreme(int count, Extreme which, RangeAt range_at) {
  const bool largest = which == Extreme::kLargest;
  // Comparisons are strict, so the first of equals wins. When the largest is sought, lengths of
  // zero or less never win, which leaves index -1 and length 0. The smallest of nothing is the
  // greatest value of the type, again with index -1.
  Champion<Value> best{-1, largest ? Value{0} : std::numeric_limits<Value>::max()};
  for (int i = 0; i < count; ++i) {
    const Value length = range_at(i).Length();
    if (largest ? length > best.length : length < best.length) best = {i, length};
  }
  return best;
}

template <class Value, class RangeAt>
Value SumOfLengths(int count, RangeAt range_at) {
  // Integers are added up in 64 bits so that the running sum does not overflow; the total is still
  // cast back to int.
  std::conditional_t<std::same_as<Value, int>, int64_t, float> sum = 0;
  for (int i = 0; i < count; ++i) sum += range_at(i).Length();
  return static_cast<Value>(sum);
}

// Whether the ranges ascend and neither overlap nor touch.
template <class Items>
bool AreApart(const Items& items) {
  for (size_t i = 0; i < items.size(); ++i) {
    if (!items[i].IsValid() || (i > 0 && !(items[i - 1].High() < items[i].Low()))) return false;
  }
  return true;
}

// Two valid ranges as one.
template <class Range>
Range Around(const Range& a, const Range& b) {
  return {std::min(b.Low(), a.Low()), std::max(b.High(), a.High())};
}

// Drops those that are not valid, and unites neighbours that meet: the words of a line stand at one height,
// so that few ranges are left to be sorted.
template <class Items>
void SortByLow(Items& items) {
  // Compacts in place: `end` never passes the element being read, so nothing unread is
  // overwritten.
  auto *const begin = items.begin(), *end = begin;
  for (const auto& range : items) {
    if (!range.IsValid()) continue;
    // Both ends are compared because the input is not sorted yet and the next range may lie on
    // either side.
    if (end != begin && range.Low() <= end[-1].High() && end[-1].Low() <= range.High()) {
      end[-1] = Around(end[-1], range);
    } else {
      *end++ = range;
    }
  }
  const auto is_lower = [](const auto& a, const auto& b) { return a.Low() < b.Low(); };
  // Input that runs down a page is descending, and reversing it usually spares the sort. Ranges
  // that were not neighbours may still overlap afterwards; AddAll unites those.
  if (end - begin > 1 && is_lower(end[-1], *begin)) std::reverse(begin, end);
  if (!std::is_sorted(begin, end, is_lower)) std::sort(begin, end, is_lower);
  items.Erase(end - begin, items.size());
}

// Unites neighbours in one sweep, wherever `closes` says so of the gap between them.
template <class Items, class Closes>
void CloseGaps(Items& items, Closes closes) {
  if (items.empty()) return;
  size_t last = 0;
  for (size_t next = 1; next < items.size(); ++next) {
    // The gap is measured from the range as it has grown so far, not from the original neighbour.
    if (closes(items[last], items[next])) {
      items[last].Union(items[next]);
    } else {
      items[++last] = items[next];
    }
  }
  items.Erase(last + 1, items.size());
}

}  // namespace

template <class Range>
BasicRangeList<Range>::BasicRangeList(std::initializer_list<Range> ranges, bool forward) : forward(forward) {
  for (const Range& range : ranges) InsertRange(range);
}

template <class Range>
int BasicRangeList<Range>::FindContainingRange(const Range& range) const {
  return FindHolder(Count(), range, [this](int i) { return items_[i]; });
}

template <class Range>
int BasicRangeList<Range>::FindContainingGap(const Range& range) const {
  return FindHolder(GapCount(), range, [this](int i) { return StoredGap(i); });
}

template <class Range>
bool BasicRangeList<Range>::Equals(const BasicRangeList& other) const {
  // Two empty ranges count as equal whatever their bounds are.
  return forward == other.forward &&
         std::ranges::equal(items_, other.items_, [](const Range& a, const Range& b) {
           return a == b || (a.IsEmpty() && b.IsEmpty());
         });
}

template <class Range>
Range BasicRangeList<Range>::Extent() const {
  // The two outer ranges are enough only while the order holds; after SetAt each range has to be
  // looked at.
  if (is_apart_ && !IsEmpty()) return {items_[0].Low(), items_[Count() - 1].High()};
  Range extent;
  for (const Range& range : items_) extent.Union(range);
  return extent;
}

template <class Range>
auto BasicRangeList<Range>::TotalLength() const -> Value {
  return SumOfLengths<Value>(Count(), [this](int i) { return At(i); });
}

template <class Range>
auto BasicRangeList<Range>::TotalGap() const -> Value {
  return SumOfLengths<Value>(GapCount(), [this](int i) { return GapAt(i); });
}

template <class Range>
float BasicRangeList<Range>::CoverageRatio() const {
  if (IsEmpty()) return 0;
  const auto extent = static_cast<float>(Extent().Length());
  // 0..4 and 6..10 cover 8 of 10, so 0.8. An extent too short to divide by gives NaN, which
  // callers must expect, while an empty list gives 0.
  return extent > (kOfIntegers ? 1 : kEpsilon) ? static_cast<float>(TotalLength()) / extent : kNaN;
}

template <class Range>
auto BasicRangeList<Range>::ExtremeLength(Extreme which) const -> Value {
  return FindExtreme<Value>(Count(), which, [this](int i) { return At(i); }).length;
}

template <class Range>
int BasicRangeList<Range>::ExtremeLengthIndex(Extreme which) const {
  return FindExtreme<Value>(Count(), which, [this](int i) { return At(i); }).index;
}

template <class Range>
auto BasicRangeList<Range>::ExtremeGap(Extreme which) const -> Value {
  return FindExtreme<Value>(GapCount(), which, [this](int i) { return GapAt(i); }).length;
}

template <class Range>
int BasicRangeList<Range>::ExtremeGapIndex(Extreme which) const {
  return FindExtreme<Value>(GapCount(), which, [this](int i) { return GapAt(i); }).index;
}

template <class Range>
void BasicRangeList<Range>::InsertRange(Range range) {
  if (!range.IsValid()) return;
  const Range *const begin = items_.begin(), *const end = items_.end();
  // Mostly it comes next, or goes on from the last or, down a page, from the first.
  if (begin == end || end[-1].High() < range.Low()) return items_.push_back(range);
  // It begins no lower than the last range, so that is the only one it can meet.
  if (is_apart_ && end[-1].Low() <= range.Low()) {
    items_.back() = Around(range, end[-1]);
    return;
  }
  // It ends no higher than the first range, and the others begin beyond that, so it either goes in
  // front or joins the first.
  if (is_apart_ && range.High() <= begin->High()) {
    if (range.High() < begin->Low()) return items_.Insert(0, range);
    items_[0] = Around(range, *begin);
    return;
  }
  const auto lies_below = [&](const Range& item) { return item.High() < range.Low(); };
  const Range *const first = std::partition_point(begin, end, lies_below), *last = first;
  // `range` grows as it takes in neighbours, so one may bring the next into reach. Adding 7..10 to
  // 0..2, 5..8, 10..12 gives 5..10 and then 5..12, which replaces two ranges.
  for (; last != end && last->Low() <= range.High(); ++last) range = Around(range, *last);
  const size_t index = first - begin;
  if (last == first) {
    items_.Insert(index, range);
  } else {
    items_[index] = range;
    if (last - first > 1) items_.Erase(index + 1, last - begin);
  }
}

template <class Range>
bool BasicRangeList<Range>::AddAll(const BasicRangeList& other) {
  if (other.IsEmpty()) return false;
  const int added = other.Count();  // `other` may be this list
  // Counted before anything is united, so two ranges that melt into one still report true.
  const bool several = Count() + added >= 2;
  if (IsEmpty() && other.is_apart_) {
    items_ = other.items_;
    is_apart_ = true;
    return several;
  }
  // A long list often gains a few ranges, again and again.
  if ((added == 1 || added < Count() / 4) && (is_apart_ || AreApart(items_))) {
    // Inserting one by one spares the rebuild below, but needs the stored ranges to lie apart.
    for (int i = 0; i < added; ++i) InsertRange(other.items_[i]);
    return several;
  }

  Items sorted;
  // `other` is const, so a copy of it is sorted; the own items are sorted in place.
  if (!other.is_apart_) SortByLow(sorted = other.items_);
  const Items& others = other.is_apart_ ? other.items_ : sorted;
  if (!is_apart_) SortByLow(items_);
  const Range *next = items_.begin(), *const own_end = items_.end();
  const Range *next_other = others.begin(), *const others_end = others.end();
  const auto take_lowest = [&]() -> const Range& {
    const bool is_own = next_other == others_end || (next != own_end && next->Low() <= next_other->Low());
    return is_own ? *next++ : *next_other++;
  };
  Items united;
  united.reserve(items_.size() + others.size());
  // Both may be empty by now, since sorting drops ranges that are not valid.
  if (next != own_end || next_other != others_end) {
    Range last = take_lowest();  // it may still grow
    while (next != own_end || next_other != others_end) {
      const Range& range = take_lowest();
      // The lowest range left either starts a new one or extends the last; one that lies inside
      // changes nothing. 0..4 and 10..12 with 3..6 and 12..15 give 0..6 and 10..15.
      if (last.High() < range.Low()) {
        united.push_back(last);
        last = range;
      } else if (last.High() < range.High()) {
        last = {last.Low(), range.High()};
      }
    }
    united.push_back(last);
  }
  // Replaced only now, because the sweep reads from the old items, and from them twice when
  // `other` is this list.
  items_ = std::move(united);
  is_apart_ = true;
  return several;
}

template <class Range>
void BasicRangeList<Range>::SetAt(int index, const Range& range) {
  if (index < 0 || index >= Count()) return;
  items_[FlipIndex(index)] = range;
  // The new range may overlap its neighbours or break the order, so the shortcuts have to be given
  // up.
  is_apart_ = false;
}

template <class Range>
void BasicRangeList<Range>::RemoveAt(int index) {
  if (index >= 0 && index < Count()) items_.Erase(FlipIndex(index), FlipIndex(index) + 1);
}

template <class Range>
void BasicRangeList<Range>::MergeWithNext(int index) {
  if (index < 0 || index >= GapCount()) return;
  // The united range also covers the gap. Both indices count in walking order, so the next range
  // is the lower one when the list is walked backwards.
  items_[FlipIndex(index)].Union(At(index + 1));
  RemoveAt(index + 1);
}

template <class Range>
void BasicRangeList<Range>::MergeCloserThan(Value distance) {
  CloseGaps(items_, [distance](const Range& lower, const Range& upper) {
    // A gap of exactly `distance` stays: with 3, the ranges 0..4, 6..9 and 12..15 become 0..9 and
    // 12..15.
    return Range{lower.High(), upper.Low()}.Length() < distance;
  });
}

template <class Range>
void BasicRangeList<Range>::RemoveShorterThan(Value length) {
  // Where a range goes, the gaps on both sides of it become one, so this and closing gaps give
  // different results in different orders.
  const auto removed =
      std::ranges::remove_if(items_, [length](const Range& r) { return r.Length() < length; });
  items_.Erase(removed.begin() - items_.begin(), items_.size());
}

// The member templates are defined here and not in the header, so another element type needs its
// own line.
template class BasicRangeList<CJXQDFLR_FloatRange>;
template class BasicRangeList<CJXQDFLR_IntRange>;

CJXQDFLR_RangeList UnionOf(std::span<const CJXQDFLR_RangeList> lists) {
  CJXQDFLR_RangeList all;
  // AddAll leaves the direction alone, so the result is walked in the default one, whatever the
  // lists use.
  for (const CJXQDFLR_RangeList& list : lists) all.AddAll(list);
  return all;
}

}  // namespace layout
