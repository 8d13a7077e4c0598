/*
 * Checks MergeRowsUntilStable on random rows with MergeUntilStable as the reference: both get the
 * same items and the same rules for joining, and must end with the same groups in the same order.
 */
#include "layout/generators/text/row_merging.h"

#include <gtest/gtest.h>

#include <random>

#include "layout/basics/merge_until_stable.h"

namespace layout {
namespace {

struct Item {
  CJXQDFLR_Rect box;
  int weight;
  std::vector<int> members;
};

// A join changes the weight, so a refusal can turn into consent: 1 refuses 2, but after taking in
// another 1 it weighs 2 and accepts that 2. The order of tries therefore shows in the result.
bool MayJoin(const Item& a, const Item& b) {
  return a.box.Vertical().Intersects(b.box.Vertical()) && (a.weight + b.weight) % 3 != 0;
}
void Join(Item& a, Item& b) {
  a.box.Union(b.box);
  a.weight += b.weight;
  a.members.insert(a.members.end(), b.members.begin(), b.members.end());
}

// Looking only at neighbours must find the same as trying all pairs, whatever the order.
TEST(MergeRowsUntilStable, JoinsWhatTryingAllPairsWouldJoin) {
  std::mt19937 random(7);
  for (int round = 0; round < 300; ++round) {
    std::vector<Item> items;
    for (int i = 0; i < 40; ++i) {
      const float bottom = random() % 300, height = random() % 20;
      items.push_back({{0, 10, bottom, bottom + height}, static_cast<int>(random() % 5), {i}});
    }
    std::vector<Item> all_pairs = items;
    MergeUntilStable(all_pairs, MayJoin, Join);
    MergeRowsUntilStable(
        items, [](const Item& item) { return item.box; }, MayJoin, Join);
    ASSERT_EQ(items.size(), all_pairs.size());
    for (size_t i = 0; i < items.size(); ++i) EXPECT_EQ(items[i].members, all_pairs[i].members);
  }
}

}  // namespace
}  // namespace layout
