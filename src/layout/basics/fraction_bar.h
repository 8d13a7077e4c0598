#pragma once

#include "layout/basics/geometry.h"

namespace layout {

// Where text stands at the bar of a fraction. Boxes are turned so that the text runs to the right.
//
//            a
//   beside  ---
//            b
enum class PlaceAtBar : uint8_t { kElsewhere, kAbove, kBelow, kBeside };

// `size` is that of the type: what is further above or below belongs to other lines.
inline PlaceAtBar FindPlaceAtBar(const CJXQDFLR_Rect& text, const CJXQDFLR_Rect& bar, float size) {
  constexpr float kOverhang = 1;  // in points, of slanted letters
  constexpr float kThinSign = 1;  // in points, from the middle of a minus
  // Of the text's height: a blank to write on hangs lower beside its word.
  constexpr float kFoot = 0.25f, kHead = 0.15f;
  if (bar.Horizontal().Inflated(kOverhang, kOverhang).Contains(text.Horizontal())) {
    if (-text.Vertical().Intersection(bar.Vertical()).Length() > size) return PlaceAtBar::kElsewhere;
    return text.Center().y > bar.Center().y ? PlaceAtBar::kAbove : PlaceAtBar::kBelow;
  }
  CJXQDFLR_FloatRange middle = text.Vertical().Deflate(kFoot * text.Height(), kHead * text.Height());
  middle.Union(CJXQDFLR_FloatRange::At(text.Center().y).Inflated(kThinSign, kThinSign));
  const bool is_beside = text.left >= bar.right || text.right <= bar.left;
  return is_beside && middle.Contains(bar.Vertical()) ? PlaceAtBar::kBeside : PlaceAtBar::kElsewhere;
}

// A full stop or comma behind the fraction, on the baseline of its line, is level with the denominator.
// `size` is that of the type.
inline bool IsStopBehindBar(const CJXQDFLR_FloatRange& text, const CJXQDFLR_FloatRange& bar, float size) {
  constexpr float kWidest = 0.35f, kFarthest = 0.6f, kNearest = -0.1f;
  const float gap = text.lo - bar.hi;
  return text.Length() < kWidest * size && gap < kFarthest * size && gap > kNearest * size;
}

}  // namespace layout
