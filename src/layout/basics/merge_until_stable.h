#pragma once

#include <cstddef>
#include <utility>
#include <vector>

namespace layout {

// Joins items until no two belong together: `may_join(earlier, later)`, then `join(earlier, later)` makes the
// earlier one stand for both. The result is that of starting again from the first pair after every join, but
// a refused pair is asked again only when one of the two has changed. So `may_join` must read nothing but its
// pair.
template <class Item, class MayJoin, class Join>
void MergeUntilStable(std::vector<Item>& items, MayJoin may_join, Join join) {
  std::vector<bool> absorbed(items.size());
  const auto try_join = [&](size_t earlier, size_t later) {
    if (absorbed[earlier] || absorbed[later] || !may_join(items[earlier], items[later])) return false;
    join(items[earlier], items[later]);
    absorbed[later] = true;
    return true;
  };

  for (size_t first = 0; first < items.size(); ++first) {
    if (absorbed[first]) continue;
    // All items before `first` have refused it as it is now; once it has grown they are asked again.
    size_t growing = first;
    for (size_t other = first + 1; other < items.size();) {
      const bool joined = other != growing && try_join(std::min(other, growing), std::max(other, growing));
      if (joined) growing = std::min(other, growing);
      other = joined ? 0 : other + 1;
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
