#pragma once

#include "graphics/bitmap/bitmap.h"
#include "layout/processors/cross_page/page_frame.h"

namespace layout {

// Notes the page's header, footer and watermark, or what may be one, for the pages to come. The history keeps
// the last two pages.
void RecordCurrentPage(const PageFrame& page);

// The angle of all its text, from 5 to 85 degrees, or 0.
int CommonTextAngle(const CJXQDFLR_StructureElement& element);
int TextAngleWithinQuarter(const CJXQDFLR_ContentElement& text);

struct InkMean {
  int red = 0, green = 0, blue = 0;
};
// Of the pixels that are not wholly transparent; nothing without any.
std::optional<InkMean> MeanInkColour(const CJXQ_DIBitmap& bitmap);
// The luminance of that colour.
std::optional<int> ThumbnailInkGrayLevel(const CJXQ_DIBitmap& bitmap);

}  // namespace layout
