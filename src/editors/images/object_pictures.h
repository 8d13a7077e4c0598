#pragma once

// Renders edited images and paths as bitmaps for the clipboard and the application.

#include <cstdint>
#include <memory>
#include <vector>

#include "base/geometry.h"
#include "graphics/bitmap/bitmap.h"

class CJXQPDF_EditHandle;

struct ImageExportOptions {
  enum class Mode { AsStored = 0, ToPage = 1, ToPageAlso = 2 };
  enum class Resolution { OfImage = 0, Exact = 1, AtLeast = 2 };

  bool ResamplesToPage() const { return mode != Mode::AsStored; }
  // Returns the pixels per unit of the page.
  float Density() const { return static_cast<float>(dpi) / 72 * zoom; }

  Mode mode = Mode::AsStored;
  int dpi = 72;
  float zoom = 1;
  uint32_t background = 0xFFFFFFFF;  // behind an image with a mask
  bool as_shown = false;             // rotated as on the page
  Resolution resolution = Resolution::OfImage;
  bool with_opacity = false;
};

// Returns the settings of the application for copied images. They also determine the size of pasted pictures.
ImageExportOptions& SharedImageExportSettings();

// Renders paths into one bitmap, where each has its place as on the page. Returns null for an empty list, if
// a path has been removed, or if the bitmap would be too large.
std::shared_ptr<CJXQ_DIBitmap> RenderPathsToBitmap(const std::vector<CJXQPDF_EditHandle*>& paths);

namespace editors {

// Returns the rectangle for a picture of this size in points. Its upper left corner, as the page is shown, is
// at `point`; a picture that would not fit on the page is made smaller.
CJXQ_FloatRect PictureRectAt(const CJXQ_FloatRect& page_box, int rotation, CJXQ_PointF point, float width,
                             float height);

}  // namespace editors
