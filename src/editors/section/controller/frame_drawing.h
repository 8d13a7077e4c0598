#pragma once

// Draws the frames around text boxes and sections, with the handles by which they are dragged.

#include <array>
#include <span>

#include "base/geometry.h"
#include "graphics/bitmap/pixel_format.h"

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
