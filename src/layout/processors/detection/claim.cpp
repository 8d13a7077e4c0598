/*
 * Tells a path or image that lies behind the page from content that may join a region, by how much
 * of the page its box spans and, where it spans only one direction, by whether its colour can be
 * seen.
 */
#include "layout/processors/detection/claim.h"

#include "layout/basics/rule_thickness.h"
#include "layout/elements/ink/element_color.h"
#include "layout/processors/detection/analyzer_raster.h"

namespace layout {

bool IsPageBackground(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& page) {
  constexpr float kSlender = 10, kMost = 0.7f;
  constexpr Argb kBarelySeen = 5;  // of 255
  if (!element.IsPath() && !element.IsImage()) return false;
  const CJXQDFLR_Rect box = GetElementBox(element);
  if (box.ShortSide() < thickest::kHairline && box.LongSide() > kSlender * box.ShortSide()) return false;
  const bool is_wide = box.Width() > kMost * page.Width(), is_high = box.Height() > kMost * page.Height();
  if (is_wide && is_high) return true;
  if (!is_wide && !is_high) return false;
  const std::optional<Argb> color = GetElementColor(element);
  // The top byte is alpha: a full-width band with alpha 5 is no background, one with 6 is. Without
  // a colour the answer is no.
  return color && *color >> 24 > kBarelySeen;
}

}  // namespace layout
