/*
 * Checks the shifts that SpaceEvenly returns, with and without an enclosing range, and for objects
 * that are longer than their space.
 */
#include "editors/selection/spacing.h"

#include <gtest/gtest.h>

namespace editors {
namespace {

TEST(Spacing, MakesGapsEqual) {
  const std::vector<Extent> extents = {{0, 10}, {12, 32}, {90, 100}};
  // Between the outer ones: 100 - 40 leaves 30 for each gap.
  EXPECT_EQ(SpaceEvenly(extents, nullptr), (std::vector<float>{0, 28, 0}));
  // 120 - 40 leaves 80, four gaps of 20.
  const Extent page{-20, 100};
  EXPECT_EQ(SpaceEvenly(extents, &page), (std::vector<float>{0, 18, -20}));
  // 120 - 20 leaves 50 on either side.
  EXPECT_EQ(SpaceEvenly(std::vector<Extent>{{0, 20}}, &page), std::vector<float>{30});
}

TEST(Spacing, OverlapsWhereThereIsNoRoom) {
  // 60 - 120 gives two gaps of -30, which these objects already have.
  EXPECT_EQ(SpaceEvenly(std::vector<Extent>{{0, 40}, {10, 50}, {20, 60}}, nullptr),
            (std::vector<float>{0, 0, 0}));
}

}  // namespace
}  // namespace editors
