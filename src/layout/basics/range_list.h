#pragma once

// A projection: ranges in ascending order that neither overlap nor touch, such as the stretches of a line
// that words cover. `forward` says from which end the list is walked, so that code which follows a reading
// direction asks for "the first gap" without caring which way the page runs.
//
// Indices and loops count in walking order. Only the Find operations return a storage index.

#include <concepts>
#include <initializer_list>
#include <span>

#include "base/inline_vector.h"
#include "layout/basics/index_iterator.h"
#include "layout/basics/ranges.h"

namespace layout {

enum class Extreme : uint8_t { kSmallest, kLargest };

template <class Range>
class BasicRangeList {
 public:
  using Value = typename Range::Value;

  BasicRangeList() = default;
  explicit BasicRangeList(bool forward) : forward(forward) {}
  BasicRangeList(std::initializer_list<Range> ranges, bool forward = true);

  bool forward = true;

  // ---- Ranges and gaps

  int Count() const { return static_cast<int>(items_.size()); }
  int GapCount() const { return std::max(Count() - 1, 0); }
  bool IsEmpty() const { return items_.empty(); }

  // The null range for an index outside the list.
  Range At(int index) const { return index >= 0 && index < Count() ? items_[FlipIndex(index)] : Range{}; }
  Range Front() const { return At(0); }
  Range Back() const { return At(Count() - 1); }
  // Returns what lies between the ranges `index` and `index + 1`; it ascends whichever way the list is
  // walked.
  Range GapAt(int index) const {
    return index >= 0 && index < GapCount() ? StoredGap(FlipGapIndex(index)) : Range{};
  }
  // The end of a range that the walk reaches first, and the one it reaches last.
  Value LeadingEdgeAt(int index) const { return forward ? At(index).Low() : At(index).High(); }
  Value TrailingEdgeAt(int index) const { return forward ? At(index).High() : At(index).Low(); }

  IndexIterator<BasicRangeList, Range> begin() const { return {*this, 0}; }
  IndexIterator<BasicRangeList, Range> end() const { return {*this, Count()}; }
  std::span<const Range> Stored() const { return {items_.begin(), items_.size()}; }

  // Leads from a storage index to a walking index, and back; -1 stays -1.
  int FlipIndex(int index) const { return forward || index < 0 ? index : Count() - 1 - index; }
  int FlipGapIndex(int index) const { return forward || index < 0 ? index : Count() - 2 - index; }

  // ---- Searching: the storage index, or -1

  int FindContainingRange(const Range& range) const;
  int FindContainingGap(const Range& range) const;
  int FindGapContainingValue(Value value) const { return FindContainingGap(Range::At(value)); }
  bool ContainsRange(const Range& range) const { return FindContainingRange(range) >= 0; }

  // ---- Measures

  bool Equals(const BasicRangeList& other) const;  // the walking order too
  Range Extent() const;
  Value TotalLength() const;
  Value TotalGap() const;
  // The share of the extent that the ranges cover: 0 for an empty list, NaN when the extent is a mere point
  // (for integers: a single index).
  float CoverageRatio() const;

  // Where there is nothing to measure, the largest is 0 and the smallest the greatest number there is.
  Value ExtremeLength(Extreme which) const;
  Value ExtremeGap(Extreme which) const;
  // The first such range or gap. -1 when there is none, or the largest has no length.
  int ExtremeLengthIndex(Extreme which) const;
  int ExtremeGapIndex(Extreme which) const;

  // ---- Changes

  // Unites the range with all that it overlaps or touches. One that is not valid is ignored.
  void InsertRange(Range range);
  // The same for many. True when `other` had a range and both together had two or more.
  bool AddAll(const BasicRangeList& other);
  // Stores the range behind the others as it is, for lists whose ranges may touch or overlap. The searches
  // and InsertRange need the ascending order.
  void Append(const Range& range) {
    is_apart_ = is_apart_ && range.IsValid() && (IsEmpty() || items_[Count() - 1].High() < range.Low());
    items_.push_back(range);
  }

  // An index outside the list changes nothing.
  void SetAt(int index, const Range& range);
  void RemoveAt(int index);
  void MergeWithNext(int index);
  void MergeCloserThan(Value distance);
  void RemoveShorterThan(Value length);
  void Clear() {
    items_.clear();
    is_apart_ = true;
  }

  // ---- The same operations under the names that say which kind of list they expect

  static constexpr bool kOfIntegers = std::same_as<Value, int>;
  // clang-format off
  Range FloatGapAt(int index) const requires(!kOfIntegers) { return GapAt(index); }
  void Insert(const Range& range) requires kOfIntegers { InsertRange(range); }
  bool AppendAll(const BasicRangeList& other) requires kOfIntegers { return AddAll(other); }
  int FindContaining(const Range& range) const requires kOfIntegers { return FindContainingRange(range); }
  int FindIntGap(const Range& range) const requires kOfIntegers { return FindContainingGap(range); }
  Range IntExtent() const requires kOfIntegers { return Extent(); }
  int TotalIntLength() const requires kOfIntegers { return TotalLength(); }
  int TotalIntGap() const requires kOfIntegers { return TotalGap(); }
  float IntCoverageRatio() const requires kOfIntegers { return CoverageRatio(); }
  int ExtremeIntLength(Extreme which) const requires kOfIntegers { return ExtremeLength(which); }
  int ExtremeIntLengthIndex(Extreme which) const requires kOfIntegers { return ExtremeLengthIndex(which); }
  int ExtremeIntGap(Extreme which) const requires kOfIntegers { return ExtremeGap(which); }
  // clang-format on

 private:
  Range StoredGap(int index) const { return {items_[index].High(), items_[index + 1].Low()}; }

  using Items = base::InlineVector<Range, 8>;

  // The ranges are known to ascend, and neither overlap nor touch.
  bool is_apart_ = true;
  Items items_;
};

using CJXQDFLR_RangeList = BasicRangeList<CJXQDFLR_FloatRange>;
using CJXQDFLR_IntRangeSet = BasicRangeList<CJXQDFLR_IntRange>;

extern template class BasicRangeList<CJXQDFLR_FloatRange>;
extern template class BasicRangeList<CJXQDFLR_IntRange>;

// The union is walked forward.
CJXQDFLR_RangeList UnionOf(std::span<const CJXQDFLR_RangeList> lists);

}  // namespace layout
