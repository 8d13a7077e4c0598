#pragma once

#include <algorithm>
#include <numeric>
#include <vector>

#include "layout/basics/geometry.h"

namespace layout {

// Finds the items that may share rows with one. What has been dropped is forgotten as it is met.
class RowIndex {
 public:
  explicit RowIndex(std::span<const CJXQDFLR_FloatRange> rows) : dropped_(rows.size()) {
    float heights = 0;
    for (const CJXQDFLR_FloatRange& range : rows) {
      extent_.Union(range);
      if (range.IsValid()) heights += range.Length();
    }
    const float band = std::max(heights / std::max<size_t>(rows.size(), 1), extent_.Length() / kMaxBands);
    per_unit_ = band > 0 ? 1 / band : 0;
    // The last band is for what lies beyond all rows.
    bands_.resize(band > 0 ? static_cast<int>(std::fmin(extent_.Length() * per_unit_, kMaxBands)) + 2 : 1);
    for (size_t i = 0; i < rows.size(); ++i) Add(static_cast<int>(i), rows[i]);
  }

  void Add(int item, const CJXQDFLR_FloatRange& rows) {
    const CJXQDFLR_IntRange bands = BandsOf(rows);
    if (bands.Length() > kTall) {
      tall_.push_back(item);
    } else {
      for (int band = bands.begin; band < bands.end; ++band) bands_[band].push_back(item);
    }
  }
  void Drop(int item) { dropped_[item] = true; }
  bool IsDropped(int item) const { return dropped_[item]; }

  // Returns the items in ascending order, the item itself too if it has been added.
  std::vector<int> Near(const CJXQDFLR_FloatRange& rows) {
    std::vector<int> found;
    const auto collect = [&](std::vector<int>& items) {
      std::erase_if(items, [&](int item) { return dropped_[item]; });
      found.insert(found.end(), items.begin(), items.end());
    };
    collect(tall_);
    const CJXQDFLR_IntRange bands = BandsOf(rows);
    for (int band = bands.begin; band < bands.end; ++band) collect(bands_[band]);
    std::ranges::sort(found);
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
  }

 private:
  static constexpr int kMaxBands = 4096, kTall = 16;

  // Returns all for what has no extent. A range may be without end.
  CJXQDFLR_IntRange BandsOf(const CJXQDFLR_FloatRange& rows) const {
    const int last = static_cast<int>(bands_.size()) - 1;
    if (!rows.IsValid() || last == 0) return {0, last + 1};
    const auto band_at = [&](float row) {
      return static_cast<int>(std::clamp((row - extent_.lo) * per_unit_, 0.0f, static_cast<float>(last)));
    };
    return {band_at(rows.lo), band_at(rows.hi) + 1};
  }

  CJXQDFLR_FloatRange extent_;
  float per_unit_;
  std::vector<std::vector<int>> bands_;
  std::vector<int> tall_;
  std::vector<bool> dropped_;
};

// MergeUntilStable for things that can only join where their rows meet. `box_of(item)` is a box in the terms
// of the line, of which the height counts; an item without a box is held against all others.
template <class Item, class BoxOf, class MayJoin, class Join>
void MergeRowsUntilStable(std::vector<Item>& items, BoxOf box_of, MayJoin may_join, Join join) {
  std::vector<CJXQDFLR_FloatRange> rows;
  for (const Item& item : items) rows.push_back(box_of(item).Vertical());
  RowIndex index(rows);

  for (int first = 0; first < std::ssize(items); ++first) {
    if (index.IsDropped(first)) continue;
    // Those before `first` have refused it as it is now; once it has grown they are asked again.
    std::vector<int> others = index.Near(rows[first]);
    auto next = std::ranges::upper_bound(others, first);
    for (int growing = first; next != others.end();) {
      const int earlier = std::min(growing, *next), later = std::max(growing, *next);
      if (earlier == later || !may_join(items[earlier], items[later])) {
        ++next;
        continue;
      }
      join(items[earlier], items[later]);
      index.Drop(later);
      const CJXQDFLR_FloatRange grown = box_of(items[earlier]).Vertical();
      if (earlier == growing && grown == rows[growing]) {
        others.erase(next);  // a word has joined its line: the neighbours are the same
      } else {
        growing = earlier;
        if (!(grown == rows[growing])) index.Add(growing, grown);
        rows[growing] = grown;
        others = index.Near(grown);
      }
      next = others.begin();
    }
  }

  size_t kept = 0;
  for (size_t i = 0; i < items.size(); ++i) {
    if (index.IsDropped(static_cast<int>(i))) continue;
    if (kept != i) items[kept] = std::move(items[i]);
    ++kept;
  }
  items.erase(items.begin() + kept, items.end());
}

}  // namespace layout
