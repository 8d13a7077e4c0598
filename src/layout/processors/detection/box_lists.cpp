/*
 * Shortens lists of boxes in place by uniting those that belong together. Both public functions
 * hand a test and a way of uniting to one shared loop, in which an earlier item swallows later
 * ones and keeps its own place. A grown item may reach what it missed before, so the loop asks the
 * rest again until nothing more joins.
 */
#include "layout/processors/detection/box_lists.h"

#include <algorithm>

namespace layout {
namespace {

// Each item takes in the later ones that belong to it, and then to what it has become. Those before it are
// not asked again.
template <class Item>
void MergeLaterItems(std::vector<Item>& items, auto belong_together, auto unite) {
  for (size_t i = 0; i < items.size(); ++i) {
    size_t before;
    // With a distance of 5, the span 0 to 10 misses 30 to 40 in the first pass but takes 14 to 26;
    // as 0 to 26 it reaches 30 to 40 in the second.
    do {
      before = items.size();
      // The range begins behind item i, so the growing item is not moved while the test changes
      // it.
      const auto later = std::ranges::remove_if(items.begin() + static_cast<ptrdiff_t>(i) + 1, items.end(),
                                                [&](const Item& item) {
                                                  if (!belong_together(items[i], item)) return false;
                                                  unite(items[i], item);
                                                  return true;
                                                });
      items.erase(later.begin(), later.end());
    } while (items.size() < before);
  }
}

bool AreClose(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b, float distance) {
  return std::abs(a.Center() - b.Center()) <= (a.Length() + b.Length()) / 2 + distance;
}

}  // namespace

void MergeCloseSegments(std::vector<CJXQDFLR_Rect>& boxes, float distance, Reach reach) {
  // A zero, negative or NaN distance leaves the list as it is, even where boxes overlap.
  if (!(distance > 0)) return;
  const float vertical_distance = reach == Reach::kBoth ? distance : 0;
  MergeLaterItems(
      boxes,
      [&](const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
        return a.Meets(b) || (AreClose(a.Horizontal(), b.Horizontal(), distance) &&
                              AreClose(a.Vertical(), b.Vertical(), vertical_distance));
      },
      [](CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) { a.Union(b); });
}

void MergeNestedDetections(std::vector<CJXQDFLR_DetectedBox>& detections) {
  MergeLaterItems(
      detections,
      [](const CJXQDFLR_DetectedBox& a, const CJXQDFLR_DetectedBox& b) {
        // Asked both ways, because the larger box may come later in the list.
        return a.rect.NearlyContains(b.rect, kNearlyAll) || b.rect.NearlyContains(a.rect, kNearlyAll);
      },
      [](CJXQDFLR_DetectedBox& a, const CJXQDFLR_DetectedBox& b) { a.rect.Union(b.rect); });
}

}  // namespace layout
