#pragma once

// Which way a block of text is read. Rules ask for the start of a line or the head of a block, never for
// "left" or "top", and so work unchanged on right-to-left, vertical and turned text.

#include <optional>

#include "layout/basics/geometry.h"
#include "layout/basics/turns.h"

namespace layout {

// How lines run and follow each other, seen with the content upright.
enum class WritingDirection : uint16_t {
  kNone = 0,
  kLeftToRight = 0x100,
  kRightToLeft = 0x200,
  kVerticalRightToLeft = 0x300,  // lines run down, the first one on the right
  kVerticalLeftToRight = 0x400,
  kUndetermined = 0x8000,
  kOblique = 0xF000,
};

// Which way text runs on the page, its turn included.
enum class PageDirection : uint16_t {
  kNone = 0,
  kRight = 0x100,
  kDown = 0x200,
  kLeft = 0x300,
  kUp = 0x400,
  kUndetermined = 0x8000,
  kOblique = 0xF000,
};

// The clockwise quarter turns from kRight, or -1; and back, or kNone.
int DirectionCodeIndex(PageDirection direction);
PageDirection DirectionCodeAt(int index);

// How the content lies on the page, whichever way its lines run; the turns are clockwise. Mirrored content
// has its lines in reverse order.
enum class BlockRotation : uint8_t {
  kNone = 0,
  kUpright = 1,
  kQuarterTurn = 2,
  kHalfTurn = 3,
  kThreeQuarterTurns = 4,
  kMirroredUpright = 9,
  kMirroredQuarterTurn = 10,
  kMirroredHalfTurn = 11,
  kMirroredThreeQuarterTurns = 12,
  kUndetermined = 14,
  kOblique = 15,
};

// For upright Latin text: left, bottom, right, top.
enum LogicalEdge : uint8_t { kLineStart, kFoot, kLineEnd, kHead };

class CJXQ_BlockOrientationData {
 public:
  // Makes an upright block that is read from left to right.
  constexpr CJXQ_BlockOrientationData() = default;
  constexpr CJXQ_BlockOrientationData(BlockRotation rotation, WritingDirection direction)
      : direction_(direction), rotation_(rotation) {}
  static constexpr CJXQ_BlockOrientationData Unset() {
    return {BlockRotation::kNone, WritingDirection::kNone};
  }

  bool operator==(const CJXQ_BlockOrientationData&) const = default;

  constexpr BlockRotation GetRotation() const { return rotation_; }
  constexpr WritingDirection GetWritingDirection() const { return direction_; }
  constexpr int QuarterTurns() const { return (static_cast<int>(rotation_) + 3) % 4; }
  constexpr bool IsMirrored() const { return static_cast<int>(rotation_) & 8; }
  PageDirection GetDirectionCode() const;

  // Serves boxes that have been turned upright already.
  [[nodiscard]] constexpr CJXQ_BlockOrientationData Unturned() const {
    return {BlockRotation::kUpright, direction_};
  }
  // Returns upright and left to right where it says nothing.
  [[nodiscard]] CJXQ_BlockOrientationData WithDefaults() const;

  // A direction that is none of the four maps like left to right.
  constexpr Side MapEdge(LogicalEdge edge) const {
    const int upright = ((IsMirrored() ? 4 - edge : edge) + 4 - QuarterTurns()) % 4;
    switch (direction_) {
      case WritingDirection::kRightToLeft:
        return base::kSides[(6 - upright) % 4];
      case WritingDirection::kVerticalRightToLeft:
        return base::kSides[(upright + 3) % 4];
      case WritingDirection::kVerticalLeftToRight:
        return base::kSides[3 - upright];
      default:
        return base::kSides[upright];
    }
  }
  // The axis along which the lines run.
  constexpr Axis LineAxis() const { return AxisOf(MapEdge(kLineStart)); }
  // Returns +1 when coordinates grow from this edge into the block, else -1.
  constexpr float Sign(LogicalEdge edge) const {
    return MapEdge(edge) == LowSide(AxisOf(MapEdge(edge))) ? 1 : -1;
  }

  // The extent along the lines, and across them.
  constexpr CJXQDFLR_FloatRange SelectAxisPair(const CJXQDFLR_Rect& rect) const {
    return Along(rect, LineAxis());
  }
  constexpr CJXQDFLR_FloatRange GetBlockRange(const CJXQDFLR_Rect& rect) const {
    return Across(rect, LineAxis());
  }
  // These three return NaN for a box that is all zero.
  float GetInlineSize(const CJXQDFLR_Rect& rect) const { return SelectAxisPair(rect.NullIfZero()).Length(); }
  float GetInlineStart(const CJXQDFLR_Rect& rect) const {
    return rect.NullIfZero().Edge(MapEdge(kLineStart));
  }
  float GetInlineEnd(const CJXQDFLR_Rect& rect) const { return rect.NullIfZero().Edge(MapEdge(kLineEnd)); }
  // Returns how far `a` lies beyond `b` in the direction of the line.
  constexpr float SignedDeltaAxis0(float a, float b) const { return (a - b) * Sign(kLineStart); }
  constexpr CJXQDFLR_Rect MakeOrientedRecord(CJXQDFLR_FloatRange along, CJXQDFLR_FloatRange across) const {
    return CJXQDFLR_Rect::FromRanges(LineAxis(), along, across);
  }

 private:
  WritingDirection direction_ = WritingDirection::kLeftToRight;
  BlockRotation rotation_ = BlockRotation::kUpright;
};

template <class Data>
using CJXQ_Orientation = Data;
using IJXQDFLR_BlockOrientation = CJXQ_BlockOrientationData;
using BlockOrientation = CJXQ_Orientation<CJXQ_BlockOrientationData>;  // what our code calls it

// An orientation worked out once for a block, to measure many boxes with. `Turn` goes one step further: it
// makes the text run right and the lines go down, so that a rule can say "above" and mean it for vertical
// Japanese too.
class ReadingFrame {
 public:
  // With a `rotation`, BoxOf(element, frame) reads the boxes of a slanted block levelled.
  explicit ReadingFrame(BlockOrientation orientation = {}, std::optional<ElementRectRotation> rotation = {});

  BlockOrientation orientation() const { return orientation_; }
  const std::optional<ElementRectRotation>& rotation() const { return rotation_; }

  Axis LineAxis() const { return AxisOf(sides_[kLineStart]); }
  Side SideOf(LogicalEdge edge) const { return sides_[edge]; }
  // Returns +1 when coordinates grow from this edge into the block, else -1.
  float Sign(LogicalEdge edge) const { return signs_[edge]; }

  // Both take page coordinates; the ranges ascend.
  CJXQDFLR_FloatRange Along(const CJXQDFLR_Rect& rect) const { return layout::Along(rect, LineAxis()); }
  CJXQDFLR_FloatRange Across(const CJXQDFLR_Rect& rect) const { return layout::Across(rect, LineAxis()); }
  float Edge(const CJXQDFLR_Rect& rect, LogicalEdge edge) const { return rect.Edge(sides_[edge]); }

  // Returns how much further from `edge` of the block `a` begins than `b`: an indent, for kLineStart.
  float Inset(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, LogicalEdge edge) const {
    return (Edge(a, edge) - Edge(b, edge)) * Sign(edge);
  }
  // The blank between a box and the next one in its line, or in the next line. Negative when they overlap.
  float GapAlong(const CJXQDFLR_Rect& first, const CJXQDFLR_Rect& next) const {
    return (Edge(next, kLineStart) - Edge(first, kLineEnd)) * Sign(kLineStart);
  }
  float GapAcross(const CJXQDFLR_Rect& first, const CJXQDFLR_Rect& next) const {
    return (Edge(next, kHead) - Edge(first, kFoot)) * Sign(kHead);
  }

  // Both only swap and negate coordinates, which is exact: every threshold decides as it would on the page.
  CJXQDFLR_Rect Turn(const CJXQDFLR_Rect& rect) const { return is_page_ ? rect : Turned(rect); }
  CJXQDFLR_Rect Back(const CJXQDFLR_Rect& turned) const { return is_page_ ? turned : TurnedBack(turned); }

 private:
  CJXQDFLR_Rect Turned(const CJXQDFLR_Rect& rect) const;
  CJXQDFLR_Rect TurnedBack(const CJXQDFLR_Rect& turned) const;

  BlockOrientation orientation_;
  std::optional<ElementRectRotation> rotation_;
  bool is_page_;  // text runs right and lines go down already
  std::array<Side, 4> sides_;
  std::array<float, 4> signs_;
};

// Two tests of whether boxes stand in one line: twice their overlap across the line is at least `ratio` (0 to
// 1) of the thinner one; their middles are less than half the thinner one apart.
bool OverlapAcrossLinesByRatio(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, BlockOrientation orientation,
                               float ratio);
bool CentresAcrossLinesClose(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, BlockOrientation orientation);

// The same two for boxes that a ReadingFrame has turned.
inline bool SameRow(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, float ratio) {
  return OverlapAcrossLinesByRatio(a, b, {}, ratio);
}
inline bool HaveMiddlesInRow(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  return CentresAcrossLinesClose(a, b, {});
}

}  // namespace layout
