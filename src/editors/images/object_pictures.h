#pragma once

// Edited images and paths as bitmaps, for the clipboard and the application.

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
  // Pixels for a unit of the page.
  float Density() const { return static_cast<float>(dpi) / 72 * zoom; }

  Mode mode = Mode::AsStored;
  int dpi = 72;
  float zoom = 1;
  uint32_t background = 0xFFFFFFFF;  // behind an image with a mask
  bool as_shown = false;             // turned as on the page, else upright
  Resolution resolution = Resolution::OfImage;
  bool with_opacity = false;
};

// What the application has set for all copies, and for the size of pasted pictures.
ImageExportOptions& SharedImageExportSettings();

// All paths in one picture, each where it stands on the page. Null for an empty list, if one of them is no
// longer there, and if the picture would be too large.
std::shared_ptr<CJXQ_DIBitmap> RenderPathsToBitmap(const std::vector<CJXQPDF_EditHandle*>& paths);

namespace editors {

// The rectangle for a picture of that size in points, whose upper left corner, as the page is shown, is at
// `point`. What goes beyond the page's box is shrunk.
CJXQ_FloatRect PictureRectAt(const CJXQ_FloatRect& page_box, int rotation, CJXQ_PointF point, float width,
                             float height);

}  // namespace editors
