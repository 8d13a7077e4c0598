/*
 * Turns writing directions and block rotations into page directions, and boxes into a frame where
 * text runs right and lines go down. A ReadingFrame works out sides and signs once; its turns then
 * only pick an axis and negate ranges. The line tests at the end measure across the lines.
 */
#include "layout/basics/orientation.h"

namespace layout {
namespace {

// The position is the number of clockwise quarter turns from kRight, and the modulo arithmetic
// below relies on this order.
constexpr std::array kClockwise{PageDirection::kRight, PageDirection::kDown, PageDirection::kLeft,
                                PageDirection::kUp};

PageDirection DirectionWhenUpright(WritingDirection direction) {
  switch (direction) {
    case WritingDirection::kLeftToRight:
      return PageDirection::kRight;
    case WritingDirection::kRightToLeft:
      return PageDirection::kLeft;
    case WritingDirection::kVerticalRightToLeft:
    case WritingDirection::kVerticalLeftToRight:
      return PageDirection::kDown;
    case WritingDirection::kUndetermined:
      return PageDirection::kUndetermined;
    case WritingDirection::kOblique:
      return PageDirection::kOblique;
    case WritingDirection::kNone:
      break;
  }
  return PageDirection::kNone;
}

CJXQDFLR_FloatRange Times(const CJXQDFLR_FloatRange& range, float sign) {
  // Negating swaps the ends, so that the range still ascends: 2 to 5 becomes -5 to -2.
  return sign > 0 ? range : CJXQDFLR_FloatRange{-range.hi, -range.lo};
}

}  // namespace

int DirectionCodeIndex(PageDirection direction) {
  const auto found = std::ranges::find(kClockwise, direction);
  return found == kClockwise.end() ? -1 : static_cast<int>(found - kClockwise.begin());
}

PageDirection DirectionCodeAt(int index) {
  // Takes the -1 of a failed lookup to kNone.
  return index >= 0 && index < 4 ? kClockwise[index] : PageDirection::kNone;
}

PageDirection CJXQ_BlockOrientationData::GetDirectionCode() const {
  if (rotation_ == BlockRotation::kOblique) return PageDirection::kOblique;
  const PageDirection upright = DirectionWhenUpright(direction_);
  const int index = DirectionCodeIndex(upright);
  if (index < 0 || rotation_ == BlockRotation::kUndetermined) return upright;
  const int turned = (index + QuarterTurns()) % 4;
  // Mirroring swaps down and up and keeps right and left: left-to-right text with a mirrored
  // quarter turn has index 1, which becomes 3, kUp.
  return DirectionCodeAt(IsMirrored() ? (4 - turned) % 4 : turned);
}

CJXQ_BlockOrientationData CJXQ_BlockOrientationData::WithDefaults() const {
  // Each half is filled in by itself, and kOblique counts as known.
  const bool has_rotation = rotation_ != BlockRotation::kNone && rotation_ != BlockRotation::kUndetermined;
  const bool has_direction =
      direction_ != WritingDirection::kNone && direction_ != WritingDirection::kUndetermined;
  return {has_rotation ? rotation_ : BlockRotation::kUpright,
          has_direction ? direction_ : WritingDirection::kLeftToRight};
}

ReadingFrame::ReadingFrame(BlockOrientation orientation, std::optional<ElementRectRotation> rotation)
    : orientation_(orientation), rotation_(rotation) {
  for (const LogicalEdge edge : {kLineStart, kFoot, kLineEnd, kHead}) {
    sides_[edge] = orientation.MapEdge(edge);
    signs_[edge] = orientation.Sign(edge);
  }
  // Must follow the loop, since LineAxis() and Sign() read the arrays it fills.
  is_page_ = LineAxis() == Axis::X && Sign(kLineStart) > 0 && Sign(kFoot) > 0;
}

CJXQDFLR_Rect ReadingFrame::Turned(const CJXQDFLR_Rect& rect) const {
  // For upright vertical text read right to left, lines start at the top and the foot is on the
  // left: x 10 to 12, y 700 to 800 becomes x -800 to -700, y 10 to 12.
  return CJXQDFLR_Rect::FromRanges(Axis::X, Times(Along(rect), Sign(kLineStart)),
                                   Times(Across(rect), Sign(kFoot)));
}

CJXQDFLR_Rect ReadingFrame::TurnedBack(const CJXQDFLR_Rect& turned) const {
  // Negation undoes itself, so the same signs serve both ways.
  return CJXQDFLR_Rect::FromRanges(LineAxis(), Times(turned.Horizontal(), Sign(kLineStart)),
                                   Times(turned.Vertical(), Sign(kFoot)));
}

bool OverlapAcrossLinesByRatio(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, BlockOrientation orientation,
                               float ratio) {
  const CJXQDFLR_FloatRange first = orientation.GetBlockRange(a), second = orientation.GetBlockRange(b);
  const float overlap = first.Intersection(second).Length();
  // A ratio out of range asks for the strictest test. Ranges 0 to 10 and 6 to 16 share 4, and
  // twice that passes for 0.5 but not for 0.9.
  if (ratio < 0 || ratio > 1) ratio = 1;
  return 2 * overlap >= std::min(first.Length(), second.Length()) * ratio;
}

bool CentresAcrossLinesClose(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, BlockOrientation orientation) {
  const CJXQDFLR_FloatRange first = orientation.GetBlockRange(a), second = orientation.GetBlockRange(b);
  // The thinner box sets the tolerance: thicknesses of 10 and 4 allow 2 units.
  return FloatNearlyEqual(first.Center(), second.Center(), 0.5f * std::min(first.Length(), second.Length()));
}

}  // namespace layout
