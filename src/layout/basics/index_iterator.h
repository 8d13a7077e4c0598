/*
 * Pairs a pointer to a sequence with an index and calls `At` on each dereference, so the sequence
 * must outlive its iterators.
 */
#pragma once

#include <cstddef>
#include <utility>

namespace layout {

// Makes anything with `At(int)` fit for range-based loops and std::ranges algorithms.
template <class Sequence, class Item>
class IndexIterator {
 public:
  using value_type = Item;
  using difference_type = std::ptrdiff_t;

  IndexIterator() = default;
  IndexIterator(const Sequence& sequence, int index) : sequence_(&sequence), index_(index) {}

  // Compares positions only; both iterators must belong to the same sequence.
  bool operator==(const IndexIterator& other) const { return index_ == other.index_; }
  Item operator*() const { return sequence_->At(index_); }
  IndexIterator& operator++() {
    ++index_;
    return *this;
  }
  IndexIterator operator++(int) { return {*sequence_, index_++}; }

 private:
  const Sequence* sequence_ = nullptr;
  int index_ = 0;
};

}  // namespace layout
