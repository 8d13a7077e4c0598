#pragma once

#include <algorithm>
#include <numeric>
#include <vector>

#include "layout/basics/box_grid.h"

namespace layout {

// MergeUntilStable for things that can only join where their rows meet. `box_of(item)` is a box in the terms
// of the line, of which the height counts; an item without a box is held against all others.
template <class Item, class BoxOf, class MayJoin, class Join>
void MergeRowsUntilStable(std::vector<Item>& items, BoxOf box_of, MayJoin may_join, Join join) {
  const auto rows_of = [&](const Item& item) {
    const CJXQDFLR_Rect box = box_of(item);
    return CJXQDFLR_Rect{0, 1, box.bottom, box.top};
  };
  std::vector<CJXQDFLR_Rect> rows;
  std::vector<int> without_box;
  for (const Item& item : items) {
    rows.push_back(rows_of(item));
    if (rows.back().IsInvalid()) without_box.push_back(static_cast<int>(rows.size()) - 1);
  }
  BoxGrid grid(rows);
  std::vector<int> owner(items.size());  // of each box in the grid: an item that has grown has several
  std::iota(owner.begin(), owner.end(), 0);
  std::vector<bool> absorbed(items.size());

  const auto neighbours_of = [&](int item) {
    std::vector<int> found;
    if (rows[item].IsInvalid()) {
      found.resize(items.size());
      std::iota(found.begin(), found.end(), 0);
    } else {
      found = without_box;
      for (const int box : grid.Meeting(rows[item])) found.push_back(owner[box]);
      std::ranges::sort(found);
      found.erase(std::unique(found.begin(), found.end()), found.end());
    }
    std::erase_if(found, [&](int other) { return other == item || absorbed[other]; });
    return found;
  };

  for (int first = 0; first < std::ssize(items); ++first) {
    if (absorbed[first]) continue;
    // Those before `first` have refused it as it is now; once it has grown they are asked again.
    std::vector<int> others = neighbours_of(first);
    auto next = std::ranges::upper_bound(others, first);
    for (int growing = first; next != others.end();) {
      const int earlier = std::min(growing, *next), later = std::max(growing, *next);
      if (!may_join(items[earlier], items[later])) {
        ++next;
        continue;
      }
      join(items[earlier], items[later]);
      absorbed[later] = true;
      const CJXQDFLR_Rect grown = rows_of(items[earlier]);
      if (earlier == growing && grown == rows[growing]) {
        others.erase(next);  // a word has joined its line: the neighbours are the same
      } else {
        growing = earlier;
        rows[growing] = grown;
        owner.push_back(growing);
        grid.Add(grown);
        others = neighbours_of(growing);
      }
      next = others.begin();
    }
  }

  size_t kept = 0;
  for (size_t i = 0; i < items.size(); ++i) {
    if (absorbed[i]) continue;
    if (kept != i) items[kept] = std::move(items[i]);
    ++kept;
  }
  items.erase(items.begin() + kept, items.end());
}

}  // namespace layout
