#pragma once

// Text is edited upright. On its page the box is then turned about the centre of the page, not its own.

#include <algorithm>
#include <cmath>
#include <optional>

#include "pdf/page/page_objects.h"

namespace editors {

struct Margin {
  float x = 0, y = 0;

  friend constexpr Margin operator+(Margin margin, float reach) {
    return {margin.x + reach, margin.y + reach};
  }
};

// Frames are drawn this far outside their text.
inline constexpr Margin kFrameMargin{.x = 3.0f, .y = 0.75f};

// Transforms a way, which has a direction and a length, but no place.
inline CJXQ_PointF TransformWay(const CJXQ_Matrix& matrix, CJXQ_PointF way) {
  return {matrix.a * way.x + matrix.c * way.y, matrix.b * way.x + matrix.d * way.y};
}

// Returns whether what is turned so runs along neither side of the page, as many watermarks do.
inline bool IsSlanted(const CJXQ_Matrix& turn) {
  constexpr float kSkewedScan = 0.1f;
  return std::min(std::abs(turn.a), std::abs(turn.b)) > kSkewedScan;
}

class TurnedBox {
 public:
  TurnedBox(const CJXQ_FloatRect& rect, float degrees, const CJXQPDF_PageObjects& page)
      : rect_(rect.Normalized()),
        turn_(MakeRectCenterRotationMatrix(page.GetBBox(), degrees)),
        turn_back_(MakeRectCenterRotationMatrix(page.GetBBox(), degrees, /*reverse=*/true)) {}

  const CJXQ_FloatRect& Rect() const { return rect_; }
  CJXQ_FloatRect Rect(Margin margin) const {
    CJXQ_FloatRect rect = rect_;
    rect.Inflate(margin.x, margin.y);
    return rect;
  }

  // These lead from the upright text to the page, and back.
  const CJXQ_Matrix& ToPage() const { return turn_; }
  const CJXQ_Matrix& FromPage() const { return turn_back_; }

  std::optional<TurnedBox> IfSlanted() const {
    return IsSlanted(turn_) ? std::optional(*this) : std::nullopt;
  }

  // Returns whether the box, grown by the margin, holds a point of the page.
  bool Holds(CJXQ_PointF point, Margin margin = {}) const {
    const CJXQ_PointF upright = turn_back_.Transform(point);
    return Rect(margin).ContainsPoint(upright.x, upright.y);
  }
  // The bounds of the turned corners.
  CJXQ_FloatRect OnPage(Margin margin = {}) const { return turn_.TransformRect(Rect(margin)); }

 private:
  CJXQ_FloatRect rect_;
  CJXQ_Matrix turn_, turn_back_;
};

}  // namespace editors
