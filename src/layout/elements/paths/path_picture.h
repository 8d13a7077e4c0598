#pragma once

// A path rendered small and alone, to see how much of its box it really covers.

#include <memory>
#include <optional>

#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"
#include "layout/elements/ink/argb_pixels.h"

namespace layout {

inline constexpr int kFaintestInk = 16;  // the alpha below which a pixel counts as transparent

class PathPicture {
 public:
  // Returns nothing when the box has no extent.
  static std::optional<PathPicture> Render(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box,
                                           float scale);
  // Draws about a thousand pixels. Returns nothing when the path is too narrow to have an inside.
  static std::optional<PathPicture> RenderThumbnail(const CJXQDFLR_PathElement& path,
                                                    const CJXQDFLR_Rect& box, bool enlarge_tiny);
  // The same; only a path that is all one shape is enlarged.
  static std::optional<PathPicture> RenderThumbnail(const CJXQDFLR_PathElement& path,
                                                    const CJXQDFLR_Rect& box);

  float scale() const { return scale_; }
  PixelRect bounds() const { return pixels_.Bounds(); }
  int AlphaAt(int x, int y) const { return static_cast<int>(pixels_.At(x, y) >> 24); }

  // Both take a box within the bounds.
  float TransparentShare(const PixelRect& box) const;
  // The stretches of `axis` in which some pixel of the box has an alpha above `level`.
  CJXQDFLR_IntRangeSet InkedStretches(const PixelRect& box, Axis axis, int level) const;

 private:
  PathPicture(std::shared_ptr<const CJXQ_DIBitmap> bitmap, float scale)
      : bitmap_(std::move(bitmap)), pixels_(*bitmap_), scale_(scale) {}

  std::shared_ptr<const CJXQ_DIBitmap> bitmap_;
  ArgbPixels pixels_;
  float scale_;
};

}  // namespace layout
