/*
 * Checks how rotation and writing direction together decide where a block's logical edges lie on
 * the page, which way its lines run and how its boxes are measured. One table of rotations drives
 * both the edge test and the frame test, which puts upright boxes on the page and expects the
 * upright measurements back. Box literals give left, right, bottom, top.
 */
#include "layout/basics/orientation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

namespace layout {
namespace {

using enum BlockRotation;

// The groups of letters in kEdges follow this order, so neither can be reordered alone.
constexpr WritingDirection kDirections[] = {WritingDirection::kLeftToRight, WritingDirection::kRightToLeft,
                                            WritingDirection::kVerticalRightToLeft,
                                            WritingDirection::kVerticalLeftToRight};

struct EdgeRow {
  BlockRotation rotation;
  const char* sides;  // for each direction: line start, foot, line end, head
};
// The second rotation on a line is the mirrored twin of the first: foot and head change places, as
// in LBRT and LTRB, while line start and line end stay.
constexpr EdgeRow kEdges[] = {
    {kUpright, "LBRT RBLT TLBR TRBL "},           {kMirroredUpright, "LTRB RTLB TRBL TLBR "},
    {kQuarterTurn, "TLBR TRBL RTLB LTRB "},       {kMirroredQuarterTurn, "TRBL TLBR RBLT LBRT "},
    {kHalfTurn, "RTLB LTRB BRTL BLTR "},          {kMirroredHalfTurn, "RBLT LBRT BLTR BRTL "},
    {kThreeQuarterTurns, "BRTL BLTR LBRT RBLT "}, {kMirroredThreeQuarterTurns, "BLTR BRTL LTRB RTLB "},
};

TEST(BlockOrientation, MapsLogicalEdgesToPageEdges) {
  for (const EdgeRow& row : kEdges) {
    std::string sides;
    for (const WritingDirection direction : kDirections) {
      for (const LogicalEdge edge : {kLineStart, kFoot, kLineEnd, kHead}) {
        // The edge's number picks the letter, so this relies on left, bottom, right and top being
        // 0 to 3.
        sides += "LBRT"[static_cast<int>(BlockOrientation(row.rotation, direction).MapEdge(edge))];
      }
      sides += ' ';
    }
    EXPECT_EQ(sides, row.sides);
  }
}

TEST(BlockOrientation, FoldsTheTurnIntoTheDirection) {
  struct Case {
    BlockOrientation orientation;
    PageDirection direction;
  };
  // An undetermined rotation leaves the writing direction in force, while an oblique one overrides
  // it.
  const Case cases[] = {
      {{}, PageDirection::kRight},
      {{kQuarterTurn, WritingDirection::kRightToLeft}, PageDirection::kUp},
      {{kMirroredQuarterTurn, WritingDirection::kRightToLeft}, PageDirection::kDown},
      {{kUpright, WritingDirection::kVerticalLeftToRight}, PageDirection::kDown},
      {{BlockRotation::kUndetermined, WritingDirection::kRightToLeft}, PageDirection::kLeft},
      {{BlockRotation::kOblique, WritingDirection::kLeftToRight}, PageDirection::kOblique},
      {BlockOrientation::Unset(), PageDirection::kNone},
  };
  for (const Case& c : cases) EXPECT_EQ(c.orientation.GetDirectionCode(), c.direction) << &c - cases;
}

TEST(BlockOrientation, MeasuresABoxAlongItsLines) {
  constexpr CJXQDFLR_Rect kBox{1, 5, 2, 10};
  const BlockOrientation level, vertical(kUpright, WritingDirection::kVerticalRightToLeft);
  EXPECT_EQ(level.GetInlineSize(kBox), 4);
  EXPECT_EQ(vertical.GetInlineSize(kBox), 8);
  EXPECT_EQ(vertical.GetInlineStart(kBox), 10) << "the top";
  // Going down from 10 to 2 counts as +8, because these lines run downwards.
  EXPECT_EQ(vertical.SignedDeltaAxis0(vertical.GetInlineEnd(kBox), vertical.GetInlineStart(kBox)), 8);
  // NaN is unequal even to itself, so EXPECT_EQ could not check this.
  EXPECT_TRUE(std::isnan(level.GetInlineSize({0, 0, 0, 0}))) << "a box that is all zero has no place";
}

TEST(ReadingFrame, AnyBlockReadsLikeAnUprightOneOnceTurned) {
  // Upright, the next word starts 45 - 40 = 5 further on, and the next line lies 90 - 88 = 2 lower
  // and starts 17 - 10 = 7 further in.
  const CJXQDFLR_Rect word{10, 40, 90, 100}, next_word{45, 60, 91, 99}, next_line{17, 50, 78, 88};
  for (const EdgeRow& row : kEdges) {
    for (const WritingDirection direction : kDirections) {
      const ReadingFrame frame({row.rotation, direction});
      const CJXQDFLR_Rect on_page = frame.Back(word);
      EXPECT_EQ(frame.Turn(on_page), word);
      EXPECT_EQ(frame.GapAlong(on_page, frame.Back(next_word)), 5);
      EXPECT_EQ(frame.GapAcross(on_page, frame.Back(next_line)), 2);
      EXPECT_EQ(frame.Inset(frame.Back(next_line), on_page, kLineStart), 7);
      const BlockOrientation block = frame.orientation();
      EXPECT_TRUE(OverlapAcrossLinesByRatio(on_page, frame.Back(next_word), block, 1));
      EXPECT_FALSE(OverlapAcrossLinesByRatio(on_page, frame.Back(next_line), block, 0));
    }
  }
}

TEST(ReadingFrame, SameRowAtItsThresholds) {
  const CJXQDFLR_Rect word{0, 5, 0, 10};
  EXPECT_TRUE(SameRow(word, {9, 12, 9, 30}, 0.2f));
  EXPECT_FALSE(SameRow(word, {9, 12, 9, 30}, 0.21f));
  // The middles, 5 and 9.9, each lie inside the other box's height. In the next check they are 5
  // and 10, exactly on the ends, which is not enough.
  EXPECT_TRUE(HaveMiddlesInRow(word, {9, 12, 4.9f, 14.9f}));
  EXPECT_FALSE(HaveMiddlesInRow(word, {9, 12, 5, 15}));
  EXPECT_FALSE(SameRow(word, {}, 0));
}

}  // namespace
}  // namespace layout
