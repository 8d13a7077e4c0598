// The badge of an image that its author has marked as important.

#include <cmath>

#include "graphics/device/render_device.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/cache/page_image_cache.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/page.h"
#include "pdf/render/page/image_renderer.h"
#include "pdf/render/page/render_context.h"
#include "pdf/render/page/render_status.h"

namespace {

constexpr pdf::Argb kGold = 0xFFFFCB4F;
constexpr pdf::Argb kFrameGrey = 0xFF5E5E5E;

// In user space.
constexpr CJXQ_PointF kInset{31.111113f, 33.333336f};
constexpr float kStarRadius = 11.111112f;
// Larger than the star, so that a white rim of the same shape is left around the gold.
constexpr float kBackingRadius = 17.777779f;
constexpr float kFrameWidth = 2;
constexpr float kFrameDash = 6;

// Successive corners lie 144 degrees apart, as from 90 to 234 and on to 378, which is 18. Each
// line thus skips a corner and the outline crosses itself. The winding rule is needed to fill the
// middle as well; even-odd would leave a hole there.
CJXQ_PathData Pentagram(CJXQ_PointF centre, float radius) {
  CJXQ_PathData star;
  for (const float degrees : {90, 234, 18, 162, 306}) {
    const float angle = base::DegreesToRadians(degrees);
    star.AppendPoint({centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle),
                      star.empty() ? pdf::PointKind::Move : pdf::PointKind::Line});
  }
  star.CloseFigure();
  return star;
}

// In the corner that the turned page shows at the top right.
CJXQ_PointF BadgeCentre(const CJXQ_FloatRect& box, int quarter_turns) {
  // After one clockwise turn the box's top left corner is at the top right, so the badge goes to
  // left + 31.1 and top - 33.3. After two turns it is the bottom left corner, after three the
  // bottom right.
  return {quarter_turns == 1 || quarter_turns == 2 ? box.left + kInset.x : box.right - kInset.x,
          quarter_turns >= 2 ? box.bottom + kInset.y : box.top - kInset.y};
}

}  // namespace

void CJXQPDF_ImageRenderer::DrawEmphasisMark() const {
  const CJXQPDF_Dictionary* state = object_.general_state ? object_.general_state->dictionary : nullptr;
  if (!state || state->GetIntegerFor("JXQ_ImportantFlag") != 1) return;

  CJXQ_RenderDevice& device = status_.device();
  const CJXQPDF_PageImageCache* cache = status_.run().context.image_cache();
  CJXQ_FloatRect box = object_.matrix.GetUnitRect();
  // Without an image cache there is no page to ask, and the badge is placed as on an unturned one.
  const CJXQ_PointF centre = BadgeCentre(box, cache ? cache->page().GetRotation() : 0);
  const pdf::FillMode filled{.rule = pdf::FillRule::Winding};
  device.DrawPath(Pentagram(centre, kBackingRadius), &object_to_device_, nullptr, pdf::kOpaqueWhite, 0,
                  filled);
  device.DrawPath(Pentagram(centre, kStarRadius), &object_to_device_, nullptr, kGold, 0, filled);

  // A stroke lies half on either side of its path. Moved out by 1, the frame of width 2 covers the
  // band from 0 to 2 outside the image and hides none of it.
  box.Inflate(kFrameWidth / 2, kFrameWidth / 2);
  CJXQ_PathData frame;
  frame.AppendRect(box.left, box.bottom, box.right, box.top);
  const CJXQ_StrokeStyleData dashed{.line_width = kFrameWidth, .dashes = {kFrameDash, kFrameDash}};
  device.DrawPath(frame, &object_to_device_, &dashed, 0, kFrameGrey, {});
}
