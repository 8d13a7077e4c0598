#include "base/geometry.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "base/pixel_box.h"

namespace {

void ExpectNear(CJXQ_PointF actual, CJXQ_PointF expected) {
  EXPECT_NEAR(actual.x, expected.x, 1e-3);
  EXPECT_NEAR(actual.y, expected.y, 1e-3);
}

TEST(Matrix, PrependingPutsTheNewStepFirst) {
  const CJXQ_Matrix start{2, 1, -1, 3, 5, 7}, step{0, 1, -1, 0, 10, 20};
  const CJXQ_PointF point{3, 4};
  CJXQ_Matrix before = start, after = start;
  before.Concat(step, true);
  after.Concat(step);
  ExpectNear(before.Transform(point), start.Transform(step.Transform(point)));
  ExpectNear(after.Transform(point), step.Transform(start.Transform(point)));

  for (const bool prepend : {false, true}) {
    CJXQ_Matrix direct = start, by_product = start;
    direct.Translate(10, 20, prepend);
    direct.Scale(2, 3, prepend);
    by_product.Concat({1, 0, 0, 1, 10, 20}, prepend);
    by_product.Concat({2, 0, 0, 3, 0, 0}, prepend);
    EXPECT_EQ(direct, by_product);
  }
}

TEST(Matrix, InvertsUnlessSingular) {
  const CJXQ_Matrix matrix{2, 1, -1, 3, 5, 7}, singular{1, 2, 2, 4, 0, 0};
  ExpectNear(matrix.Inverse()->Transform(matrix.Transform({3, 4})), {3, 4});
  CJXQ_Matrix kept = matrix;
  kept.ConcatInverse(singular);
  EXPECT_EQ(kept, matrix);

  const CJXQ_Matrix3x3 colors{{2, 1, 0, 0, 3, 1, 4, 0, 5}};
  const CJXQ_Matrix3x3 identity = colors.Multiply(colors.Inverse());
  for (size_t i = 0; i < 9; ++i) EXPECT_NEAR(identity.m[i], i % 4 == 0, 1e-6);
  EXPECT_EQ((CJXQ_Matrix3x3{{1, 2, 3, 2, 4, 6, 0, 0, 1}}.Inverse().m), CJXQ_Matrix3x3().m);
}

TEST(Matrix, TurnsAndFitsRectangles) {
  const CJXQ_FloatRect rect{10, 30, 0, 10};
  ExpectNear(MakeRectCenterRotationMatrix(rect, 90).Transform({30, 5}), {20, 15});
  ExpectNear(MakeRectCenterRotationMatrix(rect, 450, true).Transform({30, 5}), {20, -5});
  EXPECT_EQ((CJXQ_Matrix{0, 1, -1, 0, 0, 0}.TransformRect(rect)), (CJXQ_FloatRect{-10, 0, 10, 30}));

  CJXQ_Matrix fit;
  fit.MatchRect({0, 10, 100, 150}, rect);
  EXPECT_EQ(fit.TransformRect(rect), (CJXQ_FloatRect{0, 10, 100, 150}));
}

TEST(FloatRect, TellsTouchingFromApart) {
  const CJXQ_FloatRect square{0, 10, 0, 10};
  EXPECT_EQ(square.Intersected({20, 10, 0, 5}), (CJXQ_FloatRect{10, 10, 0, 5}));
  EXPECT_EQ(square.Intersected({11, 20, 0, 5}), CJXQ_FloatRect());
  EXPECT_TRUE(square.Overlaps({4, 6, -5, 15}));
  EXPECT_FALSE(square.Overlaps({11, 12, -5, 15}));
  EXPECT_TRUE(square.VerticalOverlapAtLeast({50, 60, 8, 12}, 0.5f));
  EXPECT_FALSE(square.VerticalOverlapAtLeast({50, 60, 9, 13}, 0.5f));
  EXPECT_TRUE(square.HorizontalGapWithinRatio({15, 20, 0, 1}, 0.5f));
  EXPECT_FALSE(square.HorizontalGapWithinRatio({16, 20, 0, 1}, 0.5f));
}

TEST(PixelBox, HasANegativeSizeWhereBoxesLieApart) {
  base::PixelBox box{0, 1, 10, INT32_MAX};
  IntRectIntersect(box, {20, 20, 5, 5});
  EXPECT_EQ(box, (base::PixelBox{20, 20, -10, 5}));
}

TEST(FloatRect, RoundsToPixels) {
  EXPECT_EQ((CJXQ_FloatRect{0.2f, 0.2005f, 1.5f, 3.2f}.GetOuterRect()), (CJXQ_IntRect{0, 1, 0, 4}));
  EXPECT_EQ(FitIntRange(0.4f, 10.3f), std::pair(0, 10));
  EXPECT_EQ(FitIntRange(0.6f, 10.5f), std::pair(1, 11));
  EXPECT_EQ(FitIntRange(0.5f, 2.5f), std::pair(0, 2));

  const CJXQ_IntRect huge = CJXQ_FloatRect{-1e30f, 1e30f, NAN, NAN}.GetOuterRect();
  EXPECT_EQ(huge.Width(), INT_MAX);
  EXPECT_EQ(huge.Height(), 0);
}

TEST(Angles, RunCounterClockwiseFromTheXAxis) {
  const std::pair<CJXQ_PointF, float> cases[] = {{{1, 0}, 0},    {{1, 1}, 45},   {{0, 2}, 90},
                                                 {{-1, 1}, 135}, {{-1, 0}, 180}, {{-1, -1}, 225},
                                                 {{0, -1}, 270}, {{1, -1}, 315}};
  for (const auto& [vector, degrees] : cases) {
    EXPECT_NEAR(VectorAngleDegrees(vector), degrees, 1e-3);
    EXPECT_NEAR((CJXQ_Quad{{{{}, vector}}}.GetAngleDegrees()), degrees, 1e-3);
  }
}

TEST(Quad, MergesGlyphBoxesAlongATurnedLine) {
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix({100, 100, 100, 100}, 30);
  const auto turned = [&](CJXQ_FloatRect rect) {
    CJXQ_Quad quad = CJXQ_Quad::FromRect(rect);
    quad.Transform(turn);
    return quad;
  };
  for (const bool across_only : {false, true}) {
    CJXQ_Quad line = turned({100, 110, 100, 112});
    ASSERT_TRUE(line.MergeAligned(turned({112, 120, 97, 110}), across_only));
    const CJXQ_Quad expected = turned({100, across_only ? 110.0f : 120.0f, 97, 112});
    for (size_t i = 0; i < 4; ++i) ExpectNear(line.corners[i], expected.corners[i]);
    EXPECT_FALSE(line.MergeAligned(CJXQ_Quad::FromRect({100, 110, 100, 112})));
  }
}

}  // namespace
