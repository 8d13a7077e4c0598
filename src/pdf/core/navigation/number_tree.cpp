/*
 * Finds the entry with the highest key not above the one asked for, by a depth-first walk in which
 * RangeSearch carries the best pair from leaf to leaf; an exact lookup is the same walk with the
 * key compared afterwards.
 */
#include "pdf/core/navigation/number_tree.h"

#include <climits>
#include <unordered_set>

#include "base/limits.h"
#include "pdf/core/objects/object.h"

namespace {

// Finds the highest key within a range.
struct RangeSearch {
  void Search(const CJXQPDF_Dictionary* node, int depth) {
    if (!node || depth > base::limits::kMaxNumberTreeDepth) return;
    const CJXQPDF_Array* limits = node->GetArrayFor("Limits");
    if (limits && (limits->GetIntegerAt(0) > highest || limits->GetIntegerAt(1) < lowest)) return;

    const CJXQPDF_Array* pairs = node->GetArrayFor("Nums");
    const CJXQPDF_Array* list = pairs ? pairs : node->GetArrayFor("Kids");
    // Reads an array once at most, which ends cycles and repeated work on shared kids.
    if (!list || !visited.insert(list).second) return;
    if (pairs) return SearchPairs(*pairs);
    // Only an exact hit ends the walk early, as a later kid may hold a nearer key.
    for (size_t i = 0; i < list->size() && !(value && key == highest); ++i)
      Search(list->GetDictAt(i), depth + 1);
  }

  void SearchPairs(const CJXQPDF_Array& pairs) {
    for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
      const int candidate = pairs.GetIntegerAt(i);
      // Relies on ascending keys within a leaf.
      if (candidate > highest) return;
      // The key means nothing until value is set, so a first candidate of -5 is taken although key
      // is 0.
      if (candidate < lowest || (value && candidate <= key)) continue;
      key = candidate;
      value = pairs.GetObjectAt(i + 1);
    }
  }

  int lowest = 0;
  int highest = 0;
  int key = 0;
  const CJXQPDF_Object* value = nullptr;
  std::unordered_set<const CJXQPDF_Array*> visited{};
};

}  // namespace

CJXQPDF_Object* CJXQPDF_NumberTree::LookupValue(int key) const {
  const std::optional<Entry> nearest = LookupAtOrBelow(key);
  return nearest && nearest->key == key ? nearest->value : nullptr;
}

std::optional<CJXQPDF_NumberTree::Entry> CJXQPDF_NumberTree::LookupAtOrBelow(int key) const {
  RangeSearch search{.lowest = INT_MIN, .highest = key};
  search.Search(root_, 0);
  if (!search.value) return std::nullopt;
  return Entry{search.key, search.value->GetDirect()};
}
