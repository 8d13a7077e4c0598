/*
 * Checks that a claim on a box can only grow, from none to shared to exclusive, and that repeating
 * one fails.
 */
#include "layout/framework/detected_box.h"

#include <gtest/gtest.h>

namespace layout {
namespace {

TEST(ClaimableBox, OnlyAStrongerClaimReplacesAnother) {
  CJXQDFLR_ClaimableBox box({{0, 10, 0, 10}, 0.9f, CJXQDFLR_DetectedBox::kTable});
  EXPECT_FALSE(box.IsClaimed());
  EXPECT_TRUE(box.Claim(/*shared=*/true));
  EXPECT_FALSE(box.Claim(/*shared=*/true));
  EXPECT_TRUE(box.IsSharedClaim());
  EXPECT_TRUE(box.Claim(/*shared=*/false));
  // Once the claim is exclusive, neither kind succeeds, and it no longer counts as shared.
  EXPECT_FALSE(box.Claim(/*shared=*/true) || box.Claim(/*shared=*/false) || box.IsSharedClaim());
  EXPECT_TRUE(box.IsClaimed());
}

}  // namespace
}  // namespace layout
