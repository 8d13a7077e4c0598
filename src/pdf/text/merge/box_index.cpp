/*
 * Finds the lowest-numbered box that touches a region, has not been removed and is accepted by the
 * caller. The constructor builds a binary tree in an array, where the children of node n are 2n
 * and 2n + 1, and each node knows its bounds and its lowest and highest number. Remove keeps the
 * lowest numbers current, and Search uses them to skip branches that cannot improve the result.
 * All searches of an index draw on one budget of looks; once it is spent, they find nothing
 * further.
 */
#include "pdf/text/merge/box_index.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <span>

#include "base/limits.h"

namespace pdf {

namespace {

constexpr size_t kLeafSize = 8;
constexpr size_t kNone = SIZE_MAX;
constexpr size_t kRoot = 1;

// Boxes that share just an edge count as touching.
bool Touch(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  return a.left <= b.right && b.left <= a.right && a.bottom <= b.top && b.bottom <= a.top;
}

}  // namespace

struct BoxIndex::Query {
  CJXQ_FloatRect region;
  size_t from;
  base::FunctionRef<bool(size_t)> accept;
  size_t found = kNone;
};

BoxIndex::BoxIndex(std::vector<CJXQ_FloatRect> boxes)
    : boxes_(std::move(boxes)),
      removed_(boxes_.size()),
      leaf_of_(boxes_.size()),
      looks_(base::limits::kBoxLooks) {
  for (size_t i = 0; i < boxes_.size(); ++i) {
    // Boxes without an area are not put into the tree, so no search finds them.
    if (boxes_[i].Width() > 0 && boxes_[i].Height() > 0) order_.push_back(i);
  }
  if (order_.empty()) return;
  // 20 boxes give 20 / 8 + 1 = 3, rounded up to 4, and so 8 nodes: halving twice leaves 5 boxes in
  // each of the leaves 4 to 7.
  nodes_.resize(2 * std::bit_ceil(order_.size() / kLeafSize + 1));
  Build(kRoot, 0, order_.size());
}

void BoxIndex::Build(size_t node, size_t begin, size_t end) {
  const std::span<size_t> numbers(order_.data() + begin, end - begin);
  const CJXQ_FloatRect& first = boxes_[numbers[0]];
  CJXQ_FloatRect bounds = first;
  // The spread of the upper left corners decides the direction of the cut, so a few very wide
  // boxes do not.
  CJXQ_FloatRect corners{first.left, first.left, first.top, first.top};
  for (const size_t number : numbers) {
    bounds.Union(boxes_[number]);
    corners.UpdateRect(boxes_[number].left, boxes_[number].top);
  }
  nodes_[node] = {bounds, begin, end, kNone, std::ranges::max(numbers)};

  if (numbers.size() <= kLeafSize) {
    for (const size_t number : numbers) leaf_of_[number] = node;
  } else {
    const auto edge = corners.Width() > corners.Height() ? &CJXQ_FloatRect::left : &CJXQ_FloatRect::top;
    const size_t half = numbers.size() / 2;
    // The number breaks ties between equal edges, which makes the halves definite.
    std::ranges::nth_element(numbers, numbers.begin() + static_cast<ptrdiff_t>(half), {},
                             [&](size_t number) { return std::pair(boxes_[number].*edge, number); });
    Build(2 * node, begin, begin + half);
    Build(2 * node + 1, begin + half, end);
  }
  // The children must be complete by now, as an inner node takes its lowest number from them.
  UpdateLowest(node);
}

void BoxIndex::UpdateLowest(size_t node) {
  Node& self = nodes_[node];
  if (self.end - self.begin > kLeafSize) {
    self.lowest = std::min(nodes_[2 * node].lowest, nodes_[2 * node + 1].lowest);
    return;
  }
  self.lowest = kNone;
  for (size_t i = self.begin; i < self.end; ++i) {
    if (!removed_[order_[i]]) self.lowest = std::min(self.lowest, order_[i]);
  }
}

void BoxIndex::Remove(size_t number) {
  removed_[number] = true;
  // Stops at the first node whose lowest number is another one, since nothing changes above it. A
  // box outside the tree has leaf 0, below the root, and ends the loop at once.
  for (size_t node = leaf_of_[number]; node >= kRoot && nodes_[node].lowest == number; node /= 2)
    UpdateLowest(node);
}

std::optional<size_t> BoxIndex::FindFirst(const CJXQ_FloatRect& region, size_t from,
                                          base::FunctionRef<bool(size_t)> accept) const {
  Query query{region, from, accept};
  if (!nodes_.empty()) Search(kRoot, query);
  return query.found == kNone ? std::nullopt : std::optional(query.found);
}

void BoxIndex::Search(size_t node, Query& query) const {
  // A branch is skipped if its numbers are all too high to beat the result, or all below the
  // start.
  const Node& self = nodes_[node];
  if (looks_.IsExhausted() || self.lowest >= query.found || self.highest < query.from ||
      !Touch(self.bounds, query.region))
    return;
  if (self.end - self.begin > kLeafSize) {
    // The child with the lower number goes first, as a match there may spare the other. Flipping
    // the last bit gives its sibling.
    const size_t earlier = 2 * node + (nodes_[2 * node + 1].lowest < nodes_[2 * node].lowest);
    Search(earlier, query);
    Search(earlier ^ 1, query);
    return;
  }
  if (!looks_.Spend(static_cast<int64_t>(self.end - self.begin))) return;
  for (size_t i = self.begin; i < self.end; ++i) {
    // Numbers within a leaf are in no order, so the loop goes on after a match and keeps the
    // lowest.
    const size_t number = order_[i];
    if (number < query.from || number >= query.found || removed_[number]) continue;
    // The caller's test comes last, only for boxes that would improve the result.
    if (Touch(boxes_[number], query.region) && query.accept(number)) query.found = number;
  }
}

}  // namespace pdf
