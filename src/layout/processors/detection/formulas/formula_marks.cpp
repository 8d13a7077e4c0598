/*
 * Judges by shape, colour and, where needed, a tiny rendering whether paths and images are dark
 * enough to belong to a formula. Cheap tests come first; for paths, rendering is left to larger
 * ones that are neither rules nor dots. A luma of 80 divides dark from light for both.
 */
#include "layout/processors/detection/formulas/formula_marks.h"

#include <algorithm>

#include "layout/elements/content_element.h"
#include "layout/elements/ink/dominant_color.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_rendering.h"

namespace layout {
namespace {

constexpr float kSmallPicture = 15, kDark = 80;

// Whether something shows between the white and the transparent.
bool HasFaintInk(ArgbPixels pixels) {
  bool found = false;
  pixels.ForEach(pixels.Bounds(), [&](Argb pixel) { found |= pixel >> 24 != 0xFF && pixel != 0x00FFFFFF; });
  return found;
}

}  // namespace

// Pure red gives 76.2 and counts as dark; pure green gives 149.7 and does not.
float LumaOf(Argb color) {
  return 0.299f * static_cast<float>(pdf::RedOf(color)) + 0.587f * static_cast<float>(pdf::GreenOf(color)) +
         0.114f * static_cast<float>(pdf::BlueOf(color));
}

std::optional<Argb> SmallPictureColor(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
  // An element 60 long is pictured at a quarter; smaller ones are never enlarged.
  const float scale = std::min(kSmallPicture / box.LongSide(), 1.0f);
  const std::optional<ElementPicture> picture = RenderElementToBitmap(element, box, scale);
  if (!picture) return std::nullopt;
  const Argb color =
      EstimateBackgroundColor(picture->bitmap, {.scale = scale}, element.GetVersion()).value_or(0);
  // White with faint ink becomes 0, which is black to LumaOf, so faint strokes still count as
  // dark.
  return (color & 0xFFFFFF) == 0xFFFFFF && HasFaintInk(picture->bitmap) ? 0 : color;
}

bool IsDarkPath(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
  if (!element.IsPath()) return false;
  if (box.IsRuleLike() || box.IsDotLike()) return true;
  // Without a colour a small path counts as dark; a larger one that yields no picture does not.
  if (box.LongSide() <= kSmallPicture) return LumaOf(GetElementColor(element).value_or(0)) <= kDark;
  const std::optional<Argb> color = SmallPictureColor(element, box);
  return color && LumaOf(*color) <= kDark;
}

bool IsDarkOrSmallImage(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
  constexpr float kSmall = 30;                                      // points
  constexpr PerEdition<float> kLeastAspect{.full = 0, .lite = 10};  // of the others
  if (!element.IsImage() || box.HasNaN()) return false;
  if (box.LongSide() < kSmall) return true;
  // In the lite edition an image of 100 by 12 fails, as 100 is below 120.
  if (box.Width() < kLeastAspect[element.GetVersion()] * box.Height()) return false;
  const std::optional<Argb> color = GetElementColor(element);
  return !color || LumaOf(*color) <= kDark;
}

}  // namespace layout
