#pragma once

// Draws the frames around text boxes and sections, with the handles by which they are dragged.

#include <array>
#include <span>

#include "base/geometry.h"
#include "graphics/bitmap/pixel_format.h"

class CJXQ_PathData;
class CJXQ_RenderDevice;

namespace editors {

// Sizes that stay the same on the screen, in units of the page. The scale is in device pixels per unit.
struct HandleSizes {
  explicit HandleSizes(float scale);

  float grab;         // how far beside a frame a press still counts
  float half_handle;  // of the resize handles
  float stalk;        // from the frame's top towards the rotation handle
  float stalk_gap;    // above the frame
  float turn_radius;  // of the rotation handle
};

// The handles stand around a frame, by the numbers of drag_geometry.h.
std::array<CJXQ_FloatRect, 8> HandleRectsOf(const CJXQ_FloatRect& frame, const HandleSizes& sizes);
CJXQ_FloatRect RotateHandleRectOf(const CJXQ_FloatRect& frame, const HandleSizes& sizes);

// Returns what a selection frame with its handles may cover, for repainting.
CJXQ_FloatRect AreaOfSelectionFrame(const CJXQ_FloatRect& rect, float scale);

// Draws a solid line of this width, and fills what it surrounds unless `fill` is 0.
void StrokePath(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix, const CJXQ_PathData& path,
                pdf::Argb color, float width = 0, pdf::Argb fill = 0);

class FramePainter {
 public:
  FramePainter(CJXQ_RenderDevice& device, const CJXQ_Matrix& upright_to_device)
      : device_(device), matrix_(upright_to_device) {}

  // An empty box has no frame.
  void DrawBoxFrame(const CJXQ_FloatRect& rect, pdf::Argb color) const;
  void DrawRect(const CJXQ_FloatRect& rect, pdf::Argb color) const;
  // Draws the frame with its resize handles and the one that turns it.
  void DrawSelectionFrame(const CJXQ_FloatRect& rect, float scale, std::span<const CJXQ_FloatRect> handles,
                          pdf::Argb color) const;

 private:
  CJXQ_RenderDevice& device_;
  const CJXQ_Matrix& matrix_;
};

}  // namespace editors
