/*
 * Checks that copies of a stack share their lower elements and part only above them, and that a
 * very tall one ends level by level instead of through nested destructor calls.
 */
#include "base/shared_stack.h"

#include <gtest/gtest.h>

namespace base {
namespace {

std::vector<int> Elements(const SharedStack<int>& stack) {
  std::vector<int> elements;
  for (const int* element : stack.FromBottom()) elements.push_back(*element);
  return elements;
}

TEST(SharedStack, CopiesGrowApartAndShareWhatTheyHadInCommon) {
  SharedStack<int> first;
  for (const int element : {1, 2, 3}) first.Push(element);
  SharedStack<int> second = first;
  second.Pop();
  second.Push(4);
  second.Push(5);
  EXPECT_EQ(Elements(first), (std::vector<int>{1, 2, 3}));
  EXPECT_EQ(Elements(second), (std::vector<int>{1, 2, 4, 5}));
  EXPECT_EQ(std::vector<int>(second.begin(), second.end()), (std::vector<int>{5, 4, 2, 1}));
  EXPECT_EQ(first.CountShared(second), 2);
  EXPECT_EQ(second.CountShared(first), 2);
  EXPECT_EQ(first.CountShared({}), 0);
  // Without the three lowest of {1, 2, 4, 5} just one pointer is left, to the 5.
  EXPECT_EQ(*second.FromBottom(3).at(0), 5);
}

TEST(SharedStack, ATallStackEndsWithoutExhaustingTheCallStack) {
  SharedStack<int> tall;
  for (int i = 0; i < 1'000'000; ++i) tall.Push(i);
  SharedStack<int> lower = tall;
  for (int i = 0; i < 500'000; ++i) lower.Pop();
  // `lower` holds the level of 499,999, so the release stops there.
  tall = {};
  EXPECT_EQ(lower.Top(), 499'999);
}

}  // namespace
}  // namespace base
