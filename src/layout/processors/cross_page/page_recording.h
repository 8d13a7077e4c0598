#pragma once

#include "graphics/bitmap/bitmap.h"
#include "layout/processors/cross_page/page_frame.h"

namespace layout {

// Below this, content beneath shows through.
inline constexpr int kTranslucentAlpha = 240;

// Notes the page's header, footer and watermark, or what may be one, for the pages to come. The history keeps
// the last two pages.
void RecordCurrentPage(const PageFrame& page);

// The digest is equal for images that show the same; there is none for all other content.
std::optional<std::array<uint8_t, 20>> PictureDigest(const CJXQDFLR_ContentElement& element);

// Returns whether other content shows through a path. Its box does not tell: a slanted line leaves most of it
// bare.
bool IsTranslucentPath(const CJXQDFLR_ContentElement& element);

// The angle of all its text, from 5 to 85 degrees, or 0.
int CommonTextAngle(const CJXQDFLR_StructureElement& element);
int TextAngleWithinQuarter(const CJXQDFLR_ContentElement& text);

struct InkMean {
  int red = 0, green = 0, blue = 0;
};
// Takes the mean of the pixels that are not wholly transparent; returns nothing without any.
std::optional<InkMean> MeanInkColor(const CJXQ_DIBitmap& bitmap);
// The luminance of that colour.
std::optional<int> ThumbnailInkGrayLevel(const CJXQ_DIBitmap& bitmap);

}  // namespace layout
