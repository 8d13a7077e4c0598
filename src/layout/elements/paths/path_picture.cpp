/*
 * Renders a single path to a bitmap and reads from the alpha of the pixels how much of a box it
 * covers, and where; the scale chosen here decides how many pixels there are to judge by.
 */
#include "layout/elements/paths/path_picture.h"

#include "layout/elements/ink/kept_pictures.h"
#include "layout/elements/path_element.h"

namespace layout {

std::optional<PathPicture> PathPicture::Render(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box,
                                               float scale) {
  auto bitmap = KeptPictures::Of(path).PictureOf(path, box, scale, KeptPictures::Need::kAlpha);
  if (!bitmap) return std::nullopt;
  return PathPicture(std::move(bitmap), scale);
}

std::optional<PathPicture> PathPicture::RenderThumbnail(const CJXQDFLR_PathElement& path,
                                                        const CJXQDFLR_Rect& box, bool enlarge_tiny) {
  constexpr int kLeastSide = 3;  // pixels
  if (!box.HasArea()) return std::nullopt;
  // Area grows with the square of the scale, so the root brings a tiny box up to kJudgedPixels
  // pixels.
  const float scale = enlarge_tiny && box.LongSide() < kDefaultFontSize
                          ? std::sqrt(kJudgedPixels / box.Area())
                          : UsualScale(box);
  std::optional<PathPicture> picture = Render(path, box, scale);
  if (picture && std::min(picture->bounds().width, picture->bounds().height) < kLeastSide) picture.reset();
  return picture;
}

std::optional<PathPicture> PathPicture::RenderThumbnail(const CJXQDFLR_PathElement& path,
                                                        const CJXQDFLR_Rect& box) {
  // A path that was not taken apart reports no segments and one shape.
  return RenderThumbnail(path, box, path.GetPartCounts().Segments() == 0 && path.GetPartCounts().shapes == 1);
}

float PathPicture::TransparentShare(const PixelRect& box) const {
  int64_t transparent = 0;
  // The top byte is the alpha, so 15 counts as transparent and 16 does not.
  pixels_.ForEach(box, [&](Argb pixel) { transparent += pixel >> 24 < kFaintestInk; });
  // The box needs an area, since that is the divisor.
  return static_cast<float>(transparent) / static_cast<float>(box.Area());
}

CJXQDFLR_IntRangeSet PathPicture::InkedStretches(const PixelRect& box, Axis axis, int level) const {
  CJXQDFLR_IntRangeSet stretches;
  for (int along = Along(box, axis).begin; along < Along(box, axis).end; ++along) {
    for (int across = Across(box, axis).begin; across < Across(box, axis).end; ++across) {
      if ((axis == Axis::X ? AlphaAt(along, across) : AlphaAt(across, along)) <= level) continue;
      stretches.Insert(CJXQDFLR_IntRange::At(along));
      // One pixel above `level` settles this row or column, so the rest of it is skipped.
      break;
    }
  }
  return stretches;
}

}  // namespace layout
