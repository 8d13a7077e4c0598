/*
 * Checks the depths and roots that the forest derives from indent levels alone, with null records
 * in place of real ones.
 */
#include "layout/paragraph/organizers/indent_forest.h"

#include <gtest/gtest.h>

namespace layout {
namespace {

TEST(IndentForest, NestsWhatIsFurtherIn) {
  // In 1, 3, 2 the 2 closes the 3 but not the 1, so both have depth 1. In 2, 3, 1, 2 the 1 lies
  // further out than the first root and begins a new one.
  const struct {
    std::vector<int> levels;
    const char* depths;  // of the nodes; "|" where a root begins
  } cases[] = {
      {{1, 1, 1}, "|000"},      {{1, 2, 3, 2}, "|0121"}, {{1, 3, 2}, "|011"},
      {{2, 3, 1, 2}, "|01|01"}, {{3, 2, 1}, "|0|0|0"},   {{1, 3, 2, 3}, "|0112"},
  };
  for (const auto& c : cases) {
    CJXQDFLR_IndentLevelForest forest;
    for (const int level : c.levels) forest.AddRecord(nullptr, level);
    std::string depths;
    for (size_t i = 0; i < forest.nodes().size(); ++i) {
      if (std::ranges::find(forest.roots(), static_cast<int>(i)) != forest.roots().end()) depths += '|';
      depths += std::to_string(forest.nodes()[i].depth);
    }
    EXPECT_EQ(depths, c.depths);
  }
}

TEST(IndentForest, LinesThatEachStartFurtherInDoNotNestWithoutEnd) {
  CJXQDFLR_IndentLevelForest forest;
  for (int level = 1; level <= 500; ++level) forest.AddRecord(nullptr, level);
  EXPECT_EQ(forest.nodes().size(), 500u);
  // The depth stops at 63.
  EXPECT_LT(forest.nodes().back().depth, 100);
}

}  // namespace
}  // namespace layout
