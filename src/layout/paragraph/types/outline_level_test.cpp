/*
 * Checks IsTextNearlyEqual with a table of text pairs, each asked in both orders, on either side
 * of the share of characters that must agree.
 */
#include "layout/paragraph/types/outline_level.h"

#include <gtest/gtest.h>

namespace layout {
namespace {

TEST(OutlineLevel, TextsMayDifferInFewCharacters) {
  const std::u16string text = u"the quick brown fox jumps over a lazy do";  // 40 characters
  // What is left keeps its order, so it tests the branch for texts of different length: 39 of 40
  // characters pass, 37 do not.
  const auto without = [&](std::initializer_list<int> indices) {
    std::u16string rest;
    for (int i = 0; i < std::ssize(text); ++i) {
      if (std::ranges::find(indices, i) == indices.end()) rest += text[i];
    }
    return rest;
  };
  std::u16string changed = text;
  // Keeps the length, which leads to the comparison place by place.
  changed[7] = u'?';
  const struct {
    const char* what;
    std::u16string a, b;
    bool are_equal;
  } cases[] = {
      {"one character changed", text, changed, true},
      {"one left out", text, without({11}), true},
      {"three left out", text, without({3, 17, 30}), false},
      {"one of five changed", u"fives", u"fivex", false},
      {"too short", u"four", u"four", false},
      {"another order", text, u"od yzal a revo spmuj xof nworb kciuq eht", false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(IsTextNearlyEqual(c.a, c.b), c.are_equal) << c.what;
    // The arguments are swapped inside when the first is longer, so the order must not matter.
    EXPECT_EQ(IsTextNearlyEqual(c.b, c.a), c.are_equal) << c.what;
  }
}

}  // namespace
}  // namespace layout
