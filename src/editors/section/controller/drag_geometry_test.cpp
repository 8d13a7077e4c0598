/*
 * Checks the frame arithmetic with plain numbers and no page or controller. The snapping and
 * stepped turn tests feed many small moves into one object, because their results depend on the
 * state left by earlier steps.
 */
#include "editors/section/controller/drag_geometry.h"

#include <gtest/gtest.h>

#include "pdf/form/controls/keys.h"

namespace editors {
namespace {

TEST(DragGeometry, ArrowsAndCursorsFollowTheTurnedSection) {
  struct Case {
    float section, view;
    int left_becomes, handle_0_becomes;
  };
  // The last two rows add section and view: 90 and 270 make a full turn and change nothing, while
  // 180 and 270 come to 90.
  const Case cases[] = {{0, 0, pdf::key::kLeft, 0},   {30, 0, pdf::key::kLeft, 0},
                        {90, 0, pdf::key::kUp, 2},    {200, 0, pdf::key::kRight, 0},
                        {270, 0, pdf::key::kDown, 2}, {90, 270, pdf::key::kLeft, 0},
                        {180, 270, pdf::key::kUp, 2}};
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.section << " in a view at " << c.view);
    EXPECT_EQ(MapArrowKey(c.section, c.view, pdf::key::kLeft), c.left_becomes);
    EXPECT_EQ(RotateHandleIndex(c.section, c.view, 0), c.handle_0_becomes);
  }
  // Handle 7 plus two wraps round to 1.
  EXPECT_EQ(RotateHandleIndex(90, 0, 7), 1);
}

TEST(DragGeometry, ABoxPulledOverItsOppositeEdgeKeepsRoomForText) {
  const CJXQ_FloatRect box{100, 200, 100, 150};
  EXPECT_EQ(MoveHandleEdges(box, 4, {10, 5}), (CJXQ_FloatRect{100, 210, 100, 155}));
  EXPECT_EQ(MoveHandleEdges(box, 7, {10, 5}), (CJXQ_FloatRect{110, 200, 100, 150}));
  // The right edge lands at 70, left of the left edge at 100, so the two swap and the width of 30
  // is enough.
  EXPECT_EQ(WithRoomFor(MoveHandleEdges(box, 3, {-130, 0}), 12), (CJXQ_FloatRect{70, 100, 100, 150}));
  // The right edge lands at 102, which leaves a width of 2, so it is pushed out to 112.
  EXPECT_EQ(WithRoomFor(MoveHandleEdges(box, 3, {-98, 0}), 12), (CJXQ_FloatRect{100, 112, 100, 150}));
}

TEST(DragGeometry, TurnsRunCounterClockwise) {
  EXPECT_NEAR(TurnBetween({0, 1}, {-1, 0}, {0, 0}), 90, 1e-3);
  EXPECT_NEAR(TurnBetween({0, 1}, {1, 0}, {0, 0}), 270, 1e-3);
  EXPECT_NEAR(TurnBetween({5, 5}, {5, 5}, {0, 0}), 0, 1e-3);
}

TEST(DragGeometry, MovesGoIntoThePagesAxesAndBack) {
  for (const float angle : {0.0f, 90.0f, 180.0f, 270.0f}) {
    // A section's own "right" is where a turn about the page's centre takes it.
    CJXQ_Matrix turn;
    turn.Rotate(base::DegreesToRadians(angle));
    const CJXQ_PointF expected = turn.Transform({3, 1}), moved = ToPageAxes(angle, {3, 1});
    EXPECT_NEAR(moved.x, expected.x, 1e-4);
    EXPECT_NEAR(moved.y, expected.y, 1e-4);
    // Exact equality holds because quarter turns only swap and negate the coordinates.
    EXPECT_EQ(FromPageAxes(angle, moved), (CJXQ_PointF{3, 1}));
  }
}

TEST(DragGeometry, AHeldFrameComesLooseWhereThePointerIs) {
  constexpr float kReach = 6.5f;
  SnapAxis axis;
  bool loose = false;
  float frame = axis.Follow(94, kReach, loose);
  float pointer = 94;
  // The guide lies 6 ahead, so the distance is -6 and the frame jumps by +6.
  frame += axis.Hold(94 - 100);  // a guide at 100
  EXPECT_EQ(frame, 100);
  while (!loose && pointer < 130) {
    pointer += 0.5f;
    frame += axis.Follow(0.5f, kReach, loose);
    EXPECT_TRUE(loose || frame == 100);
  }
  EXPECT_TRUE(loose);
  // At an offset of 12.5 the frame still holds; the next half step frees it at 107.
  EXPECT_NEAR(pointer, 94 + kReach + 6 + 0.5f, 0.01);
  EXPECT_NEAR(frame, pointer, 1e-3);
}

TEST(DragGeometry, SteppedTurnsRestOnQuarterTurns) {
  SteppedTurn turn{.angle = 88.5f, .total = 88.5f};
  struct Step {
    float angle;
    SteppedTurn::Rest rest;
  };
  using enum SteppedTurn::Rest;
  // The totals run 89, 89.5, 90, 90.5, 91, 91.5 and 92. At 89 the pull of one degree is just
  // missed, and at 91 the total is not yet more than a degree past.
  for (const Step& expected : {Step{89, None}, Step{90, Begun}, Step{90, GoesOn}, Step{90, GoesOn},
                               Step{90, GoesOn}, Step{91.5f, GoesOn}, Step{92, None}}) {
    EXPECT_EQ(turn.Step(-0.5f, 0), expected.rest);
    EXPECT_EQ(turn.angle, expected.angle);
  }
}

}  // namespace
}  // namespace editors
