/*
 * Holds the classifier to its limits with one table of rules around the same square text, whose
 * equal sides let it serve upright, turned and vertical reading alike. The first five rows walk up
 * through the heights; the rest change the writing direction or the rotation.
 */
#include "layout/textrun/decorations/rule_position.h"

#include <gtest/gtest.h>

namespace layout {
namespace {

TEST(RulePosition, GoesByTheHeightWithinTheText) {
  constexpr auto kRightToLeft = WritingDirection::kRightToLeft;
  constexpr auto kVertical = WritingDirection::kVerticalRightToLeft;
  const struct {
    const char* what;
    BlockOrientation orientation;
    // For upright text the limits lie at 4 for the rule's upper edge and at 9 for its lower one.
    // Both are exclusive, so exactly 4 or 9 gives a strikeout.
    CJXQDFLR_Rect rule;  // left, right, bottom, top; the text is 12 high and wide
    Decoration decoration;
  } cases[] = {
      {"at the foot", {}, {0, 12, -1, 0}, Decoration::kUnderline},
      {"just below a third", {}, {0, 12, 3, 3.9f}, Decoration::kUnderline},
      {"at a third", {}, {0, 12, 3, 4}, Decoration::kLineThrough},
      {"just below the upper quarter", {}, {0, 12, 9, 9.5f}, Decoration::kLineThrough},
      {"in it", {}, {0, 12, 9.1f, 9.5f}, Decoration::kOverline},
      {"read from the right", {BlockRotation::kUpright, kRightToLeft}, {0, 12, 0, 1}, Decoration::kUnderline},
      {"turned clockwise",
       {BlockRotation::kQuarterTurn, WritingDirection::kLeftToRight},
       {0, 1, 0, 12},
       Decoration::kUnderline},
      {"on its head",
       {BlockRotation::kHalfTurn, WritingDirection::kLeftToRight},
       {0, 12, 11, 12},
       Decoration::kUnderline},
      {"right of vertical text",
       {BlockRotation::kUpright, kVertical},
       {12, 13, 0, 12},
       Decoration::kOverline},
      {"left of vertical text", {BlockRotation::kUpright, kVertical}, {-1, 0, 0, 12}, Decoration::kUnderline},
  };
  // A mismatch does not end the test, so one run reports all rows that fail.
  for (const auto& c : cases) {
    EXPECT_EQ(ClassifyRulePosition(c.rule, {0, 12, 0, 12}, c.orientation), c.decoration) << c.what;
  }
}

}  // namespace
}  // namespace layout
