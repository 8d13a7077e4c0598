/*
 * Looks for the colour behind a box from the topmost object down: text, small overlaps and
 * see-through shapes are passed over, while an image or shading ends the search without an answer.
 */
#include "pdf/page/solid_ground.h"

#include <ranges>

#include "pdf/page/page_objects.h"
#include "pdf/page/path_object.h"

namespace pdf {

std::optional<Argb> GroundUnder(const CJXQ_FloatRect& box, const CJXQPDF_PageObjects& page) {
  constexpr float kMost = 0.5f;
  for (const auto& object : page.GetObjects() | std::views::reverse) {
    if (object->IsText()) continue;
    CJXQ_FloatRect common = object->GetPaintedBox().Intersected(box);
    if (!object->clip_path.IsNull()) common.Intersect(object->clip_path.GetClipBox());
    // Of a box 100 by 10, an object must cover more than 500 within its clip.
    if (common.Width() * common.Height() <= kMost * box.Width() * box.Height()) continue;
    if (object->IsImage() || object->IsShading()) return {};
    const CJXQPDF_PathObject* const path = object->AsPath();
    if (!path || !path->IsFilled() || path->general_state.GetFillAlpha() < 1 || path->color_state.IsNull() ||
        !path->path.PointInFill(box.Center(), path->fill_rule, &path->matrix))
      continue;
    // A fill colour that gives no RGB lets the search go on to the object beneath.
    if (const std::optional<Rgb8> color = path->color_state->fill_color.GetRGB())
      return kOpaqueBlack | color->AsRgbWord();
  }
  return kOpaqueWhite;
}

}  // namespace pdf
